#pragma once

#include <QString>
#include <QtGlobal>

#include <complex>
#include <vector>

class TImage;
class Vector;

/// Dense matrix of doubles, real or complex pairs; also a value of the script
/// language. Sizes that don't fit and memory that is missing throw a
/// TScriptException with their text.
class Matrix {
public:
    static constexpr int kRowMajor = 0;
    static constexpr int kColumnMajor = 1;

    Matrix() = default;
    Matrix(int rows, int cols, int order = kRowMajor, bool complex = false); ///< zeros
    Matrix(const Matrix &) = default;
    Matrix(Matrix &&) noexcept = default;
    /// An empty target takes the source over; others need equal sizes and keep
    /// their order. A temporary takes the place of any target.
    Matrix &operator=(const Matrix &source);
    Matrix &operator=(Matrix &&) noexcept = default;
    Matrix &operator=(const TImage &image); ///< becomes column-major

    void Resize(int rows, int cols); ///< zeros, real
    void MakeComplex();
    void SetDiagonal(double value); ///< value × identity
    /// Position of an element's first double in data.
    qint64 Index(int row, int col) const
    {
        const qint64 element = order == kColumnMajor ? qint64(col) * rows + row : qint64(row) * cols + col;
        return complex ? 2 * element : element;
    }
    double Element(int row, int col) const { return data[Index(row, col)]; }
    std::complex<double> ElementComplex(int row, int col) const
    {
        const qint64 i = Index(row, col);
        return {data[i], complex ? data[i + 1] : 0};
    }
    void SetElement(int row, int col, double value);
    /// A real matrix becomes complex first.
    void SetElementComplex(int row, int col, std::complex<double> value);

    void ToReal();
    void ToImaginary();
    void ToModulus();
    void ToModulusSquared();
    void ToPhase();
    void ToPhaseDegrees();

    Matrix &operator+=(double value);
    Matrix &operator-=(double value);
    Matrix &operator*=(double value);
    Matrix &operator/=(double value);
    Matrix &operator+=(std::complex<double> value);
    Matrix &operator-=(std::complex<double> value);
    Matrix &operator*=(std::complex<double> value);
    Matrix &operator/=(std::complex<double> value);
    Matrix &operator+=(const Matrix &other);
    Matrix &operator-=(const Matrix &other);
    Matrix &operator*=(const Matrix &other); ///< matrix product
    void DivideElements(const Matrix &other);
    static Matrix Multiply(const Matrix &a, const Matrix &b); ///< square, equal sizes
    Vector MultiplyVector(const Vector &vector) const;
    double Determinant() const; ///< real, square
    void Invert(Matrix &output) const;
    Matrix Transposed() const;
    void TransposeInPlace();
    void ColumnNormsSquared(double *out) const; ///< cols doubles

    void Print() const; ///< to the log

    int order = kRowMajor;
    bool complex = false;
    int rows = 0, cols = 0;
    std::vector<double> data;
};

Matrix NewRandomMatrix(int rows, int cols); ///< for tests of the solvers

/// Dense vector of doubles, real or complex pairs; the rules of Matrix hold.
class Vector {
public:
    Vector() = default;
    explicit Vector(int size, bool complex = false); ///< zeros
    explicit Vector(const TImage &image);            ///< pixels in row order
    Vector(const Vector &) = default;
    Vector(Vector &&) noexcept = default;
    Vector &operator=(const Vector &source);
    Vector &operator=(Vector &&) noexcept = default;
    Vector &operator=(const TImage &image);

    void Resize(int n); ///< zeros, the kind stays
    void MakeComplex();
    void Fill(double value);
    std::complex<double> ElementComplex(int i) const
    {
        return complex ? std::complex<double>(data[2 * qint64(i)], data[2 * qint64(i) + 1]) : data[i];
    }

    // Element by element.
    Vector &operator+=(const Vector &other);
    Vector &operator-=(const Vector &other);
    Vector &operator*=(const Vector &other);
    Vector &operator/=(const Vector &other);
    Vector &operator+=(double value);
    Vector &operator-=(double value);
    Vector &operator*=(double value);
    Vector &operator/=(double value);
    Vector &operator+=(std::complex<double> value);
    Vector &operator-=(std::complex<double> value);
    Vector &operator*=(std::complex<double> value);
    Vector &operator/=(std::complex<double> value);

    void ToReal();
    void ToImaginary();
    void ToModulus();
    void ToModulusSquared();
    void ToPhase();
    void ToPhaseDegrees();
    double Length() const;
    void Sort(bool ascending); ///< complex ones by modulus
    void Print() const;

    int size = 0;
    bool complex = false;
    std::vector<double> data;
};
