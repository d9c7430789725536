#pragma once

#include "frame/floatingwindow.h"

#include <QPointer>
#include <QVector>

class QCheckBox;
class QLabel;
class QLayout;
class QLineEdit;
class QRadioButton;
class QSlider;
class QSpinBox;
class TColorTableDisplayFrame;
class TColorTableFrame;
class TImage;
class TLUTDisplay;

/// How one image is shown: brightness, contrast, levels, colours, and which
/// slice of a volume or stack; one for the program. It writes every change into
/// the bound image at once. The image is not owned: its destructor calls
/// ForgetImageControlImage.
class TImageControlWindow : public TFloatingWindow {
    Q_OBJECT

public:
    explicit TImageControlWindow(QWidget *parent = nullptr);
    ~TImageControlWindow() override;

    /// Binds an image that has been shown, or none. Binding the same image again
    /// needs force, which loads its values anew.
    void SetImage(TImage *image, bool force);
    void SetLevels(float black, float white); ///< chosen by the user
    bool Forget(TImage *image); ///< false when it isn't the bound one
    TImage *BoundImage() const { return mImage; }
    /// Whether the image is bound, or another one was in the view that shows it now.
    bool TellsOfViewOf(const TImage &image) const;

public slots:
    void contrastChanged(int position);
    void brightnessChanged(int position);
    void setImageSlice(int number); ///< counts from 1
    void invertLUT();
    void resetLUT();
    void setBlackWhiteLevels();
    void outputColorTableChanged();
    void outputColorLUTChanged();
    void setLogScale(bool on);
    void setSurveyCrossHair(bool on);
    void setSurveyEntireImage(bool on);

private:
    QLayout *NewColourRow();
    QLayout *NewButtonRow();
    QWidget *NewSliceRow();
    QLayout *NewSliders();
    QWidget *NewSurveyBox();
    QLayout *NewLevels();

    void LoadValues(); ///< from the image
    void ShowNothing(); ///< no image
    void EnableControls(bool enable);
    void ShowSlices();
    void ShowValues();
    void ShowCurve();
    void ShowRange();
    void ApplyRange();
    void Apply(); ///< also rebuilds the palette
    void ChooseSurvey(bool entireImage);

    TImage *mImage = nullptr;
    QPointer<QWidget> mView; ///< that has shown it

    float mContrast = 1, mBrightness = 0.5f; ///< a negative contrast is inverted

    QWidget *mControls;
    QVector<QRgb> mGreys, mRainbow, mOutputColours;
    TColorTableFrame *mColorScale, *mPickColors;
    TColorTableDisplayFrame *mOutputScale;
    TLUTDisplay *mDisplayLUT;
    QCheckBox *mLogScale;
    QWidget *mSliceRow;
    QSpinBox *mSlice;
    QLabel *mSliceCount, *mMinimum, *mMaximum;
    QSlider *mBrightnessSlider, *mContrastSlider;
    QRadioButton *mEntireImage, *mCrossHair;
    QLineEdit *mBlackEdit, *mWhiteEdit;
};

/// Its view shows it with other values, or in place of another image. Another view stays bound.
void RefreshImageControl(TImage *image);
