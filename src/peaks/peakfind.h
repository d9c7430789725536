#pragma once

#include "core/listarray.h"
#include "displayobjects/peak.h"
#include "displayobjects/peaklist.h"

class TImage;
class TImage3D;

/// What counts as a peak. Lengths are pixels, and 0 switches their rule off.
struct PeakFindCriteria {
    float lowerThreshold = 0, upperThreshold = 0; ///< of the pixel of the peak, both included
    int cmRadius = 0;     ///< candidates within it become one, in the middle of them
    int edgeDistance = 0; ///< peaks nearer to the border are left out
    int minDistance = 0;  ///< of peaks within it the strongest stays
    bool findMaxima = true; ///< else minima
    /// Moves peaks to the centre of mass of the disc of cmRadius around them, by raw values
    /// also for minima. Where that disc reaches over the border, peaks stay on their pixels.
    bool useCMRefinement = true;
    bool createBinaryPeakImage = false; ///< shows the pixels of the peaks ("Binary Peak Image")
};

/// Finds the pixels of a real image that none of their neighbours exceeds; a flat top is one
/// peak at its centre. The peaks stand in reading order, the last at index 0, and have the
/// value of their pixel. Only what lies inside the region is looked at.
///
/// Transforms and complex images are searched as they are shown: see documents/shownpart.h.
std::unique_ptr<TPeakList> FindPeaks2D(const TImage &image, const PeakFindCriteria &criteria,
                                       const IRect *region = nullptr);

/// Finds the peaks of a real volume: voxels that are peaks of enough planes in the three
/// directions, moved to their centre of mass. A lower threshold above the upper one searches
/// minima. The radius is a length in the unit of the volume, within which one peak of a plane
/// stays; in the planes of the sections it is at least 8 voxels. It writes to the log how far
/// it is.
std::unique_ptr<TListArray<TPeak3D>> FindPeaks3D(const TImage3D &volume, float lower, float upper, float radius);
