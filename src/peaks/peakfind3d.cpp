/*
 * Finds peaks in a volume by letting its planes vote. FindPeaks3D turns the thresholds and the
 * radius into criteria and runs three searches, in which the peaks of single planes raise counts
 * in the voxels around them. Then the tops among voxels with enough votes are picked, thinned out
 * from the strongest down and moved to a centre of mass. The search across z has to come first,
 * because it sets votes to 1 where the other two add to them. Once the tops are known, the array
 * of votes serves as marks, so no search can follow.
 */
#include "core/axes.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "peaks/planepeaks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

// Votes are bytes, and this reach keeps them from overflowing: a cube of 5 voxels a side brings at
// most 125 votes for a direction that adds up. A reach of 3 would bring 343.
constexpr int kReach = 2; ///< of a vote, and of what may be stronger than no peak
// Sections give one vote at most, so a voxel needs at least one from an XZ or YZ plane. Two
// neighbouring planes of the same direction are enough.
constexpr int kVotesNeeded = 2; ///< so many has a peak of one voxel beside a stronger one in its section

/// The voxels, and for each one how many planes see a peak near it.
class TVolumeSearch {
public:
    /// The axes of sections are in the unit of the radius.
    TVolumeSearch(const TImage3D &volume, const TAxes &axes, const PeakFindCriteria &criteria, float radius)
        : mValues(volume.voxels.Read()), mSize{volume.nx, volume.ny, volume.nz},
          mCriteria(criteria), mRadii{radius / volume.samplingX, radius / volume.samplingY, radius / volume.samplingZ},
          mAxes(axes), mSign(criteria.findMaxima ? 1 : -1), mVotes(size_t(volume.voxels.count), 0)
    {
    }

    /// Searches all planes across an axis. Votes of sections say yes or no, others add up.
    void Search(int axis, int minDistance)
    {
        // Axis 0 gives planes of y and z, axis 1 of x and z, axis 2 of x and y. Filling place[]
        // through these numbers lets the same code read a plane and put its peaks back.
        const int across = axis == 0 ? 1 : 0, down = axis == 2 ? 1 : 2; // the axes of the plane
        const int planes = mSize[axis], width = mSize[across], height = mSize[down];
        PeakFindCriteria criteria = mCriteria;
        criteria.minDistance = minDistance;
        std::vector<std::vector<TPlanePeak>> peaks(static_cast<size_t>(planes));
        // Each plane writes its own entry of peaks only. Voting waits for the loop below, because
        // cubes reach into 2 planes on either side and threads would change the same votes.
        ParallelItems(planes, [&](int plane) {
            std::vector<float> values(size_t(width) * height);
            std::vector<std::uint8_t> map;
            int place[3];
            place[axis] = plane;
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x) {
                    place[across] = x;
                    place[down] = y;
                    values[size_t(y) * width + x] = mValues[Index(place[0], place[1], place[2])];
                }
            }
            peaks[plane] = FindPlanePeaks(values.data(), width, height, criteria, map);
        });
        for (int plane = 0; plane < planes; ++plane) {
            WriteToLog(QString::asprintf("Processing plane number %d of %d...\n", plane + 1, planes));
            ProcessEventsIfDue();
            for (const TPlanePeak &peak : peaks[plane]) {
                int place[3];
                place[axis] = plane;
                place[across] = RoundToInt(peak.x);
                place[down] = RoundToInt(peak.y);
                // Peaks at the same x and z in the XZ planes y = 4 and y = 5 give two votes to the
                // voxels from y = 3 to 6, and one to those at y = 2 and 7.
                ForCube({place[0], place[1], place[2]}, kReach,
                        [&](size_t index) { mVotes[index] = axis == 2 ? 1 : mVotes[index] + 1; });
            }
        }
    }

    /// The tops among the voxels with enough votes, at their centres of mass.
    std::unique_ptr<TListArray<TPeak3D>> Peaks()
    {
        // The rounded middles of plateaus can come in another order than their voxels, hence the
        // sort. Finding them uses up the marks, so these are set anew for the centres.
        std::vector<size_t> tops = CentresOfPlateaus(Tops());
        std::sort(tops.begin(), tops.end());
        Mark(tops);
        std::vector<size_t> strongestFirst = tops;
        // Stable, so that among equal tops the one that comes first in the volume clears the
        // others.
        std::stable_sort(strongestFirst.begin(), strongestFirst.end(),
                         [this](size_t a, size_t b) { return Height(a) > Height(b); });
        // A top that has lost its mark clears nothing itself. Of 10, 9 and 8 in a row, with only
        // direct neighbours within the radius, 10 removes 9, and 8 stays.
        for (const size_t top : strongestFirst)
            if (mVotes[top])
                ClearAround(top);
        auto peaks = std::make_unique<TListArray<TPeak3D>>();
        for (const size_t top : tops)
            if (mVotes[top])
                peaks->Append(new TPeak3D(PeakAt(PlaceOf(top))));
        return peaks;
    }

private:
    using TPlace = std::array<int, 3>;

    // x runs fastest, then y, then z; PlaceOf undoes it. With 10 × 20 × 5 voxels, (3, 4, 2)
    // becomes (2 · 20 + 4) · 10 + 3 = 443.
    size_t Index(int x, int y, int z) const { return (size_t(z) * mSize[1] + y) * mSize[0] + x; }
    TPlace PlaceOf(size_t index) const
    {
        const size_t row = index / mSize[0];
        return {int(index % mSize[0]), int(row % mSize[1]), int(row / mSize[1])};
    }
    /// Peaks are high ones, also those of a search for minima.
    double Height(size_t index) const { return double(mSign) * mValues[index]; }

    // The box is cut off at the borders of the volume, so visit may get fewer voxels there. This
    // is why MeanHeight counts them instead of dividing by 27 or 125.
    template<typename TVisit>
    void ForBox(const TPlace &place, const TPlace &reach, TVisit visit) const
    {
        const auto first = [&](int axis) { return std::max(place[axis] - reach[axis], 0); };
        const auto last = [&](int axis) { return std::min(place[axis] + reach[axis], mSize[axis] - 1); };
        for (int z = first(2); z <= last(2); ++z)
            for (int y = first(1); y <= last(1); ++y)
                for (size_t index = Index(first(0), y, z), end = Index(last(0), y, z); index <= end; ++index)
                    visit(index);
    }
    template<typename TVisit>
    void ForCube(const TPlace &place, int reach, TVisit visit) const
    {
        ForBox(place, {reach, reach, reach}, visit);
    }

    // Equal voxels don't exceed each other, so a flat top passes with all its voxels and
    // CentresOfPlateaus can join them.
    bool IsExceeded(size_t index, int reach) const
    {
        const double height = Height(index);
        bool isExceeded = false;
        ForCube(PlaceOf(index), reach, [&](size_t other) { isExceeded |= Height(other) > height; });
        return isExceeded;
    }

    double MeanHeight(const TPlace &place, int reach) const
    {
        double sum = 0, count = 0;
        ForCube(place, reach, [&](size_t other) {
            sum += Height(other);
            ++count;
        });
        return sum / count;
    }

    /// Whether a voxel is more than noise: its neighbours rise with it, or it and they stand far above all
    /// that lies beyond them.
    bool StandsOut(size_t index) const
    {
        // One voxel of 100 among zeros has a mean of 0.8 around it and a height of 99.2. The inner
        // 27 voxels average 3.7, which is 2.9 above the mean and less than 0.12 · 99.2 = 11.9, so
        // the second test decides.
        const TPlace place = PlaceOf(index);
        const double mean = MeanHeight(place, kReach), height = Height(index) - mean;
        if (MeanHeight(place, 1) - mean >= 0.12 * height)
            return true;
        // That lone voxel passes, since nothing beyond its neighbours rises above the mean. With a
        // 50 in the outer shell, the mean is 1.2, the height 98.8 and beyond 48.8; three times
        // that is more than the height, so it counts as noise.
        double beyond = 0;
        ForCube(place, kReach, [&](size_t other) {
            const auto [x, y, z] = PlaceOf(other);
            if (std::max({std::abs(x - place[0]), std::abs(y - place[1]), std::abs(z - place[2])}) > 1)
                beyond = std::max(beyond, Height(other) - mean);
        });
        return height >= 3 * beyond;
    }

    std::vector<size_t> Tops() const
    {
        const auto [lower, upper] = AcceptedValues(mCriteria);
        std::vector<size_t> tops;
        // The look at reach 1 doesn't change the result, as the larger cube contains the smaller
        // one. It spares many voxels the costlier tests behind it.
        for (size_t i = 0; i < mVotes.size(); ++i)
            if (mVotes[i] >= kVotesNeeded && mValues[i] >= lower && mValues[i] <= upper && !IsExceeded(i, 1)
                && !IsExceeded(i, kReach) && StandsOut(i))
                tops.push_back(i);
        return tops;
    }

    /// From here on the votes are marks.
    void Mark(const std::vector<size_t> &voxels)
    {
        std::fill(mVotes.begin(), mVotes.end(), 0);
        for (const size_t voxel : voxels)
            mVotes[voxel] = 1;
    }

    /// Gives the voxel in the middle of each group of neighbours.
    std::vector<size_t> CentresOfPlateaus(const std::vector<size_t> &tops)
    {
        Mark(tops);
        std::vector<size_t> centres, open;
        for (const size_t top : tops) {
            double sum[3]{}, count = 0;
            const auto take = [&](size_t index) {
                // Reading a mark also removes it, so a voxel is opened once and the fill ends. A
                // top that went with an earlier group leaves count at 0 and gives no centre.
                if (std::exchange(mVotes[index], 0))
                    open.push_back(index);
            };
            for (take(top); !open.empty(); ++count) {
                const TPlace place = PlaceOf(open.back());
                open.pop_back();
                for (int axis = 0; axis < 3; ++axis)
                    sum[axis] += place[axis];
                ForCube(place, 1, take);
            }
            if (count > 0)
                centres.push_back(
                    Index(RoundToInt(sum[0] / count), RoundToInt(sum[1] / count), RoundToInt(sum[2] / count)));
        }
        return centres;
    }

    /// Takes the marks from the tops within the radius of one, and from equal ones in its cube.
    void ClearAround(size_t top)
    {
        const TPlace place = PlaceOf(top);
        TPlace reach;
        // On skewed axes a point within the radius can be radius / sine steps away along x or y,
        // so the box is widened there. One more step makes up for the truncation, and the size of
        // the volume keeps a huge radius within an int.
        for (int axis = 0; axis < 3; ++axis)
            reach[axis] =
                std::max(kReach, int(std::min<double>(mRadii[axis] / (axis < 2 ? mAxes.sine : 1) + 1, mSize[axis])));
        ForBox(place, reach, [&](size_t other) {
            if (!mVotes[other] || other == top)
                return;
            const TPlace otherPlace = PlaceOf(other);
            double square = 0;
            int farthest = 0;
            for (int axis = 0; axis < 3; ++axis) {
                const int distance = std::abs(otherPlace[axis] - place[axis]);
                farthest = std::max(farthest, distance);
                // With a radius of 0 any distance becomes infinite, and 0 / 0 would be no number.
                // Then only the cube of kReach decides.
                square += distance == 0 ? 0 : std::pow(distance / mRadii[axis], 2);
            }
            // The law of cosines. With radii of 4 voxels and a cosine of 0.5, steps of (3, 3) give
            // 1.69 and the other top stays, while (3, −3) gives 0.56 and it goes.
            const double both = double(otherPlace[0] - place[0]) * (otherPlace[1] - place[1]) * mAxes.cosine;
            if (both != 0) // on skewed axes
                square += 2 * both / (mRadii[0] * mRadii[1]);
            if (farthest <= kReach || square <= 1 + 1e-5) // 13 of 0.2 are more than 2.6
                mVotes[other] = 0;
        });
    }

    TPeak3D PeakAt(const TPlace &place) const
    {
        std::vector<float> heights;
        ForCube(place, kReach, [&](size_t other) { heights.push_back(float(Height(other))); });
        // Voxels at or below this level weigh nothing and no weight is negative, so the centre
        // stays within 2 voxels of the top.
        const double level = LevelAround(heights);
        double sum = 0, offset[3]{};
        ForCube(place, kReach, [&](size_t other) {
            const double weight = std::max(Height(other) - level, 0.0);
            sum += weight;
            for (int axis = 0; axis < 3; ++axis)
                offset[axis] += weight * (PlaceOf(other)[axis] - place[axis]);
        });
        if (!(sum > 0))
            sum = 1; // all are equal
        TPeak3D peak(float(place[0] + offset[0] / sum), float(place[1] + offset[1] / sum),
                     float(place[2] + offset[2] / sum));
        peak.value1 = mValues[Index(place[0], place[1], place[2])];
        return peak;
    }

    const float *const mValues;
    const int mSize[3];
    const PeakFindCriteria mCriteria;
    const double mRadii[3]; ///< in voxels; within them only the strongest stays
    const TAxes mAxes;
    const int mSign;        ///< −1 for minima
    std::vector<std::uint8_t> mVotes; ///< at most 251: 1, and 125 in each of two directions
};

/// A length as whole steps.
int InSteps(float length, float step)
{
    const float voxels = length / step * (1 + 1e-5f); // 2.6 / 0.2 is less than 13
    // Less than one step becomes 0, which switches the distance rule off in the planes. The cap
    // keeps the conversion within an int.
    return voxels >= 1 ? int(std::min(voxels, 1e6f)) : 0;
}

} // namespace

std::unique_ptr<TListArray<TPeak3D>> FindPeaks3D(const TImage3D &volume, float lower, float upper, float radius)
{
    PeakFindCriteria criteria;
    criteria.lowerThreshold = std::min(lower, upper);
    criteria.upperThreshold = std::max(lower, upper);
    criteria.findMaxima = lower < upper;

    // Written this way, it also turns a NaN into 0.
    if (!(radius > 0))
        radius = 0;

    const TJobGuard job; // events run meanwhile
    if (!job)
        return nullptr;
    const float x = volume.samplingX, y = volume.samplingY, z = volume.samplingZ;
    const TAxes axes(x, y, volume.axisAngle);
    TVolumeSearch search(volume, axes, criteria, radius);
    WriteToLog("Finding peaks in the XY planes...\n");
    // Steps are counted in the longest spacing, which gives the smaller number of pixels. Peaks()
    // applies the radius itself later, in the true lengths of the axes.
    search.Search(2, std::max(8, InSteps(radius, float(axes.LongestStep()))));
    WriteToLog("Finding peaks in the XZ planes...\n");
    search.Search(1, InSteps(radius, std::max(x, z)));
    WriteToLog("Finding peaks in the YZ planes...\n");
    search.Search(0, InSteps(radius, std::max(y, z)));
    WriteToLog("Setting final peaks....\n");
    auto peaks = search.Peaks();
    WriteToLog("Finished finding peaks\n");
    return peaks;
}
