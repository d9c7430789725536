#pragma once

#include "core/document.h"

#include <complex>

class TArray;
class TImage;

// Where the pixels of one image are. What they can't do they tell the user, and then
// change nothing.
//
// The extent of an image is its size times its sampling, before and after. In a transform
// the zero frequency stays where it is, and positions are those of the picture.

// --- turns

void FlipHorizontal(TImage &image); ///< left and right change places
void FlipVertical(TImage &image);   ///< top and bottom do
void RotateLeft(TImage &image);     ///< a quarter turn
void RotateRight(TImage &image);
/// Clockwise. Quarter turns are exact; for others the axes of an image in real space
/// become orthogonal and its pixels square, as fine as their shorter side was. The corners around it are 0.
void Rotate(TImage &image, float degrees);

// --- sizes

/// Where the image lies on its new area.
enum TPlacement { kCentred, kAtTopLeft, kAtTopRight, kAtBottomLeft, kAtBottomRight };
/// Puts a border of a value around the image; a smaller size cuts it.
void PadWithConstant(TImage &image, int width, int height, int placement, std::complex<float> value);
/// A part around a point, interpolated between pixels, in pixels as its unit. None when it
/// does not lie inside the image, which nobody is told.
TRef<TImage> Extract(const TImage &image, float x, float y, int width, int height);

// --- other pixels over the same area

void Scale(TImage &image, float percentX, float percentY);
void Oversample(TImage &image, int factor); ///< by its transform
void BinImage(TImage &image, int n);        ///< sums of n × n pixels; the rest is cut
void AdjustSampling(TImage &image, float sampling); ///< the same along both axes
void EqualizeSampling(TImage &image);       ///< makes pixels square, as long as their longer side
bool MakeOrthogonal(TImage &image);         ///< upright axes, then square pixels

// --- other places

/// Sends each pixel to the place that two images, or arrays with as many elements, give for
/// it, in a new image of some size. Where several meet, the largest value above 0 stays, by
/// its modulus; with mode 1 it is their average. None, after a message, when the maps are
/// too small.
TRef<TImage> Warp(const TImage &source, const TArray &xMap, const TArray &yMap, int width, int height, int mode);
