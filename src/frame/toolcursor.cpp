/*
 * Chooses the mouse cursor that belongs to the current tool and sets it on the widgets that show
 * pictures. A change of tool goes through all windows and drawing areas, while a single view can
 * be updated alone, with its own altDown deciding between the two zoom cursors. ModifiersAfter
 * works out which modifier keys are held after a key event.
 */
#include "frame/toolcursor.h"

#include "core/host.h"
#include "core/programstate.h"
#include "frame/drawingarea.h"
#include "frame/resources.h"
#include "frame/window.h"

#include <QApplication>
#include <QKeyEvent>

#include <optional>

namespace {

/// Some tools leave the cursor as it is.
std::optional<QCursor> ToolCursor(int tool, bool altDown)
{
    switch (tool) {
    case kZoomTool:
        return altDown ? ZoomOutCursor() : ZoomInCursor();
    case kRectangleSelectionTool:
    case kPolygonSelectionTool:
    case kRulerTool:
    case kOvalSelectionTool:
    case kLineTool:
    case kLineTraceTool:
        return Qt::CrossCursor;
    case 10:
        return Qt::WhatsThisCursor;
    case kPointerTool:
    case kLatticeTool:
    case kSpotMaskTool:
    case kLatticeMaskTool:
    case kAnnularMaskTool:
    case kWedgeMaskTool:
    case kLineMaskTool:
        return Qt::ArrowCursor;
    case kHandTool:
        return Qt::OpenHandCursor;
    default:
        return {};
    }
}

} // namespace

void ShowToolCursor(const TObjectView &view)
{
    QWidget *const widget = view.Widget();
    // Widget() falls back to the window itself when the central widget is no canvas, and that is
    // how such windows are recognized.
    if (qobject_cast<TWindow *>(widget)) // it has no picture
        return;
    // Without a value the widget keeps the cursor of the tool before.
    if (const std::optional<QCursor> cursor = ToolCursor(CurrentTool(), view.altDown))
        widget->setCursor(*cursor);
}

void ShowToolCursorInAllViews()
{
    for (const TWindow *window : WindowList)
        ShowToolCursor(*window);
    for (const QWidget *widget : QApplication::allWidgets())
        if (const auto *const view = qobject_cast<const TDrawingArea *>(widget))
            ShowToolCursor(*view);
}

// With Ctrl held, pressing Shift gives Ctrl and Shift, and releasing it leaves Ctrl. For other
// keys own stays empty and the event's modifiers come back unchanged.
Qt::KeyboardModifiers ModifiersAfter(const QKeyEvent *event)
{
    Qt::KeyboardModifier own = Qt::NoModifier;
    switch (event->key()) {
    case Qt::Key_Shift: own = Qt::ShiftModifier; break;
    case Qt::Key_Control: own = Qt::ControlModifier; break;
    case Qt::Key_Alt: own = Qt::AltModifier; break;
    }
    return event->type() == QEvent::KeyPress ? event->modifiers() | own : event->modifiers() & ~own;
}
