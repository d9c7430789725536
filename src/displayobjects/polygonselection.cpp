/*
 * Implements a polygon that is built click by click and then reshaped or moved. The vertices, in
 * image coordinates, are what counts; the outline, the surrounding imageRect and the screen bounds
 * are derived from them. After a vertex changes, VerticesChanged derives all three. A move goes
 * the other way: imageRect is shifted first, and SyncScreenRect lets the vertices follow.
 */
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

/// The first side of an outline that passes a point, −1 none.
int SideAt(const QPolygonF &outline, const QPointF &point)
{
    // Side i runs from point i to i + 1. A complete outline repeats its first point at the end, so
    // the closing side is tested too.
    for (int i = 0; i + 1 < outline.size(); ++i)
        if (IsPointNearSegment(DPoint(point), DPoint(outline[i]), DPoint(outline[i + 1])))
            return i;
    return -1;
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
    // The base has already copied complete, so the outline closes if that of the source did.
    BuildOutline();
}

TObject *TPolygonSelection::Clone()
{
    return new TPolygonSelection(*this);
}

// --- vertices

void TPolygonSelection::AppendVertex(const DPoint &imagePoint)
{
    vertices.Append(new FPoint{imagePoint.x, imagePoint.y});
    VerticesChanged();
}

void TPolygonSelection::BuildOutline()
{
    imageOutline.clear();
    for (const auto &vertex : vertices.Items())
        imageOutline.append({vertex->x, vertex->y});
    if (complete && !imageOutline.isEmpty())
        imageOutline.append(imageOutline.first());
}

void TPolygonSelection::VerticesChanged()
{
    BuildOutline();
    const QRectF frame = imageOutline.boundingRect();
    imageRect = {frame.top(), frame.left(), frame.bottom(), frame.right()};
    SyncScreenRect();
}

void TPolygonSelection::SyncScreenRect()
{
    const QRectF frame = imageOutline.boundingRect();
    // The vertices are shifted by whatever the corner of imageRect is ahead of them: moved from 10
    // to 15, it gives dx = 5. Straight after VerticesChanged has set the rectangle, both steps are
    // 0. Only the top left corner counts, so a change of size alone does not scale the polygon.
    const double dx = imageRect.left - frame.left(), dy = imageRect.top - frame.top();
    for (const auto &vertex : vertices.Items()) {
        vertex->x += dx;
        vertex->y += dy;
    }
    BuildOutline();
    bounds = ScreenRect().toRect();
}

void TPolygonSelection::Complete(bool isComplete, bool)
{
    // Passing false keeps the base from squaring the surrounding rectangle. The flag must be set
    // before VerticesChanged, which adds the closing point by it.
    TSelection::Complete(isComplete, false);
    VerticesChanged();
}

void TPolygonSelection::AddVertex(const QPoint &point)
{
    if (complete)
        return;
    TakeLimits();
    // A click within about 5.5 screen pixels of the first vertex closes the polygon: a step of (5,
    // 2) gives 29 and closes, (5, 3) gives 34 and adds a vertex. The constructor has put in the
    // first vertex, so first() has something to return.
    const QPointF step = Outline().first() - point;
    if (QPointF::dotProduct(step, step) < kClosingDistance2)
        Complete(true, false);
    else
        AppendVertex(Limited(point));
}

void TPolygonSelection::InsertVertex(const QPoint &point)
{
    const int side = SideAt(Outline(), point);
    if (side < 0)
        return;
    const DPoint place = OnImage(point);
    // Side i starts at vertex i, so the new vertex follows that one; on the closing side it comes
    // last.
    vertices.InsertAfter(side, new FPoint{place.x, place.y});
    selected = true;
    dragMode = kMove;
    activeVertex = side;
    VerticesChanged();
}

// --- hit tests and drags

bool TPolygonSelection::PickHandle(const QPointF &point)
{
    SyncScreenRect();
    TakeLimits();
    anchor = OnImage(point);
    activeVertex = -1;
    dragMode = kNone;

    const QPolygonF outline = Outline();
    // Counts vertices, not outline points, to pass over the repeated first one. Where boxes
    // overlap, the last vertex wins.
    for (int i = 0; i < vertices.Count(); ++i)
        if (RectContainsDPoint(DPoint(point), BoxAround(outline[i])))
            activeVertex = i;
    // Here kTopLeft stands for whichever vertex is active; TSelection::MouseMove sends that mode
    // to DragCorner.
    if (activeVertex >= 0)
        dragMode = kTopLeft;
    else if (SideAt(outline, point) >= 0 || (selected && outline.containsPoint(point, Qt::OddEvenFill)))
        dragMode = kMove;
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TPolygonSelection::Contains(const QPointF &point, bool onScreen)
{
    // By the even-odd rule, an area that a self-crossing outline encloses twice is outside.
    const DPoint place = onScreen ? OnImage(point) : DPoint(point) + PixelMiddle;
    return imageOutline.containsPoint(place.ToPointF(), Qt::OddEvenFill);
}

void TPolygonSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers)
{
    FPoint *vertex = vertices.ItemAt(activeVertex);
    if (!vertex)
        return;
    const DPoint place = Limited(point);
    *vertex = {place.x, place.y};
    VerticesChanged();
}

void TPolygonSelection::MoveBy(int dx, int dy)
{
    TakeLimits();
    // The step is given in screen pixels. Subtracting the mapped origin leaves only the scale, so
    // 10 pixels at zoom 2 are 5 in the image.
    const DPoint step = OnImage(QPointF(dx, dy)) - OnImage(QPointF(0, 0));
    DRect place = imageRect;
    OffsetDRect(place, step.x, step.y);
    MoveInside(place);
    ShowInfo();
}

void TPolygonSelection::DrawHandles(QPainter *painter)
{
    for (const QPointF &vertex : Outline())
        FillRect16(painter, BoxAround(vertex), handleColor);
}
