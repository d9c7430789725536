/*
 * Builds a form over the settings it is given, with buttons for the type and the way of filling
 * and fields for the values. A click on one of these buttons runs enable, which leaves only those
 * fill values open that the present choice uses.
 */
#include "imagewindow/createnewimagedialog.h"

#include "frame/recordform.h"
#include "imagewindow/newimage.h"

#include <QButtonGroup>
#include <QLineEdit>

TCreateNewImageDialog::TCreateNewImageDialog(TNewImageSettings *settings, QWidget *parent) : QDialog(parent)
{
    setWindowTitle(tr("Create New Image"));
    // Holds for each side by itself, and fits into an int.
    constexpr int kLargest = 1'000'000'000;
    TRecordForm form(this);
    form.Number("imageWidth", tr("Width (pixels)"), settings->width, 1, kLargest);
    form.Number("imageHeight", tr("Height (pixels)"), settings->height, 1, kLargest);
    // The ids 0 and 1 match the two values of isComplex, so the setting picks the button, and
    // enable can test the id as a yes or no.
    QButtonGroup *const type = form.Options(tr("Type"),
                                            {{"realData", tr("Real"), 0}, {"complexData", tr("Complex"), 1}},
                                            settings->isComplex);
    QButtonGroup *const fill = form.Options(tr("Fill"),
                                            {{"constantValue", tr("Constant"), kConstantFill},
                                             {"gaussian", tr("Gaussian"), kGaussianFill},
                                             {"discreteGrid", tr("Discrete Grid"), kGridFill},
                                             {"randomValue", tr("Random"), kRandomFill}},
                                            settings->fillKind);

    auto *const real = form.Number("realValue", tr("Real"), settings->realValue);
    auto *const imaginary = form.Number("imaginaryValue", tr("Imag."), settings->imaginaryValue);
    auto *const height = form.Number("heightGaussian", tr("Gaussian Height"), settings->gaussianHeight);
    auto *const sigma = form.Number("sigmaGaussian", tr("Gaussian Sigma"), settings->gaussianSigma,
                                    form.kAboveZero);
    auto *const deltaX = form.Number("gridSpacingX", tr("Grid DeltaX"), settings->gridSpacingX, 1);
    auto *const deltaY = form.Number("gridSpacingY", tr("Grid DeltaY"), settings->gridSpacingY, 1);
    form.Buttons();

    // A way of filling enables its own values.
    const auto enable = [=] {
        // Clicks come after the constructor has returned, so the lambda works with copies of the
        // pointers and not with references to these locals.
        const int kind = fill->checkedId();
        real->setEnabled(kind == kConstantFill);
        // Needs both choices: with the type Real, id 0, this field stays disabled even for a
        // constant fill.
        imaginary->setEnabled(kind == kConstantFill && type->checkedId());
        height->setEnabled(kind == kGaussianFill);
        sigma->setEnabled(kind == kGaussianFill);
        deltaX->setEnabled(kind == kGridFill);
        deltaY->setEnabled(kind == kGridFill);
    };
    connect(type, &QButtonGroup::idClicked, this, enable);
    connect(fill, &QButtonGroup::idClicked, this, enable);
    // idClicked comes only when a button is clicked, so the state for the given settings has to be
    // set here.
    enable();
}
