/*
 * Collects one number per peak into a vector and shows how its values are spread, as a line graph.
 * Heights go straight to the graph, with range and bin count derived from the data; moduli and
 * phases first pass through a dialog that proposes such settings. Both ways end in
 * ShowHistogramOf.
 */
#include "peaks/peakhistograms.h"

#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "frame/recordform.h"
#include "processing/histogram.h"

#include <algorithm>
#include <cmath>

namespace {

struct HistogramSettings {
    float minValue = 0, maxValue = 0;
    int numBins = 0;
};

void ShowHistogramOf(const std::vector<float> &values, const HistogramSettings &settings, const QString &title)
{
    const TImage image(int(values.size()), 1, values.data());
    if (const TRef<TImage> histogram =
            HistogramData(image, settings.numBins, settings.minValue, settings.maxValue)) {
        histogram->SetName(title);
        histogram->SetDisplayType(kLines);
        histogram->Show();
    }
}

/// False when the user has cancelled.
bool AskAndShow(const std::vector<float> &values, const QString &quantity)
{
    const auto [least, most] = std::minmax_element(values.begin(), values.end());
    const float margin = 0.1f * (*most - *least);
    // Equal values leave no range to divide. The result is still true, since nothing was cancelled
    // and the phases may have their turn.
    if (!(margin > 0))
        return true;
    // Values from 0 to 50 propose a range of −5 to 55; 4 values propose 4 bins, 300 propose 10.
    HistogramSettings settings{*least - margin, *most + margin, std::clamp(int(values.size()), 2, 10)};
    TRecordForm form("TCreatePeaksHistogramDialog", "Create Histogram of " + quantity);
    form.Number("minValue", "Minimum", settings.minValue);
    form.Number("maxValue", "Maximum", settings.maxValue);
    form.Number("numBins", "# of Bins", settings.numBins, 2, 1000000);
    if (!form.Run())
        return false;
    ShowHistogramOf(values, settings, "Histogram of " + quantity);
    return true;
}

} // namespace

void ShowHistogram(const TPeakList &peaks)
{
    if (peaks.Count() == 0)
        return;
    std::vector<float> heights;
    for (const auto &peak : peaks.Peaks())
        heights.push_back(peak->height);
    const auto [least, most] = std::minmax_element(heights.begin(), heights.end());
    // 100 peaks get 20 bins, 7 peaks get 2.
    HistogramSettings settings{*least, *most, std::max(peaks.Count() / 5, 2)};
    // Equal heights would give a range without width: 5 everywhere becomes 4.5 to 5.5.
    if (*most - *least < 1e-6f) {
        settings.minValue -= 0.1f * std::abs(*least);
        settings.maxValue += 0.1f * std::abs(*most);
    }
    ShowHistogramOf(heights, settings, "Histogram of Peaks");
}

void CreatePeak3DHistograms(const TListArray<TPeak3D> &peaks)
{
    std::vector<float> moduli, phases;
    for (const auto &peak : peaks.Items()) {
        moduli.push_back(peak->value1);
        phases.push_back(peak->value2);
    }
    // AskAndShow dereferences the least and greatest value, so it must not get an empty vector.
    // Both vectors have the same length, hence one test.
    if (!moduli.empty() && AskAndShow(moduli, "Modulus"))
        AskAndShow(phases, "Phase");
}
