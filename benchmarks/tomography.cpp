// Objects in depth: the planes of a wave and their peaks as multiples of one complex transform
// of 1024 x 1024, and slices from projections as multiples of a plain back-projection.

#include "timing.h"

#include "documents/image3d.h"
#include "processing/projections.h"
#include "propagation/depthpeaks.h"
#include "propagation/slices.h"
#include "propagation/wavevolumes.h"

#include <QApplication>

#include <cmath>
#include <cstdio>

namespace {

// Measures work on waves and projections in units of a simpler operation timed on the same
// machine, so that the figures depend less on its speed. For waves the unit is a complex
// transform, for slices a plain back-projection of the same sinogram. Each unit has to be measured
// before the reports that divide by it.
void Report(const char *name, double unit, double most, const std::function<void()> &run)
{
    const double time = Time(run);
    std::printf("%-36s %8.1f ms  %6.2f units  (at most %g)\n", name, time, time / unit, most);
}

/// A lattice of columns that scatter a little.
TImage Wave(int size)
{
    TImage wave(size, size);
    // From here on a pixel takes two floats, real part first, which the loop writes in turn.
    wave.MakeComplex();
    float *pixel = wave.array.Write();
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            // The columns stand 16 pixels apart: x = 24 gives 24 % 16 - 8 = 0, the middle of the
            // second.
            const double dx = x % 16 - 8, dy = y % 16 - 8;
            *pixel++ = 1;
            *pixel++ = float(0.5 * std::exp(-(dx * dx + dy * dy) / 16));
        }
    }
    return wave;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const TImage large = Wave(1024), small = Wave(512);
    const double transform = Time([&] {
        // FFT() works in place, so each run transforms a copy.
        TArray copy = large.array;
        copy.FFT();
    });
    std::printf("a complex transform of 1024 x 1024: %.2f ms\n", transform);
    const TFocusPlanes planes{-50, 50, 100};
    Report("101 planes of 1024 x 1024", transform, 200,
           [&] { BackPropagateWave(large, planes, 300, 0.2f, 0.2f, false); });
    // Computed once outside the timing, so that the next report covers the peak search alone.
    const TWaveVolumes volumes = BackPropagateWave(small, planes, 300, 0.2f, 0.2f, false);
    Report("peaks of 512 x 512 x 101 voxels", transform, 200, [&] {
        FindDepthPeaks(*volumes.modulus, volumes.phase.Get(), {0.2, 0.2, 1}, {0.05f, 1, 1, {}});
    });

    for (const int size : {181, 512}) {
        // The projections are as long as the diagonal of the slice, rounded up, so that its
        // corners fit in at any angle: 256 for 181 and 725 for 512.
        const TImage sinogram(180, int(std::ceil(size * std::sqrt(2.0))));
        const double plain = Time([&] { InverseRadonTransform(sinogram, size, true); });
        std::printf("\nplain back-projection of 180 lines into %d x %d pixels: %.2f ms\n", size, size, plain);
        Report("slice of the same size", plain, 1.5, [&] { BackProjectSinogramImage(sinogram, size); });
    }
}
