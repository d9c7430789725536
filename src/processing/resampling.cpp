/*
 * Gives images more or fewer pixels. ResampleThroughTransform copies the frequencies that both
 * sizes have into a spectrum of the new size; EqualizeSampling, and Resize in most cases, leave
 * the work to the array instead. PixelsReplaced has to follow each change of the pixels, to set
 * the samplings and update what depends on the values. The way through the transform throws
 * std::bad_alloc when memory runs out, which AdjustSampling turns into a message and the others
 * pass on.
 */
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/imagefunctions.h"
#include "processing/checks.h"
#include "processing/geometry.h"

#include <algorithm>
#include <cmath>
#include <new>

// Other pixels over the same area.

namespace {

/// Throws when there is no memory for it.
void Demand(bool done)
{
    if (!done)
        throw std::bad_alloc();
}

/// A size that was computed: at least one pixel.
int SizeOf(double pixels)
{
    return std::max(RoundToSize(pixels), 1);
}

/// The array with another number of samples over the same area, through its
/// transform: finer structure is nothing, or lost.
TArray FourierResampled(const TArray &source, int newWidth, int newHeight)
{
    TArray from = source, to(newWidth, newHeight, TArray::kComplex);
    from.FFT();
    // A transform that failed shows by its array not having become complex.
    Demand(from.isComplex);
    // Keeps the level of the values: from 64 × 64 to 128 × 128 pixels the factor is 4, because the
    // sum at frequency 0 then stands for four times as many pixels.
    const float scale = float(double(newWidth) * newHeight / (double(source.width) * source.height));
    const float *const spectrum = from.Read();
    float *const resampled = to.Write();
    ParallelRanges(from.height, RowsPerPiece(from.width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            const int v = FrequencyAt(y, from.height);
            for (int x = 0; x < from.width; ++x) {
                const int u = FrequencyAt(x, from.width);
                // Frequencies the new size doesn't have are dropped. Those that only the new size
                // has are never written and stay 0.
                if (!HasFrequency(u, newWidth) || !HasFrequency(v, newHeight))
                    continue;
                // Negative frequencies stand at the end: -1 goes to row 127 of 128. Each element
                // has a target of its own, so the threads don't meet.
                const qint64 row = v < 0 ? v + newHeight : v, column = u < 0 ? u + newWidth : u;
                const float *const element = spectrum + 2 * (qint64(y) * from.width + x);
                float *const target = resampled + 2 * (row * newWidth + column);
                target[0] = element[0] * scale;
                target[1] = element[1] * scale;
            }
        }
    });
    to.IFFT(source.isComplex, true);
    Demand(to.isComplex == source.isComplex);
    // The new array knows nothing of the order of the source, so it is handed on.
    to.fourierOrder = source.fourierOrder;
    return to;
}

/// The same for an image. A zero frequency stays in the middle, also where one of the sizes is odd.
void ResampleThroughTransform(TImage &image, int newWidth, int newHeight)
{
    const int order = image.array.fourierOrder;
    // Works on a copy, so the image still has its old pixels if an exception is thrown before the
    // last line.
    TArray pixels = image.array;
    if (HasZeroFrequency(image))
        pixels.BringIntoOrder(1);
    pixels = FourierResampled(pixels, newWidth, newHeight);
    pixels.BringIntoOrder(order);
    image.array = std::move(pixels);
}

/// What follows from other pixels of that size.
void PixelsReplaced(TImage &image, float samplingX, float samplingY)
{
    image.samplingX = samplingX;
    image.samplingY = samplingY;
    image.ValuesChanged();
    DropFileColors(image);
}

} // namespace

bool TImage::Resize(int newWidth, int newHeight)
{
    if (newWidth < 1 || newHeight < 1 || !array.count)
        return false;
    if (newWidth == width && newHeight == height)
        return true;
    // Only growth in both directions to a square goes through the transform: 64 × 64 to 128 × 128
    // does, to 128 × 100 doesn't.
    if (newWidth == newHeight && newWidth > width && newHeight > height) {
        ResampleThroughTransform(*this, newWidth, newHeight);
    } else if (!array.Resize(newWidth, newHeight)) {
        ReportAllocFailure(false, double(newWidth) * newHeight * (isComplex ? 2 : 1));
        return false;
    }
    PixelsReplaced(*this, ExtentX() / float(newWidth), ExtentY() / float(newHeight));
    return true;
}

void Scale(TImage &image, float percentX, float percentY)
{
    // 25 % of 512 columns are 128. However small the percentage, SizeOf leaves one pixel.
    if (IsAboveZero("width", percentX) && IsAboveZero("height", percentY))
        image.Resize(SizeOf(image.width * double(percentX) / 100), SizeOf(image.height * double(percentY) / 100));
}

void Oversample(TImage &image, int factor)
{
    if (!IsAboveZero("factor", factor))
        return;
    // A line stays one.
    const int acrossX = image.width > 1 ? factor : 1, acrossY = image.height > 1 ? factor : 1;
    // With factor 2 a line of 512 × 1 pixels becomes 1024 × 1 and keeps its samplingY.
    ResampleThroughTransform(image, SizeOf(double(image.width) * acrossX), SizeOf(double(image.height) * acrossY));
    PixelsReplaced(image, image.samplingX / float(acrossX), image.samplingY / float(acrossY));
}

void AdjustSampling(TImage &image, float sampling)
{
    if (!IsAboveZero("sampling", sampling))
        return;
    const bool isLine = image.height == 1;
    try {
        // 512 columns at a sampling of 2 become 1024 at 1. Sizes are whole numbers while the
        // sampling is set exactly as asked, so the area may change by a fraction of a pixel.
        ResampleThroughTransform(image, SizeOf(double(image.width) * image.samplingX / sampling),
                                 isLine ? 1 : SizeOf(double(image.height) * image.samplingY / sampling));
    } catch (const std::bad_alloc &) {
        return ShowMessage("Unable to allocate space for the new image");
    }
    PixelsReplaced(image, sampling, isLine ? image.samplingY : sampling);
}

void EqualizeSampling(TImage &image)
{
    if (!image.InRealSpace())
        return ShowMessage("Images need to be real");
    const double x = image.samplingX, y = image.samplingY, larger = std::max(x, y);
    // Samplings that are 0, negative or no numbers have no ratio to work with, and differences
    // below 0.1 % aren't worth an interpolation.
    if (!(x > 0 && y > 0) || std::abs(x - y) < 0.001 * x)
        return;
    // The coarser sampling wins, so no direction gets more pixels: 100 × 50 pixels with samplings
    // 1 and 2 become 50 × 50, in steps of 2 columns and 1 row.
    Demand(image.array.Resample(SizeOf(image.width * x / larger), SizeOf(image.height * y / larger), larger / x,
                                larger / y));
    PixelsReplaced(image, float(larger), float(larger));
}
