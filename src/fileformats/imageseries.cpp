/*
 * Makes documents of equally sized images that a reader has found in one file. Read returns a
 * single image by itself and otherwise goes through a new stack, for which ReadInto chooses
 * between reading all pixels and leaving them in the file. Both ways pass through Describe, so
 * that the reader can add what it knows, and a failure or a stop comes back as an empty reference
 * or false.
 */
#include "fileformats/imageseries.h"

#include "core/filereader.h"
#include "core/job.h"
#include "core/pixelreader.h"
#include "core/programstate.h"
#include "core/report.h"

TOpenedSeries::TOpenedSeries(TRef<TImage> opened) : image(std::move(opened))
{
    if (image)
        stack = TRef<TImageStack>(StackOf(*image));
}

TRef<TImage> TImageSeries::Read(quint64 largestInMemory) const
{
    if (places.size() == 1) {
        TArray pixels;
        if (!ReadImage(0, pixels))
            return {};
        auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
        Describe(*image, 0);
        return image;
    }
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    return ReadInto(*stack, largestInMemory) ? TRef<TImage>(stack->GetImage(0)) : TRef<TImage>();
}

bool TImageSeries::ReadInto(TImageStack &stack, quint64 largestInMemory) const
{
    // As images of floats they may need more than in the file; each has a palette and more
    // beside its pixels.
    const quint64 bytesOfImage = quint64(width) * quint64(height) * (IsComplexType(typeCode) ? 8 : 4) + 4096;
    // Either limit is enough. 100 real images of 4096 × 4096 take about 6.7 GB as floats, so on a
    // machine with 8 GB they stay in the file, however small the file itself is.
    const bool isLarge =
        quint64(file->Size()) > largestInMemory || places.size() * bytesOfImage > PhysicalMemorySize / 2;
    if (!(isLarge ? KeepOnDisk(stack) : ReadAll(stack)))
        return false;
    stack.SetFileName(file->Path());
    stack.origin.header = stack.currentImage->origin.header;
    return true;
}

void TImageSeries::Describe(TImage &image, int index) const
{
    image.SetFileName(file->Path());
    describe(image, index);
    image.modified = false;
}

bool TImageSeries::ReadImage(int index, TArray &pixels) const
{
    // Its values are undefined until they are read, so callers have to drop the array when this
    // returns false.
    pixels = TArray::Unfilled(width, height, IsComplexType(typeCode) ? TArray::kComplex : TArray::kReal);
    const bool read = ReadPixels(*file, places[size_t(index)], pixels.count, typeCode, swap, pixels.Write(),
                                 TolerableGap(width, height));
    if (!read)
        ShowMessage(QString("The file %1 could not be read").arg(file->Path()));
    return read;
}

bool TImageSeries::ReadAll(TImageStack &stack) const
{
    constexpr qint64 kLongRead = 200'000'000;
    const int count = int(places.size());
    // Events come through while the progress is shown.
    std::unique_ptr<TJobGuard> job;
    // Declared after the job and so destroyed before it: the job still stands while the progress
    // ends.
    std::unique_ptr<TProgressReporter> progress;
    if (file->Size() > kLongRead) {
        job = std::make_unique<TJobGuard>();
        if (!*job)
            return false;
        progress = NewProgressReporter(progressTitle);
    }
    for (int i = 0; i < count; ++i) {
        TArray pixels;
        if (!ReadImage(i, pixels))
            return false;
        auto *const member = new TStackImage(TImage(std::move(pixels), 90), &stack);
        Describe(*member, i);
        stack.AddImage(member);
        // A stop leaves the stack with the images read so far; the false tells the caller not to
        // use it.
        if (progress && progress->Report(float(i + 1) / float(count)))
            return false;
    }
    return true;
}

bool TImageSeries::KeepOnDisk(TImageStack &stack) const
{
    if (!stack.KeepOnDisk(file, places, width, height, typeCode, swap))
        return false;
    Describe(*stack.currentImage, 0);
    // The first image speaks for all: the stack takes the order of its transforms from it.
    if (!stack.currentImage->InRealSpace())
        stack.transformOrder = stack.currentImage->array.fourierOrder;
    stack.currentImage->origin.saveType = 0; // the file holds more than is in memory
    return true;
}
