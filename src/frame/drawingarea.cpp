#include "frame/drawingarea.h"

#include "frame/toolcursor.h"

#include <QGestureEvent>
#include <QKeyEvent>

TDrawingArea::TDrawingArea(QWidget *parent) : QWidget(parent)
{
    grabGesture(Qt::PinchGesture);
    ShowToolCursor(*this);
    if (parent)
        parent->installEventFilter(this);
}

TDrawingArea::~TDrawingArea()
{
    DropObjects();
}

void TDrawingArea::GetViewSize(float &width, float &height) const
{
    width = float(this->width());
    height = float(this->height());
}

void TDrawingArea::keyReleaseEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    QWidget::keyReleaseEvent(event);
}

bool TDrawingArea::event(QEvent *event)
{
    if (event->type() != QEvent::Gesture)
        return QWidget::event(event); // touches that nobody takes become those of a mouse
    if (QGesture *const pinch = static_cast<QGestureEvent *>(event)->gesture(Qt::PinchGesture)) {
        leftDown = false; // the first finger takes nothing along
        PinchTriggered(static_cast<QPinchGesture *>(pinch));
    }
    return true;
}

bool TDrawingArea::eventFilter(QObject *watched, QEvent *event)
{
    // No key release arrives once another window has the keyboard.
    if (event->type() == QEvent::WindowDeactivate)
        ReadModifiers(Qt::NoModifier);
    return QWidget::eventFilter(watched, event);
}
