#pragma once

#include "core/pixelloops.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <new>
#include <type_traits>

// How TArray and TArray3D change their elements. An operation is a function of one
// or two elements, each a float or a TElement; what it returns decides whether the
// array is complex afterwards. The operators of the library do the rest: they take a
// float beside a complex value for (v, 0), and multiply and divide both parts by it.

using TElement = std::complex<float>;

/// All elements of an array, as the pairs that a complex one holds or as floats when asked. One
/// that should be complex and isn't has lacked the memory for its transform.
template<typename TResult = TElement, typename TArrayKind>
auto *Elements(TArrayKind &array)
{
    if (std::is_same_v<TResult, TElement> && !array.isComplex)
        throw std::bad_alloc();
    if constexpr (std::is_const_v<TArrayKind>)
        return reinterpret_cast<const TResult *>(array.Read());
    else
        return reinterpret_cast<TResult *>(array.Write());
}

/// Runs operation(i) for each element, whose result goes to the same place.
template<typename TResult, typename TArrayKind, typename TOperation>
void PutElements(TArrayKind &array, const TOperation &operation)
{
    constexpr bool kIsComplex = std::is_same_v<TResult, TElement>;
    const qint64 floats = qint64(array.count) * (kIsComplex ? 2 : 1);
    const bool done = RewriteFloats(array.data, floats, [&](const float *source, float *target) {
        ForEachElement(array.count, [at = operation(source),
                                     to = reinterpret_cast<TResult *>(target)](qint64 i) { to[i] = at(i); });
    });
    if (done)
        array.isComplex = kIsComplex;
}

template<typename TFrom, typename TArrayKind, typename TChange>
void ChangeElementsOf(TArrayKind &array, TChange change)
{
    PutElements<decltype(change(TFrom()))>(array, [change](const float *source) {
        return [from = reinterpret_cast<const TFrom *>(source), change](qint64 i) { return change(from[i]); };
    });
}

/// Puts change(element) in the place of each element.
template<typename TArrayKind, typename TChange>
void ChangeElements(TArrayKind &array, TChange change)
{
    if (array.isComplex)
        ChangeElementsOf<TElement>(array, change);
    else
        ChangeElementsOf<float>(array, change);
}

/// The same for floats, which are both parts of complex elements.
template<typename TArrayKind, typename TChange>
void ChangeFloats(TArrayKind &array, TChange change)
{
    RewriteFloats(array.data, array.FloatCount(), [&](const float *source, float *target) {
        ForEachElement(array.FloatCount(), [=](qint64 i) { target[i] = change(source[i]); });
    });
}

template<typename TLeft, typename TRight, typename TArrayKind, typename TCombine>
void CombineElementsOf(TArrayKind &array, const TArrayKind &other, TCombine combine)
{
    const TRight *const right = Elements<TRight>(other);
    PutElements<decltype(combine(TLeft(), TRight()))>(array, [right, combine](const float *source) {
        return [left = reinterpret_cast<const TLeft *>(source), right, combine](qint64 i) {
            return combine(left[i], right[i]);
        };
    });
}

/// Puts combine(element, element of the other array) in the place of each element.
/// The counts are equal.
template<typename TArrayKind, typename TCombine>
void CombineElements(TArrayKind &array, const TArrayKind &other, TCombine combine)
{
    if (array.isComplex && other.isComplex)
        CombineElementsOf<TElement, TElement>(array, other, combine);
    else if (array.isComplex)
        CombineElementsOf<TElement, float>(array, other, combine);
    else if (other.isComplex)
        CombineElementsOf<float, TElement>(array, other, combine);
    else
        CombineElementsOf<float, float>(array, other, combine);
}

// --- operations that treat modulus and phase apart

inline TElement FromPolar(double modulus, double phase)
{
    return {float(modulus * std::cos(float(phase))), float(modulus * std::sin(float(phase)))};
}

struct TPower {
    float exponent;

    float operator()(float v) const { return std::pow(v, exponent); }
    TElement operator()(TElement z) const
    {
        return FromPolar(std::pow(double(std::abs(z)), double(exponent)), exponent * std::arg(z));
    }
};

/// A base to the power of the element.
struct TExponential {
    double base, logarithm;

    explicit TExponential(double base) : base(base), logarithm(std::log(base)) {}
    float operator()(float v) const { return float(std::pow(base, double(v))); }
    TElement operator()(TElement z) const
    {
        return FromPolar(std::pow(base, double(z.real())), z.imag() * logarithm);
    }
};

/// Whatever the base, the phase becomes the imaginary part as it is.
template<typename TFunction>
struct TLogarithm {
    TFunction function;

    float operator()(float v) const { return function(v); }
    TElement operator()(TElement z) const { return {function(std::abs(z)), std::arg(z)}; }
};
template<typename TFunction>
TLogarithm(TFunction) -> TLogarithm<TFunction>; // clang 14 wants it told

/// Limits the modulus and keeps the phase; 0 has the phase 0.
struct TLimits {
    float least, most;

    float operator()(float v) const
    {
        const float cut = v > most ? most : v;
        return cut < least ? least : cut;
    }
    TElement operator()(TElement z) const
    {
        const float modulus = std::abs(z);
        if (modulus > most)
            z *= most / modulus;
        if (modulus < least)
            return modulus == 0 ? TElement(least) : z * (least / modulus);
        return z;
    }
};

/// Members of both classes that are a function of the library.
#define TAVRO_ELEMENT_FUNCTIONS(F)                                                              \
    F(Acos, acos) F(Acosh, acosh) F(Asin, asin) F(Asinh, asinh) F(Atan, atan) F(Atanh, atanh)   \
    F(Cos, cos) F(Cosh, cosh) F(Exp, exp) F(Sin, sin) F(Sinh, sinh) F(Sqrt, sqrt) F(Tan, tan)   \
    F(Tanh, tanh)
