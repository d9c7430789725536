#pragma once

#include <vector>

class TImage;

// Rows of a graph that end before others. Their image is 0 there, so that scripts can compute with it as with any
// other, and it remembers what only fills them up. Copies do so too, files don't.

/// How many points each curve had in an image of that width; empty where all have the same number.
struct TCurveLengths {
    int width = 0;
    std::vector<int> lengths;
};

/// How many points a curve has (see documents/curves.h).
int CurveLength(const TImage &image, int curve);
bool HasShortSamples(const TImage &image); ///< rows of real values, some of which end before others
