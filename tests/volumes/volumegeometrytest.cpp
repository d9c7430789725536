/*
 * Checks what turns, stretches, repeats or fills a volume in place. Where a result can be exact,
 * as after quarter turns, random voxels are compared one by one; where values are interpolated, a
 * smooth ball is compared with its formula within a tolerance. Operations that can't give a volume
 * must report one message and leave everything as it was. Filling runs between BeginFill and
 * EndFill, with projections added in between. The recorded messages are cleared before each test,
 * so their counts start from 0.
 */
#include "volumes/volumegeometry.h"

#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "volumes/projectionfill.h"

#include <cmath>
#include <random>

namespace {

using TTurn = void (*)(TImage3D &, float);

TRef<TImage3D> RandomVolume(int nx, int ny, int nz, int kind = TArray::kReal)
{
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, kind));
    // The fixed seed gives the same voxels in each run. Whole numbers below 1000 are exact in a
    // float, so copies can be compared without a tolerance.
    std::mt19937 generator(1);
    for (qint64 i = 0; i < volume->voxels.FloatCount(); ++i)
        volume->voxels.Write()[i] = float(generator() % 1000);
    return volume;
}

/// The largest difference, or infinity for another size.
double Difference(const TArray3D &a, const TArray3D &b)
{
    if (a.nx != b.nx || a.ny != b.ny || a.nz != b.nz || a.isComplex != b.isComplex)
        return INFINITY;
    double largest = 0;
    // Equal values are passed over first, since infinity minus infinity would be NaN and not 0.
    for (qint64 i = 0; i < a.FloatCount(); ++i)
        if (a.Read()[i] != b.Read()[i])
            largest = std::max(largest, std::abs(double(a.Read()[i]) - b.Read()[i]));
    return largest;
}

std::vector<int> Sizes(const TImage3D &volume)
{
    return {volume.nx, volume.ny, volume.nz};
}

} // namespace

class TVolumeGeometryTest : public QObject {
    Q_OBJECT

private slots:
    void init() { Recorded().Clear(); }

    void quarterTurnsAreExact()
    {
        const auto volume = RandomVolume(31, 20, 9);
        volume->SetPeakList(new TListArray<TPeak3D>);
        volume->peakList->Append(new TPeak3D(23, 4, 3));
        const TArray3D old = volume->voxels;
        RotateZ(*volume, 90);
        QCOMPARE(Sizes(*volume), std::vector<int>({20, 31, 9}));
        // The new x is the old y, and the new y counts from the other end: 30 - 23 = 7. The peak
        // at this voxel has to move with it.
        QCOMPARE(volume->VoxelValue(4, 7, 3), *old.GetVoxelPtr(23, 4, 3));
        QCOMPARE(volume->peakList->ItemAt(0)->x, 4.0);
        QCOMPARE(volume->peakList->ItemAt(0)->y, 7.0);
        RotateZ(*volume, -90);
        QCOMPARE(Difference(volume->voxels, old), 0.0);

        // Also of transforms, which turn about their zero frequency.
        for (const bool isTransform : {false, true}) {
            const auto turned = RandomVolume(12, 9, 8, isTransform ? TArray::kComplex : TArray::kReal);
            turned->voxels.fourierOrder = isTransform;
            // Interpolating would spread the infinity or turn it into NaN, so this proves that
            // voxels are only moved.
            turned->voxels.Write()[100] = INFINITY; // which its neighbours don't get to know
            const TArray3D before = turned->voxels;
            for (const TTurn turn : {RotateX, RotateY, RotateZ}) {
                for (int i = 0; i < 4; ++i)
                    turn(*turned, 90);
                QCOMPARE(Difference(turned->voxels, before), 0.0);
                // Together these are 1080 degrees, three whole turns, so the volume must be as
                // before. 450 has to act as 90 and 270 as a quarter turn back.
                for (const float degrees : {360.0f, 450.0f, 270.0f})
                    turn(*turned, degrees);
                QCOMPARE(Difference(turned->voxels, before), 0.0);
            }
        }
    }

    /// A body that is turned as a whole: a ball stays where it was, a rod finds its new place.
    void anyAngle()
    {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(32, 32, 32, TArray::kReal));
        volume->SetSampling(0.1f, 0.1f, 0.1f);
        const auto ball = [](double x, double y, double z) { return std::exp(-(x * x + y * y + z * z) / 40); };
        for (int z = 0; z < 32; ++z)
            for (int y = 0; y < 32; ++y)
                for (int x = 0; x < 32; ++x)
                    volume->SetVoxel(x, y, z, float(ball(x - 20.5, y - 15.5, z - 15.5)));
        RotateZ(*volume, 45);
        // A side grows by √2, 32 * 1.414 = 45.3, so that the corners still fit.
        QCOMPARE(Sizes(*volume), std::vector<int>({45, 45, 32}));
        QCOMPARE(volume->samplingX, 0.1f);
        QCOMPARE(volume->samplingY, 0.1f);
        // The new middle is 22, and 5 voxels at 45 degrees are 3.54 along each axis. The ball
        // moves to (25.5, 18.5), towards lower y as in a quarter turn by 90.
        const double along = 5 / std::sqrt(2.0);
        for (int y = 12; y < 32; ++y)
            for (int x = 12; x < 32; ++x)
                QVERIFY(std::abs(volume->VoxelValue(x, y, 15) - ball(x - 22 - along, y - 22 + along, 0.5)) < 0.03);
    }

    /// A ball stays one, though voxels are twice as high and four times as deep as wide.
    void otherVoxels()
    {
        for (const TTurn turn : {RotateX, RotateY, RotateZ}) {
            // The sides are nearly equal in length: 6.5, 6.6 and 6.8.
            auto volume = TRef<TImage3D>::Adopt(new TImage3D(65, 33, 17, TArray::kReal));
            volume->SetSampling(0.1f, 0.2f, 0.4f);
            // Hands each voxel to the body with the value that an ideal ball has there, measured
            // in voxel widths from the middle. The size is read at each call, since a turn may
            // change it; so the same lambda fills the volume and checks the result.
            const auto forVoxels = [&volume](const auto &body) {
                for (int z = 0; z < volume->nz; ++z)
                    for (int y = 0; y < volume->ny; ++y)
                        for (int x = 0; x < volume->nx; ++x) {
                            const double dx = x - (volume->nx - 1) / 2.0, dy = 2 * (y - (volume->ny - 1) / 2.0),
                                         dz = 4 * (z - (volume->nz - 1) / 2.0);
                            body(x, y, z, float(std::exp(-(dx * dx + dy * dy + dz * dz) / 80)));
                        }
            };
            forVoxels([&](int x, int y, int z, float ball) { volume->SetVoxel(x, y, z, ball); });
            turn(*volume, 30);
            QCOMPARE(volume->samplingX, 0.1f);
            QCOMPARE(volume->samplingY, 0.2f);
            QCOMPARE(volume->samplingZ, 0.4f);
            forVoxels([&](int x, int y, int z, float ball) {
                QVERIFY(std::abs(volume->VoxelValue(x, y, z) - ball) < 0.08f);
            });
        }
    }

    /// No hole in a transform whose coefficients move to places between others.
    void turnedTransform()
    {
        // With all coefficients alike, a mean of neighbours is again 2 if its weights add up to 1.
        // A place that nothing was written to, or that got only part of its weights, would differ.
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(16, 16, 4, TArray::kComplex));
        volume->voxels.FillComplex({2, 1});
        volume->voxels.fourierOrder = 1;
        RotateZ(*volume, 30);
        // In this order the zero frequency is at index 0, and the last indices are the negative
        // frequencies next to it. Both sides of it are looked at.
        for (const int y : {0, 1, 5, volume->ny - 5, volume->ny - 1})
            for (const int x : {0, 1, 5, volume->nx - 5, volume->nx - 1})
                QCOMPARE(volume->VoxelValue(x, y, 2), 2.0f);
    }

    void cubicVoxels()
    {
        const auto volume = RandomVolume(20, 20, 10);
        volume->SetSampling(1, 1, 2);
        const TArray3D old = volume->voxels;
        // Copied before the volume is changed, for the other direction below.
        TImage3D coarse(*volume);
        AdjustSampling(*volume, true);
        QCOMPARE(Sizes(*volume), std::vector<int>({20, 20, 20}));
        QCOMPARE(volume->samplingZ, 1.0f);
        for (int z = 0; z < 10; ++z) {
            // The volume is periodic: behind the last section comes the first, so the one added at
            // z = 19 is the mean of sections 9 and 0.
            const float here = *old.GetVoxelPtr(3, 4, z), next = *old.GetVoxelPtr(3, 4, (z + 1) % 10);
            QCOMPARE(volume->VoxelValue(3, 4, 2 * z), here);
            QCOMPARE(volume->VoxelValue(3, 4, 2 * z + 1), (here + next) / 2);
        }
        // With false the finest axes are made as coarse as z. Voxels are picked and not averaged:
        // (3, 4, 5) is the old (6, 8, 5).
        AdjustSampling(coarse, false);
        QCOMPARE(Sizes(coarse), std::vector<int>({10, 10, 10}));
        QCOMPARE(coarse.VoxelValue(3, 4, 5), *old.GetVoxelPtr(6, 8, 5));
    }

    void skewedAxes()
    {
        // At 45 degrees and with rows √2 voxels apart, each row is shifted by one voxel more.
        const auto volume = RandomVolume(8, 5, 2);
        const TArray3D old = volume->voxels;
        // A step of √2 at 135 degrees goes one voxel back along x and one along y. So row 3 starts
        // 3 voxels further back, and its voxels wrap around after 8.
        volume->axisAngle = 135;
        volume->SetSampling(1, std::sqrt(2.0f), 1);
        AdjustAngle(*volume);
        QCOMPARE(volume->axisAngle, 90.0f);
        QCOMPARE(volume->samplingY, 1.0f);
        for (int x = 0; x < 8; ++x)
            QVERIFY(std::abs(volume->VoxelValue(x, 3, 1) - *old.GetVoxelPtr((x + 3) % 8, 3, 1)) < 1e-3);
    }

    void resampling()
    {
        const auto volume = RandomVolume(9, 15, 7);
        const TArray3D old = volume->voxels;
        // The sampling is 1 already, so nothing but rounding may change.
        QVERIFY(ResampleToSampling(*volume, 1));
        QVERIFY(Difference(volume->voxels, old) < 1e-3);
        QVERIFY(ResampleToSampling(*volume, 0.5f));
        QCOMPARE(Sizes(*volume), std::vector<int>({18, 30, 14}));
        // Half the sampling doubles the size, and the old voxels are found at the even places: 8
        // is the old 4.
        for (int z = 0; z < 7; ++z)
            for (int y = 0; y < 15; ++y)
                QVERIFY(std::abs(volume->VoxelValue(8, 2 * y, 2 * z) - *old.GetVoxelPtr(4, y, z)) < 1e-2);
        // Nothing is lost on the finer grid, so the way back gives the old volume.
        QVERIFY(ResampleToSampling(*volume, 1));
        QVERIFY(Difference(volume->voxels, old) < 1e-2);
    }

    void refusesWhatLeavesNoVolume()
    {
        const auto volume = RandomVolume(4, 4, 4);
        const TArray3D old = volume->voxels;
        // Four voxels at a sampling of 20 would be a fifth of a voxel, and at 1e-7 they would be
        // 40 million along each side. 4 * 1000000000 no longer fits in an int.
        const std::function<void()> wrong[] = {
            [&] { RotateX(*volume, NAN); },
            [&] { ResampleToSampling(*volume, 0); },
            [&] { ResampleToSampling(*volume, 20); },
            [&] { ResampleToSampling(*volume, 1e-7f); },
            [&] { Repeat(*volume, 0, 1, 1); },
            [&] { Repeat(*volume, 1000000000, 2, 1); },
            [&] {
                volume->SetSampling(1, 0, 1);
                AdjustSampling(*volume, true);
                // Set back here, so that the check of the sampling below holds for this case too.
                volume->SetSampling(1, 1, 1);
            },
        };
        for (const auto &run : wrong) {
            // Each case must give exactly one message of its own.
            Recorded().Clear();
            run();
            QCOMPARE(Recorded().messages.size(), 1);
            QCOMPARE(Difference(volume->voxels, old), 0.0);
            QCOMPARE(volume->samplingX, 1.0f);
        }
    }

    void fillsFromProjections()
    {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(8, 8, 8, TArray::kReal));
        TImage image(8, 8);
        for (int y = 0; y < 8; ++y)
            for (int x = 0; x < 8; ++x)
                *image.array.PixelPtr(x, y) = float(1 + x + 10 * y);
        // Before BeginFill nothing can be added, which gives the only message of this test.
        FillFromProjection(*volume, image, 0);
        QCOMPARE(Recorded().messages.size(), 1);
        BeginFill(*volume);
        FillFromProjection(*volume, image, 0);
        // The same projection twice must give its mean, 71 and not 142.
        FillFromProjection(*volume, image, 0);
        EndFill(*volume);
        // Rows run the other way in the volume: y = 1 is row 7 of the image, 1 + 70 = 71, and y =
        // 7 is row 1, 8 + 10 = 18. Untilted, the image fills only the middle section, z = 4.
        QCOMPARE(volume->VoxelValue(0, 1, 4), 71.0f);
        QCOMPARE(volume->VoxelValue(7, 7, 4), 18.0f);
        QCOMPARE(volume->VoxelValue(0, 1, 3), 0.0f);

        // Tilted about y, it stands in the plane of the middle column; a turn ends the filling.
        volume->voxels.Fill(0);
        BeginFill(*volume);
        FillFromProjection(*volume, image, 90);
        FillFromProjection(*volume, image, 90);
        // Repeat finishes the open filling first, so both copies hold the mean. The EndFill that
        // follows finds nothing to do and gives no message.
        Repeat(*volume, 2, 1, 1);
        EndFill(*volume);
        QCOMPARE(volume->VoxelValue(4, 1, 0), 71.0f);
        // The second copy starts at x = 8, so column 4 comes again at 12.
        QCOMPARE(volume->VoxelValue(12, 1, 0), 71.0f);
        QCOMPARE(volume->VoxelValue(3, 1, 0), 0.0f);
        QCOMPARE(Recorded().messages.size(), 1);
    }

    void fillsTransforms()
    {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(8, 8, 8, TArray::kReal));
        TImage image(8, 8);
        for (int i = 0; i < 64; ++i)
            image.array.Write()[i] = float(i * i % 17);
        // Copied before the FFT, so it still has the real values.
        const TImage real(image);
        image.FFT();
        BeginFill(*volume);
        // The first projection decides: a transform makes the whole volume one.
        FillFromProjection(*volume, image, 0);
        FillFromProjection(*volume, real, 0); // which changes nothing any more
        QVERIFY(!volume->InRealSpace());
        EndFill(*volume);
        // An untilted projection is the plane through the zero frequency, so its coefficients
        // stand unchanged in section 0. The places lie on both sides of the middle along x and y.
        for (const auto &[x, y] : {std::pair(0, 0), {3, 6}, {4, 4}, {7, 1}}) {
            QCOMPARE(volume->voxels.GetVoxelPtr(x, y, 0)[0], image.array.PixelPtr(x, y)[0]);
            QCOMPARE(volume->voxels.GetVoxelPtr(x, y, 0)[1], image.array.PixelPtr(x, y)[1]);
        }
        QCOMPARE(volume->VoxelValue(0, 0, 1), 0.0f);
    }
};

TAVRO_TEST(TVolumeGeometryTest)
#include "volumegeometrytest.moc"
