/*
 * Computes the value of a peak shape at one point and, in the same pass, its derivatives by the
 * parameters, for a fit to follow. derivatives[i] belongs to a[i], so a change to the order of
 * parameters must reach both arrays and the code that sets or reads them. Round Gaussians share
 * TBell, elliptical ones EllipticalPart; nothing is kept between calls. Widths and decay lengths
 * are divisors and must not be zero.
 */
#include "peaks/peakmodels.h"

#include <cmath>

namespace {

/// exp(−r²/w²) and its derivatives by x0, y0 and w.
struct TBell {
    double value, byX, byY, byWidth;

    TBell(double u, double v, double width)
    {
        // Width 2, u = 2 and v = 0 give slope 0.5 and value exp(−1) ≈ 0.37. The width is thus the
        // distance at which the bell has fallen to 37 %, not the standard deviation.
        const double r2 = u * u + v * v, slope = 2 / (width * width);
        value = std::exp(-r2 / (width * width));
        byX = slope * u * value;
        byY = slope * v * value;
        byWidth = slope * r2 / width * value;
    }
};

} // namespace

double GaussianPeak(double x, double y, const double *a, double *derivatives)
{
    const TBell bell(x - a[0], y - a[1], a[2]);
    derivatives[0] = a[4] * bell.byX;
    derivatives[1] = a[4] * bell.byY;
    derivatives[2] = a[4] * bell.byWidth;
    derivatives[3] = 1;
    derivatives[4] = bell.value;
    return a[4] * bell.value + a[3];
}

double ExponentialPeak(double x, double y, const double *a, double *derivatives)
{
    const double u = x - a[0], v = y - a[1], r = std::hypot(u, v), value = std::exp(-r / a[2]);
    // At r = 0 the division would turn the derivatives into NaN. With 0 the one by the width is
    // exact there as well.
    const double slope = r > 0 ? a[4] * value / (a[2] * r) : 0; // the tip has none
    derivatives[0] = slope * u;
    derivatives[1] = slope * v;
    derivatives[2] = slope * r * r / a[2];
    derivatives[3] = 1;
    derivatives[4] = value;
    return a[4] * value + a[3];
}

double ParabolicPeak(double x, double y, const double *a, double *derivatives)
{
    // Scale and curvatures act only as products: a[2] = 2 with curvatures 3 and 4 is the same
    // surface as a[2] = 1 with 6 and 8.
    const double u = x - a[0], v = y - a[1], bowl = a[4] * u * u + a[5] * v * v;
    derivatives[0] = 2 * a[2] * a[4] * u;
    derivatives[1] = 2 * a[2] * a[5] * v;
    derivatives[2] = -bowl;
    derivatives[3] = -1;
    derivatives[4] = -a[2] * u * u;
    derivatives[5] = -a[2] * v * v;
    return -a[3] - a[2] * bowl;
}

double ConePeak(double x, double y, const double *a, double *derivatives)
{
    // u and v are in units of the widths: with widths 2 and 4, the offsets (2, 0) and (0, 4) both
    // have distance 1. A bright cone has a negative a[4].
    const double u = (x - a[0]) / a[2], v = (y - a[1]) / a[3], distance = std::hypot(u, v);
    const double slope = distance > 0 ? -a[4] / distance : 0; // the tip has none
    derivatives[0] = slope * u / a[2];
    derivatives[1] = slope * v / a[3];
    // The derivative of u by a[2] is −u / a[2]; the minus is already in slope.
    derivatives[2] = slope * u * u / a[2];
    derivatives[3] = slope * v * v / a[3];
    derivatives[4] = distance;
    derivatives[5] = 1;
    return a[4] * distance + a[5];
}

double CosinePeak(double x, double y, const double *a, double *derivatives)
{
    const double u = x - a[0], v = y - a[1];
    // The surface repeats, so it resembles a single peak only while a[4] · u and a[5] · v stay
    // between −π/2 and π/2.
    const double cosX = std::cos(a[4] * u), cosY = std::cos(a[5] * v);
    const double sinX = std::sin(a[4] * u), sinY = std::sin(a[5] * v);
    derivatives[0] = a[3] * a[4] * sinX * cosY;
    derivatives[1] = a[3] * a[5] * cosX * sinY;
    derivatives[2] = -1;
    derivatives[3] = cosX * cosY;
    derivatives[4] = -a[3] * u * sinX * cosY;
    derivatives[5] = -a[3] * v * cosX * sinY;
    return a[3] * cosX * cosY - a[2];
}

double DonutPeak(double x, double y, const double *a, double *derivatives)
{
    const double u = x - a[0], v = y - a[1];
    // A negative a[5] makes the dip: at the centre the value is a[3] + a[5], so base 10 and height
    // −3 give 7.
    const TBell bell(u, v, a[6]);
    derivatives[0] = a[5] * bell.byX - 2 * a[2] * u;
    derivatives[1] = a[5] * bell.byY - 2 * a[4] * v;
    derivatives[2] = u * u;
    derivatives[3] = 1;
    derivatives[4] = v * v;
    derivatives[5] = bell.value;
    derivatives[6] = a[5] * bell.byWidth;
    return a[2] * u * u + a[4] * v * v + a[5] * bell.value + a[3];
}

double PeakPair(double x, double y, const double *a, double *derivatives)
{
    const TBell first(x - a[0], y - a[1], a[2]), second(x - a[5], y - a[6], a[2]);
    derivatives[0] = a[4] * first.byX;
    derivatives[1] = a[4] * first.byY;
    // Both bells have this width, so a change of it acts on both and their derivatives add up.
    derivatives[2] = a[4] * first.byWidth + a[7] * second.byWidth;
    derivatives[3] = 1;
    derivatives[4] = first.value;
    derivatives[5] = a[7] * second.byX;
    derivatives[6] = a[7] * second.byY;
    derivatives[7] = second.value;
    return a[4] * first.value + a[7] * second.value + a[3];
}

namespace {

/// Parameters and derivatives from the height on; those by x0 and y0 apart.
double EllipticalPart(double u, double v, const double *a, double *derivatives, double &byX, double &byY)
{
    // The bell falls in all directions only if A > 0 and A · C > B². With A = C = 1 and B = 2, u =
    // 1 and v = −1 give exp(2), which grows outwards.
    const double bell = std::exp(-(a[1] * u * u + 2 * a[2] * u * v + a[3] * v * v)), value = a[0] * bell;
    byX = 2 * value * (a[1] * u + a[2] * v);
    byY = 2 * value * (a[2] * u + a[3] * v);
    derivatives[0] = bell;
    derivatives[1] = -value * u * u;
    derivatives[2] = -2 * value * u * v;
    derivatives[3] = -value * v * v;
    derivatives[4] = 1;
    return value + a[4];
}

} // namespace

double EllipticalPeak(double x, double y, const double *a, double *derivatives)
{
    return EllipticalPart(x - a[0], y - a[1], a + 2, derivatives + 2, derivatives[0], derivatives[1]);
}

double ComplexEllipticalPeak(double x, double y, const double *a, double *derivatives)
{
    double intensity = 0, byX = 0, byY = 0;
    // The parts begin at a[2] and a[7], twelve parameters in all. Squaring each value gives its
    // derivatives the factor 2 · value; those by the centre, which both parts share, are summed.
    for (int part = 2; part < 12; part += 5) {
        double partByX, partByY;
        const double value = EllipticalPart(x - a[0], y - a[1], a + part, derivatives + part, partByX, partByY);
        intensity += value * value;
        byX += 2 * value * partByX;
        byY += 2 * value * partByY;
        for (int i = part; i < part + 5; ++i)
            derivatives[i] *= 2 * value;
    }
    derivatives[0] = byX;
    derivatives[1] = byY;
    return intensity;
}

double GaussianProfile(double x, double, const double *a, double *derivatives)
{
    // With v = 0 the bell depends on x alone. Without y0, the width, base and height stand one
    // place earlier than in GaussianPeak.
    const TBell bell(x - a[0], 0, a[1]);
    derivatives[0] = a[3] * bell.byX;
    derivatives[1] = a[3] * bell.byWidth;
    derivatives[2] = 1;
    derivatives[3] = bell.value;
    return a[3] * bell.value + a[2];
}
