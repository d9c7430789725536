#pragma once

class TImage3D;

// Other voxels for the same volume. What they can't do they tell the user, and then change
// nothing; when memory runs out they throw. A filling from projections ends first.
//
// The size along an axis is the number of voxels times their sampling, before and after.
// In a transform the zero frequency stays where it is.

// --- turns about the middle; what lies outside of the old volume is 0

/// Multiples of 90 degrees are exact, and take the lengths of voxels along. At other angles each
/// axis keeps its own. The first section is shown.
void RotateX(TImage3D &volume, float degrees);
void RotateY(TImage3D &volume, float degrees);
void RotateZ(TImage3D &volume, float degrees);

// --- other voxels over the same lengths; what lies beyond an end goes on at the other one

void AdjustAngle(TImage3D &volume); ///< makes the axes of sections orthogonal
/// Makes voxels cubes, as long as their shortest or their longest side.
void AdjustSampling(TImage3D &volume, bool finest);
/// The same for any length of a side, by the transform. False when it can't be done.
bool ResampleToSampling(TImage3D &volume, float sampling);

/// Puts copies side by side along each axis.
void Repeat(TImage3D &volume, int x, int y, int z);
