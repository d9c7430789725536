/*
 * Fourier transforms of a 2D array, the quadrant shifts that go with them, and two measures of
 * likeness, autocorrelation and dot product. FFT leaves a complex array marked as transform order
 * 1, IFFT one marked as 0, and the shifts move the elements to match the mark. The order changes
 * after a step has succeeded, so a failure does not leave a wrong mark.
 */
#include "core/array.h"

#include "core/fft.h"
#include "core/pixelloops.h"

#include <cmath>

void TArray::FFT()
{
    if (isComplex) {
        FFTForwardRaw(Write(), width, height);
    } else {
        // A spectrum needs two floats per element, so the block is replaced by one of twice the
        // count. The array counts as complex just when that worked.
        isComplex = RewriteFloats(data, 2 * qint64(count), [this](const float *source, float *spectrum) {
            FFTRealToSpectrum(source, spectrum, width, height);
        });
        if (!isComplex)
            return;
    }
    fourierOrder = 1;
}

void TArray::IFFT(bool keepComplex, bool scale)
{
    ToComplex();
    if (!isComplex)
        return;
    const float factor = scale && count > 0 ? float(1.0 / count) : 1;
    if (keepComplex) {
        FFTInverseRaw(Write(), width, height, factor);
    } else {
        float *const spectrum = Write();
        TPixelBlock real;
        if (!AllocateFloats(real, count))
            return;
        FFTSpectrumToReal(spectrum, real.Write(), width, height, factor);
        data = std::move(real);
        isComplex = false;
    }
    fourierOrder = 0;
}

// For odd sizes half the size down and half the size up differ by one element, so
// each of these two undoes the other.

void TArray::ShiftQuadrants()
{
    if (fourierOrder == 1)
        return;
    const qint64 turned = FloatIndex(width - width / 2, 0);
    // With height 5, rows 0 to 4 give 2, 3, 4, 0, 1; in UnshiftQuadrants they give 3, 4, 0, 1, 2.
    if (MoveRows(data, height, turned, [this](qint64 y) { return (y + height / 2) % height; }))
        fourierOrder = 1;
}

void TArray::UnshiftQuadrants()
{
    if (fourierOrder == 0)
        return;
    const qint64 turned = FloatIndex(width / 2, 0);
    if (MoveRows(data, height, turned, [this](qint64 y) { return (y + height - height / 2) % height; }))
        fourierOrder = 0;
}

void TArray::BringIntoOrder(int order)
{
    if (order)
        ShiftQuadrants();
    else
        UnshiftQuadrants();
}

void TArray::ShiftOrigin(int flag)
{
    const qint64 turned = FloatIndex(flag == 1 ? width / 2 : width - width / 2, 0);
    // Mirrors the rows as well as shifting them: with height 5, rows 0 to 4 give 2, 1, 0, 4, 3.
    // Unlike the two shifts above, it moves the data whatever the present order is.
    if (MoveRows(data, height, turned, [this](qint64 y) { return (height / 2 - y + height) % height; }))
        fourierOrder = flag;
}

void TArray::AutoCorrelate()
{
    const double norm = Norm();
    // An array of zeros cannot be scaled by its norm; it is returned as real data in centred
    // order.
    if (norm == 0) {
        ToRealPart();
        fourierOrder = 0;
        return;
    }
    FFT();
    if (!isComplex)
        return;
    // Scaled first, as the squares of a bright image leave the range of floats.
    const float scale = float(1 / norm);
    ForEachElement(count, [z = Write(), scale](qint64 i) {
        const float re = z[2 * i] * scale, im = z[2 * i + 1] * scale;
        // The squared modulus drops the phases, and the inverse transform of this power spectrum
        // is the autocorrelation.
        z[2 * i] = re * re + im * im;
        z[2 * i + 1] = 0;
    });
    IFFT(false, true);
    // Row 0 keeps its place and the others are mirrored: with height 5 the rows give 0, 4, 3, 2,
    // 1.
    MoveRows(data, height, 0, [this](qint64 y) { return (height - y) % height; });
}

double TArray::DotProduct(const TArray &other) const
{
    struct TProduct {
        double re = 0, im = 0;
        void operator+=(const TProduct &more) { re += more.re, im += more.im; }
    };
    // A mismatch gives 0, the same as orthogonal arrays do.
    if (isComplex != other.isComplex || count != other.count)
        return 0;
    const float *const a = Read(), *const b = other.Read();
    const TProduct product =
        GatherParts<TProduct>(count, kElementsPerPiece, [=, this](qint64 begin, qint64 end) {
            TProduct part;
            for (qint64 i = begin; i < end; ++i) {
                if (isComplex) {
                    // Adds a times the conjugate of b, in double so that long sums keep their
                    // digits.
                    part.re += double(a[2 * i]) * b[2 * i] + double(a[2 * i + 1]) * b[2 * i + 1];
                    part.im += double(a[2 * i + 1]) * b[2 * i] - double(a[2 * i]) * b[2 * i + 1];
                } else {
                    part.re += double(a[i]) * b[i];
                }
            }
            return part;
        });
    // Complex arrays give the modulus of the sum, real ones the sum with its sign.
    return isComplex ? std::hypot(product.re, product.im) : product.re;
}
