#include "displayobjects/selection.h"

#include "core/numbers.h"
#include "core/paint.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int kReach = 4;
constexpr double kClosingDistance2 = 30; // squared screen pixels

IRect BoxAround(const QPointF &point)
{
    return {RoundToInt(point.x() - kReach), RoundToInt(point.y() - kReach),
            RoundToInt(point.x() + kReach), RoundToInt(point.y() + kReach)};
}

} // namespace

TPolygonSelection::TPolygonSelection(const QPoint &point, TView *view) : TSelection(point, view)
{
    typeTag = Code("psel");
    AppendVertex(anchor);
}

TPolygonSelection::TPolygonSelection(const TPolygonSelection &source) : TSelection(source)
{
    for (const auto &vertex : source.vertices.Items())
        vertices.Append(new FPoint(*vertex));
    RebuildOutlines();
}

TObject *TPolygonSelection::Clone()
{
    return new TPolygonSelection(*this);
}

// --- vertices

void TPolygonSelection::AppendVertex(DPoint screenPoint)
{
    ScreenToImage(screenPoint);
    vertices.Append(new FPoint{screenPoint.x, screenPoint.y});
    VerticesChanged();
}

/// Closed, when the polygon is complete, by its first vertex again.
void TPolygonSelection::RebuildOutlines()
{
    imageOutline.clear();
    for (const auto &vertex : vertices.Items())
        imageOutline.append({vertex->x, vertex->y});
    if (complete && !imageOutline.isEmpty())
        imageOutline.append(imageOutline.first());
    screenOutline = imageOutline;
    for (QPointF &point : screenOutline)
        ImageToScreen(point);
    bounds = screenOutline.boundingRect().toRect();
}

void TPolygonSelection::VerticesChanged()
{
    RebuildOutlines();
    const QRectF frame = imageOutline.boundingRect();
    imageRect = {frame.top(), frame.left(), frame.bottom(), frame.right()};
    SyncScreenRect();
}

void TPolygonSelection::PlaceVertices()
{
    if (vertices.Count() == 0)
        return;
    const QRectF frame = imageOutline.boundingRect();
    const double dx = imageRect.left - frame.left(), dy = imageRect.top - frame.top();
    for (const auto &vertex : vertices.Items()) {
        vertex->x += dx;
        vertex->y += dy;
    }
    RebuildOutlines();
}

void TPolygonSelection::UpdateHandles()
{
    PlaceVertices();
}

void TPolygonSelection::Complete(bool isComplete, bool)
{
    TSelection::Complete(isComplete, false);
    VerticesChanged();
}

void TPolygonSelection::AddVertex(const QPoint &point)
{
    if (complete)
        return;
    GetDragLimits();
    SyncScreenRect();
    const QPointF step = screenOutline.first() - point;
    if (QPointF::dotProduct(step, step) < kClosingDistance2)
        Complete(true, false);
    else
        AppendVertex(Limited(point));
}

void TPolygonSelection::InsertVertex(const DPoint &point, bool onScreen)
{
    SyncScreenRect();
    DPoint place = point;
    if (!onScreen)
        ImageToScreen(place);
    for (int i = 0; i + 1 < screenOutline.size(); ++i) {
        if (!IsPointNearSegment(place, DPoint(screenOutline[i]), DPoint(screenOutline[i + 1])))
            continue;
        ScreenToImage(place);
        vertices.InsertAfter(i, new FPoint{place.x, place.y});
        selected = true;
        dragMode = kMove;
        activeVertex = i;
        VerticesChanged();
        return;
    }
}

// --- hit tests and drags

bool TPolygonSelection::PickHandle(const QPointF &point, bool onScreen)
{
    SyncScreenRect();
    GetDragLimits();
    QPointF place = point;
    if (!onScreen)
        ImageToScreen(place);
    anchor = DPoint(place);
    activeVertex = -1;
    dragMode = kNone;

    for (int i = 0; i < vertices.Count(); ++i)
        if (RectContainsDPoint(anchor, BoxAround(screenOutline[i])))
            activeVertex = i;
    if (activeVertex >= 0) {
        dragMode = kTopLeft;
    } else {
        bool onOutline = false;
        for (int i = 0; i + 1 < screenOutline.size() && !onOutline; ++i)
            onOutline = IsPointNearSegment(anchor, DPoint(screenOutline[i]), DPoint(screenOutline[i + 1]));
        if (onOutline || (selected && screenOutline.containsPoint(place, Qt::OddEvenFill)))
            dragMode = kMove;
    }
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TPolygonSelection::Contains(const QPointF &point, bool onScreen)
{
    QPointF place = point;
    if (onScreen)
        ScreenToImage(place);
    return imageOutline.containsPoint(place, Qt::OddEvenFill);
}

void TPolygonSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers)
{
    FPoint *vertex = vertices.ItemAt(activeVertex);
    if (!vertex)
        return;
    DPoint place = Limited(point);
    ScreenToImage(place);
    *vertex = {place.x, place.y};
    VerticesChanged();
}

void TPolygonSelection::MoveBy(int dx, int dy)
{
    GetDragLimits();
    SyncScreenRect();
    DRect place = screenRect;
    OffsetDRect(place, dx, dy);
    MoveInside(place);
    ShowSelectionInfo();
}

void TPolygonSelection::Draw(QPainter *painter)
{
    SyncScreenRect();
    painter->setPen(QPen(RGBToColor(selected ? selectedColor : plainColor), lineWidth));
    painter->setBrush(Qt::NoBrush);
    painter->drawPolyline(screenOutline);
    if (selected)
        for (const QPointF &vertex : screenOutline)
            FillRect16(painter, BoxAround(vertex), handleColor);
    painter->setPen(Qt::black);
}
