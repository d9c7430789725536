#pragma once

#include "core/geometry.h"
#include "core/object.h"

class TPlot;

/// Measures a distance along the x axis of a graph, between the samples nearest to its
/// ends. On the profile of a line trace both ends also show on the image. With a filling
/// it marks a range of x.
class TGraphRuler : public TObject {
public:
    /// Begun by a press on a graph; the drag that follows moves the second end.
    TGraphRuler(const QPoint &point, TView *view, const FRGBColor &color);

    double Length() const; ///< in units of the x axis

    void SetWidget(TView *view) override; ///< a graph, or none
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< screen pixels; only along x
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void SetSelected(bool isSelected) override;
    QString GetInfoText() override;

    double firstX, secondX; ///< the ends, as data
    bool filled = false;
    int rangeTag = -1; ///< for who uses it to mark a range
    QColor fillColor{255, 0, 0, 128};
    FRGBColor lineColor;

private:
    double DataX(double pixel) const;
    DPoint EndOnScreen(double x) const;
    void MoveFirstTo(double newFirst); ///< the length stays
    void Changed();
    QString LengthText(bool isLabel) const;

    TPlot *mPlot = nullptr; ///< of its view
    double mAnchor;
};
