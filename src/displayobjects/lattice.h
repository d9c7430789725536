#pragma once

#include "core/object.h"

#include <cmath>
#include <optional>
#include <vector>

class TImage;
class TPeakArray;

/// Where a point lies in a lattice: next to lattice point (n, m), away from it by
/// fractions of the vectors. A lattice without one of its vectors is a row of points;
/// then `across` is the distance from the row, in pixels.
struct TLatticePlace {
    double n = 0, m = 0;
    double offU = 0, offV = 0;
    double across = 0;

    bool IsAtPoint(float tolerance) const;
    bool IsAwayFromPoints(float tolerance) const; ///< neither of the two on the border
};

/// Two-dimensional lattice over an image, in image pixels; over a graph a row of
/// points along the x axis, in data units.
///
/// The user drags the spans: each covers as many vectors as its count says, which an
/// Alt-click on its tip steps. Without a count the span is the vector and the
/// lattice has no points along it.
class TLattice : public TObject {
public:
    TLattice();
    /// From a point of the image, or of the window of a graph; selected.
    TLattice(const QPoint &point, TView *view, const TImage *image);
    TLattice(const TLattice &source);
    TLattice &operator=(const TLattice &source); ///< vectors and counts

    /// The image under the lattice, or the data of the graph; none without a view.
    const TImage *Image() const;
    /// Of a peak, whose position on a graph counts samples.
    TLatticePlace PlaceOf(double x, double y) const;
    /// Least squares; the deviation, 0 when nothing was fitted.
    float FitToPeaks(const TPeakArray &peaks, float tolerance);
    /// The same from near peaks outwards, then until the vectors stand still: a better lattice has more peaks at
    /// its points. The origin may lie beside all peaks. Without a result the lattice stays as it is: too few of
    /// the peaks lie at its points.
    std::optional<float> SettleOnPeaks(const TPeakArray &peaks, float tolerance);
    void StepCounts(QMouseEvent *event); ///< Alt-click on a tip
    double GetAngle() const { return AngleBetween(U, V); }
    double AngleBetween(const DPoint &one, const DPoint &other) const; ///< degrees, in the specimen
    void SpansChanged();                 ///< vectors from spans and counts, origin from the handle
    void VectorsChanged();               ///< the reverse
    void EditWithDialog();
    void EditProperties() override { EditWithDialog(); }

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< image pixels; on a graph those of the window
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override; ///< image pixels, on a graph those of the window
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override; ///< "Fit Lattice", "Copy"
    QString GetInfoText() override;
    TObject *Clone() override;

    DPoint origin, U, V;
    DPoint handleOrigin, spanU, spanV; ///< what the handles show: counts × vectors
    int countU = 1, countV = 1;

private:
    struct TLines;
    struct TFitSums;

    bool IsOnGraph() const { return widget && widget->IsGraph(); }
    DPoint InUnits(const DPoint &vector) const;
    double Reach() const;
    DPoint OnScreen(DPoint point) const;
    DPoint HandlePoint(const QPointF &screenPoint);
    TLines LinesAlong(const DPoint &direction, const DPoint &step, int count) const;
    void DrawOnImage(QPainter *painter);
    void DrawArrows(QPainter *painter);
    void DrawOnGraph(QPainter *painter);
    bool IsPlane() const { return countU >= 1 && countV >= 1 && !IsOnGraph(); }
    TFitSums SumsOver(const TPeakArray &peaks, float tolerance, double reach = HUGE_VAL) const;
    DPoint PointOf(const TPeakArray &peaks, int i) const;
    TLatticePlace PlaceOf(const DPoint &point) const;
    std::vector<DPoint> StartsFor(const TPeakArray &peaks) const;
    void GrowOverPeaks(const TPeakArray &peaks, float tolerance);
    bool Fit(const TFitSums &sums);
    bool FitRow(const TFitSums &sums);
    bool FitPlane(const TFitSums &sums);

    DPoint mGrip; ///< from the mouse to the origin, which a drag keeps
};

/// When it doesn't settle.
inline constexpr const char *kTooFewAtLattice =
    "Too few peaks lie at points of the lattice. Draw it nearer to them, or allow a larger tolerance.";

/// The newest lattice of a view, or none.
TLattice *LatticeOf(const TView &view);
