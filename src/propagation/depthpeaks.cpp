/*
 * Finds peaks in a volume by votes: the planes across each of the three axes are searched as flat
 * images, and a voxel that is a peak in all three directions becomes a candidate. The votes are
 * shared state, so the order matters: three searches, then the thinning by radius, then the
 * collecting of what still has all votes. The rest works on such a list of peaks: it averages the
 * boxes of voxels around them to a motif, and keeps the peaks whose own box correlates well with a
 * motif. Both walk through a box in the same order, so that element i means the same voxel offset
 * everywhere.
 */
#include "propagation/depthpeaks.h"

#include "core/axes.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "peaks/planepeaks.h"

#include <algorithm>
#include <cmath>

namespace {

// Tests the middle of the pixel, so a pixel that the edge of the region cuts belongs to the side
// where its middle lies. Without a region every pixel is inside.
bool IsInside(const std::optional<DRect> &region, int x, int y)
{
    return !region || DRectContainsDPoint(DPoint(x, y) + PixelMiddle, *region);
}

constexpr double kRounding = 1e-4; ///< voxels; 0.6 Å are 3 of 0.2 Å

/// A length in whole voxels, at most those that there are.
int InVoxels(double length, double voxel, int most)
{
    // In doubles 0.6 / 0.2 is slightly below 3 and would be cut to 2 without the small addition.
    // The clamp comes before the conversion, because a double too large for an int must not be
    // converted.
    return int(std::clamp(length / voxel + kRounding, 0.0, double(most)));
}

// Half a voxel more before the cut rounds to the nearest: 0.5 Å at 0.2 Å are 2.5 voxels and give
// 3, 0.4 Å give 2.
int RoundedVoxels(double length, double voxel, int most)
{
    return InVoxels(length + voxel / 2, voxel, most);
}

// Serves one run, since the votes are never reset. It refers to the voxels and the criteria of the
// caller, which have to outlive it.
class TDepthSearch {
public:
    TDepthSearch(const TImage3D &modulus, const TVoxelSize &voxel, const TDepthPeakCriteria &criteria)
        : mVoxels(modulus.voxels), mSize{modulus.nx, modulus.ny, modulus.nz}, mVoxel(voxel),
          mAxes(voxel.x, voxel.y, modulus.axisAngle), mWanted(criteria), mVotes(size_t(modulus.voxels.count), 0),
          mProgress(NewProgressReporter("Finding peaks..."))
    {
    }

    /// Searches all planes across an axis; the peaks get a vote. False when stopped.
    bool Search(int axis, int minDistance, int edgeDistance)
    {
        // The two axes of the plane, the lower one as its rows: y and z for axis 0, x and z for
        // axis 1, x and y for axis 2.
        const int across = axis == 0 ? 1 : 0, down = axis == 2 ? 1 : 2;
        const int width = mSize[across], height = mSize[down];
        PeakFindCriteria criteria;
        criteria.lowerThreshold = mWanted.lowest;
        criteria.upperThreshold = mWanted.highest;
        criteria.edgeDistance = edgeDistance;
        criteria.minDistance = minDistance;
        criteria.useCMRefinement = false;
        // Runs for several planes at once. Each call has its own buffers and votes only for voxels
        // of its own plane, so no two calls of a batch write to the same element.
        const auto search = [&](int plane) {
            int place[3] = {};
            place[axis] = plane;
            std::vector<float> values(size_t(width) * height);
            float *value = values.data();
            for (place[down] = 0; place[down] < height; ++place[down])
                for (place[across] = 0; place[across] < width; ++place[across])
                    *value++ = *mVoxels.GetVoxelPtr(place[0], place[1], place[2]);
            std::vector<std::uint8_t> map;
            for (const TPlanePeak &peak : FindPlanePeaks(values.data(), width, height, criteria, map)) {
                place[across] = RoundToInt(peak.x);
                place[down] = RoundToInt(peak.y);
                // One direction is enough for the region: a voxel outside it misses this vote and
                // so doesn't get all of them.
                if (axis != 2 || IsInside(mWanted.region, place[0], place[1]))
                    ++mVotes[Index(place[0], place[1], place[2])];
            }
        };
        // A stop is noticed only between batches, and progress is reported outside the parallel
        // part. A larger batch makes the search slower to stop.
        constexpr int kBatch = 64;
        for (int first = 0; first < mSize[axis]; first += kBatch) {
            // Planes of all three searches count together: with 512 × 512 × 100 voxels the 100
            // sections are done at 100 / 1124, about 9 %.
            if (mProgress->Report(float(mSearched) / float(mSize[0] + mSize[1] + mSize[2])))
                return false;
            const int count = std::min(kBatch, mSize[axis] - first);
            ParallelItems(count, [&](int i) { search(first + i); });
            mSearched += count;
        }
        return true;
    }

    /// Of the voxels with all votes the highest within the radius keep them. False when stopped.
    bool RemoveClosePeaks()
    {
        std::vector<qint64> candidates;
        for (qint64 i = 0; i < qint64(mVotes.size()); ++i)
            if (mVotes[size_t(i)] == kAllVotes)
                candidates.push_back(i);
        // Highest first, so a candidate that still has its votes when its turn comes has no higher
        // kept one within the radius. Equal values stay in the order of the voxels, which makes
        // the result repeatable.
        std::stable_sort(candidates.begin(), candidates.end(),
                         [values = mVoxels.Read()](qint64 a, qint64 b) { return values[a] > values[b]; });
        for (size_t i = 0; i < candidates.size(); ++i) {
            if (i % 256 == 0 && mProgress->Report(float(i) / float(candidates.size()), "Removing Close Peaks..."))
                return false;
            // A candidate that was cleared clears nothing itself. With radius 1 and peaks of 10, 8
            // and 6 at 0, 0.8 and 1.6 Å, the first removes the second, and the third stays.
            if (mVotes[size_t(candidates[i])] == kAllVotes)
                ClearAround(candidates[i]);
        }
        return true;
    }

    // Goes through the voxels in order, not by height. The phase is read with the index of the
    // modulus and so must have the same size.
    std::unique_ptr<TPeaks3D> Peaks(const TImage3D *phase) const
    {
        auto peaks = std::make_unique<TPeaks3D>();
        for (size_t i = 0; i < mVotes.size(); ++i) {
            if (mVotes[i] != kAllVotes)
                continue;
            const auto [x, y, z] = PlaceOf(qint64(i));
            auto *const peak = new TPeak3D(float(x), float(y), float(z));
            peak->value1 = mVoxels.Read()[i];
            peak->value2 = phase ? phase->voxels.Read()[i] : 0;
            peaks->Append(peak);
        }
        return peaks;
    }

private:
    // One vote from each direction. After the thinning the same value marks the peaks that stay.
    static constexpr std::uint8_t kAllVotes = 3;

    struct TPlace {
        int x, y, z;
    };
    // The inverse of Index: with 10 × 20 voxels in a section, 634 is in row 63 at x = 4, and that
    // row is y = 3 of z = 3.
    TPlace PlaceOf(qint64 index) const
    {
        const qint64 row = index / mSize[0];
        return {int(index % mSize[0]), int(row % mSize[1]), int(row / mSize[1])};
    }
    // Calculates in size_t from the first product on, as 2048 × 2048 × 512 voxels are already too
    // many for an int.
    size_t Index(int x, int y, int z) const { return (size_t(z) * mSize[1] + y) * mSize[0] + x; }

    void ClearAround(qint64 index)
    {
        const auto [x, y, z] = PlaceOf(index);
        // Squares are compared, with a little room for voxels that lie exactly at the radius.
        const double radius = mWanted.radius, most = radius * radius * (1 + kRounding);
        // With oblique axes a place within the radius can be up to radius / sine along one of
        // them: at 60° and 1 Å this is 1.15 Å, 6 voxels of 0.2 Å instead of 5. The box only limits
        // the loops; the distance below decides.
        const int reachX = RoundedVoxels(radius / mAxes.sine, mVoxel.x, mSize[0]);
        const int reachY = RoundedVoxels(radius / mAxes.sine, mVoxel.y, mSize[1]);
        const int reachZ = RoundedVoxels(radius, mVoxel.z, mSize[2]);
        for (int k = std::max(z - reachZ, 0); k <= std::min(z + reachZ, mSize[2] - 1); ++k) {
            for (int j = std::max(y - reachY, 0); j <= std::min(y + reachY, mSize[1] - 1); ++j) {
                const double dz = (k - z) * mVoxel.z;
                for (int i = std::max(x - reachX, 0); i <= std::min(x + reachX, mSize[0] - 1); ++i) {
                    const DPoint way = mAxes.Way(DPoint(i - x, j - y));
                    if (Dot(way, way) + dz * dz <= most)
                        mVotes[Index(i, j, k)] = 0;
                }
            }
        }
        // The loops cleared the peak itself too, at distance 0.
        mVotes[size_t(index)] = kAllVotes;
    }

    const TArray3D &mVoxels;
    const int mSize[3];
    const TVoxelSize mVoxel;
    const TAxes mAxes;
    const TDepthPeakCriteria &mWanted;
    std::vector<std::uint8_t> mVotes;
    const std::unique_ptr<TProgressReporter> mProgress;
    int mSearched = 0;
};

/// The voxels around a peak.
struct TSurroundings {
    // The peak is in the middle: around x = 10 with half = 3 the box begins at 7 and has 7
    // columns, up to 13.
    TSurroundings(const TPeak3D &peak, int half, int halfDepth)
        : x(RoundToInt(peak.x) - half), y(RoundToInt(peak.y) - half), z(RoundToInt(peak.z) - halfDepth),
          width(2 * half + 1), depth(2 * halfDepth + 1)
    {
    }
    /// The last row and column don't count.
    bool FitIn(const TImage3D &volume) const
    {
        return x >= 0 && y >= 0 && z >= 0 && x + width <= volume.nx - 1 && y + width <= volume.ny - 1
               && z + depth <= volume.nz;
    }
    /// Calls use(i, voxel) with the voxels in their order.
    template<typename TUse>
    void ForEach(const TImage3D &volume, TUse use) const
    {
        // Columns run fastest, then rows, then planes, as in the data of the motifs. Nothing is
        // checked here, so FitIn must have been true.
        size_t i = 0;
        for (int k = z; k < z + depth; ++k) {
            for (int j = y; j < y + width; ++j) {
                const float *const row = volume.voxels.GetVoxelPtr(x, j, k);
                for (int column = 0; column < width; ++column)
                    use(i++, row[column]);
            }
        }
    }

    int x, y, z, width, depth;
};

/// The mean of all surroundings that fit; zeros when none does.
std::vector<float> MeanSurroundings(const TImage3D &modulus, const TPeaks3D &peaks, int half, int halfDepth,
                                    const std::optional<DRect> &region)
{
    // Sums in double, as adding many voxels in float would lose digits.
    std::vector<double> sums(size_t(2 * half + 1) * (2 * half + 1) * (2 * halfDepth + 1));
    int count = 0;
    for (const auto &peak : peaks.Items()) {
        const TSurroundings around(*peak, half, halfDepth);
        if (!IsInside(region, RoundToInt(peak->x), RoundToInt(peak->y)) || !around.FitIn(modulus))
            continue;
        around.ForEach(modulus, [&](size_t i, float voxel) { sums[i] += double(voxel); });
        ++count;
    }
    std::vector<float> means(sums.size());
    std::transform(sums.begin(), sums.end(), means.begin(),
                   [=](double sum) { return float(sum / std::max(count, 1)); });
    return means;
}

// Compares by the normalised product without taking off a mean, so only a common factor doesn't
// matter: (1, 2) and (2, 4) give 10 / √(5 · 20) = 1. The motif must have as many values as the
// box. The peaks kept are copies, and those too near to a border are dropped.
std::unique_ptr<TPeaks3D> PeaksLike(const TImage3D &modulus, const TPeaks3D &peaks, const float *motif, int half,
                                    int halfDepth, float threshold)
{
    auto kept = std::make_unique<TPeaks3D>();
    for (const auto &peak : peaks.Items()) {
        const TSurroundings around(*peak, half, halfDepth);
        if (!around.FitIn(modulus))
            continue;
        double product = 0, squares = 0, motifSquares = 0;
        around.ForEach(modulus, [&](size_t i, float voxel) {
            product += double(voxel) * motif[i];
            squares += double(voxel) * voxel;
            motifSquares += double(motif[i]) * motif[i];
        });
        // When the box or the motif is all zeros this is 0 / 0, the comparison is false, and the
        // peak is dropped at any threshold. Rounded to float, a perfect match isn't lost to the
        // last digits of a double.
        if (float(product / std::sqrt(squares * motifSquares)) >= threshold)
            kept->Append(new TPeak3D(*peak));
    }
    return kept;
}

} // namespace

std::unique_ptr<TPeaks3D> FindDepthPeaks(const TImage3D &modulus, const TImage3D *phase, const TVoxelSize &voxel,
                                         const TDepthPeakCriteria &criteria)
{
    const TJobGuard job;
    if (!job)
        return nullptr;
    TDepthSearch search(modulus, voxel, criteria);
    // Cut, not rounded, and divided by the coarser step of the plane: with x = 0.2 Å, z = 1 Å and
    // a radius of 1 Å the distance is 1 voxel, not 5. The plane searches so don't thin out too
    // much along z; RemoveClosePeaks then measures in Å.
    const auto distance = [&](double step, int sizeA, int sizeB) {
        return InVoxels(criteria.radius, step, sizeA + sizeB);
    };
    const double stepInSections = TAxes(voxel.x, voxel.y, modulus.axisAngle).LongestStep();
    // A stop in one step skips the following ones, and no partial list is returned.
    const bool whole = search.Search(2, distance(stepInSections, modulus.nx, modulus.ny), 2)
                       && search.Search(1, distance(std::max(voxel.x, voxel.z), modulus.nx, modulus.nz), 0)
                       && search.Search(0, distance(std::max(voxel.y, voxel.z), modulus.ny, modulus.nz), 0)
                       && search.RemoveClosePeaks();
    return whole ? search.Peaks(phase) : nullptr;
}

TPeakMotifs AveragePeakMotifs(const TImage3D &modulus, const TPeaks3D &peaks, const TVoxelSize &voxel, double size,
                              const std::optional<DRect> &region)
{
    constexpr double kDepth = 3; // Å
    const int shorter = std::min(modulus.nx, modulus.ny);
    // The width is odd, so that the peak has a middle pixel: 2 Å at 0.2 Å are 10 pixels, half = 5,
    // width 11. The second limit keeps the width within the shorter side.
    const int half = std::min(RoundedVoxels(size, voxel.x, shorter) / 2, (shorter - 1) / 2);
    const int halfDepth = std::min(RoundedVoxels(kDepth, voxel.z, modulus.nz) / 2, (modulus.nz - 1) / 2);
    const int width = 2 * half + 1;
    // Not just the middle plane of the deep mean: a peak near the first or last plane fits here
    // but not there, so the two can average different peaks.
    const std::vector<float> flat = MeanSurroundings(modulus, peaks, half, 0, region);
    const std::vector<float> deep = MeanSurroundings(modulus, peaks, half, halfDepth, region);
    TPeakMotifs motifs{TRef<TImage>::Adopt(new TImage(width, width, flat.data(), modulus.axisAngle, kFloat32)),
                       TRef<TImage3D>::Adopt(new TImage3D(width, width, 2 * halfDepth + 1, deep.data(), kFloat32,
                                                          modulus.axisAngle, false))};
    motifs.flat->SetCalibration(voxel.x, voxel.y, kAngstrom);
    motifs.deep->SetSampling(float(voxel.x), float(voxel.y), float(voxel.z));
    motifs.deep->SetUnitCode(kAngstrom);
    return motifs;
}

std::unique_ptr<TPeaks3D> PeaksLikeMotif(const TImage3D &modulus, const TPeaks3D &peaks, const TImage &motif,
                                         float threshold)
{
    // Only the width is read, so the motif has to be square, with an odd width.
    return PeaksLike(modulus, peaks, motif.array.Read(), (motif.width - 1) / 2, 0, threshold);
}

std::unique_ptr<TPeaks3D> PeaksLikeMotif(const TImage3D &modulus, const TPeaks3D &peaks, const TImage3D &motif,
                                         float threshold, const TVoxelSize &voxel, double size)
{
    const int middle = (motif.nz - 1) / 2;
    // An odd number of planes around the middle one, not more than the size has, but at least one:
    // 2 Å at 0.5 Å are 4 planes and give halfDepth = 1. Of 7 planes those from 2 to 4 are then
    // compared.
    const int halfDepth = std::clamp((RoundedVoxels(size, voxel.z, motif.nz) - 1) / 2, 0, middle);
    return PeaksLike(modulus, peaks, motif.voxels.GetVoxelPtr(0, 0, middle - halfDepth), (motif.nx - 1) / 2, halfDepth,
                     threshold);
}
