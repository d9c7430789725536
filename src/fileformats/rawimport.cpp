/*
 * Reads images from files without a header, whose layout the user or the caller supplies, and from
 * EBN files, whose short header gives it. OpenRawImage has the layout settled in the dialog,
 * starting from RawImportSettings, and keeps the accepted one there. ReadRawImage lets FindImages
 * turn it into file positions, has the byte order judged when told to, and leaves the reading to
 * TImageSeries. The EBN reader checks its header itself and shares the pixel conversion.
 */
#include "fileformats/rawimport.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/pixelreader.h"
#include "core/waitcursor.h"
#include "fileformats/imageseries.h"
#include "fileformats/rawimportdialog.h"

#include <QFileInfo>

#include <climits>
#include <limits>

TRawImportSettings RawImportSettings;

namespace {

/// First values outside these limits speak for the other byte order.
constexpr struct TUsualValues {
    int dataType;
    float least, most;
} kUsualValues[] = {
    {kInt16, 0, 32767},        {kUInt16, 0, 32767},     {kInt32, 0, 65535},         {kUInt32, 0, 65535},
    {kFloat32, -3e38f, 1e5f},  {kFloat64, -3e38f, 1e5f}, {kComplex64, 0, 65535},     {kComplex128, 0, 65535},
};

// The test is negated so that NaN, which fails both comparisons, counts as swapped too. A 16-bit
// 200 (0x00C8) read in the wrong order becomes 0xC800, which is 51200 unsigned or -14336 signed,
// outside 0 to 32767 either way. Types without a row give false.
bool LooksSwapped(float value, int dataType)
{
    for (const TUsualValues &usual : kUsualValues) {
        if (usual.dataType == dataType)
            return !(value >= usual.least && value <= usual.most);
    }
    return false;
}

/// Images of equal size, one after another. False after a message.
bool FindImages(const TRawImportSettings &settings, TImageSeries &series)
{
    const TFileReader &file = *series.file;
    if (!file.IsOpen()) {
        ShowOpenFailure(file.Path(), file.ErrorText());
        return false;
    }
    const qint64 pixels = qint64(settings.width) * settings.height;
    const bool sized = settings.width > 0 && settings.height > 0 && pixels <= INT_MAX;
    // Stays 0 for an unusable size; the next check then tests the offset alone, and the one after
    // it refuses the file.
    const qint64 imageBytes = sized ? pixels * BytesPerPixel(settings.dataType) : 0;
    const int first = std::max(settings.firstImage, 1);
    if (!file.Holds(settings.byteOffset, imageBytes ? first - 1 : 0, std::max<qint64>(imageBytes, 1))) {
        ShowMessage("Error positioning the file");
        return false;
    }
    const qint64 start = settings.byteOffset + (first - 1) * imageBytes;
    if (imageBytes == 0 || !file.Holds(start, imageBytes)) {
        ShowMessage("Error Reading the requested number of bytes from the file");
        return false;
    }
    // A series may be shorter than it was thought to be.
    const qint64 wanted = std::max(settings.lastImage - first + 1, 1);
    // Counts whole images and is at least 1 after the check above, so series.places isn't empty on
    // success. With 10 images in the file, first 8 and last 12, 5 are wanted and 3 are read. A
    // last image before the first still gives one.
    const qint64 present = (file.Size() - start) / imageBytes;
    for (qint64 i = 0; i < std::min(wanted, present); ++i)
        series.places.push_back(start + i * imageBytes);
    series.width = settings.width;
    series.height = settings.height;
    series.typeCode = settings.dataType;
    series.swap = settings.swapBytes;
    return true;
}

bool UserAcceptsByteOrder(const TImageSeries &series)
{
    // Room for both parts of a complex pixel, though the first number alone is judged.
    float value[2] = {};
    ReadPixels(*series.file, series.places[0], 1, series.typeCode, series.swap, value);
    return !LooksSwapped(value[0], series.typeCode)
           || AskOkCancel("The Byte Swap Setting for the data may \nbe wrong. Do You want to Continue?");
}

void Describe(TImage &image, const TFileReader &file, const TRawImportSettings &settings)
{
    image.axisAngle = settings.angle;
    image.bounds = image.GetDisplayFrame();
    // Bare floats are what the image would be saved as.
    const bool isFloat = settings.dataType == kFloat32 || settings.dataType == kComplex64;
    // Equal sizes leave no room in the file for an offset or further images.
    if (isFloat && !settings.swapBytes && file.Size() == image.array.DataByteCount())
        image.origin.saveType = kSaveRawFloat;
}

} // namespace

TRef<TImage> OpenRawImage(const QString &path)
{
    const QFileInfo info(path);
    TRawImportSettings settings = RawImportSettings;
    // A size remembered from a file of another length is of no use here; zeros make the dialog
    // estimate it.
    if (settings.fileLength != info.size())
        settings.width = settings.height = 0;
    settings.name = info.completeBaseName();
    settings.fileLength = info.size();
    settings.imageCount = settings.firstImage = settings.lastImage = 1;
    if (!AskForRawLayout(settings))
        return nullptr;
    // Reached once the dialog was accepted, so cancelling leaves the remembered layout as it was.
    RawImportSettings = settings;
    return ReadRawImage(path, settings, true);
}

TRef<TImage> ReadRawImage(const QString &path, const TRawImportSettings &settings, bool asks)
try {
    TImageSeries series;
    series.file = std::make_shared<TFileReader>(path);
    if (!FindImages(settings, series) || (asks && !UserAcceptsByteOrder(series)))
        return nullptr;
    series.progressTitle = "Reading raw data";
    // Refers to local variables, so it may be called until this function returns and no later.
    series.describe = [&](TImage &image, int) { Describe(image, *series.file, settings); };
    const TWaitCursor waiting;
    return series.Read(std::numeric_limits<quint64>::max());
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}

TRef<TImage> OpenEBNImage(const QString &path)
try {
    TFileReader file(path);
    if (!file.IsOpen()) {
        ShowOpenFailure(file.Path(), file.ErrorText());
        return nullptr;
    }
    // After the 2 kind bytes come width at 2, height at 6 and the data offset at 10, 4 bytes each,
    // which makes 14. Pixels at 10 would overlap the offset field.
    constexpr int kHeaderSize = 14, kKindBytes = 2;
    file.Seek(kKindBytes);
    const qint64 width = file.Value<qint32>(), height = file.Value<qint32>();
    qint64 offset = file.Value<qint32>();
    const bool sized = !file.Failed() && width > 0 && height > 0 && width * height <= INT_MAX;
    const qint64 bytes = width * height * 2;
    // Many files say 10, though the pixels follow the header.
    if (offset == 10 && file.Holds(kHeaderSize, bytes))
        offset = kHeaderSize;

    // The order decides the message. For 100 x 100 pixels, 20000 bytes, in a file of 20014, offset
    // 30000 is past the end, while offset 20 lies inside but needs 20020.
    const char *const error = !sized || !file.Holds(0, bytes) ? "File does not contain sufficient data."
                              : !file.Holds(offset, 0) ? "Specified Data offset is past the end of the file."
                              : !file.Holds(offset, bytes) ? "Requested to read past the end of the file."
                                                           : nullptr;
    TArray pixels;
    if (!error) {
        const TWaitCursor waiting;
        pixels = TArray::Unfilled(int(width), int(height), TArray::kReal);
        ReadPixels(file, offset, pixels.count, kUInt16, false, pixels.Write());
    }
    if (error || file.Failed()) {
        const QString reason = error ? error : "The file could not be read.";
        ShowMessage(reason + " Is this really a .ebn file?");
        return nullptr;
    }
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    image->SetFileName(path);
    image->origin.sourceFormat = kFromEBN;
    image->modified = false;
    return image;
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}
