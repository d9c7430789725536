#include "frame/drawingarea.h"

#include "core/object.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "frame/toolcursor.h"

#include <QGestureEvent>
#include <QKeyEvent>

#include <utility>

TDrawingArea::TDrawingArea(QWidget *parent) : QWidget(parent)
{
    setAttribute(Qt::WA_AcceptTouchEvents);
    grabGesture(Qt::PinchGesture);
    ShowToolCursor(this, false);
    if (parent)
        parent->installEventFilter(this);
}

TDrawingArea::~TDrawingArea()
{
    // Here, since the objects may ask their view while they go.
    displayObjects.reset();
    selection.reset();
}

// ---- display objects

void TDrawingArea::AddDisplayObject(TObject *object)
{
    if (!displayObjects) {
        displayObjects = std::make_unique<TDisplayObjectList>();
        displayObjects->itemLeft = [this](TObject *left) { ForgetObject(left); };
    }
    displayObjects->Append(object);
    object->SetDisplayArea(this);
    update();
}

void TDrawingArea::RemoveDisplayObject(TObject *object)
{
    if (!displayObjects || displayObjects->IndexOf(object) < 0)
        return;
    displayObjects->Remove(object);
    update();
}

void TDrawingArea::ForgetObject(TObject *object)
{
    if (currentObject == object)
        currentObject = nullptr;
    if (hitObject == object)
        hitObject = nullptr;
}

void TDrawingArea::DeleteSelectedObjects()
{
    while (TObject *const object = displayObjects ? displayObjects->FindSelected() : nullptr)
        RemoveDisplayObject(object);
    currentObject = nullptr;
    update();
}

void TDrawingArea::DeselectAll()
{
    if (!displayObjects)
        return;
    for (TObject *object : *displayObjects)
        object->SetSelected(false);
    currentObject = nullptr;
    update();
}

bool TDrawingArea::AnySelected() const
{
    return displayObjects && displayObjects->FindSelected();
}

void TDrawingArea::MoveSelected(int dx, int dy)
{
    if (!displayObjects || (dx == 0 && dy == 0))
        return;
    for (TObject *object : *displayObjects)
        if (object->IsSelected())
            object->MoveBy(dx, dy);
    update();
}

void TDrawingArea::DrawObjects(QPainter *painter)
{
    if (!displayObjects)
        return;
    for (TObject *object : *displayObjects)
        object->Draw(painter);
}

TLineTrace *TDrawingArea::CurrentLineTrace() const
{
    return displayObjects ? static_cast<TLineTrace *>(displayObjects->FindOfType(Code("trac"), 0)) : nullptr;
}

// ---- the selection

void TDrawingArea::SetSelection(TSelection *newSelection)
{
    if (newSelection == selection.get())
        return;
    ForgetObject(selection.get());
    selection.reset(newSelection);
    update();
}

// ---- the view

void TDrawingArea::GetViewSize(float &width, float &height) const
{
    width = float(this->width());
    height = float(this->height());
}

void TDrawingArea::ResetZoom()
{
    zoom = 1;
    offsetX = offsetY = 0;
    update();
}

// ---- input that all views share

void TDrawingArea::ReadModifiers(Qt::KeyboardModifiers modifiers)
{
    shiftDown = modifiers & Qt::ShiftModifier;
    controlDown = modifiers & Qt::ControlModifier;
    const bool altWasDown = std::exchange(altDown, modifiers & Qt::AltModifier);
    if (altDown != altWasDown)
        ShowToolCursor(this, altDown);
}

bool TDrawingArea::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::TouchBegin:
        gestureZoom = zoom;
        event->accept();
        return true;
    case QEvent::Gesture:
        return GestureEvent(static_cast<QGestureEvent *>(event));
    default:
        return QWidget::event(event);
    }
}

bool TDrawingArea::eventFilter(QObject *watched, QEvent *event)
{
    // No key release arrives once another window has the keyboard.
    if (event->type() == QEvent::WindowDeactivate)
        ReadModifiers(Qt::NoModifier);
    return QWidget::eventFilter(watched, event);
}

bool TDrawingArea::GestureEvent(QGestureEvent *event)
{
    if (QGesture *const pinch = event->gesture(Qt::PinchGesture))
        PinchTriggered(static_cast<QPinchGesture *>(pinch));
    return true;
}

int TDrawingArea::PinchTriggered(QPinchGesture *gesture)
{
    const auto factor = float(gesture->scaleFactor());
    if (zoomEnabled && factor != 1 && displayObjects
        && (gesture->changeFlags() & QPinchGesture::ScaleFactorChanged)) {
        for (TObject *object : *displayObjects)
            if (object->IsSelected())
                object->ScaleZoom(factor);
        update();
    }
    return gesture->state();
}
