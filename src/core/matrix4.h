#pragma once

/// Row-major, the translation in column 3.
struct Matrix4 {
    double values[16] = {};
    double &operator()(int row, int column) { return values[4 * row + column]; }
    double operator()(int row, int column) const { return values[4 * row + column]; }
};

struct Vector3 {
    double x = 0, y = 0, z = 0, w = 0; ///< only Vector3Divide touches w
};

void Matrix4Zero(Matrix4 &matrix);
void Matrix4Diagonal(Matrix4 &matrix, double value);
void Matrix4Copy(Matrix4 &destination, const Matrix4 &source);
void Matrix4Multiply(Matrix4 &out, const Matrix4 &a, const Matrix4 &b); ///< out is neither
void Matrix4TransformVector(double out[4], const Matrix4 &matrix, const double vector[4]);
void Matrix4InvertRotation(const Matrix4 &matrix, Matrix4 &out); ///< drops the translation
void Matrix4Transpose(const Matrix4 &matrix, Matrix4 &out);
void Matrix4RotationX(double degrees, Matrix4 &out); ///< exact at multiples of 90
void Matrix4RotationY(double degrees, Matrix4 &out);
void Matrix4RotationZ(double degrees, Matrix4 &out);
/// With the upper 3 × 3 part; a message when it is singular.
bool Solve3LinearEquation(const Matrix4 &matrix, const Vector3 &rightSide, Vector3 &solution);

void Vector3Scale(Vector3 &out, double factor, const Vector3 &v);
void Vector3Add(Vector3 &out, const Vector3 &a, const Vector3 &b);
void Vector3Divide(Vector3 &out, const Vector3 &v, double divisor);
double Vector3Dot(const Vector3 &a, const Vector3 &b);
double Vector3Length(const Vector3 &v);
