#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <functional>

class TArray;
class TImage;

// Two images compared with each other, or combined, through their transforms. Both stay
// as they are; where they meet, it is around their edges. Transforms and sizes that don't
// fit are refused: the user is told, and there is no result.

/// The image blurred by a spread function, which is at most as large and isn't
/// normalised. Its element (width/2, height/2) is its middle. Centred, it leaves the
/// picture in place; else the picture moves by half its size.
TRef<TImage> Convolve(const TImage &image, const TImage &spread, bool centred);

/// The reverse. Lambda, in units of the squared transform of the spread function, keeps
/// frequencies that this has hardly let through from drowning all others in their noise.
TRef<TImage> Deconvolve(const TImage &image, const TImage &spread, bool centred, float lambda);

/// How well the second image fits the first at each shift: 1 where they are equal. When it
/// lies dx pixels further right and dy further down, the maximum stands at column
/// width/2 + dx and row height/2 − dy, in the unit of the first. An image of zeros fits
/// nowhere.
TRef<TImage> CrossCorrelate(const TImage &first, const TImage &second);
/// The same of two parts of one size. None is the whole image.
TRef<TImage> CrossCorrelateRegion(const TImage &first, const TImage &second, const IRect *ofFirst,
                                  const IRect *ofSecond);
/// What both have in common: `combine` leaves the transform of the result in the first of
/// the transforms of both parts. None after a message.
TRef<TImage> CorrelateRegions(const TImage &first, const TImage &second, const IRect *ofFirst,
                              const IRect *ofSecond,
                              const std::function<void(TArray &first, const TArray &second)> &combine);

/// Makes of an image how well it fits itself at each shift: 1 in the middle, for none.
void AutoCorrelate(TImage &image);

/// The angle between the contents of two images, 0 … 90 degrees, found in their
/// transforms. 0 when nothing in them agrees.
double FindRotationBetweenImages(const TImage &first, const TImage &second);
