/*
 * Projects images along directions and spreads projections back over an image. TProjector puts
 * each pixel of a row into the bin under its middle and notes in TBin what spills into the
 * neighbours; TBins collects this and settles it only in AddTo, where the bins also wrap into the
 * target. RadonTransformArray makes many angles and RadonProjectionAtAngle one, while
 * BackProjectArray uses the same geometry the other way round. Other functions sum rows or
 * columns, add a projection as a line through an image, or make a power spectrum.
 */
#include "processing/projections.h"

#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/curves.h"
#include "documents/imagefunctions.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// The pixels whose middle falls into a bin, and what of them belongs to its neighbours.
struct TBin {
    double whole = 0, before = 0, behind = 0;
};

TBin operator+(const TBin &a, const TBin &b)
{
    return {a.whole + b.whole, a.before + b.before, a.behind + b.behind};
}

/// Bins of one projection. They reach as far from the middle as any pixel can fall, so
/// that the loops need not wrap around.
struct TBins {
    int reach = 0;
    std::vector<TBin> sums;

    TBins() = default;
    explicit TBins(const TArray &array) : reach(ReachOf(array.width, array.height)), sums(2 * reach + 1) {}
    // For 100 × 100 pixels this is 70 + 4 = 74, while the middle of the farthest pixel lies at
    // 70.0. The spare bins also keep those at the ends empty, which AddTo leaves out.
    static int ReachOf(int width, int height) { return int(std::hypot(width, height) / 2) + 4; }

    void operator+=(const TBins &other)
    {
        // A default-constructed sum takes over the first part; further parts have to come from
        // arrays of the same size.
        if (sums.empty())
            *this = other;
        else
            std::transform(sums.begin(), sums.end(), other.sums.begin(), sums.begin(), std::plus<>());
    }
    /// Adds bin b to element b of `count` that lie `stride` apart.
    void AddTo(float *target, int count, qint64 stride) const
    {
        for (int i = 1; i + 1 < int(sums.size()); ++i) {
            const TBin &own = sums[i];
            // What the pixels of this bin spill leaves it, and what those of its neighbours spill
            // into it is added, so the total stays the same.
            const double sum = own.whole - own.before - own.behind + sums[i - 1].behind + sums[i + 1].before;
            // Bin reach is the middle and lands on element count/2. With 101 elements and a reach
            // of 74, bin 10 goes to 50 − 64 = −14, which wraps to 87.
            float &element = target[WrappedIndex(count / 2 + i - reach, count) * stride];
            element = float(element + sum);
        }
    }
};

/// Distances from the middle of an image or a projection, at the first of so many samples.
double FirstFromMiddle(int size)
{
    // Counts from the middles of samples: −1.5 for 4 of them, −2 for 5.
    return -0.5 * (size - 1);
}

/// Projects pixels along one direction. The square of a pixel becomes a trapezoid, and each
/// bin below it gets what it covers of that: at most three do.
class TProjector {
public:
    TProjector(const TArray &source, double cosine, double sine, bool asSquares)
        : mSource(source), mCosine(cosine), mSine(sine)
    {
        // For points mReach stays 0, so ShareBeyond gives 0 and each pixel goes whole into one
        // bin.
        if (!asSquares)
            return;
        const double larger = std::max(std::abs(cosine), std::abs(sine)),
                     smaller = std::min(std::abs(cosine), std::abs(sine));
        // A square of side 1 seen at this angle: half the base of its trapezoid, the width of a
        // slope and the height of the top. At 0 degrees that is a box from −0.5 to 0.5 of height
        // 1, at 45 a triangle of height 1.41. The area is 1 at each angle.
        mReach = float((larger + smaller) / 2);
        mSlope = float(smaller);
        mHeight = float(1 / larger);
        // The area under a slope up to a distance s from its foot is s² / (2 · larger · smaller).
        // At right angles there is no slope, and 0 avoids a division by zero.
        mCurve = smaller > 1e-9 ? float(0.5 / larger / smaller) : 0;
    }

    void AddRow(int y, TBins &bins) const
    {
        TBin *const target = bins.sums.data();
        constexpr int kRun = 256;
        int places[kRun];
        float before[kRun], behind[kRun];
        const int floats = mSource.isComplex ? 2 : 1;
        const double start = (FirstFromMiddle(mSource.height) + y) * mCosine
                             - FirstFromMiddle(mSource.width) * mSine + bins.reach + 0.5; // rounds when it is cut
        for (int first = 0; first < mSource.width; first += kRun) {
            const int count = std::min(kRun, mSource.width - first);
            for (int i = 0; i < count; ++i) {
                const double position = start - (first + i) * mSine;
                places[i] = int(position);
                const float inside = float(position - places[i]); // from the edge before it
                // At 0 degrees with inside = 0.25, half a width of 0.5 spills 0.25 into the bin
                // before and nothing into the one behind.
                before[i] = ShareBeyond(inside);
                behind[i] = ShareBeyond(1 - inside);
            }
            const float *const pixels = mSource.PixelPtr(first, y);
            for (int i = 0; i < count; ++i) {
                // Of complex pixels only the real part is projected.
                const double value = pixels[i * floats];
                TBin &bin = target[places[i]];
                bin.whole += value;
                bin.before += before[i] * value;
                bin.behind += behind[i] * value;
            }
        }
    }

private:
    /// Of the trapezoid, beyond a distance from its middle.
    float ShareBeyond(float distance) const
    {
        // The outer part of the width lies under the slope, the rest under the flat top. This
        // holds for distances from 0 on, which never reach the slope on the other side.
        const float width = std::max(mReach - distance, 0.0f), sloping = std::min(width, mSlope);
        return mCurve * sloping * sloping + mHeight * (width - sloping);
    }

    // Just a reference: the source has to outlive the projector.
    const TArray &mSource;
    const double mCosine, mSine;
    float mReach = 0, mSlope = 0, mHeight = 1, mCurve = 0; ///< of the trapezoid; nothing for points
};

TRef<TImage> RowOfSums(const std::vector<double> &sums, double sampling, const TImage &unitOf)
{
    auto row = TRef<TImage>::Adopt(new TImage(int(sums.size()), 1));
    std::copy(sums.begin(), sums.end(), row->array.Write());
    row->SetCalibration(sampling, sampling, unitOf);
    return row;
}

int ProjectionLength(const TImage &image)
{
    // Odd, so that one element is the middle: 100 × 100 gives 141, while 100 × 101 gives 142 and
    // so 143.
    return RoundToInt(std::hypot(image.width, image.height)) / 2 * 2 + 1;
}

} // namespace

TRef<TImage> RadonTransform(const TImage &image, int projections, bool anglesAlongX)
{
    TArray sinogram(projections, ProjectionLength(image), TArray::kReal);
    RadonTransformArray(Picture(image.array), sinogram, true);
    auto result = TRef<TImage>::Adopt(new TImage(std::move(sinogram), 90));
    if (!anglesAlongX)
        result->Transpose();
    result->projectedSide = image.width == image.height ? image.width : 0;
    result->SetName("Radon Transform of " + ShownName(image));
    return result;
}

TRef<TImage> RadonProjection(const TImage &image, double degrees)
{
    if (!IsNumber("angle", degrees))
        return {};
    TArray projection(ProjectionLength(image), TArray::kReal);
    RadonProjectionAtAngle(Picture(image.array), projection, degrees);
    auto result = TRef<TImage>::Adopt(new TImage(std::move(projection), 90));
    result->SetName(QString::asprintf("Radon Transform angle %.2f of ", degrees) + ShownName(image));
    return result;
}

TRef<TImage> InverseRadonTransform(const TImage &sinogram, int size, bool anglesAlongX)
{
    TArray image = BackProjectArray(Picture(sinogram.array), size, size, anglesAlongX);
    return image.count ? TRef<TImage>::Adopt(new TImage(std::move(image), 90)) : TRef<TImage>();
}

void AddProjection(TImage &image, const TImage &projection, double degrees)
{
    if (projection.height != 1 || image.height < 2 || !IsNumber("angle", degrees))
        return;
    image.array.fourierOrder = projection.array.fourierOrder;
    if (projection.isComplex && !image.isComplex)
        image.array.ToComplex();
    // Without the rounding of these two at right angles.
    const double cosine = degrees == 90 ? 0 : std::cos(degrees / DegreesPerRadian);
    const double sine = degrees == 0 ? 0 : std::sin(degrees / DegreesPerRadian);
    const QRect shown(0, 0, image.width, image.height);
    const QPoint middle(image.width / 2, image.height / 2);
    for (int i = 0; i < projection.width; ++i) {
        const int distance = i - projection.width / 2;
        const QPoint place = middle + QPoint(RoundToInt(distance * cosine), RoundToInt(distance * sine));
        if (!shown.contains(place))
            continue;
        float *const element = image.array.ShownPtr(place.x(), place.y());
        // Adds, since neighbours can share a pixel: at 45 degrees the distances 1 and 2 both round
        // to (1, 1).
        element[0] += projection.ValueAt(i, 0);
        if (image.array.isComplex)
            element[1] += projection.ImagAt(i, 0);
    }
    image.ValuesChanged();
}

TRef<TImage> SumsOfRows(const TImage &image)
{
    const TArray picture = Picture(image.array);
    std::vector<double> sums(image.height);
    // Each row has a sum of its own, so the threads don't meet.
    ParallelRanges(image.height, RowsPerPiece(image.width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y)
            for (int x = 0; x < image.width; ++x)
                sums[y] += picture.ValueAt(x, y);
    });
    return RowOfSums(sums, image.samplingY, image);
}

TRef<TImage> SumsOfColumns(const TImage &image)
{
    const TArray picture = Picture(image.array);
    std::vector<double> sums(image.width);
    // Stays on one thread, because each row adds to the same sums.
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            sums[x] += picture.ValueAt(x, y);
    return RowOfSums(sums, image.samplingX, image);
}

void RadonProjectionAtAngle(const TArray &source, TArray &projection, double degrees)
{
    if (!projection.count || !std::isfinite(degrees))
        return;
    const TProjector projector(source, std::cos(degrees / DegreesPerRadian), std::sin(degrees / DegreesPerRadian),
                               true);
    const auto project = [&](qint64 begin, qint64 end) {
        // Each piece of rows gets bins of its own, as pixels of different rows fall into the same
        // ones; the pieces are joined afterwards.
        TBins bins(source);
        for (int y = int(begin); y < end; ++y)
            projector.AddRow(y, bins);
        return bins;
    };
    const qint64 rowsPerPiece = kElementsPerPiece / 16 / std::max(source.width, 1) + 1;
    GatherParts<TBins>(source.height, rowsPerPiece, project).AddTo(projection.Write(), projection.count, 1);
}

void RadonTransformArray(const TArray &source, TArray &output, bool asSquares)
{
    if (!output.count)
        return;
    float *const target = output.Write();
    // Each angle writes just its own column of the output, so nothing has to be joined here. Half
    // a turn is enough, since the other half gives the same projections mirrored.
    ParallelRanges(output.width, 1, [&](qint64 begin, qint64 end) {
        for (qint64 k = begin; k < end; ++k) {
            const double angle = k * Pi / output.width;
            const TProjector projector(source, std::cos(angle), std::sin(angle), asSquares);
            TBins bins(source);
            for (int y = 0; y < source.height; ++y)
                projector.AddRow(y, bins);
            bins.AddTo(target + k, output.height, output.width);
        }
    });
}

// Each pixel becomes the sum of the bins that it falls into, one for each angle, without a filter,
// interpolation or division by the number of angles. The angles are k · π / angles, as in
// RadonTransformArray.
TArray BackProjectArray(const TArray &sinogram, int width, int height, bool anglesAlongX)
{
    const int angles = anglesAlongX ? sinogram.width : sinogram.height;
    const int bins = anglesAlongX ? sinogram.height : sinogram.width;
    if (!sinogram.count || width < 1 || height < 1) {
        ShowMessage("There are no projections to make an image of");
        return {};
    }
    // Each projection as far as the image reaches, so that the loops need not wrap.
    const int reach = TBins::ReachOf(width, height), length = 2 * reach + 1;
    // A copy in which the bins of one angle lie side by side, already wrapped, whichever way the
    // sinogram lies.
    std::vector<float> lines(qint64(angles) * length);
    std::vector<double> cosines(angles), sines(angles);
    for (int k = 0; k < angles; ++k) {
        cosines[k] = std::cos(k * Pi / angles);
        sines[k] = std::sin(k * Pi / angles);
        for (int i = 0; i < length; ++i) {
            const int bin = WrappedIndex(bins / 2 + i - reach, bins);
            lines[qint64(k) * length + i] = sinogram.ValueAt(anglesAlongX ? k : bin, anglesAlongX ? bin : k);
        }
    }

    TArray image(width, height, TArray::kReal);
    float *const target = image.Write();
    const double left = FirstFromMiddle(width), top = FirstFromMiddle(height);
    // The middle of an even number of bins lies half a bin before bin bins/2.
    const double middle = reach + (bins % 2 ? 0.5 : 0.0);
    ParallelRanges(height, 1, [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = target + y * width;
            for (int k = 0; k < angles; ++k) {
                const float *const line = lines.data() + qint64(k) * length;
                // The same distance as in AddRow, so that a pixel takes its value from the bin
                // under its middle.
                const double start = middle + (top + y) * cosines[k] - left * sines[k], sine = sines[k];
                for (int x = 0; x < width; ++x)
                    row[x] += line[int(start - x * sine)];
            }
        }
    });
    return image;
}

void TImage::MakePowerSpectrum()
{
    array.FFT();
    if (!array.isComplex)
        return;
    array.ToIntensity(true);
    logScale = true;
    // The axes of the reciprocal cell enclose the supplementary angle: 60 degrees become 120.
    axisAngle = 180 - axisAngle;
    ContentChanged();
    ToggleReciprocalUnits();
    CountFromMiddle(*this);
}
