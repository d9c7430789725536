/*
 * Offers filters of spatial frequencies as menu commands. The Wiener and background filters have
 * their strength fixed in the table, while the mask filters first ask for a radius in a form. An
 * accepted form leads to a TImageCommand that is built on the spot and applied to the view at
 * once. Radii are typed in pixels and turned into a frequency only when the filter runs on an
 * image.
 */
#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"
#include "processing/filters.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

// Filters of the spatial frequencies.

namespace {

/// A radius in pixels of the transform that is filtered, which is that of the selected
/// part: at first an eighth of its width.
void AddRadius(TRecordForm &form, const TView &view, const QString &label, float &radius)
{
    const TImage &image = *view.ShownImage();
    const IRect part = SelectedRect(view).value_or(IRect(0, 0, image.width, image.height));
    // The division drops the remainder: a part 100 pixels wide proposes 12. The variable belongs
    // to the caller and is passed on by reference, since the form writes the typed number into it
    // after this function has returned.
    radius = float(part.Width() / 8);
    form.Number("radius", label, radius, TRecordForm::kAboveZero);
    // Half the size is where the transform ends along an axis, so these figures show how large a
    // radius still makes sense. An odd size is rounded down, 255 to 127.
    const auto showHalf = [&form](const char *name, const QString &label, int size) {
        auto *const text = new QLabel(QString::number(size / 2));
        text->setObjectName(name);
        form.Row(label, text);
    };
    showHalf("width", "Image Width/2", part.Width());
    showHalf("height", "Image Height/2", part.Height());
}

/// The filter gets its cut-off in the unit of each image.
void AskForAnnulus(TView &view, const QString &title, const QString &label,
                   void (*filter)(TImage &image, float cutoff, float edge))
{
    // These are declared before the form, which writes to them, so that they outlive it.
    float radius = 0, edge = 2;
    bool isSoft = false;
    TRecordForm form("TAnnularMaskDialog", "Annular Mask", view.Widget());
    AddRadius(form, view, "Annular Mask Radius (Pixels)", radius);
    const auto *const soft = form.Check("useSoftEdge", "Use soft edge of width (Pixels)", isSoft);
    QLineEdit *const width = form.Number("edgeWidth", {}, edge, 0);
    // The signal below comes only when the box changes, so the initial state has to be set by
    // hand.
    width->setEnabled(isSoft);
    QObject::connect(soft, &QCheckBox::toggled, width, &QWidget::setEnabled);
    if (!form.Run())
        return;
    // The edge is cut to whole pixels, 2.7 to 2. Without the tick it is 0, whatever the disabled
    // field still holds.
    const int wholeEdge = isSoft ? int(edge) : 0;
    // The numbers are captured by value; the radius stays in pixels until PixelFrequency of the
    // image at hand scales it.
    TImageCommand{title, label, [=](TImage &image) {
                      filter(image, radius * PixelFrequency(image), float(wholeEdge));
                  }}(view);
}

void AskForAnnularHighPass(TView &view)
{
    // The lambda supplies the fourth argument. It must not capture anything, or it would no longer
    // convert to the plain function pointer that AskForAnnulus takes.
    AskForAnnulus(view, "Annular High Pass Filtered ", "AnnularHighPassFilter",
                  [](TImage &image, float cutoff, float edge) { AnnularHighPassFilter(image, cutoff, edge, false); });
}

void AskForAnnularLowPass(TView &view)
{
    AskForAnnulus(view, "Annular Low Pass Filtered ", "AnnularLowPassFilter", AnnularLowPassFilter);
}

void AskForGaussian(TView &view, const QString &title, const QString &label, void (*filter)(TImage &image, float width))
{
    float radius = 0;
    TRecordForm form("TGaussianMaskDialog", "Gaussian Mask", view.Widget());
    AddRadius(form, view, "Sigma of Gaussian (Pixels)", radius);
    // A cancelled form ends here, with no command run and the view untouched.
    if (form.Run())
        TImageCommand{title, label, [=](TImage &image) { filter(image, radius * PixelFrequency(image)); }}(view);
}

void AskForGaussianHighPass(TView &view)
{
    AskForGaussian(view, "Gaussian High Pass Filtered ", "GaussianHighPassFilter",
                   [](TImage &image, float width) { GaussianHighPassFilter(image, width, false); });
}

void AskForGaussianLowPass(TView &view)
{
    AskForGaussian(view, "Gaussian Low Pass Filtered ", "GaussianLowPassFilter", GaussianLowPassFilter);
}

TImageCommand Wiener(float strength)
{
    // The strength is copied into the command, as the table keeps the command long after this
    // call.
    return {"Wiener Filtered ", "WienerFilter", [strength](TImage &image) { WienerFilter(image, strength); }};
}

TImageCommand BackgroundSubtraction(float strength)
{
    return {"Background Subtracted Filtered ", "BackgroundSubtractFilter",
            [strength](TImage &image) { SubtractBackground(image, strength); }};
}

} // namespace

TCommandTable FilterCommands()
{
    // The second set of conditions is the first plus kRealValues, so its rows ask for more of the
    // image.
    constexpr unsigned kSquareImage = kReal | kSquare | kNoSection, kSquareReal = kSquareImage | kRealValues;
    static const TCommand rows[] = {
        {"doWienerFilterNormal", Code("WfNr"), kSquareReal, Wiener(1)},
        {"doWienerFilterWeak", Code("WfWk"), kSquareReal, Wiener(0.5f)},
        {"doWienerFilterStrong", Code("WfSt"), kSquareReal, Wiener(4)},
        {"doWienerFilterAdjustable", Code("WfAd"), kSquareReal, Wiener(1)},
        {"doBGSFilterNormal", Code("BGSN"), kSquareReal, BackgroundSubtraction(1)},
        {"doBGSFilterWeak", Code("BGSW"), kSquareReal, BackgroundSubtraction(0.5f)},
        {"doBGSFilterStrong", Code("BGSS"), kSquareImage, BackgroundSubtraction(4)},
        {"doBGSFilterAdjustable", Code("BGSA"), kSquareImage, BackgroundSubtraction(1)},
        {"doGaussianLowPassFilter", Code("GLPF"), kSquareImage, AskForGaussianLowPass},
        {"doGaussianHighPassFilter", Code("GHPF"), kSquareImage, AskForGaussianHighPass},
        {"doAnnularLowPassFilter", Code("ALPF"), kSquareImage, AskForAnnularLowPass},
        {"doAnnularHighPassFilter", Code("AHPF"), kSquareImage, AskForAnnularHighPass},
    };
    return rows;
}
