/*
 * Fills, multiplies, inverts and transposes 4 × 4 matrices, builds rotations, solves three linear
 * equations and does vector arithmetic. Matrices act on column vectors, so in the product of a and
 * b the effect of b comes first. The rotation inverse and the solver read only the upper left 3 ×
 * 3 block.
 */
#include "core/matrix4.h"

#include "core/numbers.h"
#include "core/report.h"

#include <cmath>

void Matrix4Zero(Matrix4 &matrix)
{
    matrix = Matrix4();
}

void Matrix4Diagonal(Matrix4 &matrix, double value)
{
    matrix = Matrix4();
    for (int i = 0; i < 4; ++i)
        matrix(i, i) = value;
}

void Matrix4Copy(Matrix4 &destination, const Matrix4 &source)
{
    destination = source;
}

void Matrix4Multiply(Matrix4 &out, const Matrix4 &a, const Matrix4 &b)
{
    // out is written while a and b are still being read, so it must be neither of them.
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += a(row, k) * b(k, column);
            out(row, column) = sum;
        }
    }
}

void Matrix4TransformVector(double out[4], const Matrix4 &matrix, const double vector[4])
{
    for (int row = 0; row < 4; ++row) {
        // Cleared before the sum is formed, so out and vector must be different arrays.
        out[row] = 0;
        for (int k = 0; k < 4; ++k)
            out[row] += matrix(row, k) * vector[k];
    }
}

void Matrix4InvertRotation(const Matrix4 &matrix, Matrix4 &out)
{
    // The adjugate over the determinant: entry (r, c) is the cofactor of (c, r),
    // whose sign comes by itself with rows and columns taken in cyclic order.
    Matrix4 adjugate;
    // For instance, entry (0, 1) becomes m(2, 1) · m(0, 2) − m(2, 2) · m(0, 1), which is the
    // cofactor of (1, 0) with its minus sign included.
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const int r1 = (column + 1) % 3, r2 = (column + 2) % 3, c1 = (row + 1) % 3, c2 = (row + 2) % 3;
            adjugate(row, column) = matrix(r1, c1) * matrix(r2, c2) - matrix(r1, c2) * matrix(r2, c1);
        }
    }
    const double determinant =
        matrix(0, 0) * adjugate(0, 0) + matrix(0, 1) * adjugate(1, 0) + matrix(0, 2) * adjugate(2, 0);
    for (double &value : adjugate.values)
        value /= determinant;
    // Follows the division, so that the border is exactly that of the identity even where a
    // determinant of 0 has made it 0 / 0. The fourth row and column of the given matrix have no
    // influence.
    for (int i = 0; i < 3; ++i)
        adjugate(i, 3) = adjugate(3, i) = 0;
    adjugate(3, 3) = 1;
    out = adjugate;
}

void Matrix4Transpose(const Matrix4 &matrix, Matrix4 &out)
{
    // Filled apart from out, so that a matrix can be transposed onto itself.
    Matrix4 transposed;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column)
            transposed(row, column) = matrix(column, row);
    }
    out = transposed;
}

namespace {

struct TTurn {
    double sine, cosine;
};

/// Quarter turns map whole voxels to whole voxels, so they must be exact.
TTurn TurnOf(double degrees)
{
    const double quarters = degrees / 90;
    // Infinity equals its own floor, so it has to be ruled out before the table is indexed.
    if (std::isfinite(quarters) && quarters == std::floor(quarters)) {
        static constexpr TTurn kTurns[4] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};
        // The inner fmod keeps the sign, so 4 is added: −90 degrees give −1, then 3, which is sine
        // −1 and cosine 0.
        return kTurns[int(std::fmod(std::fmod(quarters, 4) + 4, 4))];
    }
    return {std::sin(degrees / DegreesPerRadian), std::cos(degrees / DegreesPerRadian)};
}

void SetRotation(Matrix4 &out, double degrees, int axis)
{
    // The two other axes, such that the sine stands at (first, second).
    const int first = axis == 0 ? 1 : 0, second = axis == 2 ? 1 : 2;
    const TTurn turn = TurnOf(degrees);
    // Around axis 1 the cyclic order of the other two is 2, 0, the reverse of first and second, so
    // the sine changes its sign.
    const double sine = axis == 1 ? -turn.sine : turn.sine;
    out = Matrix4();
    out(axis, axis) = 1;
    out(first, first) = out(second, second) = turn.cosine;
    out(first, second) = sine;
    out(second, first) = -sine;
}

} // namespace

void Matrix4RotationX(double degrees, Matrix4 &out)
{
    SetRotation(out, degrees, 0);
}

void Matrix4RotationY(double degrees, Matrix4 &out)
{
    SetRotation(out, degrees, 1);
}

void Matrix4RotationZ(double degrees, Matrix4 &out)
{
    SetRotation(out, degrees, 2);
}

bool Solve3LinearEquation(const Matrix4 &matrix, const Vector3 &rightSide, Vector3 &solution)
{
    const auto determinant = [](const Matrix4 &m) {
        return m(0, 0) * (m(1, 1) * m(2, 2) - m(1, 2) * m(2, 1))
               + m(0, 1) * (m(1, 2) * m(2, 0) - m(1, 0) * m(2, 2))
               + m(0, 2) * (m(1, 0) * m(2, 1) - m(1, 1) * m(2, 0));
    };
    const double whole = determinant(matrix);
    // The limit is absolute, so the scale of the entries counts: 0.0001 along the diagonal gives
    // 1e-12 and is refused. solution then stays as it was.
    if (std::fabs(whole) < 1e-10) {
        ShowMessage(QStringLiteral("\nDeterminant = 0 in Solve3LinearEquation"));
        return false;
    }
    // Cramer's rule: the right side takes the place of one column after the other.
    const double right[3] = {rightSide.x, rightSide.y, rightSide.z};
    double result[3];
    for (int column = 0; column < 3; ++column) {
        Matrix4 replaced = matrix;
        for (int row = 0; row < 3; ++row)
            replaced(row, column) = right[row];
        result[column] = determinant(replaced) / whole;
    }
    // Written only after all three results are known and from a copied right side, so solution may
    // be the same vector as rightSide.
    solution.x = result[0];
    solution.y = result[1];
    solution.z = result[2];
    return true;
}

void Vector3Scale(Vector3 &out, double factor, const Vector3 &v)
{
    // w keeps its value here and in Vector3Add, while Vector3Divide divides it too.
    out.x = v.x * factor;
    out.y = v.y * factor;
    out.z = v.z * factor;
}

void Vector3Add(Vector3 &out, const Vector3 &a, const Vector3 &b)
{
    out.x = a.x + b.x;
    out.y = a.y + b.y;
    out.z = a.z + b.z;
}

void Vector3Divide(Vector3 &out, const Vector3 &v, double divisor)
{
    out = {v.x / divisor, v.y / divisor, v.z / divisor, v.w / divisor};
}

double Vector3Dot(const Vector3 &a, const Vector3 &b)
{
    // w takes no part, and so has no influence on Vector3Length either.
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

double Vector3Length(const Vector3 &v)
{
    return std::sqrt(Vector3Dot(v, v));
}
