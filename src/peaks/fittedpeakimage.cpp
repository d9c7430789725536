/*
 * Draws a table of fitted Gaussians as a picture. A first pass over the rows chooses those to draw
 * and averages their grounds; a second one adds each chosen peak to an image filled with that
 * mean. The mean must be complete before drawing starts, as a peak's own ground counts only by its
 * difference from it.
 */
#include "peaks/fittedpeakimage.h"

#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

TRef<TImage> MakeFittedPeakImage(const TImage &image, const TImage &fits, float maxChiSquare)
{
    if (fits.width < 8) {
        ShowMessage("A table of fitted peaks has 8 columns");
        return {};
    }
    std::vector<int> rows;
    double base = 0;
    for (int row = 0; row < fits.height; ++row) {
        // A single row is kept whatever its chi-square. Otherwise a row exactly at the limit is
        // left out.
        if (fits.ValueAt(7, row) < maxChiSquare || fits.height == 1) {
            rows.push_back(row);
            base += fits.ValueAt(6, row);
        }
    }
    auto result = TRef<TImage>::Adopt(new TImage(image.width, image.height));
    if (rows.empty())
        return result;
    base /= double(rows.size());
    result->array = float(base);
    float *const pixels = result->array.Write();
    for (const int row : rows) {
        const double x0 = fits.ValueAt(2, row), height = fits.ValueAt(4, row);
        const double y0 = image.height > 1 ? fits.ValueAt(3, row) : 0; // curves have something else there
        // Beyond twice the width a peak is cut off, where exp(−4) leaves about 0.02 of its height.
        // With a mean ground of 10 and one of 12 here, `above` is 2 and lifts the whole disc.
        const double width = fits.ValueAt(5, row), reach = 2 * width, above = fits.ValueAt(6, row) - base;
        if (!(width > 0))
            continue;
        // Wherever the peak lies, the limits stay within the range of whole numbers.
        const auto limit = [](double place, int size) { return RoundToInt(std::clamp(place, -1.0, double(size))); };
        const int left = std::max(limit(x0 - reach, image.width), 0),
                  right = std::min(limit(x0 + reach, image.width), image.width - 1);
        const int top = std::max(limit(y0 - reach, image.height), 0),
                  bottom = std::min(limit(y0 + reach, image.height), image.height - 1);
        for (int y = top; y <= bottom; ++y) {
            for (int x = left; x <= right; ++x) {
                const double distance2 = (x - x0) * (x - x0) + (y - y0) * (y - y0);
                if (distance2 <= reach * reach)
                    pixels[qint64(y) * image.width + x] +=
                        float(std::max(height * std::exp(-distance2 / (width * width)) + above, 0.0));
            }
        }
    }
    result->array.ClipModulusBelow(0);
    result->ContentChanged();
    return result;
}
