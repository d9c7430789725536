#include "core/host.h"
#include "core/job.h"
#include "core/memory.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/commandtables.h"
#include "frame/named.h"
#include "frame/recordform.h"
#include "reconstruction/alignedimageswindow.h"
#include "reconstruction/correlation.h"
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
        if (mInput->Check())
            QDialog::accept();
    }

private:
    TRecordForm mForm{this};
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
    mInput = std::make_unique<TSeriesInput>(setup, mForm, kAlignmentDialog);
}

/// In Å, since the cut-off is in 1/Å. False, after a message, when the image doesn't go with
/// the first one.
bool FitsSeries(TImage &image, const TImage &first, float sampling)
{
    if (!image.InRealSpace() || image.width != first.width || image.height != first.height
        || image.isComplex != first.isComplex) {
        ShowMessage(image.InRealSpace() ? QString("The image %1 has another size or type than the first one").arg(image.name)
                                    : QString("The image %1 is a transform").arg(image.name));
        return false;
    }
    const DPoint own = SamplingInAngstrom(image).value_or(DPoint(sampling, sampling));
    image.SetCalibration(own.x, own.y, kAngstrom);
    return true;
}

/// Runs step(i) for all images; false when one fails or the user stops it.
template<typename TStep>
bool ForSeries(int count, const QString &title, TStep step)
{
    const auto progress = NewLateProgressReporter(title);
    for (int i = 0; i < count; ++i) {
        ProcessEventsIfDue();
        if (StopFlag || progress->Report(float(i) / float(count))) {
            StopFlag = false;
            PrintToLog("Canceled");
            return false;
        }
        if (!step(i))
            return false;
    }
    return true;
}

void AlignImageSeries(const TReconstructionSetup &setup)
{
    const TJobGuard job;
    if (!job)
        return;
    const int count = CountSeriesImages(setup);
    PrintToLog("Allocating Images");
    ExpectMemory(quint64(count) * quint64(setup.imageWidth) * quint64(setup.imageHeight) * sizeof(float));
    std::vector<TRef<TImage>> images;
    const auto read = [&](int i) {
        PrintToLog(QString("Reading image #%1").arg(i + 1));
        TMessageCollector reasons;
        const TRef<TImage> image = ReadNextSeriesImage(setup, i);
        if (!image) {
            const QString text = "Canceled. Could not open file " + SeriesImageName(setup, i);
            ShowMessage((QStringList(text) + reasons.Take()).join('\n'));
            return false;
        }
        images.push_back(image);
        return FitsSeries(*image, *images[0], setup.sampling);
    };
    if (!ForSeries(count, "Reading Images", read))
        return;

    PrintToLog("Aligning Images");
    TSeriesAligner aligner({setup.alignmentMethod, setup.phaseCorrelationCutoff}, nullptr, setup.integerPixelShifts);
    std::vector<DPoint> shifts;
    const auto align = [&](int i) {
        shifts.push_back(aligner.Align(*images[size_t(i)]));
        return true;
    };
    if (!ForSeries(count, "Aligning Images", align))
        return;
    if (setup.exportImageShifts)
        SaveShifts(setup, shifts);
    PrintToLog("Finished");
    auto *const window = new TAlignedImagesWindow(setup, std::move(images));
    if (setup.saveAlignedImages)
        window->saveImages();
}

void AskToAlignSeries()
{
    if (!TJobGuard::MayStart())
        return;
    TReconstructionSetup setup;
    setup.phaseCorrelationCutoff = TwoDigits(setup.phaseCorrelationCutoff);
    TAlignImageSeriesDialog dialog(setup);
    if (RunDialog(dialog))
        AlignImageSeries(setup);
}

// --- a stack

void AskToAlignStack(TView &view)
{
    const auto *const image = dynamic_cast<TStackImage *>(view.ShownImage());
    if (!image || !image->stack || !TJobGuard::MayStart())
        return;
    const TRef<TImageStack> stack(image->stack);
    TReconstructionSetup setup = ReconstructionSetup();
    setup.alignmentMethod = kPhaseCorrelation;
    setup.phaseCorrelationCutoff = TwoDigits(setup.phaseCorrelationCutoff);
    const std::optional<DPoint> sampling = SamplingInAngstrom(*image);

    TRecordForm form("TRunAlignImageStackDialog", "Align Image Stack", view.Widget());
    form.Options("Alignment Options",
                 {{"crossCorrelation", "Align by Cross Correlation", kCrossCorrelation},
                  {"phaseCorrelation", "Align by Phase Correlation", kPhaseCorrelation}},
                 setup.alignmentMethod, 1);
    form.Number("cutoff", sampling ? "Frequency Cutoff [1/Å]" : "Frequency Cutoff [of range]",
                setup.phaseCorrelationCutoff, TRecordForm::kAboveZero);
    auto *const samplingShown = Named(new QLineEdit(sampling ? QString::number(sampling->x) : "-"), "sampling");
    samplingShown->setEnabled(false);
    form.Row("Image Sampling [Å/px]", samplingShown);
    QCheckBox *const useFocus = form.Check("useFocusShift", "Optional Focus Shift / Voltage", setup.useFocusShift);
    for (QLineEdit *const edit :
         {form.Number("focusShift", "Estimated shift per image [Å]", setup.microscope.focusStep),
          form.Number("voltage", "Voltage [kV]", setup.microscope.voltage, TRecordForm::kAboveZero)}) {
        edit->setEnabled(setup.useFocusShift);
        QObject::connect(useFocus, &QCheckBox::toggled, edit, &QWidget::setEnabled);
    }
    if (!form.Run())
        return;
    AlignStack(*stack, setup.alignmentMethod, setup.phaseCorrelationCutoff,
               setup.useFocusShift ? setup.microscope.focusStep : 0, setup.microscope.voltage);
    WriteToLog("Idle\n");
}

} // namespace

TCommandTable SeriesCommands()
{
    static const TCommand rows[] = {
        {"doCommandAlignImageSeries", Code("algn"), 0, AskToAlignSeries},
        {"doAlignStack", Code("AlnS"), kStack, AskToAlignStack},
    };
    return rows;
}
