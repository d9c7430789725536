/*
 * Fits a plane to the masked pixels of an image and takes it away, or gives it to the caller.
 * FitPlane repeats a weighted fit: SumUp gathers the normal equations, Solve turns them into a
 * plane, and a second SumUp measures how far the pixels lie from it, which sets the weights of the
 * next pass. ChangePixels then applies the plane to every pixel, masked or not. The public
 * functions differ in what they do with the values and in what happens without a plane.
 */
#include "peaks/rampfit.h"

#include "core/matrix4.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <optional>

// Read at each call, also where it is the default argument, so a change holds for the calls after
// it.
int RampFitMaxIterations = 15;

namespace {

constexpr float kFitted = 0.001f, kClipped = 0.9f; // of the mask: above and below
constexpr float kSaturated = 65535;
// With a mean residual of 2 a pixel loses all weight at a distance of 9.37. At half of that it
// still has (1 - 0.25)² = 0.5625.
constexpr double kTukeyConstant = 4.685; // in units of the mean residual
constexpr double kTolerance = 0.001;     // of the mean residual of the plain fit

struct TPlane {
    double x = 0, y = 0, constant = 0;
};

/// The biweight of Tukey: from 1 on the plane down to 0 at a distance from it. Without a
/// distance all pixels weigh the same.
struct TWeights {
    TPlane plane;
    double perDistance = 0;
};

/// The normal equations for tilt and constant, and how far the pixels lie from a plane.
struct TSums {
    double w = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
    double v = 0, xv = 0, yv = 0;
    double residual = 0;

    TSums &operator+=(const TSums &other)
    {
        // Each piece of rows has sums of its own, which are joined here. A new member must be
        // added to this list, or the parts of the other pieces are lost.
        for (const auto sum : {&TSums::w, &TSums::x, &TSums::y, &TSums::xx, &TSums::xy, &TSums::yy, &TSums::v, &TSums::xv,
                               &TSums::yv, &TSums::residual})
            this->*sum += other.*sum;
        return *this;
    }
};

/// Columns and rows count from the middle, which keeps the equations well conditioned.
TSums SumUp(const TArray &values, const TArray &mask, const TWeights &weights, const TPlane &plane)
{
    const int width = values.width;
    return GatherParts<TSums>(values.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        TSums sums;
        for (qint64 row = begin; row < end; ++row) {
            const float *const value = values.Read() + row * width, *const fitted = mask.Read() + row * width;
            const double weighed = weights.plane.y * row + weights.plane.constant, there = plane.y * row + plane.constant;
            TSums line;
            for (int column = 0; column < width; ++column) {
                if (!(fitted[column] > kFitted))
                    continue;
                const double v = value[column];
                // Before the first weights perDistance is 0, so off is 0 and w is 1. Infinite
                // values drop out even then, since infinity times 0 is no number.
                const double off = std::abs(v - (weights.plane.x * column + weighed)) * weights.perDistance;
                if (!(off < 1)) // what is no number neither
                    continue;
                const double root = 1 - off * off, w = root * root, x = column - width / 2;
                line.w += w;
                line.x += w * x;
                line.xx += w * x * x;
                line.v += w * v;
                line.xv += w * x * v;
                // Here the column counts from 0, unlike x above: a TPlane has its constant at
                // pixel (0, 0).
                line.residual += w * std::abs(v - (plane.x * column + there));
            }
            // Within a row y is the same, so it can be multiplied in once at the end. The order
            // matters: yy builds on line.y, which already holds y times the weights.
            const double y = double(row - values.height / 2);
            line.y = y * line.w;
            line.xy = y * line.x;
            line.yy = y * line.y;
            line.yv = y * line.v;
            sums += line;
        }
        return sums;
    });
}

std::optional<TPlane> Solve(const TSums &sums, int middleX, int middleY)
{
    Matrix4 matrix;
    const double rows[3][3] = {{sums.xx, sums.xy, sums.x}, {sums.xy, sums.yy, sums.y}, {sums.x, sums.y, sums.w}};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix(row, column) = rows[row][column];
    Vector3 solution;
    if (!Solve3LinearEquation(matrix, {sums.xv, sums.yv, sums.v}, solution))
        return {};
    // Moves the constant from the middle to pixel (0, 0): a value of 70 there, with a tilt of 0.5
    // along x alone and a middle at 100, gives 20.
    return TPlane{solution.x, solution.y, solution.z - solution.x * middleX - solution.y * middleY};
}

/// None when there is none, which the user is told.
std::optional<TPlane> FitPlane(const TImage &image, const TImage &mask, int maxIterations)
{
    TArray values = Picture(image.array);
    values.ToRealPart();
    const TArray fitted = Picture(mask.array);
    std::optional<TPlane> plane;
    TWeights weights;
    double least = 0, before = 0;
    // The first pass is the plain fit, so 15 iterations make at most 16 passes. If a later one
    // finds no plane, that of the pass before is kept.
    for (int pass = 0; pass <= std::max(maxIterations, 0); ++pass) {
        const auto next = Solve(SumUp(values, fitted, weights, {}), values.width / 2, values.height / 2);
        if (!next)
            break;
        plane = next;
        // The same weights as in the fit just made, now with its plane. Only the residual is used.
        const TSums sums = SumUp(values, fitted, weights, *plane);
        const double residual = sums.residual / sums.w;
        if (pass == 0)
            least = kTolerance * residual;
        // A perfect fit must end here: least and residual would both be 0, and the next line would
        // divide by them.
        if (residual == 0 || (pass > 0 && std::abs(before - residual) < least))
            break;
        before = residual;
        weights = {*plane, 1 / (kTukeyConstant * std::max(least, residual))};
    }
    return plane;
}

/// Gives every pixel a new value: change(value, plane there, mask).
template<typename TChange>
void ChangePixels(TArray &values, const TArray &mask, const TPlane &plane, TChange change)
{
    // The callback gets rows from several threads, so it must depend on nothing but its arguments.
    // The mask is read with the width of the image and has to be of the same size.
    const TPictureOrder order(values);
    const TArray shownMask = Picture(mask);
    const int width = values.width;
    float *const target = values.Write();
    const float *const weights = shownMask.Read();
    ParallelRanges(values.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y)
            for (qint64 x = 0; x < width; ++x) {
                float &value = target[y * width + x];
                value = change(value, plane.x * x + plane.y * y + plane.constant, weights[y * width + x]);
            }
    });
}

} // namespace

float FitRampMasked(const TImage &image, const TImage &mask, TImage &ramp)
{
    const std::optional<TPlane> plane = FitPlane(image, mask, RampFitMaxIterations);
    if (!plane)
        return 0;
    // The constant is left out of the ramp, as the caller gets it as the result. Ramp and result
    // together make the plane.
    ChangePixels(ramp.array, mask.array, {plane->x, plane->y, 0}, [](float, double tilt, float) { return float(tilt); });
    ramp.ContentChanged();
    return float(plane->constant);
}

void SubtractRamp(TImage &image, const TImage &mask, int maxIterations)
{
    const auto plane = FitPlane(image, mask, maxIterations);
    if (!plane)
        return;
    ChangePixels(image.array, mask.array, *plane, [](float value, double there, float) { return float(value - there); });
    image.ScaleChanged();
}

bool SubtractRampMasked(TImage &image, const TImage &mask, int maxIterations)
{
    const float *const values = image.array.Read();
    // One such pixel is enough, and the search comes before anything is changed. True means that
    // none was found, even if there was no plane to subtract.
    if (std::find(values, values + image.array.count, kSaturated) != values + image.array.count)
        return false;
    SubtractRamp(image, mask, maxIterations);
    return true;
}

void SubtractRampAndClipMasked(TImage &image, const TImage &mask, int maxIterations)
{
    // Without a plane one of zeros is taken, so that clipping and masking still happen. With a
    // plane at 100 a value of 120 becomes 20 where the mask is 0.5, and 0 where it is 0.95.
    const TPlane plane = FitPlane(image, mask, maxIterations).value_or(TPlane());
    ChangePixels(image.array, mask.array, plane, [](float value, double there, float weight) {
        return weight < kClipped ? float(std::max(0.0, value - there)) : 0;
    });
    image.ScaleChanged();
}
