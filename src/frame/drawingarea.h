#pragma once

#include "core/lists.h"
#include "core/messages.h"
#include "core/view.h"

#include <QWidget>

#include <memory>

class QGestureEvent;
class QPinchGesture;
class TLineTrace;
class TSelection;

/// Base of the embeddable views: a picture with display objects and a selection
/// over it. The window around it switches kinds of input on and off.
class TDrawingArea : public QWidget, public TCommander, public TView {
    Q_OBJECT

public:
    explicit TDrawingArea(QWidget *parent);
    ~TDrawingArea() override;

    TCode Kind() const override { return kind; }
    QWidget *Widget() const override { return const_cast<TDrawingArea *>(this); }
    TDisplayObjectList *DisplayObjects() const override { return displayObjects.get(); }
    TSelection *CurrentSelection() const override { return selection.get(); }
    void SetSelection(TSelection *newSelection) override;
    void AddDisplayObject(TObject *object) override;
    void RemoveDisplayObject(TObject *object) override;
    float GetZoom() const override { return float(zoom); }
    QRect GetViewRect() const override { return rect(); }
    void GetViewSize(float &width, float &height) const override;
    void ResetZoom() override;
    TMapping Mapping() const override { return {{offsetX, offsetY}, {zoom, zoom}, {}}; }

    virtual TLineTrace *CurrentLineTrace() const; ///< the newest
    void DeleteSelectedObjects();
    void DeselectAll();
    bool AnySelected() const;
    void MoveSelected(int dx, int dy);
    void DrawObjects(QPainter *painter); ///< oldest first

    TCode kind = Code("area");
    double zoom = 1, gestureZoom = 1;
    double offsetX = 0, offsetY = 0;
    bool leftDown = false, rightDown = false, doubleClickSeen = false;
    QPoint lastPoint, pressPoint;
    bool shiftDown = false, altDown = false, controlDown = false;
    bool maskToolsAllowed = false;
    bool pressEnabled = true, keyEnabled = true, moveEnabled = true, doubleClickEnabled = true;
    bool zoomEnabled = false;
    std::unique_ptr<TSelection> selection;
    TObject *currentObject = nullptr; ///< being dragged or edited, or none
    TObject *hitObject = nullptr;     ///< under the last press, or none
    std::unique_ptr<TDisplayObjectList> displayObjects;

protected:
    bool event(QEvent *event) override; ///< touches and gestures
    bool eventFilter(QObject *watched, QEvent *event) override;
    virtual void PointerToolPress(QMouseEvent *event) {}
    virtual bool GestureEvent(QGestureEvent *event);
    virtual int PinchTriggered(QPinchGesture *gesture);

    virtual void ForgetObject(TObject *object);
    void ReadModifiers(Qt::KeyboardModifiers modifiers);
};
