#pragma once

#include "displayobjects/selection.h"
#include "frame/imagewidget.h"

struct TReconstructionValues;

/// An image of a series with the three areas that a reconstruction works on. One of them is
/// chosen, which mouse and typed sizes change; the two inner ones stay inside the first.
class TAreasWidget : public TImageWidget {
    Q_OBJECT

public:
    static constexpr int kAreas = 3, kLeastSide = 32; ///< pixels
    static const char *const kNames[kAreas]; ///< as the user reads them
    static const FRGBColor kColors[kAreas];

    explicit TAreasWidget(QWidget *parent);
    void TakeAreas(const TReconstructionValues &setup); ///< as soon as an image is shown
    void StoreAreas(TReconstructionValues &setup);

    int Chosen() const { return mChosen; }
    void Choose(int area);
    QSize AreaSize() const; ///< pixels, of the chosen one
    bool IsWholeImage() const;
    void UseEntireImage();
    /// Around the middle that it has. Less than kLeastSide changes nothing: more digits follow.
    void SetAreaWidth(int width);
    void SetAreaHeight(int height);

signals:
    void areaChanged(); ///< by the mouse: another one is chosen, or the chosen one has another size

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *) override {}

private:
    int AreaAt(const QPoint &point);
    void KeepInside(); ///< the inner areas
    void SetSide(double DRect::*low, double DRect::*high, int size, int most);

    std::unique_ptr<TSelection> mAreas[kAreas];
    int mChosen = 0;
    int mWidth = 0, mHeight = 0; ///< of the images
};
