#pragma once

#include "frame/imagewidget.h"
#include "graphs/graphwidget.h"
#include "propagation/peakpaths.h"

/// Shows the wave with its peaks, which change here in many ways: by commands, by hand, by
/// scripts.
class TPropagateImageWidget : public TImageWidget {
    Q_OBJECT

public:
    explicit TPropagateImageWidget(QWidget *parent);

signals:
    void drawn(); ///< after every change of what it shows

protected:
    void paintEvent(QPaintEvent *event) override;
};

/// What is drawn with the paths of the peaks.
struct TPathOptions {
    bool circles = true, diagonals = true, commonPoint = true;
    bool centreCircle = false, centresOnly = false, stretchesOnly = false;
    bool initialEstimates = false, clickedEstimate = false;
    std::optional<DPoint> clicked, estimated; ///< estimates of the common point
};

/// The complex plane with the path of each peak, and what has been found of them. Both axes
/// have one scale. Pointer and hand move them, and a click with the pointer picks a path.
class TPropagatePeaksWidget : public TGraphWidget {
    Q_OBJECT

public:
    explicit TPropagatePeaksWidget(QWidget *parent);

    void SetPaths(const TPeakPaths *newPaths); ///< which live on; none empties the pane
    void RemovePath(int index);                ///< it has left the others
    void Select(int path);                     ///< −1 none
    void SetOptions(const TPathOptions &newOptions);
    void ResetZoom() override; ///< all paths

    bool picksEstimate = false; ///< by the next click, which does nothing else

signals:
    void pickedPath(int path); ///< another one, or −1
    void pickedEstimate(double x, double y);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void SetScale(double unitsPerPixel); ///< of both axes; the lower left corner stays
    void KeepOneScale();                 ///< the coarser of both
    QPointF PlaceOf(const DPoint &value) const;
    int PathAt(const QPoint &point) const;
    void DrawPaths(QPainter *painter);
    void DrawPath(QPainter *painter, int index, const TGraphStyle &style);
    void DrawFindings(QPainter *painter) const;

    const TPeakPaths *mPaths = nullptr;
    TPathOptions mOptions;
    TGraphStyle mStyle; ///< of all curves, apart from their colours
    int mSelected = -1;
    double mUnitsPerPixel = 0;
};
