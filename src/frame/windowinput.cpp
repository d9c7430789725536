/*
 * Routes input and painting between a window and its canvas. The canvas passes its events to the
 * window's handlers in its own coordinates and then accepts them, while the window turns away
 * mouse events that reach it by another way. Painting runs from the canvas through CanvasPaint to
 * DrawCanvas, which printing shares.
 */
#include "frame/window.h"

#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/toolcursor.h"

#include <QGestureEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

TCanvas::TCanvas(TWindow *window) : QWidget(window), mWindow(window)
{
    setObjectName("centralWidget");
    // Without tracking, moves would arrive only while a button is held.
    setMouseTracking(true);
    // Qt sends gesture events only to widgets that have asked for them.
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
        // Null when the event carries no pinch.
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
        // Only a request from the keyboard is moved to the canvas; it gets the middle of the
        // canvas as its place, in local and in global coordinates.
        if (!Canvas() || request->reason() != QContextMenuEvent::Keyboard)
            return QMainWindow::event(event);
        const QPoint centre = Canvas()->rect().center();
        QContextMenuEvent onCanvas(QContextMenuEvent::Keyboard, centre, Canvas()->mapToGlobal(centre));
        contextMenuEvent(&onCanvas);
        return true;
    }
    // Qt sends this when a modal dialog shuts the window off from input.
    case QEvent::WindowBlocked:
        // By a question, perhaps of a job, which is answered by what is seen.
        if (TImage *const image = ShownImage(); image && image->newValues != TNews::kNone)
            image->ShowSoon();
        return QMainWindow::event(event);
    default:
        return QMainWindow::event(event);
    }
}

void TWindow::CanvasPaint(QPaintEvent *)
{
    // Qt allows painting on a widget only during its own paint event, so this has to be called
    // from there, as TCanvas::event does.
    QPainter painter(Widget());
    // 1 for a dark background, 0 for a light one, judged by red alone: 0.2 gives 1. The signal
    // goes out before the drawing, so directly connected receivers have run by then.
    const int mode = painter.background().color().redF() < 0.5;
    if (mode != backgroundMode)
        emit backgroundModeChanged(mode);
    DrawCanvas(&painter);
}

void TWindow::DrawCanvas(QPainter *painter)
{
    DrawDisplayObjects(painter);
    // Drawn last, to lie above the objects.
    if (selection)
        selection->Draw(painter);
}

void TWindow::contextMenuEvent(QContextMenuEvent *event)
{
    // For an event that came through the canvas this has no lasting effect, since TCanvas::event
    // accepts it afterwards.
    event->ignore();
}

void TWindow::keyPressEvent(QKeyEvent *event)
{
    // Read first, so that the modifiers are current for whatever the base class sets off with this
    // key.
    ReadModifiers(ModifiersAfter(event));
    QMainWindow::keyPressEvent(event);
}

void TWindow::keyReleaseEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    QMainWindow::keyReleaseEvent(event);
}
