#pragma once

#include "core/array.h"

#include <vector>

class TImage;
class TPeakList;
struct TPeak;

// Peaks measured by fitting shapes to the pixels around them. Images are real, in real space:
// of others, documents/shownpart.h gives what is fitted. What a fit can't do at all it tells
// the user; how each peak fared stands in the log. Fits of many peaks run on all cores, and the
// user may stop them: then there are none, and StopFlag is set.

enum TPeakModel { kGaussianPeak, kExponentialPeak, kParabolicPeak, kConePeak, kCosinePeak };

struct TPeakFitOptions {
    float maxChiSquare = 10; ///< for each pixel, in units of the noise; worse fits are rejected
    int windowSize = 26;     ///< of the square that pixels are taken from
    int minPixels = 100;     ///< that are taken, from the middle outwards
    int maxIterations = 10;
};

/// The accepted fits, in the order of the peaks that were given.
struct TPeakFits {
    /// A row each: the pixel where the fit began, the fitted place, then what the shape has
    /// (peaks/fitresults.h names the columns), at last chi-square. Without rows none was
    /// accepted.
    TArray rows;
    std::vector<int> peaks; ///< of each row
};

/// Gaussians, bright or dark as most of the peaks are. Valleys end the pixels of a peak before
/// there are minPixels; one that is wider than these gets more.
TPeakFits FitGaussianPeaks(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options);
/// Bright peaks. Pixels are taken beyond minPixels up to the valleys.
TPeakFits FitPeakShapes(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options,
                        TPeakModel model);
/// Rings around a dip. All pixels of the window are taken.
TPeakFits FitDonuts(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options);
/// Gaussians that are longer in one direction. Those of a complex image have a centre in
/// common and the other numbers for both parts.
TPeakFits FitEllipticalGaussians(const TImage &image, const std::vector<DPoint> &places);
/// Gaussians along the first row of an image, for graphs. How many samples they take follows from the curve.
TPeakFits FitProfilePeaks(const TImage &profile, const std::vector<DPoint> &places,
                          const TPeakFitOptions &options = {});

struct TPairFitOptions : TPeakFitOptions {
    int maxSeparation = 10;       ///< peaks closer than this are a pair
    bool unresolvedPeaks = false; ///< those without a partner get one
    int dx = 2, dy = 2;           ///< so far away
};
/// Two Gaussians at a time, with their width and base in common. A row has place and height
/// of both, width, base and chi-square; peaks counts the pairs.
TPeakFits FitDoublePeaks(const TImage &image, const TPeakList &peaks, const TPairFitOptions &options);

/// Moves the maximum of a correlation to between the pixels, and gives it the fitted height. False
/// when the fit is rejected; then the peak stays as it is.
bool FitPeakForAlignment(TPeak &peak, const TImage &image, const TPeakFitOptions &options, TPeakModel model);
