#pragma once

#include "core/object.h"

/// Straight segment over an image or graph. The ends in image pixels are the
/// master; those on the screen are derived when it is drawn or hit.
class TLine : public TObject {
public:
    /// Begun by a press of the line tool; the drag that follows moves its end.
    TLine(const QPoint &point, TView *view, const FRGBColor &color, const DRect *limits = nullptr);
    /// For a line trace: red, in the coordinates of its image.
    TLine(const QPoint &point, TObject *owner);
    /// Between two points of the image; selected when it has a length.
    TLine(int x1, int y1, int x2, int y2, TView *view, const DRect *limits = nullptr);
    TLine(const TLine &source);

    virtual float GetLength(); ///< image pixels
    virtual float GetAngle();  ///< degrees, −90 … 90
    bool IsEmpty() const { return imageStart == imageEnd; }

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< screen pixels
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void ShowInfo() override; ///< to the Info window
    void SetWidget(TView *window) override;
    QString GetInfoText() override;
    TObject *Clone() override;

    DPoint imageStart, imageEnd;
    DPoint screenStart, screenEnd;
    DPoint anchor; ///< last point of a drag, screen pixels
    float penWidth = 1;
    FRGBColor color{0, 0, 0};
    int unitCode = 0;   ///< of the image under it
    float sampling = 1;

protected:
    void SyncScreenPoints();
};

/// Measuring line, always red.
class TRuler : public TLine {
public:
    TRuler(const QPoint &point, TView *view, const FRGBColor &color, const DRect *limits = nullptr);
    QString GetInfoText() override;
};

/// Line with a head, for fields of displacements.
class TArrow : public TLine {
public:
    TArrow(int x1, int y1, int x2, int y2, TView *view, const DRect *limits = nullptr);
    void Draw(QPainter *painter) override;
};

/// Line of a copied line array: only its tip can be dragged.
class TLineVector : public TLine {
public:
    explicit TLineVector(const TLine &source);
    void Draw(QPainter *painter) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
};
