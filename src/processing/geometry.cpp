#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Where the pixels are: shifts, turns, sizes, coordinates.

namespace {

int Kind(const TArray &array)
{
    return array.isComplex ? TArray::kComplex : TArray::kReal;
}

/// Where the samples of a periodic axis come from after a shift: between `first`
/// and the next one, `fraction` of the way.
struct TShiftedAxis {
    std::vector<int> first, next;
    float fraction;

    TShiftedAxis(int size, float shift) : first(size), next(size), fraction(shift - std::floor(shift))
    {
        const double whole = std::floor(double(shift));
        const int start = int(whole - std::floor(whole / size) * size);
        for (int i = 0; i < size; ++i) {
            first[i] = (start + i) % size;
            next[i] = (start + i + 1) % size;
        }
    }
};

/// A neighbour that does not count may be infinite or no number.
float Between(float a, float b, float fraction)
{
    return fraction == 0 ? a : (1 - fraction) * a + fraction * b;
}

/// The array with another number of samples over the same area, through its
/// transform: finer structure is nothing, or lost.
TArray FourierResampled(const TArray &source, int newWidth, int newHeight)
{
    TArray from = source, to(newWidth, newHeight, TArray::kComplex);
    from.FFT();
    const float scale = float(double(newWidth) * newHeight / (double(source.width) * source.height));
    const auto frequency = [](int index, int size) { return index > size / 2 ? index - size : index; };
    const auto fits = [](int f, int size) { return 2 * f > -size && f <= size / 2; };
    const float *const spectrum = from.Read();
    float *const resampled = to.Write();
    ParallelRanges(from.height, RowsPerPiece(from.width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            const int v = frequency(y, from.height);
            for (int x = 0; x < from.width; ++x) {
                const int u = frequency(x, from.width);
                if (!fits(u, newWidth) || !fits(v, newHeight))
                    continue;
                const qint64 row = v < 0 ? v + newHeight : v, column = u < 0 ? u + newWidth : u;
                const float *const element = spectrum + 2 * (qint64(y) * from.width + x);
                float *const target = resampled + 2 * (row * newWidth + column);
                target[0] = element[0] * scale;
                target[1] = element[1] * scale;
            }
        }
    });
    to.IFFT(source.isComplex, true);
    to.fourierOrder = source.fourierOrder;
    return to;
}

} // namespace

void TImage::Shift(float dx, float dy)
{
    if (!std::isfinite(dx) || !std::isfinite(dy) || !array.count)
        return;
    const TShiftedAxis columns(width, dx), rows(height, dy);
    const int floats = isComplex ? 2 : 1;
    const float fx = columns.fraction, fy = rows.fraction;
    TArray shifted = TArray::Unfilled(width, height, Kind(array));
    shifted.fourierOrder = array.fourierOrder;
    const TArray &source = array;
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            const float *const upper = source.PixelPtr(0, rows.first[y]);
            const float *const lower = source.PixelPtr(0, rows.next[y]);
            float *target = shifted.PixelPtr(0, y);
            for (int x = 0; x < width; ++x) {
                const int left = columns.first[x] * floats, right = columns.next[x] * floats;
                for (int part = 0; part < floats; ++part, ++target) {
                    const float above = Between(upper[left + part], upper[right + part], fx);
                    const float below = Between(lower[left + part], lower[right + part], fx);
                    *target = Between(above, below, fy);
                }
            }
        }
    });
    array.AssignValues(shifted);
    ValuesChanged();
}

void TImage::Transpose()
{
    if (!array.count)
        return;
    TArray turned = TArray::Unfilled(height, width, Kind(array));
    turned.fourierOrder = array.fourierOrder;
    TransposePixels(array.Read(), turned.Write(), turned.width, turned.height, isComplex);
    array = std::move(turned);
    std::swap(samplingX, samplingY);
    std::swap(extentX, extentY);
    std::swap(unitX, unitY);
    ArrayReplaced();
    ValuesChanged();
}

TRef<TImage> TImage::BinImage(int n)
{
    if (n < 1 || n > width || n > height) {
        ShowMessage(QString::asprintf("An image of %d x %d pixels cannot be binned by %d", width, height, n));
        return nullptr;
    }
    TArray binned = TArray::Unfilled(width / n, height / n, Kind(array));
    const TArray &source = array;
    const int floats = isComplex ? 2 : 1;
    ParallelRanges(binned.height, RowsPerPiece(qint64(width) * n), [&](qint64 begin, qint64 end) {
        std::vector<double> sums(qint64(binned.width) * floats);
        for (int y = int(begin); y < end; ++y) {
            std::fill(sums.begin(), sums.end(), 0.0);
            for (int row = y * n; row < (y + 1) * n; ++row) {
                const float *from = source.PixelPtr(0, row);
                for (int x = 0; x < binned.width; ++x) {
                    for (int i = 0; i < n; ++i, from += floats) {
                        for (int part = 0; part < floats; ++part)
                            sums[qint64(x) * floats + part] += from[part];
                    }
                }
            }
            std::copy(sums.begin(), sums.end(), binned.PixelPtr(0, y));
        }
    });
    auto image = TRef<TImage>::Adopt(new TImage(std::move(binned), 90));
    image->whiteBackground = whiteBackground;
    image->unitCode = unitCode;
    image->unitX = unitX;
    image->unitY = unitY;
    if (unitCode != kPixels) {
        image->samplingX = n * samplingX;
        image->samplingY = n * samplingY;
        image->extentX = image->width * image->samplingX;
        image->extentY = image->height * image->samplingY;
    }
    return image;
}

bool TImage::Resize(int newWidth, int newHeight)
{
    if (newWidth < 1 || newHeight < 1 || !array.count)
        return false;
    if (newWidth == width && newHeight == height)
        return true;
    if (newWidth == newHeight && newWidth > width && newHeight > height) {
        array = FourierResampled(array, newWidth, newHeight);
    } else if (!array.Resize(newWidth, newHeight)) {
        ReportAllocFailure(false, qint64(newWidth) * newHeight * (isComplex ? 2 : 1));
        return false;
    }
    samplingX *= float(width) / newWidth;
    samplingY *= float(height) / newHeight;
    ArrayReplaced();
    ValuesChanged();
    return true;
}

bool TImage::ScaleByFactor(float factor)
{
    if (factor == 1)
        return true;
    if (!Resize(RoundToInt(width * factor), RoundToInt(height * factor)))
        return false;
    samplingX = extentX / width;
    samplingY = extentY / height;
    return true;
}

bool TImage::Repeat(int nx, int ny)
{
    if (nx < 1 || ny < 1)
        return false;
    if (nx == 1 && ny == 1)
        return true;
    array.Tile(nx, ny);
    if (array.width == width && array.height == height)
        return false;
    extentX *= nx;
    extentY *= ny;
    ArrayReplaced();
    ValuesChanged();
    return true;
}

TRef<TImage> TImage::ToPolar(int angles, bool halfPlane)
{
    angles = std::max(angles, 1);
    const int radii = width / 2, left = halfPlane ? width / 2 : 0;
    const bool centred = array.fourierOrder;
    const double start = halfPlane ? HalfPi : Pi, step = 2 * start / angles;
    const TArray &source = array;
    const auto elementAt = [&](int x, int y) {
        return centred ? source.ElementPtrWrapped(x, y) : source.PixelPtr(x + width / 2, y + height / 2);
    };

    // Places are found on all cores, the sums formed in one order.
    std::vector<int> places(array.count, -1);
    std::vector<float> values(array.count);
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (int row = int(begin); row < end; ++row) {
            const int y = row - height / 2;
            // Of an odd width, the half plane leaves the last column out.
            for (int column = left; column < left + (halfPlane ? radii : width); ++column) {
                const int x = column - width / 2;
                const int radius = int(std::sqrt(double(x) * x + double(y) * y));
                const int angle = int((std::atan2(double(y), double(x)) + start) / step);
                if (radius >= radii || angle >= angles)
                    continue;
                const float *const element = elementAt(x, y);
                const qint64 i = qint64(row) * width + column;
                places[i] = angle * radii + radius;
                values[i] = isComplex ? std::hypot(element[0], element[1]) : element[0];
            }
        }
    });
    TArray polar(radii, angles, TArray::kReal);
    float *const target = polar.Write();
    for (int i = 0; i < array.count; ++i) {
        if (places[i] >= 0)
            target[places[i]] += values[i];
    }
    return TRef<TImage>::Adopt(new TImage(std::move(polar), 90));
}
