#include "fileformats/imagefiles.h"

#include "core/filereader.h"
#include "core/host.h"
#include "documents/image.h"
#include "fileformats/dm.h"
#include "fileformats/hdfinspector.h"
#include "fileformats/mrc.h"
#include "fileformats/rawimport.h"
#include "fileformats/ser.h"
#include "fileformats/tiff.h"
#include "frame/windowlist.h"

#include <QFileInfo>
#include <QSettings>

#include <algorithm>
#include <iterator>

namespace {

/// The first row with a word that the suffix contains decides, so that "mrcs" is read as
/// "mrc", and "data" as "dat".
const struct TReader {
    const char *word;
    TRef<TImage> (*open)(const QString &path);
} kReaders[] = {
    {"dat", OpenRawImage},
    {"raw", OpenRawImage},
    {"wav", OpenRawImage},
    {"bin", OpenRawImage},
    {"tif", OpenTiffImage},
    {"dm3", OpenDM3Image},
    {"dm4", OpenDM4Image},
    {"ebn", OpenEBNImage},
    {"mrc", OpenMRCImage},
    {"ser", OpenSERImage},
    {"emd", OpenHDFFile},
    {"hdf", OpenHDFFile},
    {"h5", OpenHDFFile},
};

/// None for other files than images.
const TReader *FindReader(const QString &suffix)
{
    for (const TReader &reader : kReaders) {
        if (suffix.contains(reader.word, Qt::CaseInsensitive))
            return &reader;
    }
    return nullptr;
}

} // namespace

TRef<TImage> OpenImageFile(const QString &path)
{
    const TReader *const reader = FindReader(QFileInfo(path).suffix());
    if (!reader) {
        ShowMessage("Cannot read the image. Invalid Image file extension");
        return nullptr;
    }
    TRef<TImage> image = reader->open(path);
    if (image) {
        image->SetModified(false);
        RememberOpenDirectory(path);
    }
    return image;
}

QString WithoutImageSuffix(const QString &name)
{
    const QString suffix = QFileInfo(name).suffix();
    return FindReader(suffix) ? name.chopped(suffix.size() + 1) : name;
}

TRef<TImage> OpenImageFileWithDialog()
{
    const QString folder = QSettings().value("images/opendirectory").toString();
    const QString path = ChooseFile("Open Image File", folder,
                                    "Image Files (*.dat *.ebn *.tif *.tiff *.mrc *.dm3 *.dm4 *.raw *.ser "
                                    "*.wav *.bin)");
    if (path.isEmpty() || !CanBeRead(path))
        return nullptr;
    RememberOpenDirectory(path);
    return OpenImageFile(path);
}

bool CanBeRead(const QString &path)
{
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        return true;
    ShowOpenFailure(path, file.errorString());
    return false;
}

bool MayReplaceFiles(const QStringList &paths)
{
    QStringList existing;
    std::copy_if(paths.begin(), paths.end(), std::back_inserter(existing),
                 [](const QString &path) { return QFileInfo::exists(path); });
    if (existing.isEmpty())
        return true;
    const QString question =
        existing.size() == 1
            ? existing[0] + " already exists.\nDo you want to replace it?"
            : QString("%1 files already exist, the first is\n%2\nDo you want to replace them?")
                  .arg(QString::number(existing.size()), existing[0]);
    return AskTwoButtonQuestion(question, "Replace", "Cancel");
}
