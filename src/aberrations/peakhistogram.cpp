/*
 * Shows how the heights of peaks are distributed, and lets the user mark ranges of height as types
 * of peaks. SetPeaks builds the histogram; a ruler drawn with the mouse then sends peakTypeAdded,
 * and AddPeakType makes a type of it. From then on the ruler's rangeTag is the index of its type
 * in mTypes, and moving it changes the type's limits. TypeOf looks heights up in these ranges, and
 * DrawGraph colours the curve by them.
 */
#include "aberrations/peakhistogram.h"

#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "graphs/graphruler.h"
#include "processing/histogram.h"

#include <cmath>
#include <limits>

TPeakHistogramDisplay::TPeakHistogramDisplay(QWidget *parent) : TGraphWidget(parent)
{
    frameLeft = 0.025f;
    frameBottom = 0.2f;
    frameWidth = 0.95f;
    frameHeight = 0.7f;
    plot.showsYNumbers = false;
    setFocusPolicy(Qt::ClickFocus);
}

void TPeakHistogramDisplay::SetPeaks(const TPeakList *peaks)
{
    constexpr int kPeaksPerBin = 5;
    constexpr float kLeastRange = 1e-4f;
    lowest = highest = 0;
    if (!peaks || peaks->Count() == 0)
        return plot.SetImage(nullptr);
    TImage heights(peaks->Count(), 1);
    float *next = heights.array.Write();
    for (const auto &peak : peaks->Peaks())
        *next++ = peak->height;
    lowest = heights.array.Min();
    highest = heights.array.Max();
    // NaN, infinite heights or a difference that overflows give no usable range, so no histogram
    // is drawn.
    if (!std::isfinite(highest - lowest))
        return plot.SetImage(nullptr);
    // Equal heights would give a range of no width. If all are 2, the margin is 0.2 and the range
    // 1.8 to 2.2; if all are 0, it is 0.0001 to each side.
    const bool isNarrow = highest - lowest < kLeastRange;
    const float margin = isNarrow ? std::max(0.1f * std::max(std::abs(lowest), std::abs(highest)), kLeastRange) : 0;
    // 100 peaks ask for 20 bins, 7 peaks for the least number, 2.
    const TRef<TImage> histogram =
        HistogramData(heights, std::max(peaks->Count() / kPeaksPerBin, 2), lowest - margin, highest + margin);
    plot.SetImage(histogram.Get());
    // Leaves room below and above the curve: a maximum of 50 gives an axis from −5 to 60.
    if (histogram)
        plot.yAxis.Take(-plot.yExtent.max / 10, plot.yExtent.max * 1.2);
}

int TPeakHistogramDisplay::TypeOf(float height) const
{
    // Where ranges overlap, the type added first wins. A height in none gives −1.
    const auto found =
        std::find_if(mTypes.begin(), mTypes.end(), [height](const TPeakType &type) { return type.Holds(height); });
    return found == mTypes.end() ? -1 : int(found - mTypes.begin());
}

// --- types

/// The newest ruler that is no type yet. It may have been deleted with a key.
TGraphRuler *TPeakHistogramDisplay::NewRange() const
{
    for (int n = 0; displayObjects; ++n) {
        auto *const ruler = static_cast<TGraphRuler *>(displayObjects->FindOfType(Code("RulR"), n));
        if (!ruler || ruler->rangeTag < 0)
            return ruler;
    }
    return nullptr;
}

bool TPeakHistogramDisplay::AddPeakType()
{
    TGraphRuler *const ruler = NewRange();
    if (!ruler || plot.curves.empty())
        return false;
    const auto [low, high] = std::minmax({float(ruler->firstX), float(ruler->secondX)});
    const std::vector<float> &bins = plot.curves[0].x;
    // A range that holds no point of the curve is refused, as there would be nothing to colour.
    if (std::none_of(bins.begin(), bins.end(), [low = low, high = high](float x) { return low <= x && x <= high; }))
        return false;
    // The colours go around the circle in quarters.
    const QColor curve = RGBToColor(plot.curves[0].style.color);
    // A curve of hue 0.6 gives the first type 0.85 and the second 1.1, which floor brings back to
    // 0.1.
    const double hue = curve.hsvHueF() + 0.25 * double(mTypes.size() + 1);
    const QColor color = QColor::fromHsvF(hue - std::floor(hue), curve.hsvSaturationF(), curve.valueF());
    ruler->filled = true;
    ruler->fillColor = color;
    ruler->fillColor.setAlpha(128);
    // Taken before push_back, when the size is still the index of the new type.
    ruler->rangeTag = int(mTypes.size());
    mTypes.push_back({low, high, ColorToRGB(color)});
    update();
    return true;
}

// Changes only the type; its ruler keeps the ends it was drawn with.
void TPeakHistogramDisplay::WidenType(int index, float height)
{
    TPeakType &type = mTypes[std::size_t(index)];
    type.low = std::min(type.low, height);
    type.high = std::max(type.high, height);
}

void TPeakHistogramDisplay::RemoveRulers()
{
    // Asks for number 0 each time, since the list shrinks with each removal.
    while (TObject *const ruler = displayObjects ? displayObjects->FindOfType(Code("RulR"), 0) : nullptr)
        RemoveDisplayObject(ruler);
    update();
}

void TPeakHistogramDisplay::RemoveTypes()
{
    // Rulers and types go together: a ruler left behind would carry an index into the emptied
    // list.
    RemoveRulers();
    mTypes.clear();
}

void TPeakHistogramDisplay::mouseReleaseEvent(QMouseEvent *event)
{
    // The base class handles the release first, so that the ruler's ends are read after it.
    TGraphWidget::mouseReleaseEvent(event);
    auto *const ruler =
        displayObjects ? static_cast<TGraphRuler *>(displayObjects->FindSelected(Code("RulR"))) : nullptr;
    if (!ruler)
        return;
    ruler->filled = true;
    if (ruler->rangeTag < 0) {
        emit peakTypeAdded(true);
        return;
    }
    TPeakType &type = mTypes[std::size_t(ruler->rangeTag)];
    // The ends may have been dragged past each other, so they are sorted again.
    std::tie(type.low, type.high) = std::minmax({float(ruler->firstX), float(ruler->secondX)});
    emit peakTypeModified(ruler->rangeTag);
}

// --- drawing

/// Each type has its colour in the histogram.
void TPeakHistogramDisplay::DrawGraph(QPainter *painter)
{
    plot.DrawBackground(painter);
    plot.SetRangeAndDrawAxes(painter, plot.xAxis, plot.yAxis, false, false);
    for (const TPlot::TPlottedCurve &curve : plot.curves) {
        plot.DrawCurve(painter, curve.x.data(), curve.y.data(), curve.count, curve.style);
        // Drawn from last to first, so that in an overlap the first type lies on top, as in
        // TypeOf.
        for (auto type = mTypes.rbegin(); type != mTypes.rend(); ++type) { // the first one counts
            std::vector<float> part = curve.y;
            for (std::size_t i = 0; i < part.size(); ++i)
                if (!type->Holds(curve.x[i]))
                    part[i] = std::numeric_limits<float>::quiet_NaN();
            TGraphStyle style = curve.style;
            style.color = type->color;
            plot.DrawCurve(painter, curve.x.data(), part.data(), curve.count, style);
        }
    }
    plot.DrawForeground(painter);
}
