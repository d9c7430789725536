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
    /// Moves peaks to the centre of mass of what rises above the background in the disc of cmRadius around
    /// them, or falls below it. Where that disc reaches over the border, peaks stay on their pixels.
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

/// Finds the peaks of a real volume: voxels that planes of all directions see as peaks, that none within 2
/// voxels exceeds and that stand out of the noise, moved to their centres of mass. They stand in the order of
/// the voxels. A lower threshold above the upper one searches minima. The radius is a length in the unit of the
/// volume, within which only the strongest peak stays. It writes to the log how far it is.
std::unique_ptr<TListArray<TPeak3D>> FindPeaks3D(const TImage3D &volume, float lower, float upper, float radius);
