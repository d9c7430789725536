#pragma once

#include <cmath>
#include <limits>

// Constants and numeric helpers. Pure functions, for any thread.

inline constexpr double Pi = 3.14159265358979323846;
inline constexpr double TwoPi = 2 * Pi;
inline constexpr double HalfPi = Pi / 2;
inline constexpr double DegreesPerRadian = 180 / Pi;

/// Cached statistics that have not been computed.
inline constexpr double kStatNotComputed = -99999;

int RoundToInt(float value); ///< nearest, halves away from zero
int RoundToInt(double value);
/// A size that was computed. Throws std::bad_alloc for what no memory could hold.
int RoundToSize(double samples);
/// Makes the value whole when it is within 0.01 of a whole number.
bool SnapToInteger(float &value);

/// True modulo: 0 … size − 1, whatever the sign of the position.
inline int WrappedIndex(int position, int size)
{
    if (position >= 0 && position < size)
        return position;
    const int rest = position % size;
    return rest < 0 ? rest + size : rest;
}

void DegToRad(float &angle);
void DegToRad(double &angle);
void RadToDeg(float &angle);
void RadToDeg(double &angle);
double ReduceAngle360(double degrees); ///< keeps the sign

/// −π to π; 0 for zero, whatever the signs of its parts. True to 3e-7.
/// It only chooses between numbers, so that loops over images become vector code, ten times as
/// fast as the library's arc tangent. The polynomial is 4.4.49 of Abramowitz and Stegun.
inline constexpr float kArcTangent[] = {-0.0161657367f, 0.0429096138f,  -0.0752896400f, 0.1065626393f,
                                        -0.1420889944f, 0.1999355085f, -0.3333314528f, 1.0f};
inline float PhaseOf(float re, float im)
{
    using TLimits = std::numeric_limits<float>;
    const float width = std::fabs(re), height = std::fabs(im);
    const float x = width > TLimits::max() ? TLimits::max() : width;
    const float y = height > TLimits::max() ? TLimits::max() : height;
    const float smaller = x < y ? x : y, larger = x < y ? y : x;
    const float t = smaller / (larger + TLimits::denorm_min()), square = t * t;
    float sum = 0.0028662257f;
    for (const float factor : kArcTangent)
        sum = sum * square + factor;
    const float eighth = sum * t;
    const float quarter = (x < y ? float(HalfPi) : 0.0f) + (x < y ? -eighth : eighth);
    const float half = (re < 0 ? float(Pi) : 0.0f) + (re < 0 ? -quarter : quarter);
    return std::copysign(half, im) + 0.0f;
}

/// The weight of what lies so far beyond a border with a soft edge: 1 up to there, 0 behind
/// the edge, and between them a squared cosine.
double EdgeWeight(double beyond, double edge);

bool IsPowerOfTwo(int n);
int NearestPowerOfTwo(int n); ///< nearest in the logarithm

double Factorial(int n); ///< 0 below 1; infinite from 171 on
double SphericalBesselJ(int order, double x); ///< orders 0 to 3
double SphericalBesselY(int order, double x);

/// Norm of n doubles that lie `stride` apart, without overflow.
double VectorNorm2(int n, const double *values, int stride);
