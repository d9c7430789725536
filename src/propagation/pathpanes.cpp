/*
 * Two panes: an image that tells when it has been painted, and a graph of the paths that peaks
 * take in the complex plane. The graph keeps a pointer to the paths and one curve for each of them
 * under the same index, so both have to change together. Its two axes share one scale,
 * mUnitsPerPixel, so that circles stay round; resetting, resizing, dragging and the wheel all lead
 * back to SetScale. A click only emits a signal, and the selection changes when Select is called.
 */
#include "propagation/pathpanes.h"

#include "core/host.h"
#include "core/paint.h"
#include "displayobjects/peaklist.h"
#include "frame/toolcursor.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

// --- the wave

TPropagateImageWidget::TPropagateImageWidget(QWidget *parent) : TImageWidget(parent)
{
    zoomEnabled = true;
}

void TPropagateImageWidget::paintEvent(QPaintEvent *event)
{
    TImageWidget::paintEvent(event);
    // Comes with every repaint, so a slot that asks this widget for another one would keep it
    // painting without end.
    emit drawn();
}

// --- the paths

TPropagatePeaksWidget::TPropagatePeaksWidget(QWidget *parent) : TGraphWidget(parent)
{
    frameBottom = 0.075f;
    frameWidth = frameHeight = 0.85f;
    zoomEnabled = true;
    mStyle.showGrid = false;
    mStyle.drawStyle = TGraphStyle::kPoints;
    setFocusPolicy(Qt::ClickFocus);
}

// The paths aren't copied: they have to live until others, or null for an empty pane, are set. The
// selection is dropped, as its index belonged to the old paths.
void TPropagatePeaksWidget::SetPaths(const TPeakPaths *newPaths)
{
    mPaths = newPaths;
    mSelected = -1;
    plot.curves.clear();
    plot.xExtent = plot.yExtent = {};
    const size_t count = mPaths ? mPaths->peaks.size() : 0;
    for (size_t i = 0; i < count; ++i) {
        const TPeakPath &path = mPaths->peaks[i];
        TPlot::TPlottedCurve curve;
        curve.x = path.re;
        curve.y = path.im;
        curve.count = path.Planes() - 1; // the last plane is left out
        curve.style = mStyle;
        // The first path keeps the colour of the style; of four, the others get the colours at
        // 0.25, 0.5 and 0.75.
        if (i > 0)
            curve.style.color = CurveColor(double(i) / double(count));
        plot.curves.push_back(std::move(curve));
        for (int plane = 0; plane < path.Planes(); ++plane) {
            plot.xExtent.Include(path.At(plane).x);
            plot.yExtent.Include(path.At(plane).y);
        }
    }
    // The lower limit keeps the scale above zero when all points coincide.
    if (count > 0) {
        // A square around them, with as much room as they take.
        const double half = std::max({plot.xExtent.Span(), plot.yExtent.Span(), 1e-3});
        // Paths from 0 to 2 in x and 0 to 1 in y give half = 2, and so ranges from −1 to 3 and
        // from −1.5 to 2.5.
        for (TAxisRange *const range : {&plot.xExtent, &plot.yExtent}) {
            const double middle = (range->min + range->max) / 2;
            *range = {middle - half, middle + half};
        }
        ResetZoom();
    }
    update();
}

// Removes only the curve. The caller has to take the same entry out of the paths before the next
// paint, or the later curves are drawn with the findings of their neighbours. The index must be
// valid.
void TPropagatePeaksWidget::RemovePath(int index)
{
    plot.curves.erase(plot.curves.begin() + index);
    mSelected = -1;
    update();
}

void TPropagatePeaksWidget::Select(int path)
{
    if (path == mSelected)
        return;
    mSelected = path;
    update();
}

void TPropagatePeaksWidget::SetOptions(const TPathOptions &newOptions)
{
    mOptions = newOptions;
    update();
}

// --- one scale

void TPropagatePeaksWidget::SetScale(double unitsPerPixel)
{
    // The lower ends stay and the upper ones follow: at 0.01 units per pixel, 400 pixels from the
    // left to the right edge make a span of 4. The 1 keeps the span above zero in a pane without
    // room.
    const QRect frame = GetViewRect();
    mUnitsPerPixel = unitsPerPixel;
    plot.xAxis.Take(plot.xAxis.min, plot.xAxis.min + unitsPerPixel * std::max(frame.right() - frame.left(), 1));
    plot.yAxis.Take(plot.yAxis.min, plot.yAxis.min + unitsPerPixel * std::max(frame.bottom() - frame.top(), 1));
    update();
}

void TPropagatePeaksWidget::KeepOneScale()
{
    // The coarser scale wins, so neither axis shows less than before: spans of 4 and 2 over 400
    // pixels each give 0.01, and the second one grows to 4.
    const QRect frame = GetViewRect();
    SetScale(std::max(plot.xAxis.Span() / std::max(frame.right() - frame.left(), 1),
                      plot.yAxis.Span() / std::max(frame.bottom() - frame.top(), 1)));
}

void TPropagatePeaksWidget::ResetZoom()
{
    if (!mPaths)
        return;
    plot.ShowAllData();
    KeepOneScale();
}

void TPropagatePeaksWidget::resizeEvent(QResizeEvent *event)
{
    TGraphWidget::resizeEvent(event);
    // With the scale kept, a larger pane shows more of the plane instead of magnifying it.
    if (mPaths)
        SetScale(mUnitsPerPixel);
}

// --- drawing

QPointF TPropagatePeaksWidget::PlaceOf(const DPoint &value) const
{
    // Values grow upwards and pixels downwards, hence y is measured from the upper end. Divides by
    // the scale, so SetScale must have run before.
    const QRect frame = GetViewRect();
    return {frame.left() + (value.x - plot.xAxis.min) / mUnitsPerPixel,
            frame.top() + (plot.yAxis.max - value.y) / mUnitsPerPixel};
}

void TPropagatePeaksWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    if (mPaths) {
        DrawPaths(&painter);
        return;
    }
    painter.setPen(QPen(Qt::black, 2));
    painter.drawRect(rect().adjusted(1, 1, -1, -1));
}

void TPropagatePeaksWidget::DrawPaths(QPainter *painter)
{
    plot.DrawPlotFrame(painter);
    plot.SetRangeAndDrawAxes(painter, plot.xAxis, plot.yAxis, mStyle.showGrid, mStyle.showGrid);
    for (int i = 0; i < int(plot.curves.size()); ++i)
        DrawPath(painter, i, plot.curves[size_t(i)].style);
    painter->save();
    painter->setClipRect(GetViewRect());
    DrawFindings(painter);
    painter->restore();
    // Drawn once more after all others, so that no other path covers it. The style is a copy, and
    // the curve keeps its own colour.
    if (mSelected >= 0 && mSelected < int(plot.curves.size())) {
        TGraphStyle style = plot.curves[size_t(mSelected)].style;
        style.color = StandardColors[5];
        style.circleWidth = 3;
        DrawPath(painter, mSelected, style);
    }
    plot.DrawAxes(painter, false, false);
    plot.DrawForeground(painter);
}

/// With a ring behind its longest step, and its circle.
void TPropagatePeaksWidget::DrawPath(QPainter *painter, int index, const TGraphStyle &style)
{
    constexpr float kRing = 0.02f;
    const TPlot::TPlottedCurve &curve = plot.curves[size_t(index)];
    const TPeakPath &path = mPaths->peaks[size_t(index)];
    // When both options are set, the stretches win over the centres.
    if (mOptions.stretchesOnly)
        plot.DrawCurve(painter, curve.x.data() + path.stretchBegin, curve.y.data() + path.stretchBegin,
                       path.stretchEnd - path.stretchBegin, style);
    else if (!mOptions.centresOnly)
        plot.DrawCurve(painter, curve.x.data(), curve.y.data(), curve.count, style);

    painter->save();
    painter->setClipRect(GetViewRect());
    // Step n leads from plane n to n + 1, so the ring is around the point where it ends. Below
    // zero there is no such step.
    if (path.longestStep >= 0) {
        const DPoint value = path.At(path.longestStep + 1);
        plot.DrawCircle(painter, float(value.x), float(value.y), kRing, style);
    }
    if (path.circle && mOptions.circles) {
        // One radius in pixels is enough for both directions, as the axes have the same scale.
        const double radius = path.circle->radius / mUnitsPerPixel;
        const QPointF centre = PlaceOf(path.circle->centre);
        painter->setPen(QPen(RGBToColor(style.color), style.circleWidth));
        painter->setBrush(Qt::NoBrush);
        painter->drawEllipse(centre, radius, radius);
        DrawPlusMarker(painter, float(centre.x()), float(centre.y()), 4, 0);
    }
    painter->restore();
}

void TPropagatePeaksWidget::DrawFindings(QPainter *painter) const
{
    const auto drawCross = [&](const DPoint &value, float width) {
        const QPointF place = PlaceOf(value);
        DrawPlusMarkerColor(painter, DPoint(place), StandardColors[1], 4, width);
    };
    const auto drawDisc = [&](const DPoint &value, const QColor &color) {
        painter->setPen(QPen(Qt::black, 1));
        painter->setBrush(color);
        painter->drawEllipse(PlaceOf(value), 6, 6);
        painter->setBrush(Qt::NoBrush);
    };
    if (mPaths->centreCircle && (mOptions.centreCircle || mOptions.centresOnly)) {
        const double radius = mPaths->centreCircle->radius / mUnitsPerPixel;
        painter->setPen(QPen(Qt::red, 3));
        painter->drawEllipse(PlaceOf(mPaths->centreCircle->centre), radius, radius);
        drawCross(mPaths->centreCircle->centre, 1);
    }
    // Comes before the return below, since a clicked estimate can be shown without a common point.
    if (mOptions.clickedEstimate && mOptions.clicked)
        drawDisc(*mOptions.clicked, Qt::green);
    if (!mPaths->commonPoint || !mOptions.commonPoint)
        return;
    // The lines come before the disc, which then covers the point where they meet.
    if (mOptions.diagonals) {
        painter->setPen(QPen(Qt::cyan, 1));
        for (const TPeakPath &path : mPaths->peaks)
            if (path.opposite)
                painter->drawLine(PlaceOf(*mPaths->commonPoint), PlaceOf(*path.opposite));
    }
    drawDisc(*mPaths->commonPoint, Qt::yellow);
    if (!mOptions.initialEstimates)
        return;
    // A thin cross for the clicked estimate, a thick one for the calculated one.
    if (const auto &estimate = mOptions.clickedEstimate ? mOptions.clicked : mOptions.estimated)
        drawCross(*estimate, mOptions.clickedEstimate ? 1 : 4);
}

// --- input

int TPropagatePeaksWidget::PathAt(const QPoint &point) const
{
    // Measured in pixels, so the reach is the same at every zoom. The first path with a point that
    // near is taken, even when a later one is nearer. The last plane counts too, although the
    // curve leaves it out.
    constexpr double kReach = 5;
    for (size_t i = 0; i < mPaths->peaks.size(); ++i) {
        const TPeakPath &path = mPaths->peaks[i];
        for (int plane = 0; plane < path.Planes(); ++plane)
            if (Length(DPoint(PlaceOf(path.At(plane))) - DPoint(point)) <= kReach)
                return int(i);
    }
    return -1;
}

void TPropagatePeaksWidget::mousePressEvent(QMouseEvent *event)
{
    if (!mPaths || event->button() != Qt::LeftButton)
        return;
    // While an estimate is being picked, the click goes there whatever the tool is.
    if (picksEstimate) {
        double x = event->pos().x(), y = event->pos().y();
        PixelToData(x, y);
        emit pickedEstimate(x, y);
        return;
    }
    const int tool = CurrentTool();
    if (tool == kZoomTool)
        return TGraphWidget::mousePressEvent(event);
    if (tool != kPointerTool && tool != kHandTool)
        return;
    plot.GrabAxes(event->pos());
    // The pointer beside all paths gives −1, which asks for no selection; the hand only moves the
    // plot and leaves the selection as it is.
    const int path = tool == kPointerTool ? PathAt(event->pos()) : mSelected;
    if (path != mSelected)
        emit pickedPath(path);
}

void TPropagatePeaksWidget::mouseMoveEvent(QMouseEvent *event)
{
    if (!mPaths)
        return;
    // The spans before the move tell afterwards which axis was stretched. Shifting the plot
    // changes them by rounding at most, which the small tolerance ignores.
    const double x = plot.xAxis.Span(), y = plot.yAxis.Span();
    TGraphWidget::mouseMoveEvent(event);
    // The axis that was stretched takes the other one along.
    const QRect frame = GetViewRect();
    const double newX = plot.xAxis.Span(), newY = plot.yAxis.Span();
    if (std::abs(newX - x) > 1e-9 * x)
        SetScale(newX / std::max(frame.right() - frame.left(), 1));
    else if (std::abs(newY - y) > 1e-9 * y)
        SetScale(newY / std::max(frame.bottom() - frame.top(), 1));
}

void TPropagatePeaksWidget::mouseReleaseEvent(QMouseEvent *event)
{
    if (!mPaths)
        return;
    TGraphWidget::mouseReleaseEvent(event);
    // What was framed stays in the middle.
    const double x = plot.xAxis.Span(), y = plot.yAxis.Span();
    // This enlarges a span only at its upper end, so half of the growth is taken back below: y
    // from 0 to 2 that becomes 0 to 4 is moved to −1 to 3, still around 1. The repaint requested
    // here happens later and already shows the moved axes.
    KeepOneScale();
    const double moveX = (plot.xAxis.Span() - x) / 2, moveY = (plot.yAxis.Span() - y) / 2;
    plot.xAxis.Take(plot.xAxis.min - moveX, plot.xAxis.max - moveX);
    plot.yAxis.Take(plot.yAxis.min - moveY, plot.yAxis.max - moveY);
}

void TPropagatePeaksWidget::mouseDoubleClickEvent(QMouseEvent *)
{
    ResetZoom();
}

void TPropagatePeaksWidget::wheelEvent(QWheelEvent *event)
{
    TGraphWidget::wheelEvent(event);
    // The wheel may have changed the axes differently, so they are brought back to one scale.
    if (mPaths)
        KeepOneScale();
}

void TPropagatePeaksWidget::contextMenuEvent(QContextMenuEvent *event)
{
    event->accept();
    EditGraphStyle(*this, mStyle);
}
