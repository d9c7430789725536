/*
 * Adds up boxes of an image around peak positions and turns the sum into one motif. One way takes
 * positions from a table of fits, drops the poor ones and gives the plain mean. The other takes
 * peaks sorted by value, removes a background ramp from each cell and then repeatedly from their
 * sum, and normalises the result. Its masks give the peak in the middle no weight, so that the
 * ramp follows the surroundings only.
 */
#include "peaks/motifs.h"

#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "peaks/rampfit.h"
#include "processing/geometry.h"

#include <algorithm>

namespace {

constexpr double kSizeFraction = 0.75;   // half size of a cell, in half vectors
constexpr float kRadiusFraction = 0.75f; // the peak itself, in half sizes
constexpr float kRing = 2.5f;            // pixels around it
constexpr float kMostChiSquare = 2;
constexpr int kPassesForCells = 5;

/// In pixels; without a lattice for peaks that lie 20 pixels apart.
int HalfSize(const TLattice *lattice)
{
    // Vectors of 40 and 30 pixels give 0.75 * 15 = 11.25, hence 11.
    return RoundToInt(kSizeFraction * (lattice ? std::min(Length(lattice->U), Length(lattice->V)) / 2 : 10));
}

/// The background around a peak: 1, and so much beyond the ring next to it.
TImage BackgroundMask(int halfSize, float beyondRing)
{
    const float radius = kRadiusFraction * halfSize;
    TImage mask(2 * halfSize, 2 * halfSize);
    float *pixel = mask.array.Write();
    // The offsets run from -halfSize to halfSize - 1, so the centre is the pixel (halfSize,
    // halfSize) of a mask of even size.
    for (int y = -halfSize; y < halfSize; ++y)
        for (int x = -halfSize; x < halfSize; ++x) {
            // For a half size of 12 the radius is 9: the mask is 0 up to a distance of 9, 1 below
            // 11.5 and beyondRing further out.
            const float distance2 = x * x + y * y;
            *pixel++ = distance2 <= radius * radius ? 0 : distance2 < (radius + kRing) * (radius + kRing) ? 1 : beyondRing;
        }
    return mask;
}

void DivideByNorm(TArray &values)
{
    // Values that are all 0 stay as they are instead of being divided by 0.
    if (const double norm = values.Norm(); norm > 0)
        values /= float(norm);
    values.ResetStatistics();
}

} // namespace

TRef<TImage> FindAveragePeakMotif(const TImage &image, const TImage &fits, const TLattice *lattice)
{
    if (fits.width < 8) {
        ShowMessage("A table of fitted peaks has 8 columns");
        return {};
    }
    const int size = lattice ? std::max(2 * HalfSize(lattice), 1) : 36;
    auto average = TRef<TImage>::Adopt(new TImage(size, size));
    int count = 0;
    for (int row = 0; row < fits.height; ++row) {
        // Written as a negation so that a chi-square that is not a number is skipped too.
        if (!(fits.ValueAt(7, row) < kMostChiSquare))
            continue;
        if (const auto cell = Extract(image, fits.ValueAt(2, row), fits.ValueAt(3, row), size, size)) {
            average->array += cell->array;
            ++count;
        }
    }
    if (count == 0) {
        ShowMessage("No peak has a good fit and all of its surroundings in the image");
        return {};
    }
    average->array /= float(count);
    TakeMissingCalibration(*average, image);
    average->ContentChanged();
    return average;
}

TRef<TImage> FindAveragePeakMotifAlongLattice(const TImage &image, const TLattice *lattice, const TPeakArray &peaks,
                                              int size)
{
    // A size of 3 gives a half size of 6 and cells of 12 x 12 pixels. The lower limit of 1 keeps
    // the cells from being empty.
    const int half = std::max(size != 0 ? 2 * size : HalfSize(lattice), 1);
    const TImage outside = BackgroundMask(half, 1), ring = BackgroundMask(half, 0.5f);
    auto motif = TRef<TImage>::Adopt(new TImage(2 * half, 2 * half));

    TArray values = image.array;
    const double mean = values.Mean();
    // The index of the last peak, itself included: 10 peaks give 8, and an empty array gives -1,
    // so the loop doesn't run.
    const int last = std::min(RoundToInt(0.8 * peaks.count), peaks.count - 1);
    for (int i = 0; i <= last; ++i) {
        const auto cell = Extract(image, peaks.x[i], peaks.y[i], 2 * half, 2 * half);
        // A cell counts only if it has a pixel above the mean of the whole image and its ramp
        // could be subtracted.
        if (cell && cell->array.Max() > mean && SubtractRampMasked(*cell, outside, kPassesForCells))
            motif->array += cell->array;
    }

    const int passes = 2 * RampFitMaxIterations;
    for (const TImage *const mask : {&outside, &outside, &ring})
        SubtractRamp(*motif, *mask, passes);
    for (const TImage *const mask : {&ring, &outside})
        SubtractRampAndClipMasked(*motif, *mask, passes);

    DivideByNorm(motif->array);
    // Taking off the mean changes the norm, hence the second division after it.
    motif->array -= float(motif->array.Mean());
    DivideByNorm(motif->array);
    TakeMissingCalibration(*motif, image);
    motif->ContentChanged();
    return motif;
}
