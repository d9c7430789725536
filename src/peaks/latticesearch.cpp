/*
 * Looks for one peak at each point of a lattice in an image. Both searches first list the points
 * that lie in the image, then judge each by its surroundings: one takes the brightest pixel
 * nearby, the other compares a window with a motif. For the motif, its transform, norm and mask
 * are made once and then only read, so that points can be judged in parallel. The peaks are added
 * afterwards in the order of the points and carry their indices.
 */
#include "peaks/latticesearch.h"

#include "core/parallel.h"
#include "core/pictureorder.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "documents/image.h"
#include "peaks/rampfit.h"
#include "processing/geometry.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

// The place is origin + n · U + m · V.
struct TLatticePoint {
    int n, m;
    DPoint at;
};

// Empty when `least` is greater than `most`.
struct TRange {
    double least, most;
};

/// The m for which start + m · step lies within 0 … size.
TRange Within(double start, double step, double size)
{
    // Without a step each m gives the same place, so either all of them fit or none.
    if (step == 0)
        return start >= 0 && start <= size ? TRange{-HUGE_VAL, HUGE_VAL} : TRange{0, -1};
    // A negative step turns the limits round: start 10, step −5 and size 100 give 2 and −18, hence
    // the range −18 … 2.
    const double a = -start / step, b = (size - start) / step;
    return {std::min(a, b), std::max(a, b)};
}

/// All points in the image, its edges included, sorted by n and m.
std::vector<TLatticePoint> PointsIn(const TImage &image, const TLattice &lattice)
{
    const DPoint &U = lattice.U, &V = lattice.V, &origin = lattice.origin;
    const double width = image.width, height = image.height, area = Cross(U, V);
    if (!SpansLattice(U, V) || !std::isfinite(origin.x) || !std::isfinite(origin.y))
        return {};
    TRange n{HUGE_VAL, -HUGE_VAL};
    for (const DPoint &corner : {DPoint(0, 0), DPoint(width, 0), DPoint(0, height), DPoint(width, height)}) {
        // The cross product with V removes the part along V and leaves the index along U. The
        // image is convex, so its corners have the extreme indices. With U = (10, 0), V = (0, 10),
        // origin (5, 5) and 100 x 100 pixels they are −0.5 and 9.5; the loop runs from −1 to 10,
        // and the test of the pixels leaves 0 to 9.
        const double index = Cross(corner - origin, V) / area;
        n = {std::min(n.least, index), std::max(n.most, index)};
    }
    // Keeps the conversions to int in range and the rows of points no more than the pixels.
    // Written as a negation, it also turns away indices that are not a number.
    if (!(std::abs(n.least) < 1e9 && std::abs(n.most) < 1e9 && n.most - n.least <= width * height))
        return {};

    // One more to either side: the last word has the comparison in pixels.
    std::vector<TLatticePoint> points;
    for (int i = int(std::floor(n.least)); i <= int(std::ceil(n.most)); ++i) {
        const DPoint start = origin + i * U;
        const TRange inX = Within(start.x, V.x, width), inY = Within(start.y, V.y, height);
        const double least = std::floor(std::max(inX.least, inY.least)), most = std::ceil(std::min(inX.most, inY.most));
        if (!(std::abs(least) < 1e9 && std::abs(most) < 1e9))
            continue;
        for (int k = int(least); k <= int(most); ++k) {
            const DPoint at = start + k * V;
            if (at.x >= 0 && at.x <= width && at.y >= 0 && at.y <= height)
                points.push_back({i, k, at});
        }
    }
    return points;
}

// `at` may be a pixel beside the point; the indices remain those of the point.
void AddPeak(TPeakList &peaks, const TLatticePoint &point, const DPoint &at, float height)
{
    TPeak peak(0, 0, height);
    peak.x = at.x;
    peak.y = at.y;
    peak.word1 = point.n;
    peak.word2 = point.m;
    peaks.AddPeak(peak);
}

struct TPixel {
    int x, y;
    float value;
};

/// The first brightest pixel of the square around a point; none when the square leaves the
/// image.
std::optional<TPixel> BrightestNear(const TImage &image, const DPoint &at, int halfWidth)
{
    const int left = int(at.x - halfWidth), right = int(at.x + halfWidth);
    const int top = int(at.y - halfWidth), bottom = int(at.y + halfWidth);
    // Conversion to int cuts towards zero, so −0.5 still becomes column 0. The left and top sides
    // are therefore tested before it: a point at 2.5 with a half width of 3 is accepted and begins
    // at column 0, one at 2 is not. A point on the right edge, at x = width, is left out too.
    const bool isCut = at.x - halfWidth <= -1 || at.y - halfWidth <= -1 || right >= image.width || bottom >= image.height;
    if (isCut)
        return {};
    TPixel best{left, top, image.ValueAt(left, top)};
    for (int y = top; y <= bottom; ++y)
        for (int x = left; x <= right; ++x)
            if (const float value = image.ValueAt(x, y); value > best.value)
                best = {x, y, value};
    return best;
}

double MeanOf(const TImage &image)
{
    TArray values = image.array;
    return values.Mean();
}

// --- by motif

/// The centre of mass of the pixels next to one, and the value there.
struct TCentre {
    // Each coordinate is weighted with the values: columns 9, 10 and 11 with 1, 2 and 3 in each
    // row give x = 62 / 6 = 10.33. At a border the square has fewer pixels. A sum of 0 allows no
    // division and gives the middle of the square with a value of 0.
    float x, y, value;

    TCentre(const TArray &values, int column, int row)
    {
        const int left = std::max(column - 1, 0), right = std::min(column + 1, values.width - 1);
        const int top = std::max(row - 1, 0), bottom = std::min(row + 1, values.height - 1);
        double sum = 0, sumX = 0, sumY = 0;
        for (int j = top; j <= bottom; ++j)
            for (int i = left; i <= right; ++i) {
                const double v = values.ValueAt(i, j);
                sum += v;
                sumX += i * v;
                sumY += j * v;
            }
        x = float(sum == 0 ? (left + right) / 2 : sumX / sum);
        y = float(sum == 0 ? (top + bottom) / 2 : sumY / sum);
        // Values of both signs can put it anywhere.
        const bool isInside = x >= 0 && x < values.width && y >= 0 && y < values.height;
        // The place must be known to be inside before it is used as an index.
        value = sum == 0 || !isInside ? 0 : ValueThere(values);
    }

private:
    float ValueThere(const TArray &values) const
    {
        const int column = int(x), row = int(y);
        // Near the border the pixel itself is taken instead of an interpolated value.
        const bool isBetween = column > 0 && column < values.width - 2 && row > 0 && row < values.height - 2;
        return isBetween ? values.InterpolateReal(x, y) : values.ValueAt(column, row);
    }
};

/// Compares windows with a motif, whose transform is made once.
class TMotifSearch {
public:
    TMotifSearch(const TImage &image, const TImage &motif, float leastCoefficient)
        : mImage(image), mMean(MeanOf(image)), mLeast(leastCoefficient), mMask(motif.width, motif.height)
    {
        TArray values = Picture(motif.array);
        values.ToRealPart();
        // The norm is taken before the transform, as Coefficient needs that of the values. The
        // conjugate makes a later product of transforms a correlation.
        mMotifNorm = RemoveMean(values);
        values.FFT();
        values.Conjugate();
        mMotif = std::move(values);

        // The mask is 1 outside a circle around the peak, where only ground is expected. For a
        // motif of 32 x 32 pixels the radius is 12.
        const float half = 0.5f * motif.width, radius = 0.75f * half;
        float *mask = mMask.array.Write();
        for (int row = 0; row < motif.height; ++row)
            for (int column = 0; column < motif.width; ++column) {
                const int dy = int(row - half), dx = int(column - half);
                *mask++ = dx * dx + dy * dy > radius * radius;
            }
    }

    /// The height of the peak at a point, if there is one.
    std::optional<float> HeightAt(const DPoint &at) const
    {
        TRef<TImage> window = WindowAt(at);
        if (!window)
            return {};
        // The brightest pixel tells how far the peak is from the middle of the window. When it is
        // near, less than 4 pixels away for a width of 64, the window is taken again around it if
        // it is off by more than 0.1, and the height is the maximum there. When it is farther
        // away, the first window stays, with the value at the centre of mass as height.
        int column, row;
        window->array.MaxWithPosition(column, row);
        const TCentre centre(window->array, column, row);
        float height = centre.value;
        const float dx = centre.x - mMask.width / 2, dy = centre.y - mMask.height / 2;
        if (dx * dx + dy * dy < 0.25f * mMask.width) {
            if (!(centre.value > mMean))
                return {};
            if (std::abs(dx) > 0.1f || std::abs(dy) > 0.1f)
                window = WindowAt(at + DPoint(dx, dy));
            if (!window)
                return {};
            window->array.ResetStatistics();
            height = window->array.Max();
        }
        // The order matters: the height is taken before the ramp is subtracted, which changes the
        // window, and the array is moved away last, when nothing else needs it.
        const bool isPeak = height > mMean && height > 0 && SubtractRampMasked(*window, mMask)
                            && Coefficient(std::move(window->array)) > mLeast;
        return isPeak ? std::optional(height) : std::nullopt;
    }

private:
    TRef<TImage> WindowAt(const DPoint &at) const
    {
        return Extract(mImage, float(at.x), float(at.y), mMask.width, mMask.height);
    }

    /// Gives the norm of what is left.
    static double RemoveMean(TArray &values)
    {
        values.ResetStatistics();
        values -= float(values.Mean());
        return values.Norm();
    }

    // The greatest value of the correlation over all shifts, divided by both norms, so that
    // brightness alone does not raise it. The shifts are cyclic, as the product of transforms
    // implies. A flat window has no norm and gives 0.
    double Coefficient(TArray window) const
    {
        const double norm = RemoveMean(window) * mMotifNorm;
        if (!(norm > 0))
            return 0;
        window.FFT();
        window *= mMotif;
        window.IFFT(false, true);
        window.ResetStatistics();
        return window.Max() / norm;
    }

    // Held by reference, so the image must outlive the search.
    const TImage &mImage;
    double mMean;
    float mLeast;
    // Its size is also that of the windows.
    TImage mMask;
    TArray mMotif;
    double mMotifNorm;
};

} // namespace

// The area of the cell must be at least one pixel. U = (10, 0) and V = (10, 0.05) give 0.5 and are
// refused, although both are long.
bool SpansLattice(const DPoint &U, const DPoint &V)
{
    const double area = std::abs(Cross(U, V));
    return area >= 1 && std::isfinite(area);
}

std::unique_ptr<TPeakList> FindPeaksAlongLattice(const TImage &image, const TLattice &lattice, int halfWidth)
{
    auto peaks = std::make_unique<TPeakList>();
    const double mean = MeanOf(image);
    // A negative half width counts as 0, which leaves the pixel that the point lies in. The peak
    // is placed on the pixel found and not on the point.
    for (const TLatticePoint &point : PointsIn(image, lattice))
        if (const auto pixel = BrightestNear(image, point.at, std::max(halfWidth, 0)); pixel && pixel->value > mean)
            AddPeak(*peaks, point, DPoint(pixel->x, pixel->y), pixel->value);
    return peaks;
}

std::unique_ptr<TPeakList> FindFittedPeaksAlongLattice(const TImage &image, const TLattice &lattice, const TImage &motif,
                                                       float leastCoefficient)
{
    auto peaks = std::make_unique<TPeakList>();
    if (std::min(motif.width, motif.height) < 4) { // no plane lies in what is left beside the peak
        ShowMessage("A motif to search for has at least 4 x 4 pixels");
        return peaks;
    }
    const TMotifSearch search(image, motif, leastCoefficient);
    const std::vector<TLatticePoint> points = PointsIn(image, lattice);
    // Each task writes only the elements of its own range, so no lock is needed. Adding to the
    // list waits until all are done, which keeps the peaks in the order of the points.
    std::vector<std::optional<float>> heights(points.size());
    ParallelRanges(qint64(points.size()), 16, [&](qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i)
            heights[i] = search.HeightAt(points[i].at);
    });
    for (size_t i = 0; i < points.size(); ++i)
        if (heights[i])
            AddPeak(*peaks, points[i], points[i].at, *heights[i]);
    return peaks;
}
