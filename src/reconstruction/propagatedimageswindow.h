#pragma once

#include "documents/image.h"
#include "documents/microscope.h"
#include "frame/window.h"

#include <vector>

class QDoubleSpinBox;
class QLabel;
class QLineEdit;
class QPushButton;
class TImageWidget;
struct TReconstructionSetup;

/// Compares a reconstructed wave with the images that it comes from, one after the other: the
/// amplitude that it has at the focus of each beside that of the image. The focus can be
/// changed to see whether another one fits better.
///
/// The amplitudes say how many images there are. Of a non-linear reconstruction the
/// propagated ones are handed over and stay as they are; else they are computed when they are
/// first shown, unless they are given. The caller shows the window, which deletes itself when
/// closed.
class TPropagatedImagesWindow : public TWindow {
    Q_OBJECT

public:
    TPropagatedImagesWindow(const TReconstructionSetup &setup, std::vector<TRef<TImage>> propagated,
                            std::vector<TRef<TImage>> amplitudes, TRef<TImage> exitWave, bool nonLinear);

private:
    void GoTo(int index);
    void SetFocus(double focus); ///< of the shown image
    void Propagate(int index);
    void PropagateAll();
    void Compare();
    void ShowStack(const QString &name, const std::vector<TRef<TImage>> &images);

    const TMicroscope mMicroscope; ///< in Å and rad
    const float mSampling;
    const TRef<TImage> mExitWave;
    std::vector<TRef<TImage>> mPropagated, mAmplitudes;
    std::vector<float> mAssignedFoci, mFoci; ///< the latter are those of the propagated images
    const bool mNonLinear;
    int mIndex = 0;

    TImageWidget *mWaveView, *mImageView;
    QLabel *mCorrelation, *mChiSquare;
    QDoubleSpinBox *mFocus;
    QLineEdit *mAssignedFocus;
    QPushButton *mPrevious, *mNext;
};
