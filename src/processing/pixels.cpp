/*
 * Fills, filters and masks the pixels of one image in place. Sharpen and Laplacian go through
 * ApplyKernel, while Smooth, FeatherToMean and ClearOutsideSelection walk the floats themselves,
 * in parallel over rows; there a complex pixel takes two floats and a real one takes one. Smooth
 * and Sobel need the old values while they compute new ones, so they work on separate arrays and
 * assign the result at the end. Code that writes the array directly then reports the change to the
 * image.
 */
#include "core/elementwise.h"
#include "core/kernelmatrix.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "processing/filters.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <vector>

// Operations on the pixel values of one image. Those that don't say otherwise
// leave the redrawing to their callers.

namespace {

KernelMatrix Kernel3x3(const std::array<float, 9> &weights)
{
    KernelMatrix kernel(3, 3);
    kernel.weights.assign(weights.begin(), weights.end());
    return kernel;
}

/// How much of each of `size` values stays when a border of so many percent is
/// blended out: nothing in its outer half, a cosine in its inner one.
std::vector<float> FeatherWeights(int size, float percent)
{
    std::vector<float> weights(size, 1);
    // Of 100 values at 20 percent the border is 20: 0 to 9 and 90 to 99 become 0, 10 to 19 rise
    // from 0 to 0.98, and 80 to 89 fall from 1 to 0.02.
    const int border = RoundToInt(size * std::clamp(percent, 0.0f, 100.0f) * 0.01), edge = border / 2;
    for (int i = 0; i < edge; ++i) {
        const double angle = TwoPi * i / border;
        weights[i] = weights[size - 1 - i] = 0;
        // Multiplies, because above 50 percent the two slopes overlap: at 60 percent of 100 values
        // both cover 40 to 59.
        weights[edge + i] *= float((1 - std::cos(angle)) / 2);
        weights[size - 2 * edge + i] *= float((1 + std::cos(angle)) / 2);
    }
    return weights;
}

/// Writes function(order, a + step·r) into each pixel (its real part), r being its
/// distance from the centre and b the argument at half a width beyond it.
void FillRadially(TImage &image, double (*function)(int order, double x), int order, float a, float b)
{
    if (order < 0 || order > 3)
        return;
    const int width = image.width, height = image.height, floats = image.isComplex ? 2 : 1;
    // With a = 0, b = 10 and a width of 100, a pixel 50 away from the centre gets the argument 5.
    const double step = (double(b) - a) / width;
    float *const values = image.array.Write();
    ParallelRanges(height, 16, [=](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = values + y * width * floats;
            for (int x = 0; x < width; ++x)
                row[x * floats] = float(function(order, a + step * std::hypot(x - width / 2, double(y - height / 2))));
        }
    });
    image.ContentChanged();
}

} // namespace

void TImage::FillBesselJ(int order, float a, float b)
{
    FillRadially(*this, SphericalBesselJ, order, a, b);
}

void TImage::FillBesselY(int order, float a, float b)
{
    FillRadially(*this, SphericalBesselY, order, a, b);
}

void TImage::Sharpen()
{
    if (height == 1) {
        KernelMatrix kernel(3, 1);
        // The weights add up to 1, as in the square kernel, so even areas keep their value. A
        // single row gets a kernel without rows above and below.
        kernel.weights = {-1, 3, -1};
        ApplyKernel(kernel);
    } else {
        ApplyKernel(Kernel3x3({-1, -1, -1, -1, 9, -1, -1, -1, -1}));
    }
}

/// The mean of each pixel and its neighbours, in which the pixel counts twice.
void TImage::Smooth()
{
    const TPictureOrder order(array);
    const int floats = isComplex ? 2 : 1;
    const qint64 rowFloats = qint64(width) * floats;
    TArray smooth = TArray::Unfilled(width, height, isComplex ? TArray::kComplex : TArray::kReal);
    const float *const source = array.Read();
    float *const target = smooth.Write();
    ParallelRanges(height, RowsPerPiece(width), [=, this](qint64 begin, qint64 end) {
        std::vector<float> sums(rowFloats);
        for (qint64 y = begin; y < end; ++y) {
            const qint64 first = std::max<qint64>(y - 1, 0), last = std::min<qint64>(y + 1, height - 1);
            std::fill(sums.begin(), sums.end(), 0.0f);
            for (qint64 row = first; row <= last; ++row) {
                for (qint64 i = 0; i < rowFloats; ++i)
                    sums[i] += source[row * rowFloats + i];
            }
            const float *const middle = source + y * rowFloats;
            float *const row = target + y * rowFloats;
            const qint64 rows = last - first + 1;
            const auto atEdge = [&](qint64 i) {
                const bool left = i >= floats, right = i < rowFloats - floats;
                const float window = sums[i] + (left ? sums[i - floats] : 0) + (right ? sums[i + floats] : 0);
                // Divides by the number of values that were added: a corner has 2 · 2 + 1 = 5, a
                // pixel at the side 3 · 2 + 1 = 7, one inside 10.
                row[i] = (middle[i] + window) / float(rows * (1 + left + right) + 1);
            };
            // The first and last pixel are done apart, so that the loop after them needs no tests.
            // In an image one pixel wide they are the same and are just written twice.
            for (int i = 0; i < floats; ++i) {
                atEdge(i);
                atEdge(rowFloats - 1 - i);
            }
            const float *const sum = sums.data(), pixels = float(rows * 3 + 1);
            for (qint64 i = floats; i < rowFloats - floats; ++i)
                row[i] = (middle[i] + (sum[i] + sum[i - floats] + sum[i + floats])) / pixels;
        }
    });
    array.AssignValues(smooth);
    ValuesChanged();
    DropFileColors(*this);
}

void TImage::Sobel()
{
    TArray across = array, down = array;
    // Each direction needs the untouched pixels, hence two copies. Signs vanish in the squares;
    // away from the border a steady rise of 1 per column gives 4 · 2 = 8.
    across.Convolve(Kernel3x3({-1, 0, 1, -2, 0, 2, -1, 0, 1}));
    down.Convolve(Kernel3x3({-1, -2, -1, 0, 0, 0, 1, 2, 1}));
    across.Square();
    down.Square();
    across += down;
    across.Sqrt();
    array.AssignValues(across);
    ContentChanged();
}

void Laplacian(TImage &image)
{
    // These weights add up to 0: even areas vanish, and a lone pixel of value v comes out as 8v.
    image.ApplyKernel(Kernel3x3({-1, -1, -1, -1, 8, -1, -1, -1, -1}));
}

void Invert(TImage &image)
{
    // Subtracting from 0 keeps zeros positive, where −value would make −0 of them.
    ChangeFloats(image.array, [](float value) { return 0 - value; });
    image.ContentChanged();
}

void Inverse(TImage &image)
{
    // The generic argument lets complex elements be inverted as complex numbers, not part by part.
    // A real 0 becomes infinite.
    ChangeElements(image.array, [](auto value) { return 1.0f / value; });
    image.ContentChanged();
}

void TImage::FeatherToMean(float percent)
{
    const TPictureOrder order(array);
    const std::vector<float> columns = FeatherWeights(width, percent), rows = FeatherWeights(height, percent);
    const float average = float(array.Mean());
    const int floats = isComplex ? 2 : 1;
    float *const pixels = array.Write();
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = pixels + y * width * floats;
            // Fades towards the mean rather than 0, so that the border meets the rest without a
            // step. With a mean of 10, a pixel of 30 weighted 0.5 both ways becomes 10 + 20 · 0.25
            // = 15. Imaginary parts stay.
            for (qint64 x = 0; x < width; ++x)
                row[x * floats] = average + (row[x * floats] - average) * columns[x] * rows[y];
        }
    });
    ValuesChanged();
}

void TImage::ClearOutsideSelection(TObject *object)
{
    auto *const selection = dynamic_cast<TSelection *>(object);
    if (!selection)
        return;
    // Where this part of the source begins, which a selection may overhang.
    const IRect rect = selection->imageRect.ToIRect();
    // A rectangle that begins at −5 has its first pixel at 0 of the source, so the corner is cut
    // there.
    const QPoint corner(std::max(rect.left, 0), std::max(rect.top, 0));
    const TPictureOrder order(array);
    const int floats = isComplex ? 2 : 1;
    float *const data = array.Write();
    const QPoint middle = selection->PixelUnderMiddle() - corner;
    float *const only = QRect(0, 0, width, height).contains(middle)
                            ? data + (qint64(middle.y()) * width + middle.x()) * floats
                            : nullptr;
    // Has to be read before the loop clears it; it is put back when the selection is so small that
    // it contains no pixel.
    const std::complex<float> valueOfOnly = only ? std::complex(only[0], only[floats - 1]) : 0;
    std::atomic_bool isAnyInside = false;
    ParallelRanges(height, 16, [&](qint64 begin, qint64 end) {
        bool isInside = false; // the cores share the other one
        for (int y = int(begin); y < end; ++y) {
            float *const row = data + qint64(y) * width * floats;
            for (int x = 0; x < width; ++x) {
                if (selection->Contains(corner + QPoint(x, y), false))
                    isInside = true;
                else
                    std::fill_n(row + x * floats, floats, 0.0f);
            }
        }
        if (isInside)
            isAnyInside = true;
    });
    if (only && !isAnyInside) {
        only[floats - 1] = valueOfOnly.imag();
        only[0] = valueOfOnly.real();
    }
    ValuesChanged();
}

void TImage::SetComplexParts(const TImage &real, const TImage &imaginary)
{
    for (const TImage *part : {&real, &imaginary}) {
        if (part->width != width || part->height != height) {
            ShowMessage("Images need to have the same dimensions");
            return;
        }
    }
    const TPictureOrder order(array);
    // Both parts are taken out before the array is assigned, so this image may itself be one of
    // them. A complex image contributes its real part, even as the imaginary one.
    TArray re = Picture(real.array), im = Picture(imaginary.array);
    re.ToRealPart();
    im.ToRealPart();
    array.AssignValues(TArray(re, im));
    ScaleChanged();
}
