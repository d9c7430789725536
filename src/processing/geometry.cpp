/*
 * Moves the pixels of an image to other places or onto another grid. Steps that need the middle of
 * the picture take it from Picture, fill a new array and hand it to TakePicture, which restores
 * the storage order of a transform. Flips and the transposition work on the stored order itself,
 * and quarter turns are made of these; other angles interpolate between four pixels. Samplings,
 * axis angle and origin belong to the image, not to its array, so they have to be set beside the
 * pixels.
 */
#include "processing/geometry.h"

#include "core/elementwise.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/curves.h"
#include "documents/imagefunctions.h"
#include "processing/checks.h"
#include "processing/filters.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <new>
#include <vector>

namespace {

// Warp also takes the result for the number of floats in a pixel, so it relies on kReal being 1
// and kComplex 2.
int Kind(const TArray &array)
{
    return array.isComplex ? TArray::kComplex : TArray::kReal;
}

/// Where the samples of a periodic axis come from after a shift: between `first`
/// and the next one, `fraction` of the way.
struct TShiftedAxis {
    // A shift of 2.25 on 8 samples gives sample 7 the sources 1 and 2 and a fraction of 0.25. A
    // positive shift thus moves the contents towards smaller indices.
    std::vector<int> first, next;
    float fraction;

    TShiftedAxis(int size, double shift) : first(size), next(size), fraction(float(shift - std::floor(shift)))
    {
        const double whole = std::floor(shift);
        // Reduced to 0 … size − 1 while still a double, since a large shift would not fit an int.
        // Rounding down serves negative shifts: −0.25 on 8 samples starts at 7 with a fraction of
        // 0.75.
        const int start = int(whole - std::floor(whole / size) * size);
        for (int i = 0; i < size; ++i) {
            first[i] = (start + i) % size;
            next[i] = (start + i + 1) % size;
        }
    }
};

/// A neighbour that does not count may be infinite or no number.
float Between(float a, float b, float fraction)
{
    // The sum alone would still multiply b by 0, and 0 · ∞ is no number.
    return fraction == 0 ? a : (1 - fraction) * a + fraction * b;
}

/// A pixel between four others, of which the first two lie above.
void Interpolate(const float *const (&corners)[4], float fx, float fy, int floats, float *pixel)
{
    for (int part = 0; part < floats; ++part)
        pixel[part] = Between(Between(corners[0][part], corners[1][part], fx),
                              Between(corners[2][part], corners[3][part], fx), fy);
}

/// Gives an image another picture, whose pixels measure as much as the former.
void TakePicture(TImage &image, TArray picture)
{
    // The picture comes with its middle in the middle; an array in Fourier order needs the
    // quadrants exchanged. If that fails, the exception leaves before the image has lost its
    // former array.
    if (image.array.fourierOrder) {
        picture.ShiftQuadrants();
        if (!picture.fourierOrder)
            throw std::bad_alloc();
    }
    image.array = std::move(picture);
    image.ValuesChanged();
}

} // namespace

// --- around the edges

void TImage::Shift(float dx, float dy)
{
    if (!std::isfinite(dx) || !std::isfinite(dy) || !array.count)
        return;
    const TShiftedAxis columns(width, dx), rows(height, dy);
    const int floats = isComplex ? 2 : 1;
    const float fx = columns.fraction, fy = rows.fraction;
    TArray shifted = TArray::Unfilled(width, height, Kind(array));
    shifted.fourierOrder = array.fourierOrder;
    const TArray &source = array;
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            const float *const upper = source.PixelPtr(0, rows.first[y]);
            const float *const lower = source.PixelPtr(0, rows.next[y]);
            float *target = shifted.PixelPtr(0, y);
            for (int x = 0; x < width; ++x) {
                const int left = columns.first[x] * floats, right = columns.next[x] * floats;
                for (int part = 0; part < floats; ++part, ++target) {
                    const float above = Between(upper[left + part], upper[right + part], fx);
                    const float below = Between(lower[left + part], lower[right + part], fx);
                    *target = Between(above, below, fy);
                }
            }
        }
    });
    array.AssignValues(shifted);
    ValuesChanged();
}

void TImage::Transpose()
{
    if (!array.count)
        return;
    TArray turned = TArray::Unfilled(height, width, Kind(array));
    turned.fourierOrder = array.fourierOrder;
    TransposePixels(array.Read(), turned.Write(), turned.width, turned.height, isComplex);
    array = std::move(turned);
    // The angle between the axes is the same after their exchange and needs no change.
    std::swap(samplingX, samplingY);
    std::swap(unitX, unitY);
    ValuesChanged();
}

bool TImage::Repeat(int nx, int ny)
{
    if (nx < 1 || ny < 1)
        return false;
    if (nx == 1 && ny == 1)
        return true;
    array.Tile(nx, ny);
    // width and height still hold the former size. As 1 × 1 has returned already, an unchanged
    // size means that nothing was tiled.
    if (array.width == width && array.height == height)
        return false;
    ValuesChanged();
    return true;
}

// --- turns

namespace {

/// Rows or columns, 0 or 1 of so many, that a flip leaves where they are: the zero frequency
/// stays at its place, of which there is none opposite.
int CountFixed(const TImage &image, int size)
{
    // With one fixed element, a row of 8 sends column x to 8 − x: column 4, the middle, stays.
    // With none, 3 and 4 would change places. In a picture 5 wide, reversing the whole row leaves
    // the middle column 2 in place anyway.
    return !image.InRealSpace() || (HasZeroFrequency(image) && size % 2 == 0);
}

/// Reverses every row behind its fixed elements.
template<typename TElement>
void ReverseRows(TArray &array, int fixed)
{
    const int width = array.width;
    auto *const elements = Elements<TElement>(array);
    ParallelRanges(array.height, RowsPerPiece(width), [=](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y)
            std::reverse(elements + y * width + fixed, elements + (y + 1) * width);
    });
}

/// Clockwise in the picture.
struct TTurn {
    explicit TTurn(double degrees)
        : cosine(std::cos(degrees / DegreesPerRadian)), sine(std::sin(degrees / DegreesPerRadian))
    {}
    // Rows count downward, so a turn of 90 degrees takes (1, 0), to the right, to (0, 1), down.
    // Back is the inverse, the same matrix transposed.
    DPoint Forth(const DPoint &way) const { return {way.x * cosine - way.y * sine, way.x * sine + way.y * cosine}; }
    DPoint Back(const DPoint &way) const { return {way.x * cosine + way.y * sine, way.y * cosine - way.x * sine}; }

    double cosine, sine;
};

/// A picture turned about its middle, from pixels of some axes to as many of others as it then takes.
template<int floats>
TArray Turned(const TArray &source, const TTurn &turn, const TAxes &from, const TAxes &to, bool hasZeroFrequency)
{
    const int width = source.width, height = source.height;
    // The turned sides of the picture; their extents add up to the box around it. 100 × 50 square
    // pixels at 30 degrees need 86.6 + 25 = 111.6 columns and 50 + 43.3 = 93.3 rows before
    // rounding.
    const DPoint across = to.Pixels(turn.Forth(from.Way(DPoint(width, 0)))),
                 down = to.Pixels(turn.Forth(from.Way(DPoint(0, height))));
    const auto sizeOf = [](double pixels) { return std::max(RoundToSize(pixels), 1); };
    TArray turned = TArray::Unfilled(sizeOf(std::abs(down.x) + std::abs(across.x)),
                                     sizeOf(std::abs(down.y) + std::abs(across.y)), Kind(source));
    // What a new column and a new row are in the source.
    const DPoint perColumn = from.Pixels(turn.Back(to.Way(DPoint(1, 0)))),
                 perRow = from.Pixels(turn.Back(to.Way(DPoint(0, 1))));
    // The division is one of integers: of 8 columns the middle is 4 with a zero frequency and 3
    // without. Source and result follow the same rule, so their middle pixels fall on each other.
    const auto middle = [hasZeroFrequency](int size) { return (hasZeroFrequency ? size : size - 1) / 2; };
    const double middleX = middle(width), middleY = middle(height);
    const float *const pixels = source.Read();
    const auto at = [=](int x, int y) {
        static const float nothing[floats] = {};
        const bool isInside = x >= 0 && y >= 0 && x < width && y < height;
        return isInside ? pixels + (qint64(y) * width + x) * floats : nothing;
    };
    float *const target = turned.Write();
    ParallelRanges(turned.height, RowsPerPiece(turned.width), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            float *pixel = target + row * turned.width * floats;
            const double dy = double(row) - middle(turned.height), dx = -middle(turned.width);
            const DPoint first = dx * perColumn + dy * perRow + DPoint(middleX, middleY);
            for (int column = 0; column < turned.width; ++column, pixel += floats) {
                // Counted from a pixel before the image, so that cutting rounds downward.
                const double fromX = first.x + column * perColumn.x + 1, fromY = first.y + column * perColumn.y + 1;
                // Places up to one pixel outside still take a part of the edge: at −0.25, x is −1
                // and fx 0.75, so three quarters of column 0 remain. The negated test also catches
                // places that are no numbers, which must not be cut to an int.
                if (!(fromX >= 0 && fromY >= 0 && fromX < width + 1 && fromY < height + 1)) {
                    std::fill_n(pixel, floats, 0.0f);
                    continue;
                }
                const int x = int(fromX) - 1, y = int(fromY) - 1;
                const float fx = float(fromX - 1 - x), fy = float(fromY - 1 - y);
                Interpolate({at(x, y), at(x + 1, y), at(x, y + 1), at(x + 1, y + 1)}, fx, fy, floats, pixel);
            }
        }
    });
    return turned;
}

/// Black and white stay where they are, though empty corners come in. Those of a logarithm
/// end, since the least value decides which one it is.
void KeepContrast(TImage &image)
{
    // Refreshing a copy leaves the buffer of the image alone. This has to run before pixels
    // change, as the range of the former values is what is kept.
    TImage shown(image);
    shown.RefreshDisplayBuffer();
    if (shown.IsLogarithmic())
        image.kept = {};
    else if (shown.dataMin < shown.dataMax) // constant values have none
        image.kept.beforeTurn = {shown.entireImageRange, shown.crossHairRange, shown.ShownQuantity()};
}

} // namespace

void FlipHorizontal(TImage &image)
{
    // Complex elements are reversed as pairs, since reversing floats would exchange real and
    // imaginary parts.
    if (image.isComplex)
        ReverseRows<std::complex<float>>(image.array, CountFixed(image, image.width));
    else
        ReverseRows<float>(image.array, CountFixed(image, image.width));
    // A mirror turns 60 degrees between the axes into 120.
    image.axisAngle = 180 - image.axisAngle;
    image.ValuesChanged();
}

void FlipVertical(TImage &image)
{
    // Row y comes from row (last − y) % height. Of 8 rows with one fixed, last is 8, so row 0
    // comes from itself and row 1 from 7; with none, row 0 comes from 7.
    const int height = image.height, last = height - 1 + CountFixed(image, height);
    if (!MoveRows(image.array.data, height, 0, [=](qint64 y) { return (last - y) % height; }))
        return;
    image.axisAngle = 180 - image.axisAngle;
    image.ValuesChanged();
}

void RotateLeft(TImage &image)
{
    // The transposition takes the top right corner to the bottom left, and the flip from there to
    // the top left. The flip also sets the angle that skewed axes have after the turn.
    image.Transpose();
    FlipVertical(image);
}

void RotateRight(TImage &image)
{
    image.Transpose();
    FlipHorizontal(image);
}

/// Upright axes, whose pixels needn't be square.
static bool MakeUpright(TImage &image)
{
    if (!image.InRealSpace()) {
        ShowMessage("Images need to be real");
        return false;
    }
    // So near to upright, the angle too stays as it is, which tells MakeOrthogonal that nothing
    // was resampled.
    if (std::abs(image.axisAngle - 90) < 0.005f)
        return true;
    // Each row goes where the skewed axis has it.
    const double angle = image.axisAngle / DegreesPerRadian;
    // Columns by which each row is displaced from the one before. At 60 degrees and equal
    // samplings it is −0.5, so row 2 reads one column further left. What leaves a row on one side
    // comes back on the other.
    const double step = -std::cos(angle) * image.samplingY / image.samplingX;
    // Refused before any pixel changes. At 0 or 180 degrees rows would have no distance from each
    // other, and a samplingX of 0 gives no finite step.
    if (!(image.axisAngle > 0 && image.axisAngle < 180) || !std::isfinite(step)) {
        ShowMessage("The axes of the image form no angle");
        return false;
    }
    // Rows are written in place, so their former samples have to come from a copy.
    const TArray skewed = image.array;
    const int floats = image.isComplex ? 2 : 1;
    float *const pixels = image.array.Write();
    ParallelRanges(image.height, RowsPerPiece(image.width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            const TShiftedAxis columns(image.width, double(y) * step);
            const float *const from = skewed.PixelPtr(0, int(y));
            float *pixel = pixels + y * image.width * floats;
            for (int x = 0; x < image.width; ++x) {
                for (int part = 0; part < floats; ++part)
                    *pixel++ = Between(from[columns.first[x] * floats + part], from[columns.next[x] * floats + part],
                                       columns.fraction);
            }
        }
    });
    image.axisAngle = 90;
    // What counts now is the distance between rows at a right angle: 2 at 60 degrees becomes 1.73.
    image.samplingY *= float(std::sin(angle));
    image.ValuesChanged();
    DropFileColors(image);
    return true;
}

bool MakeOrthogonal(TImage &image)
{
    const float before = image.axisAngle;
    if (!MakeUpright(image))
        return false;
    if (image.axisAngle != before)
        EqualizeSampling(image);
    return true;
}

/// The side of square pixels that show what an image has after a turn, in which the finer of its spacings
/// may come to lie along any axis. One pixel becomes at most 16: spectrum images may be 1336 × 67.
static double SideWhenTurned(double x, double y)
{
    // Spacings of 1 and 4 give a side of 1, so 4 new pixels for one. Spacings of 1 and 20 would
    // give 20; the root of 20 / 16 makes the side 1.118 and the number 16.
    constexpr double kMostForOne = 16;
    return std::max(std::min(x, y), std::sqrt(x * y / kMostForOne));
}

void Rotate(TImage &image, float degrees)
{
    const double quarters = std::fmod(degrees, 360) / 90;
    if (!std::isfinite(quarters))
        return ShowMessage("The angle must be a number");
    if (quarters == std::trunc(quarters)) {
        // Quarter turns only rearrange pixels. The remainder above keeps the sign of the angle,
        // and adding 4 makes it an index: −90 degrees give −1 and then 3, the turn to the left;
        // 450 give 1.
        switch ((int(quarters) + 4) % 4) {
        case 1: return RotateRight(image);
        case 2: FlipVertical(image); return FlipHorizontal(image);
        case 3: return RotateLeft(image);
        }
        return;
    }
    TAxes from, to;
    const auto hasSize = [&image] { return image.samplingX > 0 && image.samplingY > 0; };
    if (!image.InRealSpace()) { // a transform stays on the pixels that it has
        // As the same axes serve both sides, only the ratio of the samplings matters; without
        // sizes the pixels count as square.
        from = to = TAxes(1, hasSize() ? double(image.samplingY) / image.samplingX : 1, image.axisAngle);
    } else {
        if (!MakeUpright(image))
            return;
        KeepContrast(image);
        const double x = image.samplingX, y = image.samplingY;
        if (hasSize() && std::abs(x - y) >= 0.001 * x) {
            const double side = SideWhenTurned(x, y);
            // Pixels of this side show nothing above 0.5 / side, which is 0.447 for 1.118. The
            // filter has to run while the image still has its former samplings, in which its
            // frequencies count.
            if (side > std::min(x, y))
                AnnularLowPassFilter(image, float(0.5 / side), 0); // what else would show false spacings
            from = TAxes(x, y, 90);
            to = TAxes(side, side, 90);
            image.samplingX = image.samplingY = float(side);
        }
    }
    const TArray picture = Picture(image.array);
    const auto turned = image.isComplex ? Turned<2> : Turned<1>;
    TakePicture(image, turned(picture, TTurn(degrees), from, to, HasZeroFrequency(image)));
    DropFileColors(image);
}

// --- sizes

void PadWithConstant(TImage &image, int width, int height, int placement, std::complex<float> value)
{
    if (!IsAboveZero("width", width) || !IsAboveZero("height", height))
        return;
    TImage padded(TArray::Unfilled(width, height, Kind(image.array)), 90);
    if (image.isComplex)
        padded.array = value;
    else
        padded.array = value.real();
    // Where the former column 0 and row 0 come to lie; negative when the new size is smaller.
    int left = placement == kAtTopRight || placement == kAtBottomRight ? width - image.width : 0;
    int top = placement == kAtBottomLeft || placement == kAtBottomRight ? height - image.height : 0;
    // Here size / 2 has to fall on size / 2. From 5 to 8 columns, 4 − 2 = 2 brings column 2 to 4;
    // (8 − 5) / 2 = 1 would bring it to 3, beside the new middle.
    if (!image.InRealSpace() || (placement == kCentred && HasZeroFrequency(image))) {
        left = width / 2 - image.width / 2;
        top = height / 2 - image.height / 2;
    } else if (placement == kCentred) {
        left = (width - image.width) / 2;
        top = (height - image.height) / 2;
    }
    padded.Paste(TImage(Picture(image.array), 90), left, top);
    // The former column 0 is now column `left`: 3 columns of 0.5 take 1.5 from the origin.
    if (!image.array.fourierOrder && HasOrigin(image))
        image.xOrigin -= float(left) * image.samplingX; // curves stay where they are
    TakePicture(image, std::move(padded.array));
}

namespace {

/// Adds rows first, then the neighbours in them. A factor that the compiler knows is twice
/// as fast; 0 stands for any n.
template<typename TElement, typename TSum, int kFactor>
void AddNeighbours(const TArray &source, TArray &binned, int n)
{
    const int factor = kFactor > 0 ? kFactor : n, width = source.width, newWidth = binned.width;
    const TElement *const elements = Elements<TElement>(source);
    TElement *const target = Elements<TElement>(binned);
    ParallelRanges(binned.height, RowsPerPiece(qint64(width) * factor), [=](qint64 begin, qint64 end) {
        std::vector<TSum> sumsOfRows(width);
        TSum *const sums = sumsOfRows.data();
        for (qint64 y = begin; y < end; ++y) {
            const TElement *row = elements + y * factor * width;
            std::copy_n(row, width, sums);
            for (int i = 1; i < factor; ++i) {
                row += width;
                for (int x = 0; x < width; ++x)
                    sums[x] += TSum(row[x]);
            }
            TElement *const newRow = target + y * newWidth;
            // What fills no whole bin is left out: 10 columns binned by 3 give 3, and column 9
            // counts nowhere.
            for (int x = 0; x < newWidth; ++x) {
                TSum sum = sums[x * factor];
                for (int i = 1; i < factor; ++i)
                    sum += sums[x * factor + i];
                newRow[x] = TElement(sum);
            }
        }
    });
}

/// Single precision holds the sums of a few 16-bit counts as they are, those of many it doesn't.
template<typename TElement, typename TLargeSum>
void AddNeighbours(const TArray &source, TArray &binned, int n)
{
    // Factors 2 to 4 add in the type of the elements: 16 counts of 65535 make 1048560, far below
    // 2^24, up to which floats hold each whole number. 17 × 17 of them would exceed it, so other
    // factors add in double precision and round once, at the end.
    const auto add = n == 2 ? AddNeighbours<TElement, TElement, 2>
        : n == 3            ? AddNeighbours<TElement, TElement, 3>
        : n == 4            ? AddNeighbours<TElement, TElement, 4>
                            : AddNeighbours<TElement, TLargeSum, 0>;
    add(source, binned, n);
}

} // namespace

void BinImage(TImage &image, int n)
{
    const int width = image.width, height = image.height;
    if (n < 1 || n > width || n > height)
        return ShowMessage(QString::asprintf("An image of %d x %d pixels cannot be binned by %d", width, height, n));
    const TArray source = Picture(image.array);
    TArray binned = TArray::Unfilled(width / n, height / n, Kind(source));
    if (source.isComplex)
        AddNeighbours<std::complex<float>, std::complex<double>>(source, binned, n);
    else
        AddNeighbours<float, double>(source, binned, n);
    if (!image.CountsPixels()) {
        image.samplingX *= float(n);
        image.samplingY *= float(n);
    }
    TakePicture(image, std::move(binned));
    image.ContentChanged(); // sums leave the range that was shown
}

TRef<TImage> Extract(const TImage &image, float x, float y, int width, int height)
{
    const float left = x - width / 2.0f, top = y - height / 2.0f;
    // Interpolation also reads the column and row after the part, so these must exist: 4 columns
    // of an image 8 wide allow x from 2 to 5, where columns 3 … 6 and the neighbour 7 are read.
    if (width < 1 || height < 1 || !(left >= 0 && x + width / 2.0f <= image.width - 1)
        || !(top >= 0 && y + height / 2.0f <= image.height - 1))
        return {};
    const TArray &source = image.array;
    const int floats = source.isComplex ? 2 : 1;
    const auto at = [&](int column, int row) { return source.ShownPtr(column, row); };
    const int firstColumn = int(left), firstRow = int(top);
    const float fx = left - firstColumn, fy = top - firstRow;
    TArray part = TArray::Unfilled(width, height, Kind(source));
    float *pixel = part.Write();
    for (int row = firstRow; row < firstRow + height; ++row) {
        for (int column = firstColumn; column < firstColumn + width; ++column, pixel += floats)
            Interpolate({at(column, row), at(column + 1, row), at(column, row + 1), at(column + 1, row + 1)}, fx, fy,
                        floats, pixel);
    }
    return TRef<TImage>::Adopt(new TImage(std::move(part), image.axisAngle));
}

// --- other places

TRef<TImage> Warp(const TImage &source, const TArray &xMap, const TArray &yMap, int width, int height, int mode)
{
    if (xMap.count < source.array.count || yMap.count < source.array.count) {
        ShowMessage("The maps need a place for each pixel of the image");
        return {};
    }
    // Pixel i goes to the place that element i of both maps names, so all three need the same
    // order.
    const TArray picture = Picture(source.array), columns = Picture(xMap), rows = Picture(yMap);
    TArray warped(width, height, Kind(picture));
    std::vector<int> counts(warped.count);
    const int floats = Kind(picture), floatsOfX = Kind(columns), floatsOfY = Kind(rows);
    const auto strength = [floats](const float *pixel) { return floats == 2 ? std::hypot(pixel[0], pixel[1]) : *pixel; };
    const float *pixel = picture.Read();
    float *const target = warped.Write();
    for (qint64 i = 0; i < picture.count; ++i, pixel += floats) {
        const float x = columns.Read()[i * floatsOfX], y = rows.Read()[i * floatsOfY];
        // Lets through what rounds to a pixel of the result; places that are no numbers fail as
        // well.
        if (!(x > -0.5f && y > -0.5f && x < float(width) - 0.5f && y < float(height) - 0.5f))
            continue;
        const qint64 place = qint64(RoundToInt(y)) * width + RoundToInt(x);
        float *const there = target + place * floats;
        // Several pixels may meet at one place: mode 1 adds them up for the mean, modes 0 and 2
        // keep the strongest, by amplitude if complex. Shared places forbid spreading this loop
        // over threads as it stands.
        if (mode == 1) {
            ++counts[place];
            for (int part = 0; part < floats; ++part)
                there[part] += pixel[part];
        } else if ((mode == 0 || mode == 2) && strength(pixel) > strength(there)) {
            std::copy_n(pixel, floats, there);
        }
    }
    for (qint64 i = 0; i < warped.count; ++i) {
        for (int part = 0; part < floats && counts[i] > 1; ++part)
            target[i * floats + part] /= float(counts[i]);
    }
    return TRef<TImage>::Adopt(new TImage(std::move(warped), 90));
}

// Adds pixels, by amplitude if complex, to the column of their distance from the middle and the
// row of their direction. The sums aren't divided by the number of pixels in them.
TRef<TImage> TImage::ToPolar(int angles, bool halfPlane)
{
    angles = std::max(angles, 1);
    // Of an odd width, the half plane leaves the last column out.
    const int radii = std::max(width / 2, 1), left = halfPlane ? width / 2 : 0, columns = halfPlane ? radii : width;
    // Directions count from −start, with 0 to the right and positive ones down. With 360 rows for
    // the full plane or 180 for half of it, a row is one degree, and a pixel right of the middle
    // goes to row 180 or 90.
    const double start = halfPlane ? HalfPi : Pi, step = 2 * start / angles;
    const TArray &source = array;
    TArray polar(radii, angles, TArray::kReal);
    float *const target = polar.Write();

    // Each thread has rings of its own, so that their pixels add up in the order of the picture.
    ParallelRanges(radii, RowsPerPiece(columns), [&](qint64 begin, qint64 end) {
        for (int row = 0; row < height; ++row) {
            const double y = row - height / 2;
            // Pixels nearer to the middle column than this belong to rings before `begin`. With
            // begin 10 and y 6 it is 8, so the loop jumps from x = −7 to 8.
            const int hole = int(std::sqrt(std::max(double(begin * begin) - y * y, 0.0)));
            // With end 10 and y 6 it is 8, whose radius is 10 and no longer in the range; the test
            // of the radius below drops such pixels.
            const int reach = int(std::sqrt(std::max(double(end * end) - y * y, 0.0)));
            const int last = std::min(reach, width - 1 - width / 2);
            for (int x = std::max(-reach, left - width / 2); x <= last; ++x) {
                if (std::abs(x) < hole) {
                    x = hole - 1;
                    continue;
                }
                const int radius = int(std::sqrt(double(x) * x + y * y));
                const int angle = int((std::atan2(y, double(x)) + start) / step);
                if (radius < begin || radius >= end || angle >= angles)
                    continue;
                const float *const element = source.ShownPtr(width / 2 + x, row);
                target[qint64(angle) * radii + radius] += isComplex ? std::hypot(element[0], element[1]) : element[0];
            }
        }
    });
    return TRef<TImage>::Adopt(new TImage(std::move(polar), 90));
}
