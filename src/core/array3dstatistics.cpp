/*
 * Finds extremes, mean and length of a volume without changing it. The work on the voxels is done
 * in pieces whose partial results are merged with operator+=, here for the ranges of complex data
 * and in the shared statistics functions for the rest.
 */
#include "core/array3d.h"

#include "core/pixelloops.h"
#include "core/statistics.h"

#include <cmath>

void TArray3D::MinMax(double &min, double &max) const
{
    // Reads count floats as real values, whatever isComplex says; ComplexMinMax handles pairs.
    const TStatistics all = MeasureElements(Read(), count, false);
    min = all.min;
    max = all.max;
}

namespace {

struct TRange {
    float min = TStatistics().min, max = TStatistics().max;

    void Take(float value)
    {
        // The order of the arguments matters: a NaN as the second one fails the comparison, so the
        // limit so far is kept.
        min = std::min(min, value);
        max = std::max(max, value);
    }
    void operator+=(const TRange &other)
    {
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
};

struct TPartRanges {
    TRange square, real, imaginary, phase;

    void operator+=(const TPartRanges &other)
    {
        square += other.square;
        real += other.real;
        imaginary += other.imaginary;
        phase += other.phase;
    }
};

/// Position of a voxel, where it is asked for.
float PlaceOf(const TExtreme &found, const TArray3D &array, int *x, int *y, int *z)
{
    // At least 1, so that an empty volume does not divide by zero. For 4 x 3 x 2 voxels, index 17
    // gives x = 1, y = 4 % 3 = 1 and z = 4 / 3 = 1, which are stored places even in transform
    // order.
    const qint64 nx = std::max(array.nx, 1), ny = std::max(array.ny, 1);
    if (x)
        *x = int(found.index % nx);
    if (y)
        *y = int(found.index / nx % ny);
    if (z)
        *z = int(found.index / nx / ny);
    return found.value;
}

} // namespace

TArray3D::ComplexRanges TArray3D::ComplexMinMax() const
{
    const float *const voxels = Read();
    const qint64 parts = isComplex ? 2 : 1;
    const TPartRanges all = GatherParts<TPartRanges>(count, kElementsPerPiece, [=](qint64 begin, qint64 end) {
        TPartRanges ranges;
        for (qint64 i = begin; i < end; ++i) {
            const float re = voxels[parts * i], im = parts == 2 ? voxels[2 * i + 1] : 0;
            ranges.square.Take(re * re + im * im);
            ranges.real.Take(re);
            ranges.imaginary.Take(im);
            ranges.phase.Take(PhaseOf(re, im));
        }
        return ranges;
    });
    // The root is taken here once for each limit instead of at every voxel. Without voxels the
    // starting limits remain, and a negative one would have no real root. The values must follow
    // the order of the fields of ComplexRanges.
    return {std::sqrt(all.square.min), std::sqrt(std::max(all.square.max, 0.0f)), all.real.min, all.real.max,
            all.imaginary.min, all.imaginary.max, all.phase.min, all.phase.max};
}

float TArray3D::MaxValue(int *x, int *y, int *z) const
{
    return PlaceOf(FindLargest(Read(), count, isComplex), *this, x, y, z);
}

float TArray3D::MinValue(int *x, int *y, int *z) const
{
    return PlaceOf(FindSmallest(Read(), count, isComplex), *this, x, y, z);
}

float TArray3D::MeanValue() const
{
    return float(MeasureElements(Read(), count, isComplex).mean);
}

double TArray3D::Length() const
{
    // Both parts enter the sum, so a single voxel 3 + 4i has length 5.
    return NormOfFloats(Read(), FloatCount());
}
