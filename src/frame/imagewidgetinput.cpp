/*
 * Turns mouse, wheel, pinch and key events into tool actions, zoom and movement of the picture. A
 * left press sets leftDown and picks a path by the current tool; moves then drag or pan, and the
 * release finishes the action, makes the hit object the current one and announces a changed
 * selection. Offsets and zoom take effect through PlacePicture, so a handler that changes them
 * calls it afterwards. Work on objects and selections is handed to mTools, whose TToolChange
 * result tells what has to be announced.
 */
#include "frame/imagewidget.h"

#include "core/host.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/complexparts.h"
#include "frame/toolcursor.h"
#include "frame/window.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPinchGesture>
#include <QWheelEvent>

#include <cmath>
#include <utility>

namespace {

bool IsMaskTool(int tool)
{
    return tool >= kSpotMaskTool && tool <= kLineMaskTool;
}

} // namespace

// Called after the selection has been set or cleared, since its state decides here whether a
// transform is sent or the link ends.
void TImageWidget::NotifySelectionChange()
{
    Broadcast(Code("chsl"), this);
    if (selection)
        mTools.SendTransform();
    else
        mTools.EndLink();
    update();
}

void TImageWidget::DropSelection()
{
    SetSelection(nullptr);
    NotifySelectionChange();
}

// --- mouse

void TImageWidget::mousePressEvent(QMouseEvent *event)
{
    doubleClickSeen = false;
    if (event->buttons() == event->button()) { // the last release may have gone to another window
        leftDown = false;
        hitObject = nullptr;
    }
    const QPoint position = event->pos();
    // The added pixel lets a press on the right or lower border count: in a view 100 wide, x may
    // run from 0 to 100.
    if (!pressEnabled || !moveEnabled || !image || !rect().adjusted(0, 0, 1, 1).contains(position))
        return;
    ReadModifiers(event->modifiers());
    lastPoint = position;
    mDragStart.Press(position);
    NotifyImageChanged(image.Get(), false);
    if (event->button() != Qt::LeftButton)
        return;

    leftDown = true;
    const int tool = CurrentTool();
    // The decision is put off: PointerPress isn't called yet, so no object is grabbed in case the
    // picture is to be moved.
    mAltDrag = tool == kPointerTool && altDown && panAllowed ? TAltDrag::kWaits : TAltDrag::kNone;
    if (mAltDrag == TAltDrag::kWaits)
        return;
    if (tool == kPointerTool)
        mTools.PointerPress(event);
    else if ((tool != kZoomTool || zoomEnabled) && (!IsMaskTool(tool) || maskToolsAllowed))
        mTools.Press(event, tool);
    DescribeSelected();
    update();
}

void TImageWidget::mouseMoveEvent(QMouseEvent *event)
{
    if (!image)
        return;
    ReadModifiers(event->modifiers());
    if (!leftDown || event->buttons() == Qt::NoButton) {
        DescribeSelected();
        mTools.ShowReadOut(event);
        return;
    }
    const QPoint delta = event->pos() - lastPoint;
    if (!moveEnabled || delta.isNull() || !mDragStart.HasBegun(event->pos()))
        return;
    // lastPoint stays put until the distance is reached, so small steps add up: with a distance of
    // 10, three moves of 4 give 4, 8 and 12, and the pan starts with all 12 pixels.
    if (mAltDrag == TAltDrag::kWaits && delta.manhattanLength() < QApplication::startDragDistance())
        return;
    lastPoint = event->pos();
    const int tool = CurrentTool();
    // From here on it stays a pan until the release, even if Alt is let go meanwhile.
    if (mAltDrag != TAltDrag::kNone)
        mAltDrag = TAltDrag::kPans;
    // With the pointer, a drag that PointerDrag has no use for moves the picture.
    if (tool == kHandTool || mAltDrag == TAltDrag::kPans)
        Pan(delta);
    else if (tool != kPointerTool)
        mTools.Drag(event, tool);
    else if (mTools.PointerDrag(event, delta) == TToolChange::kNothing)
        Pan(delta);
    update();
}

void TImageWidget::mouseReleaseEvent(QMouseEvent *event)
{
    // This flag and doubleClickSeen are both taken and cleared before any return, so neither
    // survives into the next click.
    const bool pressed = std::exchange(leftDown, false);
    if (std::exchange(doubleClickSeen, false) || !pressed || !moveEnabled || !image)
        return;
    const TAltDrag altDrag = std::exchange(mAltDrag, TAltDrag::kNone);
    if (altDrag == TAltDrag::kPans)
        return;
    if (altDrag == TAltDrag::kWaits) // a click: it edits what lies there
        mTools.PointerPress(event);
    const int tool = CurrentTool();
    TToolChange change = TToolChange::kNothing;
    if (tool != kZoomTool) {
        change = tool == kPointerTool ? mTools.PointerRelease(event) : mTools.Release(event, tool);
    } else if (zoomEnabled) {
        mTools.ZoomRelease(event);
        PlacePicture();
    }
    currentObject = std::exchange(hitObject, nullptr);
    if (change == TToolChange::kSelection || change == TToolChange::kSelectionGone)
        NotifySelectionChange();
    DescribeSelected();
    update();
}

void TImageWidget::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (!doubleClickEnabled)
        return;
    doubleClickSeen = true;
    ReadModifiers(event->modifiers());
    const int tool = CurrentTool();
    // The release of the first click has already moved the hit object to currentObject.
    if (tool == kPointerTool && currentObject) {
        currentObject->MouseDoubleClick(event, tool);
    } else if (tool == kZoomTool) {
        ResetZoom();
        PlacePicture();
    } else if (tool == kPolygonSelectionTool && mTools.ClosePolygon()) {
        NotifySelectionChange();
    } else if (image && !(doubleClickHook && doubleClickHook(this))) {
        OpenInWindow(altDown);
    }
    update();
}

/// A copy of the shown image, or of all the images there are.
void TImageWidget::OpenInWindow(bool all)
{
    const TImage3D *const shown = VolumeOf(*image);
    // A volume comes before an array. With neither, or with just one image, Alt opens a plain copy
    // like any other double click.
    if (all && shown) {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(*shown));
        volume->SetTitle("Image Volume");
        volume->Show();
    } else if (all && images.size() > 1) {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (const TRef<TImage> &next : images)
            stack->AddImage(new TStackImage(*next, stack.Get()));
        stack->SetName("Image Stack");
        stack->Show();
    } else {
        const auto copy = TRef<TImage>::Adopt(new TImage(*image));
        copy->SetName(image->name);
        copy->SetDisplayRangeMode(1);
        copy->Show();
    }
}

// --- zoom and pan

void TImageWidget::Pan(const QPoint &delta)
{
    if (!panAllowed)
        return;
    xOffset += delta.x();
    yOffset += delta.y();
    PlacePicture();
}

void TImageWidget::wheelEvent(QWheelEvent *event)
{
    // Once accepted, the event ends here, even with zoom off; only turns beside the picture or
    // without vertical movement go on to the parent.
    event->accept();
    if (!zoomEnabled || !image)
        return;
    const int turn = event->angleDelta().y();
    if (turn == 0 || !imageRect.contains(event->position().toPoint())) {
        event->ignore();
        return;
    }
    const double factor = mTools.WheelFactor(turn);
    if (factor == 1)
        return; // no window scrolls by steps that add up here
    mTools.ZoomAt(event->position().toPoint(), factor);
    PlacePicture();
}

void TImageWidget::PinchTriggered(QPinchGesture *gesture)
{
    if (zoomEnabled && image && gesture->changeFlags() & QPinchGesture::ScaleFactorChanged
        && gesture->scaleFactor() != 1) {
        // Zooms about the middle of the view, (200, 150) in one of 400 by 300, not about the
        // fingers.
        mTools.ZoomAt({width() / 2, height() / 2}, gesture->scaleFactor());
        PlacePicture();
    }
}

// --- keys

void TImageWidget::focusInEvent(QFocusEvent *)
{
    if (auto *const document = qobject_cast<TWindow *>(window()); document && pressEnabled)
        document->UsePane(*this);
}

void TImageWidget::keyPressEvent(QKeyEvent *event)
{
    if (!keyEnabled || !image)
        return QWidget::keyPressEvent(event);
    ReadModifiers(ModifiersAfter(event));

    // The arrows step through volumes and stacks.
    const TRef<TImage> pressed = image;
    if (pressed->KeyPress(event)) {
        // A stack holds separate images, so after a step the view has to change to the new one;
        // pressed keeps the old one alive through that.
        if (const TImageStack *const stack = StackOf(*pressed))
            SetImage(stack->currentImage);
        NotifyImageChanged(image.Get(), true);
        return;
    }
    switch (mTools.KeyPress(event->key())) {
    // Unused keys go to the base class, which ignores them so that the parent gets them.
    case TToolChange::kNothing:
        QWidget::keyPressEvent(event);
        return;
    case TToolChange::kSelection:
    case TToolChange::kSelectionGone:
        NotifySelectionChange();
        break;
    case TToolChange::kObjects:
        break;
    }
    DescribeSelected();
    update();
}

void TImageWidget::contextMenuEvent(QContextMenuEvent *event)
{
    if (!image)
        return;
    // No release follows the press that opened the menu.
    leftDown = false;
    mTools.PickForMenu(event->pos());
    update();
    if (currentObject && currentObject->ContextMenu(event)) {
        currentObject = nullptr;
        update();
        return;
    }
    if (!image->isComplex)
        return;
    // The menu works on this image, and the reference keeps it alive if the view changes to
    // another while the menu is open.
    const TRef<TImage> keep = image;
    QMenu menu;
    AddPartsMenu(&menu, keep.Get());
    RunMenu(menu, event->globalPos());
}
