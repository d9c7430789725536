/*
 * Builds the form that edits the settings of a new image, and runs it. All fields are created at
 * once; the buttons for type and fill then decide which of the value fields are enabled. Width and
 * height are limited one by one here, while the memory they need together is checked by
 * MakeNewImage.
 */
#include "imagewindow/newimage.h"

#include "frame/recordform.h"

#include <QButtonGroup>
#include <QLineEdit>

bool AskForNewImage(TNewImageSettings &settings)
{
    constexpr int kLargest = 1'000'000'000;
    TRecordForm form("TCreateNewImageDialog", "Create New Image");
    form.Number("imageWidth", "Width (pixels)", settings.width, 1, kLargest);
    form.Number("imageHeight", "Height (pixels)", settings.height, 1, kLargest);
    QButtonGroup *const type = form.Options("Type",
                                            {{"realData", "Real", 0}, {"complexData", "Complex", 1}},
                                            settings.isComplex);
    // The ids are the TFillKind values, so checkedId can be compared with them directly.
    QButtonGroup *const fill = form.Options("Fill",
                                            {{"constantValue", "Constant", kConstantFill},
                                             {"gaussian", "Gaussian", kGaussianFill},
                                             {"discreteGrid", "Discrete Grid", kGridFill},
                                             {"randomValue", "Random", kRandomFill}},
                                            settings.fillKind);

    auto *const real = form.Number("realValue", "Real", settings.realValue);
    auto *const imaginary = form.Number("imaginaryValue", "Imag.", settings.imaginaryValue);
    auto *const height = form.Number("heightGaussian", "Gaussian Height", settings.gaussianHeight);
    auto *const sigma = form.Number("sigmaGaussian", "Gaussian Sigma", settings.gaussianSigma,
                                    form.kAboveZero);
    auto *const deltaX = form.Number("gridSpacingX", "Grid DeltaX", settings.gridSpacingX, 1);
    auto *const deltaY = form.Number("gridSpacingY", "Grid DeltaY", settings.gridSpacingY, 1);

    // A way of filling enables its own values.
    const auto enable = [=] {
        // The captured copies are pointers to widgets of the form, which lives until Run has
        // returned.
        const int kind = fill->checkedId();
        real->setEnabled(kind == kConstantFill);
        // The id of the type is 1 for complex and 0 for real, so it serves as a condition.
        imaginary->setEnabled(kind == kConstantFill && type->checkedId());
        height->setEnabled(kind == kGaussianFill);
        sigma->setEnabled(kind == kGaussianFill);
        deltaX->setEnabled(kind == kGridFill);
        deltaY->setEnabled(kind == kGridFill);
    };
    QObject::connect(type, &QButtonGroup::idClicked, enable);
    QObject::connect(fill, &QButtonGroup::idClicked, enable);
    // idClicked comes from clicks of the user alone, so the state that fits the initial settings
    // is set here.
    enable();
    return form.Run();
}
