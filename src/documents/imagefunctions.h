#pragma once

#include "core/axes.h"
#include "documents/image.h"

#include <limits>
#include <optional>

// Operators and functions that give new images by value, as grey pictures.
// Unequal sizes are told to the user; the result is then a copy of the first.

TImage operator*(float x, const TImage &image);
TImage operator*(const TImage &a, const TImage &b);
TImage operator+(const TImage &a, const TImage &b);
TImage operator-(const TImage &image);
TImage MakeComplexImage(const TImage &real, const TImage &imaginary);
TImage Amplitude(const TImage &image);
TImage Phase(const TImage &image);
TImage Cos(const TImage &image);
TImage Sin(const TImage &image);

/// What pictures show on a logarithmic scale. A transform has its zero frequency in the middle.
/// Images that get one scale give the lowest value of all.
void TakeLogarithm(TArray &values, bool ofTransform, float lowest = std::numeric_limits<float>::max());

TRef<TImage> ImagePlusConstant(const TImage &image, std::complex<float> value);
TRef<TImage> ImageAtan2(const TImage &a, const TImage &b); ///< atan2(b, a) of each pixel
/// The view that shows an image, or none; the volume or stack of a member remembers it too.
void SetViewOf(TImage &image, TView *view);
/// The view of this image shows it in place of another one, or another slice of its volume: Image Control and Info go
/// along, or stay with the view that was in front last.
void NotifySliceChanged(TImage &image);
QString ShownName(const TImage &image); ///< "untitled" when it has none
std::optional<int> UnitNamed(const QString &text); ///< a unit code
/// Of both axes. The name of a unit is more than a text: the scale then has that unit.
TImageScale WithUnit(TImageScale scale, const QString &text);
/// In the middle of the picture, at (width / 2, height / 2): in a transform, and in pictures of
/// spectra, which have a reciprocal unit.
bool HasZeroFrequency(const TImage &image);
double ImageMeanInRect(const TImage &image, const IRect &rect);

/// Whether what two images make together returns to real values. Behind a mask, which is real
/// and in real space, a transform is still that of its image.
bool ReturnToReal(const TImage &a, const TImage &b);
/// An inverse transform, to real values if the image returns to them. What would next to vanish
/// then, as i times the transform of a real image, stays complex.
void TransformBack(TImage &image);
bool IsLength(int unitCode);
bool BelongsToTransform(int unitCode); ///< a reciprocal length
/// An image without calibration, such as a formula, takes that of the one it is combined with.
/// So does a mask in lengths that has been combined with a transform.
void TakeMissingCalibration(TImage &image, const TImage &other);
void TakeMissingOrigin(TImage &image, const TImage &other); ///< for one that comes from no file

TAxes AxesOf(const TImage &image);
TAxes FrequencyAxes(const TImage &image); ///< of its transform, or its own when it is one
/// A way over the pixels in the unit of the image. What is measured of it, length or angle, is
/// one in the specimen.
DPoint InUnits(const TImage &image, const DPoint &pixels);
/// The same in pixels, for lengths that are told in them. On skewed axes a diagonal isn't what it is in a square.
double LengthInPixels(const TImage &image, const DPoint &pixels);
double InAngstrom(double length, int unitCode); ///< unchanged unless it is in nm
/// Å per pixel along both axes. No value for an image that isn't calibrated as a picture.
std::optional<DPoint> SamplingInAngstrom(const TImage &image);
/// For operations that mix values: a file may have a colour for each of them, which says
/// nothing about those between.
void DropFileColors(TImage &image);
