/*
 * Two images or parts are compared through the product of the conjugate transform of the first
 * with the transform of the second. PhaseCorrelation keeps little more than the directions of
 * these products, so strong and weak waves count alike. Likeness keeps their strengths, goes back
 * to pixels and divides by the contrast that both parts have where they overlap, which TSquares
 * sums up beforehand. A shift by fractions of a pixel is a turn of each wave in MoveSpectrum,
 * which serves both Likeness and MoveImage.
 */
#include "reconstruction/correlation.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/statistics.h"
#include "documents/image.h"
#include "processing/correlation.h"
#include "reconstruction/contrast.h"

#include <algorithm>
#include <cmath>
#include <utility>

TRef<TImage> PhaseCorrelation(const TImage &first, const TImage &second, float cutoff, float focusDifference,
                              float wavelength)
{
    return CorrelateRegions(first, second, nullptr, nullptr, [&](TArray &a, const TArray &b) {
        const TFrequencyFilter filter(first, second, {kPhaseCorrelation, cutoff, focusDifference, wavelength}, a.width,
                                      a.height);
        ChangeSpectrum(a, [&, others = Elements(b), width = a.width](const TElement &element, int column, int row) {
            // Means play no part.
            const double weight = row + column == 0 ? 0 : filter.Weight(column, row);
            // The weight goes in before the modulus is taken out, so a negative one reverses the
            // direction and zero removes the wave. The 0.01 added below keeps an empty product at
            // 0 instead of dividing by zero, and holds back very weak ones: a modulus of 0.99
            // becomes 0.99, one of 0.01 just 0.5.
            const std::complex<double> product =
                weight * std::conj(std::complex<double>(element)) * std::complex<double>(others[row * width + column]);
            return TElement(product / (std::abs(product) + 0.01));
        });
    });
}

float CutoffOfFraction(float fraction, const TImage &first, const TImage &second)
{
    const auto sampling = CommonSampling(first, second);
    // The highest frequency is one wave per two pixels, and the coarser axis sets it. With
    // samplings of 0.2 and 0.25 Å, a fraction of 0.5 gives 0.5 / (2 * 0.25) = 1 per Å. Without a
    // calibration the fraction itself is the cut-off.
    return sampling ? float(fraction / (2 * std::max(sampling->x, sampling->y))) : fraction;
}

// --- likeness

namespace {

/// The squares in any rectangle: running sums tell them at once.
class TSquares {
public:
    // One row and one column more than the array: entry (x, y) holds the squares left of x and
    // above y. Row 0 and column 0 get no sums here, and Within relies on their being zero.
    explicit TSquares(const TArray &array) : mSums(array.width + 1, array.height + 1, TArray::kReal)
    {
        const qint64 width = array.width, stride = mSums.width, floats = array.isComplex ? 2 : 1;
        const float *const values = array.Read();
        float *const all = mSums.Write();
        // Summed up as doubles: floats would lose what small parts hold.
        ParallelRanges(array.height, RowsPerPiece(width), [=](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                double sum = 0;
                const float *value = values + y * width * floats;
                for (qint64 x = 0; x < width; ++x) {
                    // A complex element adds the squares of both its floats, which is its squared
                    // modulus.
                    for (qint64 i = 0; i < floats; ++i, ++value)
                        sum += double(*value) * double(*value);
                    all[(y + 1) * stride + x + 1] = float(sum);
                }
            }
        });
        // The second pass adds up the finished row sums downwards, so it can't start before the
        // first has ended. It is split by columns, because each row needs the one above it.
        ParallelRanges(stride, RowsPerPiece(array.height), [=, height = array.height](qint64 begin, qint64 end) {
            std::vector<double> columns(size_t(end - begin));
            for (qint64 y = 1; y <= height; ++y) {
                float *const sums = all + y * stride + begin;
                for (size_t x = 0; x < columns.size(); ++x)
                    sums[x] = float(columns[x] += double(sums[x]));
            }
        });
    }

    // Right and bottom are exclusive. The corner above left is taken away twice, so it is added
    // back once. Rounding can make the difference of large sums slightly negative, which would
    // spoil the square root in Likeness; hence the limit at 0.
    double Within(int left, int top, int right, int bottom) const
    {
        const float *const above = mSums.PixelPtr(0, top), *const below = mSums.PixelPtr(0, bottom);
        return std::max(double(below[right]) - double(below[left]) - double(above[right]) + double(above[left]), 0.);
    }
    double All() const { return double(mSums.ValueAt(mSums.width - 1, mSums.height - 1)); }

private:
    TArray mSums;
};

// The part lies in the top left corner and zeros fill the rest, so width and height must be no
// smaller than the part's.
TArray SpectrumAmidZeros(const TArray &part, int width, int height)
{
    TArray result = TArray::Unfilled(width, height, part.isComplex ? TArray::kComplex : TArray::kReal);
    const qint64 floats = result.FloatCount() / height, taken = part.FloatCount() / part.height;
    ParallelRanges(height, RowsPerPiece(width), [&, from = part.Read(), to = result.Write()](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            const qint64 shown = y < part.height ? taken : 0;
            std::copy_n(from + y * taken, shown, to + y * floats);
            std::fill_n(to + y * floats + shown, floats - shown, 0.0f);
        }
    });
    result.FFT();
    // An array that is still real has not been transformed, and its pixels must not be multiplied
    // as if they were waves.
    if (!result.isComplex)
        throw std::bad_alloc();
    return result;
}

/// How many waves carry what two images have in common, by the products of their transforms. A
/// thousand that agree tell more than ten that agree better.
double WavesIn(const TArray &products)
{
    const TStatistics moduli = MeasureElements(products.Read(), products.count, true);
    // With rms as the root of the mean square, this counts equal contributors: moduli 1, 1, 0, 0
    // have a mean of 0.5 and a mean square of 0.5, so 4 * 0.25 / 0.5 = 2 waves. Products that are
    // all zero give 0.
    return moduli.rms > 0 ? products.count * std::pow(moduli.mean / moduli.rms, 2) : 0;
}

} // namespace

// A size is quick once dividing by 2, 3 and 5 leaves 1: from 14, step 1 leads to 15 and step -1 to
// 12. The size must be positive, as zero can be divided without end.
int QuickSize(int size, int step)
{
    for (;; size += step) {
        int rest = size;
        for (const int factor : {2, 3, 5})
            while (rest % factor == 0)
                rest /= factor;
        if (rest == 1)
            return size;
    }
}

TLikeness Likeness(const TArray &first, const TArray &second, const DPoint &offset, const QSize &reach)
{
    const int width = first.width, height = first.height;
    // A transform is cyclic, so zeros as wide as the reach keep opposite edges from meeting. A
    // width of 100 with a reach of 20 needs 120 columns, which is already quick.
    const int columns = QuickSize(width + reach.width(), 1), rows = QuickSize(height + reach.height(), 1);
    TArray products = SpectrumAmidZeros(first, columns, rows);
    CombineElements(products, SpectrumAmidZeros(second, columns, rows),
                    [](const TElement &a, const TElement &b) { return std::conj(a) * b; });
    // Counted before the way back replaces the products by pixels. MoveSpectrum turns them without
    // changing their moduli.
    const double waves = WavesIn(products);
    MoveSpectrum(products, offset);
    products.IFFT(false, true);

    constexpr double kLeastShare = 0.01; ///< of all contrast; what is left of less is rounding
    const TSquares ofFirst(first), ofSecond(second);
    const double least = kLeastShare * std::sqrt(ofFirst.All() * ofSecond.All());
    const auto normAt = [&](int x, int y) {
        // The overlap in coordinates of the first part. For a width of 100 and x = 30 it is
        // columns 0 to 70, which meet 30 to 100 of the second; for x = -30 it is 30 to 100, which
        // meet 0 to 70.
        const int left = std::max(0, -x), right = std::min(width, width - x);
        const int top = std::max(0, -y), bottom = std::min(height, height - y);
        return left < right && top < bottom ? std::sqrt(ofFirst.Within(left, top, right, bottom)
                                                        * ofSecond.Within(left + x, top + y, right + x, bottom + y))
                                            : 0;
    };
    // Norms exist for whole pixels alone, so between them they are interpolated towards the side
    // of the offset: at x = 3 with an offset of 0.25, 0.75 of the norm at 3 and 0.25 of that at 4.
    const int nextX = offset.x < 0 ? -1 : 1, nextY = offset.y < 0 ? -1 : 1;
    const double shareX = std::abs(offset.x), shareY = std::abs(offset.y);
    const auto normOfRow = [&](int x, int y) {
        return shareX > 0 ? (1 - shareX) * normAt(x, y) + shareX * normAt(x + nextX, y) : normAt(x, y);
    };
    TArray likeness(2 * reach.width() + 1, 2 * reach.height() + 1, TArray::kReal);
    float *const values = likeness.Write();
    ParallelRanges(likeness.height, RowsPerPiece(likeness.width), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            const int y = int(row) - reach.height();
            // Negative shifts lie at the far end of the cyclic result: of 120 rows, y = -1 is row
            // 119.
            const float *const product = std::as_const(products).PixelPtr(0, y < 0 ? y + rows : y);
            float *value = values + row * likeness.width;
            for (int x = -reach.width(); x <= reach.width(); ++x, ++value) {
                const double norm = shareY > 0 ? (1 - shareY) * normOfRow(x, y) + shareY * normOfRow(x, y + nextY)
                                               : normOfRow(x, y);
                // Where the overlap holds too little contrast nothing is divided, else rounding
                // errors would pass for a strong likeness.
                if (norm > least)
                    *value = float(double(product[x < 0 ? x + columns : x]) / norm);
            }
        }
    });
    return {std::move(likeness), waves};
}

// --- moving

void MoveSpectrum(TArray &spectrum, const DPoint &shift)
{
    if (shift == DPoint())
        return;
    const auto ramp = [](int size, double distance) {
        std::vector<TElement> factors;
        // A shift turns each wave in proportion to its frequency: of 8 pixels moved by 2,
        // frequency 1 turns by 2 / 8 of a circle.
        for (int i = 0; i < size; ++i)
            factors.push_back(TElement(std::polar(1.0, TwoPi * FrequencyAt(i, size) * distance / size)));
        return factors;
    };
    // The turn of a wave is the product of one factor for its column and one for its row, so two
    // short tables replace a sine and cosine per element.
    const std::vector<TElement> columns = ramp(spectrum.width, shift.x), rows = ramp(spectrum.height, shift.y);
    const int width = spectrum.width;
    auto *const elements = Elements(spectrum);
    ParallelRanges(spectrum.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * width; begin < end; ++begin)
            for (int x = 0; x < width; ++x, ++i)
                elements[i] *= columns[size_t(x)] * rows[size_t(begin)];
    });
}

void MoveImage(TImage &image, const DPoint &shift)
{
    if (shift == DPoint())
        return;
    // The transform works on a copy, and the image gets its values at the end. What leaves at one
    // edge comes in at the opposite one, since the transform is cyclic.
    TArray spectrum = image.array;
    spectrum.FFT();
    MoveSpectrum(spectrum, shift);
    spectrum.IFFT(image.isComplex, true);
    image.array.AssignValues(spectrum);
    image.ValuesChanged();
}
