/*
 * Chooses how an image file is read by looking up its kind in one table, which also feeds the
 * filters of the open dialogs. A path that the user chooses is first tried for reading, then goes
 * to the reader in the table, whose image comes back marked as unmodified. A kind without a row
 * ends in a message and no image.
 */
#include "fileformats/imagefiles.h"

#include "core/filenames.h"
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

#include <algorithm>
#include <iterator>

namespace {

const struct TReader {
    const char *kind;
    TRef<TImage> (*open)(const QString &path);
    unsigned leftOut = 0; ///< of these dialogs
} kReaders[] = {
    {"dat", OpenRawImage},
    {"raw", OpenRawImage},
    {"wav", OpenRawImage, kForNewStack},
    {"bin", OpenRawImage},
    {"tif", OpenTiffImage},
    {"dm3", OpenDM3Image},
    {"dm4", OpenDM4Image},
    {"ebn", OpenEBNImage},
    {"mrc", OpenMRCImage},
    {"ser", OpenSERImage, kForNewStack},
    // These open in a window of their own.
    {"emd", OpenHDFFile, kForScript | kForSeries | kForNewStack},
    {"hdf", OpenHDFFile, kForScript | kForSeries | kForNewStack},
    {"h5", OpenHDFFile, kForScript | kForSeries | kForNewStack},
};

/// None for other files than images.
const TReader *FindReader(const QString &kind)
{
    const auto *const end = std::end(kReaders);
    const auto *const found =
        std::find_if(kReaders, end, [&kind](const TReader &reader) { return reader.kind == kind; });
    return found == end ? nullptr : found;
}

} // namespace

QString ImageFilter(TImageDialog dialog, const QString &others)
{
    QStringList patterns;
    // A reader is left out when its bits and the dialog's overlap: the HDF5 rows hold 2 + 4 + 8 =
    // 14, so that kForSeries (4) drops them and kForUser (1) keeps them.
    for (const TReader &reader : kReaders)
        if (!(reader.leftOut & dialog))
            for (const QString &suffix : QStringList(reader.kind) + OtherNames(reader.kind))
                patterns << "*." + suffix;
    if (!others.isEmpty())
        patterns << others;
    return "Image Files (" + patterns.join(' ') + ')';
}

bool HoldsRawNumbers(const QString &path)
{
    const TReader *const reader = FindReader(KindOf(path));
    // Compares the reader itself, so that a new row with OpenRawImage counts here without another
    // change.
    return reader && reader->open == OpenRawImage;
}

bool IsMRCFile(const QString &path)
{
    return KindToOpen(path) == "mrc";
}

TRef<TImage> OpenImageFile(const QString &path)
{
    const TReader *const reader = FindReader(KindToOpen(path));
    if (!reader) {
        ShowMessage("Cannot read the image. Invalid Image file extension");
        return nullptr;
    }
    TRef<TImage> image = reader->open(path);
    // Null needs no message here: HDF5 files, for one, open in a window and give no image.
    if (image)
        image->SetModified(false);
    return image;
}

TRef<TImage> OpenImageFileWithDialog()
{
    const QString path = ChooseFile("Open Image File", StartFolder(), ImageFilter(kForScript));
    // The folder is remembered only once the file has proved readable.
    if (path.isEmpty() || !CanBeRead(path))
        return nullptr;
    RememberOpenDirectory(path);
    return OpenImageFile(path);
}

bool CanBeRead(const QString &path)
{
    QFile file(path);
    // This is only a trial; QFile closes the file again when `file` goes out of scope.
    if (file.open(QIODevice::ReadOnly))
        return true;
    ShowOpenFailure(path, file.errorString());
    return false;
}
