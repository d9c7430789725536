/*
 * Draws a round marker and an oval that the mouse can resize. TOval keeps its centre and radius in
 * image coordinates; its half height is aspect * radius. A press looks for a handle, then for the
 * outline, and leaves the part in dragMode. Each move then sets the radius so that the outline
 * passes through the mouse, while centre and aspect stay.
 */
#include "displayobjects/oval.h"

#include "core/graphstyle.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr int kReach = 2;        // of a handle; a pixel more is near enough
constexpr double kLineReach = 4; // of the outline

/// By the drag mode that they begin.
constexpr TDragMode kHandleModes[] = {kLeft, kRight, kTop, kBottom};

} // namespace

TGraphicsCircle::TGraphicsCircle(float x, float y, float radius, const FRGBColor &color, TView *view)
    : TObject(view), x(x), y(y), radius(radius), color(color)
{
    bounds.setCoords(RoundToInt(x - radius), RoundToInt(y - radius), RoundToInt(x + radius),
                     RoundToInt(y + radius));
}

TObject *TGraphicsCircle::Clone()
{
    return new TGraphicsCircle(*this);
}

void TGraphicsCircle::Draw(QPainter *)
{
    TGraphStyle style;
    style.color = color;
    DrawPlotMarker(x, y, radius, style);
}

TOval::TOval(int x, int y, int radius, float aspect, const FRGBColor &color, TView *window)
    : TObject(window), x(x), y(y), radius(radius), aspect(aspect), color(color)
{
    selected = true;
}

TObject *TOval::Clone()
{
    return new TOval(*this);
}

// --- drawing

void TOval::Draw(QPainter *painter)
{
    const DPoint middle(x, y), corner(radius, aspect * radius);
    painter->setPen(RGBToColor(color));
    painter->setBrush(filled ? QBrush(RGBToColor(color)) : QBrush());
    DrawEllipse(painter, middle - corner, middle + corner, Mapping());
    painter->setBrush(Qt::NoBrush);
    if (selected)
        DrawHandles(painter);
    painter->setPen(Qt::black);
}

DPoint TOval::HandlePlace(int mode)
{
    // Radius 10 and aspect 0.5 put the bottom handle 5 below the centre. Scaling by the aspect
    // comes before the mapping to the screen.
    const double width = mode == kLeft ? -radius : mode == kRight ? radius : 0;
    const double height = mode == kTop ? -radius : mode == kBottom ? radius : 0;
    DPoint place(x + width, y + aspect * height);
    ImageToScreen(place);
    return place;
}

void TOval::DrawHandles(QPainter *painter)
{
    for (const int mode : kHandleModes)
        DrawHandle(painter, HandlePlace(mode), StandardColors[3], kReach);
}

// --- input

/// Of the ellipse whose outline goes through a point.
double TOval::RadiusThrough(const DPoint &screenPoint)
{
    DPoint place = screenPoint;
    ScreenToImage(place);
    // Dividing by the aspect makes the ellipse a circle: with aspect 0.5, a point 5 below the
    // centre gives radius 10. The aspect must not be 0.
    return std::hypot(place.x - x, (place.y - y) / aspect);
}

bool TOval::HitTestHandle(const QPoint &point)
{
    dragMode = kNone;
    for (const int mode : kHandleModes) {
        if (IsOnHandle(point, HandlePlace(mode), kReach + 1)) {
            dragMode = mode;
            return true;
        }
    }
    // The zoom turns the difference into screen pixels: at zoom 2, being off by 1 is a hit, by 2 a
    // miss.
    if (std::abs(RadiusThrough(DPoint(point)) - radius) * GetZoom() >= kLineReach)
        return false;
    // Any mode would resize alike, as MouseMove doesn't look at it.
    dragMode = kBottom;
    return true;
}

bool TOval::HitTest(const QPoint &point)
{
    return HitTestHandle(point);
}

bool TOval::MousePress(QMouseEvent *event, int)
{
    return HitTest(event->pos());
}

bool TOval::MouseMove(QMouseEvent *event, int)
{
    radius = float(RadiusThrough(DPoint(event->localPos())));
    Update();
    return true;
}
