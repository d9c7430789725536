/*
 * Holds the commands that open, create and list files, and the table that makes them known. Those
 * that open a file ask for a path, stop when it is empty because the user cancelled, and hand it
 * to a reader or a window. Images go through OpenImage, whether they come from the dialog or from
 * the recent files. Images and scripts share one remembered folder, while movies and CIF files
 * have settings of their own.
 */
#include "app/application.h"

#include "cif/dumpcif.h"
#include "core/filenames.h"
#include "core/host.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "fileformats/hdffile.h"
#include "fileformats/hdftexts.h"
#include "fileformats/imagefiles.h"
#include "fileformats/videowindow.h"
#include "frame/commandtables.h"
#include "frame/copieddocument.h"
#include "frame/logwindow.h"
#include "frame/windowlist.h"
#include "imagewindow/newimage.h"
#include "script/scriptwindow.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

namespace {

/// What the reader has to say about a failure comes in one message with the name of
/// the file. It says nothing when the user has cancelled.
TRef<TImage> ReadImage(const QString &path)
{
    // The collector must be in place before the reader runs. Its messages are taken only when no
    // image came back.
    TMessageCollector messages;
    auto image = OpenImageFile(path);
    const QStringList reasons = image ? QStringList() : messages.Take();
    if (!reasons.isEmpty())
        ShowMessage("Encountered an error reading the file " + QFileInfo(path).fileName() + '\n'
                    + reasons.join('\n'));
    return image;
}

void OpenImage(const QString &path)
{
    if (!CanBeRead(path))
        return;
    // This comes before the read, so the folder is remembered even if the file turns out to be
    // unreadable.
    RememberOpenDirectory(path);
    const TRef<TImage> image = ReadImage(path);
    if (!image)
        return;
    image->Show();
    NotifyImageChanged(image.Get(), true);
    // Done after Show and the notice, so that nothing they mark as a change makes a file that was
    // just opened count as modified. Only files that could be read get into the recent list.
    image->SetModified(false);
    AddRecentFile(path);
}

void ChooseImage()
{
    const QString path = ChooseFile("Open Image File", StartFolder(), ImageFilter(kForUser));
    if (!path.isEmpty())
        OpenImage(path);
}

void CreateImage()
{
    static TNewImageSettings settings; // what was chosen last
    if (!AskForNewImage(settings))
        return;
    if (const auto image = MakeNewImage(settings))
        image->Show();
}

void CreateScript()
{
    auto *window = new TScriptWindow;
    window->SetTitle("Untitled Script");
    window->SetUntitledNumber();
    window->bringToFront();
}

void ChooseScript()
{
    const QString path = ChooseFile("Open Script File...", StartFolder(),
                                    "Script Files (*.txt *.s *.rtf);;All Files (*)");
    if (path.isEmpty())
        return;
    RememberOpenDirectory(path);
    (new TScriptWindow(path))->bringToFront();
}

void ListCifFile()
{
    const QString folder = QSettings().value("structurefile/opendirectory").toString();
    const QString path = ChooseFile("Open CIF File", folder, "Text Files (*.cif)");
    if (!path.isEmpty() && CanBeRead(path))
        DumpCifFile(path);
}

void ChooseMovie()
{
    QSettings settings;
    // The home folder serves until a movie has been chosen for the first time.
    const QString folder = settings.value("moviefile/opendirectory", QDir::homePath()).toString();
    const QString path = ChooseFile("Open Movie", folder, {});
    if (path.isEmpty())
        return;
    // Stored before the movie is played, so the folder is kept whatever becomes of the playing.
    settings.setValue("moviefile/opendirectory", QFileInfo(path).absolutePath());
    PlayMovie(path);
}

void ListHDFContents()
{
    const QString path = ChooseFile("Open HDF File", StartFolder(), "Text Files (*.emd *.hdf *.h5 *.h4)");
    if (path.isEmpty())
        return;
    // A file that can't be read leaves the log closed. Otherwise the log is opened first, so that
    // the listing has a window to appear in.
    if (const auto contents = ReadHDFFileContents(path)) {
        OpenLogWindow();
        WriteToLog(ListHDFFile(*contents));
    }
}

void ShowLog()
{
    // A log that is open already may lie behind other windows, so it is also brought to the front.
    OpenLogWindow();
    if (TLogWindow *const log = TLogWindow::Instance())
        log->bringToFront();
}

void ShowAbout()
{
    // The cast holds because the one application object of the program is a TTavroApplication.
    static_cast<TTavroApplication *>(qApp)->showAboutScreen();
}

} // namespace

TCommandTable FileCommands()
{
    // A row gives the name by which the program finds a command, the code for callers from
    // outside, 0 if there is none, and the function to run. Two names lead to ShowLog, but only
    // one of them has a code. The rows are static and so outlive the call.
    static const TCommand rows[] = {
        {"doCommandNewImage", Code("new "), 0, CreateImage},
        {"doCommandOpenImage", Code("open"), 0, ChooseImage},
        {"doCommandNewScriptFile", Code("nscp"), 0, CreateScript},
        {"doCommandOpenScriptFile", Code("oscp"), 0, ChooseScript},
        {"doCommandPlayMovie", 0, 0, ChooseMovie},
        {"doCommandDumpCIFFile", 0, 0, ListCifFile},
        {"doCommandParseHDFFile", 0, 0, ListHDFContents},
        {"doCommandOpenLogWindow", 0, 0, ShowLog},
        {"doCommandViewLogWindow", Code("LogW"), 0, ShowLog},
        {"showAboutScreen", Code("abou"), 0, ShowAbout},
    };
    return rows;
}

void TTavroApplication::openRecentFile(const QString &path)
{
    if (!path.isEmpty())
        RunForUser([&path] { OpenImage(path); });
}

/// With a document window open, its own Paste is the one that counts.
void TTavroApplication::doCommandPaste()
{
    // Shows the copied document in a window, as there is none to paste it into.
    if (WindowList.isEmpty())
        ShowCopiedDocument();
}
