// What lens and focus do to waves, as multiples of one complex transform of 1024 x 1024.

#include "quiethost.h"
#include "timing.h"

#include "aberrations/aberrationanalysis.h"
#include "core/numbers.h"
#include "documents/image.h"
#include "documents/microscope.h"
#include "exitwave/correctionwindow.h"
#include "exitwave/wave.h"
#include "frame/imagewidget.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDoubleSpinBox>

#include <atomic>
#include <cmath>
#include <cstdio>

namespace {

// Times imaging, focus series, interactive correction and aberration analysis on synthetic waves.
// main measures one complex transform first and keeps it here, since Report divides by it. The
// correction is driven through the controls of its window, so the path from a click to the shown
// result is timed, not the calculation alone. TimeAnalysis runs last and brings its own host.
double Unit = 0; ///< milliseconds

void Report(const char *name, double most, const std::function<void()> &run)
{
    const double time = Time(run);
    std::printf("%-52s %8.1f ms  %6.1f transforms  (at most %g)\n", name, time, time / Unit, most);
}

/// The wave behind a specimen of scattered atoms, with some noise.
TImage Wave(int size)
{
    TImage wave(size, size, nullptr, 90, kComplex64);
    // std::complex<float> is laid out as two floats, real part first, like the pixels of the
    // array.
    auto *const pixels = reinterpret_cast<std::complex<float> *>(wave.array.Write());
    std::fill_n(pixels, wave.array.count, 1);
    for (int atom = 1; atom <= 60; ++atom) {
        // The fractional parts of growing squares scatter the atoms without a random generator. In
        // 512 pixels the first lies at 386.5, 291.8.
        const double x = std::fmod(0.7548776662 * atom * atom, 1) * size, y = std::fmod(0.569840291 * atom * atom, 1) * size;
        // Ten pixels out the phase is down by exp(-25), so cutting it off there leaves no visible
        // edge.
        for (int dy = -10; dy <= 10; ++dy)
            for (int dx = -10; dx <= 10; ++dx) {
                // Near a border int(x) + dx runs from -10 to beyond the last column, so both
                // indices are brought into the image before use.
                const int column = WrappedIndex(int(x) + dx, size), row = WrappedIndex(int(y) + dy, size);
                // The factor has modulus 1, so an atom turns the phase by up to 0.8 and leaves the
                // amplitude alone. Where atoms overlap, their phases add.
                pixels[row * size + column] *= std::polar(1.f, float(0.8 * std::exp(-(dx * dx + dy * dy) / 4.0)));
            }
    }
    // The unsigned product wraps around at 2^32, which is well defined. The remainder gives -0.5
    // to 0.499, so the real part changes by at most 0.01.
    for (int i = 0; i < wave.array.count; ++i)
        pixels[i] += 0.02f * float(i * 2654435761u % 1000 / 1000.0 - 0.5);
    return wave;
}

void TimeAnalysis()
{
    TQuietHost host;
    // The former host is kept and put back at the end, before the local one goes out of scope.
    Host *const before = InstallHost(&host);
    const auto analysisOf = [](int size) {
        TImage wave = Wave(size);
        wave.SetCalibration(0.2, 0.2, kAngstrom);
        return TAberrationAnalysis(wave);
    };
    const auto symmetrize = [](TAberrationAnalysis &analysis, int types, int reach) {
        constexpr int kStep = 16;
        std::vector<TAtomColumn> columns;
        // One column every 16 pixels makes 32 x 32 of them in 512 x 512. The type changes along
        // both axes: with three types, x = 32, y = 16 has type 3 % 3 = 0.
        for (int y = 0; y < analysis.Wave().height; y += kStep)
            for (int x = 0; x < analysis.Wave().width; x += kStep)
                columns.push_back({double(x), double(y), (x + y) / kStep % types});
        // The ideal wave is built only after the distances and then the shapes have been found.
        if (analysis.FindDistances(columns, types, reach) && analysis.FitShapes())
            analysis.BuildIdealWave();
    };
    TAberrationAnalysis part = analysisOf(512);
    Report("ideal wave of 512 x 512, 3 types, distance 40", 120, [&] { symmetrize(part, 3, 40); });
    Report("201 foci of its middle", 40, [&] { part.ScanFocus(-100, 201); });
    TAberrationAnalysis whole = analysisOf(2048);
    // Done outside the timing, so that the report below measures Fit() alone.
    symmetrize(whole, 1, 15);
    TAberrationAnalysis::TFitOptions options;
    options.terms.fill(true);
    Report("all aberrations in 2048 x 2048", 600, [&] { whole.Fit(options); });
    InstallHost(before);
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    TArray large = Wave(1024).array;
    Unit = Time([&] {
        TArray copy = large;
        copy.FFT();
    });
    std::printf("a complex transform of 1024 x 1024: %.2f ms\n\n", Unit);

    const TImage wave = Wave(512);
    TMicroscope microscope;
    TArray image;
    Report("non-linear image of 512 x 512", 150, [&] {
        CalculateImageFromWave(wave.array, microscope, 0.2f, 0.2f, image, false);
    });
    // Only the aperture differs from the microscope above, so the two reports can be compared
    // directly.
    TMicroscope wide = microscope;
    wide.aperture = 2.5f;
    Report("the same through the aperture of scripts", 800, [&] {
        CalculateImageFromWave(wave.array, wide, 0.2f, 0.2f, image, false);
    });
    Report("transfer function of 1024 x 1024", 6, [&] { TransferFunction(wide, 1024, 1024, 0.2f, 0.2f); });
    std::vector<float> foci;
    for (int i = -50; i <= 50; ++i)
        foci.push_back(float(10 * i));
    Report("101 planes of 512 x 512", 100, [&] {
        // An atomic counter allows the callback to be called from several threads at once.
        std::atomic<int> planes = 0;
        PropagateThroughFocus(wave, foci, 300, 0.2f, 0.2f, [&](int, TImage &) { ++planes; });
    });

    TImageWidget view(nullptr);
    const auto exitWave = TRef<TImage>::Adopt(new TImage(Wave(4096)));
    exitWave->SetCalibration(0.2, 0.2, kAngstrom);
    view.SetImage(exitWave.Get());
    TAberrationCorrectionWindow window(view);
    // The control is looked up by its object name, which has to match the one that the window
    // sets.
    auto *const astigmatism = window.findChild<QDoubleSpinBox *>("twoFoldMagnitude");
    // Each run steps on from the last value. A spin box signals only when its value changes, so
    // setting the same one again would time nothing.
    Report("a step of a correction, shown for 256 x 256", 3, [&] { astigmatism->stepUp(); });
    // Clicked once, outside the timing; the next report then repeats the step above with this one
    // setting changed.
    window.findChild<QAbstractButton *>("showLinearImage")->click();
    Report("the same with the image that the wave gives", 15, [&] { astigmatism->stepUp(); });
    Report("a wave of 4096 x 4096 corrected", 80, [&] {
        window.findChild<QAbstractButton *>("applyPhasePlate")->click();
    });
    TimeAnalysis();
}
