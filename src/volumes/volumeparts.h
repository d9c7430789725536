#pragma once

#include "core/document.h"

class TImage3D;

/// Leaves one part (TComplexDisplayMode) of the voxels; the volume becomes real.
void KeepPart(TImage3D &volume, int part);

/// Where the current section lies in the picture, in which a transform has its zero frequency in
/// the middle of the depth. Peaks count so.
int ShownDepth(const TImage3D &volume);

/// The phases of complex voxels in a volume of its own, 0 for voxels that are 0. It starts
/// without name and calibration.
TRef<TImage3D> PhaseVolume(const TImage3D &volume);
