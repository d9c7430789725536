#pragma once

#include "core/document.h"

#include <vector>

class TImage;
struct TReconstructionSetup;

/// The projected potential of a thin specimen, in one linear step: the transforms of a focal
/// series, each weighted by the phase contrast of its focus. The smallest value is 0.
///
/// The images come as read by ReadSeries, and are used up. The set-up gets the shifts that were
/// found. None when stopped, or after a message.
TRef<TImage> ReconstructPotential(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup);

/// What that takes for each pixel of each image.
constexpr int kPotentialBytesPerPixel = 20;
