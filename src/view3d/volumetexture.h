#pragma once

#include "view3d/volumevalues.h"

#include <QVector>

#include <array>

/// Texels of a volume along each axis; 0 along all when there is no such texture.
struct TTextureSize {
    int width = 0, height = 0, depth = 0;

    qint64 Count() const { return qint64(width) * height * depth; }
    bool operator==(const TTextureSize &) const = default;
};

/// About a quarter and a half of the voxels along each axis, and all of them. Graphics cards
/// want multiples of 4; thin volumes have the last one only. None is larger than allowed.
std::array<TTextureSize, 3> TextureSizesOf(const TArray3D &voxels, int longestSide);

/// Texel i of so many shows this one of the voxels: all of them are reached.
int VoxelOfTexel(int texel, int texels, int voxels);
/// The last texel that shows no later voxel.
int TexelOfVoxel(int voxel, int texels, int voxels);

/// Which values are black and white, in percent of their range.
struct TLimits {
    double black = 0, white = 100;
};

/// One byte for each texel. Values beyond the limits are 0 and 255. Those between them keep
/// their place in the whole range, or are stretched over all bytes.
QVector<uchar> *NewTexture(const TVolumeValues &values, const TTextureSize &size, const TLimits &limits,
                           bool isStretched);
