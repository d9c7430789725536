#pragma once

#include "core/array.h"
#include "core/axes.h"
#include "core/messages.h"
#include "core/object.h"

#include <memory>
#include <vector>

class TImage;
class TPropertyWindow;

/// Shape over an image, mostly over a Fourier transform, that becomes weights. All its
/// vectors are image pixels from the centre of the picture, where a transform has its
/// zero frequency; y points down. Discs and rings are round in the picture, on skewed axes
/// too. The width of the soft edge counts only while useSoftEdge is set.
///
/// Every change is told as 'cMsk': by the panel at once, by a drag at its end.
class TMask : public TObject, public TCommander {
public:
    ~TMask() override;

    /// One weight for each pixel, in the order of the image's array. A mask that breaks
    /// the symmetry of a transform says so to the image: its inverse is complex.
    std::unique_ptr<TArray> MakeWeightArray(TImage &image);
    /// What any of them lets through.
    static std::unique_ptr<TArray> WeightsOf(const std::vector<TMask *> &masks, TImage &image);
    void ApplyToImage(TImage &image); ///< multiplies in place; the caller tells of the change
    void SetSoftEdge(int width); ///< and ticks it; 0 takes it off
    int SoftEdge() const { return useSoftEdge ? edgeWidth : 0; }
    void NotifyChange(); ///< 'cMsk'

    /// The lines and arrows from which the shape is built: the part of this code, or all.
    virtual void DrawHighlight(QPainter *painter, int part) = 0;
    void DrawHandles(QPainter *painter);
    virtual bool HitTestMask(const QPoint &point); ///< handles, then the body; sets activePart
    virtual void StepIndex(QMouseEvent *event) {}  ///< Alt-click steps an order
    /// The property panel, at a place of the screen.
    void ShowOptions(const QPoint *position = nullptr);

    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override { return HitTestMask(point); }
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    float GetZoom() override;
    void SetWidget(TView *view) override;

    std::unique_ptr<TPropertyWindow> panel; ///< made when it is first asked for; goes with its view
    float centerX = 0, centerY = 0; ///< image pixels; follows the image
    bool opaque = false;            ///< stops instead of passing
    bool useSoftEdge = false;
    int edgeWidth = 0;
    int activePart = kNone; ///< what a drag moves: a TDragMode, with each kind's own meaning

protected:
    explicit TMask(TView *view);
    TMask(const TMask &source);

    /// A point that can be dragged.
    struct THandle {
        DPoint place;   ///< from the centre
        int part;
        int margin = 1; ///< how far beside it a press still hits, screen pixels
    };
    virtual std::vector<THandle> Handles() const = 0;
    static std::vector<THandle> CircleHandles(const DPoint &middle, double radius, int part);
    /// The part of the body at a point; 0 none. Lengths are image pixels.
    virtual int PartAt(const DPoint &offset) = 0;
    virtual void DragPart(const DPoint &offset) = 0;
    virtual void DrawShape(QPainter *painter) {} ///< what is not drawn as highlight
    /// Raises the positions of the picture that the shape covers to its weights, 0 … 1. A
    /// transform repeats itself beyond its borders.
    virtual void Cover(TArray &shape, bool repeats) = 0;
    virtual bool IsSymmetric() const { return true; }
    virtual std::unique_ptr<TPropertyWindow> MakePanel() = 0;

    const TImage *Image() const;
    void CentreOn(const TImage *image);
    DPoint Centre() const { return {centerX, centerY}; }
    double Away(const DPoint &offset) const { return Length(axes.Way(offset)); } ///< in pixels of the picture
    DPoint OnScreen(const DPoint &offset);
    DPoint OffsetOf(const QPointF &screenPoint);
    double Tolerance(double pixels); ///< for hits: at small zooms a few pixels of the screen
    bool IsNearTip(const DPoint &offset, const DPoint &tip);
    void ShowChange();

    void DrawCircle(QPainter *painter, const DPoint &offset, double radius);
    void DrawArrow(QPainter *painter, const DPoint &tip, const FRGBColor &color);
    void DrawWholeLine(QPainter *painter, const DPoint &offset, const DPoint &direction, float width);

    TAxes axes; ///< of the image, whose pixels count as square; follow it as the centre does
};

/// A disc, with its mirror through the centre unless one-sided.
class TSpotMask : public TMask {
public:
    explicit TSpotMask(TView *view);
    void DrawHighlight(QPainter *painter, int part) override;
    bool HitTestMask(const QPoint &point) override;
    QString GetInfoText() override;
    TObject *Clone() override { return new TSpotMask(*this); }

    DPoint spotOffset{16, -16};
    float spotRadius = 8;
    bool oneSided = false;

protected:
    std::vector<THandle> Handles() const override;
    int PartAt(const DPoint &offset) override;
    void DragPart(const DPoint &offset) override;
    void Cover(TArray &shape, bool repeats) override;
    bool IsSymmetric() const override { return !oneSided; }
    std::unique_ptr<TPropertyWindow> MakePanel() override;
};

/// A ring.
class TCircleMask : public TMask {
public:
    explicit TCircleMask(TView *view);
    void DrawHighlight(QPainter *painter, int part) override;
    QString GetInfoText() override;
    TObject *Clone() override { return new TCircleMask(*this); }

    float innerRadius, outerRadius;

protected:
    std::vector<THandle> Handles() const override;
    int PartAt(const DPoint &offset) override;
    void DragPart(const DPoint &offset) override;
    void Cover(TArray &shape, bool repeats) override;
    std::unique_ptr<TPropertyWindow> MakePanel() override;
};

/// Discs at the points of a lattice. A vector may span several periods, which gives the
/// period more precisely.
class TLatticeMask : public TMask {
public:
    explicit TLatticeMask(TView *view);
    void DrawHighlight(QPainter *painter, int part) override;
    void StepIndex(QMouseEvent *event) override;
    QString GetInfoText() override;
    TObject *Clone() override { return new TLatticeMask(*this); }

    int numLatticeVectorsU = 1, numLatticeVectorsV = 1; ///< periods; 0 leaves no points
    DPoint vectorU, vectorV;
    float spotRadius = 5;

protected:
    std::vector<THandle> Handles() const override;
    int PartAt(const DPoint &offset) override;
    void DragPart(const DPoint &offset) override;
    void DrawShape(QPainter *painter) override;
    void Cover(TArray &shape, bool repeats) override;
    std::unique_ptr<TPropertyWindow> MakePanel() override;

private:
    /// From the centre: the points in the picture that lie further than this from its border.
    std::vector<DPoint> PointsWithin(double margin) const;
};

/// The sector between two edges, with its mirror.
class TWedgeMask : public TMask {
public:
    explicit TWedgeMask(TView *view);
    void DrawHighlight(QPainter *painter, int part) override;
    QString GetInfoText() override;
    TObject *Clone() override { return new TWedgeMask(*this); }

    DPoint edge1, edge2;

protected:
    std::vector<THandle> Handles() const override;
    int PartAt(const DPoint &offset) override;
    void DragPart(const DPoint &offset) override;
    void DrawShape(QPainter *painter) override;
    void Cover(TArray &shape, bool repeats) override;
    std::unique_ptr<TPropertyWindow> MakePanel() override;
};

/// Parallel lines, one of them through the centre.
class TLineMask : public TMask {
public:
    explicit TLineMask(TView *view);
    void DrawHighlight(QPainter *painter, int part) override;
    void StepIndex(QMouseEvent *event) override;
    QString GetInfoText() override;
    TObject *Clone() override { return new TLineMask(*this); }

    void SetNumSpacings(int count);
    void SetLineDistance(float distance); ///< 0 leaves only the line through the centre

    DPoint direction;
    DPoint spacingVector; ///< across the lines, over numSpacings periods
    int numSpacings = 1;
    float lineDistance;
    float lineWidth = 1;

protected:
    std::vector<THandle> Handles() const override;
    int PartAt(const DPoint &offset) override;
    void DragPart(const DPoint &offset) override;
    void DrawShape(QPainter *painter) override;
    void Cover(TArray &shape, bool repeats) override;
    std::unique_ptr<TPropertyWindow> MakePanel() override;

private:
    struct TLines {
        DPoint along;           ///< its cross product with a way is how far that leads across the lines
        DPoint period;          ///< from one line to the next
        int count = 0;          ///< of lines to each side of the centre
        double distance = 0;    ///< the period across the lines
        double perDistance = 0; ///< 1 ÷ distance, 0 with only one line
        double OffNearest(const DPoint &offset) const;
    };
    TLines Lines() const;
    DPoint Across() const; ///< of length 1 in the picture, as all widths and distances count
};

/// The union of all masks of a view by maximum; none without masks.
std::unique_ptr<TArray> UnionOfMaskWeights(const TView &view, TImage &image);
