#pragma once

#include "core/document.h"

class QString;
class TImage;

// Slices of an object from its projections, by filtering these and projecting them back.
//
// A sinogram has a projection in each column, over half a turn, as RadonTransform gives them.
// The middle of a slice belongs to the middle of a projection. What can't be done the user is
// told, and there is no image then.

/// Weights the frequencies of each projection, so that projecting them back gives the values
/// of the object.
TRef<TImage> FilterSinogram(const TImage &sinogram, bool cosineWindow);

/// How a slice is taken apart: quadrants of quadrants need ever fewer angles.
struct TSliceLimits {
    int direct = 128;    ///< slices up to this size are computed as they are
    int allAngles = 256; ///< larger ones keep all angles, others leave out every second one
};

/// A square slice of filtered projections, in pixels as long as a sample is wide.
TRef<TImage> BackProjectSinogramImage(const TImage &sinogram, int size, const TSliceLimits &limits = {});

/// The same of a text file, whose pixels are as long as it says.
TRef<TImage> BackProjectSinogramFile(const QString &path, int size, const TSliceLimits &limits = {});

/// The sinogram of a text file: the numbers of projections and of samples, the width of a
/// sample in pixels of the slice, then the first sample of all projections, the second …
TRef<TImage> LoadSinogram(const QString &path);
