#pragma once

#include "core/listarray.h"
#include "core/object.h"

#include <QPolygonF>

#include <array>
#include <memory>

/// Rectangle that marks a region of an image. Its view owns it, outside the list
/// of display objects. The image rectangle is the master.
///
/// Points come in screen or in image pixels; the flag "onScreen" says which.
class TSelection : public TObject {
public:
    TSelection(const IRect &imageRect, TView *view, float angle = 90); ///< complete
    /// Begun by a press; the drag that follows sizes it.
    TSelection(const QPoint &point, TView *view, float angle = 90);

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
    virtual void UpdateHandles(); ///< boxes, region and bounds from the screen rectangle
    virtual void DrawHandles(QPainter *painter);
    virtual void ShowSelectionInfo();

    DRect GetDragLimits(); ///< view rectangle, also stored
    void SetLimitsToOwner();
    void ImageRectToScreen(DRect &rect);
    void SyncScreenRect(); ///< after a change of the image rectangle or the zoom
    bool IsEmpty() const;

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    bool HitTest(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void MouseRelease(QMouseEvent *event, int tool) override;
    void ShowInfo() override;
    void SetWidget(TView *window) override;
    QString GetInfoText() override;
    TObject *Clone() override;

    DRect imageRect, screenRect;
    DPoint centre;
    std::array<IRect, 8> handles;
    float angle = 90, shear = 0;
    FRGBColor selectedColor, plainColor, handleColor;
    float lineWidth = 2;
    int constraintMode = 0; ///< of a corner drag, 0 to 4
    DPoint anchor;
    bool complete = false;
    bool shiftHeld = false, altHeld = false;
    bool dragging = false;
    bool changed = false; ///< since the view last cleared it
};

/// Ellipse that can be turned.
class TOvalSelection : public TSelection {
public:
    TOvalSelection(const QPoint &point, TView *view);
    void Rotate(const QPointF &point); ///< corner drag of a finished ellipse
    void BuildOutline();

    void Complete(bool complete, bool square) override;
    bool PickHandle(const QPointF &point, bool onScreen) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void DragEdge(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void DragMove(const QPointF &point) override;
    void UpdateHandles() override;
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    TObject *Clone() override;

    QPolygonF imageOutline, screenOutline; ///< 181 points
    DPoint imageCentre;
    double rotation = 0;         ///< degrees
    double axisA = 0, axisB = 0; ///< half, image pixels
};

/// Closed polygon; a click near its first vertex closes it.
class TPolygonSelection : public TSelection {
public:
    TPolygonSelection(const QPoint &point, TView *view);
    TPolygonSelection(const TPolygonSelection &source);
    void PlaceVertices(); ///< moves them to the image rectangle

    void Complete(bool complete, bool square) override;
    void AddVertex(const QPoint &point) override;
    void InsertVertex(const DPoint &point, bool onScreen) override;
    bool PickHandle(const QPointF &point, bool onScreen) override;
    bool Contains(const QPointF &point, bool onScreen) override;
    void DragCorner(const QPointF &point, Qt::KeyboardModifiers modifiers) override;
    void DragMove(const QPointF &point) override;
    void UpdateHandles() override;
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    TObject *Clone() override;

    TListArray<FPoint> vertices; ///< image pixels
    QPolygonF imageOutline, screenOutline;
    int activeVertex = -1;
};
