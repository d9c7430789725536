/*
 * Runs the window that turns an exit wave into a volume of modulus and phase, or takes a finished
 * volume, and then finds and compares peaks in it. Buttons arrive in handleCommand, which checks
 * the number fields, runs one method and updates the controls. Methods that change the modulus end
 * in ModulusChanged, which drops the peaks and cuts the strips anew, since peaks are only valid
 * for the voxels they were found in. The pane owns the peaks, while the window holds the wave, the
 * volumes and the motifs. mSteps counts the distances between planes, so there is one plane more.
 */
#include "propagation/tomographywindow.h"

#include "core/host.h"
#include "core/job.h"
#include "core/memory.h"
#include "core/numbers.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "documents/reconstructionsetup.h"
#include "documents/waverun.h"
#include "fileformats/imagesave.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/imagecontrolwindow.h"
#include "frame/look.h"
#include "frame/screen.h"
#include "frame/scrollarea.h"
#include "peaks/peakhistograms.h"
#include "propagation/wavevolumes.h"
#include "volumes/volumegeometry.h"
#include "volumes/volumeparts.h"

#include <QDockWidget>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

#include <cmath>
#include <new>

namespace {

// The numbers count up from 0, and 29 is left out before kPeakMotifSize. The three palettes must
// stay neighbours, because handleCommand tests them as a range.
enum : int {
    kVoltage, kSamplingX, kSamplingY, kFocusIncrement, kPropagateStart, kPropagateEnd, kThresholdPhase,
    kPropagatePhase, kSavePropagatedWave, kZeroModulus, kSquareModulus, kApplyWilsonFilter, kWilsonFilterGMax,
    kMinValue, kMaxValue, kMinPeakValue, kMaxPeakValue, kUseHighestPeak, kPeakRadius, kShowPeaks, kFindPeaks,
    kShowPeaksAtCurrentDepth, kPeakModulus, kPeakPhase, kAnalyzeTilt, kGrayscale, kRainbow, kTemperature,
    kFindPeakMotif, kPeakMotifSize = 30, kCreatePeakHistogram, kDisplay3DPeakMotif, kThreshold, kThresholdValue,
    kThreshold3D, kEllipsoidRadius, kEllipsoidIntensityRange, kCreateModel, kStartingPlane, kEndingPlane,
    kPropagateGroup, kPeakGroup, kDisplayGroup
};

// The last text is a caption or the value a field starts with. Voltage and gmax have none, as the
// constructors fill them in.
constexpr TControl kControls[] = {
    {kVoltage, "voltage", TControlKind::kField},
    {kSamplingX, "samplingX", TControlKind::kField, "0.2"},
    {kSamplingY, "samplingY", TControlKind::kField, "0.2"},
    {kFocusIncrement, "focusIncrement", TControlKind::kField, "1.00"},
    {kPropagateStart, "propagateStart", TControlKind::kField, "0.00"},
    {kPropagateEnd, "propagateEnd", TControlKind::kField, "20.00"},
    {kThresholdPhase, "thresholdPhase", TControlKind::kCheckBox, "Set to Zero if  -π < Phase(Ψ-1)  < 0"},
    {kPropagatePhase, "propagatePhase", TControlKind::kButton, "Back Propagate Wave"},
    {kSavePropagatedWave, "savePropagatedWave", TControlKind::kButton, "Save Back Propagated Wave..."},
    {kZeroModulus, "zeroModulus", TControlKind::kButton, "Zero Modulus if phase < 0"},
    {kSquareModulus, "squareModulus", TControlKind::kButton, "Square Modulus"},
    {kApplyWilsonFilter, "applyWilsonFilter", TControlKind::kButton, "Apply G-Square Wilson Filter"},
    {kWilsonFilterGMax, "wilsonFilterGMax", TControlKind::kField},
    {kMinValue, "minValue", TControlKind::kReadOut},
    {kMaxValue, "maxValue", TControlKind::kReadOut},
    {kMinPeakValue, "minPeakValue", TControlKind::kField, "0.12000"},
    {kMaxPeakValue, "maxPeakValue", TControlKind::kField, "0.70000"},
    {kUseHighestPeak, "useHighestPeak", TControlKind::kCheckBox, "Only Keep Highest Peak"},
    {kPeakRadius, "useHighestPeakWithinRadius", TControlKind::kField, "1.00"},
    {kShowPeaks, "showPeaks", TControlKind::kCheckBox, "Show Peak Positions"},
    {kFindPeaks, "findPeaks", TControlKind::kButton, "Find Maxima"},
    {kShowPeaksAtCurrentDepth, "showPeaksAtCurrentDepth", TControlKind::kCheckBox, "Show only Peaks at current depth"},
    {kPeakModulus, "peakModulus", TControlKind::kReadOut, "0"},
    {kPeakPhase, "peakPhase", TControlKind::kReadOut, "0"},
    {kAnalyzeTilt, "analyzeTiltFromSelectedPeak", TControlKind::kButton, "Analyze Tilt at Selected Peak Position "},
    {kGrayscale, "grayscaleImagePalette", TControlKind::kRadioButton, "Gray Scale"},
    {kRainbow, "rainbowImagePalette", TControlKind::kRadioButton, "Rainbow Pseudocolor"},
    {kTemperature, "temperatureImagePalette", TControlKind::kRadioButton, "Temperature"},
    {kFindPeakMotif, "findPeakMotif", TControlKind::kButton, "Find Peak Motif"},
    {kPeakMotifSize, "peakMotifSize", TControlKind::kField, "1.00"},
    {kCreatePeakHistogram, "createPeakHistogram", TControlKind::kButton, "Create Peak Histogram"},
    {kDisplay3DPeakMotif, "display3DPeakMotif", TControlKind::kButton, "Display 3D Peak Motif"},
    {kThreshold, "crossCorrelationThreshold", TControlKind::kButton, "Threshold"},
    {kThresholdValue, "crossCorrelationThresholdValue", TControlKind::kField, "0.80"},
    {kThreshold3D, "crossCorrelationThreshold3D", TControlKind::kCheckBox, "3D Volume"},
    {kEllipsoidRadius, "ellipsoidRadius", TControlKind::kField, "0.20"},
    {kEllipsoidIntensityRange, "ellipsoidIntensityRange", TControlKind::kField, "10.0"},
    {kCreateModel, "createModel", TControlKind::kButton, "Create Model From Peak Positions"},
    {kStartingPlane, "startingPlane", TControlKind::kLabel, "0.00"},
    {kEndingPlane, "endingPlane", TControlKind::kLabel, "20.00"},
    {kPropagateGroup, "propagateGroupBox", TControlKind::kGroup, "Propagate (Negative is towards image plane)"},
    {kPeakGroup, "peakGroupBox", TControlKind::kGroup, "Analyze Wave at Peak Positions"},
    {kDisplayGroup, "displayGroupBox", TControlKind::kGroup, "Display"},
};

QWidget *NarrowRow(std::initializer_list<QWidget *> widgets)
{
    return Row(widgets, 10); // six digits and an exponent
}

QLabel *Text(const char *text)
{
    return new QLabel(text);
}

/// Small values keep their digits.
QString LimitText(double value)
{
    // Five decimals would turn 0.0000123 into 0.00001. Below 0.1 the general format is used, which
    // gives 1.23e-05.
    return std::abs(value) < 0.1 ? QString::number(value) : QString::number(value, 'f', 5);
}

} // namespace

// --- the form

TBackPropagateTomographyWindow::TBackPropagateTomographyWindow()
    : mPane(new TBackPropagateTomographyWidget(this)), mModulusStrip(new TCrossSectionImageWidget),
      mPhaseStrip(new TCrossSectionImageWidget), mMotifPane(new TImageWidget(nullptr))
{
    setObjectName("TBackPropagateTomographyWindow");
    mPane->setObjectName("tomography");
    mModulusStrip->setObjectName("modulusCrossSection");
    mPhaseStrip->setObjectName("phaseCrossSection");
    mMotifPane->setObjectName("peakMotif");
    // The motif is only looked at, so the pane takes no part in the mouse handling.
    mMotifPane->pressEnabled = mMotifPane->moveEnabled = mMotifPane->doubleClickEnabled = false;
    mMotifPane->setFixedSize(60, 60);
    setCentralWidget(mPane);

    // The controls must exist before NewPanel, which fetches them by id to place them in its
    // layouts.
    CreateControls(kControls, [this](int id) { handleCommand(id); });
    auto *const dock = new QDockWidget;
    dock->setObjectName("controls");
    dock->setFeatures(QDockWidget::NoDockWidgetFeatures);
    // An empty widget takes the place of the title bar, so the dock can't be told from a fixed
    // part of the window.
    dock->setTitleBarWidget(new QWidget);
    QWidget *const panel = NewPanel();
    UseSmallFont(panel);
    auto *const area = new TScrollArea(panel);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The panel can't be scrolled sideways, so the area has to be at least as wide as the panel
    // wants to be.
    area->setMinimumWidth(panel->sizeHint().width() + 20);
    dock->setWidget(area);
    addDockWidget(Qt::RightDockWidgetArea, dock);

    ShowNumber(kVoltage, "%.1f", double(ReconstructionSetup().microscope.voltage));
    for (const int id : {kAnalyzeTilt, kCreateModel, kUseHighestPeak}) // nothing to run yet
        DisableControl(id);
    for (const int id : {kShowPeaks, kUseHighestPeak, kGrayscale})
        SetChecked(id, 1);
    // Comes after the boxes are set, since it reads the radio buttons. There is no image yet, so
    // this settles the colours of the peaks.
    ChoosePalette();

    connect(mPane, &TBackPropagateTomographyWidget::selectedPeak, this, &TBackPropagateTomographyWindow::peakSelected);
    connect(mModulusStrip, &TCrossSectionImageWidget::clickedPeak, mPane, &TBackPropagateTomographyWidget::peakClicked);
    // The phase has a section of its own that must follow the modulus. The strips are repainted
    // for their red lines. The pane sends this only while it has a volume, so mModulus needs no
    // test.
    connect(mPane, &TBackPropagateTomographyWidget::planeChanged, this, [this] {
        if (mPhase)
            mPhase->SetSection(mModulus->currentSection);
        mModulusStrip->update();
        mPhaseStrip->update();
    });
    // textEdited comes from typing and not from SetText, so the three handlers can write into each
    // other's fields without calling each other in a circle.
    const auto follow = [this](int id, void (TBackPropagateTomographyWindow::*edited)(const QString &)) {
        connect(qobject_cast<QLineEdit *>(Control(id)), &QLineEdit::textEdited, this,
                [this, edited](const QString &text) {
                    // While one of the fields is empty or half typed, nothing follows, as the sums
                    // need all three numbers.
                    if (HasNumber(kFocusIncrement) && HasNumber(kPropagateStart) && HasNumber(kPropagateEnd))
                        (this->*edited)(text);
                });
    };
    follow(kFocusIncrement, &TBackPropagateTomographyWindow::focusIncrementEdited);
    follow(kPropagateStart, &TBackPropagateTomographyWindow::startingPlaneEdited);
    follow(kPropagateEnd, &TBackPropagateTomographyWindow::endingPlaneEdited);

    // The usual size grows if the controls need more, and only then is the window moved to fit the
    // screen.
    resize(QSize(1173, 881).expandedTo(sizeHint()));
    MoveIntoRoom(this);
    SetTitle("Back-Propagation of Exit Wave");
    UsePane(*mPane);
    SetupMenuCallBacks();
    mPane->setFocus();
}

// Places the strips on the left and the groups of controls in one column on the right. The methods
// called here build the parts and the layouts take them over.
QWidget *TBackPropagateTomographyWindow::NewPanel()
{
    auto *const panel = new QWidget;
    auto *const columns = new QHBoxLayout(panel);
    columns->addWidget(NewStrips());
    auto *const column = new QVBoxLayout;
    columns->addLayout(column);
    column->setSpacing(4);
    for (QWidget *const widget :
         {NewPropagationGroup(), Control(kSavePropagatedWave), NewPeakGroup(),
          static_cast<QWidget *>(Text("Click Selects Nearest Peak (Option Click Deletes )")), Control(kAnalyzeTilt),
          NarrowRow({Text("Peak Modulus"), Control(kPeakModulus), Text("Peak Phase"), Control(kPeakPhase)}),
          NewMotifRow(),
          NarrowRow({Control(kCreatePeakHistogram), Control(kDisplay3DPeakMotif)}),
          NarrowRow({Control(kThreshold), Text("CC Threshold"), Control(kThresholdValue), Control(kThreshold3D)}),
          NewModelGroup()})
        column->addWidget(widget);
    // Takes up the spare height, so that the rows stay together at the top in a tall window.
    column->addStretch();
    return panel;
}

QWidget *TBackPropagateTomographyWindow::NewStrips()
{
    auto *const strips = new QWidget;
    auto *const grid = new QGridLayout(strips);
    grid->setContentsMargins(0, 0, 0, 0);
    for (TCrossSectionImageWidget *const strip : {mModulusStrip, mPhaseStrip}) {
        // The 21 columns of a cut are stretched to these 39 pixels, about 1.86 for each.
        strip->setFixedWidth(39);
        strip->setMinimumHeight(400);
    }
    grid->addWidget(Text("Starting Plane"), 0, 0, 1, 2);
    grid->addWidget(NarrowRow({Control(kStartingPlane), Text("Å")}), 1, 0, 1, 2);
    grid->addWidget(Text("Modulus"), 2, 0);
    grid->addWidget(Text("Phase"), 2, 1);
    grid->addWidget(mModulusStrip, 3, 0);
    grid->addWidget(mPhaseStrip, 3, 1);
    grid->addWidget(NarrowRow({Control(kEndingPlane), Text("Å")}), 4, 0, 1, 2);
    grid->addWidget(Text("Ending Plane"), 5, 0, 1, 2);
    // Only the row of the strips grows with the window, which gives each plane more pixels. The
    // labels keep their height.
    grid->setRowStretch(3, 1);
    return strips;
}

QWidget *TBackPropagateTomographyWindow::NewPropagationGroup()
{
    QWidget *const group = Control(kPropagateGroup);
    auto *const rows = new QVBoxLayout(group);
    rows->addWidget(NarrowRow({Text("Voltage [kV]"), Control(kVoltage)}));
    rows->addWidget(NarrowRow({Text("Sampling X [Å/px]"), Control(kSamplingX), Text("Sampling Y [Å/px]"),
                               Control(kSamplingY)}));
    rows->addWidget(NarrowRow({Text("Focus Increment [Å]"), Control(kFocusIncrement)}));
    rows->addWidget(NarrowRow({Text("Propagate [Å] : From"), Control(kPropagateStart), Text("To"),
                               Control(kPropagateEnd)}));
    rows->addWidget(Control(kThresholdPhase));
    rows->addWidget(Control(kPropagatePhase));
    return group;
}

QWidget *TBackPropagateTomographyWindow::NewPeakGroup()
{
    auto *const parameters = new QGroupBox("Peak Finding Parameters");
    auto *const limits = new QVBoxLayout(parameters);
    limits->addWidget(NarrowRow({Text("Minimum Value of Peak"), Control(kMinPeakValue)}));
    limits->addWidget(NarrowRow({Text("Maximum Value of Peak"), Control(kMaxPeakValue)}));
    limits->addWidget(Control(kUseHighestPeak));
    limits->addWidget(NarrowRow({Text("Within a radius of [Å]"), Control(kPeakRadius)}));

    QWidget *const group = Control(kPeakGroup);
    auto *const rows = new QVBoxLayout(group);
    rows->addWidget(NarrowRow({Control(kZeroModulus), Control(kSquareModulus)}));
    rows->addWidget(NarrowRow({Control(kApplyWilsonFilter), Text("gmax[Å]"), Control(kWilsonFilterGMax)}));
    rows->addWidget(NarrowRow({Text("Min Value"), Control(kMinValue), Text("Max"), Control(kMaxValue)}));
    rows->addWidget(parameters);
    rows->addWidget(NarrowRow({Control(kFindPeaks), Control(kShowPeaks)}));
    rows->addWidget(Control(kShowPeaksAtCurrentDepth));
    return group;
}

QWidget *TBackPropagateTomographyWindow::NewMotifRow()
{
    auto *const row = new QWidget;
    auto *const grid = new QGridLayout(row);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->addWidget(Control(kGrayscale), 0, 0);
    grid->addWidget(Control(kRainbow), 1, 0);
    grid->addWidget(Control(kTemperature), 2, 0);
    grid->addWidget(Control(kFindPeakMotif), 0, 1);
    grid->addWidget(NarrowRow({Text("Size [Å]"), Control(kPeakMotifSize)}), 1, 1);
    // Spans the three rows of palette buttons, so that the fixed square doesn't push them apart.
    grid->addWidget(mMotifPane, 0, 2, 3, 1);
    return row;
}

QWidget *TBackPropagateTomographyWindow::NewModelGroup()
{
    // The group holds the button for the model too, so disabling the group in UpdateControls
    // covers all that is in it.
    QWidget *const group = Control(kDisplayGroup);
    auto *const rows = new QVBoxLayout(group);
    rows->addWidget(NarrowRow({Text("Ellipsoid Radius [Å]"), Control(kEllipsoidRadius)}));
    rows->addWidget(NarrowRow({Text("Display"), Control(kEllipsoidIntensityRange), Text(" % of Intensity Range")}));
    rows->addWidget(Control(kCreateModel));
    return group;
}

// --- what it begins with

TBackPropagateTomographyWindow::TBackPropagateTomographyWindow(const TImage &exitWave)
    : TBackPropagateTomographyWindow()
{
    // The window works on an image of its own, because BackPropagate may give it a calibration
    // that the caller's image shouldn't get.
    mWave = TRef<TImage>::Adopt(new TImage(exitWave));
    // Replaces the voltage of the general setup, which the first constructor has shown, by that of
    // this wave.
    ShowNumber(kVoltage, "%.1f", double(SetupOf(*mWave).microscope.voltage));
    ShowCalibration(mWave->unitCode, double(mWave->samplingX), double(mWave->samplingY));
    mPane->SetImage(mWave.Get());
    UpdateControls();
    NotifyImageChanged(mWave.Get(), true);
}

TBackPropagateTomographyWindow::TBackPropagateTomographyWindow(const TImage3D &volume)
    : TBackPropagateTomographyWindow()
{
    try {
        auto modulus = TRef<TImage3D>::Adopt(new TImage3D(volume));
        if (modulus->isComplex) {
            // The phase must be taken out first: KeepPart then reduces the same volume to its
            // modulus, and the complex values are gone.
            mPhase = PhaseVolume(*modulus);
            KeepPart(*modulus, kShowModulus);
        }
        // Set last, so that running out of memory leaves no modulus. The handler drops the phase
        // as well, and the buttons that need a volume stay disabled.
        mModulus = std::move(modulus);
    } catch (const std::bad_alloc &) {
        mPhase = {};
        ShowMessage("Unable to allocate the 3D volume. You will not be able to  continue. Please close the window");
    }
    if (mModulus) {
        ShowCalibration(mModulus->unitCode, double(mModulus->samplingX), double(mModulus->samplingY));
        mPlaneDistance = InAngstrom(double(mModulus->samplingZ), mModulus->unitCode);
        // A volume of 64 planes has 63 steps. With 2 Å between planes the field for the end then
        // shows 126.00, as the start is still at 0.
        mSteps = mModulus->nz - 1;
        ShowNumber(kFocusIncrement, "%.2f", mPlaneDistance);
        ShowNumber(kPropagateEnd, "%.2f", mSteps * mPlaneDistance);
        ShowPlaneLabels();
        ModulusChanged();
        ShowModulusRange(true);
    }
    UpdateControls();
}

/// The fields keep what they say for an image without lengths.
void TBackPropagateTomographyWindow::ShowCalibration(int unitCode, double x, double y)
{
    if (IsLength(unitCode)) {
        ShowNumber(kSamplingX, "%.5f", InAngstrom(x, unitCode));
        ShowNumber(kSamplingY, "%.5f", InAngstrom(y, unitCode));
    }
    // The coarser direction has the lower limit of frequencies, and gmax has to suit both.
    const double coarser = std::max(Number(kSamplingX), Number(kSamplingY));
    // A quarter of the highest frequency that the sampling can hold, which is 0.5 / sampling: 0.1
    // Å per pixel gives 5 and so a gmax of 1.25.
    if (IsAboveZero(coarser))
        ShowNumber(kWilsonFilterGMax, "%.2f", 0.25 * 0.5 / coarser);
}

// --- what it shows

void TBackPropagateTomographyWindow::UpdateControls()
{
    // Derives everything from what exists at the moment, so it can be called after any change and
    // in any order. Buttons that compare with a motif need both peaks and a motif.
    const bool hasPeaks = mPane->Peaks(), hasMotif = bool(mMotifs.flat);
    SetEnabled(kPropagatePhase, bool(mWave));
    SetEnabled(kSavePropagatedWave, bool(mModulus));
    SetEnabled(kPeakGroup, bool(mModulus));
    // Once the negative phases have been removed from the modulus, a second run has nothing to do
    // until there is a new volume.
    SetEnabled(kZeroModulus, mPhase && !mPhaseCleaned);
    for (const int id : {kShowPeaks, kShowPeaksAtCurrentDepth, kFindPeakMotif, kCreatePeakHistogram})
        SetEnabled(id, hasPeaks);
    SetEnabled(kThreshold, hasPeaks && hasMotif);
    SetEnabled(kDisplay3DPeakMotif, hasPeaks && hasMotif);
    DisableControl(kDisplayGroup);
}

void TBackPropagateTomographyWindow::ShowPlaneLabels()
{
    ShowNumber(kStartingPlane, "%.2f", Number(kPropagateStart));
    ShowNumber(kEndingPlane, "%.2f", Number(kPropagateEnd));
}

void TBackPropagateTomographyWindow::ShowModulusRange(bool withPeakLimits)
{
    double least = 0, most = 0;
    mModulus->voxels.MinMax(least, most);
    ShowNumber(kMinValue, "%f", least);
    ShowNumber(kMaxValue, "%f", most);
    if (!withPeakLimits)
        return;
    // Just above the highest value, and at 5 % of the range: values from 0.2 to 1 give limits of
    // 1.01 and 0.24. If there are values below 0, the lower limit is 5 % of the highest one
    // instead.
    SetText(kMaxPeakValue, LimitText(1.01 * most));
    SetText(kMinPeakValue, LimitText(least < 0 ? 0.05 * most : least + 0.05 * (most - least)));
}

void TBackPropagateTomographyWindow::ShowPeak(double modulus, double phase)
{
    SetText(kPeakModulus, QString::number(modulus));
    SetText(kPeakPhase, QString::number(phase));
}

// Also takes away the selected region and sets the read-outs back to 0. Who still needs the region
// must fetch it before.
void TBackPropagateTomographyWindow::DiscardPeaks()
{
    mPane->SetPeaks(nullptr);
    mPane->SetSelection(nullptr);
    ShowPeak(0, 0);
}

void TBackPropagateTomographyWindow::ModulusChanged()
{
    DiscardPeaks();
    // After a change in place the pane shows this volume already, and setting it again is left
    // out. A new volume has another section image and is set.
    if (mPane->ShownImage() != mModulus->SectionImage())
        mPane->SetVolumes(mModulus, mPhase);
    // No peak is selected now, so the strips go through the middle: column 128 for a width of 256.
    Cut(mModulus->nx * 0.5, mModulus->ny * 0.5);
    UpdateControls();
    NotifySliceChanged(*mModulus->SectionImage());
}

void TBackPropagateTomographyWindow::Cut(double x, double y)
{
    // A missing phase is passed on as none, which empties its strip.
    mModulusStrip->Cut(mModulus, x, y);
    mPhaseStrip->Cut(mPhase, x, y);
}

void TBackPropagateTomographyWindow::peakSelected(const FPoint3D &place)
{
    // The values are read from the nearest voxel of the volumes, not from the peak. The cut gets
    // the exact place and rounds it itself.
    const int x = RoundToInt(place.x), y = RoundToInt(place.y), z = RoundToInt(place.z);
    ShowPeak(double(mModulus->VoxelValue(x, y, z)), mPhase ? double(mPhase->VoxelValue(x, y, z)) : 0);
    Cut(place.x, place.y);
}

// --- the fields of the planes, which follow each other

void TBackPropagateTomographyWindow::startingPlaneEdited(const QString &text)
{
    // Moves the whole range: 20 steps of 1 Å and a new start of 5 put the end at 25. Steps and
    // increment stay.
    SetText(kPropagateEnd, QString::number(mSteps * Number(kFocusIncrement) + text.toDouble()));
    ShowPlaneLabels();
}

void TBackPropagateTomographyWindow::endingPlaneEdited(const QString &text)
{
    // With a start of 0 and 20 steps, a new end of 30 changes the increment to 1.5. If the
    // increment is kept, the steps are counted instead. The distance counts without its sign, so
    // the end may lie before the start.
    const double range = std::abs(text.toDouble() - Number(kPropagateStart));
    if (mKeepsIncrement)
        mSteps = std::round(range / Number(kFocusIncrement));
    else if (mSteps >= 1)
        SetText(kFocusIncrement, QString::number(range / mSteps));
    // A volume has its planes already, so a new range spaces them differently at once. For a wave
    // the distance only changes with the next propagation.
    if (!mWave && mSteps >= 1 && range > 0)
        mPlaneDistance = range / mSteps;
    ShowPlaneLabels();
}

/// Of a wave it changes how many planes there will be, of a volume where they lie.
void TBackPropagateTomographyWindow::focusIncrementEdited(const QString &text)
{
    const double increment = text.toDouble();
    // Also met on the way to a valid number, as when 0.5 is typed and the field says 0. Waiting
    // avoids a division by zero.
    if (!(increment > 0))
        return;
    if (mWave) {
        // From 0 to 20 an increment of 0.5 makes 40 steps.
        mSteps = std::round(std::abs(Number(kPropagateEnd) - Number(kPropagateStart)) / increment);
        // An increment too large for the range, as 50 for 20 Å, rounds to no step. It is then
        // kept, and endingPlaneEdited counts the steps once the end is moved.
        mKeepsIncrement = mSteps < 1;
        return;
    }
    mPlaneDistance = increment;
    // The number of planes in a volume is fixed, so the end has to move: 63 steps of 1.5 from 0
    // end at 94.5.
    SetText(kPropagateEnd, QString::number(mSteps * increment + Number(kPropagateStart)));
    ShowPlaneLabels();
}

// --- commands

bool TBackPropagateTomographyWindow::handleCommand(int id)
{
    struct TWork {
        void (TBackPropagateTomographyWindow::*run)();
        std::vector<int> numbers = {}; ///< the fields that it reads
    };
    // Made once for all windows, which works because the methods are pointers to members and get
    // their window at the call. A method that reads another field needs it in its list, or it may
    // run without a number there.
    static const std::map<int, TWork> works = {
        {kPropagatePhase,
         {&TBackPropagateTomographyWindow::BackPropagate,
          {kVoltage, kSamplingX, kSamplingY, kFocusIncrement, kPropagateStart, kPropagateEnd}}},
        {kSavePropagatedWave, {&TBackPropagateTomographyWindow::SaveModulusAsMRC}},
        {kZeroModulus, {&TBackPropagateTomographyWindow::ZeroModulus}},
        {kSquareModulus, {&TBackPropagateTomographyWindow::SquareModulus, {kMinPeakValue, kMaxPeakValue}}},
        {kApplyWilsonFilter,
         {&TBackPropagateTomographyWindow::FilterModulus, {kSamplingX, kSamplingY, kWilsonFilterGMax}}},
        {kFindPeaks,
         {&TBackPropagateTomographyWindow::FindPeaks,
          {kSamplingX, kSamplingY, kMinPeakValue, kMaxPeakValue, kPeakRadius}}},
        {kFindPeakMotif, {&TBackPropagateTomographyWindow::FindPeakMotif, {kSamplingX, kSamplingY, kPeakMotifSize}}},
        {kThreshold,
         {&TBackPropagateTomographyWindow::ThresholdPeaks, {kSamplingX, kSamplingY, kThresholdValue, kPeakMotifSize}}},
        {kCreatePeakHistogram, {&TBackPropagateTomographyWindow::ShowPeakHistograms}},
        {kDisplay3DPeakMotif, {&TBackPropagateTomographyWindow::ShowMotifFromSide}},
    };
    if (const auto work = works.find(id); work != works.end()) {
        // Lives to the end of this block, so the controls are updated before another job may
        // start. If the job can't start, the fields aren't checked either.
        const TJobGuard job;
        if (job && HoldNumbers(work->second.numbers))
            RunForUser([&] { (this->*work->second.run)(); });
        // Runs after a refused or failed command too, since part of the work may have changed what
        // exists.
        UpdateControls();
    } else if (id == kShowPeaks || id == kShowPeaksAtCurrentDepth) {
        // This and the palettes only change how things are drawn, so they need no job.
        ShowPeaks();
    } else if (id >= kGrayscale && id <= kTemperature) {
        ChoosePalette();
    } else {
        return TWindow::handleCommand(id);
    }
    return true;
}

void TBackPropagateTomographyWindow::BackPropagate()
{
    TFocusPlanes planes{Number(kPropagateStart), Number(kPropagateEnd)};
    const double kV = Number(kVoltage), x = Number(kSamplingX), y = Number(kSamplingY);
    const double distance = std::abs(planes.to - planes.from);
    if (!IsAboveZero(kV) || !IsAboveZero(x) || !IsAboveZero(y) || !IsAboveZero(Number(kFocusIncrement)))
        return ShowMessage("Voltage, sampling and focus increment must be greater than 0");
    // The negated form also refuses a count that is not a number, which a plain comparison with <
    // 1 would let through.
    if (!(mSteps >= 1) || !IsAboveZero(distance))
        return ShowMessage("The planes must lie at least one focus increment apart");
    // Calculated in doubles, as mSteps is one, so that a huge number of planes is compared and
    // doesn't overflow. The conversion to int has to wait until after this test.
    const double bytes = (mSteps + 1) * mWave->array.count * sizeof(float);
    if (bytes > double(InstalledMemory()))
        return ShowMessage("The memory doesn't hold so many planes. Please choose a larger focus increment");
    planes.steps = int(mSteps);

    DiscardPeaks();
    if (mPane->displayObjects)
        mPane->displayObjects->DeleteAll();
    // Pane, strips and window each hold the old volumes. All let go before the new ones are made,
    // so that both needn't fit in memory together. The pane shows the wave meanwhile.
    mPane->SetVolumes({}, {});
    mPane->SetImage(mWave.Get());
    mModulusStrip->Cut({}, 0, 0);
    mPhaseStrip->Cut({}, 0, 0);
    mModulus = mPhase = {};
    // A wave that has lengths keeps its calibration, even if the fields say something else. The
    // propagation uses the fields in both cases.
    if (mWave->unitCode == kPixels)
        mWave->SetCalibration(x, y, kAngstrom);
    const bool dropsNegativePhase = IsChecked(kThresholdPhase);
    TWaveVolumes volumes = BackPropagateWave(*mWave, planes, float(kV), float(x), float(y), dropsNegativePhase);
    // Without a result the wave stays in the pane and there is no volume, as the old one has been
    // given up above.
    if (!volumes.modulus)
        return;
    mModulus = std::move(volumes.modulus);
    mPhase = std::move(volumes.phase);
    // These flags describe the voxels of the volume, so they start anew with it. Negative phases
    // may have been left out during the propagation already.
    mSquared = false;
    mPhaseCleaned = dropsNegativePhase;
    // A range that runs towards lower values has a negative step, but the voxel size needs a
    // length.
    mPlaneDistance = std::abs(planes.Step());
    // With two decimals 0.004 would read 0.00, and the next run would refuse it as not above 0.
    ShowNumber(kFocusIncrement, mPlaneDistance < 0.01 ? "%g" : "%.2f", mPlaneDistance);
    ShowPlaneLabels();
    ModulusChanged();
    ShowModulusRange(true);
    // ModulusChanged has made new images for pane and strips, so the palette is set after it,
    // beginning with gray.
    SetChecked(kGrayscale, 1);
    ChoosePalette();
}

void TBackPropagateTomographyWindow::SaveModulusAsMRC()
{
    if (!mModulus)
        return;
    // Serves only to propose a file name: that of the wave if there is one, else that of the
    // volume's section. The modulus itself is saved.
    const TImage &source = mWave ? *mWave : *mModulus->SectionImage();
    QString path;
    if (GetSaveFileName("Save as MRC File:", ProposedFile(source, "untitled", "mrc"), path, Code("MRC ")))
        mModulus->SaveAsMRC(path);
}

void TBackPropagateTomographyWindow::ZeroModulus()
{
    if (!mModulus || !mPhase)
        return;
    ZeroModulusWherePhaseNegative(*mModulus, *mPhase);
    mPhaseCleaned = true;
    ModulusChanged();
    // The limits for peaks are left as the user has them, and only the range shown is read again.
    ShowModulusRange(false);
}

/// Or takes the root again. The limits of peaks go with it.
void TBackPropagateTomographyWindow::SquareModulus()
{
    if (!mModulus)
        return;
    if (mSquared) {
        // The root needs values of 0 or more, so lower ones are raised to 0 first.
        mModulus->voxels.Floor(0); // a filter may have left less
        mModulus->voxels.Sqrt();
    } else {
        mModulus->voxels.Square();
    }
    // Done before mSquared is turned over, as it still tells which way the values went. A limit of
    // 0.2 becomes 0.04, and the next call brings it back.
    for (const int id : {kMinPeakValue, kMaxPeakValue}) {
        // Squaring would make a limit of -0.5 into 0.25 and shut out weak peaks, so negative
        // limits count as 0.
        const double limit = std::max(Number(id), 0.0);
        SetText(id, LimitText(mSquared ? std::sqrt(limit) : limit * limit));
    }
    mSquared = !mSquared;
    // The voxels were changed directly, so the volume has to be told before anything shows it.
    mModulus->ContentChanged();
    ModulusChanged();
    ShowModulusRange(false);
}

void TBackPropagateTomographyWindow::FilterModulus()
{
    TVoxelSize voxel;
    if (!mModulus || !HasVoxelSize(voxel))
        return;
    const double highest = Number(kWilsonFilterGMax);
    if (!IsAboveZero(highest))
        return ShowMessage("The filter needs a gmax above 0");
    ApplyWilsonFilter(*mModulus, highest, voxel.x, voxel.y);
    ModulusChanged();
    // Filtered values have another range, so the limits for peaks are proposed afresh.
    ShowModulusRange(true);
}

bool TBackPropagateTomographyWindow::HasVoxelSize(TVoxelSize &voxel)
{
    // The depth comes from mPlaneDistance and not from the field of the increment: with a wave
    // that field may already be edited for the next propagation, while the volume still has the
    // old distance.
    voxel = {Number(kSamplingX), Number(kSamplingY), mPlaneDistance};
    if (IsAboveZero(voxel.x) && IsAboveZero(voxel.y) && IsAboveZero(voxel.z))
        return true;
    ShowMessage("Sampling and focus increment must be greater than 0");
    return false;
}

std::optional<DRect> TBackPropagateTomographyWindow::SelectedRegion() const
{
    const TSelection *const selection = mPane->CurrentSelection();
    // Returns a copy of the rectangle, which stays valid when the selection is removed. No value
    // means that nothing is selected.
    return selection ? std::optional(selection->imageRect) : std::nullopt;
}

void TBackPropagateTomographyWindow::FindPeaks()
{
    TVoxelSize voxel;
    if (!mModulus || !HasVoxelSize(voxel))
        return;
    // Must come before DiscardPeaks, which removes the selection that limits the search. A
    // negative radius counts as 0.
    const TDepthPeakCriteria criteria{float(Number(kMinPeakValue)), float(Number(kMaxPeakValue)),
                                      std::max(Number(kPeakRadius), 0.0), SelectedRegion()};
    DiscardPeaks();
    mPane->SetPeaks(FindDepthPeaks(*mModulus, mPhase.Get(), voxel, criteria));
}

void TBackPropagateTomographyWindow::FindPeakMotif()
{
    TVoxelSize voxel;
    if (!mPane->Peaks() || !HasVoxelSize(voxel))
        return;
    // Both forms of the motif are made each time, and the box only decides which is shown. So
    // ThresholdPeaks can use the other one later without a new average.
    mMotifs = AveragePeakMotifs(*mModulus, *mPane->Peaks(), voxel, Number(kPeakMotifSize), SelectedRegion());
    if (IsChecked(kThreshold3D)) {
        // Begins with the middle plane, number 5 of 11, counted from 0.
        mMotifs.deep->SetSection(mMotifs.deep->nz / 2);
        mMotifPane->SetImage3D(mMotifs.deep.Get());
    } else {
        mMotifPane->SetImage(mMotifs.flat.Get());
    }
}

void TBackPropagateTomographyWindow::ThresholdPeaks()
{
    TVoxelSize voxel;
    const TPeaks3D *const peaks = mPane->Peaks();
    if (!peaks || !mMotifs.flat || !HasVoxelSize(voxel))
        return;
    const float threshold = float(Number(kThresholdValue));
    // The old list is read while the new one is made, and SetPeaks frees it only afterwards.
    // DiscardPeaks before this would leave nothing to compare, and it would remove the selected
    // region as well.
    mPane->SetPeaks(IsChecked(kThreshold3D) ? PeaksLikeMotif(*mModulus, *peaks, *mMotifs.deep, threshold, voxel,
                                                             Number(kPeakMotifSize))
                                            : PeaksLikeMotif(*mModulus, *peaks, *mMotifs.flat, threshold));
    // SetPeaks has ended the selection, so the read-outs mustn't keep the values of a peak that
    // may be gone.
    ShowPeak(0, 0);
}

void TBackPropagateTomographyWindow::ShowPeakHistograms()
{
    if (mPane->Peaks())
        CreatePeak3DHistograms(*mPane->Peaks());
}

void TBackPropagateTomographyWindow::ShowMotifFromSide()
{
    if (!mMotifs.deep)
        return;
    // A copy is turned, because ThresholdPeaks still needs the motif with its planes in depth.
    auto side = TRef<TImage3D>::Adopt(new TImage3D(*mMotifs.deep));
    AdjustSampling(*side, true);
    // A quarter turn about x brings the depth into the plane of the picture.
    RotateX(*side, 90);
    side->SetTitle("3D Peak Motif Side View");
    side->Show();
}

void TBackPropagateTomographyWindow::ShowPeaks()
{
    mPane->ShowPeaks(IsChecked(kShowPeaks), IsChecked(kShowPeaksAtCurrentDepth));
}

void TBackPropagateTomographyWindow::ChoosePalette()
{
    constexpr FRGBColor kBlack{0, 0, 0}, kWhite{1, 1, 1}, kRed{1, 0, 0}, kGreen{0, 1, 0};
    // Gray is what remains if neither of the other buttons is checked. The peaks get colours to
    // match: red on gray, black on the coloured palettes.
    void (TImage::*setPalette)() = &TImage::ResetGrayPalette;
    if (IsChecked(kRainbow)) {
        setPalette = &TImage::SetRainbowPalette;
        mPane->SetPeakColors(kBlack, kWhite);
    } else if (IsChecked(kTemperature)) {
        setPalette = &TImage::SetBlackBodyPalette;
        mPane->SetPeakColors(kBlack, kGreen);
    } else {
        mPane->SetPeakColors(kRed, kGreen);
    }
    // The strips have images of their own, which don't take over the palette of the pane. Views
    // without an image are only repainted.
    for (TImageWidget *const view : {static_cast<TImageWidget *>(mPane), static_cast<TImageWidget *>(mModulusStrip),
                                     static_cast<TImageWidget *>(mPhaseStrip)}) {
        if (TImage *const image = view->ShownImage())
            (image->*setPalette)();
        view->update();
    }
    if (mPane->ShownImage())
        RefreshImageControl(mPane->ShownImage());
}

// --- keys

/// Here arrive those that no field has used: the arrows step through the planes.
void TBackPropagateTomographyWindow::keyPressEvent(QKeyEvent *event)
{
    // On macOS Qt reports the Command key as this modifier. With a period it sets StopFlag, and
    // other combinations end here without reaching the planes.
    if (event->modifiers() & Qt::ControlModifier) {
        if (event->key() == Qt::Key_Period)
            StopFlag = true;
        return;
    }
    // The section image gets the key first, and the window only what that leaves. If the plane
    // changes, the next painting of the pane sends planeChanged, which brings phase and strips
    // along.
    if (!mModulus || !mModulus->SectionImage()->KeyPress(event))
        TWindow::keyPressEvent(event);
}
