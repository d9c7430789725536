#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <cmath>
#include <functional>
#include <vector>

class TArray;
class TImage;
class TView;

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
/// Real against imaginary parts, or rows in pairs. The transform of such an image isn't.
bool IsShownAsArgandPlot(const TImage &image);
int CountCurves(const TImage &image);
bool IsPlotted(const TImage &image); ///< its display type is one of those with curves
/// Whether positions along x count from its origin. Those of pictures count from the corner.
bool HasOrigin(const TImage &image);
void CountFromMiddle(TImage &image); ///< there a line has its 0, as over shifts and frequencies

/// A curve as it is plotted.
struct TCurve {
    std::vector<float> x, y;
};
TCurve CurveOf(const TImage &image, int index);
/// The reverse for x/y data: complex points, or rows in pairs. A curve that is shorter than others
/// stays at its end; none is empty.
TArray RowsOf(const std::vector<TCurve> &curves, bool inPairs = false);

/// Where sample i of evenly spaced curves lies: first + i · step. Of x/y data, where it would
/// lie if they were.
struct TSampleAxis {
    double first = 0, step = 1;
    /// What is 0 but for rounding is 0: the middle of a transform is read so.
    double At(double sample) const
    {
        const double x = first + sample * step;
        return std::abs(x) < 1e-3 * step ? 0 : x;
    }
};
TSampleAxis SampleAxis(const TImage &image);
/// From the first x of all curves to the last: selections count along it.
TSampleAxis SelectionAxis(const TImage &image);
// The x of a sample, and back. Each curve of x/y data has places of its own.
double PlaceOfSample(const TImage &image, int curve, double sample);
double SampleAt(const TImage &image, int curve, double x);

/// The y values as an image that operations can work on: x/y data lose their x, others are
/// the image itself.
TRef<TImage> CurveValues(const TImage &image);
TRef<TImage> ValuesOf(const TView &view); ///< the same of a graph; of other views their image
/// Short curves go on as they end: what their extremes are looked for in.
TRef<TImage> ValuesWithHeldEnds(const TView &view);
/// The y values in one row, without those that only fill short curves up.
TArray PointsOfCurves(const TImage &image);
/// What mean and sum are taken of: points of x/y data in one row, without those that only fill short curves up.
TRef<TImage> CountedValuesOf(const TView &view);
/// As they are plotted, in one row: what peaks over a graph are measured on.
TRef<TImage> ValuesOfActiveCurve(const TView &graph);
/// Runs an operation on the curves of an image, each by itself or all of them as one
/// picture. x/y data stay x/y data as long as their x axis keeps its meaning: new samples
/// lie between those around them. Other axes, as those of transforms, need even steps, and
/// get the values there.
void RunOnCurves(TImage &image, const std::function<void(TImage &)> &operation, bool eachAlone);

/// The columns of samples whose x lies in a selection over a graph, which counts from the left
/// edge of the first sample; all rows. In x/y data they are those of one curve.
IRect SamplesWithin(const TImage &image, int curve, double left, double right);
/// A part of the curves, which begins at the x of its first sample.
TRef<TImage> CutCurves(const TImage &image, const IRect &samples);
/// The part in a selection that has samples of the given curve. In x/y data each curve has its own there,
/// and those without any go.
TRef<TImage> CutCurves(const TImage &image, int curve, double left, double right);
/// The curves of images, at least one, as the first holds them. Samples at other places make x/y data
/// of all. None, mostly after a message, when they don't fit.
TRef<TImage> JoinedCurves(const std::vector<const TImage *> &images);
