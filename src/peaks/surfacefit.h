#pragma once

#include <optional>
#include <vector>

/// A value and where it was taken.
struct TSample {
    double x, y, value;
};

/// A surface with parameters: gives its value at a place, and how that changes with each of
/// them (peaks/peakmodels.h).
using TSurface = double (*)(double x, double y, const double *parameters, double *derivatives);

/// Fits a surface by damped least squares (Levenberg and Marquardt), starting from the given
/// parameters. It ends after so many steps that came nearer, or when two trials have hardly
/// changed anything.
///
/// The sum of squares counts in units of the noise, which is taken for the mean difference
/// between successive samples, perhaps only of the first ones. The result is that sum for
/// each sample; none when there is nothing to fit: too few samples, equal ones, or numbers
/// that end nowhere.
std::optional<double> FitSurface(TSurface surface, const std::vector<TSample> &samples, std::vector<double> &parameters,
                                 int maxIterations, size_t samplesOfNoise = size_t(-1));
