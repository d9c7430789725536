/*
 * Finds peaks in the shown image or volume and fits Gaussians to them, singly or in pairs. A
 * search asks for criteria whose thresholds start from the extremes of the values; for an image on
 * a logarithmic scale TShownScale offers logarithms and turns the entered thresholds back into
 * values before the search. Found peaks become the peak list of the view or volume, and the fits
 * start from the list of the view. Events run during a dialog, so the fits look the list up after
 * it. When nothing is found or fitted, the earlier peaks stay.
 */
#include "core/host.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"
#include "peaks/fitresults.h"
#include "peaks/peakfind.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <algorithm>
#include <cmath>

// Peaks found in the shown image, and fitted.

namespace {

// --- finding them

/// What the dialog starts from: the values that there are, and the largest sensible radius.
struct TSearchedValues {
    // On the scale in which the thresholds are entered, so logarithms if areLogarithms is set.
    float least, most;
    int mostRadius; ///< −1 for volumes, whose search has no radii
    bool areLogarithms = false;
};

/// The values of an image as its picture and Image Control have them: on a logarithmic scale
/// where these are on one.
class TShownScale {
public:
    // The linear extremes are taken in the initialisers, before TakeLogarithm changes the values.
    // On a linear scale mFirst and mLast stay 0, which the other methods read as no logarithms.
    TShownScale(TArray values, const TImage &shown) : mLeast(values.Min()), mMost(values.Max())
    {
        if (!shown.IsLogarithmic())
            return;
        TakeLogarithm(values, !shown.InRealSpace());
        // Otherwise Min and Max could still answer with the linear extremes found above.
        values.ResetStatistics();
        mFirst = values.Min();
        mLast = values.Max();
    }

    TSearchedValues Searched(int mostRadius) const
    {
        // Equal logarithms leave no scale to convert along, so the linear values are offered then.
        return mLast > mFirst ? TSearchedValues{mFirst, mLast, mostRadius, true}
                              : TSearchedValues{mLeast, mMost, mostRadius};
    }

    /// What a threshold is among the values. Their logarithm is that of a linear function.
    float ValueOf(float threshold) const
    {
        // The same test as in Searched: here the threshold was entered as a linear value.
        if (!(mLast > mFirst))
            return threshold;
        // The exponentials follow the values linearly, so the threshold has the same relative
        // place between both pairs of extremes. With values 0 to 100 and logarithms 0 to 4.615, a
        // threshold of 2.398 has the exponential 11, and (11 − 1) / (101 − 1) · 100 gives 10.
        const double first = std::exp(double(mFirst)), last = std::exp(double(mLast));
        return float(mLeast + (std::exp(double(threshold)) - first) / (last - first) * (double(mMost) - mLeast));
    }

private:
    const float mLeast, mMost;
    float mFirst = 0, mLast = 0; ///< the logarithms of these
};

// Covers the outer fifth of the range and a margin of 1 % past the extreme. Values from 10 to 110
// give 90 to 111.1 for maxima and 9.9 to 30 for minima. The absolute value turns the margin
// outwards for negative extremes too: −50 as the largest value becomes −49.5.
void SetThresholds(const TSearchedValues &values, PeakFindCriteria &criteria)
{
    const float range = values.most - values.least;
    criteria.lowerThreshold =
        criteria.findMaxima ? values.least + 0.8f * range : values.least - 0.01f * std::abs(values.least);
    criteria.upperThreshold =
        criteria.findMaxima ? values.most + 0.01f * std::abs(values.most) : values.most - 0.8f * range;
}

/// False when the user has cancelled.
bool AskForPeaks(const TSearchedValues &values, PeakFindCriteria &criteria, QWidget *parent)
{
    const bool isVolume = values.mostRadius < 0;
    SetThresholds(values, criteria);
    // The ids of the options are ints, so the choice is kept here and goes into criteria once the
    // form is accepted.
    int findMaxima = 1;
    TRecordForm form("TPeakFindDialog", "Peak Finding Criteria", parent);
    QButtonGroup *const kinds =
        form.Options("", {{"findMaxima", "Find Maxima", 1}, {"findMinima", "Find Minima", 0}}, findMaxima);
    if (values.areLogarithms)
        form.Row(new QLabel("The thresholds are logarithms, as in Image Control"));
    const auto addThreshold = [&](const char *name, const QString &label, float &threshold, const QString &estimate,
                                  float value) {
        QLineEdit *const edit = form.Number(name, label, threshold);
        form.Row(estimate, new QLabel(QString::number(double(value))));
        return edit;
    };
    QLineEdit *const upper =
        addThreshold("upperThreshold", "Upper Threshold", criteria.upperThreshold, "Est. Max. = ", values.most);
    QLineEdit *const lower =
        addThreshold("lowerThreshold", "Lower Threshold", criteria.lowerThreshold, "Est. Min. = ", values.least);
    // A click on either kind replaces both thresholds, typed ones included. The handler works on a
    // preset of its own and on copies of values and the pointers, so criteria is not touched by
    // it.
    QObject::connect(kinds, &QButtonGroup::idClicked, upper, [=](int kind) {
        PeakFindCriteria preset;
        preset.findMaxima = kind == 1;
        SetThresholds(values, preset);
        upper->setText(QString::number(double(preset.upperThreshold)));
        lower->setText(QString::number(double(preset.lowerThreshold)));
    });
    if (!isVolume) {
        form.Number("edgeDistance", "Eliminate Peaks Within (pixels from Edges)", criteria.edgeDistance, 0);
        form.Check("useCMRefinement", "Use Center of Mass Refinement", criteria.useCMRefinement);
        form.Number("cmRadius", "Radius in Pixels\n(Serves as an initial exclusion radius)", criteria.cmRadius, 0,
                    values.mostRadius);
        form.Number("minDistance", "Min. Distance between Refined Peaks in Pixels", criteria.minDistance, 0,
                    values.mostRadius);
        form.Check("createBinaryPeakImage", "Create Binary Peak Image", criteria.createBinaryPeakImage);
    }
    if (!form.Run())
        return false;
    criteria.findMaxima = findMaxima == 1;
    return true;
}

constexpr const char *kNothingFound = "Failed to find any peaks for the specified parameters";

void FindPeaksOfVolume(TView &view, TImage3D &volume)
{
    const TRef<TImage3D> shown = ValuesUnderPeaks(volume);
    PeakFindCriteria criteria;
    if (!AskForPeaks({shown->voxels.MinValue(), shown->voxels.MaxValue(), -1}, criteria, view.Widget()))
        return;
    // Accepts thresholds entered in reverse. The two names refer to the members of criteria, not
    // to copies, so these must not change while the names are in use.
    const auto [lower, upper] = std::minmax(criteria.lowerThreshold, criteria.upperThreshold);
    // The order of the limits tells the kind: 9.9 and 30 for maxima, 30 and 9.9 for minima.
    auto peaks = criteria.findMaxima ? FindPeaks3D(*shown, lower, upper, 0) : FindPeaks3D(*shown, upper, lower, 0);
    if (!peaks)
        return;
    // Comes before the count, so that peaks lying wholly outside the selection lead to the message
    // and leave the old list.
    if (TSelection *const selection = view.CurrentSelection())
        KeepInSelection(*peaks, *selection);
    if (peaks->Count() == 0) {
        ShowMessage(kNothingFound);
        return;
    }
    volume.SetPeakList(peaks.release());
    view.Widget()->update();
}

void FindPeaks(TView &view)
{
    if (TImage3D *const volume = VolumeOf(*view.ShownImage()))
        return FindPeaksOfVolume(view, *volume);

    const TRef<TImage> values = ValuesUnderPeaks(view);
    const int width = values->width, height = values->height;
    PeakFindCriteria criteria;
    criteria.useCMRefinement = false;
    // Half the shorter side, but for a single row or column half the longer: 512 × 300 gives 150,
    // 200 × 1 gives 100. The defaults below are cut to this, since the form takes no larger radii.
    const int mostRadius = std::min(width, height) > 1 ? std::min(width, height) / 2 : std::max(width, height) / 2;
    criteria.cmRadius = criteria.edgeDistance = std::min(5, mostRadius);
    criteria.minDistance = std::min(10, mostRadius);
    const TShownScale scale(values->array, *view.ShownImage());
    if (!AskForPeaks(scale.Searched(mostRadius), criteria, view.Widget()))
        return;
    // The search runs on the linear values, so entered logarithms are turned back first.
    criteria.lowerThreshold = scale.ValueOf(criteria.lowerThreshold);
    criteria.upperThreshold = scale.ValueOf(criteria.upperThreshold);
    IRect region = SelectedRect(view).value_or(IRect(0, 0, width, height));
    region.bottom = std::min(region.bottom, height);
    auto peaks = FindPeaks2D(*values, criteria, &region);
    TSelection *const selection = view.CurrentSelection();
    if (selection && selection->GetType() != Code("tsel"))
        peaks->KeepPeaksInSelection(selection);
    if (peaks->Count() == 0)
        ShowMessage(kNothingFound);
    else
        ReplacePeaks(view, std::move(peaks));
}

// --- fitting them

enum TFitOutput { kNoOutput, kToFile, kToTable };

void GiveOutput(int output, const TPeakFits &fits, int kind, const QString &title, TPeakList &peaks)
{
    if (output == kToTable)
        ShowFits(fits.rows, kind, title, &peaks);
    else if (output == kToFile)
        SaveFits(fits.rows, kind, peaks.widget);
}

/// The rows that both dialogs have. On a graph the curve tells how many pixels a peak has.
void AddFitOptions(TRecordForm &form, TPeakFitOptions &options, bool isGraph = false)
{
    form.Number("maxChiSquare", "Maximum Chi-Square to be used as a Peak", options.maxChiSquare,
                TRecordForm::kAboveZero);
    for (QLineEdit *const pixels :
         {form.Number("estimateNumPixelsAcross", "Estimate of Total Number of Pixels Across a Peak", options.windowSize,
                      4, 32767),
          form.Number("minNumberOfPixelsInPeak", "Minimum Number of Pixels in a Peak", options.minPixels, 10, 32767)})
        pixels->setDisabled(isGraph);
    form.Number("maxNumIterations", "Maximum number of Optimization Iterations Per Peak", options.maxIterations, 1,
                32767);
}

void AddOutput(TRecordForm &form, int &output)
{
    form.Options("Output Options", {{"noOutput", "None", kNoOutput},
                                    {"outputToTable", "Output as fitting table", kToTable},
                                    {"outputToFile", "Output the fits to a file", kToFile}}, output);
}

void FitSinglePeaks(TView &view)
{
    // Static, so the next dialog starts from the values of the last one.
    static TPeakFitOptions options;
    static int output = kNoOutput;
    TRecordForm form("TFitSingleGaussianPeaksDialog", "Gaussian Fitting of Peaks", view.Widget());
    AddFitOptions(form, options, view.IsGraph());
    AddOutput(form, output);
    if (!form.Run())
        return;
    TPeakList *const peaks = PeaksOf(view); // events have run
    if (!peaks)
        return;
    const TPeakFits fits = FitOrTell([&] { return FitGaussiansOf(view, *peaks, options); });
    if (fits.peaks.empty())
        return;
    // Works on the existing list, unlike FitPairs, which puts a new one into the view.
    KeepFittedPeaks(*peaks, fits);
    view.Widget()->update();
    GiveOutput(output, fits, kGaussianPeak, "Fitted Peaks", *peaks);
}

void FitPairs(TView &view)
{
    static TPairFitOptions options;
    static int output = kToTable;
    TRecordForm form("TFitDoubleGaussianPeaksDialog", "Gaussian Fitting of Pairs of Peaks", view.Widget());
    AddFitOptions(form, options);
    form.Number("maxSeparation", "Maximum separation in Pixels for a Pair of Peaks Peak", options.maxSeparation, 0,
                32767);
    const QCheckBox *const unresolved =
        form.Check("unresolvedPeaks", "Consider peaks as possibly unresolved double-peaks", options.unresolvedPeaks);
    for (QLineEdit *const offset :
         {form.Number("dx", "Estimated offset of unresolved peak in pixels    dx", options.dx, -32768, 32767),
          form.Number("dy", "dy", options.dy, -32768, 32767)}) {
        // Sets the state for the first display, as toggled comes with changes alone.
        offset->setEnabled(options.unresolvedPeaks);
        QObject::connect(unresolved, &QCheckBox::toggled, offset, &QWidget::setEnabled);
    }
    AddOutput(form, output);
    // The list is looked up after the form has run, as events may have removed it; the fit below
    // dereferences it.
    if (!form.Run() || !PeaksOf(view))
        return;
    const TPeakFits fits = FitOrTell([&] { return FitDoublePeaks(*ValuesUnderPeaks(view), *PeaksOf(view), options); },
                                     "No double peaks fitted");
    if (fits.peaks.empty())
        return;
    ReplacePeaks(view, PeaksOfFits(fits.rows, kPairFit));
    // Looked up again, because the list that was fitted has just been replaced.
    GiveOutput(output, fits, kPairFit, "Fitted Double Peaks", *PeaksOf(view));
}

} // namespace

TCommandTable PeakCommands()
{
    static const TCommand rows[] = {
        {"doFindPeaks", Code("FPks"), kReal | kOverlays, FindPeaks, kReal | kAlongX},
        {"doFitPeaksAsSingleGaussians", Code("FPGa"), kPeaks | kPlain, FitSinglePeaks, kPeaks | kAlongX},
        {"doFitPeaksAsDoubleGaussians", Code("FP2F"), kPeaks | kPlain, FitPairs},
    };
    return rows;
}
