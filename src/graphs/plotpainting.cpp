/*
 * Paints a plot into the view rectangle of its widget, from the white background up to the cursor.
 * SetRangeAndDrawAxes fixes mXDrawn and mYDrawn, which the conversions to pixels, the ticks, the
 * numbers and the curves read, so it has to run before them. It also fills the shared
 * PlotTransform, by which circles find their place. Curves go through DrawCurves, which keeps a
 * picture of them when there are many samples, and DrawCurve splits each into bars, lines and
 * markers. Those three reduce the samples to columns or places of pixels before they draw.
 */
#include "graphs/plot.h"

#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/objectview.h"

#include <QFontInfo>
#include <QPaintEngine>
#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cstdint>

// A column of pixels shows all of its samples: what is drawn depends on the width of the
// window and not on the number of samples, and no peak is lost.

namespace {

constexpr int kLeastXDistance = 50, kLeastYDistance = 30; ///< between minor ticks with a text
const FRGBColor kCursorColor{1, 0, 0, 1};

/// The part of a line inside a rectangle, or a null line.
QLineF Clipped(const QLineF &line, const QRectF &rect)
{
    // The visible part runs from one share of the line to another, and each axis narrows it. A
    // line from x = -10 to x = 30 in a rectangle from 0 to 20 keeps the shares 0.25 to 0.75.
    double from = 0, to = 1;
    const auto cut = [&](double start, double step, double low, double high) {
        // A line parallel to these two edges would divide by zero; it is either between them along
        // its whole length or not at all.
        if (step == 0)
            return start >= low && start <= high;
        const auto [first, last] = std::minmax({(low - start) / step, (high - start) / step});
        from = std::max(from, first);
        to = std::min(to, last);
        return from <= to;
    };
    if (!cut(line.x1(), line.dx(), rect.left(), rect.right()) || !cut(line.y1(), line.dy(), rect.top(), rect.bottom()))
        return {};
    // An end that was not cut is returned as it came, without rounding errors from pointAt.
    return {from > 0 ? line.pointAt(from) : line.p1(), to < 1 ? line.pointAt(to) : line.p2()};
}

/// Every how many ticks have room for their texts.
int LabelStride(double distance, int width)
{
    // With 20 pixels between ticks and texts 50 wide, strides 1 and 2 give 20 and 40, which is too
    // little, and 5 gives 100. The last resort of 10 is not checked for room.
    for (const int stride : {1, 2, 5})
        if (distance * stride > width)
            return stride;
    return 10;
}

/// What is drawn without a painter of its own takes this one, as long as it is in use.
struct TGraphPainting {
    explicit TGraphPainting(QPainter *painter) { SetGraphPainter(painter); }
    // Afterwards there is no graph painter, and DrawPlotMarker returns without drawing.
    ~TGraphPainting() { SetGraphPainter(nullptr); }
};

} // namespace

QFont PlotFont(double points)
{
    QFont font("monaco");
    font.setPointSizeF(points);
    // A pixel size replaces the point size, so the font no longer depends on the dots per inch of
    // the device that is painted on.
    font.setPixelSize(QFontInfo(font).pixelSize());
    return font;
}

void DrawTextOnGround(QPainter *painter, int left, int baseline, const QString &text)
{
    const QFontMetrics metrics(painter->font());
    // The ground is slightly transparent, so curves still show faintly through it. It starts one
    // ascent above the baseline, since drawText takes the baseline and not the top.
    painter->fillRect(left, baseline - metrics.ascent(), metrics.horizontalAdvance(text), metrics.height(),
                      QColor(255, 255, 255, 210));
    painter->drawText(left, baseline, text);
}

int TPlot::Column(double x) const
{
    const QRect frame = mView.GetViewRect();
    // With a frame from 50 to 450 and an axis from 0 to 10, x = 2.5 gives 50 + 0.25 * 400 = 150.
    // Values beyond the axis give places outside the frame; nothing is clamped here.
    return RoundToInt(frame.left() + (x - mXDrawn.min) / mXDrawn.Span() * (frame.right() - frame.left()));
}

int TPlot::Row(double y) const
{
    const QRect frame = mView.GetViewRect();
    // Rows count downwards, so the distance is taken from the maximum, which lies on the top edge.
    return RoundToInt(frame.top() + (mYDrawn.max - y) / mYDrawn.Span() * (frame.bottom() - frame.top()));
}

void TPlot::Paint(QPainter *painter)
{
    DrawBackground(painter);
    // The first curve decides about the grid for the whole plot; without curves there is one.
    const bool grid = curves.empty() || curves[0].style.showGrid;
    SetRangeAndDrawAxes(painter, xAxis, yAxis, grid, grid);
    DrawCurves(painter);
    // The second time the axes come without a grid, which stays behind the curves while the ticks
    // lie over them.
    if (axesOnTop)
        DrawAxes(painter, false, false);
    DrawForeground(painter);
}

void TPlot::DrawBackground(QPainter *painter)
{
    painter->fillRect(mView.Widget()->rect(), Qt::white);
    DrawPlotFrame(painter);
}

void TPlot::DrawPlotFrame(QPainter *painter)
{
    const QRect frame = mView.GetViewRect();
    painter->setPen(QPen(Qt::black, 2));
    painter->setBrush(Qt::NoBrush);
    // QRect::right() is the last column itself, and drawRect puts its far line at left plus width.
    // The difference, and not width(), therefore puts that line on the edge.
    painter->drawRect(frame.left(), frame.top(), frame.right() - frame.left(), frame.bottom() - frame.top());
    painter->setPen(Qt::black);
}

// --- axes

void TPlot::SetRangeAndDrawAxes(QPainter *painter, const TAxisRange &x, const TAxisRange &y, bool xGrid, bool yGrid)
{
    // Column, Row and the drawing of curves divide by the spans of these two ranges, so neither
    // may be zero.
    mXDrawn = x.Widened();
    mYDrawn = y.Widened();
    // Circles are drawn with the graph pen.
    const QRect frame = mView.GetViewRect();
    const QSize size = mView.Widget()->size();
    TPlotTransform plot;
    plot.width = size.width();
    plot.height = size.height();
    plot.xMin = float(mXDrawn.min);
    plot.xMax = float(mXDrawn.max);
    plot.yMin = float(mYDrawn.min);
    plot.yMax = float(mYDrawn.max);
    // The transform gives shares of the window, with y counted from below. For a window 501 wide,
    // a frame from 50 to 450 and an axis from 0 to 10, xScale is 400 / 10 / 500 = 0.08 and xOffset
    // is 0.1, so x = 5 lies at 0.5, which is column 250, as Column gives it. The least value of 1
    // avoids a division by zero in a tiny window.
    const double right = std::max(plot.width - 1, 1), top = std::max(plot.height - 1, 1);
    plot.xScale = float((frame.right() - frame.left()) / mXDrawn.Span() / right);
    plot.xOffset = float(frame.left() / right - plot.xScale * mXDrawn.min);
    plot.yScale = float((frame.bottom() - frame.top()) / mYDrawn.Span() / top);
    plot.yOffset = float((plot.height - frame.bottom()) / top - plot.yScale * mYDrawn.min);
    // This replaces the transform of whichever plot was drawn before, so circles must be drawn
    // after the axes of their own plot.
    PlotTransform = plot;
    DrawAxes(painter, xGrid, yGrid);
}

void TPlot::DrawAxes(QPainter *painter, bool xGrid, bool yGrid)
{
    const QRect frame = mView.GetViewRect();
    const int left = frame.left(), right = frame.right(), top = frame.top(), bottom = frame.bottom();
    const int width = mView.Widget()->width(), height = mView.Widget()->height();
    const QPen axisPen(Qt::black, 2), gridPen(Qt::darkGray, 1, Qt::DashLine);
    painter->setPen(axisPen);
    painter->drawLine(left, bottom, right, bottom);
    painter->drawLine(left, bottom, left, top);
    for (const bool isX : {true, false}) {
        for (const auto &[value, isMajor] : TicksOf(isX).ticks) {
            const int place = isX ? Column(value) : Row(value);
            // A grid line on the frame itself would only cover the axis or the outline, so ticks
            // at the edges get none.
            if ((isX ? xGrid : yGrid) && place > (isX ? left : top) && place < (isX ? right : bottom)) {
                painter->setPen(gridPen);
                painter->drawLine(isX ? QLine(place, bottom - 2, place, top + 2) : QLine(left + 2, place, right - 2, place));
            }
            painter->setPen(axisPen);
            // Ticks grow with the window, each measured along its own direction: at a height of
            // 400 those of the x axis are 6 pixels long if major and 4 if minor.
            const int reach = RoundToInt(isX ? height * (isMajor ? 0.015 : 0.01) : width * (isMajor ? 0.0105 : 0.007));
            painter->drawLine(isX ? QLine(place, bottom, place, bottom - reach) : QLine(left, place, left + reach, place));
        }
    }
    painter->setPen(Qt::black);
}

TAxisTicks TPlot::TicksOf(bool isX) const
{
    const QRect frame = mView.GetViewRect();
    // The ticks follow from the drawn range and the length in pixels, so the axes and the numbers,
    // which both ask here, agree on them.
    return isX ? TAxisTicks(mXDrawn, frame.right() - frame.left(), mHabits.xDivisions)
               : TAxisTicks(mYDrawn, frame.bottom() - frame.top(), mHabits.yDivisions);
}

/// The numbers beside the ticks, and what they count: the power of ten that they are multiplied
/// by, and the unit. That stands above the y axis and below the x axis; in a window too low for
/// it, it ends the row of numbers, and where there is none either, it stands over the curves.
void TPlot::DrawNumbers(QPainter *painter)
{
    const QRect frame = mView.GetViewRect();
    const QSize size = mView.Widget()->size();
    const TAxisTicks x = TicksOf(true), y = TicksOf(false);
    const auto scaleOf = [](const TAxisTicks &axis, bool showsNumbers, const char *power, const QString &unit) {
        // An exponent of 0 would multiply by one and is left out, as is the factor of an axis
        // without numbers; the unit stays. An exponent of 3 with the unit s gives "* 10 ** 3 [s]"
        // for x.
        const QString factor = showsNumbers && axis.exponent ? QString(power).arg(axis.exponent) : QString();
        return (factor + (unit.isEmpty() ? unit : " [" + unit + ']')).trimmed();
    };
    const QString xScale = scaleOf(x, showsXNumbers, "* 10 ** %1", XUnit());
    const QString yScale = scaleOf(y, showsYNumbers, "*10**%1", YUnit());
    painter->setPen(Qt::black);
    painter->setFont(PlotFont(9 * 1.2));
    const QFontMetrics metrics(painter->font());
    const int xWidth = metrics.horizontalAdvance(xScale), yWidth = metrics.horizontalAdvance(yScale);
    // The text ends 8 pixels inside the left edge of the frame, unless it would then begin or rise
    // outside the window.
    painter->drawText(std::max(frame.left() - yWidth + 8, 2), std::max(frame.top() - 8, metrics.ascent()), yScale);
    // With a descent of 3 in a window 300 high, a frame ending at 267 or above leaves the scale a
    // row of its own. Down to 282 it shares the row of the numbers, and below that it goes inside
    // the frame.
    const bool hasRow = frame.bottom() + 30 + metrics.descent() <= size.height();
    const int xPlace = hasRow ? frame.center().x() - xWidth / 2 : size.width() - xWidth - 2;
    if (frame.bottom() + 15 + metrics.descent() <= size.height())
        painter->drawText(xPlace, frame.bottom() + (hasRow ? 30 : 15), xScale);
    else if (xWidth > 0)
        DrawTextOnGround(painter, frame.right() - xWidth - 2, frame.bottom() - metrics.descent() - 2, xScale);
    painter->setFont(PlotFont(9));
    // Without a row of its own for the scale, the numbers have to stop before the place where it
    // begins.
    if (showsXNumbers)
        DrawNumbers(painter, x, true, hasRow ? size.width() : xPlace);
    if (showsYNumbers)
        DrawNumbers(painter, y, false, 0);
}

/// Those of one axis that have room; of the x axis they end before a place.
void TPlot::DrawNumbers(QPainter *painter, const TAxisTicks &axis, bool isX, int end)
{
    const QRect frame = mView.GetViewRect();
    const QFontMetrics metrics(painter->font());
    // The room that one number needs along its axis: the height of a line for y, the widest text
    // and a gap of 6 pixels for x.
    int size = metrics.height();
    if (isX)
        for (const auto &tick : axis.ticks)
            size = std::max(size, metrics.horizontalAdvance(axis.Text(tick.value)) + 6);
    const int length = isX ? frame.right() - frame.left() : frame.bottom() - frame.top();
    const double distance = length * axis.step / (isX ? mXDrawn : mYDrawn).Span();
    const int majors = int(std::count_if(axis.ticks.begin(), axis.ticks.end(), [](auto &tick) { return tick.isMajor; }));
    // Minor ticks get numbers if there is ample room, or if fewer than two major ones would leave
    // the axis hard to read. Over 400 pixels with a step of a tenth of the span, ticks are 40
    // apart; that is not above 50, so for x only major ones count. Three of those have about 133
    // pixels each, and with texts needing 36 the stride is 1.
    const bool all = majors < 2 || distance > std::max(size, isX ? kLeastXDistance : kLeastYDistance);
    const int stride = LabelStride(all ? distance : length / double(majors), size);
    int index = 0;
    for (const auto &[value, isMajor] : axis.ticks) {
        // The index advances only for ticks that may have a number, so the stride counts major
        // ticks alone when minor ones are left out.
        if (!(all || isMajor) || index++ % stride != 0)
            continue;
        const QString text = axis.Text(value);
        const int width = metrics.horizontalAdvance(text);
        if (isX) {
            if (const int left = Column(value) - width / 2; left + width < end)
                painter->drawText(left, frame.bottom() + 15, text);
            continue;
        }
        // A long one reaches over the curves rather than lose its first digits.
        const int left = std::max(frame.left() - width - 4, 1), baseline = Row(value) + metrics.ascent() / 2 - 1;
        if (left + width > frame.left())
            DrawTextOnGround(painter, left, baseline, text);
        else
            painter->drawText(left, baseline, text);
    }
}

// --- curves

/// Many samples are drawn once on the screen, and not for each step of the mouse.
void TPlot::DrawCurves(QPainter *painter)
{
    constexpr qint64 kMostAtOnce = 50'000; // which take about 10 ms
    const auto drawAll = [this](QPainter *target) {
        for (const TPlottedCurve &curve : curves)
            DrawCurve(target, curve.x.data(), curve.y.data(), curve.count, curve.style);
    };
    // What the kept picture depends on. It holds the number of samples but not their values, so a
    // change of values alone does not renew the picture here.
    TDrawnCurves drawn{mXDrawn, mYDrawn, mView.GetViewRect(), {}};
    qint64 points = 0;
    for (const TPlottedCurve &curve : curves) {
        points += curve.count;
        drawn.styles.emplace_back(curve.style, curve.count);
    }
    // What is enlarged, as on paper, has finer lines.
    const QPaintDevice *const device = painter->device();
    const double ratio = device->devicePixelRatioF();
    // The picture has the resolution of the widget, so it serves only an unscaled raster painter
    // on the widget itself; other targets get the curves drawn directly.
    const bool isScreen = device == mView.Widget() && painter->paintEngine()->type() == QPaintEngine::Raster
                          && painter->deviceTransform().m11() == ratio;
    if (points <= kMostAtOnce || !isScreen)
        return drawAll(painter);
    const QSize size = (QSizeF(mView.Widget()->size()) * ratio).toSize();
    if (mPicture.size() != size || mPicture.devicePixelRatioF() != ratio || drawn != mDrawn) {
        mPicture = QImage(size, QImage::Format_ARGB32_Premultiplied);
        // The null picture has no size, so the next painting tries again.
        if (mPicture.isNull()) // there is no memory
            return drawAll(painter);
        // With the ratio set before the painter starts, the curves use the same logical
        // coordinates on the picture as on the widget.
        mPicture.setDevicePixelRatio(ratio);
        mPicture.fill(Qt::transparent);
        QPainter onPicture(&mPicture);
        drawAll(&onPicture);
        mDrawn = std::move(drawn);
    }
    painter->drawImage(0, 0, mPicture);
}

void TPlot::DrawCurve(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style)
{
    const QRect frame = mView.GetViewRect();
    if (style.color.alpha < 1) {
        // By itself first: over each other, its own lines and markers would be denser.
        const double ratio = std::clamp(painter->deviceTransform().m11(), 1.0, 4.0);
        // The limit of 4 keeps the layer small when painting is much enlarged: a widget of 600 by
        // 400 at a scale of 10 takes 2400 by 1600 pixels.
        QImage layer((QSizeF(mView.Widget()->size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
        layer.setDevicePixelRatio(ratio);
        layer.fill(Qt::transparent);
        QPainter onLayer(&layer);
        TGraphStyle opaque = style;
        // The inner call gets an opaque colour and so does not come here again; the transparency
        // is applied once, to the finished layer.
        opaque.color.alpha = 1;
        DrawCurve(&onLayer, x, y, count, opaque);
        onLayer.end();
        painter->save();
        painter->setOpacity(double(style.color.alpha));
        painter->drawImage(0, 0, layer);
        painter->restore();
        return;
    }
    painter->save();
    painter->setClipRect(frame);
    painter->setPen(QPen(RGBToColor(style.color), 2));
    painter->setBrush(Qt::NoBrush);
    const int drawn = style.drawStyle;
    // The order matters: lines go over the bars, and markers over the lines.
    if (drawn == TGraphStyle::kFilled || drawn == TGraphStyle::kFilledAndLine)
        DrawBars(painter, x, y, count, style);
    if (drawn == TGraphStyle::kLine || drawn == TGraphStyle::kFilledAndLine || drawn == TGraphStyle::kPointsAndLine)
        DrawLines(painter, x, y, count);
    if (drawn == TGraphStyle::kPoints || drawn == TGraphStyle::kPointsAndLine)
        DrawMarkers(painter, x, y, count, style);
    painter->restore();
}

void TPlot::DrawBars(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style) const
{
    // Columns of the screen, which may have several for each pixel of the view.
    const QRect frame = mView.GetViewRect();
    const double ratio = painter->device()->devicePixelRatioF();
    const int columns = std::max(int((frame.right() - frame.left()) * ratio), 1);
    const double perUnit = columns / mXDrawn.Span();
    // Bars stand on zero, or on the nearest end of the axis if zero is not on it: for an axis from
    // 5 to 20 they start at 5.
    const auto base = float(std::clamp(0.0, mYDrawn.min, mYDrawn.max));
    // Each column collects the range of the samples that cover it. One that no sample reaches
    // keeps low above high, by which it is skipped later.
    std::vector<float> low(columns, HUGE_VALF), high(columns, -HUGE_VALF);

    // A sample is as wide as the distance to the next one, and the last takes the step before it.
    // This first value serves only a curve with a single sample.
    double step = std::max(mXDrawn.Span() - 0.1, 0.1);
    const double part = style.columns ? style.columnWidth : 1;
    const bool centred = style.columns || style.columnsCentred;
    for (int i = 0; i < count; ++i) {
        if (i + 1 < count)
            step = double(x[i + 1]) - x[i];
        const double width = step * part, left = (x[i] - (centred ? width / 2 : 0) - mXDrawn.min) * perUnit;
        const double right = left + width * perUnit;
        // Where x descends the step is negative and the sides change places.
        const double from = std::min(left, right), to = std::max(left, right);
        // Written as a negation, the test also drops samples whose place is not a number. What
        // passes can be converted to int within the columns.
        if (!(to >= 0 && from <= columns))
            continue;
        // The last sample begins where the axis ends.
        const int first = from > 0 ? std::min(int(from), columns - 1) : 0;
        // The start is rounded down and the end to the nearest, so neighbours leave no gap: a bar
        // up to 12.6 includes column 12, where the next one begins. Even the narrowest sample gets
        // one column.
        const int end = std::max(first + 1, to < columns ? int(to + 0.5) : columns);
        const float value = y[i];
        for (int column = first; column < std::min(end, columns); ++column) {
            // Comparisons with NaN are false, so such a value leaves the column as it was.
            low[column] = value < low[column] ? value : low[column];
            high[column] = value > high[column] ? value : high[column];
        }
    }
    const QColor color = RGBToColor(style.color);
    for (int column = 0; column < columns;) {
        int end = column + 1;
        // Equal neighbours become one rectangle, which saves many fills when a sample is wider
        // than a pixel.
        while (end < columns && low[end] == low[column] && high[end] == high[column])
            ++end;
        if (low[column] <= high[column]) {
            // The bar takes in the base as well as the values: with base 0, values from 3 to 8
            // give a bar from 0 to 8, and values from -2 to 5 one from -2 to 5.
            const double top = std::min<double>(std::max(high[column], base), mYDrawn.max);
            const double bottom = std::max<double>(std::min(low[column], base), mYDrawn.min);
            painter->fillRect(QRectF(frame.left() + column / ratio, Row(top), (end - column) / ratio, Row(bottom) - Row(top)),
                              color);
        }
        column = end;
    }
}

void TPlot::DrawLines(QPainter *painter, const float *x, const float *y, int count) const
{
    const QRect frame = mView.GetViewRect();
    // The margin keeps the cut ends of the thick lines outside the clipped frame, where they are
    // not seen.
    const QRectF reach = QRectF(frame).adjusted(-4, -4, 4, 4);
    const double ratio = painter->device()->devicePixelRatioF();
    const double perX = (frame.right() - frame.left()) / mXDrawn.Span(), perY = (frame.bottom() - frame.top()) / mYDrawn.Span();
    const auto place = [&](float px, float py) {
        return QPointF(frame.left() + (px - mXDrawn.min) * perX, frame.top() + (mYDrawn.max - py) * perY);
    };

    // Cut before anything is rounded, so that a line keeps its direction at the frame. The
    // toolkit needs a hundred times as long for a polyline that crosses itself.
    QVector<QLineF> lines;
    QPointF last;
    bool hasLast = false;
    const auto lineTo = [&](const QPointF &point) {
        const QLineF line = hasLast ? Clipped({last, point}, reach) : QLineF();
        if (!line.isNull())
            lines << line;
        // The uncut point is kept, so the next line starts from the true place even if this one
        // was cut or lay outside.
        last = point;
        hasLast = true;
    };
    for (int i = 0; i < count;) {
        if (!std::isfinite(x[i]) || !std::isfinite(y[i])) {
            // A sample that is not finite leaves a gap: the next good one starts anew instead of
            // being joined across it.
            hasLast = false;
            ++i;
            continue;
        }
        // The bounds of the pixel column that holds this sample, turned back into units of x to
        // compare samples directly. At 40 pixels per unit from 0, x = 2.51 lies in column 100,
        // which reaches from 2.5 to 2.525.
        const double column = std::floor((x[i] - mXDrawn.min) * perX * ratio);
        const auto left = float(column / (perX * ratio) + mXDrawn.min);
        const auto right = float((column + 1) / (perX * ratio) + mXDrawn.min);
        float least = y[i], greatest = y[i];
        int end = i + 1;
        // The run stops at the first sample outside the column, so x need not be sorted. It holds
        // at least sample i, so the outer loop moves on.
        for (; end < count && x[end] >= left && x[end] < right && std::isfinite(y[end]); ++end) {
            least = y[end] < least ? y[end] : least;
            greatest = y[end] > greatest ? y[end] : greatest;
        }
        lineTo(place(x[i], y[i]));
        // A longer run becomes four points: the first and last keep the joints to the neighbouring
        // columns, the least and greatest keep the peaks. A thousand samples in a column then cost
        // no more than four.
        if (end - i > 3) {
            lineTo(place(x[i], least));
            lineTo(place(x[i], greatest));
            lineTo(place(x[end - 1], y[end - 1]));
        } else {
            for (int k = i + 1; k < end; ++k)
                lineTo(place(x[k], y[k]));
        }
        i = end;
    }
    painter->drawLines(lines);
}

void TPlot::DrawMarkers(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style) const
{
    const FRGBColor &color = style.color;
    const int size = int(style.markerSize);
    const QRect frame = mView.GetViewRect();
    const double perX = (frame.right() - frame.left()) / mXDrawn.Span(), perY = (frame.bottom() - frame.top()) / mYDrawn.Span();
    // Markers whose middle lies just outside the frame still show their edge in it.
    const QRectF reach = QRectF(frame).adjusted(-size, -size, size, size);
    // Each place once, however many points lie there.
    const int width = frame.width() + 2 * size + 2;
    // One flag for each pixel that a middle can have. In a frame 400 wide with size 4, column runs
    // from 0 to 408, and the width of 410 keeps it from running into the next row.
    std::vector<bool> taken(size_t(width) * size_t(frame.height() + 2 * size + 2));
    for (int i = 0; i < count; ++i) {
        const double px = frame.left() + (x[i] - mXDrawn.min) * perX, py = frame.top() + (mYDrawn.max - y[i]) * perY;
        // This also drops NaN and infinite places, which could not be an index into taken.
        if (!(px >= reach.left() && px <= reach.right() && py >= reach.top() && py <= reach.bottom()))
            continue;
        const int column = int(px - reach.left() + 0.5), row = int(py - reach.top() + 0.5);
        const size_t place = size_t(row) * width + size_t(column);
        if (taken[place])
            continue;
        taken[place] = true;
        const QPoint middle(frame.left() - size + column, frame.top() - size + row);
        const QRect box(middle.x() - size, middle.y() - size, 2 * size, 2 * size);
        if (style.markerKind == TGraphStyle::kCrosses) {
            painter->drawLine(box.left(), middle.y(), middle.x() + size, middle.y());
            painter->drawLine(middle.x(), box.top(), middle.x(), middle.y() + size);
        } else if (style.markerKind == TGraphStyle::kSquares) {
            if (style.markerFilled)
                FillRect(painter, box, color);
            else
                painter->drawRect(box);
        } else if (style.markerFilled) {
            FillOval(painter, box, color);
        } else {
            painter->drawEllipse(box);
        }
    }
}

void TPlot::DrawCircle(QPainter *painter, float x, float y, float radius, const TGraphStyle &style)
{
    // DrawPlotMarker has no painter argument and takes the graph painter, so it must be set around
    // the call.
    const TGraphPainting painting(painter);
    DrawPlotMarker(x, y, radius, style);
}

// --- over the curves

void TPlot::DrawForeground(QPainter *painter)
{
    // The numbers lie mostly outside the frame and must be drawn before the clipping below.
    DrawNumbers(painter);
    painter->save();
    painter->setClipRect(mView.GetViewRect());
    {
        const TGraphPainting painting(painter);
        mView.DrawDisplayObjects(painter);
    }
    DrawCursor(painter);
    if (mView.selection)
        mView.selection->Draw(painter);
    if (mDrag == TDrag::kZoomFrame) {
        painter->setPen(QPen(Qt::darkGray, 1, Qt::DashLine));
        painter->setBrush(Qt::NoBrush);
        // The drag may go up or to the left, which gives a rectangle of negative size until it is
        // normalized.
        painter->drawRect(QRect(mPressPoint, mLastPoint).normalized());
    }
    painter->restore();
}

void TPlot::DrawCursor(QPainter *painter) const
{
    if (!mCursor)
        return;
    const QRect frame = mView.GetViewRect();
    double x = mCursor->x, y = mCursor->y;
    // The two values go in as data and come back as pixels, so the texts below take theirs from
    // mCursor.
    mView.DataToPixel(x, y);
    // Only the row is clamped: the small box stays on the edge when the value is beyond the axis,
    // while the text still gives the true value.
    const int column = int(x), row = std::clamp(int(y), frame.top(), frame.bottom());
    const QString xText = CountsSamples() ? (QString::number(RoundToInt(mCursor->x)) + ' ' + XUnit()).trimmed()
                                          : ValueWithUnit(mCursor->x, 2, XUnit());
    const QString yText = ValueWithUnit(mCursor->y, 4, YUnit());
    painter->setFont(PlotFont(11));
    painter->setPen(RGBToColor(kCursorColor));
    painter->setBrush(Qt::NoBrush);
    painter->drawLine(column, frame.top(), column, frame.bottom());
    painter->drawRect(column - 3, row - 3, 6, 6);
    // Beside the line, on the side that has room.
    const auto drawText = [&](const QString &text, int baseline) {
        const int width = TextWidth(painter, text);
        // With the frame ending at 450 and a text 60 wide, a line at column 380 has it on the
        // right from 384, while one at 400 has it on the left from 336.
        DrawTextOnGround(painter, column + 4 + width <= frame.right() ? column + 4 : column - 4 - width, baseline, text);
    };
    drawText(xText, frame.bottom() - 10);
    // Below the line of rulers, which have their length above it.
    drawText(yText, int(frame.top() + 0.1 * frame.height()) + QFontMetrics(painter->font()).ascent() + 6);
}
