#pragma once

class TImage;

// Planes through the background of an image, by least squares. A mask of the same size says
// where that is: above 0.001. What stands out from the plane, as peaks and defects do, loses
// its influence from one pass to the next. An image scaled by any factor gives the scaled
// plane. Pixels that are no numbers don't count. Of complex values the real part is taken.
//
// With fewer than three pixels, or with all on a line, there is no plane: the user is told.

/// Most passes after the first, which is the plain fit.
extern int RampFitMaxIterations;

/// Leaves the tilt of the plane in the ramp, which has the size of the image, and gives the
/// constant: the value at pixel (0, 0). Without a plane it gives 0 and leaves the ramp.
float FitRampMasked(const TImage &image, const TImage &mask, TImage &ramp);

/// Subtracts the plane from a real image; without one this stays.
void SubtractRamp(TImage &image, const TImage &mask, int maxIterations = RampFitMaxIterations);

/// The same, but false when a detector was saturated in the image (65535): a cell for averages.
bool SubtractRampMasked(TImage &image, const TImage &mask, int maxIterations = RampFitMaxIterations);

/// Keeps what lies above the plane where the mask is below 0.9; all else becomes 0.
void SubtractRampAndClipMasked(TImage &image, const TImage &mask, int maxIterations = RampFitMaxIterations);
