#pragma once

#include "documents/image.h"

#include <random>

// Images for tests of operations.

/// With a value for each position.
template<typename TValue>
TImage Filled(int width, int height, TValue value)
{
    TImage image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, float(value(x, y)));
    return image;
}

/// 24 × 16 pixels of 0.2 × 0.3 nm: what takes one axis or unit for another one shows.
template<typename TValue>
TImage Oblong(TValue value)
{
    TImage image = Filled(24, 16, value);
    image.SetCalibration(0.2, 0.3, kNanometre);
    return image;
}

/// Values from 0 to 1, the same at every run.
inline TImage Noise(int width, int height, unsigned seed = 1)
{
    std::mt19937 random(seed);
    return Filled(width, height, [&](int, int) { return random() % 1000 / 1000.0; });
}
