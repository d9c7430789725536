#include "volumes/volumefilters.h"

#include "core/elementwise.h"
#include "core/frequency.h"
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
        squares.push_back(float(std::pow(FrequencyAt(i, size) * step, 2)));
    return squares;
}

template<typename T, typename TWeight>
void WeightElements(T *elements, const std::vector<float> &columns, const std::vector<float> &rows,
                    const std::vector<float> &planes, const TWeight &weight)
{
    const qint64 nx = qint64(columns.size()), ny = qint64(rows.size());
    ParallelRanges(ny * qint64(planes.size()), RowsPerPiece(nx), [&](qint64 begin, qint64 end) {
        const float *const squares = columns.data();
        const TWeight own = weight;
        for (qint64 row = begin; row < end; ++row) {
            const float square = rows[size_t(row % ny)] + planes[size_t(row / ny)];
            T *const element = elements + row * nx;
#pragma GCC ivdep
            for (qint64 x = 0; x < nx; ++x)
                element[x] *= own(squares[x] + square);
        }
    });
}

/// Multiplies each coefficient by weight(g²).
template<typename TWeight>
void FilterFrequencies(TImage3D &volume, const TWeight &weight)
{
    const bool isTransform = !volume.InRealSpace();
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
    if (filtered.isComplex)
        WeightElements(Elements(filtered), columns, rows, planes, weight);
    else
        WeightElements(filtered.Write(), columns, rows, planes, weight);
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
        FilterFrequencies(volume, [least = SquareOf(frequency, -kRounding)](float g) { return g < least ? 0.f : 1.f; });
}

void LowPassFilter(TImage3D &volume, float frequency)
{
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [most = SquareOf(frequency, kRounding)](float g) { return g > most ? 0.f : 1.f; });
}

void WilsonFilter(TImage3D &volume, float frequency)
{
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [least = SquareOf(frequency, -kRounding)](float g) { return g < least ? g : 1.f; });
}
