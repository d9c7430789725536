/*
 * Converts points and rectangles between image pixels and the screen, with a skew for axes that
 * aren't perpendicular. ToScreen adds the pixel's middle, skews, zooms and shifts; ToImage undoes
 * these steps in reverse. Rectangles take the same path with the middle set to 0.
 */
#include "core/mapping.h"

#include "core/numbers.h"

#include <algorithm>
#include <cmath>

TSkew::TSkew(float axisAngle, int height, bool isTransform, double ratio)
{
    // The negated range also catches NaN, which keeps the defaults, cosine 0 and sine 1.
    if (std::abs(axisAngle - 90) < 0.01f || !(axisAngle > 0 && axisAngle < 180))
        return;
    cosine = ratio * std::cos(axisAngle / DegreesPerRadian);
    sine = std::sin(axisAngle / DegreesPerRadian);
    const int centre = height / 2;
    // In a transform the centre row gets centre · sine + centre · (1 − sine) = centre, without a
    // shift. Otherwise 120 degrees and height 100 give a start of 50, so row 99 is shifted by 50 −
    // 49.5 = 0.5.
    if (isTransform)
        start = {-centre * cosine, centre * (1 - sine)};
    else if (axisAngle > 90)
        start.x = -height * cosine;
}

TMapping TMapping::OfEdges() const
{
    TMapping edges = *this;
    edges.middle = 0;
    return edges;
}

DPoint TSkew::EdgeStart() const
{
    // The skew also acts on the half pixel between edge and middle; this takes that share out
    // again, so middles land where start puts them.
    return {start.x - cosine / 2, start.y + (1 - sine) / 2};
}

/// What lies far outside stays there, at a place that whole numbers can still hold.
static double OnScreen(double place)
{
    constexpr double kFarAway = 5e8;
    return std::min(kFarAway, std::max(-kFarAway, place));
}

DPoint TMapping::ToScreen(const DPoint &pixel) const
{
    const DPoint start = skew.EdgeStart();
    // At zoom 4 without offset or skew, pixel 0 goes to 0.5 · 4 − 0.5 = 1.5, the middle of screen
    // pixels 0 to 3.
    const double x = pixel.x + middle, y = pixel.y + middle;
    return {OnScreen((x + y * skew.cosine + start.x) * zoom.x - middle + offset.x),
            OnScreen((y * skew.sine + start.y) * zoom.y - middle + offset.y)};
}

DPoint TMapping::ToImage(const DPoint &place) const
{
    const DPoint start = skew.EdgeStart();
    const double x = (place.x - offset.x + middle) / zoom.x - start.x;
    const double y = ((place.y - offset.y + middle) / zoom.y - start.y) / skew.sine;
    return {x - y * skew.cosine - middle, y - middle};
}

DRect TMapping::ToScreen(const DRect &pixels) const
{
    const TMapping edges = OfEdges();
    const DPoint first = edges.ToScreen(DPoint(pixels.left, pixels.top));
    const DPoint last = edges.ToScreen(DPoint(pixels.right, pixels.bottom));
    return {first.y, first.x, last.y, last.x};
}

DRect TMapping::ToImage(const DRect &place) const
{
    const TMapping edges = OfEdges();
    const DPoint first = edges.ToImage(DPoint(place.left, place.top));
    const DPoint last = edges.ToImage(DPoint(place.right, place.bottom));
    return {first.y, first.x, last.y, last.x};
}
