#include "core/array.h"

#include "core/host.h"
#include "core/kernelmatrix.h"
#include "core/pixelloops.h"

#include <algorithm>
#include <cmath>

// The loops below are templates over the kind of element, float or TComplex. The
// operators of the library do the rest: they treat a float beside a complex value
// as (v, 0), and multiply and divide both parts by it.

namespace {

using TComplex = std::complex<float>;

// --- with another array

template<typename TLeft, typename TRight, typename TCombine>
void CombineKinds(TArray &array, const TArray &other, TCombine combine)
{
    using TResult = decltype(combine(TLeft(), TRight()));
    constexpr int kParts = sizeof(TResult) / sizeof(float);
    const TRight *const right = reinterpret_cast<const TRight *>(other.Read());
    array.isComplex = RewriteFloats(array.data, qint64(array.count) * kParts, [&](const float *source, float *target) {
        ForEachElement(array.count, [left = reinterpret_cast<const TLeft *>(source), right,
                                     result = reinterpret_cast<TResult *>(target), combine](qint64 i) {
            result[i] = combine(left[i], right[i]);
        });
    }) ? kParts == 2 : array.isComplex;
}

/// The array becomes complex when the other one is.
template<typename TCombine>
void Combine(TArray &array, const TArray &other, TCombine combine)
{
    if (!array.isComplex && !other.isComplex)
        CombineKinds<float, float>(array, other, combine);
    else if (!other.isComplex)
        CombineKinds<TComplex, float>(array, other, combine);
    else if (!array.isComplex)
        CombineKinds<float, TComplex>(array, other, combine);
    else
        CombineKinds<TComplex, TComplex>(array, other, combine);
}

bool HaveEqualCounts(const TArray &a, const TArray &b, const char *action, const char *sign)
{
    if (a.count == b.count)
        return true;
    ShowMessage(QString::asprintf("Trying to %s two arrays of unequal size [%d,%d] %s [%d,%d]", action, a.width,
                                  a.height, sign, b.width, b.height));
    return false;
}

/// Remainder of whole numbers, with the sign of the dividend. Nothing remains to
/// be done where the divisor is less than 1.
float Remainder(float value, float divisor)
{
    const float whole = std::trunc(divisor);
    return whole == 0 ? value : std::fmod(std::trunc(value), whole);
}

struct TRemainder {
    float operator()(float a, float b) const { return Remainder(a, b); }
    TComplex operator()(TComplex a, float b) const { return {Remainder(a.real(), b), Remainder(a.imag(), b)}; }
    float operator()(float a, TComplex b) const { return Remainder(a, b.real()); }
    TComplex operator()(TComplex a, TComplex b) const
    {
        return {Remainder(a.real(), b.real()), Remainder(a.imag(), b.imag())};
    }
};

/// Complex elements are compared by their moduli.
struct TLarger {
    float operator()(float a, float b) const { return a < b ? b : a; }
    TComplex operator()(TComplex a, TComplex b) const { return std::norm(a) < std::norm(b) ? b : a; }
};

// --- with a constant, and element by element

template<typename TElement, typename TChange>
void ChangeKind(TArray &array, TChange change)
{
    using TResult = decltype(change(TElement()));
    constexpr int kParts = sizeof(TResult) / sizeof(float);
    array.isComplex = RewriteFloats(array.data, qint64(array.count) * kParts, [&](const float *source, float *target) {
        ForEachElement(array.count, [from = reinterpret_cast<const TElement *>(source),
                                     to = reinterpret_cast<TResult *>(target), change](qint64 i) {
            to[i] = change(from[i]);
        });
    }) ? kParts == 2 : array.isComplex;
}

/// Puts change(element) in the place of each element.
template<typename TChange>
void Change(TArray &array, TChange change)
{
    if (array.isComplex)
        ChangeKind<TComplex>(array, change);
    else
        ChangeKind<float>(array, change);
}

/// The same for both parts of complex elements.
template<typename TChange>
void ChangeFloats(TArray &array, TChange change)
{
    RewriteFloats(array.data, array.FloatCount(), [&](const float *source, float *target) {
        ForEachElement(array.FloatCount(), [=](qint64 i) { target[i] = change(source[i]); });
    });
}

TComplex FromPolar(double modulus, double phase)
{
    return {float(modulus * std::cos(float(phase))), float(modulus * std::sin(float(phase)))};
}

struct TPower {
    double exponent;

    float operator()(float v) const { return float(std::pow(double(v), exponent)); }
    TComplex operator()(TComplex z) const
    {
        return FromPolar(std::pow(double(std::abs(z)), exponent), exponent * std::arg(z));
    }
};

/// base to the power of the element.
struct TExponential {
    double base, logarithm;

    explicit TExponential(double base) : base(base), logarithm(std::log(base)) {}
    float operator()(float v) const { return float(std::pow(base, double(v))); }
    TComplex operator()(TComplex z) const
    {
        return FromPolar(std::pow(base, double(z.real())), z.imag() * logarithm);
    }
};

/// The phase of complex elements becomes the imaginary part whatever the base.
template<typename TFunction>
struct TLogarithm {
    TFunction function;

    float operator()(float v) const { return function(v); }
    TComplex operator()(TComplex z) const { return {function(std::abs(z)), std::arg(z)}; }
};

/// Limits the modulus and keeps the phase; 0 has the phase 0.
struct TLimits {
    float least, most;

    float operator()(float v) const
    {
        const float cut = v > most ? most : v;
        return cut < least ? least : cut;
    }
    TComplex operator()(TComplex z) const
    {
        const float modulus = std::abs(z);
        if (modulus > most)
            z *= most / modulus;
        if (modulus < least)
            return modulus == 0 ? TComplex(least) : z * (least / modulus);
        return z;
    }
};

} // namespace

TArray &TArray::operator+=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "add", "+"))
        Combine(*this, other, [](auto a, auto b) { return a + b; });
    return *this;
}

TArray &TArray::operator-=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "subtract", "-"))
        Combine(*this, other, [](auto a, auto b) { return a - b; });
    return *this;
}

TArray &TArray::operator*=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "multiply", "*"))
        Combine(*this, other, [](auto a, auto b) { return a * b; });
    return *this;
}

TArray &TArray::operator/=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "divide", "/"))
        Combine(*this, other, [](auto a, auto b) { return a / b; });
    return *this;
}

TArray &TArray::operator%=(const TArray &other)
{
    if (HaveEqualCounts(*this, other, "perform a modulus of", "%="))
        Combine(*this, other, TRemainder());
    return *this;
}

TArray &TArray::operator+=(std::complex<float> value)
{
    Change(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray &TArray::operator-=(std::complex<float> value)
{
    Change(*this, [value](auto v) { return v - value; });
    return *this;
}

TArray &TArray::operator*=(std::complex<float> value)
{
    Change(*this, [value](auto v) { return v * value; });
    return *this;
}

TArray &TArray::operator/=(std::complex<float> value)
{
    Change(*this, [value](auto v) { return v / value; });
    return *this;
}

TArray &TArray::operator+=(float value)
{
    if (value != 0)
        Change(*this, [value](auto v) { return v + value; });
    return *this;
}

TArray &TArray::operator-=(float value)
{
    return *this += -value;
}

TArray &TArray::operator*=(float value)
{
    ChangeFloats(*this, [value](float v) { return v * value; });
    return *this;
}

TArray &TArray::operator/=(float value)
{
    return value == 0 ? *this : *this *= 1 / value;
}

TArray &TArray::operator%=(float value)
{
    if (std::trunc(value) != 0)
        ChangeFloats(*this, [value](float v) { return Remainder(v, value); });
    return *this;
}

TArray TArray::Multiply(const TArray &a, const TArray &b)
{
    TArray product = a;
    if (HaveEqualCounts(a, b, "multiply", "*")) {
        product *= b;
        product.ResetStatistics();
        product.fourierOrder = 0;
    }
    return product;
}

TArray TArray::Multiply(float x, const TArray &a)
{
    TArray product = a;
    product *= x;
    product.ResetStatistics();
    product.fourierOrder = 0;
    return product;
}

TArray TArray::Multiply(std::complex<float> x, const TArray &a)
{
    TArray product = a;
    product *= x;
    product.ResetStatistics();
    product.fourierOrder = 0;
    return product;
}

void TArray::MaxWith(const TArray &other)
{
    if (count == other.count)
        Combine(*this, other, TLarger());
}

void TArray::Convolve(const KernelMatrix &kernel)
{
    const int parts = isComplex ? 2 : 1;
    const qint64 rowFloats = qint64(parts) * width;
    RearrangeFloats(data, [&](const float *source, float *target) {
        ParallelRanges(height, kElementsPerPiece / std::max(width, 1) + 1, [&](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                float *const row = target + y * rowFloats;
                std::fill_n(row, rowFloats, 0.0f);
                for (int j = 0; j < kernel.rows; ++j) {
                    const float *const from = source + Wrapped(int(y) + j - kernel.rows / 2, height) * rowFloats;
                    for (int k = 0; k < kernel.columns; ++k) {
                        // The row is added in two runs, as it goes on at its start.
                        const float weight = kernel[j][k];
                        const qint64 shift = qint64(parts) * Wrapped(k - kernel.columns / 2, width);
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

void TArray::Abs()
{
    ChangeFloats(*this, [](float v) { return std::fabs(v); });
}

void TArray::Conjugate()
{
    if (isComplex)
        ChangeKind<TComplex>(*this, [](TComplex z) { return std::conj(z); });
}

void TArray::Log()
{
    if (!isComplex) {
        const float least = Min();
        if (least < 1)
            *this += 1 - least;
    }
    Change(*this, TLogarithm{[](float v) { return std::log(v); }});
}

void TArray::Log10()
{
    Change(*this, TLogarithm{[](float v) { return std::log10(v); }});
}

void TArray::Log2()
{
    Change(*this, TLogarithm{[](float v) { return std::log2(v); }});
}

void TArray::Pow10()
{
    Change(*this, TExponential(10));
}

void TArray::Pow2()
{
    Change(*this, TExponential(2));
}

void TArray::Pow(float exponent)
{
    Change(*this, TPower{exponent});
}

void TArray::Square()
{
    Change(*this, [](auto v) { return v * v; });
}

#define TAVRO_ARRAY_FUNCTION(Name, function)                                                    \
    void TArray::Name()                                                                         \
    {                                                                                           \
        Change(*this, [](auto v) { return std::function(v); });                                 \
    }
TAVRO_ARRAY_FUNCTION(Acos, acos)
TAVRO_ARRAY_FUNCTION(Acosh, acosh)
TAVRO_ARRAY_FUNCTION(Asin, asin)
TAVRO_ARRAY_FUNCTION(Asinh, asinh)
TAVRO_ARRAY_FUNCTION(Atan, atan)
TAVRO_ARRAY_FUNCTION(Atanh, atanh)
TAVRO_ARRAY_FUNCTION(Cos, cos)
TAVRO_ARRAY_FUNCTION(Cosh, cosh)
TAVRO_ARRAY_FUNCTION(Exp, exp)
TAVRO_ARRAY_FUNCTION(Sin, sin)
TAVRO_ARRAY_FUNCTION(Sinh, sinh)
TAVRO_ARRAY_FUNCTION(Sqrt, sqrt)
TAVRO_ARRAY_FUNCTION(Tan, tan)
TAVRO_ARRAY_FUNCTION(Tanh, tanh)
#undef TAVRO_ARRAY_FUNCTION

void TArray::ClipModulusAbove(float max)
{
    Change(*this, TLimits{-std::numeric_limits<float>::infinity(), max});
}

void TArray::ClipModulusBelow(float min)
{
    Change(*this, TLimits{min, std::numeric_limits<float>::infinity()});
}

void TArray::ClipModulus(float min, float max)
{
    Change(*this, TLimits{min, max});
}
