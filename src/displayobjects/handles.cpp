/*
 * Draws and hit tests what shapes over a picture have in common, and holds drags to its limits.
 * Handles and arrow heads take screen pixels, while boxes, ellipses and limits take image
 * positions with a TMapping, whose middle is added to turn a position into an edge coordinate. No
 * state is kept between calls.
 */
#include "displayobjects/handles.h"

#include "core/numbers.h"
#include "core/paint.h"
#include "core/view.h"
#include "documents/image.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstdlib>

void DrawHandle(QPainter *painter, const DPoint &place, const FRGBColor &color, int reach)
{
    // The middle pixel and reach pixels to either side: a reach of 4 gives 9.
    const int size = 2 * reach + 1;
    FillRect(painter, {RoundToInt(place.x) - reach, RoundToInt(place.y) - reach, size, size}, color);
}

bool IsOnHandle(const QPoint &point, const DPoint &place, int reach)
{
    // Rounds as DrawHandle does, so that the area that answers is the square that is seen.
    return std::abs(point.x() - RoundToInt(place.x)) <= reach
           && std::abs(point.y() - RoundToInt(place.y)) <= reach;
}

void DrawArrowHead(QPainter *painter, const DPoint &from, const DPoint &tip, const FRGBColor &color,
                   float width)
{
    const DPoint shaft = tip - from;
    const double length = Length(shaft);
    if (length == 0)
        return;
    // From (0, 0) to (10, 0), base is (2, 0) and the barbs end at (2, -4) and (2, 4).
    const DPoint along = 1 / length * shaft, aside(along.y, -along.x), base = tip - 8 * along;
    for (const DPoint &barb : {base + 4 * aside, base - 4 * aside})
        DrawLine(painter, float(tip.x), float(tip.y), float(barb.x), float(barb.y), width, &color);
}

DRect PictureRect(const TView *view)
{
    constexpr double kFarAway = 32767;
    if (!view)
        return {-kFarAway, -kFarAway, kFarAway, kFarAway};
    const TImage *image = view->ShownImage();
    if (image && !view->IsGraph())
        return {0, 0, double(image->height), double(image->width)};
    const QRect rect = view->GetViewRect();
    DRect picture(rect.y(), rect.x(), rect.y() + rect.height(), rect.x() + rect.width());
    view->ScreenToImage(picture);
    return picture;
}

bool IsWithin(const DRect &limits, const DPoint &point, const TMapping &mapping)
{
    constexpr double kRounding = 1e-6;
    // Grown a little, so that a point NearestWithin put at a limit still counts as within after
    // rounding.
    DRect wider = limits;
    InsetDRect(wider, -kRounding, -kRounding);
    return DRectContainsDPoint(point + DPoint(mapping.middle, mapping.middle), wider);
}

DPoint NearestWithin(const DRect &limits, const DPoint &point, const TMapping &mapping)
{
    // A position on the very edge would be rounded to a pixel beside the picture.
    const double middle = mapping.middle, inside = middle * 1e-6;
    // With a middle of 0.5 and limits 0 and 10, values are held between about -0.5 and 9.5.
    const auto nearest = [=](double value, double least, double most) {
        return std::max(least - middle + inside, std::min(value, most - middle - inside));
    };
    return {nearest(point.x, limits.left, limits.right), nearest(point.y, limits.top, limits.bottom)};
}

void DrawBox(QPainter *painter, const DPoint &first, const DPoint &last, const TMapping &mapping)
{
    QPolygonF corners;
    for (const DPoint &corner : {first, DPoint(last.x, first.y), last, DPoint(first.x, last.y)})
        corners.append(mapping.ToScreen(corner).ToPointF());
    // The corners may come in any order; the bounding rectangle sorts them.
    if (mapping.skew.IsNone())
        painter->drawRect(corners.boundingRect().toRect());
    else
        painter->drawPolygon(corners);
}

void DrawEllipse(QPainter *painter, const DPoint &first, const DPoint &last, const TMapping &mapping)
{
    if (mapping.skew.IsNone()) {
        const QRectF box(mapping.ToScreen(first).ToPointF(), mapping.ToScreen(last).ToPointF());
        painter->drawEllipse(box.normalized().toRect());
        return;
    }
    constexpr int kSteps = 90;
    // A negative half only reverses the direction in which the outline is traced.
    const DPoint centre = 0.5 * (first + last), half = 0.5 * (last - first);
    QPolygonF outline;
    for (int i = 0; i < kSteps; ++i) {
        const double phi = i * TwoPi / kSteps;
        const DPoint point(centre.x + half.x * std::cos(phi), centre.y + half.y * std::sin(phi));
        outline.append(mapping.ToScreen(point).ToPointF());
    }
    painter->drawPolygon(outline);
}

bool ClipToPicture(const DPoint &point, const DPoint &direction, double width, double height, DPoint &from,
                   DPoint &to)
{
    // ClipLine measures from the picture's edge, positions from pixel middles. The ends are
    // converted back only on success, so use them only then.
    if (!ClipLine(point + PixelMiddle, direction, width, height, from, to))
        return false;
    from = from - PixelMiddle;
    to = to - PixelMiddle;
    return true;
}
