/*
 * Applies arithmetic to images, with another image, a number or a kernel. The operators pass a
 * small function on the arrays to Combine or Change, which do the work around it and then announce
 * the change. Combine may also convert the second operand, which is why that one isn't const.
 */
#include "core/kernelmatrix.h"
#include "documents/imagefunctions.h"

#include <cmath>

namespace {

/// Unless both are in real space, two images both end in transform order.
void MatchSpaces(TImage &a, TImage &b)
{
    if (a.InRealSpace() && b.InRealSpace())
        return;
    a.SetRealSpace(false);
    b.SetRealSpace(false);
}

template<typename TOperation>
TImage &Combine(TImage &image, TImage &other, TOperation operation)
{
    // Checked first, so that a refused operation leaves the spaces and calibration of both images
    // as they were.
    if (image.array.count != other.array.count) {
        operation(image.array, other.array); // says so and changes nothing
        return image;
    }
    // Decided while both images are still in the spaces in which they came.
    image.returnsToReal = ReturnToReal(image, other);
    MatchSpaces(image, other);
    TakeMissingCalibration(image, other);
    TakeMissingOrigin(image, other);
    operation(image.array, other.array);
    image.ScaleChanged();
    return image;
}

template<typename TOperation>
TImage &Change(TImage &image, TOperation operation)
{
    operation(image.array);
    image.ScaleChanged();
    return image;
}

} // namespace

TImage &TImage::operator+=(TImage &other)
{
    return Combine(*this, other, [](TArray &a, const TArray &b) { a += b; });
}

TImage &TImage::operator-=(TImage &other)
{
    return Combine(*this, other, [](TArray &a, const TArray &b) { a -= b; });
}

TImage &TImage::operator*=(TImage &other)
{
    return Combine(*this, other, [](TArray &a, const TArray &b) { a *= b; });
}

TImage &TImage::operator/=(TImage &other)
{
    return Combine(*this, other, [](TArray &a, const TArray &b) { a /= b; });
}

TImage &TImage::operator+=(float value)
{
    return Change(*this, [value](TArray &a) { a += value; });
}

TImage &TImage::operator-=(float value)
{
    return Change(*this, [value](TArray &a) { a -= value; });
}

TImage &TImage::operator*=(float value)
{
    return Change(*this, [value](TArray &a) { a *= value; });
}

TImage &TImage::operator/=(float value)
{
    return Change(*this, [value](TArray &a) { a /= value; });
}

void TImage::AssignComplexConstant(std::complex<float> value)
{
    Change(*this, [value](TArray &a) { a = value; });
}

void TImage::ApplyKernel(const KernelMatrix &kernel)
{
    // The signed sum is compared with the sum of the magnitudes, so the tolerance follows the size
    // of the weights. Nine weights of 1 give 9 and 9, and the result is divided by 9. With 8 amid
    // eight of -1 the sum is 0, and nothing is divided.
    double sum = 0, size = 0;
    for (const float weight : kernel.weights) {
        sum += weight;
        size += std::abs(weight);
    }
    array.Convolve(kernel);
    // Weights such as 0.1 don't cancel exactly; what is left of them is no sum.
    if (sum > 1e-6 * size)
        array /= float(sum);
    ValuesChanged();
    DropFileColors(*this);
    // The sum falls below the magnitudes only where some weights are negative. With 5 and four of
    // -1 it is 1 against 9, so the display is renewed although the result was divided.
    if (sum < (1 - 1e-6) * size)
        ContentChanged(); // differences leave the range that was shown
}
