/*
 * Chooses the pixels that a peak is fitted to, from its middle outwards, until there are enough.
 * TOutwardOrder supplies the offsets, and Take follows them while it counts valleys, pixels lower
 * than their neighbours on two opposite sides. PixelAt comes first: what it lets through lies far
 * enough inside for reads within mReach. ShareAmong, where pixels are to be divided among peaks,
 * has to run before Take. mUsed carries over between calls of Take, so the order of peaks can
 * matter.
 */
#include "peaks/peakpixels.h"

#include "core/spiral.h"

#include <algorithm>
#include <cmath>

TOutwardOrder TOutwardOrder::OfWindow(int size)
{
    TOutwardOrder order;
    order.mSize = size;
    order.mTaken.resize(size_t(size) * size);
    return order;
}

TOutwardOrder TOutwardOrder::OfDisc(int radius)
{
    TOutwardOrder order;
    const TSpiral spiral(radius);
    for (int i = 0; i < spiral.count; ++i)
        order.mOffsets.emplace_back(spiral.dx[i], spiral.dy[i]);
    return order;
}

const QPoint *TOutwardOrder::At(int i)
{
    // With size 26 a turn takes about 163 steps and widens the radius by 0.24 pixels. Turns this
    // close miss few pixels, and mTaken drops the repeats.
    const double size = mSize, angleStep = std::atan(1 / size);
    // After size³ steps the radius equals size, which is beyond the corners of the window.
    const qint64 steps = qint64(mSize) * mSize * mSize;
    for (; size_t(i) >= mOffsets.size() && mStep < steps; ++mStep) {
        const double radius = double(mStep) / (size * size), angle = double(mStep) * angleStep;
        const int x = int(radius * std::sin(angle) + 0.5 * size), y = int(radius * std::cos(angle) + 0.5 * size);
        // int() cuts towards 0, so −0.5 also lands in column 0, which is left out. Size 26 keeps 1
        // to 25, that is offsets from −12 to 12.
        if (x <= 0 || x >= mSize || y <= 0 || y >= mSize || mTaken[size_t(y) * mSize + x])
            continue;
        mTaken[size_t(y) * mSize + x] = true;
        mOffsets.emplace_back(x - mSize / 2, y - mSize / 2);
    }
    // Points into mOffsets, so it holds only until a later call has to add offsets.
    return size_t(i) < mOffsets.size() ? &mOffsets[i] : nullptr;
}

// mUsed takes its size from mValues, as values has been moved from by then; mValues must therefore
// be declared first in the class.
TPeakPixels::TPeakPixels(TArray values, TValleys valleys, int reach)
    : mValues(std::move(values)), mValleys(valleys), mReach(reach), mUsed(size_t(mValues.count))
{
}

std::optional<QPoint> TPeakPixels::PixelAt(const DPoint &place) const
{
    // Written as a negation so that NaN fails too.
    if (!(place.x >= 0 && place.x < mValues.width && place.y >= 0 && place.y < mValues.height))
        return std::nullopt;
    const int x = RoundToInt(place.x), y = RoundToInt(place.y);
    // A reach of 13 in a width of 100 lets 14 to 86 through, so that a window covers 1 to 99 at
    // most.
    if (x <= mReach || x >= mValues.width - mReach || y <= mReach || y >= mValues.height - mReach)
        return std::nullopt;
    return QPoint(x, y);
}

bool TPeakPixels::IsDark(const QPoint &pixel) const
{
    const auto meanOf = [&](int before, int behind) {
        double sum = 0;
        int count = 0;
        for (int y = std::max(pixel.y() - before, 0); y <= std::min(pixel.y() + behind, mValues.height - 1); ++y) {
            for (int x = std::max(pixel.x() - before, 0); x <= std::min(pixel.x() + behind, mValues.width - 1); ++x) {
                sum += mValues.ValueAt(x, y);
                ++count;
            }
        }
        return sum / count;
    };
    const double middle = meanOf(1, 1);
    // The 3 × 3 mean has to lie below that of 8 × 8 pixels and below that of the whole window.
    return middle < meanOf(4, 3) && middle < meanOf(mReach, mReach);
}

double TPeakPixels::LevelAtWidth(const QPoint &pixel) const
{
    const double top = At(pixel);
    double lowest = top;
    for (int y = pixel.y() - mReach; y < pixel.y() + mReach; ++y)
        for (int x = pixel.x() - mReach; x < pixel.x() + mReach; ++x)
            lowest = std::min<double>(lowest, At({x, y}));
    return lowest + kHeightAtWidth * (top - lowest);
}

double TPeakPixels::MeanAround(int x, int y, int reach) const
{
    double sum = 0;
    for (int j = y - reach; j <= y + reach; ++j)
        for (int i = x - reach; i <= x + reach; ++i)
            sum += *mValues.RealPtrWrapped(i, j);
    return sum / ((2 * reach + 1) * (2 * reach + 1));
}

bool TPeakPixels::IsLower(int x, int y, int reach, int distance) const
{
    const double level = MeanAround(x, y, reach);
    const auto isBelow = [&](int i, int j) {
        const double other = MeanAround(i, j, reach);
        // On a flat patch the means are equal, which makes no valley when kDeep but does
        // otherwise.
        return mValleys == TValleys::kDeep ? level < other : level <= other;
    };
    return (isBelow(x - distance, y) && isBelow(x + distance, y))
           || (isBelow(x, y - distance) && isBelow(x, y + distance));
}

/// Means of 3 × 3 pixels next to each other share six, so that noise alone still makes valleys of them.
bool TPeakPixels::IsValley(int x, int y) const
{
    return mValleys == TValleys::kAveraged ? IsLower(x, y, 1, 1) && IsLower(x, y, 2, 2) : IsLower(x, y, 0, 1);
}

void TPeakPixels::ShareAmong(const std::vector<DPoint> &places)
{
    // Holds the squared distance to the closest place in reach; INT_MAX, where there is none,
    // keeps no offset out.
    mNearest.assign(size_t(mValues.count), INT_MAX);
    for (const DPoint &place : places) {
        const auto pixel = PixelAt(place);
        if (!pixel)
            continue;
        for (int y = -mReach; y <= mReach; ++y) {
            int *const nearest = &mNearest[size_t(pixel->y() + y) * mValues.width + pixel->x()];
            for (int x = -mReach; x <= mReach; ++x)
                nearest[x] = std::min(nearest[x], x * x + y * y);
        }
    }
}

int TPeakPixels::Take(const QPoint &pixel, TOutwardOrder &order, const TPixelCount &count, const QPoint &origin,
                      std::vector<TSample> &samples)
{
    const double levelAtWidth = LevelAtWidth(pixel);
    int valleys = 0, below = 0;
    // With least 20 and usual 100, four valleys end the search after 60 pixels, but not before
    // kSamplesBelow samples lie below the level.
    const auto isComplete = [&](int seen) {
        return seen >= count.least && (seen >= count.usual || valleys >= 4) && below >= kSamplesBelow;
    };
    int seen = 0;
    for (; seen < count.most && !isComplete(seen); ++seen) {
        const QPoint *const offset = order.At(seen);
        if (!offset)
            break;
        const int x = pixel.x() + offset->x(), y = pixel.y() + offset->y();
        const size_t index = size_t(y) * mValues.width + x;
        // With places at x = 10 and 16 in a row, x = 14 holds 4, so the first peak, 16 away in
        // squares, leaves it out; x = 13 goes to both. Skipped pixels still count as seen.
        if (!mNearest.empty() && QPoint::dotProduct(*offset, *offset) > mNearest[index])
            continue;
        samples.push_back({double(x - origin.x()), double(y - origin.y()), mValues.ValueAt(x, y)});
        below += *mValues.RealPtrWrapped(x, y) < levelAtWidth;
        std::vector<bool>::reference used = mUsed[index];
        if (!used && IsValley(x, y))
            ++valleys;
        // Unless kDeep, a pixel once taken is no valley for later peaks. Elements of vector<bool>
        // share bytes, so calls on one object must not run at the same time.
        used = mValleys != TValleys::kDeep;
    }
    return seen;
}
