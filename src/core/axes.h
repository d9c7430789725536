#pragma once

#include "core/geometry.h"

#include <algorithm>
#include <cmath>
#include <vector>

/// The axes of an image, or of its transform, in its unit. Pixels needn't be square, nor their rows and
/// columns at right angles: x points to the right, y down at the angle.
struct TAxes {
    TAxes() = default;
    /// From one pixel to the next along each; degrees that two axes can't have count as 90.
    TAxes(double x, double y, float degrees);

    bool AreUpright() const { return sine == 1; }
    /// The way over so many columns and rows. What is measured of it, length or angle, is one in the specimen.
    DPoint Way(const DPoint &pixels) const
    {
        const double down = pixels.y * y;
        return {pixels.x * x + down * cosine, down * sine};
    }
    DPoint Pixels(const DPoint &way) const; ///< the reverse
    /// No way of one pixel is longer, in whichever direction.
    double LongestStep() const { return std::max(x, y) * std::sqrt(1 + std::abs(cosine)); }
    /// The axes of the transform of so many pixels, and back.
    TAxes OfTransform(int width, int height) const;
    /// Of an element of a transform, in the directions of its image: rows of the image are level here, those of the
    /// transform in its own picture.
    DPoint Frequency(const DPoint &element) const
    {
        const double across = element.x * x;
        return {across * sine, across * cosine + element.y * y};
    }
    DPoint Element(const DPoint &frequency) const; ///< the reverse

    double x = 1, y = 1;
    double cosine = 0, sine = 1; ///< of the angle
};

/// The squared frequency of each element of a transform, in one place for all that weights them.
class TSquaredFrequencies {
public:
    TSquaredFrequencies(int width, int height, const TAxes &axes); ///< those of the transform

    /// Of a row, as many as it has elements; of volumes with the square of what lies along z.
    void FindRow(int y, float *squares, float alongZ = 0) const;

private:
    TAxes mAxes;
    std::vector<float> mColumns, mRows;
};
