#pragma once

#include <QDialog>

class QLineEdit;
class TImage;

/// Takes the true length of something that was measured in pixels, and calibrates the
/// image by it when accepted.
class TCalibrateImageDialog : public QDialog {
    Q_OBJECT

public:
    /// The length is one in pixels, above 0.
    TCalibrateImageDialog(TImage *image, float length, QWidget *parent = nullptr);
    void accept() override;

private:
    void ShowCalibration(const QString &text);

    TImage *mImage;
    const float mPixels;
    const float mOldLength;
    float mLength; ///< in the chosen unit
    int mUnit;
    QLineEdit *mInverse, *mCalibration;
};
