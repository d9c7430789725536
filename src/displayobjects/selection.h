#pragma once

#include "core/listarray.h"
#include "core/object.h"

#include <QPolygonF>

#include <array>
#include <memory>

/// Rectangle that marks a region of an image. Its view owns it, outside the list
/// of display objects. The image rectangle is the master: whoever changes it calls
/// SyncScreenRect.
///
/// Over a skewed picture the rectangle is the parallelogram of its pixels, so everything
/// is computed in image pixels. These are edges here, not middles as elsewhere: a
/// selection from 0 to 1 holds the first pixel.
///
/// A press that hits takes the limits of its drag from the view. A view that wants
/// narrower ones sets them after the hit test.
class TSelection : public TObject {
public:
    TSelection(const IRect &imageRect, TView *view); ///< complete
    /// Begun by a press; the drag that follows sizes it.
    TSelection(const QPoint &point, TView *view);
    TSelection(const TSelection &source); ///< belongs to no view yet

    virtual void Complete(bool complete, bool square); ///< ends the creation, selects
    virtual void AddVertex(const QPoint &point) {}     ///< polygons only
    virtual void InsertVertex(const QPoint &point) {}  ///< the same, into the side under the point
    /// A press: sets drag mode and anchor, selects.
    virtual bool PickHandle(const QPointF &point);
    // Drags, as the press has found.
    virtual void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers);
    virtual void DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers);
    void DragMove(const QPointF &point);
    /// Whether a point of the screen, or a pixel of the image, belongs to the selection. A
    /// band of 4 along the border of a rectangle does not.
    virtual bool Contains(const QPointF &point, bool onScreen);

    virtual void SyncScreenRect(); ///< after a change of the image rectangle or the zoom
    QRectF ScreenRect() const { return Outline().boundingRect(); }
    bool IsEmpty() const; ///< selects less than a pixel
    /// It is selected by an ellipse or polygon that contains no middle of a pixel.
    QPoint PixelUnderMiddle() const;

    TMapping Mapping() const override { return TObject::Mapping().OfEdges(); }
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< image pixels
    bool HitTest(const QPoint &point) override { return PickHandle(point); }
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void MouseRelease(QMouseEvent *event, int tool) override;
    void ShowInfo() override;
    QString GetInfoText() override;
    TObject *Clone() override;

    DRect imageRect;
    DRect limits;  ///< of drags, image pixels
    DPoint anchor; ///< what stays during a drag, or the last point of a move; image pixels
    std::array<IRect, 8> handles; ///< the corners row by row, then top, left, bottom, right
    FRGBColor selectedColor, plainColor, handleColor;
    float lineWidth = 2;
    int constraintMode = 0; ///< of a corner drag, 0 to 4
    bool complete = false;
    bool dragging = false;
    bool changed = false; ///< since the view last cleared it

protected:
    virtual QPolygonF ImageOutline() const;
    QPolygonF Outline() const; ///< on the screen
    virtual DPoint HandlePlace(int index) const;
    virtual void DrawHandles(QPainter *painter);

    void TakeLimits(); ///< from the view
    DPoint OnImage(const QPointF &screenPoint) const;
    DPoint Limited(const QPointF &screenPoint) const; ///< the nearest within the limits, on the image
    /// Moves the selection to where the rectangle begins after it was pushed back into the
    /// limits. The size is kept exactly.
    void MoveInside(DRect place);
    DRect Room() const;
    void EndOnPixels(); ///< of a drag
    int HandleAt(const QPointF &screenPoint) const; ///< the first that is hit, −1 none
    static DPoint HandleSide(int index);            ///< −1, 0 or 1 on each axis
    static int HandleMode(int index);               ///< drag mode
    static int OppositeHandle(int index);

private:
    void TakeRect(const DRect &rect);
    DRect Grown(double reach) const;
    DRect PowerOfTwoRect(const DRect &dragged, const DPoint &point) const;
};

/// Ellipse that can be turned.
class TOvalSelection : public TSelection {
public:
    TOvalSelection(const QPoint &point, TView *view);
    void Rotate(const QPointF &point); ///< corner drag of a finished ellipse
    void BuildOutline();               ///< after a change of centre, axes or rotation

    bool PickHandle(const QPointF &point) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void MouseRelease(QMouseEvent *event, int tool) override;
    void SyncScreenRect() override;
    TObject *Clone() override;

    QPolygonF imageOutline; ///< every 2 degrees, closed
    DPoint imageCentre;
    double rotation = 0;         ///< degrees
    double axisA = 0, axisB = 0; ///< half, image pixels

protected:
    QPolygonF ImageOutline() const override { return imageOutline; }
    DPoint HandlePlace(int index) const override;

private:
    bool IsCircle() const;
    DPoint PlaceAlong(double a, double b) const; ///< in axes from the centre
    void PlaceOutline();
    /// Squared distance from the centre, 1 on the outline.
    double Distance2(const DPoint &imagePoint) const;

    bool mStaysCircle = false; // in the present drag
};

/// Closed polygon; a click near its first vertex closes it.
class TPolygonSelection : public TSelection {
public:
    TPolygonSelection(const QPoint &point, TView *view);
    TPolygonSelection(const TPolygonSelection &source);

    void Complete(bool complete, bool square) override;
    void AddVertex(const QPoint &point) override;
    void InsertVertex(const QPoint &point) override;
    bool PickHandle(const QPointF &point) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void SyncScreenRect() override; ///< moves the vertices to the corner of the image rectangle
    void MoveBy(int dx, int dy) override; ///< screen pixels
    TObject *Clone() override;

    TListArray<FPoint> vertices; ///< image pixels
    QPolygonF imageOutline;      ///< the same, closed when the polygon is complete
    int activeVertex = -1;

protected:
    QPolygonF ImageOutline() const override { return imageOutline; }
    void DrawHandles(QPainter *painter) override;

private:
    void AppendVertex(const DPoint &imagePoint);
    void BuildOutline();
    void VerticesChanged(); ///< outline and image rectangle follow
};
