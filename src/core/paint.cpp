/*
 * Draws shapes and text in two ways. The first group takes a painter with each call, changes its
 * pen where asked, and draws; the colour set stays on that painter for later calls. The second
 * group works through one shared painter, pen position and plot transform: SetGraphPainter comes
 * first, and without a painter the pen and drawing calls do nothing visible. The transform turns
 * data values into pixel places, which callers pass on as coordinates.
 */
#include "core/paint.h"

#include "core/numbers.h"

#include <QFontMetrics>
#include <QPainter>

#include <algorithm>

namespace {

// Changes a copy of the current pen, so its line style and whatever isn't asked for survive.
void ApplyPen(QPainter *painter, float width, const FRGBColor *color)
{
    if (width <= 0 && !color)
        return;
    QPen pen = painter->pen();
    if (width > 0)
        pen.setWidthF(width);
    if (color)
        pen.setColor(RGBToColor(*color));
    painter->setPen(pen);
}

// Sets the width to 1, not to what it was before the call; a width of 0 never touched the pen, so
// nothing is undone then. The colour stays.
void RestoreWidth(QPainter *painter, float width)
{
    if (width > 0)
        ApplyPen(painter, 1, nullptr);
}

// Not owned, so it must be set back to null before the painter goes away.
QPainter *CurrentGraphPainter = nullptr;
QPointF PenPosition;

void ChangeGraphPen(const std::function<void(QPen &)> &change)
{
    if (!CurrentGraphPainter)
        return;
    QPen pen = CurrentGraphPainter->pen();
    change(pen);
    CurrentGraphPainter->setPen(pen);
}

} // namespace

void SetPenColor(QPainter *painter, const FRGBColor &color)
{
    ApplyPen(painter, 0, &color);
}

void DrawCircleXY(QPainter *painter, float x, float y, float radius, const FRGBColor *color, float width)
{
    ApplyPen(painter, width, color);
    // Corner and diameter are rounded separately: x = 10.2 with radius 3 gives left edge 7 and
    // size 6.
    const int size = RoundToInt(2 * radius);
    painter->drawEllipse(RoundToInt(x - radius), RoundToInt(y - radius), size, size);
}

void DrawCircleAtPoint(QPainter *painter, const DPoint &point, float radius, const FRGBColor *color, float width)
{
    DrawCircleXY(painter, float(point.x), float(point.y), radius, color, width);
}

void DrawPlusMarker(QPainter *painter, float x, float y, float halfSize, float width)
{
    ApplyPen(painter, width, nullptr);
    painter->drawLine(QPointF(x - halfSize, y), QPointF(x + halfSize, y));
    painter->drawLine(QPointF(x, y - halfSize), QPointF(x, y + halfSize));
    RestoreWidth(painter, width);
}

void DrawPlusMarkerAt(QPainter *painter, const DPoint &point, float halfSize, float width)
{
    DrawPlusMarker(painter, float(point.x), float(point.y), halfSize, width);
}

void DrawPlusMarkerColor(QPainter *painter, const DPoint &point, const FRGBColor &color, float halfSize, float width)
{
    // The marker call passes no colour of its own, so the one set here holds for both strokes.
    SetPenColor(painter, color);
    DrawPlusMarkerAt(painter, point, halfSize, width);
}

void DrawLine(QPainter *painter, float x1, float y1, float x2, float y2, float width, const FRGBColor *color)
{
    ApplyPen(painter, width, color);
    painter->drawLine(QPointF(x1, y1), QPointF(x2, y2));
    RestoreWidth(painter, width);
}

void DrawLineInt(QPainter *painter, float x1, float y1, float x2, float y2, const FRGBColor &color)
{
    SetPenColor(painter, color);
    // The casts cut towards zero: 3.9 becomes 3 and −3.9 becomes −3.
    painter->drawLine(int(x1), int(y1), int(x2), int(y2));
}

void DrawTextAt(QPainter *painter, const QPoint &point, const QString &text, const FRGBColor *color, int size, bool bold)
{
    ApplyPen(painter, 0, color);
    // Bold counts only together with a size. The changed font stays on the painter for later
    // texts.
    if (size != -1) {
        QFont font = painter->font();
        if (bold)
            font.setWeight(QFont::Bold);
        font.setPointSize(size);
        painter->setFont(font);
    }
    painter->drawText(point, text);
}

void DrawTextXY(QPainter *painter, float x, float y, const QString &text, const FRGBColor *color, int size, bool bold)
{
    DrawTextAt(painter, {int(x), int(y)}, text, color, size, bold);
}

int TextWidth(QPainter *painter, const QString &text)
{
    // Width of the box around the drawn glyphs, which can differ from the advance to the next
    // text.
    return painter->fontMetrics().boundingRect(text).width();
}

void FrameOval(QPainter *painter, const QRect &rect, float width)
{
    ApplyPen(painter, width, nullptr);
    // The painter's brush fills the inside, so a bare outline needs a painter without one.
    painter->drawEllipse(rect);
}

void FrameOval16(QPainter *painter, const IRect &rect, float width)
{
    FrameOval(painter, rect.ToRect(), width);
}

void FrameOvalColor(QPainter *painter, const QRect &rect, const FRGBColor &color, float width)
{
    ApplyPen(painter, width, &color);
    painter->drawEllipse(rect);
}

void FrameOval16Color(QPainter *painter, const IRect &rect, const FRGBColor &color, float width)
{
    FrameOvalColor(painter, rect.ToRect(), color, width);
}

void FrameRect(QPainter *painter, const QRect &rect, float width)
{
    ApplyPen(painter, width, nullptr);
    painter->drawRect(rect);
}

void FrameRect16(QPainter *painter, const IRect &rect, float width)
{
    FrameRect(painter, rect.ToRect(), width);
}

void FrameRectColor(QPainter *painter, const QRect &rect, const FRGBColor &color, float width)
{
    ApplyPen(painter, width, &color);
    painter->drawRect(rect);
}

void FrameRect16Color(QPainter *painter, const IRect &rect, const FRGBColor &color, float width)
{
    FrameRectColor(painter, rect.ToRect(), color, width);
}

void FillOval(QPainter *painter, const QRect &rect, const FRGBColor &color)
{
    // The brush is put back so that later frames aren't filled. The current pen still draws the
    // oval's outline, unlike in FillRect.
    const QBrush before = painter->brush();
    painter->setBrush(RGBToColor(color));
    painter->drawEllipse(rect);
    painter->setBrush(before);
}

void FillOval16(QPainter *painter, const IRect &rect, const FRGBColor &color)
{
    FillOval(painter, rect.ToRect(), color);
}

void FillRect(QPainter *painter, const QRect &rect, const FRGBColor &color)
{
    painter->fillRect(rect, RGBToColor(color));
}

void FillRect16(QPainter *painter, const IRect &rect, const FRGBColor &color)
{
    FillRect(painter, rect.ToRect(), color);
}

void FillRectSolid(QPainter *painter, const QRect &rect)
{
    painter->fillRect(rect, Qt::SolidPattern);
}

void FillRect16Solid(QPainter *painter, const IRect &rect)
{
    FillRectSolid(painter, rect.ToRect());
}

// Column and Row read only the scales, offsets and size; changing xMin or its fellows alone moves
// nothing.
TPlotTransform PlotTransform;

/// What lies far outside stays there, at a place that whole numbers can hold.
static int WholePixel(float place)
{
    constexpr float kFarAway = 1e8f;
    // Limiting comes before rounding, as a float beyond the range of int has no defined
    // conversion. The order of arguments matters too: a NaN fails both comparisons and ends at
    // −1e8.
    return RoundToInt(std::min(kFarAway, std::max(-kFarAway, place)));
}

int TPlotTransform::Column(float x) const
{
    // Scale and offset map the data to a fraction of the plot: with width 101, a fraction of 0.5
    // gives column 50.
    return WholePixel(float(width - 1) * (xScale * x + xOffset));
}

int TPlotTransform::Row(float y) const
{
    // Rows count downwards, so larger values lie higher: with height 101, a fraction of 0.25 gives
    // 101 − 25 = 76. The limit in WholePixel leaves room for this subtraction.
    return height - WholePixel(float(height - 1) * (yScale * y + yOffset));
}

void SetGraphPainter(QPainter *painter)
{
    CurrentGraphPainter = painter;
}

QPainter *GraphPainter()
{
    return CurrentGraphPainter;
}

void PenSize(int width)
{
    ChangeGraphPen([width](QPen &pen) { pen.setWidth(width); });
}

void PenBlack()
{
    ChangeGraphPen([](QPen &pen) { pen.setColor(Qt::black); });
}

void PenDashed()
{
    ChangeGraphPen([](QPen &pen) { pen.setStyle(Qt::DashLine); });
}

void PenSolid()
{
    ChangeGraphPen([](QPen &pen) { pen.setStyle(Qt::SolidLine); });
}

void MoveTo(float x, float y)
{
    PenPosition = {x, y};
}

void LineTo(int x1, int y1, int x2, int y2)
{
    if (CurrentGraphPainter)
        CurrentGraphPainter->drawLine(x1, y1, x2, y2);
    // Moves even without a painter. After LineTo(10, 20, 50, 20), DrawString starts its text at
    // (10, 20).
    PenPosition = QPointF(x1, y1);
}

void DrawString(const QString &text)
{
    if (CurrentGraphPainter)
        CurrentGraphPainter->drawText(int(PenPosition.x()), int(PenPosition.y()), text);
}
