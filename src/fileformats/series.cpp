/*
 * Names and reads the images of a numbered series, which are files of their own or, with
 * setup.multiImage, members of one stack. TakeSeriesName and TakeSeriesFormat fill the setup from
 * a chosen file and its opened image; the other functions work from it, with indices from 0 that
 * NumberOf turns into the numbers shown. ReadWholeSeries puts them together with progress, log and
 * cancelling. The raw layout comes from the shared RawImportSettings, so the format has to be
 * taken before another raw import replaces it.
 */
#include "fileformats/series.h"

#include "core/memory.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/dm.h"
#include "fileformats/mrc.h"
#include "fileformats/rawimport.h"
#include "fileformats/ser.h"
#include "fileformats/tiff.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

// firstImage stays 1, because TakeSeriesFormat has already moved the offset to the first image
// that was read. As the last argument is left out, ReadRawImage doesn't ask about the byte order.
TRef<TImage> ReadRawSeriesFile(const TReconstructionSetup &setup, const QString &path)
{
    TRawImportSettings layout;
    layout.width = setup.imageWidth;
    layout.height = setup.imageHeight;
    layout.dataType = setup.dataType;
    layout.byteOffset = setup.dataOffset;
    layout.swapBytes = setup.byteSwap;
    layout.lastImage = setup.multiImage ? setup.numImages : 1;
    return ReadRawImage(path, layout);
}

/// What a file of the series holds; several images in it are a stack.
TOpenedSeries OpenSeriesFile(const TReconstructionSetup &setup, const QString &path)
{
    switch (setup.fileFormat) {
    case kFromNowhere:
        return TOpenedSeries(ReadRawSeriesFile(setup, path));
    case kFromTIFF:
        return TOpenedSeries(OpenTiffImage(path));
    case kFromDM3:
        return TDM3Reader(path);
    case kFromDM4:
        return TDM4Reader(path);
    case kFromEBN:
        return TOpenedSeries(OpenEBNImage(path));
    case kFromMRC:
        return TMRCFileLoader(path);
    case kFromSER:
        return TSERReader(path);
    }
    ShowMessage("Cannot read the image. Invalid Image file extension");
    return TOpenedSeries(nullptr);
}

/// Files of a series have their own numbers; images of a stack are counted from 1, as in
/// dialogs and in the window of the stack.
int NumberOf(const TReconstructionSetup &setup, int index)
{
    // With first number 5 and increment 2, index 3 gives file 11. In a stack the first number
    // counts from 0, so the same values give image 12.
    return setup.firstNumber + index * setup.increment + (setup.multiImage ? 1 : 0);
}

TRef<TImage> ReadStackImage(const TReconstructionSetup &setup, int index)
{
    // Without a stack kept in the setup, the file is opened anew on each call.
    const TRef<TImageStack> stack = setup.seriesStack ? setup.seriesStack : ReadSeriesStack(setup);
    if (!stack)
        return nullptr;
    const int number = NumberOf(setup, index);
    if (number < 1 || number > stack->Count()) {
        ShowMessage(QString("The stack has no image # %1").arg(number));
        return nullptr;
    }
    return TRef<TImage>(stack->GetImage(number - 1));
}

} // namespace

bool TakeSeriesName(const QString &path, TReconstructionSetup &setup, const std::optional<QString> &typedBaseName)
{
    const QFileInfo file(path);
    const QString name = file.fileName();
    setup.seriesPath = path;
    setup.seriesDirectory = file.absolutePath();

    // Of longer numbers the last nine digits count, as the rest would leave the range; it
    // belongs to the base name.
    static const QRegularExpression first("[0-9]*?([0-9]{1,9})(?![0-9])"), last("([0-9]{1,9})(?=[^0-9]*$)");
    QRegularExpressionMatch number;
    // The number is sought from where the name departs from what was typed: for img_0012.tif,
    // typing img_ finds 0012, but img_00 finds 12.
    if (typedBaseName) {
        const auto differs = std::mismatch(name.begin(), name.end(), typedBaseName->begin(), typedBaseName->end());
        number = first.match(name, int(differs.first - name.begin()));
    } else {
        // Leaves out the last extension, so that the 3 of .dm3 isn't taken for the number.
        // Positions found here are valid in name too, which starts with the same text.
        number = last.match(file.completeBaseName());
    }
    if (!number.hasMatch()) {
        setup.baseName = typedBaseName.value_or(file.completeBaseName());
        setup.seriesExtension = name.mid(file.completeBaseName().size());
        ShowMessage(typedBaseName ? "No number sequence in the file name: " + name
                                  : "File name does not contain a sequence number");
        return false;
    }
    // For a typed base name, 123456789012 splits into 123, which is added to it, and 456789012,
    // which fits an int.
    const QString digits = number.captured(1), before = number.captured().chopped(digits.size());
    setup.baseName = typedBaseName ? *typedBaseName + before : name.left(number.capturedStart());
    setup.firstNumber = digits.toInt();
    // One less than the width of a zero-padded number, which SeriesFileName adds again: 0012 gives
    // 3 and is written with 4 digits, 12 gives 0 and isn't padded.
    setup.numberFormat = digits.startsWith('0') ? digits.size() - 1 : 0;
    setup.seriesExtension = name.mid(number.capturedEnd());
    return true;
}

void TakeSeriesFormat(const TImage &image, TReconstructionSetup &setup)
{
    const TRawImportSettings &raw = RawImportSettings;
    setup.fileFormat = image.origin.sourceFormat;
    setup.imageWidth = image.width;
    setup.imageHeight = image.height;
    setup.dataType = raw.dataType;
    // For offset 14, first image 3 and 1024 x 1024 pixels of 2 bytes this is 14 + 2 * 2097152 =
    // 4194318. OpenSeriesFile uses the raw values for kFromNowhere alone.
    setup.dataOffset = raw.byteOffset + (raw.firstImage - 1) * qint64(image.array.count) * BytesPerPixel(raw.dataType);
    setup.byteSwap = raw.swapBytes;
}

int CountSeriesImages(const TReconstructionSetup &setup)
{
    if (!setup.multiImage)
        return std::max(setup.numImages, 0);
    const int present = setup.seriesStack ? setup.seriesStack->Count() : setup.numImages;
    // Numbers count from 0 here. With first 2, last 10, increment 3 and 9 images present, last
    // becomes 8 and the result is (8 - 2) / 3 + 1 = 3, for 2, 5 and 8. An increment below 1 counts
    // as 1.
    const int last = std::min(setup.lastNumber, present - 1);
    return last < setup.firstNumber ? 0 : (last - setup.firstNumber) / std::max(setup.increment, 1) + 1;
}

QString SeriesFileName(const TReconstructionSetup &setup, const QString &baseName, int index,
                       const QString &extension)
{
    const int digits = setup.numberFormat > 0 ? setup.numberFormat + 1 : 1;
    return baseName + QString::number(NumberOf(setup, index)).rightJustified(digits, '0') + extension;
}

QString SeriesImageName(const TReconstructionSetup &setup, int index)
{
    // For separate files this is the real file name, from which ReadSeriesImage builds the path.
    if (!setup.multiImage)
        return SeriesFileName(setup, setup.baseName, index, setup.seriesExtension);
    return setup.baseName + setup.seriesExtension + " #" + QString::number(NumberOf(setup, index));
}

TRef<TImageStack> StackAround(const TImage &image)
{
    if (const TImage3D *const volume = VolumeOf(image))
        return TRef<TImageStack>::Adopt(new TImageStack(*volume));
    return TRef<TImageStack>(StackOf(image));
}

TRef<TImageStack> ReadSeriesStack(const TReconstructionSetup &setup)
{
    const TOpenedSeries opened = OpenSeriesFile(setup, setup.seriesPath);
    // Without an image the opening itself has failed, which isn't reported here.
    if (opened.image && !opened.stack)
        ShowMessage(QFileInfo(setup.seriesPath).fileName() + " holds a single image by now, not the series");
    return opened.stack;
}

uint ContentOf(const TImage &image)
{
    return qHashBits(image.array.Read(), size_t(image.array.DataByteCount()));
}

TRef<TImage> ReadSeriesImage(const TReconstructionSetup &setup, int index)
{
    const QString name = SeriesImageName(setup, index);
    const TRef<TImage> source =
        setup.multiImage ? ReadStackImage(setup, index)
                         : OpenSeriesFile(setup, setup.seriesDirectory + '/' + name).image;
    if (!source)
        return nullptr;
    const std::vector<uint> &contents = setup.imageContents;
    // Images without a recorded value are taken unchecked; the list may be empty or shorter than
    // the series.
    if (index < int(contents.size()) && ContentOf(*source) != contents[size_t(index)]) {
        ShowMessage(name + " is no longer the image that the wave was made of: its file has been written since");
        return nullptr;
    }
    // A copy, so that the name isn't given to the image inside a stack that the setup keeps.
    auto image = TRef<TImage>::Adopt(new TImage(*source));
    image->SetName(name);
    return image;
}

TRef<TImage> ReadNextSeriesImage(const TReconstructionSetup &setup, int index)
{
    TMessageCollector messages;
    TRef<TImage> image = ReadSeriesImage(setup, index);
    // Notices are dropped once the image is there; after a failure they are kept, as
    // ReadWholeSeries adds the reasons to its message.
    if (image)
        messages.DropNotices();
    return image;
}

// Gives the whole series or an empty vector, be it for lack of images, cancelling, a failed read
// or an image that doesn't fit.
std::vector<TRef<TImage>> ReadWholeSeries(const TReconstructionSetup &setup, const TSeriesTexts &texts,
                                          int bytesPerPixel)
{
    const int count = CountSeriesImages(setup);
    if (count == 0)
        ShowMessage("There are no images in the series");
    // Widened factor by factor: 100 images of 4096 x 4096 at 4 bytes are 6710886400 bytes, beyond
    // 32 bits.
    ExpectMemory(quint64(count) * quint64(setup.imageWidth) * quint64(setup.imageHeight) * quint64(bytesPerPixel));
    const auto progress = NewLateProgressReporter("Reading Images");
    std::vector<TRef<TImage>> images;
    for (int i = 0; i < count; ++i) {
        ProcessEventsIfDue();
        if (progress->Report(float(i) / float(count))) {
            // Cleared so that this cancelling doesn't carry over to whatever looks at the flag
            // next.
            StopFlag = false;
            WriteToLog("---- Canceled ----\n");
            return {};
        }
        const QString ofStack = setup.multiImage ? QString(" from Stack Image Number %1").arg(NumberOf(setup, i)) : "";
        WriteToLog(QString(texts.step).arg(i + 1) + ofStack + '\n');
        const QString name = SeriesImageName(setup, i);
        TMessageCollector reasons;
        const TRef<TImage> image = ReadNextSeriesImage(setup, i);
        // The size is compared with the setup, complex values and space with the first image,
        // which at i = 0 is the image itself. It dereferences image, so the null check below has
        // to come first.
        const auto fits = [&](const TImage &first) {
            return image->width == setup.imageWidth && image->height == setup.imageHeight
                   && image->isComplex == first.isComplex && image->InRealSpace() == first.InRealSpace();
        };
        QString problem;
        if (!image)
            problem = texts.failure + name;
        else if (!fits(i ? *images[0] : *image))
            problem = QString("The image %1 has another size or type than the series").arg(name);
        if (!problem.isEmpty()) {
            WriteToLog(problem + '\n');
            ShowMessage((QStringList(problem) + reasons.Take()).join('\n'));
            return {};
        }
        if (!setup.multiImage)
            WriteToLog(QString("Allocating Image %1: %2\n").arg(QString::number(i + 1), name));
        images.push_back(image);
    }
    return images;
}
