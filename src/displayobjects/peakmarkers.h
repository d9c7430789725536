#pragma once

#include "core/geometry.h"

#include <QColor>
#include <QRectF>
#include <QVector>

#include <map>

class QPainter;
class TObject;

/// Where the marker of a peak stands on the screen. The object is the list or array
/// that holds the peak.
DPoint PeakOnScreen(TObject &object, double x, double y, float height);

/// Whether a point of the screen lies on the marker of a peak.
bool IsPeakHit(TObject &object, const QPoint &point, double x, double y, float height);

/// Plus-shaped markers of peaks, drawn together. Those that cannot be seen are left
/// out, so that thousands take no time.
class TPeakMarkers {
public:
    TPeakMarkers(QPainter *painter, int halfSize);
    void Add(const DPoint &point, const FRGBColor &color);
    void Draw();

private:
    QPainter *mPainter;
    int mHalfSize;
    QRectF mVisible;
    // By colour. Bars are filled many times faster than lines are drawn.
    std::map<QRgb, QVector<QRect>> mBars;
    QVector<QRect> *mLastBars = nullptr;
    FRGBColor mLastColor;
};
