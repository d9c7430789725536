#pragma once

#include "core/geometry.h"

class Matrix;
class Vector;

/// The x for which |a·x − b| is smallest, and the shortest one where there are several: what
/// nothing depends on gets 0. Columns may be of very different sizes. Both are real, and b is
/// as long as the matrix has rows; else a TScriptException tells it.
Vector SolveLeastSquares(const Matrix &a, const Vector &b);

/// The same in the plane, for a vector that is told by its products with others: v · p = value.
struct TPlaneProducts {
    double xx = 0, xy = 0, yy = 0; ///< sums over all v
    DPoint right;

    void Add(const DPoint &v, double value)
    {
        xx += v.x * v.x;
        xy += v.x * v.y;
        yy += v.y * v.y;
        right = right + value * v;
    }
    /// Along its main axes each part stands alone. One along which the vectors hardly reach
    /// (a share of the squares along the other) is left at 0.
    DPoint Solution(double leastShare) const;
    double Determinant() const { return xx * yy - xy * xy; }
    bool IsOpen(double leastShare) const { return !(Determinant() > leastShare * (xx + yy) * (xx + yy)); }
};
