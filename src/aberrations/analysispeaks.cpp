/*
 * Finds the columns of the crystal as peaks of the wave and sorts them by height into types.
 * FindPeaks replaces the peaks of the wave pane and calls PeaksChanged, which renews heights,
 * histogram, thresholds and the copies in the other panes. The types are ranges of height kept by
 * mHistogram, and peaks are assigned to them by their current height. Colours follow from the
 * types and are set on the peaks of the wave pane first, then copied.
 */
#include "aberrations/analysiswindow.h"
#include "aberrations/peakhistogram.h"
#include "core/host.h"
#include "core/numbers.h"
#include "core/waitcursor.h"
#include "displayobjects/peaklist.h"
#include "frame/imagewidget.h"
#include "frame/recordform.h"
#include "peaks/fitresults.h"
#include "peaks/peakfind.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QListWidget>
#include <QToolButton>

#include <cmath>

// The columns of the crystal in the analysis window, and their types.

namespace {

/// With six digits, rounded upwards for a direction of 1 and downwards for −1, so that a limit
/// holds the value itself.
QString RoundedOutwards(float value, int direction)
{
    const QString text = QString::number(double(value), 'g', 6);
    // For a limit above, 0.12345678 is printed as 0.123457, which is high enough. A value of 0
    // returns here as well, before its logarithm is taken.
    if ((text.toFloat() - value) * float(direction) >= 0)
        return text;
    // One unit of the sixth digit. For a limit below 0.12345678 it is 1e-6, which leads to
    // 0.123456.
    const double digit = std::pow(10, std::floor(std::log10(std::abs(double(value)))) - 5);
    return QString::number(double(value) + direction * digit, 'g', 6);
}

QString RangeText(float low, float high)
{
    return QString::asprintf("%.2f - %.2f", double(low), double(high));
}

} // namespace

std::vector<DPoint> TAnalyzeAberrationWindow::PeakPlaces() const
{
    std::vector<DPoint> places;
    if (const TPeakList *const peaks = PeaksOf(*mWavePane))
        for (const auto &peak : peaks->Peaks())
            places.emplace_back(peak->x, peak->y);
    return places;
}

/// Themselves, or the wave under them.
void TAnalyzeAberrationWindow::PeaksChanged()
{
    TPeakList *const peaks = PeaksOf(*mWavePane);
    const TImage &wave = *mWavePane->image;
    if (peaks)
        for (const auto &peak : peaks->Peaks()) {
            const int x = RoundToInt(peak->x), y = RoundToInt(peak->y);
            // A peak beyond the edge has no pixel under it and keeps its height.
            if (x >= 0 && x < wave.width && y >= 0 && y < wave.height)
                peak->height = ShownValue(wave, x, y);
        }
    mKnownPeaks = PeakPlaces();
    // The heights have to be renewed before, as the histogram sorts by them, and ShowSingleType
    // reads its limits afterwards.
    mHistogram->SetPeaks(peaks);
    Enable({"createSymmetrizedWave", "distanceMatrix"}, !mKnownPeaks.empty());
    if (Control<QCheckBox>("useSinglePeakType").isChecked())
        ShowSingleType();
    SetPeakSearchCriteria(mKnownPeaks);
    ShowPeakCopies();
}

void TAnalyzeAberrationWindow::ShowPeakCopies()
{
    const TPeakList *const peaks = PeaksOf(*mWavePane);
    for (TImageWidget *const pane : {mRegionPane, mIdealPane}) {
        if (!pane->image)
            continue;
        // Without peaks an empty list is put in, which removes the former copies from the pane.
        auto copies = peaks ? std::make_unique<TPeakList>(*peaks) : std::make_unique<TPeakList>();
        for (const auto &peak : copies->Peaks()) {
            // The panes show the region alone, so places count from its corner: x = 130 with a
            // left edge at 100 becomes 30.
            peak->x -= mAnalysis.Region().left;
            peak->y -= mAnalysis.Region().top;
        }
        ReplacePeaks(*pane, std::move(copies));
    }
    mWavePane->update();
}

/// Thresholds that these peaks lie within, or else the highest quarter of all values;
/// for minima the lowest.
void TAnalyzeAberrationWindow::SetPeakSearchCriteria(const std::vector<DPoint> &peaks)
{
    constexpr float kMargin = 0.01f, kPart = 0.25f;
    const TRef<TImage> shown = ValuesUnderPeaks(*mWavePane);
    float low = shown->array.Min(), high = shown->array.Max();
    const float range = high - low;
    // Starts with the limits the wrong way round. If no peak lies within the image they stay so,
    // and hasPeaks is false.
    float lowest = HUGE_VALF, highest = -HUGE_VALF;
    for (const DPoint &place : peaks) {
        const int x = RoundToInt(place.x), y = RoundToInt(place.y);
        if (x < 0 || x >= shown->width || y < 0 || y >= shown->height)
            continue;
        lowest = std::min(lowest, shown->ValueAt(x, y));
        highest = std::max(highest, shown->ValueAt(x, y));
    }
    const bool hasPeaks = lowest <= highest;
    // Just one limit moves. With values from 0 to 200 and peaks from 120 to 180, maxima are sought
    // from 118 to 200; without peaks from 150 to 200, and minima from 0 to 50.
    if (Control<QCheckBox>("findMinima").isChecked())
        high = hasPeaks ? highest + kMargin * range : low + kPart * range;
    else
        low = hasPeaks ? lowest - kMargin * range : high - kPart * range;
    Control<QLineEdit>("minPeakValue").setText(RoundedOutwards(low, -1));
    Control<QLineEdit>("maxPeakValue").setText(RoundedOutwards(high, 1));
}

/// Maxima don't tell how low minima are, nor the other way round.
void TAnalyzeAberrationWindow::ForgetThresholds()
{
    // Without peaks the limits fall back to a quarter of the range of values.
    SetPeakSearchCriteria({});
}

void TAnalyzeAberrationWindow::FindPeaks()
{
    for (const char *const name : {"minPeakValue", "maxPeakValue", "minPeakDistance"})
        if (!TypedNumber(&Control<QLineEdit>(name)))
            return;
    const TWaitCursor waiting;
    PeakFindCriteria criteria;
    criteria.lowerThreshold = Text("minPeakValue").toFloat();
    criteria.upperThreshold = Text("maxPeakValue").toFloat();
    criteria.findMaxima = !Control<QCheckBox>("findMinima").isChecked();
    criteria.useCMRefinement = false;
    const TRef<TImage> shown = ValuesUnderPeaks(*mWavePane);
    // The places of this first search serve to measure the radius of a column; the real search
    // follows with that distance. A distance that the user typed is left alone.
    if (IsPreset("minPeakDistance")) // noise makes several peaks of a column
        SetPreset("minPeakDistance", ColumnRadius(PlacesOf(*FindPeaks2D(*shown, criteria))));
    // Limited before the conversion, as a larger number might not fit an int.
    criteria.minDistance = int(std::clamp(Text("minPeakDistance").toDouble(), 0.0, 1e6));
    auto peaks = FindPeaks2D(*shown, criteria);
    // Returns before anything is replaced, so the former peaks stay.
    if (peaks->Count() == 0)
        return ShowMessage("Failed to find any peaks for the specified parameters");
    ReplacePeaks(*mWavePane, std::move(peaks));
    PeaksChanged();
    // Comes after PeaksChanged, because the types are looked up with the new heights.
    ColorPeaks();
}

/// How far the wave falls around columns, or rises around dark ones, in widths of a pixel and on the average: beyond
/// begin the next ones, also those that are no peaks. At most 3 Å.
int TAnalyzeAberrationWindow::ColumnRadius(const std::vector<DPoint> &places) const
{
    constexpr std::size_t kEnough = 1000; // columns
    const TRef<TImage> shown = ValuesUnderPeaks(*mWavePane);
    // Distances are measured in widths of a pixel, so steps between rows are scaled by this ratio.
    const double pixelHeight = mAnalysis.Sampling().y / mAnalysis.Sampling().x;
    // 3 Å in pixels, kept from 3 to 60: a sampling of 0.1 Å gives 30.
    const int most = int(std::clamp(std::round(3 / mAnalysis.Sampling().x), 3.0, 60.0));
    std::vector<double> sums(std::size_t(most) + 1), counts(sums.size());
    // Takes evenly spread columns, at most 1000 of them: 2500 places are visited in steps of 3,
    // which makes 834.
    for (std::size_t i = 0; i < places.size(); i += places.size() / kEnough + 1) {
        const DPoint &place = places[i];
        const int reachY = int(most / pixelHeight) + 1, column = RoundToInt(place.x), row = RoundToInt(place.y);
        for (int y = std::max(row - reachY, 0); y <= std::min(row + reachY, shown->height - 1); ++y)
            for (int x = std::max(column - most, 0); x <= std::min(column + most, shown->width - 1); ++x) {
                const auto distance = std::size_t(std::lround(std::hypot(x - place.x, (y - place.y) * pixelHeight)));
                // The corners of the rectangle lie farther out than the last ring and are left
                // out.
                if (distance < sums.size()) {
                    sums[distance] += shown->ValueAt(x, y);
                    ++counts[distance];
                }
            }
    }
    const auto level = [&](int distance) {
        // The mean of a ring. A ring without pixels gives 0 instead of a division by 0.
        return sums[std::size_t(distance)] / std::max(counts[std::size_t(distance)], 1.0);
    };
    int radius = 3;
    // Turns dark columns over, so that the loop can look for a fall in both cases. Rings with
    // means 9, 8, 6, 4, 3, 5 give a radius of 4, as the mean rises at 5.
    const double sign = level(0) < level(radius) ? -1 : 1;
    while (radius < most && sign * level(radius + 1) <= sign * level(radius))
        ++radius;
    return radius;
}

// --- their types

void TAnalyzeAberrationWindow::ColorPeaks()
{
    Enable({"addPeakGroup"}, false);
    if (const TPeakList *const peaks = PeaksOf(*mWavePane))
        for (const auto &peak : peaks->Peaks())
            if (const int type = mHistogram->TypeOf(peak->height); type >= 0)
                peak->color = mHistogram->Types()[std::size_t(type)].color;
    // The copies take over the colours, so they are made last.
    ShowPeakCopies();
}

void TAnalyzeAberrationWindow::ShowSingleType()
{
    SetList("peakTypes", {RangeText(mHistogram->lowest, mHistogram->highest)});
}

void TAnalyzeAberrationWindow::SelectRulerTool(bool isOn)
{
    // The button is set here as well, since AddPeakType calls this without a click on it.
    Control<QToolButton>("selectPeakRange").setChecked(isOn);
    SetCurrentTool(isOn ? kRulerTool : kPointerTool);
}

void TAnalyzeAberrationWindow::ShowTypes()
{
    QStringList rows;
    for (const TPeakType &type : mHistogram->Types())
        rows << RangeText(type.low, type.high);
    SetList("peakTypes", rows);
}

void TAnalyzeAberrationWindow::AddPeakType()
{
    SelectRulerTool(false);
    Enable({"addPeakGroup"}, false);
    // When no type was added, list and box stay as they are.
    if (!mHistogram->AddPeakType())
        return;
    Control<QCheckBox>("useSinglePeakType").setChecked(false);
    ShowTypes();
    // Until the types are final, the newest one shows all that it holds.
    const TPeakType &added = mHistogram->Types().back();
    if (const TPeakList *const peaks = PeaksOf(*mWavePane))
        for (const auto &peak : peaks->Peaks())
            if (added.Holds(peak->height))
                peak->color = added.color;
    ShowPeakCopies();
    Enable({"apply"});
}

void TAnalyzeAberrationWindow::PeakTypeMoved(int index)
{
    const TPeakType &type = mHistogram->Types()[std::size_t(index)];
    // Relies on the list having one row for each type in the order of the histogram, as ShowTypes
    // writes it.
    Control<QListWidget>("peakTypes").item(index)->setText(RangeText(type.low, type.high));
    Enable({"apply"});
}

void TAnalyzeAberrationWindow::FinalizeTypes()
{
    ColorPeaks();
    Enable({"apply"}, false);
    mHistogram->RemoveRulers();
}

std::vector<int> TAnalyzeAberrationWindow::PeakTypes() const
{
    std::vector<int> types;
    if (const TPeakList *const peaks = PeaksOf(*mWavePane))
        for (const auto &peak : peaks->Peaks())
            types.push_back(mHistogram->Types().empty() ? 0 : mHistogram->TypeOf(peak->height));
    return types;
}

/// Columns are higher in a corrected wave than their type was drawn for.
void TAnalyzeAberrationWindow::KeepTypes(const std::vector<int> &types)
{
    if (mHistogram->Types().empty())
        return;
    // The types must have been taken by PeakTypes from a list of the same order, and the present
    // one must be at least as long. Peaks without a type widen nothing.
    const auto &peaks = PeaksOf(*mWavePane)->Peaks();
    for (std::size_t i = 0; i < types.size(); ++i)
        if (types[i] >= 0)
            mHistogram->WidenType(types[i], peaks[int(i)]->height);
    // The ranges have changed, so both their texts and the colours have to be renewed.
    ShowTypes();
    FinalizeTypes();
}

void TAnalyzeAberrationWindow::ClearTypes()
{
    mHistogram->RemoveTypes();
    Enable({"addPeakGroup", "apply"}, false);
    // Set from code, this doesn't run UseSingleType, which would call back here.
    Control<QCheckBox>("useSinglePeakType").setChecked(true);
    ShowSingleType();
}

void TAnalyzeAberrationWindow::UseSingleType()
{
    if (Control<QCheckBox>("useSinglePeakType").isChecked())
        ClearTypes();
    else
        SetList("peakTypes", {});
}
