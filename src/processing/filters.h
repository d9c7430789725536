#pragma once

#include "core/document.h"

#include <vector>

class TArray;
class TImage;
struct TAxes;

// Filters of one image. What they can't do they tell the user, and then change nothing.

// --- of the spatial frequencies
//
// An image goes into its transform and back, and stays real or complex; a transform is
// weighted and stays one. Frequencies are in the reciprocal unit of the image: 1/pixel,
// 1/Å or 1/nm. That of a pixel of the transform is PixelFrequency.

/// The step from one column of the transform to the next.
float PixelFrequency(const TImage &image);

/// Removes what lies below the cut-off. An edge of n makes the weight fall by a squared
/// cosine over 4·n pixels of the transform, but not beyond the zero frequency.
void AnnularHighPassFilter(TImage &image, float cutoff, float edge, bool keepMean);
/// Removes what lies above the cut-off; the edge lies outside it.
void AnnularLowPassFilter(TImage &image, float cutoff, float edge);
void AnnularLowHighPassFilter(TImage &image, float lowest, float highest, bool keepMean); ///< keeps the band
/// Weights 1 − exp(−(g / width)²) and exp(−(g / width)²).
void GaussianHighPassFilter(TImage &image, float width, bool keepMean);
void GaussianLowPassFilter(TImage &image, float width);

/// Weights 1/√(1 + (g / cutoff)^(2·order)). The cut-off is in 1/Å also for images in nm.
void ApplyButterworthFilter(TImage &image, float cutoff, int order);
double ButterworthGain(double x, int order); ///< √(1 + x^(2·order))
/// These weights as the transform of a square image with pixels of so many Å.
TRef<TImage> CreateButterworthFilterImage(int size, float sampling, float cutoff, int order);

// The two against noise take the median amplitude at each frequency for that of the
// noise. What lies beyond the highest frequency of a row goes, the mean stays.

void WienerFilter(TImage &image, float strength);      ///< weights 1 − strength·noise²/amplitude²
void SubtractBackground(TImage &image, float strength); ///< amplitude − strength·noise
/// The noise in a transform at 0, 1 … columns from its zero frequency, in all directions; 0 for
/// the mean. The axes count in columns.
std::vector<float> NoiseAmplitudes(const TArray &transform, const TAxes &axes);

// --- of the pixels

/// Keeps the ring between two radii in pixels about the middle of the picture, or all but
/// the ring. Its edges fall to 0 by a squared cosine. The mean is that of a transform.
void ApplyAnnularMask(TImage &image, float inner, float outer, float edge, bool opaque, bool keepMean);

/// Gives pixels that are negative, or so many standard deviations above the mean, the mean
/// of the nearest good ones in their row and column.
void RemoveCCDDefects(TImage &image, float sigmas);

void Laplacian(TImage &image); ///< eight times each pixel less its neighbours
void Invert(TImage &image);    ///< white for black: −v
void Inverse(TImage &image);   ///< 1/v
