#pragma once

#include "core/array.h"
#include "core/matrix.h"

#include <vector>

/// A column of atoms in a wave, in pixels. Columns of one type look the same.
struct TAtomColumn {
    double x, y;
    int type; ///< from 0
};

/// The wave of an ideal crystal: a background and, around every column, a function that
/// depends on the type of the column and the distance from it alone. They are fitted to a wave
/// by least squares, where all columns of a type that are equally far from a pixel count once.
/// Distances count in widths of a pixel.
class TShapeFunctions {
public:
    /// For waves of that size, whose pixels are higher than wide by a factor. Distances below the
    /// reach count; the columns may lie outside.
    TShapeFunctions(int width, int height, double pixelHeight, std::vector<TAtomColumn> columns, int types, int reach);

    void Fit(const TArray &wave); ///< complex
    // After it:
    TArray Function(int type) const; ///< one row: the values at distances of 0, 1 …
    TArray Shape(int type) const;    ///< the same around the middle of a square
    TArray Model() const;            ///< the wave of the whole crystal

    int Types() const { return mTypes; }
    /// How many values are fitted: their number sets time and memory.
    static qint64 UnknownCount(int types, int reach) { return qint64(types) * (reach + 1) + 1; }

private:
    struct TMarks;
    TMarks MarkRows(int top, int bottom) const;
    std::complex<float> ValueAt(int type, int distance) const;

    int mWidth, mHeight;
    double mPixelHeight;
    int mTypes, mReach;
    std::vector<TAtomColumn> mColumns;
    Matrix mProducts; ///< of all pairs of unknowns, summed up over the pixels
    std::vector<std::complex<float>> mValues; ///< the background, then type after type
};
