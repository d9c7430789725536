#pragma once

#include "core/document.h"

class TImage;

/// How well a pattern fits at each place of an image: 1 where both are the same, −1 where
/// one is the negative of the other. The place of the pattern is its element
/// (width/2, height/2). Normalised, brightness doesn't matter: the mean is taken off the
/// pattern, and off the pixels under it at each place.
///
/// The result is real, as large as the image, and 0 where the pattern would reach over the
/// border, where the image is the same everywhere under it, and where a pixel under it
/// isn't a number. When one of the two is complex, both count as complex. No result when
/// the user stops it, and after a message: for a pattern that is larger than the image or
/// has nothing in it to be found, and for transforms.
TRef<TImage> FindPattern(const TImage &pattern, const TImage &image, bool normalise);
