// What a user feels while filtering with masks over a large transform.

#include "timing.h"

#include "displayobjects/mask.h"
#include "documents/image.h"
#include "frame/imagewidget.h"
#include "frame/resources.h"

#include <QApplication>
#include <QPainter>

#include <cstdio>

// Times the weights that masks of several shapes produce over a transform of 2048 x 2048 pixels,
// alone and together with their drawing. The masks are made for one widget, which is given the
// transformed image first. A helper measures each single mask and then deletes it; after that, a
// thousand spots are added to the widget and combined in one call. Limits are printed beside the
// times and have no effect.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);

    constexpr int kSize = 2048;
    TImage image(kSize, kSize);
    image.FFT();
    TImageWidget view(nullptr);
    view.resize(1000, 1000);
    view.SetImage(&image);
    // Paints the view once before the measurements, so that the work of a first painting doesn't
    // fall into one of them.
    view.grab();

    // Takes over the mask: it is deleted at the end, so a caller must not use its pointer
    // afterwards. The second time includes the weights again, so the cost of drawing is the
    // difference between the two.
    const auto report = [&](const char *name, TMask *mask) {
        mask->SetSoftEdge(4);
        std::printf("%-8s weights %6.2f ms (at most 20)   with drawing %6.2f ms\n", name,
                    Time([&] { mask->MakeWeightArray(image); }), Time([&] {
                        mask->MakeWeightArray(image);
                        QImage picture(1000, 1000, QImage::Format_RGB32);
                        QPainter painter(&picture);
                        mask->Draw(&painter);
                    }));
        delete mask;
    };
    std::printf("masks over %d x %d pixels\n", kSize, kSize);
    report("spot", new TSpotMask(&view));
    report("ring", new TCircleMask(&view));
    report("lattice", new TLatticeMask(&view));
    auto *const fine = new TLatticeMask(&view);
    // With a spacing of 16 pixels, 128 x 128 = 16,384 lattice points fit into the transform.
    fine->vectorU = {16, 0};
    fine->vectorV = {0, 16};
    report("fine lattice", fine);
    report("wedge", new TWedgeMask(&view));
    report("lines", new TLineMask(&view));

    for (int i = 0; i < 1000; ++i) {
        auto *const spot = new TSpotMask(&view);
        // A grid of 40 columns and 25 rows, 20 pixels apart: spot 0 is at (10, 10), spot 41 at
        // (30, 30) and the last one at (790, 490).
        spot->spotOffset = {double(i % 40) * 20 + 10, double(i / 40) * 20 + 10};
        view.AddDisplayObject(spot);
    }
    std::printf("1000 spots together %6.2f ms (at most 50)\n", Time([&] { UnionOfMaskWeights(view, image); }));
}
