#pragma once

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

/// −π to π; 0 for zero, whatever the signs of its parts.
float PhaseOf(float re, float im);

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
