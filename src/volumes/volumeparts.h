#pragma once

class TImage3D;

/// Leaves one part (TComplexDisplayMode) of the voxels; the volume becomes real.
void KeepPart(TImage3D &volume, int part);
