/*
 * Prepares voxels for drawing: real, finite numbers together with their range. The constructor of
 * TVolumeValues reduces complex voxels to one part, measures what is finite and overwrites the
 * rest, so that what reads the array later needn't test for it. The voxels are worked through in
 * parallel pieces; each piece gathers its own range or histogram and adds it to the common one
 * under a lock.
 */
#include "view3d/volumevalues.h"

#include "core/parallel.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <mutex>

namespace {

constexpr qint64 kVoxelsPerPiece = 1 << 18;

struct TFiniteRange {
    // Starts inside out, from infinity to minus infinity. If it is still so at the end, no value
    // was finite.
    float min = std::numeric_limits<float>::infinity(), max = -min;
    bool allFinite = true;
};

TFiniteRange MeasureFinite(const float *values, qint64 count)
{
    TFiniteRange all;
    std::mutex mutex;
    ParallelRanges(count, kVoxelsPerPiece, [&](qint64 begin, qint64 end) {
        TFiniteRange part;
        for (qint64 i = begin; i < end; ++i) {
            const float value = values[i];
            // False for infinities and also for NaN, which compares false with everything.
            const bool isFinite = std::abs(value) <= std::numeric_limits<float>::max();
            part.allFinite &= isFinite;
            part.min = isFinite && value < part.min ? value : part.min;
            part.max = isFinite && value > part.max ? value : part.max;
        }
        // Taken once for each piece, not for each voxel, so the threads hardly wait for each
        // other.
        const std::lock_guard lock(mutex);
        all.min = std::min(all.min, part.min);
        all.max = std::max(all.max, part.max);
        all.allFinite &= part.allFinite;
    });
    return all;
}

TArray3D PartOfVoxels(const TArray3D &voxels, int part)
{
    TArray3D values = TArray3D::Unfilled(voxels.nx, voxels.ny, voxels.nz, TArray::kReal);
    // Each value keeps the index of its voxel, so the flag for their order has to go with them
    // before the constructor converts the storage.
    values.fourierOrder = voxels.fourierOrder;
    const float *const source = voxels.Read();
    float *const target = values.Write();
    ParallelRanges(voxels.count, kVoxelsPerPiece, [=](qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i)
            target[i] = PartOfVoxel(source[2 * i], source[2 * i + 1], part);
    });
    return values;
}

} // namespace

float PartOfVoxel(float re, float im, int part)
{
    switch (part) {
    case kVoxelPhase:
        return PhaseOf(re, im);
    case kVoxelModulusSquare:
        return re * re + im * im;
    case kVoxelReal:
        return re;
    case kVoxelImaginary:
        return im;
    // Takes kVoxelModulus and also any number that isn't a part.
    default:
        return std::sqrt(re * re + im * im);
    }
}

std::array<int, 32> TVolumeValues::Histogram(double from, double to) const
{
    std::array<int, 32> bins{};
    std::mutex mutex;
    const float *const values = array.Read();
    // From 0 to 64 there are 0.5 bins per unit: 10 falls into bin 5, and 64 would be bin 32 but is
    // held at 31. An empty range has all values in bin 0.
    const float first = float(from), perBin = to > from ? float(32 / (to - from)) : 0;
    ParallelRanges(array.count, kVoxelsPerPiece, [&, first, perBin](qint64 begin, qint64 end) {
        std::array<int, 32> part{};
        // The order of the arguments of std::max matters: compared with NaN it returns the first
        // one, 0, which is a valid index.
        for (qint64 i = begin; i < end; ++i)
            ++part[size_t(std::min(std::max(0.0f, (values[i] - first) * perBin), 31.0f))]; // also for no number
        const std::lock_guard lock(mutex);
        std::transform(bins.begin(), bins.end(), part.begin(), bins.begin(), std::plus<>());
    });
    return bins;
}

TVolumeValues::TVolumeValues(const TArray3D &voxels, int part)
    : array(voxels.isComplex ? PartOfVoxels(voxels, part) : voxels)
{
    array.ConvertToRealSpaceStorage();
    const TFiniteRange range = MeasureFinite(array.Read(), array.count);
    // Without a finite value min and max stay 0, and 0 is then what replaces the others.
    if (range.min <= range.max) {
        min = range.min;
        max = range.max;
    }
    // Must come before Write(), so that a real volume with finite voxels goes on sharing them.
    if (range.allFinite)
        return;
    float *const values = array.Write();
    const float lowest = float(min);
    ParallelRanges(array.count, kVoxelsPerPiece, [=](qint64 begin, qint64 end) {
        std::replace_if(
            values + begin, values + end, [](float value) { return !std::isfinite(value); }, lowest);
    });
}
