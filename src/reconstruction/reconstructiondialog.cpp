/*
 * Builds and runs the dialogs for the exit wave and for the potential. A common base class offers
 * the groups of controls, which the two constructors call in the order in which they shall appear.
 * The form ties its controls to fields of the caller's set-up, so the dialogs change that set-up
 * directly. Finish() has to end each constructor, because it makes the series input that the
 * checks and the customizing rely on. On acceptance the series is checked, then the derived class
 * settles what follows from the choices, and then the microscope is kept as the default.
 */
#include "reconstruction/reconstructiondialog.h"

#include "core/host.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/recordform.h"
#include "reconstruction/customizedialog.h"
#include "reconstruction/seriesinput.h"
#include "reconstruction/shifts.h"

#include <QComboBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>
#include <utility>

namespace {

constexpr double kAboveZero = TRecordForm::kAboveZero;

/// What both dialogs have.
class TReconstructionDialog : public QDialog {
public:
    // The set-up is reset before any control is made, so the fields begin with what is left after
    // that. It is held by reference and must outlive the dialog.
    TReconstructionDialog(TReconstructionSetup &setup, const char *name, const QString &title)
        : mSetup(setup), mForm(this)
    {
        setObjectName(name);
        setWindowTitle(title);
        setup.Reset();
    }

protected:
    void accept() override;
    virtual bool HasGoodSeries() { return mInput->Check(); } ///< or tells what is wrong
    virtual void TakeChoices() = 0; ///< what follows from those in the form

    void AddSeries();
    void AddAlignment();
    void AddMicroscope();
    void AddNoiseFilters();
    void AddFilter(const char *name, const QString &text, bool &isOn, float &cutoff);
    void Finish(const QString &accept);
    QPushButton *AddButton(const char *name, const QString &text, const std::function<void()> &action);

    TReconstructionSetup &mSetup;
    TRecordForm mForm;
    // Null until Finish() has run.
    std::unique_ptr<TSeriesInput> mInput;

private:
    void Customize();
    void TakeMicroscope(const MicroscopeEntry &entry);
};

// With an empty action the button does nothing by itself, and its click is to be connected later
// by way of its name.
QPushButton *TReconstructionDialog::AddButton(const char *name, const QString &text,
                                              const std::function<void()> &action)
{
    QPushButton *const button = Button(text, name, action);
    mForm.Row(button);
    return button;
}

void TReconstructionDialog::AddSeries()
{
    // Several controls here have a name but no tie to the set-up, as the file name, the starting
    // and ending number and the list of stacks. Whoever fills or reads them looks them up by name,
    // so the names must stay as they are.
    mForm.Group("series", "Image Series", 0);
    AddButton("selectImage", "Select Starting File for the Reconstruction...", {});
    auto *const stacks = Named(new QComboBox, "selectDisplayedImageStack");
    auto *const stackLabel = new QLabel("or Select a displayed Image Stack");
    stackLabel->setBuddy(stacks);
    mForm.Row(stackLabel);
    mForm.Row(stacks);
    mForm.Row("File Name", Named(new QLabel, "fileName"));
    mForm.Text("baseName", "Base Name", mSetup.baseName);
    mForm.Row("Starting Number", Named(new QLineEdit, "startingNumber"));
    mForm.Row("Ending Number", Named(new QLineEdit, "endingNumber"));
    mForm.Number("numImages", "# Images in Series", mSetup.numImages, 1, kMostSeriesImages);
    mForm.Number("increment", "Image Number Increment", mSetup.increment, 1, kMostSeriesImages);
    mForm.Number("sampling", "Image Sampling [Å/px]", mSetup.sampling, kAboveZero, 1e4);
    // Focus and step may be negative or zero, so a series can run in either direction. The
    // sampling, in contrast, must be above zero.
    mForm.Number("startingFocus", "First Focus [Å]", mSetup.microscope.startFocus, -1e7, 1e7);
    mForm.Number("focusStep", "Focus Step [Å]", mSetup.microscope.focusStep, -1e6, 1e6);
    // The action needs the series input, which doesn't exist yet. That does no harm, as nobody can
    // click before the constructor has ended.
    AddButton("customizeReconstruction", "Customize Reconstruction...", [this] { Customize(); });
}

void TReconstructionDialog::AddAlignment()
{
    // The group itself carries the tick for alignImages, unlike the plain groups that have a title
    // and nothing to switch.
    mForm.Group("alignImages", "Align Images", mSetup.alignImages, 1);
    mForm.Options("Alignment method",
                  {{"alignPhaseCorrelation", "Phase Correlation", kPhaseCorrelation},
                   {"alignCrossCorrelation", "Cross Correlation", kCrossCorrelation}},
                  mSetup.alignmentMethod, 1);
    // Changed in the set-up itself before the field is made, so that the field and the set-up
    // begin with the same number.
    mSetup.phaseCorrelationCutoff = TwoDigits(mSetup.phaseCorrelationCutoff);
    mForm.Number("phaseCorrelationCutoff", "Cut-off [1/Å]", mSetup.phaseCorrelationCutoff, kAboveZero, 1e4);
}

void TReconstructionDialog::AddMicroscope()
{
    mForm.Group("microscopeParameters", "Microscope Parameters", 1);
    // A reference, so that the fields below are tied to the set-up and not to a copy.
    TShownMicroscope &microscope = mSetup.microscope;
    mForm.Number("voltage", "Voltage [kV]", microscope.voltage, kAboveZero, 1e5);
    mForm.Number("cs", "Cs [mm]", microscope.cs, -1e4, 1e4);
    mForm.Number("focusSpread", "Focus Spread [Å]", microscope.focusSpread, 0, 1e5);
    mForm.Number("divergence", "Divergence [mrad]", microscope.convergence, 0, 1e3);
    mForm.Number("cs5", "Cs5 [mm]", microscope.cs5, -1e6, 1e6);
    mForm.Number("aperture", "Lens Aperture [1/Å]", microscope.aperture, kAboveZero, 1e4);

    // Entries are told apart by their places: names may be equal.
    auto *const choice = Named(new QComboBox, "selectMicroscope");
    choice->addItem(QString("Default (%1)").arg(DefaultMicroscope.name));
    // The separator takes place 1, so entry i of the list stands at place i + 2: the third entry,
    // with index 2, is found at place 4. The handler below subtracts the 2 again and ignores place
    // 1.
    choice->insertSeparator(1);
    // Upper and lower case make no difference when the name of the present microscope is looked
    // up.
    const auto isNamed = [&microscope](const QString &name) {
        return name.compare(microscope.name, Qt::CaseInsensitive) == 0;
    };
    for (const MicroscopeEntry &entry : MicroscopeList) {
        choice->addItem(entry.name);
        // Chooses the first entry with the name of the present microscope. Place 0 means that none
        // has been found yet; it also remains when the default has that name or no entry has it.
        if (choice->currentIndex() == 0 && !isNamed(DefaultMicroscope.name) && isNamed(entry.name))
            choice->setCurrentIndex(choice->count() - 1);
    }
    mForm.Row(new QLabel("Change (if Desired) to a Pre-Defined Microscope"));
    mForm.Row(choice);
    // Connected after the choice above has been set, so that opening the dialog doesn't overwrite
    // the values of the set-up with those of the entry.
    connect(choice, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int index) {
        if (index != 1)
            TakeMicroscope(index ? MicroscopeList[size_t(index - 2)] : DefaultMicroscopeEntry());
    });
}

void TReconstructionDialog::TakeMicroscope(const MicroscopeEntry &entry)
{
    // The names must be those that AddMicroscope() gave to the fields, as the result of the search
    // is used without a test. Coma and astigmatism are not in the list and keep their values.
    const std::pair<const char *, float> values[] = {
        {"voltage", entry.voltage},         {"cs", entry.cs},   {"focusSpread", entry.focusSpread},
        {"divergence", entry.divergence}, {"cs5", entry.cs5}, {"aperture", entry.aperture}};
    // Changes the text of the fields, where the user sees the values and can still edit them.
    // Seven digits hide the noise of the conversion to double: 0.1f appears as 0.1 and not as
    // 0.100000001.
    for (const auto &[name, value] : values)
        findChild<QLineEdit *>(name)->setText(QString::number(double(value), 'g', 7));
}

// The field for the cut-off is named after the tick box, with "Value" added: lowFrequencyFilter
// gets lowFrequencyFilterValue. Both dialogs use the same names.
void TReconstructionDialog::AddFilter(const char *name, const QString &text, bool &isOn, float &cutoff)
{
    mForm.Check(name, text, isOn);
    mForm.Number((QByteArray(name) + "Value").constData(), "Cut-off [1/Å]", cutoff, kAboveZero, 1e4);
}

void TReconstructionDialog::AddNoiseFilters()
{
    mForm.Check("wienerFilter", "Wiener Filter", mSetup.wienerFilter);
    AddFilter("lowFrequencyFilter", "Low Frequency Filter", mSetup.lowFrequencyFilter,
              mSetup.lowFrequencyFilterValue);
    AddFilter("highFrequencyFilter", "High Frequency Limit", mSetup.highFrequencyFilter,
              mSetup.highFrequencyFilterValue);
}

// To be called after the groups have been added, since the series input is given the form with the
// controls in it.
void TReconstructionDialog::Finish(const QString &accept)
{
    mForm.Buttons(accept);
    mInput = std::make_unique<TSeriesInput>(mSetup, mForm);
}

// Customizing needs a series that passes the check. Afterwards the series is shown anew whatever
// the answer was, because the set-up may have changed.
void TReconstructionDialog::Customize()
{
    if (!mInput->Check())
        return;
    CustomizeReconstruction(mSetup, this);
    mInput->ShowSeries();
}

// Leaves the dialog open when the series is not good. The order matters: TakeChoices() may still
// change the microscope, and the default must get the result of that.
void TReconstructionDialog::accept()
{
    if (!HasGoodSeries())
        return;
    TakeChoices();
    // The form has put the number straight into the field; here it also goes through the setter,
    // before the microscope is converted and kept.
    mSetup.microscope.SetHighVoltage(mSetup.microscope.voltage);
    KeepDefaultMicroscope(mSetup.microscope.InAngstrom());
    QDialog::accept();
}

// --- for the exit wave

class TRunGSReconstructionDialog : public TReconstructionDialog {
public:
    explicit TRunGSReconstructionDialog(TReconstructionSetup &setup);

private:
    bool HasGoodSeries() override;
    void TakeChoices() override;
    void AddStartWave();
    void ChooseStartWave();
    void CheckStartWave();
    void AddAberrations();

    // An int, as the form's options work with numbers; TakeChoices() turns it back into a bool.
    int mShowsAverage2D;
    bool mStartsFromWave = false; ///< ticked; the choice of a series clears the set-up
    // Null while none is chosen, and after one has been refused or no longer fits the series.
    TRef<TImage> mStartWave;
    QGroupBox *mStartGroup;
    // Made before the body of the constructor runs, so AddStartWave() can put it in the form.
    QLabel *mStartName = Named(new QLabel("-"), "exitWaveFileName");
};

TRunGSReconstructionDialog::TRunGSReconstructionDialog(TReconstructionSetup &setup)
    : TReconstructionDialog(setup, "TRunGSReconstructionDialog", "Gerchberg-Saxton Through Focus Reconstruction")
{
    AddSeries();
    mForm.Group("cycles", "Reconstruction", 0);
    mForm.Number("iterationsPerCycle", "# Iterations/Cycle", setup.iterationsPerCycle, 1, 10000);
    mForm.Number("numCycles", "Max # Cycles", setup.numCycles, 1, 10000);
    mForm.Number("changeInFitLimit", "Stop when change in fit is les than [%]", setup.changeInFitLimit, 0, 100);
    AddStartWave();

    AddMicroscope();
    AddAberrations();
    AddAlignment();
    mForm.Check("showAlignedImages", "Show Aligned Images", setup.showAlignedImages);
    mForm.Check("saveAlignedImages", "Auto Save Aligned / Filtered Images", setup.saveAlignedImages);
    mForm.Check("exportImageShifts", "Export Image Shifts", setup.exportImageShifts);
    mForm.Check("integerPixelShifts", "No sub-pixel Image Shifts", setup.integerPixelShifts);

    mForm.Group("options", "Options", 2);
    mForm.Check("imagesAreSimulated", "Simulated Images (no alignment/noise processing", setup.imagesAreSimulated);
    mForm.Check("searchForOptimumFocii", "Search for Optimum Focii / Focus Steps", setup.searchForOptimumFocii);
    mForm.Check("liveUpdateOfReconstruction", "Show live update of reconstructed wave functions",
                setup.liveUpdateOfReconstruction);
    mForm.Check("showImagePlaneWaveFunctions", "On completion show image/wavefunction amplitudes",
                setup.showImagePlaneWaveFunctions);
    mForm.Check("fadeToMean", "Fade Images to Mean", setup.fadeToMean);
    mForm.Number("fadeWidth", "Border Width [px]", setup.fadeWidth, 0, 1e6);
    mForm.Group("preAlignmentProcessing", "Pre-Alignment Image Processing / Noise Filtering", 2);
    AddNoiseFilters();
    mForm.Group("subtractBackground", "Subtract Uniform Background", setup.subtractBackground, 2);
    mForm.Number("backgroundValue", "Bacground Value", setup.backgroundValue, 0);
    mForm.Group("postProcessing", "Post Reconstruction Filtering", 2);
    mForm.Check("showAverageCTF", "Show Average <CTF> Damping", setup.showAverageCTF);
    // Copied before the options are built, since they are tied to this member and not to the
    // set-up.
    mShowsAverage2D = setup.showAverage2DCTF;
    mForm.Options("", {{"showAverage1DCTF", "1D Damping", false}, {"showAverage2DCTF", "2D Damping", true}},
                  mShowsAverage2D);
    AddFilter("postLowFrequencyFilter", "Low Frequency Filter", setup.postLowFrequencyFilter,
              setup.postLowFrequencyFilterValue);
    mForm.Check("applyCTFDamping", "Apply <CTF> Frequency Damping as Point Spread Function", setup.applyCTFDamping);
    Finish("Run");

    // Connected after Finish(), because Qt calls slots in the order of their connection: what the
    // series input has connected to the same signals runs first, and the check then sees the new
    // series. The signal activated also comes when the user picks the same stack again.
    connect(findChild<QPushButton *>("selectImage"), &QPushButton::clicked, this, [this] { CheckStartWave(); });
    connect(findChild<QComboBox *>("selectDisplayedImageStack"), qOverload<int>(&QComboBox::activated), this,
            [this] { CheckStartWave(); });
}

// The rows hold references, so each pair of fields is tied to the size and angle in the set-up
// itself.
void TRunGSReconstructionDialog::AddAberrations()
{
    TShownMicroscope &microscope = mSetup.microscope;
    const struct {
        const char *name, *angleName;
        QString text;
        float &size, &angle;
    } aberrations[] = {
        {"coma", "comaAngle", "Coma [Å], Angle [°]", microscope.coma, microscope.comaAngle},
        {"astig2", "astig2Angle", "2-Fold Astig [Å], Angle [°]", microscope.astigmatism2, microscope.astigmatism2Angle},
        {"astig3", "astig3Angle", "3-Fold Astig [Å], Angle [°]", microscope.astigmatism3, microscope.astigmatism3Angle},
    };
    for (const auto &aberration : aberrations)
        mForm.Numbers(aberration.name, aberration.angleName, aberration.text, aberration.size, aberration.angle);
}

void TRunGSReconstructionDialog::AddStartWave()
{
    // The group is kept because CheckStartWave() has to take its tick away.
    mStartGroup = mForm.Group("useExistingExitWave", "Start from previously Computed Exit Wave",
                              mStartsFromWave, 0);
    AddButton("selectExitWave", "Select Exit Wave...", [this] { ChooseStartWave(); });
    mForm.Row(mStartName);
}

void TRunGSReconstructionDialog::ChooseStartWave()
{
    // Cancelling the file dialog keeps the wave chosen earlier.
    const TRef<TImage> wave = OpenImageFileWithDialog();
    if (!wave)
        return;
    // From here on the earlier wave is given up, even if the new one is refused. A wave must be
    // complex and in real space. Its size is compared when a series is ready; without one it is
    // accepted for now, and CheckStartWave() compares it once a series is chosen.
    mStartWave = nullptr;
    if (!wave->isComplex || !wave->InRealSpace())
        ShowMessage("The Selected Image must be Complex to be used as starting Exit Wave");
    else if (mSetup.seriesReady && (wave->width != mSetup.imageWidth || wave->height != mSetup.imageHeight))
        ShowMessage("The Selected Image does not have the correct dimension");
    else
        mStartWave = wave;
    mStartName->setText(mStartWave ? QFileInfo(wave->FilePath()).fileName() : "-");
}

/// A wave stays when it fits the series that has been chosen since.
void TRunGSReconstructionDialog::CheckStartWave()
{
    // With a wave of 512 by 512 pixels and a series of 1024 by 1024, the wave is dropped. As long
    // as no series is ready there is nothing to compare, and it stays.
    if (mStartWave && mSetup.seriesReady
        && (mStartWave->width != mSetup.imageWidth || mStartWave->height != mSetup.imageHeight)) {
        mStartWave = nullptr;
        mStartName->setText("-");
        // Without its wave the tick would promise a start that can't take place.
        mStartGroup->setChecked(false);
    }
}

bool TRunGSReconstructionDialog::HasGoodSeries()
{
    // Has to exist before the check, whose messages it gathers so that they appear together in one
    // box. If the check fails without a message, none is shown here either.
    TMessageCollector reasons;
    if (mInput->Check())
        return true;
    if (const QStringList texts = reasons.Take(); !texts.isEmpty())
        ShowMessage((texts + QStringList("Series Failed to Verify Integrity")).join('\n'));
    return false;
}

void TRunGSReconstructionDialog::TakeChoices()
{
    // Settles the fields that no control is tied to.
    mSetup.showAverage2DCTF = mShowsAverage2D;
    mSetup.exitWaveImage = mStartWave;
    mSetup.exitWaveLoaded = bool(mStartWave);
    mSetup.exitWavePath = mStartWave ? mStartWave->FilePath() : QString();
    // Needs the tick and a wave. A ticked group without a wave counts as not ticked, and a wave
    // without the tick is handed over but not used as the start.
    mSetup.useExistingExitWave = mStartsFromWave && mStartWave;
    // The groups of these two have no tick in this dialog, so the flags follow from their members:
    // one filter that is on is enough. Showing the damping alone doesn't count as processing.
    mSetup.preAlignmentProcessing = mSetup.wienerFilter || mSetup.lowFrequencyFilter || mSetup.highFrequencyFilter;
    mSetup.postProcessing = mSetup.postLowFrequencyFilter || mSetup.applyCTFDamping;
}

// --- for the potential

class TRunShiskeFilterDialog : public TReconstructionDialog {
public:
    explicit TRunShiskeFilterDialog(TReconstructionSetup &setup)
        : TReconstructionDialog(setup, "TRunShiskeFilterDialog", "Shiske Through Focus Potential Reconstruction")
    {
        // Must come after the reset in the base class and before the group is tied to it, which
        // therefore starts without a tick.
        setup.postProcessing = false;
        setup.subtractBackground = setup.integerPixelShifts = false; // which no control shows here
        AddSeries();
        AddMicroscope();
        AddAlignment();
        mForm.Group("options", "Options", 2);
        mForm.Check("imagesAreSimulated", "Simulated Images (no alignment/noise processing",
                    setup.imagesAreSimulated);
        // Here the tick of the group is the flag itself, so a filter inside can be on while the
        // processing as a whole is off.
        mForm.Group("preAlignmentProcessing", "Pre-Alignment Image Processing / Noise Filtering",
                    setup.preAlignmentProcessing, 2);
        AddNoiseFilters();
        mForm.Group("postProcessing", "Post Reconstruction Filtering", setup.postProcessing, 2);
        AddFilter("postLowFrequencyFilter", "Low Frequency Filter", setup.postLowFrequencyFilter,
                  setup.postLowFrequencyFilterValue);
        Finish("Reconstruct");
    }

private:
    void TakeChoices() override
    {
        // This dialog has no fields for these errors, so values from elsewhere would go unnoticed.
        // The sizes are cleared and the angles left. As accept() keeps the microscope after this,
        // the default loses the errors too.
        mSetup.microscope.coma = mSetup.microscope.astigmatism2 = mSetup.microscope.astigmatism3 = 0;
    }
};

} // namespace

bool AskForExitWave(TReconstructionSetup &setup)
{
    // The dialog works on the caller's set-up from its constructor on, so even a cancelled one has
    // changed it.
    TRunGSReconstructionDialog dialog(setup);
    return RunDialog(dialog);
}

bool AskForPotential(TReconstructionSetup &setup)
{
    TRunShiskeFilterDialog dialog(setup);
    return RunDialog(dialog);
}
