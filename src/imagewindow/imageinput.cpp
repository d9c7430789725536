/*
 * Handles mouse, wheel and keys for an image on display, and passes events on to its line trace
 * where that has precedence. HitTest records in dragMode and dragAnchor what was grabbed, and
 * MouseMove relies on both to move or resize the bounds. A line trace is created by a press with
 * its tool, stretched by moves, and kept or dropped on release. The image owns at most one trace
 * at a time.
 */
#include "core/host.h"
#include "core/numbers.h"
#include "displayobjects/linetrace.h"
#include "documents/image.h"
#include "imagewindow/imagemenu.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include <algorithm>
#include <cmath>

// An image as a display object: moved and resized with the mouse, and the line
// trace that belongs to it.

namespace {

constexpr int kHandleReach = 2; ///< screen pixels to each side of a corner

struct TCorner {
    int dragMode;
    bool right, bottom;
};

// The drag holds on to the opposite corner.
const TCorner kCorners[] = {
    {kTopLeft, false, false},
    {kTopRight, true, false},
    {kBottomLeft, false, true},
    {kBottomRight, true, true},
};

} // namespace

void TImage::MoveBy(int dx, int dy)
{
    bounds.translate(dx, dy);
    // The trace has bounds of its own, which would stay behind if only the image moved.
    if (lineTrace)
        lineTrace->bounds.translate(dx, dy);
}

bool TImage::HitTest(const QPoint &point)
{
    // Cleared first, so that a miss leaves no earlier drag for MouseMove to continue.
    dragMode = kNone;
    // Corners go before the interior, since a handle also covers points inside the bounds, which
    // would otherwise start a move.
    if (HitTestHandle(point))
        return true;
    if (!bounds.contains(point))
        return false;
    dragAnchor = point;
    dragMode = kMove;
    return true;
}

bool TImage::HitTestHandle(const QPoint &point)
{
    if (!selected)
        return false;
    for (const TCorner &corner : kCorners) {
        const QPoint place(corner.right ? bounds.right() : bounds.left(),
                           corner.bottom ? bounds.bottom() : bounds.top());
        // A reach of 2 makes each handle a square of 5 by 5 screen pixels around the corner.
        if (std::abs(point.x() - place.x()) > kHandleReach || std::abs(point.y() - place.y()) > kHandleReach)
            continue;
        dragMode = corner.dragMode;
        // The anchor is the corner diagonally opposite: grabbing the bottom right one fixes the
        // top left one.
        dragAnchor = {corner.right ? bounds.left() : bounds.right(),
                      corner.bottom ? bounds.top() : bounds.bottom()};
        return true;
    }
    return false;
}

bool TImage::MousePress(QMouseEvent *event, int tool)
{
    switch (tool) {
    case kPointerTool:
        if (!lineTrace)
            return false;
        if (lineTrace->HitTest(event->pos())) {
            lineTrace->SetSelected(true);
            lineTrace->MousePress(event, tool);
            lineTrace->SetSelected(true);
            return true;
        }
        // A press beside the trace deselects it, after which MouseMove drags the image again.
        lineTrace->SetSelected(false);
        Update();
        return false;
    case kZoomTool: {
        // A click enlarges by 1.1, or by 2 with Shift; Alt takes the inverse, so Alt and Shift
        // together halve the zoom.
        const float step = event->modifiers() & Qt::ShiftModifier ? 2.0f : 1.1f;
        ScaleZoom(event->modifiers() & Qt::AltModifier ? 1 / step : step);
        return true;
    }
    case kHandTool:
        return true;
    case kLineTraceTool:
        // Assigning the new trace destroys the previous one.
        lineTrace = std::make_unique<TLineTrace>(event->pos(), this);
        lineTrace->SetSelected(true);
        Update();
        return true;
    default:
        return false;
    }
}

bool TImage::MouseMove(QMouseEvent *event, int tool)
{
    if (lineTrace && tool == kLineTraceTool) {
        lineTrace->MouseMove(event, tool);
        return false;
    }
    if (tool != kPointerTool)
        return false;
    // A selected trace takes the drag, and the image stays where it is.
    if (lineTrace && lineTrace->IsSelected())
        return lineTrace->MouseMove(event, tool), true;

    const QPoint point = event->pos();
    if (dragMode == kMove) {
        MoveBy(point.x() - dragAnchor.x(), point.y() - dragAnchor.y());
        // The anchor moves along, so the next event adds only the distance since this one.
        dragAnchor = point;
        return false;
    }
    const auto corner = std::find_if(std::begin(kCorners), std::end(kCorners),
                                     [this](const TCorner &c) { return c.dragMode == dragMode; });
    // With no corner held there is nothing to resize, and a size of 0 would be divided by below.
    if (corner == std::end(kCorners) || height == 0 || width == 0)
        return false;
    // The height follows the mouse, at least one pixel away from the anchor, and the
    // width follows the height.
    const int tall = std::max(corner->bottom ? point.y() - dragAnchor.y() : dragAnchor.y() - point.y(), 1);
    // For an image of 200 by 100 dragged 50 pixels below its anchor, the width becomes 50 * 200 /
    // 100 = 100. The horizontal place of the mouse does not count.
    const int wide = std::max(int(double(tall) * width / height), 1);
    bounds.setCoords(corner->right ? dragAnchor.x() : dragAnchor.x() - wide,
                     corner->bottom ? dragAnchor.y() : dragAnchor.y() - tall,
                     corner->right ? dragAnchor.x() + wide : dragAnchor.x(),
                     corner->bottom ? dragAnchor.y() + tall : dragAnchor.y());
    // The zoom is derived from the new bounds, so the two stay in step.
    zoom = float(bounds.width()) / width;
    return false;
}

void TImage::MouseRelease(QMouseEvent *, int tool)
{
    if (tool != kLineTraceTool || !lineTrace || !lineTrace->IsSelected())
        return;
    // An invalid trace is dropped before it is linked, so no listener is set up for it.
    if (!lineTrace->IsValid()) {
        lineTrace.reset();
        Update();
        return;
    }
    LinkListeners(this, lineTrace.get(), Code("chIM"));
    lineTrace->SetSelected(true);
    // Back to the pointer, so that the next press can grab this trace instead of starting another
    // in its place.
    SetCurrentTool(kPointerTool);
}

bool TImage::KeyPress(QKeyEvent *event)
{
    if (!lineTrace)
        return false;
    switch (event->key()) {
    case Qt::Key_X:
        // X deletes only together with Ctrl, whereas Backspace and Delete need no modifier.
        if (!(event->modifiers() & Qt::ControlModifier))
            return false;
        [[fallthrough]];
    case Qt::Key_Backspace:
    case Qt::Key_Delete:
        lineTrace.reset();
        break;
    case Qt::Key_Left: lineTrace->MoveBy(-1, 0); break;
    case Qt::Key_Up: lineTrace->MoveBy(0, -1); break;
    case Qt::Key_Right: lineTrace->MoveBy(1, 0); break;
    case Qt::Key_Down: lineTrace->MoveBy(0, 1); break;
    default: return false;
    }
    Update();
    return true;
}

bool TImage::ContextMenu(QContextMenuEvent *event)
{
    return RunImageMenu(this, event, false);
}

void TImage::Wheel(QWheelEvent *event)
{
    // A common wheel notch is 120 units, hence a factor of about 1.095, and two notches make 1.2.
    // Turning back gives the inverse.
    const float factor = std::pow(1.2f, event->angleDelta().y() / 240.0f);
    // Steps below one percent are ignored, which is a delta of up to 13 units either way.
    if (std::abs(1 - factor) < 0.01f)
        return;
    ScaleZoom(factor);
    event->accept();
}
