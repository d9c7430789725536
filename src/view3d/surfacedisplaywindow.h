#pragma once

#include "documents/image3d.h"
#include "view3d/renderedwindow.h"
#include "view3d/surfaceview.h"
#include "view3d/volumevalues.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QSlider;
class TColorButton;

/// Where a volume has a value, which the user chooses beside the surface with its colours. It
/// works on a copy.
class TImage3DSurfaceDisplayWindow : public TRenderedWindow {
    Q_OBJECT

public:
    explicit TImage3DSurfaceDisplayWindow(const TRef<TImage3D> &volume, bool isStack = false);
    QImage Picture() override { return mView->grabFramebuffer(); }

public slots:
    void generateIsoSurface();
    void setComplexDisplayMode(int part);

private:
    QWidget *NewControls();
    void ShowRange();
    void ShowIsoValue(double value);
    void SliderMoved(int percent);
    void ValueEdited(const QString &text);

    TRef<TImage3D> mVolume;
    TVolumeValues mValues;
    double mIsoValue = 0, mPercent = 0; ///< the value, and its place in the range

    TSurfaceView *mView;
    QLineEdit *mIsoField, *mStepField;
    QSlider *mIsoSlider, *mOpacitySlider;
    QLabel *mLeast, *mMost;
    TColorButton *mColor;
};

/// One surface as it was found, without controls.
class T3DSurfaceWindow : public TRenderedWindow {
    Q_OBJECT

public:
    T3DSurfaceWindow(const QString &title, const TImage3D &volume, std::vector<TSurfacePoint> surface,
                     const TSurfaceLook &look);
    QImage Picture() override { return mView->grabFramebuffer(); }

private:
    TSurfaceView *mView;
};

// What menus and scripts open, where HasOpenGL.

/// With controls; the volume is a copy, perhaps of a stack.
void ShowIsoSurface(const TRef<TImage3D> &volume, bool isStack = false);
/// Asks for the value, in percent of the range, and for the sampling.
void ShowThresholdedSurface(const TRef<TImage3D> &volume);
/// In one colour, or with one for each direction; only an opacity of 1 isn't blended.
void ShowSurfaceAt(const TImage3D &volume, float value, bool isOneColor, float opacity);
