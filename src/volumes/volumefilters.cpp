#include "volumes/volumefilters.h"

#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "processing/checks.h"

#include <cmath>
#include <vector>

namespace {

/// The squared frequencies along an axis, from the sampling of the volume or its transform.
std::vector<float> SquaredFrequencies(int size, double sampling, bool isTransform)
{
    const double step = isTransform ? sampling : 1 / (size * sampling);
    std::vector<float> squares;
    for (int i = 0; i < size; ++i)
        squares.push_back(float(std::pow((i > size / 2 ? i - size : i) * step, 2)));
    return squares;
}

/// Multiplies each coefficient by weight(g²).
template<typename TWeight>
void FilterFrequencies(TImage3D &volume, const TWeight &weight)
{
    const bool isTransform = !volume.realSpace;
    for (const float sampling : {volume.samplingX, volume.samplingY, volume.samplingZ})
        if (!IsAboveZero("sampling", sampling))
            return;
    const std::vector<float> columns = SquaredFrequencies(volume.nx, volume.samplingX, isTransform);
    const std::vector<float> rows = SquaredFrequencies(volume.ny, volume.samplingY, isTransform);
    const std::vector<float> planes = SquaredFrequencies(volume.nz, volume.samplingZ, isTransform);

    TArray3D filtered = volume.voxels;
    if (!isTransform) {
        filtered.FFT();
        if (!filtered.isComplex)
            return;
    }
    const int nx = volume.nx, ny = volume.ny, floats = filtered.isComplex ? 2 : 1;
    float *const coefficients = filtered.Write();
    ParallelRanges(qint64(ny) * volume.nz, RowsPerPiece(nx), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            const float square = rows[row % ny] + planes[row / ny];
            float *coefficient = coefficients + row * nx * floats;
            for (int x = 0; x < nx; ++x) {
                const float w = weight(columns[x] + square);
                for (int part = 0; part < floats; ++part)
                    *coefficient++ *= w;
            }
        }
    });
    if (!isTransform)
        filtered.IFFT(volume.isComplex, true);
    if (filtered.isComplex != volume.isComplex)
        return;
    volume.voxels = std::move(filtered);
    volume.UpdateSectionImage();
}

/// A wave that lies at the cut-off stays, though both are rounded.
constexpr float kRounding = 1e-5f;

float SquareOf(float frequency, float rounding)
{
    return frequency * frequency * (1 + 2 * rounding);
}

} // namespace

void HighPassFilter(TImage3D &volume, float frequency)
{
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [least = SquareOf(frequency, -kRounding)](float g) { return g < least ? 0.0f : 1.0f; });
}

void LowPassFilter(TImage3D &volume, float frequency)
{
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [most = SquareOf(frequency, kRounding)](float g) { return g > most ? 0.0f : 1.0f; });
}

void WilsonFilter(TImage3D &volume, float frequency)
{
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [least = SquareOf(frequency, -kRounding)](float g) { return g < least ? g : 1.0f; });
}
