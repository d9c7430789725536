/*
 * Turns presses, drags, releases and keys over a picture into changes of the view's display
 * objects, its selection and its zoom. A press finds or makes an object or a selection; the object
 * is left in mView.hitObject, where the drag and the release look for it, while the zoom rectangle
 * is looked up by its type code. With no object hit, the pointer tool turns to the selection. The
 * results tell the caller what has changed. The zoom methods set just the zoom and the offsets, so
 * the caller has to place the picture afterwards.
 */
#include "frame/imagetools.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/line.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/objectview.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float kShortestLine = 5;      // image pixels
constexpr int kSmallestZoomRect = 16;   // screen pixels; smaller ones are clicks
constexpr double kLargestZoom = 256;    // screen pixels for one image pixel
constexpr double kSmallestPicture = 16; // screen pixels of the longer side

/// A widget is told the place in whole pixels of the toolkit. On fine screens there are
/// several in each, and the place in the window still tells which.
QPointF ExactPlace(const QMouseEvent *event)
{
    // The fraction that rounding took from the place in the window is added to the whole place in
    // the widget: 100.25 in the window rounds to 100, so 0.25 is added; 99.75 also rounds to 100
    // and gives -0.25.
    const QPointF inWindow = event->windowPos();
    return event->pos() + (inWindow - inWindow.toPoint());
}

// The type code is compared before the cast, so other objects give null. The object itself must
// not be null.
TMask *AsMask(TObject *object)
{
    return object->GetType() == Code("mask") ? static_cast<TMask *>(object) : nullptr;
}

} // namespace

// --- pointer tool

void TImageTools::PointerPress(QMouseEvent *event)
{
    // Kept for PointerDrag, which measures from here whether an Alt drag has really begun, and
    // lets the copy start here.
    mPressPoint = event->pos();
    TObject *const hit = mView.ObjectAt(event->pos());
    // Also set when nothing was hit: the null sends the following drag and release to the
    // selection instead of an object from an earlier press.
    mView.hitObject = hit;
    if (!hit) {
        mView.DeselectAll();
        if (!mView.selection)
            return;
        if (mView.selection->HitTest(event->pos()))
            mView.selection->MousePress(event, kPointerTool);
        else
            mView.selection->SetSelected(false);
        return;
    }

    // A press on one of several selected objects keeps them, to move them together.
    if (!hit->IsSelected() && !(event->modifiers() & Qt::ShiftModifier))
        mView.DeselectEverything();
    // Current and hit object are the same from here on. PointerDrag takes that as the sign that no
    // copy has been made yet.
    mView.currentObject = hit;
    hit->SetSelected(true);
    hit->MousePress(event, kPointerTool);
}

TToolChange TImageTools::PointerDrag(QMouseEvent *event, const QPoint &delta)
{
    if (mView.hitObject) {
        // The original is current only until its copy has taken over.
        if (event->modifiers() & Qt::AltModifier && mView.hitObject == mView.currentObject) {
            // A click with Alt edits peaks and steps orders, even when the hand shakes.
            const QPoint moved = event->pos() - mPressPoint;
            // Reported as a change although nothing has moved, because kNothing would let the view
            // pan.
            if (mView.hitObject->GetType() == Code("pkLs")
                || moved.manhattanLength() < QApplication::startDragDistance())
                return TToolChange::kObjects;
            // Afterwards the hit object is the copy and the current one the original, so the test
            // above fails for the rest of the drag and one drag makes one copy. The move below
            // already goes to the copy.
            DragCopy(event, mPressPoint);
        }
        mView.hitObject->MouseMove(event, kPointerTool);
        // The others move by whole pixels of the image. The steps are differences of
        // rounded places, so that a long drag loses nothing.
        const QPoint step = ImagePixel(event->pos()) - ImagePixel(event->pos() - delta);
        for (TObject *object : *mView.displayObjects) {
            // Images among the objects move by the screen distance, the rest by image pixels. The
            // hit object is left out below because its MouseMove has dealt with the event already.
            const QPoint &by = object->GetType() == Code("imag") ? delta : step;
            if (object->IsSelected() && object != mView.hitObject)
                object->MoveBy(by.x(), by.y());
        }
        return TToolChange::kObjects;
    }
    if (mView.selection && mView.selection->IsSelected()) {
        mView.selection->MouseMove(event, kPointerTool);
        return TToolChange::kSelection;
    }
    return TToolChange::kNothing;
}

// Half a device pixel is added to take the middle of the screen pixel, which is 0.25 at a pixel
// ratio of 2. Rounding down instead of towards zero matters beside the image: -0.3 has to become
// -1, since 0 would count as the first column or row.
QPoint TImageTools::ImagePixel(const QPointF &point) const
{
    const double middle = 0.5 / mView.Widget()->devicePixelRatioF();
    const DPoint place = mView.Mapping().OfEdges().ToImage(DPoint(point) + DPoint(middle, middle));
    return {int(std::floor(place.x)), int(std::floor(place.y))};
}

// Puts a clone in the place of the hit object in mid-drag. The original is deselected, or the loop
// in PointerDrag would move it along with the copy.
void TImageTools::DragCopy(QMouseEvent *event, const QPoint &start)
{
    TObject *const original = mView.hitObject;
    TObject *const copy = original->Clone();
    original->SetSelected(false);
    AddCopy(copy);
    mView.currentObject = original;
    mView.hitObject = copy;

    // The copy is pressed where the drag took hold of the original.
    QMouseEvent press(QEvent::MouseButtonPress, start, Qt::LeftButton, Qt::LeftButton,
                      event->modifiers() & ~Qt::AltModifier);
    copy->SetSelected(true);
    copy->HitTest(start);
    copy->MousePress(&press, kPointerTool);
    // Repeated after the press, so that the copy ends up selected whatever MousePress did.
    copy->SetSelected(true);
}

void TImageTools::AddCopy(TObject *copy)
{
    mView.AddDisplayObject(copy);
    copy->SetSelected(true);
    if (auto *const line = dynamic_cast<TLine *>(copy))
        line->MoveIntoPicture();
    if (TMask *const mask = AsMask(copy))
        mask->NotifyChange();
}

// A hit object counts as changed even after a mere click. For the selection its changed flag
// decides, and reading it also clears it, so that one change is reported once.
TToolChange TImageTools::PointerRelease(QMouseEvent *event)
{
    if (mView.hitObject) {
        mView.hitObject->MouseRelease(event, kPointerTool);
        if (TMask *const mask = AsMask(mView.hitObject))
            mask->NotifyChange();
        return TToolChange::kObjects;
    }
    if (!mView.selection || !mView.selection->IsSelected())
        return TToolChange::kNothing;
    mView.selection->MouseRelease(event, kPointerTool);
    return std::exchange(mView.selection->changed, false) ? TToolChange::kSelection : TToolChange::kNothing;
}

void TImageTools::PickForMenu(const QPoint &point)
{
    mView.hitObject = nullptr; // no release will follow
    TObject *const found = mView.ObjectAt(point);
    if (!found)
        return;
    // One of several selected objects keeps them, as with the other button.
    if (!found->IsSelected()) {
        mView.DeselectEverything();
        found->SetSelected(true);
    }
    mView.currentObject = found;
    mView.DescribeSelected();
}

// --- tools that make an object

void TImageTools::Press(QMouseEvent *event, int tool)
{
    const QPoint point = event->pos();
    // Handled before anything is deselected, so zooming leaves the selected objects as they are.
    // The rectangle is added as a display object and does not replace the view's selection.
    if (tool == kZoomTool) {
        // The release of the last one may have gone to another window.
        mView.RemoveDisplayObject(mView.NewestOfType(Code("tsel")));
        return mView.AddDisplayObject(new TSelection(point, &mView));
    }

    mView.DeselectAll();
    switch (tool) {
    case kRectangleSelectionTool:
    case kOvalSelectionTool:
        return BeginSelection(point, tool);
    case kPolygonSelectionTool:
        return PressPolygon(event);
    case kRulerTool:
        return AddCurrent(new TRuler(point, &mView, {0, 0, 0}));
    case kLineTool:
        return AddCurrent(new TLine(point, &mView, {1, 1, 0}));
    case kLineTraceTool:
        return AddCurrent(new TLineTrace(point, mView.ShownImage()));
    case kLatticeTool:
        return BeginLattice(ExactPlace(event));
    case kSpotMaskTool:
    case kLatticeMaskTool:
    case kAnnularMaskTool:
    case kWedgeMaskTool:
    case kLineMaskTool:
        return BeginMask(tool);
    }
}

void TImageTools::BeginSelection(const QPoint &point, int tool)
{
    // Noted before the selection is replaced. ReleaseSelection needs it to tell a click that
    // removed an old selection from one that had nothing to remove.
    mHadSelection = mView.selection != nullptr;
    // A press on the selection takes hold of it, as with the pointer.
    if (mView.selection && mView.selection->HitTest(point))
        return;
    mView.SetSelection(tool == kOvalSelectionTool ? new TOvalSelection(point, &mView)
                                                  : new TSelection(point, &mView));
}

// An open selection gets another vertex. A finished polygon under the pointer is kept, and gets a
// vertex between the others if Alt is held without Shift. Any other press starts a new polygon.
void TImageTools::PressPolygon(QMouseEvent *event)
{
    const QPoint point = event->pos();
    TSelection *const selection = mView.selection.get();
    if (selection && !selection->complete) {
        selection->AddVertex(point);
        // AddVertex may itself close the polygon, hence the second look at the same flag.
        if (selection->complete)
            SetCurrentTool(kPointerTool);
        return;
    }
    if (selection && selection->GetType() == Code("psel") && selection->HitTest(point)) {
        if ((event->modifiers() & (Qt::AltModifier | Qt::ShiftModifier)) == Qt::AltModifier)
            selection->InsertVertex(point);
        return;
    }
    mView.SetSelection(new TPolygonSelection(point, &mView));
    mView.selection->SetSelected(true);
}

// Replaces the newest lattice by one at the pressed image pixel. The tool goes back to the pointer
// at the press already, which is why Drag and Release have no case for lattices or masks.
void TImageTools::BeginLattice(const QPointF &point)
{
    mView.RemoveDisplayObject(mView.NewestOfType(Code("latt")));
    AddCurrent(new TLattice(ImagePixel(point), &mView, mView.ShownImage()));
    SetCurrentTool(kPointerTool);
}

void TImageTools::BeginMask(int tool)
{
    TMask *mask = nullptr;
    switch (tool) {
    case kSpotMaskTool: mask = new TSpotMask(&mView); break;
    case kLatticeMaskTool: mask = new TLatticeMask(&mView); break;
    case kAnnularMaskTool: mask = new TCircleMask(&mView); break;
    case kWedgeMaskTool: mask = new TWedgeMask(&mView); break;
    // Stands for the line mask, as Press passes on just the five mask tools.
    default: mask = new TLineMask(&mView); break;
    }
    AddCurrent(mask);
    SetCurrentTool(kPointerTool);
    mask->NotifyChange();
}

bool TImageTools::Drag(QMouseEvent *event, int tool)
{
    switch (tool) {
    case kZoomTool: {
        // Press does not make the zoom rectangle the hit object, so it has to be found by type.
        TObject *const rect = mView.NewestOfType(Code("tsel"));
        return rect && rect->MouseMove(event, tool);
    }
    case kRectangleSelectionTool:
    case kOvalSelectionTool:
        return mView.selection && mView.selection->MouseMove(event, tool);
    case kPolygonSelectionTool:
        // An open polygon counts as following the mouse although the event is not passed to it;
        // its vertices come from presses.
        return mView.selection && !mView.selection->complete;
    case kRulerTool:
    case kLineTool:
    case kLineTraceTool:
        return mView.hitObject && mView.hitObject->MouseMove(event, tool);
    }
    return false;
}

TToolChange TImageTools::Release(QMouseEvent *event, int tool)
{
    switch (tool) {
    case kRectangleSelectionTool:
    case kOvalSelectionTool:
        return ReleaseSelection(event, tool);
    case kPolygonSelectionTool:
        // The release after each vertex ends here while the polygon is open.
        if (!mView.selection || !mView.selection->complete)
            return TToolChange::kNothing;
        SetCurrentTool(kPointerTool);
        return TToolChange::kSelection;
    case kRulerTool:
    case kLineTool:
        return ReleaseLine();
    case kLineTraceTool:
        return ReleaseTrace();
    }
    return TToolChange::kNothing;
}

TToolChange TImageTools::ReleaseSelection(QMouseEvent *event, int tool)
{
    if (!mView.selection)
        return TToolChange::kNothing;
    // A click without a drag leaves an empty selection, which is dropped. If there was one before
    // the press, that one is gone too, and the caller has to hear of it.
    if (mView.selection->IsEmpty()) {
        mView.SetSelection(nullptr);
        return mHadSelection ? TToolChange::kSelectionGone : TToolChange::kNothing;
    }
    // A selection that the press merely took hold of is complete already; then the tool stays
    // chosen.
    if (!mView.selection->complete) {
        mView.selection->Complete(true, event->modifiers() & Qt::ShiftModifier);
        SetCurrentTool(kPointerTool);
    }
    mView.selection->MouseRelease(event, tool);
    // The change is reported by the result below. Left set, the flag would make the next
    // PointerRelease report it again.
    mView.selection->changed = false;
    return TToolChange::kSelection;
}

TToolChange TImageTools::ReleaseLine()
{
    auto *const line = dynamic_cast<TLine *>(mView.hitObject); // none when the tool is another one since the press
    if (!line)
        return TToolChange::kNothing;
    // A line of length 4.9 is removed, one of 5 stays. Both count as a change of the objects,
    // because the line was added at the press. After a removal the tool stays chosen for another
    // try.
    if (line->GetLength() < kShortestLine) {
        mView.RemoveDisplayObject(line);
        return TToolChange::kObjects;
    }
    line->hasExtent = true;
    line->SetSelected(true);
    SetCurrentTool(kPointerTool);
    return TToolChange::kObjects;
}

TToolChange TImageTools::ReleaseTrace()
{
    auto *const trace = dynamic_cast<TLineTrace *>(mView.hitObject);
    if (!trace)
        return TToolChange::kNothing;
    if (!trace->IsValid()) {
        mView.RemoveDisplayObject(trace);
        return TToolChange::kObjects;
    }
    trace->SetSelected(true);
    SetCurrentTool(kPointerTool);
    return TToolChange::kObjects;
}

// Ends any selection that is still open, and returns false when there is none, so the caller can
// use the event otherwise.
bool TImageTools::ClosePolygon()
{
    if (!mView.selection || mView.selection->complete)
        return false;
    mView.selection->Complete(true, false);
    SetCurrentTool(kPointerTool);
    return true;
}

// --- keys

TToolChange TImageTools::KeyPress(int key)
{
    // Selected objects go before the selection: with both selected, Delete removes the objects and
    // a further press the selection. The arrows follow the same order.
    const bool anySelected = mView.AnySelected();
    if (!anySelected && !(mView.selection && mView.selection->IsSelected()))
        return TToolChange::kNothing;

    if (key == Qt::Key_X || key == Qt::Key_Backspace || key == Qt::Key_Delete) {
        if (anySelected) {
            mView.DeleteSelectedObjects();
            return TToolChange::kObjects;
        }
        mView.SetSelection(nullptr);
        return TToolChange::kSelectionGone;
    }

    QPoint step;
    switch (key) {
    case Qt::Key_Left: step = {-1, 0}; break;
    case Qt::Key_Up: step = {0, -1}; break;
    case Qt::Key_Right: step = {1, 0}; break;
    case Qt::Key_Down: step = {0, 1}; break;
    default: return TToolChange::kNothing;
    }
    if (anySelected) {
        mView.MoveSelectedObjects(step.x(), step.y());
        return TToolChange::kObjects;
    }
    // The selection exists here: without selected objects, the first test lets through just a
    // selected selection.
    mView.selection->MoveBy(step.x(), step.y());
    return TToolChange::kSelection;
}

// --- the place of the picture

void TImageTools::ZoomAt(const QPoint &point, double factor)
{
    // The image place under the point is taken before the zoom changes and mapped back afterwards;
    // the offsets make up the difference. With offset 0 and zoom 1, doubling at 100 sends that
    // place to 200, so the offset becomes -100 and the place is at 100 again.
    DPoint place(point);
    mView.ScreenToImage(place);

    // A picture that is already beyond a limit stays as it is.
    const TImage *const image = mView.ShownImage();
    // An image of 1600 by 900 may shrink to 0.01, which leaves 16 screen pixels of its longer
    // side. The 1 prevents a division by zero for an empty image.
    const double smallest = kSmallestPicture / std::max({image->width, image->height, 1});
    const double zoom = mView.zoom, wanted = zoom * factor;
    // Doubling from 200 stops at 256. A tiny image fitted at 600 stays at 600 when enlarged,
    // instead of jumping back to 256. A factor of exactly 1 changes nothing.
    mView.zoom = factor > 1 ? std::min(wanted, std::max(zoom, kLargestZoom)) : std::max(wanted, std::min(zoom, smallest));

    mView.ImageToScreen(place);
    mView.xOffset += point.x() - place.x;
    mView.yOffset += point.y() - place.y;
}

void TImageTools::ZoomTo(const QRectF &rect)
{
    float width, height;
    mView.GetViewSize(width, height);
    const DPoint middle = mView.Mapping().OfEdges().ToImage(DPoint(rect.center()));
    // The smaller ratio lets the whole rectangle fit: 200 by 100 in a view of 800 by 600 gives 4,
    // not 6. ZoomAt may stop earlier at its limit, so the shift below works from the zoom that was
    // reached.
    ZoomAt(rect.center().toPoint(), std::min(width / rect.width(), height / rect.height()));
    const DPoint centre = mView.Mapping().OfEdges().ToScreen(middle);
    mView.xOffset += width / 2 - centre.x;
    mView.yOffset += height / 2 - centre.y;
}

void TImageTools::ZoomRelease(QMouseEvent *event)
{
    if (auto *const drawn = static_cast<TSelection *>(mView.NewestOfType(Code("tsel")))) {
        const QRectF rect = drawn->ScreenRect();
        mView.RemoveDisplayObject(drawn);
        // Both sides must be larger, so a strip of 200 by 10 counts as a click and zooms by a
        // step. After a click the zoom tool stays chosen.
        if (rect.width() > kSmallestZoomRect && rect.height() > kSmallestZoomRect) {
            ZoomTo(rect);
            SetCurrentTool(kPointerTool);
            return;
        }
    }

    const Qt::KeyboardModifiers modifiers = event->modifiers();
    // Shift makes the step larger, Alt turns it round and Control zooms about the middle of the
    // view. Shift and Alt together halve the zoom.
    const double step = modifiers & Qt::ShiftModifier ? 2 : 1.1;
    float width, height;
    mView.GetViewSize(width, height);
    const QPoint middle(int(width) / 2, int(height) / 2);
    ZoomAt(modifiers & Qt::ControlModifier ? middle : event->pos(),
           modifiers & Qt::AltModifier ? 1 / step : step);
}

// --- the linked transform

void TImageTools::SendTransform() const
{
    // Asked first, to save the copy and the transform when nobody listens.
    if (!mView.HasListenerFor(Code("Lfft")))
        return;
    const TImage &image = *mView.ShownImage();
    if (!image.InRealSpace()) // a transform is followed for its masks
        return;
    // FFT works in place, so it gets a copy, of the selected region if there is one.
    const auto part = TRef<TImage>::Adopt(mView.selection ? new TImage(image, mView.selection->imageRect.ToIRect())
                                                      : new TImage(image));
    if (part->width < 1 || part->height < 1)
        return;
    // Has to exist before FFT runs, since failure shows in the messages gathered here and not in a
    // result.
    const TMessageCollector failures;
    part->FFT();
    if (!failures.IsEmpty()) // it is no transform
        return;
    mView.Broadcast(Code("Lfft"), part.Get());
}

void TImageTools::EndLink() const
{
    mView.Broadcast(Code("Lfft"));
}

// --- read-out

void TImageTools::ShowReadOut(const QMouseEvent *event) const
{
    mView.ShowReadOut(ExactPlace(event));
}

// There must be a shown image. Real images tell their value, and complex ones outside real space
// give modulus and phase whatever shownPart says.
bool TImageTools::ReadOut(const QPointF &place, bool shownPart) const
{
    const TImage &image = *mView.ShownImage();
    const QPoint pixel = ImagePixel(place);
    const int x = pixel.x(), y = pixel.y();
    if (x < 0 || x >= image.width || y < 0 || y >= image.height)
        return false;
    if (!image.isComplex)
        ShowInfoPixelValue(x, y, image.GetModulusAt(x, y));
    else if (image.InRealSpace() && shownPart)
        ShowInfoComplexValue(x, y, {image.ValueAt(x, y), image.ImagAt(x, y)}, image.complexDisplayMode);
    else
        ShowInfoComplexPixelValue(x, y, image.GetModulusAt(x, y), image.PhaseAt(x, y));
    return true;
}

// --- helpers

void TImageTools::AddCurrent(TObject *object)
{
    mView.AddDisplayObject(object);
    object->SetSelected(true);
    // Drag and Release reach the new object through hitObject.
    mView.hitObject = mView.currentObject = object;
}
