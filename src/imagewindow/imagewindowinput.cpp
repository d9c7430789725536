/*
 * Turns mouse, wheel, pinch and key events into actions of the tools, the display objects and the
 * selection. A press notes its place and button, moves then pan, drag or just read out values, and
 * the release ends the gesture. The tools answer with a TToolChange, which decides whether
 * listeners and a linked transform hear of a changed or vanished selection. hitObject is the
 * object held during a gesture; on release it becomes currentObject, which double clicks and the
 * context menu use.
 */
#include "imagewindow/imagewindow.h"

#include "core/format.h"
#include "core/host.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "core/programstate.h"
#include "displayobjects/peak.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "frame/toolcursor.h"
#include "imagewindow/imagemenu.h"
#include "volumes/volumeparts.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPinchGesture>
#include <QWheelEvent>

#include <cmath>
#include <utility>

namespace {

constexpr int kPeakReach = 6; ///< screen pixels to each side
/// A linked transform of up to this many pixels follows a drag; larger ones wait
/// for its end.
constexpr double kLiveTransformPixels = 512 * 512;

} // namespace

// --- mouse

void TImageWindow::mousePressEvent(QMouseEvent *event)
{
    mDoubleClicked = false;
    // The two are equal only if no other button is held, so a new gesture begins here and
    // leftovers of the last one are dropped.
    if (event->buttons() == event->button()) { // the last release may have gone to another window
        mLeftDown = mRightDown = false;
        hitObject = nullptr;
    }
    // The press that activates the window does nothing else.
    const QPoint position = event->pos();
    // The area is one pixel larger to the right and below, so a press just past these edges still
    // counts.
    if (!isActiveWindow() || !Widget()->rect().adjusted(0, 0, 1, 1).contains(position))
        return;
    BecomeFront();
    mLastPoint = position;
    mDragStart.Press(position);
    NotifyImageChanged(image.Get(), false);
    if (event->button() == Qt::RightButton)
        mRightDown = true;
    // A right press is only remembered: moves may pan with it, and no tool sees it.
    if (event->button() != Qt::LeftButton)
        return;

    ReadModifiers(event->modifiers());
    mLeftDown = true;
    const int tool = CurrentTool();
    if (tool != kPointerTool) {
        mTools.Press(event, tool);
    } else {
        mTools.PointerPress(event);
        // Peaks come last: an object or a selected selection under the pointer tool has precedence
        // over them.
        if (!hitObject && !(selection && selection->IsSelected()))
            PickPeak3D(position);
    }
    Widget()->update();
    DescribeSelected();
}

void TImageWindow::mouseMoveEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    // mLeftDown may still be set when the release went to another window. The event then reports
    // no buttons, and the move only reads out.
    if (!(mLeftDown || mRightDown) || event->buttons() == Qt::NoButton) {
        DescribeSelected();
        mTools.ShowReadOut(event);
        return;
    }
    const QPoint delta = event->pos() - mLastPoint;
    // mLastPoint stays at the press until the drag has begun, so the first step includes the way
    // covered up to then.
    if (delta.isNull() || !mDragStart.HasBegun(event->pos()))
        return;
    const int tool = CurrentTool();

    // The hand pans with either button, the pointer here only with the right one, as its left
    // button may drag something.
    if (tool == kHandTool || (tool == kPointerTool && !mLeftDown)) {
        Pan(delta);
    } else if (tool == kPointerTool) {
        switch (mTools.PointerDrag(event, delta)) {
        // The pointer took hold of nothing, so the picture itself moves.
        case TToolChange::kNothing:
            Pan(delta);
            break;
        case TToolChange::kSelection:
            // A selection of 512 x 512 is sent on with each step; one of 600 x 500 is 300000
            // pixels, above the limit of 262144, and the linked transform gets it from
            // mouseReleaseEvent.
            NotifySelectionChange(selection->imageRect.Width() * selection->imageRect.Height()
                                <= kLiveTransformPixels);
            break;
        default:
            break;
        }
    } else if (mLeftDown) {
        mTools.Drag(event, tool);
    }
    mLastPoint = event->pos();
    Widget()->update();
    if (hitObject)
        ShowInfoOfObject(hitObject);
    else if (selection && selection->IsSelected())
        ShowInfoOfObject(selection.get());
}

void TImageWindow::mouseReleaseEvent(QMouseEvent *event)
{
    const bool pressed = std::exchange(mLeftDown, false);
    mRightDown = false;
    // The release that ends a double click does nothing more, nor does one without a left press in
    // this window. Both flags are cleared by then.
    if (std::exchange(mDoubleClicked, false) || !pressed)
        return;
    ReadModifiers(event->modifiers());

    const int tool = CurrentTool();
    TToolChange change = TToolChange::kNothing;
    if (tool == kZoomTool) {
        mTools.ZoomRelease(event);
        PlacePicture();
    } else {
        change = tool == kPointerTool ? mTools.PointerRelease(event) : mTools.Release(event, tool);
    }
    // Empties hitObject at the same time, so later moves don't describe an object that is no
    // longer held.
    currentObject = std::exchange(hitObject, nullptr);
    if (change == TToolChange::kSelection)
        NotifySelectionChange();
    else if (change == TToolChange::kSelectionGone)
        NotifySelectionGone();
    DescribeSelected();
    // A selection or another object decides which commands there are.
    on_actionEditMenuAboutToShow();
    on_actionCommandMenuAboutToShow();
    Widget()->update();
}

void TImageWindow::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Qt sends another release after the double click; this tells mouseReleaseEvent to pass over
    // it.
    mDoubleClicked = true;
    switch (CurrentTool()) {
    case kPointerTool:
        if (currentObject)
            currentObject->MouseDoubleClick(event, kPointerTool);
        break;
    case kZoomTool:
        ResetZoom();
        break;
    case kPolygonSelectionTool:
        if (mTools.ClosePolygon())
            NotifySelectionChange();
        break;
    }
    Widget()->update();
}

/// Finds the highest 3-D peak under the mouse: a click selects it, or deselects it
/// when it is selected, and with Alt deletes it.
void TImageWindow::PickPeak3D(const QPoint &point)
{
    const TImage3D *const shown = VolumeOf(*image);
    if (!shown || !shown->peakList)
        return;
    const TImage3D &volume = *shown;
    TListArray<TPeak3D> &peaks = *volume.peakList;
    int highest = -1;
    for (int i = 0; i < peaks.Count(); ++i) {
        const TPeak3D &peak = *peaks.ItemAt(i);
        // Depths are compared after rounding: a peak at z 11.6 is found while depth 12 is shown.
        if (volume.peaksAtCurrentDepth && RoundToInt(peak.z) != ShownDepth(volume))
            continue;
        DPoint place(peak.x, peak.y);
        // The comparison is made in screen pixels, so the reach is the same at every zoom: a
        // square of 13 x 13 pixels around the mouse.
        ImageToScreen(place);
        if (std::abs(RoundToInt(place.x) - point.x()) <= kPeakReach
            && std::abs(RoundToInt(place.y) - point.y()) <= kPeakReach
            && (highest < 0 || peak.value1 > peaks.ItemAt(highest)->value1))
            highest = i;
    }
    if (highest >= 0 && altDown) {
        peaks.RemoveAt(highest);
        return;
    }

    // Must be found out before the loop clears the flags, or a click on the selected peak would
    // select it again. A click beside all peaks gives false too, and so deselects.
    const bool selects = highest >= 0 && !peaks.ItemAt(highest)->selected;
    for (const auto &peak : peaks.Items())
        peak->selected = false;
    peaks.selectedIndex = selects ? highest : -1;
    if (!selects)
        return;
    TPeak3D &peak = *peaks.ItemAt(highest);
    peak.selected = true;
    const int x = RoundToInt(peak.x), y = RoundToInt(peak.y), z = RoundToInt(peak.z);
    QString text = QString::asprintf("Peak at [ %d, %d, %d] : ", x, y, z) + DecimalText(peak.value1, 4);
    // Rounding can lead out of the volume, so the indices are tested before the voxel is read: z
    // 63.7 with nz 64 becomes 64, and the complex value is left out.
    if (volume.isComplex && x >= 0 && x < volume.nx && y >= 0 && y < volume.ny && z >= 0 && z < volume.nz) {
        const float *const voxel = volume.voxels.ShownPtr(x, y, z);
        text += "  Complex Value (" + DecimalText(voxel[0], 4) + ", " + DecimalText(voxel[1], 4) + ')';
    }
    WriteToLog(text + '\n');
}

// --- zoom and pan

void TImageWindow::Pan(const QPoint &delta)
{
    xOffset += delta.x();
    yOffset += delta.y();
    PlacePicture();
}

void TImageWindow::ZoomCentre(double factor)
{
    // Zooms about the middle of what is visible of the picture. On a canvas 400 wide with the
    // picture starting at x 300, that is x 350; if nothing is visible, the middle of the canvas
    // serves.
    const QRect canvas(QPoint(0, 0), CanvasSize()), seen = imageRect & canvas;
    const QRect &middle = seen.isEmpty() ? canvas : seen;
    mTools.ZoomAt(middle.topLeft() + QPoint(middle.width() / 2, middle.height() / 2), factor);
    PlacePicture();
}

void TImageWindow::wheelEvent(QWheelEvent *event)
{
    if (FrontImageWindow != this)
        return;
    // A factor of 1 means no zoom, but the event is accepted all the same.
    if (const double factor = mTools.WheelFactor(event->angleDelta().y()); factor != 1)
        ZoomCentre(factor);
    event->accept();
}

void TImageWindow::PinchTriggered(QPinchGesture *gesture)
{
    mLeftDown = false; // the first finger takes nothing along
    // The factor is that since the last step of the gesture, not since its start, so the steps
    // multiply up to the whole pinch.
    if (gesture->changeFlags() & QPinchGesture::ScaleFactorChanged && gesture->scaleFactor() != 1)
        ZoomCentre(gesture->scaleFactor());
}

// --- keys

void TImageWindow::keyPressEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    // A key may put another image of the stack into the window.
    const TRef<TImage> pressed = image;
    if (pressed->KeyPress(event))
        return;
    // The tools get the key only if the image had no use for it, and Qt only if the tools had none
    // either.
    switch (mTools.KeyPress(event->key())) {
    case TToolChange::kNothing:
        QMainWindow::keyPressEvent(event);
        return;
    case TToolChange::kSelection:
        NotifySelectionChange();
        break;
    case TToolChange::kSelectionGone:
        NotifySelectionGone();
        break;
    // Neither listeners nor the linked transform need to hear of this; the display and the menus
    // are renewed below.
    case TToolChange::kObjects:
        break;
    }
    DescribeSelected();
    on_actionEditMenuAboutToShow();
    on_actionCommandMenuAboutToShow();
    Widget()->update();
}

// --- context menu

void TImageWindow::contextMenuEvent(QContextMenuEvent *event)
{
    // No release follows the press that opened the menu.
    mRightDown = false;
    mTools.PickForMenu(event->pos());
    Widget()->update();

    // An object's menu may run a command that closes and deletes this window. The pointer then
    // becomes null, and no member may be touched after that.
    const QPointer<TImageWindow> window = this;
    if (currentObject && currentObject->GetType() == Code("imag")) {
        QMenu menu;
        connect(menu.addAction("Merge"), &QAction::triggered, this, &TImageWindow::MergeFloatingImage);
        RunMenu(menu, event->globalPos());
        return;
    }
    if (currentObject && currentObject->ContextMenu(event)) {
        if (window) {
            // The command may have removed the object, so the pointer isn't kept.
            currentObject = nullptr;
            Widget()->update();
        }
        return;
    }
    if (!window)
        return;
    // With Alt the flat menu opens here; otherwise the image handles the event itself.
    if (event->modifiers() & Qt::AltModifier)
        RunImageMenu(image.Get(), event, true);
    else
        image->ContextMenu(event);
}

/// A pasted image floats over the window's own until it is merged with it.
void TImageWindow::MergeFloatingImage()
{
    // The cast relies on contextMenuEvent, which offers this command only while the current object
    // is an image.
    auto *const floating = static_cast<TImage *>(currentObject);
    // A copy, because ScreenToImage converts it in place and the bounds of the floating image must
    // stay on the canvas.
    DRect place(*floating->GetBounds());
    ScreenToImage(place);
    // The values are taken before the floating image is removed, as it may not outlive that.
    image->Paste(*floating, RoundToInt(place.left), RoundToInt(place.top));
    RemoveDisplayObject(floating);
    SetModified(true);
}
