// Templates and origins of unit cells, as a multiple of the transform of the same image.

#include "timing.h"

#include "documents/image.h"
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
    const double transform = Time([&] { TImage(image).FFT(); });
    const double search = Time([&] { FindPattern(pattern, image, true); });
    std::printf("%d x %d in %d x %d: %.1f ms, %.1f transforms (at most 10)\n", templateSize, templateSize, size, size,
                search, search / transform);
}

} // namespace

int main()
{
    TimeTemplate(2048, 65);
    TimeTemplate(2048, 600);
}
