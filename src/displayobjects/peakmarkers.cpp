/*
 * Places peak markers on the screen, tests hits on them and paints them in bulk. PeakOnScreen maps
 * a peak through the graph or the image mapping, and IsPeakHit measures from that place.
 * TPeakMarkers collects two bars per visible marker in Add, grouped by colour, and paints nothing
 * until Draw.
 */
#include "displayobjects/peakmarkers.h"

#include "core/object.h"
#include "displayobjects/peak.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

DPoint PeakOnScreen(TObject &object, double x, double y, float height)
{
    const TView *view = object.widget;
    if (view && view->IsGraph()) {
        x = PeakPlace(view, x);
        y = height;
        view->DataToPixel(x, y);
        return {x, y};
    }
    DPoint point(x, y);
    object.ImageToScreen(point);
    return point;
}

bool IsPeakHit(TObject &object, const QPoint &point, double x, double y, float height)
{
    const TView *view = object.widget;
    // Measured in pixels of the image, but at small zooms in those of the screen.
    const double pixel = view && view->IsGraph() ? 1 : std::max(1.0f, object.GetZoom());
    const QPointF off = PeakOnScreen(object, x, y, height).ToPointF() - point;
    // The reach is the root of 10, about 3.2 pixels; at zoom 4 the limit is 160, about 12.6 screen
    // pixels.
    return QPointF::dotProduct(off, off) < 10 * pixel * pixel;
}

TPeakMarkers::TPeakMarkers(QPainter *painter, int halfSize)
    : mPainter(painter), mHalfSize(halfSize),
      mVisible(painter->transform().inverted().mapRect(QRectF(painter->viewport())))
{
    // A marker centred just outside still shows an arm.
    mVisible.adjust(-halfSize, -halfSize, halfSize, halfSize);
}

void TPeakMarkers::Add(const DPoint &point, const FRGBColor &color)
{
    if (!mVisible.contains(point.ToPointF()))
        return;
    if (!mLastBars || !(color == mLastColor)) {
        // Map entries keep their address when others are inserted, so the pointer outlasts new
        // colours.
        mLastBars = &mBars[RGBToColor(color).rgb()];
        mLastColor = color;
    }
    // Bars are two pixels wide, so that their middle is the edge before pixel x, which lies at x - 0.5.
    const int x = int(std::ceil(point.x)), y = int(std::ceil(point.y)), size = 2 * mHalfSize;
    mLastBars->append({x - mHalfSize, y - 1, size, 2});
    // For x = 10.3 the upright bar covers pixels 10 and 11.
    mLastBars->append({x - 1, y - mHalfSize, 2, size});
}

void TPeakMarkers::Draw()
{
    mPainter->setPen(Qt::NoPen);
    for (const auto &[color, bars] : mBars) {
        mPainter->setBrush(QColor(color));
        mPainter->drawRects(bars);
    }
    mPainter->setBrush(Qt::NoBrush);
    mPainter->setPen(Qt::black);
}
