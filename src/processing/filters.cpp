#include "processing/filters.h"

#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "core/sorting.h"
#include "documents/image.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>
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

std::vector<float> SquaredFrequencies(int size, double step)
{
    std::vector<float> squares(size);
    for (int i = 0; i < size; ++i)
        squares[i] = float(std::pow(FrequencyAt(i, size) * step, 2));
    return squares;
}

/// Multiplies each element of a transform by weight(g²).
template<typename TWeight>
void WeightElements(TArray &transform, double stepX, double stepY, const TWeight &weight)
{
    const std::vector<float> columns = SquaredFrequencies(transform.width, stepX);
    const std::vector<float> rows = SquaredFrequencies(transform.height, stepY);
    const int width = transform.width, floats = transform.isComplex ? 2 : 1;
    float *const elements = transform.Write();
    ParallelRanges(transform.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = elements + y * width * floats;
            for (int x = 0; x < width; ++x) {
                const float w = weight(columns[x] + rows[y]);
                for (int part = 0; part < floats; ++part)
                    row[x * floats + part] *= w;
            }
        }
    });
}

struct TFrequencyStep {
    double x, y;
};

/// From one column and row of the transform to the next, in the reciprocal unit.
TFrequencyStep StepOf(const TImage &image)
{
    if (!image.InRealSpace())
        return {image.samplingX, image.samplingY};
    return {1 / (double(image.width) * image.samplingX), 1 / (double(image.height) * image.samplingY)};
}

template<typename TWeight>
void FilterFrequencies(TImage &image, bool keepMean, const TWeight &weight)
{
    const TFrequencyStep step = StepOf(image);
    if (!std::isfinite(step.x) || !std::isfinite(step.y))
        return ShowMessage("The pixels of the image have no size");
    ChangeTransform(image, [&](TArray &transform) {
        const std::vector<float> mean(transform.Read(), transform.Read() + (transform.isComplex ? 2 : 1));
        WeightElements(transform, step.x, step.y, weight);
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
    float operator()(float square) const { return std::exp(float(scale * square)); }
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
    return float(StepOf(image).x);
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
    WeightElements(weights, step, step, TButterworth(cutoff, order));
    auto image = TRef<TImage>::Adopt(new TImage(std::move(weights), 90));
    image->SetCalibration(step, step, kPerAngstrom);
    return image;
}

// --- weights that follow from the noise

namespace {

/// Rings about the zero frequency, as wide as a column of the transform. A row counts in
/// columns, so that a ring is one frequency in all directions.
class TRings {
public:
    explicit TRings(const TArray &transform)
        : count(std::max(transform.width / 2, 1)), mRows(transform.height),
          mColumnsPerRow(double(transform.width) / transform.height), mSquares(SquaredFrequencies(transform.width, 1))
    {
    }

    /// The ring of each element of a row.
    std::vector<int> InRow(int y) const
    {
        const double v = FrequencyAt(y, mRows) * mColumnsPerRow;
        std::vector<int> rings(mSquares.size());
        for (std::size_t x = 0; x < rings.size(); ++x)
            rings[x] = int(std::sqrt(mSquares[x] + v * v) + 0.5);
        return rings;
    }

    const int count; ///< of whole ones; the corners lie outside them

private:
    int mRows;
    double mColumnsPerRow;
    std::vector<float> mSquares;
};

float Amplitude(const float *element, bool isComplex)
{
    const double re = element[0], im = isComplex ? element[1] : 0;
    return float(std::sqrt(re * re + im * im));
}

struct TRingAmplitudes {
    std::vector<std::vector<float>> rings;

    void operator+=(const TRingAmplitudes &more)
    {
        rings.resize(more.rings.size());
        for (std::size_t i = 0; i < rings.size(); ++i)
            rings[i].insert(rings[i].end(), more.rings[i].begin(), more.rings[i].end());
    }
};

/// The median amplitude of each ring, which half of it shows. The mean is no noise.
std::vector<float> NoiseIn(const TArray &transform, const TRings &rings)
{
    const auto collect = [&](qint64 begin, qint64 end) {
        TRingAmplitudes amplitudes{std::vector<std::vector<float>>(rings.count)};
        for (qint64 y = begin; y < end; ++y) {
            const float *element = transform.PixelPtr(0, int(y));
            for (const int ring : rings.InRow(int(y))) {
                if (ring < rings.count)
                    amplitudes.rings[ring].push_back(Amplitude(element, transform.isComplex));
                element += transform.isComplex ? 2 : 1;
            }
        }
        return amplitudes;
    };
    const auto amplitudes =
        GatherParts<TRingAmplitudes>(transform.height / 2 + 1, 4 * RowsPerPiece(transform.width), collect);
    std::vector<float> noise(rings.count);
    ParallelRanges(rings.count, 16, [&](qint64 begin, qint64 end) {
        for (qint64 i = std::max<qint64>(begin, 1); i < end; ++i)
            noise[i] = MedianOfFloats(amplitudes.rings[i].data(), qint64(amplitudes.rings[i].size()), true);
    });
    return noise;
}

/// Multiplies each element by 1 − excess(noise / amplitude), which is never below 0.
template<typename TExcess>
void FilterNoise(TImage &image, const TExcess &excess)
{
    ChangeTransform(image, [&](TArray &transform) {
        const TRings rings(transform);
        const std::vector<float> noise = NoiseIn(transform, rings);
        const int floats = transform.isComplex ? 2 : 1;
        float *const elements = transform.Write();
        ParallelRanges(transform.height, RowsPerPiece(transform.width), [&](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                float *element = elements + y * transform.width * floats;
                for (const int ring : rings.InRow(int(y))) {
                    const float amplitude = Amplitude(element, floats == 2);
                    const bool counts = ring < rings.count && amplitude > 0;
                    const float weight = counts ? std::max(0.0f, 1 - excess(noise[ring] / amplitude)) : 0;
                    for (int part = 0; part < floats; ++part)
                        *element++ *= weight;
                }
            }
        });
    });
}

} // namespace

std::vector<float> NoiseAmplitudes(const TArray &transform)
{
    return NoiseIn(transform, TRings(transform));
}

void WienerFilter(TImage &image, float strength)
{
    if (IsNotNegative("strength", strength))
        FilterNoise(image, [strength](float noise) { return strength * noise * noise; });
}

void SubtractBackground(TImage &image, float strength)
{
    if (IsNotNegative("strength", strength))
        FilterNoise(image, [strength](float noise) { return strength * noise; });
}
