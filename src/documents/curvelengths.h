#pragma once

#include <vector>

class TImage;

// Rows of a graph that end before others. Their image is 0 there, so that scripts can compute with it as with any
// other, and it remembers what only fills them up. Copies do so too, files don't.

/// How many points a curve has (see documents/curves.h).
int CurveLength(const TImage &image, int curve);
bool HasShortSamples(const TImage &image); ///< rows of real values, some of which end before others
void SetCurveLengths(TImage &image, std::vector<int> lengths);
/// For what gets the values of another image.
void CopyCurveLengths(const TImage &from, TImage &to);
