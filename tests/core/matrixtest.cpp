/*
 * Tests the script language's matrices and vectors, the fixed 4x4 matrices, the solvers for linear
 * equations and the spirals of pixel offsets. Expected elements are written row after row and
 * compared through element access, so a test reads the same for either storage order; direct looks
 * at the data check the storage itself. Errors arrive in two ways: as a script exception that ends
 * the operation, or as a recorded message after which the test carries on.
 */
#include "core/array.h"
#include "core/errors.h"
#include "core/leastsquares.h"
#include "core/matrix.h"
#include "core/matrix4.h"
#include "core/numbers.h"
#include "core/spiral.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>
#include <functional>
#include <random>

// Lets a function be stored as a column of the test data.
Q_DECLARE_METATYPE(std::function<void()>)

using TNumber = std::complex<double>;

/// Matrices and vectors of the script language, and the small fixed ones.
class TMatrixTest : public QObject {
    Q_OBJECT
private slots:
    void assignment();
    void ordersMix();
    void complexElements();
    void failures_data();
    void failures();
    void products();
    void smallInverses();
    void largeInverse();
    void singularMatrices();
    void printing();
    void vectors();
    void rotations();
    void linearEquations();
    void leastSquares();
    void shortestSolution();
    void spirals();
    void thresholdedSpiral();
};

namespace {

// Elements are set by row and column, whatever the storage order: with 3 columns the value number
// 4 goes to row 1, column 1. An empty list sets nothing.
Matrix Made(int rows, int cols, std::initializer_list<double> byRow, int order = Matrix::kRowMajor)
{
    Matrix matrix(rows, cols, order);
    int i = 0;
    for (double value : byRow) {
        matrix.SetElement(i / cols, i % cols, value);
        ++i;
    }
    return matrix;
}

/// Largest difference from the expected elements, given row after row.
double Difference(const Matrix &matrix, std::initializer_list<double> byRow)
{
    // A wrong number of elements starts at 1e30, which no tolerance lets pass.
    double difference = byRow.size() == std::size_t(matrix.rows) * matrix.cols ? 0 : 1e30;
    int i = 0;
    for (double value : byRow) {
        difference =
            std::max(difference, std::fabs(matrix.Element(i / matrix.cols, i % matrix.cols) - value));
        ++i;
    }
    return difference;
}

} // namespace

void TMatrixTest::assignment()
{
    const Matrix source = Made(2, 2, {1, 2, 3, 4}, Matrix::kColumnMajor), other = Made(2, 2, {5, 6, 7, 8});
    Matrix declared;
    // A matrix without a size takes that of the source but keeps its own storage order.
    declared = source;
    QVERIFY(declared.order == Matrix::kRowMajor && declared.rows == 2);
    QCOMPARE(Difference(declared, {1, 2, 3, 4}), 0.0);
    // Resizing to the present size must keep the values. A real change of size, further down,
    // clears them and makes the matrix real again.
    declared.Resize(2, 2);
    QCOMPARE(declared.Element(1, 1), 4.0);
    declared.MakeComplex();
    declared = other;
    QCOMPARE(declared.ElementComplex(1, 0), TNumber(7, 0));
    declared.Resize(1, 2);
    QVERIFY(!declared.complex && Difference(declared, {0, 0}) == 0);

    Matrix wide(2, 3);
    // The diagonal ends at the shorter side.
    wide.SetDiagonal(2.5);
    QCOMPARE(Difference(wide, {2.5, 0, 0, 0, 2.5, 0}), 0.0);
}

void TMatrixTest::ordersMix()
{
    Matrix byRow = Made(2, 3, {1, 2, 3, 4, 5, 6}),
           byColumn = Made(2, 3, {10, 20, 30, 40, 50, 60}, Matrix::kColumnMajor);
    // Stored by column, the second number is row 1, column 0, hence 40 and not 20.
    QCOMPARE(byColumn.data[1], 40.0);
    // Elements must be paired by row and column. Pairing them by place in memory would add 40 to
    // the 2.
    byRow += byColumn;
    QCOMPARE(Difference(byRow, {11, 22, 33, 44, 55, 66}), 0.0);
    byColumn = byRow;
    QCOMPARE(byColumn.data[1], 44.0);
    byColumn.DivideElements(Made(2, 3, {11, 11, 11, 11, 11, 11}));
    QCOMPARE(Difference(byColumn.Transposed(), {1, 4, 2, 5, 3, 6}), 0.0);
    double norms[3];
    // Writes one number per column, so norms needs room for 3. The elements are 1 to 6 by now: 1 +
    // 16 = 17 for the first column and 9 + 36 = 45 for the last.
    byColumn.ColumnNormsSquared(norms);
    QVERIFY(std::fabs(norms[0] - 17) < 1e-12 && std::fabs(norms[2] - 45) < 1e-12);
}

void TMatrixTest::complexElements()
{
    Matrix matrix = Made(1, 2, {1, 2});
    // One complex element turns the whole matrix complex; the others keep their value with an
    // imaginary part of 0.
    matrix.SetElementComplex(0, 1, {0, 1});
    QVERIFY(matrix.complex);
    QCOMPARE(matrix.ElementComplex(0, 0), TNumber(1, 0));
    // The elements 1 and i become i and -1. Subtracting 1 then gives -1 + i and -2, whose phases
    // are 135 and 180 degrees.
    matrix *= TNumber(0, 1);
    matrix -= Made(1, 2, {1, 1});
    QCOMPARE(matrix.ElementComplex(0, 0), TNumber(-1, 1));
    QCOMPARE(matrix.ElementComplex(0, 1), TNumber(-2, 0));
    matrix.ToPhaseDegrees();
    QCOMPARE(Difference(matrix, {135, 180}), 0.0);
    // The matrix holds real phases now, and a further call must leave them alone instead of taking
    // the phase of 135, which would be 0.
    matrix.ToPhase();
    QCOMPARE(matrix.Element(0, 0), 135.0);
}

void TMatrixTest::failures_data()
{
    QTest::addColumn<std::function<void()>>("run");
    QTest::addColumn<QString>("text");
    // The function is only stored here and runs later in failures. The expected text doubles as
    // the name of the row.
    const auto row = [](std::function<void()> run, const char *text) {
        QTest::newRow(text) << run << QString(text);
    };
    row([] { const Matrix b(2, 2); Matrix a(3, 3); a = b; },
        "Attempting to Equate Two Matricies of unequal Size");
    row([] { Matrix a; a += 1; }, "Matrix is not Defined");
    row([] { Matrix a(2, 2); a += Matrix(2, 3); }, "Attempting to Add Matrix of unequal Size");
    row([] { Matrix::Multiply(Matrix(2, 3), Matrix(2, 3)); }, "Attempting to Multiply Non-Square Matricies");
    row([] { Matrix::Multiply(Matrix(2, 2), Matrix(3, 3)); },
        "Attempting to operate on Matricies of unequal Size");
    row([] { Matrix(2, 2).MultiplyVector(Vector(3)); },
        "Attempting to Multiply Matrix with Vector of unequal Size");
    // Sides have to be checked one by one, since the product of -1 and -1 is a harmless 1.
    row([] { Matrix(-1, -1); }, "Could not allocate object Matrix. Terminating");
    // 4e18 elements still fit in a signed 64-bit number, but their size in bytes does not. The
    // blank at the end of the text keeps the row's name apart from the one above and is trimmed
    // before comparing.
    row([] { Matrix(2000000000, 2000000000); }, "Could not allocate object Matrix. Terminating ");
    row([] { const Vector b(3); Vector a(2); a = b; }, "Attempting to Equate Two Vectors of unequal Size");
    row([] { Vector a(2); a *= Vector(3); }, "Attempting to operate on Vectors of unequal Size");
    row([] { Vector(-5); }, "Could not allocate object Vector. Terminating");
}

void TMatrixTest::failures()
{
    QFETCH(std::function<void()>, run);
    QFETCH(QString, text);
    // Keeps no text if run throws nothing, so a missing exception fails the comparison as well.
    QString thrown;
    try {
        run();
    } catch (const TScriptException &exception) {
        thrown = exception.text;
    }
    QCOMPARE(thrown, text.trimmed());
}

void TMatrixTest::products()
{
    // The factors are stored in different orders, yet the first element must be 1 * 5 + 2 * 7 =
    // 19.
    const Matrix a = Made(2, 2, {1, 2, 3, 4}), b = Made(2, 2, {5, 6, 7, 8}, Matrix::kColumnMajor);
    QCOMPARE(Difference(Matrix::Multiply(a, b), {19, 22, 43, 50}), 0.0);
    Matrix turned = b;
    turned *= TNumber(0, 1);
    // A real matrix times a complex one gives a complex result: 3 * 5i + 4 * 7i = 43i.
    QCOMPARE(Matrix::Multiply(a, turned).ElementComplex(1, 0), TNumber(0, 43));

    Vector vector(2);
    vector.data = {1, 10};
    QCOMPARE(a.MultiplyVector(vector).data, (std::vector<double>{21, 43}));
}

void TMatrixTest::smallInverses()
{
    QCOMPARE(Made(2, 2, {1, 2, 3, 4}).Determinant(), -2.0);
    Matrix inverse(2, 2, Matrix::kColumnMajor);
    // The result goes into a matrix stored by column. The determinant is 4 * 6 - 7 * 2 = 10, so
    // the first element is 6 / 10.
    Made(2, 2, {4, 7, 2, 6}).Invert(inverse);
    QVERIFY(Difference(inverse, {0.6, -0.7, -0.2, 0.4}) < 1e-15);
    // Wrong shapes are reported by message, not by exception, and a determinant that doesn't exist
    // comes back as 0.
    Made(2, 3, {}).Invert(inverse);
    Matrix(3, 3).Invert(inverse);
    QCOMPARE(Matrix(2, 3).Determinant(), 0.0);
    QCOMPARE(Recorded().messages, QStringList({"The Input Matrix is not square",
                                               "The two Input Matricies do not have the same dimensions",
                                               "The Matrix is not square"}));
}

void TMatrixTest::largeInverse()
{
    std::mt19937 generator(5);
    std::uniform_real_distribution<double> distribution(-1, 1);
    for (int n : {1, 3, 5, 12}) {
        // The last argument is the storage order, so odd sizes use another one than size 12.
        Matrix matrix(n, n, n % 2);
        for (double &value : matrix.data)
            value = distribution(generator);
        Matrix inverse(n, n);
        matrix.Invert(inverse);
        const Matrix product = Matrix::Multiply(matrix, inverse);
        for (int row = 0; row < n; ++row) {
            for (int col = 0; col < n; ++col)
                QVERIFY(std::fabs(product.Element(row, col) - (row == col)) < 1e-9);
        }
        // The determinants of a matrix and its inverse multiply to 1, which needs no second way of
        // computing them.
        QVERIFY(std::fabs(matrix.Determinant() * inverse.Determinant() - 1) < 1e-9);
    }
    // The determinant is too small for a double, but nothing is singular.
    Matrix small(120, 120), inverse(120, 120);
    // The determinant would be 1e-360, which a double turns into 0. Invert must therefore not take
    // a determinant of 0 as a sign that there is no inverse.
    small.SetDiagonal(0.001);
    small.Invert(inverse);
    QCOMPARE(inverse.Element(119, 119), 1000.0);
    // The sign follows the exchanged rows.
    Matrix exchanged(6, 6);
    exchanged.SetDiagonal(2);
    // In row order the first two runs of 6 numbers are rows 0 and 1. One exchange turns 2 to the
    // power of 6 into -64.
    std::swap_ranges(exchanged.data.begin(), exchanged.data.begin() + 6, exchanged.data.begin() + 6);
    QCOMPARE(exchanged.Determinant(), -64.0);
}

void TMatrixTest::singularMatrices()
{
    for (int n : {2, 6}) {
        Matrix matrix(n, n), inverse(n, n);
        // Each row is a multiple of the first, so the determinant is 0 apart from rounding, as 0.1
        // has no exact binary form.
        for (int i = 0; i < n * n; ++i)
            matrix.data[i] = 0.1 * (i / n + 1) * (i % n + 3);
        QVERIFY(std::fabs(matrix.Determinant()) < 1e-15);
        // A matrix of zeros raises no exception; the result shows the failure by elements that
        // aren't finite.
        Matrix(n, n).Invert(inverse);
        QVERIFY(!std::isfinite(inverse.Element(0, 0)));
        // A NaN must come through to the determinant and not be mistaken for a zero.
        matrix.SetElement(1, 1, NAN);
        QVERIFY(std::isnan(matrix.Determinant()));
    }
}

void TMatrixTest::printing()
{
    Matrix().Print();
    Matrix matrix = Made(2, 1, {1, -2.346});
    matrix.Print();
    matrix.MakeComplex();
    matrix.Print();
    // Eight numbers fill a line, so the ninth tests the break.
    Vector vector(9);
    vector.Print();
    QCOMPARE(
        Recorded().log,
        QString("\nMatrix is not yet defined"
                "\n------------\nMatrix rows: 2 , cols: 1\n    1.00\n    -2.35\n-----------\n"
                "\n------------\nMatrix rows: 2 , cols: 1\n    (1.00,0.00)\n    (-2.35,0.00)\n-----------\n"
                "\n------------\nVector size: 9 \n"
                "\n      0.00      0.00      0.00      0.00      0.00      0.00      0.00      0.00"
                "\n      0.00\n------------\n"));
}

void TMatrixTest::vectors()
{
    Vector vector(3);
    vector.data = {1, 3, 2};
    vector.Sort(false);
    QCOMPARE(vector.data, (std::vector<double>{3, 2, 1}));
    Vector other(3, true);
    other.data = {0, 1, 1, 0, 2, 2};
    // Multiplies element by element and makes the vector complex: 3 * i, 2 * 1 and 1 * (2 + 2i).
    vector *= other;
    QCOMPARE(vector.data, (std::vector<double>{0, 3, 2, 0, 2, 2}));
    // Complex elements are ordered by modulus, here 2, 2.83 and 3, and their parts move together.
    vector.Sort(true);
    QCOMPARE(vector.data, (std::vector<double>{2, 0, 2, 2, 0, 3}));
    QCOMPARE(vector.Length(), std::sqrt(21.0));
    // A resized vector is cleared but stays complex, unlike a matrix, so two elements take four
    // numbers.
    vector.Resize(2);
    QVERIFY(vector.complex && vector.data == std::vector<double>(4));
    QVERIFY(!Vector(0, true).complex && Vector().Length() == 0);
}

void TMatrixTest::rotations()
{
    Matrix4 turn, back, product;
    Matrix4RotationZ(30, turn);
    // An offset beside the rotation. The inverse must turn back by 30 degrees and leave the 7 out.
    turn(0, 3) = 7;
    Matrix4InvertRotation(turn, back);
    Matrix4RotationZ(-30, product);
    for (int i = 0; i < 11; ++i)
        QVERIFY(std::fabs(back.values[i] - product.values[i]) < 1e-15);
    QVERIFY(back(0, 3) == 0 && back(3, 3) == 1);

    const double vector[4] = {1, 2, 3, 0};
    double turned[4];
    // The table fixes the sense of rotation: 90 degrees about x takes (1, 2, 3) to (1, 3, -2), so
    // the new y is the old z.
    const struct {
        void (*rotation)(double, Matrix4 &);
        double degrees;
        std::array<double, 3> turned;
    } rows[] = {
        {Matrix4RotationX, 90, {1, 3, -2}},  {Matrix4RotationY, 90, {-3, 2, 1}},
        {Matrix4RotationZ, 90, {2, -1, 3}},  {Matrix4RotationX, -180, {1, -2, -3}},
        {Matrix4RotationZ, 270, {-2, 1, 3}},
    };
    for (const auto &row : rows) {
        row.rotation(row.degrees, turn);
        Matrix4TransformVector(turned, turn, vector);
        // Compared without tolerance: at multiples of 90 degrees sine and cosine must be exactly
        // 0, 1 or -1, not the 6e-17 that cos(pi / 2) gives.
        QVERIFY(std::equal(row.turned.begin(), row.turned.end(), turned));
    }
    Matrix4Diagonal(back, 1);
    Matrix4Multiply(product, back, turn);
    QVERIFY(std::equal(product.values, product.values + 15, turn.values));
}

void TMatrixTest::linearEquations()
{
    Matrix4 matrix;
    const double rows[3][3] = {{2, 1, 0}, {1, 3, 1}, {0, 1, 4}};
    for (int i = 0; i < 9; ++i)
        matrix(i / 3, i % 3) = rows[i / 3][i % 3];
    Vector3 solution;
    // The right-hand side belongs to (1, 2, 3): 2 + 2 = 4, 1 + 6 + 3 = 10 and 2 + 12 = 14.
    QVERIFY(Solve3LinearEquation(matrix, {4, 10, 14}, solution));
    QVERIFY(std::fabs(solution.x - 1) + std::fabs(solution.y - 2) + std::fabs(solution.z - 3) < 1e-14);
    // Without a unique solution the solver returns false and records a message.
    Matrix4Zero(matrix);
    QVERIFY(!Solve3LinearEquation(matrix, {1, 1, 1}, solution));
    QCOMPARE(Recorded().messages.last(), QString("\nDeterminant = 0 in Solve3LinearEquation"));
}

/// Columns of very different sizes, in a system that has no exact solution: what is left stands
/// at right angles to all of them.
void TMatrixTest::leastSquares()
{
    constexpr int kRows = 500, kCols = 20;
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    Matrix a(kRows, kCols, Matrix::kColumnMajor);
    Vector expected(kCols), b(kRows);
    for (int col = 0; col < kCols; ++col) {
        // The unknowns grow by a factor of 8 per column while the columns shrink by the same, down
        // to 2 to the power of -57. All of them thus matter about equally in b, and a solver that
        // drops small columns would lose real unknowns.
        expected.data[std::size_t(col)] = std::ldexp(1 + 0.1 * col, 3 * col);
        for (int row = 0; row < kRows; ++row)
            a.SetElement(row, col, std::ldexp(normal(random), -3 * col));
    }
    // Made free of the columns by the solver itself, then added.
    Vector noise(kRows);
    for (double &value : noise.data)
        value = normal(random);
    b = a.MultiplyVector(expected);
    b += noise;
    // Takes off the part of the noise that the columns can reproduce. The rest is at right angles
    // to them and can't shift the solution, so expected remains the right answer although no
    // solution reproduces b.
    b -= a.MultiplyVector(SolveLeastSquares(a, noise));
    const Vector solution = SolveLeastSquares(a, b);
    for (int col = 0; col < kCols; ++col) {
        double product = 0, size = 0;
        const Vector fitted = a.MultiplyVector(solution);
        for (int row = 0; row < kRows; ++row) {
            product += a.Element(row, col) * (b.data[std::size_t(row)] - fitted.data[std::size_t(row)]);
            size += std::pow(a.Element(row, col), 2);
        }
        // Divided by the length of the column, because an absolute limit would mean nothing for
        // sizes so far apart.
        QVERIFY(std::abs(product) < 1e-9 * std::sqrt(size));
        QVERIFY(std::abs(solution.data[std::size_t(col)] / expected.data[std::size_t(col)] - 1) < 1e-9);
    }
}

/// Fewer equations than unknowns, equal columns and one of zeros.
void TMatrixTest::shortestSolution()
{
    // Where many solutions fit equally well, the shortest is expected. In the second system the
    // same row should give 2 and 4, so the best fit is 3, spread as 3 * (1, 100) / 10001, and the
    // column of zeros gets 0. In the third, the last column is the sum of the others: x = y = 1 -
    // z is shortest at z = 2/3.
    const struct { int rows, cols; std::vector<double> a, b, expected; } systems[] = {
        {1, 2, {3, 4}, {25}, {3, 4}},
        {2, 3, {1, 100, 0, 1, 100, 0}, {2, 4}, {3 / 10001.0, 300 / 10001.0, 0}},
        {3, 3, {1, 0, 1, 0, 1, 1, 1, 1, 2}, {1, 1, 2}, {1 / 3.0, 1 / 3.0, 2 / 3.0}},
        {2, 2, {0, 0, 0, 0}, {1, 1}, {0, 0}},
    };
    for (const auto &system : systems) {
        Matrix a(system.rows, system.cols);
        a.data = system.a;
        Vector b(system.rows);
        b.data = system.b;
        const Vector solution = SolveLeastSquares(a, b);
        for (int i = 0; i < system.cols; ++i)
            QVERIFY(std::abs(solution.data[std::size_t(i)] - system.expected[std::size_t(i)]) < 1e-12);
    }
}

void TMatrixTest::spirals()
{
    using TOffsets = std::vector<std::pair<int, int>>;
    // The order of the offsets is part of the test, and it isn't strictly by distance: TSpiral(3)
    // has (2, 0) before (1, 1). For the longer spirals the list holds just the beginning, and the
    // count stands for the rest.
    const struct { TSpiral spiral; int count; TOffsets first; } rows[] = {
        {TSpiral(0), 0, {}},
        {TSpiral(1), 1, {{0, 0}}},
        {TSpiral(2), 2, {{0, 0}, {-1, 0}}},
        {TSpiral(3), 11, {{0, 0}, {-1, 0}, {0, -1}, {1, -1}, {1, 0}, {2, 0}, {2, 1}, {1, 1}}},
        {TSpiral(10), 285, {{0, 0}, {0, -1}, {1, 0}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {1, -1}, {1, 1}}},
        {TSpiral(), 309, {{0, 0}, {0, -1}, {-1, -1}, {-1, 0}, {-2, -1}, {-2, 0}, {-1, 1}, {0, 1}}},
    };
    for (const auto &row : rows) {
        QCOMPARE(row.spiral.count, row.count);
        for (size_t i = 0; i < row.first.size(); ++i)
            QCOMPARE(std::pair(row.spiral.dx[i], row.spiral.dy[i]), row.first[i]);
    }
}

void TMatrixTest::thresholdedSpiral()
{
    TArray array(30, 20, TArray::kReal);
    // The array holds zeros, so no offset reaches 0.1. With -1 as the limit all of them pass, and
    // the plain spiral must come out in the same order.
    QCOMPARE(TSpiral(10, array, 0.1f).count, 0);
    QCOMPARE(TSpiral(10, array, -1).dx, TSpiral(10).dx);
    *array.ElementPtrWrapped(-2, -3) = 1;
    // Offsets are taken from element (0, 0) and wrap around the borders, so the 1 set at column
    // 28, row 17 belongs to the offset (-2, -3).
    const TSpiral one(10, array, 0.5f);
    QVERIFY(one.count == 1 && one.dx[0] == -2 && one.dy[0] == -3);
}

TAVRO_TEST(TMatrixTest)
#include "matrixtest.moc"
