/*
 * Shows the form for a focal series and writes what the user enters straight into the set-up it
 * was given. The constructor resets that set-up, builds the rows from its fields and then hands
 * the finished form to the series input. Both ways on, to the customizing dialog and to the
 * reconstruction, first pass the check of the series input.
 */
#include "reconstruction/tieseriesdialog.h"

#include "core/host.h"
#include "documents/reconstructionsetup.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/recordform.h"
#include "reconstruction/customizedialog.h"
#include "reconstruction/seriesinput.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>

namespace {

// Keeps a reference to the set-up, which must outlive the dialog. The series input is given the
// form and is declared after it, so it is destroyed first.
class TRunTIESeriesDialog : public QDialog {
public:
    explicit TRunTIESeriesDialog(TReconstructionSetup &setup);
    void accept() override;

private:
    void AddSeries();
    void AddPreparation();
    void AddFilter(const char *name, const char *valueName, const QString &text, bool &isOn, float &cutoff);
    void Customize();

    TReconstructionSetup &mSetup;
    TRecordForm mForm{this};
    std::unique_ptr<TSeriesInput> mSeries;
};

TRunTIESeriesDialog::TRunTIESeriesDialog(TReconstructionSetup &setup) : mSetup(setup)
{
    setObjectName("TRunTIESeriesDialog");
    setWindowTitle("Transport of Intensity ExitWave Reconstruction");
    // Must come before the rows, which start with the values that the set-up has then.
    setup.Reset();
    AddSeries();
    AddPreparation();
    mForm.Buttons("Reconstruct");
    mSeries = std::make_unique<TSeriesInput>(setup, mForm);
}

void TRunTIESeriesDialog::AddSeries()
{
    TShownMicroscope &microscope = mSetup.microscope;
    mForm.Row(Named(new QPushButton("Select Input Source for the Reconstruction..."), "selectImage"));
    mForm.Row("or Select a displayed Image Stack", Named(new QComboBox, "selectDisplayedImageStack"));
    mForm.Text("baseName", "Base Name", mSetup.baseName);
    mForm.Row("File Name", Named(new QLabel("-"), "fileName"));
    // The step may be negative, for a series that runs the other way. A step of 0 passes this
    // range, but ReconstructPhase turns it down with a message.
    mForm.Number("focusStep", "Image Focus step [Å]", microscope.focusStep, -1e7, 1e7);
    mForm.Number("numImages", "# Images in Series", mSetup.numImages, 1, kMostSeriesImages);
    mForm.Row(new QLabel("The phase comes from the first three images."));
    mForm.Number("increment", "Image Number Increment", mSetup.increment, 1, kMostSeriesImages);
    mForm.Number("sampling", "Sampling [Å/px]", mSetup.sampling, TRecordForm::kAboveZero);
    mForm.Number("voltage", "Microscope Voltage [kV]", microscope.voltage, TRecordForm::kAboveZero);
    auto *const customize = Named(new QPushButton("Customize Reconstruction..."), "customizeReconstruction");
    // With the dialog as its context the connection ends with it, so the captured pointer can't
    // outlast it.
    connect(customize, &QPushButton::clicked, this, [this] { RunForUser([this] { Customize(); }); });
    mForm.Row(customize);
}

// The switch and its cut-off are taken by reference, as the form works on them after this returns:
// they must be fields of the set-up, not local copies.
void TRunTIESeriesDialog::AddFilter(const char *name, const char *valueName, const QString &text, bool &isOn,
                                    float &cutoff)
{
    mForm.Check(name, text, isOn);
    mForm.Number(valueName, "Cut-off [1/Å]", cutoff, TRecordForm::kAboveZero);
}

void TRunTIESeriesDialog::AddPreparation()
{
    // This wins over the group for alignment below: ReconstructPhase aligns nothing when the
    // images are simulated, even with that group switched on.
    mForm.Check("imagesAreSimulated", "Simulated Images (no alignment/noise processing", mSetup.imagesAreSimulated);
    mForm.Group("preAlignmentProcessing", "Pre-Alignment Image Processing / Noise Filtering",
                mSetup.preAlignmentProcessing, 0);
    mForm.Check("wienerFilter", "Wiener Filter", mSetup.wienerFilter);
    AddFilter("lowFrequencyFilter", "lowFrequencyFilterValue", "Low Frequency Filter", mSetup.lowFrequencyFilter,
              mSetup.lowFrequencyFilterValue);
    AddFilter("highFrequencyFilter", "highFrequencyFilterValue", "High Frequency Limit", mSetup.highFrequencyFilter,
              mSetup.highFrequencyFilterValue);
    mForm.Group("alignImages", "Align Images", mSetup.alignImages, 1);
    // The numbers are those of TAlignmentMethod and are stored as they are, so both lists must
    // stay the same.
    mForm.Options("Alignment method",
                  {{"alignCrossCorrelation", "Cross Correlation", 0}, {"alignPhaseCorrelation", "Phase Correlation", 1}},
                  mSetup.alignmentMethod);
    // Rounds the value in the set-up itself, before the row takes it, so that the number shown is
    // also the one used.
    mSetup.phaseCorrelationCutoff = TwoDigits(mSetup.phaseCorrelationCutoff);
    mForm.Number("phaseCorrelationCutoff", "Cut-off [1/Å]", mSetup.phaseCorrelationCutoff, TRecordForm::kAboveZero);
    mForm.Check("showAlignedImages", "Display Aligned Images", mSetup.showAlignedImages);
}

// The other dialog works on the same set-up, so the entries have to pass the check first. It may
// change them, which is why the series is shown anew afterwards.
void TRunTIESeriesDialog::Customize()
{
    if (!mSeries->Check())
        return;
    CustomizeReconstruction(mSetup, this);
    mSeries->ShowSeries();
}

void TRunTIESeriesDialog::accept()
{
    // Returning without the call of QDialog::accept keeps the dialog open, so that the user can
    // correct the entry.
    if (!mSeries->Check())
        return;
    // The form sets the voltage as a bare number. Passing it through SetHighVoltage brings along
    // what is derived from it, such as the wavelength.
    mSetup.microscope.SetHighVoltage(mSetup.microscope.voltage);
    QDialog::accept();
}

} // namespace

bool ChooseTIESeries(TReconstructionSetup &setup)
{
    TRunTIESeriesDialog dialog(setup);
    return RunDialog(dialog);
}
