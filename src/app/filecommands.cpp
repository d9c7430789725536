#include "app/application.h"

#include "cif/dumpcif.h"
#include "core/clipboard.h"
#include "core/host.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "fileformats/hdffile.h"
#include "fileformats/hdftexts.h"
#include "fileformats/imagefiles.h"
#include "fileformats/videowindow.h"
#include "frame/logwindow.h"
#include "frame/windowlist.h"
#include "imagewindow/createnewimagedialog.h"
#include "imagewindow/newimage.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

namespace {

/// What the reader has to say about a failure comes in one message with the name of
/// the file. It says nothing when the user has cancelled.
TRef<TImage> ReadImage(const QString &path)
{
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
    RememberOpenDirectory(path);
    const TRef<TImage> image = ReadImage(path);
    if (!image)
        return;
    image->SetFileInfo(QFileInfo(path));
    image->Show();
    NotifyImageChanged(image.Get(), true);
    image->modified = false;
    AddRecentFile(path);
}

} // namespace

void TTavroApplication::doCommandOpenImage()
{
    const QString folder = QSettings().value("images/opendirectory").toString();
    const QString path = ChooseFile("Open Image File", folder,
                                    "Image Files (*.dat *.ebn *.tif *.tiff *.mrc *.dm3 *.dm4 *.raw *.ser "
                                    "*.wav *.emd *.hdf *.h5 *.bin)");
    if (!path.isEmpty())
        OpenImage(path);
}

void TTavroApplication::openRecentFile(const QString &path)
{
    if (!path.isEmpty())
        OpenImage(path);
}

void TTavroApplication::doCommandNewImage()
{
    static TNewImageSettings settings; // what was chosen last
    TCreateNewImageDialog dialog(&settings);
    TEventScope events;
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (const auto image = MakeNewImage(settings))
        image->Show();
}

void TTavroApplication::doCommandDumpCIFFile()
{
    const QString folder = QSettings().value("structurefile/opendirectory").toString();
    const QString path = ChooseFile("Open CIF File", folder, "Text Files (*.cif)");
    if (!path.isEmpty() && CanBeRead(path))
        DumpCifFile(path);
}

void TTavroApplication::doCommandPlayMovie()
{
    QSettings settings;
    const QString folder = settings.value("moviefile/opendirectory", QDir::homePath()).toString();
    const QString path = ChooseFile("Open Movie", folder, {});
    if (path.isEmpty())
        return;
    settings.setValue("moviefile/opendirectory", QFileInfo(path).absolutePath());
    PlayMovie(path);
}

void TTavroApplication::doCommandParseHDFFile()
{
    const QString folder = QSettings().value("images/opendirectory").toString();
    const QString path = ChooseFile("Open HDF File", folder, "Text Files (*.emd *.hdf *.h5 *.h4)");
    if (path.isEmpty())
        return;
    if (const auto contents = ReadHDFFileContents(path)) {
        OpenLogWindow();
        WriteToLog(ListHDFFile(*contents));
    }
}

void TTavroApplication::doCommandOpenLogWindow()
{
    OpenLogWindow();
    if (TLogWindow *const log = TLogWindow::Instance()) {
        log->bringToFront();
        CheckWindowInMenus(log);
    }
}

/// With a document window open, its own Paste is the one that counts.
void TTavroApplication::doCommandPaste()
{
    TObject *const copied = InternalClipboard.OldestItem();
    if (!WindowList.isEmpty() || !copied || copied->GetType() != Code("imag"))
        return;
    const auto image = TRef<TImage>::Adopt(new TImage(*static_cast<TImage *>(copied)));
    image->SetDisplayRangeMode(0);
    image->SetName("untitled");
    image->Show();
}
