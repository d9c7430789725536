/*
 * Tells where each curve ends in rows that all have the width of the image, trusting the
 * remembered lengths just as long as the present pixels still agree with them.
 */
#include "documents/curvelengths.h"

#include "documents/curves.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

int CurveLength(const TImage &image, int curve)
{
    const auto &[knownWidth, lengths] = image.curveLengths;
    const int width = image.width;
    if (lengths.empty() || knownWidth != width || int(lengths.size()) != CountCurves(image) || !image.InRealSpace())
        return width;
    const int length = lengths[curve];
    if (length >= width)
        return width;
    // Whatever was done to all values, those that fill a curve up are alike. Others have been put there since.
    const int floats = image.isComplex ? 2 : 1, row = CurveKind(image) == TCurveKind::kRowPairs ? 2 * curve : curve;
    const float *const values = image.array.PixelPtr(0, row), *const rest = values + length * floats;
    const auto areAlike = [](float a, float b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    // Each value after the first filler is compared with the one before it: with width 5 and
    // length 3, value 4 with value 3. A single filler has nothing to differ from, so the length
    // holds.
    return std::equal(rest + floats, values + width * floats, rest, areAlike) ? length : width;
}

bool HasShortSamples(const TImage &image)
{
    if (image.curveLengths.lengths.empty() || CurveKind(image) != TCurveKind::kSamples)
        return false;
    int curve = 0;
    while (curve < image.height && CurveLength(image, curve) == image.width)
        ++curve;
    return curve < image.height;
}
