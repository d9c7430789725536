/*
 * Lets tests work on display objects with real Qt events, but without an image window. A gesture
 * in image pixels goes through OnScreen() to Send(), which hands a mouse event to this same
 * widget; the handlers below then choose the object or selection that gets it. The press sets
 * hitObject and the release clears it, so that a drag stays with the object it began on, even
 * where the pointer leaves it. Zoom and offsets, set in the constructor, place the picture.
 */
#pragma once

#include "core/numbers.h"
#include "core/object.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/objectview.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QWidget>

/// A view for tests of display objects: a widget with a picture at any zoom and
/// offset. Its mouse events go to the objects as those of the pointer tool do in an
/// image window: the hit object, else the selection, takes the press and the drag.
///
///     TTestView view(256, 256, 4);
///     view.AddDisplayObject(new TRuler(…));
///     view.Drag({10, 10}, {30, 10});        // image pixels
class TTestView : public QWidget, public TObjectView {
public:
    explicit TTestView(int width = 256, int height = 256, double zoom = 1, const DPoint &offset = {20, 10})
        : pictureSize(width, height)
    {
        this->zoom = zoom;
        xOffset = offset.x;
        yOffset = offset.y;
        // The offset is left free on both sides: 256 pixels at zoom 4 with an offset of 20 make a
        // width of 1064.
        resize(RoundToInt(width * zoom + 2 * offset.x), RoundToInt(height * zoom + 2 * offset.y));
        // Qt needn't clear the background, as paintEvent() fills the whole widget.
        setAttribute(Qt::WA_OpaquePaintEvent);
    }
    // The image can't be null, as its size is read at once, and has to outlive its use by the
    // view.
    explicit TTestView(TImage *image, double zoom = 1, const DPoint &offset = {20, 10})
        : TTestView(image->width, image->height, zoom, offset)
    {
        this->image = image;
    }
    // Done here, while the overrides of this class still apply; in the destructors of the bases,
    // virtual calls no longer reach them.
    ~TTestView() override { DropObjects(); }

    // --- the view
    TCode Kind() const override { return kind; }
    QWidget *Widget() const override { return const_cast<TTestView *>(this); }
    TImage *ShownImage() const override { return image; }
    QRect GetViewRect() const override
    {
        return {RoundToInt(xOffset), RoundToInt(yOffset), RoundToInt(pictureSize.width() * zoom),
                RoundToInt(pictureSize.height() * zoom)};
    }
    // The size of the whole widget with its margins, not that of the picture: 296 × 276 for the
    // defaults.
    void GetViewSize(float &viewWidth, float &viewHeight) const override
    {
        viewWidth = float(width());
        viewHeight = float(height());
    }

    // --- gestures, in image pixels; each step is an event of its own
    void Press(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseButtonPress, point, modifiers);
    }
    void MoveTo(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseMove, point, modifiers);
    }
    void Release(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseButtonRelease, point, modifiers);
    }
    // Sends the double click alone, without the press and releases that a user's would bring, so
    // hitObject stays as it is.
    void DoubleClick(const DPoint &point) { Send(QEvent::MouseButtonDblClick, point, {}); }
    void Click(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Press(point, modifiers);
        Release(point, modifiers);
    }
    void Drag(const DPoint &from, const DPoint &to, Qt::KeyboardModifiers modifiers = {})
    {
        Press(from, modifiers);
        // A stop halfway gives the object two moves: from 10 to 30 it sees 20, then 30.
        MoveTo({(from.x + to.x) / 2, (from.y + to.y) / 2}, modifiers);
        MoveTo(to, modifiers);
        Release(to, modifiers);
    }
    /// What the view looks like at this moment.
    QImage Picture() { return grab().toImage(); }
    /// The colour at an image point.
    QColor ColorAt(const DPoint &point) { return Picture().pixelColor(OnScreen(point)); }
    QPoint OnScreen(const DPoint &point) const
    {
        // Events get whole screen pixels, so the place that an object sees can differ a little
        // from the point asked for.
        const DPoint place = (edges ? Mapping().OfEdges() : Mapping()).ToScreen(point);
        return {RoundToInt(place.x), RoundToInt(place.y)};
    }

    TCode kind = Code("iwnd");
    QSize pictureSize;
    bool edges = false; ///< what the points of gestures are: for selections edges, else positions
    TImage *image = nullptr; ///< not owned

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::darkGray);
        painter.fillRect(GetViewRect(), Qt::white);
        if (image) {
            // Comes before displayImage is read, at each painting.
            image->MakeDisplayImage(true);
            painter.drawImage(GetViewRect(), image->displayImage);
        }
        DrawDisplayObjects(&painter);
        if (selection)
            selection->Draw(&painter);
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        hitObject = ObjectAt(event->pos());
        // An object that is selected already keeps the others selected with it, so that several
        // can be dragged together. Shift keeps them in any case, even when the press hits nothing.
        if (!(hitObject && hitObject->IsSelected()) && !(event->modifiers() & Qt::ShiftModifier))
            DeselectAll();
        if (hitObject) {
            hitObject->SetSelected(true);
            hitObject->MousePress(event, 0);
        } else if (selection) {
            // Reached only when no object was hit. A press beside the selection deselects it, and
            // mouseMoveEvent() then leaves it alone.
            selection->SetSelected(selection->HitTest(event->pos()));
        }
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (hitObject)
            hitObject->MouseMove(event, 0);
        else if (selection && selection->IsSelected())
            selection->MouseMove(event, 0);
    }
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (hitObject)
            hitObject->MouseRelease(event, 0);
        else if (selection)
            selection->MouseRelease(event, 0);
        // Otherwise later moves would still go to this object.
        hitObject = nullptr;
    }
    void mouseDoubleClickEvent(QMouseEvent *event) override
    {
        // Looks for the object anew, as hitObject is only set between press and release.
        if (TObject *object = ObjectAt(event->pos()))
            object->MouseDoubleClick(event, 0);
    }
    void contextMenuEvent(QContextMenuEvent *event) override
    {
        if (TObject *object = ObjectAt(event->pos()))
            object->ContextMenu(event);
    }

private:
    void Send(QEvent::Type type, const DPoint &point, Qt::KeyboardModifiers modifiers)
    {
        const QPoint place = OnScreen(point);
        // As in Qt's own events, a move names no button as its cause but the left one as held, and
        // a release names the left one with none held any more. A MoveTo() is thus a drag even
        // without a Press() before it.
        const bool moves = type == QEvent::MouseMove, ends = type == QEvent::MouseButtonRelease;
        QMouseEvent event(type, place, mapToGlobal(place), moves ? Qt::NoButton : Qt::LeftButton,
                          ends ? Qt::NoButton : Qt::LeftButton, modifiers);
        // Handled before this returns, so a test can check the effect right after the gesture, and
        // the event can live on the stack.
        QApplication::sendEvent(this, &event);
    }
};
