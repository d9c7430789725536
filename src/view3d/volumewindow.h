#pragma once

#include "core/typednumbers.h"
#include "documents/image3d.h"
#include "view3d/renderedwindow.h"
#include "view3d/volumedisplay.h"

class QBoxLayout;
class QCheckBox;
class QLabel;
class QLineEdit;
class QSlider;
class TColorTableFrame;
class TLUTDisplay;

/// A volume as it looks from outside, or slices through it, between the controls for both. It
/// works on a copy. The colours are those of the strip that can be rotated.
class TImage3DVolumeDisplayWindow : public TRenderedWindow {
    Q_OBJECT

public:
    explicit TImage3DVolumeDisplayWindow(const TRef<TImage3D> &volume); ///< needs OpenGL
    ~TImage3DVolumeDisplayWindow() override;
    QImage Picture() override;

private:
    using TSlice = TImage3DVolumeDisplay::TSlice;
    /// The black or the white one.
    struct TLimit {
        QLabel *extreme; ///< of the range
        QLineEdit *field;
        QSlider *slider;
    };

    QWidget *NewColorControls();
    QWidget *NewLimitControls();
    QWidget *NewDetailChoice();
    QWidget *NewTableChoice();
    QWidget *NewSliceControls();
    QWidget *NewSliceGroup(TSlice slice);
    TLimit NewLimit(const char *extreme, const char *field, const char *slider, int percent);
    TColorTableFrame *NewStrip(const QByteArray &name, int table, const QSize &size);

    void UseTable(int table);
    void SetContrast(double contrast, double brightness);
    void TakeLimits(const TLimits &limits);
    void LimitMoved(bool isWhite, int percent);
    bool LimitTyped(bool isWhite, double value);
    void PartChosen(int part);
    void ShowRange();
    void ShowCurve(); ///< the histogram between the limits
    void ShowSlices();
    void ExtractSlice(TSlice slice);

    TRef<TImage3D> mVolume;
    QtDataVisualization::Q3DScatter *mGraph; ///< belongs to its container
    std::unique_ptr<TImage3DVolumeDisplay> mDisplay;
    std::array<QVector<QRgb>, 3> mTables;
    int mPart = 0;
    TLimits mLimits;
    double mContrast = 1, mBrightness = 0.5;

    TColorTableFrame *mColors = nullptr; ///< of the volume
    TLUTDisplay *mCurve = nullptr;
    TLimit mBlack{}, mWhite{};
    TTypedNumbers mTypedLimits;
    std::array<QSlider *, 3> mSliceSliders{};
    std::array<QLabel *, 3> mSlicePictures{};
};

/// For menus, where HasOpenGL. The volume is a copy.
void ShowVolume(const TRef<TImage3D> &volume);
