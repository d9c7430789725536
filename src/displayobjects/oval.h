#pragma once

#include "core/object.h"

/// Circle that a script draws in a graph; data units. Nothing hits it.
class TGraphicsCircle : public TObject {
public:
    TGraphicsCircle(float x, float y, float radius, const FRGBColor &color, TView *view);
    void Draw(QPainter *painter) override; ///< with the graph pen
    bool HitTest(const QPoint &) override { return false; }
    TObject *Clone() override;

    float x, y, radius;
    FRGBColor color;
};

/// Circle or ellipse that a script draws over an image; image pixels. A drag only
/// resizes it, about its centre.
class TOval : public TObject {
public:
    TOval(int x, int y, int radius, float aspect, const FRGBColor &color, TView *window);
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override; ///< or on the outline
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    TObject *Clone() override;

    float x, y, radius;
    float aspect; ///< height ÷ width
    FRGBColor color;
    bool filled = false;

private:
    void DrawHandles(QPainter *painter);
    DPoint HandlePlace(int mode); ///< screen pixels
    double RadiusThrough(const DPoint &screenPoint);
};
