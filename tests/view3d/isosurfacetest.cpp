/*
 * Checks the surfaces found in small computed volumes whose right answer is known, and the values
 * prepared for showing them. NewVolume() fills a volume from a formula, FindIsoSurface() gives
 * points of which three in a row make a triangle, and CountOpenSides() tells whether these
 * triangles close. A ball tests places and normals, noise tests closedness, and the others test
 * limits: no surface, too much of it, and values that aren't finite.
 */
#include "view3d/isosurface.h"
#include "support/test.h"
#include "view3d/volumevalues.h"

#include <array>
#include <cmath>
#include <limits>
#include <map>

class TIsoSurfaceTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test finds this by its name and runs ball() once for each row.
    void ball_data();
    void ball();
    void noiseHasNoHoles();
    void nothingToShow();
    void moreThanCanBeShown();
    void valuesToShow();
};

namespace {

template<typename TValue>
TArray3D NewVolume(int nx, int ny, int nz, TValue value)
{
    TArray3D volume(nx, ny, nz, TArray::kReal);
    // x runs fastest; noise that keeps a state between calls depends on this order.
    for (int z = 0; z < nz; ++z)
        for (int y = 0; y < ny; ++y)
            for (int x = 0; x < nx; ++x)
                *volume.GetVoxelPtr(x, y, z) = float(value(x, y, z));
    return volume;
}

/// Sides of triangles that have no neighbour, or too many.
int CountOpenSides(const std::vector<TSurfacePoint> &surface)
{
    using TPlace = std::array<float, 3>;
    // Neighbours that are turned the same way run along their common side in opposite directions,
    // so its sum is 0. Places are compared exactly: both triangles must have the very same floats.
    std::map<std::pair<TPlace, TPlace>, int> sides;
    for (size_t i = 0; i < surface.size(); ++i) {
        // Closes each triangle: points 3, 4, 5 give the sides 3–4, 4–5 and 5–3.
        const TSurfacePoint &from = surface[i], &to = surface[i % 3 == 2 ? i - 2 : i + 1];
        const TPlace first{from.x, from.y, from.z}, last{to.x, to.y, to.z};
        // A side without length would count −1, with no opposite to cancel it.
        if (first != last)
            sides[std::minmax(first, last)] += first < last ? 1 : -1;
    }
    int open = 0;
    for (const auto &side : sides)
        open += side.second != 0;
    return open;
}

} // namespace

void TIsoSurfaceTest::ball_data()
{
    QTest::addColumn<int>("nz");
    QTest::addColumn<float>("step");
    QTest::addColumn<double>("error"); // of places, in voxels
    QTest::newRow("every voxel") << 64 << 1.0f << 0.05;
    QTest::newRow("every fourth") << 64 << 4.0f << 0.3;
    QTest::newRow("flat voxels") << 16 << 1.0f << 0.5;
}

void TIsoSurfaceTest::ball()
{
    QFETCH(int, nz);
    QFETCH(float, step);
    QFETCH(double, error);
    const double flat = 64.0 / nz;
    // The value falls by 1 per voxel width from the centre, so the level 80 is a ball of radius
    // 20. With 16 layers each is 4 high, and the ball stays round.
    const TArray3D volume = NewVolume(64, 64, nz, [=](int x, int y, int z) {
        return 100 - std::hypot(x - 31.5, y - 31.5, (z + 0.5) * flat - 32);
    });
    const std::vector<TSurfacePoint> surface = *FindIsoSurface(volume, 80, step);
    QVERIFY(surface.size() > 500);
    QCOMPARE(CountOpenSides(surface), 0);
    for (const TSurfacePoint &point : surface) {
        // Places run from 0 to 1 across the volume: 0.8125 is 20 from the centre.
        const double x = point.x * 64 - 32, y = point.y * 64 - 32, z = point.z * 64 - 32,
                     radius = std::hypot(x, y, z);
        QVERIFY2(std::abs(radius - 20) < error, qPrintable(QString::number(radius)));
        // For a normal of length 1 this is the cosine of its angle to the radius; 0.98 allows
        // about 11 degrees. Normals point to the lower values.
        const double outwards = (x * point.normalX + y * point.normalY + z * point.normalZ) / radius;
        QVERIFY2(outwards > 0.98, qPrintable(QString::number(outwards)));
    }
}

void TIsoSurfaceTest::noiseHasNoHoles()
{
    unsigned state = 1;
    const TArray3D volume = NewVolume(20, 20, 20, [&](int x, int y, int z) {
        // A border of 0, below the level, keeps the surface from running out of the volume, where
        // it would be open.
        const bool isBorder = std::min({x, y, z}) == 0 || std::max({x, y, z}) == 19;
        // The shift leaves 24 bits, which a float holds exactly; the level is near the middle of
        // their range.
        return isBorder ? 0 : (state = state * 1664525 + 1013904223) >> 8;
    });
    const std::vector<TSurfacePoint> surface = *FindIsoSurface(volume, 8e6f, 1);
    QVERIFY(surface.size() > 10000);
    QCOMPARE(CountOpenSides(surface), 0);
}

void TIsoSurfaceTest::nothingToShow()
{
    const TArray3D slope = NewVolume(8, 8, 8, [](int x, int, int) { return x; });
    QVERIFY(!FindIsoSurface(slope, 3.5f, 1)->empty());
    QVERIFY(FindIsoSurface(slope, 9, 1)->empty());
    // No step, a backward one, one longer than the 8 voxels, and none that compares.
    for (const float step : {0.0f, -1.0f, 9.0f, std::numeric_limits<float>::quiet_NaN()})
        QVERIFY(FindIsoSurface(slope, 3.5f, step)->empty());
    QVERIFY(FindIsoSurface(NewVolume(8, 8, 8, [](int, int, int) { return 1; }), 1, 1)->empty());
    // A single layer has no cells; with two, a step longer than the depth alone still finds the
    // surface.
    QVERIFY(FindIsoSurface(NewVolume(8, 8, 1, [](int x, int, int) { return x; }), 3.5f, 1)->empty());
    QVERIFY(!FindIsoSurface(NewVolume(8, 8, 2, [](int x, int, int) { return x; }), 3.5f, 4)->empty());
}

/// Each cell of this volume has four triangles.
void TIsoSurfaceTest::moreThanCanBeShown()
{
    // 109³ cells with four triangles each make 5,180,116 triangles. The result is then no list at
    // all, unlike the empty list where nothing is found.
    const TArray3D volume = NewVolume(110, 110, 110, [](int x, int y, int z) { return (x + y + z) % 2; });
    QVERIFY(!FindIsoSurface(volume, 0.5f, 1));
}

void TIsoSurfaceTest::valuesToShow()
{
    constexpr float kInfinity = std::numeric_limits<float>::infinity();
    TArray3D real = NewVolume(4, 1, 1, [](int x, int, int) { return x + 1; });
    *real.GetVoxelPtr(1, 0, 0) = kInfinity;
    *real.GetVoxelPtr(2, 0, 0) = std::numeric_limits<float>::quiet_NaN();
    const TVolumeValues values(real);
    QCOMPARE(values.min, 1.0);
    QCOMPARE(values.max, 4.0);
    // Infinity and NaN count neither for min nor max and become the minimum, in a copy: the source
    // keeps its infinity.
    QCOMPARE(*values.array.GetVoxelPtr(1, 0, 0), 1.0f);
    QCOMPARE(*values.array.GetVoxelPtr(2, 0, 0), 1.0f);
    QCOMPARE(*real.GetVoxelPtr(1, 0, 0), kInfinity);

    TArray3D complex(2, 1, 1, TArray::kComplex);
    complex.FillComplex({3, -4});
    // By part: modulus, phase, squared modulus, real and imaginary part of 3 − 4i.
    const double expected[] = {5, std::atan2(-4.0, 3.0), 25, 3, -4};
    for (int part = 0; part < 5; ++part)
        QCOMPARE(float(TVolumeValues(complex, part).max), float(expected[part]));
    // Here min equals max, and a range of zero must give 0, not a division by it.
    QCOMPARE(TVolumeValues(complex).PercentOf(5), 0.0);
}

TAVRO_TEST(TIsoSurfaceTest)
#include "isosurfacetest.moc"
