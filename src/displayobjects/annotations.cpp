/*
 * Draws lines, arrows, circles, ovals and boxes over an image and lets the mouse drag them. Shapes
 * are kept in image pixels and converted to the screen for drawing and for tests against handles.
 * A press runs HitTest, which selects the shape and, through Hold, notes what was caught in
 * dragMode and where in anchor; MouseMove then either moves the whole or calls DragHandle. Lines
 * hold their two ends and derive bounds from them, so PlaceBounds must follow each change of an
 * end. The other shapes consist of their bounds alone.
 */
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

/// A position within one span, carried over to another.
double CarriedOver(double value, double from, double to, double newFrom, double newTo)
{
    // 15 within 10 to 20 becomes 150 within 100 to 200. A span without length has no inside to
    // measure and would divide by zero, so its values go to the middle of the new one.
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
    // Without a colour the one the object already has stays.
    if (color)
        this->color = *color;
}

/// None without width or height.
std::vector<TAnnotation::THandle> TAnnotation::HandlesAt(std::initializer_list<TSide> sides) const
{
    if (bounds.width() < 2 || bounds.height() < 2) // both corners belong to the bounds
        return {};
    const DPoint first(bounds.topLeft()), last(bounds.bottomRight());
    // Sides are given from -1 to 1 around the middle: with edges at 10 and 20 the middle is 15 and
    // the half 5, so -1 means 10, 0 means 15 and 1 means 20.
    const DPoint middle = 0.5 * (first + last), half = 0.5 * (last - first);
    const TMapping mapping = Mapping();
    std::vector<THandle> handles;
    for (const auto &[mode, x, y] : sides)
        handles.push_back({mode, mapping.ToScreen(middle + DPoint(x * half.x, y * half.y))});
    return handles;
}

std::vector<TAnnotation::THandle> TAnnotation::EdgeHandles() const
{
    return HandlesAt({{kTop, 0, -1}, {kLeft, -1, 0}, {kBottom, 0, 1}, {kRight, 1, 0}});
}

std::vector<TAnnotation::THandle> TAnnotation::CornerHandles() const
{
    // All corners carry kMove: whoever pulls at one shifts the shape and doesn't resize it.
    return HandlesAt({{kMove, -1, -1}, {kMove, 1, -1}, {kMove, 1, 1}, {kMove, -1, 1}});
}

bool TAnnotation::HoldHandle(const std::vector<THandle> &handles, const QPoint &point)
{
    // The first handle in the list wins where several overlap.
    const auto hit = std::find_if(handles.begin(), handles.end(), [&](const THandle &handle) {
        return IsOnHandle(point, handle.place);
    });
    return hit != handles.end() && Hold(hit->mode, point);
}

void TAnnotation::DrawShape(QPainter *painter, TDrawBetween *draw, double width)
{
    painter->setPen(QPen(RGBToColor(color), width));
    painter->setBrush(filled ? QBrush(RGBToColor(color)) : QBrush());
    draw(painter, DPoint(bounds.topLeft()), DPoint(bounds.bottomRight()), Mapping());
    // The painter goes on to others, so it gets no brush and a black pen here.
    painter->setBrush(Qt::NoBrush);
    painter->setPen(Qt::black);
}

void TAnnotation::DrawHandles(QPainter *painter, const std::vector<THandle> &handles, const FRGBColor &color)
{
    if (selected)
        for (const THandle &handle : handles)
            DrawHandle(painter, handle.place, color);
}

// --- drags

bool TAnnotation::Hold(int mode, const QPoint &point)
{
    // The anchor is kept in image pixels, as MouseMove compares it with a place in the image. The
    // result is always true, so that hit tests can end with this call.
    dragMode = mode;
    anchor = DPoint(point);
    ScreenToImage(anchor);
    return true;
}

bool TAnnotation::MousePress(QMouseEvent *event, int)
{
    // An assignment, not a comparison: a press that misses also takes the selection away. HitTest
    // sets dragMode along the way.
    return selected = HitTest(event->pos());
}

bool TAnnotation::MouseMove(QMouseEvent *event, int)
{
    if (!selected || dragMode == kNone)
        return false;
    // The shape stays within reach of the mouse.
    const TMapping mapping = Mapping();
    const DPoint place = NearestWithin(PictureRect(widget), mapping.ToImage(DPoint(event->localPos())), mapping);
    if (dragMode == kMove) {
        const QPoint step(RoundToInt(place.x - anchor.x), RoundToInt(place.y - anchor.y));
        MoveBy(step.x(), step.y());
        // Goes on by the rounded step, not to the mouse, so that fractions add up. From 10 to 10.4
        // the step is 0 and the anchor stays at 10; at 10.8 the step is 1 and the anchor 11.
        // Otherwise a slow drag would never move anything.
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

// The margin gives flat lines a box too: ends at (10, 20) and (30, 20) give 6, 16, 34, 24. When
// both ends coincide, hasExtent is false and the former bounds stay.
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

// The reverse of PlaceBounds: takes the margin off the new box and carries both ends over into it.
// With x1 = 30, x2 = 10 and a box from 20 to 60 they become 60 and 20, so the line keeps its
// direction.
void TAnnotationLine::SetBounds(const QRect &rect)
{
    // With braces std::minmax returns copies. References would change under the loops below as
    // soon as the first end is moved.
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
    // The start is asked first, so it is the end that is caught where both handles overlap.
    if (IsOnHandle(point, ScreenStart()))
        return Hold(kStartPoint, point);
    return IsOnHandle(point, ScreenEnd()) && Hold(kEndPoint, point);
}

bool TAnnotationLine::HitTest(const QPoint &point)
{
    // Cleared first, so that a miss leaves no mode of an earlier drag behind. The ends go before
    // the shaft, which also passes near them and would turn each drag of an end into a move.
    dragMode = kNone;
    return HitTestHandle(point)
           || (IsPointNearSegment(DPoint(point), ScreenStart(), ScreenEnd()) && Hold(kMove, point));
}

void TAnnotationLine::DragHandle(const DPoint &place)
{
    (dragMode == kStartPoint ? x1 : x2) = place.x;
    (dragMode == kStartPoint ? y1 : y2) = place.y;
    // The ends keep their fractions; only the bounds are whole numbers.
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
    // Measured in the image, so zooming in doesn't give a short arrow its head. The shaft is drawn
    // all the same.
    if (std::hypot(x2 - x1, y2 - y1) < kShortestArrow)
        return;
    // A selected arrow shows it by green heads, while the shaft keeps its colour.
    const FRGBColor &headColor = selected ? kGreen : color;
    if (atStart)
        DrawArrowHead(painter, end, start, headColor, lineWidth);
    if (atEnd)
        DrawArrowHead(painter, start, end, headColor, lineWidth);
}

TAnnotationArrow::TAnnotationArrow(int x1, int y1, int x2, int y2, const FRGBColor *color)
    : TAnnotationLine(x1, y1, x2, y2, color)
{
    // The constructor of the line has put its own subtype there, so this must come after it.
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
    // Both edges belong to a QRect: x = 50 and radius 10 give 40 to 60, which is 21 pixels wide
    // with its centre at 50.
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
    // Only the ring can be caught, not the inside. The distance from it is in image pixels and
    // becomes screen pixels through the zoom: half a pixel at zoom 4 is 2 and hits, a whole one is
    // 4 and misses.
    return std::abs(Length(place - centre) - radius) * GetZoom() <= kRingReach && Hold(kMove, point);
}

void TAnnotationCircle::Draw(QPainter *painter)
{
    DrawShape(painter, DrawEllipse);
    DrawHandles(painter, EdgeHandles(), kBlack);
}

TFilledAnnotationCircle::TFilledAnnotationCircle(int x, int y, int radius, const FRGBColor *color)
    : TAnnotationCircle(x, y, radius, color)
{
    filled = true;
    // Taken from the member, as the parameter may be null.
    fillColor = this->color;
}

TObject *TFilledAnnotationCircle::Clone()
{
    return new TFilledAnnotationCircle(*this);
}

void TFilledAnnotationCircle::Draw(QPainter *painter)
{
    DrawShape(painter, DrawEllipse);
}

// --- ovals

TAnnotationOval::TAnnotationOval(int top, int left, int bottom, int right, const FRGBColor *color)
    : TAnnotation(Code("anov"), color)
{
    // The parameters begin with top, while setCoords wants left first.
    bounds.setCoords(left, top, right, bottom);
}

TObject *TAnnotationOval::Clone()
{
    return new TAnnotationOval(*this);
}

bool TAnnotationOval::HitTestHandle(const QPoint &point)
{
    // An oval is caught at the middles of its four edges alone. Each has a mode of its own, which
    // DragHandle uses to tell which edge follows the mouse.
    return HoldHandle(EdgeHandles(), point);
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
    // Stops one pixel short of the opposite edge: with the bottom at 20, a drag to 25 sets the top
    // to 19. Height and width thus stay at 2 or more, below which HandlesAt gives no handles and
    // the oval couldn't be caught again.
    case kTop: bounds.setTop(std::min(y, bounds.bottom() - 1)); break;
    case kLeft: bounds.setLeft(std::min(x, bounds.right() - 1)); break;
    case kBottom: bounds.setBottom(std::max(y, bounds.top() + 1)); break;
    case kRight: bounds.setRight(std::max(x, bounds.left() + 1)); break;
    }
}

void TAnnotationOval::Draw(QPainter *painter)
{
    DrawShape(painter, DrawEllipse, 2);
    DrawHandles(painter, EdgeHandles(), kGreen);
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
    // Corner handles only ever start a move, so dragging a box shifts it and leaves its size.
    return HoldHandle(CornerHandles(), point);
}

bool TAnnotationRect::HitTest(const QPoint &point)
{
    dragMode = kNone;
    return HitTestHandle(point);
}

void TAnnotationRect::Draw(QPainter *painter)
{
    DrawShape(painter, DrawBox);
    DrawHandles(painter, CornerHandles(), kBlack);
}
