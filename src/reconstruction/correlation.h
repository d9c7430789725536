#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <vector>

class TArray;
class TImage;

// How far an image has moved against another, and images laid onto each other. A shift
// (dx, dy) in pixels is what TImage::Shift needs to lay the second image onto the first; what
// can't be measured is (0, 0). The images that are measured don't change.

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

enum TAlignmentMethod { kCrossCorrelation = 0, kPhaseCorrelation = 1 };

/// What is compared.
enum TContrast {
    kAllContrast,  ///< but for mean and slope; what is strong counts most
    kFromSpecimen, ///< also without the beam, which is brighter in the middle and stands still
    kFineContrast, ///< nor what is left of the beam, of which weak crystals show less than that
    kPhases,       ///< all waves count nearly alike: the strong ones may belong to something else that moves
};

/// What shifts are measured by. Cut-off and focus are for phase correlations, as above.
struct TShiftMeasure {
    int method = kCrossCorrelation;
    float cutoff = 0;
    float focusDifference = 0, wavelength = 0;
    TContrast contrast = kFromSpecimen; ///< for MeasureShiftNear; MeasureShift tries several
};

/// To parts of a pixel, also where the contrast of one image is that of the other turned around,
/// as on both sides of focus 0. The region says where to look at; what the second image shows of it
/// may lie beyond. Without one, that is the middle and, where this tells little, all of the images.
DPoint MeasureShift(const TImage &first, const TImage &second, const TShiftMeasure &how,
                    const IRect *region = nullptr);
/// Looks so many pixels around a shift that is known, which holds when nothing tells another. For
/// images of which one is what others let expect of the other.
DPoint MeasureShiftNear(const DPoint &known, int reach, const TImage &first, const TImage &second,
                        const TShiftMeasure &how, const IRect *region = nullptr);
/// The same around the place where a drift leads. Strong contrast of a crystal may agree best many
/// periods away: what lies further off than some pixels has to be clear, and phases may tell it too.
DPoint MeasureShiftOnPath(const DPoint &path, int reach, const TImage &first, const TImage &second,
                          const TShiftMeasure &how, const IRect *region = nullptr);

QString ShiftText(double pixels); ///< for the log: three decimals, and no minus before zeros
void LogShift(int method, int image, const DPoint &shift); ///< counted from 0

/// As TImage::Shift, but without loss.
void MoveImage(TImage &image, const DPoint &shift);
void MoveSpectrum(TArray &spectrum, const DPoint &shift); ///< of an image

/// The side of the squares that reconstructions compare: the largest power of two that is
/// clearly smaller than the image.
int AlignmentSide(const TImage &image);

/// An image that is compared with more than one other.
struct TComparedImage {
    TRef<TImage> asItCame, clean;
};

/// Lays images onto the one before as they come, for series that memory needn't hold. One that shows
/// nothing is moved like that one, and the next is compared with that one again.
class TSeriesAligner {
public:
    explicit TSeriesAligner(const TShiftMeasure &how, const IRect *region = nullptr, bool wholePixels = false);
    /// Gives the shift, which the log tells too. The first image stays where it is.
    DPoint Align(TImage &next);

private:
    const TShiftMeasure mHow;
    const IRect *const mRegion;
    const bool mWholePixels;
    TComparedImage mBefore; ///< the last one that found its place
    TComparedImage mLast;   ///< the newest one since then, if any
    int mUnplaced = 0;    ///< how many have come since then
    DPoint mShift;        ///< that all of them have got
    int mCount = 0;
};

/// Lays each image onto the one before, which has been laid onto its own. Gives the shifts,
/// which end at Stop; what becomes of the stop flag is up to the caller. A region follows the specimen.
/// The log tells each shift.
std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how,
                                   const IRect *region = nullptr, bool wholePixels = false);

/// Lays the second image onto the first, and gives the shift.
DPoint AlignTwoImages(const TImage &first, TImage &second, const TShiftMeasure &how);
