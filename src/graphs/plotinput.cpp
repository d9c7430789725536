/*
 * Turns mouse, wheel, pinch and key events into changes of the axes, the selection, the display
 * objects and the cursor. Press chooses a TDrag from the tool, the keys held and the place; Move
 * carries it on from mLastPoint, and Release finishes and clears it. Between them mView.hitObject
 * holds the object or ruler that is dragged. Panning, stretching and zooming write xAxis and yAxis
 * and then call AxesChanged. Cursor positions go through PlaceCursor and MoveCursor, which settle
 * on a sample of the active curve and mark it on the trace.
 */
#include "graphs/plot.h"

#include "core/host.h"
#include "core/numbers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/objectview.h"
#include "graphs/graphruler.h"
#include "graphs/graphstyledialog.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPinchGesture>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <utility>

// The press decides what a drag does; a release ends only what a press has begun.

namespace {

// In pixels, to either side of the frame's edge, so the band is twice as wide.
constexpr int kAxisReach = 8;       // of a press that takes hold of an axis
constexpr int kSmallestFrame = 16;  // a smaller one is a click
// Pixels along x between press and release; a narrower new selection is dropped.
constexpr int kSmallestSelection = 3;

} // namespace

// --- press

void TPlot::Press(QMouseEvent *event)
{
    // Cleared before the button is looked at, so a press of another button also ends a drag that
    // is under way.
    mDrag = TDrag::kNone;
    mPressPoint = mLastPoint = event->pos();
    mDragStart.Press(event->pos());
    if (event->button() != Qt::LeftButton)
        return;
    const bool isInFrame = mView.GetViewRect().contains(event->pos());
    switch (CurrentTool()) {
    case kPointerTool:
        PressPointer(event);
        break;
    case kZoomTool:
        // Nothing but the mode is kept here: EndZoom builds the frame from mPressPoint and the
        // place of the release.
        if (isInFrame && mayZoom)
            mDrag = TDrag::kZoomFrame;
        break;
    case kRectangleSelectionTool:
        if (isInFrame)
            BeginSelection(event->pos());
        break;
    case kRulerTool:
        BeginRuler(event->pos());
        break;
    case kLatticeTool:
        BeginLattice(event->pos());
        break;
    case kHandTool:
        mDrag = AxisDragAt(event->pos());
        break;
    }
    Update();
}

/// A selected object comes first: its handles are at hand where another one overlaps it.
TObject *TPlot::ObjectAt(const QPoint &point) const
{
    if (mView.displayObjects)
        for (TObject *object : *mView.displayObjects)
            if (object->IsSelected() && object->HitTest(point))
                return object;
    // Reached when no selected object is under the point; then the view decides which object is
    // hit.
    return mView.ObjectAt(point);
}

// Shows the data values at the place itself, not those of the nearest sample. False outside the
// frame or without curves, and then nothing is shown.
bool TPlot::ReadOut(const QPointF &place) const
{
    if (curves.empty() || !mView.GetViewRect().contains(place.toPoint()))
        return false;
    double x = place.x(), y = place.y();
    mView.PixelToData(x, y);
    ShowInfoGraphValue(float(x), float(y));
    return true;
}

void TPlot::PressPointer(QMouseEvent *event)
{
    const QPoint point = event->pos();
    const bool shift = event->modifiers() & Qt::ShiftModifier, alt = event->modifiers() & Qt::AltModifier;
    TObject *const hit = ObjectAt(point);
    // With alt the pointer works on the axes like the hand tool, unless a selected object is hit:
    // that one gets the press, alt included.
    if (alt && !(hit && hit->IsSelected())) {
        mDrag = AxisDragAt(point);
        return;
    }
    // Only chooses the curve and reads it there; mDrag stays kNone, so moving on with the button
    // down does nothing.
    if (shift && !hit) {
        SetActiveCurve(NearestCurve(point));
        if (!IsArgandPlot())
            PlaceCursor(point);
        return;
    }
    if (hit) {
        RemoveCursor();
        // A press on one of several selected objects leaves the others selected.
        if (!hit->IsSelected())
            mView.DeselectEverything();
        hit->SetSelected(true);
        mView.hitObject = hit;
        mDrag = TDrag::kObject;
        hit->MousePress(event, kPointerTool);
        return mView.DescribeSelected();
    }
    TSelection *const selection = mView.selection.get();
    const bool hitsSelection = selection && selection->HitTest(point);
    mView.DeselectEverything();
    if (hitsSelection) {
        selection->SetSelected(true);
        selection->MousePress(event, kPointerTool);
        mDrag = TDrag::kSelection;
        return ShowInfoOfObject(selection);
    }
    ShowInfoOfObject(Image());
    if (IsArgandPlot())
        return;
    // A press outside the frame takes the cursor away and begins no drag.
    if (!mView.GetViewRect().contains(point))
        return RemoveCursor();
    UnmarkTrace();
    PlaceCursor(point);
    mDrag = TDrag::kCursor;
}

void TPlot::BeginSelection(const QPoint &point)
{
    RemoveCursor();
    mView.DeselectEverything();
    // A press on the present selection drags that one; elsewhere a new one replaces it. Release
    // needs to know which, since it may discard only a new one.
    mNewSelection = !mView.selection || !mView.selection->HitTest(point);
    if (mNewSelection)
        mView.SetSelection(new TSelection(point, &mView));
    mDrag = TDrag::kSelection;
}

void TPlot::BeginRuler(const QPoint &point)
{
    if (!Image())
        return;
    mView.DeselectEverything();
    auto *const ruler = new TGraphRuler(point, &mView, {1, 0, 0, 1});
    mView.AddDisplayObject(ruler);
    mView.hitObject = ruler;
    // Move and Release find the ruler through mView.hitObject, and Release casts it to TGraphRuler
    // because this mode is set nowhere else.
    mDrag = TDrag::kRuler;
}

void TPlot::BeginLattice(const QPoint &point)
{
    if (!Image())
        return;
    RemoveCursor();
    mView.DeselectEverything();
    // The old lattice has to go before the new one is added; afterwards the search by type could
    // find the new one.
    mView.RemoveDisplayObject(mView.NewestOfType(Code("latt")));
    mView.AddDisplayObject(new TLattice(point, &mView, Image()));
    SetCurrentTool(kPointerTool);
}

// Sets the same starting points as Press, whatever the tool is, so that Move and Release can carry
// on as usual.
void TPlot::GrabAxes(const QPoint &point)
{
    mPressPoint = mLastPoint = point;
    mDragStart.Press(point);
    mDrag = AxisDragAt(point);
}

/// Inside the frame both axes move; a band along its sides stretches one of them.
TPlot::TDrag TPlot::AxisDragAt(const QPoint &point) const
{
    const QRect frame = mView.GetViewRect();
    if (frame.adjusted(kAxisReach, kAxisReach, -kAxisReach, -kAxisReach).contains(point))
        return TDrag::kPan;
    const QRect outer = frame.adjusted(-kAxisReach, -kAxisReach, kAxisReach, kAxisReach);
    if (!outer.contains(point))
        return TDrag::kNone;
    // For a frame from 100 to 499 across and 50 to 349 down, outer ends at 507 and 357. A press at
    // (300, 345) stretches x, as 345 > 357 - 16 = 341; one at (95, 200) stretches y, as 95 < 92 +
    // 16. The outermost corners, such as (95, 45), take hold of nothing, and where both bands meet
    // further in, x wins.
    const int x = point.x(), y = point.y(), band = 2 * kAxisReach, corner = kAxisReach + 2;
    if (x > outer.left() + corner && x < outer.right() - corner && (y > outer.bottom() - band || y < outer.top() + band))
        return TDrag::kStretchX;
    if (y > outer.top() + corner && y < outer.bottom() - corner && (x < outer.left() + band || x > outer.right() - band))
        return TDrag::kStretchY;
    return TDrag::kNone;
}

// --- drag

void TPlot::Move(QMouseEvent *event)
{
    const QPoint point = event->pos();
    if (!(event->buttons() & Qt::LeftButton)) {
        mView.DescribeSelected(); // the values are those of this graph
        return mView.ShowReadOut(point);
    }
    // The cursor is where the mouse is, also after a click.
    if (mDrag != TDrag::kCursor && !mDragStart.HasBegun(point))
        return;
    // Comes after the test above: until the drag has begun mLastPoint stays at the press, so the
    // first step makes up for the whole way.
    const QPoint last = std::exchange(mLastPoint, point);
    switch (mDrag) {
    case TDrag::kNone:
        return;
    case TDrag::kObject:
    case TDrag::kRuler:
        // MousePress and MouseMove get kPointerTool even for a new ruler or selection, whichever
        // tool began it.
        if (mView.hitObject) // a script may have removed it meanwhile
            mView.hitObject->MouseMove(event, kPointerTool);
        break;
    case TDrag::kSelection:
        if (mView.selection)
            mView.selection->MouseMove(event, kPointerTool);
        break;
    case TDrag::kCursor:
        PlaceCursor(point);
        break;
    case TDrag::kZoomFrame:
        break;
    case TDrag::kPan:
    case TDrag::kStretchX:
    case TDrag::kStretchY:
        DragAxes(last, point);
        break;
    }
    Update();
}

void TPlot::DragAxes(const QPoint &from, const QPoint &to)
{
    const QRect frame = mView.GetViewRect();
    // At least 1, since both are divisors.
    const int width = std::max(frame.right() - frame.left(), 1), height = std::max(frame.bottom() - frame.top(), 1);
    if (mDrag == TDrag::kPan) {
        // The curves follow the mouse: with x from 0 to 10 over 400 pixels, 40 to the right give a
        // shift of 1 and an axis from -1 to 9. For y the sign turns, as pixels count downwards.
        const double x = xAxis.Span() * (to.x() - from.x()) / width, y = yAxis.Span() * (to.y() - from.y()) / height;
        xAxis.Take(xAxis.min - x, xAxis.max - x);
        yAxis.Take(yAxis.min + y, yAxis.max + y);
    } else if (mDrag == TDrag::kStretchX) {
        // What lies under the mouse stays there, the left end too.
        const int before = from.x() - frame.left(), now = to.x() - frame.left();
        // At the left end or beyond it the quotient would be zero, negative or infinite, so such a
        // step is left out. Otherwise a span of 10 dragged from 200 to 100 pixels becomes 10 * 200
        // / 100 = 20.
        if (before > 0 && now > 0)
            xAxis.Take(xAxis.min, xAxis.min + xAxis.Span() * before / now);
    } else {
        // Counted upwards from the bottom, where yAxis.min lies and stays.
        const int before = frame.bottom() - from.y(), now = frame.bottom() - to.y();
        if (before > 0 && now > 0)
            yAxis.Take(yAxis.min, yAxis.min + yAxis.Span() * before / now);
    }
    AxesChanged();
}

// --- release

void TPlot::Release(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint moved = event->pos() - mPressPoint;
    switch (std::exchange(mDrag, TDrag::kNone)) {
    case TDrag::kZoomFrame:
        EndZoom(event);
        break;
    case TDrag::kSelection:
        if (TSelection *const selection = mView.selection.get()) {
            selection->MouseRelease(event, kPointerTool);
            if (std::exchange(mNewSelection, false)) {
                // Only the width counts here, as the height says nothing about a range of x: 2
                // pixels are dropped, 3 are kept.
                if (!mDragStart.HasBegun(event->pos()) || std::abs(moved.x()) < kSmallestSelection)
                    mView.SetSelection(nullptr);
                else
                    selection->Complete(true, false);
                // After a new selection only; moving an old one leaves the tool as it is.
                SetCurrentTool(kPointerTool);
            }
        }
        break;
    case TDrag::kRuler:
        if (auto *const ruler = static_cast<TGraphRuler *>(mView.hitObject)) {
            ruler->hasExtent = true;
            // Without any distance along x the ruler is removed, even if its ends differ in y.
            if (ruler->firstX == ruler->secondX)
                mView.RemoveDisplayObject(ruler);
            else
                ruler->SetSelected(true);
        }
        SetCurrentTool(kPointerTool);
        break;
    case TDrag::kObject:
        if (mView.hitObject)
            mView.hitObject->MouseRelease(event, kPointerTool);
        break;
    default:
        break;
    }
    // After the switch, whose cases still need it; the next drag must not find an old object.
    mView.hitObject = nullptr;
    Update();
}

/// To the frame that was drawn, or by a step.
void TPlot::EndZoom(QMouseEvent *event)
{
    const QRect frame = QRect(mPressPoint, event->pos()).normalized();
    // Both sides must be large enough. QRect counts both end pixels, so a drag from 100 to 116 has
    // width 17 and is still a click; one to 117 draws a frame.
    if (frame.width() - 1 > kSmallestFrame && frame.height() - 1 > kSmallestFrame) {
        double left = frame.left(), top = frame.top(), right = frame.right(), bottom = frame.bottom();
        mView.PixelToData(left, top);
        mView.PixelToData(right, bottom);
        xAxis.Take(left, right);
        // The bottom of the frame comes first, since it has the lower value.
        yAxis.Take(bottom, top);
        return AxesChanged();
    }
    const bool shift = event->modifiers() & Qt::ShiftModifier, alt = event->modifiers() & Qt::AltModifier;
    // Alt inverts the factor: 1 / 1.1, or 0.5 together with shift.
    const double step = shift ? 2 : 1.1;
    ZoomAt(event->pos(), alt ? 1 / step : step);
}

void TPlot::ZoomAt(const QPointF &point, double factor)
{
    double x = point.x(), y = point.y();
    mView.PixelToData(x, y);
    xAxis.ZoomAround(x, factor);
    yAxis.ZoomAround(y, factor);
    AxesChanged();
}

void TPlot::DoubleClick()
{
    // Qt sends another release after a double click; without a drag it can't zoom again and spoil
    // the axes that are reset here.
    mDrag = TDrag::kNone;
    if (CurrentTool() != kZoomTool)
        return;
    RemoveCursor();
    ResetAxes();
    SetCurrentTool(kPointerTool);
}

bool TPlot::Wheel(QWheelEvent *event)
{
    // A factor of 1 also stands for a turn that doesn't yet amount to a step; the caller learns
    // that nothing has changed.
    const double factor = mayZoom ? mWheel.Zoom(event->angleDelta().y()) : 1;
    if (factor == 1)
        return false;
    ZoomAt(event->position(), factor);
    return true;
}

void TPlot::Pinch(const QPinchGesture &gesture)
{
    mDrag = TDrag::kNone; // the first finger takes nothing along
    // Qt's scaleFactor is the change since the last step, not the total, so it can be applied to
    // axes that are already zoomed.
    if (mayZoom && gesture.changeFlags() & QPinchGesture::ScaleFactorChanged)
        ZoomAt(mView.Widget()->mapFromGlobal(gesture.centerPoint().toPoint()), gesture.scaleFactor());
}

// --- keys and menus

bool TPlot::KeyPress(QKeyEvent *event)
{
    const bool anySelected = mView.AnySelected();
    TSelection *const selection = mView.selection.get();
    const int step = event->key() == Qt::Key_Left ? -1 : event->key() == Qt::Key_Right ? 1 : 0;
    if (event->key() == Qt::Key_X || event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete) {
        // The selection is dropped here only while no object is selected; with neither selected,
        // the key is left to others.
        if (!anySelected && selection && selection->IsSelected())
            mView.SetSelection(nullptr);
        else if (!anySelected)
            return false;
        mView.DeleteSelectedObjects();
        UnmarkTrace();
        mView.DescribeSelected();
    } else if (anySelected && step) {
        // The cursor would otherwise stay behind at a reading from before the move.
        RemoveCursor();
        mView.MoveSelectedObjects(step, 0);
    } else if (selection && selection->IsSelected() && step) {
        selection->MoveBy(step, 0);
    } else {
        // Arrow keys come here too when nothing is selected. Without an image the key isn't taken.
        return Image() && Image()->KeyPress(event); // steps through a stack
    }
    Update();
    return true;
}

void TPlot::ContextMenu(QContextMenuEvent *event)
{
    event->accept();
    TObject *const hit = ObjectAt(event->pos());
    if (hit && hit->IsSelected()) {
        hit->ContextMenu(event);
        return;
    }
    if (curves.empty())
        return;
    // The QPointer turns null when the dialog is destroyed. A new one opens at the mouse; one that
    // still exists keeps its place and is only refreshed and raised.
    if (!mStyleDialog) {
        mStyleDialog = new TGraphStyleDialog(*this, mView.Widget());
        mStyleDialog->move(event->globalPos());
    }
    mStyleDialog->Refresh();
    mStyleDialog->show();
    mStyleDialog->raise();
}

// --- the cursor

void TPlot::PlaceCursor(const QPoint &point)
{
    const QRect frame = mView.GetViewRect();
    // A mouse dragged past the frame holds the cursor at its edge. The y is there only because
    // PixelToData converts pairs.
    double x = std::clamp(point.x(), frame.left(), frame.right()), y = 0;
    mView.PixelToData(x, y);
    MoveCursor(x);
}

void TPlot::MoveCursor(double x)
{
    double y;
    // Replaces x by that of the nearest sample, so cursor and trace mark agree; beside the curve x
    // stays and y is 0.
    ReadCurve(x, y);
    mCursor = DPoint(x, y);
    MarkTrace(x);
    Update();
}

void TPlot::RemoveCursor()
{
    // Without a cursor a mark on the trace is left alone, which is why PressPointer and KeyPress
    // also call UnmarkTrace themselves.
    if (!mCursor)
        return;
    mCursor.reset();
    UnmarkTrace();
    Update();
}
