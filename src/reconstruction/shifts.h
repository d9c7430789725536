#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <optional>

class TImage;

// How far an image has moved against another. A shift (dx, dy) in pixels is what TImage::Shift
// needs to lay the second image onto the first. The images that are measured don't change.

enum TAlignmentMethod { kCrossCorrelation = 0, kPhaseCorrelation = 1 };

/// What is compared.
enum TContrast {
    kAllContrast,  ///< but for mean and slope; what is strong counts most
    kFromSpecimen, ///< also without the beam, which is brighter in the middle and stands still
    kPhases,       ///< all waves count nearly alike: the strong ones may belong to something else that moves
};

/// What shifts are measured by. Cut-off and focus are for phase correlations, as
/// PhaseCorrelation (reconstruction/correlation.h) has them.
struct TShiftMeasure {
    int method = kCrossCorrelation;
    float cutoff = 0;
    float focusDifference = 0, wavelength = 0;
    TContrast contrast = kFromSpecimen; ///< for MeasureShiftNear; FindShift tries several
};

/// An image that is compared with others.
struct TComparedImage {
    TRef<TImage> asItCame, clean;
};
TComparedImage Compared(const TImage &image);

/// To parts of a pixel, also where the contrast of one image is that of the other turned around,
/// as on both sides of focus 0. The region says where to look at; what the second image shows of it
/// may lie beyond. Without one, that is the middle and, where this tells little, all of the images.
/// Nothing when the images tell none, or after a message.
std::optional<DPoint> FindShift(const TComparedImage &one, const TComparedImage &other, const TShiftMeasure &how,
                                const IRect *region = nullptr);
/// The same of a pair that the user has chosen: for nothing it is (0, 0), and the log says so.
DPoint MeasureShift(const TImage &first, const TImage &second, const TShiftMeasure &how);
/// Looks so many pixels around a shift that is known, which holds when nothing tells another. For
/// images of which one is what others let expect of the other.
DPoint MeasureShiftNear(const DPoint &known, int reach, const TImage &first, const TImage &second,
                        const TShiftMeasure &how);
