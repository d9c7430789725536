/*
 * Fits a circle to points by linear least squares, without iteration: with the mean as origin,
 * only the two coordinates of the centre are unknown, and the radius follows from them. An array
 * without points, or with a single row, gives zeros.
 */
#include "peaks/circlefit.h"

#include "core/array.h"
#include "core/leastsquares.h"

#include <cmath>

double FitCircle(const TArray &points, double &x, double &y, double &radius)
{
    x = y = radius = 0;
    const int count = points.height > 1 ? points.width : 0;
    if (count == 0)
        return 0;
    const auto at = [&](int i) { return DPoint(points.ValueAt(i, 0), points.ValueAt(i, 1)); };
    DPoint middle;
    for (int i = 0; i < count; ++i)
        middle = middle + 1.0 / count * at(i);
    double meanSquare = 0;
    for (int i = 0; i < count; ++i)
        meanSquare += Dot(at(i) - middle, at(i) - middle) / count;

    // |p|² − 2 p·c = r² − |c|² is linear in the centre c, counted from the middle of the points.
    TPlaneProducts products;
    for (int i = 0; i < count; ++i) {
        const DPoint p = at(i) - middle;
        products.Add(p, 0.5 * (Dot(p, p) - meanSquare));
    }
    const DPoint centre = products.Solution(1e-12);

    // Here r² = mean |p|² + |c|². The points (0,0), (2,0), (0,2), (2,2) have the mean square 2 and
    // c = 0, so the radius is √2.
    const double square = meanSquare + Dot(centre, centre);
    x = middle.x + centre.x;
    y = middle.y + centre.y;
    radius = std::sqrt(square);
    double sum = 0;
    for (int i = 0; i < count; ++i) {
        const DPoint p = at(i) - middle - centre;
        sum += (Dot(p, p) - square) * (Dot(p, p) - square);
    }
    return sum;
}
