/*
 * Reads a 2D array between its elements, changes its size, and maps it to and from polar
 * coordinates. The point readers share one bilinear interpolation and differ in whether they count
 * from the stored start or from the centre. Resample works out the samples of both axes once and
 * then blends rows in parallel; Tile copies whole rows. The four coordinate maps move the pixels
 * of a real array to new places, but for a complex array they convert the value of each element
 * and leave it where it is.
 */
#include "core/array.h"

#include "core/pictureorder.h"
#include "core/pixelloops.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

namespace {

/// Element (x, y) as stored, or counted from the centre.
std::complex<float> ElementAt(const TArray &array, int x, int y, bool centred)
{
    // With a width of 6, x = 3 reads the element stored first, and x = 0 wraps round from -3 to
    // column 3.
    const float *const element = centred ? array.ElementPtrWrapped(x - array.width / 2, y - array.height / 2)
                                         : array.PixelPtr(x, y);
    return {element[0], array.isComplex ? element[1] : 0};
}

std::complex<float> Interpolated(const TArray &array, float x, float y, bool centred)
{
    // Written as a negated test so that NaN, which fails every comparison, also gives 0. An empty
    // array fails it as well, since its upper limit is -1.
    if (!(x >= 0 && y >= 0 && x <= array.width - 1 && y <= array.height - 1))
        return 0;
    float wholeY = y;
    if (SnapToInteger(x) && SnapToInteger(wholeY))
        return ElementAt(array, int(x), int(wholeY), centred);

    const int left = int(x), top = int(y);
    const double dx = x - left, dy = y - top;
    // Neighbours without weight may lie outside.
    const auto rowAt = [&](int row) {
        // At x = 2.25 and y = 4.5, columns 2 and 3 have weights 0.75 and 0.25, and rows 4 and 5
        // have one half each. On the last column dx is 0, so column left + 1 is not read.
        const std::complex<double> first = ElementAt(array, left, row, centred);
        const std::complex<double> second = dx == 0 ? first : ElementAt(array, left + 1, row, centred);
        return (1 - dx) * first + dx * second;
    };
    return std::complex<float>(dy == 0 ? rowAt(top) : (1 - dy) * rowAt(top) + dy * rowAt(top + 1));
}

} // namespace

float TArray::InterpolateReal(float x, float y) const
{
    // Takes the elements as stored, even in transform order, while ModulusAt follows the order.
    return Interpolated(*this, x, y, false).real();
}

float TArray::InterpolateImaginary(float x, float y) const
{
    return isComplex ? Interpolated(*this, x, y, false).imag() : 0;
}

float TArray::ModulusAt(float x, float y) const
{
    // The complex value is interpolated before the modulus is taken, so halfway between 1 and -1
    // the result is 0 and not 1. Real data keep their sign.
    const std::complex<float> value = Interpolated(*this, x, y, fourierOrder == 1);
    return isComplex ? std::abs(value) : value.real();
}

float TArray::PhaseAt(float x, float y) const
{
    return isComplex ? std::arg(Interpolated(*this, x, y, fourierOrder == 1)) : 0;
}

float TArray::ModulusAtCentred(int x, int y) const
{
    // Complex data are read from the centre whatever their order; real data just in transform
    // order. There is no range test or interpolation here.
    const std::complex<float> value = ElementAt(*this, x, y, isComplex || fourierOrder == 1);
    return isComplex ? std::abs(value) : value.real();
}

float TArray::PhaseAtCentred(int x, int y) const
{
    return isComplex ? std::arg(ElementAt(*this, x, y, true)) : 0;
}

// --- other sizes

namespace {

/// The two samples along an axis that each new one lies between, and the share of the second.
struct TSampledAxis {
    TSampledAxis(int newSize, double step, int size)
        : first(newSize), next(newSize), share(newSize)
    {
        // The test of size keeps the remainder below from dividing by zero; an empty axis leaves
        // the vectors at 0.
        for (int i = 0; i < newSize && size > 0; ++i) {
            first[i] = std::min(int(step * i), size - 1);
            // Beyond the last sample the first one follows. From 4 to 6 samples the step is 2/3:
            // new sample 4 lies at 2.67, between 2 and 3 with share 0.67, and sample 5 at 3.33,
            // between 3 and 0 with share 0.33.
            next[i] = (first[i] + 1) % size;
            share[i] = float(step * i - first[i]);
        }
    }

    std::vector<int> first, next;
    std::vector<float> share;
};

template<typename TElement>
void ResampleRow(const float *upperRow, const float *lowerRow, float dy, const TSampledAxis &columns, float *row)
{
    const TElement *const upper = reinterpret_cast<const TElement *>(upperRow);
    const TElement *const lower = reinterpret_cast<const TElement *>(lowerRow);
    // The compiler is told that the target overlaps neither source row, so it may work on several
    // elements at once. Resample keeps this by writing into a new block.
    TElement *__restrict const target = reinterpret_cast<TElement *>(row);
    const int width = int(columns.first.size());
    const int *const first = columns.first.data(), *const next = columns.next.data();
    const float *const share = columns.share.data();
    for (int x = 0; x < width; ++x) {
        const int here = first[x], beside = next[x];
        const float dx = share[x];
        // Blends along x in both rows first, then between the rows by dy. A share of 0 gives the
        // first sample, a share of 1 the second.
        const TElement above = dx * upper[beside] + (1 - dx) * upper[here];
        const TElement below = dx * lower[beside] + (1 - dx) * lower[here];
        target[x] = below * dy + above * (1 - dy);
    }
}

} // namespace

bool TArray::Resize(int newWidth, int newHeight)
{
    // The step is the old size over the new one: from 100 to 50 columns it is 2, so every second
    // column is taken, without averaging those between.
    return (newWidth == width && newHeight == height)
        || Resample(newWidth, newHeight, double(width) / newWidth, double(height) / newHeight);
}

bool TArray::Resample(int newWidth, int newHeight, double stepX, double stepY)
{
    TArray resized;
    try {
        resized = Unfilled(newWidth, newHeight, isComplex ? kComplex : kReal);
    } catch (const std::bad_alloc &) {
        // Nothing has been changed yet, so the array keeps its size and values.
        return false;
    }
    // The block comes without values and the loop below has no rows to fill for an empty source,
    // so it is cleared here.
    if (count == 0)
        resized.data.Clear();
    // The array goes on at its start beyond the last row and column.
    const TSampledAxis columns(newWidth, stepX, width), rows(newHeight, stepY, height);
    const qint64 rowFloats = FloatIndex(width, 0);
    const float *const source = Read();
    float *const target = resized.Write();
    // The element type is chosen once for the whole array, not tested at each element.
    const auto resample = isComplex ? ResampleRow<std::complex<float>> : ResampleRow<float>;
    ParallelRanges(count == 0 ? 0 : newHeight, RowsPerPiece(newWidth), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y)
            resample(source + rows.first[y] * rowFloats, source + rows.next[y] * rowFloats, rows.share[y], columns,
                     target + resized.FloatIndex(0, int(y)));
    });
    // Comes after the loop, as source points into the block that is replaced here. The kind and
    // the order of the elements stay as they were.
    data = std::move(resized.data);
    width = newWidth;
    height = newHeight;
    count = resized.count;
    return true;
}

void TArray::Tile(int nx, int ny)
{
    if (nx < 1 || ny < 1 || (nx == 1 && ny == 1))
        return;
    // In 64 bits, as the int products could overflow before they are tested.
    const qint64 newWidth = qint64(width) * nx, newHeight = qint64(height) * ny;
    TPixelBlock tiles;
    // The sides are tested first, which keeps their product within 64 bits. The product has its
    // own test because count is an int: 50000 x 50000 has sides that fit, but 2.5 billion elements
    // do not.
    if (newWidth > std::numeric_limits<int>::max() || newHeight > std::numeric_limits<int>::max()
        || newWidth * newHeight > std::numeric_limits<int>::max()) {
        ReportAllocFailure(false, double(FloatCount()) * nx * ny);
        return;
    }
    const qint64 rowFloats = FloatIndex(width, 0), newFloats = FloatCount() * nx * ny;
    if (!AllocateFloats(tiles, newFloats))
        return;
    const float *const source = Read();
    float *const target = tiles.Write();
    ParallelRanges(newHeight, RowsPerPiece(newWidth), [=, this](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            for (int tile = 0; tile < nx; ++tile)
                std::memcpy(target + (y * nx + tile) * rowFloats, source + y % height * rowFloats,
                            std::size_t(rowFloats) * sizeof(float));
        }
    });
    data = std::move(tiles);
    width = int(newWidth);
    height = int(newHeight);
    count = int(newWidth * newHeight);
}

// --- coordinate maps
//
// Every pixel of a real array moves to another place, in row order: where two meet,
// the later one stays, or both are added. What lands outside is dropped.

namespace {

struct TPlace {
    double x, y;
};

enum TMeeting { kLaterStays, kAdded };

template<typename TMap>
void MovePixels(TArray &array, TMeeting meeting, TMap map)
{
    const TPictureOrder order(array);
    const int width = array.width, height = array.height;
    RearrangeFloats(array.data, [&](const float *source, float *target) {
        // Places where no pixel lands stay 0, and kAdded needs a 0 to start from.
        std::fill_n(target, array.count, 0.0f);
        // The places of a band of rows are worked out on all cores, then it moves in order.
        const int band = int(16 * kElementsPerPiece / std::max(width, 1)) + 1;
        std::vector<qint64> places(std::size_t(std::min(band, height)) * width);
        for (int top = 0; top < height; top += band) {
            const int rows = std::min(band, height - top);
            // Map is called from several threads at once, so it must not change anything shared.
            ForEachElement(qint64(rows) * width, [&, top](qint64 i) {
                const TPlace place = map(int(i % width), top + int(i / width));
                const int x = RoundToInt(place.x), y = RoundToInt(place.y);
                const bool inside = x >= 0 && x < width && y >= 0 && y < height;
                // Marks a pixel that lands outside, which the loop below drops.
                places[i] = inside ? qint64(y) * width + x : -1;
            });
            // Kept in one thread, as the result depends on the order when two pixels meet, and two
            // threads could write the same target.
            for (qint64 i = 0; i < qint64(rows) * width; ++i) {
                const float value = source[qint64(top) * width + i];
                if (places[i] >= 0)
                    target[places[i]] = meeting == kAdded ? target[places[i]] + value : value;
            }
        }
    });
}

/// The place of a radius and an angle on axes of so many steps.
TPlace OnPolarAxes(double column, double x, double y, int width, int height)
{
    // Columns that round to width pass this test and go to the last column below; larger ones get
    // a place outside, so the pixel is dropped.
    if (RoundToInt(column) > width)
        return {-1, -1};
    double angle = std::atan2(y, x);
    // The arc tangent runs from -pi to pi and the rows from 0 to a full turn. With 360 rows,
    // straight towards negative y is -pi/2, which becomes 3/2 pi and row 270.
    if (angle < 0)
        angle += TwoPi;
    const double row = angle / (TwoPi / height);
    // Just the first step beyond the end counts as the last one.
    return {RoundToInt(column) == width ? width - 1 : column, RoundToInt(row) == height ? height - 1 : row};
}

TPlace OnRectangularAxes(double radius, int row, int width, int height)
{
    const double angle = TwoPi / height * row;
    // The way back from OnPolarAxes: with 360 rows, row 90 at radius 10 lies 10 pixels from the
    // centre along y.
    return {std::cos(angle) * radius + width / 2, std::sin(angle) * radius + height / 2};
}

/// Width of one column of a log-polar map, in the logarithm of the radius.
double LogStep(int width, int height)
{
    // For 512 x 512 this is log(512) / 512, so radius 1 falls on column 0 and radius 512 on column
    // 512. LogPolar and LogRect must use the same step to match.
    return std::log(double(height > 0.5 * width ? width : height)) / width;
}

/// Width of one column of a polar map, in pixels.
double RadiusStep(int width, int height)
{
    // The shorter half side fills the whole width: for 400 x 300 the step is 150 / 400 = 0.375, so
    // radius 150 falls on column 400, counted as 399, and radius 160 is dropped.
    return double(std::min(width / 2, height / 2)) / width;
}

template<typename TChange>
void ChangePairs(TArray &array, TChange change)
{
    RewriteFloats(array.data, array.FloatCount(), [&](const float *source, float *target) {
        // Reads each element as a pair of floats, so the array has to be complex.
        ForEachElement(array.count, [from = reinterpret_cast<const std::complex<float> *>(source),
                                     to = reinterpret_cast<std::complex<float> *>(target), change](qint64 i) {
            to[i] = change(from[i]);
        });
    });
}

} // namespace

void TArray::LogPolar()
{
    if (isComplex) {
        ChangePairs(*this, [](auto z) {
            // The logarithm of the modulus goes into the real part and the phase into the
            // imaginary part.
            return std::complex<float>(std::log(std::abs(z)), PhaseOf(z.real(), z.imag()));
        });
        return;
    }
    const int w = width, h = height;
    MovePixels(*this, kLaterStays, [w, h, step = LogStep(w, h)](int column, int row) {
        const double x = column - w / 2, y = row - h / 2, radius = std::hypot(x, y);
        // The centre pixel is put on column 0, as the logarithm of 0 is minus infinity.
        return OnPolarAxes(radius == 0 ? 0 : std::log(radius) / step, x, y, w, h);
    });
}

void TArray::LogRect()
{
    if (isComplex) {
        // This is the complex exponential, the reverse of LogPolar. The modulus cannot be negative
        // here, as std::polar requires.
        ChangePairs(*this, [](auto z) { return std::polar(std::exp(z.real()), z.imag()); });
        return;
    }
    const int w = width, h = height;
    MovePixels(*this, kLaterStays, [w, h, step = LogStep(w, h)](int column, int row) {
        return OnRectangularAxes(std::exp(step * column), row, w, h);
    });
}

void TArray::Polar()
{
    if (isComplex) {
        ChangePairs(*this,
                    [](auto z) { return std::complex<float>(std::abs(z), PhaseOf(z.real(), z.imag())); });
        return;
    }
    const int w = width, h = height;
    // Near the centre several pixels can share a place, and their values are added up; the other
    // three maps keep the later one.
    MovePixels(*this, kAdded, [w, h, step = RadiusStep(w, h)](int column, int row) {
        const double x = column - w / 2, y = row - h / 2;
        return OnPolarAxes(std::hypot(x, y) / step, x, y, w, h);
    });
}

void TArray::Rect()
{
    if (isComplex) {
        ChangePairs(*this, [](auto z) {
            // Multiplied out instead of using std::polar, whose result is undefined for a negative
            // modulus, while the real part here may have either sign.
            return z.real() * std::complex<float>(std::cos(z.imag()), std::sin(z.imag()));
        });
        return;
    }
    const int w = width, h = height;
    // Each source pixel lands on one place at most, so where the rays spread apart gaps of 0 can
    // remain between them.
    MovePixels(*this, kLaterStays, [w, h, step = RadiusStep(w, h)](int column, int row) {
        return OnRectangularAxes(step * column, row, w, h);
    });
}
