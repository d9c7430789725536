/*
 * Reads numbers from an image without changing its pixels: means over a disc, the dot product with
 * another image, and the centre of mass. The two pixel readers share one loop over the disc and
 * differ only in the part they fetch. Positions are columns and rows.
 */
#include "core/pictureorder.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>

namespace {

/// Mean of value(x, y) over the pixels of a disc. What lies outside the image does not
/// count.
template<typename TValue>
float MeanOverDisc(const TImage &image, int x, int y, int radius, TValue value)
{
    // Keeps the square of a huge radius within 64 bits, and the sums below within int for a centre
    // in the image.
    radius = std::min(radius, image.width + image.height); // covers all of it
    double sum = 0;
    qint64 count = 0;
    for (int row = std::max(y - radius, 0); row <= std::min(y + radius, image.height - 1); ++row) {
        for (int column = std::max(x - radius, 0); column <= std::min(x + radius, image.width - 1); ++column) {
            const qint64 dx = column - x, dy = row - y;
            // The rim belongs to the disc: radius 0 is one pixel, radius 1 is five.
            if (dx * dx + dy * dy > qint64(radius) * radius)
                continue;
            sum += value(column, row);
            ++count;
        }
    }
    // A disc wholly outside the image, or a negative radius, gives 0, as a mean of 0 does.
    return count > 0 ? float(sum / double(count)) : 0;
}

} // namespace

float TImage::GetPixelReal(int x, int y, int radius) const
{
    return MeanOverDisc(*this, x, y, radius, [this](int column, int row) { return ValueAt(column, row); });
}

float TImage::GetPixelImag(int x, int y, int radius) const
{
    return MeanOverDisc(*this, x, y, radius, [this](int column, int row) { return ImagAt(column, row); });
}

double TImage::DotProduct(const TImage &other, bool subtractMeans)
{
    if (width != other.width || height != other.height) {
        ShowMessage("Images need to have the same dimensions");
        return 0;
    }
    if (!InRealSpace() || !other.InRealSpace()) {
        ShowMessage("Images need to be real");
        return 0;
    }
    if (!subtractMeans)
        return array.DotProduct(other.array);
    // The means are taken from copies, so both images keep their values.
    TArray a = array, b = other.array;
    a -= float(a.Mean());
    b -= float(b.Mean());
    return a.DotProduct(b);
}

void TImage::CenterOfMass(float &x, float &y)
{
    double sum = 0, sumX = 0, sumY = 0;
    const int step = isComplex ? 2 : 1;
    // The loops count columns and rows of the picture, so the values must come in that order, row
    // by row.
    const TArray picture = Picture(array);
    const float *value = picture.Read();
    for (int row = 0; row < height; ++row) {
        for (int column = 0; column < width; ++column, value += step) {
            sum += *value;
            sumX += double(column) * *value;
            sumY += double(row) * *value;
        }
    }
    // The sum must not be 0. Two pixels in a row with values 1 and 3 give x = 3 / 4 = 0.75.
    x = float(sumX / sum);
    y = float(sumY / sum);
}
