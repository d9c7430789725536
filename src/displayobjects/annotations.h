#pragma once

#include "core/object.h"

/// Base of the shapes that scripts put over an image.
class TAnnotation : public TObject {
public:
    TAnnotation(); ///< green, not selected
    void SetWidget(TView *window) override;     ///< these two: clear the other
    void SetDisplayArea(TView *area) override;

    FRGBColor color{0, 1, 0}, fillColor{0, 1, 0};
    bool filled = false;
    int number = 0; ///< given by the script function
    TCode subtype = 0;
    DPoint anchor;
};

class TAnnotationLine : public TAnnotation {
public:
    TAnnotationLine(int x1, int y1, int x2, int y2, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    TObject *Clone() override;

    double x1, y1, x2, y2; ///< image pixels
    float lineWidth = 1;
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
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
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
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    TObject *Clone() override;

    IRect rect; ///< image pixels
};

class TAnnotationRect : public TAnnotationOval {
public:
    TAnnotationRect(int top, int left, int bottom, int right, const FRGBColor *color = nullptr);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    TObject *Clone() override;
};
