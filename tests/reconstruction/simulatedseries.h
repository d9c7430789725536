/*
 * Makes images of a known exit wave, so that a reconstruction can be measured against the wave it
 * should find. A phase becomes a wave of amplitude 1, which is imaged once for each entry of the
 * set-up's foundFocusTable. The same set-up supplies the lens and the sampling, so it must be
 * filled before images are made. The error measure ignores a constant complex factor between the
 * two waves.
 */
#pragma once

#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"

#include <cmath>

// Focal series whose wave is known.

constexpr int kWaveSize = 256;

/// The phase of atoms that are spread evenly over a periodic field.
inline TImage AtomPhase(double height)
{
    TImage phase(kWaveSize, kWaveSize);
    for (int k = 1; k <= 60; ++k) {
        // The fractional part keeps a place within 0 to 256: for k = 1, x0 is 0.7548776662 * 256,
        // about 193.25. Nothing is random, so the field is the same in each run.
        const auto place = [k](double ratio) { return kWaveSize * std::fmod(ratio * k * k, 1); };
        const double x0 = place(0.7548776662), y0 = place(0.5698402910);
        // Ten pixels out the Gaussian has fallen to exp(-25), so the cut leaves no visible edge.
        // Near a border the window runs outside, from -7 for x0 = 3, and wraps round.
        for (int y = int(y0) - 10; y <= int(y0) + 10; ++y)
            for (int x = int(x0) - 10; x <= int(x0) + 10; ++x)
                *phase.array.ElementPtrWrapped(x, y) +=
                    float(height * std::exp(-(std::pow(x - x0, 2) + std::pow(y - y0, 2)) / 4));
    }
    return phase;
}

inline TArray WaveOf(const TImage &phase)
{
    TArray wave(phase.width, phase.height, TArray::kComplex);
    auto *const pixels = reinterpret_cast<std::complex<float> *>(wave.Write());
    for (int i = 0; i < wave.count; ++i)
        pixels[i] = std::polar(1.f, phase.array.Read()[i]);
    return wave;
}

/// So many images from a focus on, neither aligned nor cleaned unless a test wants it.
inline TReconstructionSetup SimulatedSeries(int count, float from, float step)
{
    TReconstructionSetup setup;
    setup.imagesAreSimulated = true;
    setup.fadeToMean = setup.searchForOptimumFocii = false;
    setup.microscope.startFocus = from;
    setup.microscope.focusStep = step;
    setup.AllocateImageTables(count);
    return setup;
}

/// What the lens of the set-up makes of a wave.
inline TRef<TImage> ImageAt(const TArray &wave, const TReconstructionSetup &setup, float focus)
{
    TMicroscope microscope = setup.microscope.InAngstrom();
    // Set after the conversion, which therefore does not touch it: focus is in Angstrom already.
    microscope.startFocus = focus;
    TArray image = wave;
    image.FFT();
    image *= LensFunction(microscope, wave.width, wave.height, setup.sampling, setup.sampling);
    image.IFFT(true, true);
    image.ToIntensity(false);
    auto result = TRef<TImage>::Adopt(new TImage(std::move(image), 90));
    result->SetCalibration(double(setup.sampling), double(setup.sampling), kAngstrom);
    return result;
}

inline std::vector<TRef<TImage>> ImagesOf(const TArray &wave, const TReconstructionSetup &setup)
{
    std::vector<TRef<TImage>> images;
    for (const float focus : setup.foundFocusTable)
        images.push_back(ImageAt(wave, setup, focus));
    return images;
}

/// Of a wave, after the factor that fits best.
inline double RelativeError(const TArray &found, const TArray &wave)
{
    const auto *const a = reinterpret_cast<const std::complex<float> *>(found.Read());
    const auto *const b = reinterpret_cast<const std::complex<float> *>(wave.Read());
    std::complex<double> product = 0;
    double own = 0, rest = 0, all = 0;
    for (int i = 0; i < wave.count; ++i) {
        product += std::complex<double>(std::conj(a[i]) * b[i]);
        own += std::norm(a[i]);
    }
    for (int i = 0; i < wave.count; ++i) {
        // product / own is the least-squares factor: for b = 2i * a it is 2i, and the error is 0.
        // The found wave must not be zero everywhere, as own divides.
        rest += std::norm(product / own * std::complex<double>(a[i]) - std::complex<double>(b[i]));
        all += std::norm(b[i]);
    }
    return std::sqrt(rest / all);
}
