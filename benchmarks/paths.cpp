// An exit wave followed through focus at its peaks, as multiples of one complex transform of
// 1024 x 1024.

#include "quiethost.h"
#include "timing.h"

#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "propagation/pathpanes.h"

#include <QApplication>

#include <cmath>
#include <cstdio>

namespace {

/// 10,000 columns, no two neighbours alike.
TImage Wave(TPeakList &peaks)
{
    // The peaks are 10 pixels apart, and 100 x 100 of them are listed, so that they reach 995 and
    // stay inside the image.
    constexpr int kSize = 1024, kDistance = 10;
    TImage wave(kSize, kSize);
    wave.MakeComplex();
    // Walks over the pixels as pairs of floats: the real part is 1 throughout, the imaginary part
    // carries the peaks.
    float *pixel = wave.array.Write();
    for (int y = 0; y < kSize; ++y) {
        for (int x = 0; x < kSize; ++x) {
            // Both distances run from -5 to 4 and are 0 where the remainder is 5, which is where
            // the list below puts its peaks: 5, 15, 25 and so on. The height goes from 0.3 to 0.6
            // and repeats after seven columns.
            const double dx = x % kDistance - 5, dy = y % kDistance - 5;
            *pixel++ = 1;
            *pixel++ = float((0.3 + 0.05 * (x / kDistance % 7)) * std::exp(-(dx * dx + dy * dy) / 16));
        }
    }
    for (int i = 0; i < 10000; ++i)
        peaks.AddPeak({float(5 + kDistance * (i % 100)), float(5 + kDistance * (i / 100)), 1});
    return wave;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    TQuietHost host;
    InstallHost(&host);
    TPeakList peaks;
    const TImage wave = Wave(peaks);
    // The copy keeps the wave itself untransformed for the steps below, and its cost is part of
    // the unit.
    const double transform = Time([&] {
        TArray copy = wave.array;
        copy.FFT();
    });
    std::printf("a complex transform of 1024 x 1024: %.2f ms\n", transform);
    const auto report = [&](const char *name, double most, const std::function<void()> &run) {
        const double time = Time(run);
        std::printf("%-36s %8.1f ms  %6.2f units  (at most %g)\n", name, time, time / transform, most);
    };

    TPeakPaths paths;
    // The range from -50 to 50 in 100 steps has 101 planes, as both ends count. The result is kept
    // in a variable outside, since all later steps work on it; this one therefore has to come
    // first.
    report("10,000 peaks through 101 planes", 200, [&] {
        paths = *FollowPeaks(wave, peaks, {-50, 50, 100}, 300, {0.2, 0.2}, [](double, const TArray &) {});
    });
    report("their circles", 40, [&] { FitCircles(paths, false); });
    // The estimate that the search starts from is computed within the timed part, so the limit
    // covers both.
    report("the common point", 40, [&] { FindCommonPoint(paths, *EstimateCommonPoint(paths), false); });
    report("its estimate from intersections", 60, [&] { EstimateFromIntersections(paths); });
    report("circles through the common point", 40, [&] { FitToCommonPoint(paths, false); });
    report("the longest steps", 40, [&] { FindLongestSteps(paths); });
    report("circles around them", 40, [&] { FitStretches(paths); });
    report("the focus of each peak", 40, [&] { FindFocusVariation(paths); });

    // Cuts the paths down for the picture. It has to follow the fits, which are measured with all
    // 10,000.
    paths.peaks.resize(1000);
    TPropagatePeaksWidget pane(nullptr);
    pane.resize(800, 800);
    // The pane gets a pointer, so the paths have to outlive it; they do, as they are declared
    // before it.
    pane.SetPaths(&paths);
    report("a picture of 1,000 paths", 20, [&] { pane.grab(); });
    InstallHost(nullptr);
}
