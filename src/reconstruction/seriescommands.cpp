/*
 * Offers two commands, one that aligns a series of image files and one that aligns the stack shown
 * in a view. For files, a dialog fills a local set-up, then all images are read, calibrated and
 * aligned in turn, and a window takes them over. For a stack, a form collects the settings and
 * AlignStack does the work. Both ask TJobGuard::MayStart before they show anything, and the table
 * at the end ties them to their command names.
 */
#include "core/host.h"
#include "core/job.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/commandtables.h"
#include "frame/controls.h"
#include "frame/recordform.h"
#include "reconstruction/alignedimageswindow.h"
#include "reconstruction/alignment.h"
#include "reconstruction/series.h"
#include "reconstruction/seriesinput.h"
#include "reconstruction/stackalignment.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

// --- a series of files

const TSeriesDialog kAlignmentDialog{"Open Image File", "numberOfImages", "numberIncrement", false};

class TAlignImageSeriesDialog : public QDialog {
public:
    explicit TAlignImageSeriesDialog(TReconstructionSetup &setup);

protected:
    void accept() override
    {
        // A failed check leaves the dialog open with what has been entered.
        if (mInput->Check())
            QDialog::accept();
    }

private:
    TRecordForm mForm{this};
    // Made from mForm, and declared after it so that it is destroyed first.
    std::unique_ptr<TSeriesInput> mInput;
};

TAlignImageSeriesDialog::TAlignImageSeriesDialog(TReconstructionSetup &setup)
{
    setObjectName("TAlignImageSeriesDialog");
    setWindowTitle("Align Image Series");
    mForm.Row(Named(new QPushButton("Select First Image..."), "selectImage"));
    mForm.Row("File Name", Named(new QLabel, "fileName"));
    mForm.Text("baseName", "Base Name", setup.baseName);
    mForm.Number("numberOfImages", "# of Images", setup.numImages, 1, kMostSeriesImages);
    mForm.Number("numberIncrement", "Image number increment", setup.increment, 1, kMostSeriesImages);
    mForm.Row(Named(new QPushButton("Check Image Series..."), "checkImageSeries"));
    mForm.Options("Alignment method",
                  {{"alignCrossCorrelation", "Cross Correlation", kCrossCorrelation},
                   {"alignPhaseCorrelation", "Phase Correlation", kPhaseCorrelation}},
                  setup.alignmentMethod);
    mForm.Number("phaseCorrelationCutoff", "Cut-off [1/Å]", setup.phaseCorrelationCutoff, TRecordForm::kAboveZero);
    mForm.Check("saveAlignedImages", "Auto Save Aligned / Filtered Images", setup.saveAlignedImages);
    mForm.Check("exportImageShifts", "Export Image Shifts", setup.exportImageShifts);
    mForm.Buttons("Align");
    // Comes last, when the rows exist. kAlignmentDialog refers to "numberOfImages" and
    // "numberIncrement" by name, so a row renamed above must be renamed there too.
    mInput = std::make_unique<TSeriesInput>(setup, mForm, kAlignmentDialog);
}

/// The shift of each image, which then lies on the first one; none when the user stops it.
std::vector<DPoint> AlignAll(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup)
{
    // Align gets a single image per call, so one aligner has to see the whole series, in order,
    // for the shifts to refer to the first image.
    TSeriesAligner aligner({setup.alignmentMethod, setup.phaseCorrelationCutoff}, setup.integerPixelShifts);
    const auto progress = NewLateProgressReporter("Aligning Images");
    std::vector<DPoint> shifts;
    for (const TRef<TImage> &image : images) {
        ProcessEventsIfDue();
        // The share that is done: before the sixth of 20 images, 5 / 20 = 0.25. A stop drops the
        // shifts found so far, and the caller takes the empty result as the sign to end.
        if (progress->Report(float(shifts.size()) / float(images.size()))) {
            PrintToLog("Canceled");
            return {};
        }
        shifts.push_back(aligner.Align(*image));
    }
    return shifts;
}

void AlignImageSeries(const TReconstructionSetup &setup)
{
    // Held until the function returns, thus also while the window is made and the images are
    // saved. MayStart was asked before the dialog opened, so the answer is checked again here.
    const TJobGuard job;
    if (!job)
        return;
    PrintToLog("Allocating Images");
    std::vector<TRef<TImage>> images = ReadWholeSeries(setup, {"Reading image #%1"});
    if (images.empty())
        return;
    if (!images[0]->InRealSpace())
        return ShowMessage(QString("The image %1 is a transform").arg(images[0]->name));
    // In Å, since the cut-off is in 1/Å.
    for (const TRef<TImage> &image : images) {
        // The image's own sampling goes first. Without one, that of the set-up serves for both
        // axes: 0.5 gives 0.5 Å across and down.
        const DPoint own = SamplingInAngstrom(*image).value_or(DPoint(setup.sampling, setup.sampling));
        image->SetCalibration(own.x, own.y, kAngstrom);
    }
    PrintToLog("Aligning Images");
    const std::vector<DPoint> shifts = AlignAll(images, setup);
    // There is at least one image here, so no shifts means that the user stopped. Nothing is
    // exported or shown then.
    if (shifts.empty())
        return;
    if (setup.exportImageShifts)
        SaveShifts(setup, shifts);
    PrintToLog("Finished");
    // No shifts are handed over, since the images themselves were moved during the alignment. The
    // vector is empty after this.
    auto *const window = new TAlignedImagesWindow(setup, std::move(images));
    if (setup.saveAlignedImages)
        window->saveImages();
}

void AskToAlignSeries()
{
    if (!TJobGuard::MayStart())
        return;
    TReconstructionSetup setup;
    // Rounded before the dialog is built, so that the field starts with the same value that the
    // alignment uses if nobody edits it.
    setup.phaseCorrelationCutoff = TwoDigits(setup.phaseCorrelationCutoff);
    TAlignImageSeriesDialog dialog(setup);
    if (RunDialog(dialog))
        AlignImageSeries(setup);
}

// --- a stack

void AskToAlignStack(TView &view)
{
    // The reference keeps the stack alive while the form is open and the alignment runs. An image
    // that belongs to no stack ends the command without a message.
    const TRef<TImageStack> stack(StackOf(*view.ShownImage()));
    if (!stack || !TJobGuard::MayStart())
        return;
    // A copy of the current set-up, so the changes below stay within this command. The method
    // starts as phase correlation, whatever was used last.
    TReconstructionSetup setup = ReconstructionSetup();
    setup.alignmentMethod = kPhaseCorrelation;
    const std::optional<DPoint> sampling = SamplingInAngstrom(*view.ShownImage());
    if (!sampling) // that of the last series is in 1/Å
        setup.phaseCorrelationCutoff = TReconstructionValues().phaseCorrelationCutoff;
    setup.phaseCorrelationCutoff = TwoDigits(setup.phaseCorrelationCutoff);

    TRecordForm form("TRunAlignImageStackDialog", "Align Image Stack", view.Widget());
    form.Options("Alignment Options",
                 {{"crossCorrelation", "Align by Cross Correlation", kCrossCorrelation},
                  {"phaseCorrelation", "Align by Phase Correlation", kPhaseCorrelation}},
                 setup.alignmentMethod, 1);
    form.Number("cutoff", sampling ? "Frequency Cutoff [1/Å]" : "Frequency Cutoff [of range]",
                setup.phaseCorrelationCutoff, TRecordForm::kAboveZero);
    // For information only: it shows the sampling along x, or "-" when there is none in Å.
    auto *const samplingShown = Named(new QLineEdit(sampling ? QString::number(sampling->x) : "-"), "sampling");
    samplingShown->setEnabled(false);
    form.Row("Image Sampling [Å/px]", samplingShown);
    QCheckBox *const useFocus = form.Check("useFocusShift", "Optional Focus Shift / Voltage", setup.useFocusShift);
    for (QLineEdit *const edit :
         {form.Number("focusShift", "Estimated shift per image [Å]", setup.microscope.focusStep),
          form.Number("voltage", "Voltage [kV]", setup.microscope.voltage, TRecordForm::kAboveZero)}) {
        // The signal comes only when the box changes, so the state at the start must be set as
        // well.
        edit->setEnabled(setup.useFocusShift);
        QObject::connect(useFocus, &QCheckBox::toggled, edit, &QWidget::setEnabled);
    }
    if (!form.Run())
        return;
    // Without the focus option the step is passed as 0, whatever the disabled field holds. The
    // voltage is passed either way.
    AlignStack(*stack, setup.alignmentMethod, setup.phaseCorrelationCutoff,
               setup.useFocusShift ? setup.microscope.focusStep : 0, setup.microscope.voltage);
    WriteToLog("Idle\n");
}

} // namespace

TCommandTable SeriesCommands()
{
    // Static, so that the rows are built once and outlast the call.
    static const TCommand rows[] = {
        {"doCommandAlignImageSeries", Code("algn"), 0, AskToAlignSeries},
        {"doAlignStack", Code("AlnS"), kStack, AskToAlignStack},
    };
    return rows;
}
