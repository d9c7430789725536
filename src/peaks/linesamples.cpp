/*
 * Cuts out the samples of a curve that belong to each of its lines, for a fit. The constructor
 * turns places into centres and derives the smoothing from the least distance between lines; this
 * decides how the curve is judged, while the samples handed out are the unsmoothed ones. Around
 * walks outwards from a centre until the level has fallen far enough and a valley is reached.
 */
#include "peaks/linesamples.h"

#include "core/numbers.h"
#include "documents/image.h"
#include "peaks/peakpixels.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace {

constexpr int kLeast = 10; ///< samples of a line, unless lines lie closer

} // namespace

// Keeps a pointer into the curve's values, so the curve must outlive this object. A place outside
// keeps its index with a centre of −1.
TLineSamples::TLineSamples(const TImage &curve, const std::vector<DPoint> &places)
    : mValues(curve.array.Read()), mStep(curve.isComplex ? 2 : 1), mWidth(curve.width), mDistance(INT_MAX)
{
    for (const DPoint &place : places)
        mCentres.push_back(place.x >= 0 && place.x < mWidth ? RoundToInt(place.x) : -1);
    for (size_t i = 1; i < mCentres.size(); ++i)
        if (mCentres[i] >= 0 && mCentres[i - 1] >= 0)
            mDistance = std::min(mDistance, std::abs(mCentres[i] - mCentres[i - 1]));
    if (mWidth > 100 && mDistance > 9)
        mSmoothing = mDistance <= 15 ? 1 : 2;
}

double TLineSamples::Level(int x) const
{
    double sum = 0;
    for (int i = x - mSmoothing; i <= x + mSmoothing; ++i)
        sum += At(WrappedIndex(i, mWidth));
    return sum / (2 * mSmoothing + 1);
}

bool TLineSamples::IsValley(int x) const
{
    // One side must be higher, so a flat stretch is no valley.
    const double left = Level(x - 1), middle = Level(x), right = Level(x + 1);
    return middle <= left && middle <= right && (middle < left || middle < right);
}

double TLineSamples::LowestLevel(int first, int last) const
{
    double lowest = HUGE_VAL;
    // Leaves out the ends, where smoothing would wrap around. An empty range gives HUGE_VAL.
    for (int x = std::max(first, mSmoothing); x <= std::min(last, mWidth - 1 - mSmoothing); ++x)
        lowest = std::min(lowest, Level(x));
    return lowest;
}

/// As for images: down to the lowest sample before the next line, on the side where that is
/// higher. On a slope, the other side leads down past the foot of the line.
double TLineSamples::LevelAtWidth(int centre) const
{
    int around = mWidth / 4;
    for (const int other : mCentres)
        if (other >= 0 && other != centre)
            around = std::min(around, std::abs(other - centre));
    const double top = Level(centre);
    const auto [lower, higher] =
        std::minmax({LowestLevel(centre - around, centre), LowestLevel(centre, centre + around)});
    // With a top of 10 and lowest levels of 0 and 4, the foot is 4. A side that never falls below
    // the top cannot serve.
    const double foot = higher < top ? higher : lower;
    return foot + kHeightAtWidth * (top - foot);
}

std::vector<TSample> TLineSamples::Around(size_t line) const
{
    const int centre = mCentres[line], least = std::min(kLeast, mDistance);
    std::vector<TSample> samples;
    if (centre <= least / 2 || centre >= mWidth - least / 2)
        return samples;
    // On a slope, the other side has no foot.
    const double low = LevelAtWidth(centre);
    bool isFoot = false;
    int below = 0;
    for (int k = 0; k < least || (k < mWidth / 2 && (!isFoot || below < kSamplesBelow)); ++k) {
        // The offsets run 0, −1, 1, −2, 2 and so on; the first one past either end stops both
        // sides.
        const int offset = k % 2 ? -(k + 1) / 2 : k / 2, x = centre + offset;
        if (x < 0 || x >= mWidth)
            break;
        samples.push_back({double(offset), 0, At(x)});
        const bool isLow = Level(x) < low;
        isFoot |= isLow && IsValley(x);
        below += isLow;
    }
    return samples;
}
