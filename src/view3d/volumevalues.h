#pragma once

#include "core/array3d.h"

#include <array>

/// What 3-D views show of complex voxels. These count from 0; those of images from 1.
enum TVoxelPart { kVoxelModulus, kVoxelPhase, kVoxelModulusSquare, kVoxelReal, kVoxelImaginary };

/// The value that the part stands for.
float PartOfVoxel(float re, float im, int part);

/// What a 3-D view draws of a volume: real numbers, and those that aren't finite count as
/// the lowest one. A real volume shares its voxels with them as long as that is so.
struct TVolumeValues {
    TVolumeValues() = default;
    explicit TVolumeValues(const TArray3D &voxels, int part = kVoxelModulus);

    /// Without a range there are no parts of it: 0 then.
    double PercentOf(double value) const { return max > min ? (value - min) * 100 / (max - min) : 0; }
    double AtPercent(double percent) const { return min + (max - min) * percent / 100; }

    /// From one value to another; those beyond count at the ends.
    std::array<int, 32> Histogram(double from, double to) const;

    TArray3D array;
    double min = 0, max = 0;
};
