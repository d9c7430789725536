/*
 * Supplies the default behaviour of drawable objects: a rectangle to move and hit, a selection
 * flag, an info record, and input handlers that report events as not handled. Zoom and mapping are
 * asked of ownerObject first, then of the widget, and only then come from the object's own
 * defaults. Derived kinds override what they need.
 */
#include "core/object.h"

#include "core/lists.h"
#include "core/report.h"

#include <QPainter>
#include <QWidget>

void TObjectInfo::Print()
{
    PrintToLog(name);
}

TObject::TObject(TView *view) : widget(view) {}

// The other members keep their defaults, so the copy is in no list, has no view and no record, and
// is not selected.
TObject::TObject(const TObject &source)
    : bounds(source.bounds), zoom(source.zoom), typeTag(source.typeTag)
{
}

TObject::~TObject()
{
    // Must happen here, or the list would keep a pointer to a destroyed object.
    if (ownerList)
        ownerList->Forget(this);
}

void TObject::CopyFrom(const TObject &source)
{
    bounds = source.bounds;
    zoom = source.zoom;
    typeTag = source.typeTag;
    // The target may have been in use, so its own record, region and selection go. Its widget,
    // ownerObject and ownerList stay as they are.
    info.reset();
    region.reset();
    selected = false;
}

void TObject::Redraw()
{
    if (!widget || !widget->Widget())
        return;
    QPainter painter(widget->Widget());
    Draw(&painter);
}

void TObject::Draw(QPainter *) {}

void TObject::Update()
{
    if (widget && widget->Widget())
        widget->Widget()->update();
}

void TObject::MoveCenterTo(int x, int y)
{
    bounds.moveCenter({x, y});
}

void TObject::MoveTo(int v, int h)
{
    // QPoint takes the horizontal first, so the arguments change places.
    bounds.moveTopLeft({h, v});
}

void TObject::MoveBy(int dx, int dy)
{
    OffsetRect(bounds, dx, dy);
}

void TObject::SetSize(int width, int height)
{
    // The centre is found with whole halves: from left 10 and width 20, a new width of 30 puts
    // left at 10 + 10 − 15 = 5.
    const int left = bounds.left() + bounds.width() / 2 - width / 2;
    const int top = bounds.top() + bounds.height() / 2 - height / 2;
    SetRectCoords(bounds, left, top, left + width, top + height);
}

void TObject::SetBounds(int left, int top, int right, int bottom)
{
    SetRectCoords(bounds, left, top, right, bottom);
}

void TObject::SetBounds(const QRect &rect)
{
    bounds = rect;
}

QRect *TObject::GetBounds()
{
    return &bounds;
}

bool TObject::Intersects(const IRect &rect)
{
    return bounds.intersects(rect.ToRect());
}

bool TObject::HitTest(const QPoint &point)
{
    return bounds.contains(point);
}

bool TObject::HitTestHandle(const QPoint &)
{
    return false;
}

bool TObject::MousePress(QMouseEvent *, int)
{
    return false;
}

bool TObject::MouseDoubleClick(QMouseEvent *, int)
{
    return false;
}

bool TObject::MouseMove(QMouseEvent *, int)
{
    return false;
}

void TObject::MouseRelease(QMouseEvent *, int) {}

bool TObject::ContextMenu(QContextMenuEvent *)
{
    return false;
}

bool TObject::KeyPress(QKeyEvent *)
{
    return false;
}

void TObject::Wheel(QWheelEvent *) {}

TObjectInfo *TObject::CreateInfo(const QString &name)
{
    if (info)
        info->name = name; // what else the record holds stays
    else
        SetInfo(new TObjectInfo(name));
    return info.get();
}

void TObject::SetInfo(TObjectInfo *record)
{
    // Resetting a unique_ptr to the pointer it already holds would delete the record and keep its
    // address.
    if (record != info.get())
        info.reset(record);
    // Null is allowed and leaves the object without a record.
    if (info)
        info->object = this;
}

void TObject::ShowInfo()
{
    if (info)
        info->Print();
}

QString TObject::GetInfoText()
{
    return info ? info->name : QString();
}

void TObject::EditProperties() {}

void TObject::SetSelected(bool select)
{
    selected = select;
}

bool TObject::IsSelected()
{
    return selected;
}

bool TObject::IsOwned()
{
    return ownedByList;
}

TCode TObject::GetType()
{
    return typeTag;
}

TObject *TObject::Clone()
{
    // Kinds with members of their own must override this, or the clone is a plain TObject. The
    // caller gets a new object that no list holds yet.
    return new TObject(*this);
}

void TObject::SetZoom(float value)
{
    zoom = value;
}

void TObject::ScaleZoom(float factor)
{
    zoom *= factor;
}

float TObject::GetZoom()
{
    // An object on another takes that one's zoom even when it has a widget itself. What SetZoom
    // and ScaleZoom store shows here only when there is neither.
    if (ownerObject)
        return ownerObject->GetZoom();
    return widget ? widget->GetZoom() : zoom;
}

void TObject::SetWidget(TView *view)
{
    widget = view;
}

TMapping TObject::Mapping() const
{
    if (ownerObject)
        return ownerObject->Mapping();
    // The order is that of GetZoom, but the zoom of a free object has no part in its mapping.
    return widget ? widget->Mapping() : TMapping();
}
