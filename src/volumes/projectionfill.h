#pragma once

class TImage;
class TImage3D;

// A volume that is built from images of known tilts: each is added as a plane through its
// middle, and in the end every voxel is the mean of what has reached it. What it held
// before is part of the sum.

void BeginFill(TImage3D &volume);
/// Tilts the image by an angle about an axis in the plane of x and y: 0 is x, 90 is y. A
/// transform is added to a transform, where its pixels meet voxels.
void FillFromProjection(TImage3D &volume, const TImage &image, float tilt, float axis = 90);
/// Nothing without a beginning.
void EndFill(TImage3D &volume);
