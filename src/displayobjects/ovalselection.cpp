#include "displayobjects/selection.h"

#include "core/numbers.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kOutlineSteps = 180;

DPoint Middle(const DRect &rect)
{
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

DPoint Turned(double x, double y, double degrees)
{
    const double c = std::cos(degrees / DegreesPerRadian), s = std::sin(degrees / DegreesPerRadian);
    return {x * c - y * s, x * s + y * c};
}

} // namespace

TOvalSelection::TOvalSelection(const QPoint &point, TView *view) : TSelection(point, view)
{
    typeTag = Code("osel");
    dragMode = kTopLeft;
    SyncScreenRect();
}

TObject *TOvalSelection::Clone()
{
    return new TOvalSelection(*this);
}

bool TOvalSelection::IsCircle() const
{
    return std::abs(axisA - axisB) < 1e-3;
}

double TOvalSelection::Distance2(DPoint imagePoint) const
{
    const DPoint along = Turned(imagePoint.x - imageCentre.x, imagePoint.y - imageCentre.y, -rotation);
    const double u = along.x / axisA, v = along.y / axisB;
    return u * u + v * v;
}

/// Both outlines from centre, axes and rotation.
void TOvalSelection::PlaceOutline()
{
    const double zoom = GetZoom();
    screenOutline.resize(kOutlineSteps + 1);
    imageOutline.resize(kOutlineSteps + 1);
    for (int i = 0; i <= kOutlineSteps; ++i) {
        const double phi = (i % kOutlineSteps) * TwoPi / kOutlineSteps;
        const DPoint step = Turned(zoom * axisA * std::cos(phi), zoom * axisB * std::sin(phi), rotation);
        screenOutline[i] = {centre.x + step.x, centre.y + step.y};
        imageOutline[i] = screenOutline[i];
        ScreenToImage(imageOutline[i]);
    }
}

void TOvalSelection::BuildOutline()
{
    DPoint middle = imageCentre;
    ImageToScreen(middle);
    centre = middle;
    PlaceOutline();
    const QRectF frame = imageOutline.boundingRect();
    imageRect = {frame.top(), frame.left(), frame.bottom(), frame.right()};
    SyncScreenRect();
}

void TOvalSelection::UpdateHandles()
{
    imageCentre = Middle(imageRect);
    if (rotation == 0) {
        axisA = std::abs(imageRect.Width()) / 2;
        axisB = std::abs(imageRect.Height()) / 2;
    }
    PlaceOutline();

    // The ends of the axes, then the corners of the turned rectangle around them.
    const double zoom = GetZoom();
    const DPoint a = Turned(zoom * axisA, 0, rotation), b = Turned(0, zoom * axisB, rotation);
    const auto place = [&](int handle, int alongA, int alongB) {
        SetHandle(handle, {centre.x + alongA * a.x + alongB * b.x, centre.y + alongA * a.y + alongB * b.y});
    };
    place(4, 0, -1);
    place(5, -1, 0);
    place(6, 0, 1);
    place(7, 1, 0);
    for (int corner = 0; corner < 4; ++corner) {
        if (IsCircle())
            RemoveHandle(corner);
        else
            place(corner, corner % 2 ? 1 : -1, corner < 2 ? -1 : 1);
    }
    bounds = screenOutline.boundingRect().toRect();
}

bool TOvalSelection::PickHandle(const QPointF &point, bool onScreen)
{
    SyncScreenRect();
    GetDragLimits();
    QPointF place = point, imagePlace = point;
    if (onScreen)
        ScreenToImage(imagePlace);
    else
        ImageToScreen(place);
    anchor = DPoint(place);
    dragMode = kNone;

    mStaysCircle = IsCircle();

    if (const int handle = HandleAt(anchor); handle >= 0) {
        // A corner turns the oval: what counts is the angle from where it was taken.
        const bool corner = handle < 4;
        dragMode = HandleMode(handle);
        anchor = HandleCentre(corner ? handle : OppositeHandle(handle));
    } else {
        const double distance2 = Distance2(DPoint(imagePlace));
        if (std::abs(distance2 - 1) < 0.2 || (distance2 < 1 && selected))
            dragMode = kMove;
    }
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TOvalSelection::Contains(const QPointF &point, bool onScreen)
{
    QPointF place = point;
    if (onScreen)
        ScreenToImage(place);
    return Distance2(DPoint(place)) < 1;
}

void TOvalSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    if (complete)
        Rotate(point);
    else
        TSelection::DragCorner(point, modifiers);
}

void TOvalSelection::Rotate(const QPointF &point)
{
    const double turn = std::atan2(point.y() - centre.y, point.x() - centre.x)
                        - std::atan2(anchor.y - centre.y, anchor.x - centre.x);
    rotation = ReduceAngle360(rotation + turn * DegreesPerRadian);
    anchor = DPoint(point);
    BuildOutline();
}

void TOvalSelection::DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    const bool both = (modifiers & Qt::ShiftModifier) || mStaysCircle;
    if (modifiers & (Qt::AltModifier | Qt::ControlModifier))
        return;
    const DPoint drag(point.x() - anchor.x, point.y() - anchor.y);
    if (std::hypot(drag.x, drag.y) <= 4)
        return;

    // The centre stays: the oval grows or shrinks on both sides.
    const DPoint along = Turned(drag.x, drag.y, -rotation);
    const bool sideways = dragMode == kLeft || dragMode == kRight;
    const double axis = std::max(0.5, std::abs(sideways ? along.x : along.y) / 2 / GetZoom());
    if (sideways || both)
        axisA = axis;
    if (!sideways || both)
        axisB = axis;
    BuildOutline();
}

void TOvalSelection::Draw(QPainter *painter)
{
    SyncScreenRect();
    painter->setPen(QPen(RGBToColor(selected ? selectedColor : plainColor), lineWidth));
    painter->setBrush(Qt::NoBrush);
    painter->drawPolyline(screenOutline);
    if (selected)
        DrawHandles(painter);
    painter->setPen(Qt::black);
}
