// What a user feels while looking at a large image: each step as a multiple of
// copying the pixels on one thread.

#include "timing.h"

#include "core/numbers.h"
#include "displayobjects/peakmarkers.h"
#include "documents/image.h"
#include "processing/projections.h"

#include <QGuiApplication>
#include <QPainter>

#include <cmath>
#include <cstdio>
#include <cstring>
#include <vector>

// Times what happens between a change of an image or its display settings and the picture, mostly
// in units of one memcpy of the pixels. One image serves nearly all steps: its display is built
// first, then rebuilt with other levels, contrast and palettes, and finally painted at three zooms
// into an offscreen picture. A counter shared by the display steps changes their arguments from
// call to call. The projections at the end have a limit in milliseconds instead, and no limit is
// enforced.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);

    constexpr int kSize = 4096;
    TImage image(kSize, kSize);
    // The values run from 900 to 1196, so that the display range of 900 to 1200 used below covers
    // them all.
    float *const pixels = image.array.Write();
    for (int i = 0; i < image.array.count; ++i)
        pixels[i] = float(1000 + 100 * std::sin(i * 0.01) + i % 97);

    std::vector<float> copy(image.array.count);
    const double unit = Time([&] { std::memcpy(copy.data(), pixels, copy.size() * sizeof(float)); });
    std::printf("copying %d x %d pixels: %.2f ms\n", kSize, kSize, unit);
    const auto report = [unit](const char *name, double most, const std::function<void()> &run) {
        const double time = Time(run);
        std::printf("%-28s %7.2f ms  %5.2f copies  (at most %g)\n", name, time, time / unit, most);
    };

    int step = 0;
    // Builds the display once before the clock starts, so that the first timed step is a renewal
    // and not the first build.
    image.MakeDisplayImage(true);
    report("new values", 6, [&] { image.MakeDisplayImage(true); });
    // The lower level walks through 900 to 906, so that successive calls differ and a shortcut for
    // an unchanged range can't make the time look small.
    report("black and white levels", 3, [&] { image.SetDisplayRange(1, 0.5f, 900 + step++ % 7, 1200); });
    // Here the levels stay the same while the first argument runs through 1 to 7, which separates
    // this cost from that of new levels.
    report("contrast and brightness", 1, [&] { image.SetDisplayRange(1 + step++ % 7, 0.5f, 900, 1200); });
    // Odd and even counts alternate between the two palettes, so that each call is a real change.
    report("palette", 1, [&] { step++ % 2 ? image.SetRainbowPalette() : image.ResetGrayPalette(); });

    QImage screen(1600, 1200, QImage::Format_RGB32);
    const auto paint = [&](double zoom, const QPoint &corner) {
        QPainter painter(&screen);
        image.DrawImageAt(&painter, QRectF(corner, QSizeF(kSize, kSize) * zoom), false);
    };
    // At 0.28 the image is about 1147 pixels wide and high, so that all of it fits into the
    // picture of 1600 x 1200.
    report("painting, reduced", 2, [&] { paint(0.28, {0, 0}); });
    report("painting, at zoom 1", 1, [&] { paint(1, {-900, -700}); });
    // Enlarged 50 times, the picture shows just 32 x 24 image pixels, from (1800, 1400) on. The
    // full image would be 204,800 pixels wide, so the limit holds only if the work follows the
    // visible part.
    report("painting, enlarged", 1, [&] { paint(50, {-90000, -70000}); });

    // A grid of 200 x 200 markers, 5 pixels apart, from 0 to 995. Add is called for each, and a
    // single Draw follows.
    report("40,000 peak markers", 2, [&] {
        QPainter painter(&screen);
        TPeakMarkers markers(&painter, 4);
        for (int i = 0; i < 40'000; ++i)
            markers.Add({5.0 * (i % 200), 5.0 * (i / 200)}, StandardColors[0]);
        markers.Draw();
    });

    // A tenth of a pixel copy is the limit for a whole image, so the copy has to share its pixels.
    report("copy of the image", 0.1, [&] { const TImage another(image); });

    TImage spectrum(image);
    spectrum.FFT();
    report("new transform", 20, [&] { spectrum.MakeDisplayImage(true); });

    const TArray object(512, 512, TArray::kReal);
    // 725 is the diagonal of the object rounded up: 512 times the square root of 2 is 724.08.
    // Allocating the result counts in the time.
    std::printf("projections of 512 x 512 at 180 angles: %.1f ms  (at most 100)\n", Time([&] {
        TArray sinogram(180, 725, TArray::kReal);
        RadonTransformArray(object, sinogram, true);
    }));
}
