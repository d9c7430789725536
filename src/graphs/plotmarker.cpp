/*
 * Draws a circle around a data point with the current graph painter and the shared PlotTransform.
 */
#include "core/graphstyle.h"
#include "core/paint.h"

#include <QPainter>

#include <cstdlib>

void DrawPlotMarker(float x, float y, float radius, const TGraphStyle &style)
{
    QPainter *const painter = GraphPainter();
    if (!painter)
        return;
    const TPlotTransform &plot = PlotTransform;
    QRect visible;
    visible.setCoords(plot.Column(plot.xMin), plot.Row(plot.yMax), plot.Column(plot.xMax),
                      plot.Row(plot.yMin));
    painter->setClipRect(visible);

    // The radius is in units of y and is converted by Row alone, so the mark stays round when the
    // axes have different scales.
    const int column = plot.Column(x), row = plot.Row(y), size = std::abs(plot.Row(y + radius) - row);
    painter->setBrush(Qt::NoBrush);
    FrameOval16Color(painter, {column - size, row - size, column + size, row + size}, style.color,
                     float(style.circleWidth));
    painter->setPen(Qt::black);
}
