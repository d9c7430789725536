/*
 * Sorts pixel values into bins of equal width and returns the counts as a one-row complex image.
 * The range is settled first, given or measured, widened if it is a single value, and only then
 * checked. Pieces of the pixels are counted into bins of their own, which are added up afterwards,
 * so that no two pieces share a counter.
 */
#include "processing/histogram.h"

#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"

#include <cmath>
#include <vector>

namespace {

struct TCounts {
    std::vector<qint64> bins;

    // A sum that is still empty takes its size from the first part added.
    void operator+=(const TCounts &other)
    {
        bins.resize(other.bins.size());
        std::transform(bins.begin(), bins.end(), other.bins.begin(), bins.begin(), std::plus<>());
    }
};

} // namespace

TRef<TImage> HistogramData(const TImage &values, int bins, float minimum, float maximum)
{
    double low = minimum, high = maximum;
    if (low == -1 && high == -1) {
        low = values.array.Min({});
        high = values.array.Max({});
    }
    if (low == high) {
        const double margin = low == 0 ? 0.1 : 0.1 * std::abs(low);
        low -= margin;
        high += margin;
    }
    // Written as !(low < high), the test turns away NaN limits too.
    if (bins < 2 || !(low < high) || !std::isfinite(high - low)) {
        ShowMessage("A histogram needs at least 2 bins, and a range from a smaller to a larger value");
        return {};
    }
    const int floats = values.isComplex ? 2 : 1;
    const float *const data = values.array.Read();
    // Long rows of bins cost more than the values do: then one piece counts all of them.
    const qint64 perPiece = std::max<qint64>(kElementsPerPiece, 16LL * bins);
    TCounts counts = GatherParts<TCounts>(values.array.count, perPiece, [&](qint64 begin, qint64 end) {
        TCounts part{std::vector<qint64>(bins)};
        for (qint64 i = begin; i < end; ++i) {
            const double value = data[i * floats];
            // NaN fails both comparisons and isn't counted. With 11 bins from 0 to 10, a value of
            // 0.4 goes to bin 0, 0.5 to bin 1 and 10 to bin 10.
            if (value >= low && value <= high)
                ++part.bins[int((value - low) * (bins - 1) / (high - low) + 0.5)];
        }
        return part;
    });
    counts.bins.resize(bins + 1); // the last one empty

    auto result = TRef<TImage>::Adopt(new TImage(bins + 1, 1, nullptr, 90, kComplex64));
    const double step = (high - low) / (bins - 1);
    float *const entries = result->array.Write();
    for (int i = 0; i <= bins; ++i) {
        // With 11 bins from 0 to 10 the entries stand at -0.5, 0.5 and so on up to 10.5.
        entries[2 * i] = float(low + (i - 0.5) * step);
        entries[2 * i + 1] = float(counts.bins[i]);
    }
    result->displayType = kLines;
    result->complexDisplayMode = kShowImaginary; // the counts, where it is a picture
    return result;
}
