#pragma once

#include "documents/image3d.h"
#include "frame/imagewidget.h"
#include "propagation/depthpeaks.h"

/// Shows the current plane of a volume with its peaks, or the wave while there is none. With
/// the pointer a click selects a peak, with Alt it removes one, with Shift and Alt it adds the
/// strongest place nearby.
class TBackPropagateTomographyWidget : public TImageWidget {
    Q_OBJECT

public:
    explicit TBackPropagateTomographyWidget(QWidget *parent);

    void SetVolumes(const TRef<TImage3D> &modulus, const TRef<TImage3D> &phase); ///< without peaks
    void SetPeaks(std::unique_ptr<TPeaks3D> newPeaks); ///< none is selected
    const TPeaks3D *Peaks() const { return mPeaks.get(); } ///< none before a search
    void ShowPeaks(bool show, bool onlyAtCurrentDepth);
    void SetPeakColors(const FRGBColor &color, const FRGBColor &selected);

public slots:
    void peakClicked(const FPoint3D &point); ///< selects a peak near that column and plane

signals:
    void selectedPeak(const FPoint3D &place);
    void planeChanged(); ///< by keys, sliders or whoever else

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    bool IsOnPlane(const TPeak3D &peak) const;
    QPoint PlaceOf(double x, double y) const; ///< in the widget
    void DrawPeaks(QPainter &painter) const;
    const TPeak3D *AddPeakNear(const QPoint &position);
    void RemovePeakAt(const QPoint &position);
    const TPeak3D *StrongestPeakAt(const QPoint &position) const;
    void Select(const TPeak3D *peak);

    TRef<TImage3D> mModulus, mPhase;
    std::unique_ptr<TPeaks3D> mPeaks;
    const TPeak3D *mSelected = nullptr; ///< of the list, or none
    bool mShowsPeaks = true, mOnlyAtCurrentDepth = false;
    FRGBColor mColor, mSelectedColor;
    int mDrawnPlane = 0;
};

/// A cut through all planes of a volume, 21 voxels wide, that fills the widget. A red line
/// marks the current plane.
class TCrossSectionImageWidget : public TImageWidget {
    Q_OBJECT

public:
    explicit TCrossSectionImageWidget(QWidget *parent = nullptr);

    /// Cuts through that column. None empties the strip.
    void Cut(const TRef<TImage3D> &volume, double x, double y);
    TMapping Mapping() const override;
    QRect GetViewRect() const override { return rect(); }

signals:
    void clickedPeak(const FPoint3D &point); ///< the column of the cut, and the plane

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    TRef<TImage3D> mVolume;
    double mX = 0, mY = 0;
};
