#pragma once

#include "core/geometry.h"
#include "propagation/wavevolumes.h"

#include <functional>
#include <optional>
#include <vector>

class TArray;
class TPeakList;

// The values of an exit wave at its peaks while the focus changes. At a column of atoms they run
// along a circle in the complex plane: its size tells how strongly the column scatters, the
// place on it how deep it lies. The circles of all columns meet where nothing is scattered.
//
// Where the text of an analysis goes to the log, peaks count from 1.

struct TPlaneCircle {
    DPoint centre;
    double radius = 0;
};

/// One peak, its path and what the analyses have found of it.
struct TPeakPath {
    qint64 id = 0;   ///< of the peak's record
    double x = 0, y = 0; ///< in pixels of the image
    std::vector<float> re, im; ///< a value for each plane

    std::optional<TPlaneCircle> circle; ///< a path that hardly moves has none
    std::optional<DPoint> opposite;     ///< the point of the circle opposite the common one
    int longestStep = -1;               ///< from this plane to the next; −1 none
    int stretchBegin = 0, stretchEnd = 0; ///< planes around that step, the end not included
    /// Å after FindLongestSteps, planes from the first one after FindFocusVariation.
    std::optional<double> focus;

    int Planes() const { return int(re.size()); }
    DPoint At(int plane) const { return {double(re[size_t(plane)]), double(im[size_t(plane)])}; }
    double StepFrom(int plane) const { return Length(At(plane + 1) - At(plane)); }
};

struct TPeakPaths {
    TFocusPlanes planes; ///< here focus counts as the change of ShiftWaveFocus does
    DPoint sampling;     ///< Å per pixel of the wave
    float axisAngle = 90; ///< degrees, of the wave
    DPoint background;   ///< of the wave, between its columns: the median of its values
    std::vector<TPeakPath> peaks; ///< in the order of the list
    std::optional<DPoint> commonPoint;
    std::optional<TPlaneCircle> centreCircle; ///< through the centres of all circles
};

/// Follows the peaks through focus. At first, and then at most 20 times a second, `reached` gets
/// the focus and the wave there. None when the user has stopped it, or after a message.
std::optional<TPeakPaths> FollowPeaks(const TImage &wave, const TPeakList &peaks, const TFocusPlanes &planes, float kV,
                                      const DPoint &sampling,
                                      const std::function<void(double focus, const TArray &wave)> &reached);

void FitCircles(TPeakPaths &paths, bool logs);
void FitCentreCircle(TPeakPaths &paths, bool logs);

// --- the common point

/// Where the circles have the same power, or, when they tell no more than a line, the place on it
/// that is nearest to the background. None when the circles are alike.
std::optional<DPoint> EstimateCommonPoint(const TPeakPaths &paths);
/// The mean of the points where two circles meet away from the beginnings of their paths.
std::optional<DPoint> EstimateFromIntersections(const TPeakPaths &paths);
/// The point that is nearest to all circles, found from an estimate.
void FindCommonPoint(TPeakPaths &paths, const DPoint &estimate, bool logs);
/// Whether it is near the background, as it must be: by less than a quarter of the mean radius.
/// Circles that are alike or meet in two points, and thick crystals, whose paths are no circles,
/// may have led elsewhere.
bool IsCommonPointNearBackground(const TPeakPaths &paths);
/// Fits the circles again, through the common point.
void FitToCommonPoint(TPeakPaths &paths, bool logs);
/// Where each path is opposite the common point.
void FindFocusVariation(TPeakPaths &paths);

// --- the same from the longest step of each path

void FindLongestSteps(TPeakPaths &paths);
void FitStretches(TPeakPaths &paths); ///< circles to the planes around it, where the steps only grow towards it
void FindCommonPointFromSteps(TPeakPaths &paths); ///< opposite the values behind them
void FitStretchesToCommonPoint(TPeakPaths &paths, bool logs);
