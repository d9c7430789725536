#include "reconstruction/correlation.h"

#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "peaks/peakfits.h"
#include "processing/correlation.h"

#include <cmath>

namespace {

/// That of the first image that is calibrated.
std::optional<DPoint> CommonSampling(const TImage &first, const TImage &second)
{
    const std::optional<DPoint> sampling = SamplingInAngstrom(first);
    return sampling ? sampling : SamplingInAngstrom(second);
}

/// How the frequencies of two images are measured.
struct TFrequencies {
    DPoint step;       ///< from one element of the transform to the next
    double cutoff = 0; ///< in the same unit

    TFrequencies(const TImage &first, const TImage &second, double width, double height, double limit)
    {
        if (const auto sampling = CommonSampling(first, second)) {
            step = {1 / (width * sampling->x), 1 / (height * sampling->y)};
            cutoff = limit;
        } else if (first.unitCode == kPixels || second.unitCode == kPixels) {
            step = {1 / width, 1 / height};
            cutoff = limit / 2;
        } // of other units nothing is known, and nothing cut off
    }
};

/// Of the whole image; the mean is that of the part that counts. It would drown weak contrast.
TImage WithoutMean(const TImage &image, const IRect *region)
{
    TImage result(image);
    if (image.InRealSpace() && !image.isComplex)
        result.array -= float(region ? ImageMeanInRect(image, *region) : result.array.Mean());
    return result;
}

/// Where the maximum of a correlation stands, as a shift; between the pixels when a worst
/// chi-square is given and a Gaussian fits it.
DPoint ShiftOfMaximum(TImage &correlation, float maxChiSquare)
{
    int x = 0, y = 0;
    const float maximum = correlation.array.MaxWithPosition(x, y);
    if (!(maximum > correlation.array.Min()))
        return {}; // nothing in the images, or no numbers
    TPeak peak(float(x), float(y), maximum);
    if (maxChiSquare > 0)
        FitPeakForAlignment(peak, correlation, maxChiSquare, 25, 100, 10, kGaussianPeak);
    return {peak.x - correlation.width / 2, correlation.height / 2 - peak.y};
}

} // namespace

TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, const IRect *ofFirst,
                              const IRect *ofSecond, float cutoff, float focusDifference, float wavelength)
{
    return CorrelateRegions(first, second, ofFirst, ofSecond, [&](TArray &a, const TArray &b) {
        const int width = a.width, height = a.height;
        const TFrequencies frequencies(first, second, width, height, cutoff);
        const double limit = frequencies.cutoff * frequencies.cutoff;
        const double focusPhase = Pi * double(wavelength) * focusDifference;
        const auto squared = [](int index, int size, double step) {
            const double k = (index > size / 2 ? index - size : index) * step;
            return k * k;
        };
        float *const p = a.Write();
        const float *const q = b.Read();
        ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            for (qint64 row = begin; row < end; ++row) {
                const double ofRow = squared(int(row), height, frequencies.step.y);
                for (int column = 0; column < width; ++column) {
                    const qint64 i = 2 * (row * width + column);
                    const double frequency = ofRow + squared(column, width, frequencies.step.x);
                    // Means play no part.
                    const double weight =
                        frequency > limit || row + column == 0 ? 0 : std::cos(focusPhase * frequency);
                    const double re = weight * (double(p[i]) * q[i] + double(p[i + 1]) * q[i + 1]);
                    const double im = weight * (double(p[i]) * q[i + 1] - double(p[i + 1]) * q[i]);
                    const double modulus = std::sqrt(re * re + im * im) + 0.01;
                    p[i] = float(re / modulus);
                    p[i + 1] = float(im / modulus);
                }
            }
        });
    });
}

float CutoffOfFraction(float fraction, const TImage &first, const TImage &second)
{
    const auto sampling = CommonSampling(first, second);
    return sampling ? float(fraction / (2 * std::max(sampling->x, sampling->y))) : fraction;
}

DPoint PhaseCorrelationShift(const TImage &first, const TImage &second, const IRect *ofFirst,
                             const IRect *ofSecond, float cutoff, float focusDifference, float wavelength)
{
    const TRef<TImage> correlation =
        PhaseCorrelation(first, second, ofFirst, ofSecond, cutoff, focusDifference, wavelength);
    return correlation ? ShiftOfMaximum(*correlation, 100) : DPoint();
}

DPoint CrossCorrelationShift(const TImage &first, const TImage &second, const IRect *ofFirst,
                             const IRect *ofSecond, bool fit)
{
    const TRef<TImage> correlation =
        CrossCorrelateRegion(WithoutMean(first, ofFirst), WithoutMean(second, ofSecond), ofFirst, ofSecond);
    return correlation ? ShiftOfMaximum(*correlation, fit ? 10 : 0) : DPoint();
}

// --- aligning

namespace {

DPoint MeasureShift(const TImage &first, const TImage &second, const IRect *region, int method, float cutoff,
                    float focusDifference, float wavelength)
{
    switch (method) {
    case kCrossCorrelation:
        return CrossCorrelationShift(first, second, region, region, true);
    case kPhaseCorrelation:
        return PhaseCorrelationShift(first, second, region, region, cutoff, focusDifference, wavelength);
    }
    return {};
}

void ShiftAndRefresh(TImage &image, const DPoint &shift)
{
    if (shift == DPoint())
        return;
    image.Shift(float(shift.x), float(shift.y));
    image.UpdateDisplay(true);
}

} // namespace

TSeriesAligner::TSeriesAligner(int method, float cutoff, const IRect *region, bool wholePixels,
                               float focusDifference, float wavelength)
    : mMethod(method), mCutoff(cutoff), mRegion(region), mWholePixels(wholePixels),
      mFocusDifference(focusDifference), mWavelength(wavelength)
{
}

DPoint TSeriesAligner::Align(TImage &next)
{
    DPoint shift;
    if (mBefore) {
        const int width = next.width, height = next.height, half = int(0.8 * std::min(width, height)) / 2;
        const IRect middle(width / 2 - half, height / 2 - half, width / 2 + half, height / 2 + half);
        shift = MeasureShift(*mBefore, next, mRegion ? mRegion : &middle, mMethod, mCutoff, mFocusDifference,
                             mWavelength);
        if (mWholePixels)
            shift = DPoint(RoundToInt(shift.x), RoundToInt(shift.y));
        ShiftAndRefresh(next, shift);
    }
    const char *const method = !mBefore ? "" : mMethod == kCrossCorrelation ? "AlignByCrossCorrelation: "
                                                                            : "AlignByPhaseCorrelation: ";
    WriteToLog(QString::asprintf("%sShift of image # %d is (%.3f , %.3f) pixels\n", method, ++mCount, shift.x, shift.y));
    mBefore = TRef<TImage>::Adopt(new TImage(next));
    return shift;
}

std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, int method, float cutoff,
                                   const IRect *region, bool wholePixels, float focusDifference,
                                   float wavelength)
{
    std::vector<DPoint> shifts(images.size());
    TSeriesAligner aligner(method, cutoff, region, wholePixels, focusDifference, wavelength);
    for (size_t i = 0; i < images.size(); ++i) {
        ProcessEvents();
        if (StopFlag)
            break;
        shifts[i] = aligner.Align(*images[i]);
    }
    return shifts;
}

DPoint AlignTwoImages(const TImage &first, TImage &second, int method, float cutoff, float focusDifference,
                      float wavelength)
{
    const DPoint shift = MeasureShift(first, second, nullptr, method, cutoff, focusDifference, wavelength);
    ShiftAndRefresh(second, shift);
    return shift;
}
