/*
 * Lets the user follow a wave through focus at its peaks and fit the paths step by step. A command
 * passes through handleCommand, which first checks that the paths still fit the peaks; buttons
 * that need work go on to RunJob under a job guard, and then the display is brought up to date.
 * Propagate makes mPaths, the fits write their results into it, and mGraphPane draws it through a
 * plain pointer. The enabled buttons record how far the analysis has come. Deleting a peak removes
 * its path, while adding or moving one discards them all.
 */
#include "propagation/pathwindow.h"

#include "core/host.h"
#include "core/job.h"
#include "core/memory.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "documents/reconstructionsetup.h"
#include "documents/shownpart.h"
#include "documents/waverun.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/look.h"
#include "frame/screen.h"
#include "frame/scrollarea.h"
#include "peaks/latticesearch.h"
#include "peaks/motifs.h"
#include "propagation/pathresults.h"

#include <QDockWidget>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>

#include <cmath>
#include <utility>

namespace {

// An id ties together an entry of kControls, its place in one of the groups and the case that
// serves it. A new button needs all three; without a case of its own in handleCommand it is passed
// to RunJob.
enum : int {
    kVoltage, kSampling, kStartFocus, kEndFocus, kFocusStep = 5, kAverageRadius, kPropagateWave = 8, kFindPeaks = 11,
    kExtractPeakMotif, kFindPeaksAtLattice, kUseMotif, kXcfValue, kStatus, kAnalyzeWave, kFitCircles = 21,
    kCreateHistogram, kPlotFocusSeparations = 25, kFitCosines, kFitCommonPoint, kFitToCommonPoint,
    kShowOnlyFittedPeaks, kSetCommonPoint, kCommonPoint, kSetToOneZero, kFindCommonPoint, kSetToEstimate,
    kFitToCommonPoint2, kFitCenterCircle, kFindFocusVariation, kCreateFocusPlot, kShowCommonPoint, kShowCenterCircle,
    kShowCentersOnly, kShowDiagonals, kSaveFittedData, kLogProgress, kShowCircles, kUseClickedEstimate,
    kShowInitialEstimates
};

// The text is the caption of a button or box, but the first content of a field. The five fields
// without one are filled by ShowParameters.
constexpr TControl kControls[] = {
    {kVoltage, "voltage", TControlKind::kField},
    {kSampling, "sampling", TControlKind::kField},
    {kStartFocus, "startFocus", TControlKind::kField},
    {kEndFocus, "endFocus", TControlKind::kField},
    {kFocusStep, "focusStep", TControlKind::kField},
    {kAverageRadius, "averageRadius", TControlKind::kField, "0"},
    {kPropagateWave, "propagateWave", TControlKind::kButton, "Propagate Wave"},
    {kFindPeaks, "findPeaks", TControlKind::kButton, "Find Peaks..."},
    {kExtractPeakMotif, "extractPeakMotif", TControlKind::kButton, "Extract Average Peak Motif"},
    {kFindPeaksAtLattice, "findPeaksAtLattice", TControlKind::kButton, "Find Peaks At Lattice Points"},
    {kUseMotif, "useMotif", TControlKind::kCheckBox, "Use Motif"},
    {kXcfValue, "xcfValue", TControlKind::kField, "0.5"},
    {kStatus, "status", TControlKind::kReadOut, "Focus Shift = 0"},
    {kAnalyzeWave, "analyzeWave", TControlKind::kGroup, "Analyze Wave at Peak Positions"},
    {kFitCircles, "fitCircles", TControlKind::kButton, "Fit Circles"},
    {kCreateHistogram, "createHistogram", TControlKind::kButton, "Create Histogram of Circle Radii"},
    {kPlotFocusSeparations, "plotFocusSeparations", TControlKind::kButton, "Plot Focus Separations"},
    {kFitCosines, "fitCosines", TControlKind::kButton, "Fit Cosines"},
    {kFitCommonPoint, "fitCommonPoint", TControlKind::kButton, "Fit Comm. Pt to cosines"},
    {kFitToCommonPoint, "fitToCommonPoint", TControlKind::kButton, "Fit  Comm Pt"},
    {kShowOnlyFittedPeaks, "showOnlyFittedPeaks", TControlKind::kCheckBox, "Show Only  Fitted Peaks"},
    {kSetCommonPoint, "setCommonPoint", TControlKind::kButton, "Click to Set"},
    {kCommonPoint, "commonPoint", TControlKind::kReadOut},
    {kSetToOneZero, "setToOneZero", TControlKind::kButton, "Set to 1,0"},
    {kFindCommonPoint, "findCommonPoint", TControlKind::kButton, "Find Common Point"},
    {kSetToEstimate, "setToEstimate", TControlKind::kButton, "Set To Estimate"},
    {kFitToCommonPoint2, "fitToCommonPoint2", TControlKind::kButton, "Fit To Common Point"},
    {kFitCenterCircle, "fitCenterCircle", TControlKind::kButton, "Fit Center Circle"},
    {kFindFocusVariation, "findFocusVariation", TControlKind::kButton, "Find Focus Variation"},
    {kCreateFocusPlot, "createFocusPlot", TControlKind::kButton, "Create Focus Plot"},
    {kShowCommonPoint, "showCommonPoint", TControlKind::kCheckBox, "Show Common Point"},
    {kShowCenterCircle, "showCenterCircle", TControlKind::kCheckBox, "Show Center Circle"},
    {kShowCentersOnly, "showCentersOnly", TControlKind::kCheckBox, "Show Centers Only"},
    {kShowDiagonals, "showDiagonals", TControlKind::kCheckBox, "Show Diagonals"},
    {kSaveFittedData, "saveFittedData", TControlKind::kButton, "Save Fitted Data..."},
    {kLogProgress, "logProgress", TControlKind::kCheckBox, "Log Progress"},
    {kShowCircles, "showCircles", TControlKind::kCheckBox, "Show Circles"},
    {kUseClickedEstimate, "useClickedEstimate", TControlKind::kCheckBox, "Use Clicked Estimate"},
    {kShowInitialEstimates, "showInitialEstimates", TControlKind::kCheckBox, "Show Initial Estimates"},
};

constexpr const char *kNoPeaks = "There are no peaks yet. Please find them first";

/// What the last propagation used; the next window begins with it.
struct TParameters {
    double from = 0, to = 20, step = 1, sampling = 0.2, kV = 0;
    double microscopeKV = 0; ///< with another microscope, its voltage counts again
};
// One for all windows of this kind, and kept while the program runs. Propagate replaces it only
// when a run has given paths, so a refused or failed run leaves it as it was.
TParameters LastUsed;

/// Whole numbers as such, others with what they need.
QString ShortText(double value)
{
    // Six significant digits: 300 gives "300" and 0.025 gives "0.025", but 1234567 gives
    // "1.23457e+06".
    return QString::number(value, 'g', 6);
}

} // namespace

// --- the form

TPropagatePeaksWindow::TPropagatePeaksWindow(const TImage &wave, const TPeakList *peaks)
    : mWave(TRef<TImage>::Adopt(new TImage(wave))), mGraphPane(new TPropagatePeaksWidget(nullptr)),
      mImagePane(new TPropagateImageWidget(nullptr)), mMotifPane(new TImageWidget(nullptr))
{
    setObjectName("TPropagatePeaksWindow");
    mWave->name = wave.name; // which that of each result contains
    mGraphPane->setObjectName("peaksWidget");
    mImagePane->setObjectName("imageWidget");
    mMotifPane->setObjectName("peakMotif");
    // The motif is only looked at, so its pane takes no part in pointer actions.
    mMotifPane->pressEnabled = mMotifPane->moveEnabled = mMotifPane->doubleClickEnabled = false;
    mMotifPane->setFixedSize(60, 60);
    auto *const splitter = new QSplitter;
    for (QWidget *const pane : {static_cast<QWidget *>(mGraphPane), static_cast<QWidget *>(mImagePane)}) {
        pane->setMinimumSize(150, 150);
        splitter->addWidget(pane);
        splitter->setStretchFactor(splitter->count() - 1, 1);
    }
    splitter->setChildrenCollapsible(false);
    setCentralWidget(splitter);

    // This must come before the panels are built, because the groups fetch their controls by id.
    CreateControls(kControls, [this](int id) { handleCommand(id); });
    // The button stays down while a click in the graph is awaited. handleCommand reads that state,
    // so a second press calls the wait off.
    qobject_cast<QPushButton *>(Control(kSetCommonPoint))->setCheckable(true);
    AddPanel(Qt::BottomDockWidgetArea, "Control Panel",
             Row({NewPeakGroup(), NewPropagationGroup(), NewAnalysisGroup()}));
    AddPanel(Qt::RightDockWidgetArea, {}, NewFindings());
    setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
    ShowParameters();
    // The boxes are set before DiscardPaths, which passes their state to the graph pane through
    // ShowOptions.
    for (const int id : {kShowCircles, kShowDiagonals, kShowCommonPoint, kLogProgress})
        SetChecked(id, 1);
    Enable({kAverageRadius, kUseMotif}, false); // the radius has no function
    // There are no paths yet, but this also brings the buttons into the state they have without
    // any.
    DiscardPaths();

    mImagePane->SetImage(mWave.Get());
    // The window gets its own copy of the list, so the caller keeps the one it passed.
    if (peaks)
        ReplacePeaks(*mImagePane, std::make_unique<TPeakList>(*peaks));
    // Called once by hand, as the signal that calls it later is connected only on the next line.
    FollowPeakList();
    connect(mImagePane, &TPropagateImageWidget::drawn, this, &TPropagatePeaksWindow::FollowPeakList);
    connect(mGraphPane, &TPropagatePeaksWidget::pickedPath, this, &TPropagatePeaksWindow::SelectPeak);
    connect(mGraphPane, &TPropagatePeaksWidget::pickedEstimate, this, [this](double x, double y) {
        TakeClickedEstimate({x, y});
    });

    // Leaves 166 pixels of the screen free, up to a largest size: on 1920 × 1080 the window
    // becomes 1600 × 914.
    const QSize screen = AvailableScreenSize();
    resize(std::min(screen.width() - 166, 1600), std::min(screen.height() - 166, 1200));
    MoveIntoRoom(this);
    SetTitle("Analyze Propagated Wave");
    UsePane(*mImagePane);
    SetupMenuCallBacks();
    mImagePane->setFocus();
}

void TPropagatePeaksWindow::AddPanel(Qt::DockWidgetArea area, const QString &title, QWidget *panel)
{
    UseSmallFont(panel);
    auto *const scroll = new TScrollArea(panel);
    auto *const dock = new QDockWidget(title);
    dock->setObjectName(area == Qt::RightDockWidgetArea ? "findings" : "controls");
    dock->setAllowedAreas(area);
    // Floating is the only feature granted, so a panel can't be closed and its controls can't get
    // lost.
    dock->setFeatures(QDockWidget::DockWidgetFloatable);
    const QSize size = panel->sizeHint();
    // The panel at the side must be wide enough for its rows and scrolls when it is too low; the
    // one below gets no more height than its content needs, which leaves the rest to the panes.
    if (area == Qt::RightDockWidgetArea)
        scroll->setMinimumWidth(size.width() + 20);
    else
        scroll->setMaximumHeight(size.height() + 16);
    dock->setWidget(scroll);
    addDockWidget(area, dock);
}

QWidget *TPropagatePeaksWindow::NewPeakGroup()
{
    auto *const lattice = new QGroupBox("Using Lattice Information");
    auto *const rows = new QVBoxLayout(lattice);
    rows->addWidget(Control(kFindPeaksAtLattice));
    rows->addWidget(Row({Control(kUseMotif), new QLabel("Min XCF"), Control(kXcfValue)}));
    auto *const group = new QGroupBox("Peak Determination");
    auto *const grid = new QGridLayout(group);
    grid->addWidget(Control(kFindPeaks), 0, 0);
    grid->addWidget(Row({new QLabel("Peak Motif"), mMotifPane}), 1, 0, 2, 1);
    grid->addWidget(lattice, 0, 1, 2, 1);
    grid->addWidget(Control(kExtractPeakMotif), 2, 1);
    grid->addWidget(Row({new QLabel("Radius to Average Peak Values"), Control(kAverageRadius)}), 3, 0, 1, 2);
    return group;
}

QWidget *TPropagatePeaksWindow::NewPropagationGroup()
{
    auto *const group = new QGroupBox("Propagate Wave at Peak Positions");
    auto *const rows = new QVBoxLayout(group);
    rows->addWidget(Row({new QLabel("Voltage [kV]"), Control(kVoltage)}));
    rows->addWidget(Row({new QLabel("Sampling [Å/px]"), Control(kSampling)}));
    rows->addWidget(Row({new QLabel("Starting Focus"), Control(kStartFocus), new QLabel("Ending Focus"),
                         Control(kEndFocus)}));
    rows->addWidget(Row({new QLabel("Focus Step [Å]"), Control(kFocusStep)}));
    rows->addWidget(Row({Control(kStatus), Control(kPropagateWave)}));
    return group;
}

QWidget *TPropagatePeaksWindow::NewAnalysisGroup()
{
    // The group is itself a control with an id. Disabling it disables the controls in it, too, so
    // DiscardPaths needn't name them one by one.
    QWidget *const group = Control(kAnalyzeWave);
    auto *const rows = new QVBoxLayout(group);
    for (const int id : {kFitCircles, kShowCircles, kLogProgress})
        rows->addWidget(Control(id));
    rows->addStretch();
    return group;
}

QWidget *TPropagatePeaksWindow::NewFindings()
{
    auto *const panel = new QWidget;
    auto *const rows = new QVBoxLayout(panel);
    rows->setSpacing(4);
    // Ids begin at 0, so −1 can't be taken for a control.
    constexpr int kNone = -1;
    constexpr int kRows[][2] = {
        {kCreateHistogram, kNone},
        {kPlotFocusSeparations, kNone},
        {kFitCosines, kFitCommonPoint},
        {kFitToCommonPoint, kShowOnlyFittedPeaks},
        {kUseClickedEstimate, kNone},
        {kShowInitialEstimates, kNone},
        {kSetCommonPoint, kSetToOneZero},
        {kCommonPoint, kNone},
        {kSetToEstimate, kFindCommonPoint},
        {kShowCommonPoint, kNone},
        {kFitToCommonPoint2, kNone},
        {kShowCenterCircle, kShowCentersOnly},
        {kFitCenterCircle, kNone},
        {kFindFocusVariation, kShowDiagonals},
        {kCreateFocusPlot, kNone},
        {kSaveFittedData, kNone},
    };
    for (const auto &[left, right] : kRows)
        rows->addWidget(right == kNone ? Control(left) : Row({Control(left), Control(right)}));
    rows->addStretch();
    return panel;
}

void TPropagatePeaksWindow::ShowParameters()
{
    // A wave without a sampling in Å gets the one of the last propagation.
    const std::optional<DPoint> sampling = SamplingInAngstrom(*mWave);
    const double kV = double(SetupOf(*mWave).microscope.voltage);
    // The voltage typed last holds as long as the microscope's own is unchanged. After a run with
    // 200 typed for a microscope of 300 kV, the next wave of 300 kV shows 200 again, but one of 80
    // kV shows 80.
    if (kV != LastUsed.microscopeKV)
        LastUsed.kV = LastUsed.microscopeKV = kV;
    SetText(kVoltage, ShortText(LastUsed.kV));
    SetText(kSampling, QString::number(sampling ? sampling->x : LastUsed.sampling, 'f', 5));
    SetText(kStartFocus, ShortText(LastUsed.from));
    SetText(kEndFocus, ShortText(LastUsed.to));
    // A small step must not become 0.
    const double step = LastUsed.step;
    // With one decimal, 0.04 would read "0.0", which Propagate refuses. The absolute value is
    // compared because the step is negative when the focus runs downwards.
    SetText(kFocusStep, std::abs(step) < 0.1 ? ShortText(step) : QString::number(step, 'f', 1));
}

// --- what it shows

void TPropagatePeaksWindow::Enable(std::initializer_list<int> ids, bool enabled)
{
    for (const int id : ids)
        SetEnabled(id, enabled);
}

void TPropagatePeaksWindow::ShowPoint(const std::optional<DPoint> &point)
{
    // For −0.0004 the rounding gives −0, and adding 0.0 turns that into a plain 0.
    const auto shown = [](double value) { return std::round(1000 * value) / 1000 + 0.0; }; // no "-0.000"
    SetText(kCommonPoint,
            point ? QString::asprintf("xc = %.3f , yc = %.3f", shown(point->x), shown(point->y)) : QString());
}

void TPropagatePeaksWindow::ShowOptions()
{
    // Only what the boxes say is read anew. The clicked and estimated points in mOptions have no
    // box that holds them and go along unchanged.
    mOptions.circles = IsChecked(kShowCircles);
    mOptions.diagonals = IsChecked(kShowDiagonals);
    mOptions.commonPoint = IsChecked(kShowCommonPoint);
    mOptions.centreCircle = IsChecked(kShowCenterCircle);
    mOptions.centresOnly = IsChecked(kShowCentersOnly);
    mOptions.stretchesOnly = IsChecked(kShowOnlyFittedPeaks);
    mOptions.initialEstimates = IsChecked(kShowInitialEstimates);
    mOptions.clickedEstimate = IsChecked(kUseClickedEstimate);
    mGraphPane->SetOptions(mOptions);
}

/// Those that begin at the longest steps, once there is what they go on from.
void TPropagatePeaksWindow::EnableFitsOfSteps()
{
    // False without paths, so this may be called at any time, also from DiscardPaths.
    const auto anyPath = [this](bool (*has)(const TPeakPath &path)) {
        return mPaths && std::any_of(mPaths->peaks.begin(), mPaths->peaks.end(), has);
    };
    // Step 0 is a valid longest step, hence the comparison with ≥. A circle must be there as well,
    // so the order of fitting circles and plotting separations doesn't matter.
    const bool hasSteps = anyPath([](const TPeakPath &path) { return path.circle && path.longestStep >= 0; });
    const bool hasStretches = anyPath([](const TPeakPath &path) { return path.stretchEnd > 0; });
    Enable({kFitCosines, kFitCommonPoint}, hasSteps);
    // hasStretches can be true only if mPaths exists, so it must stand first to guard the access
    // after it.
    Enable({kFitToCommonPoint}, hasStretches && mPaths->commonPoint);
}

void TPropagatePeaksWindow::ForgetEstimates()
{
    // Only the estimates go. The common point in mPaths is kept, and callers decide what the
    // read-out shows next.
    mOptions.clicked.reset();
    mOptions.estimated.reset();
}

void TPropagatePeaksWindow::DiscardPaths()
{
    // The pane holds a plain pointer to the paths and must let go of it before they are destroyed.
    mGraphPane->SetPaths(nullptr);
    mPaths.reset();
    Enable({kAnalyzeWave, kPlotFocusSeparations, kCreateHistogram, kFindCommonPoint, kSetToEstimate,
            kFitToCommonPoint2, kFitCenterCircle, kFindFocusVariation, kCreateFocusPlot, kShowCommonPoint,
            kShowCenterCircle, kShowCentersOnly, kSaveFittedData},
           false);
    // Needs mPaths to be empty already, as it judges by the paths that are there.
    EnableFitsOfSteps();
    ForgetEstimates();
    ShowPoint({});
    ShowOptions();
}

// --- the peaks

/// The list may be a new one, too.
void TPropagatePeaksWindow::FollowPeakList()
{
    TPeakList *const peaks = PeaksOf(*mImagePane);
    // Messages of this code come to RespondToMessage, which takes the path of a deleted peak away.
    // The link is made here because each new list needs it.
    if (peaks)
        LinkListeners(peaks, this, Code("dlPk"));
    if (!mPaths)
        return;
    // Number and place must both agree, so a peak that has been moved counts as another one, whose
    // path is no longer true.
    const auto isPathOf = [](const TPeakPath &path, const std::unique_ptr<TPeak> &peak) {
        return path.id == peak->id && path.x == peak->x && path.y == peak->y;
    };
    const std::vector<TPeakPath> &paths = mPaths->peaks;
    // With both ends given, std::equal compares the lengths, too: five paths and six peaks don't
    // match. The order counts as well, since paths and peaks share their indices, and the selected
    // index can be passed on as it is.
    if (peaks && std::equal(paths.begin(), paths.end(), peaks->Peaks().begin(), peaks->Peaks().end(), isPathOf))
        mGraphPane->Select(peaks->selectedIndex);
    else
        DiscardPaths();
}

void TPropagatePeaksWindow::RemovePath(int index)
{
    // Peaks may be deleted before there are any paths, and then nothing is to be done.
    if (!mPaths || index < 0 || index >= int(mPaths->peaks.size()))
        return;
    // Removed at the same index as the peak, so the remaining paths still match the list and
    // survive the next FollowPeakList.
    mPaths->peaks.erase(mPaths->peaks.begin() + index);
    mGraphPane->RemovePath(index);
    // Without a path the analysis has nothing to work on, so buttons and estimates go back to
    // their first state.
    if (mPaths->peaks.empty())
        DiscardPaths();
}

void TPropagatePeaksWindow::RespondToMessage(TMessage *message)
{
    if (message->code != Code("dlPk"))
        return TWindow::RespondToMessage(message);
    RemovePath(*static_cast<const int *>(message->data));
}

void TPropagatePeaksWindow::SelectPeak(int index)
{
    TPeakList *const peaks = PeaksOf(*mImagePane);
    if (!peaks)
        return;
    // The request goes to the peak list, and what it then holds as selected is given to the graph.
    // Thus both panes mark the same peak, even if the list decides otherwise.
    TMessage message{nullptr, Code("slPk"), &index};
    peaks->RespondToMessage(&message);
    mGraphPane->Select(peaks->selectedIndex);
    if (const TPeak *const peak = peaks->GetPeak(peaks->selectedIndex))
        PrintToLog(QString::asprintf("Peak at %.2f, %.2f", peak->x, peak->y));
}

/// Here arrive the keys that no field and no pane has used.
void TPropagatePeaksWindow::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool deletes = key == Qt::Key_Delete || key == Qt::Key_Backspace
                         || (key == Qt::Key_X && event->modifiers() & Qt::ControlModifier);
    TPeakList *const peaks = PeaksOf(*mImagePane);
    if (!deletes || !peaks || peaks->selectedIndex < 0)
        return TWindow::keyPressEvent(event);
    // Propagate handles events after every plane, so a key can arrive in the middle of a run. The
    // image pane is locked then, but this window isn't.
    if (!TJobGuard::MayStart()) // which may go through the peaks
        return;
    // A copy, because the place of the peak is needed once more after the list has dealt with the
    // message.
    int index = peaks->selectedIndex;
    TMessage message{nullptr, Code("dlPk"), &index};
    peaks->RespondToMessage(&message);
    RemovePath(index);
}

// --- commands

bool TPropagatePeaksWindow::handleCommand(int id)
{
    if (!Control(id))
        return TWindow::handleCommand(id);
    // Scripts and other commands may have changed the peaks since the last drawing. Checked here,
    // outdated paths are gone before any fit can use them.
    FollowPeakList();
    switch (id) {
    case kSetCommonPoint:
        mGraphPane->picksEstimate = IsChecked(id);
        return true;
    // Unlike a click, this sets the common point of the paths at once. Without paths it stays an
    // estimate, which the next successful propagation forgets.
    case kSetToOneZero:
        TakeClickedEstimate({1, 0});
        if (mPaths) {
            mPaths->commonPoint = mOptions.clicked;
            Enable({kFitToCommonPoint2});
        }
        break;
    case kSetToEstimate:
        if (!mPaths || !mOptions.clicked)
            return true;
        mPaths->commonPoint = mOptions.clicked;
        // The foci were found for another common point. The paths must first be fitted to the new
        // one, which opens the search for the focus variation again.
        Enable({kFindFocusVariation, kCreateFocusPlot}, false);
        Enable({kFitToCommonPoint2});
        break;
    case kUseClickedEstimate:
        SetEnabled(kSetToEstimate, IsChecked(id));
        // The read-out changes between the two estimates and becomes empty if the chosen one
        // doesn't exist.
        ShowPoint(IsChecked(id) ? mOptions.clicked : mOptions.estimated);
        Enable({kShowCommonPoint});
        break;
    case kShowCentersOnly:
        if (IsChecked(id))
            SetChecked(kShowDiagonals, 0);
        break;
    default:
        // Boxes and fields need no job; for them the update below is enough.
        if (qobject_cast<QPushButton *>(Control(id))) {
            // If another job is running, the guard is false and the press has no effect beyond the
            // update.
            const TJobGuard job;
            if (job)
                RunForUser([&] { RunJob(id); });
        }
    }
    // Done after each job, also one that ended early, as a fit may have added or removed what
    // later fits begin with.
    EnableFitsOfSteps();
    ShowOptions();
    return true;
}

void TPropagatePeaksWindow::TakeClickedEstimate(const DPoint &estimate)
{
    // This is an estimate only: the common point of the paths stays until "Set To Estimate" takes
    // it over or a search starts from it.
    mOptions.clicked = estimate;
    // One press of the button is good for one click, so the mode ends here and the button comes up
    // again.
    mGraphPane->picksEstimate = false;
    SetChecked(kSetCommonPoint, 0);
    SetChecked(kUseClickedEstimate, 1);
    SetChecked(kShowInitialEstimates, 1);
    Enable({kSetToEstimate});
    ShowPoint(estimate);
    ShowOptions();
}

void TPropagatePeaksWindow::RunJob(int id)
{
    const bool logs = IsChecked(kLogProgress);
    if (logs) {
        OpenLogWindow();
        raise(); // the log beside it, not over it
    }
    // These commands work on the wave and its peaks and need no paths. Those in the second switch
    // are reached only when mPaths exists.
    switch (id) {
    case kPropagateWave: return Propagate();
    // The command may have replaced the list, so the paths are compared with it at once.
    case kFindPeaks: RunCommand("doFindPeaks"); return FollowPeakList();
    case kExtractPeakMotif: return FindMotif();
    case kFindPeaksAtLattice: return FindPeaksAtLattice();
    }
    if (!mPaths)
        return;
    switch (id) {
    case kFitCircles:
        FitCircles(*mPaths, logs);
        // New circles make the old estimates meaningless. The fits that rest on a common point are
        // closed until one has been set or found for these circles.
        ForgetEstimates();
        ShowPoint({});
        Enable({kFitToCommonPoint2, kFindFocusVariation, kCreateFocusPlot}, false);
        Enable({kCreateHistogram, kFindCommonPoint, kFitCenterCircle});
        break;
    case kCreateHistogram:
        ShowRadiusHistogram(*mPaths);
        break;
    case kPlotFocusSeparations:
        // Has to precede the graph's follow-up: EnableFitsOfSteps looks at the longest steps
        // afterwards and opens the cosine fits if there are circles, too.
        FindLongestSteps(*mPaths);
        ShowSeparations(*mPaths);
        Enable({kCreateFocusPlot});
        break;
    case kFitCosines:
        FitStretches(*mPaths);
        break;
    case kFitCommonPoint: {
        // Kept so that HasLikelyCommonPoint can put it back if the new one is refused.
        const std::optional<DPoint> before = mPaths->commonPoint;
        FindCommonPointFromSteps(*mPaths);
        if (HasLikelyCommonPoint(before))
            ShowPoint(mPaths->commonPoint);
        break;
    }
    case kFitToCommonPoint:
        FitStretchesToCommonPoint(*mPaths, logs);
        break;
    case kFindCommonPoint:
        // On failure the buttons stay as they were, since the earlier common point counts again.
        if (!FindCommonPointOfCircles())
            return;
        ShowPoint(mPaths->commonPoint);
        Enable({kFindFocusVariation}, false);
        Enable({kFitToCommonPoint2, kShowCommonPoint});
        break;
    case kFitToCommonPoint2:
        if (!mPaths->commonPoint)
            return;
        FitToCommonPoint(*mPaths, logs);
        // The estimates have done their work and are no longer drawn, but the point that was used
        // remains in the read-out.
        ForgetEstimates();
        ShowPoint(mPaths->commonPoint);
        // The circles now obey the common point, and a free fit would undo that. "Fit Circles"
        // opens again only after another propagation.
        Enable({kFitCircles, kFindCommonPoint, kSetToEstimate, kShowCenterCircle, kShowCentersOnly}, false);
        Enable({kFindFocusVariation});
        // The clicked point has just been forgotten, so a ticked box would lead the next search to
        // a message instead of a result.
        for (const int box : {kUseClickedEstimate, kShowCenterCircle, kShowCentersOnly})
            SetChecked(box, 0);
        break;
    case kFitCenterCircle:
        FitCentreCircle(*mPaths, logs);
        Enable({kShowCenterCircle, kShowCentersOnly});
        SetChecked(kShowCenterCircle, 1);
        SetChecked(kShowCentersOnly, 0);
        break;
    case kFindFocusVariation:
        FindFocusVariation(*mPaths);
        SetChecked(kShowDiagonals, 1);
        SetChecked(kShowCentersOnly, 0);
        // Saving opens only here, when the last columns of the table, too, have been worked out.
        Enable({kCreateFocusPlot, kSaveFittedData});
        Enable({kFindCommonPoint, kSetToEstimate, kFitToCommonPoint2}, false);
        break;
    case kCreateFocusPlot:
        // With the size of the wave, each disc lies on the same pixels as its peak.
        ShowFocusPlate(*mPaths, mWave->width, mWave->height);
        break;
    case kSaveFittedData:
        SaveFittedData(*mPaths, *mWave);
        break;
    }
}

void TPropagatePeaksWindow::Propagate()
{
    if (!HoldNumbers({kVoltage, kSampling, kStartFocus, kEndFocus, kFocusStep}))
        return;
    constexpr double kFarthest = 1e9, kMostSteps = 1e5;
    const TPeakList *const peaks = PeaksOf(*mImagePane);
    if (!peaks || peaks->Count() == 0)
        return ShowMessage(kNoPeaks);
    TFocusPlanes planes{Number(kStartFocus), Number(kEndFocus)};
    // The count is rounded, so the typed step is adapted to reach the ending focus: from 0 to 20
    // with 3 gives 6.67, thus 7 steps of about 2.86. Its sign doesn't matter, as the direction
    // follows from the two foci.
    const double steps = std::round(std::abs((planes.to - planes.from) / Number(kFocusStep)));
    // A step of 0 gives infinity, or NaN if both foci are equal, too. NaN fails every comparison,
    // which is why the test is written as "not at least 1".
    if (!(steps >= 1) || !std::isfinite(steps) || std::max(std::abs(planes.from), std::abs(planes.to)) > kFarthest)
        return ShowMessage("The focus step must not be 0, and the focus must change by at least one step");
    // Reckoned with four floats for each peak and step, against half the memory: 1000 peaks and
    // 10000 steps take 160 MB. The product is formed in double and can't overflow, and the limit
    // on steps makes the conversion to int below possible.
    if (steps > kMostSteps || steps * peaks->Count() * 4 * sizeof(float) > 0.5 * double(InstalledMemory()))
        return ShowMessage("These are too many planes. Please choose a larger focus step");
    planes.steps = int(steps);
    const double kV = Number(kVoltage), sampling = Number(kSampling);
    // The field holds the sampling along x, and y keeps the proportion of the wave: 0.2 typed for
    // a wave of 0.1 by 0.11 gives 0.22. If the ratio is unusable, the pixels count as square.
    const double ratio = double(mWave->samplingY) / double(mWave->samplingX);
    const DPoint samplings(sampling, IsAboveZero(ratio) ? ratio * sampling : sampling);

    // Planes take the place of the wave where it is shown, and nobody changes the peaks.
    const auto show = [this](TImage *image) {
        // The view is read before the image changes and set again after it, so that zoom and place
        // stay the same while planes follow each other.
        const auto x = float(mImagePane->xOffset), y = float(mImagePane->yOffset), zoom = float(mImagePane->zoom);
        mImagePane->SetImage(image);
        mImagePane->SetView(x, y, zoom);
    };
    // A separate image receives the values of each plane, so mWave stays the unpropagated wave
    // that the other commands use.
    const auto plane = TRef<TImage>::Adopt(new TImage(*mWave));
    mImagePane->pressEnabled = mImagePane->keyEnabled = false;
    auto paths = FollowPeaks(*mWave, *peaks, planes, float(kV), samplings, [&](double focus, const TArray &values) {
        plane->array = values;
        plane->ContentChanged();
        // True for the first plane; later ones only renew the values of the image already shown.
        if (mImagePane->ShownImage() != plane.Get())
            show(plane.Get());
        plane->ShowNewValues();
        SetText(kStatus, QString::asprintf("Focus Shift = %.0f", focus));
        // Lets the panes draw the plane. User input gets in here as well, hence the locked pane
        // and the job guards.
        ProcessEvents();
    });
    mImagePane->pressEnabled = mImagePane->keyEnabled = true;
    // If no plane was ever shown, the wave is still in place and the view needn't be touched.
    if (mImagePane->ShownImage() == plane.Get())
        show(mWave.Get());
    SetText(kStatus, "-");
    // Without a result the former paths and all that was fitted to them remain in use.
    if (!paths)
        return;
    // The voltage of the microscope is carried over, as ShowParameters compares the next wave with
    // it and not with the typed one.
    LastUsed = {planes.from, planes.to, planes.Step(), sampling, kV, LastUsed.microscopeKV};
    for (const int box : {kShowCenterCircle, kShowCentersOnly})
        SetChecked(box, 0);
    // This follows the boxes above, whose state it passes on, and comes before the new paths
    // arrive, so that the pane never points to old ones.
    DiscardPaths();
    mPaths = std::move(paths);
    mGraphPane->SetPaths(&*mPaths);
    // "Fit Circles" is named besides its group, because fitting to the common point disables it on
    // its own.
    Enable({kAnalyzeWave, kFitCircles, kPlotFocusSeparations});
    // Hands the selection in the peak list over to the new paths.
    FollowPeakList();
}

bool TPropagatePeaksWindow::FindCommonPointOfCircles()
{
    const bool isClicked = IsChecked(kUseClickedEstimate);
    if (isClicked && !mOptions.clicked) {
        ShowMessage("Estimated Common Point Has Not Been Set");
        return false;
    }
    // Three sources in this order: the user's click, the intersections if Alt is held down, and
    // otherwise the usual estimate.
    const std::optional<DPoint> estimate = isClicked        ? mOptions.clicked
                                           : IsAltKeyDown() ? EstimateFromIntersections(*mPaths)
                                                            : EstimateCommonPoint(*mPaths);
    // Emptied first, so that without an estimate the check below doesn't judge the old point as if
    // it had just been found.
    const std::optional<DPoint> before = std::exchange(mPaths->commonPoint, std::nullopt);
    if (estimate)
        FindCommonPoint(*mPaths, *estimate, IsChecked(kLogProgress));
    // A result that began at the user's own point isn't questioned. Only one from a computed
    // estimate must prove likely.
    if (!isClicked && !HasLikelyCommonPoint(before))
        return false;
    mOptions.estimated = estimate;
    return true;
}

/// False after a message; then the one before counts again.
bool TPropagatePeaksWindow::HasLikelyCommonPoint(const std::optional<DPoint> &before)
{
    if (IsCommonPointNearBackground(*mPaths))
        return true;
    mPaths->commonPoint = before;
    ShowMessage("The paths don't tell where the circles have their common point. Please follow the wave further on "
                "both sides of the focus, or set the point by a click or \"Set to 1,0\"");
    return false;
}

void TPropagatePeaksWindow::FindMotif()
{
    const TPeakList *const peaks = PeaksOf(*mImagePane);
    if (!peaks || peaks->Count() == 0)
        return ShowMessage(kNoPeaks);
    // Sorted apart from the list, whose order must stay, since paths are matched with peaks by
    // their place in it.
    TPeakArray sorted(*peaks);
    sorted.SortByValue(1);
    const TRef<TImage> motif =
        FindAveragePeakMotifAlongLattice(*ShownPart(*mWave), LatticeOf(*mImagePane), sorted, 5);
    // The former motif stays in use if no new one is found.
    if (!motif)
        return;
    mMotif = motif;
    mMotifPane->SetImage(mMotif.Get());
    Enable({kUseMotif});
}

void TPropagatePeaksWindow::FindPeaksAtLattice()
{
    const TLattice *const lattice = LatticeOf(*mImagePane);
    if (!lattice)
        return ShowMessage("No Lattice has been defined");
    if (!HoldNumbers({kXcfValue}))
        return;
    const TRef<TImage> values = ShownPart(*mWave);
    // The least correlation plays a part only together with a motif, though its field must hold a
    // number in either case.
    auto peaks = mMotif && IsChecked(kUseMotif)
                     ? FindFittedPeaksAlongLattice(*values, *lattice, *mMotif, float(Number(kXcfValue)))
                     : FindPeaksAlongLattice(*values, *lattice, 2);
    // This comes before the count, so a selection without any peak in it ends with the message,
    // too, and the former peaks stay.
    if (TSelection *const selection = mImagePane->CurrentSelection())
        peaks->KeepPeaksInSelection(selection);
    if (peaks->Count() == 0)
        return ShowMessage("Failed to find any peaks at the lattice points");
    ReplacePeaks(*mImagePane, std::move(peaks));
    // Links the new list, and discards the paths unless its peaks are the same as before.
    FollowPeakList();
}
