#pragma once

#include "core/array.h"
#include "core/document.h"

class TImage;

// Projections along straight lines, and back. Angles run from 0 to just below 180 degrees.
// At 0 a projection holds the sums of the rows, at 90 those of the columns from right to
// left. The middle of the image belongs to the middle of a projection.

/// A projection in each of so many directions, as columns or as rows. They are as long as
/// the diagonal of the image, to an odd number of samples.
TRef<TImage> RadonTransform(const TImage &image, int projections, bool anglesAlongX);
TRef<TImage> RadonProjection(const TImage &image, double degrees); ///< in one row
/// Projections spread over a square image, unfiltered.
TRef<TImage> InverseRadonTransform(const TImage &sinogram, int size, bool anglesAlongX);

/// Adds a projection of one row along a line through the middle: that of a transform is a
/// central line of the transform of the image. The image takes over its space, and becomes
/// complex for a complex one.
void AddProjection(TImage &image, const TImage &projection, double degrees);

TRef<TImage> SumsOfRows(const TImage &image);    ///< these two in one row, real
TRef<TImage> SumsOfColumns(const TImage &image);

// The same of arrays. Results are added to what the output holds; what lies beyond its
// ends wraps around.

void RadonProjectionAtAngle(const TArray &source, TArray &projection, double degrees);

/// Adds a projection to each column of the output. Pixels are squares, which the samples share
/// by what they cover of them, or else points, which belong to the nearest one.
void RadonTransformArray(const TArray &source, TArray &output, bool asSquares);

/// The projections are the columns of the sinogram or its rows. Empty, after a message,
/// when there is nothing to spread.
TArray BackProjectArray(const TArray &sinogram, int width, int height, bool anglesAlongX);
