#pragma once

#include "core/geometry.h"

#include <QString>

class QPainter;
struct TGraphStyle;

// Drawing on a painter. A pen width of 0 leaves the pen alone; a colour of none
// leaves its colour. The names that end in 16 take an IRect, which is drawn at
// its origin with the size right − left by bottom − top.

void SetPenColor(QPainter *painter, const FRGBColor &color);

void DrawCircleXY(QPainter *painter, float x, float y, float radius, const FRGBColor *color, float width);
void DrawCircleAtPoint(QPainter *painter, const DPoint &point, float radius, const FRGBColor *color, float width);
void DrawPlusMarker(QPainter *painter, float x, float y, float halfSize, float width);
void DrawPlusMarkerAt(QPainter *painter, const DPoint &point, float halfSize, float width);
void DrawPlusMarkerColor(QPainter *painter, const DPoint &point, const FRGBColor &color, float halfSize, float width);
void DrawLine(QPainter *painter, float x1, float y1, float x2, float y2, float width, const FRGBColor *color);
/// Coordinates cut to whole pixels.
void DrawLineInt(QPainter *painter, float x1, float y1, float x2, float y2, const FRGBColor &color);

/// The baseline starts at the point; a size of −1 keeps the font.
void DrawTextAt(QPainter *painter, const QPoint &point, const QString &text,
                const FRGBColor *color = nullptr, int size = -1, bool bold = false);
void DrawTextXY(QPainter *painter, float x, float y, const QString &text,
                const FRGBColor *color = nullptr, int size = -1, bool bold = false);
int TextWidth(QPainter *painter, const QString &text);

void FrameOval(QPainter *painter, const QRect &rect, float width);
void FrameOval16(QPainter *painter, const IRect &rect, float width);
void FrameOvalColor(QPainter *painter, const QRect &rect, const FRGBColor &color, float width);
void FrameOval16Color(QPainter *painter, const IRect &rect, const FRGBColor &color, float width);
void FrameRect(QPainter *painter, const QRect &rect, float width);
void FrameRect16(QPainter *painter, const IRect &rect, float width);
void FrameRectColor(QPainter *painter, const QRect &rect, const FRGBColor &color, float width);
void FrameRect16Color(QPainter *painter, const IRect &rect, const FRGBColor &color, float width);

void FillOval(QPainter *painter, const QRect &rect, const FRGBColor &color);
void FillOval16(QPainter *painter, const IRect &rect, const FRGBColor &color);
void FillRect(QPainter *painter, const QRect &rect, const FRGBColor &color);
void FillRect16(QPainter *painter, const IRect &rect, const FRGBColor &color);
void FillRectSolid(QPainter *painter, const QRect &rect); ///< black
void FillRect16Solid(QPainter *painter, const IRect &rect);

// The graph pen draws on a painter, with a position and a transform, that the
// graph windows set before they draw.

struct TPlotTransform {
    float xMin = 0, xMax = 1, yMin = 0, yMax = 1; ///< visible data
    float xScale = 1, xOffset = 0, yScale = 1, yOffset = 0;
    int width = 0, height = 0; ///< of the plot, in pixels

    int Column(float x) const;
    int Row(float y) const;
};
extern TPlotTransform PlotTransform;

void SetGraphPainter(QPainter *painter); ///< none when the drawing is done
QPainter *GraphPainter();
void PenSize(int width);
void PenBlack();
void PenDashed();
void PenSolid();
void MoveTo(float x, float y);
void LineTo(int x1, int y1, int x2, int y2); ///< the pen moves to the first point
void DrawString(const QString &text);        ///< at the pen's position
/// A circle around a data point, its radius in data units of y.
void DrawPlotMarker(float x, float y, float radius, const TGraphStyle &style);
