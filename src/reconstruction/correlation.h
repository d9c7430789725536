#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <vector>

class TImage;

// How far an image has moved against another, and images laid onto each other. A shift
// (dx, dy) in pixels is what TImage::Shift needs to lay the second image onto the first; what
// can't be measured is (0, 0). Regions are those of one size in both images, none is all of
// an image. The images that are measured don't change.

/// How well the directions of all waves in both images agree at each shift, whatever their
/// strength. Laid out as by CrossCorrelate (processing/correlation.h), also when it fails.
///
/// Frequencies beyond the cut-off don't count. It is in 1/Å for images in Å or nm, else a
/// fraction of the highest frequency. A focus difference (Å) between the images, with the
/// wavelength (Å), turns those waves around whose contrast it reverses.
TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, const IRect *ofFirst,
                              const IRect *ofSecond, float cutoff, float focusDifference = 0,
                              float wavelength = 0);
/// The cut-off for these images that stands for a fraction of their highest frequency.
float CutoffOfFraction(float fraction, const TImage &first, const TImage &second);

/// The place of the maximum, between the pixels where a Gaussian fits it. That of a cross-
/// correlation is fitted when asked.
DPoint PhaseCorrelationShift(const TImage &first, const TImage &second, const IRect *ofFirst,
                             const IRect *ofSecond, float cutoff, float focusDifference = 0,
                             float wavelength = 0);
DPoint CrossCorrelationShift(const TImage &first, const TImage &second, const IRect *ofFirst,
                             const IRect *ofSecond, bool fit);

enum TAlignmentMethod { kCrossCorrelation = 0, kPhaseCorrelation = 1 };

/// Lays images onto the one before as they come, for series that memory needn't hold.
class TSeriesAligner {
public:
    TSeriesAligner(int method, float cutoff, const IRect *region = nullptr, bool wholePixels = false,
                   float focusDifference = 0, float wavelength = 0);
    /// Gives the shift, which the log tells too. The first image stays where it is.
    DPoint Align(TImage &next);

private:
    int mMethod;
    float mCutoff;
    const IRect *mRegion;
    bool mWholePixels;
    float mFocusDifference, mWavelength;
    TRef<TImage> mBefore;
    int mCount = 0;
};

/// Lays each image onto the one before, which has been laid onto its own. Gives the shifts,
/// which end at Stop; what becomes of the stop flag is up to the caller. Without a region, the
/// middle of the images counts. The log tells each shift.
std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, int method, float cutoff,
                                   const IRect *region = nullptr, bool wholePixels = false,
                                   float focusDifference = 0, float wavelength = 0);

/// Lays the second image onto the first, and gives the shift.
DPoint AlignTwoImages(const TImage &first, TImage &second, int method, float cutoff, float focusDifference = 0,
                      float wavelength = 0);
