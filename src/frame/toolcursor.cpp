#include "frame/toolcursor.h"

#include "core/host.h"
#include "core/programstate.h"
#include "frame/drawingarea.h"
#include "frame/resources.h"
#include "frame/window.h"

#include <QApplication>
#include <QKeyEvent>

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

void ShowToolCursor(QWidget *view, bool altDown)
{
    if (const std::optional<QCursor> cursor = ToolCursor(CurrentTool(), altDown))
        view->setCursor(*cursor);
}

void ShowToolCursorInAllViews()
{
    for (const TWindow *window : WindowList)
        if (window->Widget() != window) // a text keeps its cursor
            ShowToolCursor(window->Widget(), window->altDown);
    for (QWidget *widget : QApplication::allWidgets())
        if (const auto *const view = qobject_cast<TDrawingArea *>(widget))
            ShowToolCursor(widget, view->altDown);
}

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
