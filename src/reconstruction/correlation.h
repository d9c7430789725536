#pragma once

#include "core/array.h"
#include "core/document.h"
#include "core/geometry.h"

#include <QSize>

class TImage;

// How well two images agree at each shift, and images moved by their transforms.

/// How well the directions of all waves in both images agree at each shift, whatever their
/// strength. Laid out as by CrossCorrelate (processing/correlation.h), also when it fails.
///
/// Frequencies beyond the cut-off don't count. It is in 1/Å for images in Å or nm, else a
/// fraction of the highest frequency. A focus difference (Å) between the images, with the
/// wavelength (Å), turns those waves around whose contrast it reverses.
TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, float cutoff, float focusDifference = 0,
                              float wavelength = 0);
/// The cut-off for these images that stands for a fraction of their highest frequency.
float CutoffOfFraction(float fraction, const TImage &first, const TImage &second);

struct TLikeness {
    TArray at;        ///< each shift, (0, 0) in the middle: 1 is the same
    double waves = 0; ///< that carry it
};

/// How alike two parts of one size are at each shift up to the reach. Only what both show there
/// counts, so that edges draw no shift to where they meet. The second part begins by the offset
/// further on, less than a pixel.
TLikeness Likeness(const TArray &first, const TArray &second, const DPoint &offset, const QSize &reach);
/// The next number, up or down, whose transforms are quick: with small factors alone.
int QuickSize(int size, int step);

/// As TImage::Shift, but without loss.
void MoveImage(TImage &image, const DPoint &shift);
void MoveSpectrum(TArray &spectrum, const DPoint &shift); ///< of an image
