#pragma once

#include "peaks/peakfind.h"

#include <cstdint>
#include <utility>
#include <vector>

/// A peak of a plane: its place, perhaps between pixels, and the value of its pixel.
struct TPlanePeak {
    double x, y;
    float value;
};

/// The search behind FindPeaks2D, on the bare values of a plane and for any thread. The map
/// becomes 1 at the pixels of the peaks.
std::vector<TPlanePeak> FindPlanePeaks(const float *values, int width, int height, const PeakFindCriteria &criteria,
                                       std::vector<std::uint8_t> &map);

/// The least and the greatest value of a peak: thresholds are met by what is printed the same.
std::pair<float, float> AcceptedValues(const PeakFindCriteria &criteria);

/// What lies under all of the surroundings of a peak, given their values with maxima as high ones. Centres of
/// mass are those of what rises above it: the rest would hold them in the middle.
double LevelAround(std::vector<float> &heights);
