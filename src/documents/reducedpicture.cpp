/*
 * Draws the visible part of a reduced picture, each pixel of the screen as a weighted mean of
 * those beneath it. Windows of weights are found for columns and rows separately; then every
 * screen row is averaged downwards into a line of floats and this line across. The picture must
 * have one byte per pixel, an index whose mean is looked up in the colour table, so neighbouring
 * indices should have similar colours. The result is a null image when memory runs out.
 */
#include "documents/reducedpicture.h"

#include "core/parallel.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <vector>

namespace {

/// The pixels of the picture, along one axis, whose mean a pixel of the screen shows.
struct TWindow {
    int first = 0;
    std::vector<float> weights;
};

/// Those of `count` pixels of the screen from `seen` on. The whole picture has `size` pixels,
/// `length` of them from `start` on lie at `place`.
std::vector<TWindow> FindWindows(double start, double length, double place, double lengthOfPlace, int seen,
                                 int count, int size)
{
    // Pixels of the picture for one of the screen: 400 shown on 100 give 4. A window reaches that
    // far to both sides of its middle.
    const double step = length / lengthOfPlace;
    std::vector<TWindow> windows(count);
    for (int i = 0; i < count; ++i) {
        double middle = start + (seen + i + 0.5 - place) * step;
        // Without a reduction the nearest pixel is taken alone, held within the picture.
        if (step <= 1) {
            windows[i] = {std::clamp(int(middle), 0, size - 1), {1}};
            continue;
        }
        // Half a window at the border would let the false lattices through.
        if (2 * step < size)
            middle = std::clamp(middle, step, size - step);
        // With a step of 4, the first window has its middle moved from 2 to 4 and covers pixels 0
        // to 7. The limits matter for a picture narrower than a window.
        const int first = std::max(int(middle - step + 0.5), 0), end = std::min(int(middle + step + 0.5), size);
        windows[i].first = first;
        float sum = 0;
        for (int pixel = first; pixel < end; ++pixel) {
            // The weight falls evenly from the middle to 0 at a distance of one step; rounding may
            // include a pixel beyond that, which gets 0.
            const float weight = float(std::max(1 - std::abs(pixel + 0.5 - middle) / step, 0.0));
            windows[i].weights.push_back(weight);
            sum += weight;
        }
        // Makes the sum 1, so that an even area keeps its value also where a window is cut off.
        for (float &weight : windows[i].weights)
            weight /= sum;
    }
    return windows;
}

} // namespace

QImage ReducedPicture(const QImage &picture, const QRectF &part, const QRectF &place, const QRect &seen)
try {
    const std::vector<TWindow> columns = FindWindows(part.left(), part.width(), place.left(), place.width(),
                                                     seen.left(), seen.width(), picture.width());
    const std::vector<TWindow> rows = FindWindows(part.top(), part.height(), place.top(), place.height(),
                                                  seen.top(), seen.height(), picture.height());
    // Windows advance from left to right, so the first and last bound the columns that are needed.
    // The visible part must not be empty.
    const int left = columns.front().first;
    const int width = columns.back().first + int(columns.back().weights.size()) - left;
    const QVector<QRgb> colours = picture.colorTable();
    QImage reduced(seen.size(), QImage::Format_RGB32);
    if (reduced.isNull())
        return {};
    // Fetched once before the threads start, because bits may detach the image.
    uchar *const target = reduced.bits();
    const qint64 bytesPerLine = reduced.bytesPerLine();
    ParallelRanges(seen.height(), 8, [&](qint64 begin, qint64 end) {
        std::vector<float> means(width);
        for (qint64 y = begin; y < end; ++y) {
            std::fill(means.begin(), means.end(), 0.0f);
            for (size_t i = 0; i < rows[y].weights.size(); ++i) {
                // Goes along the rows of the picture as they lie in memory, adding one after
                // another to the line of means.
                const uchar *const line = picture.constScanLine(rows[y].first + int(i)) + left;
                const float weight = rows[y].weights[i];
                for (int x = 0; x < width; ++x)
                    means[x] += weight * line[x];
            }
            auto *const pixels = reinterpret_cast<QRgb *>(target + y * bytesPerLine);
            for (int x = 0; x < seen.width(); ++x) {
                const TWindow &window = columns[x];
                const float *const from = means.data() + (window.first - left);
                // Rounds to the nearest index when the fraction is cut off: 127.6 becomes 128.
                float mean = 0.5f;
                for (size_t i = 0; i < window.weights.size(); ++i)
                    mean += window.weights[i] * from[i];
                pixels[x] = colours[std::min(int(mean), 255)];
            }
        }
    });
    return reduced;
} catch (const std::bad_alloc &) {
    // The vectors throw where QImage merely turns null; the caller sees a null image in both
    // cases.
    return {};
}
