/*
 * Turns a volume about an axis, makes skewed axes upright, and gives it other voxel sizes or
 * repeated copies. The operations check their input, call EndFill before they copy the voxels,
 * compute new ones from the old, and hand the result to TakeVoxels. Where peaks have to follow,
 * they are moved before that, since StretchPeaks reads the old sampling. New voxels are mostly
 * found by going back to their place among the old ones and mixing neighbours, while a turned
 * transform takes the nearest coefficient and ResampleToSampling goes through Fourier space.
 */
#include "volumes/volumegeometry.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/matrix4.h"
#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "processing/checks.h"
#include "volumes/projectionfill.h"

#include <cmath>
#include <new>
#include <vector>

namespace {

int Kind(const TArray3D &array)
{
    return array.isComplex ? TArray::kComplex : TArray::kReal;
}

/// Gives a volume other voxels, and what follows from them.
void TakeVoxels(TImage3D &volume, TArray3D voxels, double samplingX, double samplingY, double samplingZ)
{
    volume.voxels = std::move(voxels);
    volume.ContentChanged();
    volume.SetSampling(float(samplingX), float(samplingY), float(samplingZ));
}

/// Peaks stay with what they mark.
template<typename TMove>
void MovePeaks(TImage3D &volume, const TMove &move)
{
    if (!volume.peakList)
        return;
    for (const auto &peak : volume.peakList->Items())
        move(*peak);
}

/// Runs body(source, target), pointers to elements of the kind of the target.
template<typename TBody>
void WithElements(const TPixelBlock &source, TArray3D &target, const TBody &body)
{
    // Only the kind of the target is looked at, so the source must be of the same kind; callers
    // create the target with Kind(source).
    if (target.isComplex)
        body(reinterpret_cast<const TElement *>(source.Read()), Elements(target));
    else
        body(source.Read(), target.Write());
}

/// Runs body(y, z) for the rows of an array.
template<typename TBody>
void ForRows(const TArray3D &array, const TBody &body)
{
    // Rows run in parallel and in no fixed order, so the body may write only to what belongs to
    // its own row.
    ParallelRanges(qint64(array.ny) * array.nz, RowsPerPiece(array.nx), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row)
            body(int(row % array.ny), int(row / array.ny));
    });
}

// --- turns

double Middle(int size)
{
    // Counted in voxels from the centre of the first one: 4 voxels have their middle at 1.5, 5
    // voxels at 2.
    return (size - 1) * 0.5;
}

/// A place on an axis: the voxel before it, and how much that one and the next one count.
struct TPlace {
    int voxel = 0;
    float here = 0, next = 0;
    bool isInside = false;

    /// Behind the last voxel there are zeros, except along z, where it goes on.
    TPlace(double position, int size, bool goesOn) : isInside(position >= 0 && position < size)
    {
        // A position that is no number fails both comparisons and ends here too, before it is
        // converted to an integer.
        if (!isInside)
            return;
        voxel = int(position);
        const float beyond = float(position - voxel);
        const bool isLast = voxel == size - 1;
        next = isLast ? 0 : beyond;
        // Position 2.25 gives voxel 2 with weights 0.75 and 0.25. At 3.25 on an axis of 4 there is
        // no next voxel: the value fades to 0.75 of the last one, or keeps all of it if the axis
        // goes on.
        here = isLast && goesOn ? 1 : 1 - beyond;
    }
};

/// The four old voxels around a place in the plane of the turn. One that doesn't count may
/// be infinite, or no number, and isn't looked at.
struct TCorners {
    bool isInside;
    qint64 first, right, below; ///< steps in the block; no step to one that doesn't count
    float weights[4];

    // The strides are those of the two axes in the plane of the turn. A step of 0 marks a
    // neighbour without weight, which works because a real stride is at least 1.
    TCorners(const TPlace &a, const TPlace &b, qint64 strideA, qint64 strideB)
        : isInside(a.isInside && b.isInside), first(a.voxel * strideA + b.voxel * strideB),
          right(a.next > 0 ? strideA : 0), below(b.next > 0 ? strideB : 0),
          weights{a.here * b.here, a.next * b.here, a.here * b.next, a.next * b.next}
    {
    }
    template<typename T>
    T Value(const T *voxels) const
    {
        // Valid only if isInside is set; otherwise the weights are zero and the place means
        // nothing, so callers check first.
        const T *const at = voxels + first;
        T value = weights[0] * at[0];
        if (right)
            value += weights[1] * at[right];
        if (below)
            value += weights[2] * at[below];
        if (right && below)
            value += weights[3] * at[right + below];
        return value;
    }
};

/// A picture of the density, whose voxels lie between old ones.
void TurnPicture(const TArray3D &source, TArray3D &turned, const Matrix4 &back, int axis)
{
    const int a = axis == 0 ? 1 : 0, b = axis == 2 ? 1 : 2; // the other axes
    const int sizes[3] = {source.nx, source.ny, source.nz}, newSizes[3] = {turned.nx, turned.ny, turned.nz};
    const qint64 strides[3] = {1, source.nx, qint64(source.nx) * source.ny};
    const qint64 newStrides[3] = {1, turned.nx, qint64(turned.nx) * turned.ny};
    const auto cornersAt = [&](int i, int j) {
        // Both places are taken relative to the middles, so the middle of the old volume lands on
        // that of the new one even if the sizes differ.
        const double x = i - Middle(newSizes[a]), y = j - Middle(newSizes[b]);
        return TCorners(TPlace(back(a, a) * x + back(a, b) * y + Middle(sizes[a]), sizes[a], false),
                        TPlace(back(b, a) * x + back(b, b) * y + Middle(sizes[b]), sizes[b], b == 2), strides[a],
                        strides[b]);
    };
    WithElements(source.data, turned, [&](const auto *from, auto *to) {
        using T = std::decay_t<decltype(*to)>;
        // The lines of a band lie beside each other in the old volume too.
        constexpr int kBand = 16;
        // Rounded up so that the last band may be shorter: 40 lines make 3 bands of 16, 16 and 8.
        ParallelItems((newSizes[b] + kBand - 1) / kBand, [&](int band) {
            const int top = band * kBand, bottom = std::min(top + kBand, newSizes[b]);
            // Filled with i running fastest, an order that both loops below rely on to find the
            // corners of a voxel again.
            std::vector<TCorners> corners;
            for (int j = top; j < bottom; ++j)
                for (int i = 0; i < newSizes[a]; ++i)
                    corners.push_back(cornersAt(i, j));
            if (axis == 0) { // whole rows lie between others
                for (int n = 0; n < int(corners.size()); ++n) {
                    const TCorners around = corners[n];
                    // Undoes the order of the list: n % newSizes[a] is i, and top + n /
                    // newSizes[a] is j. The corners hold no step along x, so from + x adds it.
                    T *const row = to + (top + n / newSizes[a]) * newStrides[b] + n % newSizes[a] * newStrides[a];
                    for (int x = 0; x < turned.nx; ++x)
                        row[x] = around.isInside ? around.Value(from + x) : T();
                }
                return;
            }
            for (int k = 0; k < newSizes[axis]; ++k) {
                // Here a is the x axis, so the corners advance together with x. They start again
                // for each plane, and only the pointer to the old plane moves on.
                const T *const plane = from + k * strides[axis];
                const TCorners *around = corners.data();
                for (int j = top; j < bottom; ++j) {
                    T *const row = to + j * newStrides[b] + k * newStrides[axis];
                    for (int x = 0; x < turned.nx; ++x, ++around)
                        row[x] = around->isInside ? around->Value(plane) : T();
                }
            }
        });
    });
}

/// Coefficients take the nearest old one: the phases of neighbours differ too much for
/// anything between them.
void TurnTransform(const TArray3D &source, TArray3D &turned, const Matrix4 &back)
{
    // Both ends of an even size are let in: with 4 voxels, -2 and 2 pass and 3 doesn't. Without
    // this test WrappedIndex would bring a frequency from outside back in as a different one.
    const auto fits = [](int f, int size) { return 2 * std::abs(f) <= size; };
    WithElements(source.data, turned, [&](const auto *from, auto *to) {
        ForRows(turned, [&](int y, int z) {
            auto *const row = to + (qint64(z) * turned.ny + y) * turned.nx;
            for (int x = 0; x < turned.nx; ++x) {
                // The turn is about frequency zero, not about the middle of the block, so indices
                // become signed frequencies first and are wrapped again for reading.
                const int u = FrequencyAt(x, turned.nx), v = FrequencyAt(y, turned.ny), w = FrequencyAt(z, turned.nz);
                const auto along = [&](int axis) {
                    return RoundToInt(back(axis, 0) * u + back(axis, 1) * v + back(axis, 2) * w);
                };
                const int fx = along(0), fy = along(1), fz = along(2);
                if (!fits(fx, source.nx) || !fits(fy, source.ny) || !fits(fz, source.nz)) {
                    row[x] = 0;
                    continue;
                }
                const qint64 fromRow = qint64(WrappedIndex(fz, source.nz)) * source.ny + WrappedIndex(fy, source.ny);
                row[x] = from[fromRow * source.nx + WrappedIndex(fx, source.nx)];
            }
        });
    });
}

void Turn(TImage3D &volume, float degrees, int axis)
{
    if (!IsNumber("angle", degrees))
        return;
    EndFill(volume);
    const TArray3D source = volume.voxels;
    if (!source.count)
        return;
    constexpr void (*kRotations[3])(double, Matrix4 &) = {Matrix4RotationX, Matrix4RotationY, Matrix4RotationZ};
    Matrix4 forward, back;
    kRotations[axis](degrees, forward);
    // The inverse of a rotation is its transpose. This has to come before the scaling below, after
    // which it no longer holds.
    Matrix4Transpose(forward, back);

    // A quarter turn takes the lengths of voxels along. Any other one leaves them, and counts in them.
    const double sides[3] = {volume.samplingX, volume.samplingY, volume.samplingZ};
    // The remainder is 0 for 0, 90, 180 or -90 degrees. Sides that aren't above zero also skip the
    // scaling, which divides by them.
    const bool keepsSides = std::fmod(degrees, 90) != 0 && sides[0] > 0 && sides[1] > 0 && sides[2] > 0;
    if (keepsSides) {
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j) {
                // Converts from voxels to lengths, turns, and converts back to voxels. The same
                // factor fits both matrices, which stay each other's inverse. With sides 1, 1 and
                // 2, a step along z counts twice in y and half as much the other way.
                forward(i, j) *= sides[j] / sides[i];
                back(i, j) *= sides[j] / sides[i];
            }
        }
    }

    // Along each axis the turned volume is as long as the edges that lie along it together.
    const double sizes[3] = {double(source.nx), double(source.ny), double(source.nz)};
    const double lengths[3] = {sides[0] * source.nx, sides[1] * source.ny, sides[2] * source.nz};
    // With equal sides, 100 by 60 voxels turned by 30 degrees about z need 0.866 · 100 + 0.5 · 60
    // = 116.6 voxels along x, so that the corners still fit.
    const auto extent = [&forward](const double (&edges)[3], int axis) {
        double sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += std::abs(forward(axis, i)) * edges[i];
        return sum;
    };
    const auto sampling = [&](int axis) {
        // After a quarter turn about z, x has the old ny voxels and their length, so the quotient
        // is the old sampling along y.
        return keepsSides ? sides[axis] : extent(lengths, axis) / extent(sizes, axis);
    };
    const auto size = [&](int axis) { return std::max(RoundToSize(extent(sizes, axis)), 1); };
    // The voxels start without values, so both ways of turning must write each of them, zeros
    // included.
    TArray3D turned = TArray3D::Unfilled(size(0), size(1), size(2), Kind(source));
    turned.fourierOrder = source.fourierOrder;
    if (source.fourierOrder == 1)
        TurnTransform(source, turned, back);
    else
        TurnPicture(source, turned, back, axis);

    // Peaks go forward with the matrix whose inverse fetched the voxels. The new sizes are needed
    // here, so this stands before turned is moved away.
    MovePeaks(volume, [&](TPeak3D &peak) {
        const double x = peak.x - Middle(source.nx), y = peak.y - Middle(source.ny), z = peak.z - Middle(source.nz);
        const auto along = [&](int axis) { return forward(axis, 0) * x + forward(axis, 1) * y + forward(axis, 2) * z; };
        peak.x = along(0) + Middle(turned.nx);
        peak.y = along(1) + Middle(turned.ny);
        peak.z = along(2) + Middle(turned.nz);
    });
    // The number of sections may have shrunk, and the old section might no longer exist.
    volume.currentSection = 0;
    TakeVoxels(volume, std::move(turned), sampling(0), sampling(1), sampling(2));
}

// --- other voxels over the same lengths

/// A neighbour that does not count may be infinite or no number.
template<typename T>
T Between(T a, T b, float fraction)
{
    return fraction == 0 ? a : (1 - fraction) * a + fraction * b;
}

/// Where the samples of an axis lie between old ones, which begin again behind the last.
struct TStretchedAxis {
    std::vector<int> first, next;
    std::vector<float> fraction;

    // Sample i lies at i · step + shift among the old voxels. In a transform the signed frequency
    // takes the place of i, so that frequency zero stays where it is and both signs stretch away
    // from it.
    TStretchedAxis(int size, int newSize, double step, double shift, bool isTransform)
    {
        for (int i = 0; i < newSize; ++i) {
            const double place = (isTransform ? FrequencyAt(i, newSize) : i) * step + shift;
            const double whole = std::floor(place);
            // Brings the place into 0 to size - 1, for negative ones too: -0.25 on an axis of 10
            // has whole = -1, so first is 9, next is 0 and the fraction 0.75.
            first.push_back(int(whole - std::floor(whole / size) * size));
            next.push_back((first.back() + 1) % size);
            fraction.push_back(float(place - whole));
        }
    }
    template<typename T>
    T Value(const T *old, int i) const
    {
        return Between(old[first[i]], old[next[i]], fraction[i]);
    }
};

bool HasVoxels(int nx, int ny, int nz)
{
    if (nx > 0 && ny > 0 && nz > 0)
        return true;
    ShowMessage("The volume would have no voxels");
    return false;
}

bool HasSampling(const TImage3D &volume)
{
    return IsAboveZero("sampling", volume.samplingX) && IsAboveZero("sampling", volume.samplingY)
        && IsAboveZero("sampling", volume.samplingZ);
}

// Must run while the volume still has its old sampling. From a sampling of 2 to one of 1, a peak
// at 10 moves to 20.
void StretchPeaks(TImage3D &volume, double sampling)
{
    MovePeaks(volume, [&](TPeak3D &peak) {
        peak.x *= volume.samplingX / sampling;
        peak.y *= volume.samplingY / sampling;
        peak.z *= volume.samplingZ / sampling;
    });
}

/// The voxels with other sizes, through their transform: finer structure is nothing, or lost.
TArray3D FourierResampled(const TArray3D &source, int nx, int ny, int nz)
{
    // The target isn't made with Unfilled, because frequencies that the source doesn't have are
    // never written below and must be zero.
    TArray3D from = source, to(nx, ny, nz, TArray::kComplex);
    from.FFT();
    // Leads to the message in ResampleToSampling, which at that point has changed neither peaks
    // nor sampling.
    if (!from.isComplex)
        throw std::bad_alloc();
    // A coefficient is a sum over all voxels and grows with their number. Halving each of the
    // three sizes gives a factor of 0.125, which keeps the densities at their level.
    const float scale = float(double(to.count) / double(from.count));
    const TElement *const spectrum = Elements(from);
    TElement *const resampled = Elements(to);
    ForRows(from, [&](int y, int z) {
        const int v = FrequencyAt(y, from.ny), w = FrequencyAt(z, from.nz);
        if (!HasFrequency(v, ny) || !HasFrequency(w, nz))
            return;
        const TElement *const row = spectrum + (qint64(z) * from.ny + y) * from.nx;
        // Different source rows have different frequencies and so different target rows, which
        // lets them be written in parallel.
        TElement *const target = resampled + (qint64(WrappedIndex(w, nz)) * ny + WrappedIndex(v, ny)) * nx;
        for (int x = 0; x < from.nx; ++x) {
            const int u = FrequencyAt(x, from.nx);
            if (HasFrequency(u, nx))
                target[WrappedIndex(u, nx)] = row[x] * scale;
        }
    });
    to.IFFT(source.isComplex, true);
    if (to.isComplex != source.isComplex)
        throw std::bad_alloc();
    to.fourierOrder = source.fourierOrder;
    return to;
}

} // namespace

void RotateX(TImage3D &volume, float degrees)
{
    Turn(volume, degrees, 0);
}

void RotateY(TImage3D &volume, float degrees)
{
    Turn(volume, degrees, 1);
}

void RotateZ(TImage3D &volume, float degrees)
{
    Turn(volume, degrees, 2);
}

void AdjustAngle(TImage3D &volume)
{
    if (std::abs(volume.axisAngle - 90.0) < 0.005 || !HasSampling(volume))
        return;
    const double angle = volume.axisAngle / DegreesPerRadian;
    // Lets through angles between 0 and 180 degrees, without the ends, where the axes would be
    // parallel and the new samplingY zero.
    if (!IsAboveZero("angle between the axes", std::sin(angle)))
        return;
    EndFill(volume);
    const TArray3D source = volume.voxels;
    const bool isTransform = source.fourierOrder == 1;
    // How many columns the old place shifts per row. At 60 degrees and equal samplings it is -0.5,
    // so row 3 reads 1.5 columns further left, wrapping round at the edge.
    const double step = -std::cos(angle) * volume.samplingY / volume.samplingX;
    TArray3D upright = TArray3D::Unfilled(source.nx, source.ny, source.nz, Kind(source));
    upright.fourierOrder = source.fourierOrder;
    WithElements(source.data, upright, [&](const auto *from, auto *to) {
        ParallelRanges(source.ny, 1, [&](qint64 begin, qint64 end) {
            for (int y = int(begin); y < end; ++y) {
                const int fromAxis = isTransform ? FrequencyAt(y, source.ny) : y;
                // The shift depends on y alone, so one axis serves all sections. The columns of a
                // transform need no signed frequencies: at step 1 these differ from the indices by
                // whole rows, which the wrapping removes.
                const TStretchedAxis columns(source.nx, source.nx, 1, fromAxis * step, false);
                for (int z = 0; z < source.nz; ++z) {
                    const qint64 row = (qint64(z) * source.ny + y) * source.nx;
                    for (int x = 0; x < source.nx; ++x)
                        to[row + x] = columns.Value(from + row, x);
                }
            }
        });
    });
    MovePeaks(volume, [&](TPeak3D &peak) {
        peak.x -= peak.y * step;
        // Rows wrap round when they are shifted, so a peak pushed over the edge comes in again on
        // the other side.
        peak.x -= std::floor(peak.x / source.nx) * source.nx;
    });
    volume.axisAngle = 90;
    // Rows of skewed axes lie closer together than samplingY says: at 60 degrees their distance is
    // 0.866 of it.
    TakeVoxels(volume, std::move(upright), volume.samplingX, volume.samplingY * std::sin(angle), volume.samplingZ);
}

void AdjustSampling(TImage3D &volume, bool finest)
{
    const double x = volume.samplingX, y = volume.samplingY, z = volume.samplingZ;
    if (!HasSampling(volume) || (std::abs(x - y) < 0.001 * x && std::abs(x - z) < 0.001 * x))
        return;
    const double side = finest ? std::min({x, y, z}) : std::max({x, y, z});
    const TArray3D &old = volume.voxels;
    // Sizes change so that the lengths stay. With samplings 1, 1, 2 and 100 x 100 x 50 voxels, the
    // finest side gives 100 sections, the coarsest 50 x 50 x 50 voxels.
    const int nx = RoundToSize(old.nx * x / side), ny = RoundToSize(old.ny * y / side), nz = RoundToSize(old.nz * z / side);
    if (!HasVoxels(nx, ny, nz))
        return;
    EndFill(volume);
    const TArray3D source = volume.voxels;
    const bool isTransform = source.fourierOrder == 1;
    TArray3D cubes = TArray3D::Unfilled(nx, ny, nz, Kind(source));
    cubes.fourierOrder = source.fourierOrder;
    // The step is the new side in old voxels. It follows the side asked for and not the rounded
    // size, so the last samples may reach past the end and mix in the first voxels.
    const TStretchedAxis columns(source.nx, nx, side / x, 0, isTransform);
    const TStretchedAxis rows(source.ny, ny, side / y, 0, isTransform);
    const TStretchedAxis planes(source.nz, nz, side / z, 0, isTransform);
    WithElements(source.data, cubes, [&](const auto *from, auto *to) {
        ForRows(cubes, [&](int j, int k) {
            auto *const target = to + (qint64(k) * ny + j) * nx;
            // Mixes along x and then y in one old section; the loop below mixes two such values
            // along z, eight old voxels in all.
            const auto inPlane = [&](int plane, int i) {
                const auto *const section = from + qint64(plane) * source.ny * source.nx;
                return Between(columns.Value(section + qint64(rows.first[j]) * source.nx, i),
                               columns.Value(section + qint64(rows.next[j]) * source.nx, i), rows.fraction[j]);
            };
            for (int i = 0; i < nx; ++i)
                target[i] = Between(inPlane(planes.first[k], i), inPlane(planes.next[k], i), planes.fraction[k]);
        });
    });
    StretchPeaks(volume, side);
    TakeVoxels(volume, std::move(cubes), side, side, side);
}

bool ResampleToSampling(TImage3D &volume, float sampling)
{
    if (!IsAboveZero("sampling", sampling) || !HasSampling(volume))
        return false;
    // The peaks and voxels are replaced only after the resampling has succeeded, so running out of
    // memory there leaves them as they were.
    try {
        const auto size = [sampling](int n, double old) { return RoundToSize(n * old / sampling); };
        const int nx = size(volume.nx, volume.samplingX), ny = size(volume.ny, volume.samplingY),
                  nz = size(volume.nz, volume.samplingZ);
        if (!HasVoxels(nx, ny, nz))
            return false;
        EndFill(volume);
        TArray3D resampled = FourierResampled(volume.voxels, nx, ny, nz);
        StretchPeaks(volume, sampling);
        TakeVoxels(volume, std::move(resampled), sampling, sampling, sampling);
        return true;
    } catch (const std::bad_alloc &) {
        ShowMessage("Unable to allocate space for the new Image3D");
        return false;
    }
}

void Repeat(TImage3D &volume, int x, int y, int z)
{
    for (const int factor : {x, y, z})
        if (!IsAboveZero("factor", factor))
            return;
    if (x == 1 && y == 1 && z == 1)
        return;
    EndFill(volume);
    TArray3D tiles = volume.voxels;
    tiles.Repeat(x, y, z);
    // Copies are added behind the old voxels at the same sampling, and peaks keep their
    // coordinates.
    TakeVoxels(volume, std::move(tiles), volume.samplingX, volume.samplingY, volume.samplingZ);
}
