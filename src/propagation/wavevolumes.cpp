/*
 * Turns an exit wave into a stack of planes at stepped focus and reworks the moduli of such a
 * stack. BackPropagateWave reserves the volumes and fills them plane by plane in a callback; the
 * other two functions change a finished modulus volume in place. Negative phases can be dropped
 * during propagation or afterwards, with the same tolerance.
 */
#include "propagation/wavevolumes.h"

#include "core/axes.h"
#include "core/fft.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "exitwave/wave.h"

#include <new>

namespace {

constexpr float kBelowZero = -1e-5f; ///< what rounding leaves of 0 counts as 0

/// A volume whose voxels are still to be written; none, after a message, without memory.
TRef<TImage3D> NewPlanes(const TImage &wave, int planes, const char *contents)
{
    try {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(0, 0, 0, TArray::kReal));
        volume->voxels = TArray3D::Unfilled(wave.width, wave.height, planes, TArray::kReal);
        volume->axisAngle = wave.axisAngle;
        volume->ContentChanged();
        return volume;
    } catch (const std::bad_alloc &) {
        ShowMessage(QString::asprintf("Out of Memory. Trying to allocate 3D Volume of size %d by %d by %d for the "
                                      "Propagated %s",
                                      wave.width, wave.height, planes, contents));
        return {};
    }
}

} // namespace

TWaveVolumes BackPropagateWave(const TImage &wave, const TFocusPlanes &planes, float kV, float samplingX,
                               float samplingY, bool dropsNegativePhase)
{
    TWaveVolumes volumes;
    volumes.modulus = NewPlanes(wave, planes.steps + 1, "Modulus");
    if (!volumes.modulus)
        return {};
    // The text completes the message of NewPlanes. A missing phase volume only leaves the pointer
    // null below, and the moduli are still computed.
    volumes.phase = NewPlanes(wave, planes.steps + 1, "Phase. Will try to continue without the phase");

    // Going back into the object is a negative change of focus: 0 to 20 in 20 steps gives 21
    // changes, from 0 by way of -1 to -20.
    std::vector<float> changes;
    for (int plane = 0; plane <= planes.steps; ++plane)
        changes.push_back(float(-(planes.from + plane * planes.Step())));
    float *const moduli = volumes.modulus->voxels.Write();
    float *const phases = volumes.phase ? volumes.phase->voxels.Write() : nullptr;
    const bool whole = PropagateThroughFocus(wave, changes, kV, samplingX, samplingY, [&](int plane, TImage &shifted) {
        const qint64 count = shifted.array.count, first = plane * count;
        const float *const pixels = shifted.array.Read();
        for (qint64 i = 0; i < count; ++i) {
            // The unscattered wave is 1, so it comes off the real part first. A pixel of 4 + 4i
            // leaves 3 + 4i with modulus 5, while 4 - 4i becomes 0 if negative phases are dropped.
            float re = pixels[2 * i] - 1, im = pixels[2 * i + 1];
            if (dropsNegativePhase && im < kBelowZero)
                re = im = 0;
            moduli[first + i] = std::sqrt(re * re + im * im);
            if (phases)
                phases[first + i] = PhaseOf(re, im);
        }
    });
    // The volumes start unfilled, so after a stop some planes may hold values nobody wrote.
    // Neither volume is handed out then.
    if (!whole)
        return {};
    for (const TRef<TImage3D> &volume : {volumes.modulus, volumes.phase}) {
        if (!volume)
            continue;
        // The range may run downwards: 10 to -10 in 20 steps has a step of -1, but the planes lie
        // 1 apart.
        volume->SetSampling(samplingX, samplingY, float(std::abs(planes.Step())));
        volume->SetUnitCode(kAngstrom);
    }
    return volumes;
}

void ZeroModulusWherePhaseNegative(TImage3D &modulus, const TImage3D &phase)
{
    // One index serves both volumes, so they must have the same dimensions.
    ForEachElement(modulus.voxels.count, [moduli = modulus.voxels.Write(), phases = phase.voxels.Read()](qint64 i) {
        moduli[i] = phases[i] < kBelowZero ? 0 : moduli[i];
    });
    modulus.ContentChanged();
}

void ApplyWilsonFilter(TImage3D &modulus, double highest, double samplingX, double samplingY)
{
    const int width = modulus.nx, height = modulus.ny;
    const qint64 count = qint64(width) * height;
    const TAxes axes(samplingX, samplingY, modulus.axisAngle);
    const TSquaredFrequencies frequencies(width, height, axes.OfTransform(width, height));
    std::vector<float> weights(static_cast<size_t>(count));
    for (int y = 0; y < height; ++y)
        frequencies.FindRow(y, weights.data() + size_t(y) * width);
    constexpr double kRounding = 1e-6; // the highest one belongs to what stays
    // With a highest frequency of 2, squares up to 4.000004 stay. Frequency 0 gets weight 0, so
    // each plane loses its mean and can hold negative values afterwards.
    for (float &square : weights)
        square = double(square) <= highest * highest * (1 + kRounding) ? square : 0;
    float *const voxels = modulus.voxels.Write();
    // Each plane has its own spectrum and the weights are only read, so planes can be filtered
    // side by side.
    ParallelItems(modulus.nz, [&](int z) {
        float *const plane = voxels + z * count;
        std::vector<float> spectrum(2 * static_cast<size_t>(count));
        FFTRealToSpectrum(plane, spectrum.data(), width, height);
        // Real and imaginary parts alternate, so floats 6 and 7 both take weight 3.
        for (size_t i = 0; i < spectrum.size(); ++i)
            spectrum[i] *= weights[i / 2];
        FFTSpectrumToReal(spectrum.data(), plane, width, height, 1 / float(count));
    });
    modulus.ContentChanged();
}
