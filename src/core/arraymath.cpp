/*
 * Arithmetic on the elements of a 2D array. The operators and functions change the array in place
 * through shared loops that apply a small function object to elements or to single floats, while
 * the Multiply functions work on a copy and return it. Operators between two arrays first compare
 * the counts and leave the array unchanged, after a message, when they differ. Convolve is the one
 * method here that needs the neighbours of an element, so it writes into a second block.
 */
#include "core/array.h"

#include "core/elementwise.h"
#include "core/kernelmatrix.h"
#include "core/report.h"

#include <limits>

// --- with another array

namespace {

bool HaveEqualCounts(const TArray &a, const TArray &b, const char *action, const char *sign)
{
    // The shapes may differ: 2 x 6 and 3 x 4 pass, as both have 12 elements.
    if (a.count == b.count)
        return true;
    ShowMessage(QString::asprintf("Trying to %s two arrays of unequal size [%d,%d] %s [%d,%d]", action,
                                  a.width, a.height, sign, b.width, b.height));
    return false;
}

/// The statistics and the order of the factors say nothing about it.
template<typename TFactor>
TArray NewProduct(TArray product, const TFactor &factor)
{
    // The parameter is a copy, so the array that was passed in keeps its values.
    product *= factor;
    product.ResetStatistics();
    product.fourierOrder = 0;
    return product;
}

/// Remainder of whole numbers, with the sign of the dividend. A divisor below 1
/// leaves the value.
float Remainder(float value, float divisor)
{
    const float whole = std::trunc(divisor);
    // Both numbers lose their fraction first: 7.9 and 3.5 give 7 mod 3 = 1, and -7.9 gives -1.
    // With a divisor such as 0.4 the whole part is 0, and the value comes back with its fraction.
    return whole == 0 ? value : std::fmod(std::trunc(value), whole);
}

/// Of complex elements, each part for itself.
struct TRemainder {
    float operator()(float a, float b) const { return Remainder(a, b); }
    // A real element stays real, so the imaginary part of the divisor has no say.
    float operator()(float a, TElement b) const { return Remainder(a, b.real()); }
    TElement operator()(TElement a, float b) const
    {
        return {Remainder(a.real(), b), Remainder(a.imag(), b)};
    }
    TElement operator()(TElement a, TElement b) const
    {
        return {Remainder(a.real(), b.real()), Remainder(a.imag(), b.imag())};
    }
};

/// Complex elements are compared by their moduli.
struct TLarger {
    float operator()(float a, float b) const { return a < b ? b : a; }
    // Squared moduli order the elements as the moduli do and spare the root. On a tie the first
    // element stays.
    TElement operator()(TElement a, TElement b) const { return std::norm(a) < std::norm(b) ? b : a; }
};

} // namespace

TArray &TArray::operator+=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "add", "+"))
        CombineElements(*this, other, [](auto a, auto b) { return a + b; });
    return *this;
}

TArray &TArray::operator-=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "subtract", "-"))
        CombineElements(*this, other, [](auto a, auto b) { return a - b; });
    return *this;
}

TArray &TArray::operator*=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "multiply", "*"))
        CombineElements(*this, other, [](auto a, auto b) { return a * b; });
    return *this;
}

TArray &TArray::operator/=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "divide", "/"))
        CombineElements(*this, other, [](auto a, auto b) { return a / b; });
    return *this;
}

TArray &TArray::operator%=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "perform a modulus of", "%="))
        CombineElements(*this, other, TRemainder());
    return *this;
}

TArray TArray::Multiply(const TArray &a, const TArray &b)
{
    // With unequal counts the result is a plain copy of a, which keeps the order that NewProduct
    // would have reset.
    return HaveEqualCounts(a, b, "multiply", "*") ? NewProduct(a, b) : a;
}

void TArray::MaxWith(const TArray &other)
{
    // Unlike the operators, this gives no message when the counts differ.
    if (count == other.count)
        CombineElements(*this, other, TLarger());
}

// --- with a constant

TArray &TArray::operator+=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray &TArray::operator-=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v - value; });
    return *this;
}

TArray &TArray::operator*=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v * value; });
    return *this;
}

TArray &TArray::operator/=(std::complex<float> value)
{
    ChangeElements(*this, [value](auto v) { return v / value; });
    return *this;
}

TArray &TArray::operator+=(float value)
{
    // A float is added to the real part alone; for 0 the pass is skipped.
    if (value != 0)
        ChangeElements(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray &TArray::operator-=(float value)
{
    // Goes through the addition, so subtracting 0 is skipped too.
    return *this += -value;
}

TArray &TArray::operator*=(float value)
{
    ChangeFloats(*this, [value](float v) { return v * value; });
    return *this;
}

TArray &TArray::operator/=(float value)
{
    // Dividing by 0 leaves the array as it is.
    if (value != 0)
        ChangeFloats(*this, [value](float v) { return v / value; });
    return *this;
}

TArray &TArray::operator%=(float value)
{
    // Remainder would return each value unchanged here, so the pass is skipped. Otherwise both
    // parts of a complex element are treated alike.
    if (std::trunc(value) != 0)
        ChangeFloats(*this, [value](float v) { return Remainder(v, value); });
    return *this;
}

TArray TArray::Multiply(float x, const TArray &a)
{
    return NewProduct(a, x);
}

TArray TArray::Multiply(std::complex<float> x, const TArray &a)
{
    return NewProduct(a, x);
}

// --- element by element

#define TAVRO_ARRAY_FUNCTION(Name, function)                                                    \
    void TArray::Name()                                                                         \
    {                                                                                           \
        ChangeElements(*this, [](auto v) { return std::function(v); });                         \
    }
// Each entry of the list becomes a method; function stands for the listed name, not for the class
// template of the standard library.
TAVRO_ELEMENT_FUNCTIONS(TAVRO_ARRAY_FUNCTION)
#undef TAVRO_ARRAY_FUNCTION

void TArray::Abs()
{
    ChangeFloats(*this, [](float v) { return std::fabs(v); });
}

void TArray::Conjugate()
{
    if (isComplex)
        ChangeElementsOf<TElement>(*this, [](TElement z) { return std::conj(z); });
}

float TArray::Log()
{
    // Real data whose minimum is below 1 are raised until it is 1, so that the smallest logarithm
    // is 0. A minimum of -4 gives a raise of 5, one of 3 gives none. Complex data are not raised.
    const float least = isComplex ? 1 : Min(), raise = least < 1 ? 1 - least : 0;
    if (raise > 0)
        *this += raise;
    ChangeElements(*this, TLogarithm{[](float v) { return std::log(v); }});
    // Callers need the raise to get back to the old values: the exponential of the result, less
    // the raise.
    return raise;
}

void TArray::Log10()
{
    ChangeElements(*this, TLogarithm{[](float v) { return std::log10(v); }});
}

void TArray::Log2()
{
    ChangeElements(*this, TLogarithm{[](float v) { return std::log2(v); }});
}

void TArray::Pow10()
{
    ChangeElements(*this, TExponential(10));
}

void TArray::Pow2()
{
    ChangeElements(*this, TExponential(2));
}

void TArray::Pow(float exponent)
{
    ChangeElements(*this, TPower{exponent});
}

void TArray::Square()
{
    // For complex elements this is the complex square, so i becomes -1.
    ChangeElements(*this, [](auto v) { return v * v; });
}

void TArray::ClipModulusAbove(float max)
{
    // The infinite limit leaves the other side open; ClipModulus closes both.
    ChangeElements(*this, TLimits{-std::numeric_limits<float>::infinity(), max});
}

void TArray::ClipModulusBelow(float min)
{
    ChangeElements(*this, TLimits{min, std::numeric_limits<float>::infinity()});
}

void TArray::ClipModulus(float min, float max)
{
    ChangeElements(*this, TLimits{min, max});
}

void TArray::Convolve(const KernelMatrix &kernel)
{
    const int parts = isComplex ? 2 : 1;
    const qint64 rowFloats = qint64(parts) * width;
    // Every sum needs neighbours that have not been changed yet, so source and target are separate
    // blocks. The weights are used as they are, without division by their sum.
    RearrangeFloats(data, [&](const float *source, float *target) {
        ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                float *const row = target + y * rowFloats;
                // The weighted rows are added up below, so each target row has to start at 0.
                std::fill_n(row, rowFloats, 0.0f);
                for (int j = 0; j < kernel.rows; ++j) {
                    // The kernel is laid over the element with its middle at rows / 2 and is not
                    // mirrored: three rows reach from y - 1 to y + 1, four from y - 2 to y + 1.
                    // Rows beyond an edge come from the opposite one.
                    const int sourceRow = WrappedIndex(int(y) + j - kernel.rows / 2, height);
                    const float *const from = source + sourceRow * rowFloats;
                    for (int k = 0; k < kernel.columns; ++k) {
                        // A row goes on at its start, so it is added in two runs.
                        const float weight = kernel[j][k];
                        // Counted in floats, so that real parts meet real parts. For a real row of
                        // width 5 and three columns, k = 0 gives -1, wrapped to 4: rest is 1, so
                        // row[0] takes from[4] and row[1] to row[4] take from[0] to from[3].
                        const qint64 shift = qint64(parts) * WrappedIndex(k - kernel.columns / 2, width);
                        const qint64 rest = rowFloats - shift;
                        for (qint64 i = 0; i < rest; ++i)
                            row[i] += weight * from[i + shift];
                        for (qint64 i = rest; i < rowFloats; ++i)
                            row[i] += weight * from[i - rest];
                    }
                }
            }
        });
    });
}
