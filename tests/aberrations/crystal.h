#pragma once

#include "core/numbers.h"
#include "documents/image.h"
#include "documents/microscope.h"

// Waves behind crystals, for tests of their analysis.

/// Columns at corner + (step.x · m, step.y · n).
struct TColumnLattice {
    DPoint corner, step;
    double strength = 1;
};

/// exp(factor · V), where each column adds exp(−r²/4) to V. The pixels are 0.2 Å wide, and r
/// counts in their widths.
inline TRef<TImage> CrystalWave(std::complex<double> factor, const std::vector<TColumnLattice> &lattices, int size = 256,
                                double pixelHeight = 1)
{
    auto wave = TRef<TImage>::Adopt(new TImage(size, size, nullptr, 90, kComplex64));
    std::vector<double> potential(std::size_t(size) * std::size_t(size));
    for (const TColumnLattice &lattice : lattices)
        for (double cy = lattice.corner.y - 2 * lattice.step.y; cy < size + 10; cy += lattice.step.y)
            for (double cx = lattice.corner.x - 2 * lattice.step.x; cx < size + 10; cx += lattice.step.x)
                for (int y = std::max(0, int(cy) - 10); y < std::min(size, int(cy) + 11); ++y)
                    for (int x = std::max(0, int(cx) - 10); x < std::min(size, int(cx) + 11); ++x) {
                        const double dx = x - cx, dy = (y - cy) * pixelHeight;
                        potential[std::size_t(y * size + x)] += lattice.strength * std::exp(-(dx * dx + dy * dy) / 4);
                    }
    auto *const pixels = reinterpret_cast<std::complex<float> *>(wave->array.Write());
    for (std::size_t i = 0; i < potential.size(); ++i)
        pixels[i] = std::complex<float>(std::exp(factor * potential[i]));
    wave->SetCalibration(0.2, 0.2 * pixelHeight, kAngstrom);
    wave->SetName("crystal");
    wave->modified = false;
    return wave;
}

inline const std::vector<TColumnLattice> CentredLattice{{{5.3, 6.2}, {19.3, 17.1}}, {{14.95, 14.75}, {19.3, 17.1}}};

/// The wave behind a lens that adds χ(λ|k|, φ) to the phases, φ from the x axis downwards.
template<typename TPhase>
void Disturb(TImage &wave, TPhase phase)
{
    const double lambda = ElectronWavelength(300);
    const int size = wave.width;
    wave.array.FFT();
    auto *const spectrum = reinterpret_cast<std::complex<float> *>(wave.array.Write());
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const double kx = (x < size / 2 ? x : x - size) / (0.2 * size), ky = (y < size / 2 ? y : y - size) / (0.2 * size);
            spectrum[y * size + x] *=
                std::complex<float>(std::polar(1.0, phase(lambda * std::hypot(kx, ky), std::atan2(ky, kx))));
        }
    wave.array.IFFT(true, true);
    wave.ValuesChanged();
    wave.modified = false;
}
