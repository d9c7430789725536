#include "displayobjects/selection.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"
#include "documents/image.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cmath>

namespace {

/// How far handles reach and how wide the band along an outline is.
constexpr int kReach = 4;

constexpr double kFarAway = 32767;

enum TConstraint { kFree, kSquare, kCentred, kCentredSquare, kPowerOfTwoSquare };

/// The eight handles in their order: what a drag does, and where in the rectangle
/// they lie. The opposite handle stays where it is.
struct THandle {
    TDragMode mode;
    double x, y;
    int opposite;
};
constexpr THandle kHandles[8] = {
    {kTopLeft, 0, 0, 3}, {kTopRight, 1, 0, 2}, {kBottomLeft, 0, 1, 1}, {kBottomRight, 1, 1, 0},
    {kTop, 0.5, 0, 6},   {kLeft, 0, 0.5, 7},   {kBottom, 0.5, 1, 4},   {kRight, 1, 0.5, 5},
};

/// Moves a rectangle that leaves the limits back, without changing its size.
void PushInside(DRect &rect, const DRect &limits)
{
    OffsetDRect(rect, std::max(0.0, limits.left - rect.left), std::max(0.0, limits.top - rect.top));
    OffsetDRect(rect, std::min(0.0, limits.right - rect.right), std::min(0.0, limits.bottom - rect.bottom));
}

/// Gives a span the given end and its mirror image about the centre, unless one of
/// them would leave the limits.
void MirrorSpan(double &low, double &high, double centre, double end, double least, double greatest)
{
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
    const double half = std::min({std::max(rect.Width(), rect.Height()) / 2, centre.x - limits.left,
                                  limits.right - centre.x, centre.y - limits.top,
                                  limits.bottom - centre.y});
    return {centre.y - half, centre.x - half, centre.y + half, centre.x + half};
}

} // namespace

TSelection::TSelection(const QPoint &point, TView *view, float angle)
    : TObject(view), angle(angle), shear(angle == 90 ? 0 : float(std::tan((90 - angle) / DegreesPerRadian))),
      selectedColor(StandardColors[2]), plainColor(StandardColors[2]), handleColor(StandardColors[3])
{
    typeTag = Code("tsel");
    CreateInfo("Selection");
    GetDragLimits();
    // A press beside the picture begins at its edge.
    anchor = Limited(point);
    TakeScreenRect({anchor.y, anchor.x, anchor.y, anchor.x});
    dragMode = kBottomRight;
}

TSelection::TSelection(const IRect &rect, TView *view, float angle)
    : TSelection(QPoint(), view, angle)
{
    imageRect = DRect(rect);
    SyncScreenRect();
    anchor = centre;
    dragMode = kNone;
    complete = hasExtent = true;
}

TSelection::TSelection(const TSelection &source)
    : TObject(source), imageRect(source.imageRect), screenRect(source.screenRect),
      centre(source.centre), handles(source.handles), angle(source.angle), shear(source.shear),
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
    if (!isComplete)
        return;
    selected = hasExtent = true;
    if (square) {
        const int side = std::max(1, std::min(RoundToInt(imageRect.Width()), RoundToInt(imageRect.Height())));
        imageRect.right = imageRect.left + side;
        imageRect.bottom = imageRect.top + side;
    }
    SyncScreenRect();
}

void TSelection::AddVertex(const QPoint &) {}

void TSelection::InsertVertex(const DPoint &, bool) {}

void TSelection::Offset(int dx, int dy)
{
    MoveBy(dx, dy);
}

// --- geometry

DRect TSelection::GetDragLimits()
{
    return limits = PictureRect(View());
}

void TSelection::SetLimitsToOwner()
{
    const TView *view = View();
    limits = view && view->Widget() ? DRect(IRect(0, 0, view->Widget()->width(), view->Widget()->height()))
                                    : DRect(-kFarAway, -kFarAway, kFarAway, kFarAway);
}

void TSelection::ImageRectToScreen(DRect &rect)
{
    ImageToScreen(rect);
}

void TSelection::SyncScreenRect()
{
    screenRect = imageRect;
    ImageRectToScreen(screenRect);
    centre = {(screenRect.left + screenRect.right) / 2, (screenRect.top + screenRect.bottom) / 2};
    UpdateHandles();
}

void TSelection::TakeScreenRect(const DRect &rect)
{
    imageRect = rect;
    ScreenToImage(imageRect);
    SyncScreenRect();
}

DPoint TSelection::Limited(const QPointF &point) const
{
    return {std::max(limits.left, std::min(point.x(), limits.right)),
            std::max(limits.top, std::min(point.y(), limits.bottom))};
}

/// The size in image pixels is kept exactly.
void TSelection::MoveInside(DRect screenPlace)
{
    PushInside(screenPlace, limits);
    ScreenToImage(screenPlace);
    OffsetDRect(imageRect, screenPlace.left - imageRect.left, screenPlace.top - imageRect.top);
    SyncScreenRect();
}

bool TSelection::IsEmpty() const
{
    const IRect pixels = imageRect.ToIRect();
    return pixels.Width() == 0 || pixels.Height() == 0;
}

/// The parallelogram, clockwise from the upper left corner.
QPolygon TSelection::Corners() const
{
    const IRect rect = screenRect.ToIRect();
    const int skew = RoundToInt(rect.Height() * double(shear));
    return QVector<QPoint>{{rect.left, rect.top},
                           {rect.right - skew, rect.top},
                           {rect.right, rect.bottom},
                           {rect.left + skew, rect.bottom}};
}

/// The rectangle of the parallelogram that has these two opposite corners.
DRect TSelection::RectBetween(const DPoint &a, const DPoint &b) const
{
    DRect rect(std::min(a.y, b.y), std::min(a.x, b.x), std::max(a.y, b.y), std::max(a.x, b.x));
    // The shear moves the upper right and the lower left corner inwards.
    if ((a.x <= b.x) != (a.y <= b.y))
        InsetDRect(rect, -shear * rect.Height(), 0);
    return rect;
}

void TSelection::SetHandle(int index, const DPoint &point)
{
    handles[index] = {int(point.x - kReach), int(point.y - kReach), int(point.x + kReach),
                      int(point.y + kReach)};
}

void TSelection::RemoveHandle(int index)
{
    handles[index] = {0, 0, -1, -1};
}

int TSelection::HandleMode(int index)
{
    return kHandles[index].mode;
}

int TSelection::OppositeHandle(int index)
{
    return kHandles[index].opposite;
}

DPoint TSelection::HandleCentre(int index) const
{
    const IRect &box = handles[index];
    return {(box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0};
}

int TSelection::HandleAt(const DPoint &point) const
{
    const auto hit = std::find_if(handles.begin(), handles.end(), [&](const IRect &box) {
        return RectContainsDPoint(point, box);
    });
    return hit == handles.end() ? -1 : int(hit - handles.begin());
}

/// Where a handle lies on the parallelogram.
DPoint TSelection::HandlePlace(int index) const
{
    const auto [mode, x, y, opposite] = kHandles[index];
    const double skew = shear * screenRect.Height();
    return {screenRect.left + x * screenRect.Width() + (y - x) * skew,
            screenRect.top + y * screenRect.Height()};
}

void TSelection::UpdateHandles()
{
    for (int i = 0; i < 8; ++i)
        SetHandle(i, HandlePlace(i));
    bounds = Corners().boundingRect();
}

// --- hit tests

bool TSelection::HitTest(const QPoint &point)
{
    return PickAt(point, true);
}

bool TSelection::PickAt(const QPoint &point, bool onScreen)
{
    return PickHandle(point, onScreen);
}

bool TSelection::PickHandle(const QPointF &point, bool onScreen)
{
    SyncScreenRect();
    GetDragLimits();
    QPointF place = point;
    if (!onScreen)
        ImageToScreen(place);
    anchor = DPoint(place);
    dragMode = kNone;

    if (const int handle = HandleAt(anchor); handle >= 0) {
        dragMode = HandleMode(handle);
        anchor = HandlePlace(OppositeHandle(handle));
    } else {
        DRect outside = screenRect, inside = screenRect;
        InsetDRect(outside, -kReach, -kReach);
        InsetDRect(inside, kReach, kReach);
        const bool onOutline = DRectContainsDPoint(anchor, outside) && !DRectContainsDPoint(anchor, inside);
        const bool within = angle == 90 ? DRectContainsDPoint(anchor, screenRect)
                                        : Corners().containsPoint(place.toPoint(), Qt::OddEvenFill);
        if (onOutline || (within && selected))
            dragMode = kMove;
    }
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TSelection::ContainsAt(const QPoint &point, bool onScreen)
{
    return Contains(point, onScreen);
}

bool TSelection::Contains(const QPointF &point, bool onScreen)
{
    if (angle == 90) {
        DRect rect = imageRect;
        if (onScreen)
            ImageRectToScreen(rect);
        InsetDRect(rect, kReach, kReach);
        return DRectContainsDPoint(DPoint(point), rect);
    }
    SyncScreenRect();
    QPointF place = point;
    if (!onScreen)
        ImageToScreen(place);
    return Corners().containsPoint(place.toPoint(), Qt::OddEvenFill);
}

// --- drags

void TSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    shiftHeld = modifiers & Qt::ShiftModifier;
    altHeld = modifiers & Qt::AltModifier;
    const int withAlt = typeTag == Code("tsel") ? kPowerOfTwoSquare : kCentred;
    constraintMode = shiftHeld ? (altHeld ? kCentredSquare : kSquare) : altHeld ? withAlt : kFree;

    const DPoint corner = Limited(point);
    DRect rect = screenRect;
    switch (constraintMode) {
    case kSquare: {
        if (!DRectContainsDPoint(DPoint(point), limits))
            return;
        const double side = std::min(std::abs(corner.x - anchor.x), std::abs(corner.y - anchor.y));
        rect = RectBetween(anchor, {anchor.x + std::copysign(side, corner.x - anchor.x),
                                    anchor.y + std::copysign(side, corner.y - anchor.y)});
        break;
    }
    case kCentred:
    case kCentredSquare:
        MirrorSpan(rect.left, rect.right, centre.x, point.x(), limits.left, limits.right);
        MirrorSpan(rect.top, rect.bottom, centre.y, point.y(), limits.top, limits.bottom);
        if (constraintMode == kCentredSquare)
            rect = CentredSquare(rect, centre, limits);
        break;
    case kPowerOfTwoSquare:
        imageRect = PowerOfTwoRect(RectBetween(anchor, corner), corner);
        SyncScreenRect();
        return;
    default:
        rect = RectBetween(anchor, corner);
    }
    TakeScreenRect(rect);
}

/// The square, in image pixels, whose side is the power of two nearest to the
/// longer side of the dragged rectangle; that rectangle itself where the square
/// would leave the picture. The square of a whole picture is the picture.
DRect TSelection::PowerOfTwoRect(const DRect &dragged, const DPoint &point)
{
    DRect rect = dragged, picture = limits;
    ScreenToImage(rect);
    ScreenToImage(picture);
    const double longer = std::max({1.0, rect.Width(), rect.Height()});
    const double side = std::exp2(RoundToInt(std::log2(longer)));
    const IRect all = picture.ToIRect();
    if (side == all.Width() && side == all.Height())
        return DRect(all);

    // Whole pixels, so that a part cut out has the size of the square.
    const double left = point.x < anchor.x ? RoundToInt(rect.right) - side : RoundToInt(rect.left);
    const double top = point.y < anchor.y ? RoundToInt(rect.bottom) - side : RoundToInt(rect.top);
    const DRect square(top, left, top + side, left + side);
    const bool fits = left >= all.left && top >= all.top && square.right <= all.right
                      && square.bottom <= all.bottom;
    return fits ? square : rect;
}

void TSelection::DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    const bool sideways = dragMode == kLeft || dragMode == kRight;
    const DPoint edge = Limited(point);
    DRect rect = screenRect;
    if ((modifiers & Qt::ControlModifier) || constraintMode == kCentred || constraintMode == kCentredSquare) {
        if (sideways)
            MirrorSpan(rect.left, rect.right, centre.x, point.x(), limits.left, limits.right);
        else
            MirrorSpan(rect.top, rect.bottom, centre.y, point.y(), limits.top, limits.bottom);
    } else if (sideways) {
        const double skew = shear * rect.Height();
        rect.left = std::min(anchor.x, edge.x) - skew / 2;
        rect.right = std::max(anchor.x, edge.x) + skew / 2;
    } else {
        const double width = rect.Width() - shear * rect.Height();
        rect.top = std::min(anchor.y, edge.y);
        rect.bottom = std::max(anchor.y, edge.y);
        if (edge.y > anchor.y)
            rect.right = rect.left + width + shear * rect.Height();
        else
            rect.left = rect.right - width - shear * rect.Height();
    }
    TakeScreenRect(rect);
}

void TSelection::DragMove(const QPointF &point)
{
    DRect place = screenRect;
    OffsetDRect(place, point.x() - anchor.x, point.y() - anchor.y);
    MoveInside(place);
    anchor = DPoint(point);
}

void TSelection::MoveBy(int dx, int dy)
{
    GetDragLimits();
    DRect place = imageRect;
    OffsetDRect(place, dx, dy);
    ImageRectToScreen(place);
    MoveInside(place);
    ShowSelectionInfo();
}

// --- input

bool TSelection::MousePress(QMouseEvent *event, int)
{
    selected = true;
    GetDragLimits();
    shiftHeld = event->modifiers() & Qt::ShiftModifier;
    altHeld = event->modifiers() & Qt::AltModifier;
    dragging = changed = false;
    return true;
}

bool TSelection::MouseMove(QMouseEvent *event, int)
{
    shiftHeld = event->modifiers() & Qt::ShiftModifier;
    altHeld = event->modifiers() & Qt::AltModifier;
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
    default:
        DragEdge(event->localPos(), event->modifiers());
    }
    changed |= dragMode != kNone;
    if (!selected)
        ShowInfo();
    return true;
}

void TSelection::MouseRelease(QMouseEvent *event, int)
{
    shiftHeld = event->modifiers() & Qt::ShiftModifier;
    altHeld = event->modifiers() & Qt::AltModifier;
    dragging = false;
}

// --- drawing and texts

void TSelection::Draw(QPainter *painter)
{
    SyncScreenRect();
    painter->setPen(QPen(RGBToColor(selected ? selectedColor : plainColor), lineWidth));
    painter->setBrush(Qt::NoBrush);
    painter->drawPolygon(Corners());
    if (selected && !dragging)
        DrawHandles(painter);
    painter->setPen(Qt::black);
}

void TSelection::DrawHandles(QPainter *painter)
{
    for (const IRect &box : handles)
        FillRect16(painter, box, handleColor);
}

void TSelection::ShowInfo()
{
    ShowSelectionInfo();
}

void TSelection::ShowSelectionInfo()
{
    ShowInfoOfObject(this);
}

QString TSelection::GetInfoText()
{
    return QString::asprintf("Selection: \nW=%d H=%d\nRect(T,L,B,R):\n%d,%d,%d,%d",
                             RoundToInt(imageRect.Width()), RoundToInt(imageRect.Height()),
                             RoundToInt(imageRect.top), RoundToInt(imageRect.left),
                             RoundToInt(imageRect.bottom), RoundToInt(imageRect.right));
}

// --- that of a view

void TView::SetSelectionRect(const IRect &rect)
{
    const TImage *const image = ShownImage();
    if (!image)
        return;
    const IRect inside(std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, image->width),
                       std::min(rect.bottom, image->height));
    TSelection *const selection = CurrentSelection();
    if (!selection)
        return SetSelection(new TSelection(inside, this));
    selection->imageRect = DRect(inside);
    selection->SyncScreenRect();
    Widget()->update();
}
