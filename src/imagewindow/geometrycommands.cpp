/*
 * Turns, scales, pads, repeats and bins images, and shows their polar distribution. Commands with
 * a free parameter ask for it in a form and, once that is accepted, build a TImageCommand and
 * apply it to the view; the others stand in the table ready made. The forms write into local
 * variables, which the commands then capture by value. The polar distribution goes its own way and
 * shows a new image directly.
 */
#include "core/numbers.h"
#include "core/report.h"
#include "documents/curves.h"
#include "documents/imagefunctions.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"
#include "processing/geometry.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QCheckBox>
#include <QLineEdit>

// Turns of images, and other sizes.

namespace {

// --- sizes

/// The size in pixels and in percent. What is typed in one field changes the others.
void AskForScale(TView &view)
{
    // Index 0 is the width and 1 the height, here and in the two arrays of fields, so one loop can
    // connect both axes.
    const int size[] = {view.ShownImage()->width, view.ShownImage()->height};
    int width = size[0], height = size[1];
    float percentX = 100, percentY = 100;
    bool keepsRatio = true;
    TRecordForm form("TScaleImageDialog", "Scale Image", view.Widget());
    QLineEdit *const pixels[] = {form.Number("widthInPixels", "Width (Pixels)", width, 1),
                                 form.Number("heightInPixels", "Height (Pixels)", height, 1)};
    QLineEdit *const percents[] = {
        form.Number("widthInPercent", "Width (%)", percentX, TRecordForm::kAboveZero),
        form.Number("heightInPercent", "Height (%)", percentY, TRecordForm::kAboveZero)};
    const auto *const ratio = form.Check("keepAspectRatio", "Keep Aspect Ratio", keepsRatio);
    for (const int axis : {0, 1}) {
        const int other = 1 - axis;
        // The lambdas copy what they use, because the loop variables are gone by the time a signal
        // arrives.
        const auto followRatio = [=](double typedPixels) {
            if (!ratio->isChecked())
                return;
            percents[other]->setText(percents[axis]->text());
            // For an image of 400 by 300, a typed width of 200 gives the height 200 * 300 / 400 =
            // 150. The argument is a double, so the quotient keeps its fraction until it is
            // rounded.
            pixels[other]->setText(QString::number(RoundToInt(typedPixels * size[other] / size[axis])));
        };
        // textEdited is sent for typing only, not for setText, so the fields can fill in one
        // another without an endless loop. Text that is no number reads as 0, and the other fields
        // then show 0 too.
        QObject::connect(pixels[axis], &QLineEdit::textEdited, [=](const QString &text) {
            percents[axis]->setText(QString::number(text.toInt() * 100.0 / size[axis], 'g', 6));
            followRatio(text.toInt());
        });
        QObject::connect(percents[axis], &QLineEdit::textEdited, [=](const QString &text) {
            // The other axis follows the rounded pixels: 33.3 % of 400 becomes 133, and a height
            // of 300 then becomes 99.75, rounded to 100.
            const int scaled = RoundToInt(size[axis] * text.toDouble() / 100);
            pixels[axis]->setText(QString::number(scaled));
            followRatio(scaled);
        });
    }
    pixels[0]->selectAll();
    // Scale gets only the percentages, so the pixel fields take effect through the percent fields
    // that follow them: 133 of 400 pixels arrives as 33.25.
    if (form.Run())
        TImageCommand{"Scaled ", "Scale", [=](TImage &image) { Scale(image, percentX, percentY); }, nullptr,
                      kWholeImage}(view);
}

/// The border has a value, or the mean of what is selected.
void AskForPadding(TView &view)
{
    // This copy supplies the proposed size and the mean; the padding itself is done by the command
    // on the view.
    TRef<TImage> part = CopySelected(view, false);
    if (!part)
        return;
    if (view.IsGraph())
        part = CurveValues(*part);
    // A side of one pixel stays 1, so a row of 512 by 1 is proposed as 1024 by 1 and remains a
    // row.
    const auto doubled = [](int size) { return size > 1 ? 2 * size : 1; };
    int width = doubled(part->width), height = doubled(part->height), withMean = 0;
    float value = 0;
    TRecordForm form("TNewPaddedImageDialog", "Pad Image", view.Widget());
    form.Number("width", "Width (Pixels)", width, 1);
    form.Number("height", "Height (Pixels)", height, 1);
    const auto *const kind = form.Options(
        "Pad value", {{"padWithValue", "Pad with specified value", 0}, {"padWithMean", "Pad with Mean of Image", 1}},
        withMean, 1);
    QLineEdit *const constant = form.Number("value", "Value", value);
    // Button 1 is the choice of the mean, for which the constant has no use. The form starts with
    // choice 0, so the field is rightly enabled at first.
    QObject::connect(kind->button(1), &QAbstractButton::toggled, constant, &QWidget::setDisabled);
    if (!form.Run())
        return;
    // The limits are those of the selected part, and a size equal to them passes.
    if (width < part->width || height < part->height)
        return ShowMessage("New Dimensions must be greater than the original image dimension");
    // Worked out once, before the command runs, so the border is the mean of the selected part and
    // not of whichever image is being padded. It is complex to suit complex images as well.
    const std::complex<float> border = withMean ? part->array.ComplexMean() : value;
    const auto pad = [=](TImage &image) {
        PadWithConstant(image, width, height, kCentred, border);
    };
    TImageCommand{"Padded ", "PadWithConstant", pad, nullptr, kCurvesTogether}(view);
}

void AskForRepeat(TView &view)
{
    int x = 1, y = 1;
    TRecordForm form("TGetTwoNumbersDialog", "Input Two Numbers", view.Widget());
    form.Number("firstNumber", "Repeat in X Direction", x, 1);
    form.Number("secondNumber", "Repeat in Y Direction", y, 1);
    if (form.Run())
        TImageCommand{"Repeated ", "Repeat", [=](TImage &image) { image.Repeat(x, y); }}(view);
}

void AskForOversampling(TView &view)
{
    int factor = 2;
    TRecordForm form("TGetNumberDialog", "Oversample", view.Widget());
    form.Number("valueString", "Enter oversampling factor (2,3,4..):", factor, 1);
    if (form.Run())
        TImageCommand{QString("Oversampled (x%1) ").arg(factor), "Oversample",
                      [=](TImage &image) { Oversample(image, factor); }}(view);
}

TImageCommand Binning(int n)
{
    // Returns the command without running it, so the table can hold the fixed sizes and
    // AskForBinning can apply a typed one. Both markers in the title take n, as in "Binned 2x2 ".
    return {QString("Binned %1x%1 ").arg(n), "binImage", [n](TImage &image) { BinImage(image, n); }, nullptr,
            kWholeImage};
}

void AskForBinning(TView &view)
{
    int n = 2;
    TRecordForm form("TGetNumberDialog", "Bin", view.Widget());
    form.Number("valueString", "Pixels in each direction that become one:", n, 1);
    if (form.Run())
        Binning(n)(view);
}

// --- turns

void AskForRotation(TView &view)
{
    float angle = 0;
    int isClockwise = 0;
    TRecordForm form("TRotateImageDialog", "Rotate Image", view.Widget());
    form.Number("angle", "Rotate (Deg.)", angle);
    form.Options({}, {{"counterClockwise", "Counter Clockwise", 0}, {"clockwise", "Clockwise", 1}}, isClockwise);
    // An angle of 0 runs no command. Rotate gets clockwise angles as typed and the others negated,
    // so 30 counter clockwise is passed as -30, the same as -30 clockwise.
    if (form.Run() && angle != 0)
        TImageCommand{"Rotated ", "RotateClockWise",
                      [degrees = isClockwise ? angle : -angle](TImage &image) { Rotate(image, degrees); }}(view);
}

/// Of the shown image alone, also when it belongs to a stack or volume.
void ShowPolar(TView &view)
{
    const QString name = "Polar distribution of " + ShownName(*view.ShownImage());
    // The copy keeps the source unchanged, and when there is none nothing is shown.
    if (const TRef<TImage> part = CopySelected(view, false)) {
        const TRef<TImage> polar = part->ToPolar(1024, true);
        polar->SetName(name);
        polar->Show();
    }
}

} // namespace

TCommandTable GeometryCommands()
{
    // The polar row leaves out kNoSection, as its result is a new image made from the shown one
    // alone.
    constexpr unsigned kRealImage = kReal | kNoSection;
    static const TCommand rows[] = {
        {"doScale", Code("scal"), kRealImage, AskForScale},
        {"doRotate", Code("rota"), kRealImage, AskForRotation},
        {"doOversample", Code("oSmp"), kRealImage, AskForOversampling, kReal},
        {"doRepeat", Code("RePt"), kRealImage, AskForRepeat},
        {"doPad", Code("pad "), kRealImage, AskForPadding, kReal},
        {"doBinImageBy2", Code("Bin2"), kRealImage, Binning(2)},
        {"doBinImageBy3", Code("Bin3"), kRealImage, Binning(3)},
        {"doBinImageBy4", Code("Bin4"), kRealImage, Binning(4)},
        {"doBinImageByN", Code("BinN"), kRealImage, AskForBinning},
        {"doPolar", 0, kReal, ShowPolar},
        {"doFlipAboutVerticalAxis", Code("flvr"), kRealImage,
         TImageCommand{"Mirrored about vertical axis ", "FlipHorizontal", FlipHorizontal}},
        {"doFlipAboutHorizontalAxis", Code("flhr"), kRealImage,
         TImageCommand{"Mirrored about horizontal axis ", "FlipVertical", FlipVertical}},
        {"doRotateRight", Code("rtrg"), kRealImage, TImageCommand{"Rotated Right ", "RotateRight", RotateRight}},
        {"doRotateLeft", Code("rtlf"), kRealImage, TImageCommand{"Rotated Left ", "RotateLeft", RotateLeft}},
    };
    return rows;
}
