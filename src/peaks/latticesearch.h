#pragma once

#include "core/geometry.h"
#include "displayobjects/peaklist.h"

#include <memory>

class TImage;
class TLattice;

// One peak for each point of a lattice in an image. The integers `word1` and `word2` of a
// peak are the indices of its point along U and V. Complex images are turned into real ones
// before. Where nothing is found, the list is empty.

/// The brightest pixel at most so far from each point, where it is above the image's mean.
std::unique_ptr<TPeakList> FindPeaksAlongLattice(const TImage &image, const TLattice &lattice, int halfWidth);

/// The points themselves, where the image looks like the motif: their greatest correlation
/// coefficient, over all shifts and without the means, is above the least one. It is 1 for
/// equal ones.
std::unique_ptr<TPeakList> FindFittedPeaksAlongLattice(const TImage &image, const TLattice &lattice, const TImage &motif,
                                                       float leastCoefficient);

/// Vectors that are parallel or tiny give more points than an image has pixels: such a
/// lattice counts as having none.
bool SpansLattice(const DPoint &U, const DPoint &V);
