/*
 * Opens script windows, either an untitled one with a number or one for a file that the user
 * picks, whose folder is then remembered.
 */
#include "app/application.h"

#include "core/host.h"
#include "frame/windowlist.h"
#include "script/scriptwindow.h"

#include <QSettings>

void TTavroApplication::doCommandNewScriptFile()
{
    auto *window = new TScriptWindow;
    window->SetTitle("Untitled Script");
    window->SetUntitledNumber();
    window->show();
}

void TTavroApplication::doCommandOpenScriptFile()
{
    const QString path = ChooseFile("Open Script File...", QSettings().value("images/opendirectory").toString(),
                                    "Script Files (*.txt *.s *.rtf);;All Files (*)");
    // Empty when the user cancels; the remembered folder then stays as it was.
    if (path.isEmpty())
        return;
    RememberOpenDirectory(path);
    (new TScriptWindow(path))->show();
}
