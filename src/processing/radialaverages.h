#pragma once

#include "core/document.h"

class TImage;

// Averages over rings about the middle of the picture, pixel (width/2, height/2), each one
// column wide. They are circles in the unit of the image, also where its pixels aren't square,
// and reach as far as half the shorter side; beyond are zeros.

/// How a profile over the radius is shown. Scripts know the numbers; others give no image.
enum TRadialLayout : int {
    kProfile = 0,    ///< one row of half the width
    kSplitPlane = 1, ///< at the radius of each pixel in the right half of the image
    kPlane = 2,      ///< at the radius of each pixel
};

/// Pixels that are exactly 0 don't count: they are no measurements. But those of counted images are, so
/// `notice` gets how many there are, if any, which the user should know. Of a complex image each part is
/// averaged. In the plane, the last value may also stand beyond the last ring.
TRef<TImage> RadialAverage(const TImage &image, TRadialLayout layout, bool extendLast = false,
                           QString *notice = nullptr);

/// The power of the noise at each frequency of an image or a transform, which is the median
/// there. Split, the power spectrum stands beside it.
TRef<TImage> NoiseSpectrum(const TImage &image, TRadialLayout layout);
