/*
 * Turns masks into an array of weights between 0 and 1 and multiplies an image by it. WeightsOf
 * centres each mask on the image and lets its Cover draw into a shared array. A Cover raises
 * pixels and doesn't lower them, so overlapping masks unite and their order doesn't matter. An
 * opaque mask is drawn apart and inverted before it joins. For a transform the shapes are drawn
 * around the middle, and the quadrants are shifted once at the end. Where rows are shared among
 * threads, each thread writes to its own rows, which needs no locks.
 */
#include "core/lists.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "displayobjects/mask.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kLeastRows = 32; // for a thread

/// A disc with an edge that falls as a cosine.
struct TDisc {
    float radius, edge;
    int end;      ///< of the edge
    int reach;    ///< the same in columns and rows, which skewed axes have more of
    float common; ///< of both directions in the square of a distance

    // Radius 10 and edge 5 end at 15. With axes at a right angle the reach is 15 too; at 60
    // degrees it is 15 / 0.866, rounded up to 18.
    TDisc(float radius, int edge, const TAxes &axes)
        : radius(radius), edge(edge), end(std::max(RoundToInt(edge + radius), 0)),
          reach(int(std::ceil(end / axes.sine))), common(float(2 * axes.cosine))
    {}
    /// At a distance from its centre; 0 outside.
    float WeightAt(int x, int y) const
    {
        // The law of cosines for skewed axes: (3, 4) is 5 away at a right angle, but about 6.08 at
        // 60 degrees, where 'common' is 1.
        const float distance = std::sqrt(float(x) * x + float(y) * y + common * x * y);
        if (distance <= radius)
            return 1;
        // With edge 0 no distance beyond the radius passes this, so there is no division by 0.
        // Radius 10 and edge 4 give cos(45°), about 0.71, at distance 12.
        const bool onEdge = distance <= end && distance < radius + edge;
        return onEdge ? std::cos((distance - radius) * float(HalfPi) / edge) : 0;
    }
};

/// Where a position of the picture is found, −1 nowhere.
int Inside(int position, int size, bool repeats)
{
    // Shifts by one size at most: of 256 columns, −3 becomes 253, but −300 is still outside and
    // gives −1.
    if (repeats && position < 0)
        position += size;
    else if (repeats && position >= size)
        position -= size;
    return position >= 0 && position < size ? position : -1;
}

/// The vector of one period. A period counts as at least one pixel, so that there are
/// never more of them than pixels.
DPoint Period(const DPoint &vector, int count)
{
    if (count == 0)
        return {};
    const DPoint period(vector.x / count, vector.y / count);
    const double length = Length(period);
    // The vector (8, 0) with 4 periods gives (2, 0); with 20 it would be (0.4, 0) and is stretched
    // to (1, 0). A length of 0 stays, as it has no direction to stretch.
    return length > 0 && length < 1 ? 1 / length * period : period;
}

/// A point between two pixels and its mirror go to opposite sides.
int PixelAt(double offset, float centre)
{
    // Rounds the offset alone, not the sum: around 128.5, offsets of 2.3 and −2.3 give 130 and
    // 126, both two pixels from 128.
    return int(centre) + RoundToInt(offset);
}

/// Calls the body with each row and its pixels, on all cores.
template<typename TBody>
void ForEachRow(TArray &shape, const TBody &body)
{
    float *const pixels = shape.Write();
    ParallelRanges(shape.height, kLeastRows, [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y)
            body(int(y), pixels + y * shape.width);
    });
}

} // namespace

/// All of them are drawn into one array, which costs as much as they cover.
std::unique_ptr<TArray> TMask::WeightsOf(const std::vector<TMask *> &masks, TImage &image)
{
    const bool isTransform = !image.InRealSpace();
    auto weights = std::make_unique<TArray>(image.width, image.height, TArray::kReal);
    for (TMask *const mask : masks) {
        mask->CentreOn(&image);
        if (mask->opaque) {
            // Needs its own array, since inverting the shared one would invert the masks drawn
            // before as well. A weight of 0.3 becomes 0.7 and replaces an earlier 0.5.
            TArray shape(image.width, image.height, TArray::kReal);
            mask->Cover(shape, isTransform);
            ForEachRow(shape, [width = image.width](int, float *row) {
                std::transform(row, row + width, row, [](float weight) { return 1 - weight; });
            });
            weights->MaxWith(shape);
        } else {
            mask->Cover(*weights, isTransform);
        }
        // The inverse transform is real only if opposite frequencies keep matching values. One
        // mask without that symmetry spoils it for the whole image, so the flag is cleared and not
        // set again here.
        if (isTransform && !mask->IsSymmetric())
            image.returnsToReal = false;
    }
    // After the loop, because each Cover expects the origin in the middle.
    if (isTransform)
        weights->ShiftQuadrants();
    return weights;
}

// Also has the side effects of WeightsOf: it centres the mask and may clear returnsToReal.
std::unique_ptr<TArray> TMask::MakeWeightArray(TImage &image)
{
    return WeightsOf({this}, image);
}

void TMask::ApplyToImage(TImage &image)
{
    image.array *= *MakeWeightArray(image);
}

// Null means that the view has no masks, which differs from an array of zeros. The cast relies on
// the type code.
std::unique_ptr<TArray> UnionOfMaskWeights(const TView &view, TImage &image)
{
    std::vector<TMask *> masks;
    if (const TDisplayObjectList *const objects = view.DisplayObjects())
        for (TObject *const object : *objects)
            if (object->GetType() == Code("mask"))
                masks.push_back(static_cast<TMask *>(object));
    return masks.empty() ? nullptr : TMask::WeightsOf(masks, image);
}

// --- the shapes

void TSpotMask::Cover(TArray &shape, bool repeats)
{
    const TDisc disc(spotRadius, SoftEdge(), axes);
    const int x = RoundToInt(centerX + spotOffset.x), y = RoundToInt(centerY + spotOffset.y);
    // Doubled before the cut, so that a centre of 127.5 keeps its half: column 150 is mirrored to
    // 105.
    const int twiceX = int(2 * centerX), twiceY = int(2 * centerY);
    const int width = shape.width, height = shape.height;
    float *const pixels = shape.Write();
    const auto set = [&](int column, int row, float weight) {
        column = Inside(column, width, repeats);
        row = Inside(row, height, repeats);
        if (column < 0 || row < 0)
            return;
        // The edge of one disc takes nothing from the other.
        float &pixel = pixels[qint64(row) * width + column];
        pixel = std::max(pixel, weight);
    };
    // Not further than one picture away.
    const int left = std::max(x - disc.reach, -width), right = std::min(x + disc.reach, 2 * width);
    // Bounds the loop for a far spot: with height 256, row 600 and reach 20 it would run from 580
    // to 512, so not at all.
    const int top = std::max(y - disc.reach, -height), bottom = std::min(y + disc.reach, 2 * height);
    for (int row = top; row <= bottom; ++row) {
        for (int column = left; column <= right; ++column) {
            const float weight = disc.WeightAt(column - x, row - y);
            if (weight == 0)
                continue;
            set(column, row, weight);
            if (!oneSided)
                set(twiceX - column, twiceY - row, weight);
        }
    }
}

void TCircleMask::Cover(TArray &shape, bool)
{
    // Changes the mask itself, not just this drawing: a hole smaller than 3 pixels is closed for
    // good.
    if (innerRadius < 3)
        innerRadius = 0;
    const float inner = innerRadius, outer = outerRadius, edge = SoftEdge();
    const float least = std::max(inner - edge, 0.0f), most = outer + edge, toAngle = float(HalfPi) / edge;
    // Works on squares, so that the root is taken on the soft edges alone. With edge 0 these are
    // empty and the infinite toAngle isn't used.
    const auto coverage = [=](float squared) {
        if (squared >= inner * inner && squared <= outer * outer)
            return 1.0f;
        const bool inside = squared > least * least && squared < inner * inner;
        if (!inside && !(squared > outer * outer && squared < most * most))
            return 0.0f;
        const float distance = std::sqrt(squared);
        const float cosine = std::cos((inside ? inner - distance : distance - outer) * toAngle);
        // Falls as a squared cosine, unlike TDisc: outer radius 50 and edge 10 give 0.5 at
        // distance 55.
        return cosine * cosine;
    };
    ForEachRow(shape, [&, centerX = centerX, centerY = centerY](int y, float *row) {
        const float up = (y - centerY) * (y - centerY), common = float(2 * axes.cosine) * (y - centerY);
        for (int x = 0; x < shape.width; ++x)
            row[x] = std::max(row[x], coverage((x - centerX) * (x - centerX) + up + common * (x - centerX)));
    });
}

std::vector<DPoint> TLatticeMask::PointsWithin(double margin) const
{
    const DPoint u = Period(vectorU, numLatticeVectorsU), v = Period(vectorV, numLatticeVectorsV);
    const double area = std::abs(Cross(u, v));
    std::vector<DPoint> points;
    // Also stops on NaN, and on parallel or zero vectors, which span no lattice; the divisions
    // below need an area.
    if (!(area > 0) || !std::isfinite(area))
        return points;

    // The rows of points are at least a pixel apart, or there would be no end of them.
    const double halfDiagonal = Length(Centre());
    // Area over one side is the distance between rows. For u = (10, 0), v = (0, 20) and a centre
    // at (128, 128) it is 10 and 20, so the counts are 18 and 9.
    const int countU = RoundToInt(halfDiagonal / std::max(area / Length(v), 1.0));
    const int countV = RoundToInt(halfDiagonal / std::max(area / Length(u), 1.0));
    const int right = int(2 * centerX - margin), bottom = int(2 * centerY - margin);
    for (int i = -countU; i <= countU; ++i) {
        for (int j = -countV; j <= countV; ++j) {
            const DPoint offset = i * u + j * v;
            const int x = PixelAt(offset.x, centerX), y = PixelAt(offset.y, centerY);
            // Keeps whole discs inside, which Cover relies on as it doesn't check columns: with
            // centre 128 and margin 15, x runs from 16 to 240 and the disc from 1 to 255.
            if (x > margin && x < right && y > margin && y < bottom)
                points.push_back(offset);
        }
    }
    return points;
}

void TLatticeMask::Cover(TArray &shape, bool)
{
    const TDisc disc(spotRadius, SoftEdge(), axes);
    const int reach = disc.reach;
    const std::vector<DPoint> points = PointsWithin(reach);
    if (points.empty())
        return;
    struct TDot {
        int x, y;
        float weight;
    };
    // The disc is worked out once and stamped at each point.
    std::vector<TDot> dots;
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            if (const float weight = disc.WeightAt(x, y); weight != 0)
                dots.push_back({x, y, weight});

    float *const pixels = shape.Write();
    // Each thread visits all points but draws just the dots in its own rows, so a disc across a
    // border is shared without two threads writing one pixel.
    ParallelRanges(shape.height, kLeastRows, [&](qint64 begin, qint64 end) {
        for (const DPoint &point : points) {
            const int x = PixelAt(point.x, centerX), y = PixelAt(point.y, centerY);
            if (y + reach < begin || y - reach >= end)
                continue;
            for (const TDot &dot : dots) {
                const qint64 row = y + dot.y;
                if (row < begin || row >= end)
                    continue;
                // The edge of one disc takes nothing from the next.
                float &pixel = pixels[row * shape.width + x + dot.x];
                pixel = std::max(pixel, dot.weight);
            }
        }
    });
}

void TWedgeMask::Cover(TArray &shape, bool repeats)
{
    // Between the edges means on the inner side of both.
    const double turn = Cross(edge1, edge2) < 0 ? -1 : 1;
    // Turning both edges round flips both tests below, so edge1 and edge2 may come in either
    // order.
    const DPoint first = turn * edge1, second = turn * edge2;
    const int middleX = int(centerX), middleY = int(centerY);
    const auto isBetween = [=](int x, int y) {
        const DPoint offset(x - middleX, y - middleY);
        // At the middle both products are 0, so it has to be left out by name.
        return Cross(first, offset) >= 0 && Cross(offset, second) >= 0 && (x != middleX || y != middleY);
    };
    ForEachRow(shape, [&](int y, float *row) {
        // The wedge is drawn on both sides of the middle: a pixel counts if its mirror lies
        // between the edges. Around 128, column 0 mirrors to 256, which is column 0 again if the
        // picture repeats and nowhere otherwise.
        const int mirrorY = Inside(2 * middleY - y, shape.height, repeats);
        for (int x = 0; x < shape.width; ++x) {
            const int mirrorX = Inside(2 * middleX - x, shape.width, repeats);
            if (isBetween(x, y) || (mirrorX >= 0 && mirrorY >= 0 && isBetween(mirrorX, mirrorY)))
                row[x] = 1;
        }
    });
}

TLineMask::TLines TLineMask::Lines() const
{
    TLines lines;
    // Without a direction the lines run along y, which avoids a division by 0.
    const DPoint along = Length(direction) > 0 ? direction : DPoint(0, 1);
    lines.along = axes.sine / Away(along) * along;
    lines.period = Period(spacingVector, numSpacings);
    lines.distance = Cross(lines.along, lines.period);
    if (lines.distance != 0) {
        lines.perDistance = 1 / lines.distance;
        lines.count = RoundToInt(Length(Centre()) * axes.LongestStep() / Away(lines.period) + 1);
    }
    return lines;
}

/// How far a point lies from the nearest line.
inline double TLineMask::TLines::OffNearest(const DPoint &offset) const
{
    const double position = Cross(along, offset);
    // Beyond the outermost line the distance is taken to that line, so the pattern ends there.
    const double index = std::clamp<double>(position * perDistance, -count, count);
    // What is above 0 is rounded by cutting it off, many times faster than by a call.
    const int nearest = int(index + count + 0.5) - count;
    // With distance 10, count 5 and position −17 the index is −1.7; 3.8 is cut to 3, which gives
    // line −2 and a distance of 3. A negative line distance works too, as its sign cancels out.
    return std::abs(position - nearest * distance);
}

int TLineMask::PartAt(const DPoint &offset)
{
    return Lines().OffNearest(offset) <= Tolerance(lineWidth + 6) ? kMove : kNone;
}

void TLineMask::Cover(TArray &shape, bool)
{
    const TLines lines = Lines();
    // Lines have no soft edge. Width 5 covers the offsets −2 to 2 from a line through pixel
    // centres, thus 5 pixels.
    const double half = lineWidth / 2;
    const int width = std::min(int(2 * centerX), shape.width);
    const int height = std::min(int(2 * centerY), shape.height);
    ForEachRow(shape, [&, centerX = centerX, centerY = centerY](int y, float *row) {
        if (y >= height)
            return;
        for (int x = 0; x < width; ++x)
            row[x] = std::max(row[x], float(lines.OffNearest({x - centerX, y - centerY}) <= half));
    });
}
