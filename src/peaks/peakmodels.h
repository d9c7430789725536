#pragma once

// The shapes that peaks are fitted with, as surfaces of peaks/surfacefit.h. x0, y0 is the
// centre, r the distance from it; u = x − x0, v = y − y0.

/// x0, y0, width w, base, height: base + height · exp(−r²/w²)
double GaussianPeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, decay length w, base, height: base + height · exp(−r/w)
double ExponentialPeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, scale s, negative top t, curvatures p, q: −t − s·(p·u² + q·v²)
double ParabolicPeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, widths p, q, slope s, top: top + s·√(u²/p² + v²/q²)
double ConePeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, negative base b, height, frequencies p, q: height · cos(p·u) · cos(q·v) − b
double CosinePeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, curvature p, base, curvature q, height, width w:
/// base + p·u² + q·v² + height · exp(−r²/w²)
double DonutPeak(double x, double y, const double *a, double *derivatives);
/// x1, y1, width, base, height 1, x2, y2, height 2: two Gaussians on one base
double PeakPair(double x, double y, const double *a, double *derivatives);
/// x0, y0, height, A, B, C, base: base + height · exp(−(A·u² + 2·B·u·v + C·v²))
double EllipticalPeak(double x, double y, const double *a, double *derivatives);
/// x0, y0, then the other five for the real and for the imaginary part: the intensity of both
double ComplexEllipticalPeak(double x, double y, const double *a, double *derivatives);
/// x0, width w, base, height, along x alone: base + height · exp(−u²/w²)
double GaussianProfile(double x, double y, const double *a, double *derivatives);
