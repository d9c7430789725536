#pragma once

#include "core/array3d.h"

#include <optional>
#include <vector>

/// A corner of a triangle. The volume reaches from 0 to 1 along each axis.
struct TSurfacePoint {
    float x, y, z;
    float normalX, normalY, normalZ; ///< towards lower values, of length 1; 0 where all are alike
};

/// Where a real volume has a value: triangles, three points for each. Between the centres of
/// voxels the values are interpolated. The surface has no holes, but ends where the volume
/// does.
///
/// The step is that of the cells in voxels along the longest axis; the other axes have cells
/// of the same part of the volume, though none smaller than a voxel. Without a sensible step
/// there are no triangles. None at all when they are too many to be shown, as in noise.
std::optional<std::vector<TSurfacePoint>> FindIsoSurface(const TArray3D &values, float isoValue, float step);
