#include "exitwave/wave.h"

#include "core/elementwise.h"
#include "core/fft.h"
#include "core/frequency.h"
#include "core/job.h"
#include "core/report.h"
#include "exitwave/lens.h"

#include <algorithm>
#include <cmath>

// In the non-linear image all pairs of frequencies ("beams") interfere, each as strongly as
// the spreads of focus and of directions leave it: E(1, 2) = exp(−(f₁ − f₂)² − |g₁ − g₂|²). f
// is the phase that a typical change of focus gives to a beam; the vector g, along its k, what
// a typical tilt does.
//
// The sum over all pairs takes too long. But E is a sum of products of functions of one beam,
// E(1, 2) = Σ m(1)·m*(2), and each of these modes gives a coherent image: the beams times m,
// transformed back and squared. As E only depends on the angle between two beams, modes are
// functions of the radius times exp(inφ). There are as many as the phases need.

namespace {

using TPixel = std::complex<float>;

struct TBeam {
    int i, j;              ///< j upwards
    float radius, azimuth; ///< of k, from the optic axis
    TPixel amplitude;
};

std::vector<TBeam> BeamsOf(const TArray &wave, const TMicroscope &microscope, const TLens &lens)
{
    TArray spectrum = wave;
    spectrum.FFT();
    ApplyPhasePlate(spectrum, microscope, lens);
    const auto *pixel = Elements(spectrum);
    const float scale = 1.f / float(spectrum.count);
    std::vector<TBeam> beams;
    for (int row = 0; row < lens.height; ++row)
        for (int column = 0; column < lens.width; ++column, ++pixel) {
            const int i = PictureFrequencyAt(column, lens.width), j = -PictureFrequencyAt(row, lens.height);
            if (!lens.Passes(i, j) || *pixel == TPixel())
                continue;
            const DPoint k = lens.Frequency(i, j);
            beams.push_back({i, j, float(Length(k)), float(std::atan2(k.y, k.x)),
                             scale * *pixel * TPixel(std::polar(1.0, -lens.Phase(k)))});
        }
    return beams;
}

// --- modes

/// A radius at which modes are told.
struct TNode {
    double f, g;
    double weight;      ///< of what the beams from here outwards can do to the image
    double missing = 1; ///< of E(1, 1), which the modes don't give
};

struct TMode {
    int order;
    std::vector<double> values; ///< at the nodes
};

/// Beams with larger phases interfere only with their closest neighbours: all in all they make
/// the image brighter.
constexpr double kGreatestPhase = 40;

bool AreWithinReach(const TLens &lens, double radius)
{
    return std::abs(lens.FocusSpreadPhase(radius)) < kGreatestPhase
           && std::abs(lens.ConvergencePhase(radius)) < kGreatestPhase;
}

/// How far nodes are apart: no phase changes by more than 0.1 from one to the next.
double StepOfNodes(const TLens &lens, const std::vector<TBeam> &beams)
{
    double greatestRadius = lens.axes.x; // also for a wave that is constant
    for (const TBeam &beam : beams)
        greatestRadius = std::max(greatestRadius, double(beam.radius));
    constexpr int kSamples = 1000;
    double change = 0;
    for (int i = 0; i < kSamples; ++i) {
        const double from = greatestRadius * i / kSamples, to = greatestRadius * (i + 1) / kSamples;
        if (AreWithinReach(lens, from) && AreWithinReach(lens, to))
            change = std::max({change, std::abs(lens.FocusSpreadPhase(to) - lens.FocusSpreadPhase(from)),
                               std::abs(lens.ConvergencePhase(to) - lens.ConvergencePhase(from))});
    }
    return greatestRadius / std::clamp(change * kSamples / 0.1, 16.0, 4000.0);
}

std::vector<TNode> NodesOf(const TLens &lens, const std::vector<TBeam> &beams, double step)
{
    double power = 0, greatestRadius = 0;
    for (const TBeam &beam : beams) {
        power += std::norm(beam.amplitude);
        greatestRadius = std::max(greatestRadius, double(beam.radius));
    }
    std::vector<double> amplitudes(size_t(greatestRadius / step) + 4); // two more for interpolation
    for (const TBeam &beam : beams)
        amplitudes[size_t(beam.radius / step)] += std::abs(beam.amplitude);

    std::vector<TNode> nodes(amplitudes.size());
    double outwards = 0;
    for (size_t i = nodes.size(); i-- > 0;) {
        const double radius = double(i) * step;
        outwards += amplitudes[i > 0 ? i - 1 : 0];
        nodes[i] = {lens.FocusSpreadPhase(radius), lens.ConvergencePhase(radius),
                    AreWithinReach(lens, radius) ? std::min(outwards / std::sqrt(power), 1.0) : 0};
    }
    return nodes;
}

/// The modified Bessel function of the first kind, times exp(−x), for x from 0.
double ScaledBesselI(int order, double x)
{
    if (x < 1e-9)
        return order == 0;
    // Downwards the recurrence forgets with what it began; all orders sum up to exp(x).
    double above = 0, value = 1e-250, sum = 0, wanted = 0;
    for (int n = order + 20 + int(8 * std::sqrt(x)); n > 0; --n) {
        if (n == order)
            wanted = value;
        sum += 2 * value;
        above = std::exchange(value, above + 2 * n / x * value);
        if (value > 1e200) {
            for (double *const number : {&above, &value, &sum, &wanted})
                *number *= 1e-250;
        }
    }
    return (order == 0 ? value : wanted) / (sum + value);
}

/// What exp(inφ) has in E at two radii.
double Coupling(int order, const TNode &a, const TNode &b)
{
    const double f = a.f - b.f, g = std::abs(a.g) - std::abs(b.g), product = a.g * b.g;
    const double size = std::exp(-f * f - g * g) * ScaledBesselI(order, 2 * std::abs(product));
    return product < 0 && order % 2 ? -size : size;
}

/// The modes of an order (Cholesky's decomposition, the greatest remainder first).
std::vector<TMode> ModesOfOrder(int order, const std::vector<TNode> &nodes)
{
    constexpr double kNegligible = 1e-4;
    std::vector<double> rest;
    for (const TNode &node : nodes)
        rest.push_back(node.weight > 0 ? Coupling(order, node, node) : 0);
    std::vector<TMode> modes;
    for (;;) {
        size_t pivot = 0;
        double greatest = 0;
        for (size_t i = 0; i < nodes.size(); ++i) {
            const double size = rest[i] * nodes[i].weight * nodes[i].weight;
            if (size > greatest) {
                greatest = size;
                pivot = i;
            }
        }
        if (greatest < kNegligible)
            return modes;
        TMode mode{order, std::vector<double>(nodes.size())};
        const double scale = 1 / std::sqrt(rest[pivot]);
        for (size_t i = 0; i < nodes.size(); ++i) {
            if (nodes[i].weight == 0)
                continue;
            double value = Coupling(order, nodes[pivot], nodes[i]);
            for (const TMode &earlier : modes)
                value -= earlier.values[pivot] * earlier.values[i];
            mode.values[i] = value * scale;
            rest[i] = std::max(rest[i] - mode.values[i] * mode.values[i], 0.0);
        }
        rest[pivot] = 0;
        modes.push_back(std::move(mode));
    }
}

/// All modes that the image needs; the nodes learn what they don't give.
std::vector<TMode> FindModes(std::vector<TNode> &nodes)
{
    std::vector<TMode> modes;
    constexpr int kOrdersAtOnce = 16;
    for (int first = 0;; first += kOrdersAtOnce) {
        std::vector<std::vector<TMode>> found(kOrdersAtOnce);
        ParallelItems(kOrdersAtOnce, [&](int i) { found[size_t(i)] = ModesOfOrder(first + i, nodes); });
        for (std::vector<TMode> &ofOrder : found) {
            if (ofOrder.empty())
                return modes; // higher ones are weaker still
            for (TMode &mode : ofOrder) {
                for (size_t i = 0; i < nodes.size(); ++i)
                    nodes[i].missing -= (mode.order ? 2 : 1) * mode.values[i] * mode.values[i];
                modes.push_back(std::move(mode));
            }
        }
    }
}

/// A cubic through the four nodes around a place, counted in nodes.
double ValueAt(const std::vector<double> &values, double place)
{
    const size_t first = std::clamp<size_t>(size_t(place), 1, values.size() - 3) - 1;
    const double x = place - double(first), a = x * (x - 1), b = (x - 2) * (x - 3);
    return -values[first] * (x - 1) * b / 6 + values[first + 1] * x * b / 2
           - values[first + 2] * a * (x - 3) / 2 + values[first + 3] * a * (x - 2) / 6;
}

// --- the image

/// Not below the size, and quickly transformed.
int GoodSize(int size)
{
    for (;; ++size) {
        int rest = size;
        for (const int factor : {2, 3, 5, 7})
            while (rest % factor == 0)
                rest /= factor;
        if (rest == 1)
            return size;
    }
}

/// Along one side, so large that no difference of two beams that the image can show wraps
/// around.
int SizeOfGrid(const std::vector<TBeam> &beams, int TBeam::*place, int shown)
{
    const auto less = [place](const TBeam &a, const TBeam &b) { return a.*place < b.*place; };
    const auto [least, most] = std::minmax_element(beams.begin(), beams.end(), less);
    const int span = (*most).*place - (*least).*place;
    return GoodSize(span + std::min(span, (shown - 1) / 2) + 1);
}

/// The sum of the coherent images of all modes. Empty when the user has stopped it.
TArray IntensityOf(const std::vector<TBeam> &beams, const std::vector<TMode> &modes, double step, int width,
                   int height)
{
    struct TTask {
        const TMode *mode;
        int order; ///< both n and −n
    };
    std::vector<TTask> tasks;
    for (const TMode &mode : modes) {
        tasks.push_back({&mode, mode.order});
        if (mode.order)
            tasks.push_back({&mode, -mode.order});
    }
    const auto add = [&](const TTask &task, TArray &intensity) {
        TArray field(width, height, TArray::kComplex);
        auto *const elements = Elements(field);
        ForEachElement(qint64(beams.size()), [&](qint64 i) {
            const TBeam &beam = beams[size_t(i)];
            const float value = float(ValueAt(task.mode->values, beam.radius / step));
            elements[qint64(WrappedIndex(-beam.j, height)) * width + WrappedIndex(beam.i, width)] =
                value * beam.amplitude * std::polar(1.f, float(task.order) * beam.azimuth);
        });
        FFTInverseRaw(field.Write(), width, height);
        ForEachElement(field.count, [elements, sum = intensity.Write()](qint64 i) { sum[i] += std::norm(elements[i]); });
    };

    // Small images go side by side, large ones take all cores one by one. How they are joined
    // doesn't depend on the machine.
    const int groups = qint64(width) * height > (1 << 22) ? 1 : 16;
    std::vector<TArray> sums;
    for (int group = 0; group < groups; ++group)
        sums.emplace_back(width, height, TArray::kReal);
    const auto progress = NewLateProgressReporter("Calculating the image");
    const int count = int(tasks.size()), piece = 4 * groups;
    for (int begin = 0; begin < count; begin += piece) {
        if (progress->Report(float(begin) / float(count)))
            return {};
        ParallelItems(groups, [&](int group) {
            for (int i = begin + group; i < std::min(begin + piece, count); i += groups)
                add(tasks[size_t(i)], sums[size_t(group)]);
        });
    }
    for (int group = 1; group < groups; ++group)
        sums[0] += sums[size_t(group)];
    return sums[0];
}

/// The image that belongs to an intensity on a larger or smaller grid, with the vibration.
TArray OnGridOfImage(const TLens &lens, TArray intensity)
{
    const float scale = 1 / float(intensity.count);
    intensity.FFT();
    TArray image(lens.width, lens.height, TArray::kComplex);
    const int right = std::min((lens.width - 1) / 2, (intensity.width - 1) / 2);
    const int up = std::min((lens.height - 1) / 2, (intensity.height - 1) / 2);
    for (int j = -up; j <= up; ++j)
        for (int i = -right; i <= right; ++i) {
            const float weight = scale * float(lens.Vibration(i, j));
            const float *const from = std::as_const(intensity).ElementPtrWrapped(i, -j);
            float *const to = image.ElementPtrWrapped(i, -j);
            to[0] = weight * from[0];
            to[1] = weight * from[1];
        }
    image.IFFT(true, false);
    return image;
}

TArray NonLinearImage(const TArray &wave, const TMicroscope &microscope, const TLens &lens)
{
    TArray image(wave.width, wave.height, TArray::kReal);
    const TJobGuard job;
    const std::vector<TBeam> beams = job ? BeamsOf(wave, microscope, lens) : std::vector<TBeam>();
    if (beams.empty())
        return image;
    const double step = StepOfNodes(lens, beams);
    std::vector<TNode> nodes = NodesOf(lens, beams, step);
    const std::vector<TMode> modes = FindModes(nodes);

    const int width = SizeOfGrid(beams, &TBeam::i, wave.width), height = SizeOfGrid(beams, &TBeam::j, wave.height);
    TArray intensity = IntensityOf(beams, modes, step, width, height);
    if (!intensity.count)
        return image;
    image = OnGridOfImage(lens, std::move(intensity));
    double brighter = 0;
    for (const TBeam &beam : beams)
        brighter += std::norm(beam.amplitude) * nodes[size_t(beam.radius / step)].missing;
    image += float(brighter);
    image.ToModulus(false);
    return image;
}

TArray LinearImage(const TArray &wave, const TMicroscope &microscope, float samplingX, float samplingY, float axisAngle)
{
    TArray image = wave;
    image.FFT();
    image *= LensFunction(microscope, wave.width, wave.height, samplingX, samplingY, axisAngle);
    image.IFFT(true, true);
    image.ToIntensity(false);
    return image;
}

} // namespace

void CalculateImageFromWave(const TArray &wave, const TMicroscope &microscope, float samplingX, float samplingY,
                            TArray &image, bool linear, float axisAngle)
{
    if (linear) {
        image = LinearImage(wave, microscope, samplingX, samplingY, axisAngle);
        return;
    }
    TMicroscope withDeviations = microscope;
    TakeHalfWidths(withDeviations);
    const TLens lens(withDeviations, wave.width, wave.height, samplingX, samplingY, axisAngle);
    image = NonLinearImage(wave, withDeviations, lens);
}
