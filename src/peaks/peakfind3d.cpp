#include "core/job.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "peaks/planepeaks.h"

#include <algorithm>

namespace {

constexpr int kReach = 2; ///< of a vote, and of the search for the strongest voxel

/// The voxels, and for each one how many planes see a peak near it.
class TVolumeSearch {
public:
    TVolumeSearch(const TImage3D &volume, const PeakFindCriteria &criteria)
        : mValues(volume.voxels.Read()), mSize{volume.nx, volume.ny, volume.nz}, mCriteria(criteria),
          mVotes(size_t(volume.voxels.count), 0)
    {
    }

    /// Searches all planes across an axis. Votes of sections say yes or no, others add up.
    void Search(int axis, int minDistance)
    {
        const int across = axis == 0 ? 1 : 0, down = axis == 2 ? 1 : 2; // the axes of the plane
        const int planes = mSize[axis], width = mSize[across], height = mSize[down];
        PeakFindCriteria criteria = mCriteria;
        criteria.minDistance = minDistance;
        std::vector<std::vector<TPlanePeak>> peaks(static_cast<size_t>(planes));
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
                ForCube(place[0], place[1], place[2], [&](int x, int y, int z) {
                    std::uint8_t &votes = mVotes[Index(x, y, z)];
                    votes = axis == 2 ? 1 : votes + 1;
                });
            }
        }
    }

    /// The strongest voxels of those with enough votes, at their centres of mass.
    std::unique_ptr<TListArray<TPeak3D>> Peaks()
    {
        ForVoxelsWithVotes([this](int x, int y, int z) {
            size_t best = Index(x, y, z);
            ForCube(x, y, z, [&](int i, int j, int k) {
                const size_t other = Index(i, j, k);
                if (mCriteria.findMaxima ? mValues[other] > mValues[best] : mValues[other] < mValues[best]) {
                    mVotes[best] = 0;
                    best = other;
                }
            });
        });
        auto peaks = std::make_unique<TListArray<TPeak3D>>();
        ForVoxelsWithVotes([&](int x, int y, int z) { peaks->Append(new TPeak3D(PeakAt(x, y, z))); });
        return peaks;
    }

private:
    size_t Index(int x, int y, int z) const { return (size_t(z) * mSize[1] + y) * mSize[0] + x; }

    template<typename TVisit>
    void ForCube(int x, int y, int z, TVisit visit) const
    {
        for (int k = std::max(z - kReach, 0); k <= std::min(z + kReach, mSize[2] - 1); ++k)
            for (int j = std::max(y - kReach, 0); j <= std::min(y + kReach, mSize[1] - 1); ++j)
                for (int i = std::max(x - kReach, 0); i <= std::min(x + kReach, mSize[0] - 1); ++i)
                    visit(i, j, k);
    }

    /// At faces and edges fewer planes can see a peak.
    template<typename TVisit>
    void ForVoxelsWithVotes(TVisit visit) const
    {
        const auto atEnd = [this](int place, int axis) { return place == 0 || place == mSize[axis] - 1; };
        for (int z = 0; z < mSize[2]; ++z) {
            for (int y = 0; y < mSize[1]; ++y) {
                const int needed = 4 - atEnd(z, 2) - atEnd(y, 1);
                for (int x = 0; x < mSize[0]; ++x)
                    if (mVotes[Index(x, y, z)] >= needed - atEnd(x, 0))
                        visit(x, y, z);
            }
        }
    }

    TPeak3D PeakAt(int x, int y, int z) const
    {
        double sum = 0, sumX = 0, sumY = 0, sumZ = 0;
        ForCube(x, y, z, [&](int i, int j, int k) {
            const double value = mValues[Index(i, j, k)];
            sum += value;
            sumX += value * (i - x);
            sumY += value * (j - y);
            sumZ += value * (k - z);
        });
        TPeak3D peak{float(x), float(y), float(z)};
        // Values of both signs have their centre anywhere.
        if (std::max({std::abs(sumX), std::abs(sumY), std::abs(sumZ)}) <= kReach * std::abs(sum) && sum != 0)
            peak = TPeak3D(float(x + sumX / sum), float(y + sumY / sum), float(z + sumZ / sum));
        peak.value1 = mValues[Index(x, y, z)];
        return peak;
    }

    const float *const mValues;
    const int mSize[3];
    const PeakFindCriteria mCriteria;
    std::vector<std::uint8_t> mVotes; ///< at most 251: 1, and 125 in each of two directions
};

/// A length as whole voxels of the coarser axis.
int InVoxels(float length, float samplingA, float samplingB)
{
    const float voxels = length / std::max(samplingA, samplingB) * (1 + 1e-5f); // 2.6 / 0.2 is less than 13
    return voxels >= 1 ? int(std::min(voxels, 1e6f)) : 0;
}

} // namespace

std::unique_ptr<TListArray<TPeak3D>> FindPeaks3D(const TImage3D &volume, float lower, float upper, float radius)
{
    PeakFindCriteria criteria;
    criteria.lowerThreshold = std::min(lower, upper);
    criteria.upperThreshold = std::max(lower, upper);
    criteria.findMaxima = lower < upper;

    const TJobGuard job; // events run meanwhile
    if (!job)
        return nullptr;
    TVolumeSearch search(volume, criteria);
    WriteToLog("Finding peaks in the XY planes...\n");
    search.Search(2, std::max(8, InVoxels(radius, volume.samplingX, volume.samplingY)));
    WriteToLog("Finding peaks in the XZ planes...\n");
    search.Search(1, InVoxels(radius, volume.samplingX, volume.samplingZ));
    WriteToLog("Finding peaks in the YZ planes...\n");
    search.Search(0, InVoxels(radius, volume.samplingY, volume.samplingZ));
    WriteToLog("Setting final peaks....\n");
    auto peaks = search.Peaks();
    WriteToLog("Finished finding peaks\n");
    return peaks;
}
