/*
 * Computes a chi-square of two images after matching mean and deviation of one to the other. Both
 * entry points end in Compare(), which tests the input, splits complex images into parts and
 * divides the sum by the pixels left over. SumOfSquares() scales each part by its own statistics
 * and adds up the rows in pieces.
 */
#include "processing/chisquare.h"

#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"

#include <cmath>

namespace {

const char *WhyNotComparable(const TImage &first, const TImage &second, const TImage *errors)
{
    if (first.width != second.width)
        return "Images have different width";
    if (first.height != second.height)
        return "Images have different height";
    if (first.isComplex != second.isComplex)
        return "A complex image can't be compared with a real one";
    if (errors && (errors->width != first.width || errors->height != first.height || errors->isComplex))
        return "The error image must be real and as large as the others";
    return nullptr;
}

/// Rounding leaves a trace of a deviation in images that are the same everywhere.
bool IsFlat(TArray &array)
{
    // The limit follows the mean: at 1000 a deviation of up to 0.0001 counts as flat, at 0 only a
    // deviation of 0.
    return array.Sigma() <= 1e-7 * std::abs(array.Mean());
}

struct TSum {
    double value = 0;
    void operator+=(const TSum &other) { value += other.value; }
};

/// The sum over the region for real pictures. Without errors these have no elements.
double SumOfSquares(TArray model, TArray data, const TArray &errors, const IRect &region)
{
    const bool isFlat = IsFlat(model) || IsFlat(data);
    // A model of mean 10 and deviation 2 and data of mean 130 and deviation 20 give scale 10 and
    // offset 30. A model pixel of 12 then predicts 150; data of 154 miss it by 4, twice the noise
    // of 2, and add 4 to the sum. Flat pictures keep scale 1, as a deviation near 0 must not
    // divide.
    const double scale = isFlat ? 1 : data.Sigma() / model.Sigma(), offset = data.Mean() - scale * model.Mean();
    const double noise = isFlat ? 1 : 0.1 * data.Sigma();
    const auto measure = [&](qint64 begin, qint64 end) {
        TSum sum;
        for (int y = region.top + int(begin); y < region.top + int(end); ++y) {
            const float *const from = std::as_const(model).PixelPtr(0, y);
            const float *const to = std::as_const(data).PixelPtr(0, y);
            const float *const error = errors.count ? errors.PixelPtr(0, y) : nullptr;
            for (int x = region.left; x < region.right; ++x) {
                const double unit = !error ? noise : error[x] > 0.01f ? error[x] : 1;
                const double difference = (to[x] - scale * from[x] - offset) / unit;
                sum.value += difference * difference;
            }
        }
        return sum;
    };
    return GatherParts<TSum>(region.Height(), RowsPerPiece(region.Width()), measure).value;
}

std::optional<double> Compare(const TImage &model, const TImage &data, const TImage *errors, const IRect &region,
                              int degreesOfFreedom)
{
    const char *problem = WhyNotComparable(model, data, errors);
    const double pixels = double(region.Width()) * region.Height();
    if (!problem && !QRect(0, 0, data.width, data.height).contains(region.ToRect()))
        problem = "The region to compare must lie inside the images";
    else if (!problem && pixels <= degreesOfFreedom)
        problem = "There are not enough pixels to compare";
    if (problem) {
        ShowMessage(problem);
        return {};
    }
    const TArray source = Picture(model.array), target = Picture(data.array);
    const TArray noise = errors ? Picture(errors->array) : TArray();
    const auto sumOf = [&](void (TArray::*part)(bool)) {
        // Converting replaces the elements, so each part starts from the complex pictures again.
        TArray from = source, to = target;
        (from.*part)(false);
        (to.*part)(false);
        return SumOfSquares(from, to, noise, region);
    };
    const double sum = data.isComplex ? sumOf(&TArray::ToRealPartUnshifted) + sumOf(&TArray::ToImaginary)
                                      : SumOfSquares(source, target, noise, region);
    // Above 0, since regions with too few pixels were turned away. Complex images don't double the
    // count of pixels.
    return sum / (pixels - degreesOfFreedom);
}

} // namespace

std::optional<double> ImageChiSquare(const TImage &first, const TImage &second, const TImage *errors)
{
    return Compare(first, second, errors, {0, 0, second.width, second.height}, 0);
}

std::optional<double> ImageChiSquareInRegion(const TImage &calculated, const TImage &measured, const IRect &region,
                                             const TImage *errors, int degreesOfFreedom)
{
    // The measured image goes in as the model, so it is the one that gets scaled.
    return Compare(measured, calculated, errors, region, degreesOfFreedom);
}
