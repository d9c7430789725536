#pragma once

#include "core/document.h"
#include "core/graphstyle.h"
#include "core/mapping.h"
#include "documents/curves.h"
#include "documents/imagescale.h"
#include "frame/gestures.h"
#include "graphs/axes.h"

#include <QImage>
#include <QPointer>
#include <QRect>

#include <optional>
#include <utility>
#include <vector>

class QContextMenuEvent;
class QFont;
class QKeyEvent;
class QMouseEvent;
class QPainter;
class QPinchGesture;
class QWheelEvent;
class TArray;
class TGraphStyleDialog;
class TLineTrace;
class TObject;
class TObjectView;

/// The colour of a further curve, where a turn of 1 is all hues: light ones, beside the dark one
/// that the first curve has.
FRGBColor CurveColor(double turn);

/// For texts among curves. Its size is told in pixels: points would be those of the printer, and
/// the painter enlarges them once more.
QFont PlotFont(double points);
/// On a light ground, so that it can be read over curves.
void DrawTextOnGround(QPainter *painter, int left, int baseline, const QString &text);

/// Curves with axes, and what the mouse does to them: the content of graph windows and of
/// graph panes. It plots the rows of an image (documents/curves.h), or points that arrive
/// one by one.
///
/// Where the frame lies, and how data become pixels, is always asked of the view, which may
/// have an answer of its own: GetViewRect, PixelToData, DataToPixel.
class TPlot {
public:
    /// Where windows and panes differ.
    struct THabits {
        TAxisTicks::TDivisions xDivisions, yDivisions;
        bool pastingRecolours; ///< the first curve too
    };
    TPlot(TObjectView &view, const THabits &habits);
    ~TPlot();
    TPlot(const TPlot &) = delete;
    TPlot &operator=(const TPlot &) = delete;

    struct TPlottedCurve : TCurve {
        int count = 0; ///< of points that are drawn; the rest fills up to the longest curve
        TGraphStyle style;
    };

    // --- what is plotted
    TImage *Image() const { return mImage.Get(); }
    void SetImage(TImage *image); ///< with new styles and axes; none empties the plot
    /// The image has changed, or another one takes its place under the same styles.
    void ImageChanged(TImage *image, bool resetAxes);
    /// The samples of the same image have another scale; what measures them stays at them.
    void CalibrationChanged();
    /// Plots its profile. Chosen axes hold until the length of the line, the scale or the shown part of its image
    /// changes.
    void Follow(TLineTrace &trace);
    void ForgetTrace() { mTrace = nullptr; }
    TLineTrace *Trace() const { return mTrace; }
    void AddPoint(double x, double y);
    /// Curves of another image become further curves of this one, whose image is a new one
    /// then. False, and no change, when they don't fit.
    bool Paste(const TImage &other);
    void SetColors(const TArray &colors); ///< a row for each curve: red, green, blue from 0 to 1
    void Copy(); ///< the image for the program, the picture for others
    void PasteCopied();
    void SaveAsText(); ///< asks for the file
    QByteArray Text() const;
    QString XUnit() const, YUnit() const;

    std::vector<TPlottedCurve> curves;
    int activeCurve = 0;            ///< the one that is read, measured and edited
    int ActiveCurve() const;        ///< for what reads the image, which may have lost it meanwhile
    void SetActiveCurve(int index); ///< peaks stay at their x

    // --- axes
    TAxisRange xAxis, yAxis;     ///< that are shown
    TAxisRange xExtent, yExtent; ///< of all finite values
    void ResetAxes();            ///< what there is to see, with margins above and below
    void ShowAllData();          ///< without them
    bool HasChosenAxes() const { return xAxis != mFoundX || yAxis != mFoundY; } ///< others than these two leave
    void AxesChanged();          ///< after a change of the axes: all that shows them follows
    void PixelToData(double &x, double &y) const;
    void DataToPixel(double &x, double &y) const; ///< whole pixels
    /// Screen and samples, for selections: x counts samples, and the
    /// rows of the image share the height of the data.
    TMapping SampleMapping() const;
    /// The sample of the active curve that is nearest to x; beside the curve x stays, and the
    /// value is 0.
    void ReadCurve(double &x, double &y) const;
    int NearestCurve(const QPointF &point) const;
    bool CountsSamples() const; ///< the x axis, in whole numbers: 0, 1, 2 …
    /// Shows on the image of the trace what is read off its profile.
    void MarkTrace(double x1, double x2 = -1);
    void UnmarkTrace();

    // --- painting
    void Paint(QPainter *painter); ///< all of it
    void DrawBackground(QPainter *painter); ///< white, and the frame
    void DrawPlotFrame(QPainter *painter);
    /// The range holds for all that is drawn until the next call.
    void SetRangeAndDrawAxes(QPainter *painter, const TAxisRange &x, const TAxisRange &y, bool xGrid, bool yGrid);
    void DrawAxes(QPainter *painter, bool xGrid, bool yGrid);
    void DrawCurve(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style);
    void DrawCircle(QPainter *painter, float x, float y, float radius, const TGraphStyle &style);
    /// What lies over the curves: the numbers of the axes, display objects, cursor, selection.
    void DrawForeground(QPainter *painter);
    bool showsXNumbers = true, showsYNumbers = true, axesOnTop = true;

    // --- input
    bool ReadOut(const QPointF &place) const; ///< there too
    void Press(QMouseEvent *event);
    void Move(QMouseEvent *event);
    void Release(QMouseEvent *event);
    void DoubleClick();
    bool Wheel(QWheelEvent *event); ///< false when it changes nothing
    void Pinch(const QPinchGesture &gesture);
    bool KeyPress(QKeyEvent *event); ///< false when nothing takes the key
    void ContextMenu(QContextMenuEvent *event);
    void ZoomAt(const QPointF &point, double factor);
    void GrabAxes(const QPoint &point); ///< what follows drags them, as with the hand tool
    void PlaceCursor(const QPoint &point);
    void MoveCursor(double x);
    void RemoveCursor();
    bool mayZoom = true;

private:
    enum class TDrag { kNone, kObject, kSelection, kCursor, kZoomFrame, kRuler, kPan, kStretchX, kStretchY };

    void ReadCurves();
    void FindExtents();
    TAxisRange ValuesToShow() const;
    double PlaceFrom(const TSampleAxis &axis, double x) const;
    void MoveMeasures(const TSampleAxis &from); ///< rulers and lattices stay at their samples
    void CountSamplesOf(int curve);             ///< in peaks, which have counted those of the active one
    void BindImage();
    void StyleCurves(int firstNew);
    int PlotStyle() const;
    bool IsArgandPlot() const;

    int Column(double x) const;
    int Row(double y) const;
    TAxisTicks TicksOf(bool isX) const;
    void DrawCurves(QPainter *painter);
    void DrawNumbers(QPainter *painter);
    void DrawNumbers(QPainter *painter, const TAxisTicks &axis, bool isX, int end);
    void DrawBars(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style) const;
    void DrawLines(QPainter *painter, const float *x, const float *y, int count) const;
    void DrawMarkers(QPainter *painter, const float *x, const float *y, int count, const TGraphStyle &style) const;
    void DrawCursor(QPainter *painter) const;

    TObject *ObjectAt(const QPoint &point) const;
    void PressPointer(QMouseEvent *event);
    void BeginSelection(const QPoint &point);
    void BeginRuler(const QPoint &point);
    void BeginLattice(const QPoint &point);
    TDrag AxisDragAt(const QPoint &point) const;
    void DragAxes(const QPoint &from, const QPoint &to);
    void EndZoom(QMouseEvent *event);
    void Update();

    TObjectView &mView;
    const THabits mHabits;
    TRef<TImage> mImage;
    TLineTrace *mTrace = nullptr; ///< its owner tells when it dies
    std::pair<TImageScale, int> mProfiled; ///< scale and shown part of its image
    TSampleAxis mSamples, mSelectionAxis; ///< of the curves, when they were read
    TAxisRange mXDrawn, mYDrawn;
    TAxisRange mFoundX, mFoundY; ///< the axes that show all
    /// All that a picture of the curves depends on but for their values, which forget it.
    struct TDrawnCurves {
        TAxisRange x, y;
        QRect frame;
        std::vector<std::pair<TGraphStyle, int>> styles; ///< with the points of each curve
        bool operator==(const TDrawnCurves &) const = default;
    } mDrawn;
    QImage mPicture;
    std::optional<DPoint> mCursor; ///< the sample that is read
    TDrag mDrag = TDrag::kNone;
    QPoint mPressPoint, mLastPoint;
    TDragStart mDragStart;
    TWheelSteps mWheel{6};
    bool mNewSelection = false;
    QPointer<TGraphStyleDialog> mStyleDialog;
};
