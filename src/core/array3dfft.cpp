/*
 * Moves a volume between centred and transform order and runs the 3D Fourier transform on it in
 * both directions. The two conversions test fourierOrder first, while the transforms set it
 * without looking at what it was. A step that reports failure leaves fourierOrder unchanged.
 */
#include "core/array3d.h"

#include "core/fft.h"
#include "core/pixelloops.h"

void TArray3D::ConvertToReciprocalSpaceStorage()
{
    if (fourierOrder == 1)
        return;
    const qint64 turned = FloatIndex(nx - nx / 2, 0, 0);
    if (MoveRows(data, qint64(ny) * nz, turned, [this](qint64 row) {
            // Rows and sections are both taken half a size up: for ny = 5, rows 0 to 4 give 2, 3,
            // 4, 0, 1, which the 3, 4, 0, 1, 2 of the other conversion undoes.
            const qint64 y = (row % ny + ny / 2) % ny, z = (row / ny + nz / 2) % nz;
            return z * ny + y;
        }))
        fourierOrder = 1;
}

void TArray3D::ConvertToRealSpaceStorage()
{
    if (fourierOrder == 0)
        return;
    const qint64 turned = FloatIndex(nx / 2, 0, 0);
    if (MoveRows(data, qint64(ny) * nz, turned, [this](qint64 row) {
            const qint64 y = (row % ny + ny - ny / 2) % ny, z = (row / ny + nz - nz / 2) % nz;
            return z * ny + y;
        }))
        fourierOrder = 0;
}

void TArray3D::FFT()
{
    if (isComplex) {
        FFTForward3D(Write(), nx, ny, nz);
    } else {
        isComplex = RewriteFloats(data, 2 * count, [this](const float *source, float *spectrum) {
            FFTRealToSpectrum3D(source, spectrum, nx, ny, nz);
        });
        if (!isComplex)
            return;
    }
    fourierOrder = 1;
}

void TArray3D::IFFT(bool keepComplex, bool normalise)
{
    MakeComplex();
    if (!isComplex)
        return;
    const float scale = normalise && count > 0 ? float(1.0 / double(count)) : 1;
    if (keepComplex) {
        FFTInverse3D(Write(), nx, ny, nz, scale);
    } else {
        float *const spectrum = Write();
        TPixelBlock real;
        // Allocated before the transform runs, so that a failure leaves the spectrum in place.
        if (!AllocateFloats(real, count))
            return;
        FFTSpectrumToReal3D(spectrum, real.Write(), nx, ny, nz, scale);
        data = std::move(real);
        isComplex = false;
    }
    fourierOrder = 0;
}
