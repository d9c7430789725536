#include "imagewindow/imagewindow.h"

#include "core/clipboard.h"
#include "displayobjects/selection.h"
#include "frame/questions.h"
#include "imagewindow/imagemenu.h"

void TImageWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionSave"}, IsModified());
    EnableActions({"actionSave_As"}, !image->path.isEmpty() || !IsModified()); // one of both always can be chosen
    SetActionText("actionSave", SaveEntryText(*image));
}

void TImageWindow::on_actionEditMenuAboutToShow()
{
    EnableActions({"actionUndo", "actionRedo"}, false);
    EnableActions({"actionCut", "actionDelete"}, selection || AnySelected());
    EnableActions({"actionCopy", "actionDuplicate", "actionSelect_All"}, true);
    EnableActions({"actionPaste"}, InternalClipboard.Count() > 0);
    const bool pastable = IsPastableInto(*image);
    EnableActions({"actionPasteInto"}, pastable);
    SetActionText("actionPasteInto", pastable ? "Paste Into Image" : "Paste Into");
}

void TImageWindow::on_actionCommandMenuAboutToShow()
{
    TWindow::on_actionCommandMenuAboutToShow();
    SetActionText("actionExtract_Volume_to_New_Stack",
                  selection ? "Extract New Stack from Selection" : "Extract New Stack from Volume...");
}
