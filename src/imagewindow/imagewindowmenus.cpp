/*
 * Brings the entries of the File, Edit and Command menus up to date just before each menu opens,
 * from the state of the image, its selection and its masks. The File and Command handlers let
 * TWindow do its part first and then set their own entries on top.
 */
#include "imagewindow/imagewindow.h"

#include "core/clipboard.h"
#include "displayobjects/selection.h"
#include "frame/questions.h"
#include "imagewindow/imagemenu.h"
#include "imagewindow/linkedsource.h"

void TImageWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    // Behind masks "Save" means the image itself, and "Save As..." a copy of what is shown.
    const TRef<TImage> saved = IsFiltered() ? mLinkedSource->Own() : image;
    // Behind masks the mark is worked out by TLinkedSource::OwnMark(), not read from the filtered
    // image.
    EnableActions({"actionSave"}, saved->IsModified());
    // One of both always can be chosen.
    EnableActions({"actionSave_As"}, IsFiltered() || !saved->FilePath().isEmpty() || !saved->IsModified());
    SetActionText("actionSave", SaveEntryText(*saved));
}

void TImageWindow::on_actionEditMenuAboutToShow()
{
    EnableActions({"actionUndo", "actionRedo"}, false);
    EnableActions({"actionCut", "actionDelete"}, selection || AnySelected());
    EnableActions({"actionCopy", "actionDuplicate", "actionSelect_All"}, true);
    EnableActions({"actionPaste"}, InternalClipboard.Count() > 0);
    // Asked once, so that the entry's state and its wording agree.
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
