#include "frame/imagetools.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/messages.h"
#include "core/numbers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/line.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/image.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

constexpr float kShortestLine = 5;      // image pixels
constexpr int kSmallestZoomRect = 16;   // screen pixels; smaller ones are clicks
constexpr double kLargestZoom = 256;    // screen pixels for one image pixel
constexpr double kSmallestPicture = 16; // screen pixels of the longer side

std::vector<TObject *> Selected(const TView &view)
{
    std::vector<TObject *> selected;
    if (const TDisplayObjectList *objects = view.DisplayObjects())
        std::copy_if(objects->begin(), objects->end(), std::back_inserter(selected),
                     [](TObject *object) { return object->IsSelected(); });
    return selected;
}

/// A widget is told the place in whole pixels of the toolkit. On fine screens there are
/// several in each, and the place in the window still tells which.
QPointF ExactPlace(const QMouseEvent *event)
{
    const QPointF inWindow = event->windowPos();
    return event->pos() + (inWindow - inWindow.toPoint());
}

TMask *AsMask(TObject *object)
{
    return object->GetType() == Code("mask") ? static_cast<TMask *>(object) : nullptr;
}

} // namespace

// --- pointer tool

void TImageTools::PointerPress(QMouseEvent *event)
{
    TDisplayObjectList *const objects = m.view.DisplayObjects();
    mPressPoint = event->pos();
    m.hitObject = objects ? objects->FindAt(event->pos()) : nullptr;
    if (!m.hitObject) {
        DeselectAll();
        if (!m.selection)
            return;
        if (m.selection->HitTest(event->pos()))
            m.selection->MousePress(event, kPointerTool);
        else
            m.selection->SetSelected(false);
        return;
    }

    // A press on one of several selected objects keeps them, to move them together.
    if (!m.hitObject->IsSelected() && !(event->modifiers() & Qt::ShiftModifier)) {
        DeselectAll();
        if (m.selection)
            m.selection->SetSelected(false);
    }
    m.currentObject = m.hitObject;
    m.hitObject->SetSelected(true);
    m.hitObject->MousePress(event, kPointerTool);
}

TToolChange TImageTools::PointerDrag(QMouseEvent *event, const QPoint &delta)
{
    if (m.hitObject) {
        // The original is current only until its copy has taken over.
        if (event->modifiers() & Qt::AltModifier && m.hitObject == m.currentObject) {
            // A click with Alt edits peaks and steps orders, even when the hand shakes.
            const QPoint moved = event->pos() - mPressPoint;
            if (m.hitObject->GetType() == Code("pkLs")
                || moved.manhattanLength() < QApplication::startDragDistance())
                return TToolChange::kObjects;
            DragCopy(event, mPressPoint);
        }
        m.hitObject->MouseMove(event, kPointerTool);
        // The others move by whole pixels of the image. The steps are differences of
        // rounded places, so that a long drag loses nothing.
        const QPoint step = ImagePixel(event->pos()) - ImagePixel(event->pos() - delta);
        for (TObject *object : Selected(m.view)) {
            const QPoint &by = object->GetType() == Code("imag") ? delta : step;
            if (object != m.hitObject)
                object->MoveBy(by.x(), by.y());
        }
        return TToolChange::kObjects;
    }
    if (m.selection && m.selection->IsSelected()) {
        m.selection->MouseMove(event, kPointerTool);
        return TToolChange::kSelection;
    }
    return TToolChange::kNothing;
}

QPoint TImageTools::ImagePixel(const QPointF &point) const
{
    const double middle = 0.5 / m.view.Widget()->devicePixelRatioF();
    const DPoint place = m.view.Mapping().OfEdges().ToImage(DPoint(point) + DPoint(middle, middle));
    return {int(std::floor(place.x)), int(std::floor(place.y))};
}

void TImageTools::DragCopy(QMouseEvent *event, const QPoint &start)
{
    TObject *const original = m.hitObject;
    TObject *const copy = original->Clone();
    original->SetSelected(false);
    AddCopy(copy);
    m.currentObject = original;
    m.hitObject = copy;

    // The copy is pressed where the drag took hold of the original.
    QMouseEvent press(QEvent::MouseButtonPress, start, Qt::LeftButton, Qt::LeftButton,
                      event->modifiers() & ~Qt::AltModifier);
    copy->SetSelected(true);
    copy->HitTest(start);
    copy->MousePress(&press, kPointerTool);
    copy->SetSelected(true);
}

void TImageTools::AddCopy(TObject *copy)
{
    m.view.AddDisplayObject(copy);
    copy->SetSelected(true);
    if (TMask *const mask = AsMask(copy)) {
        LinkListeners(mask, &m.listener, Code("cMsk"));
        mask->TellChange();
    } else if (auto *const trace = dynamic_cast<TLineTrace *>(copy)) {
        LinkTrace(trace);
    }
}

void TImageTools::LinkTrace(TLineTrace *trace)
{
    LinkListeners(&m.commander, trace, Code("chIM"));
    LinkListeners(trace, &m.listener, Code("cMrk"));
}

TToolChange TImageTools::PointerRelease(QMouseEvent *event)
{
    if (m.hitObject) {
        m.hitObject->MouseRelease(event, kPointerTool);
        if (TMask *const mask = AsMask(m.hitObject))
            mask->TellChange();
        return TToolChange::kObjects;
    }
    if (!m.selection || !m.selection->IsSelected())
        return TToolChange::kNothing;
    m.selection->MouseRelease(event, kPointerTool);
    return std::exchange(m.selection->changed, false) ? TToolChange::kSelection : TToolChange::kNothing;
}

void TImageTools::PickForMenu(const QPoint &point)
{
    m.hitObject = nullptr; // no release will follow
    TDisplayObjectList *const objects = m.view.DisplayObjects();
    TObject *const found = objects ? objects->FindAt(point) : nullptr;
    if (!found)
        return;
    // One of several selected objects keeps them, as with the other button.
    if (!found->IsSelected()) {
        DeselectAll();
        if (m.selection)
            m.selection->SetSelected(false);
        found->SetSelected(true);
    }
    m.currentObject = found;
    ShowInfoOfSelected();
}

// --- tools that make an object

void TImageTools::Press(QMouseEvent *event, int tool)
{
    const QPoint point = event->pos();
    if (tool == kZoomTool) {
        // The release of the last one may have gone to another window.
        if (TDisplayObjectList *objects = m.view.DisplayObjects())
            if (TObject *rect = objects->FindOfType(Code("tsel"), 0))
                m.view.RemoveDisplayObject(rect);
        TObject *const current = m.currentObject;
        m.view.AddDisplayObject(new TSelection(point, &m.view));
        m.currentObject = current;
        return;
    }

    DeselectAll();
    switch (tool) {
    case kRectangleSelectionTool:
    case kOvalSelectionTool:
        return BeginSelection(point, tool);
    case kPolygonSelectionTool:
        return PressPolygon(event);
    case kRulerTool:
        return AddCurrent(new TRuler(point, &m.view, {0, 0, 0}));
    case kLineTool:
        return AddCurrent(new TLine(point, &m.view, {1, 1, 0}));
    case kLineTraceTool:
        return AddCurrent(new TLineTrace(point, m.view.ShownImage()));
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
    mHadSelection = m.selection != nullptr;
    // A press on the selection takes hold of it, as with the pointer.
    if (m.selection && m.selection->HitTest(point))
        return;
    m.selection.reset(tool == kOvalSelectionTool ? new TOvalSelection(point, &m.view)
                                                 : new TSelection(point, &m.view));
}

void TImageTools::PressPolygon(QMouseEvent *event)
{
    const QPoint point = event->pos();
    TSelection *const selection = m.selection.get();
    if (selection && !selection->complete) {
        selection->AddVertex(point);
        if (selection->complete)
            SetCurrentTool(kPointerTool);
        return;
    }
    if (selection && selection->GetType() == Code("psel") && selection->HitTest(point)) {
        if ((event->modifiers() & (Qt::AltModifier | Qt::ShiftModifier)) == Qt::AltModifier)
            selection->InsertVertex(point);
        return;
    }
    m.selection.reset(new TPolygonSelection(point, &m.view));
    m.selection->SetSelected(true);
}

void TImageTools::BeginLattice(const QPointF &point)
{
    if (TDisplayObjectList *objects = m.view.DisplayObjects())
        if (TObject *lattice = objects->FindOfType(Code("latt"), 0))
            m.view.RemoveDisplayObject(lattice);
    AddCurrent(new TLattice(ImagePixel(point), &m.view, m.view.ShownImage()));
    SetCurrentTool(kPointerTool);
}

void TImageTools::BeginMask(int tool)
{
    TMask *mask = nullptr;
    switch (tool) {
    case kSpotMaskTool: mask = new TSpotMask(&m.view); break;
    case kLatticeMaskTool: mask = new TLatticeMask(&m.view); break;
    case kAnnularMaskTool: mask = new TCircleMask(&m.view); break;
    case kWedgeMaskTool: mask = new TWedgeMask(&m.view); break;
    default: mask = new TLineMask(&m.view); break;
    }
    AddCurrent(mask);
    SetCurrentTool(kPointerTool);
    LinkListeners(mask, &m.listener, Code("cMsk"));
    mask->TellChange();
}

bool TImageTools::Drag(QMouseEvent *event, int tool)
{
    switch (tool) {
    case kZoomTool: {
        TDisplayObjectList *const objects = m.view.DisplayObjects();
        TObject *const rect = objects ? objects->FindOfType(Code("tsel"), 0) : nullptr;
        return rect && rect->MouseMove(event, tool);
    }
    case kRectangleSelectionTool:
    case kOvalSelectionTool:
        return m.selection && m.selection->MouseMove(event, tool);
    case kPolygonSelectionTool:
        return m.selection && !m.selection->complete;
    case kRulerTool:
    case kLineTool:
    case kLineTraceTool:
        return m.hitObject && m.hitObject->MouseMove(event, tool);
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
        if (!m.selection || !m.selection->complete)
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
    if (!m.selection)
        return TToolChange::kNothing;
    if (m.selection->IsEmpty()) {
        m.selection.reset();
        return mHadSelection ? TToolChange::kSelectionGone : TToolChange::kNothing;
    }
    if (!m.selection->complete) {
        m.selection->Complete(true, event->modifiers() & Qt::ShiftModifier);
        SetCurrentTool(kPointerTool);
    }
    m.selection->MouseRelease(event, tool);
    m.selection->changed = false;
    return TToolChange::kSelection;
}

TToolChange TImageTools::ReleaseLine()
{
    if (!m.hitObject)
        return TToolChange::kNothing;
    auto *const line = static_cast<TLine *>(m.hitObject); // made by the press
    if (line->GetLength() < kShortestLine) {
        m.view.RemoveDisplayObject(line);
        return TToolChange::kObjects;
    }
    line->hasExtent = true;
    line->SetSelected(true);
    SetCurrentTool(kPointerTool);
    return TToolChange::kObjects;
}

TToolChange TImageTools::ReleaseTrace()
{
    if (!m.hitObject)
        return TToolChange::kNothing;
    auto *const trace = static_cast<TLineTrace *>(m.hitObject);
    if (!trace->IsValid()) {
        m.view.RemoveDisplayObject(trace);
        return TToolChange::kObjects;
    }
    trace->SetSelected(true);
    LinkTrace(trace);
    SetCurrentTool(kPointerTool);
    return TToolChange::kObjects;
}

bool TImageTools::ClosePolygon()
{
    if (!m.selection || m.selection->complete)
        return false;
    m.selection->Complete(true, false);
    SetCurrentTool(kPointerTool);
    return true;
}

// --- keys

TToolChange TImageTools::KeyPress(int key)
{
    const std::vector<TObject *> objects = Selected(m.view);
    const bool selectionIsSelected = m.selection && m.selection->IsSelected();
    if (objects.empty() && !selectionIsSelected)
        return TToolChange::kNothing;

    if (key == Qt::Key_X || key == Qt::Key_Backspace || key == Qt::Key_Delete) {
        for (TObject *object : objects)
            m.view.RemoveDisplayObject(object);
        if (!objects.empty())
            return TToolChange::kObjects;
        m.selection.reset();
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
    for (TObject *object : objects)
        object->MoveBy(step.x(), step.y());
    if (!objects.empty())
        return TToolChange::kObjects;
    m.selection->MoveBy(step.x(), step.y());
    return TToolChange::kSelection;
}

// --- the place of the picture

void TImageTools::ZoomAt(const QPoint &point, double factor)
{
    DPoint place(point);
    m.view.ScreenToImage(place);

    // A picture that is already beyond a limit stays as it is.
    const TImage *const image = m.view.ShownImage();
    const double smallest = kSmallestPicture / std::max({image->width, image->height, 1});
    m.zoom = factor > 1 ? std::min(m.zoom * factor, std::max(m.zoom, kLargestZoom))
                        : std::max(m.zoom * factor, std::min(m.zoom, smallest));

    m.view.ImageToScreen(place);
    m.offsetX += point.x() - place.x;
    m.offsetY += point.y() - place.y;
}

void TImageTools::ZoomTo(const QRectF &rect)
{
    float width, height;
    m.view.GetViewSize(width, height);
    const DPoint middle = m.view.Mapping().OfEdges().ToImage(DPoint(rect.center()));
    ZoomAt(rect.center().toPoint(), std::min(width / rect.width(), height / rect.height()));
    const DPoint centre = m.view.Mapping().OfEdges().ToScreen(middle);
    m.offsetX += width / 2 - centre.x;
    m.offsetY += height / 2 - centre.y;
}

void TImageTools::ZoomRelease(QMouseEvent *event)
{
    TDisplayObjectList *const objects = m.view.DisplayObjects();
    if (auto *drawn = objects ? static_cast<TSelection *>(objects->FindOfType(Code("tsel"), 0)) : nullptr) {
        const QRectF rect = drawn->ScreenRect();
        m.view.RemoveDisplayObject(drawn);
        if (rect.width() > kSmallestZoomRect && rect.height() > kSmallestZoomRect) {
            ZoomTo(rect);
            SetCurrentTool(kPointerTool);
            return;
        }
    }

    const Qt::KeyboardModifiers modifiers = event->modifiers();
    const double step = modifiers & Qt::ShiftModifier ? 2 : 1.1;
    float width, height;
    m.view.GetViewSize(width, height);
    const QPoint middle(int(width) / 2, int(height) / 2);
    ZoomAt(modifiers & Qt::ControlModifier ? middle : event->pos(),
           modifiers & Qt::AltModifier ? 1 / step : step);
}

// --- the linked transform

void TImageTools::SendTransform() const
{
    if (!m.commander.HasListenerFor(Code("Lfft")))
        return;
    const TImage &image = *m.view.ShownImage();
    const auto part = TRef<TImage>::Adopt(m.selection ? new TImage(image, m.selection->imageRect.ToIRect())
                                                      : new TImage(image));
    if (part->width < 1 || part->height < 1)
        return;
    part->FFT();
    TMessage transform{nullptr, Code("Lfft"), part.Get()};
    m.commander.Broadcast(&transform);
}

void TImageTools::EndLink() const
{
    TMessage end{nullptr, Code("Lfft"), nullptr};
    m.commander.Broadcast(&end);
}

// --- read-out

void TImageTools::ShowReadOut(const QMouseEvent *event, bool shownPart) const
{
    const TImage &image = *m.view.ShownImage();
    const QPoint pixel = ImagePixel(ExactPlace(event));
    const int x = pixel.x(), y = pixel.y();
    if (x < 0 || x >= image.width || y < 0 || y >= image.height)
        return;
    if (!image.isComplex)
        ShowInfoPixelValue(x, y, image.GetModulusAt(x, y));
    else if (image.realSpace && shownPart)
        ShowInfoComplexValue(x, y, {image.ValueAt(x, y), image.ImagAt(x, y)}, image.complexDisplayMode);
    else
        ShowInfoComplexPixelValue(x, y, image.GetModulusAt(x, y), image.PhaseAt(x, y));
}

// --- helpers

void TImageTools::DeselectAll()
{
    for (TObject *object : Selected(m.view))
        object->SetSelected(false);
    m.currentObject = nullptr;
}

void TImageTools::AddCurrent(TObject *object)
{
    m.view.AddDisplayObject(object);
    object->SetSelected(true);
    m.hitObject = m.currentObject = object;
}

void TImageTools::ShowInfoOfSelected() const
{
    if (m.currentObject)
        ShowInfoOfObject(m.currentObject);
    else if (m.selection && m.selection->IsSelected())
        ShowInfoOfObject(m.selection.get());
    else
        ShowInfoOfObject(m.view.ShownImage());
}
