// An iteration of a reconstruction, as a multiple of the transforms that it can't do without.

#include "quiethost.h"
#include "timing.h"

#include "core/parallel.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "reconstruction/gerchbergsaxton.h"

#include <QApplication>

#include <cstdio>

namespace {

// The number of images also sets the reference in main: 2 x 20 + 2 = 42 transforms.
constexpr int kImages = 20, kSize = 1024;

/// Ends the run after so many iterations.
class TLimit : public TRunWatcher {
public:
    explicit TLimit(int iterations) : mIterations(iterations) {}
    // Iterations are counted from 0, so a limit of 11 raises the flag at iteration 10, after
    // eleven of them. Before that, each call sets the flag to false.
    void AddPoint(int iteration, double) override { StopFlag = iteration + 1 == mIterations; }

private:
    const int mIterations;
};

// Builds the same input for each call, so that two calls differ only in the number of iterations.
// The time returned is the one that the reconstruction itself reports, without the making of the
// images.
double SecondsFor(int iterations)
{
    TReconstructionSetup setup;
    setup.AllocateImageTables(kImages);
    setup.imagesAreSimulated = true;
    setup.fadeToMean = setup.searchForOptimumFocii = false;
    // More than the 11 iterations of the longest run here, so that the watcher ends the run before
    // a cycle is full.
    setup.iterationsPerCycle = 100;
    std::vector<TRef<TImage>> images;
    for (int i = 0; i < kImages; ++i) {
        images.push_back(TRef<TImage>::Adopt(new TImage(kSize, kSize)));
        float *const pixels = images.back()->array.Write();
        // Multiplying by a large odd number, modulo 2 to the power of 32, scatters neighbouring
        // indices over 0 to 999, which gives values from 1 to just below 1.2. As k + i is what
        // counts, image i holds the values of image 0 moved on by i pixels.
        for (int k = 0; k < kSize * kSize; ++k)
            pixels[k] = 1 + 0.2f * float(quint32(k + i) * 2654435761u % 1000) / 1000;
        images.back()->SetCalibration(0.2, 0.2, kAngstrom);
    }
    TLimit limit(iterations);
    return ReconstructExitWave(std::move(images), setup, limit).seconds;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    TQuietHost host;
    InstallHost(&host);
    // The vector is filled with copies of one array. Asking each for write access before the clock
    // starts gives it pixels of its own, so that the transforms alone are timed.
    std::vector<TArray> arrays(2 * kImages + 2, TArray(kSize, kSize, TArray::kComplex));
    for (TArray &array : arrays)
        array.Write();
    const double transforms = Time([&] { ParallelItems(int(arrays.size()), [&](int i) { arrays[size_t(i)].FFT(); }); });
    // The difference cancels the preparation and the first iteration and leaves ten iterations.
    // With 1.5 s and 0.5 s it gives 1000 x 1.0 / 10 = 100 ms.
    const double iteration = 1000 * (SecondsFor(11) - SecondsFor(1)) / 10;
    std::printf("42 complex transforms of 1024 x 1024, side by side: %.1f ms\n", transforms);
    std::printf("a linear iteration of 20 images: %.1f ms, %.2f times as long (at most 3)\n", iteration,
                iteration / transforms);
    InstallHost(nullptr);
}
