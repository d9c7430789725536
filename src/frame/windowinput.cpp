#include "frame/window.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/programstate.h"
#include "displayobjects/selection.h"
#include "frame/toolcursor.h"

#include <QGestureEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>

#include <cmath>
#include <utility>

namespace {

QPoint ArrowStep(int key)
{
    switch (key) {
    case Qt::Key_Left: return {-1, 0};
    case Qt::Key_Up: return {0, -1};
    case Qt::Key_Right: return {1, 0};
    case Qt::Key_Down: return {0, 1};
    default: return {};
    }
}

} // namespace

TCanvas::TCanvas(TWindow *window) : QWidget(window), mWindow(window)
{
    setObjectName("centralWidget");
    setMouseTracking(true);
    grabGesture(Qt::PinchGesture);
}

bool TCanvas::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::Paint:
        mWindow->CanvasPaint(static_cast<QPaintEvent *>(event));
        return true;
    case QEvent::Resize:
        mWindow->CanvasResize(static_cast<QResizeEvent *>(event));
        return true;
    case QEvent::MouseButtonPress:
        mWindow->mousePressEvent(static_cast<QMouseEvent *>(event));
        break;
    case QEvent::MouseButtonRelease:
        mWindow->mouseReleaseEvent(static_cast<QMouseEvent *>(event));
        break;
    case QEvent::MouseButtonDblClick:
        mWindow->mouseDoubleClickEvent(static_cast<QMouseEvent *>(event));
        break;
    case QEvent::MouseMove:
        mWindow->mouseMoveEvent(static_cast<QMouseEvent *>(event));
        break;
    case QEvent::Wheel:
        mWindow->wheelEvent(static_cast<QWheelEvent *>(event));
        break;
    case QEvent::ContextMenu:
        mWindow->contextMenuEvent(static_cast<QContextMenuEvent *>(event));
        break;
    case QEvent::Gesture:
        if (QGesture *pinch = static_cast<QGestureEvent *>(event)->gesture(Qt::PinchGesture))
            mWindow->PinchTriggered(static_cast<QPinchGesture *>(pinch));
        break;
    default:
        return QWidget::event(event);
    }
    // Otherwise the toolkit would offer it to the window as well.
    event->accept();
    return true;
}

bool TWindow::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:
        // Left over by the menu bar or a widget of the window's own, and not in the
        // coordinates of a picture.
        event->ignore();
        return false;
    case QEvent::ContextMenu: {
        const auto *request = static_cast<QContextMenuEvent *>(event);
        if (!Canvas() || request->reason() != QContextMenuEvent::Keyboard)
            return QMainWindow::event(event);
        const QPoint centre = Canvas()->rect().center();
        QContextMenuEvent onCanvas(QContextMenuEvent::Keyboard, centre, Canvas()->mapToGlobal(centre));
        contextMenuEvent(&onCanvas);
        return true;
    }
    default:
        return QMainWindow::event(event);
    }
}

void TWindow::CanvasPaint(QPaintEvent *)
{
    QPainter painter(Widget());
    const int mode = painter.background().color().redF() < 0.5;
    if (mode != backgroundMode)
        emit backgroundModeChanged(mode);
    DrawCanvas(&painter);
}

void TWindow::DrawCanvas(QPainter *painter)
{
    DrawDisplayObjects(painter);
    if (selection)
        selection->Draw(painter);
}

void TWindow::ReadModifiers(Qt::KeyboardModifiers modifiers)
{
    shiftDown = modifiers & Qt::ShiftModifier;
    controlDown = modifiers & Qt::ControlModifier;
    const bool altWasDown = std::exchange(altDown, modifiers & Qt::AltModifier);
    if (altDown != altWasDown && Canvas())
        ShowToolCursor(Canvas(), altDown);
}

void TWindow::mousePressEvent(QMouseEvent *event)
{
    if (FrontWindow != this)
        Activate();
    const QPoint position = event->pos();
    const QSize size = CanvasSize();
    if (position.x() < 0 || position.x() > size.width() || position.y() < 0 || position.y() > size.height())
        return;
    pressPoint = lastPoint = currentPoint = position;
    if (event->button() != Qt::LeftButton)
        return;
    ReadModifiers(event->modifiers());
    mouseDown = true;
    mCopied = false;

    const int tool = CurrentTool();
    TObject *const hit = displayObjects ? displayObjects->FindAt(position) : nullptr;
    if (hit && hit->MousePress(event, tool)) {
        currentObject = hit;
        Widget()->update();
        return;
    }
    if (PressWithTool(tool, position))
        Widget()->update();
}

/// False when the tool did nothing.
bool TWindow::PressWithTool(int tool, const QPoint &position)
{
    const bool onSelection = selection && selection->HitTest(position);
    switch (tool) {
    case kPointerTool:
        if (!selection)
            return false;
        if (selection->IsSelected())
            selection->SetSelected(onSelection);
        else if (onSelection && !selection->Contains(position, true))
            selection->SetSelected(true);
        return true;
    case kZoomTool: {
        const double step = shiftDown ? 2 : 1.1;
        zoom *= altDown ? 1 / step : step;
        return true;
    }
    case kRectangleSelectionTool:
        DeselectAll();
        if (!onSelection)
            SetSelection(new TSelection(position, this));
        return true;
    case kOvalSelectionTool:
        DeselectAll();
        if (!onSelection)
            SetSelection(new TOvalSelection(position, this));
        return true;
    case kPolygonSelectionTool:
        DeselectAll();
        if (selection && !selection->complete) {
            selection->AddVertex(position);
            if (selection->complete)
                SetCurrentTool(kPointerTool);
        } else if (!onSelection || selection->GetType() != Code("psel")) {
            SetSelection(new TPolygonSelection(position, this));
            selection->SetSelected(true);
        }
        return true;
    default:
        return false;
    }
}

void TWindow::mouseMoveEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    const QPoint step = event->pos() - lastPoint;
    currentPoint = lastPoint = event->pos();

    const int tool = CurrentTool();
    if (tool == kPolygonSelectionTool) {
        // The open polygon follows the mouse without a button.
        if (selection && !selection->complete)
            Widget()->update();
        return;
    }
    if (!mouseDown)
        return;
    if (tool == kPointerTool && currentObject) {
        DragObjects(event, step);
    } else if (tool == kPointerTool) {
        if (!selection || !selection->IsSelected())
            return;
        selection->MouseMove(event, tool);
    } else if (tool == kZoomTool) {
        TObject *const frame = displayObjects ? displayObjects->FindOfType(Code("tsel"), 0) : nullptr;
        if (!frame)
            return;
        frame->MouseMove(event, tool);
    } else if (tool == kRectangleSelectionTool || tool == kOvalSelectionTool) {
        if (!selection)
            return;
        selection->MouseMove(event, tool);
    } else {
        return;
    }
    Widget()->update();
}

void TWindow::DragObjects(QMouseEvent *event, const QPoint &step)
{
    // With Alt held the drag takes a copy along and leaves the object in place.
    if (altDown && !std::exchange(mCopied, true)) {
        TObject *const copy = currentObject->Clone();
        currentObject->SetSelected(false);
        copy->SetSelected(true);
        AddDisplayObject(copy);
    }
    if (displayObjects->CountSelected() == 1)
        currentObject->MouseMove(event, kPointerTool);
    else
        MoveSelectedObjects(step.x(), step.y());
}

void TWindow::mouseReleaseEvent(QMouseEvent *)
{
    mouseDown = secondMouseFlag = doubleClicked = false;
}

void TWindow::mouseDoubleClickEvent(QMouseEvent *)
{
    doubleClicked = true;
    const int tool = CurrentTool();
    if (tool == kZoomTool) {
        ResetZoom();
    } else if (tool == kPolygonSelectionTool && selection && !selection->complete) {
        selection->Complete(true, false);
        SetCurrentTool(kPointerTool);
        Widget()->update();
    }
}

void TWindow::wheelEvent(QWheelEvent *event)
{
    const double factor = std::pow(1.2, event->angleDelta().y() / 240.0);
    if (std::abs(1 - factor) < 0.01)
        return;
    zoom *= factor;
    Widget()->update();
}

void TWindow::PinchTriggered(QPinchGesture *gesture)
{
    if (gesture->changeFlags() & QPinchGesture::ScaleFactorChanged)
        zoom *= gesture->scaleFactor();
    Widget()->update();
}

void TWindow::contextMenuEvent(QContextMenuEvent *event)
{
    event->ignore();
}

void TWindow::keyPressEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    if (const QPoint step = ArrowStep(event->key()); !step.isNull()) {
        if (AnySelected()) {
            MoveSelectedObjects(step.x(), step.y());
        } else if (selection && selection->IsSelected()) {
            selection->MoveBy(step.x(), step.y());
            Widget()->update();
        }
        return;
    }
    switch (event->key()) {
    case Qt::Key_X:
    case Qt::Key_Backspace:
    case Qt::Key_Delete:
        if (AnySelected())
            DeleteSelectedObjects();
        else if (selection && selection->IsSelected())
            SetSelection(nullptr);
        break;
    default: QMainWindow::keyPressEvent(event);
    }
}

void TWindow::keyReleaseEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    QMainWindow::keyReleaseEvent(event);
}
