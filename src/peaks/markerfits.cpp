/*
 * Refines peaks that the user sees as markers over a view, by parabolas through neighbouring
 * pixels or by fitted Gaussians. Each entry takes the values under the markers, fits them, writes
 * places and heights back and updates the markers; without a shown image it changes nothing. Fits
 * of Gaussians can also open a table. In a list, peaks without a fit are removed first, so that
 * peak i belongs to row i when heights or the table are matched.
 */
#include "peaks/markerfits.h"

#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "documents/shownpart.h"
#include "peaks/fitresults.h"
#include "peaks/table.h"

#include <algorithm>
#include <cmath>

namespace {

/// None when nothing is shown under the peaks.
const TView *ViewWithImage(const TObject &peaks)
{
    const TView *const view = peaks.widget;
    return view && view->ShownImage() ? view : nullptr;
}

/// The vertex of a parabola through three values around one, from there. The greatest lies
/// in the middle.
struct TVertex {
    // Values of 2, 4 and 3 give a curvature of 6, an offset of 1/6 towards the greater neighbour
    // and a rise of about 0.04. As the middle is the greatest, the offset stays within half a
    // pixel.
    double offset = 0, rise = 0;

    TVertex(double before, double middle, double after)
    {
        const double curvature = 4 * middle - 2 * before - 2 * after;
        if (!(curvature > 0))
            return; // flat
        offset = (after - before) / curvature;
        rise = 0.25 * (after - before) * offset;
    }
};

struct TFitted {
    double x, y;
    float value;
};

/// Leaves what lies at the border.
void FitParabola(const TImage &values, bool onGraph, TFitted &peak)
{
    const auto isInside = [&](int x, int y) {
        return x >= 1 && x <= values.width - 2 && (onGraph || (y >= 1 && y <= values.height - 2));
    };
    // Checked before rounding, so that huge places, or those that are not a number, never become
    // an int.
    if (!(std::abs(peak.x) < values.width && (onGraph || std::abs(peak.y) < values.height)))
        return;
    // On a graph the values are one row and the peak's y is no index into it, so only row 0 is
    // searched.
    const int fromX = RoundToInt(peak.x), fromY = onGraph ? 0 : RoundToInt(peak.y), reach = onGraph ? 0 : 1;
    if (!isInside(fromX, fromY))
        return;
    const auto at = [&](int x, int y) { return values.ValueAt(x, y); };
    int x = fromX - 1, y = fromY - reach;
    for (int j = fromY - reach; j <= fromY + reach; ++j) {
        for (int i = fromX - 1; i <= fromX + 1; ++i) {
            if (at(i, j) > at(x, y)) {
                x = i;
                y = j;
            }
        }
    }
    // A flat neighbourhood has no largest pixel.
    if (at(x, y) == at(fromX, fromY)) {
        // The search begins at a corner and would stay there among equal values; the peak keeps
        // its own pixel instead.
        x = fromX;
        y = fromY;
    }
    // The pixel is taken over before the border is tested: a peak whose brightest neighbour lies
    // at the border ends on that pixel, without a parabola.
    peak = {double(x), onGraph ? peak.y : y, at(x, y)};
    if (!isInside(x, y))
        return;
    // Both directions are fitted on their own through the same pixel, and their rises add up.
    const TVertex across(at(x - 1, y), at(x, y), at(x + 1, y));
    peak.x += across.offset;
    peak.value += float(across.rise);
    if (!onGraph) {
        const TVertex down(at(x, y - 1), at(x, y), at(x, y + 1));
        peak.y += down.offset;
        peak.value += float(down.rise);
    }
}

} // namespace

void FitParabolas(TPeakList &peaks)
{
    const TView *const view = ViewWithImage(peaks);
    if (!view)
        return;
    const TRef<TImage> values = ValuesUnderPeaks(*view);
    for (const auto &peak : peaks.Peaks()) {
        TFitted fitted{peak->x, peak->y, peak->height};
        FitParabola(*values, view->IsGraph(), fitted);
        // A result more than one pixel away is dropped, and the peak stays as it was. From 10.4
        // the search can reach pixel 11 and the parabola 11.5, which is 1.1 away.
        if (std::abs(fitted.x - peak->x) > 1 || std::abs(fitted.y - peak->y) > 1)
            continue;
        peak->x = fitted.x;
        peak->y = fitted.y;
        peak->height = fitted.value;
    }
    peaks.Update();
}

void FitParabolas(TPeakArray &peaks)
{
    const TView *const view = ViewWithImage(peaks);
    if (!view)
        return;
    const TRef<TImage> values = ValuesUnderPeaks(*view);
    // Unlike in a list, each result is taken over, however far it lies from the marker.
    for (int i = 0; i < peaks.count; ++i) {
        TFitted fitted{peaks.x[i], peaks.y[i], peaks.value[i]};
        FitParabola(*values, view->IsGraph(), fitted);
        peaks.x[i] = float(fitted.x);
        peaks.y[i] = float(fitted.y);
        peaks.value[i] = fitted.value;
    }
    peaks.Update();
}

namespace {

/// With the headings for markers.
template<typename TWindowOfRows>
TTable &ShowRows(const TArray &rows, const QString &title)
{
    const auto image = TRef<TImage>::Adopt(new TImage(rows, 90));
    auto *const window = new TWindowOfRows(image.Get(), 80, 24);
    window->SetHeading(title);
    return *window;
}

} // namespace

void FitToGaussians(TPeakList &peaks, TFitTable table)
{
    const TView *const view = ViewWithImage(peaks);
    if (!view)
        return;
    const TPeakFits fits = FitOrTell([&] { return FitGaussiansOf(*view, peaks, {10, 25, 100, 10}); });
    if (fits.peaks.empty())
        return;
    // Must come before the table is linked, as it gives peak i the fit of row i.
    KeepFittedPeaks(peaks, fits);
    if (table == TFitTable::kShown) {
        TTable &rows = ShowRows<TRefinedPeaksTable>(fits.rows, "Fitted Gaussians");
        FillPlacesOnAxis(rows, view);
        LinkTable(rows, peaks);
    }
    peaks.Update();
}

// Does nothing on graphs. The array is rebuilt from the fitted rows, so its count shrinks when
// some peaks have no fit. Its table is not linked to the markers.
void FitToGaussians(TPeakArray &peaks, TFitTable table)
{
    const TView *const view = ViewWithImage(peaks);
    if (!view || view->IsGraph())
        return;
    std::vector<DPoint> places;
    for (int i = 0; i < peaks.count; ++i)
        places.emplace_back(peaks.x[i], peaks.y[i]);
    const int window = view->ShownImage()->isComplex ? 20 : 25;
    const TPeakFits fits = FitOrTell(
        [&] { return FitPeakShapes(*ValuesUnderPeaks(*view), places, {10, window, 100, 10}, kGaussianPeak); });
    if (fits.peaks.empty())
        return;
    const TPeakArray fitted(*PeaksOfFits(fits.rows, kGaussianPeak));
    peaks.Resize(fitted.count);
    peaks.x = fitted.x;
    peaks.y = fitted.y;
    peaks.value = fitted.value;
    if (table == TFitTable::kShown)
        ShowRows<TRefinedPeaksTable>(fits.rows, "Fitted Gaussians");
    peaks.Update();
}

namespace {

/// Of ellipses in both parts of a wave, what its picture shows.
void TakeShownHeights(TPeakList &peaks, const TArray &rows, int displayMode)
{
    // Columns 4 and 9 hold the heights in the two parts, columns 8 and 13 the grounds below them.
    // Their sums become one complex value for each row, which ShownPart turns into what the
    // display mode shows: 3 + 1 and 1 + 2 make 4 + 3i, thus 5 where the modulus is shown. Needs
    // peaks that already match the rows.
    std::vector<float> tops;
    for (int row = 0; row < rows.height; ++row)
        for (const int part : {4, 9})
            tops.push_back(rows.ValueAt(part, row) + rows.ValueAt(part + 4, row));
    TImage wave(TArray(rows.height, TArray::kComplex, tops.data()), 90);
    wave.complexDisplayMode = displayMode;
    const TRef<TImage> shown = ShownPart(wave);
    for (int row = 0; row < rows.height; ++row)
        peaks.GetPeak(row)->height = shown->ValueAt(row, 0);
}

} // namespace

void FitToEllipticalGaussians(TPeakList &peaks, TEllipses ellipses, TFitTable table)
{
    const TView *const view = ViewWithImage(peaks);
    if (!view || view->IsGraph()) {
        ShowMessage("peakList associated Image == NULL");
        return;
    }
    TRef<TImage> image;
    if (ellipses == TEllipses::kOfBothParts) {
        // A copy, since its quadrants are moved and the shown image must not change.
        image = TRef<TImage>::Adopt(new TImage(*view->ShownImage()));
        image->array.UnshiftQuadrants(); // as shown
    } else {
        image = ValuesUnderPeaks(*view);
    }
    const TPeakFits fits = FitOrTell([&] { return FitEllipticalGaussians(*image, PlacesOf(peaks)); });
    if (fits.peaks.empty())
        return;
    KeepFittedPeaks(peaks, fits, kEllipseFit);
    // A real image has no second part, even when both were asked for; its heights stay those of
    // KeepFittedPeaks.
    if (image->isComplex)
        TakeShownHeights(peaks, fits.rows, image->complexDisplayMode);
    if (table == TFitTable::kShown)
        LinkTable(ShowRows<TRefinedEllipticalPeaksTable>(fits.rows, "Fitted Elliptical Gaussians"), peaks);
    peaks.Update();
}
