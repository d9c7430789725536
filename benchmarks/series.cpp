// Images of 2048 x 2048 pixels laid onto each other, and the loop of the aligned ones.

#include "quiethost.h"
#include "timing.h"

#include "documents/image.h"
#include "frame/imagewidget.h"
#include "reconstruction/alignment.h"

#include <QApplication>
#include <QPixmap>

#include <cstdio>

namespace {

// Times the alignment of a drifting series and the display of its images one after another. The
// images are smoothed copies of one pattern, each shifted by a fraction of a pixel more than the
// last. main measures one transform first and gives the alignment as a multiple of it, then steps
// an image widget through a second series. A quiet host is installed before any of this.
std::vector<TRef<TImage>> DriftedImages(int count, int size)
{
    std::vector<TRef<TImage>> images;
    TImage first(size, size);
    float *const pixels = first.array.Write();
    // i is 64 bits wide because i * i reaches about 1.8e13 for 2048 x 2048 pixels.
    for (qint64 i = 0; i < first.array.count; ++i)
        pixels[i] = float(i * i % 7919);
    first.Smooth();
    for (int i = 0; i < count; ++i) {
        images.push_back(TRef<TImage>::Adopt(new TImage(first)));
        images.back()->Shift(0.7f * float(i), -0.4f * float(i));
    }
    return images;
}

} // namespace

int main(int count, char **arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(count, arguments);
    TQuietHost host;
    InstallHost(&host);

    const auto images = DriftedImages(4, 2048);
    const double transform = Time([&] { TImage(*images[0]).FFT(); });
    std::printf("transform of one image: %.1f ms\n", transform);
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        // Each run aligns fresh copies, so both methods and all repeats start from the same drift.
        // Copying counts in the time.
        const double time = Time([&] {
            std::vector<TRef<TImage>> copies;
            for (const TRef<TImage> &image : images)
                copies.push_back(TRef<TImage>::Adopt(new TImage(*image)));
            AlignImageList(copies, {method, 0.67f});
        });
        // One of the four images serves as the start, so the time is shared among three.
        const double each = time / double(images.size() - 1);
        std::printf("%s correlation, each image: %.1f ms, %.1f transforms  (at most 50)\n",
                    method == kCrossCorrelation ? "cross" : "phase", each, each / transform);
    }

    TImageWidget view(nullptr);
    view.resize(768, 768);
    view.SetImageArray(DriftedImages(25, 1024));
    const double loop = Time([&] {
        // grab() paints the widget at once; without it the painting would wait for the event loop
        // and stay out of the time.
        for (const TRef<TImage> &image : view.images) {
            view.SetImage(image.Get());
            view.grab();
        }
    });
    std::printf("25 images of 1024 x 1024 pixels shown: %.0f ms  (at most 1000 ms)\n", loop);
}
