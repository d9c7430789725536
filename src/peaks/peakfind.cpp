/*
 * Finds the local maxima or minima of a plane of floats, with a map of one byte per pixel as
 * working state. Candidates are marked first, groups of touching ones are reduced to one, and a
 * scan in reading order then merges close ones, lets the stronger suppress the weaker and refines
 * the places of the winners. Losers are erased from the map during the scan, and the marks left at
 * its end make up the optional binary image. A cache of the strongest candidate per tile speeds up
 * large distances: marks may be cleared without touching it, but setting one must make its tile
 * unknown again. For images, the search runs on the clipped region and its corner is added to the
 * results.
 */
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/image.h"
#include "peaks/planepeaks.h"

#include <QPoint>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {

/// The pixels that may be peaks, and the rules that thin them out. Marks of 1 are candidates.
class TPlaneSearch {
public:
    TPlaneSearch(const float *values, int width, int height, const PeakFindCriteria &criteria,
                 std::vector<std::uint8_t> &map)
        : mValues(values), mWidth(width), mHeight(height), mCriteria(criteria), mMap(map),
          mMerging(Radius(criteria.cmRadius)), mDistance(Radius(criteria.minDistance))
    {
        // Whatever the caller's map held is replaced, and its size is set to that of the plane.
        mMap.assign(size_t(width) * height, 0);
        mTiles.assign(size_t(width / kTile + 1) * (height / kTile + 1), kUnknown);
    }

    // The order matters: the reduction needs all marks, and the scan expects single candidates
    // instead of flat areas.
    std::vector<TPlanePeak> Run()
    {
        MarkCandidates();
        ReducePlateaus();
        return Scan();
    }

private:
    /// No disc needs to be larger than the plane.
    int Radius(int wanted) const { return std::clamp(wanted, 0, mWidth + mHeight); }
    /// How far a disc extends to both sides, so many rows from its middle.
    static int Reach(int radius, int dy) { return int(std::sqrt(double(radius) * radius - double(dy) * dy)); }
    // The cast comes before the product, so that the index of a very large plane doesn't overflow
    // an int.
    size_t Index(int x, int y) const { return size_t(y) * mWidth + x; }
    QPoint PlaceOf(qint64 index) const { return {int(index % mWidth), int(index / mWidth)}; }

    template<bool maxima>
    bool IsExtreme(int x, int y) const
    {
        // Equal neighbours don't rule a pixel out, so all pixels of a flat top pass, and on a
        // constant plane every one does. At the border only the neighbours inside the plane are
        // compared.
        const float value = mValues[Index(x, y)];
        for (int j = std::max(y - 1, 0); j <= std::min(y + 1, mHeight - 1); ++j) {
            for (int i = std::max(x - 1, 0); i <= std::min(x + 1, mWidth - 1); ++i) {
                const float other = mValues[Index(i, j)];
                if (maxima ? other > value : other < value)
                    return false;
            }
        }
        return true;
    }

    void MarkCandidates()
    {
        const auto range = AcceptedValues(mCriteria);
        const float lower = range.first, upper = range.second;
        // Each piece writes only its own rows of the map and otherwise just reads the values, so
        // the pieces can run side by side.
        ParallelRanges(mHeight, RowsPerPiece(mWidth), [&](qint64 begin, qint64 end) {
            for (int y = int(begin); y < end; ++y) {
                for (int x = 0; x < mWidth; ++x) {
                    const float value = mValues[Index(x, y)];
                    if (value >= lower && value <= upper)
                        mMap[Index(x, y)] = mCriteria.findMaxima ? IsExtreme<true>(x, y) : IsExtreme<false>(x, y);
                }
            }
        });
    }

    /// Leaves one candidate of each group of neighbours, at its centre.
    void ReducePlateaus()
    {
        // A flood fill over the eight neighbours, with a list of open pixels in place of
        // recursion, so that large flat areas can't exhaust the stack.
        std::vector<size_t> centres, open;
        for (int y = 0; y < mHeight; ++y) {
            for (int x = 0; x < mWidth; ++x) {
                if (!mMap[Index(x, y)])
                    continue;
                double sumX = 0, sumY = 0, count = 0;
                open.push_back(Index(x, y));
                // A mark is cleared as soon as its pixel is put on the list, so no pixel gets
                // there twice.
                mMap[Index(x, y)] = 0;
                while (!open.empty()) {
                    const int px = int(open.back() % mWidth), py = int(open.back() / mWidth);
                    open.pop_back();
                    sumX += px;
                    sumY += py;
                    ++count;
                    for (int j = std::max(py - 1, 0); j <= std::min(py + 1, mHeight - 1); ++j) {
                        for (int i = std::max(px - 1, 0); i <= std::min(px + 1, mWidth - 1); ++i) {
                            if (mMap[Index(i, j)]) {
                                mMap[Index(i, j)] = 0;
                                open.push_back(Index(i, j));
                            }
                        }
                    }
                }
                // Marks at x = 4, 5 and 6 of one row leave the one at 5. For a ring the centre may
                // be a pixel that was no candidate itself.
                centres.push_back(Index(RoundToInt(sumX / count), RoundToInt(sumY / count)));
            }
        }
        // The centres are set only after the whole pass; one set earlier could lie ahead of the
        // loops and be taken for a new group.
        for (const size_t centre : centres)
            mMap[centre] = 1;
    }

    /// Visits the candidates of a part of a row.
    template<typename TVisit>
    void ForRow(int y, int first, int last, TVisit visit)
    {
        // The ends may lie outside the plane, as they do for discs near its border.
        const std::uint8_t *const row = &mMap[Index(0, y)];
        for (int x = std::max(first, 0); x <= std::min(last, mWidth - 1); ++x)
            if (row[x])
                visit(x, y);
    }

    /// Visits the candidates within a radius, in the pixel's own row and those below it.
    template<typename TVisit>
    void ForHalfDisc(int x, int y, int radius, TVisit visit)
    {
        // Rows above are left out because the scan has dealt with them. In the pixel's own row
        // both sides are visited.
        for (int dy = 0; dy <= radius && y + dy < mHeight; ++dy)
            ForRow(y + dy, x - Reach(radius, dy), x + Reach(radius, dy), visit);
    }

    // Large discs are looked through by tiles of the map, which know their strongest candidate.

    static constexpr int kTile = 16;
    // An unknown tile has to be searched, an empty one is known to hold no candidate.
    static constexpr qint64 kUnknown = -1, kEmpty = -2;

    // An incomplete tile at the right border counts as one: a width of 40 gives 3 tiles per row.
    qint64 &TileOf(int x, int y) { return mTiles[size_t(y / kTile) * ((mWidth + kTile - 1) / kTile) + x / kTile]; }

    /// The index of the strongest candidate of a tile, or kEmpty.
    qint64 StrongestOfTile(int left, int top, int right, int bottom)
    {
        qint64 &strongest = TileOf(left, top);
        // The remembered candidate holds as long as its own mark stands, since clearing weaker
        // ones can't change the answer. Once it has been cleared, the tile is searched again.
        if (strongest == kEmpty || (strongest >= 0 && mMap[size_t(strongest)]))
            return strongest;
        strongest = kEmpty;
        for (int y = top; y <= bottom; ++y)
            ForRow(y, left, right, [&](int i, int j) {
                // Only a stronger one replaces the current one, so of equal candidates the first
                // in reading order stays.
                if (strongest == kEmpty || IsStronger({i, j}, PlaceOf(strongest)))
                    strongest = qint64(Index(i, j));
            });
        return strongest;
    }

    /// Visits whole tiles where it can, and the candidates of the others.
    template<typename TVisitTile, typename TVisit>
    void ForHalfDiscByTiles(int x, int y, int radius, TVisitTile visitTile, TVisit visit)
    {
        for (int top = y / kTile * kTile; top <= y + radius && top < mHeight; top += kTile) {
            const int bottom = std::min(top + kTile, mHeight) - 1;
            // With left beyond right there are no whole tiles, and the rows below are visited in
            // full.
            int left = x + 1, right = x; // from the first whole tile to the last one
            // Whole tiles are possible only if all their rows lie between the pixel's row and the
            // end of the disc.
            if (top >= y && bottom <= y + radius) {
                // The bottom row is the furthest from the middle and so the narrowest; a tile that
                // fits there fits in its other rows too.
                const int reach = Reach(radius, bottom - y);
                // For x = 40 and a reach of 20 the disc covers 20 to 60 in this row, and the whole
                // tiles run from 32 to 47. At the right border a tile that the plane cuts off
                // counts as whole.
                left = (std::max(x - reach, 0) + kTile - 1) / kTile * kTile;
                right = x + reach >= mWidth - 1 ? mWidth - 1 : (x + reach + 1) / kTile * kTile - 1;
            }
            for (int i = left; i <= right; i += kTile)
                visitTile(i, top, std::min(i + kTile, mWidth) - 1, bottom);
            for (int j = std::max(top, y); j <= std::min(bottom, y + radius); ++j) {
                const int reach = Reach(radius, j - y);
                if (left > right) {
                    ForRow(j, x - reach, x + reach, visit);
                } else {
                    // Only what the whole tiles don't cover, to the left and to the right of them.
                    ForRow(j, x - reach, left - 1, visit);
                    ForRow(j, right + 1, x + reach, visit);
                }
            }
        }
    }

    /// Puts one candidate in place of all near a pixel, and gives its place.
    QPoint Merge(int x, int y)
    {
        // The pixel itself is marked when this is called, so the count is at least 1. Candidates
        // at x = 10 and 14 of one row with a radius of 4 become one at 12.
        double sumX = 0, sumY = 0, count = 0;
        ForHalfDisc(x, y, mMerging, [&](int i, int j) {
            sumX += i - x;
            sumY += j - y;
            ++count;
            mMap[Index(i, j)] = 0;
        });
        const QPoint merged(x + RoundToInt(sumX / count), y + RoundToInt(sumY / count));
        mMap[Index(merged.x(), merged.y())] = 1;
        // The merged place may lie in a tile known as empty, or be stronger than the one
        // remembered there.
        TileOf(merged.x(), merged.y()) = kUnknown;
        return merged;
    }

    bool IsStronger(const QPoint &a, const QPoint &b) const
    {
        const float first = mValues[Index(a.x(), a.y())], second = mValues[Index(b.x(), b.y())];
        return mCriteria.findMaxima ? first > second : first < second;
    }

    /// Whether a candidate is the strongest near it. Then the others go, else it does.
    bool Wins(const QPoint &place)
    {
        // The one that has beaten the last candidate mostly beats the next too.
        const QPoint offset = mStrongest - place;
        // The last winner of a comparison must still be marked and pass the same conditions as in
        // a full search: in this row or below, within the distance, and stronger. So its start at
        // (0, 0) needs no special case.
        if (mMap[Index(mStrongest.x(), mStrongest.y())] && offset.y() >= 0
            && std::hypot(offset.x(), offset.y()) <= mDistance && IsStronger(mStrongest, place)) {
            mMap[Index(place.x(), place.y())] = 0;
            return false;
        }
        QPoint best = place;
        const auto compare = [&](int x, int y) {
            const QPoint other(x, y);
            // Of equal ones the first in reading order.
            if (IsStronger(other, best) || (!IsStronger(best, other) && Index(x, y) < Index(best.x(), best.y())))
                best = other;
        };
        ForHalfDiscByTiles(
            place.x(), place.y(), mDistance,
            [&](int left, int top, int right, int bottom) {
                if (const qint64 strongest = StrongestOfTile(left, top, right, bottom); strongest != kEmpty)
                    compare(PlaceOf(strongest).x(), PlaceOf(strongest).y());
            },
            compare);
        if (best != place) {
            // The stronger one isn't accepted yet. It stays marked, and the scan decides on it
            // when it gets there.
            mStrongest = best;
            mMap[Index(place.x(), place.y())] = 0;
            return false;
        }
        // This clears the half disc including the winner itself, whose mark is therefore set again
        // below.
        ForHalfDiscByTiles(
            place.x(), place.y(), mDistance,
            [&](int left, int top, int right, int bottom) {
                // The tile is noted as empty while its marks are cleared; one that was empty
                // already needs no work.
                if (std::exchange(TileOf(left, top), kEmpty) == kEmpty)
                    return;
                for (int y = top; y <= bottom; ++y)
                    std::fill_n(mMap.begin() + Index(left, y), right - left + 1, 0);
            },
            [&](int x, int y) { mMap[Index(x, y)] = 0; });
        mMap[Index(place.x(), place.y())] = 1;
        // The winner's tile may just have been noted as empty, which would hide its new mark from
        // later searches.
        TileOf(place.x(), place.y()) = kUnknown;
        return true;
    }

    TPlanePeak PeakAt(int x, int y) const
    {
        TPlanePeak peak{double(x), double(y), mValues[Index(x, y)]};
        // In a plane of a single row the disc shrinks to a line. When it would reach over the
        // border the whole pixel is kept, as a cut disc would pull the centre inwards.
        const int radius = mMerging, tall = mHeight > 1 ? radius : 0;
        if (radius == 0 || !mCriteria.useCMRefinement || x < radius || x + radius >= mWidth || y < tall
            || y + tall >= mHeight)
            return peak;
        // Minima are turned over, so that the rest can treat them as heights.
        const float sign = mCriteria.findMaxima ? 1 : -1;
        const auto forDisc = [&](auto visit) {
            for (int dy = -tall; dy <= tall; ++dy)
                for (int dx = -Reach(radius, dy); dx <= Reach(radius, dy); ++dx)
                    visit(dx, dy, sign * mValues[Index(x + dx, y + dy)]);
        };
        std::vector<float> heights;
        forDisc([&](int, int, float height) { heights.push_back(height); });
        const double level = LevelAround(heights);
        double sum = 0, sumX = 0, sumY = 0;
        forDisc([&](int dx, int dy, float height) {
            // Only what rises above the level has weight. Heights 0, 5, 4 in one row have the
            // level 3, hence the weights 0, 2, 1 and a shift of 1/3 to the right.
            const double weight = std::max(height - level, 0.0);
            sum += weight;
            sumX += weight * dx;
            sumY += weight * dy;
        });
        // In a flat disc nothing rises above the level, and the peak stays on its pixel.
        if (sum > 0) {
            peak.x += sumX / sum;
            peak.y += sumY / sum;
        }
        return peak;
    }

    std::vector<TPlanePeak> Scan()
    {
        const int edge = std::max(mCriteria.edgeDistance, 0);
        // A margin that would leave nothing is ignored: 10 works for a height of 22, but for 20 it
        // counts as 0.
        const int top = edge < mHeight / 2 ? edge : 0, left = edge < mWidth / 2 ? edge : 0;
        const auto isInside = [&](int x) { return x >= left && x < mWidth - left; };
        std::vector<TPlanePeak> peaks;
        for (int y = 0; y < mHeight; ++y) {
            if (y < top || y >= mHeight - top) {
                // Marks in the margin are erased, not just passed over, so the map doesn't keep
                // them.
                std::fill_n(mMap.begin() + Index(0, y), mWidth, 0);
                continue;
            }
            for (int x = 0; x < mWidth; ++x) {
                if (!mMap[Index(x, y)])
                    continue;
                if (!isInside(x)) {
                    mMap[Index(x, y)] = 0;
                    continue;
                }
                const QPoint place = mMerging > 0 ? Merge(x, y) : QPoint(x, y);
                if (place.y() > y || place.x() > x)
                    continue; // the scan comes to it
                // A merged place is never above the current row, so from here on its row is y.
                if (!isInside(place.x()))
                    mMap[Index(place.x(), y)] = 0;
                else if (mDistance == 0 || Wins(place))
                    peaks.push_back(PeakAt(place.x(), y));
            }
        }
        return peaks;
    }

    // Values, criteria and map belong to the caller and must outlive the search.
    const float *const mValues;
    const int mWidth, mHeight;
    const PeakFindCriteria &mCriteria;
    std::vector<std::uint8_t> &mMap;
    // Radius() reads the width and height, so these must stay declared before the two radii.
    const int mMerging, mDistance;
    QPoint mStrongest{0, 0}; ///< that has beaten another one
    std::vector<qint64> mTiles; ///< the strongest candidate of each, when it is known
};

} // namespace

std::pair<float, float> AcceptedValues(const PeakFindCriteria &criteria)
{
    const float lower = criteria.lowerThreshold, upper = criteria.upperThreshold;
    // The margin lets values equal to a threshold pass in spite of rounding. Thresholds 0 and 1
    // give 0.0001, thresholds 0 and 0.01 give 0.00001.
    const float margin = std::min(0.0001f, 0.001f * std::abs(upper - lower));
    return {lower - margin, upper + margin};
}

// Needs at least one height, and changes their order.
double LevelAround(std::vector<float> &heights)
{
    const double mean = std::accumulate(heights.begin(), heights.end(), 0.0) / double(heights.size());
    const auto median = heights.begin() + long(heights.size() / 2);
    std::nth_element(heights.begin(), median, heights.end());
    // Heights 0, 9, 9 have the median 9 but the mean 6, so 6 is the level and the top still rises
    // above it.
    return std::min<double>(*median, mean); // the median of a wide, flat peak is its top
}

std::vector<TPlanePeak> FindPlanePeaks(const float *values, int width, int height, const PeakFindCriteria &criteria,
                                       std::vector<std::uint8_t> &map)
{
    return TPlaneSearch(values, width, height, criteria, map).Run();
}

std::unique_ptr<TPeakList> FindPeaks2D(const TImage &image, const PeakFindCriteria &criteria, const IRect *region)
{
    auto peaks = std::make_unique<TPeakList>();
    peaks->minima = !criteria.findMaxima;
    IRect area(0, 0, image.width, image.height);
    if (region)
        area = IRect(std::max(region->left, 0), std::max(region->top, 0), std::min(region->right, image.width),
                     std::min(region->bottom, image.height));
    // Nothing is left of a region outside the image; then there is no binary image either.
    if (area.Width() <= 0 || area.Height() <= 0)
        return peaks;

    // The region has been clipped to the image, so equal sizes mean that it is the whole image and
    // no part has to be cut out.
    const TArray values = area.ToRect().size() == QSize(image.width, image.height) ? image.array
                                                                                   : TArray(image.array, area);
    std::vector<std::uint8_t> map;
    // The search counts from the corner of the region, the list from that of the image.
    for (const TPlanePeak &peak : FindPlanePeaks(values.Read(), values.width, values.height, criteria, map))
        peaks->AddPeak(TPeak(float(area.left + peak.x), float(area.top + peak.y), peak.value));
    if (criteria.createBinaryPeakImage) {
        // The binary image has the size of the region, not that of the whole image.
        const auto binary = TRef<TImage>::Adopt(new TImage(values.width, values.height));
        std::copy(map.begin(), map.end(), binary->array.Write());
        binary->axisAngle = image.axisAngle;
        binary->SetName("Binary Peak Image");
        if (image.InRealSpace())
            binary->SetCalibration(image.samplingX, image.samplingY, image);
        binary->Show();
    }
    return peaks;
}
