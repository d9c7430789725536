#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "peaks/displacements.h"
#include "peaks/latticesearch.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <queue>
#include <utility>

// Which lattice point a peak belongs to. In a strained film that isn't the nearest one: there the displacements
// grow beyond half a vector. So the lattice is followed from peak to peak, from where it fits, and each peak is held
// against the displacements around it.

namespace {

constexpr double kSureStep = 0.2; ///< a step between peaks is off by less, as a fraction of the vectors
constexpr int kFarStep = 2;       ///< over missing peaks, where a peak has few others around it
constexpr int kFewPeaks = 5;
constexpr int kBlock = 8;         ///< vectors; so wide are the parts of which one fits best

DPoint Rounded(const DPoint &place)
{
    return {std::round(place.x), std::round(place.y)};
}

/// Rows of cells, and the places along them: near peaks are found by it.
std::pair<double, double> KeyOf(const DPoint &place)
{
    return {std::floor(place.y), place.x};
}

struct TPlacedPeak {
    std::pair<double, double> key;
    DPoint place, peak; ///< in vectors from the origin; in pixels
};

/// From the nearest lattice point, along the vector where that is farther.
double OffOf(const DPoint &place)
{
    const DPoint off = place - Rounded(place);
    return std::max(std::abs(off.x), std::abs(off.y));
}

/// Where cells hold heaps of peaks, as those of a lattice that was drawn far too large, none leads to the next cell,
/// and to hold each pair against all peaks around it would take minutes.
bool IsCrowded(const std::vector<TPlacedPeak> &sorted)
{
    constexpr double kMostSteps = 1e8; // some two seconds
    double steps = 0, inCell = 0;
    for (size_t i = 0; i < sorted.size(); ++i) {
        const bool isSameCell = i > 0 && sorted[i].key.first == sorted[i - 1].key.first
                                && std::floor(sorted[i].key.second) == std::floor(sorted[i - 1].key.second);
        const double before = isSameCell ? inCell : 0;
        inCell = before + 1;
        steps += std::pow(inCell, 3) - std::pow(before, 3);
    }
    return steps > kMostSteps;
}

class TLatticeField {
public:
    explicit TLatticeField(const std::vector<TPlacedPeak> &peaks) ///< sorted by their keys
        : mPeaks(peaks), mDisplacements(peaks.size()), mIsReached(peaks.size())
    {
    }

    /// Finds the displacements of all peaks that sure steps lead to.
    void Follow(double tolerance)
    {
        std::vector<int> starts;
        for (int i = 0; i < int(mPeaks.size()); ++i)
            if (OffOf(mPeaks[i].place) < tolerance)
                starts.push_back(i);
        std::stable_sort(starts.begin(), starts.end(),
                         [this](int a, int b) { return OffOf(mPeaks[a].place) < OffOf(mPeaks[b].place); });
        const std::pair<int, int> best = BestBlock(starts);
        std::stable_partition(starts.begin(), starts.end(), [&](int i) { return BlockOf(i) == best; });
        for (const int start : starts) {
            bool isAlone = !mIsReached[start];
            ForNear(start, kFarStep, [&](int near) { isAlone = isAlone && !mIsReached[near]; });
            if (isAlone)
                FollowFrom(start);
        }
    }

    /// The mean displacement around a peak, or none where no step has led.
    DPoint DisplacementAround(int peak) const
    {
        if (!mHasSteps)
            return {};
        for (const int reach : {1, kFarStep}) {
            DPoint sum;
            int count = 0;
            ForNear(peak, reach, [&](int near) {
                if (mIsReached[near]) {
                    sum = sum + mDisplacements[near];
                    ++count;
                }
            });
            if (count > 0)
                return 1.0 / count * sum;
        }
        return {};
    }

private:
    std::pair<int, int> BlockOf(int i) const
    {
        return {int(std::round(mPeaks[i].place.x / kBlock)), int(std::round(mPeaks[i].place.y / kBlock))};
    }

    /// Visits the other peaks up to so many vectors away.
    template<typename TVisit>
    void ForNear(int peak, int reach, TVisit visit) const
    {
        const DPoint &place = mPeaks[peak].place;
        const double most = reach + 0.5;
        for (double row = std::floor(place.y - most); row <= std::floor(place.y + most); ++row) {
            const std::pair end(row, place.x + most);
            auto near = std::lower_bound(mPeaks.begin(), mPeaks.end(), std::pair(row, place.x - most),
                                         [](const TPlacedPeak &one, const auto &key) { return one.key < key; });
            for (; near != mPeaks.end() && near->key < end; ++near)
                if (const int i = int(near - mPeaks.begin()); i != peak && std::abs(near->place.y - place.y) < most)
                    visit(i);
        }
    }

    /// Where the lattice fits: of parts that do so equally well, the one nearest to the origin.
    std::pair<int, int> BestBlock(const std::vector<int> &starts) const
    {
        struct TFit {
            double count = 0, sum = 0;
            double Off() const { return std::sqrt(sum / count); }
        };
        std::map<std::pair<int, int>, TFit> blocks;
        double most = 0, least = HUGE_VAL;
        for (const int start : starts) {
            TFit &fit = blocks[BlockOf(start)];
            fit.sum += std::pow(OffOf(mPeaks[start].place), 2);
            most = std::max(most, ++fit.count);
        }
        std::erase_if(blocks, [&](const auto &block) { return block.second.count < most / 4; });
        for (const auto &[place, fit] : blocks)
            least = std::min(least, fit.Off());
        std::pair<int, int> best;
        double nearest = HUGE_VAL;
        for (const auto &[place, fit] : blocks) {
            const double distance = std::hypot(place.first, place.second);
            if (fit.Off() <= 1.5 * least + 0.01 && distance < nearest) {
                nearest = distance;
                best = place;
            }
        }
        return best;
    }

    struct TStep {
        double off;
        int to;
        DPoint displacement; ///< where it comes from

        bool operator<(const TStep &other) const { return off > other.off; } // the surest first
    };

    void FollowFrom(int start)
    {
        std::priority_queue<TStep> steps;
        const auto reach = [&](int peak, const DPoint &displacement) {
            mDisplacements[peak] = mPeaks[peak].place - Rounded(mPeaks[peak].place - displacement);
            mIsReached[peak] = mHasSteps = true;
            int next = 0;
            ForNear(peak, 1, [&](int near) {
                ++next;
                AddStep(steps, peak, near, 0);
            });
            if (next < kFewPeaks)
                ForNear(peak, kFarStep, [&](int near) { AddStep(steps, peak, near, kSureStep); });
        };
        reach(start, {});
        while (!steps.empty()) {
            const TStep step = steps.top();
            steps.pop();
            if (!mIsReached[step.to] && IsLikeMost(step))
                reach(step.to, step.displacement);
        }
    }

    void AddStep(std::priority_queue<TStep> &steps, int from, int to, double penalty) const
    {
        const double off = OffOf(mPeaks[to].place - mDisplacements[from]);
        if (!mIsReached[to] && off < kSureStep)
            steps.push({off + penalty, to, mDisplacements[from]});
    }

    /// Where peaks lie anyhow, as in amorphous parts, single steps fit by chance. Strain adds up with the distance.
    bool IsLikeMost(const TStep &step) const
    {
        const DPoint displacement = mPeaks[step.to].place - Rounded(mPeaks[step.to].place - step.displacement);
        int alike = 0, others = 0;
        ForNear(step.to, kFarStep, [&](int near) {
            if (!mIsReached[near])
                return;
            const DPoint change = mDisplacements[near] - displacement;
            const DPoint way = mPeaks[near].place - mPeaks[step.to].place;
            const double most = kSureStep * std::max({std::abs(way.x), std::abs(way.y), 1.0});
            ++(std::max(std::abs(change.x), std::abs(change.y)) < most ? alike : others);
        });
        return alike >= 3 * others;
    }

    const std::vector<TPlacedPeak> &mPeaks;
    std::vector<DPoint> mDisplacements;
    std::vector<bool> mIsReached;
    bool mHasSteps = false; ///< some peak is reached
};

} // namespace

std::vector<TDisplacement> MatchPeaksToLattice(const TPeakArray &peaks, const TLattice &lattice, float tolerance)
{
    const DPoint &U = lattice.U, &V = lattice.V;
    if (!SpansLattice(U, V))
        return {};
    const double area = Cross(U, V);
    std::vector<TPlacedPeak> placed;
    for (int i = 0; i < peaks.count; ++i) {
        const DPoint peak(peaks.x[i], peaks.y[i]), from = peak - lattice.origin;
        const DPoint place(Cross(from, V) / area, Cross(U, from) / area);
        if (std::abs(place.x) < 1e9 && std::abs(place.y) < 1e9)
            placed.push_back({KeyOf(place), place, peak});
    }
    std::stable_sort(placed.begin(), placed.end(),
                     [](const TPlacedPeak &one, const TPlacedPeak &other) { return one.key < other.key; });
    TLatticeField field(placed);
    if (!IsCrowded(placed))
        field.Follow(tolerance);
    std::vector<TDisplacement> pairs;
    for (size_t i = 0; i < placed.size(); ++i) {
        const DPoint moved = placed[i].place - field.DisplacementAround(int(i)), index = Rounded(moved);
        if (OffOf(moved) < tolerance)
            pairs.push_back({placed[i].peak, lattice.origin + index.x * U + index.y * V, int(index.x), int(index.y)});
    }
    std::stable_sort(pairs.begin(), pairs.end(), [](const TDisplacement &one, const TDisplacement &other) {
        return one.m != other.m ? one.m < other.m : one.n < other.n;
    });
    return pairs;
}
