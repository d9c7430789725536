// Templates and origins of unit cells, as a multiple of the command FFT on the same image.

#include "timing.h"

#include "documents/image.h"
#include "processing/origin.h"
#include "processing/templatematch.h"

#include <cstdio>
#include <random>

namespace {

TImage Noise(int size)
{
    std::mt19937 random(1);
    TImage image(size, size);
    for (int i = 0; i < image.array.count; ++i)
        image.array.Write()[i] = float(random() % 1000);
    return image;
}

void TimeTemplate(int size, int templateSize)
{
    const TImage image = Noise(size);
    const TImage pattern(image, IRect(100, 100, 100 + templateSize, 100 + templateSize));
    const double transform = Time([&] {
        TImage copy(image);
        copy.FFT();
        copy.MakeDisplayImage(true); // as the command does
    });
    const double search = Time([&] { FindPattern(pattern, image, true); });
    std::printf("%d x %d in %d x %d: %.1f ms, %.1f commands (at most 10)\n", templateSize, templateSize, size, size,
                search, search / transform);
}

/// Of noise, in which no origin is much better than others.
void TimeOrigin(int size, double most)
{
    for (const int group : {1, 2, 10, 13}) {
        TImage cell = Noise(size);
        cell.axisAngle = group < 12 ? 90 : 120;
        const double time = Time([&] { FindOriginBySymmetry(cell, group); });
        std::printf("origin of %d x %d for %s: %.1f ms (at most %g)\n", size, size, kPlaneGroups[size_t(group)], time,
                    most);
    }
}

} // namespace

int main()
{
    TimeTemplate(2048, 65);
    TimeTemplate(2048, 600);
    TimeOrigin(64, 100);
    TimeOrigin(128, 1000);
}
