#pragma once

#include "core/object.h"

#include <optional>

class TImage;

/// Straight segment over an image. The ends in image pixels are the master; those on
/// the screen follow when it is drawn or hit. Both ends stay within the picture, or
/// within the limits that were given.
class TLine : public TObject {
public:
    /// Begun by a press of the line tool; the drag that follows moves its end.
    TLine(const QPoint &point, TView *view, const FRGBColor &color, const DRect *limits = nullptr);
    /// For a line trace: red, in the coordinates of its image.
    TLine(const QPoint &point, TImage *owner);
    /// Between two points of the image; selected when it has a length.
    TLine(int x1, int y1, int x2, int y2, TView *view, const DRect *limits = nullptr);
    TLine(const TLine &source);

    virtual float GetLength(); ///< image pixels
    virtual float GetAngle();  ///< degrees, −90 … 90; a line that rises to the right has more than 0
    bool IsEmpty() const { return imageStart == imageEnd; }
    // By the image under the line, which may be calibrated at any time.
    int UnitCode() const;
    DPoint WayInUnits() const; ///< from its start to its end

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override; ///< image pixels
    void MoveIntoPicture(); ///< a copy from a larger one; what doesn't fit is cut off
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void ShowInfo() override; ///< to the Info window
    QString GetInfoText() override;
    TObject *Clone() override; ///< a plain line

    DPoint imageStart, imageEnd;
    DPoint screenStart, screenEnd;
    DPoint anchor; ///< the end that stays during a drag, or the last point of a move; image pixels
    float penWidth = 1;
    FRGBColor color{0, 0, 0};

protected:
    virtual const TImage *MeasuredImage() const; ///< none without a view, and on graphs
    void SyncScreenPoints();
    virtual float ShownWidth() { return penWidth; } ///< screen pixels
    void DrawShaft(QPainter *painter);
    void DrawEnds(QPainter *painter); ///< handles, while it is selected
    QString LengthText(const char *const formats[6]);
    QString EndsText() const;
    virtual DRect Limits();                        ///< edges in the image
    virtual DRect EndLimits() { return Limits(); } ///< for the drag of an end

private:
    void BeginAt(const QPoint &point);
    void DragEnd(DPoint end, bool constrained);
    void Move(const DPoint &step);

    std::optional<DRect> mOwnLimits; ///< screen pixels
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
    explicit TArrow(const TLine &source);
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
