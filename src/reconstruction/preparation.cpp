/*
 * Brings the images of a series into the state in which a reconstruction can compare them.
 * ReadSeries loads, checks and calibrates them; PrepareSeries then changes them in place, step by
 * step, and ends with the normalisation. The per-image work runs in parallel through OnAll, and
 * between the longer steps JobIsCancelled looks for a stop. FadeImageToMean and PixelsOf serve
 * callers that work with regions of such images.
 */
#include "reconstruction/preparation.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/lens.h"
#include "fileformats/series.h"
#include "processing/filters.h"

#include <atomic>
#include <cmath>

namespace {

using TPixel = std::complex<float>;

/// Below that nothing counts as an intensity.
constexpr float kLeastIntensity = 0.001f;

// The change may run for several images at once, so it must keep to its own image or use atomic
// state.
void OnAll(const std::vector<TRef<TImage>> &images, const std::function<void(TImage &)> &change)
{
    ParallelItems(int(images.size()), [&](int i) { change(*images[size_t(i)]); });
}

/// What a vibration has left of each frequency is brought back, where enough of it is left.
void CompensateVibration(TImage &image, const TMicroscope &microscope)
{
    const TLens lens(microscope, image.width, image.height, image.samplingX, image.samplingY);
    TArray spectrum = image.array;
    spectrum.FFT();
    auto *const elements = Elements(spectrum);
    // About 0.135. Weaker frequencies are left alone, so none is amplified more than some 7.4
    // times, which would bring up mostly noise.
    const double least = std::exp(-2.0);
    for (int row = 0, i = 0; row < image.height; ++row)
        for (int column = 0; column < image.width; ++column, ++i) {
            // Rows run downwards while the lens counts y upwards, hence the minus sign.
            const int x = PictureFrequencyAt(column, image.width), y = -PictureFrequencyAt(row, image.height);
            const double left = lens.Vibration(x, y);
            if (left > least && lens.Passes(x, y))
                elements[i] /= float(left);
        }
    spectrum.IFFT(false, true);
    image.array.AssignValues(spectrum);
    image.ValuesChanged();
}

void RaiseMinimum(TImage &image, float least)
{
    const float minimum = image.array.Min();
    if (minimum < least)
        image += least - minimum;
}

void FilterNoise(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup)
{
    if (!setup.lowFrequencyFilter && !setup.highFrequencyFilter && !setup.wienerFilter)
        return;
    WriteToLog("Filtering the Images...\n");
    OnAll(images, [&setup](TImage &image) {
        if (setup.lowFrequencyFilter)
            AnnularHighPassFilter(image, setup.lowFrequencyFilterValue, 0, true);
        if (setup.highFrequencyFilter)
            AnnularLowPassFilter(image, setup.highFrequencyFilterValue, 0);
        if (setup.wienerFilter)
            WienerFilter(image, 1);
        // Filters can push values below 0; the whole image is lifted then, not cut off.
        RaiseMinimum(image, 0);
    });
}

} // namespace

void ReplaceMissingNumbers(TArray &array)
{
    // One NaN or infinity spoils the RMS, so this single test spares good images the search.
    if (std::isfinite(array.RMS()))
        return;
    const qint64 floats = array.FloatCount();
    double sum = 0;
    qint64 missing = 0;
    const float *const values = std::as_const(array).Read();
    for (qint64 i = 0; i < floats; ++i) {
        if (std::isfinite(values[i]))
            sum += double(values[i]);
        else
            ++missing;
    }
    // The values 2, NaN and 4 give a mean of 3. An array without any finite number becomes 0,
    // which also avoids a division by 0.
    const float mean = missing < floats ? float(sum / double(floats - missing)) : 0;
    std::replace_if(array.Write(), array.Write() + floats, [](float v) { return !std::isfinite(v); }, mean);
    // The RMS asked for above belongs to the old values.
    array.ResetStatistics();
}

bool JobIsCancelled()
{
    ProcessEvents();
    if (!StopFlag)
        return false;
    // A stop is reported once: the next call returns false again. Whoever gets true has to end the
    // job and pass that on.
    StopFlag = false;
    WriteToLog("---- Canceled ----\n");
    return true;
}

std::vector<TRef<TImage>> ReadSeries(const TReconstructionSetup &setup, int bytesPerPixel, std::vector<uint> *contents)
{
    WriteToLog("Setting Starting Images\n");
    std::vector<TRef<TImage>> images = ReadWholeSeries(setup, {"Setting starting image Plane #%1"}, bytesPerPixel);
    if (images.empty())
        return {};
    const TImage &first = *images[0];
    const bool isPicture = !first.isComplex && first.InRealSpace();
    if (!isPicture || std::min(first.width, first.height) < 16) {
        ShowMessage(isPicture ? "The images are too small" : QString("The image %1 is no picture").arg(first.name));
        return {};
    }
    // Has to come before the loop below, which replaces pixels and calibration: the content is
    // that of the images as read.
    if (contents) {
        contents->resize(images.size());
        ParallelItems(int(images.size()), [&](int i) { (*contents)[size_t(i)] = ContentOf(*images[size_t(i)]); });
    }
    for (const TRef<TImage> &image : images) {
        ReplaceMissingNumbers(image->array);
        image->SetCalibration(double(setup.sampling), double(setup.sampling), kAngstrom);
    }
    return images;
}

// Works in place, so after false the images are left partly prepared. Defects go first, before a
// transform or filter could spread them over their surroundings.
bool PrepareSeries(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup)
{
    if (!setup.imagesAreSimulated) {
        WriteToLog("Removing any CCD defects...\n");
        OnAll(images, [](TImage &image) { RemoveCCDDefects(image, 10); });
        if (JobIsCancelled())
            return false;
    }
    const TMicroscope microscope = setup.microscope.InAngstrom();
    if (microscope.vibrationX != 0 || microscope.vibrationY != 0)
        OnAll(images, [&microscope](TImage &image) { CompensateVibration(image, microscope); });
    if (setup.subtractBackground && setup.backgroundValue > 0) {
        WriteToLog("Subtracting Background\n");
        OnAll(images, [&setup](TImage &image) {
            // What lies below the background becomes 0: with 10 to subtract, 8 and 15 turn into 0
            // and 5.
            image -= setup.backgroundValue;
            image.Floor(0);
        });
    }
    if (setup.preAlignmentProcessing && !setup.imagesAreSimulated)
        FilterNoise(images, setup);
    if (JobIsCancelled())
        return false;

    WriteToLog("Normalizing Images\n");
    // Atomic, as the images are counted from parallel calls.
    std::atomic<int> raised = 0;
    OnAll(images, [&](TImage &image) {
        // The mean is that of the normalisation area, but the whole image is divided by it. Values
        // 0 and 200 with mean 100 become 0 and 2, and then 0.001 and 2.001, because nothing may
        // stay at 0. A mean near 0 can't be divided by, so such an image gets 1 added.
        const float mean = float(image.array.Mean(setup.normalizationRect));
        if (std::abs(mean) > 0.001f) {
            image /= mean;
        } else {
            image += 1;
            ++raised;
        }
        if (image.array.Min() <= 0)
            RaiseMinimum(image, kLeastIntensity);
    });
    if (raised)
        WriteToLog(QString("%1 of %2 images have a mean of 0.001 or less and got 1 added, which leaves them little "
                           "contrast. Multiply the series by a number that makes its mean about 1\n")
                       .arg(raised)
                       .arg(images.size()));
    return !JobIsCancelled();
}

namespace {

/// What is left of an image along one axis.
std::vector<float> FadeWeights(int size, int from, int to, int width)
{
    // Size 100, a region from 0 to 100 and width 10 give border 10, weights from 10 to 89 and a
    // ramp of 10: EdgeWeight gets 10 at the first of these pixels and 0 ten pixels further in.
    // Where the region lies wholly in the border, the loop doesn't run and all weights stay 0.
    const int border = std::min(width, size / 4);
    const int first = std::max(from, border), last = std::min(to, size - border);
    const int ramp = std::min(border, (last - first) / 2);
    std::vector<float> weights(size_t(size), 0.f);
    for (int i = first; i < last; ++i)
        weights[size_t(i)] = float(EdgeWeight(ramp - std::min(i - first, last - i), ramp));
    return weights;
}

} // namespace

void FadeImageToMean(TImage &image, const IRect &region, int width)
{
    if (width <= 0 || region.Width() <= 0 || region.Height() <= 0)
        return;
    const double w = image.width, h = image.height;
    // Mean takes fractions of the image, not pixels. They are passed top before left here, while
    // PixelsOf fills its IRect left first.
    const float mean =
        float(image.array.Mean(DRect(region.top / h, region.left / w, region.bottom / h, region.right / w)));
    const std::vector<float> columns = FadeWeights(image.width, region.left, region.right, width);
    const std::vector<float> rows = FadeWeights(image.height, region.top, region.bottom, width);
    float *pixel = image.array.Write();
    for (const float ofRow : rows)
        for (const float ofColumn : columns) {
            *pixel = mean + (*pixel - mean) * ofRow * ofColumn;
            ++pixel;
        }
    image.ValuesChanged();
}

IRect PixelsOf(const DRect &area, const TImage &image)
{
    // Clamped, so an area that reaches over the edge ends there: 0.25 to 1.1 of 100 pixels becomes
    // 25 to 100.
    const auto place = [](double fraction, int size) { return std::clamp(RoundToInt(fraction * size), 0, size); };
    return {place(area.left, image.width), place(area.top, image.height), place(area.right, image.width),
            place(area.bottom, image.height)};
}
