#pragma once

#include "core/object.h"

#include <initializer_list>
#include <vector>

/// Base of the shapes that scripts put over an image. Their bounds are image pixels,
/// and whoever moves or sizes the bounds does so to the shape.
class TAnnotation : public TObject {
public:
    TAnnotation(); ///< green, not selected

    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;

    FRGBColor color{0, 1, 0}, fillColor{0, 1, 0};
    bool filled = false;
    int number = 0; ///< given by the script function
    TCode subtype = 0;
    DPoint anchor; ///< where a drag has taken hold; image pixels

protected:
    TAnnotation(TCode subtype, const FRGBColor *color);
    virtual void DragHandle(const DPoint &place) {} ///< image pixels
    /// Begins a drag; true.
    bool Hold(int mode, const QPoint &point);

    // Of the shapes that lie between two corners.
    struct THandle {
        int mode; ///< of the drag that it begins
        DPoint place; ///< on the screen
    };
    using TDrawBetween = void(QPainter *painter, const DPoint &first, const DPoint &last, const TMapping &mapping);
    std::vector<THandle> EdgeHandles() const;
    std::vector<THandle> CornerHandles() const;
    bool HoldHandle(const std::vector<THandle> &handles, const QPoint &point);
    void DrawShape(QPainter *painter, TDrawBetween *draw, double width = 1);
    void DrawHandles(QPainter *painter, const std::vector<THandle> &handles, const FRGBColor &color);

private:
    struct TSide {
        int mode;
        double x, y; ///< from the middle, −1 … 1
    };
    std::vector<THandle> HandlesAt(std::initializer_list<TSide> sides) const;
};

class TAnnotationLine : public TAnnotation {
public:
    TAnnotationLine(int x1, int y1, int x2, int y2, const FRGBColor *color = nullptr);
    void MoveBy(int dx, int dy) override;
    void SetBounds(int left, int top, int right, int bottom) override;
    void SetBounds(const QRect &rect) override; ///< the box of the ends and 4 pixels more
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    TObject *Clone() override;

    double x1, y1, x2, y2; ///< image pixels
    float lineWidth = 1;

protected:
    void DragHandle(const DPoint &place) override;
    void DrawArrow(QPainter *painter, bool atStart, bool atEnd);
    DPoint ScreenStart();
    DPoint ScreenEnd();

private:
    void PlaceBounds();
};

class TAnnotationArrow : public TAnnotationLine {
public:
    TAnnotationArrow(int x1, int y1, int x2, int y2, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    TObject *Clone() override;
};

class TAnnotationDoubleArrow : public TAnnotationLine {
public:
    TAnnotationDoubleArrow(int x1, int y1, int x2, int y2, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    TObject *Clone() override;
};

class TAnnotationCircle : public TAnnotation {
public:
    TAnnotationCircle(int x, int y, int radius, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override; ///< near the outline
    TObject *Clone() override;
};

class TFilledAnnotationCircle : public TAnnotationCircle {
public:
    TFilledAnnotationCircle(int x, int y, int radius, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    TObject *Clone() override;
};

class TAnnotationOval : public TAnnotation {
public:
    TAnnotationOval(int top, int left, int bottom, int right, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override; ///< its handles
    bool HitTestHandle(const QPoint &point) override;
    TMapping Mapping() const override { return TAnnotation::Mapping().OfEdges(); }
    TObject *Clone() override;

protected:
    void DragHandle(const DPoint &place) override;
};

class TAnnotationRect : public TAnnotation {
public:
    TAnnotationRect(int top, int left, int bottom, int right, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override; ///< its corners
    bool HitTestHandle(const QPoint &point) override;
    TMapping Mapping() const override { return TAnnotation::Mapping().OfEdges(); }
    TObject *Clone() override;
};
