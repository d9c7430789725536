#pragma once

#include "frame/representationwindow.h"
#include "graphs/plot.h"

class TLineTrace;

/// The document window of curves. It holds a reference to the image whose rows it plots;
/// closing the window ends that reference. Its menus run the rows of frame/commands.h on it.
/// The curves are saved as text.
class TGraphWindow : public TRepresentationWindow {
    Q_OBJECT

public:
    // Each shows itself.
    explicit TGraphWindow(TImage *image); ///< takes a reference of its own
    explicit TGraphWindow(TLineTrace &trace); ///< follows it as long as both are there
    /// A curve for each row of y. The x values are one row for all or a row for each; without
    /// them the samples are counted. The title also names the image, under which scripts and
    /// menus find it.
    TGraphWindow(const QString &title, const TArray *x, const TArray &y, const QString &xUnit = {},
                 const QString &yUnit = {});
    ~TGraphWindow() override;

    void Follow(TLineTrace &trace);
    void RespondToMessage(TMessage *message) override; ///< 'cMsk': the trace has gone

    // --- TWindow
    void Redraw() override;
    std::unique_ptr<TDisplayObjectList> TakeOutObjects() override; ///< as the next window needs them

    // --- TView
    int ActiveCurve() const override { return plot.ActiveCurve(); }
    TImage *ShownImage() const override { return plot.Image(); }
    void SetShownImage(TImage *image) override; ///< or plots its own anew; with Alt the axes stay
    void CalibrationChanged() override { plot.CalibrationChanged(); }
    QRect GetViewRect() const override; ///< the frame of the plot
    void ResetZoom() override { plot.ShowAllData(); }
    TMapping Mapping() const override { return plot.SampleMapping(); }
    void PixelToData(double &x, double &y) const override { plot.PixelToData(x, y); }
    void DataToPixel(double &x, double &y) const override { plot.DataToPixel(x, y); }
    void AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const override;

    TPlot plot;

public slots:
    void bringToFront() override;
    void doCommandClose() override; ///< with Alt all graph windows
    void doCommandCopy() override;
    void doCommandPaste() override;
    void doCommandPasteInto() override;

    void on_actionFileMenuAboutToShow() override;
    void on_actionEditMenuAboutToShow() override;
    void on_actionCommandMenuAboutToShow() override;

protected:
    bool ReadOut(const QPointF &place) const override { return plot.ReadOut(place); }
    void DrawCanvas(QPainter *painter) override { plot.Paint(painter); }
    void changeEvent(QEvent *event) override;
    void CanvasResize(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void PinchTriggered(QPinchGesture *gesture) override;

    void SaveResult() override { plot.SaveAsText(); }

private:
    TGraphWindow();
    void Open();
    void LetGo() override;
};

/// Opens the window of an image, for core/openers.h.
TView *OpenGraphWindow(TImage *image);
