#pragma once

#include "core/geometry.h"

#include <algorithm>
#include <numeric>
#include <vector>

/// Points sorted by x, so that those near one of them are found without looking at all.
class TNeighbours {
public:
    explicit TNeighbours(const std::vector<DPoint> &points) : mRanks(points.size())
    {
        std::vector<size_t> sorted(points.size());
        std::iota(sorted.begin(), sorted.end(), 0);
        // Places that are no numbers come last.
        const auto key = [&](size_t i) { return std::isnan(points[i].x) ? HUGE_VAL : points[i].x; };
        std::sort(sorted.begin(), sorted.end(), [&](size_t a, size_t b) { return key(a) < key(b); });
        for (const size_t i : sorted) {
            mRanks[i] = mEntries.size();
            mEntries.push_back({points[i], i});
        }
    }

    /// Calls visit(index, way to it) for the other points within a distance along x, until it gives
    /// true; gives whether it did.
    template<typename TVisit>
    bool AnyNear(size_t index, double distance, TVisit visit) const
    {
        const size_t rank = mRanks[index];
        const DPoint &from = mEntries[rank].point;
        for (size_t i = rank; i-- > 0 && from.x - mEntries[i].point.x <= distance;)
            if (visit(mEntries[i].index, mEntries[i].point - from))
                return true;
        for (size_t i = rank + 1; i < mEntries.size() && mEntries[i].point.x - from.x <= distance; ++i)
            if (visit(mEntries[i].index, mEntries[i].point - from))
                return true;
        return false;
    }

private:
    struct TEntry {
        DPoint point;
        size_t index;
    };
    std::vector<TEntry> mEntries;
    std::vector<size_t> mRanks; ///< of each point among the entries
};
