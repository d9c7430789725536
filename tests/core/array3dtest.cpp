/*
 * Checks TArray3D on volumes so small that each expected number can be worked out by hand. Most
 * start from Counting, where a voxel's value tells its place, with x running fastest, then y, then
 * z. Values turns the result into a plain list for an exact comparison. Refused operations are
 * recognised by the recorded message and by voxels that have not changed.
 */
#include "core/array3d.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>
#include <numeric>
#include <vector>

using TFloats = std::vector<float>;
using TComplex = std::complex<float>;

/// Arrays of voxels.
class TArray3DTest : public QObject {
    Q_OBJECT
private slots:
    void boxes();
    void boxInTransformOrder();
    void assignment();
    void sectionsLookIntoVoxels();
    void arithmetic();
    void interpolation();
    void singleVoxels();
    void kinds();
    void functions();
    void tiles();
    void transforms();
    void statistics();
};

namespace {

// Complex voxels give two floats each, real part first, so a result of the wrong kind also differs
// in length.
TFloats Values(const TArray3D &array)
{
    return {array.Read(), array.Read() + array.FloatCount()};
}

// Float number i holds i. A complex voxel number i therefore holds 2i and 2i + 1.
TArray3D Counting(int nx, int ny, int nz, int kind = TArray::kReal)
{
    TArray3D array(nx, ny, nz, kind);
    std::iota(array.Write(), array.Write() + array.FloatCount(), 0.0f);
    return array;
}

} // namespace

void TArray3DTest::boxes()
{
    const TArray3D source = Counting(4, 3, 2, TArray::kComplex);
    // The upper ends of the box are not part of it, which leaves 2 x 2 x 1 voxels. The first is
    // voxel 1 + 4 * (1 + 3 * 1) = 17 of the source and holds 34 and 35.
    const TArray3D part(source, VoxelBox{1, 1, 1, 3, 3, 2});
    QVERIFY(part.nx == 2 && part.ny == 2 && part.nz == 1 && part.isComplex);
    QCOMPARE(Values(part), (TFloats{34, 35, 36, 37, 42, 43, 44, 45}));
    // The product of the sides is far beyond 64 bits. It must end in an exception, not wrap round
    // to a small size that could be allocated.
    QVERIFY_EXCEPTION_THROWN(TArray3D(2000000000, 2000000000, 2000000000, TArray::kReal), std::bad_alloc);
}

void TArray3DTest::boxInTransformOrder()
{
    TArray3D source = Counting(8, 5, 6);
    const TArray3D picture(source, VoxelBox{3, 1, 0, 8, 3, 4});
    source.ConvertToReciprocalSpaceStorage();
    // A box means places in the picture, not in memory: cut from the reordered volume, it has to
    // hold the same voxels. Odd and even sides are mixed because their middles are rounded
    // differently.
    TArray3D part(source, VoxelBox{3, 1, 0, 8, 3, 4});
    QCOMPARE(part.fourierOrder, 1);
    part.ConvertToRealSpaceStorage();
    QCOMPARE(Values(part), Values(picture));
}

void TArray3DTest::assignment()
{
    TArray3D volume = Counting(4, 3, 5);
    TArray section(4, 3, TArray::kComplex);
    *section.PixelPtr(1, 2) = 7;
    // A section assigned to a volume is copied to each z. The volume keeps its depth but takes
    // over the kind, so 60 voxels become 120 floats.
    volume = section;
    QVERIFY(volume.isComplex && volume.count == 60 && volume.FloatCount() == 120);
    for (int z = 0; z < 5; ++z)
        QCOMPARE(*volume.GetVoxelPtr(1, 2, z), 7.0f);

    QVERIFY(!volume.AssignValues(TArray3D(2, 2, 2, TArray::kReal)));
    // As many pixels as a section of the volume has, but with the sides exchanged, which is
    // refused.
    volume = TArray(3, 4, TArray::kReal);
    QCOMPARE(Recorded().messages, QStringList({"trying to equate two different size 3D Arrays",
                                               "Trying to assign different size 3D images"}));
    // AssignValues asks for an equal count only: 5 x 4 x 3 is 60 voxels too. They are taken in
    // order of memory while the volume keeps its own shape, so its last voxel holds 59.
    QVERIFY(volume.AssignValues(Counting(5, 4, 3)));
    QVERIFY(volume.nx == 4 && !volume.isComplex && *volume.GetVoxelPtr(3, 2, 4) == 59);
    volume.FillComplex({1, 2});
    // Filling with a real number leaves the array complex and clears the imaginary part.
    volume.Fill(2);
    QCOMPARE(TFloats(volume.Read(), volume.Read() + 2), (TFloats{2, 0}));
}

void TArray3DTest::sectionsLookIntoVoxels()
{
    TArray3D volume = Counting(3, 2, 2);
    const TArray3D before = volume;
    TArray section = TArray(3, 2, TArray::kReal);
    // The second section starts at float 6 and is 6 floats long. From here on, changes of the
    // section and of the volume are seen by each other, but not by the copy taken before.
    section.data = volume.data.View(6, 6);
    section += 100.0f;
    section.ShiftQuadrants();
    // The middle pixel (1, 1) of the section held 6 + 4 = 10. It became 110 and was moved to the
    // corner by the shift.
    QCOMPARE(*volume.GetVoxelPtr(0, 0, 1), 110.0f);
    volume *= 2.0f;
    QCOMPARE(section.ValueAt(0, 0), 220.0f);
    QCOMPARE(Values(before), Values(Counting(3, 2, 2)));
}

void TArray3DTest::arithmetic()
{
    // The shapes differ but both have two voxels, which is enough for arithmetic. They hold 0, 1
    // and i, 2 + 3i.
    const TArray3D real = Counting(2, 1, 1), complex = Counting(1, 1, 2, TArray::kComplex);
    TArray3D result = complex;
    result += real;
    QCOMPARE(Values(result), (TFloats{0, 1, 3, 3}));
    result = real;
    result -= complex;
    QCOMPARE(Values(result), (TFloats{0, -1, -1, -3}));
    result = real;
    result *= complex;
    QCOMPARE(Values(result), (TFloats{0, 0, 2, 3}));
    // (2 + 3i) / i = 3 - 2i.
    result /= TComplex(0, 1);
    QCOMPARE(Values(result), (TFloats{0, 0, 3, -2}));
    // Division by zero changes nothing, and the constant added next goes to the real parts alone.
    result /= 0.0f;
    result += 1.0f;
    QCOMPARE(Values(result), (TFloats{1, 0, 4, -2}));
    result /= Counting(3, 1, 1);
    QCOMPARE(Recorded().messages.last(), QString("Trying to divide two different size 3D Arrays"));
    QCOMPARE(Values(result), (TFloats{1, 0, 4, -2}));
}

void TArray3DTest::interpolation()
{
    TArray3D volume = Counting(4, 3, 2);
    // A voxel holds x + 4y + 12z, so each fraction adds its share: 1.5 + 4 * 0.5 + 12 * 0.25.
    QCOMPARE(volume.GetInterpolatedVoxel(1.5f, 0.5f, 0.25f), 1.5f + 2 + 3);
    // Past the middle of the last column its value is held, neither fading to zero nor mixed with
    // column 0. From 4 on the place is outside and gives 0.
    QCOMPARE(volume.GetInterpolatedVoxel(3.5f, 0, 0), 3.0f);
    QCOMPARE(volume.GetInterpolatedVoxel(-0.5f, 0, 0), 0.0f);
    QCOMPARE(volume.GetInterpolatedVoxel(4, 0, 0), 0.0f);
    // Only the flag changes, the voxels stay. Place (2, 1, 1) now means the first voxel in memory,
    // and (1, 1, 0) wraps round to (3, 0, 1), which holds 3 + 12.
    volume.fourierOrder = 1;
    QCOMPARE(volume.GetInterpolatedVoxel(2, 1, 1), 0.0f);
    QCOMPARE(volume.GetInterpolatedVoxel(1, 1, 0), 15.0f);
}

void TArray3DTest::singleVoxels()
{
    TArray3D volume(4, 6, 1, TArray::kReal);
    volume.Fill(9);
    // Half of the 4 goes to each of columns 2 and 3, replacing the 9 instead of adding to it. Row
    // 4 has no share and must keep its values.
    volume.SetVoxel(2.5f, 3, 0, 4);
    QCOMPARE(TFloats(volume.GetVoxelPtr(1, 3, 0), volume.GetVoxelPtr(1, 3, 0) + 3), (TFloats{9, 2, 2}));
    QCOMPARE(TFloats(volume.GetVoxelPtr(1, 4, 0), volume.GetVoxelPtr(1, 4, 0) + 3), (TFloats{9, 9, 9}));
    volume.SetVoxel(3.5f, 0, 0, 4); // between the last column and nothing
    QCOMPARE(*volume.GetVoxelPtr(3, 0, 0), 9.0f);
    volume.MakeComplex();
    volume.SetVoxelComplex(3, 5, 0, {1, 2});
    QCOMPARE(volume.VoxelPtrWrapped(-1, -1, 0)[1], 2.0f);
}

void TArray3DTest::kinds()
{
    const auto changed = [](TComplex value, void (TArray3D::*change)()) {
        TArray3D array(1, 1, 1, TArray::kComplex);
        array.FillComplex(value);
        (array.*change)();
        // NAN equals none of the expected numbers, so an array that is still complex fails.
        return array.isComplex ? NAN : array.Read()[0];
    };
    QCOMPARE(changed({3, -4}, &TArray3D::Real), 3.0f);
    QCOMPARE(changed({3, -4}, &TArray3D::Imaginary), -4.0f);
    QCOMPARE(changed({3, -4}, &TArray3D::Modulus), 5.0f);
    QCOMPARE(changed({3, -4}, &TArray3D::Intensity), 25.0f);
    QCOMPARE(changed({-1, 0}, &TArray3D::Phase), float(Pi));
    // Zero has no direction, and the two functions differ on it: Phase gives -HalfPi, Atan2 gives
    // 0.
    QCOMPARE(changed({0, 0}, &TArray3D::Phase), float(-HalfPi));
    QCOMPARE(changed({0, 0}, &TArray3D::Atan2), 0.0f);
    TArray3D real = Counting(2, 1, 1);
    real.Imaginary();
    QCOMPARE(Values(real), (TFloats{0, 1}));
    real.Phase();
    QCOMPARE(Values(real), (TFloats{0, 0}));
}

void TArray3DTest::functions()
{
    const float values[] = {3.6f, -2.5f, 0.4f, 13};
    // Each function starts from a new array of the same values, so none works on the result of
    // another.
    const auto changed = [&values](auto change) {
        TArray3D array(4, 1, 1, TArray::kReal, values);
        change(array);
        return Values(array);
    };
    QCOMPARE(changed([](TArray3D &a) { a.Round(); }), (TFloats{4, -3, 0, 13}));
    QCOMPARE(changed([](TArray3D &a) { a.Truncate(); }), (TFloats{3, -2, 0, 13}));
    // The value is rounded first, so 3.6 gives 4! = 24. What rounds to zero or less gives 0, and
    // 13! no longer fits into 32 bits.
    QCOMPARE(changed([](TArray3D &a) { a.Factorial(); }), (TFloats{24, 0, 0, 6227020800.0f}));
    QCOMPARE(changed([](TArray3D &a) { a.Ceiling(1); }), (TFloats{1, -2.5f, 0.4f, 1}));
    // A negative value gives no number here, whereas TArray::Log first lifts the values.
    QVERIFY(std::isnan(changed([](TArray3D &a) { a.Log(); })[1]));

    TArray3D complex(1, 1, 1, TArray::kComplex);
    complex.FillComplex({3, 4});
    // The modulus 5 is raised to 10 and the phase is kept, so both parts double.
    complex.Floor(10);
    QCOMPARE(Values(complex), (TFloats{6, 8}));
    complex.Square();
    QCOMPARE(Values(complex), (TFloats{-28, 96}));
}

void TArray3DTest::tiles()
{
    const TArray3D source = Counting(4, 3, 2);
    TArray3D tiled = source;
    tiled.Repeat(2, 3, 2);
    QVERIFY(tiled.nx == 8 && tiled.ny == 9 && tiled.nz == 4 && tiled.count == 288);
    for (int i = 0; i < tiled.count; ++i) {
        // Undoes the order of memory: a row has 8 voxels and a section 8 * 9 = 72.
        const int x = i % 8, y = i / 8 % 9, z = i / 72;
        QCOMPARE(*tiled.GetVoxelPtr(x, y, z), *source.VoxelPtrWrapped(x, y, z));
    }
}

void TArray3DTest::transforms()
{
    const TArray3D before = Counting(5, 4, 3);
    TArray3D volume = before;
    volume.FFT();
    QVERIFY(volume.isComplex && volume.fourierOrder == 1);
    // The transform is not scaled, so its origin, in the middle at (5/2, 4/2, 3/2), holds the sum
    // of 0 to 59.
    QCOMPARE(volume.VoxelValue(2, 2, 1), 1770.0);
    volume.IFFT(false, true);
    QVERIFY(!volume.isComplex && volume.fourierOrder == 0);
    for (int i = 0; i < 60; ++i)
        QVERIFY(std::fabs(volume.Read()[i] - i) < 1e-4);

    volume = before;
    // The voxels move in memory, but VoxelValue follows the order and must find the same value at
    // each place.
    volume.ConvertToReciprocalSpaceStorage();
    for (int z = 0; z < 3; ++z) {
        for (int y = 0; y < 4; ++y) {
            for (int x = 0; x < 5; ++x)
                QCOMPARE(volume.VoxelValue(x, y, z), before.VoxelValue(x, y, z));
        }
    }
}

void TArray3DTest::statistics()
{
    const float values[] = {3, -4, 1, 0, -2, 0, 5, 5, 5};
    // The complex array takes the first eight values: 3 - 4i, 1, -2 and 5 + 5i.
    const TArray3D real(3, 1, 3, TArray::kReal, values), complex(1, 2, 2, TArray::kComplex, values);
    int x, y, z;
    QCOMPARE(real.MaxValue(&x, &y, &z), 5.0f);
    // The maximum occurs three times, and the first in memory is reported.
    QVERIFY(x == 0 && y == 0 && z == 2);
    QCOMPARE(real.MinValue(), -4.0f);
    // Complex voxels are compared by modulus: 5, 1, 2 and the root of 50.
    QCOMPARE(complex.MinValue(&x, &y, &z), 1.0f);
    QVERIFY(x == 0 && y == 1 && z == 0);
    QCOMPARE(complex.MeanValue(), (5 + 1 + 2 + std::sqrt(50.0f)) / 4);
    QCOMPARE(real.Length(), std::sqrt(105.0));
    double min, max;
    real.MinMax(min, max);
    QVERIFY(min == -4 && max == 5);
    const TArray3D::ComplexRanges ranges = complex.ComplexMinMax();
    QVERIFY(ranges.minReal == -2 && ranges.maxReal == 5 && ranges.minImaginary == -4
            && ranges.maxImaginary == 5);
    // The largest phase comes from -2, which lies on the negative real axis.
    QVERIFY(ranges.minModulus == 1 && ranges.maxPhase == float(Pi));
}

TAVRO_TEST(TArray3DTest)
#include "array3dtest.moc"
