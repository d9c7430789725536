/*
 * Connects an embeddable pane to its TPlot: events go on to the plot, and painting reaches it
 * through the virtual DrawGraph. The pane adds what depends on itself, namely the place of the
 * frame, and whether input and zooming are allowed. Press, wheel and pinch copy zoomEnabled into
 * the plot before they hand over the event.
 */
#include "graphs/graphwidget.h"

#include "core/host.h"
#include "core/numbers.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/toolcursor.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr TPlot::THabits kHabits{{1000, 500, 250}, {500, 250, 125}, true};

} // namespace

TGraphWidget::TGraphWidget(QWidget *parent) : TDrawingArea(parent), plot(*this, kHabits)
{
    // Without this Qt reports moves only while a button is down.
    setMouseTracking(true);
}

TGraphWidget::~TGraphWidget()
{
    // Rulers use the plot.
    DropObjects();
}

void TGraphWidget::SetShownImage(TImage *image)
{
    // Null is ignored, so Redraw does nothing in a pane that shows single points. Holding Alt
    // keeps the axes.
    if (image)
        plot.ImageChanged(image, !IsAltKeyDown());
}

QRect TGraphWidget::GetViewRect() const
{
    // With the default fractions, a pane of 200 by 110 gives left 20, top 10, right 180 and bottom
    // 97. The bottom is cut off from 97.9, while the others are rounded.
    const auto w = float(width()), h = float(height());
    return {QPoint(RoundToInt(w * frameLeft), RoundToInt((1 - frameBottom - frameHeight) * h)),
            QPoint(RoundToInt((frameWidth + frameLeft) * w), int((1 - frameBottom) * h))};
}

void TGraphWidget::AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const
{
    xMin = plot.xAxis.min;
    xMax = plot.xAxis.max;
    yMin = plot.yAxis.min;
    yMax = plot.yAxis.max;
}

void TGraphWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    // A single point is no curve yet.
    const bool hasCurve = plot.Image() || (!plot.curves.empty() && plot.curves[0].count > 1);
    if (hasCurve)
        DrawGraph(&painter);
    if (showsOutline) {
        painter.setPen(Qt::black);
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(0, 0, width() - 2, height() - 1);
    }
}

void TGraphWidget::resizeEvent(QResizeEvent *)
{
    plot.RemoveCursor();
}

void TGraphWidget::mousePressEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    plot.mayZoom = zoomEnabled;
    if (TakesInput())
        plot.Press(event);
}

void TGraphWidget::mouseMoveEvent(QMouseEvent *event)
{
    ReadModifiers(event->modifiers());
    if (TakesInput())
        plot.Move(event);
}

void TGraphWidget::mouseReleaseEvent(QMouseEvent *event)
{
    if (TakesInput())
        plot.Release(event);
}

void TGraphWidget::mouseDoubleClickEvent(QMouseEvent *)
{
    if (TakesInput())
        plot.DoubleClick();
}

void TGraphWidget::wheelEvent(QWheelEvent *event)
{
    plot.mayZoom = zoomEnabled;
    // A refused wheel event goes on to the parent widget, which can scroll with it. This one
    // depends on the curves alone and not on pressEnabled.
    event->setAccepted(!plot.curves.empty());
    if (!plot.curves.empty())
        plot.Wheel(event);
}

void TGraphWidget::PinchTriggered(QPinchGesture *gesture)
{
    plot.mayZoom = zoomEnabled;
    if (TakesInput())
        plot.Pinch(*gesture);
}

void TGraphWidget::contextMenuEvent(QContextMenuEvent *event)
{
    plot.ContextMenu(event);
}

void TGraphWidget::keyPressEvent(QKeyEvent *event)
{
    ReadModifiers(ModifiersAfter(event));
    if (!plot.KeyPress(event))
        QWidget::keyPressEvent(event);
}
