#pragma once

#include "core/document.h"
#include "core/geometry.h"
#include "core/listarray.h"
#include "displayobjects/peak.h"

#include <optional>

class TImage;
class TImage3D;

// Peaks of a volume of planes through focus, and what they look like on average. A region
// limits the columns (edges, in pixels); lengths are in Å.

struct TVoxelSize {
    double x = 1, y = 1, z = 1;
};

struct TDepthPeakCriteria {
    float lowest = 0, highest = 0; ///< values of peaks
    double radius = 1;             ///< within which only the highest stays
    std::optional<DRect> region;
};

using TPeaks3D = TListArray<TPeak3D>;

/// Finds the voxels that are maxima of their planes in all three directions, in the order of
/// the voxels. The phase, if there is one, becomes their second value. None when the user has
/// stopped the search.
std::unique_ptr<TPeaks3D> FindDepthPeaks(const TImage3D &modulus, const TImage3D *phase, const TVoxelSize &voxel,
                                         const TDepthPeakCriteria &criteria);

/// The mean surroundings of the peaks: in their planes, and in a volume about 3 Å high. Peaks
/// too near to a border are left out.
struct TPeakMotifs {
    TRef<TImage> flat;
    TRef<TImage3D> deep;
};
TPeakMotifs AveragePeakMotifs(const TImage3D &modulus, const TPeaks3D &peaks, const TVoxelSize &voxel, double size,
                              const std::optional<DRect> &region);

/// The peaks whose surroundings correlate with a motif, a flat or a deep one, at least so well.
/// Of a deep one only the planes within the size count.
std::unique_ptr<TPeaks3D> PeaksLikeMotif(const TImage3D &modulus, const TPeaks3D &peaks, const TImage &motif,
                                         float threshold);
std::unique_ptr<TPeaks3D> PeaksLikeMotif(const TImage3D &modulus, const TPeaks3D &peaks, const TImage3D &motif,
                                         float threshold, const TVoxelSize &voxel, double size);
