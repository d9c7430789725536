#pragma once

#include "core/document.h"
#include "core/geometry.h"

class TImage;

// Phases without their jumps. From a start on, each phase is compared with its neighbour,
// which is corrected already. Where they differ by more than 2π less the tolerance, the
// nearest multiple of 2π is taken off. Steeper phases stay folded.

/// The first row, of a complex image its imaginary part, as a line plot.
TRef<TImage> UnwrapPhase(const TImage &image, float tolerance);

/// Along all rows, then along all columns, from the column and row of the start. None after
/// a message: for a start outside of the image, and for complex images.
TRef<TImage> UnwrapPhaseXY(const TImage &image, const DPoint &start, float tolerance);
/// The columns first. Where phases jump in both directions, the results may differ.
TRef<TImage> UnwrapPhaseYX(const TImage &image, const DPoint &start, float tolerance);
