#pragma once

#include "core/geometry.h"

#include <optional>

class TImage;

// How much two images differ when brightness and contrast don't count. The mean square of
// the difference, in units of the noise, from the linear function of one image that has
// mean and deviation of the other. The noise of each pixel stands in an image of errors,
// where 0.01 or less counts as 1; without one it is a tenth of the deviation. Complex
// images have the sum for their real and imaginary parts.
//
// No value after a message: for images of different sizes or kinds.

/// The second image against what the first one predicts.
std::optional<double> ImageChiSquare(const TImage &first, const TImage &second, const TImage *errors = nullptr);

/// The calculated image against what the measured one predicts, in a region inside of both.
/// Means and deviations are those of the whole images. Each degree of freedom of what was
/// fitted counts as a pixel less.
std::optional<double> ImageChiSquareInRegion(const TImage &calculated, const TImage &measured, const IRect &region,
                                             const TImage *errors = nullptr, int degreesOfFreedom = 0);
