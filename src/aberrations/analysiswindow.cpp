/*
 * Leads a complex wave through region, peaks, distances, shape functions, ideal wave, fitted
 * errors and focus. The numbers live in mAnalysis, and the panes show images made from its arrays.
 * Steps that depend on the scale call TakeScale first, and each step enables the buttons of those
 * that can follow, while ForgetIdealWave disables them again when the region changes. Selection
 * and display mode arrive as messages, and changed peaks are noticed when the wave pane repaints.
 * While mRunsStep is set, new peaks and regions wait until the step has ended.
 */
#include "aberrations/analysiswindow.h"

#include "aberrations/peakhistogram.h"
#include "core/host.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/waitcursor.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "documents/reconstructionsetup.h"
#include "documents/waverun.h"
#include "exitwave/focusscan.h"
#include "exitwave/wavecorrection.h"
#include "frame/imagewidget.h"
#include "frame/screen.h"
#include "processing/geometry.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTimer>

namespace {

/// Its phase as a whole means nothing: it is shown as if there were none, else columns would stand out in another part
/// of each wave.
TRef<TImage> WaveInAngstrom(const TImage &wave)
{
    auto copy = TRef<TImage>::Adopt(new TImage(wave));
    // A wave without a known sampling is taken as 1 Å per pixel.
    const DPoint sampling = SamplingInAngstrom(wave).value_or(DPoint(1, 1));
    copy->SetCalibration(sampling.x, sampling.y, kAngstrom);
    copy->shownTurn = TurnToReal(wave.array);
    copy->name = wave.name;
    return copy;
}

/// Waves open with their modulus, which thin columns don't change. In the imaginary part these are as high as in the
/// phase, and thick ones have no jumps by 2π.
int FirstPart(const TImage &wave)
{
    return wave.complexDisplayMode == kShowModulus ? kShowImaginary : wave.complexDisplayMode;
}

IRect MiddleSquare(const TImage &wave)
{
    // A wave of 1024 × 100 gives side 100, left 462 and top 0, so the square is {462, 0, 562,
    // 100}. From 128 pixels up in both directions the side stays 128.
    const int side = std::min({wave.width, wave.height, 128});
    const int left = (wave.width - side) / 2, top = (wave.height - side) / 2;
    return {left, top, left + side, top + side};
}

} // namespace

// mWave has to stay declared before mAnalysis in the class: members are initialised in that order,
// and mAnalysis is built from *mWave.
TAnalyzeAberrationWindow::TAnalyzeAberrationWindow(const TImage &wave, const TPeakList *peaks,
                                                   const std::optional<IRect> &region)
    : mWave(WaveInAngstrom(wave)), mAnalysis(*mWave), mDisplayMode(FirstPart(wave))
{
    // Comes first, as the lines below use the panes and look up fields by name, and Control
    // dereferences whatever findChild returns.
    BuildControls();
    Control<QLineEdit>("voltage").setText(QString::number(double(SetupOf(wave).microscope.voltage), 'g', 6));
    const bool hasRegion = region && region->Width() > 0 && region->Height() > 0;
    // A region without width or height counts as none, so the analysis starts with an area that
    // has pixels.
    mAnalysis.SetRegion(hasRegion ? *region : MiddleSquare(wave));
    ShowWaves();
    mWavePane->SetSelectionRect(mAnalysis.Region());
    if (peaks)
        mWavePane->AddDisplayObject(new TPeakList(*peaks));
    PeaksChanged();
    for (TImageWidget *const pane : {mWavePane, mRegionPane, mIdealPane})
        LinkListeners(pane, this, Code("chIM"));
    // Starts after the region, its selection and the peaks are set, so that setting them up isn't
    // taken for a change made by the user.
    ListenTo(Code("chsl"));
    mWavePane->installEventFilter(this);
    resize(1100, 790);
    MoveIntoRoom(this);
    SetTitle("Analyze Aberrations for " + mWave->name);
    UsePane(*mWavePane);
    SetupMenuCallBacks();
}

/// Here arrive those that no field and no pane has used.
void TAnalyzeAberrationWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Period && event->modifiers() & Qt::ControlModifier)
        StopFlag = true;
    else
        TWindow::keyPressEvent(event);
}

void TAnalyzeAberrationWindow::ZoomToRegion()
{
    mWavePane->ZoomToSelection();
}

void TAnalyzeAberrationWindow::RespondToMessage(TMessage *message)
{
    // The data of "chsl" is only compared with the pane, so selections elsewhere change nothing.
    // That of "chIM" is read as an image, and a message without one is passed over.
    if (message->code == Code("chsl")) {
        if (message->data == mWavePane)
            TakeRegion();
    } else if (message->code == Code("chIM")) {
        if (const auto *const image = static_cast<const TImage *>(message->data))
            TakeDisplayMode(image->complexDisplayMode);
    }
}

/// Peaks change by clicks, keys, menus, tables and scripts. All of them repaint the pane.
bool TAnalyzeAberrationWindow::eventFilter(QObject *watched, QEvent *event)
{
    // The timer puts the work off until painting is over, since it changes what is being painted.
    // Several paints may queue several calls, which is why TakePeaks compares the places once
    // more.
    if (watched == mWavePane && event->type() == QEvent::Paint && PeakPlaces() != mKnownPeaks)
        QTimer::singleShot(0, this, [this] { TakePeaks(); });
    return TWindow::eventFilter(watched, event);
}

// --- what the panes show

/// What was made of the wave comes from where it does.
void TAnalyzeAberrationWindow::Describe(TImage &image) const
{
    image.complexDisplayMode = mDisplayMode;
    image.SetCalibration(mAnalysis.Sampling().x, mAnalysis.Sampling().y, kAngstrom);
    image.ComeFrom(*mWave);
    image.run = mWave->run;
}

/// An image that is there keeps its zoom and its colours.
void TAnalyzeAberrationWindow::Show(TImageWidget &pane, const TArray &wave, const QString &name)
{
    const TRef<TImage> old = pane.image;
    // The array can be replaced in place only if the image is of real space and of the same size.
    // Otherwise the pane gets a new image, at the end, when it has its values, calibration and
    // name.
    const bool isNew = !old || !old->InRealSpace() || old->width != wave.width || old->height != wave.height;
    const TRef<TImage> image = isNew ? TRef<TImage>::Adopt(new TImage(wave)) : old;
    image->array = wave;
    image->ValuesChanged();
    Describe(*image);
    image->shownTurn = mWave->shownTurn;
    image->SetName(name + mWave->name);
    if (isNew)
        pane.SetImage(image.Get());
}

void TAnalyzeAberrationWindow::ShowWaves()
{
    Show(*mWavePane, mAnalysis.Wave(), mAnalysis.IsWaveCorrected() ? "Corrected " : "");
    ShowRegion();
}

void TAnalyzeAberrationWindow::ShowRegion()
{
    Show(*mRegionPane, mAnalysis.RegionWave(), mAnalysis.IsRegionCorrected() ? "Corrected " : "");
}

/// The first showing of a shape has a smooth profile.
void TAnalyzeAberrationWindow::ShowShape(int type, bool isSmooth)
{
    constexpr int kOversampling = 4;
    const TShapeFunctions &shapes = *mAnalysis.Shapes();
    mShapePane->SetImage(TRef<TImage>::Adopt(new TImage(shapes.Shape(type))).Get());
    // Values lie in pairs of real and imaginary part, one pair for each distance: the imaginary
    // part at distance 3 is at index 2 · 3 + 1 = 7.
    const TArray function = shapes.Function(type);
    const auto show = [&](TGraphWidget &graph, int part) {
        const int count = function.width;
        const auto valueAt = [&](int distance) { return function.Read()[2 * distance + part]; };
        if (!isSmooth) {
            const auto profile = TRef<TImage>::Adopt(new TImage(count, 1));
            for (int i = 0; i < count; ++i)
                profile->SetPixel(i, 0, valueAt(i));
            return graph.SetImage(profile.Get());
        }
        // Both sides of the middle, so that the resampled line has no edge there.
        TImage line(2 * count, 1);
        // With count 5 the distances run 4, 4, 3, 2, 1, 0, 1, 2, 3, 4. The middle is pixel 5 of
        // 10, and the first pixel, at distance 5, takes the last value there is. After resampling
        // only the half from the middle on is shown.
        for (int i = 0; i < 2 * count; ++i)
            line.SetPixel(i, 0, valueAt(std::min(std::abs(i - count), count - 1)));
        Oversample(line, kOversampling);
        graph.SetImage(TRef<TImage>::Adopt(new TImage(line, {line.width / 2, 0, line.width, 1})).Get());
    };
    show(*mRealGraph, 0);
    show(*mImaginaryGraph, 1);
}

/// What the panes show of the wave is the same part in all of them. Peaks are as high as it is
/// there.
void TAnalyzeAberrationWindow::TakeDisplayMode(int mode)
{
    if (mode == mDisplayMode)
        return;
    // Set before the loop: UpdateDisplay leads back into this method, which must then find the
    // mode equal and return, else the calls would nest.
    mDisplayMode = mode;
    for (TImageWidget *const pane : {mWavePane, mRegionPane, mIdealPane})
        if (pane->image && pane->image->complexDisplayMode != mode) {
            pane->image->complexDisplayMode = mode;
            pane->image->UpdateDisplay(); // which tells this window, that knows it already
        }
    PeaksChanged();
}

void TAnalyzeAberrationWindow::TakePeaks()
{
    // A running step uses the peaks, so the call is repeated when it has ended, and compares with
    // what is there by then.
    if (mRunsStep)
        TJobGuard::WhenIdle(this, [this] { TakePeaks(); });
    else if (PeakPlaces() != mKnownPeaks)
        PeaksChanged();
}

/// From the selection, made square. Without one the region stays, and is shown again.
void TAnalyzeAberrationWindow::TakeRegion()
{
    if (mRunsStep)
        return TJobGuard::WhenIdle(this, [this] { TakeRegion(); });
    const IRect old = mAnalysis.Region();
    const TSelection *const selection = mWavePane->CurrentSelection();
    const IRect selected = selection ? selection->imageRect.ToIRect() : old;
    // An empty selection would leave nothing to analyse, so the old region is drawn again as the
    // selection.
    if (!selection || selected.Width() <= 0 || selected.Height() <= 0)
        return mWavePane->SetSelectionRect(old);
    if (selected == old)
        return;
    // The longer side counts, and the upper left corner stays: 100 × 60 at (10, 20) becomes {10,
    // 20, 110, 120}.
    const int side = std::max(selected.Width(), selected.Height());
    if (selected.Width() != selected.Height())
        mWavePane->SetSelectionRect({selected.left, selected.top, selected.left + side, selected.top + side});
    // Read back from the pane, so that the analysis uses just the rectangle that is shown.
    mAnalysis.SetRegion(mWavePane->CurrentSelection()->imageRect.ToIRect());
    ShowRegion();
    ForgetIdealWave();
    ShowPeakCopies();
}

/// All that follows from the region or the wave.
void TAnalyzeAberrationWindow::ForgetIdealWave()
{
    // These need distances, shapes, an ideal wave or errors of the former region. FindDistances,
    // FitShapes, BuildIdealWave, FitAberrations, ApplyCorrections and CheckFocus enable them again
    // one after the other.
    Enable({"shapeFunction", "symmetrize", "applyAberrations", "correctAberrations", "fitAberrations", "fitAberrations2",
            "createAberratedWave", "checkFocus", "dFocusText", "dFocus"},
           false);
    if (TPeakList *const peaks = PeaksOf(*mIdealPane))
        mIdealPane->RemoveDisplayObject(peaks);
    mIdealPane->SetImage(nullptr);
    mRealGraph->SetImage(nullptr);
    mImaginaryGraph->SetImage(nullptr);
    mShapePane->SetImage(nullptr);
}

/// Sampling and voltage from their fields.
bool TAnalyzeAberrationWindow::TakeScale()
{
    const std::optional<double> sampling = Number("calibration", "The calibration", 0.0001, 1000);
    // Read only if the calibration is valid, so that a bad entry there brings one message and not
    // two.
    const std::optional<double> voltage = sampling ? Number("voltage", "The voltage", 0.1, 100000) : std::nullopt;
    if (!voltage)
        return false;
    // Unchanged numbers leave everything as it is, which lets each step call this first. Comparing
    // x is enough, as SetScale takes one sampling for both directions.
    if (*sampling == mAnalysis.Sampling().x && *voltage == mAnalysis.Voltage())
        return true;
    mAnalysis.SetScale(*sampling, *voltage);
    // The listed errors depend on sampling and voltage, so they are written anew. The images below
    // keep their values and get only the new calibration.
    ShowErrors();
    ShowRegion();
    for (TImageWidget *const pane : {mWavePane, mRegionPane, mIdealPane})
        if (pane->image)
            pane->image->SetCalibration(mAnalysis.Sampling().x, mAnalysis.Sampling().y, kAngstrom);
    return true;
}

// --- the ideal wave

bool TAnalyzeAberrationWindow::FindDistances()
{
    if (!TakeScale())
        return false;
    const std::vector<DPoint> places = PeakPlaces();
    if (IsPreset("maxR")) // next to columns that are no peaks the errors would hide
        SetPreset("maxR", ColumnRadius(places));
    const std::optional<double> reach = Number("maxR", "The maximum distance", 2, 1000);
    if (!reach)
        return false;
    const TWaitCursor waiting;
    const std::vector<int> types = PeakTypes();
    // Peaks of no type (−1) are left out. Places become relative to the region's corner: with the
    // region at (256, 192), a peak at (300, 210) goes in as (44, 18).
    std::vector<TAtomColumn> columns;
    for (std::size_t i = 0; i < places.size(); ++i)
        if (types[i] >= 0)
            columns.push_back({places[i].x - mAnalysis.Region().left, places[i].y - mAnalysis.Region().top, types[i]});
    // Without types in the histogram one is assumed. The reach is cut to whole pixels, so 7.9
    // counts as 7.
    if (!mAnalysis.FindDistances(columns, std::max(int(mHistogram->Types().size()), 1), int(*reach)))
        return false;
    Enable({"symmetrize", "spinBox"}, false); // until there are shape functions for them
    Enable({"shapeFunction", "resetAnalysis"});
    return true;
}

bool TAnalyzeAberrationWindow::FitShapes()
{
    const TWaitCursor waiting;
    if (!TakeScale() || !mAnalysis.FitShapes())
        return false;
    const int types = mAnalysis.Shapes()->Types();
    auto &number = Control<QSpinBox>("spinBox");
    // Keeps setRange and setValue from sending valueChanged. The first shape is shown below
    // instead, smooth. The box counts from 1, ShowShape from 0.
    const QSignalBlocker blocker(number);
    number.setRange(1, types);
    number.setValue(1);
    number.setEnabled(types > 1);
    ShowShape(0, true);
    Enable({"symmetrize"});
    return true;
}

void TAnalyzeAberrationWindow::BuildIdealWave()
{
    if (!TakeScale())
        return;
    mAnalysis.BuildIdealWave();
    Show(*mIdealPane, mAnalysis.IdealWave(), "Ideal ");
    ShowPeakCopies();
    Enable({"fitAberrations", "fitAberrations2"});
}

void TAnalyzeAberrationWindow::CreateIdealWave()
{
    // Stops at the first step that fails, as each one needs the result of the one before.
    if (FindDistances() && FitShapes())
        BuildIdealWave();
}

// --- the errors

void TAnalyzeAberrationWindow::ShowErrors()
{
    SetList("aberrations", mAnalysis.Coefficients());
    SetList("aberrations2", mAnalysis.Sizes());
}

void TAnalyzeAberrationWindow::FitAberrations()
{
    if (!TakeScale())
        return;
    const TWaitCursor waiting;
    TAberrationAnalysis::TFitOptions options;
    // Each check box is found by its label in lower case, so a changed label needs the same change
    // in the object name. Terms keep the order of AberrationTerms.
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i)
        options.terms[i] = Control<QCheckBox>(QByteArray(AberrationTerms[i].label).toLower()).isChecked();
    options.isSmoothed = Control<QCheckBox>("butterWorth").isChecked();
    // If the group is ticked but "circular" isn't, the mask that TFitOptions starts with stays.
    if (!Control<QGroupBox>("mask").isChecked())
        options.mask = options.kNoMask;
    else if (Control<QRadioButton>("circular").isChecked())
        options.mask = options.kCircularMask;
    options.showsPhases = Control<QCheckBox>("testSpiral").isChecked();
    // Errors and region are shown whether or not the fit succeeded; only the notice about likeness
    // depends on it.
    const bool isFitted = mAnalysis.Fit(options);
    ShowErrors();
    ShowRegion();
    Enable({"createAberratedWave", "applyAberrations", "printAberrations", "correctAberrations"});
    // After a new fit the button scans again before it applies a focus.
    SetChecksFocus(true);
    // Of simulated crystals, thin and thick, this tells most wrong fits, and few that are right.
    constexpr double kLeastLikeness = 0.7;
    if (isFitted && mAnalysis.Likeness() < kLeastLikeness)
        ShowNotice("The symmetrized wave hardly resembles the wave, and these errors may be wrong: the peaks aren't the "
                   "columns, or the wave is out of focus. Thick columns stand out as minima of the real part: press "
                   "\"Reset Analysis\", choose \"Display Real Part\" with a right click on the wave, tick \"Find "
                   "Minima\", and find the peaks again.");
}

void TAnalyzeAberrationWindow::ApplyCorrections()
{
    if (!TakeScale())
        return;
    const TWaitCursor waiting;
    // Read before the wave changes and given back after PeaksChanged: the histogram assigns types
    // by height, and in the corrected wave a peak may have left its range.
    const std::vector<int> types = PeakTypes();
    // The correction can shift the wave, and the peaks go with it: a move of (−1.5, 0.5) takes a
    // peak from (40, 52) to (38.5, 52.5).
    const DPoint move = mAnalysis.ApplyCorrections();
    if (const TPeakList *const peaks = PeaksOf(*mWavePane))
        for (const auto &peak : peaks->Peaks()) {
            peak->x += move.x;
            peak->y += move.y;
        }
    ShowWaves();
    PeaksChanged();
    KeepTypes(types);
    Enable({"checkFocus"});
}

void TAnalyzeAberrationWindow::ShowNewImage(const TArray &wave, const QString &name) const
{
    const auto image = TRef<TImage>::Adopt(new TImage(wave));
    // Gives the display mode, calibration and origin. The turn of the phase is not passed on,
    // unlike in Show.
    Describe(*image);
    image->SetName(name);
    image->Show();
}

void TAnalyzeAberrationWindow::ShowCorrectedWave()
{
    if (TakeScale())
        ShowNewImage(mAnalysis.CorrectedWave(), "Corrected ExitWave");
}

void TAnalyzeAberrationWindow::PrintAberrations()
{
    if (TakeScale())
        WriteToLog(mAnalysis.Report());
}

void TAnalyzeAberrationWindow::ResetAnalysis()
{
    // The analysis is reset before anything is shown, as the panes and lists below read from it.
    // Types go before PeaksChanged, so that the peaks are taken up without them.
    mAnalysis.Reset();
    ForgetIdealWave();
    Enable({"printAberrations"}, false);
    ShowWaves();
    ClearTypes();
    PeaksChanged();
    ShowErrors();
}

// --- the focus

namespace {
constexpr double kMostFocus = 1e5;
}

void TAnalyzeAberrationWindow::SetChecksFocus(bool checks)
{
    mChecksFocus = checks;
    Control<QPushButton>("checkFocus").setText(checks ? "Check Focus" : "Apply Focus");
}

void TAnalyzeAberrationWindow::CheckOrApplyFocus()
{
    if (TakeScale())
        mChecksFocus ? CheckFocus() : ApplyFocus();
}

void TAnalyzeAberrationWindow::CheckFocus()
{
    const std::optional<double> first = Number("minFocus", "The focus", -kMostFocus, kMostFocus);
    const std::optional<double> last = first ? Number("maxFocus", "The focus", -kMostFocus, kMostFocus) : std::nullopt;
    if (!last)
        return;
    // The two ends may be typed in either order: 50 and −50 give from −50 to 50, which are 101
    // values one apart.
    const auto [from, to] = std::minmax({*first, *last});
    const int count = RoundToInt(to - from) + 1;
    const std::vector<double> deviations = mAnalysis.ScanFocus(float(from), count);
    if (deviations.empty())
        return;
    // The index is the distance from the start: the least deviation at index 30 means −50 + 30 =
    // −20. Of equal ones the first counts. The field gets a whole number.
    const auto least = std::min_element(deviations.begin(), deviations.end()) - deviations.begin();
    Control<QLineEdit>("dFocus").setText(QString::number(from + double(least), 'f', 0));
    Enable({"dFocusText", "dFocus"});
    // The next press applies the value in the field, which can be edited before.
    SetChecksFocus(false);
    ShowFocusScan(float(from), deviations);
}

void TAnalyzeAberrationWindow::ApplyFocus()
{
    const std::optional<double> change = Number("dFocus", "The focus change", -kMostFocus, kMostFocus);
    // The result opens as an image of its own and mAnalysis keeps its wave, so another value can
    // be tried from the same start.
    if (change)
        ShowNewImage(mAnalysis.WaveAtFocus(float(*change)), "Focus Corrected ExitWave");
}
