/*
 * Computes how well a pattern correlates with an image at each place, and writes the coefficient
 * to the pixel under the middle of the pattern. FindPattern makes both arrays real or both
 * complex, then has TPatternSearch check for places and content before Run, which divides by the
 * norm of the pattern. Run gets all products at once from transforms, and Slide divides them by
 * deviations from running sums. Places where rounding errors could dominate are collected, and
 * SumDirectly computes them one by one when all rows are done. Pixels that get no coefficient stay
 * 0.
 */
#include "processing/templatematch.h"

#include "core/job.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <vector>

namespace {

/// Those values that are numbers.
struct TNumbers {
    double sum = 0;
    qint64 count = 0;

    // Without a single number the mean is 0, not the result of a division by zero.
    double Mean() const { return count ? sum / double(count) : 0; }
    void operator+=(const TNumbers &other)
    {
        sum += other.sum;
        count += other.count;
    }
};

/// The values less their mean, if asked; 0 where there is no number.
TArray Prepared(const TArray &source, bool lessMean)
{
    const int floats = source.isComplex ? 2 : 1;
    // May start unfilled, as the loop over the parts writes each float. Real and imaginary parts
    // get a mean of their own.
    TArray values = TArray::Unfilled(source.width, source.height, source.isComplex ? TArray::kComplex : TArray::kReal);
    for (int part = 0; part < floats; ++part) {
        const float *const from = source.Read() + part;
        const auto add = [=](qint64 begin, qint64 end) {
            TNumbers numbers;
            for (qint64 i = begin; i < end; ++i) {
                const float value = from[i * floats];
                const bool isNumber = std::isfinite(value);
                numbers.sum += isNumber ? value : 0;
                numbers.count += isNumber;
            }
            return numbers;
        };
        const double mean = lessMean ? GatherParts<TNumbers>(source.count, kElementsPerPiece, add).Mean() : 0;
        ForEachElement(source.count, [=, to = values.Write() + part](qint64 i) {
            const float value = from[i * floats];
            // When the mean is taken off, 0 is the mean itself, so a missing value adds nothing to
            // the products.
            to[i * floats] = std::isfinite(value) ? float(value - mean) : 0;
        });
    }
    return values;
}

/// The places of a pattern along one side of an image. With an even size the last one that
/// would just fit doesn't count.
int PlacesAlong(int size, int patternSize)
{
    // Of 10 columns a pattern of 3 has 8 places and one of 4 has 6, though 7 would fit. A
    // difference of 0 still gives one place: a pattern of 4 in 4 columns, or one of 5, which the
    // constructor cuts. With 6 in 4 columns nothing is left.
    const int places = size - patternSize / 2 * 2;
    return places == 0 ? 1 : std::max(places, 0);
}

/// Of pixels under the pattern.
struct TSums {
    double re = 0, im = 0, squares = 0;
    int missing = 0; ///< those that are no numbers

    void operator+=(const TSums &other)
    {
        re += other.re;
        im += other.im;
        squares += other.squares;
        missing += other.missing;
    }
    void operator-=(const TSums &other) { *this += {-other.re, -other.im, -other.squares, -other.missing}; }
};

/// The pattern on its way over the image. The products of both come from transforms, what
/// they are divided by from running sums; where either isn't exact enough, a place is
/// summed directly.
class TPatternSearch {
public:
    // Numbers of places and the middle come from the pattern as passed, before it is cut to the
    // image. The sums are taken after the cut, since they have to match the pixels that Slide and
    // SumAt visit.
    TPatternSearch(const TArray &pattern, const TArray &image, bool normalise)
        : mSource(image), mImage(Prepared(image, normalise)), mPattern(Prepared(pattern, normalise)),
          mNormalise(normalise), mFloats(image.isComplex ? 2 : 1), mNorm(mPattern.Norm()),
          mColumns(PlacesAlong(image.width, pattern.width)), mRows(PlacesAlong(image.height, pattern.height)),
          mMiddleX(pattern.width / 2), mMiddleY(pattern.height / 2)
    {
        // One pixel larger than the image it has one place, where its last ones lie outside.
        if (pattern.width > image.width || pattern.height > image.height)
            mPattern = TArray(mPattern, {0, 0, std::min(pattern.width, image.width),
                                         std::min(pattern.height, image.height)});
        for (qint64 i = 0; i < mPattern.FloatCount(); ++i)
            mPatternSum[i % mFloats] += mPattern.Read()[i];
    }
    bool HasPlaces() const { return mPattern.count && mColumns && mRows; }
    // The norm is 0 for a pattern without contrast when normalising, otherwise for one of zeros.
    bool HasContent() const { return mNorm > 0; }

    /// Without elements when the user has stopped it, or after a message.
    TArray Run()
    {
        const TJobGuard job;
        if (!job)
            return {};
        const auto progress = NewLateProgressReporter("Template Matching in Progress");
        const TArray products = Products();
        if (!products.count || progress->Report(0))
            return {};
        TArray result(mImage.width, mImage.height, TArray::kReal);
        // Needs the products, so it can't be computed before them.
        const double least = LeastDeviation(products);
        float *const coefficients = result.Write();
        std::vector<int> doubtful;
        std::mutex mutex;
        // Each range first adds height - 1 rows that yield no coefficients. Ranges at least as
        // high as the pattern keep this overhead from outweighing the rest.
        ParallelRanges(mRows, std::max<qint64>(mPattern.height, RowsPerPiece(mImage.width)),
                       [&](qint64 begin, qint64 end) {
                           const std::vector<int> places = Slide(int(begin), int(end), products, least, coefficients);
                           // Ranges write coefficients to different rows, but they share the list
                           // of doubtful places.
                           const std::lock_guard lock(mutex);
                           doubtful.insert(doubtful.end(), places.begin(), places.end());
                       });
        // Has to wait until all ranges are done, as the list is complete only then. A search
        // stopped halfway gives no elements instead of a partial result.
        return SumDirectly(doubtful, coefficients, *progress) ? result : TArray();
    }

private:
    qint64 Index(int x, int y) const { return qint64(y) * mImage.width + x; }

    /// Σ image · pattern with the upper left corner of the pattern at each pixel.
    TArray Products() const
    {
        TArray spectrum = mImage;
        // The pattern lies in the upper left corner of an array as large as the image, with zeros
        // around it. That is why a product belongs to the corner of the pattern, and why the
        // pattern must not exceed the image.
        TArray ofPattern(mImage.width, mImage.height, mFloats == 2 ? TArray::kComplex : TArray::kReal);
        const qint64 rowFloats = qint64(mPattern.width) * mFloats;
        float *const padded = ofPattern.Write();
        for (int y = 0; y < mPattern.height; ++y)
            std::copy_n(mPattern.PixelPtr(0, y), rowFloats, padded + Index(0, y) * mFloats);
        spectrum.FFT();
        ofPattern.FFT();
        if (!spectrum.isComplex || !ofPattern.isComplex)
            return {};
        ForEachElement(spectrum.count, [p = spectrum.Write(), q = ofPattern.Read()](qint64 i) {
            const float re = p[2 * i], im = p[2 * i + 1];
            // Multiplies by the conjugate of the pattern's transform, which makes it a
            // correlation; without the conjugate the pattern would be turned by 180 degrees.
            p[2 * i] = re * q[2 * i] + im * q[2 * i + 1];
            p[2 * i + 1] = im * q[2 * i] - re * q[2 * i + 1];
        });
        // The real part is enough: for complex values it is the sum of re · re + im · im, the same
        // that SumAt adds up. Products wrap around at the edges, but Slide reads only places where
        // the pattern lies inside.
        spectrum.IFFT(false, true);
        return spectrum;
    }

    /// Below it, the sum of squares under the pattern tells nothing certain.
    double LeastDeviation(const TArray &products) const
    {
        constexpr double kOfTransforms = 0.03, kOfSums = 1e-7; // coefficients are good to 0.0001
        const double contrast = mImage.RMS(), rounded = kOfTransforms * (contrast + products.RMS() / mNorm);
        // The larger of two limits counts, one for the error of the transforms and one for that of
        // the running sums, which grows with the size of the image. With a contrast of 1 and as
        // much from the products, the first is 0.06² = 0.0036. The second is 0.001 for 100 × 100
        // pixels, but 0.026 for 512 × 512.
        return std::max(rounded * rounded, kOfSums * contrast * contrast * mImage.count);
    }

    // The deviation must be above 0, which both callers check. Taking off the mean under the
    // pattern changes only the products, by that mean times the sum of the pattern. This matters
    // where the sum isn't 0, as after a cut.
    double Coefficient(double products, const TSums &sums, double deviation) const
    {
        if (mNormalise)
            products -= (sums.re * mPatternSum[0] + sums.im * mPatternSum[1]) / mPattern.count;
        return products / (std::sqrt(deviation) * mNorm);
    }
    /// Sum of the squared differences from the mean.
    double Deviation(const TSums &sums) const
    {
        // For the values 1, 2 and 3 this is 14 - 6² / 3 = 2. Without normalising, the plain sum of
        // squares takes its place.
        return mNormalise ? sums.squares - (sums.re * sums.re + sums.im * sums.im) / mPattern.count : sums.squares;
    }

    TSums PixelSums(qint64 pixel) const
    {
        const float *const value = mImage.Read() + pixel * mFloats, *const source = mSource.Read() + pixel * mFloats;
        const double re = value[0], im = mFloats == 2 ? value[1] : 0;
        // Has to look at the source, because missing values have already become 0 in mImage.
        const bool isNumber = std::isfinite(source[0]) && (mFloats == 1 || std::isfinite(source[1]));
        return {re, im, re * re + im * im, !isNumber};
    }
    bool AreEqual(qint64 pixel, qint64 other) const
    {
        // Compares the source too, as different values can become equal when the mean is taken
        // off.
        const float *const values = mSource.Read();
        return std::equal(values + pixel * mFloats, values + (pixel + 1) * mFloats, values + other * mFloats);
    }

    /// All places whose upper edge lies in these rows, but for those that it returns: their
    /// coefficients would mostly consist of rounding errors.
    std::vector<int> Slide(int begin, int end, const TArray &products, double least, float *coefficients) const
    {
        // The columns that any place touches: 8 places of a pattern 3 wide reach over 10.
        const int width = mPattern.width, height = mPattern.height, reach = mColumns + width - 1;
        std::vector<TSums> columns(std::max(reach, 0));
        std::vector<int> equal(columns.size()); // so many pixels, from here upwards
        std::vector<int> doubtful;
        const auto addRow = [&](int y) {
            for (int x = 0; x < reach; ++x) {
                columns[x] += PixelSums(Index(x, y));
                // The counts start at 0, so in the first row of a range the comparison is skipped
                // and the row above, which may not exist, isn't read.
                equal[x] = equal[x] && AreEqual(Index(x, y), Index(x, y - 1)) ? equal[x] + 1 : 1;
            }
        };
        // All rows of the first place but its last, which the loop below adds.
        for (int y = begin; y < begin + height - 1; ++y)
            addRow(y);
        for (int top = begin; top < end; ++top) {
            const int bottom = top + height - 1;
            addRow(bottom);
            TSums sums;
            int flat = 0; // so many columns, from here to the left
            for (int x = 0; x < reach; ++x) {
                sums += columns[x];
                // Counts neighbouring columns that are constant over the height of the pattern and
                // equal to each other. In column 0 the count is still 0, so nothing left of the
                // image is read.
                flat = equal[x] < height ? 0 : flat && AreEqual(Index(x, bottom), Index(x - 1, bottom)) ? flat + 1 : 1;
                const int left = x - width + 1;
                if (left < 0)
                    continue;
                // Constant areas have no correlation when normalising, and otherwise only if they
                // are 0. They keep their 0 without being summed directly, which would take long
                // for a large empty background.
                const bool isEmpty = flat >= width && (mNormalise || PixelSums(Index(x, bottom)).squares == 0);
                const double deviation = Deviation(sums);
                const qint64 place = Index(left + mMiddleX, top + mMiddleY);
                // Three cases: a sufficient deviation gives the coefficient at once, a small one
                // makes the place doubtful, and missing values or an empty area leave 0.
                if (deviation > least && !sums.missing && !isEmpty)
                    coefficients[place] = float(Coefficient(products.Read()[Index(left, top)], sums, deviation));
                else if (!sums.missing && !isEmpty)
                    doubtful.push_back(int(place));
                // The leftmost column leaves the window before the next one enters, as the top row
                // does below.
                sums -= columns[left];
            }
            for (int x = 0; x < reach; ++x)
                columns[x] -= PixelSums(Index(x, top));
        }
        return doubtful;
    }

    float SumAt(int left, int top) const
    {
        const float *const corner = mSource.PixelPtr(left, top);
        // Differences from the corner pixel keep the digits that a large offset would use up:
        // 1000.01 and 1000.02 become 0 and 0.01. When normalising, the choice doesn't matter,
        // since Deviation and Coefficient take off the mean anyway. Otherwise the offset counts
        // and the reference is 0.
        const double reference[] = {mNormalise ? corner[0] : 0, mNormalise && mFloats == 2 ? corner[1] : 0};
        double part[] = {0, 0}, squares = 0, products = 0;
        for (int y = 0; y < mPattern.height; ++y) {
            const float *image = mSource.PixelPtr(left, top + y), *pattern = mPattern.PixelPtr(0, y);
            for (int x = 0; x < mPattern.width; ++x)
                for (int i = 0; i < mFloats; ++i, ++image, ++pattern) {
                    const double value = *image - reference[i];
                    part[i] += value;
                    squares += value * value;
                    products += value * *pattern;
                }
        }
        const TSums sums{part[0], part[1], squares};
        const double deviation = Deviation(sums);
        // Equal pixels leave no deviation to divide by and give 0.
        return deviation > 0 ? float(Coefficient(products, sums, deviation)) : 0;
    }

    /// False when the user has stopped it.
    bool SumDirectly(const std::vector<int> &places, float *coefficients, TProgressReporter &progress) const
    {
        constexpr int kProducts = 1 << 28; // between two looks at the Stop button
        // For a pattern of 64 × 64 pixels a piece has 2^28 / 4096 = 65536 places. A huge pattern
        // still gets one place at a time.
        const int count = int(places.size()), piece = std::max(kProducts / mPattern.count, 1);
        for (int begin = 0; begin < count; begin += piece) {
            if (progress.Report(float(begin) / float(count)))
                return false;
            ParallelRanges(std::min(piece, count - begin), kElementsPerPiece / mPattern.count + 1,
                           [&](qint64 from, qint64 to) {
                               for (qint64 i = begin + from; i < begin + to; ++i) {
                                   const int place = places[size_t(i)], y = place / mImage.width;
                                   // Places are stored as the pixel under the middle of the
                                   // pattern, so the way back to its corner takes off what Slide
                                   // added.
                                   coefficients[place] = SumAt(place % mImage.width - mMiddleX, y - mMiddleY);
                               }
                           });
        }
        return true;
    }

    const TArray mSource; ///< keeps weak contrast that is lost in mImage
    const TArray mImage;
    // Not const, as the constructor may cut it.
    TArray mPattern;
    const bool mNormalise;
    const int mFloats;
    // Computed from mPattern and thus has to be declared after it, since members are initialised
    // in the order of their declaration.
    const double mNorm;
    const int mColumns, mRows, mMiddleX, mMiddleY;
    double mPatternSum[2] = {0, 0};
};

} // namespace

TRef<TImage> FindPattern(const TImage &pattern, const TImage &image, bool normalise)
{
    if (!AreInRealSpace(pattern, image))
        return {};
    TArray ofPattern = pattern.array, ofImage = image.array;
    // Only the real one of the two is converted, in a copy. If they still differ afterwards the
    // conversion has failed, and the search, which uses one number of floats per pixel for both,
    // can't run.
    if (ofPattern.isComplex != ofImage.isComplex)
        (ofPattern.isComplex ? ofImage : ofPattern).ToComplex();
    if (ofPattern.isComplex != ofImage.isComplex)
        return {};

    TPatternSearch search(ofPattern, ofImage, normalise);
    // Must come before Run, which divides by the number of pixels in the pattern.
    if (!search.HasPlaces()) {
        ShowMessage("The template is larger than the image");
        return {};
    }
    if (!search.HasContent()) {
        ShowMessage("The template is the same everywhere: there is nothing to find");
        return {};
    }
    TArray coefficients = search.Run();
    if (!coefficients.count)
        return {};
    auto result = TRef<TImage>::Adopt(new TImage(std::move(coefficients), image.axisAngle));
    result->SetCalibration(image.samplingX, image.samplingY, image);
    result->SetName("Cross Correlation Image");
    return result;
}
