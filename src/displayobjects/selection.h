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
/// Points come in screen or in image pixels; the flag "onScreen" says which.
///
/// A press that hits takes the limits of its drag from the view. A view that wants
/// narrower ones sets them after the hit test.
class TSelection : public TObject {
public:
    TSelection(const IRect &imageRect, TView *view, float angle = 90); ///< complete
    /// Begun by a press; the drag that follows sizes it.
    TSelection(const QPoint &point, TView *view, float angle = 90);
    TSelection(const TSelection &source); ///< belongs to no view yet

    virtual void Complete(bool complete, bool square); ///< ends the creation, selects
    virtual void AddVertex(const QPoint &point);       ///< polygons only
    virtual void InsertVertex(const DPoint &point, bool onScreen);
    virtual void Offset(int dx, int dy);
    virtual bool PickAt(const QPoint &point, bool onScreen);
    /// Sets drag mode and anchor, selects.
    virtual bool PickHandle(const QPointF &point, bool onScreen);
    virtual bool ContainsAt(const QPoint &point, bool onScreen);
    virtual bool Contains(const QPointF &point, bool onScreen); ///< shrunk by 4
    virtual void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers);
    virtual void DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers);
    virtual void DragMove(const QPointF &point);
    virtual void UpdateHandles(); ///< boxes and bounds from the screen rectangle
    virtual void DrawHandles(QPainter *painter);
    virtual void ShowSelectionInfo();

    DRect GetDragLimits(); ///< where the picture lies, also stored
    void SetLimitsToOwner();
    void ImageRectToScreen(DRect &rect);
    void SyncScreenRect(); ///< after a change of the image rectangle or the zoom
    bool IsEmpty() const;  ///< selects less than a pixel

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< image pixels
    bool HitTest(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void MouseRelease(QMouseEvent *event, int tool) override;
    void ShowInfo() override;
    QString GetInfoText() override;
    TObject *Clone() override;

    DRect imageRect, screenRect;
    DPoint centre; ///< of the screen rectangle
    std::array<IRect, 8> handles; ///< the corners row by row, then top, left, bottom, right
    /// Between the sides of a parallelogram inside the rectangle; the shear is the
    /// offset of its lower edge for each pixel of height.
    float angle = 90, shear = 0;
    FRGBColor selectedColor, plainColor, handleColor;
    float lineWidth = 2;
    int constraintMode = 0; ///< of a corner drag, 0 to 4
    DPoint anchor;
    bool complete = false;
    bool shiftHeld = false, altHeld = false;
    bool dragging = false;
    bool changed = false; ///< since the view last cleared it

protected:
    DPoint Limited(const QPointF &point) const; ///< the nearest within the limits
    /// Moves the selection so that its screen rectangle begins where the given one
    /// does after it was pushed back into the limits.
    void MoveInside(DRect screenPlace);
    void SetHandle(int index, const DPoint &point);
    void RemoveHandle(int index); ///< cannot be seen or hit
    int HandleAt(const DPoint &point) const; ///< the first that is hit, −1 none
    DPoint HandleCentre(int index) const;
    static int HandleMode(int index); ///< drag mode
    static int OppositeHandle(int index);

private:
    QPolygon Corners() const;
    DPoint HandlePlace(int index) const;
    DRect RectBetween(const DPoint &a, const DPoint &b) const;
    DRect PowerOfTwoRect(const DRect &dragged, const DPoint &point);
    void TakeScreenRect(const DRect &rect);
};

/// Ellipse that can be turned.
class TOvalSelection : public TSelection {
public:
    TOvalSelection(const QPoint &point, TView *view);
    void Rotate(const QPointF &point); ///< corner drag of a finished ellipse
    void BuildOutline();               ///< after a change of centre, axes or rotation

    bool PickHandle(const QPointF &point, bool onScreen) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void UpdateHandles() override;
    void Draw(QPainter *painter) override;
    TObject *Clone() override;

    QPolygonF imageOutline, screenOutline; ///< every 2 degrees, closed
    DPoint imageCentre;
    double rotation = 0;         ///< degrees
    double axisA = 0, axisB = 0; ///< half, image pixels

private:
    bool IsCircle() const;
    /// Squared distance from the centre, 1 on the outline.
    double Distance2(DPoint imagePoint) const;
    void PlaceOutline();

    bool mStaysCircle = false; // in the present drag
};

/// Closed polygon; a click near its first vertex closes it.
class TPolygonSelection : public TSelection {
public:
    TPolygonSelection(const QPoint &point, TView *view);
    TPolygonSelection(const TPolygonSelection &source);
    void PlaceVertices(); ///< moves them to the upper left corner of the image rectangle

    void Complete(bool complete, bool square) override;
    void AddVertex(const QPoint &point) override;
    void InsertVertex(const DPoint &point, bool onScreen) override;
    bool PickHandle(const QPointF &point, bool onScreen) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void UpdateHandles() override;
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< screen pixels
    TObject *Clone() override;

    TListArray<FPoint> vertices; ///< image pixels
    QPolygonF imageOutline, screenOutline;
    int activeVertex = -1;

private:
    void AppendVertex(DPoint screenPoint);
    void RebuildOutlines();
    void VerticesChanged(); ///< outlines, rectangles and bounds
};
