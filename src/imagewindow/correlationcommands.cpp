/*
 * Combines or compares an image with a second one that the user chooses. Convolution and
 * correlation fill a form, stop if it is cancelled or has no second image, and wrap the values in
 * an operation that RunOn sends to the view of the first image. The operation replaces the image
 * it gets by the result. Cross and phase correlation also collect the shift of each image and log
 * them all at the end. Aligning two images computes right here and logs only the shift.
 */
#include "core/programstate.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "frame/commandtables.h"
#include "frame/imagechoice.h"
#include "frame/recordform.h"
#include "frame/window.h"
#include "processing/correlation.h"
#include "reconstruction/alignment.h"
#include "reconstruction/correlation.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLineEdit>
#include <QMutex>

#include <array>
#include <map>
#include <memory>

// Images combined or compared with another one, which a dialog offers.

namespace {

/// The image of a command may have been chosen too: then it belongs to another view.
void RunOn(const TImage &image, const TImageCommand &command)
{
    if (TView *const view = image.widget)
        command(*view);
}

/// False, and the user is told, when there was none to choose.
bool IsChosen(const TRef<TImage> &other)
{
    if (!other)
        ShowMessage("The second image must be a single one: open it first");
    return bool(other);
}

// --- convolution

enum TDirection { kForward, kBack };

// As the direction is a template argument, each one makes a function that fits a row of the
// command table.
template<TDirection direction>
void AskForConvolution(TView &view)
{
    TRef<TImage> image(view.ShownImage()), spread = ImageBeside(view.ShownImage());
    bool centred = true;
    float lambda = 0.01f;
    TRecordForm form("TImageConvolutionDialog", "Convolution / Deconvolution", view.Widget());
    ImageChoice(form, "firstImage", "Choose Image to be (de)convoluted", image, {Code("imag"), Code("stkI")});
    ImageChoice(form, "secondImage", "Choose Source Spread Function", spread, {Code("imag")});
    form.Check("shiftCenter", "Shift Center of Image 2 to Origin (0,0)", centred);
    if (direction == kBack)
        form.Number("lambda", "Noise Control: Lambda", lambda, 0);
    if (!form.Run() || !IsChosen(spread))
        return;

    // The values are copied into the operation, and spread keeps its image alive as long as a copy
    // of the operation exists.
    const auto operation = [=](TImage &source) {
        const auto result = direction == kForward ? Convolve(source, *spread, centred)
                                                  : Deconvolve(source, *spread, centred, lambda);
        if (result)
            source = *result;
    };
    const unsigned options = kWholeImage | kSectionAsImage | kShownImageOnDisk;
    if (direction == kForward)
        RunOn(*image, {"Convoluted ", "Convolution", operation, nullptr, options});
    else
        RunOn(*image, {"De-Convoluted ", "De-Convolution", operation, nullptr, options});
}

// --- correlation

/// How far another image lies from those that a command works on, perhaps on several
/// threads at once. The log tells it in their order.
class TMeasuredShifts {
public:
    // Takes the correlation as it was computed, where no shift means a peak at width / 2, height /
    // 2. The two differences have opposite signs: in 256 by 256 pixels a peak at x = 138, y = 120
    // gives 128 - 138 = -10 and 120 - 128 = -8.
    void Add(const TImage &image, const TImage &other, TImage &correlation)
    {
        int x = 0, y = 0;
        // In a flat correlation the greatest value equals the least, and its position would mean
        // nothing.
        const bool isFound = correlation.array.MaxWithPosition(x, y) > correlation.array.Min();
        const QString shift = !isFound ? "none, as nothing stands out\n"
                                       : QString::asprintf("%d, %d , Rotation: %.2f\n", image.width / 2 - x,
                                                           y - image.height / 2, FindRotationBetweenImages(image, other));
        // The search and the rotation are done by now, so threads wait for each other only while
        // they enter their lines.
        const QMutexLocker lock(&mMutex);
        const auto *const member = dynamic_cast<const TStackImage *>(&image);
        if (!member) {
            mLines[0] = "Shift between images: " + shift;
            return;
        }
        // Those of a stack on disk come one by one, as copies outside of it.
        const int index = member->stack ? member->stack->IndexOf(member) : int(mLines.size());
        // A copy outside its stack takes the number of lines so far: 0 for the first, 1 for the
        // second. The lock has to cover both the count and the entry, or two images could get the
        // same number.
        mLines[index] = QString::asprintf("Shift between image #%d in stack and image: ", index) + shift;
    }
    void WriteAll() const
    {
        for (const auto &[index, line] : mLines)
            WriteToLog(line);
    }

private:
    // Guards mLines in Add. WriteAll takes no lock, so it may be called only after the operations
    // have ended.
    QMutex mMutex;
    // By the index in the stack, with 0 for a single image. The map sorts them, so images that
    // finish as 2, 0, 1 are still logged as 0, 1, 2.
    std::map<int, QString> mLines;
};

/// The two images that are compared.
struct TPair {
    TRef<TImage> first, second;

    explicit TPair(const TView &view) : first(view.ShownImage()), second(ImageBeside(view.ShownImage())) {}

    // The caller says whether the first may belong to a stack. The second is a single image, with
    // which each image of that stack is compared.
    void AddTo(TRecordForm &form, std::initializer_list<TCode> kindsOfFirst)
    {
        ImageChoice(form, "firstImage", "Choose Image 1", first, kindsOfFirst);
        ImageChoice(form, "secondImage", "Choose Image 2", second, {Code("imag")});
    }
};

/// Puts each shift where it is seen: dy rows below the middle in place of above it.
void TurnUpright(TImage &correlation)
{
    correlation.array.FlipRows();
    // Reversing an even number of rows moves the middle: of 256 rows, row 128 becomes 255 - 128 =
    // 127, hence the shift by one row. An odd number keeps it: of 5 rows, row 2 stays row 2.
    if (correlation.height % 2 == 0)
        correlation.Shift(0, -1);
}

void AskForCrossCorrelation(TView &view)
{
    TPair images(view);
    TRecordForm form("TImageCrossCorrelateDialog", "Image Cross Correlation", view.Widget());
    images.AddTo(form, {Code("imag"), Code("stkI")});
    if (!form.Run() || !IsChosen(images.second))
        return;

    // Shared, because the operation has to be copyable and a mutex is not. Every copy adds to the
    // lines that are written below.
    const auto shifts = std::make_shared<TMeasuredShifts>();
    // Captures the second image by itself, as naming images.second inside would copy the whole
    // pair.
    const auto operation = [=, second = images.second](TImage &image) {
        const auto correlation = CrossCorrelate(image, *second);
        if (!correlation)
            return;
        // Comes before the turn, which would reverse the sign of y in the log.
        shifts->Add(image, *second, *correlation);
        TurnUpright(*correlation);
        image = *correlation;
    };
    RunOn(*images.first, {"Correlation of ", "Cross-Correlation", operation, nullptr,
                          kWholeImage | kSectionAsImage, " with " + ShownName(*images.second)});
    shifts->WriteAll();
}

/// How far the second image was out of focus against the first.
struct TFocusDifference {
    float focus = 0, voltage = ReconstructionSetup().microscope.voltage;
    bool liveSearch = false; ///< has no operation

    // Gives back both fields, so that the caller can enable them by a switch of its own.
    std::array<QWidget *, 2> AddTo(TRecordForm &form)
    {
        QWidget *const fields[] = {form.Number("focus", "Focus shift (Ang.)", focus),
                                   form.Number("voltage", "Voltage (kV)", voltage, TRecordForm::kAboveZero)};
        form.Check("liveSearch", "Live Focus Search", liveSearch)->setEnabled(false);
        return {fields[0], fields[1]};
    }
    float Wavelength() const { return float(ElectronWavelength(double(voltage))); }
};

/// Compares what is selected of both images.
void AskForPhaseCorrelation(TView &view)
{
    TPair images(view);
    TFocusDifference difference;
    bool usesFocus = false;
    float cutoff = 0.667f;
    TRecordForm form("TPhaseCorrelateDialog", "Phase Correlate", view.Widget());
    images.AddTo(form, {Code("imag"), Code("stkI")});
    const auto *const uses =
        form.Check("useFocusShift", "Use Relative image Focus Shift /Electron Energy", usesFocus);
    // Both fields start disabled like the unchecked box, and follow it from then on.
    for (QWidget *const field : difference.AddTo(form)) {
        field->setEnabled(usesFocus);
        QObject::connect(uses, &QCheckBox::toggled, field, &QWidget::setEnabled);
    }
    form.Number("cutoff", "Frequency cut-off, fraction of max image frequency", cutoff, TRecordForm::kAboveZero);
    if (!form.Run() || !IsChosen(images.second))
        return;

    const QString name = ShownName(*images.second);
    // The second image is cut here to the selection in its own view; one without a view is taken
    // whole. The command cuts the first, as its options lack kWholeImage.
    const TRef<TImage> second = images.second->widget ? CopySelected(*images.second->widget, false) : images.second;
    if (!second)
        return;
    // Reckoned with the cut second image, since that is the one that the operation gets.
    const float frequency = CutoffOfFraction(cutoff, *images.first, *second);
    const auto shifts = std::make_shared<TMeasuredShifts>();
    const auto operation = [=](TImage &image) {
        const auto correlation = PhaseCorrelation(image, *second, frequency, difference.focus, difference.Wavelength());
        if (!correlation)
            return;
        shifts->Add(image, *second, *correlation);
        image = *correlation;
    };
    RunOn(*images.first, {"Phase Correlation of ", "Phase-Correlation", operation, nullptr, kSectionAsImage,
                          " with " + name});
    shifts->WriteAll();
}

void AskToAlignImages(TView &view)
{
    TPair images(view);
    TFocusDifference difference;
    int method = kCrossCorrelation;
    float fraction = 0.24f;
    TRecordForm form("TAlignImagesDialog", "Align Two Images", view.Widget());
    images.AddTo(form, {Code("imag")});
    const auto *const methods = form.Options("Alignment Method",
                                             {{"crossCorrelation", "Cross Correlation", kCrossCorrelation},
                                              {"phaseCorrelation", "Phase Correlation", kPhaseCorrelation}},
                                             method);
    std::vector<QWidget *> ofPhases{
        form.Number("cutoff", "Frequency cut-off, fraction of max image frequency", fraction, TRecordForm::kAboveZero)};
    for (QWidget *const field : difference.AddTo(form))
        ofPhases.push_back(field);
    for (QWidget *const field : ofPhases) {
        field->setEnabled(method == kPhaseCorrelation);
        // The button is found by the value of its option, which serves as its id in the group.
        QObject::connect(methods->button(kPhaseCorrelation), &QAbstractButton::toggled, field, &QWidget::setEnabled);
    }
    if (!form.Run() || !IsChosen(images.second))
        return;

    const TWaitCursor waiting;
    const float cutoff = CutoffOfFraction(fraction, *images.first, *images.second);
    // Has to exist before the alignment starts, to gather what that reports. After a failure no
    // shift goes to the log.
    const TMessageCollector failures; // shown at the end
    const DPoint shift =
        AlignTwoImages(*images.first, *images.second, {method, cutoff, difference.focus, difference.Wavelength()});
    if (!failures.IsEmpty())
        return;
    PrintToLog(QString("Image Shift dx = %1, dy = %2").arg(ShiftText(shift.x), ShiftText(shift.y)));
}

} // namespace

TCommandTable CorrelationCommands()
{
    // Autocorrelation needs no second image, so its row holds the operation itself in place of a
    // function that asks.
    static const TCommand rows[] = {
        {"doAutoCorrelate", Code("acrl"), kRealValues | kNoSection,
         TImageCommand{"AutoCorrelation Function of ", "Auto-Correlation", AutoCorrelate, nullptr,
                       kSectionAsImage | kShownImageOnDisk},
         kRealValues},
        {"doCrossCorrelate", Code("ccrl"), kRealValues | kNoSection, AskForCrossCorrelation},
        {"doPhaseCorrelate", Code("PCor"), kRealValues | kNoSection, AskForPhaseCorrelation},
        {"doAlignTwoImages", Code("al2I"), kRealValues | kPlain, AskToAlignImages},
        {"doConvolution", Code("Conv"), kRealValues | kNoSection, AskForConvolution<kForward>},
        {"doDeConvolution", Code("DCnv"), kRealValues | kNoSection, AskForConvolution<kBack>},
    };
    return rows;
}
