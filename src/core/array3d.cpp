/*
 * Creates volumes, reads and writes single voxels, also between grid points, and changes the kind
 * of the whole volume. The voxels lie section after section, each in row order, which the copying
 * loops rely on. Constructors allocate through Unfilled and throw without memory. Changes in place
 * go through RewriteFloats or the ChangeElements functions, whose callback says what becomes of
 * each element. Where fourierOrder is 1, a place in the picture differs from the place in memory,
 * and ShownPtr leads from the one to the other.
 */
#include "core/array3d.h"

#include "core/elementwise.h"
#include "core/report.h"

#include <limits>
#include <new>

// --- construction and assignment

TArray3D TArray3D::Unfilled(int nx, int ny, int nz, int kind)
{
    // A section is shown as an image, and the product of three sizes may not fit even
    // 64 bits.
    if (nx < 0 || ny < 0 || nz < 0 || qint64(nx) * ny > std::numeric_limits<int>::max()
        || double(nx) * ny * nz > 1e15)
        throw std::bad_alloc();
    // The count is kept in 64 bits: 2000 x 2000 x 2000 passes the tests above with 8000000000
    // voxels. The block is allocated last because its size depends on the count and the kind.
    TArray3D array;
    array.nx = nx;
    array.ny = ny;
    array.nz = nz;
    array.count = qint64(nx) * ny * nz;
    array.isComplex = kind == TArray::kComplex;
    array.data = TPixelBlock(array.FloatCount());
    return array;
}

TArray3D::TArray3D(int nx, int ny, int nz, int kind, const float *values)
    : TArray3D(Unfilled(nx, ny, nz, kind))
{
    // Unfilled leaves the block unset, so it has to be cleared when no values are given. Values
    // that are given must hold two floats for each complex voxel.
    if (!values) {
        data.Clear();
        return;
    }
    ForEachElement(FloatCount(), [values, target = Write()](qint64 i) { target[i] = values[i]; });
}

TArray3D::TArray3D(const TArray3D &real, const TArray3D &imaginary)
    : TArray3D(Unfilled(real.nx, real.ny, real.nz, TArray::kComplex))
{
    // The size and the order come from the real parts; the volume of imaginary parts must match it
    // and, like the first, be real.
    fourierOrder = real.fourierOrder;
    ForEachElement(count, [re = real.Read(), im = imaginary.Read(), target = Write()](qint64 i) {
        target[2 * i] = re[i];
        target[2 * i + 1] = im[i];
    });
}

// The upper bounds of the box are exclusive: x0 = 10 and x1 = 20 give 10 columns.
TArray3D::TArray3D(const TArray3D &source, const VoxelBox &box)
    : TArray3D(Unfilled(box.x1 - box.x0, box.y1 - box.y0, box.z1 - box.z0,
                        source.isComplex ? TArray::kComplex : TArray::kReal))
{
    fourierOrder = source.fourierOrder;
    const qint64 parts = isComplex ? 2 : 1;
    float *const target = Write();
    if (fourierOrder != 1) {
        // One index runs through the rows of all sections: with ny = 4, row 6 is y = 2 in section
        // 1. A row is copied in one go, so it must lie within a row of the source.
        for (qint64 row = 0; row < qint64(ny) * nz; ++row) {
            const float *const from =
                source.GetVoxelPtr(box.x0, box.y0 + int(row % ny), box.z0 + int(row / ny));
            std::copy_n(from, nx * parts, target + row * nx * parts);
        }
        return;
    }
    // The box is meant in the picture. The part is in transform order about its own middle.
    for (int z = 0; z < nz; ++z) {
        for (int y = 0; y < ny; ++y) {
            for (int x = 0; x < nx; ++x) {
                // Moves the middle of the part to element 0: with nx = 4, x = 2 is stored at 0 and
                // x = 0 at 2.
                const qint64 to = FloatIndex(WrappedIndex(x - nx / 2, nx), WrappedIndex(y - ny / 2, ny),
                                             WrappedIndex(z - nz / 2, nz));
                // Copied voxel by voxel, since wrapping can split a row of the picture into two
                // pieces in memory.
                std::copy_n(source.ShownPtr(box.x0 + x, box.y0 + y, box.z0 + z), parts, target + to);
            }
        }
    }
}

// Repeats one section through the whole depth, and the volume takes on its kind and order. A
// section of another width or height changes nothing but brings a message.
TArray3D &TArray3D::operator=(const TArray &section)
{
    if (section.width != nx || section.height != ny) {
        ShowMessage(QStringLiteral("Trying to assign different size 3D images"));
        return *this;
    }
    const qint64 floats = section.FloatCount();
    // The length follows the kind of the section, so a real volume grows when it is given a
    // complex one.
    RewriteFloats(data, floats * nz, [&](const float *, float *target) {
        ParallelRanges(nz, RowsPerPiece(floats), [&](qint64 begin, qint64 end) {
            for (qint64 z = begin; z < end; ++z)
                std::copy_n(section.Read(), floats, target + z * floats);
        });
        // Set within the callback, so the flags change only when the floats are there to match
        // them.
        isComplex = section.isComplex;
        fourierOrder = section.fourierOrder;
    });
    return *this;
}

bool TArray3D::AssignValues(const TArray3D &source)
{
    // Compares the number of voxels only: a 10 x 20 x 30 volume takes the values of a 30 x 20 x 10
    // one and keeps its own sizes.
    if (count != source.count) {
        ShowMessage(QStringLiteral("trying to equate two different size 3D Arrays"));
        return false;
    }
    try {
        data = source.data;
    } catch (const std::bad_alloc &) {
        ReportAllocFailure(false, double(source.FloatCount()));
        return false;
    }
    // Reached only once the block has been taken, so a failed copy leaves kind and order as they
    // were.
    isComplex = source.isComplex;
    fourierOrder = source.fourierOrder;
    return true;
}

void TArray3D::Fill(float value)
{
    // The value is converted to the type of the element, so a complex volume stays complex and
    // gets imaginary parts of 0.
    ChangeElements(*this, [value](auto element) { return decltype(element)(value); });
}

void TArray3D::FillComplex(std::complex<float> value)
{
    // Gives a complex value whatever the element was, unlike Fill, which keeps to the element's
    // type.
    ChangeElements(*this, [value](auto) { return value; });
}

// --- single voxels

double TArray3D::VoxelValue(int x, int y, int z) const
{
    // Takes a place in the picture. The value is the modulus for a complex volume, while a real
    // one keeps its sign.
    const float *const voxel = ShownPtr(x, y, z);
    return isComplex ? std::hypot(voxel[0], voxel[1]) : voxel[0];
}

float TArray3D::GetInterpolatedVoxel(float x, float y, float z) const
{
    // Written as a negated condition so that a NaN is turned away too. It must come before the
    // conversions to int, which are undefined for values out of range; past it, cutting the
    // fraction is the same as rounding down.
    if (!(x >= 0 && x < nx && y >= 0 && y < ny && z >= 0 && z < nz))
        return 0;
    const int x0 = int(x), y0 = int(y), z0 = int(z);
    const double fx = x - x0, fy = y - y0, fz = z - z0;
    // Beyond the last column, row and plane these go on.
    const int x1 = std::min(x0 + 1, nx - 1), y1 = std::min(y0 + 1, ny - 1), z1 = std::min(z0 + 1, nz - 1);
    const auto inRow = [&](int row, int plane) {
        // At x = 2.25 this is 0.75 of column 2 and 0.25 of column 3. At x = 9.5 with nx = 10 both
        // columns are 9, so the edge value is kept. In a complex volume it is moduli that are
        // mixed, so opposite phases do not cancel.
        return (1 - fx) * VoxelValue(x0, row, plane) + fx * VoxelValue(x1, row, plane);
    };
    const auto inPlane = [&](int plane) { return (1 - fy) * inRow(y0, plane) + fy * inRow(y1, plane); };
    return float((1 - fz) * inPlane(z0) + fz * inPlane(z1));
}

namespace {

/// Calls put(address, weight) for the voxels that share a value: one where it lies on them.
template<typename TPut>
void SpreadInPlane(TArray3D &array, float x, float y, float z, TPut put)
{
    // The last column and row are allowed, but nothing beyond them, so a right or lower neighbour
    // exists whenever its fraction is above 0: with nx = 10, x = 9 has fx = 0 and column 10 is not
    // touched.
    if (!(x >= 0 && x <= array.nx - 1 && y >= 0 && y <= array.ny - 1 && z >= 0 && z <= array.nz - 1))
        return;
    // The depth is only cut to a plane: z = 2.9 writes to plane 2 alone.
    const int x0 = int(x), y0 = int(y), z0 = int(z);
    const double fx = x - x0, fy = y - y0;
    const bool hasRight = fx > 0, hasBelow = fy > 0;
    // The weights add up to 1: fx = 0.25 and fy = 0.5 give 0.375, 0.125, 0.375 and 0.125.
    put(array.GetVoxelPtr(x0, y0, z0), (1 - fx) * (1 - fy));
    if (hasRight)
        put(array.GetVoxelPtr(x0 + 1, y0, z0), fx * (1 - fy));
    if (hasBelow)
        put(array.GetVoxelPtr(x0, y0 + 1, z0), (1 - fx) * fy);
    if (hasRight && hasBelow)
        put(array.GetVoxelPtr(x0 + 1, y0 + 1, z0), fx * fy);
}

} // namespace

void TArray3D::SetVoxel(float x, float y, float z, float value)
{
    // Replaces what the voxels held instead of adding to it: 8 at x = 2.5 on a whole row leaves 4
    // in columns 2 and 3. In a complex volume the imaginary parts stay as they are.
    SpreadInPlane(*this, x, y, z, [value](float *voxel, double weight) { voxel[0] = float(weight * value); });
}

void TArray3D::SetVoxelComplex(float x, float y, float z, std::complex<float> value)
{
    // A real volume has no second float per voxel, so it takes the real part only.
    if (!isComplex) {
        SetVoxel(x, y, z, value.real());
        return;
    }
    SpreadInPlane(*this, x, y, z, [value](float *voxel, double weight) {
        voxel[0] = float(weight * value.real());
        voxel[1] = float(weight * value.imag());
    });
}

// --- the kind

void TArray3D::MakeComplex()
{
    // The callback turns a float into a complex element, and the kind of the volume follows from
    // that; the conversions below go the other way.
    if (!isComplex)
        ChangeElementsOf<float>(*this, [](float v) { return TElement(v); });
}

void TArray3D::Real()
{
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return z.real(); });
}

void TArray3D::Imaginary()
{
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return z.imag(); });
}

void TArray3D::Modulus()
{
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return std::sqrt(std::norm(z)); });
}

void TArray3D::Phase()
{
    // A real volume becomes 0 throughout, negative values included.
    if (!isComplex) {
        Fill(0);
        return;
    }
    ChangeElementsOf<TElement>(*this, [](TElement z) {
        // Without a real part the phase is a quarter turn, with the sign of the imaginary part; an
        // element of 0 takes the negative branch. Otherwise the angle lies between minus and plus
        // half a turn.
        if (z.real() == 0)
            return z.imag() > 0 ? float(HalfPi) : float(-HalfPi);
        return std::arg(z);
    });
}

void TArray3D::Intensity()
{
    // The norm of a complex number is already the sum of squares, without a root; real volumes
    // reach the same result through Square.
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return std::norm(z); });
    else
        Square();
}
