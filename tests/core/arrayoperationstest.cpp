/*
 * Checks TArray in three groups: arithmetic, functions and convolution; transforms and the place
 * of the origin; sampling, resizing and coordinate maps. Made builds arrays from written values
 * and Random gives repeatable noise. Results are compared with hand-worked numbers or with a slow,
 * direct calculation of the same thing, by AreNear where rounding is expected. Functions ending in
 * _data supply the rows with which Qt Test runs the function of the same name.
 */
#include "core/array.h"
#include "core/array3d.h"
#include "core/kernelmatrix.h"
#include "core/vectorkernels.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

// Lets a function be a column of test data. It has to stand outside any namespace and before the
// first use of the type.
Q_DECLARE_METATYPE(std::function<void(TArray &)>)

namespace {

using TFloats = std::vector<float>;
using TComplex = std::complex<float>;

TFloats Values(const TArray &array)
{
    return {array.Read(), array.Read() + array.FloatCount()};
}

// More values than pixels make the array complex: four values for 2 x 1 are two complex numbers.
// The array reads from the bare pointer, so there must be one value for each pixel, or two for a
// complex array.
TArray Made(int width, int height, const TFloats &values)
{
    const bool complex = int(values.size()) > width * height;
    return TArray(width, height, complex ? TArray::kComplex : TArray::kReal, values.data());
}

TArray Random(int width, int height, int kind)
{
    TArray array(width, height, kind);
    // The width is the seed, so the same size and kind give the same values again.
    // sharedCopiesStay relies on this to rebuild an original.
    std::mt19937 generator(width);
    std::uniform_real_distribution<float> distribution(-1, 1);
    std::generate_n(array.Write(), array.FloatCount(), [&] { return distribution(generator); });
    return array;
}

bool AreNear(const TFloats &a, const TFloats &b, float tolerance = 1e-5f)
{
    // The tolerance is absolute up to 1 and relative above, so 100 may be missed by 0.001. It is
    // measured against the second list, which should be the expected one. Lists of unequal length
    // and values that are not numbers fail.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [tolerance](float x, float y) {
        return std::fabs(x - y) <= tolerance * std::max(1.0f, std::fabs(y));
    });
}

} // namespace

/// Arithmetic, functions and convolution.
class TArrayMathTest : public QObject {
    Q_OBJECT
private slots:
    void twoArrays_data();
    void twoArrays();
    void constants_data();
    void constants();
    void wholeQuotients();
    void unequalCounts();
    void sharedCopiesStay();
    void functions_data();
    void functions();
    void convolution();
    void vectorKernels();
};

void TArrayMathTest::twoArrays_data()
{
    QTest::addColumn<QVector<float>>("a");
    QTest::addColumn<QVector<float>>("b");
    QTest::newRow("real, real") << QVector<float>{6, -3} << QVector<float>{2, 4};
    QTest::newRow("complex, complex") << QVector<float>{1, 2, 3, -4} << QVector<float>{2, 1, -1, 3};
    QTest::newRow("complex, real") << QVector<float>{1, 2, 3, -4} << QVector<float>{2, 4};
    QTest::newRow("real, complex") << QVector<float>{6, -3} << QVector<float>{2, 1, -1, 3};
}

void TArrayMathTest::twoArrays()
{
    QFETCH(QVector<float>, a);
    QFETCH(QVector<float>, b);
    // One array lies and the other stands: only the counts have to agree.
    const TArray left = Made(2, 1, {a.begin(), a.end()}), right = Made(1, 2, {b.begin(), b.end()});
    // One complex operand is enough to make the result complex, even if the array that is changed
    // was real.
    const bool complex = left.isComplex || right.isComplex;

    // Each operation is paired with the same one on complex numbers of double precision, which
    // serves as reference for all mixtures of kinds.
    const struct {
        std::function<void(TArray &)> change;
        std::function<std::complex<double>(std::complex<double>, std::complex<double>)> expected;
    } rows[] = {
        {[&](TArray &array) { array += right; }, std::plus<>()},
        {[&](TArray &array) { array -= right; }, std::minus<>()},
        {[&](TArray &array) { array *= right; }, std::multiplies<>()},
        {[&](TArray &array) { array /= right; }, std::divides<>()},
        {[&](TArray &array) { array = TArray::Multiply(array, right); }, std::multiplies<>()},
    };
    for (const auto &row : rows) {
        // The operators work in place, so each row needs a new copy of the left side.
        TArray result = left;
        row.change(result);
        QCOMPARE(result.isComplex, complex);
        TFloats expected;
        for (int i = 0; i < 2; ++i) {
            // A real element counts as a complex one without imaginary part. In the last mixture
            // the first quotient is 6 / (2 + i) = 2.4 - 1.2i.
            const auto element = [i](const TArray &array) {
                const float *const z = array.Read() + (array.isComplex ? 2 * i : i);
                return std::complex<double>(z[0], array.isComplex ? z[1] : 0);
            };
            const std::complex<double> value = row.expected(element(left), element(right));
            expected.push_back(float(value.real()));
            if (complex)
                expected.push_back(float(value.imag()));
        }
        QVERIFY(AreNear(Values(result), expected));
    }
}

void TArrayMathTest::constants_data()
{
    QTest::addColumn<std::function<void(TArray &)>>("change");
    QTest::addColumn<QVector<float>>("real");    // of (6, −7.9)
    QTest::addColumn<QVector<float>>("complex"); // of (6 − 7.9 i)
    const auto row = [](const char *name, std::function<void(TArray &)> change, QVector<float> real,
                        QVector<float> complex) { QTest::newRow(name) << change << real << complex; };
    // A real constant is added to the real part alone, so -7.9 stays as the imaginary part.
    row("+ 1.5", [](TArray &a) { a += 1.5f; }, {7.5, -6.4f}, {7.5, -7.9f});
    row("- 1.5", [](TArray &a) { a -= 1.5f; }, {4.5, -9.4f}, {4.5, -7.9f});
    row("* 2", [](TArray &a) { a *= 2.0f; }, {12, -15.8f}, {12, -15.8f});
    row("/ 2", [](TArray &a) { a /= 2.0f; }, {3, -3.95f}, {3, -3.95f});
    row("* 0", [](TArray &a) { a *= 0.0f; }, {0, 0}, {0, 0});
    // Division by zero leaves the array as it is.
    row("/ 0", [](TArray &a) { a /= 0.0f; }, {6, -7.9f}, {6, -7.9f});
    // Both sides are cut to whole numbers first: -7.9 % 2.5 becomes -7 % 2 = -1.
    row("% 2.5", [](TArray &a) { a %= 2.5f; }, {0, -1}, {0, -1});
    // The divisor is cut to 0, and the values stay as they are.
    row("% 0.5", [](TArray &a) { a %= 0.5f; }, {6, -7.9f}, {6, -7.9f});
    // A complex constant makes a real array complex, hence four expected values in the first list.
    row("+ i", [](TArray &a) { a += TComplex(0, 1); }, {6, 1, -7.9f, 1}, {6, -6.9f});
    row("- i", [](TArray &a) { a -= TComplex(0, 1); }, {6, -1, -7.9f, -1}, {6, -8.9f});
    row("* i", [](TArray &a) { a *= TComplex(0, 1); }, {0, 6, 0, -7.9f}, {7.9f, 6});
    row("/ i", [](TArray &a) { a /= TComplex(0, 1); }, {0, -6, 0, 7.9f}, {-7.9f, -6});
    // A real value is compared with its sign, so -7.9 is not above 3. The complex number has the
    // modulus 9.92 and is scaled by 3 / 9.92, which keeps its phase.
    row("clip above", [](TArray &a) { a.ClipModulusAbove(3); }, {3, -7.9f}, {1.814483f, -2.389070f});
    // The lower limit lifts the real -7.9 to -1. It cannot touch the complex number, whose modulus
    // is never negative.
    row("clip", [](TArray &a) { a.ClipModulus(-1, 3); }, {3, -1}, {1.814483f, -2.389070f});
}

void TArrayMathTest::constants()
{
    QFETCH(std::function<void(TArray &)>, change);
    QFETCH(QVector<float>, real);
    QFETCH(QVector<float>, complex);
    // The same two values, once as two real pixels and once as a single complex one.
    TArray first = Made(2, 1, {6, -7.9f}), second = Made(1, 1, {6, -7.9f});
    change(first);
    change(second);
    QVERIFY(AreNear(Values(first), {real.begin(), real.end()}));
    QVERIFY(AreNear(Values(second), {complex.begin(), complex.end()}));
    // The constant decides whether the real array turns complex, and the length of the expected
    // list tells which is right.
    QCOMPARE(first.isComplex, real.size() == 4);
}

/// The product with an inverse is a little less, of which nothing is left when it is cut.
void TArrayMathTest::wholeQuotients()
{
    for (int divisor = 1; divisor < 1000; ++divisor) {
        TArray array = Made(1, 1, {float(divisor), float(3 * divisor)});
        TArray3D volume(1, 1, 1, TArray::kReal);
        volume += float(divisor);
        array /= float(divisor);
        volume /= float(divisor);
        // These lists are compared exactly, so even the float next to 1 would fail.
        QCOMPARE(Values(array), (TFloats{1, 3}));
        QCOMPARE(*volume.Read(), 1.0f);
    }
}

void TArrayMathTest::unequalCounts()
{
    TArray array = Random(2, 3, TArray::kReal);
    const TFloats before = Values(array);
    // Six pixels and four: the array must stay as it is and the message names both sizes.
    array += Random(2, 2, TArray::kReal);
    QCOMPARE(Recorded().messages, QStringList("Trying to add two arrays of unequal size [2,3] + [2,2]"));
    array %= Random(4, 1, TArray::kReal);
    QCOMPARE(Recorded().messages.last(),
             QString("Trying to perform a modulus of two arrays of unequal size [2,3] %= [4,1]"));
    QCOMPARE(Values(array), before);
    // Multiply does not change its operands. With unequal counts it returns the values of the left
    // one.
    QCOMPARE(Values(TArray::Multiply(array, Random(1, 1, TArray::kReal))), before);

    // Divisors that are cut to 0 leave their value alone, fraction included. 7.5 % -3 becomes 7 %
    // -3 = 1, with the sign of the dividend.
    TArray divisors = Made(3, 1, {0, 0.5f, -3}), values = Made(3, 1, {7, 7.5f, 7.5f});
    values %= divisors;
    QCOMPARE(Values(values), (TFloats{7, 7.5f, 1}));
}

void TArrayMathTest::sharedCopiesStay()
{
    const TArray before = Random(300, 300, TArray::kReal);
    // Assigned anew before each change, so that every way of writing starts from a fresh copy of
    // the original, which must not change with it.
    TArray after = before;
    after *= 2.0f;
    QVERIFY(*after.PixelPtr(9, 9) == 2 * before.ValueAt(9, 9));
    after = before;
    after.Sqrt();
    after = before;
    after.ShiftQuadrants();
    QCOMPARE(Values(before), Values(Random(300, 300, TArray::kReal)));
}

void TArrayMathTest::functions_data()
{
    QTest::addColumn<std::function<void(TArray &)>>("change");
    QTest::addColumn<QVector<float>>("before");
    QTest::addColumn<QVector<float>>("after");
    const auto row = [](const char *name, const std::function<void(TArray &)> &change, QVector<float> before,
                        QVector<float> after) { QTest::newRow(name) << change << before << after; };
    const float e = std::exp(1.0f), half = float(HalfPi);
    row("abs", &TArray::Abs, {-1, 2}, {1, 2});
    row("abs of parts", &TArray::Abs, {-1, -2, 3, 4}, {1, 2, 3, 4});
    row("conjugate", &TArray::Conjugate, {-1, -2, 3, 4}, {-1, 2, 3, -4});
    // The smallest value is brought to 1 by adding 5 to all, so -4 gives log 1 = 0 and 0 gives log
    // 5.
    row("logarithm lifts the minimum to 1", &TArray::Log, {-4, 0}, {0, std::log(5.0f)});
    // With a minimum of 1 or more nothing is added.
    row("logarithm from 1 on", &TArray::Log, {2, e}, {std::log(2.0f), 1});
    row("complex logarithm", &TArray::Log, {0, e, 1, 0}, {1, half, 0, 0});
    // The phase stays in radians and is not divided by log 10, as the true complex logarithm would
    // have it.
    row("complex log10 keeps the phase", &TArray::Log10, {0, 10, 1, 0}, {1, half, 0, 0});
    row("complex log2 keeps the phase", &TArray::Log2, {0, 8, 1, 0}, {3, half, 0, 0});
    row("exp", &TArray::Exp, {0, half, 1, 0}, {0, 1, e, 0});
    row("pow10", &TArray::Pow10, {2, -1}, {100, 0.1f});
    // Here the phase does take the factor log 2: the second value is 2 to the power i Pi / log 2,
    // which is exp(i Pi) = -1. Pow2 is thus not the reverse of Log2 for complex values.
    row("complex pow2", &TArray::Pow2, {3, 0, 0, float(Pi / std::log(2.0))}, {8, 0, -1, 0});
    row("square", &TArray::Square, {0, 2, 1, 1}, {-4, 0, 0, 2});
    // The root with the positive real or imaginary part: -4 gives 2i and 2i gives 1 + i.
    row("complex root", &TArray::Sqrt, {-4, 0, 0, 2}, {0, 2, 1, 1});
    row("sine", &TArray::Sin, {half, 0}, {1, 0});
    row("complex cosine", &TArray::Cos, {0, 1, half, 0}, {std::cosh(1.0f), 0, 0, 0});
    // For complex arrays Polar and Rect convert each value between its two parts and modulus with
    // phase. For real arrays the same functions map coordinates, as polarMaps tests.
    row("polar", &TArray::Polar, {0, -2, 3, 0}, {2, -half, 3, 0});
    row("and back", &TArray::Rect, {2, -half, 3, 0}, {0, -2, 3, 0});
}

void TArrayMathTest::functions()
{
    QFETCH(std::function<void(TArray &)>, change);
    QFETCH(QVector<float>, before);
    QFETCH(QVector<float>, after);
    TArray array = Made(2, 1, {before.begin(), before.end()});
    change(array);
    QVERIFY(AreNear(Values(array), {after.begin(), after.end()}));
}

void TArrayMathTest::convolution()
{
    // Seven rows over an array of four: some rows of the array are counted twice for one pixel.
    KernelMatrix kernel(5, 7); // higher than the array
    // All weights differ, so a kernel that is mirrored or turned on its side gives other sums.
    for (size_t i = 0; i < kernel.weights.size(); ++i)
        kernel.weights[i] = float(i);
    // The constants for the kinds are also the number of floats in an element, which the loop over
    // the parts uses.
    for (int kind : {TArray::kReal, TArray::kComplex}) {
        const TArray source = Random(6, 4, kind);
        TArray result = source;
        result.Convolve(kernel);
        TFloats expected;
        for (int y = 0; y < 4; ++y) {
            for (int x = 0; x < 6; ++x) {
                for (int part = 0; part < kind; ++part) {
                    float sum = 0;
                    for (int j = 0; j < 7; ++j) {
                        // The weight at (2, 3) belongs to the pixel itself, and the kernel is not
                        // mirrored: its first column meets the pixel two to the left. Places
                        // outside wrap round.
                        for (int k = 0; k < 5; ++k)
                            sum += kernel[j][k] * source.ElementPtrWrapped(x + k - 2, y + j - 3)[part];
                    }
                    expected.push_back(sum);
                }
            }
        }
        QVERIFY(AreNear(Values(result), expected));
    }
}

void TArrayMathTest::vectorKernels()
{
    float block[6] = {};
    // The last number is the length of the stretch in floats, not the count of values set: steps
    // of 2 within 5 floats reach 0, 2 and 4.
    VectorFill(1, block, 2, 5);
    QCOMPARE(TFloats(block, block + 6), (TFloats{1, 0, 1, 0, 1, 0}));

    const float values[] = {1, 2, 3, 4};
    float result;
    // Again a stretch of 4 in steps of 2, so the mean is that of 1 and 3.
    VectorMean(values, 2, result, 4);
    QCOMPARE(result, 2.0f);
    // Of nothing at all, the maximum is the value the search starts from.
    VectorMax(values, 1, result, 0);
    QCOMPARE(result, -1e20f);
    // The first argument is taken away from the second: 2 - 1, 3 - 2, 4 - 3.
    VectorSubtract(values, 1, values + 1, 1, block, 1, 3);
    QCOMPARE(TFloats(block, block + 3), (TFloats{1, 1, 1}));
    QCOMPARE(VecSumOfSquares(values, 4), 30.0f);

    std::copy_n(values, 4, block);
    // Here the length counts complex numbers. The result is written over the input, so both parts
    // must be read before either is stored: 1 + 2i gives 5 and 3 + 4i gives 25.
    VecComplexMultiplyConjugate(block, 2, block);
    QCOMPARE(TFloats(block, block + 4), (TFloats{5, 0, 25, 0}));
}

TAVRO_TEST(TArrayMathTest)

/// Transforms of arrays, and where their origin is.
class TArrayFFTTest : public QObject {
    Q_OBJECT
private slots:
    void thereAndBack_data();
    void thereAndBack();
    void quadrants();
    void originWithMirroredRows();
    void autocorrelation();
    void dotProduct();
};

void TArrayFFTTest::thereAndBack_data()
{
    QTest::addColumn<int>("width");
    QTest::addColumn<int>("height");
    // Both kinds of size are needed, since the middle of an odd side is rounded and moving there
    // and back are then different steps.
    QTest::newRow("even") << 96 << 80;
    QTest::newRow("odd") << 95 << 81;
}

void TArrayFFTTest::thereAndBack()
{
    QFETCH(int, width);
    QFETCH(int, height);
    for (int kind : {TArray::kReal, TArray::kComplex}) {
        const TArray before = Random(width, height, kind);
        TArray array = before;
        array.FFT();
        QVERIFY(array.isComplex && array.fourierOrder == 1);
        TComplex sum;
        // The transform is not scaled, so its origin is the plain sum of the elements. It is first
        // in memory, although it belongs in the middle of the picture.
        for (int i = 0; i < before.count; ++i)
            sum += kind == 2 ? TComplex(before.Read()[2 * i], before.Read()[2 * i + 1]) : before.Read()[i];
        QVERIFY(std::abs(TComplex(array.Read()[0], array.Read()[1]) - sum) < 1e-3f);
        // The first argument keeps the result complex, the second divides by the number of
        // elements. With both chosen to fit, the array must come back with its kind and its order.
        array.IFFT(kind == TArray::kComplex, true);
        QVERIFY(array.isComplex == before.isComplex && array.fourierOrder == 0);
        QVERIFY(AreNear(Values(array), Values(before)));
    }
    // An empty array must pass through both transforms and stay empty and real.
    TArray nothing;
    nothing.FFT();
    nothing.IFFT(false, true);
    QVERIFY(nothing.count == 0 && !nothing.isComplex);

    TArray ones(width, height, TArray::kReal);
    ones = 1.0f;
    ones.FFT();
    // Without scaling each one comes back as width * height.
    ones.IFFT(false, false);
    QVERIFY(std::fabs(ones.ValueAt(3, 2) / float(width * height) - 1) < 1e-5f);
}

void TArrayFFTTest::quadrants()
{
    // Square, odd, mixed and a single column, where there is nothing to exchange along x.
    for (const auto &[width, height] : {std::pair{4, 4}, std::pair{5, 5}, std::pair{5, 4}, std::pair{1, 7}}) {
        const TArray before = Random(width, height, TArray::kComplex);
        TArray array = before;
        array.UnshiftQuadrants(); // in this order already
        array.ShiftQuadrants();
        // The second call must do nothing. For even sizes, really shifting again would bring back
        // the first order and the comparison below would fail.
        array.ShiftQuadrants();
        // The middle goes to the first place and what lies before it wraps to the end: for a width
        // of 5, column 2 goes to 0 and column 0 to 3.
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                QCOMPARE(*array.ElementPtrWrapped(x - width / 2, y - height / 2), before.ValueAt(x, y));
        }
        // Reading by place follows the order, so (0, 0) still gives the old corner, which is now
        // elsewhere in memory.
        QCOMPARE(array.ModulusAt(0, 0), std::abs(TComplex(before.Read()[0], before.Read()[1])));
        array.UnshiftQuadrants();
        QCOMPARE(Values(array), Values(before));
        QCOMPARE(array.fourierOrder, 0);
    }
}

void TArrayFFTTest::originWithMirroredRows()
{
    for (int size : {4, 5}) {
        const TArray before = Random(size, size, TArray::kReal);
        TArray array = before;
        array.ShiftOrigin(1);
        QCOMPARE(array.ValueAt(size / 2, size / 2), before.ValueAt(0, 0));
        // The corner goes to the middle, and rows run the other way from there: for a size of 4,
        // (1, 1) goes to (3, 1) and not to (3, 3).
        QCOMPARE(array.ValueAt(size / 2 + 1, size / 2 - 1), before.ValueAt(1, 1));
        array.ShiftOrigin(0);
        QCOMPARE(Values(array), Values(before));
    }
}

void TArrayFFTTest::autocorrelation()
{
    const int width = 7, height = 6;
    const TArray before = Random(width, height, TArray::kReal);
    TArray array = before;
    array.AutoCorrelate();
    QVERIFY(!array.isComplex && array.fourierOrder == 0);
    // The direct sum over all pairs at each lag, with places outside wrapped round. Divided by the
    // square of the norm, it is 1 at lag (0, 0), which lies in the corner.
    for (int dy = 0; dy < height; ++dy) {
        for (int dx = 0; dx < width; ++dx) {
            // The rows run against the lag.
            double sum = 0;
            for (int i = 0; i < before.count; ++i) {
                const int x = i % width, y = i / width;
                sum += double(before.ValueAt(x, y)) * *before.ElementPtrWrapped(x + dx, y - dy);
            }
            const double norm = before.Norm();
            QVERIFY(std::fabs(array.ValueAt(dx, dy) - sum / (norm * norm)) < 1e-5);
        }
    }
    // The norm is zero, so a plain division would leave no numbers. The result must be zeros, and
    // sixteen floats for 4 x 4 pixels show that it is real.
    TArray zeros(4, 4, TArray::kComplex);
    zeros.AutoCorrelate();
    QCOMPARE(Values(zeros), TFloats(16, 0));
}

void TArrayFFTTest::dotProduct()
{
    const TArray real = Made(2, 1, {1, 2}), complex = Made(2, 1, {1, 2, 3, 4});
    QCOMPARE(real.DotProduct(Made(2, 1, {3, 4})), 11.0);
    QCOMPARE(complex.DotProduct(complex), 30.0);
    // A common factor i turns the product of the two but keeps its modulus, and it is the modulus
    // that is returned.
    QCOMPARE(complex.DotProduct(TArray::Multiply(TComplex(0, 1), complex)), 30.0);
    // Arrays of different kinds have no product and give 0.
    QCOMPARE(real.DotProduct(complex), 0.0);
}

TAVRO_TEST(TArrayFFTTest)

/// Values between pixels, other sizes and coordinate maps.
class TArraySamplingTest : public QObject {
    Q_OBJECT
private slots:
    void betweenPixels();
    void transformOrder();
    void otherSizes();
    void polarMaps();
};

void TArraySamplingTest::betweenPixels()
{
    TArray array(6, 4, TArray::kReal);
    for (int i = 0; i < 24; ++i)
        array.Write()[i] = float(i);
    // The pixels hold x + 6y. A place this near to a whole one reads that pixel, 5 + 18, and not
    // 22.995.
    QCOMPARE(array.InterpolateReal(4.995f, 3), 23.0f);
    QCOMPARE(array.InterpolateReal(1.5f, 1.25f), 9.0f);
    // The last column has no neighbour to the right but is still interpolated along y: 5 + 6 *
    // 0.5.
    QCOMPARE(array.ModulusAt(5, 0.5f), 8.0f);
    // Outside begins right behind the last pixel, so 5.1 gives 0 in a width of 6. TArray3D holds
    // the edge value there instead.
    for (const DPoint &outside : {DPoint(-0.1, 0), DPoint(5.1, 0), DPoint(0, 3.2), DPoint(std::nan(""), 0)})
        QCOMPARE(array.InterpolateReal(float(outside.x), float(outside.y)), 0.0f);
    QCOMPARE(array.InterpolateImaginary(1, 1), 0.0f);
}

void TArraySamplingTest::transformOrder()
{
    TArray array = Random(5, 4, TArray::kComplex);
    const float atOrigin = std::hypot(array.Read()[0], array.Read()[1]);
    // Centred places count the middle, (5/2, 4/2), as the first pixel in memory.
    QCOMPARE(array.ModulusAtCentred(2, 2), atOrigin);
    QCOMPARE(array.ModulusAt(0, 0), atOrigin);
    // Only the flag is set and no pixel moves. The plain functions now count from the middle as
    // well.
    array.fourierOrder = 1;
    QCOMPARE(array.ModulusAt(2, 2), atOrigin);
    // Whole positions and those beside them read the same place.
    QVERIFY(std::fabs(array.ModulusAt(2.011f, 2) - atOrigin) < 0.05f);
    QVERIFY(std::fabs(array.PhaseAt(2.011f, 2) - std::arg(TComplex(array.Read()[0], array.Read()[1])))
            < 0.05f);
}

void TArraySamplingTest::otherSizes()
{
    TArray array = Made(2, 1, {1, 3});
    QVERIFY(array.Resize(4, 1));
    // New pixel x is read at x / 2. The last one falls at 1.5, between the 3 and, wrapping round,
    // the 1.
    QCOMPARE(Values(array), (TFloats{1, 2, 3, 2}));
    TArray complex = Made(1, 2, {0, 1, 2, 3});
    QVERIFY(complex.Resize(1, 4));
    // The same along y, with both parts interpolated for themselves: the last row lies between (2,
    // 3) and (0, 1).
    QCOMPARE(Values(complex), (TFloats{0, 1, 1, 2, 2, 3, 1, 2}));

    array = Made(2, 2, {1, 2, 3, 4});
    array.Tile(2, 3);
    QVERIFY(array.width == 4 && array.height == 6 && array.count == 24);
    // The last two rows, 4 and 5, which must be rows 0 and 1 of the original, each written twice.
    QCOMPARE(TFloats(array.Read() + 16, array.Read() + 24), (TFloats{1, 2, 1, 2, 3, 4, 3, 4}));
}

void TArraySamplingTest::polarMaps()
{
    // A ring becomes a column, whatever the shape of the array.
    for (const auto &[width, height] : {std::pair{64, 64}, std::pair{40, 90}, std::pair{90, 31}}) {
        TArray ones(width, height, TArray::kReal);
        ones = 1.0f;
        TArray polar = ones;
        polar.Polar();
        double sum = 0;
        for (int i = 0; i < polar.count; ++i)
            sum += polar.Read()[i];
        const int radius = std::min(width / 2, height / 2);
        // A ring is summed and not averaged, so the total is about the area covered: at least a
        // circle one pixel smaller than what fits, at most the whole array.
        QVERIFY(sum >= Pi * (radius - 1) * (radius - 1) && sum <= width * height);
        // The middle pixel is a ring of its own at radius 0.
        QCOMPARE(polar.ValueAt(0, 0), 1.0f);

        TArray point(width, height, TArray::kReal);
        *point.PixelPtr(width / 2 + 1, height / 2) = 5;
        point.LogPolar();
        // One pixel to the right of the middle the radius is 1, whose logarithm is 0, and the
        // angle is 0 too, so the point lands in the first column and row.
        QCOMPARE(point.ValueAt(0, 0), 5.0f);

        for (auto map : {&TArray::LogRect, &TArray::Rect}) {
            TArray flat = ones;
            (flat.*map)();
            // Near the middle the reverse maps find their source inside the array, so ones must
            // stay ones there.
            QCOMPARE(flat.ValueAt(width / 2 + 1, height / 2), 1.0f);
            QCOMPARE(flat.ValueAt(width / 2, height / 2 - 2), 1.0f);
        }
    }
}

TAVRO_TEST(TArraySamplingTest)
#include "arrayoperationstest.moc"
