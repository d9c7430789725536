#pragma once

#include "core/document.h"

class TImage3D;

/// Leaves one part (TComplexDisplayMode) of the voxels; the volume becomes real.
void KeepPart(TImage3D &volume, int part);

/// The phases of complex voxels in a volume of its own, 0 for voxels that are 0. It starts
/// without name and calibration.
TRef<TImage3D> PhaseVolume(const TImage3D &volume);
