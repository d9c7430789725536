#pragma once

#include "core/geometry.h"

#include <QByteArray>

#include <memory>
#include <vector>

class TLattice;
class TLineArray;
class TPeakArray;
class TView;

// How far the peaks of an image lie from the points of a lattice.

/// A peak and its lattice point n · U + m · V.
struct TDisplacement {
    DPoint peak, point;
    int n = 0, m = 0;

    DPoint Off() const { return peak - point; }
};

/// The average over a lattice plane, and how much the next one has more. The last plane, and
/// one whose neighbour has no peaks, has no difference.
struct TPlaneDisplacement {
    DPoint average, difference;
    int count = 0;
};

/// What the user has chosen, for the rest of the run.
struct TDisplacementSettings {
    float tolerance = 0.3f; ///< of each lattice coordinate, as a fraction, from where the peaks around lead

    bool createImage = true;
    int plotMode = 0; ///< 0 each peak, 1 averages of planes, 2 their differences
    bool drawArrowHeads = true;
    float magnification = 10, shortest = 0, longest = 10; ///< the last two in pixels of the image

    bool saveDisplacements = false;
    bool invertY = false; ///< in the file
    bool includeDerivatives = false;

    bool averageAlongPlane = false;
    bool horizontal = false, vertical = true; ///< parts that enter the averages
    int direction = 0; ///< 0 planes along a: of the same m; 1 along b: of the same n
};

/// Sorted by m, then by n. In strained parts the lattice is followed from peak to peak, so that displacements may
/// grow beyond half a vector. A lattice without points, as SpansLattice tells, has no pairs.
std::vector<TDisplacement> MatchPeaksToLattice(const TPeakArray &peaks, const TLattice &lattice, float tolerance);

/// For each pair the displacement of its plane; empty unless they shall be averaged.
std::vector<TPlaneDisplacement> AverageAlongPlanes(const std::vector<TDisplacement> &pairs,
                                                   const TDisplacementSettings &settings);

/// A line for each pair, below one of titles. The height of the image serves to turn y around.
QByteArray DisplacementText(const std::vector<TDisplacement> &pairs, const std::vector<TPlaneDisplacement> &planes,
                            const TDisplacementSettings &settings, int imageHeight);

/// Red arrows from the lattice points. Those of planes need averages.
std::unique_ptr<TLineArray> DisplacementArrows(const std::vector<TDisplacement> &pairs,
                                               const std::vector<TPlaneDisplacement> &planes,
                                               const TDisplacementSettings &settings, TView *view);

/// Asks for the settings and shows the displacements of a view's peaks over a copy of its
/// image, or writes them to a file.
void AnalyzeDisplacements(TView &view);
