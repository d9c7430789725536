/*
 * Arithmetic on blocks of floats, spread over ForEachElement and GatherParts. The Vec functions go
 * through blocks without gaps, and those for complex numbers view the floats as pairs. The Vector
 * functions take steps, and Visits turns a step and a span into the number of values to touch.
 * Extremes and means share Reduce, which gathers partial results piece by piece and joins them
 * with +=. No function here allocates a result; the blocks must be large enough beforehand.
 */
#include "core/vectorkernels.h"

#include "core/pixelloops.h"

#include <cmath>

// --- element by element

namespace {

using TComplex = std::complex<float>;

// The standard lays out std::complex<float> as two floats, real part first, so a block of 2n
// floats can be used as n pairs without a copy.
TComplex *Pairs(float *block)
{
    return reinterpret_cast<TComplex *>(block);
}

const TComplex *Pairs(const float *block)
{
    return reinterpret_cast<const TComplex *>(block);
}

} // namespace

// Writes one function for each line below. The value is read into v before the result is stored,
// which is why source and destination may be the same block. Values outside the range of a
// function aren't caught: the acos of 2 is NaN.
#define TAVRO_VECTOR_FUNCTION(Name, expression)                                                 \
    void Name(const float *source, qint64 n, float *destination)                                \
    {                                                                                           \
        ForEachElement(n, [=](qint64 i) {                                                       \
            const float v = source[i];                                                          \
            destination[i] = expression;                                                        \
        });                                                                                     \
    }
TAVRO_VECTOR_FUNCTION(VecAcos, std::acos(v))
TAVRO_VECTOR_FUNCTION(VecAcosh, std::acosh(v))
TAVRO_VECTOR_FUNCTION(VecAsin, std::asin(v))
TAVRO_VECTOR_FUNCTION(VecAsinh, std::asinh(v))
TAVRO_VECTOR_FUNCTION(VecAtan, std::atan(v))
TAVRO_VECTOR_FUNCTION(VecAtanh, std::atanh(v))
TAVRO_VECTOR_FUNCTION(VecCos, std::cos(v))
TAVRO_VECTOR_FUNCTION(VecCosh, std::cosh(v))
TAVRO_VECTOR_FUNCTION(VecExp, std::exp(v))
TAVRO_VECTOR_FUNCTION(VecLog, std::log(v))
TAVRO_VECTOR_FUNCTION(VecLog10, std::log10(v))
TAVRO_VECTOR_FUNCTION(VecLog2, std::log2(v))
TAVRO_VECTOR_FUNCTION(VecSin, std::sin(v))
TAVRO_VECTOR_FUNCTION(VecSinh, std::sinh(v))
TAVRO_VECTOR_FUNCTION(VecSqrt, std::sqrt(v))
TAVRO_VECTOR_FUNCTION(VecSquare, v * v)
TAVRO_VECTOR_FUNCTION(VecTan, std::tan(v))
TAVRO_VECTOR_FUNCTION(VecTanh, std::tanh(v))
#undef TAVRO_VECTOR_FUNCTION

void VecMultiply(const float *a, const float *b, float *destination, qint64 n)
{
    ForEachElement(n, [=](qint64 i) { destination[i] = a[i] * b[i]; });
}

void VecDivide(const float *a, const float *b, float *destination, qint64 n)
{
    // A zero in b isn't treated apart; floating-point division makes it an infinity, or NaN for 0
    // / 0.
    ForEachElement(n, [=](qint64 i) { destination[i] = a[i] / b[i]; });
}

void VecScale(const float *source, float x, float *destination, qint64 n)
{
    ForEachElement(n, [=](qint64 i) { destination[i] = x * source[i]; });
}

void VecComplexMultiply(const float *a, const float *b, float *destination, qint64 n)
{
    // The whole product is formed before out[i] is assigned, so writing over a or b doesn't mix
    // new real parts with old imaginary ones.
    ForEachElement(
        n, [a = Pairs(a), b = Pairs(b), out = Pairs(destination)](qint64 i) { out[i] = a[i] * b[i]; });
}

void VecComplexMultiplyReal(const float *a, const float *real, float *destination, qint64 n)
{
    // The second block has one float for each pair, so n floats against the 2n of a and
    // destination.
    ForEachElement(n, [a = Pairs(a), real, out = Pairs(destination)](qint64 i) { out[i] = a[i] * real[i]; });
}

void VecComplexMultiplyConjugate(const float *source, qint64 n, float *destination)
{
    // The destination is a factor too and must hold values beforehand. With 1 + 2i there and 3 +
    // 4i in the source, it becomes (1 + 2i)(3 - 4i) = 11 + 2i.
    ForEachElement(
        n, [from = Pairs(source), to = Pairs(destination)](qint64 i) { to[i] = to[i] * std::conj(from[i]); });
}

void VecComplexScale(const float *source, std::complex<float> c, float *destination, qint64 n)
{
    ForEachElement(n, [from = Pairs(source), c, to = Pairs(destination)](qint64 i) { to[i] = from[i] * c; });
}

void VecComplexAddScalar(const float *source, std::complex<float> c, float *destination, qint64 n)
{
    ForEachElement(n, [from = Pairs(source), c, to = Pairs(destination)](qint64 i) { to[i] = from[i] + c; });
}

// --- with steps

namespace {

// Rounds up, as the value at the start counts even if the last step is cut short: a span of 7 with
// step 2 gives (7 + 1) / 2 = 4 visits, at 0, 2, 4 and 6. The step must be positive.
qint64 Visits(int step, qint64 span)
{
    return span > 0 ? (span + step - 1) / step : 0;
}

/// Sum and extremes of the visited values.
struct TReduction {
    double sum = 0;
    // Starting values that the first visited value within ±1e20 replaces.
    float min = 1e20f, max = -1e20f;

    void operator+=(const TReduction &other)
    {
        sum += other.sum;
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
};

// The pieces count visits, not floats, so each index is multiplied by the step. A NaN fails both
// comparisons and leaves the extremes alone, but it makes the sum NaN.
TReduction Reduce(const float *source, int step, qint64 span)
{
    return GatherParts<TReduction>(Visits(step, span), kElementsPerPiece, [=](qint64 begin, qint64 end) {
        TReduction part;
        for (qint64 i = begin; i < end; ++i) {
            const float v = source[i * step];
            part.sum += v;
            part.min = v < part.min ? v : part.min;
            part.max = v > part.max ? v : part.max;
        }
        return part;
    });
}

} // namespace

float VecSumOfSquares(const float *source, qint64 n)
{
    struct TSum {
        double value = 0;
        void operator+=(const TSum &other) { value += other.value; }
    };
    return float(GatherParts<TSum>(n, kElementsPerPiece, [=](qint64 begin, qint64 end) {
        TSum part;
        // Double keeps small squares next to large ones: a float at 16777216, the square of 4096,
        // can't grow by 1 any more. Only the final sum is rounded to float.
        for (qint64 i = begin; i < end; ++i)
            part.value += double(source[i]) * source[i];
        return part;
    }).value);
}

void VectorClear(float *block, int step, qint64 span)
{
    VectorFill(0, block, step, span);
}

void VectorFill(float x, float *block, int step, qint64 span)
{
    ForEachElement(Visits(step, span), [=](qint64 i) { block[i * step] = x; });
}

void VectorAdd(const float *a, int stepA, const float *b, int stepB, float *out, int step, qint64 span)
{
    // The span is measured in a alone. With span 6, stepA 2 and step 3 there are three visits,
    // which write to out at 0, 3 and 6, so b and out need room for their own steps.
    ForEachElement(Visits(stepA, span), [=](qint64 i) { out[i * step] = a[i * stepA] + b[i * stepB]; });
}

void VectorSubtract(const float *a, int stepA, const float *b, int stepB, float *out, int step, qint64 span)
{
    // Here too stepA and the span set the number of visits, although a is what is taken away.
    ForEachElement(Visits(stepA, span), [=](qint64 i) { out[i * step] = b[i * stepB] - a[i * stepA]; });
}

void VectorAddScalar(const float *source, int step, float x, float *destination, int stepOut, qint64 span)
{
    ForEachElement(Visits(step, span), [=](qint64 i) { destination[i * stepOut] = source[i * step] + x; });
}

void VectorMultiplyScalar(const float *source, int step, float x, float *destination, int stepOut,
                          qint64 span)
{
    ForEachElement(Visits(step, span), [=](qint64 i) { destination[i * stepOut] = x * source[i * step]; });
}

void VectorMax(const float *source, int step, float &result, qint64 span)
{
    result = Reduce(source, step, span).max;
}

void VectorMin(const float *source, int step, float &result, qint64 span)
{
    result = Reduce(source, step, span).min;
}

void VectorMean(const float *source, int step, float &result, qint64 span)
{
    // Divides by the number of visited values, not by the span: 4 for a span of 7 with step 2.
    result = float(Reduce(source, step, span).sum / double(Visits(step, span)));
}
