#pragma once

#include "core/document.h"

#include <vector>

class TImage;
struct TReconstructionSetup;

/// The phase of a wave from the first three images of a focal series: how the intensity changes
/// along the beam tells where it flows, and its flow is the slope of the phase. The mean is 0.
///
/// Their foci are those of the set-up if it has its own, else its focus step lies between them.
/// They come as read by ReadSeries, and are then prepared and aligned. None when stopped, or
/// after a message.
TRef<TImage> ReconstructPhase(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup);

/// What that takes for each pixel of each image.
constexpr int kPhaseBytesPerPixel = 20;
