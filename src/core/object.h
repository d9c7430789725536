#pragma once

#include "core/codes.h"
#include "core/mapping.h"
#include "core/view.h"

#include <QRegion>
#include <QString>

#include <memory>

class QContextMenuEvent;
class QKeyEvent;
class QMouseEvent;
class QPainter;
class QWheelEvent;
class TObject;
class TOwnerList;

/// Name of an object, which owns the record.
class TObjectInfo {
public:
    explicit TObjectInfo(const QString &name = {}) : name(name) {}
    virtual ~TObjectInfo() = default;
    virtual void Print(); ///< the name as one line to the log

    QString name;
    TObject *object = nullptr;
};

/// Root of every document and of everything drawn over images and graphs: a
/// rectangle that can be shown, hit, moved and asked for its place.
///
/// The list that holds an object owns it, unless the object says otherwise
/// (IsOwned). A list never deletes its items itself: it calls LetGo, which
/// deletes a plain object and gives back the reference to a document.
///
/// Coordinate questions go to the object it belongs to, then to the view that shows it;
/// for a free object, screen and image are the same. The pointers to both are cleared
/// when the object leaves them.
class TObject : public TMapped {
public:
    explicit TObject(TView *view = nullptr);
    TObject(const TObject &source); ///< takes bounds, zoom and tag only
    TObject &operator=(const TObject &) = delete;
    virtual ~TObject();             ///< leaves its list first

    /// For copy constructors of kinds: bounds, zoom and tag of the source, and
    /// nothing that ties the source to its place.
    void CopyFrom(const TObject &source);

    /// Ends the hold of the list or window that owned the object.
    virtual void LetGo() { delete this; }

    virtual void Redraw(); ///< paints itself at once, outside a paint event
    virtual void Draw(QPainter *painter);
    virtual void Update(); ///< asks its view to repaint later

    virtual void MoveCenterTo(int x, int y);
    virtual void MoveTo(int v, int h); ///< upper left corner, vertical first
    virtual void MoveBy(int dx, int dy);
    virtual void SetSize(int width, int height); ///< keeps the centre
    virtual void SetBounds(int left, int top, int right, int bottom);
    virtual void SetBounds(const QRect &rect);
    virtual QRect *GetBounds();
    virtual bool Intersects(const IRect &rect);

    virtual bool HitTest(const QPoint &point);
    virtual bool HitTestHandle(const QPoint &point); ///< kinds set the drag mode

    // Input: true when the object has handled it.
    virtual bool MousePress(QMouseEvent *event, int tool);
    virtual bool MouseDoubleClick(QMouseEvent *event, int tool);
    virtual bool MouseMove(QMouseEvent *event, int tool);
    virtual void MouseRelease(QMouseEvent *event, int tool);
    virtual bool ContextMenu(QContextMenuEvent *event);
    virtual bool KeyPress(QKeyEvent *event);
    virtual void Wheel(QWheelEvent *event);

    virtual TObjectInfo *CreateInfo(const QString &name);
    virtual void SetInfo(TObjectInfo *info); ///< takes the record over
    virtual void ShowInfo();                 ///< the record to the log
    virtual QString GetInfoText();           ///< what the Info window tells
    virtual void EditProperties();

    virtual void SetSelected(bool selected);
    virtual bool IsSelected();
    /// Deletes what is selected of an object that holds many. False when that is all of it.
    virtual bool DeleteSelectedPart() { return false; }
    virtual bool IsOwned();
    virtual TCode GetType();
    virtual TObject *Clone();

    virtual void SetZoom(float zoom);
    virtual void ScaleZoom(float factor);
    virtual float GetZoom();

    virtual void SetWidget(TView *view); ///< or none

    TMapping Mapping() const override;

    QRect bounds;                      ///< screen coordinates
    std::unique_ptr<QRegion> region;   ///< outline of shaped selections
    TView *widget = nullptr;           ///< the window or pane that shows it, not owned
    TObject *ownerObject = nullptr;    ///< image of a line trace, not owned
    TOwnerList *ownerList = nullptr;   ///< names the list exactly while in it
    std::unique_ptr<TObjectInfo> info;
    float zoom = 1;                    ///< used when nothing else answers
    TCode typeTag = Code("tobj");
    int dragMode = kNone;              ///< set by the hit tests
    bool selected = false;
    bool ownedByList = true;
    bool hasExtent = false;            ///< has a real shape, is not just begun
};
