/*
 * Weights the Fourier coefficients of a volume by a function of their squared frequency. The three
 * public filters check the cut-off and hand a small weight function to FilterFrequencies, which
 * works on a copy of the voxels and transforms it there and back when the volume is in real space.
 * The copy replaces the voxels only at the end, so an early return leaves the volume as it was.
 */
#include "volumes/volumefilters.h"

#include "core/axes.h"
#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "processing/checks.h"

#include <cmath>
#include <vector>

namespace {

template<typename T, typename TWeight>
void WeightElements(T *elements, int nx, int ny, int nz, const TSquaredFrequencies &frequencies, double stepZ,
                    const TWeight &weight)
{
    ParallelRanges(qint64(ny) * nz, RowsPerPiece(nx), [&](qint64 begin, qint64 end) {
        std::vector<float> squaresOfRow(size_t(nx), 0.f);
        float *const squares = squaresOfRow.data();
        const TWeight own = weight;
        for (qint64 row = begin; row < end; ++row) {
            const double z = FrequencyAt(int(row / ny), nz) * stepZ;
            frequencies.FindRow(int(row % ny), squares, float(z * z));
            T *const element = elements + row * nx;
            for (int x = 0; x < nx; ++x)
                element[x] *= own(squares[x]);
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
    const int nx = volume.nx, ny = volume.ny, nz = volume.nz;
    TAxes axes(volume.samplingX, volume.samplingY, volume.axisAngle);
    if (!isTransform)
        axes = axes.OfTransform(nx, ny);
    const TSquaredFrequencies frequencies(nx, ny, axes);
    // The sampling of a transform is already a step in frequency. In real space the step is 1 /
    // length: 50 sections of 2 give 0.01.
    const double stepZ = isTransform ? volume.samplingZ : 1 / (nz * double(volume.samplingZ));

    TArray3D filtered = volume.voxels;
    if (!isTransform) {
        filtered.FFT();
        if (!filtered.isComplex)
            return;
    }
    // A transform may also be stored as real numbers, which take the same weights.
    if (filtered.isComplex)
        WeightElements(Elements(filtered), nx, ny, nz, frequencies, stepZ, weight);
    else
        WeightElements(filtered.Write(), nx, ny, nz, frequencies, stepZ, weight);
    if (!isTransform)
        filtered.IFFT(volume.isComplex, true);
    if (filtered.isComplex != volume.isComplex)
        return;
    volume.voxels = std::move(filtered);
    volume.ContentChanged();
}

/// A wave that lies at the cut-off stays, though both are rounded.
constexpr float kRounding = 1e-5f;

float SquareOf(float frequency, float rounding)
{
    // (1 + r)² is nearly 1 + 2r for so small an r. A cut-off of 0.1 gives 0.0099998 as the lower
    // limit and 0.0100002 as the upper one.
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
    // With a cut-off above zero the coefficient at frequency zero is multiplied by 0, so the mean
    // density becomes zero.
    if (IsNotNegative("frequency", frequency))
        FilterFrequencies(volume, [least = SquareOf(frequency, -kRounding)](float g) { return g < least ? g : 1.f; });
}
