#include "peaks/circlefit.h"

#include "core/array.h"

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
    double xx = 0, xy = 0, yy = 0;
    DPoint right;
    for (int i = 0; i < count; ++i) {
        const DPoint p = at(i) - middle;
        xx += p.x * p.x;
        xy += p.x * p.y;
        yy += p.y * p.y;
        right = right + 0.5 * (Dot(p, p) - meanSquare) * p;
    }
    // Along its main axes each part stands alone, and one in which nothing lies gives 0.
    const double angle = 0.5 * std::atan2(2 * xy, xx - yy), spread = std::hypot(0.5 * (xx - yy), xy);
    const DPoint along(std::cos(angle), std::sin(angle)), across(-along.y, along.x);
    const double ofAlong = 0.5 * (xx + yy) + spread, ofAcross = (xx * yy - xy * xy) / ofAlong;
    DPoint centre;
    if (ofAlong > 0)
        centre = Dot(right, along) / ofAlong * along;
    if (ofAcross > 1e-12 * ofAlong)
        centre = centre + Dot(right, across) / ofAcross * across;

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
