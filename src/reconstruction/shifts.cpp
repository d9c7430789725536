#include "reconstruction/shifts.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "processing/checks.h"
#include "processing/geometry.h"
#include "reconstruction/contrast.h"
#include "reconstruction/correlation.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// From the middle of a parabola to its top, or nowhere when that isn't near.
DPoint WayToTop(const DPoint &slope, const DPoint &bend, double twist, double near)
{
    // On a ridge, rounding would tell the place along it.
    constexpr double kLeastBend = 1e-3;
    const double least = kLeastBend * (bend.x + bend.y), bendX = bend.x + least, bendY = bend.y + least;
    const double determinant = bendX * bendY - twist * twist;
    const DPoint way(twist * slope.y - bendY * slope.x, twist * slope.x - bendX * slope.y);
    return std::max(std::abs(way.x), std::abs(way.y)) < near * determinant ? 1 / determinant * way : DPoint();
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
    const double share = 2 / (n * (fourths - squares * squares / n));
    const DPoint curvature(share * (bend.x - squares / n * sum), share * (bend.y - squares / n * sum));
    return DPoint(x, y) + WayToTop(1 / (n * squares) * slope, curvature, twist / (squares * squares), radius);
}

/// That of the parabola through a pixel and those beside it.
double HeightOfTop(const TArray &values, int x, int y)
{
    const auto at = [&](int i, int j) { return double(values.ValueAt(x + i, y + j)); };
    const double height = at(0, 0), twist = (at(1, 1) + at(-1, -1) - at(1, -1) - at(-1, 1)) / 4;
    const DPoint slope((at(1, 0) - at(-1, 0)) / 2, (at(0, 1) - at(0, -1)) / 2);
    const DPoint bend(at(1, 0) + at(-1, 0) - 2 * height, at(0, 1) + at(0, -1) - 2 * height);
    return height + Dot(slope, WayToTop(slope, bend, twist, 1)) / 2;
}

/// A peak of likeness.
struct TTop {
    int x = 0, y = 0; ///< the shift
    double height = 0;
    double noise = 0; ///< deviation that noise has there

    bool Counts() const { return height > 5.5 * noise * (1 - height * height); }
    /// So much lower another one may be, and yet the true one.
    double Doubt() const { return 4 * noise * (1 - height); }
};

struct TTops : std::vector<TTop> {
    void operator+=(const TTops &others) { insert(end(), others.begin(), others.end()); }
};

/// Those that noise doesn't make, of parts of that size. The share of their pixels that noise fills
/// independently is that of the frequencies which are left.
TTops FindTops(const TArray &likeness, const QSize &part, double share)
{
    const int middleX = likeness.width / 2, middleY = likeness.height / 2;
    const double noise = 1 / std::sqrt(share * part.width() * part.height());
    const float least = float(std::min(2 * noise, 0.2));           // far below what counts
    const double leastShown = 0.25 * part.width() * part.height(); // a few particles are soon alike
    return GatherParts<TTops>(likeness.height - 2, RowsPerPiece(likeness.width), [&](qint64 begin, qint64 end) {
        TTops tops;
        for (int y = int(begin) + 1; y <= end; ++y)
            for (int x = 1; x < likeness.width - 1; ++x) {
                const float value = likeness.ValueAt(x, y), rounding = 1e-5f * value;
                bool isHighest = value > least;
                for (int i = 0; i < 9 && isHighest; ++i)
                    isHighest = value + rounding >= likeness.ValueAt(x + i % 3 - 1, y + i / 3 - 1);
                if (!isHighest)
                    continue;
                const int shiftX = x - middleX, shiftY = y - middleY;
                const double shown = double(part.width() - std::abs(shiftX)) * (part.height() - std::abs(shiftY));
                if (shown < leastShown)
                    continue;
                const TTop top{shiftX, shiftY, HeightOfTop(likeness, x, y), 1 / std::sqrt(share * shown)};
                if (top.Counts())
                    tops.push_back(top);
            }
        return tops;
    });
}

/// The one that explains the images best. A crystal looks the same one period further: of all that
/// may be as good, the smallest shift counts, since specimens drift slowly.
TTop BestTop(const TTops &tops, const TArray &likeness)
{
    const auto isWorse = [](const TTop &a, const TTop &b) { return a.height - a.Doubt() < b.height - b.Doubt(); };
    const TTop best = *std::max_element(tops.begin(), tops.end(), isWorse);
    // Noise makes peaks on a broad one, which repeat nothing.
    const auto isBehindValley = [&](const TTop &top) {
        constexpr int kSteps = 32;
        const int middleX = likeness.width / 2, middleY = likeness.height / 2;
        bool isBehind = false;
        for (int i = 1; i < kSteps && !isBehind; ++i) {
            const int x = best.x + (top.x - best.x) * i / kSteps, y = best.y + (top.y - best.y) * i / kSteps;
            isBehind = likeness.ValueAt(middleX + x, middleY + y) < best.height / 2;
        }
        return isBehind;
    };
    const auto distance = [](const TTop &top) { return std::hypot(top.x, top.y); };
    const double least = std::max(best.height - best.Doubt() - 0.01, best.height / 2);
    constexpr double kRounding = 1e-4;
    TTop smallest = best;
    for (const TTop &top : tops) {
        if (top.height < least)
            continue;
        const bool isAsGood = top.height >= best.height - kRounding; // as all along a line, where nothing tells
        if (distance(top) < distance(smallest) && (isAsGood || isBehindValley(top)))
            smallest = top;
    }
    return smallest;
}

constexpr int kSmoothings = 2; ///< else noise moves smooth objects
enum TSign { kSameSign, kAnySign };

/// What one look at two images tells.
struct TLook {
    DPoint shift;
    TContrast contrast = kAllContrast; ///< by which it was found
    double clarity = 0;                ///< deviations from chance, which reaches about ten itself
    double likeness = 0;               ///< 1 is the same
};

/// Two clean images that are compared again and again.
class TComparison {
public:
    TComparison(TImage first, TImage second, const TShiftMeasure &how)
        : mFirst(std::move(first)), mSecond(std::move(second)), mHow(how)
    {}

    /// The same of a region of the first image.
    TComparison Within(const QRect &region) const
    {
        TComparison part(*this);
        part.mRegion = region;
        return part;
    }

    /// The same with sums of 2 x 2 pixels, where enough are left.
    TComparison Binned() const
    {
        TComparison binned(*this);
        constexpr int kLeast = 64;
        if (std::min(mFirst.width, mFirst.height) < kLeast)
            return binned;
        BinImage(binned.mFirst, 2);
        BinImage(binned.mSecond, 2);
        binned.mPixel = 2 * mPixel;
        if (mRegion)
            binned.mRegion = QRect(mRegion->x() / 2, mRegion->y() / 2, mRegion->width() / 2, mRegion->height() / 2);
        if (!CommonSampling(mFirst, mSecond))
            binned.mHow.cutoff *= 2; // of the highest frequency
        return binned;
    }

    /// So many pixels around a shift, which stays when nothing tells another.
    TLook LookAround(const DPoint &known, int reach, TContrast contrast, TSign sign) const
    {
        const DPoint place = 1. / mPixel * known;
        const QPoint moved(RoundToInt(place.x), RoundToInt(place.y));
        const QRect shown = ShownByBoth(moved);
        if (shown.isEmpty())
            return {known, contrast};
        // The first turns its waves around whose contrast another focus has reversed.
        const TFrequencyFilter ofFirst(mFirst, mSecond, mHow, shown.width(), shown.height());
        const TFrequencyFilter ofSecond(mFirst, mSecond, {mHow.method, mHow.cutoff}, shown.width(), shown.height());
        const double smoothShare = mPixel > 1 ? 0.3 : 0.12; // of the frequencies is left by smoothing
        // A cut-off further out changes nothing.
        const bool isFiltered =
            mHow.method == kPhaseCorrelation && (mHow.focusDifference != 0 || ofSecond.Share() < 2 * smoothShare);
        // Text that reaches into a region may be far brighter than the rest. So may a spot that is all there is.
        const float mostDeviations = mRegion ? 3.3f : 12;
        const TArray a =
            ContrastOf(mFirst, mPixel, shown, {}, contrast, mostDeviations, isFiltered ? &ofFirst : nullptr);
        const DPoint offset = place - DPoint(moved);
        const TArray b = ContrastOf(mSecond, mPixel, shown.translated(moved), offset, contrast, mostDeviations,
                                    isFiltered ? &ofSecond : nullptr);

        // One further than peaks may stand, so that each has neighbours.
        const int far = (reach + mPixel - 1) / mPixel;
        const double most = mRegion ? 0.5 : 0.6; // of a side: whole images may be fields that overlap by half
        const QSize reached(std::min(far, int(most * shown.width())) + 1,
                            std::min(far, int(most * shown.height())) + 1);
        TLikeness likeness = Likeness(a, b, offset, reached);
        const TTop best =
            BestOf(likeness.at, sign, shown.size(), isFiltered ? std::min(smoothShare, ofSecond.Share()) : smoothShare);
        if (best.height == 0)
            return {known, contrast};
        const QPoint middle(likeness.at.width / 2, likeness.at.height / 2);
        const DPoint top = TopAround(likeness.at, middle.x() + best.x, middle.y() + best.y);
        const double clarity = std::atanh(std::min(best.height, 0.999999)) * std::sqrt(likeness.waves);
        return {known + double(mPixel) * (top - DPoint(middle)), contrast, clarity, best.height};
    }

private:
    /// Cameras often have odd pixels at their edges, and smoothing has lacked neighbours there.
    int EdgeOf(int size) const { return std::min(std::max(size / 64, 2 / mPixel), size / 8); }

    /// In the first image.
    QRect ShownByBoth(const QPoint &moved) const
    {
        const int x = EdgeOf(mFirst.width), y = EdgeOf(mFirst.height);
        const QRect inside = QRect(0, 0, mFirst.width, mFirst.height).adjusted(x, y, -x, -y);
        QRect shown = inside & inside.translated(-moved);
        if (mRegion)
            shown &= *mRegion;
        if (!shown.isEmpty())
            shown.setSize({QuickSize(shown.width(), -1), QuickSize(shown.height(), -1)});
        return shown;
    }

    /// The likeness is turned around when that shows a better one.
    static TTop BestOf(TArray &likeness, TSign sign, const QSize &part, double share)
    {
        const auto bestOf = [&](const TArray &values) {
            const TTops tops = FindTops(values, part, share);
            return tops.empty() ? TTop{} : BestTop(tops, values);
        };
        const TTop best = bestOf(likeness);
        if (sign == kSameSign)
            return best;
        // Contrast turns around at focus 0, but a crystal also looks so half a period further on.
        constexpr double kClearly = 1.5;
        TArray reversed = likeness;
        reversed *= -1;
        const TTop other = bestOf(reversed);
        if (other.height <= kClearly * best.height)
            return best;
        likeness = std::move(reversed);
        return other;
    }

    TImage mFirst, mSecond;
    TShiftMeasure mHow;
    std::optional<QRect> mRegion;
    int mPixel = 1; ///< of the images as they came, along each side
};

constexpr double kBeyondChance = 13; ///< what is clearer

/// Each kind of contrast mends what misleads the one before, and is misled by something else.
TLook ClearestLook(const TComparison &images, int reach, int method)
{
    TLook best = images.LookAround({}, reach, kAllContrast, kAnySign);
    if (const TLook look = images.LookAround({}, reach, kFromSpecimen, kAnySign); look.clarity > best.clarity)
        best = look;
    // Who chooses cross correlation wants strong contrast to count: phases have to be much clearer then.
    constexpr double kMuchClearer = 2;
    const double least = std::max(kBeyondChance, (method == kPhaseCorrelation ? 1 : kMuchClearer) * best.clarity);
    const TLook phases = images.LookAround({}, reach, kPhases, kAnySign);
    // Where all contrast is slow and moves, the edges are left for phases: they stand still.
    constexpr double kAll = 0.99;
    const bool areEdges = best.likeness > kAll && Length(phases.shift) < Length(best.shift);
    return phases.clarity > least && !areEdges ? phases : best;
}

bool CanBeCompared(const TImage &first, const TImage &second)
{
    if (!AreInRealSpace(first, second))
        return false;
    if (first.width == second.width && first.height == second.height)
        return true;
    ShowMessage("Images need to have the same dimensions");
    return false;
}

/// Without clarity when they tell nothing. The images as they came tell how much noise there is.
TLook ShiftShownBy(const TComparison &images, const TImage &first, const TImage &second, int method)
{
    const TComparison binned = images.Binned();
    const TLook clearest = ClearestLook(binned, std::max(first.width, first.height), method);
    // From now on both parts show the same, as far as the shift is known.
    constexpr int kNear = 8, kMostLooks = 4;
    TLook last = clearest;
    DPoint before;
    for (int look = 1; look == 1 || (look < kMostLooks && Length(last.shift - before) > 0.5); ++look) {
        before = last.shift;
        last = binned.LookAround(before, kNear, clearest.contrast, kAnySign);
    }
    // What was alike by chance, as where an image has moved out of sight, is so no longer.
    const bool isDoubtful = clearest.clarity < kBeyondChance;
    constexpr double kConfirmed = 0.5;
    // Images that are hardly alike and have little noise don't show the same.
    constexpr double kHardlyAlike = 0.3;
    if (isDoubtful
        && (last.clarity < kConfirmed * clearest.clarity
            || (last.likeness < kHardlyAlike && HasLittleNoise(first) && HasLittleNoise(second))))
        return {};
    // All pixels tell parts of one. Strong contrast does it better than phases, where it belongs to what
    // these have found: the less clear they are, the further off they may be.
    const TContrast strong = clearest.contrast == kPhases ? kFromSpecimen : clearest.contrast;
    const DPoint shift = images.LookAround(last.shift, kNear, strong, kAnySign).shift;
    const double doubt = std::max(0.3, 8 / last.clarity);
    TLook result = clearest;
    result.shift = strong == clearest.contrast || Length(shift - last.shift) < doubt ? shift : last.shift;
    return result;
}

/// Whether a part of both clean images is the same where it lies, as text and a scale are.
bool StandsStill(const TImage &first, const TImage &second, const QRect &part)
{
    double sums[2] = {}, squares[2] = {}, products = 0;
    for (int y = part.top(); y <= part.bottom(); ++y) {
        for (int x = part.left(); x <= part.right(); ++x) {
            const double a = double(first.array.ValueAt(x, y)), b = double(second.array.ValueAt(x, y));
            sums[0] += a;
            sums[1] += b;
            squares[0] += a * a;
            squares[1] += b * b;
            products += a * b;
        }
    }
    constexpr double kSame = 0.8;
    const double count = double(part.width()) * part.height();
    const double variances = (squares[0] - sums[0] * sums[0] / count) * (squares[1] - sums[1] * sums[1] / count);
    return variances > 0 && products - sums[0] * sums[1] / count > kSame * std::sqrt(variances);
}

} // namespace

TComparedImage Compared(const TImage &image)
{
    return {TRef<TImage>::Adopt(new TImage(image)), TRef<TImage>::Adopt(new TImage(Cleaned(image, kSmoothings)))};
}

std::optional<DPoint> FindShift(const TComparedImage &one, const TComparedImage &other, const TShiftMeasure &how,
                                const IRect *region)
{
    const TImage &first = *one.asItCame, &second = *other.asItCame;
    if (!CanBeCompared(first, second))
        return {};
    const TComparison whole(*one.clean, *other.clean, how);
    const auto shownBy = [&](const TComparison &images) { return ShiftShownBy(images, first, second, how.method); };
    const auto found = [](const TLook &look) { return look.clarity > 0 ? std::optional(look.shift) : std::nullopt; };
    if (region)
        return found(shownBy(whole.Within(region->ToRect())));
    // Text and a scale near an edge stand still.
    const int width = first.width, height = first.height, x = width / 10, y = height / 10;
    const TLook middle = shownBy(whole.Within(QRect(0, 0, width, height).adjusted(x, y, -x, -y)));
    const QRect edges[] = {{0, 0, width, y}, {0, height - y, width, y}, {0, 0, x, height}, {width - x, 0, x, height}};
    const auto isStill = [&](const QRect &edge) { return StandsStill(*one.clean, *other.clean, edge); };
    if (middle.clarity > kBeyondChance || std::any_of(std::begin(edges), std::end(edges), isStill))
        return found(middle);
    // More pixels alone make everything a little clearer.
    constexpr double kClearer = 1.3;
    const TLook all = shownBy(whole);
    return found(all.clarity > kClearer * middle.clarity ? all : middle);
}

DPoint MeasureShift(const TImage &first, const TImage &second, const TShiftMeasure &how)
{
    if (!CanBeCompared(first, second))
        return {};
    const std::optional<DPoint> shift = FindShift(Compared(first), Compared(second), how);
    if (!shift)
        WriteToLog("Nothing tells how far the second image has moved\n");
    return shift.value_or(DPoint());
}

DPoint MeasureShiftNear(const DPoint &known, int reach, const TImage &first, const TImage &second,
                        const TShiftMeasure &how)
{
    if (!CanBeCompared(first, second))
        return known;
    const TComparison images(Cleaned(first, 1), Cleaned(second, 1), how);
    const TLook look = images.LookAround(known, reach, how.contrast, kSameSign);
    constexpr double kChance = 2; // so near, and where few waves tell the place
    return look.clarity > kChance ? look.shift : known;
}
