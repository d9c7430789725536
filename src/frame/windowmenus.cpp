/*
 * Sets texts and states of menu entries shortly before a menu opens, reaching the actions by name
 * through mForm. What stands here is the default for a window: saving, undoing and cutting are
 * off, closing is on, and copying or duplicating is on only for a kind of window that declares the
 * slot itself.
 */
#include "frame/window.h"

#include "core/clipboard.h"
#include "frame/menuform.h"
#include "frame/windowlist.h"

#include <QAction>
#include <QMenu>

void TWindow::SetupMenuCallBacks()
{
    UpdateRecentFileActions(this);
    on_actionCommandMenuAboutToShow();
}

QAction *TWindow::MenuAction(const QString &name) const
{
    return mForm->Action(name);
}

void TWindow::EnableActions(const QStringList &names, bool enable)
{
    for (const QString &name : names)
        mForm->Enable(name, enable);
}

void TWindow::SetActionText(const QString &name, const QString &text)
{
    // Names of images may hold an ampersand, which menus take for a mnemonic.
    if (QAction *const action = MenuAction(name))
        action->setText(QString(text).replace('&', "&&"));
}

/// Whether this kind of window does something of its own where others do nothing.
bool TWindow::HasOwn(const char *slot) const
{
    // Qt numbers inherited methods first. If TWindow ends with method 59, its count is 60 and a
    // slot declared again in a subclass gets 60 or more. An unknown slot gives -1 and so false.
    return metaObject()->indexOfMethod(slot) >= TWindow::staticMetaObject.methodCount();
}

void TWindow::UpdateMenus()
{
    on_actionFileMenuAboutToShow();
    on_actionEditMenuAboutToShow();
    on_actionCommandMenuAboutToShow();
}

void TWindow::on_actionCommandMenuAboutToShow()
{
    // The pane in use decides, not always the window.
    mForm->ShowCommands(CommandView());
}

void TWindow::on_actionFileMenuAboutToShow()
{
    static const QStringList kOff{"actionSave", "actionSave_As"};
    EnableActions(kOff, false);
    EnableActions({"actionClose"}, true);
    SetActionText("actionSave", tr("Save..."));
    SetActionText("actionSave_As", tr("Save As..."));
}

void TWindow::on_actionEditMenuAboutToShow()
{
    static const QStringList kOff{"actionUndo", "actionRedo", "actionCut", "actionDelete",
                                  "actionSelect_All"};
    EnableActions(kOff, false);
    EnableActions({"actionCopy"}, HasOwn("doCommandCopy()"));
    EnableActions({"actionDuplicate"}, HasOwn("doCommandDuplicate()"));
    // Paste needs only a filled clipboard, because TWindow's own slot already does something;
    // Paste Into also needs a slot of the subclass.
    const bool canPaste = InternalClipboard.Count() > 0;
    EnableActions({"actionPaste"}, canPaste);
    EnableActions({"actionPasteInto"}, canPaste && HasOwn("doCommandPasteInto()"));
    SetActionText("actionPasteInto", tr("Paste Into"));
}

void TWindow::on_actionWindowsMenuAboutToShow()
{
    ListWindowsIn(*MenuAction("menuWindows")->menu(), *this);
}
