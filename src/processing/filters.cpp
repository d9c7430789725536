#include "processing/filters.h"

#include "core/grouping.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "core/sorting.h"
#include "documents/imagefunctions.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

/// Runs a function on the transform of an image, which then is as it was: in real space
/// and real, in reciprocal space, or complex.
template<typename TChange>
void ChangeTransform(TImage &image, const TChange &change)
{
    TArray changed = image.array;
    if (image.InRealSpace())
        changed.FFT();
    if (!changed.fourierOrder)
        return;
    change(changed);
    if (image.InRealSpace())
        changed.IFFT(image.isComplex, true);
    if (changed.isComplex != image.isComplex)
        return;
    image.array.AssignValues(changed);
    image.ContentChanged();
}

// --- weights that follow from the frequency

/// Multiplies each element of a row by its weight.
void WeightRow(float *row, const std::vector<float> &weights, bool isComplex)
{
    const int width = int(weights.size());
    const float *const weight = weights.data();
    if (isComplex) {
        for (int x = 0; x < width; ++x) {
            row[2 * x] *= weight[x];
            row[2 * x + 1] *= weight[x];
        }
    } else {
        for (int x = 0; x < width; ++x)
            row[x] *= weight[x];
    }
}

/// Multiplies each element of a transform by weight(g²), which opposite frequencies share; on
/// upright axes so do those that lie opposite in each direction.
template<typename TWeight>
void WeightElements(TArray &transform, const TAxes &axes, const TWeight &weight)
{
    const int width = transform.width, height = transform.height;
    const TSquaredFrequencies frequencies(width, height, axes);
    const int own = axes.AreUpright() ? width / 2 + 1 : width;
    const qint64 rowFloats = qint64(width) * (transform.isComplex ? 2 : 1);
    float *const elements = transform.Write();
    ParallelRanges(std::min(height / 2 + 1, height), RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        std::vector<float> weights(width);
        for (qint64 y = begin; y < end; ++y) {
            frequencies.FindRow(int(y), weights.data());
            for (int x = 0; x < own; ++x)
                weights[x] = weight(weights[x]);
            for (int x = own; x < width; ++x)
                weights[x] = weights[width - x];
            WeightRow(elements + y * rowFloats, weights, transform.isComplex);
            if (y == 0 || height - y == y)
                continue;
            std::reverse(weights.begin() + 1, weights.end());
            WeightRow(elements + (height - y) * rowFloats, weights, transform.isComplex);
        }
    });
}

template<typename TWeight>
void FilterFrequencies(TImage &image, bool keepMean, const TWeight &weight)
{
    const TAxes axes = FrequencyAxes(image);
    if (!std::isfinite(axes.x) || !std::isfinite(axes.y))
        return ShowMessage("The pixels of the image have no size");
    ChangeTransform(image, [&](TArray &transform) {
        const std::vector<float> mean(transform.Read(), transform.Read() + (transform.isComplex ? 2 : 1));
        WeightElements(transform, axes, weight);
        if (keepMean)
            std::copy(mean.begin(), mean.end(), transform.Write());
    });
}

/// A wave that lies at the cut-off belongs to what passes, though both are rounded.
constexpr float kRounding = 1e-5f;

/// What passes above a frequency, with an edge below it.
struct THighPass {
    float cutoff, edge;

    float operator()(float square) const
    {
        const float least = cutoff * (1 - kRounding);
        return square >= least * least ? 1 : float(EdgeWeight(cutoff - std::sqrt(square), edge));
    }
};

/// What passes below a frequency, with an edge above it.
struct TLowPass {
    float cutoff, edge;

    float operator()(float square) const
    {
        const float most = cutoff * (1 + kRounding);
        return square <= most * most ? 1 : float(EdgeWeight(std::sqrt(square) - cutoff, edge));
    }
};

// The square of a small width is no float any more.

struct TGaussian {
    double scale;

    explicit TGaussian(double width) : scale(-1 / (width * width)) {}
    float operator()(float square) const
    {
        // Processors are slow with the tiny numbers that it would become.
        const float exponent = float(scale * square);
        return exponent < -60 ? 0 : std::exp(exponent);
    }
};

struct TButterworth {
    double scale;
    int order;

    TButterworth(double cutoff, int order) : scale(1 / (cutoff * cutoff)), order(order) {}
    float operator()(float square) const { return 1 / std::sqrt(1 + std::pow(float(scale * square), float(order))); }
};

constexpr int kPixelsOfEdge = 4;

} // namespace

float PixelFrequency(const TImage &image)
{
    return float(FrequencyAxes(image).x);
}

void AnnularHighPassFilter(TImage &image, float cutoff, float edge, bool keepMean)
{
    if (!IsNotNegative("cut-off", cutoff) || !IsNotNegative("edge", edge))
        return;
    const float width = std::min(kPixelsOfEdge * edge * PixelFrequency(image), cutoff);
    FilterFrequencies(image, keepMean, THighPass{cutoff, width});
}

void AnnularLowPassFilter(TImage &image, float cutoff, float edge)
{
    if (!IsNotNegative("cut-off", cutoff) || !IsNotNegative("edge", edge))
        return;
    FilterFrequencies(image, false, TLowPass{cutoff, kPixelsOfEdge * edge * PixelFrequency(image)});
}

void AnnularLowHighPassFilter(TImage &image, float lowest, float highest, bool keepMean)
{
    if (!IsNotNegative("lowest frequency", lowest) || !IsNotNegative("highest frequency", highest))
        return;
    FilterFrequencies(image, keepMean, [above = THighPass{lowest, 0}, below = TLowPass{highest, 0}](float square) {
        return above(square) * below(square);
    });
}

void GaussianHighPassFilter(TImage &image, float width, bool keepMean)
{
    if (IsAboveZero("width", width))
        FilterFrequencies(image, keepMean, [removed = TGaussian(width)](float square) { return 1 - removed(square); });
}

void GaussianLowPassFilter(TImage &image, float width)
{
    if (IsAboveZero("width", width))
        FilterFrequencies(image, false, TGaussian(width));
}

void ApplyButterworthFilter(TImage &image, float cutoff, int order)
{
    if (!IsAboveZero("cut-off", cutoff) || !IsAboveZero("order", order))
        return;
    const bool inNanometres = image.unitCode == kNanometre || image.unitCode == kPerNanometre;
    FilterFrequencies(image, false, TButterworth(inNanometres ? 10 * cutoff : cutoff, order));
}

double ButterworthGain(double x, int order)
{
    return std::sqrt(1 + std::pow(x * x, order));
}

TRef<TImage> CreateButterworthFilterImage(int size, float sampling, float cutoff, int order)
{
    if (!IsAboveZero("sampling", sampling) || !IsAboveZero("cut-off", cutoff) || !IsAboveZero("order", order))
        return {};
    TArray weights(size, size, TArray::kReal);
    weights = 1.0f;
    weights.fourierOrder = 1;
    const float step = float(1 / (double(size) * sampling));
    WeightElements(weights, TAxes(step, step, 90), TButterworth(cutoff, order));
    auto image = TRef<TImage>::Adopt(new TImage(std::move(weights), 90));
    image->SetCalibration(step, step, kPerAngstrom);
    return image;
}

// --- weights that follow from the noise

namespace {

/// Rings about the zero frequency, as wide as a column of the transform. The axes count in
/// columns, so that a ring is one frequency in all directions.
class TRings {
public:
    TRings(const TArray &transform, const TAxes &axes)
        : count(std::max(transform.width / 2, 1)), mSquares(transform.width, transform.height, axes)
    {
    }

    /// The ring of each element of a row.
    void Find(int y, std::vector<int> &rings) const
    {
        const int width = int(rings.size());
        std::vector<float> squaresOfRow(rings.size());
        float *const squares = squaresOfRow.data();
        mSquares.FindRow(y, squares);
        int *const ring = rings.data();
        for (int x = 0; x < width; ++x)
            ring[x] = int(std::sqrt(double(squares[x])) + 0.5);
    }

    const int count; ///< of whole ones; the corners lie outside them

private:
    TSquaredFrequencies mSquares;
};

float Amplitude(const float *element, bool isComplex)
{
    const double re = element[0], im = isComplex ? element[1] : 0;
    return float(std::sqrt(re * re + im * im));
}

/// The median amplitude of each ring, which half of it shows. The mean is no noise.
std::vector<float> NoiseIn(const TArray &transform, const TRings &rings)
{
    const int width = transform.width, rows = transform.height / 2 + 1, floats = transform.isComplex ? 2 : 1;
    TPixelBlock block(qint64(rows) * width);
    float *const amplitudes = block.Write();
    const auto visit = [&](qint64 begin, qint64 end, const auto &put) {
        std::vector<int> inRow(width);
        for (int y = int(begin); y < end; ++y) {
            rings.Find(y, inRow);
            const float *const row = transform.PixelPtr(0, y);
            for (int x = 0; x < width; ++x) {
                if (inRow[x] < rings.count)
                    put(inRow[x], Amplitude(row + x * floats, floats == 2));
            }
        }
    };
    const std::vector<qint64> starts =
        GroupValues(amplitudes, rings.count, rows, std::max<qint64>(RowsPerPiece(width), rows / 64 + 1), visit);
    std::vector<float> noise(rings.count);
    ParallelRanges(rings.count, 16, [&](qint64 begin, qint64 end) {
        for (qint64 i = std::max<qint64>(begin, 1); i < end; ++i)
            noise[i] = MedianOfFloats(amplitudes + starts[i], starts[i + 1] - starts[i], true);
    });
    return noise;
}

/// Multiplies each element by 1 − excess(its power / that of the noise), which is never
/// below 0. Nothing remains outside the whole rings.
template<typename TExcess>
void FilterNoise(TImage &image, const TExcess &excess)
{
    ChangeTransform(image, [&](TArray &transform) {
        // As if pixels were square: otherwise what the finer axis alone resolves would go.
        const float angle = image.InRealSpace() ? 180 - image.axisAngle : image.axisAngle;
        const TRings rings(transform, TAxes(1, double(transform.width) / transform.height, angle));
        // Powers count in those of the noise, whose squares may lie beyond the range of floats.
        std::vector<float> scales = NoiseIn(transform, rings);
        for (float &scale : scales)
            scale = std::min(1 / scale, std::numeric_limits<float>::max());
        const int width = transform.width;
        const bool isComplex = transform.isComplex;
        const qint64 rowFloats = qint64(width) * (transform.isComplex ? 2 : 1);
        float *const elements = transform.Write();
        ParallelRanges(transform.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            std::vector<int> inRow(width);
            std::vector<float> weights(width);
            for (qint64 y = begin; y < end; ++y) {
                rings.Find(int(y), inRow);
                for (int x = 0; x < width; ++x)
                    weights[x] = inRow[x] < rings.count ? scales[inRow[x]] : 0;
                float *const row = elements + y * rowFloats, *const weight = weights.data();
                for (int x = 0; x < width; ++x) {
                    const float re = weight[x] * (isComplex ? row[2 * x] : row[x]);
                    const float im = isComplex ? weight[x] * row[2 * x + 1] : 0;
                    weight[x] = std::max(0.0f, 1 - excess(re * re + im * im));
                }
                WeightRow(row, weights, isComplex);
            }
        });
    });
}

} // namespace

std::vector<float> NoiseAmplitudes(const TArray &transform, const TAxes &axes)
{
    return NoiseIn(transform, TRings(transform, axes));
}

void WienerFilter(TImage &image, float strength)
{
    if (IsNotNegative("strength", strength))
        FilterNoise(image, [strength](float power) { return strength / power; });
}

void SubtractBackground(TImage &image, float strength)
{
    if (IsNotNegative("strength", strength))
        FilterNoise(image, [strength](float power) { return strength / std::sqrt(power); });
}
