/*
 * Holds the objects drawn over a view, with its selection and two bare pointers into the list, and
 * carries out what is done to them: adding, selecting, moving, deleting and handing them to
 * another view. Objects enter through AddDisplayObject, whose callback clears those pointers when
 * an object leaves the list. Read and Described are shared by the views and remember what Info
 * last told, so that RefreshReadOut can repeat it and the destructor can withdraw it.
 */
#include "frame/objectview.h"

#include "core/host.h"
#include "core/object.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/toolcursor.h"

#include <QWidget>

#include <utility>

namespace {

/// What Info tells of.
struct {
    // Null until a read-out succeeds and again once that view is destroyed; place counts only
    // while it is set.
    const TObjectView *view = nullptr;
    QPointF place;
} Read;
const TObjectView *Described = nullptr;

} // namespace

TObjectView::TObjectView() = default;

TObjectView::~TObjectView()
{
    if (Read.view == this)
        Read.view = nullptr;
    // Both records compare bare addresses, so one that stayed behind could match a later view at
    // the same address.
    if (Described == this)
        Described = nullptr;
}

void TObjectView::DropObjects()
{
    currentObject = hitObject = nullptr; // a list that dies doesn't tell who leaves it
    displayObjects.reset();
    selection.reset();
}

void TObjectView::AddDisplayObject(TObject *object)
{
    if (!displayObjects) {
        displayObjects = std::make_unique<TDisplayObjectList>();
        // Both pointers may name the same object, hence two separate tests. Capturing this works
        // because the view owns the list.
        displayObjects->itemLeft = [this](const TObject *left) {
            if (currentObject == left)
                currentObject = nullptr;
            if (hitObject == left)
                hitObject = nullptr;
        };
    }
    displayObjects->Append(object);
    object->SetWidget(this);
    if (auto *const mask = dynamic_cast<TMask *>(object)) {
        // A mask is linked one way, a line trace both ways with a different code for each
        // direction.
        LinkListeners(mask, this, Code("cMsk"));
    } else if (auto *const trace = dynamic_cast<TLineTrace *>(object)) {
        LinkListeners(this, trace, Code("chIM"));
        LinkListeners(trace, this, Code("cMrk"));
    }
    Widget()->update();
}

void TObjectView::RemoveDisplayObject(TObject *object)
{
    if (!displayObjects || displayObjects->IndexOf(object) < 0)
        return;
    displayObjects->Remove(object);
    Widget()->update();
}

void TObjectView::SetSelection(TSelection *newSelection)
{
    // Without this test reset would delete the very object that the pointer goes on holding.
    if (newSelection == selection.get())
        return;
    selection.reset(newSelection);
    Widget()->update();
}

std::unique_ptr<TDisplayObjectList> TObjectView::TakeOutObjects()
{
    auto objects = std::make_unique<TDisplayObjectList>();
    // Asks for the oldest anew each round because TakeOut shortens the list. Objects arrive in the
    // new list in the order of their age.
    while (TObject *const object = displayObjects ? displayObjects->OldestItem() : nullptr) {
        displayObjects->TakeOut(object);
        objects->Append(object);
    }
    // release leaves the member null; otherwise the view would still delete an object that the
    // returned list holds.
    if (selection)
        objects->Append(selection.release());
    for (TObject *const object : *objects)
        object->SetWidget(nullptr);
    return objects;
}

void TObjectView::TakeOver(TDisplayObjectList &objects)
{
    // Empties the given list. A selection is told by its type and replaces the view's former one;
    // it needs SetWidget here because SetSelection doesn't call it, while AddDisplayObject does.
    while (TObject *const object = objects.OldestItem()) {
        objects.TakeOut(object);
        if (auto *const chosen = dynamic_cast<TSelection *>(object)) {
            chosen->SetWidget(this);
            SetSelection(chosen);
        } else {
            AddDisplayObject(object);
        }
    }
}

void TObjectView::DrawDisplayObjects(QPainter *painter)
{
    if (!displayObjects)
        return;
    for (TObject *object : *displayObjects)
        object->Draw(painter);
}

void TObjectView::SelectAll()
{
    if (!displayObjects)
        return;
    DeselectAll(); // what was selected of one
    for (TObject *object : *displayObjects)
        object->SetSelected(true);
    currentObject = displayObjects->OldestItem();
    Widget()->update();
}

void TObjectView::DeselectAll()
{
    if (!displayObjects)
        return;
    for (TObject *object : *displayObjects)
        object->SetSelected(false);
    currentObject = nullptr;
    Widget()->update();
}

void TObjectView::DeselectEverything()
{
    DeselectAll();
    if (selection)
        selection->SetSelected(false);
}

bool TObjectView::AnySelected() const
{
    return displayObjects && displayObjects->FindSelected();
}

TObject *TObjectView::ObjectAt(const QPoint &point) const
{
    return displayObjects ? displayObjects->FindAt(point) : nullptr;
}

TObject *TObjectView::NewestOfType(TCode type) const
{
    return displayObjects ? displayObjects->FindOfType(type, 0) : nullptr;
}

void TObjectView::MoveSelectedObjects(int dx, int dy)
{
    if (!displayObjects || (dx == 0 && dy == 0))
        return;
    for (TObject *object : *displayObjects)
        if (object->IsSelected())
            object->MoveBy(dx, dy);
    Widget()->update();
}

void TObjectView::DeleteSelectedObjects()
{
    // An object that deletes just a part of itself stays in the list, the others go whole. The
    // search starts afresh each round, since a running iteration wouldn't survive the removal.
    while (TObject *const object = displayObjects ? displayObjects->FindSelected() : nullptr)
        if (!object->DeleteSelectedPart())
            RemoveDisplayObject(object);
    currentObject = nullptr;
    Widget()->update();
}

void TObjectView::DescribeSelected() const
{
    Described = this;
    // currentObject wins whether or not it is selected. If the object found has no info, no other
    // object is tried: the selection or the image follows.
    TObject *const current = currentObject || !displayObjects ? currentObject : displayObjects->FindSelected();
    if (current && current->info) // peaks tell nothing of themselves
        ShowInfoOfObject(current);
    else if (selection && selection->IsSelected())
        ShowInfoOfObject(selection.get());
    else
        ShowInfoOfObject(ShownImage());
}

void TObjectView::ShowReadOut(const QPointF &place)
{
    // A place beside the picture leaves the former record as it was, even one of another view.
    if (ReadOut(place))
        Read = {this, place};
}

bool TObjectView::IsReadOut() const
{
    return Read.view == this;
}

void TObjectView::RefreshReadOut() const
{
    if (Described == this)
        DescribeSelected();
    if (IsReadOut())
        ReadOut(Read.place);
}

void TObjectView::ResetZoom()
{
    zoom = 1;
    xOffset = yOffset = 0;
    Widget()->update();
}

void TObjectView::ReadModifiers(Qt::KeyboardModifiers modifiers)
{
    shiftDown = modifiers & Qt::ShiftModifier;
    controlDown = modifiers & Qt::ControlModifier;
    // Stores the new state and hands back the old one, so the cursor is set only when Alt changed,
    // and after altDown is up to date.
    const bool altWasDown = std::exchange(altDown, modifiers & Qt::AltModifier);
    if (altDown != altWasDown)
        ShowToolCursor(*this);
}
