#include "displayobjects/handles.h"

#include "core/numbers.h"
#include "core/paint.h"
#include "core/view.h"
#include "documents/image.h"

#include <QPainter>

#include <cstdlib>

void DrawHandle(QPainter *painter, const DPoint &place, const FRGBColor &color, int reach)
{
    const int size = 2 * reach + 1;
    FillRect(painter, {RoundToInt(place.x) - reach, RoundToInt(place.y) - reach, size, size}, color);
}

bool IsOnHandle(const QPoint &point, const DPoint &place, int reach)
{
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
    const DPoint along = 1 / length * shaft, aside(along.y, -along.x), base = tip - 8 * along;
    for (const DPoint &barb : {base + 4 * aside, base - 4 * aside})
        DrawLine(painter, float(tip.x), float(tip.y), float(barb.x), float(barb.y), width, &color);
}

DRect PictureRect(const TView *view)
{
    constexpr double kFarAway = 32767;
    if (!view)
        return {-kFarAway, -kFarAway, kFarAway, kFarAway};
    // The view's own rectangle is rounded, which at small zooms is more than a pixel
    // of the image.
    const TImage *image = view->ShownImage();
    if (image && image->axisAngle == 90 && !view->IsGraph()) {
        DRect picture(0, 0, image->height, image->width);
        view->ImageToScreen(picture);
        return picture;
    }
    const QRect rect = view->GetViewRect();
    return {double(rect.y()), double(rect.x()), double(rect.y() + rect.height()),
            double(rect.x() + rect.width())};
}
