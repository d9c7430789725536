#include "reconstruction/contrast.h"

#include "core/frequency.h"
#include "core/numbers.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "reconstruction/preparation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

// --- frequencies

std::optional<DPoint> CommonSampling(const TImage &first, const TImage &second)
{
    const std::optional<DPoint> sampling = SamplingInAngstrom(first);
    return sampling ? sampling : SamplingInAngstrom(second);
}

TFrequencyFilter::TFrequencyFilter(const TImage &first, const TImage &second, const TShiftMeasure &how, int width,
                                   int height)
    : mWidth(width), mHeight(height), mFocusPhase(Pi * double(how.wavelength) * how.focusDifference)
{
    double cutoff = 0;
    mAxes.x = mAxes.y = 0;
    if (const auto sampling = CommonSampling(first, second)) {
        mAxes = TAxes(sampling->x, sampling->y, first.axisAngle).OfTransform(width, height);
        cutoff = how.cutoff;
    } else if (first.unitCode == kPixels || second.unitCode == kPixels) {
        mAxes = TAxes(1, 1, first.axisAngle).OfTransform(width, height);
        cutoff = how.cutoff / 2;
    } // of other units nothing is known, and nothing cut off
    mLimit = cutoff * cutoff;
}

double TFrequencyFilter::Weight(int column, int row) const
{
    const DPoint frequency = mAxes.Way(DPoint(FrequencyAt(column, mWidth), FrequencyAt(row, mHeight)));
    const double squared = frequency.x * frequency.x + frequency.y * frequency.y;
    return squared > mLimit ? 0 : mFocusPhase == 0 ? 1 : std::cos(mFocusPhase * squared);
}

double TFrequencyFilter::Share() const
{
    return mAxes.x > 0 ? Pi * mLimit / (mAxes.x * mWidth * mAxes.y * mHeight * mAxes.sine) : 1;
}

// --- the beam

namespace {

constexpr size_t kTerms = 3; ///< of a polynomial: up to squares
using TTerms = std::array<std::vector<double>, kTerms>;

/// Polynomials along a side that are orthonormal where its pixels have weight. Those that it is too
/// short for are 0.
TTerms OrthogonalTerms(const std::vector<double> &weights)
{
    const auto product = [](const std::vector<double> &a, const std::vector<double> &b) {
        return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
    };
    TTerms terms;
    terms[0] = weights;
    for (size_t k = 1; k < kTerms; ++k)
        for (size_t i = 0; i < weights.size(); ++i)
            terms[k].push_back(terms[k - 1][i] * ((2 * double(i) + 1) / double(weights.size()) - 1));
    for (size_t k = 0; k < kTerms; ++k) {
        std::vector<double> &term = terms[k];
        for (size_t lower = 0; lower < k; ++lower) {
            const double share = product(term, terms[lower]);
            for (size_t i = 0; i < term.size(); ++i)
                term[i] -= share * terms[lower][i];
        }
        const double norm = std::sqrt(product(term, term)), scale = norm > 1e-6 ? 1 / norm : 0;
        for (double &value : term)
            value *= scale;
    }
    return terms;
}

struct TShares {
    double of[kTerms][kTerms] = {}; ///< along x and y

    void operator+=(const TShares &other)
    {
        for (size_t k = 0; k < kTerms; ++k)
            for (size_t l = 0; l < kTerms; ++l)
                of[k][l] += other.of[k][l];
    }
};

/// Rows that weren't read all hold one value, and a few damaged ones another. Those of layers hold many.
std::vector<double> WeightsOfRows(const TArray &part)
{
    std::vector<double> weights(size_t(part.height), 1);
    const qint64 floats = part.FloatCount() / part.height;
    std::map<float, int> rowsOf; // each value
    for (int y = 0; y < part.height; ++y) {
        const float *const row = part.PixelPtr(0, y);
        if (std::any_of(row, row + floats, [row](float value) { return value != *row; }))
            continue;
        weights[size_t(y)] = 0;
        ++rowsOf[*row];
    }
    int uniform = 0, ofOneValue = 0;
    for (const auto &[value, rows] : rowsOf) {
        uniform += rows;
        ofOneValue = std::max(ofOneValue, rows);
    }
    const int few = part.height / 32;
    const bool areLayers = uniform - ofOneValue > few || part.height - uniform <= few;
    return areLayers ? std::vector<double>(weights.size(), 1) : weights;
}

/// What of a part stands still while the specimen moves: the beam, and rows that tell nothing.
class TStillContrast {
public:
    /// Of degree 1, the beam has a mean and a slope; of degree 2 it is also brighter in the middle.
    TStillContrast(const TArray &part, size_t degree)
        : mDegree(degree), mWeights(WeightsOfRows(part)), mDown(OrthogonalTerms(mWeights)),
          mAcross(OrthogonalTerms(std::vector<double>(size_t(part.width), 1)))
    {
    }

    void SubtractFrom(TArray &part) const
    {
        if (!part.isComplex) {
            SubtractFromReal(part);
            return;
        }
        TArray re = part, im = part;
        re.ToRealPart();
        im.ToImaginary(false);
        SubtractFromReal(re);
        SubtractFromReal(im);
        part = TArray(re, im);
    }

private:
    TShares SharesIn(const TArray &part) const
    {
        const qint64 width = part.width;
        const float *const pixels = part.Read();
        return GatherParts<TShares>(part.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            TShares shares;
            for (size_t l = 0; l <= mDegree; ++l) {
                std::vector<double> columns(size_t(width), 0);
                for (qint64 y = begin; y < end; ++y) {
                    const float *const row = pixels + y * width;
                    const double term = mDown[l][size_t(y)];
                    for (qint64 x = 0; x < width; ++x)
                        columns[size_t(x)] += term * double(row[x]);
                }
                for (size_t k = 0; k + l <= mDegree; ++k)
                    shares.of[k][l] = std::inner_product(columns.begin(), columns.end(), mAcross[k].begin(), 0.0);
            }
            return shares;
        });
    }

    void SubtractFromReal(TArray &part) const
    {
        const TShares shares = SharesIn(part);
        const qint64 width = part.width;
        ParallelRanges(part.height, RowsPerPiece(width), [&, pixels = part.Write()](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                float *const row = pixels + y * width;
                for (size_t k = 0; k <= mDegree; ++k) {
                    const double *const term = mAcross[k].data();
                    double ofRow = 0;
                    for (size_t l = 0; k + l <= mDegree; ++l)
                        ofRow += shares.of[k][l] * mDown[l][size_t(y)];
                    for (qint64 x = 0; x < width; ++x)
                        row[x] -= float(ofRow * term[x]);
                }
                if (mWeights[size_t(y)] == 0)
                    std::fill_n(row, width, 0.0f);
            }
        });
    }

    const size_t mDegree;
    const std::vector<double> mWeights; ///< of rows
    const TTerms mDown, mAcross;
};

// --- the rest

/// Gives the contrast the deviation 1 and cuts off what is further out: one damaged pixel may outweigh
/// all others. Of what isn't more than rounding, nothing is left.
void Normalise(TArray &array, float rounding, float mostDeviations)
{
    const float deviation = float(array.RMS()), scale = deviation > rounding ? 1 / deviation : 0;
    ChangeFloats(array, [=](float value) { return std::clamp(value * scale, -mostDeviations, mostDeviations); });
}

/// Else the jump from one edge of a part to the other one is in all its waves, and stands still.
void FadeEdges(TArray &part, const DPoint &offset)
{
    constexpr double kShare = 0.1; ///< of a side, at each end
    const auto fade = [](int size, double begin) {
        std::vector<float> weights;
        for (int i = 0; i < size; ++i) {
            const double edge = kShare * size, place = i + 0.5 - begin;
            weights.push_back(size > 1 ? float(EdgeWeight(edge - std::min(place, size - place), edge)) : 1);
        }
        return weights;
    };
    const std::vector<float> columns = fade(part.width, offset.x), rows = fade(part.height, offset.y);
    const qint64 width = part.width, floats = part.isComplex ? 2 : 1;
    ParallelRanges(part.height, RowsPerPiece(width), [&, pixels = part.Write()](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y)
            for (qint64 x = 0; x < width; ++x)
                for (qint64 i = 0; i < floats; ++i)
                    pixels[(y * width + x) * floats + i] *= rows[size_t(y)] * columns[size_t(x)];
    });
}

/// Makes waves count alike, but for the quickest ones, which are noise, and the slowest ones: those
/// belong to what is large, as particles that move over a film.
void Equalise(TArray &spectrum, int pixel)
{
    const double middle = 0.1 * pixel; // in periods per pixel
    constexpr float kPower = 0.85f; ///< of moduli goes. Not quite 1: the weakest waves are noise
    struct TFrequency {
        float squared, fall; ///< in units of the middle; exp(-squared)
    };
    const auto along = [middle](int size) {
        std::vector<TFrequency> frequencies;
        for (int i = 0; i < size; ++i) {
            const double squared = std::pow(FrequencyAt(i, size) / (middle * size), 2);
            frequencies.push_back({float(squared), float(std::exp(-squared))});
        }
        return frequencies;
    };
    const std::vector<TFrequency> columns = along(spectrum.width), rows = along(spectrum.height);
    ChangeSpectrum(spectrum, [x = columns.data(), y = rows.data()](const TElement &element, int column, int row) {
        const float power = std::norm(element);
        const float weight = (x[column].squared + y[row].squared) * x[column].fall * y[row].fall;
        return power > 0 ? element * (weight / std::pow(power, kPower / 2)) : TElement();
    });
}

/// How much of the contrast of neighbouring blocks is no noise, which differs from one to the next.
double ShareOfContrast(const TImage &image, int side)
{
    constexpr int kStep = 4; ///< blocks; what is slower doesn't count
    const int floats = image.isComplex ? 2 : 1, columns = image.width / side;
    std::vector<double> blocks;
    double products = 0, squares = 0;
    for (int y = 0; y + side <= image.height; y += side) {
        blocks.assign(size_t(columns), 0);
        for (int i = 0; i < side; ++i) {
            const float *const row = image.array.PixelPtr(0, y + i);
            for (int x = 0; x < columns * side; ++x)
                blocks[size_t(x / side)] += double(row[x * floats]);
        }
        double before = 0;
        for (int x = 0; x + kStep < columns; ++x) {
            const double difference = blocks[size_t(x + kStep)] - blocks[size_t(x)];
            products += difference * before;
            squares += difference * difference;
            before = difference;
        }
    }
    return squares > 0 ? products / squares : 0;
}

} // namespace

TImage Cleaned(const TImage &image, int smoothings)
{
    TImage clean(image);
    ReplaceMissingNumbers(clean.array);
    const TStillContrast still(clean.array, 1);
    float rounding = 1e-9f * float(clean.array.RMS());
    for (int i = 0; i < 2; ++i) { // since extremes have spoilt the first time
        still.SubtractFrom(clean.array);
        Normalise(clean.array, std::exchange(rounding, 0), 3);
    }
    for (int i = 0; i < smoothings; ++i)
        clean.Smooth();
    return clean;
}

TArray ContrastOf(const TImage &clean, int pixel, const QRect &shown, const DPoint &offset, TContrast contrast,
                  float mostDeviations, const TFrequencyFilter *filter)
{
    TArray part(clean.array, IRect(shown.x(), shown.y(), shown.x() + shown.width(), shown.y() + shown.height()));
    const TStillContrast still(part, contrast == kAllContrast ? 1 : 2);
    still.SubtractFrom(part);
    Normalise(part, 1e-6f, mostDeviations);
    if (contrast == kPhases)
        FadeEdges(part, offset);
    if (!filter && contrast != kPhases)
        return part;
    part.FFT();
    if (contrast == kPhases)
        Equalise(part, pixel);
    if (filter)
        ChangeSpectrum(part, [filter](const TElement &element, int column, int row) {
            return element * float(filter->Weight(column, row));
        });
    part.IFFT(clean.isComplex, true);
    still.SubtractFrom(part);
    return part;
}

void SubtractBeam(TArray &part)
{
    TStillContrast(part, 1).SubtractFrom(part);
}

bool HasLittleNoise(const TImage &image)
{
    constexpr double kLeastShare = 0.3;
    return std::max(ShareOfContrast(image, 1), ShareOfContrast(image, 4)) > kLeastShare;
}
