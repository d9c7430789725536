/*
 * Converts between pixels and true distances or frequencies on axes that may be skewed, and
 * tabulates squared frequencies for transforms. TSquaredFrequencies squares the steps along
 * columns and rows once, so that FindRow mostly adds.
 */
#include "core/axes.h"

#include "core/frequency.h"
#include "core/mapping.h"

TAxes::TAxes(double x, double y, float degrees) : x(x), y(y)
{
    const TSkew skew(degrees, 0);
    cosine = skew.cosine;
    sine = skew.sine;
}

DPoint TAxes::Pixels(const DPoint &way) const
{
    // Way in reverse: y gives the distance along the slanted axis, whose share must leave x before
    // that is divided.
    const double down = way.y / sine;
    return {(way.x - down * cosine) / x, down / y};
}

DPoint TAxes::Element(const DPoint &frequency) const
{
    const double across = frequency.x / sine;
    return {across / x, (frequency.y - across * cosine) / y};
}

TAxes TAxes::OfTransform(int width, int height) const
{
    // The angle becomes its supplement, hence the negated cosine. Applying this twice with the
    // same size gives the first axes back.
    TAxes axes;
    axes.x = 1 / (double(width) * x * sine);
    axes.y = 1 / (double(height) * y * sine);
    axes.cosine = -cosine;
    axes.sine = sine;
    return axes;
}

static std::vector<float> SquaresAlong(int size, double step)
{
    std::vector<float> squares(size);
    for (int i = 0; i < size; ++i)
        squares[i] = float(std::pow(FrequencyAt(i, size) * step, 2));
    return squares;
}

TSquaredFrequencies::TSquaredFrequencies(int width, int height, const TAxes &axes)
    : mAxes(axes), mColumns(SquaresAlong(width, axes.x)), mRows(SquaresAlong(height, axes.y))
{}

void TSquaredFrequencies::FindRow(int y, float *squares, float alongZ) const
{
    const int width = int(mColumns.size()), height = int(mRows.size());
    const float *const columns = mColumns.data(), square = mRows[y] + alongZ;
    for (int x = 0; x < width; ++x)
        squares[x] = columns[x] + square;
    if (mAxes.AreUpright())
        return;
    const int v = FrequencyAt(y, height);
    // The cross term of the law of cosines: u = 3, v = −1 with unit steps and cosine 0.6 give 9 +
    // 1 − 3.6 = 6.4.
    const double common = 2 * v * mAxes.x * mAxes.y * mAxes.cosine;
    for (int x = 0; x < width; ++x) {
        const int u = FrequencyAt(x, width);
        // Half an even size is positive and negative at once: the lower frequency counts, as for its partner.
        const bool isBoth = 2 * u == width || 2 * v == height;
        // Rounding must not leave a square below zero.
        squares[x] = std::max(squares[x] + float(isBoth ? -std::abs(common * u) : common * u), 0.f);
    }
}
