/*
 * Fills, shifts, shrinks and tests rectangles of several types, measures distances from points to
 * lines, and converts colours. The functions keep no state: a rectangle to alter comes by
 * reference and is changed in place. The containment tests all end in one template that counts the
 * edges as inside.
 */
#include "core/geometry.h"

#include "core/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

const FRGBColor StandardColors[8] = {
    {1, 1, 1}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0}, {1, 0, 1}, {0, 1, 1},
};

IRect DRect::ToIRect() const
{
    return {RoundToInt(left), RoundToInt(top), RoundToInt(right), RoundToInt(bottom)};
}

void InitVoxelBox(VoxelBox &box, int x0, int y0, int z0, int x1, int y1, int z1)
{
    box = {x0, y0, z0, x1, y1, z1};
}

void SetDRect(DRect &rect, double left, double top, double right, double bottom)
{
    // The arguments begin with left, but DRect takes top first, hence the other order.
    rect = {top, left, bottom, right};
}

void SetRectCoords(QRect &rect, int left, int top, int right, int bottom)
{
    rect.setCoords(left, top, right, bottom);
}

void SetRectFCoords(QRectF &rect, double left, double top, double right, double bottom)
{
    rect.setCoords(left, top, right, bottom);
}

void SetRect16(IRect &rect, int left, int top, int right, int bottom)
{
    rect = {left, top, right, bottom};
}

void UnionRect(const QRect &a, const QRect &b, QRect &out)
{
    // All four sides are worked out before out is written, so it may be a or b itself. Unlike in
    // QRect::united, an empty rectangle takes part with its coordinates.
    out.setCoords(std::min(a.left(), b.left()), std::min(a.top(), b.top()),
                  std::max(a.right(), b.right()), std::max(a.bottom(), b.bottom()));
}

void OffsetRect(QRect &rect, int dx, int dy)
{
    rect.translate(dx, dy);
}

void OffsetRectF(QRectF &rect, double dx, double dy)
{
    rect.translate(dx, dy);
}

void OffsetRect16(IRect &rect, int dx, int dy)
{
    rect = {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

void OffsetDRect(DRect &rect, double dx, double dy)
{
    rect = {rect.top + dy, rect.left + dx, rect.bottom + dy, rect.right + dx};
}

void InsetRect(QRect &rect, int dx, int dy)
{
    rect.adjust(dx, dy, -dx, -dy);
}

void InsetRectF(QRectF &rect, double dx, double dy)
{
    rect.adjust(dx, dy, -dx, -dy);
}

void InsetRect16(IRect &rect, int dx, int dy)
{
    rect = {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
}

void InsetDRect(DRect &rect, double dx, double dy)
{
    rect = {rect.top + dy, rect.left + dx, rect.bottom - dy, rect.right - dx};
}

namespace {

template<typename TLeft, typename TRight>
bool Contains(double x, double y, TLeft left, TLeft top, TRight right, TRight bottom)
{
    return x >= left && x <= right && y >= top && y <= bottom;
}

} // namespace

bool RectContainsDPoint(const DPoint &point, const IRect &rect)
{
    return Contains(point.x, point.y, rect.left, rect.top, rect.right, rect.bottom);
}

bool RectContainsPoint(const QPoint &point, const IRect &rect)
{
    return Contains(point.x(), point.y(), rect.left, rect.top, rect.right, rect.bottom);
}

bool QRectContainsPoint(const QPoint &point, const QRect &rect)
{
    // QRect's right() is left + width − 1, so the last pixel counts and the one after it doesn't.
    return Contains(point.x(), point.y(), rect.left(), rect.top(), rect.right(), rect.bottom());
}

bool RectFContainsPoint(const QPoint &point, const QRectF &rect)
{
    return Contains(point.x(), point.y(), rect.left(), rect.top(), rect.right(), rect.bottom());
}

bool DRectContainsDPoint(const DPoint &point, const DRect &rect)
{
    return Contains(point.x, point.y, rect.left, rect.top, rect.right, rect.bottom);
}

double PointToSegmentDistance3D(const double point[3], const double a[3], const double b[3])
{
    double along = 0, length2 = 0;
    for (int i = 0; i < 3; ++i) {
        along += (point[i] - a[i]) * (b[i] - a[i]);
        length2 += (b[i] - a[i]) * (b[i] - a[i]);
    }
    // The foot of the perpendicular, from 0 at a to 1 at b. When a and b coincide, along is 0 and
    // the first case avoids a division by 0; the distance is then that from a.
    const double fraction = along <= 0 ? 0 : along >= length2 ? 1 : along / length2;
    double distance2 = 0;
    for (int i = 0; i < 3; ++i) {
        const double d = point[i] - (a[i] + fraction * (b[i] - a[i]));
        distance2 += d * d;
    }
    return std::sqrt(distance2);
}

double LineDistance(const DPoint &point, const DPoint &start, const DPoint &direction)
{
    const double length = Length(direction);
    // The cross product is the distance times the length of direction: for (0, 3) and a line
    // through the origin along (2, 0) it is 6 in size, and 6 / 2 = 3.
    return length > 0 ? std::abs(Cross(point - start, direction)) / length : Length(point - start);
}

bool ClipLine(const DPoint &point, const DPoint &direction, double right, double bottom, DPoint &a, DPoint &b)
{
    double from = -std::numeric_limits<double>::infinity(), to = -from;
    // Narrows the range of factors of direction that stay inside along one axis: position 2, slope
    // 1 and greatest 10 allow −2 to 8. A slope of 0 narrows nothing, and the position alone
    // decides.
    const auto cut = [&](double position, double slope, double greatest) {
        if (slope == 0)
            return position >= 0 && position <= greatest;
        const double first = -position / slope, second = (greatest - position) / slope;
        from = std::max(from, std::min(first, second));
        to = std::min(to, std::max(first, second));
        return true;
    };
    if (!cut(point.x, direction.x, right) || !cut(point.y, direction.y, bottom) || !(from < to))
        return false;
    a = point + from * direction;
    b = point + to * direction;
    // Without a direction neither axis narrows the range, and its infinite ends make the answer
    // false. The points a and b mean something only when it is true.
    return std::isfinite(from) && std::isfinite(to);
}

bool IsPointNearSegment(const DPoint &point, const DPoint &a, const DPoint &b)
{
    constexpr double kReach = 4;
    const double dx = b.x - a.x, dy = b.y - a.y;
    const double length2 = dx * dx + dy * dy;
    if (length2 == 0)
        return false;
    // The foot of the perpendicular may lie a little beyond either end.
    const double t = ((b.x - point.x) * dx + (b.y - point.y) * dy) / length2;
    // Here t is 0 at b and 1 at a. The distance from the endless line alone would also accept
    // points far past the ends, which the widened box below keeps out.
    const double offX = point.x - ((1 - t) * b.x + t * a.x), offY = point.y - ((1 - t) * b.y + t * a.y);
    return offX * offX + offY * offY < kReach * kReach
        && point.x >= std::min(a.x, b.x) - kReach && point.x <= std::max(a.x, b.x) + kReach
        && point.y >= std::min(a.y, b.y) - kReach && point.y <= std::max(a.y, b.y) + kReach;
}

QColor RGB16ToColor(const RGBColor16 &color)
{
    return QColor::fromRgbF(color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0);
}

QColor RGBToColor(const FRGBColor &color)
{
    // The parts may exceed the range that fromRgbF expects: 1.2 becomes 1, and −0.1 becomes 0.
    // Alpha isn't passed on.
    const auto limited = [](float part) { return std::clamp(double(part), 0.0, 1.0); };
    return QColor::fromRgbF(limited(color.red), limited(color.green), limited(color.blue));
}

FRGBColor ColorToRGB(const QColor &color)
{
    return {float(color.redF()), float(color.greenF()), float(color.blueF())};
}

void GetColorRgb(const QColor &color, float &red, float &green, float &blue)
{
    red = float(color.redF());
    green = float(color.greenF());
    blue = float(color.blueF());
}

void GetColorHsv(const QColor &color, float &value, float &hue, float &saturation)
{
    // The order is value, hue, saturation. Qt gives −1 as the hue of greys, and it is passed on as
    // such.
    value = float(color.valueF());
    hue = float(color.hueF());
    saturation = float(color.saturationF());
}
