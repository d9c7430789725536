#pragma once

#include "core/object.h"

class TImage;
class TPeakArray;

/// Two-dimensional lattice over an image, one-dimensional over a graph.
class TLattice : public TObject {
public:
    TLattice() = default;
    TLattice(const QPoint &point, TView *view, TImage *image); ///< selected
    TLattice(const TLattice &source);
    TLattice &operator=(const TLattice &source); ///< geometry, image, counts

    /// Least squares; the deviation, 0 when nothing was fitted.
    float FitToPeaks(const TPeakArray &peaks, float tolerance);
    void StepCounts(QMouseEvent *event); ///< Alt-click on a tip
    double GetAngle() const;             ///< degrees between U and V
    void EditWithDialog();
    void EditProperties() override { EditWithDialog(); }

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override; ///< "Fit Lattice", "Copy"
    QString GetInfoText() override;
    TObject *Clone() override;

    DPoint origin, U, V;
    DPoint handleOrigin, spanU, spanV; ///< what the handles show: counts × vectors
    int countU = 1, countV = 1;
    TImage *image = nullptr; ///< not owned
};
