/*
 * Copies numbers between images, matrices and vectors, a complex one as two floats in a row.
 * Towards an image, the values go into a new array first, which a new image adopts and an existing
 * one takes over after a check of the size. The other way, a matrix or vector reads the pixels
 * straight from the image's array, row by row.
 */
#include "core/errors.h"
#include "core/matrix.h"
#include "documents/image.h"

#include <algorithm>

// Images, matrices and vectors into one another. Matrices keep complex numbers
// through all of it; row and column of an element are those of the pixel.

namespace {

TArray ArrayOf(const Matrix &matrix)
{
    TArray array(matrix.cols, matrix.rows, matrix.complex ? TArray::kComplex : TArray::kReal);
    float *pixel = array.Write();
    const int numbers = matrix.complex ? 2 : 1;
    // Pixels are filled in the order of memory, while Index finds the element, so the order in
    // which the matrix is stored doesn't matter here. copy_n returns the place for the next pixel.
    for (int row = 0; row < matrix.rows; ++row) {
        for (int col = 0; col < matrix.cols; ++col)
            pixel = std::copy_n(matrix.data.data() + matrix.Index(row, col), numbers, pixel);
    }
    return array;
}

// Width times height must be the size of the vector, since the array decides how many floats are
// read from it.
TArray ArrayOf(const Vector &vector, int width, int height)
{
    TArray array(width, height, vector.complex ? TArray::kComplex : TArray::kReal);
    std::copy_n(vector.data.data(), array.FloatCount(), array.Write());
    return array;
}

/// Gives an image other values, which stand where its own ones stood: a transform
/// stays in its order.
void Replace(TImage &image, TArray values)
{
    values.fourierOrder = image.array.fourierOrder;
    image.array.AssignValues(values);
    image.ScaleChanged();
}

} // namespace

TImage::TImage(const Matrix &matrix) : TImage()
{
    Adopt(ArrayOf(matrix), 90);
    ComputeModulusStatistics();
}

TImage::TImage(const Vector &vector) : TImage()
{
    Adopt(ArrayOf(vector, vector.size, 1), 90);
    ComputeModulusStatistics();
}

void TImage::AssignFromMatrix(const Matrix &matrix)
{
    if (width != matrix.cols || height != matrix.rows)
        throw TScriptException{"attempting to equate an Image to a Matrix of different size"};
    Replace(*this, ArrayOf(matrix));
}

// Only the count has to agree: a vector of 12 fits an image of 4 by 3 and fills it row by row.
void TImage::AssignFromVector(const Vector &vector)
{
    if (array.count != vector.size)
        throw TScriptException{"attempting to equate an Image to a Vector of different size"};
    Replace(*this, ArrayOf(vector, width, height));
}

Matrix &Matrix::operator=(const TImage &image)
{
    // An empty matrix takes the shape of the image; any other must have it already.
    if (data.empty()) {
        rows = image.height;
        cols = image.width;
    }
    if (rows != image.height || cols != image.width)
        throw TScriptException{"Attempting to Equate a Matrix with an Image of unequal Size"};
    // Order and kind are settled before the loop asks Index for places. A complex image of 3 by 2
    // needs 12 floats.
    order = kColumnMajor;
    complex = image.isComplex;
    const int numbers = complex ? 2 : 1;
    data.resize(std::size_t(rows) * cols * numbers);
    const float *pixel = image.array.Read();
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < cols; ++col, pixel += numbers)
            std::copy_n(pixel, numbers, data.data() + Index(row, col));
    }
    return *this;
}

Vector::Vector(const TImage &image)
{
    *this = image;
}

// Takes an image of whatever shape, its rows one after another; the width is not kept.
Vector &Vector::operator=(const TImage &image)
{
    const float *const pixels = image.array.Read();
    data.assign(pixels, pixels + image.array.FloatCount());
    size = image.array.count;
    complex = image.isComplex;
    return *this;
}
