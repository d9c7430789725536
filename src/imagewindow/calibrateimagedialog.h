#pragma once

#include "core/geometry.h"

#include <QDialog>

class QLineEdit;
class TImage;

/// Takes the true length of something that was measured in pixels, and calibrates the
/// image by it when accepted.
class TCalibrateImageDialog : public QDialog {
    Q_OBJECT

public:
    /// From one of its ends to the other, in pixels.
    TCalibrateImageDialog(TImage *image, const DPoint &way, QWidget *parent = nullptr);
    void accept() override;

private:
    void ShowCalibration(const QString &text);

    TImage *mImage;
    const float mOldLength;
    const float mPixels; ///< that are as long, side by side in a row
    float mLength; ///< in the chosen unit
    int mUnit;
    QLineEdit *mInverse, *mCalibration;
};
