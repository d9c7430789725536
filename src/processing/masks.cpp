/*
 * Weights the pixels of an image in place, either with a product of a column and a row profile or
 * by their distance from the middle. The profiles fade towards the mean, the distance weights
 * towards 0. Both kinds work on rows in parallel, so a weight function must not change anything it
 * shares. The public methods leave an empty image alone and report the new values once the pixels
 * are written.
 */
#include "core/axes.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "documents/image.h"
#include "processing/filters.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// Fades an image to its mean with a window that is a product of two profiles.
void ApplyWindow(TArray &array, const std::vector<float> &columns, const std::vector<float> &rows)
{
    // The profiles run from one border of the picture to the other, so they fit the rows and
    // columns only in picture order.
    const TPictureOrder order(array);
    // Taken before the first pixel changes, since each piece of rows fades towards this same
    // value.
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
    // Both ends get 0: a size of 5 gives 0, 0.71, 1, 0.71, 0. A single pixel keeps its weight of
    // 1, which also avoids a division by 0.
    for (int i = 0; i < size && size > 1; ++i)
        profile[i] = float(std::sin(Pi * i / (size - 1)));
    return profile;
}

std::vector<float> HanningProfile(int size)
{
    std::vector<float> profile(size, 1);
    // Divided by the size and not by size - 1, the profile is one period that would go on with its
    // first 0: a size of 4 gives 0, 0.5, 1, 0.5. A single pixel keeps 1.
    for (int i = 0; i < size && size > 1; ++i)
        profile[i] = float(0.5 * (1 - std::cos(TwoPi * i / size)));
    return profile;
}

/// Multiplies each element by a weight(distance) from the middle of the picture, in which that is round.
template<typename TWeight>
void WeightByDistance(TArray &array, float axisAngle, const TWeight &weight)
{
    // With unit lengths of 1 the distance is in pixels, whatever the sampling; only the angle of
    // the axes counts.
    const TAxes axes(1, 1, axisAngle);
    const int width = array.width, height = array.height, floats = array.isComplex ? 2 : 1;
    const bool wraps = array.fourierOrder;
    // In Fourier order the distance is that of the wrapped frequency, otherwise it starts at size
    // / 2, which is pixel 2 for a size of 4 or 5.
    const auto fromCentre = [wraps](int i, int size) { return wraps ? FrequencyAt(i, size) : i - size / 2; };
    float *const data = array.Write();
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            float *pixel = data + qint64(y) * width * floats;
            for (int x = 0; x < width; ++x) {
                const float w = float(weight(Length(axes.Way(DPoint(fromCentre(x, width), fromCentre(y, height))))));
                for (int part = 0; part < floats; ++part)
                    *pixel++ *= w;
            }
        }
    });
}

} // namespace

void TImage::Mask(int type, float radius, float edge)
{
    if (!array.count)
        return;
    // A type other than 0, 1 and 2 leaves the pixels as they are.
    if (type == 0)
        ApplyWindow(array, CosineProfile(width), CosineProfile(height));
    else if (type == 1)
        ApplyWindow(array, HanningProfile(width), HanningProfile(height));
    else if (type == 2)
        WeightByDistance(array, axisAngle, [=](double distance) { return EdgeWeight(distance - radius, edge); });
    ValuesChanged();
}

void ApplyAnnularMask(TImage &image, float inner, float outer, float edge, bool opaque, bool keepMean)
{
    if (!image.array.count)
        return;
    TArray &array = image.array;
    // In Fourier order the first element is the zero frequency, which holds the mean. It is copied
    // before the weights reach it, because its distance of 0 lies inside the ring's hole and it
    // would be lost there.
    const std::vector<float> mean(array.Read(), array.Read() + (array.isComplex ? 2 : 1));
    WeightByDistance(array, image.axisAngle, [=](double distance) {
        // One factor fades what is nearer than the inner radius, the other what is farther than
        // the outer one. The product is the ring that passes; opaque turns it round.
        const double passes = EdgeWeight(inner - distance, edge) * EdgeWeight(distance - outer, edge);
        return opaque ? 1 - passes : passes;
    });
    if (keepMean && array.fourierOrder)
        std::copy(mean.begin(), mean.end(), array.Write());
    image.ValuesChanged();
}
