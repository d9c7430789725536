// Tables of large images, planes through their background and the search along a lattice, as
// multiples of the transform of a 2048 x 2048 image.

#include "timing.h"

#include "displayobjects/lattice.h"
#include "documents/image.h"
#include "peaks/latticesearch.h"
#include "peaks/rampfit.h"
#include "peaks/table.h"

#include <QApplication>

#include <cstdio>
#include <random>

namespace {

// The seed is fixed and the standard defines the generator's output, so that the noise is the same
// in each run. Values are whole numbers from 0 to 999.
TImage Noise(int size)
{
    std::mt19937 random(1);
    TImage image(size, size);
    float *const pixels = image.array.Write();
    for (int i = 0; i < image.array.count; ++i)
        pixels[i] = float(random() % 1000);
    return image;
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const TImage image = Noise(2048), large = Noise(4096);
    // Transforms a temporary copy, so that the image keeps its real values for the table and the
    // search. The copying counts in the unit.
    const double transform = Time([&] { TImage(image).FFT(); });
    const auto print = [transform](const char *what, double time, double most) {
        std::printf("%s: %.1f ms, %.1f transforms (at most %g)\n", what, time, time / transform, most);
    };

    // The events are handled before the table is deleted, so that work posted during its
    // construction is included. The image is declared first and so outlives the table that was
    // made from it.
    print("table of 2048 x 2048", Time([&] {
              const auto shown = TRef<TImage>::Adopt(new TImage(image));
              auto *const table = new TTable(shown.Get(), 60, 16);
              QCoreApplication::processEvents();
              delete table;
          }),
          20);

    // The result and the mask are allocated before the clock starts. Adding 1 to the mask gives
    // all its pixels weight, so that the fit has to go over the full 4096 x 4096.
    TImage everywhere(4096, 4096), ramp(4096, 4096);
    everywhere += 1;
    print("plane through 4096 x 4096", Time([&] { FitRampMasked(large, everywhere, ramp); }), 100);

    TLattice lattice;
    // Steps of 20 pixels along both axes put about 102 x 102 points, some 10,000, into 2048 x
    // 2048. The motif has the size of one cell.
    lattice.U = {20, 0};
    lattice.V = {0, 20};
    const TImage motif(image, IRect(100, 100, 120, 120));
    print("10,000 points with a motif of 20 x 20", Time([&] { FindFittedPeaksAlongLattice(image, lattice, motif, 0.5f); }),
          100);
}
