/*
 * Keeps an elliptical selection as a centre, two half axes and a rotation in degrees, beside the
 * image rectangle it inherits. While the rotation is 0 the rectangle decides the half axes; once
 * the oval is turned, the axes are kept and the rectangle is just the box around the outline. Edge
 * drags and turns therefore change axes or rotation first and then call BuildOutline, which
 * rewrites the rectangle before SyncScreenRect reads the centre back from it.
 */
#include "displayobjects/selection.h"

#include "core/numbers.h"

#include <algorithm>
#include <cmath>

namespace {

// A multiple of four, so that the outline has a point at both ends of each axis. SyncScreenRect
// reads the half axes of an unturned oval back from the box around these points, and would shrink
// it otherwise.
constexpr int kOutlineSteps = 180;

// Turns (1, 0) by 90 degrees into (0, 1); the negative angle undoes it.
DPoint Turned(const DPoint &vector, double degrees)
{
    const double c = std::cos(degrees / DegreesPerRadian), s = std::sin(degrees / DegreesPerRadian);
    return {vector.x * c - vector.y * s, vector.x * s + vector.y * c};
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

// --- geometry

bool TOvalSelection::IsCircle() const
{
    return std::abs(axisA - axisB) < 1e-3;
}

// Takes a and b in units of the half axes, so (1, 0) is the end of the first axis and a² + b² = 1
// lies on the outline.
DPoint TOvalSelection::PlaceAlong(double a, double b) const
{
    return imageCentre + Turned({a * axisA, b * axisB}, rotation);
}

// The reverse of PlaceAlong: below 1 inside, 1 on the outline. With half axes 10 and 5, unturned,
// an offset of (6, 4) gives 0.36 + 0.64 = 1. A half axis of 0 yields infinity or no number, which
// passes none of the tests here.
double TOvalSelection::Distance2(const DPoint &imagePoint) const
{
    const DPoint along = Turned(imagePoint - imageCentre, -rotation);
    const double u = along.x / axisA, v = along.y / axisB;
    return u * u + v * v;
}

void TOvalSelection::PlaceOutline()
{
    imageOutline.resize(kOutlineSteps + 1);
    for (int i = 0; i <= kOutlineSteps; ++i) {
        // The remainder makes the last point equal to the first, so the outline closes without a
        // rounding gap.
        const double phi = (i % kOutlineSteps) * TwoPi / kOutlineSteps;
        imageOutline[i] = PlaceAlong(std::cos(phi), std::sin(phi)).ToPointF();
    }
}

void TOvalSelection::BuildOutline()
{
    PlaceOutline();
    const QRectF frame = imageOutline.boundingRect();
    // Has to be stored before the call below, which would otherwise take the centre, and without a
    // turn the axes too, from the old rectangle.
    imageRect = {frame.top(), frame.left(), frame.bottom(), frame.right()};
    SyncScreenRect();
}

/// The image rectangle may have been moved, and sized unless the oval is turned.
void TOvalSelection::SyncScreenRect()
{
    imageCentre = {(imageRect.left + imageRect.right) / 2, (imageRect.top + imageRect.bottom) / 2};
    // The box of a turned oval doesn't tell its axes: half axes 10 and 5 at 45 degrees give about
    // 7.9 both ways, which would read as a circle.
    if (rotation == 0) {
        axisA = std::abs(imageRect.Width()) / 2;
        axisB = std::abs(imageRect.Height()) / 2;
    }
    PlaceOutline();
    TSelection::SyncScreenRect();
    // A circle can't be turned.
    if (IsCircle())
        std::fill_n(handles.begin(), 4, IRect(0, 0, -1, -1));
}

/// The ends of the axes, and the corners of the turned rectangle around them.
DPoint TOvalSelection::HandlePlace(int index) const
{
    const DPoint side = HandleSide(index);
    return PlaceAlong(side.x, side.y);
}

// --- hit tests and drags

bool TOvalSelection::PickHandle(const QPointF &point)
{
    SyncScreenRect();
    TakeLimits();
    anchor = OnImage(point);
    dragMode = kNone;
    // Noted at the press, because the drag itself changes the axes that IsCircle compares.
    mStaysCircle = IsCircle();

    if (const int handle = HandleAt(point); handle >= 0) {
        // A corner turns the oval: what counts is the angle from where it was taken.
        const bool corner = handle < 4;
        dragMode = HandleMode(handle);
        // For an edge the anchor is the opposite end of the axis, so the drag measures the whole
        // axis, which DragEdge halves.
        anchor = HandlePlace(corner ? handle : OppositeHandle(handle));
    } else {
        const double distance2 = Distance2(anchor);
        // The outline is taken from 0.8 to 1.2 of the squared distance, about 89 to 110 pixels
        // from the centre for a circle of radius 100. The inside counts only if the oval is
        // already selected.
        if (std::abs(distance2 - 1) < 0.2 || (distance2 < 1 && selected))
            dragMode = kMove;
    }
    selected |= dragMode != kNone;
    return dragMode != kNone;
}

bool TOvalSelection::Contains(const QPointF &point, bool onScreen)
{
    return Distance2(onScreen ? OnImage(point) : DPoint(point) + PixelMiddle) < 1;
}

void TOvalSelection::DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    if (complete)
        Rotate(point);
    else
        TSelection::DragCorner(point, modifiers);
}

// Works in increments: each move turns by the angle since the last one and then shifts the anchor.
// Crossing ±180 degrees may give -340 instead of 20, which is the same rotation after reduction.
void TOvalSelection::Rotate(const QPointF &point)
{
    const DPoint place = OnImage(point), to = place - imageCentre, from = anchor - imageCentre;
    const double turn = std::atan2(to.y, to.x) - std::atan2(from.y, from.x);
    rotation = ReduceAngle360(rotation + turn * DegreesPerRadian);
    anchor = place;
    BuildOutline();
}

void TOvalSelection::DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers)
{
    const bool both = (modifiers & Qt::ShiftModifier) || mStaysCircle;
    if (modifiers & (Qt::AltModifier | Qt::ControlModifier))
        return;
    const DPoint drag = OnImage(point) - anchor;
    if (Length(drag) * GetZoom() <= 4)
        return;

    // The centre stays: the oval grows or shrinks on both sides.
    const DPoint along = Turned(drag, -rotation);
    const bool sideways = dragMode == kLeft || dragMode == kRight;
    // With a half axis of 10 and the pointer 20 from the centre, the drag is 30 long and the new
    // half axis 15. The lower limit keeps Distance2 from dividing by 0.
    const double axis = std::max(0.5, std::abs(sideways ? along.x : along.y) / 2);
    if (sideways || both)
        axisA = axis;
    if (!sideways || both)
        axisB = axis;
    BuildOutline();
}

/// The pixels around a turned one are no measure of its axes.
void TOvalSelection::MouseRelease(QMouseEvent *event, int tool)
{
    TSelection::MouseRelease(event, tool);
    if (rotation == 0)
        EndOnPixels();
}
