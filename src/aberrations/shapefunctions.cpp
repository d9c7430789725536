/*
 * Fits a background and one radial function for each type of column to a complex wave by least
 * squares. The constructor marks, in bands of rows, which unknowns add up to each pixel, and keeps
 * only the matrix of the normal equations, which depends on the columns but not on the wave. Fit
 * makes the marks again, sums the wave over them for the right-hand side and solves for the
 * values. Function, Shape and Model read these values, so Fit has to come before them. Unknown 0
 * is the background; after it come reach + 1 values for each type.
 */
#include "aberrations/shapefunctions.h"

#include "core/elementwise.h"
#include "core/leastsquares.h"
#include "core/pixelloops.h"

#include <bit>
#include <cmath>

// An equation for each pixel says which values add up to it: the background and one value for
// each pair of type and rounded distance. The whole matrix would be large, but it holds only 0
// and 1. Its columns are kept as bits, a band of rows at a time, and only the sums of their
// products remain.

using TPixel = std::complex<float>;
using TWord = std::uint64_t;

/// A bit for each pixel of some rows and each unknown.
struct TShapeFunctions::TMarks {
    // Rounded up to whole words: 100 pixels take 2 words, and the 28 bits left over stay 0, so
    // that they add nothing to the counts.
    TMarks(qint64 pixels, qint64 unknowns)
        : wordsEach(std::size_t((pixels + 63) / 64)), words(wordsEach * std::size_t(unknowns))
    {
    }
    TWord *Of(std::size_t unknown) { return words.data() + unknown * wordsEach; }
    const TWord *Of(std::size_t unknown) const { return words.data() + unknown * wordsEach; }

    std::size_t wordsEach;
    std::vector<TWord> words;
};

namespace {

template<typename T>
struct TSums {
    std::vector<T> values;

    // An empty sum grows with zeros to the size of the part it takes in. Apart from that, both
    // must have the same size, since resize would cut off a longer sum.
    void operator+=(const TSums &other)
    {
        values.resize(other.values.size());
        std::transform(values.begin(), values.end(), other.values.begin(), values.begin(), std::plus<>());
    }
};

/// Calls visit(x, distance) for the pixels of a row that are nearer to a column than the reach.
template<typename TVisit>
void VisitRow(const TAtomColumn &column, int y, double pixelHeight, int width, int reach, const TVisit &visit)
{
    const double dy = (y - column.y) * pixelHeight;
    if (std::abs(dy) >= reach)
        return;
    // Cut to the image, as a column may lie outside it. With x = 10.5 and a reach of 4 the bounds
    // are 7 and 14; the test of the distance then drops the pixels that dy puts too far away.
    const int first = std::max(0, int(std::ceil(column.x - reach))), last = std::min(width - 1, int(column.x + reach));
    for (int x = first; x <= last; ++x) {
        const double dx = x - column.x, distance = std::sqrt(dx * dx + dy * dy);
        if (distance < reach)
            visit(x, distance);
    }
}

/// Few large bands, since each has sums of its own.
qint64 RowsPerBand(int height)
{
    // 1000 rows give bands of 63, so there are 16 of them; 100 rows give bands of 16, the least.
    return std::max(16, (height + 15) / 16);
}

} // namespace

TShapeFunctions::TShapeFunctions(int width, int height, double pixelHeight, std::vector<TAtomColumn> columns, int types,
                                 int reach)
    : mWidth(width), mHeight(height), mPixelHeight(pixelHeight), mTypes(types), mReach(reach), mColumns(std::move(columns))
{
    const auto count = std::size_t(UnknownCount(types, reach));
    const auto sums = GatherParts<TSums<qint64>>(height, RowsPerBand(height), [&](qint64 top, qint64 bottom) {
        const TMarks marks = MarkRows(int(top), int(bottom));
        TSums<qint64> part{std::vector<qint64>(count * count)};
        // The product of two columns of 0 and 1 is the number of pixels that both mark, so an
        // "and" and a count of bits handle 64 pixels at once. The matrix is symmetric: one half is
        // counted and written to both places.
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t j = i; j < count; ++j) {
                const TWord *const a = marks.Of(i), *const b = marks.Of(j);
                qint64 both = 0;
                for (std::size_t k = 0; k < marks.wordsEach; ++k)
                    both += std::popcount(a[k] & b[k]);
                part.values[i * count + j] = part.values[j * count + i] = both;
            }
        return part;
    });
    mProducts = Matrix(int(count), int(count));
    std::copy(sums.values.begin(), sums.values.end(), mProducts.data.begin());
}

TShapeFunctions::TMarks TShapeFunctions::MarkRows(int top, int bottom) const
{
    const qint64 pixels = qint64(bottom - top) * mWidth;
    TMarks marks(pixels, UnknownCount(mTypes, mReach));
    // Two columns of a type at the same rounded distance from a pixel set the same bit, which the
    // "or" leaves as one mark.
    const auto mark = [&marks](std::size_t unknown, qint64 pixel) {
        marks.Of(unknown)[pixel / 64] |= TWord(1) << (pixel % 64);
    };
    // The background is part of each pixel, so unknown 0 is marked everywhere.
    for (qint64 pixel = 0; pixel < pixels; ++pixel)
        mark(0, pixel);
    for (int y = top; y < bottom; ++y)
        for (const TAtomColumn &column : mColumns) {
            // A type needs reach + 1 places, because a distance just below the reach rounds up to
            // it: with a reach of 10, 9.7 goes to place 10. The places of type 1 then begin at 1 +
            // 11 = 12.
            const std::size_t first = 1 + std::size_t(column.type) * std::size_t(mReach + 1);
            const qint64 row = qint64(y - top) * mWidth;
            VisitRow(column, y, mPixelHeight, mWidth, mReach,
                     [&](int x, double distance) { mark(first + std::size_t(distance + 0.5), row + x); });
        }
    return marks;
}

void TShapeFunctions::Fit(const TArray &wave)
{
    const auto count = std::size_t(UnknownCount(mTypes, mReach));
    const auto *const pixels = Elements(wave);
    using TSum = std::complex<double>;
    const auto sums = GatherParts<TSums<TSum>>(mHeight, RowsPerBand(mHeight), [&](qint64 top, qint64 bottom) {
        const TMarks marks = MarkRows(int(top), int(bottom));
        const TPixel *const band = pixels + top * mWidth;
        TSums<TSum> part{std::vector<TSum>(count)};
        // Clearing the lowest set bit each time makes the inner loop run once for each marked
        // pixel. Bit 5 of word 2 is pixel 2 · 64 + 5 = 133 of the band.
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t k = 0; k < marks.wordsEach; ++k)
                for (TWord word = marks.Of(i)[k]; word; word &= word - 1)
                    part.values[i] += TSum(band[k * 64 + std::size_t(std::countr_zero(word))]);
        return part;
    });
    // The matrix is real, so the real and the imaginary parts are two separate problems that share
    // it.
    Vector real(int(count), false), imaginary(int(count), false);
    for (std::size_t i = 0; i < count; ++i) {
        real.data[i] = sums.values[i].real();
        imaginary.data[i] = sums.values[i].imag();
    }
    real = SolveLeastSquares(mProducts, real);
    imaginary = SolveLeastSquares(mProducts, imaginary);
    mValues.resize(count);
    for (std::size_t i = 0; i < count; ++i)
        mValues[i] = TPixel(TSum(real.data[i], imaginary.data[i]));
}

std::complex<float> TShapeFunctions::ValueAt(int type, int distance) const
{
    // The places must be laid out as in MarkRows. Distances up to and including the reach are
    // valid.
    return mValues[1 + std::size_t(type) * std::size_t(mReach + 1) + std::size_t(distance)];
}

TArray TShapeFunctions::Function(int type) const
{
    TArray function(mReach, TArray::kComplex);
    auto *const values = Elements(function);
    for (int distance = 0; distance < mReach; ++distance)
        values[distance] = ValueAt(type, distance);
    return function;
}

TArray TShapeFunctions::Shape(int type) const
{
    const int side = 2 * mReach;
    TArray shape(side, side, TArray::kComplex);
    auto *const pixels = Elements(shape);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // The middle is pixel (reach, reach), and pixels count as square here. With a reach of
            // 10 the last rounded distance that is copied is 8.
            const int distance = int(std::hypot(x - mReach, y - mReach) + 0.5);
            if (distance < mReach - 1)
                pixels[y * side + x] = ValueAt(type, distance);
        }
    return shape;
}

TArray TShapeFunctions::Model() const
{
    TArray model = TArray::Unfilled(mWidth, mHeight, TArray::kComplex);
    auto *const pixels = Elements(model);
    // A row is written by one range alone, so the ranges can run side by side.
    ParallelRanges(mHeight, 1, [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            TPixel *const row = pixels + y * mWidth;
            std::fill_n(row, mWidth, mValues[0]);
            for (const TAtomColumn &column : mColumns)
                VisitRow(column, int(y), mPixelHeight, mWidth, mReach, [&](int x, double distance) {
                    // Between whole distances the values are interpolated: at 3.25 a pixel gets
                    // 0.75 of the value at 3 and 0.25 of the one at 4. The limit keeps below + 1
                    // less than the reach.
                    const int below = int(distance);
                    const auto part = float(distance - below);
                    if (below < mReach - 1)
                        row[x] += (1 - part) * ValueAt(column.type, below) + part * ValueAt(column.type, below + 1);
                });
        }
    });
    return model;
}
