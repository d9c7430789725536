/*
 * Implements the rectangular selection: its geometry, hit tests, mouse drags, drawing and info
 * text, and how a view sets one. The imageRect, in image coordinates, is what counts; handle boxes
 * and bounds are on the screen and derived from it by SyncScreenRect, which has to follow each
 * change. A drag starts with PickHandle or the constructor, which choose dragMode and the anchor.
 * MouseMove then passes events to DragCorner, DragEdge or DragMove by that mode, and MouseRelease
 * rounds plain rectangles to whole pixels. The limits are a stored copy of the picture's
 * rectangle, taken again before they are needed.
 */
#include "displayobjects/selection.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"
#include "documents/curves.h"
#include "documents/image.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

/// How far handles reach and how wide the band along an outline is.
constexpr int kReach = 4;

enum TConstraint { kFree, kSquare, kCentred, kCentredSquare, kPowerOfTwoSquare };

/// The eight handles in their order: what a drag does, and on which side they lie. The
/// opposite handle stays where it is.
struct THandle {
    // Both x and y are -1, 0 or 1, seen from the middle; HandlePlace multiplies them by half the
    // size.
    TDragMode mode;
    int x, y;
    int opposite;
};
// Opposite entries have x and y negated, as 1 with (1, -1) and 2 with (-1, 1). The row number is
// also the index into handles, so a new order needs new opposite numbers.
constexpr THandle kHandles[8] = {
    {kTopLeft, -1, -1, 3}, {kTopRight, 1, -1, 2}, {kBottomLeft, -1, 1, 1}, {kBottomRight, 1, 1, 0},
    {kTop, 0, -1, 6},      {kLeft, -1, 0, 7},     {kBottom, 0, 1, 4},      {kRight, 1, 0, 5},
};

DPoint Middle(const DRect &rect)
{
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

DRect RectBetween(const DPoint &a, const DPoint &b)
{
    // A DRect takes top, left, bottom, right, so y comes first.
    return {std::min(a.y, b.y), std::min(a.x, b.x), std::max(a.y, b.y), std::max(a.x, b.x)};
}

/// Moves a rectangle that leaves the limits back, without changing its size.
void PushInside(DRect &rect, const DRect &limits)
{
    // With limits from 0 to 100, a span from -5 to 15 becomes 0 to 20. The right and bottom are
    // handled last, so a rectangle larger than the limits ends flush with those.
    OffsetDRect(rect, std::max(0.0, limits.left - rect.left), std::max(0.0, limits.top - rect.top));
    OffsetDRect(rect, std::min(0.0, limits.right - rect.right), std::min(0.0, limits.bottom - rect.bottom));
}

/// Gives a span the given end and its mirror image about the centre, unless one of
/// them would leave the limits.
void MirrorSpan(double &low, double &high, double centre, double end, double least, double greatest)
{
    // About centre 50, an end at 70 gives 30 to 70. With limits from 0 to 100, an end at 110 would
    // need -10 to 110, so the span stays as it was.
    const double half = std::abs(end - centre);
    if (centre - half < least || centre + half > greatest)
        return;
    low = centre - half;
    high = centre + half;
}

/// A square about the centre with the longer side of the rectangle, or what fits
/// into the limits.
DRect CentredSquare(const DRect &rect, const DPoint &centre, const DRect &limits)
{
    // A rectangle of 40 by 20 gives half = 20, but only 15 if the centre is 15 from the nearest
    // limit.
    const double half = std::min({std::max(rect.Width(), rect.Height()) / 2, centre.x - limits.left,
                                  limits.right - centre.x, centre.y - limits.top,
                                  limits.bottom - centre.y});
    return {centre.y - half, centre.x - half, centre.y + half, centre.x + half};
}

} // namespace

TSelection::TSelection(const QPoint &point, TView *view)
    : TObject(view), selectedColor(StandardColors[2]), plainColor(StandardColors[2]),
      handleColor(StandardColors[3])
{
    typeTag = Code("tsel");
    CreateInfo("Selection");
    // Limited reads the limits, so they must be there before the anchor is set.
    TakeLimits();
    // A press beside the picture begins at its edge.
    anchor = Limited(point);
    TakeRect(RectBetween(anchor, anchor));
    // The rectangle is still empty; the next mouse move pulls its corner away from the anchor.
    dragMode = kBottomRight;
}

TSelection::TSelection(const IRect &rect, TView *view) : TSelection(QPoint(), view)
{
    // Replaces the empty rectangle of the other constructor. Nothing is being dragged, hence
    // kNone, and the rectangle is taken as given, without a look at the limits.
    TakeRect(DRect(rect));
    dragMode = kNone;
    complete = hasExtent = true;
}

TSelection::TSelection(const TSelection &source)
    : TObject(source), imageRect(source.imageRect), limits(source.limits), handles(source.handles),
      selectedColor(source.selectedColor), plainColor(source.plainColor),
      handleColor(source.handleColor), lineWidth(source.lineWidth), complete(source.complete)
{
    hasExtent = source.hasExtent;
    CreateInfo("Selection");
}

TObject *TSelection::Clone()
{
    return new TSelection(*this);
}

void TSelection::Complete(bool isComplete, bool square)
{
    complete = isComplete;
    // Going back to incomplete clears the flag and leaves the rectangle alone.
    if (!isComplete)
        return;
    selected = hasExtent = true;
    if (square) {
        // The shorter side counts, rounded and at least 1: 40.6 by 29.7 becomes 30 by 30 from the
        // same top left corner.
        const int side = std::max(1, std::min(RoundToInt(imageRect.Width()), RoundToInt(imageRect.Height())));
        imageRect.right = imageRect.left + side;
        imageRect.bottom = imageRect.top + side;
        PushInside(imageRect, limits); // whole pixels may be more than was dragged
    }
    SyncScreenRect();
}

// --- geometry

void TSelection::TakeLimits()
{
    limits = PictureRect(widget);
}

void TSelection::TakeRect(const DRect &rect)
{
    imageRect = rect;
    SyncScreenRect();
}

DPoint TSelection::OnImage(const QPointF &screenPoint) const
{
    return Mapping().ToImage(DPoint(screenPoint));
}

DPoint TSelection::Limited(const QPointF &screenPoint) const
{
    const DPoint point = OnImage(screenPoint);
    return {std::max(limits.left, std::min(point.x, limits.right)),
            std::max(limits.top, std::min(point.y, limits.bottom))};
}

/// The picture. An oval that was sized over its border stays there, but goes no further out.
DRect TSelection::Room() const
{
    // With the left edge at -3.5 the room begins at -4, so the rectangle can come back in but not
    // go further out. Once it is inside, the room is the picture again.
    return {std::min(limits.top, std::floor(imageRect.top)), std::min(limits.left, std::floor(imageRect.left)),
            std::max(limits.bottom, std::ceil(imageRect.bottom)), std::max(limits.right, std::ceil(imageRect.right))};
}

void TSelection::MoveInside(DRect place)
{
    PushInside(place, Room());
    // Only the shift is taken over, so the size stays exactly as it was.
    OffsetDRect(imageRect, place.left - imageRect.left, place.top - imageRect.top);
    SyncScreenRect();
}

bool TSelection::IsEmpty() const
{
    const IRect pixels = imageRect.ToIRect();
    return pixels.Width() == 0 || pixels.Height() == 0;
}

QPoint TSelection::PixelUnderMiddle() const
{
    const DPoint middle = Middle(imageRect);
    // Floor and not a plain cast, which would turn -0.5 into pixel 0 instead of -1.
    return {int(std::floor(middle.x)), int(std::floor(middle.y))};
}

QPolygonF TSelection::ImageOutline() const
{
    const auto [top, left, bottom, right] = imageRect;
    // The first corner is repeated, since drawPolyline does not close a line by itself.
    return QVector<QPointF>{{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
}

QPolygonF TSelection::Outline() const
{
    const TMapping mapping = Mapping();
    QPolygonF outline = ImageOutline();
    for (QPointF &point : outline)
        point = mapping.ToScreen(DPoint(point)).ToPointF();
    return outline;
}

/// The rectangle with so many pixels of the screen around it.
DRect TSelection::Grown(double reach) const
{
    const DPoint zoom = Mapping().zoom;
    DRect rect = imageRect;
    // A negative inset enlarges. At zoom 2, a reach of 4 adds 2 image pixels on each side, and a
    // negative reach takes them away.
    InsetDRect(rect, -reach / zoom.x, -reach / zoom.y);
    return rect;
}

DPoint TSelection::HandleSide(int index)
{
    return DPoint(kHandles[index].x, kHandles[index].y);
}

int TSelection::HandleMode(int index)
{
    return kHandles[index].mode;
}

int TSelection::OppositeHandle(int index)
{
    return kHandles[index].opposite;
}

int TSelection::HandleAt(const QPointF &screenPoint) const
{
    // The first hit wins, so on a small rectangle whose boxes overlap the corners, 0 to 3, come
    // before the edges.
    const auto hit = std::find_if(handles.begin(), handles.end(), [&](const IRect &box) {
        return RectContainsDPoint(DPoint(screenPoint), box);
    });
    return hit == handles.end() ? -1 : int(hit - handles.begin());
}

DPoint TSelection::HandlePlace(int index) const
{
    const DPoint side = HandleSide(index), centre = Middle(imageRect);
    // From 10 with width 40 the middle is 30; side -1 gives 10, 0 gives 30 and 1 gives 50.
    return {centre.x + side.x * imageRect.Width() / 2, centre.y + side.y * imageRect.Height() / 2};
}

void TSelection::SyncScreenRect()
{
    // The boxes depend on the zoom as well as on imageRect, which is why PickHandle and Draw call
    // this before they use them.
    const TMapping mapping = Mapping();
    for (int i = 0; i < 8; ++i) {
        const DPoint place = mapping.ToScreen(HandlePlace(i));
        handles[i] = {int(place.x - kReach), int(place.y - kReach), int(place.x + kReach), int(place.y + kReach)};
    }
    bounds = ScreenRect().toRect();
}

// --- hit tests

bool TSelection::PickHandle(const QPointF &point)
{
    SyncScreenRect();
    TakeLimits();
    anchor = OnImage(point);
    dragMode = kNone;
    if (const int handle = HandleAt(point); handle >= 0) {
        dragMode = HandleMode(handle);
        // A resize spans from the opposite handle, so grabbing the top left one puts the anchor at
        // the bottom right. For a move the anchor stays at the press.
        anchor = HandlePlace(OppositeHandle(handle));
    } else {
        // The band along the outline is 8 screen pixels wide, 4 to either side. The inside catches
        // a press only if the selection was selected before.
        const bool onOutline = DRectContainsDPoint(anchor, Grown(kReach))
                               && !DRectContainsDPoint(anchor, Grown(-kReach));
        if (onOutline || (selected && DRectContainsDPoint(anchor, imageRect)))
            dragMode = kMove;
    }
    // A hit selects, but a miss does not deselect.
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TSelection::Contains(const QPointF &point, bool onScreen)
{
    // On the screen the margin is 4 screen pixels. Otherwise it is 4 pixels of the image at any
    // zoom: a span from 10 to 50 is narrowed to 14 to 46.
    if (onScreen)
        return DRectContainsDPoint(OnImage(point), Grown(-kReach));
    DRect rect = imageRect;
    InsetDRect(rect, kReach, kReach);
    return DRectContainsDPoint(DPoint(point), rect);
}

// --- drags

void TSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    const bool shift = modifiers & Qt::ShiftModifier, alt = modifiers & Qt::AltModifier;
    // Alt alone means a power of two for plain rectangles and a fixed centre for other types. The
    // mode is stored, since DragEdge reads it too.
    const int withAlt = typeTag == Code("tsel") ? kPowerOfTwoSquare : kCentred;
    constraintMode = shift ? (alt ? kCentredSquare : kSquare) : alt ? withAlt : kFree;

    const DPoint place = OnImage(point), corner = Limited(point), centre = Middle(imageRect);
    DRect rect = imageRect;
    switch (constraintMode) {
    case kSquare: {
        // The square stands still while the pointer is beside the picture.
        if (!DRectContainsDPoint(place, limits))
            return;
        // The shorter distance is the side, and copysign keeps the direction of the drag: from
        // anchor (10, 10) to (40, 30) the side is 20 and the far corner (30, 30).
        const double side = std::min(std::abs(corner.x - anchor.x), std::abs(corner.y - anchor.y));
        rect = RectBetween(anchor, {anchor.x + std::copysign(side, corner.x - anchor.x),
                                    anchor.y + std::copysign(side, corner.y - anchor.y)});
        break;
    }
    case kCentred:
    case kCentredSquare:
        // These take the pointer's place without clamping, because MirrorSpan itself refuses what
        // would leave the limits. Each axis is decided alone, so one can stop while the other goes
        // on.
        MirrorSpan(rect.left, rect.right, centre.x, place.x, limits.left, limits.right);
        MirrorSpan(rect.top, rect.bottom, centre.y, place.y, limits.top, limits.bottom);
        if (constraintMode == kCentredSquare)
            rect = CentredSquare(rect, centre, limits);
        break;
    case kPowerOfTwoSquare:
        rect = PowerOfTwoRect(RectBetween(anchor, corner), corner);
        break;
    default:
        rect = RectBetween(anchor, corner);
    }
    TakeRect(rect);
}

/// The square whose side is the power of two nearest to the longer side of the dragged
/// rectangle; that rectangle itself where the square would leave the picture. The square
/// of a whole picture is the picture.
DRect TSelection::PowerOfTwoRect(const DRect &dragged, const DPoint &point) const
{
    // At least 1, so that the logarithm of an empty drag is 0 and the side 1.
    const double longer = std::max({1.0, dragged.Width(), dragged.Height()});
    // Rounding the exponent puts the border between 64 and 128 near 90.5: a length of 90 has log2
    // of about 6.49 and gives 64, while 100 has 6.64 and gives 128.
    const double side = std::exp2(RoundToInt(std::log2(longer)));
    const IRect all = limits.ToIRect();
    // In a picture of 256 by 256, a drag of 200 rounds up to 256 and takes the whole picture,
    // wherever it began.
    if (side == all.Width() && side == all.Height())
        return DRect(all);

    // Whole pixels, so that a part cut out has the size of the square.
    const double left = point.x < anchor.x ? RoundToInt(dragged.right) - side : RoundToInt(dragged.left);
    // The side at the anchor stays and the square grows towards the pointer. From anchor y = 100
    // up to 40, the length 60 gives side 64, so the top is 36.
    const double top = point.y < anchor.y ? RoundToInt(dragged.bottom) - side : RoundToInt(dragged.top);
    const DRect square(top, left, top + side, left + side);
    const bool fits = left >= all.left && top >= all.top && square.right <= all.right
                      && square.bottom <= all.bottom;
    return fits ? square : dragged;
}

void TSelection::DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    const bool sideways = dragMode == kLeft || dragMode == kRight;
    const DPoint place = OnImage(point), edge = Limited(point), centre = Middle(imageRect);
    DRect rect = imageRect;
    // The mode of the last corner drag lasts, so an edge drag after a centred one is centred even
    // without Control.
    if ((modifiers & Qt::ControlModifier) || constraintMode == kCentred || constraintMode == kCentredSquare) {
        if (sideways)
            MirrorSpan(rect.left, rect.right, centre.x, place.x, limits.left, limits.right);
        else
            MirrorSpan(rect.top, rect.bottom, centre.y, place.y, limits.top, limits.bottom);
    } else if (sideways) {
        // Sorting the two lets the edge be pulled past the anchor: anchor 50 and edge 30 give 30
        // to 50. The other axis is left alone.
        std::tie(rect.left, rect.right) = std::minmax(anchor.x, edge.x);
    } else {
        std::tie(rect.top, rect.bottom) = std::minmax(anchor.y, edge.y);
    }
    TakeRect(rect);
}

void TSelection::DragMove(const QPointF &point)
{
    const DPoint place = OnImage(point), step = place - anchor;
    DRect rect = imageRect;
    OffsetDRect(rect, step.x, step.y);
    MoveInside(rect);
    // The anchor follows the pointer even when the limits have stopped the rectangle, so it moves
    // back as soon as the pointer turns round.
    anchor = place;
}

void TSelection::MoveBy(int dx, int dy)
{
    // Here dx and dy are image pixels, whatever the zoom.
    TakeLimits();
    DRect place = imageRect;
    OffsetDRect(place, dx, dy);
    MoveInside(place);
    ShowInfo();
}

// --- input

bool TSelection::MousePress(QMouseEvent *, int)
{
    selected = true;
    TakeLimits();
    // The drag mode is left alone, since PickHandle or the constructor has chosen it by now.
    dragging = changed = false;
    return true;
}

bool TSelection::MouseMove(QMouseEvent *event, int)
{
    dragging = true;
    switch (dragMode) {
    case kNone:
        break;
    case kMove:
        DragMove(event->localPos());
        break;
    case kTopLeft:
    case kTopRight:
    case kBottomRight:
    case kBottomLeft:
        DragCorner(event->localPos(), event->modifiers());
        break;
    // What remains are the four edges.
    default:
        DragEdge(event->localPos(), event->modifiers());
    }
    changed |= dragMode != kNone;
    if (!selected)
        ShowInfo();
    return true;
}

void TSelection::MouseRelease(QMouseEvent *, int)
{
    dragging = false;
    if (typeTag == Code("tsel"))
        EndOnPixels();
}

/// Whole pixels, so that what is cut out has the size that was told, and squares stay squares.
void TSelection::EndOnPixels()
{
    if (widget && widget->IsGraph())
        return;
    // Position and size are rounded, not both edges: 10.4 to 20.6 is 10.2 wide and becomes 10 to
    // 20, where rounding the edges would give 10 to 21. Graphs have returned before this and keep
    // their fractions.
    const double left = RoundToInt(imageRect.left), top = RoundToInt(imageRect.top);
    DRect place(top, left, top + std::max(1, RoundToInt(imageRect.Height())),
                left + std::max(1, RoundToInt(imageRect.Width())));
    // Rounding up can carry the rectangle over the border.
    PushInside(place, Room());
    TakeRect(place);
}

// --- drawing and texts

void TSelection::Draw(QPainter *painter)
{
    SyncScreenRect();
    painter->setPen(QPen(RGBToColor(selected ? selectedColor : plainColor), lineWidth));
    painter->setBrush(Qt::NoBrush);
    painter->drawPolyline(Outline());
    if (selected)
        DrawHandles(painter);
    painter->setPen(Qt::black);
}

/// Those of a rectangle would hide its corners while they are dragged.
void TSelection::DrawHandles(QPainter *painter)
{
    if (dragging && typeTag == Code("tsel"))
        return;
    for (const IRect &box : handles)
        FillRect16(painter, box, handleColor);
}

void TSelection::ShowInfo()
{
    ShowInfoOfObject(this);
}

QString TSelection::GetInfoText()
{
    if (const TImage *const image = widget && widget->IsGraph() ? widget->ShownImage() : nullptr) {
        const int curve = widget->ActiveCurve();
        const IRect samples = SamplesWithin(*image, curve, imageRect.left, imageRect.right);
        // Must come before the text below, where right - 1 is the last sample and an empty range
        // has none. Samples from 3 up to but not including 8 are 5, from 3 to 7.
        if (samples.Width() == 0)
            return "Selection:\n0 samples";
        return QString("Selection:\n%1 samples\nfrom %2\nto %3")
            .arg(samples.Width())
            .arg(PlaceOfSample(*image, curve, samples.left))
            .arg(PlaceOfSample(*image, curve, samples.right - 1));
    }
    return QString::asprintf("Selection: \nW=%d H=%d\nRect(T,L,B,R):\n%d,%d,%d,%d",
                             RoundToInt(imageRect.Width()), RoundToInt(imageRect.Height()),
                             RoundToInt(imageRect.top), RoundToInt(imageRect.left),
                             RoundToInt(imageRect.bottom), RoundToInt(imageRect.right));
}

// --- that of a view

void TView::SetSelectionRect(const IRect &rect)
{
    TImage *const image = ShownImage();
    if (!image)
        return;
    const IRect inside(std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, image->width),
                       std::min(rect.bottom, image->height));
    TSelection *const selection = CurrentSelection();
    // A plain rectangle is reused and keeps its colours; a selection of another type is replaced
    // by a new one.
    if (selection && selection->GetType() == Code("tsel")) {
        selection->imageRect = DRect(inside);
        // The rectangle was written directly, so handles and bounds have to be brought up to date
        // here.
        selection->SyncScreenRect();
    } else {
        SetSelection(new TSelection(inside, this));
    }
    Widget()->update();
    image->ShowSoon(); // a linked transform is that of the selection
}
