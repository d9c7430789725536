#include "imagewindow/calibrateimagedialog.h"

#include "core/numbers.h"
#include "documents/image3d.h"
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

/// Not that of a series, whose images are steps of time, focus or angle apart.
bool HasDepthInLengths(const TImage &image)
{
    const auto *const section = dynamic_cast<const TSectionImage *>(&image);
    return section && section->volume && section->volume->kind != 8;
}

QString FourDigits(double value)
{
    return QString::number(value, 'g', 4);
}

} // namespace

TCalibrateImageDialog::TCalibrateImageDialog(TImage *image, const DPoint &way, QWidget *parent)
    : QDialog(parent), mImage(image), mOldLength(float(Length(InUnits(*image, way)))),
      mPixels(mOldLength / image->samplingX),
      mLength(mOldLength), mUnit(image->unitCode), mInverse(NewResult("inverseCalibratedLength")),
      mCalibration(NewResult("calibration"))
{
    setWindowTitle(tr("Calibrate Distance"));
    auto *const pixels = new QLabel(QString::number(RoundToInt(Length(way))));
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
    if (!(length > 0))
        return;
    mInverse->setText(FourDigits(1 / length));
    mCalibration->setText(FourDigits(length / mPixels));
}

/// The image gets the calibration as it is shown, and its pixels keep their shape, voxels too; one
/// that nobody edited keeps its digits.
void TCalibrateImageDialog::accept()
{
    TImageProperties properties = PropertiesOf(*mImage);
    if (mLength != mOldLength) {
        const float change = mCalibration->text().toFloat() / properties.samplingX;
        properties.samplingX = mCalibration->text().toFloat();
        properties.samplingY *= change;
        if (HasDepthInLengths(*mImage))
            properties.samplingZ *= change;
    }
    if (mUnit >= 0)
        properties.unit = mUnit;
    SetProperties(*mImage, properties);
    QDialog::accept();
}
