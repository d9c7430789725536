/*
 * Shows the size and statistics of an image and lets its name, calibration, unit and
 * representation be edited. The constructor binds the fields to a copy of the properties, and
 * signals keep dependent fields in step while the user types. Only accept() writes the copy back
 * to the image, after checking the unit and settling values that depend on others; a cancelled
 * dialog leaves the image as it was.
 */
#include "imagewindow/imageeditdialog.h"

#include "core/host.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/recordform.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

namespace {

/// Images of a stack or a volume, 1 for an image alone.
int DepthOf(const TImage &image)
{
    // The volume is tried first; only an image outside a volume is looked up in a stack.
    if (const TImage3D *const volume = VolumeOf(image))
        return volume->nz;
    const TImageStack *const stack = StackOf(image);
    return stack ? stack->Count() : 1;
}

void AddValue(TRecordForm &form, const char *name, const QString &label, double value)
{
    auto *const text = new QLabel(QString::number(value, 'g', 6));
    text->setObjectName(name);
    text->setTextInteractionFlags(Qt::TextSelectableByMouse);
    form.Row(label, text);
}

} // namespace

// mSquarePixels is computed from mProperties, so it must stay declared after it. The fields are
// bound to members and not to locals, since they are still in use after the constructor has
// returned.
TImageEditDialog::TImageEditDialog(TImage *image, QWidget *parent)
    : QDialog(parent), mImage(image), mProperties(PropertiesOf(*image)),
      mSquarePixels(mProperties.samplingX == mProperties.samplingY)
{
    setWindowTitle(tr("Image Information"));
    const int depth = DepthOf(*image);
    const bool isVolume = image->GetType() == Code("sect");

    TRecordForm form(this);
    form.Text("imageName", tr("Image Name"), mProperties.name);
    AddValue(form, "width", tr("Width:"), image->width);
    AddValue(form, "height", tr("Height:"), image->height);
    AddValue(form, "depth", tr("Depth:"), depth);
    AddValue(form, "minimum", tr("Minimum"), image->array.Min());
    AddValue(form, "maximum", tr("Maximum"), image->array.Max());
    AddValue(form, "mean", tr("Mean"), image->array.Mean());
    AddValue(form, "sigma", tr("Sigma"), image->array.Sigma());

    QLineEdit *const x = form.Number("calibrationX", tr("Calibration [unit/pixel]  X"), mProperties.samplingX,
                                     form.kAboveZero);
    QLineEdit *const y = form.Number("calibrationY", tr("Y"), mProperties.samplingY, form.kAboveZero);
    // An image of its own has no third axis to calibrate.
    if (image->GetType() != Code("imag"))
        form.Number("calibrationZ", tr("Z"), mProperties.samplingZ, form.kAboveZero);
    QCheckBox *const square = form.Check("xEqualYcalibration", tr("X = Y Calibration"), mSquarePixels);
    form.Options(tr("Unit"),
                 {{"pixel", tr("Pixel"), kPixels},
                  {"inversePixel", tr("1/Pixel"), kPerPixel},
                  {"angstrom", tr("Angstom"), kAngstrom},
                  {"inverseAngstrom", tr("1/Angstrom"), kPerAngstrom},
                  {"nanometer", tr("Nanometer"), kNanometre},
                  {"inverseNanometer", tr("1/Nanometer"), kPerNanometre}},
                 mProperties.unit, 2);
    // Decided once, from the calibration at opening; clearing the tick later does not bring this
    // field up.
    if (!mSquarePixels)
        form.Check("adjustSize", tr("Adjust Image  Display Size (when dx neq dy)"), mProperties.adjustSize);

    QButtonGroup *const space = form.Options(
        tr("Representation"),
        {{"realSpace", tr("Real Space"), 1}, {"reciprocalSpace", tr("Reciprocal Space"), 0}},
        mProperties.realSpace);
    // What is proposed for the data of a transform: images are stored as they are shown, series
    // as they are computed.
    mProperties.fourierOrder = image->GetType() != Code("imag");
    // The proposal is set before the buttons are made, as they take their initial choice from it.
    QButtonGroup *const storage = form.Options(
        tr("Data Storage"),
        {{"reciprocalSpaceStorage", tr("Reciprocal Space"), 1}, {"realSpaceStorage", tr("Real Space"), 0}},
        mProperties.fourierOrder);
    form.Buttons();

    // With the tick, Y is locked and repeats the text of X; without it, Y keeps its last text and
    // can be edited.
    const auto follow = [=] {
        y->setEnabled(!square->isChecked());
        if (square->isChecked())
            y->setText(x->text());
    };
    connect(square, &QCheckBox::toggled, this, follow);
    connect(x, &QLineEdit::textEdited, this, follow);
    // Neither signal has been sent yet, so the initial state is set by a direct call.
    follow();
    // The sections of a volume have one order.
    const auto enableStorage = [=, isReal = image->InRealSpace()] {
        for (QAbstractButton *button : storage->buttons())
            button->setEnabled(!isVolume && space->checkedId() != int(isReal));
    };
    connect(space, &QButtonGroup::idClicked, this, enableStorage);
    enableStorage();
}

void TImageEditDialog::accept()
{
    // A calibration in pixels should be 1. Typing 2.5 without choosing a unit is refused and the
    // dialog stays open, but a value that the image already had is let through.
    const float x = mProperties.samplingX;
    if ((mProperties.unit == kPixels || mProperties.unit == kPerPixel) && x != 1
        && x != PropertiesOf(*mImage).samplingX)
        return ShowMessage("Choose a unit");
    // X is copied as a number, so the two are exactly equal.
    if (mSquarePixels)
        mProperties.samplingY = x;
    // Without a change of representation there is nothing to reorder, so the order proposed by the
    // constructor is withdrawn.
    if (mProperties.realSpace == int(mImage->InRealSpace()))
        mProperties.fourierOrder = 0;
    SetProperties(*mImage, mProperties);
    QDialog::accept();
}
