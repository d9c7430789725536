#include "core/array.h"

#include "core/fft.h"
#include "core/pixelloops.h"

#include <cmath>
#include <cstring>

void TArray::FFT()
{
    if (isComplex) {
        FFTForwardRaw(Write(), width, height);
    } else {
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

namespace {

/// Row y of the result is the row sourceRow(y), turned to the right by some columns.
template<typename TSourceRow>
bool MoveRows(TArray &array, int columns, TSourceRow sourceRow)
{
    const qint64 parts = array.isComplex ? 2 : 1, rowFloats = parts * array.width;
    const qint64 turned = parts * columns, rest = rowFloats - turned;
    return RearrangeFloats(array.data, [&](const float *source, float *target) {
        ParallelRanges(array.height, kElementsPerPiece / std::max(array.width, 1) + 1, [=](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                const float *const from = source + sourceRow(int(y)) * rowFloats;
                float *const to = target + y * rowFloats;
                std::memcpy(to, from + rest, std::size_t(turned) * sizeof(float));
                std::memcpy(to + turned, from, std::size_t(rest) * sizeof(float));
            }
        });
    });
}

} // namespace

// For odd sizes half the size down and half the size up differ by one element, so
// each of these two undoes the other.

void TArray::ShiftQuadrants()
{
    if (fourierOrder == 1)
        return;
    const int up = height / 2, rows = height;
    if (MoveRows(*this, width - width / 2, [=](int y) { return (y + up) % rows; }))
        fourierOrder = 1;
}

void TArray::UnshiftQuadrants()
{
    if (fourierOrder == 0)
        return;
    const int down = height / 2, rows = height;
    if (MoveRows(*this, width / 2, [=](int y) { return (y + rows - down) % rows; }))
        fourierOrder = 0;
}

void TArray::ShiftOrigin(int flag)
{
    const int half = height / 2, rows = height;
    if (MoveRows(*this, flag == 1 ? width / 2 : width - width / 2, [=](int y) { return (half - y + rows) % rows; }))
        fourierOrder = flag;
}

void TArray::AutoCorrelate()
{
    const double norm = Norm();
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
        z[2 * i] = re * re + im * im;
        z[2 * i + 1] = 0;
    });
    IFFT(false, true);
    const int rows = height;
    MoveRows(*this, 0, [=](int y) { return y == 0 ? 0 : rows - y; });
}

double TArray::DotProduct(const TArray &other) const
{
    struct TProduct {
        double re = 0, im = 0;
        void operator+=(const TProduct &more) { re += more.re, im += more.im; }
    };
    if (isComplex != other.isComplex || count != other.count)
        return 0;
    const float *const a = Read(), *const b = other.Read();
    const TProduct product = GatherParts<TProduct>(count, kElementsPerPiece, [=, this](qint64 begin, qint64 end) {
        TProduct part;
        for (qint64 i = begin; i < end; ++i) {
            if (isComplex) {
                part.re += double(a[2 * i]) * b[2 * i] + double(a[2 * i + 1]) * b[2 * i + 1];
                part.im += double(a[2 * i + 1]) * b[2 * i] - double(a[2 * i]) * b[2 * i + 1];
            } else {
                part.re += double(a[i]) * b[i];
            }
        }
        return part;
    });
    return isComplex ? std::hypot(product.re, product.im) : product.re;
}
