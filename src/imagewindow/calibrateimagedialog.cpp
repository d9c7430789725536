/*
 * Turns a length measured on an image into its calibration. The constructor converts the measured
 * way to the image's present units and to pixels, and the form edits length and unit from there.
 * Typing a length updates the two result fields, and accepting reads the calibration back from the
 * field that shows it.
 */
#include "imagewindow/calibrateimagedialog.h"

#include "core/host.h"
#include "core/numbers.h"
#include "documents/imagefunctions.h"
#include "frame/recordform.h"
#include "imagewindow/imageproperties.h"

#include <QLabel>
#include <QLineEdit>

namespace {

/// A result, which nobody can edit.
QLineEdit *NewResult(const char *name)
{
    auto *const result = new QLineEdit;
    result->setObjectName(name);
    result->setEnabled(false);
    return result;
}

QString FourDigits(double value)
{
    return QString::number(value, 'g', 4);
}

} // namespace

// mPixels is worked out from mOldLength, so the class has to declare mOldLength first: members are
// initialized in that order, not in the order of this list.
TCalibrateImageDialog::TCalibrateImageDialog(TImage *image, const DPoint &way, QWidget *parent)
    : QDialog(parent), mImage(image), mOldLength(float(Length(InUnits(*image, way)))),
      mPixels(mOldLength / image->samplingX),
      mLength(mOldLength), mUnit(PropertiesOf(*image).unit), mInverse(NewResult("inverseCalibratedLength")),
      mCalibration(NewResult("calibration"))
{
    setWindowTitle(tr("Calibrate Distance"));
    auto *const pixels = new QLabel(QString::number(RoundToInt(LengthInPixels(*image, way))));
    pixels->setObjectName("lengthInPixels");

    TRecordForm form(this);
    form.Row(tr("Length in Pixels"), pixels);
    QLineEdit *const calibrated =
        form.Number("calibratedLength", tr("Calibrated length"), mLength, form.kAboveZero);
    form.Options(tr("Unit"),
                 {{"pixel", tr("Pixel"), kPixels},
                  {"inversePixel", tr("1/Pixel"), kPerPixel},
                  {"angstrom", tr("Ångstrøm"), kAngstrom},
                  {"inverseAngstrom", tr("1/Ångstrøm"), kPerAngstrom},
                  {"nanometer", tr("nanometer"), kNanometre},
                  {"inverseNanometer", tr("1/nanometer"), kPerNanometre}},
                 mUnit, 2);
    form.Row(tr("Inverse length"), mInverse);
    form.Row(tr("Calibration [unit/pixel]"), mCalibration);
    form.Buttons();

    mInverse->setText(FourDigits(1 / mLength));
    mCalibration->setText(FourDigits(image->samplingX));
    connect(calibrated, &QLineEdit::textEdited, this, &TCalibrateImageDialog::ShowCalibration);
    calibrated->selectAll();
    calibrated->setFocus();
}

void TCalibrateImageDialog::ShowCalibration(const QString &text)
{
    const float length = text.toFloat();
    // Text that is no number reads as 0. It leaves the last results standing, as 0 would make the
    // inverse infinite.
    if (!(length > 0))
        return;
    mInverse->setText(FourDigits(1 / length));
    // With pixels of 0.5 a measured length of 10 makes mPixels 20; typing 30 then shows 30 / 20 =
    // 1.5.
    mCalibration->setText(FourDigits(length / mPixels));
}

/// The image gets the calibration as it is shown, and its pixels keep their shape, voxels too; one
/// that nobody edited keeps its digits.
void TCalibrateImageDialog::accept()
{
    // The old length may be accepted in pixels, but a new one needs a real unit. Returning here
    // keeps the dialog open.
    if (mLength != mOldLength && (mUnit == kPixels || mUnit == kPerPixel))
        return ShowMessage("Choose a unit");
    TImageProperties unit = PropertiesOf(*mImage);
    double x = unit.samplingX, y = unit.samplingY;
    if (mLength != mOldLength) {
        // y goes first, because it needs the old x: with pixels of 0.5 by 1 and a new 1.5, y
        // becomes 1 * 1.5 / 0.5 = 3, and only then x becomes 1.5.
        y *= mCalibration->text().toDouble() / x;
        x = mCalibration->text().toDouble();
    }
    unit.unit = mUnit;
    SetScale(*mImage, x, y, unit);
    QDialog::accept();
}
