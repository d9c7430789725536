/*
 * Runs the document windows of curves, made from an image, a line trace or plain arrays. Each
 * public constructor starts with the private one, gives the plot its image and ends with Open,
 * which needs that image. Input events and pasting into the graph are left to the plot, while the
 * window looks after activation and menus. With a trace it is linked both ways, as its listener
 * and through trace.graphWindow, and LetGo undoes both links before it drops the image.
 */
#include "graphs/graphwindow.h"

#include "core/clipboard.h"
#include "core/host.h"
#include "core/programstate.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "frame/questions.h"
#include "frame/screen.h"
#include "frame/toolcursor.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

constexpr int kLeastWidth = 600, kHeight = 400;
constexpr TPlot::THabits kHabits{{500, 250, 125}, {1000, 500, 250}, false};

/// The values as x/y data.
TRef<TImage> NewPoints(const TArray &x, const TArray &y)
{
    // The shorter rows decide the number of points, and y decides the number of curves. An x of
    // 100 by 1 with a y of 120 by 3 gives three curves of 100 points that share their x values.
    const int width = std::min(x.width, y.width), height = y.height;
    const bool rowForEach = x.height == height;
    // An x with some other number of rows is reported, and its first row then serves all curves.
    if (!rowForEach && x.height != 1)
        ShowMessage("Unexpected situation in creation of graphwindow");
    std::vector<TCurve> curves(height);
    for (int row = 0; row < height; ++row)
        for (int i = 0; i < width; ++i) {
            curves[row].x.push_back(x.ValueAt(i, rowForEach ? row : 0));
            curves[row].y.push_back(y.ValueAt(i, row));
        }
    auto image = TRef<TImage>::Adopt(new TImage(RowsOf(curves), 90));
    image->displayType = kLines;
    image->complexDisplayMode = kShowImaginary; // y, where it is a picture
    // The first two x values give the sampling: 0 and 0.5 make it 0.5. A single point counts as
    // step 1, and a step that is zero, negative or not finite leaves the sampling of the new image
    // untouched.
    const float step = width > 1 ? x.ValueAt(1, 0) - x.ValueAt(0, 0) : 1;
    if (step > 0 && std::isfinite(step))
        image->samplingX = image->samplingY = step;
    return image;
}

} // namespace

TView *OpenGraphWindow(TImage *image)
{
    return new TGraphWindow(image);
}

TGraphWindow::TGraphWindow() : plot(*this, kHabits)
{
    // doCommandClose recognizes graph windows by this code.
    kind = Code("igrf");
}

TGraphWindow::TGraphWindow(TImage *image) : TGraphWindow()
{
    plot.SetImage(image);
    Open();
}

TGraphWindow::TGraphWindow(TLineTrace &trace) : TGraphWindow()
{
    // Makes the image that the next lines name and open. The trace must have its profile by now.
    Follow(trace);
    const QString source = trace.image ? trace.image->name : QString();
    // Without a source image the name would end in a space, which trimmed takes away.
    ShownImage()->name = ("LineTrace " + source).trimmed();
    Open();
}

TGraphWindow::TGraphWindow(const QString &title, const TArray *x, const TArray &y, const QString &xUnit,
                           const QString &yUnit)
    : TGraphWindow()
{
    const TRef<TImage> image = x ? NewPoints(*x, y) : TRef<TImage>::Adopt(new TImage(y, 90));
    // NewPoints has already set the type for x/y data.
    if (!x)
        image->displayType = y.isComplex ? kComplexLines : kLines;
    image->name = title;
    // A unit name without a code counts as pixels here, while unitX below keeps the text as given.
    image->unitCode = UnitNamed(xUnit).value_or(kPixels);
    image->unitX = xUnit;
    image->unitY = yUnit;
    plot.SetImage(image.Get());
    Open();
}

TGraphWindow::~TGraphWindow()
{
    // LetGo can be repeated: after the first run the plot has neither trace nor image.
    LetGo();
}

/// The rest of all constructors: place, tag, title, and on the screen.
void TGraphWindow::Open()
{
    SetupMenuCallBacks();
    TImage &image = *ShownImage();
    // At least 600 wide, otherwise as wide as the image but not beyond the right edge of the
    // screen. With 700 pixels left of the screen, 900 samples give 700 and 200 samples give 600.
    ResizeCanvas(std::max(kLeastWidth, std::min(image.width, AvailableScreenGeometry().right() - x())), kHeight);
    MoveIntoRoom(this);
    TakePlace(image);
    show();
    bringToFront();
    setFocus();
}

/// A closed window is deleted later. Image and trace must be free by then.
void TGraphWindow::LetGo()
{
    // The objects go first, while the plot still has its curves.
    DropObjects();
    // Must precede SetImage, which forgets the trace. After it Trace() would be null, and the
    // listener and the pointer back to this window would remain.
    if (TLineTrace *const trace = plot.Trace()) {
        plot.UnmarkTrace();
        trace->RemoveListener(this);
        trace->graphWindow = nullptr;
    }
    plot.SetImage(nullptr);
}

// --- the trace

void TGraphWindow::Follow(TLineTrace &trace)
{
    // The trace calls this again with each new profile, but the links are made only once.
    if (plot.Trace() != &trace) {
        LinkListeners(&trace, this, Code("cMsk"));
        trace.graphWindow = this;
    }
    plot.Follow(trace);
}

void TGraphWindow::RespondToMessage(TMessage *message)
{
    if (message->code != Code("cMsk"))
        return TWindow::RespondToMessage(message);
    plot.ForgetTrace();
}

// --- the image

void TGraphWindow::SetShownImage(TImage *image)
{
    if (image)
        plot.ImageChanged(image, !IsAltKeyDown());
}

void TGraphWindow::Redraw()
{
    SetShownImage(ShownImage());
}

/// In a new window the first curve is the active one.
std::unique_ptr<TDisplayObjectList> TGraphWindow::TakeOutObjects()
{
    // Peaks are counted in samples of the active curve. Switching to curve 0 converts them before
    // they are taken out, so they fit the window that receives them.
    plot.SetActiveCurve(0);
    return TRepresentationWindow::TakeOutObjects();
}

// --- the view

QRect TGraphWindow::GetViewRect() const
{
    const QSize size = CanvasSize();
    // A margin of a tenth in whole pixels: a canvas of 600 by 400 gives x from 59 to 540 and y
    // from 39 to 360.
    const int right = size.width() - 1, bottom = size.height() - 1, dx = right / 10, dy = bottom / 10;
    return {QPoint(dx, dy), QPoint(right - dx, bottom - dy)};
}

void TGraphWindow::AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const
{
    xMin = plot.xAxis.min;
    xMax = plot.xAxis.max;
    yMin = plot.yAxis.min;
    yMax = plot.yAxis.max;
}

// --- clipboard and files

void TGraphWindow::doCommandClose()
{
    if (!altDown && !IsAltKeyDown())
        return TWindow::doCommandClose();
    // Loops over a copy, because closing a window may change WindowList.
    const QList<TWindow *> windows = WindowList;
    for (TWindow *const window : windows)
        if (window->Kind() == Code("igrf"))
            window->CloseWindow();
}

void TGraphWindow::doCommandCopy()
{
    plot.Copy();
}

void TGraphWindow::doCommandPaste()
{
    const auto *const copied = dynamic_cast<TImage *>(InternalClipboard.OldestItem());
    // With Alt held, curves in the clipboard are added to this graph; anything else is pasted in
    // the usual way.
    if ((altDown || IsAltKeyDown()) && copied && IsPlotted(*copied))
        plot.PasteCopied();
    else
        TWindow::doCommandPaste();
}

void TGraphWindow::doCommandPasteInto()
{
    plot.PasteCopied();
}

// --- menus

void TGraphWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    if (!ShownImage())
        return;
    EnableActions({"actionSave"}, IsModified());
    EnableActions({"actionSave_As"},
                  !ShownImage()->FilePath().isEmpty() || !IsModified()); // one of both always can be chosen
    SetActionText("actionSave", SaveEntryText(*ShownImage()));
}

void TGraphWindow::on_actionEditMenuAboutToShow()
{
    TWindow::on_actionEditMenuAboutToShow();
    const auto *const copied = dynamic_cast<TImage *>(InternalClipboard.OldestItem());
    // A plot that follows a trace takes no other curves, as PasteCopied would refuse them.
    const bool pastable = copied && IsPlotted(*copied) && !plot.Trace();
    EnableActions({"actionPasteInto"}, pastable);
    SetActionText("actionPasteInto", pastable ? "Paste Into Graph" : "Paste Into");
}

void TGraphWindow::on_actionCommandMenuAboutToShow()
{
    TWindow::on_actionCommandMenuAboutToShow();
    if (ShownImage())
        SetActionText("actionViewAsLine_Plot", ShownImage()->isComplex ? "Complex Line Plot(s)" : "Line Plot(s)");
}

// --- events

/// A profile comes to the front with each line that is drawn; tool windows and scripts go on
/// with that line and its image.
void TGraphWindow::bringToFront()
{
    TWindow::bringToFront();
    if (!plot.Trace())
        FrontGraphWindow = this;
}

void TGraphWindow::changeEvent(QEvent *event)
{
    // A profile goes past TRepresentationWindow straight to TWindow and leaves FrontGraphWindow as
    // it is.
    if (plot.Trace())
        return TWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        FrontGraphWindow = this;
    TRepresentationWindow::changeEvent(event);
}

void TGraphWindow::CanvasResize(QResizeEvent *)
{
    plot.RemoveCursor();
}

void TGraphWindow::mousePressEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    if (FrontWindow != this) // the first click only activates it
        return bringToFront();
    plot.Press(event);
}

void TGraphWindow::mouseMoveEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    plot.Move(event);
}

void TGraphWindow::mouseReleaseEvent(QMouseEvent *event)
{
    plot.Release(event);
    UpdateMenus(); // a selection or an object may be new
}

void TGraphWindow::mouseDoubleClickEvent(QMouseEvent *)
{
    plot.DoubleClick();
}

void TGraphWindow::wheelEvent(QWheelEvent *event)
{
    plot.Wheel(event);
}

void TGraphWindow::PinchTriggered(QPinchGesture *gesture)
{
    plot.Pinch(*gesture);
}

void TGraphWindow::contextMenuEvent(QContextMenuEvent *event)
{
    plot.ContextMenu(event);
}

void TGraphWindow::keyPressEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    // Keys without use in the plot go straight to QMainWindow, past the handlers of the classes
    // between.
    if (!plot.KeyPress(event))
        QMainWindow::keyPressEvent(event);
}
