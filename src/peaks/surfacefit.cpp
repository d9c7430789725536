/*
 * Fits the parameters of any surface to samples, by steps between those of Gauss and Newton and a
 * short walk downhill. A TDescent holds all that is known at one set of parameters, and its Step
 * proposes the next set for a given damping. FitSurface tries that one, keeps it only if the sum
 * of squares falls, and adapts the damping to the outcome.
 */
#include "peaks/surfacefit.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// The fixed arrays have this size, so a surface must not have more parameters.
constexpr size_t kMost = 12; ///< parameters

using TVector = std::array<double, kMost>;

/// The sum of squares at some parameters, its slope, and how it curves.
struct TDescent {
    double sum = 0;
    TVector slope{};
    std::array<TVector, kMost> curvature{}; // the lower half

    TDescent(TSurface surface, const std::vector<TSample> &samples, const std::vector<double> &parameters)
    {
        const size_t count = parameters.size();
        TVector derivatives{};
        for (const TSample &sample : samples) {
            const double rest = sample.value - surface(sample.x, sample.y, parameters.data(), derivatives.data());
            sum += rest * rest;
            for (size_t i = 0; i < count; ++i) {
                // The rest is sample minus surface, so this points downhill and the step is added
                // to the parameters.
                slope[i] += derivatives[i] * rest;
                for (size_t j = 0; j <= i; ++j)
                    curvature[i][j] += derivatives[i] * derivatives[j];
            }
        }
    }

    /// Solves (curvature + damping · its diagonal) · step = slope by Cholesky's factors, with
    /// parameters scaled to a curvature of 1. One that changes nothing stays as it is.
    TVector Step(size_t count, double damping) const
    {
        TVector scale{}, step{};
        std::array<TVector, kMost> factor{};
        // A parameter without influence gets a scale of 0. Its row is then empty but for the
        // diagonal, and its step becomes 0.
        for (size_t i = 0; i < count; ++i)
            scale[i] = curvature[i][i] > 0 ? 1 / std::sqrt(curvature[i][i]) : 0;
        for (size_t i = 0; i < count; ++i) {
            step[i] = slope[i] * scale[i];
            for (size_t j = 0; j <= i; ++j) {
                double rest = i == j ? 1 + damping : curvature[i][j] * scale[i] * scale[j];
                for (size_t k = 0; k < j; ++k)
                    rest -= factor[i][k] * factor[j][k];
                // If rounding makes the rest negative, the root is no number, and neither is the
                // sum of the trial. FitSurface rejects it and raises the damping.
                factor[i][j] = i == j ? std::sqrt(rest) : rest / factor[j][j];
            }
            for (size_t k = 0; k < i; ++k)
                step[i] -= factor[i][k] * step[k];
            step[i] /= factor[i][i];
        }
        // Back through the transposed factor. For one parameter with curvature 4, slope 6 and
        // damping 0.5 the whole gives 6 / (4 · 1.5) = 1.
        for (size_t i = count; i-- > 0;) {
            for (size_t k = i + 1; k < count; ++k)
                step[i] -= factor[k][i] * step[k];
            step[i] /= factor[i][i];
        }
        for (size_t i = 0; i < count; ++i)
            step[i] *= scale[i];
        return step;
    }
};

double MeanDifference(const std::vector<TSample> &samples, size_t count)
{
    // The order of the samples matters: 3, 5, 4 give (2 + 1) / 2 = 1.5. Fewer than two give 0,
    // which FitSurface takes for nothing to fit.
    count = std::min(count, samples.size());
    double sum = 0;
    for (size_t i = 1; i < count; ++i)
        sum += std::abs(samples[i].value - samples[i - 1].value);
    return count > 1 ? sum / double(count - 1) : 0;
}

} // namespace

std::optional<double> FitSurface(TSurface surface, const std::vector<TSample> &samples, std::vector<double> &parameters,
                                 int maxIterations, size_t samplesOfNoise)
{
    // Some models have a parameter too many. Without a rest of damping they drown in rounding.
    constexpr double kLeastDamping = 1e-10;
    constexpr double kSmallChange = 0.1, kMostDamping = 1e10;

    const double noise = MeanDifference(samples, samplesOfNoise), unit = 1 / (noise * noise);
    if (!(noise > 0) || maxIterations < 1)
        return std::nullopt;
    TDescent best(surface, samples, parameters);
    double damping = 0.001;
    int steps = 0, smallChanges = 0;
    // Rejected trials don't count as steps. They end the loop by the damping, which passes its
    // limit after some thirteen of them in a row from the start.
    while (steps < maxIterations && smallChanges < 2 && damping < kMostDamping) {
        const TVector step = best.Step(parameters.size(), damping);
        std::vector<double> trial = parameters;
        for (size_t k = 0; k < trial.size(); ++k)
            trial[k] += step[k];
        const TDescent next(surface, samples, trial);
        // Counted before the trial is judged, so rejected ones count too, and the two need not
        // follow each other.
        if (unit * std::abs(next.sum - best.sum) < kSmallChange)
            ++smallChanges;
        if (!(next.sum < best.sum)) { // not a step: a shorter one is tried
            damping *= 10;
            continue;
        }
        best = next;
        // The caller's parameters change only here, so they are the best ones found whatever ends
        // the loop.
        parameters = trial;
        damping = std::max(0.1 * damping, kLeastDamping);
        ++steps;
    }
    const double perSample = unit * best.sum / double(samples.size());
    return std::isfinite(perSample) ? std::optional(perSample) : std::nullopt;
}
