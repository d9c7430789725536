#pragma once

class Matrix;
class Vector;

/// The x for which |a·x − b| is smallest, and the shortest one where there are several: what
/// nothing depends on gets 0. Columns may be of very different sizes. Both are real, and b is
/// as long as the matrix has rows; else a TScriptException tells it.
Vector SolveLeastSquares(const Matrix &a, const Vector &b);
