#include "reconstruction/correlation.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "peaks/peakfits.h"
#include "processing/checks.h"
#include "processing/correlation.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace {

using TPixel = std::complex<float>;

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

} // namespace

TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, float cutoff, float focusDifference,
                              float wavelength)
{
    return CorrelateRegions(first, second, nullptr, nullptr, [&](TArray &a, const TArray &b) {
        const int width = a.width, height = a.height;
        const TFrequencies frequencies(first, second, width, height, cutoff);
        const double limit = frequencies.cutoff * frequencies.cutoff;
        const double focusPhase = Pi * double(wavelength) * focusDifference;
        const auto squared = [](int index, int size, double step) {
            const double k = FrequencyAt(index, size) * step;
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

// --- shifts

namespace {

/// What a part weighs along one of its sides: it fades to both ends.
struct TFade {
    std::vector<double> weights, places; ///< the latter from the middle
    double sum = 0, squares = 1e-9; // so that the slope across a line is 0

    TFade(int size, double begin, double share)
    {
        for (int i = 0; i < size; ++i) {
            const double place = i + 0.5 - begin;
            weights.push_back(EdgeWeight(share * size - std::min(place, size - place), share * size));
            places.push_back(place - size / 2.);
            sum += weights.back();
            squares += weights.back() * places.back() * places.back();
        }
    }
};

/// A part without its mean and slope, which would drown weak contrast, and faded to its edges
/// over a share of each side. It begins by less than a pixel further on, and then lies where it
/// began.
TImage FadedPart(const TImage &image, const QRect &part, const DPoint &offset, double share)
{
    TImage faded(image, IRect(part.x(), part.y(), part.x() + part.width(), part.y() + part.height()));
    const TFade columns(faded.width, offset.x, share), rows(faded.height, offset.y, share);
    const int floats = faded.isComplex ? 2 : 1;
    float *const pixels = faded.array.Write();
    const auto forPixels = [&](int component, const auto &action) {
        for (int y = 0, i = component; y < faded.height; ++y)
            for (int x = 0; x < faded.width; ++x, i += floats)
                action(pixels[i], rows.weights[size_t(y)] * columns.weights[size_t(x)], columns.places[size_t(x)],
                       rows.places[size_t(y)]);
    };
    for (int component = 0; component < floats; ++component) {
        double mean = 0, alongX = 0, alongY = 0;
        forPixels(component, [&](float value, double weight, double, double) { mean += weight * double(value); });
        mean /= columns.sum * rows.sum;
        forPixels(component, [&](float value, double weight, double x, double y) {
            const double weighted = weight * (double(value) - mean);
            alongX += weighted * x;
            alongY += weighted * y;
        });
        alongX /= columns.squares * rows.sum;
        alongY /= columns.sum * rows.squares;
        forPixels(component, [&](float &value, double weight, double x, double y) {
            value = float(weight * double(value - float(mean + alongX * x + alongY * y)));
        });
    }
    faded.ValuesChanged();
    MoveImage(faded, offset);
    return faded;
}

/// Between the pixels, as the parabola through the nine highest ones has it.
DPoint TopAround(const TArray &values, int x, int y)
{
    if (x < 1 || y < 1 || x >= values.width - 1 || y >= values.height - 1)
        return DPoint(x, y);
    const auto at = [&](int i, int j) { return double(values.ValueAt(x + i, y + j)); };
    DPoint slope, curvature;
    for (int i = -1; i <= 1; ++i) {
        slope = slope + 1. / 6 * DPoint(at(1, i) - at(-1, i), at(i, 1) - at(i, -1));
        curvature = curvature + 1. / 3 * DPoint(at(1, i) + at(-1, i) - 2 * at(0, i), at(i, 1) + at(i, -1) - 2 * at(i, 0));
    }
    const double twist = (at(1, 1) + at(-1, -1) - at(1, -1) - at(-1, 1)) / 4;
    const double determinant = curvature.x * curvature.y - twist * twist;
    if (!(determinant > 0))
        return DPoint(x, y);
    const DPoint top = 1 / determinant * DPoint(twist * slope.y - curvature.y * slope.x,
                                                twist * slope.x - curvature.x * slope.y);
    return std::max(std::abs(top.x), std::abs(top.y)) < 1 ? DPoint(x + top.x, y + top.y) : DPoint(x, y);
}

/// Where the maximum of a correlation stands, as a shift. That of phases is as sharp as noise,
/// and needs a fit to many pixels.
DPoint ShiftOfMaximum(TImage &correlation, int method)
{
    int x = 0, y = 0;
    const float maximum = correlation.array.MaxWithPosition(x, y);
    if (!(maximum > correlation.array.Min()))
        return {}; // nothing in the images, or no numbers
    DPoint top(x, y);
    if (method == kCrossCorrelation) {
        top = TopAround(correlation.array, x, y);
    } else {
        TPeak peak(float(x), float(y), maximum);
        FitPeakForAlignment(peak, correlation, 100, 25, 100, 10, kGaussianPeak);
        top = DPoint(peak.x, peak.y);
    }
    return {top.x - correlation.width / 2, correlation.height / 2 - top.y};
}

/// What edges can't spoil: cameras often have odd pixels there.
QRect WithoutBorder(const TImage &image)
{
    const int x = image.width / 64, y = image.height / 64;
    return QRect(0, 0, image.width, image.height).adjusted(x, y, -x, -y);
}

/// What both images show when the second one has that shift.
struct TOverlap {
    TImage first, second;

    /// The finest detail is mostly noise, or changes with the focus.
    void Smooth()
    {
        for (TImage *const part : {&first, &second, &first, &second})
            part->Smooth();
    }
};

std::optional<TOverlap> OverlapAt(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst,
                                  double fade, int leastSide)
{
    const QPoint moved(RoundToInt(shift.x), RoundToInt(shift.y));
    const QRect shown = ofFirst & WithoutBorder(second).translated(-moved);
    if (std::min(shown.width(), shown.height()) < leastSide)
        return {};
    return TOverlap{FadedPart(first, shown, {}, fade),
                    FadedPart(second, shown.translated(moved), shift - DPoint(moved), fade)};
}

constexpr int kLeastSide = 16;

constexpr double kLeastPeriod = 2;

/// A crystal looks the same one period further: the shifts around this one at which it does, and
/// a closer look at this one. None when nothing repeats.
std::vector<DPoint> RepeatedShifts(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst)
{
    const auto wide = OverlapAt(shift, first, second, ofFirst, 0.5, kLeastSide);
    const TRef<TImage> correlation = wide ? CrossCorrelate(wide->first, wide->second) : nullptr;
    if (!correlation)
        return {};
    TArray &values = correlation->array;
    const int middleX = values.width / 2, middleY = values.height / 2;
    const float least = 0.5f * values.Max();
    if (!(values.ValueAt(middleX, middleY) >= least))
        return {}; // found by what other contrast hides here
    const auto isPeak = [&](int x, int y) {
        const float value = values.ValueAt(x, y);
        bool isHighest = value >= least;
        for (int i = 0; i < 9 && isHighest; ++i)
            isHighest = value >= values.ValueAt(x + i % 3 - 1, y + i / 3 - 1);
        return isHighest;
    };
    // Noise makes peaks on a broad one, which repeat nothing.
    const auto isBehindValley = [&](int x, int y) {
        constexpr int kSteps = 16;
        bool isBehind = false;
        for (int i = 1; i < kSteps && !isBehind; ++i)
            isBehind = values.ValueAt(middleX + (x - middleX) * i / kSteps, middleY + (y - middleY) * i / kSteps) < least;
        return isBehind;
    };
    std::vector<DPoint> shifts;
    bool repeats = false;
    for (int y = 1; y < values.height - 1; ++y)
        for (int x = 1; x < values.width - 1; ++x) {
            if (!isPeak(x, y))
                continue;
            const DPoint top = TopAround(values, x, y), way(top.x - middleX, middleY - top.y);
            const bool isOther = Length(way) > kLeastPeriod;
            if (isOther && !isBehindValley(x, y))
                continue;
            repeats |= isOther;
            shifts.push_back(shift + way);
        }
    return repeats ? shifts : std::vector<DPoint>();
}

/// Of the shifts at which a crystal looks the same, those count that explain the images best, also
/// what lies on the crystal; and of these the smallest, since specimens drift slowly.
DPoint BestPeriod(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst)
{
    constexpr size_t kMostTrials = 20;
    std::vector<DPoint> shifts = RepeatedShifts(shift, first, second, ofFirst);
    if (shifts.empty())
        return shift;
    if (Length(shift) < kLeastPeriod)
        std::erase_if(shifts, [&shift](const DPoint &other) { return Length(other - shift) > kLeastPeriod; });
    std::sort(shifts.begin(), shifts.end(), [](const DPoint &a, const DPoint &b) { return Length(a) < Length(b); });
    shifts.resize(std::min(shifts.size(), kMostTrials));
    shifts.push_back(shift);

    std::vector<double> likeness; // 1 when both images are the same
    for (const DPoint &trial : shifts) {
        auto overlap = OverlapAt(trial, first, second, ofFirst, 0.05, kLeastSide);
        if (!overlap) {
            likeness.push_back(-1);
            continue;
        }
        overlap->Smooth();
        const TArray &a = overlap->first.array, &b = overlap->second.array;
        likeness.push_back(a.DotProduct(b) / std::max(a.Norm() * b.Norm(), 1e-30));
    }
    const double best = *std::max_element(likeness.begin(), likeness.end());
    const double noise = 0.001 + 12 * (1 - best * best) / std::sqrt(double(ofFirst.width()) * ofFirst.height());
    size_t smallest = 0;
    while (likeness[smallest] < best - noise)
        ++smallest;
    // Phases of few waves tell less about the place between the pixels.
    const bool isBetter = Length(shifts[smallest] - shift) > kLeastPeriod || likeness[smallest] > likeness.back();
    return isBetter ? shifts[smallest] : shift;
}

} // namespace

DPoint MeasureShift(const TImage &first, const TImage &second, const TShiftMeasure &how, const IRect *region)
{
    if (!AreInRealSpace(first, second))
        return {};
    if (first.width != second.width || first.height != second.height) {
        ShowMessage("Images need to have the same dimensions");
        return {};
    }
    // The edges of a part stand still while the specimen moves, which draws the maximum to where
    // no shift is. So each further look compares what both images show as far as it is known.
    // Wide fades find far shifts; narrow ones leave more to compare, as focal series need.
    constexpr int kMostLooks = 6;
    constexpr double kNear = 0.01;
    const QRect ofFirst = region ? region->ToRect() & WithoutBorder(first) : WithoutBorder(first);
    DPoint shift;
    for (int look = 0; look < kMostLooks; ++look) {
        const double fade = look == 0 ? 0 : look == 1 ? 0.5 : 0.05;
        std::optional<TOverlap> parts = OverlapAt(shift, first, second, ofFirst, fade, look > 0 ? kLeastSide : 1);
        if (!parts)
            break;
        TRef<TImage> correlation;
        if (how.method == kCrossCorrelation) {
            parts->Smooth();
            correlation = CrossCorrelate(parts->first, parts->second);
        } else {
            correlation = PhaseCorrelation(parts->first, parts->second, how.cutoff, how.focusDifference, how.wavelength);
        }
        if (!correlation)
            return {};
        const DPoint missing = ShiftOfMaximum(*correlation, how.method);
        shift = shift + missing;
        if (look > 1 && Length(missing) < kNear)
            break;
    }
    // The middle tells enough, and each step reaches a few periods further.
    constexpr int kMostSide = 512, kMostSteps = 6;
    QRect middle(QPoint(), ofFirst.size().boundedTo({kMostSide, kMostSide}));
    middle.moveCenter(ofFirst.center());
    for (int step = 0; step < kMostSteps; ++step) {
        const DPoint before = std::exchange(shift, BestPeriod(shift, first, second, middle));
        if (Length(shift - before) < 1)
            break;
    }
    return shift;
}

void MoveSpectrum(TArray &spectrum, const DPoint &shift)
{
    const auto ramp = [](int size, double distance) {
        std::vector<TPixel> factors;
        for (int i = 0; i < size; ++i)
            factors.push_back(TPixel(std::polar(1.0, TwoPi * FrequencyAt(i, size) * distance / size)));
        return factors;
    };
    const std::vector<TPixel> columns = ramp(spectrum.width, shift.x), rows = ramp(spectrum.height, shift.y);
    const int width = spectrum.width;
    auto *const elements = Elements(spectrum);
    ParallelRanges(spectrum.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * width; begin < end; ++begin)
            for (int x = 0; x < width; ++x, ++i)
                elements[i] *= columns[size_t(x)] * rows[size_t(begin)];
    });
}

void MoveImage(TImage &image, const DPoint &shift)
{
    if (shift == DPoint())
        return;
    TArray spectrum = image.array;
    spectrum.FFT();
    MoveSpectrum(spectrum, shift);
    spectrum.IFFT(image.isComplex, true);
    image.array.AssignValues(spectrum);
    image.ValuesChanged();
}

int AlignmentSide(const TImage &image)
{
    const double power = std::log2(std::min(image.width, image.height));
    return 1 << (int(power) - (power - int(power) < 0.1 ? 1 : 0));
}

// --- aligning

namespace {

/// Follows the specimen, as far as the image reaches.
IRect Followed(const IRect &region, const DPoint &shift, const TImage &image)
{
    const int left = std::clamp(region.left + RoundToInt(shift.x), 0, image.width - region.Width());
    const int top = std::clamp(region.top + RoundToInt(shift.y), 0, image.height - region.Height());
    return {left, top, left + region.Width(), top + region.Height()};
}

void ShiftAndRefresh(TImage &image, const DPoint &shift)
{
    if (shift == DPoint())
        return;
    image.Shift(float(shift.x), float(shift.y));
    image.UpdateDisplay(true);
}

} // namespace

TSeriesAligner::TSeriesAligner(const TShiftMeasure &how, const IRect *region, bool wholePixels)
    : mHow(how), mRegion(region), mWholePixels(wholePixels)
{
}

DPoint TSeriesAligner::Align(TImage &next)
{
    const auto asItCame = TRef<TImage>::Adopt(new TImage(next));
    DPoint shift;
    if (mBefore) {
        const int width = next.width, height = next.height, half = int(0.8 * std::min(width, height)) / 2;
        const IRect middle(width / 2 - half, height / 2 - half, width / 2 + half, height / 2 + half);
        const IRect region = Followed(mRegion ? *mRegion : middle, mShift, next);
        mShift = mShift + MeasureShift(*mBefore, next, mHow, &region);
        shift = mWholePixels ? DPoint(RoundToInt(mShift.x), RoundToInt(mShift.y)) : mShift;
        ShiftAndRefresh(next, shift);
    }
    const char *const method = !mBefore ? "" : mHow.method == kCrossCorrelation ? "AlignByCrossCorrelation: "
                                                                                 : "AlignByPhaseCorrelation: ";
    WriteToLog(QString::asprintf("%sShift of image # %d is (%.3f , %.3f) pixels\n", method, ++mCount, shift.x, shift.y));
    mBefore = asItCame;
    return shift;
}

std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how,
                                   const IRect *region, bool wholePixels)
{
    std::vector<DPoint> shifts(images.size());
    TSeriesAligner aligner(how, region, wholePixels);
    for (size_t i = 0; i < images.size(); ++i) {
        ProcessEvents();
        if (StopFlag)
            break;
        shifts[i] = aligner.Align(*images[i]);
    }
    return shifts;
}

DPoint AlignTwoImages(const TImage &first, TImage &second, const TShiftMeasure &how)
{
    const DPoint shift = MeasureShift(first, second, how);
    ShiftAndRefresh(second, shift);
    return shift;
}
