#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <functional>
#include <vector>

class TImage;

// The rows of an image as curves, for graphs and for the commands that run on them.

/// How an image holds them.
enum class TCurveKind {
    kSamples,        ///< a row of real values, evenly spaced along x
    kComplexSamples, ///< the same, of which one part is plotted
    kArgandPlot,     ///< the same, but the imaginary parts are plotted against the real ones
    kPoints,         ///< real parts are x and imaginary parts y; that these are complex is a detail
    kRowPairs,       ///< a row of x, below it one of y
};
TCurveKind CurveKind(const TImage &image);
int CountCurves(const TImage &image);
bool IsPlotted(const TImage &image); ///< its display type is one of those with curves

/// A curve as it is plotted.
struct TCurve {
    std::vector<float> x, y;
};
TCurve CurveOf(const TImage &image, int index);

/// Where sample i of evenly spaced curves lies: first + i · step. Of x/y data, where it would
/// lie if they were.
struct TSampleAxis {
    double first = 0, step = 1;
    double At(double sample) const { return first + sample * step; }
};
TSampleAxis SampleAxis(const TImage &image);
double PlaceOfSample(const TImage &image, double sample); ///< its x; of x/y data that of the first curve

/// The y values as an image that operations can work on: x/y data lose their x, others are
/// the image itself.
TRef<TImage> CurveValues(const TImage &image);
/// Runs an operation on the curves of an image, each by itself or all of them as one
/// picture. x/y data stay x/y data as long as their x axis keeps its meaning.
void RunOnCurves(TImage &image, const std::function<void(TImage &)> &operation, bool eachAlone);

/// The columns of samples whose x lies in a selection over a graph; all rows. Columns count
/// along the sample axis, from the left edge of the first sample.
IRect SamplesWithin(const TImage &image, double left, double right);
/// A part of the curves, which begins at the x of its first sample.
TRef<TImage> CutCurves(const TImage &image, const IRect &samples);
