/*
 * Rounds, converts angles and evaluates special functions without any shared state. The rounding
 * functions all end in Truncated, which keeps results within int. Where a direct formula would
 * lose digits or overflow, as in the Bessel functions near 0 and the vector norm, another form of
 * the calculation is used.
 */
#include "core/numbers.h"

#include <limits>
#include <new>

namespace {

// asin(1) as the single-precision conversions of angles use it.
constexpr float kQuarterTurn = float(HalfPi);

/// Cuts the fraction off. What no int can hold becomes the nearest one, NaN 0.
int Truncated(double value)
{
    using TLimits = std::numeric_limits<int>;
    if (std::isnan(value))
        return 0;
    // The limits come before the cast, which is undefined for a double outside the range of int.
    if (value >= TLimits::max())
        return TLimits::max();
    return value <= TLimits::min() ? TLimits::min() : int(value);
}

} // namespace

int RoundToInt(float value)
{
    return Truncated(float(value < 0 ? value - 0.5 : value + 0.5));
}

int RoundToInt(double value)
{
    return Truncated(value < 0 ? value - 0.5 : value + 0.5);
}

int RoundToSize(double samples)
{
    // Negated so that NaN, for which the comparison is false, throws too.
    if (!(samples < std::numeric_limits<int>::max()))
        throw std::bad_alloc();
    return RoundToInt(samples);
}

bool SnapToInteger(float &value)
{
    const float raised = std::fabs(value) + 0.5f;
    const float whole = std::trunc(raised);
    // For 2.995 raised is 3.495 and whole is 3; the rest, 0.495, is close enough to a half, and
    // the value becomes 3. For 2.4 the rest is 0.9, and it stays. NaN and infinities fail the
    // comparison and stay as well.
    if (!(std::fabs(raised - whole - 0.5f) < 0.01f))
        return false;
    value = std::copysign(whole, value);
    return true;
}

void DegToRad(float &angle)
{
    angle = float(double(angle * kQuarterTurn) / 90);
}

void DegToRad(double &angle)
{
    angle = angle * HalfPi / 90;
}

void RadToDeg(float &angle)
{
    angle = float(double(angle) * 90 / kQuarterTurn);
}

void RadToDeg(double &angle)
{
    angle = angle * 90 / HalfPi;
}

double ReduceAngle360(double degrees)
{
    const double turns = degrees / 360;
    // 750 is 2.08 turns and becomes 30, −750 becomes −30. Exactly 360 is not more than one turn
    // and stays.
    return std::fabs(turns) > 1 ? degrees - std::trunc(turns) * 360 : degrees;
}

double EdgeWeight(double beyond, double edge)
{
    if (beyond <= 0)
        return 1;
    // Halfway through the edge the angle is 45 degrees and the weight 0.5. An edge of 0 gives 0 at
    // once, without the division.
    const double cosine = beyond < edge ? std::cos(beyond * HalfPi / edge) : 0;
    return cosine * cosine;
}

bool IsPowerOfTwo(int n)
{
    if (n < 1)
        return false;
    const float exponent = std::log2(float(n));
    return std::fabs(exponent - std::trunc(exponent + 0.5f)) <= 0.001f;
}

int NearestPowerOfTwo(int n)
{
    if (n < 1)
        return 1;
    // The logarithm of 6 is 2.58, which rounds to 3 and gives 8; that of 5 is 2.32 and gives 4.
    const int exponent = RoundToInt(float(std::log(float(n)) / std::log(2.0)));
    // 1 << 31 doesn't fit in an int, so the largest int is given from there on.
    return exponent < 31 ? 1 << exponent : std::numeric_limits<int>::max();
}

double Factorial(int n)
{
    return n < 1 ? 0 : std::tgamma(n + 1.0);
}

/// The closed forms are differences of large numbers near 0. There the power series needs
/// few terms.
static double BesselSeries(int order, double x)
{
    // The first term is the power of x over the product of odd numbers, for order 2 x² / 15.
    double term = 1;
    for (int i = 1; i <= order; ++i)
        term *= x / (2 * i + 1);
    double sum = term;
    // At x = 0 the term becomes 0 and ends the loop, which leaves 1 for order 0 and 0 for the
    // others.
    for (int k = 1; std::fabs(term) > 1e-17 * std::fabs(sum); ++k) {
        term *= -x * x / (2.0 * k * (2 * (order + k) + 1));
        sum += term;
    }
    return sum;
}

double SphericalBesselJ(int order, double x)
{
    // This branch also keeps x = 0 away from the divisions below.
    if (order >= 0 && order <= 3 && std::fabs(x) < 1)
        return BesselSeries(order, x);
    const double s = std::sin(x) / x, c = std::cos(x) / x;
    switch (order) {
    case 0: return s;
    case 1: return s / x - c;
    case 2: return (3 / (x * x) - 1) * s - 3 * c / x;
    case 3: return (15 / (x * x * x) - 6 / x) * s - (15 / (x * x) - 1) * c;
    default: return 0;
    }
}

double SphericalBesselY(int order, double x)
{
    // Needs no series near 0, where the cosine term with the highest power of 1 / x outgrows the
    // others instead of cancelling them. x must not be 0.
    const double s = std::sin(x) / x, c = std::cos(x) / x;
    switch (order) {
    case 0: return -c;
    case 1: return -c / x - s;
    case 2: return (1 - 3 / (x * x)) * c - 3 * s / x;
    case 3: return (6 / x - 15 / (x * x * x)) * c - (15 / (x * x) - 1) * s;
    default: return 0;
    }
}

double VectorNorm2(int n, const double *values, int stride)
{
    // The sum is kept relative to the largest magnitude seen so far.
    double largest = 0, sum = 1;
    for (int i = 0; i < n; ++i) {
        const double magnitude = std::fabs(values[std::ptrdiff_t(i) * stride]);
        if (magnitude == 0)
            continue;
        // The norm so far is largest · √sum. A new largest rescales the sum: after 3, a 4 gives 1
        // + (3/4)² = 1.5625, and the result is 4 · 1.25 = 5. The first nonzero value has ratio 0,
        // so the sum starts at its own 1. Zeros alone give 0.
        if (magnitude > largest) {
            const double ratio = largest / magnitude;
            sum = 1 + sum * ratio * ratio;
            largest = magnitude;
        } else {
            const double ratio = magnitude / largest;
            sum += ratio * ratio;
        }
    }
    return largest * std::sqrt(sum);
}
