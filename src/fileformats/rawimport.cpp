#include "fileformats/rawimport.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/pixelreader.h"
#include "core/programstate.h"
#include "documents/imagestack.h"
#include "fileformats/rawimportdialog.h"
#include "fileformats/waitcursor.h"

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

bool LooksSwapped(float value, int dataType)
{
    for (const TUsualValues &usual : kUsualValues) {
        if (usual.dataType == dataType)
            return !(value >= usual.least && value <= usual.most);
    }
    return false;
}

/// Images of equal size, one after another.
class TRawFile {
public:
    TRawFile(const QString &path, const TRawImportSettings &settings)
        : mFile(std::make_shared<TFileReader>(path)), mSettings(settings)
    {
    }

    /// False after a message.
    bool Check();
    bool UserAcceptsByteOrder();
    TRef<TImage> Read();

private:
    qint64 PixelCount() const { return qint64(mSettings.width) * mSettings.height; }
    qint64 Place(int image) const { return mStart + image * mImageBytes; }
    int ArrayKind() const { return IsComplexType(mSettings.dataType) ? TArray::kComplex : TArray::kReal; }
    TRef<TImage> ReadImage(int index);
    TRef<TImage> ReadStack();
    bool KeepOnDisk(TImageStack &stack);
    void Describe(TImage &image) const;

    std::shared_ptr<TFileReader> mFile;
    TRawImportSettings mSettings;
    qint64 mStart = 0, mImageBytes = 0;
    int mCount = 0; ///< images to read
};

bool TRawFile::Check()
{
    if (!mFile->IsOpen()) {
        ShowMessage("Unable to open file\n" + mFile->ErrorText());
        return false;
    }
    const int first = std::max(mSettings.firstImage, 1);
    const bool sized = mSettings.width > 0 && mSettings.height > 0 && PixelCount() <= INT_MAX;
    mImageBytes = sized ? PixelCount() * BytesPerPixel(mSettings.dataType) : 0;
    if (!mFile->Holds(mSettings.byteOffset, sized ? first - 1 : 0, std::max<qint64>(mImageBytes, 1))) {
        ShowMessage("Error positioning the file");
        return false;
    }
    mStart = mSettings.byteOffset + (first - 1) * mImageBytes;
    if (mImageBytes == 0 || !mFile->Holds(mStart, mImageBytes)) {
        ShowMessage("Error Reading the requested number of bytes from the file");
        return false;
    }
    // A series may be shorter than it was thought to be.
    const qint64 present = (mFile->Size() - mStart) / mImageBytes;
    mCount = int(std::min<qint64>(std::max(mSettings.lastImage - first + 1, 1), present));
    return true;
}

bool TRawFile::UserAcceptsByteOrder()
{
    float value[2] = {};
    ReadPixels(*mFile, mStart, 1, mSettings.dataType, mSettings.swapBytes, value);
    return !LooksSwapped(value[0], mSettings.dataType)
           || AskOkCancel("The Byte Swap Setting for the data may \nbe wrong. Do You want to Continue?");
}

TRef<TImage> TRawFile::Read()
{
    const TWaitCursor waiting;
    return mCount == 1 ? ReadImage(0) : ReadStack();
}

TRef<TImage> TRawFile::ReadImage(int index)
{
    TArray pixels = TArray::Unfilled(mSettings.width, mSettings.height, ArrayKind());
    if (!ReadPixels(*mFile, Place(index), pixels.count, mSettings.dataType, mSettings.swapBytes,
                    pixels.Write())) {
        ShowMessage("Error Reading the requested number of bytes from the file");
        return {};
    }
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), mSettings.angle));
    Describe(*image);
    return image;
}

TRef<TImage> TRawFile::ReadStack()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    stack->SetFileName(mFile->Path());
    const quint64 bytes = quint64(mCount) * quint64(PixelCount()) * 4 * quint64(ArrayKind());
    if (bytes > PhysicalMemorySize / 2)
        return KeepOnDisk(*stack) ? TRef<TImage>(stack->GetImage(0)) : TRef<TImage>();
    for (int i = 0; i < mCount; ++i) {
        const TRef<TImage> image = ReadImage(i);
        if (!image)
            return {};
        auto *const member = new TStackImage(*image, stack.Get());
        Describe(*member);
        stack->AddImage(member);
    }
    return TRef<TImage>(stack->GetImage(0));
}

/// What would fill the memory is read image by image.
bool TRawFile::KeepOnDisk(TImageStack &stack)
{
    std::vector<qint64> places;
    for (int i = 0; i < mCount; ++i)
        places.push_back(Place(i));
    if (!stack.KeepOnDisk(mFile, std::move(places), mSettings.width, mSettings.height, mSettings.dataType,
                          mSettings.swapBytes))
        return false;
    stack.currentImage->axisAngle = mSettings.angle;
    Describe(*stack.currentImage);
    return true;
}

void TRawFile::Describe(TImage &image) const
{
    image.SetFileName(mFile->Path());
    // Bare floats are what the image would be saved as.
    const bool isFloat = mSettings.dataType == kFloat32 || mSettings.dataType == kComplex64;
    if (isFloat && !mSettings.swapBytes && mFile->Size() == mImageBytes)
        image.fileType = kSaveRawFloat;
    image.modified = false;
}

} // namespace

TImage *OpenRawImage(const QString &path)
{
    const QFileInfo info(path);
    TRawImportSettings settings = RawImportSettings;
    if (settings.fileLength != info.size())
        settings.width = settings.height = 0;
    settings.name = info.baseName();
    settings.fileLength = info.size();
    settings.imageCount = settings.firstImage = settings.lastImage = 1;
    if (!AskForRawLayout(settings))
        return nullptr;
    RawImportSettings = settings;
    return ReadRawImage(path, settings, true);
}

TImage *ReadRawImage(const QString &path, const TRawImportSettings &settings, bool asks)
try {
    TRawFile file(path, settings);
    return file.Check() && (!asks || file.UserAcceptsByteOrder()) ? file.Read().Take() : nullptr;
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}

TImage *OpenEBNImage(const QString &path)
try {
    TFileReader file(path);
    if (!file.IsOpen()) {
        ShowMessage("Unable to open file\n" + file.ErrorText());
        return nullptr;
    }
    constexpr int kHeaderSize = 14, kKindBytes = 2;
    file.Seek(kKindBytes);
    const qint64 width = file.Value<qint32>(), height = file.Value<qint32>();
    qint64 offset = file.Value<qint32>();
    const bool sized = !file.Failed() && width > 0 && height > 0 && width * height <= INT_MAX;
    const qint64 bytes = width * height * 2;
    // Many files say 10, though the pixels follow the header.
    if (offset == 10 && file.Holds(kHeaderSize, bytes))
        offset = kHeaderSize;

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
    image->saveType = kSaveRawFloat;
    image->sourceFormat = kFromEBN;
    image->modified = false;
    return image.Take();
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}
