#include "displayobjects/annotations.h"

#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kMargin = 4;           // of the bounds around a line
constexpr double kShortestArrow = 5; // image pixels; shorter ones have no head
constexpr double kRingReach = 3;     // screen pixels

const FRGBColor &kBlack = StandardColors[1], &kGreen = StandardColors[3];

struct TEdge {
    int dragMode;
    DPoint middle;
};

/// Where the handles of an ellipse are; none without width or height.
std::vector<TEdge> EdgesOf(const QRect &rect)
{
    if (rect.isEmpty())
        return {};
    const IRect sides(rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height());
    const double x = (sides.left + sides.right) / 2.0, y = (sides.top + sides.bottom) / 2.0;
    return {{kTop, DPoint(x, sides.top)},
            {kLeft, DPoint(sides.left, y)},
            {kBottom, DPoint(x, sides.bottom)},
            {kRight, DPoint(sides.right, y)}};
}

std::vector<DPoint> CornersOf(const QRect &rect)
{
    if (rect.isEmpty())
        return {};
    const int left = rect.left(), top = rect.top(), right = left + rect.width(), bottom = top + rect.height();
    return {DPoint(left, top), DPoint(right, top), DPoint(right, bottom), DPoint(left, bottom)};
}

/// A position within one span, carried over to another.
double CarriedOver(double value, double from, double to, double newFrom, double newTo)
{
    return from == to ? (newFrom + newTo) / 2 : newFrom + (value - from) / (to - from) * (newTo - newFrom);
}

} // namespace

TAnnotation::TAnnotation()
{
    typeTag = Code("anot");
}

TAnnotation::TAnnotation(TCode subtype, const FRGBColor *color) : TAnnotation()
{
    this->subtype = subtype;
    if (color)
        this->color = *color;
}

void TAnnotation::SetWidget(TView *window)
{
    widget = window;
    displayArea = nullptr;
}

void TAnnotation::SetDisplayArea(TView *area)
{
    displayArea = area;
    widget = nullptr;
}

QRect TAnnotation::ScreenRect()
{
    DRect rect{IRect(bounds)};
    ImageToScreen(rect);
    return rect.ToIRect().ToRect();
}

// --- drags

bool TAnnotation::Hold(int mode, const QPoint &point)
{
    dragMode = mode;
    anchor = DPoint(point);
    ScreenToImage(anchor);
    return true;
}

bool TAnnotation::MousePress(QMouseEvent *event, int)
{
    return selected = HitTest(event->pos());
}

bool TAnnotation::MouseMove(QMouseEvent *event, int)
{
    if (!selected || dragMode == kNone)
        return false;
    // The shape stays within reach of the mouse.
    const DRect limits = PictureRect(View());
    DPoint place(std::clamp(event->localPos().x(), limits.left, limits.right),
                 std::clamp(event->localPos().y(), limits.top, limits.bottom));
    ScreenToImage(place);
    if (dragMode == kMove) {
        const QPoint step(RoundToInt(place.x - anchor.x), RoundToInt(place.y - anchor.y));
        MoveBy(step.x(), step.y());
        anchor = anchor + DPoint(step);
    } else {
        DragHandle(place);
    }
    Update();
    return true;
}

// --- lines

TAnnotationLine::TAnnotationLine(int x1, int y1, int x2, int y2, const FRGBColor *color)
    : TAnnotation(Code("anln"), color), x1(x1), y1(y1), x2(x2), y2(y2)
{
    PlaceBounds();
}

TObject *TAnnotationLine::Clone()
{
    return new TAnnotationLine(*this);
}

void TAnnotationLine::PlaceBounds()
{
    hasExtent = x1 != x2 || y1 != y2;
    if (!hasExtent)
        return;
    bounds.setCoords(int(std::min(x1, x2)) - kMargin, int(std::min(y1, y2)) - kMargin,
                     int(std::max(x1, x2)) + kMargin, int(std::max(y1, y2)) + kMargin);
}

void TAnnotationLine::MoveBy(int dx, int dy)
{
    x1 += dx;
    x2 += dx;
    y1 += dy;
    y2 += dy;
    PlaceBounds();
}

void TAnnotationLine::SetBounds(int left, int top, int right, int bottom)
{
    QRect rect;
    rect.setCoords(left, top, right, bottom);
    SetBounds(rect);
}

void TAnnotationLine::SetBounds(const QRect &rect)
{
    const auto [left, right] = std::minmax({x1, x2});
    const auto [top, bottom] = std::minmax({y1, y2});
    const QRect box = rect.adjusted(kMargin, kMargin, -kMargin, -kMargin);
    for (double *x : {&x1, &x2})
        *x = CarriedOver(*x, left, right, box.left(), box.right());
    for (double *y : {&y1, &y2})
        *y = CarriedOver(*y, top, bottom, box.top(), box.bottom());
    PlaceBounds();
}

DPoint TAnnotationLine::ScreenStart()
{
    DPoint point(x1, y1);
    ImageToScreen(point);
    return point;
}

DPoint TAnnotationLine::ScreenEnd()
{
    DPoint point(x2, y2);
    ImageToScreen(point);
    return point;
}

bool TAnnotationLine::HitTestHandle(const QPoint &point)
{
    if (IsOnHandle(point, ScreenStart()))
        return Hold(kStartPoint, point);
    return IsOnHandle(point, ScreenEnd()) && Hold(kEndPoint, point);
}

bool TAnnotationLine::HitTest(const QPoint &point)
{
    dragMode = kNone;
    return HitTestHandle(point)
           || (IsPointNearSegment(DPoint(point), ScreenStart(), ScreenEnd()) && Hold(kMove, point));
}

void TAnnotationLine::DragHandle(const DPoint &place)
{
    (dragMode == kStartPoint ? x1 : x2) = place.x;
    (dragMode == kStartPoint ? y1 : y2) = place.y;
    PlaceBounds();
}

void TAnnotationLine::Draw(QPainter *painter)
{
    DrawArrow(painter, false, false);
    if (!selected)
        return;
    DrawHandle(painter, ScreenStart());
    DrawHandle(painter, ScreenEnd());
}

/// The shaft, and a head at each end that has one.
void TAnnotationLine::DrawArrow(QPainter *painter, bool atStart, bool atEnd)
{
    const DPoint start = ScreenStart(), end = ScreenEnd();
    DrawLine(painter, float(start.x), float(start.y), float(end.x), float(end.y), 1, &color);
    if (std::hypot(x2 - x1, y2 - y1) < kShortestArrow)
        return;
    const FRGBColor &headColor = selected ? kGreen : color;
    if (atStart)
        DrawArrowHead(painter, end, start, headColor, lineWidth);
    if (atEnd)
        DrawArrowHead(painter, start, end, headColor, lineWidth);
}

TAnnotationArrow::TAnnotationArrow(int x1, int y1, int x2, int y2, const FRGBColor *color)
    : TAnnotationLine(x1, y1, x2, y2, color)
{
    subtype = Code("anar");
}

TObject *TAnnotationArrow::Clone()
{
    return new TAnnotationArrow(*this);
}

void TAnnotationArrow::Draw(QPainter *painter)
{
    DrawArrow(painter, false, true);
}

TAnnotationDoubleArrow::TAnnotationDoubleArrow(int x1, int y1, int x2, int y2, const FRGBColor *color)
    : TAnnotationLine(x1, y1, x2, y2, color)
{
    subtype = Code("anar");
}

TObject *TAnnotationDoubleArrow::Clone()
{
    return new TAnnotationDoubleArrow(*this);
}

void TAnnotationDoubleArrow::Draw(QPainter *painter)
{
    DrawArrow(painter, true, true);
    if (!selected)
        return;
    DrawHandle(painter, ScreenStart(), kBlack);
    DrawHandle(painter, ScreenEnd(), kBlack);
}

// --- circles

TAnnotationCircle::TAnnotationCircle(int x, int y, int radius, const FRGBColor *color)
    : TAnnotation(Code("ancr"), color)
{
    bounds.setCoords(x - radius, y - radius, x + radius, y + radius);
}

TObject *TAnnotationCircle::Clone()
{
    return new TAnnotationCircle(*this);
}

bool TAnnotationCircle::HitTest(const QPoint &point)
{
    dragMode = kNone;
    DPoint place(point);
    ScreenToImage(place);
    const DPoint centre((bounds.left() + bounds.right()) / 2.0, (bounds.top() + bounds.bottom()) / 2.0);
    const double radius = (bounds.right() - bounds.left()) / 2.0;
    return std::abs(Length(place - centre) - radius) * GetZoom() <= kRingReach && Hold(kMove, point);
}

void TAnnotationCircle::Draw(QPainter *painter)
{
    const QRect rect = ScreenRect();
    painter->setBrush(Qt::NoBrush);
    FrameOvalColor(painter, rect, color, 0);
    if (selected)
        for (const TEdge &edge : EdgesOf(rect))
            DrawHandle(painter, edge.middle, kBlack);
    painter->setPen(Qt::black);
}

TFilledAnnotationCircle::TFilledAnnotationCircle(int x, int y, int radius, const FRGBColor *color)
    : TAnnotationCircle(x, y, radius, color)
{
    filled = true;
    fillColor = this->color;
}

TObject *TFilledAnnotationCircle::Clone()
{
    return new TFilledAnnotationCircle(*this);
}

void TFilledAnnotationCircle::Draw(QPainter *painter)
{
    FillOval(painter, ScreenRect(), color);
}

// --- ovals

TAnnotationOval::TAnnotationOval(int top, int left, int bottom, int right, const FRGBColor *color)
    : TAnnotation(Code("anov"), color)
{
    bounds.setCoords(left, top, right, bottom);
}

TObject *TAnnotationOval::Clone()
{
    return new TAnnotationOval(*this);
}

bool TAnnotationOval::HitTestHandle(const QPoint &point)
{
    for (const TEdge &edge : EdgesOf(ScreenRect()))
        if (IsOnHandle(point, edge.middle))
            return Hold(edge.dragMode, point);
    return false;
}

bool TAnnotationOval::HitTest(const QPoint &point)
{
    dragMode = kNone;
    return HitTestHandle(point);
}

/// Moves one edge, not beyond the opposite one.
void TAnnotationOval::DragHandle(const DPoint &place)
{
    const int x = RoundToInt(place.x), y = RoundToInt(place.y);
    switch (dragMode) {
    case kTop: bounds.setTop(std::min(y, bounds.bottom() - 1)); break;
    case kLeft: bounds.setLeft(std::min(x, bounds.right() - 1)); break;
    case kBottom: bounds.setBottom(std::max(y, bounds.top() + 1)); break;
    case kRight: bounds.setRight(std::max(x, bounds.left() + 1)); break;
    }
}

void TAnnotationOval::Draw(QPainter *painter)
{
    const QRect rect = ScreenRect();
    painter->setBrush(Qt::NoBrush);
    FrameOvalColor(painter, rect, color, 2);
    if (filled)
        FillOval(painter, rect, color);
    if (selected)
        for (const TEdge &edge : EdgesOf(rect))
            DrawHandle(painter, edge.middle);
    painter->setPen(Qt::black);
}

// --- boxes

TAnnotationRect::TAnnotationRect(int top, int left, int bottom, int right, const FRGBColor *color)
    : TAnnotation(Code("anbx"), color)
{
    bounds.setCoords(left, top, right, bottom);
}

TObject *TAnnotationRect::Clone()
{
    return new TAnnotationRect(*this);
}

bool TAnnotationRect::HitTestHandle(const QPoint &point)
{
    const std::vector<DPoint> corners = CornersOf(ScreenRect());
    return std::any_of(corners.begin(), corners.end(),
                       [&](const DPoint &corner) { return IsOnHandle(point, corner); });
}

bool TAnnotationRect::HitTest(const QPoint &point)
{
    dragMode = kNone;
    return HitTestHandle(point) && Hold(kMove, point);
}

void TAnnotationRect::Draw(QPainter *painter)
{
    const QRect rect = ScreenRect();
    painter->setBrush(Qt::NoBrush);
    FrameRectColor(painter, rect, color, 0);
    if (filled)
        FillRect(painter, rect, color);
    if (selected)
        for (const DPoint &corner : CornersOf(rect))
            DrawHandle(painter, corner, kBlack);
    painter->setPen(Qt::black);
}
