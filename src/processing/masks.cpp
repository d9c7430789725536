#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// Fades an image to its mean with a window that is a product of two profiles.
void ApplyWindow(TArray &array, const std::vector<float> &columns, const std::vector<float> &rows)
{
    const std::complex<float> mean = array.isComplex ? array.ComplexMean() : float(array.Mean());
    float *const data = array.Write();
    const int width = array.width, floats = array.isComplex ? 2 : 1;
    ParallelRanges(array.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *pixel = data + y * width * floats;
            for (int x = 0; x < width; ++x, pixel += floats) {
                const float weight = columns[x] * rows[y];
                pixel[0] = (pixel[0] - mean.real()) * weight + mean.real();
                if (floats == 2)
                    pixel[1] = (pixel[1] - mean.imag()) * weight + mean.imag();
            }
        }
    });
}

std::vector<float> CosineProfile(int size)
{
    std::vector<float> profile(size, 1);
    for (int i = 0; i < size && size > 1; ++i)
        profile[i] = float(std::sin(Pi * i / (size - 1)));
    return profile;
}

std::vector<float> HanningProfile(int size)
{
    std::vector<float> profile(size, 1);
    for (int i = 0; i < size && size > 1; ++i)
        profile[i] = float(0.5 * (1 - std::cos(TwoPi * i / size)));
    return profile;
}

/// Blanks what lies outside a disc, with an edge of a squared cosine.
void ApplyDisc(TArray &array, double radius, double edge)
{
    const int width = array.width, height = array.height, floats = array.isComplex ? 2 : 1;
    const bool wraps = array.fourierOrder;
    const auto fromCentre = [wraps](int i, int size) {
        return !wraps ? i - size / 2 : i > size / 2 ? i - size : i;
    };
    float *const data = array.Write();
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            for (int x = 0; x < width; ++x) {
                const double d = std::hypot(fromCentre(x, width), fromCentre(y, height));
                if (d <= radius)
                    continue;
                const double cosine = d > radius + edge ? 0 : std::cos((d - radius) * HalfPi / edge);
                float *const pixel = data + (qint64(y) * width + x) * floats;
                for (int part = 0; part < floats; ++part)
                    pixel[part] *= float(cosine * cosine);
            }
        }
    });
}

} // namespace

void TImage::Mask(int type, float radius, float edge)
{
    if (!array.count)
        return;
    if (type == 0)
        ApplyWindow(array, CosineProfile(width), CosineProfile(height));
    else if (type == 1)
        ApplyWindow(array, HanningProfile(width), HanningProfile(height));
    else if (type == 2)
        ApplyDisc(array, radius, edge);
    ValuesChanged();
}
