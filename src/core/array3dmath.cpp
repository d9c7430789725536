/*
 * Arithmetic on the voxels of a volume, in place: with another volume, with a constant, and
 * element by element. The methods hand a small function to a shared loop, either one that sees
 * whole elements, real or complex, or one that sees single floats, which serves where both parts
 * are treated alike. Repeat stands apart, as it builds a larger volume and then replaces this one
 * with it.
 */
#include "core/array3d.h"

#include "core/elementwise.h"
#include "core/report.h"

#include <limits>

// --- with another array

namespace {

bool HaveEqualCounts(const TArray3D &a, const TArray3D &b, const char *action)
{
    // Just the counts are compared, not the shapes: 2 x 3 x 4 and 4 x 3 x 2 pass, as both have 24
    // voxels.
    if (a.count == b.count)
        return true;
    ShowMessage(QString::asprintf("Trying to %s two different size 3D Arrays", action));
    return false;
}

} // namespace

TArray3D &TArray3D::operator+=(const TArray3D &other)
{
    if (HaveEqualCounts(*this, other, "add"))
        CombineElements(*this, other, [](auto a, auto b) { return a + b; });
    return *this;
}

TArray3D &TArray3D::operator-=(const TArray3D &other)
{
    if (HaveEqualCounts(*this, other, "subtract"))
        CombineElements(*this, other, [](auto a, auto b) { return a - b; });
    return *this;
}

TArray3D &TArray3D::operator*=(const TArray3D &other)
{
    if (HaveEqualCounts(*this, other, "multiply"))
        CombineElements(*this, other, [](auto a, auto b) { return a * b; });
    return *this;
}

TArray3D &TArray3D::operator/=(const TArray3D &other)
{
    if (HaveEqualCounts(*this, other, "divide"))
        CombineElements(*this, other, [](auto a, auto b) { return a / b; });
    return *this;
}

// --- with a constant

TArray3D &TArray3D::operator+=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray3D &TArray3D::operator-=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v - value; });
    return *this;
}

TArray3D &TArray3D::operator*=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v * value; });
    return *this;
}

TArray3D &TArray3D::operator/=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v / value; });
    return *this;
}

TArray3D &TArray3D::operator+=(float value)
{
    // On a complex voxel the sum changes the real part alone. Adding 0 would change nothing, so
    // the pass over the data is saved.
    if (value != 0)
        ChangeElements(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray3D &TArray3D::operator-=(float value)
{
    return *this += -value;
}

TArray3D &TArray3D::operator*=(float value)
{
    // A real factor acts on both parts alike, so the floats are scaled without regard to pairs.
    ChangeFloats(*this, [value](float v) { return v * value; });
    return *this;
}

TArray3D &TArray3D::operator/=(float value)
{
    // A divisor of 0 leaves the voxels as they are.
    if (value != 0)
        ChangeFloats(*this, [value](float v) { return v / value; });
    return *this;
}

// --- element by element

#define TAVRO_ARRAY_FUNCTION(Name, function)                                                    \
    void TArray3D::Name()                                                                       \
    {                                                                                           \
        ChangeElements(*this, [](auto v) { return std::function(v); });                         \
    }
// Defines one method for each entry of the list. The word function is the macro's parameter, so
// std::function becomes a call of the listed function and not the class template.
TAVRO_ELEMENT_FUNCTIONS(TAVRO_ARRAY_FUNCTION)
#undef TAVRO_ARRAY_FUNCTION

void TArray3D::Abs()
{
    ChangeFloats(*this, [](float v) { return std::fabs(v); });
}

void TArray3D::Atan2()
{
    // Real voxels stay as they are.
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return PhaseOf(z.real(), z.imag()); });
}

void TArray3D::Log()
{
    ChangeElements(*this, TLogarithm{[](float v) { return std::log(v); }});
}

void TArray3D::Log10()
{
    ChangeElements(*this, TLogarithm{[](float v) { return std::log10(v); }});
}

void TArray3D::Log2()
{
    ChangeElements(*this, TLogarithm{[](float v) { return std::log2(v); }});
}

void TArray3D::Pow10()
{
    ChangeElements(*this, TExponential(10));
}

void TArray3D::Pow2()
{
    ChangeElements(*this, TExponential(2));
}

void TArray3D::Pow(float exponent)
{
    ChangeElements(*this, TPower{exponent});
}

void TArray3D::Square()
{
    // The complex product, not the squared modulus: 1 + 2i becomes -3 + 4i.
    ChangeElements(*this, [](auto v) { return v * v; });
}

void TArray3D::Ceiling(float max)
{
    // An upper limit and no rounding; minus infinity leaves the lower side open.
    ChangeElements(*this, TLimits{-std::numeric_limits<float>::infinity(), max});
}

void TArray3D::Floor(float min)
{
    ChangeElements(*this, TLimits{min, std::numeric_limits<float>::infinity()});
}

// The value is rounded first, so 4.6 counts as 5 and the gamma function at 6 gives 120. The
// factorial of 34 is the largest that fits a float.
void TArray3D::Factorial()
{
    // Through the gamma function, as whole numbers end at 12.
    if (!isComplex)
        ChangeFloats(*this,
                     [](float v) { return v < 0.5f ? 0 : float(std::tgamma(std::round(double(v)) + 1)); });
}

void TArray3D::Round()
{
    // Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3.
    if (!isComplex)
        ChangeFloats(*this, [](float v) { return std::round(v); });
}

void TArray3D::Truncate()
{
    if (!isComplex)
        ChangeFloats(*this, [](float v) { return std::trunc(v); });
}

void TArray3D::Repeat(int rx, int ry, int rz)
{
    if (rx < 1 || ry < 1 || rz < 1 || (rx == 1 && ry == 1 && rz == 1))
        return;
    const double most = std::numeric_limits<int>::max();
    TArray3D tiles;
    try {
        // Tested in double, as the int products in the call below could overflow. The throw shares
        // the report of a failed allocation.
        if (double(nx) * rx > most || double(ny) * ry > most || double(nz) * rz > most)
            throw std::bad_alloc();
        tiles = Unfilled(nx * rx, ny * ry, nz * rz, isComplex ? TArray::kComplex : TArray::kReal);
    } catch (const std::bad_alloc &) {
        ReportAllocFailure(false, double(FloatCount()) * rx * ry * rz);
        return;
    }
    const qint64 rowFloats = FloatIndex(nx, 0, 0), rows = qint64(tiles.ny) * tiles.nz;
    const float *const source = Read();
    float *const target = tiles.Write();
    ParallelRanges(rows, RowsPerPiece(tiles.nx), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            // Target rows run through all sections, so the row is split into section and row and
            // each is wrapped. With ny = 3, ry = 2 and nz = 2, row 10 is row 4 of section 1 and
            // comes from source row 1 * 3 + 1 = 4.
            const float *const from = source + (row / tiles.ny % nz * ny + row % tiles.ny % ny) * rowFloats;
            for (int tile = 0; tile < rx; ++tile)
                std::copy_n(from, rowFloats, target + (row * rx + tile) * rowFloats);
        }
    });
    // Has to be carried over before the move, which replaces the old order along with the voxels.
    tiles.fourierOrder = fourierOrder;
    *this = std::move(tiles);
}
