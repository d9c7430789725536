/*
 * Does arithmetic on dense matrices whose numbers lie in one vector, row-major or column-major, as
 * single doubles or as real and imaginary pairs. Index turns row and column into a position in
 * this layout; loops that run over data directly must heed the complex flag themselves. The
 * arithmetic operators check that there are numbers and, with a second matrix, that the sizes
 * agree, and throw before they change anything. A complex operand turns a real target complex.
 * Determinant and Invert work on real parts copied row by row, and choose cofactors or a
 * triangular decomposition by size.
 */
#include "core/matrix.h"

#include "core/numberblock.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/report.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <utility>

namespace {

const QString kNoMemory = QStringLiteral("Could not allocate object Matrix. Terminating");

void RequireNumbers(const Matrix &matrix)
{
    // Besides a default-constructed matrix, one with 0 rows or columns has no data and counts as
    // undefined too.
    if (matrix.data.empty())
        throw TScriptException{QStringLiteral("Matrix is not Defined")};
}

void RequireEqualSizes(const Matrix &a, const Matrix &b, const char *failure)
{
    if (a.rows != b.rows || a.cols != b.cols)
        throw TScriptException{QString::fromLatin1(failure)};
}

constexpr char kUnequalOperands[] = "Attempting to operate on Matricies of unequal Size";

} // namespace

// The count is formed as a double, where rows · cols can't overflow as it could in an int. A
// negative size is passed on as −1, since −2 · −3 would otherwise look like six elements.
Matrix::Matrix(int rows, int cols, int order, bool complex)
    : order(order), complex(complex), rows(rows), cols(cols),
      data(NewNumbers(rows < 0 || cols < 0 ? -1 : double(rows) * cols * (complex ? 2 : 1), kNoMemory))
{
}

// Copies element by element, since the two orders may differ. A complex target stays complex with
// a real source and gets zeros as imaginary parts.
Matrix &Matrix::operator=(const Matrix &source)
{
    if (this == &source)
        return *this;
    // The temporary goes to the move assignment, which accepts any size, so this doesn't call
    // itself. The target keeps its own order and a complex flag that it already had.
    if (data.empty())
        *this = Matrix(source.rows, source.cols, order, complex || source.complex);
    RequireEqualSizes(*this, source, "Attempting to Equate Two Matricies of unequal Size");
    if (source.complex)
        MakeComplex();
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < cols; ++col) {
            if (complex)
                SetElementComplex(row, col, source.ElementComplex(row, col));
            else
                SetElement(row, col, source.Element(row, col));
        }
    }
    return *this;
}

void Matrix::Resize(int newRows, int newCols)
{
    if (newRows != rows || newCols != cols)
        *this = Matrix(newRows, newCols, order);
}

void Matrix::MakeComplex()
{
    if (!complex)
        MakePairs(data, kNoMemory);
    // Set after the pairs exist, so that a throw from MakePairs doesn't leave single numbers which
    // Index would address as pairs.
    complex = true;
}

void Matrix::SetDiagonal(double value)
{
    RequireNumbers(*this);
    std::fill(data.begin(), data.end(), 0.0);
    for (int i = 0; i < std::min(rows, cols); ++i)
        SetElement(i, i, value);
}

void Matrix::SetElement(int row, int col, double value)
{
    const qint64 index = Index(row, col);
    data[index] = value;
    if (complex)
        data[index + 1] = 0;
}

void Matrix::SetElementComplex(int row, int col, std::complex<double> value)
{
    // Must precede Index, whose result depends on the kind: element 3 moves from data[3] to
    // data[6].
    MakeComplex();
    const qint64 index = Index(row, col);
    data[index] = value.real();
    data[index + 1] = value.imag();
}

// --- the kind

void Matrix::ToReal()
{
    // The exchange clears the flag and tells what it was. A real matrix is skipped here and in the
    // conversions below, so −3 stays −3 even in ToModulus.
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return z.real(); });
}

void Matrix::ToImaginary()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return z.imag(); });
}

void Matrix::ToModulus()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::abs(z); });
}

void Matrix::ToModulusSquared()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::norm(z); });
}

void Matrix::ToPhase()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::arg(z); });
}

void Matrix::ToPhaseDegrees()
{
    if (std::exchange(complex, false))
        MakeSingle(data, PhaseInDegrees);
}

// --- with a number

Matrix &Matrix::operator+=(double value)
{
    RequireNumbers(*this);
    // In a complex matrix a real summand changes only the real parts, which stand at even
    // positions.
    for (std::size_t i = 0; i < data.size(); i += complex ? 2 : 1)
        data[i] += value;
    return *this;
}

Matrix &Matrix::operator-=(double value)
{
    return *this += -value;
}

Matrix &Matrix::operator*=(double value)
{
    RequireNumbers(*this);
    // A real factor scales real and imaginary parts alike, so the kind doesn't matter.
    for (double &number : data)
        number *= value;
    return *this;
}

Matrix &Matrix::operator/=(double value)
{
    RequireNumbers(*this);
    for (double &number : data)
        number /= value;
    return *this;
}

Matrix &Matrix::operator+=(std::complex<double> value)
{
    RequireNumbers(*this);
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z + value; });
    return *this;
}

Matrix &Matrix::operator-=(std::complex<double> value)
{
    return *this += -value;
}

Matrix &Matrix::operator*=(std::complex<double> value)
{
    RequireNumbers(*this);
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z * value; });
    return *this;
}

Matrix &Matrix::operator/=(std::complex<double> value)
{
    RequireNumbers(*this);
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z / value; });
    return *this;
}

// --- with another matrix

namespace {

/// Pairs the elements by row and column, whatever the orders.
template<typename TCombine>
void CombineElements(Matrix &matrix, const Matrix &other, TCombine combine)
{
    // After this a real target implies a real other, which leaves three cases. The callers have
    // checked the sizes. Each element depends on its own place alone and is read before it is
    // written, so a matrix may be combined with itself.
    if (other.complex)
        matrix.MakeComplex();
    for (int row = 0; row < matrix.rows; ++row) {
        for (int col = 0; col < matrix.cols; ++col) {
            if (!matrix.complex)
                matrix.SetElement(row, col, combine(matrix.Element(row, col), other.Element(row, col)));
            else if (other.complex)
                matrix.SetElementComplex(
                    row, col, combine(matrix.ElementComplex(row, col), other.ElementComplex(row, col)));
            else
                matrix.SetElementComplex(row, col,
                                         combine(matrix.ElementComplex(row, col), other.Element(row, col)));
        }
    }
}

/// The elements row after row; the real parts for T = double.
template<typename T>
std::vector<T> ElementsByRow(const Matrix &matrix)
{
    std::vector<T> elements(std::size_t(matrix.rows) * matrix.cols);
    auto next = elements.begin();
    for (int row = 0; row < matrix.rows; ++row) {
        for (int col = 0; col < matrix.cols; ++col) {
            if constexpr (std::is_same_v<T, double>)
                *next++ = matrix.Element(row, col);
            else
                *next++ = matrix.ElementComplex(row, col);
        }
    }
    return elements;
}

template<typename T>
std::vector<T> SquareProduct(const Matrix &a, const Matrix &b)
{
    const qint64 n = a.rows;
    const std::vector<T> left = ElementsByRow<T>(a), right = ElementsByRow<T>(b);
    std::vector<T> product(left.size());
    constexpr qint64 kStepsPerPiece = 100000;
    // One row of the product costs n · n steps, and a piece gets enough rows for at least 100000:
    // 11 for n = 100, a single one from n = 317 on. n must not be 0, which Multiply ensures by
    // demanding numbers. Pieces write separate rows of product, so they need no lock.
    ParallelRanges(n, kStepsPerPiece / (n * n) + 1, [&](qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i) {
            for (qint64 k = 0; k < n; ++k) {
                const T factor = left[i * n + k];
                // With k outside j, the inner loop walks one row of right and one of product, both
                // in memory order.
                for (qint64 j = 0; j < n; ++j)
                    product[i * n + j] += factor * right[k * n + j];
            }
        }
    });
    return product;
}

} // namespace

Matrix &Matrix::operator+=(const Matrix &other)
{
    RequireNumbers(*this);
    RequireEqualSizes(*this, other, "Attempting to Add Matrix of unequal Size");
    CombineElements(*this, other, [](auto a, auto b) { return a + b; });
    return *this;
}

Matrix &Matrix::operator-=(const Matrix &other)
{
    RequireNumbers(*this);
    RequireEqualSizes(*this, other, "Attempting to Subtract Matrix of unequal Size");
    CombineElements(*this, other, [](auto a, auto b) { return a - b; });
    return *this;
}

void Matrix::DivideElements(const Matrix &other)
{
    RequireNumbers(*this);
    RequireEqualSizes(*this, other, kUnequalOperands);
    CombineElements(*this, other, [](auto a, auto b) { return a / b; });
}

Matrix &Matrix::operator*=(const Matrix &other)
{
    RequireNumbers(*this);
    // Multiply builds its result apart, so other may be this very matrix. The temporary then
    // replaces the whole target.
    return *this = Multiply(*this, other);
}

Matrix Matrix::Multiply(const Matrix &a, const Matrix &b)
{
    RequireNumbers(a);
    RequireEqualSizes(a, b, kUnequalOperands);
    if (a.rows != a.cols)
        throw TScriptException{QStringLiteral("Attempting to Multiply Non-Square Matricies")};
    Matrix result(a.rows, a.cols, a.order, a.complex || b.complex);
    // Unpacks the row-ordered product into the order taken from a: with 3 columns, element 7 goes
    // to row 2, column 1.
    const auto store = [&result](const auto &elements, auto put) {
        for (std::size_t i = 0; i < elements.size(); ++i)
            put(int(i / result.cols), int(i % result.cols), elements[i]);
    };
    if (result.complex)
        store(SquareProduct<TNumber>(a, b),
              [&](int row, int col, TNumber z) { result.SetElementComplex(row, col, z); });
    else
        store(SquareProduct<double>(a, b),
              [&](int row, int col, double v) { result.SetElement(row, col, v); });
    return result;
}

Vector Matrix::MultiplyVector(const Vector &vector) const
{
    // The matrix may be rectangular: the vector needs one number per column, and the result gets
    // one per row.
    if (vector.size != cols)
        throw TScriptException{QStringLiteral("Attempting to Multiply Matrix with Vector of unequal Size")};
    Vector result(rows, complex || vector.complex);
    for (int row = 0; row < rows; ++row) {
        // Summed as complex in either case; for two real operands the imaginary part is dropped.
        TNumber sum;
        for (int col = 0; col < cols; ++col)
            sum += ElementComplex(row, col) * vector.ElementComplex(col);
        result.data[result.complex ? 2 * qint64(row) : row] = sum.real();
        if (result.complex)
            result.data[2 * qint64(row) + 1] = sum.imag();
    }
    return result;
}

// --- determinant and inverse
//
// Up to four rows by cofactors, which give small whole numbers exactly. Their cost
// grows with the factorial, so larger matrices are decomposed.

namespace {

constexpr int kMostRowsByCofactors = 4;

using TRows = std::vector<double>; ///< n × n, row after row

// With n = 3, row 0 and column 1 left out, the entries 3, 5, 6 and 8 remain, still row after row.
TRows Minor(const TRows &matrix, int n, int leftOutRow, int leftOutCol)
{
    TRows minor;
    for (int i = 0; i < n * n; ++i) {
        if (i / n != leftOutRow && i % n != leftOutCol)
            minor.push_back(matrix[i]);
    }
    return minor;
}

double DeterminantByCofactors(const TRows &matrix, int n)
{
    if (n < 2)
        return n < 1 ? 0 : matrix[0];
    if (n == 2)
        return matrix[0] * matrix[3] - matrix[1] * matrix[2];
    double sum = 0;
    // Expands along the first row with alternating signs; each minor is one row smaller, until the
    // 2 × 2 formula ends the recursion.
    for (int col = 0; col < n; ++col) {
        const double term = matrix[col] * DeterminantByCofactors(Minor(matrix, n, 0, col), n - 1);
        sum += col % 2 == 0 ? term : -term;
    }
    return sum;
}

TRows InverseByCofactors(const TRows &matrix, int n)
{
    const double determinant = DeterminantByCofactors(matrix, n);
    TRows inverse(matrix.size());
    for (int row = 0; row < n; ++row) {
        for (int col = 0; col < n; ++col) {
            // For a single number the minor is empty, and DeterminantByCofactors would call that
            // 0. It has to be 1 to give the inverse 1 / a.
            const double minor = n == 1 ? 1 : DeterminantByCofactors(Minor(matrix, n, row, col), n - 1);
            // Stored transposed: in (1, 2; 3, 4), with determinant −2, the minor of row 0 and
            // column 1 is 3, so −3 / −2 = 1.5 goes to row 1, column 0. A determinant of 0 gives
            // infinities or NaN.
            inverse[col * n + row] = ((row + col) % 2 == 0 ? minor : -minor) / determinant;
        }
    }
    return inverse;
}

/// Lower and upper triangle of a matrix with reordered rows, in one.
struct TDecomposition {
    TRows triangles;
    std::vector<int> order; ///< given row in each place
    double determinant = 1; ///< of a large matrix also 0 because it is so small
    bool isSingular = true; ///< not decomposed

    // Gaussian elimination in place: step k brings a pivot to row k and clears the column below
    // it. The multipliers are kept where the zeros would stand, so triangles ends with the upper
    // triangle and, below the diagonal, the lower one, whose diagonal of ones isn't stored.
    TDecomposition(const TRows &matrix, int n) : triangles(matrix), order(n)
    {
        std::vector<double> largest(n);
        for (int i = 0; i < n * n; ++i)
            largest[i / n] = std::max(largest[i / n], std::fabs(matrix[i]));
        for (int i = 0; i < n; ++i)
            order[i] = i;

        const auto at = [&](int row, int col) -> double & { return triangles[std::size_t(row) * n + col]; };
        for (int k = 0; k < n; ++k) {
            // Pivots are judged in parts of the largest entry that their row was given.
            const auto size = [&](int row) {
                // Rows (1, 1000) and (1, 1) score 0.001 and 1 in the first column, so the second
                // becomes the pivot although the entries are equal. largest keeps the given row
                // order, hence the way through order. A row of zeros scores 0 instead of 0 / 0.
                return largest[order[row]] == 0 ? 0 : std::fabs(at(row, k)) / largest[order[row]];
            };
            int pivot = k;
            for (int row = k + 1; row < n; ++row) {
                if (size(row) > size(pivot))
                    pivot = row;
            }
            // The negation also catches NaN, which is handed on as the determinant; a pivot that
            // is merely too small gives 0. isSingular stays true in both cases.
            if (!(size(pivot) >= 1e-14)) {
                determinant = std::isnan(size(pivot)) ? size(pivot) : 0;
                return;
            }
            if (pivot != k) {
                // Whole rows are exchanged, so that the multipliers of earlier steps move along.
                // Each exchange flips the sign of the determinant.
                std::swap_ranges(&at(k, 0), &at(k, 0) + n, &at(pivot, 0));
                std::swap(order[k], order[pivot]);
                determinant = -determinant;
            }
            determinant *= at(k, k);
            for (int row = k + 1; row < n; ++row) {
                const double factor = at(row, k) /= at(k, k);
                for (int col = k + 1; col < n; ++col)
                    at(row, col) -= factor * at(k, col);
            }
        }
        isSingular = false;
    }
};

TRows InverseByDecomposition(const TRows &matrix, int n)
{
    const TDecomposition parts(matrix, n);
    // A singular matrix shows in the result alone, which is filled with NaN.
    if (parts.isSingular)
        return TRows(matrix.size(), std::numeric_limits<double>::quiet_NaN());
    // All columns of the identity are solved for together, row by row.
    TRows inverse(matrix.size());
    const auto row = [&](int i) { return inverse.begin() + std::ptrdiff_t(i) * n; };
    const auto subtract = [&](int from, int what) {
        const double factor = parts.triangles[std::size_t(from) * n + what];
        std::transform(row(from), row(from) + n, row(what), row(from),
                       [factor](double a, double b) { return a - factor * b; });
    };
    for (int i = 0; i < n; ++i) {
        // Row i of the reordered identity has its 1 in the column of the given row that came to
        // place i. The finished rows above are then subtracted by the lower triangle; its diagonal
        // is 1, so nothing is divided.
        row(i)[parts.order[i]] = 1;
        for (int k = 0; k < i; ++k)
            subtract(i, k);
    }
    // Runs upward, because row i needs the finished rows below it before it is divided by its
    // pivot.
    for (int i = n - 1; i >= 0; --i) {
        for (int k = i + 1; k < n; ++k)
            subtract(i, k);
        const double pivot = parts.triangles[std::size_t(i) * n + i];
        std::for_each(row(i), row(i) + n, [pivot](double &value) { value /= pivot; });
    }
    return inverse;
}

} // namespace

double Matrix::Determinant() const
{
    if (rows != cols) {
        ShowMessage(QStringLiteral("The Matrix is not square"));
        return 0;
    }
    const TRows elements = ElementsByRow<double>(*this);
    return rows <= kMostRowsByCofactors ? DeterminantByCofactors(elements, rows)
                                        : TDecomposition(elements, rows).determinant;
}

void Matrix::Invert(Matrix &output) const
{
    // Mismatched sizes bring up a message and leave output as it was, whereas the operators throw.
    if (rows != cols) {
        ShowMessage(QStringLiteral("The Input Matrix is not square"));
        return;
    }
    if (output.rows != rows || output.cols != cols) {
        ShowMessage(QStringLiteral("The two Input Matricies do not have the same dimensions"));
        return;
    }
    // Being a copy, it lets output be this same matrix. SetElement later stores in output's own
    // order and clears the imaginary parts if output is complex.
    const TRows elements = ElementsByRow<double>(*this);
    const TRows inverse = rows <= kMostRowsByCofactors ? InverseByCofactors(elements, rows)
                                                       : InverseByDecomposition(elements, rows);
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < cols; ++col)
            output.SetElement(row, col, inverse[std::size_t(row) * cols + col]);
    }
}

Matrix Matrix::Transposed() const
{
    Matrix result(cols, rows, order, complex);
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < cols; ++col) {
            if (complex)
                result.SetElementComplex(col, row, ElementComplex(row, col));
            else
                result.SetElement(col, row, Element(row, col));
        }
    }
    return result;
}

void Matrix::TransposeInPlace()
{
    *this = Transposed();
}

void Matrix::ColumnNormsSquared(double *out) const
{
    // Counts the doubles from one row to the next within a column: for 4 real columns, 4 in
    // row-major order and 1 in column-major. A single row needs no step.
    const int stride = rows > 1 ? int(Index(1, 0)) : 1;
    for (int col = 0; col < cols; ++col) {
        const double norm = rows > 0 ? VectorNorm2(rows, data.data() + Index(0, col), stride) : 0;
        out[col] = norm * norm;
    }
}

void Matrix::Print() const
{
    if (data.empty()) {
        WriteToLog(QStringLiteral("\nMatrix is not yet defined"));
        return;
    }
    const double largest = Largest(data);
    QString text = QString::asprintf("\n------------\nMatrix rows: %d , cols: %d\n", rows, cols);
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < cols; ++col) {
            const TNumber z = ElementComplex(row, col);
            const QString real = PrintedNumber(z.real(), largest);
            text += complex ? "    (" + real + ',' + PrintedNumber(z.imag(), largest) + ')' : "    " + real;
        }
        text += '\n';
    }
    WriteToLog(text + QStringLiteral("-----------\n"));
}

Matrix NewRandomMatrix(int rows, int cols)
{
    Matrix matrix(rows, cols, Matrix::kColumnMajor);
    for (int row = 0; row < rows; ++row) {
        // Gives multiples of 100 / 32768, from 0 to just under 100. std::rand repeats its sequence
        // for the same seed, and so the matrix repeats too.
        for (int col = 0; col < cols; ++col)
            matrix.SetElement(row, col, std::rand() % 32768 / 32768.0 * 100);
    }
    return matrix;
}
