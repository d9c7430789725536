#pragma once

#include "core/document.h"

class TImage;

/// Draws fitted Gaussians on their mean base, to be compared with the image that they were
/// fitted on, whose size the result has. The rows of the fits are those of
/// FitGaussianPeaks; worse ones than a chi-square are left out, but not a single one.
/// Without any the image is 0.
TRef<TImage> MakeFittedPeakImage(const TImage &image, const TImage &fits, float maxChiSquare);
