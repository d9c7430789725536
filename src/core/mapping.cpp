#include "core/mapping.h"

#include "core/numbers.h"

#include <cmath>

TSkew::TSkew(float axisAngle, int height)
{
    if (std::abs(axisAngle - 90) < 0.01f || !(axisAngle > 0 && axisAngle < 180))
        return;
    cosine = std::cos(axisAngle / DegreesPerRadian);
    sine = std::sin(axisAngle / DegreesPerRadian);
    start = axisAngle > 90 ? -height * cosine : 0;
}

DPoint TMapping::ToScreen(const DPoint &pixel) const
{
    return {(pixel.x + pixel.y * skew.cosine + skew.start) * zoom.x + offset.x,
            pixel.y * skew.sine * zoom.y + offset.y};
}

DPoint TMapping::ToImage(const DPoint &place) const
{
    const double x = (place.x - offset.x) / zoom.x, y = (place.y - offset.y) / zoom.y;
    return {x - skew.start - y * skew.cosine / skew.sine, y / skew.sine};
}

DRect TMapping::ToScreen(const DRect &pixels) const
{
    return {pixels.top * zoom.y + offset.y, pixels.left * zoom.x + offset.x,
            pixels.bottom * zoom.y + offset.y, pixels.right * zoom.x + offset.x};
}

DRect TMapping::ToImage(const DRect &place) const
{
    return {(place.top - offset.y) / zoom.y, (place.left - offset.x) / zoom.x,
            (place.bottom - offset.y) / zoom.y, (place.right - offset.x) / zoom.x};
}
