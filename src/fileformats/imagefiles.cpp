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
#include <array>
#include <iterator>

namespace {

/// The first row with a word that the suffix contains decides, so that "mrcs" is read as
/// "mrc", and "data" as "dat". Other suffixes are whole ones.
const struct TReader {
    const char *word;
    TRef<TImage> (*open)(const QString &path);
    unsigned leftOut = 0;                      ///< of these dialogs
    std::array<const char *, 3> others = {}; ///< suffixes of the same files, which they offer too
} kReaders[] = {
    {"dat", OpenRawImage},
    {"raw", OpenRawImage},
    {"wav", OpenRawImage, kForNewStack},
    {"bin", OpenRawImage},
    {"tif", OpenTiffImage, 0, {"tiff"}},
    {"dm3", OpenDM3Image},
    {"dm4", OpenDM4Image},
    {"ebn", OpenEBNImage},
    {"mrc", OpenMRCImage, 0, {"map", "rec", "st"}},
    {"ser", OpenSERImage, kForNewStack},
    // These open in a window of their own.
    {"emd", OpenHDFFile, kForScript | kForSeries | kForNewStack},
    {"hdf", OpenHDFFile, kForScript | kForSeries | kForNewStack},
    {"h5", OpenHDFFile, kForScript | kForSeries | kForNewStack},
};

/// Of other files that programs know by their suffix, and what some of the above are called too.
constexpr const char *kOtherSuffixes[] = {"mrcs", "data", "hdf5", "txt", "mpg", "mpeg", "png",
                                          "jpg",  "jpeg", "gif",  "bmp", "pdf"};

bool IsAmong(const std::array<const char *, 3> &suffixes, const QString &text)
{
    return std::any_of(suffixes.begin(), suffixes.end(), [&text](const char *suffix) {
        return suffix && text.compare(suffix, Qt::CaseInsensitive) == 0;
    });
}

/// None for other files than images.
const TReader *FindReader(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    for (const TReader &reader : kReaders) {
        if (suffix.contains(reader.word, Qt::CaseInsensitive) || IsAmong(reader.others, suffix))
            return &reader;
    }
    return nullptr;
}

} // namespace

QString ImageFilter(TImageDialog dialog, const QString &others)
{
    QStringList patterns;
    for (const TReader &reader : kReaders) {
        if (reader.leftOut & dialog)
            continue;
        patterns << QString("*.") + reader.word;
        for (const char *const suffix : reader.others)
            if (suffix)
                patterns << QString("*.") + suffix;
    }
    if (!others.isEmpty())
        patterns << others;
    return "Image Files (" + patterns.join(' ') + ')';
}

bool IsFileSuffix(const QString &text)
{
    const auto isText = [&text](const char *suffix) { return text.compare(suffix, Qt::CaseInsensitive) == 0; };
    return std::any_of(std::begin(kReaders), std::end(kReaders),
                       [&](const TReader &reader) { return isText(reader.word) || IsAmong(reader.others, text); })
           || std::any_of(std::begin(kOtherSuffixes), std::end(kOtherSuffixes), isText);
}

bool IsOtherNameOf(const QString &suffix, const QString &text)
{
    const TReader *const reader = FindReader('.' + suffix);
    return reader && IsAmong(reader->others, text);
}

bool IsFormatSuffix(const QString &text)
{
    return IsFileSuffix(text) && text.compare("txt", Qt::CaseInsensitive) != 0 && !HoldsRawNumbers("." + text);
}

bool HoldsRawNumbers(const QString &path)
{
    const TReader *const reader = IsFileSuffix(QFileInfo(path).suffix()) ? FindReader(path) : nullptr;
    return reader && reader->open == OpenRawImage;
}

bool IsMRCFile(const QString &path)
{
    const TReader *const reader = FindReader(path);
    return reader && reader->open == OpenMRCImage;
}

TRef<TImage> OpenImageFile(const QString &path)
{
    const TReader *const reader = FindReader(path);
    if (!reader) {
        ShowMessage("Cannot read the image. Invalid Image file extension");
        return nullptr;
    }
    TRef<TImage> image = reader->open(path);
    if (image)
        image->SetModified(false);
    return image;
}

TRef<TImage> OpenImageFileWithDialog()
{
    const QString path = ChooseFile("Open Image File", StartFolder(), ImageFilter(kForScript));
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
