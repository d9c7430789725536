#pragma once

#include "core/array.h"

// Projections of an array along straight lines, and back. Angles run from 0 to
// just below 180 degrees. A projection has an odd number of bins, at least as many
// as the diagonal is long; its middle one belongs to the centre. Results are added
// to what the output holds.

/// Adds the projection along one angle to a line.
void RadonProjectionAtAngle(const TArray &source, TArray &projection, double degrees);

/// Adds a projection to each column of the output. Four samples stand for a pixel,
/// or one.
void RadonTransformArray(const TArray &source, TArray &output, bool subSample);

/// Spreads projections over an array, unfiltered. They are the columns of the
/// sinogram or its rows. Empty, after a message, when there is nothing to spread.
TArray BackProjectArray(const TArray &sinogram, int width, int height, bool anglesAlongX);
