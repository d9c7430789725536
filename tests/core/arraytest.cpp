/*
 * Checks pixel memory that copies share, the arrays built on it and the statistics they report.
 * Many test arrays are filled with their own float indexes, so an element taken from the wrong
 * place shows up as a recognisable number, and whole results are compared as plain vectors.
 * Complex arrays keep two floats per pixel, real part first, so pixel p sits at floats 2p and 2p +
 * 1. Copies share memory until one is written to, except while a view looks into a block; the
 * tests tell these cases apart by writing through one holder and reading through another.
 */
#include "core/array.h"
#include "core/pixeltypes.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <array>
#include <cmath>
#include <limits>
#include <new>
#include <thread>
#include <vector>

namespace {

using TFloats = std::vector<float>;

TFloats Values(const TArray &array)
{
    // The two pointers select the range constructor. The floats are copied, so the result stays
    // valid when a temporary array passed in is gone.
    return {array.Read(), array.Read() + array.FloatCount()};
}

// Pixel (x, y) of a real array holds y * width + x, so (3, 2) at width 4 holds 11. In a complex
// one the same pixel holds 22 and 23.
TArray Counting(int width, int height, int kind = TArray::kReal)
{
    TArray array(width, height, kind);
    for (qint64 i = 0; i < array.FloatCount(); ++i)
        array.Write()[i] = float(i);
    return array;
}

} // namespace

/// Blocks of floats that copies share.
class TPixelBlockTest : public QObject {
    Q_OBJECT
private slots:
    void copiesShareUntilWritten();
    void viewSeesItsOwner();
    void viewOutlivesItsOwner();
    void threadsCopyAndWrite();
    void freedBlocksAreUsedAgain();
    void impossibleSizes();
};

void TPixelBlockTest::copiesShareUntilWritten()
{
    TPixelBlock first(1000);
    first.Clear();
    TPixelBlock second = first;
    QVERIFY(second.SharesWith(first) && first.IsShared());
    // Write has to give second memory of its own first, or the 7 would appear in first too.
    second.Write()[3] = 7;
    QVERIFY(!second.SharesWith(first));
    QCOMPARE(first.Read()[3], 0.0f);
    QCOMPARE(second.Read()[3], 7.0f);

    // The last one that is left writes in place.
    const float *const memory = first.Read();
    // The temporary shares the memory for the length of this statement only. After it the number
    // of holders must be back to one, so that Write has no reason to copy and returns the old
    // address.
    first = TPixelBlock(first);
    QCOMPARE(first.Write(), memory);
}

void TPixelBlockTest::viewSeesItsOwner()
{
    TPixelBlock volume(100);
    volume.Clear();
    // Shares volume's memory until the view is taken. From then on volume and the view must see
    // each other's writes while earlier keeps its zeros, so it has to end up on separate memory.
    const TPixelBlock earlier = volume;
    {
        TPixelBlock section = volume.View(10, 20);
        // Float 0 of the view is float 10 of volume, so volume's float 11 is the view's float 1.
        section.Write()[0] = 1;
        volume.Write()[11] = 2;
        QCOMPARE(volume.Read()[10], 1.0f);
        QCOMPARE(section.Read()[1], 2.0f);
        QCOMPARE(earlier.Read()[10], 0.0f);

        // Volume and the view write in place, so a copy that shared with them would change along
        // with them. Copies taken now must therefore get their own memory at once, and a copy of
        // the view holds just its 20 floats.
        TPixelBlock volumeCopy = volume, sectionCopy = section;
        QVERIFY(!volumeCopy.SharesWith(volume) && !sectionCopy.SharesWith(volume));
        QCOMPARE(sectionCopy.Size(), qint64(20));
        section.Write()[0] = 3;
        QCOMPARE(volumeCopy.Read()[10], 1.0f);
        QCOMPARE(sectionCopy.Read()[0], 1.0f);

        // Unlike a copy, a moved view still looks into volume: its float 2 is volume's float 12.
        TPixelBlock moved = std::move(section);
        moved.Write()[2] = 4;
        QCOMPARE(volume.Read()[12], 4.0f);
    }
    // With the view gone at the end of the scope, copying volume shares again.
    QVERIFY(TPixelBlock(volume).SharesWith(volume));
}

void TPixelBlockTest::viewOutlivesItsOwner()
{
    TPixelBlock section;
    {
        TPixelBlock volume(100);
        volume.Clear();
        // The view has to keep the memory alive by itself, as volume is destroyed at the next
        // brace. Its float 49 is the last of the 100.
        section = volume.View(50, 50);
    }
    section.Write()[49] = 1;
    QCOMPARE(TPixelBlock(section).Read()[49], 1.0f);
}

void TPixelBlockTest::threadsCopyAndWrite()
{
    TPixelBlock shared(5000);
    shared.Clear();
    std::vector<std::thread> threads;
    std::atomic<int> wrong = 0;
    for (int t = 1; t <= 8; ++t) {
        threads.emplace_back([&, t] {
            for (int i = 0; i < 500; ++i) {
                TPixelBlock copy = shared, another = copy;
                copy.Write()[i] = float(t);
                // Adding instead of setting also tests what was copied: the result is 2t only if
                // the zero came along, and it would be 3t if copy had written into memory still
                // shared with another.
                another.Write()[i] += float(2 * t);
                wrong +=
                    copy.Read()[i] != float(t) || another.Read()[i] != float(2 * t) || shared.Read()[i] != 0;
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    QCOMPARE(wrong.load(), 0);
    // All threads are joined and their copies destroyed, so a count of holders that lost an update
    // would show here.
    QVERIFY(!shared.IsShared());
}

void TPixelBlockTest::freedBlocksAreUsedAgain()
{
#ifndef __SANITIZE_ADDRESS__
    // AddressSanitizer holds freed memory back, so the same address can't be expected in such
    // builds. The size comes to about 11 MiB, and the block must start on a 2 MiB boundary.
    const qint64 floats = 3000017;
    // The block is freed at the end of this statement, so the pointer may be compared but not
    // read.
    const float *const memory = TPixelBlock(floats).Read();
    QCOMPARE(quintptr(memory) % (2 << 20), quintptr(0));
    QCOMPARE(TPixelBlock(floats).Read(), memory);
#endif
    QCOMPARE(quintptr(TPixelBlock(5).Read()) % 128, quintptr(0));
}

void TPixelBlockTest::impossibleSizes()
{
    QVERIFY_EXCEPTION_THROWN(TPixelBlock(-1), std::bad_alloc);
    // About 4.6e18 floats still fit in a qint64, but their size in bytes doesn't, so the
    // multiplication by four must not wrap round to a small request.
    QVERIFY_EXCEPTION_THROWN(TPixelBlock(std::numeric_limits<qint64>::max() / 2), std::bad_alloc);
    // Each side is harmless, but 2.5e9 pixels are more than a 32-bit int can count.
    QVERIFY_EXCEPTION_THROWN(TArray(50000, 50000, TArray::kReal), std::bad_alloc);
}

TAVRO_TEST(TPixelBlockTest)

/// Making, assigning and converting arrays.
class TArrayTest : public QObject {
    Q_OBJECT
private slots:
    void newArray();
    void passingByValueIsFree();
    // Qt Test calls the slot ending in _data first, then runs the slot of the same name once for
    // each row.
    void typedBuffers_data();
    void typedBuffers();
    void columnOrder();
    void rectangleCopy();
    void assignment();
    void wrappedPositions();
    void kinds();
    void phases();
    void phaseAngles();
};

void TArrayTest::newArray()
{
    const TArray array(3, 2, TArray::kComplex);
    QCOMPARE(Values(array), TFloats(12, 0.0f));
    QCOMPARE(array.count, 6);
    // count is in pixels and the size in bytes: 6 pixels of 2 floats of 4 bytes give 48.
    QCOMPARE(array.DataByteCount(), qint64(48));
    QVERIFY(array.mean == kStatNotComputed && array.max == -99999 && array.fourierOrder == 0);
    // The first array supplies the real parts and the second the imaginary ones, so the 1 lands in
    // the last float.
    QCOMPARE(Values(TArray(TArray(2, 1, TArray::kReal), Counting(2, 1))), (TFloats{0, 0, 0, 1}));
}

void TArrayTest::passingByValueIsFree()
{
    const TArray image(2048, 2048, TArray::kReal);
    // The parameter is taken by value, so the call itself makes the copy under test. Copying the
    // 16 MiB of pixels 100000 times would make the loop below hopelessly slow.
    const auto look = [&image](TArray array) { return array.data.SharesWith(image.data); };
    for (int i = 0; i < 100000; ++i)
        QVERIFY(look(image));
}

void TArrayTest::typedBuffers_data()
{
    QTest::addColumn<int>("typeCode");
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<QVector<float>>("values");
    // Stores the bytes of value as they lie in memory, so the C++ type of the argument must have
    // the size that the type code stands for; hence the casts to char and short below.
    const auto row = [](const char *name, int code, auto value, QVector<float> expected) {
        QTest::newRow(name) << code << QByteArray(reinterpret_cast<const char *>(&value), sizeof value)
                            << expected;
    };
    // This row and the next hold the same byte, read once as -1 and once as 255.
    row("signed byte", kInt8, char(-1), {-1});
    row("byte", kUInt8, char(-1), {255});
    row("short", kInt16, short(-2), {-2});
    row("unsigned short", kUInt16, short(-2), {65534});
    row("int", kInt32, -1, {-1});
    // The bits mean 4294967295, which a float can't hold; the nearest one is 4294967296.
    row("unsigned int", kUInt32, -1, {4294967296.0f});
    row("double", kFloat64, 0.5, {0.5f});
    row("complex", kComplex64, std::complex<float>(1, 2), {1, 2});
    row("complex double", kComplex128, std::complex<double>(3, 4), {3, 4});
    row("colour", kRGBA32, std::array<uchar, 4>{9, 100, 200, 50}, {153.5f});
}

void TArrayTest::typedBuffers()
{
    QFETCH(int, typeCode);
    QFETCH(QByteArray, bytes);
    QFETCH(QVector<float>, values);
    // Starts as the other kind than the buffer calls for, so SetFromRaw has to change it: complex
    // to real for a double, real to complex for the complex types.
    TArray filled(1, 1, typeCode == kFloat64 ? TArray::kComplex : TArray::kReal);
    filled.SetFromRaw(bytes.constData(), typeCode, false);
    const TArray made = TArray::FromBuffer(1, 1, bytes.constData(), typeCode);
    for (const TArray &array : {filled, made}) {
        QCOMPARE(array.isComplex, values.size() == 2);
        QCOMPARE(Values(array), TFloats(values.begin(), values.end()));
    }
}

void TArrayTest::columnOrder()
{
    const float columns[] = {0, 1, 2, 3, 4, 5};
    TArray array(2, 3, TArray::kReal);
    // The buffer holds column 0 from top to bottom as 0, 1, 2 and then column 1, so the first row
    // becomes 0, 3.
    array.SetFromRaw(columns, kFloat32, true);
    QCOMPARE(Values(array), (TFloats{0, 3, 1, 4, 2, 5}));
}

void TArrayTest::rectangleCopy()
{
    TArray source = Counting(4, 3, TArray::kComplex);
    source.fourierOrder = 1;
    source.max = 5;
    // Right and bottom are exclusive, which leaves x and y from 1 to 2. Pixel (1, 1) is number 1 *
    // 4 + 1 = 5 and holds floats 10 and 11; the next row starts at pixel 9 with 18.
    const TArray part(source, IRect(1, 1, 3, 3));
    QCOMPARE(Values(part), (TFloats{10, 11, 12, 13, 18, 19, 20, 21}));
    // Statistics and Fourier order describe the whole source, so a part must not inherit them,
    // while a full copy does.
    QVERIFY(part.fourierOrder == 0 && part.max == -99999);
    QVERIFY(TArray(source).fourierOrder == 1 && TArray(source).max == 5);
}

void TArrayTest::assignment()
{
    TArray flat(4, 8, TArray::kReal), complex = Counting(8, 4, TArray::kComplex);
    complex.mean = 3;
    // Only the number of pixels has to agree, here 32. The target keeps its own shape and takes
    // over kind, values and statistics.
    QVERIFY(flat.AssignValues(complex));
    QVERIFY(flat.width == 4 && flat.height == 8 && flat.isComplex && flat.mean == 3);
    QCOMPARE(Values(flat), Values(complex));

    TArray other = Counting(4, 5);
    QVERIFY(!other.AssignValues(TArray(4, 4, TArray::kReal)));
    QCOMPARE(Recorded().messages.last(),
             QString("Trying to equate two arrays of unequal size [4,5] = [4,4]"));
    QCOMPARE(Values(other), Values(Counting(4, 5)));

    // An array that looks into another block passes new values on.
    TPixelBlock volume(40);
    volume.Clear();
    // Looks at floats 20 to 39 of volume. AssignValues must write into them; if it merely shared
    // the source's memory, the 19 would never reach volume.
    other.data = volume.View(20, 20);
    other.AssignValues(Counting(4, 5));
    QCOMPARE(volume.Read()[39], 19.0f);

    // A real number leaves the array complex and clears the imaginary parts: float 63 is that of
    // the last of 32 pixels.
    complex = 2.5f;
    QCOMPARE(Values(complex)[0], 2.5f);
    QCOMPARE(Values(complex)[63], 0.0f);
    other = std::complex<float>(1, 2);
    QVERIFY(other.isComplex && Values(other)[39] == 2);
}

void TArrayTest::wrappedPositions()
{
    const TArray array = Counting(4, 3);
    QCOMPARE(*array.ElementPtrWrapped(-1, -1), 11.0f);
    // Positions may be off by several widths or heights: -9 becomes 3 at width 4 and 7 becomes 1
    // at height 3, giving 1 * 4 + 3 = 7.
    QCOMPARE(*array.ElementPtrWrapped(-9, 7), 7.0f);
    QCOMPARE(*TArray(Counting(4, 3, TArray::kComplex)).ImaginaryPtrWrapped(4, 3), 1.0f);
}

void TArrayTest::kinds()
{
    const float pairs[] = {3, -4, 0, 1};
    const TArray complex(2, 1, TArray::kComplex, pairs);
    // Runs each change on a new copy, so that the cases don't build on one another.
    const auto changed = [&complex](auto change) {
        TArray array = complex;
        change(array);
        return Values(array);
    };
    QCOMPARE(changed([](TArray &a) { a.ToRealPart(); }), (TFloats{3, 0}));
    QCOMPARE(changed([](TArray &a) { a.ToImaginary(false); }), (TFloats{-4, 1}));
    QCOMPARE(changed([](TArray &a) { a.ToModulus(false); }), (TFloats{5, 1}));
    QCOMPARE(changed([](TArray &a) { a.ToIntensity(false); }), (TFloats{25, 1}));
    // Going back to complex can't restore what was dropped: the imaginary parts are 0, not -4 and
    // 1.
    QCOMPARE(changed([](TArray &a) { a.ToRealPart(); a.ToComplex(); }), (TFloats{3, 0, 0, 0}));

    TArray rows = Counting(2, 3);
    rows.FlipRows();
    QCOMPARE(Values(rows), (TFloats{4, 5, 2, 3, 0, 1}));
}

void TArrayTest::phaseAngles()
{
    const auto angles = [](TFloats pairs, bool positive) {
        TArray array(int(pairs.size() / 2), TArray::kComplex, pairs.data());
        array.ToPhaseAngle(positive);
        return Values(array);
    };
    // The form of std::equal with four iterators also fails when the lengths differ.
    const auto areNear = [](const TFloats &found, const TFloats &expected) {
        return std::equal(found.begin(), found.end(), expected.begin(), expected.end(),
                          [](float x, float y) { return std::fabs(x - y) < 1e-6; });
    };
    const float half = float(HalfPi), down = -half / 2;
    QVERIFY(areNear(angles({1, -1, 0, -2, 0, 0}, false), {down, -half, 0}));
    // Without a phase near half a turn, negative ones are cut.
    QVERIFY(areNear(angles({1, -1, 0, -2, 1, 1}, true), {0, 3 * half, -down}));
    // Here (-1, 0.001) lies next to half a turn, and -pi/4 becomes 7pi/4, whereas the case above
    // gives 0 for the same pixel. The result for one pixel thus depends on the others in the
    // array.
    QVERIFY(areNear(angles({1, -1, -1, 0.001f}, true), {down + float(TwoPi), float(Pi) - 0.001f}));
}

/// Against the library: around the circle, for parts of very different size, and at its borders.
void TArrayTest::phases()
{
    constexpr float kInfinite = std::numeric_limits<float>::infinity();
    // The sign of a zero imaginary part decides between pi and -pi for the first two pairs.
    TFloats pairs = {-1, 0, -1, -0.0f, 0, 3, 0, -3, kInfinite, 1, -kInfinite, kInfinite, 1, -kInfinite, 1e30f, 1e-30f};
    for (int i = 0; i < 720; ++i) {
        // Half-degree steps around the full circle, with lengths from 1e-30 to 1e30. The squares
        // of such parts overflow or vanish in a float, so the phase can't be found by way of them.
        const double angle = i * Pi / 360, radius = std::pow(10.0, i % 61 - 30);
        pairs.insert(pairs.end(), {float(radius * std::cos(angle)), float(radius * std::sin(angle))});
    }
    TArray array(int(pairs.size() / 2), TArray::kComplex, pairs.data());
    array.ToPhase();
    for (int i = 0; i < array.count; ++i)
        QVERIFY2(std::fabs(array.Read()[i] - std::atan2(pairs[2 * i + 1], pairs[2 * i])) < 1e-6, qPrintable(QString::number(i)));
    // Kept out of the comparison above because std::atan2 gives -pi for two negative zeros, while
    // PhaseOf must give 0.
    QCOMPARE(PhaseOf(-0.0f, -0.0f), 0.0f);
    QVERIFY(std::isnan(PhaseOf(std::nanf(""), 1)) && std::isnan(PhaseOf(1, std::nanf(""))));
}

TAVRO_TEST(TArrayTest)

/// What arrays say about their values.
class TArrayStatisticsTest : public QObject {
    Q_OBJECT
private slots:
    void againstPlainSums_data();
    void againstPlainSums();
    void constantHasNoDeviation();
    void emptyRegion();
    void cache();
    void extremesWithPosition();
    void partsApart();
    void sortAndMedian();
};

void TArrayStatisticsTest::againstPlainSums_data()
{
    QTest::addColumn<int>("kind");
    QTest::addColumn<QVector<double>>("sides"); // top, left, bottom, right
    QTest::newRow("whole") << 1 << QVector<double>{0, 0, 1, 1};
    // Sides are fractions of the array and may lie outside it: a right side of 2 is cut to the
    // array's width.
    QTest::newRow("region") << 1 << QVector<double>{0.25, 0.1, 0.75, 2};
    QTest::newRow("complex") << 2 << QVector<double>{0, 0, 1, 1};
    QTest::newRow("complex region") << 2 << QVector<double>{-1, 0.3, 0.5, 0.9};
}

void TArrayStatisticsTest::againstPlainSums()
{
    QFETCH(int, kind);
    QFETCH(QVector<double>, sides);
    TArray array(411, 503, kind);
    for (qint64 i = 0; i < array.FloatCount(); ++i)
        array.Write()[i] = 1000 + float(std::sin(double(i * i)));

    const DRect region(sides[0], sides[1], sides[2], sides[3]);
    double n = 0, sum = 0, squares = 0, min = 1e20, max = -1e20;
    // Borders are rounded down and the end is exclusive: 0.25 to 0.75 of 503 rows means rows 125
    // to 376.
    for (int y = std::max(0, int(503 * region.top)); y < std::min(503, int(503 * region.bottom)); ++y) {
        for (int x = std::max(0, int(411 * region.left)); x < std::min(411, int(411 * region.right)); ++x) {
            const float *z = std::as_const(array).PixelPtr(x, y);
            // Statistics of complex arrays are those of the modulus.
            const double v = kind == 2 ? std::hypot(z[0], z[1]) : z[0];
            ++n, sum += v, squares += v * v, min = std::min(min, v), max = std::max(max, v);
        }
    }
    const double mean = sum / n, sigma = std::sqrt(squares / n - mean * mean);
    const auto near = [](double a, double b) { return std::fabs(a - b) < 1e-6 * std::fabs(b); };
    QVERIFY(near(array.Mean(region), mean));
    // The values deviate by less than 1 from about 1000, so sigma is a small remainder of large
    // squares. That costs digits and explains the wider tolerance.
    QVERIFY(std::fabs(array.Sigma(region) - sigma) < 1e-4 * sigma);
    QVERIFY(near(array.RMS(region), std::sqrt(squares / n)));
    QVERIFY(near(array.Min(region), min) && near(array.Max(region), max));
    if (region == DRect()) {
        array.ComputeStatistics();
        QVERIFY(near(array.mean, mean) && near(array.min, min) && near(array.max, max));
        QCOMPARE(array.sigma, array.Sigma(region));
    }
}

void TArrayStatisticsTest::constantHasNoDeviation()
{
    TArray array(300, 300, TArray::kReal);
    array = 12345.678f;
    // QCOMPARE allows a difference relative to the values, so against 0.0 just an exact zero
    // passes; rounding in the sums must not leave a trace.
    QCOMPARE(array.Sigma(), 0.0);
    QCOMPARE(array.Mean(), double(12345.678f));
}

void TArrayStatisticsTest::emptyRegion()
{
    const TArray array = Counting(8, 8);
    // The region starts below the last row, so it holds no pixel. The mean is then NaN, and
    // minimum and maximum stay at their opposite starting values.
    const DRect outside(1.5, 0, 2, 1);
    QVERIFY(std::isnan(array.Mean(outside)));
    QVERIFY(array.Min(outside) == 1e20f && array.Max(outside) == -1e20f);
    QVERIFY(array.Sigma(outside) == 0 && array.RMS(outside) == 0);
}

void TArrayStatisticsTest::cache()
{
    TArray array = Counting(4, 1);
    QCOMPARE(array.Max(), 3.0f);
    array.Write()[0] = 9;
    // Write doesn't drop a maximum that is already known, so ResetStatistics must follow a change
    // of values. The minimum had not been asked for yet and is therefore found among the new
    // values 9, 1, 2, 3.
    QCOMPARE(array.Max(), 3.0f);
    QCOMPARE(array.Min(), 1.0f);
    array.ResetStatistics();
    QCOMPARE(array.Max(), 9.0f);
}

void TArrayStatisticsTest::extremesWithPosition()
{
    // Far apart, so that several threads see one each.
    TArray array(1000, 1000, TArray::kReal);
    for (int y : {100, 500, 900})
        *array.PixelPtr(7, y) = 5, *array.PixelPtr(8, y) = -5;
    int x, y;
    // Of equal extremes the first in row order must win, no matter which thread finishes first, so
    // y is 100.
    QCOMPARE(array.MaxWithPosition(x, y), 5.0f);
    QVERIFY(x == 7 && y == 100 && array.max == 5);
    QCOMPARE(array.MinWithPosition(x, y), -5.0f);
    QVERIFY(x == 8 && y == 100 && array.min == -5);
}

void TArrayStatisticsTest::partsApart()
{
    const float pairs[] = {1, 10, 3, 30};
    const TArray array(2, 1, TArray::kComplex, pairs);
    using TPair = std::complex<float>;
    QCOMPARE(array.ComplexMin(), TPair(1, 10));
    QCOMPARE(array.ComplexMax(), TPair(3, 30));
    QCOMPARE(array.ComplexMean(), TPair(2, 20));
    // The deviations are 1 and 10 on either side of the mean. Dividing by the number of pixels
    // gives just these; dividing by one less would give 1.41 and 14.1.
    QCOMPARE(array.ComplexSigma(), TPair(1, 10));
    QCOMPARE(array.ComplexRMS(DRect(0, 0, 1, 0.5)), TPair(1, 10));
}

void TArrayStatisticsTest::sortAndMedian()
{
    const float values[] = {3, -4, 0, 2};
    TArray real(4, TArray::kReal, values), complex(2, TArray::kComplex, values);
    // With an even number of values the middle two, 0 and 2, are averaged. The complex median does
    // the same with the moduli 5 and 2.
    QCOMPARE(real.Median(false), 1.0f);
    QCOMPARE(complex.Median(false), 3.5f);
    real.SortValues();
    complex.SortValues();
    QCOMPARE(Values(real), (TFloats{-4, 0, 2, 3}));
    // Pixels are ordered by modulus and their two parts stay together.
    QCOMPARE(Values(complex), (TFloats{0, 2, 3, -4}));
    QCOMPARE(complex.Norm(), std::sqrt(29.0));
}

TAVRO_TEST(TArrayStatisticsTest)
#include "arraytest.moc"
