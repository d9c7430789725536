/*
 * Averages what an image shows around many peaks, either in upright boxes or in unit cells of a
 * lattice. A patch describes the samples to read at a peak; patches that leave the image are
 * dropped, and the others are averaged sample by sample. The average of boxes is already the
 * picture. An averaged cell is periodic and is drawn again, as one cell stretched to a wanted size
 * or as a block of repeated cells. Deviations take the same way as the averages, and the count
 * tells how many peaks were used.
 */
#include "processing/motif.h"

#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// The result also serves as the number of floats per element, in strides and copies below.
int Kind(const TArray &array)
{
    return array.isComplex ? TArray::kComplex : TArray::kReal;
}

/// One part of the value between four elements. There is one further right and down.
double ValueBetween(const TArray &array, double x, double y, int part)
{
    // The cast cuts towards 0, so x and y must not be negative. The next column and row are read
    // even where dx or dy is 0, so they must exist. For x = 2.25 column 2 counts 0.75 and column 3
    // counts 0.25.
    const int column = int(x), row = int(y), floats = Kind(array);
    const double dx = x - column, dy = y - row;
    const float *const upper = array.PixelPtr(column, row) + part;
    const float *const lower = array.PixelPtr(column, row + 1) + part;
    return (1 - dy) * ((1 - dx) * upper[0] + dx * upper[floats]) + dy * ((1 - dx) * lower[0] + dx * lower[floats]);
}

/// What is read at each peak: samples in a parallelogram.
struct TPatch {
    int columns, rows;
    DPoint corner;       ///< from the peak
    DPoint across, down; ///< its sides
    int margin;          ///< kept free at the right and lower border of the image

    bool FitsInto(const TImage &image, const DPoint &first) const
    {
        // A parallelogram lies inside a rectangle if its four corners do, so no sample needs a
        // check of its own.
        const DPoint corners[] = {first, first + across, first + down, first + across + down};
        return std::all_of(std::begin(corners), std::end(corners), [&](const DPoint &point) {
            return point.x >= 0 && point.y >= 0 && point.x < image.width - margin && point.y < image.height - margin;
        });
    }
};

TPatch BoxOf(const TMotif &motif)
{
    const int width = motif.widthTemplate, height = motif.heightTemplate;
    // The halves are whole numbers, so a peak on a pixel reads pixels without blurring them: a
    // width of 5 covers -2 to 2, a width of 4 covers -2 to 1. No margin is needed, because the
    // last sample lies a full pixel before the far side and its right neighbour is still in the
    // image.
    return {width, height, DPoint(-(width / 2), -(height / 2)), DPoint(width, 0), DPoint(0, height), 0};
}

TPatch CellOf(const DPoint &u, const DPoint &v)
{
    // The peak is in the middle of the cell. Rounding up makes steps of at most one pixel: a side
    // of 10.5 gets 11 samples 0.95 apart. The last one can then be less than a pixel from the far
    // side, hence the margin of 1 for its neighbour.
    return {int(std::ceil(Length(u))), int(std::ceil(Length(v))), -0.5 * (u + v), u, v, 1};
}

struct TPatchAverage {
    TArray average, deviation;
    int count = 0;
};

TPatchAverage AverageOf(const TImage &image, const TPeakArray &peaks, const TPatch &patch)
{
    std::vector<DPoint> corners;
    for (int i = 0; i < peaks.count; ++i) {
        const DPoint corner = DPoint(peaks.x[i], peaks.y[i]) + patch.corner;
        if (patch.FitsInto(image, corner))
            corners.push_back(corner);
    }
    // The arrays have their full size even if no patch fits; the count of 0 tells.
    TPatchAverage result{TArray(patch.columns, patch.rows, Kind(image.array)),
                         TArray(patch.columns, patch.rows, TArray::kReal), int(corners.size())};
    if (corners.empty())
        return result;

    const int floats = Kind(image.array);
    // The step is a side divided by its samples, so the far side itself isn't sampled. In a cell
    // it would repeat the first samples.
    const DPoint right = 1.0 / patch.columns * patch.across, down = 1.0 / patch.rows * patch.down;
    float *const averages = result.average.Write(), *const deviations = result.deviation.Write();
    // The work for a row grows with the number of peaks, so that goes into the size of the pieces.
    ParallelRanges(patch.rows, RowsPerPiece(qint64(patch.columns) * result.count), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * patch.columns; i < end * patch.columns; ++i) {
            const DPoint place = double(i % patch.columns) * right + double(i / patch.columns) * down;
            double squares = 0; // of the differences from the mean of those before
            for (int part = 0; part < floats; ++part) {
                double mean = 0;
                int count = 0;
                for (const DPoint &corner : corners) {
                    const double value = ValueBetween(image.array, corner.x + place.x, corner.y + place.y, part);
                    // A running mean needs no second pass over the peaks. Values 2, 4, 6 give
                    // means 2, 3, 4 and squares 0, 2, 8; the deviation is then the root of 8 / 2,
                    // which is 2.
                    const double difference = value - mean;
                    mean += difference / ++count;
                    squares += difference * (value - mean);
                }
                averages[i * floats + part] = float(mean);
            }
            // Both parts of complex values went into the same sum, so the deviation is one real
            // number. A single patch gives 0 instead of a division by 0.
            deviations[i] = float(std::sqrt(squares / std::max(result.count - 1, 1)));
        }
    });
    return result;
}

/// A cell goes on behind its last samples with its first ones.
TArray WithFirstAgain(const TArray &cell)
{
    // The extra column and row give ValueBetween its right and lower neighbours at the end of the
    // cell, so repeated cells join without a seam.
    TArray longer = TArray::Unfilled(cell.width + 1, cell.height + 1, Kind(cell));
    for (int y = 0; y <= cell.height; ++y)
        for (int x = 0; x <= cell.width; ++x)
            std::copy_n(cell.ElementPtrWrapped(x, y), Kind(cell), longer.PixelPtr(x, y));
    return longer;
}

/// Where the pixels of an image of cells lie in a cell, whose sides are 1.
struct TCellImage {
    QString name; ///< after the kind of its values
    int width, height;
    float axisAngle;
    // Position of the first pixel and the steps to the next column and row, in fractions of the
    // cell. Whole parts are dropped when drawing, so 1.25 reads the same place as 0.25.
    DPoint first, right, down;
    DPoint sampling; ///< in those of the source

    TRef<TImage> Draw(const TArray &cell) const
    {
        const TArray source = WithFirstAgain(cell);
        // A fraction of -1e-20 less its floor rounds to exactly 1, which would lead to the element
        // after the last.
        const auto inside = [](double fraction, int size) { // rounding must not lead behind the end
            return std::min((fraction - std::floor(fraction)) * size, std::nextafter(double(size), 0.0));
        };
        TArray pixels = TArray::Unfilled(width, height, Kind(cell));
        float *const target = pixels.Write();
        const int floats = Kind(cell);
        ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
            for (qint64 i = begin * width; i < end * width; ++i) {
                const DPoint place = first + double(i % width) * right + double(i / width) * down;
                for (int part = 0; part < floats; ++part)
                    target[i * floats + part] = float(
                        ValueBetween(source, inside(place.x, cell.width), inside(place.y, cell.height), part));
            }
        });
        return TRef<TImage>::Adopt(new TImage(std::move(pixels), axisAngle));
    }
};

TCellImage ResampledCell(const TImage &source, const TMotif &motif, const DPoint &vectorU, const DPoint &vectorV)
{
    const DPoint u = InUnits(source, vectorU), v = InUnits(source, vectorV);
    // Rounding can push the quotient just past 1, where acos gives NaN.
    const double cosine = std::clamp(Dot(u, v) / (Length(u) * Length(v)), -1.0, 1.0);
    // The picture starts at the corner of the cell, so the peak is in its middle. The sampling is
    // a factor on that of the source: a side of 12 units over 48 pixels is 0.25 per pixel, or a
    // factor of 0.5 for a source with 0.5.
    return {"Resampled %1 Unit Cell",
            motif.widthMotif,
            motif.heightMotif,
            float(std::acos(cosine) * DegreesPerRadian),
            {},
            {1.0 / motif.widthMotif, 0},
            {0, 1.0 / motif.heightMotif},
            {Length(u) / motif.widthMotif / source.samplingX, Length(v) / motif.heightMotif / source.samplingY}};
}

/// One axis of the rectangle around a block of cells, whose sides are u and v.
struct TBlockAxis {
    double start; ///< of the first corner of the block
    int size;

    TBlockAxis(double u, double v)
    {
        // The four corners of the block along this axis, with its middle near 0. For u = 30 and v
        // = -10 they are -10, 20, 10 and -20, so the start is 10 and the size 40.
        const double first = std::trunc(-(u + v) / 2), second = std::trunc(first + u);
        const auto [least, most] = std::minmax({first, second, second + v, second + v - u});
        start = first - least;
        size = int(std::clamp(most - least + 0.5, 1.0, 2e9)); // the largest have no memory
    }
};

TCellImage BlockOfCells(const TImage &source, const TMotif &motif, const DPoint &u, const DPoint &v)
{
    const int across = motif.widthImage, down = motif.heightImage;
    const TBlockAxis x(across * u.x, down * v.x), y(across * u.y, down * v.y);
    // Solves way = a * u + b * v for a and b, which needs vectors that aren't parallel; HasCells
    // has made sure of that. For u = (10, 0) and v = (0, 5) a step of one pixel to the right is
    // (0.1, 0).
    const auto inCells = [&](const DPoint &way) { return 1 / Cross(u, v) * DPoint(Cross(way, v), Cross(u, way)); };
    // Each arg fills the lowest marker left, so %3 stays open for the kind of values that the
    // caller puts in.
    return {QString("%1 by %2 %3 Unit Cells").arg(across).arg(down),
            x.size,
            y.size,
            source.axisAngle,
            inCells({-x.start, -y.start}),
            inCells({1, 0}),
            inCells({0, 1}),
            {1, 1}};
}

void Describe(TImage &result, const QString &name, const TImage &source, const DPoint &sampling = {1, 1})
{
    result.SetCalibration(source.samplingX * sampling.x, source.samplingY * sampling.y, source);
    result.SetName(name);
}

TMotifAverage AverageBoxes(const TImage &image, const TPeakArray &peaks, const TMotif &motif)
{
    if (!IsAboveZero("width of the template", motif.widthTemplate)
        || !IsAboveZero("height of the template", motif.heightTemplate))
        return {};
    // Moving the arrays out below leaves the count readable.
    TPatchAverage boxes = AverageOf(image, peaks, BoxOf(motif));
    TMotifAverage result{TRef<TImage>::Adopt(new TImage(std::move(boxes.average), image.axisAngle)), {}, boxes.count};
    Describe(*result.average, "Average Template", image);
    if (motif.calculateSigmaTemplate) {
        result.deviation = TRef<TImage>::Adopt(new TImage(std::move(boxes.deviation), image.axisAngle));
        Describe(*result.deviation, "Standard Deviation of Template", image);
    }
    return result;
}

bool HasCells(const TLattice *lattice)
{
    // The sine limit refuses vectors less than about 0.06 degrees from parallel. The length limit
    // keeps the number of samples in CellOf within int.
    constexpr double kLeastSine = 0.001, kLongest = 1e6;
    if (lattice) {
        const double lengths[] = {Length(lattice->U), Length(lattice->V)};
        if (lengths[0] > 0 && lengths[1] > 0 && lengths[0] < kLongest && lengths[1] < kLongest
            && std::abs(Cross(lattice->U, lattice->V)) > kLeastSine * lengths[0] * lengths[1])
            return true;
    }
    ShowMessage("Unit cells need a lattice whose vectors have different directions");
    return false;
}

TMotifAverage AverageCells(const TImage &image, const TPeakArray &peaks, const TLattice *lattice, const TMotif &motif)
{
    // Only the sizes that the chosen kind of picture uses are checked.
    const bool hasSize = motif.resampleMotif ? IsAboveZero("width of the unit cell", motif.widthMotif)
                                                   && IsAboveZero("height of the unit cell", motif.heightMotif)
                                             : IsAboveZero("number of cells along U", motif.widthImage)
                                                   && IsAboveZero("number of cells along V", motif.heightImage);
    if (!hasSize || !HasCells(lattice))
        return {};
    // A vector and its opposite span the same lattice, so U may be turned to the right and V
    // downwards. This comes before the cell is sampled, because sampling and drawing must use the
    // same pair.
    const DPoint u = lattice->U.x < 0 ? -1.0 * lattice->U : lattice->U;
    DPoint v = lattice->V.y < 0 ? -1.0 * lattice->V : lattice->V;
    if (motif.resampleMotif && Cross(u, v) < 0) // that picture has U to the right and V below: a mirror image else
        v = -1.0 * v;
    const TPatchAverage cells = AverageOf(image, peaks, CellOf(u, v));
    const TCellImage shown = motif.resampleMotif ? ResampledCell(image, motif, u, v) : BlockOfCells(image, motif, u, v);
    TMotifAverage result{shown.Draw(cells.average), {}, cells.count};
    Describe(*result.average, shown.name.arg("Average"), image, shown.sampling);
    if (motif.calculateSigmaMotif) {
        result.deviation = shown.Draw(cells.deviation);
        Describe(*result.deviation, shown.name.arg("Sigma"), image, shown.sampling);
    }
    return result;
}

} // namespace

TMotifAverage AverageMotif(const TImage &source, const TPeakArray &peaks, const TLattice *lattice, const TMotif &motif)
{
    TImage image(source); // as the peaks lie over it
    image.SetRealSpace(true);
    // A copy, so that the caller keeps all its peaks. Without a lattice there is nothing to choose
    // by, and all of them are used.
    TPeakArray used(peaks);
    if (motif.useLatticePeaks && lattice)
        used.KeepAtLattice(*lattice, kAtLatticePoint);
    return motif.averageUnitCells ? AverageCells(image, used, lattice, motif) : AverageBoxes(image, used, motif);
}
