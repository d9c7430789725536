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

/// The second image begins by the offset further on than it should.
TRef<TImage> CorrelatePhases(const TImage &first, const TImage &second, const TShiftMeasure &how, const DPoint &offset)
{
    return CorrelateRegions(first, second, nullptr, nullptr, [&](TArray &a, const TArray &b) {
        const int width = a.width, height = a.height;
        const TFrequencies frequencies(first, second, width, height, how.cutoff);
        const double limit = frequencies.cutoff * frequencies.cutoff;
        const double focusPhase = Pi * double(how.wavelength) * how.focusDifference;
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
        MoveSpectrum(a, offset);
    });
}

} // namespace

TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, float cutoff, float focusDifference,
                              float wavelength)
{
    return CorrelatePhases(first, second, {kPhaseCorrelation, cutoff, focusDifference, wavelength}, {});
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
    double sum = 0, moment = 0, squares = 1e-9; // so that the slope across a line is 0

    TFade(int size, double begin, double share)
    {
        for (int i = 0; i < size; ++i) {
            const double place = i + 0.5 - begin;
            const double weight = EdgeWeight(share * size - std::min(place, size - place), share * size);
            weights.push_back(weight);
            places.push_back(place - size / 2.);
            sum += weight;
            moment += weight * places.back();
            squares += weight * places.back() * places.back();
        }
    }
};

struct TWeightedSums {
    double values = 0, alongX = 0, alongY = 0;

    void operator+=(const TWeightedSums &other)
    {
        values += other.values;
        alongX += other.alongX;
        alongY += other.alongY;
    }
};

/// A part without its mean and slope, which would drown weak contrast, and faded to its edges
/// over a share of each side. What counts begins by the offset further on, less than a pixel.
TImage FadedPart(const TImage &image, const QRect &part, const DPoint &offset, double share)
{
    TImage faded(image, IRect(part.x(), part.y(), part.x() + part.width(), part.y() + part.height()));
    const TFade columns(faded.width, offset.x, share), rows(faded.height, offset.y, share);
    const int width = faded.width, floats = faded.isComplex ? 2 : 1;
    float *const pixels = faded.array.Write();
    for (int component = 0; component < floats; ++component) {
        const auto rowOf = [=](qint64 y) { return pixels + y * width * floats + component; };
        const auto sums = GatherParts<TWeightedSums>(faded.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            const double *const weights = columns.weights.data(), *const places = columns.places.data();
            TWeightedSums whole;
            for (qint64 y = begin; y < end; ++y) {
                const float *const row = rowOf(y);
                double values = 0, alongX = 0;
                for (int x = 0; x < width; ++x) {
                    const double value = weights[x] * double(row[x * floats]);
                    values += value;
                    alongX += value * places[x];
                }
                const double weight = rows.weights[size_t(y)];
                whole += {weight * values, weight * alongX, weight * values * rows.places[size_t(y)]};
            }
            return whole;
        });
        const double mean = sums.values / (columns.sum * rows.sum);
        const double slopeX = (sums.alongX - mean * columns.moment * rows.sum) / (columns.squares * rows.sum);
        const double slopeY = (sums.alongY - mean * columns.sum * rows.moment) / (columns.sum * rows.squares);
        ParallelRanges(faded.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            const double *const weights = columns.weights.data(), *const places = columns.places.data();
            for (qint64 y = begin; y < end; ++y) {
                float *const row = rowOf(y);
                const double ofRow = mean + slopeY * rows.places[size_t(y)], weight = rows.weights[size_t(y)];
                for (int x = 0; x < width; ++x)
                    row[x * floats] = float(weight * weights[x]) * (row[x * floats] - float(ofRow + slopeX * places[x]));
            }
        });
    }
    faded.ValuesChanged();
    return faded;
}

/// As far as a peak stays near its height to all sides: broad ones tell their place by many pixels.
int RadiusOfTop(const TArray &values, int x, int y)
{
    constexpr int kMost = 16;
    constexpr float kNearTop = 0.8f;
    const int room = std::min({x, y, values.width - 1 - x, values.height - 1 - y, kMost});
    int radius = 1;
    const auto isNearTop = [&](int r) {
        return values.ValueAt(x - r, y) + values.ValueAt(x + r, y) + values.ValueAt(x, y - r) + values.ValueAt(x, y + r)
               >= 4 * kNearTop * values.ValueAt(x, y);
    };
    while (radius < room && isNearTop(radius + 1))
        ++radius;
    return radius;
}

/// Between the pixels, as the parabola through all pixels around it has it.
DPoint TopAround(const TArray &values, int x, int y)
{
    if (x < 1 || y < 1 || x >= values.width - 1 || y >= values.height - 1)
        return DPoint(x, y);
    const int radius = RadiusOfTop(values, x, y);
    double n = 0, squares = 0, fourths = 0; // of the distances along one axis
    for (int i = -radius; i <= radius; ++i) {
        n += 1;
        squares += i * i;
        fourths += double(i) * i * i * i;
    }
    double sum = 0, twist = 0;
    DPoint slope, bend;
    for (int j = -radius; j <= radius; ++j)
        for (int i = -radius; i <= radius; ++i) {
            const double value = values.ValueAt(x + i, y + j);
            sum += value;
            slope = slope + value * DPoint(i, j);
            bend = bend + value * DPoint(i * i, j * j);
            twist += value * i * j;
        }
    slope = 1 / (n * squares) * slope;
    twist /= squares * squares;
    const double share = 2 / (n * (fourths - squares * squares / n));
    const DPoint curvature(share * (bend.x - squares / n * sum), share * (bend.y - squares / n * sum));
    const double determinant = curvature.x * curvature.y - twist * twist;
    if (!(determinant > 0))
        return DPoint(x, y);
    const DPoint top = 1 / determinant * DPoint(twist * slope.y - curvature.y * slope.x,
                                                twist * slope.x - curvature.x * slope.y);
    return std::max(std::abs(top.x), std::abs(top.y)) < radius ? DPoint(x + top.x, y + top.y) : DPoint(x, y);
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

constexpr int kLeastSide = 16; ///< of what both images show

/// What both images show when the second one has a certain shift.
struct TOverlap {
    TImage first, second;
    DPoint offset; ///< the second begins so much further on, less than a pixel
};

/// The largest number up to this one whose transforms are quick: with small factors alone.
int QuickSize(int size)
{
    for (; size > 1; --size) {
        int rest = size;
        for (const int factor : {2, 3, 5})
            while (rest % factor == 0)
                rest /= factor;
        if (rest == 1)
            break;
    }
    return size;
}

std::optional<TOverlap> OverlapAt(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst,
                                  double fade, int leastSide)
{
    const QPoint moved(RoundToInt(shift.x), RoundToInt(shift.y));
    QRect shown = ofFirst & WithoutBorder(second).translated(-moved);
    if (std::min(shown.width(), shown.height()) < leastSide)
        return {};
    shown.setSize({QuickSize(shown.width()), QuickSize(shown.height())});
    const DPoint offset = shift - DPoint(moved);
    return TOverlap{FadedPart(first, shown, {}, fade), FadedPart(second, shown.translated(moved), offset, fade), offset};
}

struct TProducts {
    double both = 0, first = 0, second = 0;

    void operator+=(const TProducts &other)
    {
        both += other.both;
        first += other.first;
        second += other.second;
    }
};

/// Leaves the transform of the correlation in that of the first part, and gives how alike both
/// are: 1 when they are the same. Smoothed, as if TImage::Smooth had run twice over each: the
/// finest detail is mostly noise, or changes with the focus.
double Correlate(TArray &first, const TArray &second, const DPoint &offset, bool smoothed)
{
    const auto cosines = [](int size) {
        std::vector<float> values;
        for (int i = 0; i < size; ++i)
            values.push_back(float(1 + 2 * std::cos(TwoPi * i / size)));
        return values;
    };
    const std::vector<float> columns = cosines(first.width), rows = cosines(first.height);
    const double norms[] = {first.Norm(), second.Norm()}; // as products of bright images leave the range of floats
    if (!(norms[0] > 0 && norms[1] > 0)) {
        first = 0.0f;
        return 0;
    }
    const float scaleA = float(1 / norms[0]), scaleB = float(1 / norms[1]);
    const int width = first.width;
    TPixel *const elements = Elements(first);
    const TPixel *const others = Elements(second);
    MoveSpectrum(first, -1 * offset);
    const TProducts products = GatherParts<TProducts>(first.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        TProducts part;
        for (qint64 y = begin; y < end; ++y) {
            const float *const column = columns.data();
            const float row = rows[size_t(y)];
            TPixel *const a = elements + y * width;
            const TPixel *const b = others + y * width;
            for (int x = 0; x < width; ++x) {
                const float once = smoothed ? (1 + row * column[x]) / 10 : 1, weight = once * once * once * once;
                const float aRe = a[x].real() * scaleA, aIm = a[x].imag() * scaleA;
                const float bRe = b[x].real() * scaleB, bIm = b[x].imag() * scaleB;
                const float re = weight * (aRe * bRe + aIm * bIm), im = weight * (aRe * bIm - aIm * bRe);
                a[x] = TPixel(re, im);
                part.both += double(re);
                part.first += double(weight * (aRe * aRe + aIm * aIm));
                part.second += double(weight * (bRe * bRe + bIm * bIm));
            }
        }
        return part;
    });
    return products.both / std::max(std::sqrt(products.first * products.second), 1e-30);
}

TRef<TImage> CrossCorrelation(const TOverlap &parts, bool smoothed)
{
    return CorrelateRegions(parts.first, parts.second, nullptr, nullptr, [&](TArray &a, const TArray &b) {
        Correlate(a, b, parts.offset, smoothed);
    });
}

/// Less than any other when too little is shown by both, or memory runs out.
double LikenessAt(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst)
{
    const auto parts = OverlapAt(shift, first, second, ofFirst, 0.05, kLeastSide);
    if (!parts)
        return -1;
    TArray a = parts->first.array, b = parts->second.array;
    a.FFT();
    b.FFT();
    return a.isComplex && b.isComplex ? Correlate(a, b, parts->offset, true) : -1;
}

constexpr double kLeastPeriod = 2;

/// A crystal looks the same one period further: the shifts around this one at which it does, and
/// a closer look at this one. None when nothing repeats.
std::vector<DPoint> RepeatedShifts(const DPoint &shift, const TImage &first, const TImage &second, const QRect &ofFirst)
{
    const auto wide = OverlapAt(shift, first, second, ofFirst, 0.5, kLeastSide);
    const TRef<TImage> correlation = wide ? CrossCorrelation(*wide, false) : nullptr;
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

    std::vector<double> likeness;
    for (const DPoint &trial : shifts)
        likeness.push_back(LikenessAt(trial, first, second, ofFirst));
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
    DPoint shift, atFirst;
    for (int look = 0; look < kMostLooks; ++look) {
        const double fade = look == 0 ? 0 : look == 1 ? 0.5 : 0.05;
        const std::optional<TOverlap> parts = OverlapAt(shift, first, second, ofFirst, fade, look > 0 ? kLeastSide : 1);
        if (!parts)
            break;
        const TRef<TImage> correlation = how.method == kCrossCorrelation
                                             ? CrossCorrelation(*parts, true)
                                             : CorrelatePhases(parts->first, parts->second, how, parts->offset);
        if (!correlation)
            return {};
        const DPoint missing = ShiftOfMaximum(*correlation, how.method);
        shift = shift + missing;
        if (look == 0)
            atFirst = shift;
        if (look > 1 && Length(missing) < kNear)
            break;
    }
    // The middle tells enough of what follows.
    constexpr int kMostSide = 512, kMostSteps = 6;
    QRect middle(QPoint(), ofFirst.size().boundedTo({kMostSide, kMostSide}));
    middle.moveCenter(ofFirst.center());
    // In strong noise a further look may lose what the first one had. Another focus changes the contrast.
    constexpr double kFar = 5;
    if (Length(shift - atFirst) > kFar && how.focusDifference == 0
        && LikenessAt(atFirst, first, second, middle) > LikenessAt(shift, first, second, middle))
        shift = atFirst;
    // Each step reaches a few periods further.
    for (int step = 0; step < kMostSteps; ++step) {
        const DPoint before = std::exchange(shift, BestPeriod(shift, first, second, middle));
        if (Length(shift - before) < 1)
            break;
    }
    return shift;
}

void MoveSpectrum(TArray &spectrum, const DPoint &shift)
{
    if (shift == DPoint())
        return;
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
