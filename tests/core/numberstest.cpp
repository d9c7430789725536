/*
 * Pins down the small numeric helpers by known values, edge cases and mathematical identities:
 * rounding, angles, special functions, random numbers, byte order, number formats, sorting,
 * medians and hit tests. Many expected results are conventions that differ from a plain cast,
 * printf or std::sort, above all for NaN, zero and overflow. Large inputs are compared with a
 * plain sort from the standard library or with a median known in advance. The random generator has
 * one state for the whole process, so tests that need fixed numbers seed it first.
 */
#include "core/byteorder.h"
#include "core/format.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/pixeltypes.h"
#include "core/random.h"
#include "core/sorting.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstring>
#include <limits>
#include <vector>

/// The small helpers that everything else computes with.
class TNumbersTest : public QObject {
    Q_OBJECT
private slots:
    void rounding();
    void snapping();
    void angles();
    void powersOfTwo();
    void factorial();
    void sphericalBessel();
    void normWithoutOverflow();
    void deviates();
    void gaussianDeviates();
    void byteOrder();
    // Qt Test calls the slot with the ending _data first and then runs its partner once for each
    // row.
    void formats_data();
    void formats();
    void decimals();
    void caseCompare();
    void sorting();
    void sortingMany();
    void median_data();
    void median();
    void pointNearSegment_data();
    void pointNearSegment();
};

void TNumbersTest::rounding()
{
    // Halves go away from zero, on both sides.
    QCOMPARE(RoundToInt(2.5), 3);
    QCOMPARE(RoundToInt(-2.5), -3);
    QCOMPARE(RoundToInt(-0.4f), 0);
    QCOMPARE(RoundToInt(1.49f), 1);
    // Too large a value stops at the largest int and NaN becomes 0; for both, a plain cast would
    // be undefined.
    QCOMPARE(RoundToInt(1e30), std::numeric_limits<int>::max());
    QCOMPARE(RoundToInt(std::nanf("")), 0);
}

void TNumbersTest::snapping()
{
    // The tolerance lies between 0.005, which snaps, and 0.02, which doesn't. A value that isn't
    // near an integer comes back unchanged.
    const struct { float value, snapped; bool near; } rows[] = {
        {2.995f, 3, true}, {-0.995f, -1, true}, {5.005f, 5, true}, {2.98f, 2.98f, false}, {0.5f, 0.5f, false},
    };
    for (const auto &row : rows) {
        // A copy, since the function writes the snapped value into its argument.
        float value = row.value;
        QCOMPARE(SnapToInteger(value), row.near);
        QCOMPARE(value, row.snapped);
    }
}

void TNumbersTest::angles()
{
    // A full turn of exactly 360 stays, while larger angles lose whole turns and keep their sign:
    // −450 becomes −90 and 720 becomes 0.
    QCOMPARE(ReduceAngle360(360), 360.0);
    QCOMPARE(ReduceAngle360(400), 40.0);
    QCOMPARE(ReduceAngle360(720), 0.0);
    QCOMPARE(ReduceAngle360(-450), -90.0);
    float degrees = 180;
    DegToRad(degrees);
    QCOMPARE(degrees, float(Pi));
    RadToDeg(degrees);
    QCOMPARE(degrees, 180.0f);
}

void TNumbersTest::powersOfTwo()
{
    QVERIFY(IsPowerOfTwo(1) && IsPowerOfTwo(2) && IsPowerOfTwo(1024));
    // Zero needs care, as the usual test n & (n − 1) == 0 would accept it.
    QVERIFY(!IsPowerOfTwo(3) && !IsPowerOfTwo(1000) && !IsPowerOfTwo(0));
    // A number halfway between two powers goes to the upper one: 3 to 4, 6 to 8, 12 to 16.
    const int nearest[][2] = {{1, 1}, {3, 4}, {5, 4}, {6, 8}, {12, 16}};
    for (const auto &row : nearest)
        QCOMPARE(NearestPowerOfTwo(row[0]), row[1]);
}

void TNumbersTest::factorial()
{
    // Arguments below 1 give 0 here, also 0 itself, unlike the mathematical 0! = 1. 13! is the
    // first that no longer fits 32 bits.
    const std::pair<int, double> rows[] = {{-3, 0}, {0, 0}, {1, 1}, {5, 120}, {13, 6227020800}, {20, 2432902008176640000}};
    for (const auto &[n, expected] : rows)
        QCOMPARE(Factorial(n), expected);
    // A double holds factorials up to 170!, beyond which the result is infinity.
    QVERIFY(std::isinf(Factorial(200)));
}

void TNumbersTest::sphericalBessel()
{
    QCOMPARE(SphericalBesselJ(0, 0), 1.0);
    QCOMPARE(SphericalBesselJ(1, 0), 0.0);
    // Orders above 3 give 0, here as for Y below.
    QCOMPARE(SphericalBesselJ(4, 1), 0.0);
    // With x = 0.001, x³ is 1e-9, which the factor 1e9 cancels. The closed form in sines and
    // cosines would lose its digits here, because large terms nearly cancel.
    QCOMPARE(SphericalBesselJ(3, 0.001) * 1e9, 1 / 105.0 * (1 - 1e-6 / 18)); // x³/105 and the next term
    QCOMPARE(SphericalBesselY(5, 1), 0.0);
    // j_n y_(n−1) − j_(n−1) y_n = 1 / x² ties all orders together.
    const double x = 1.7;
    // Takes in the orders 0 to 3 of both functions; the expected value is 1 / 2.89, about 0.346.
    for (int n = 1; n <= 3; ++n) {
        const double wronskian = SphericalBesselJ(n, x) * SphericalBesselY(n - 1, x)
                               - SphericalBesselJ(n - 1, x) * SphericalBesselY(n, x);
        QCOMPARE(wronskian, 1 / (x * x));
    }
}

void TNumbersTest::normWithoutOverflow()
{
    // The step of 2 passes over the 99s and leaves 3e200, 4e200 and 0. Their squares exceed a
    // double, so the function has to scale before it adds.
    const double values[] = {3e200, 99, 4e200, 99, 0, 99};
    QCOMPARE(VectorNorm2(3, values, 2), 5e200);
    QCOMPARE(VectorNorm2(0, values, 1), 0.0);
}

void TNumbersTest::deviates()
{
    // Fixes the sequence itself and not just its distribution: another generator or an additional
    // draw fails here.
    SeedRandom(1);
    for (double expected : {0.4159994, 0.0919649, 0.7564105, 0.5297002})
        QVERIFY(std::fabs(UniformDeviate() - expected) < 1e-7);
}

void TNumbersTest::gaussianDeviates()
{
    SeedRandom(1);
    const int n = 100000;
    // Widths alternate between 1 and 2 and are divided out again. If the second deviate of a pair
    // kept the first one's width, it would come out half as wide and lower the root mean square.
    double sum = 0, squares = 0;
    for (int i = 0; i < n; ++i) {
        // Both deviates of a pair carry the width of their own call.
        const double width = i % 2 + 1, deviate = GaussianDeviate(width) / width;
        sum += deviate;
        squares += deviate * deviate;
    }
    QVERIFY(std::fabs(sum / n) < 0.02);
    // A width of 1 means a standard deviation of 1 / √ln 2, about 1.2011, and not 1.
    QVERIFY(std::fabs(std::sqrt(squares / n) - 1 / std::sqrt(std::log(2.0))) < 0.02);
}

void TNumbersTest::byteOrder()
{
    // Bytes turn around within each number: a complex value counts as two floats of 4 bytes, an
    // RGBA pixel as one unit of 4, and an unknown type such as 99 is left alone.
    const struct { int typeCode; QByteArray swapped; } rows[] = {
        {kUInt8, "12345678"}, {kInt16, "21436587"}, {kFloat32, "43218765"}, {kRGBA32, "43218765"},
        {kFloat64, "87654321"}, {kComplex64, "43218765"}, {99, "12345678"},
    };
    for (const auto &row : rows) {
        QByteArray bytes = "12345678";
        // The function wants a count of elements: 8 bytes are 4 of kInt16. The lower bound of 1
        // avoids a division by zero should a type have no size.
        SwapBufferBytes(bytes.data(), bytes.size() / std::max(BytesPerPixel(row.typeCode), 1), row.typeCode);
        QCOMPARE(bytes, row.swapped);
    }
    QByteArray field = "123";
    ReverseBytes(field.data(), 3);
    QCOMPARE(field, QByteArray("321"));
    // Takes the raw bits as an integer: swapped they are 0x3F800000, which is 1 as a float.
    QCOMPARE(ByteSwapFloat(0x0000803F), 1.0f);
}

void TNumbersTest::formats_data()
{
    QTest::addColumn<float>("value");
    QTest::addColumn<QString>("text");
    QTest::newRow("whole") << -2.0f << "-2";
    QTest::newRow("zero") << 0.0f << "0";
    // Must not pass for a whole number and print as 0: added to 0.5 in a float, so small a value
    // is lost.
    QTest::newRow("far below the added half") << 1.5e-9f << "1.500000e-09";
    QTest::newRow("last whole") << 8388607.0f << "8388607";
    // From 2^23 on each float is whole, so being whole says nothing any more and the exponent form
    // takes over.
    QTest::newRow("too large for whole") << 8388608.0f << "8.3886e+06";
    QTest::newRow("tiny") << 0.0001f << "1.000000e-04";
    // The larger the value, the fewer its decimals: six below one, four for units, two for
    // hundreds, then one and none, until millions change to the exponent form.
    QTest::newRow("fraction") << 0.25f << "0.250000";
    QTest::newRow("units") << -2.5f << "-2.5000";
    QTest::newRow("hundreds") << 100.5f << "100.50";
    QTest::newRow("ten thousands") << 12345.75f << "12345.8";
    QTest::newRow("hundred thousands") << 123456.7f << "123457";
    QTest::newRow("millions") << 2500000.5f << "2.5000e+06";
    QTest::newRow("no number") << std::numeric_limits<float>::quiet_NaN() << "nan";
    QTest::newRow("infinite") << -std::numeric_limits<float>::infinity() << "-inf";
}

void TNumbersTest::formats()
{
    QFETCH(float, value);
    QFETCH(QString, text);
    QCOMPARE(FormatNumber(value), text);
    // Each part of a complex number reads as it would alone.
    QCOMPARE(FormatComplex(1, value), "1, " + text);
}

/// Six digits, also of values that six decimals would make zeros.
void TNumbersTest::decimals()
{
    for (const auto &[value, text] : {std::pair(0.0, "0.000000"), {0.25, "0.250000"}, {-0.0125, "-0.0125000"},
                                      {1e-10, "0.000000000100000"}, {12345.5, "12345.500000"}})
        QCOMPARE(DecimalText(value), QByteArray(text));
    QCOMPARE(DecimalText(12.345, 2), QByteArray("12.35"));
    // The second argument is a least number of decimals. Two would leave 0.00 here, so the text
    // grows until six significant digits show.
    QCOMPARE(DecimalText(0.0012345678, 2), QByteArray("0.00123457"));
}

void TNumbersTest::caseCompare()
{
    QCOMPARE(StrCaseCompare("Image", "IMAGE"), 0);
    // The result is exactly −1, 0 or 1, not just a number of that sign.
    QCOMPARE(StrCaseCompare("abc", "ABD"), -1);
    QCOMPARE(StrCaseCompare("ab", "a"), 1);
}

void TNumbersTest::sorting()
{
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // NaNs gather behind the numbers, which leaves the first four places in rising order.
    float floats[] = {3, nan, -1, 2, nan, 0};
    SortFloats(floats, 6);
    for (int i = 0; i < 4; ++i)
        QCOMPARE(floats[i], (std::array<float, 4>{-1, 0, 2, 3}[i]));
    QVERIFY(std::isnan(floats[4]) && std::isnan(floats[5]));

    // Three pairs of real and imaginary part with the moduli 1.41, 0.5 and 3; the count is in
    // pairs, and false asks for falling order.
    double pairs[] = {1, 1, 0, 0.5, -3, 0};
    ShellSortComplexByModulus(pairs, 3, false);
    const std::array<double, 6> falling = {-3, 0, 1, 1, 0, 0.5};
    QVERIFY(std::equal(falling.begin(), falling.end(), pairs));
}

/// Enough for all cores: spread wide, all the same, of a few values, or no numbers among them.
void TNumbersTest::sortingMany()
{
    using TPair = std::complex<float>;
    // Puts NaN above all numbers and equal to itself. With a plain < the NaNs would break the
    // strict order that std::sort requires.
    const auto isBelow = [](float a, float b) { return a < b || (std::isnan(b) && !std::isnan(a)); };
    float (*const kinds[])(float) = {
        [](float value) { return std::exp(10 * value); },
        [](float) { return 7.0f; },
        [](float value) { return std::round(value); },
        [](float value) { return value < 0 ? std::numeric_limits<float>::quiet_NaN() : value; },
    };
    for (const auto kind : kinds) {
        std::vector<float> values(300000);
        std::generate(values.begin(), values.end(), [=] { return kind(float(GaussianDeviate(1))); });
        std::vector<TPair> pairs;
        for (std::size_t i = 0; i < values.size(); i += 2)
            pairs.emplace_back(values[i], values[i + 1]);

        std::vector<float> sorted = values;
        std::sort(sorted.begin(), sorted.end(), isBelow);
        SortFloats(values.data(), qint64(values.size()));
        // Equal means that neither lies below the other, so NaN matches NaN and −0 matches 0.
        QVERIFY(std::equal(values.begin(), values.end(), sorted.begin(), [=](float a, float b) {
            return !isBelow(a, b) && !isBelow(b, a);
        }));

        // Pairs of one modulus stay in their order.
        std::vector<TPair> sortedPairs = pairs;
        // The squared modulus orders pairs as the modulus does, without a root.
        std::stable_sort(sortedPairs.begin(), sortedPairs.end(),
                         [=](const TPair &a, const TPair &b) { return isBelow(std::norm(a), std::norm(b)); });
        // The standard lets a std::complex<float> be read as two floats in a row.
        SortComplexByModulus(reinterpret_cast<float *>(pairs.data()), qint64(pairs.size()));
        // Compares bytes, so two pairs of one modulus that changed places are noticed too.
        QVERIFY(std::memcmp(pairs.data(), sortedPairs.data(), pairs.size() * sizeof(TPair)) == 0);
    }
}

// Sorts its own copy, taken by value. It gives the middle element, which is the median for an odd
// count, and needs at least one value.
static float MedianBySort(QVector<float> values)
{
    SortFloats(values.data(), values.size());
    return values[values.size() / 2];
}

void TNumbersTest::median_data()
{
    QTest::addColumn<QVector<float>>("values");
    QTest::addColumn<bool>("skipZeros");
    QTest::addColumn<float>("median");
    QTest::newRow("odd") << QVector<float>{3, 1, 2} << false << 2.0f;
    QTest::newRow("even") << QVector<float>{4, 1, 3, 2} << false << 2.5f;
    QTest::newRow("zeros skipped") << QVector<float>{0, 5, 0, 7} << true << 6.0f;
    // A negative value makes the zeros count as data: the median is 0, where skipping them would
    // give 2.
    QTest::newRow("zeros kept above a negative value") << QVector<float>{-1, 0, 0, 5} << true << 0.0f;
    QTest::newRow("only zeros") << QVector<float>{0, 0} << true << 0.0f;
    // Enough for several threads: a permutation of −1000 … 299001.
    QVector<float> many(300002);
    // 7919 shares no factor with 300002, so each remainder turns up once. The index has 64 bits
    // because the product reaches about 2.4e9, beyond an int.
    for (qint64 i = 0; i < many.size(); ++i)
        many[int(i)] = float(i * 7919 % many.size() - 1000);
    // The two middle values are 149000 and 149001.
    QTest::newRow("many") << many << false << 149000.5f;
    // An odd count, and negative values are among them, so the zero is kept despite the flag and a
    // plain sort gives the same median.
    QTest::newRow("part of many") << many.mid(0, 299999) << true << MedianBySort(many.mid(0, 299999));
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // The rows above hold vectors of their own, which this change doesn't reach.
    many[7] = nan;
    QTest::newRow("no number among many") << many << false << nan;
    QTest::newRow("no number") << QVector<float>{1, nan, 3} << false << nan;
    QTest::newRow("nothing") << QVector<float>{} << false << 0.0f;
}

void TNumbersTest::median()
{
    QFETCH(QVector<float>, values);
    QFETCH(bool, skipZeros);
    QTEST(MedianOfFloats(values.constData(), values.size(), skipZeros), "median");
}

void TNumbersTest::pointNearSegment_data()
{
    QTest::addColumn<double>("x");
    QTest::addColumn<double>("y");
    QTest::addColumn<double>("end");
    QTest::addColumn<bool>("near");
    // The limit beside the segment is 4 and excluded: 3.9 is near, 4.0 isn't. Past the end, 3
    // still counts and 5 doesn't.
    QTest::newRow("beside") << 50.0 << 3.9 << 100.0 << true;
    QTest::newRow("just too far beside") << 50.0 << 4.0 << 100.0 << false;
    QTest::newRow("a little beyond the end") << 103.0 << 0.0 << 100.0 << true;
    QTest::newRow("beyond the end") << 105.0 << 0.0 << 100.0 << false;
    // A segment without length is near nothing, not even the point it lies on.
    QTest::newRow("no length") << 0.0 << 0.0 << 0.0 << false;
}

void TNumbersTest::pointNearSegment()
{
    QFETCH(double, x);
    QFETCH(double, y);
    QFETCH(double, end);
    // The segment runs along the x axis from the origin, so y is the distance beside it.
    QTEST(IsPointNearSegment({x, y}, {0, 0}, {end, 0}), "near");
}

TAVRO_TEST(TNumbersTest)
#include "numberstest.moc"
