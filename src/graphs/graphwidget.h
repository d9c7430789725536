#pragma once

#include "frame/drawingarea.h"
#include "graphs/plot.h"

/// The pane with curves that analysis windows embed. It shows the rows of an image, or
/// points that are added one by one; without either it stays white and takes no input.
///
/// Subclasses change where the frame lies (GetViewRect), both conversions, what is painted
/// and what the mouse does, and draw with the functions of the plot.
class TGraphWidget : public TDrawingArea {
    Q_OBJECT

public:
    explicit TGraphWidget(QWidget *parent = nullptr);
    ~TGraphWidget() override;

    void SetImage(TImage *image) { plot.SetImage(image); } ///< takes a reference of its own; or none
    void AddPoint(double x, double y) { plot.AddPoint(x, y); }
    /// Everything inside the outline, which showsOutline draws.
    virtual void DrawGraph(QPainter *painter) { plot.Paint(painter); }

    // --- TView
    bool IsGraph() const override { return true; }
    int ActiveCurve() const override { return plot.ActiveCurve(); }
    TImage *ShownImage() const override { return plot.Image(); }
    void SetShownImage(TImage *image) override;
    void Redraw() override { SetShownImage(ShownImage()); }
    void CalibrationChanged() override { plot.CalibrationChanged(); }
    QRect GetViewRect() const override; ///< the frame of the plot
    void ResetZoom() override { plot.ShowAllData(); }
    TMapping Mapping() const override { return plot.SampleMapping(); }
    void PixelToData(double &x, double &y) const override { plot.PixelToData(x, y); }
    void DataToPixel(double &x, double &y) const override { plot.DataToPixel(x, y); }
    void AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const override;

    TPlot plot;
    /// Of the frame, as fractions of the pane; the bottom counts from below.
    float frameLeft = 0.1f, frameBottom = 0.11f, frameWidth = 0.8f, frameHeight = 0.8f;
    bool showsOutline = false;

protected:
    bool ReadOut(const QPointF &place) const override { return plot.ReadOut(place); }
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void PinchTriggered(QPinchGesture *gesture) override;

private:
    bool TakesInput() const { return pressEnabled && !plot.curves.empty(); }
};

/// The style of all curves of a pane, in a dialog that stays open beside it. The record is
/// that of the pane and lives as long.
void EditGraphStyle(TGraphWidget &pane, TGraphStyle &style);
