#pragma once

#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wavecorrection.h"
#include "frame/window.h"

#include <vector>

class QCheckBox;
class QDoubleSpinBox;
class QGridLayout;
class QLabel;
class QLayout;
class QLineEdit;
class QPushButton;
class TImageWidget;

/// Corrects a reconstructed wave by eye. Amplitude and phase of a square region show what the
/// values of the controls make of it; on demand there is also the image that it gives, beside
/// the experimental one. The region follows the selection of the view that shows the wave.
///
/// Everything starts from copies of the wave and the set-up as they were when the window
/// opened; only a new calibration of the wave counts here too. When the view closes, all goes
/// on except Apply.
class TAberrationCorrectionWindow : public TWindow {
    Q_OBJECT

public:
    /// Of a view that shows a complex image of real space, in Å. The caller shows the window.
    explicit TAberrationCorrectionWindow(TView &source);

    void RespondToMessage(TMessage *message) override;

protected:
    void closeEvent(QCloseEvent *event) override; ///< what was found and not applied goes to the log

private:
    // --- controls
    void BuildControls();
    QLayout *Panes();
    QLayout *Figures();
    QLayout *FocusControls();
    QWidget *LensControls();
    QLayout *ImageControls();
    QDoubleSpinBox *AddValue(const char *name, const char *stepName, float TWaveCorrection::*value, double most,
                             double step, QGridLayout &grid, int row, int column);
    void ShowCorrection(); ///< in the controls

    // --- what it shows
    void TakeRegion();
    void TakeSpectrum();
    void Refresh();
    void ShowFigures();
    void ShowImages();
    void Show(TImageWidget &pane, const TArray &values, const QString &name);
    TArray CalculatedImage() const;
    TImage *ExperimentalImage();

    // --- buttons
    void Apply();
    void TakeErrors(TReconstructionSetup &setup) const;
    void CheckFocus();
    void RecreateSeries();
    QByteArray ParametersText();
    void SaveParameters();
    void LoadParameters();

    bool IsWaveThere() const; ///< not another image or size in its place
    void TakeCalibration();
    void ForgetSource();

    struct TValueBox {
        float TWaveCorrection::*value;
        QDoubleSpinBox *box;
    };

    TView *mSource;          ///< none when it has closed
    TRef<TImage> mShownWave; ///< which Apply corrects
    const int mPlace;        ///< of the shown wave in its volume or stack
    TImageScale mScale;      ///< of the shown wave, when it was taken over
    TRef<TImage> mWave, mCorrectedWave; ///< at the beginning, and by the last Apply
    TReconstructionSetup mSetup;
    TWaveCorrection mCorrection, mApplied;

    IRect mRegion;
    TArray mSpectrum; ///< of the region
    TRef<TImage> mExperimental; ///< the last one read, or none when that failed
    int mExperimentalIndex = -1;

    std::vector<TValueBox> mValues;
    TImageWidget *mAmplitude, *mPhase, *mImage;
    QLabel *mCalculatedCaption, *mExperimentalCaption, *mEmptyCaption;
    QLabel *mDeviation, *mPeakWidth, *mMaximum, *mPhaseMin, *mPhaseRange, *mPhaseMax;
    QLineEdit *mMinFocus, *mMaxFocus;
    QDoubleSpinBox *mImageFocus;
    QCheckBox *mShowsCalculated, *mShowsExperimental;
    QPushButton *mApply;
};
