#pragma once

#include <vector>

class TArray;

/// Offsets of pixels from a centre outwards, each once.
class TSpiral {
public:
    TSpiral(); ///< radius 10, with a rounding of its own
    explicit TSpiral(int radius);
    /// Only offsets where the array exceeds the threshold.
    TSpiral(int radius, const TArray &array, float threshold);

    std::vector<int> dx, dy;
    int count = 0;
    int radius = 0;
    double stepX = 1, stepY = 1; ///< size of one pixel, for those who walk it
};
