/*
 * Checks filters and transforms of volumes against results that can be worked out by hand. The
 * filters run on a sum of a constant and two waves, so what is left of each part tells how its
 * frequency was treated. Sections are transformed one by one, compared with the transform of a
 * single image, and brought back; their units must follow what the sections were before. Phases
 * are checked at the four directions of the complex plane.
 */
#include "volumes/volumefilters.h"

#include "core/numbers.h"
#include "documents/image3d.h"
#include "support/test.h"
#include "volumes/sectiontransforms.h"
#include "volumes/volumeparts.h"

#include <cmath>

namespace {

/// 5 and two waves, along x and along z.
TRef<TImage3D> Waves(int kind = TArray::kReal)
{
    // The waves have 4 / 64 = 0.0625 and 12 / 64 = 0.1875 cycles per voxel. In a complex volume
    // they go into the imaginary part, so a filter that handles only the real part is found out.
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(64, 64, 64, kind));
    const int floats = kind == TArray::kComplex ? 2 : 1;
    float *voxel = volume->voxels.Write();
    for (int z = 0; z < 64; ++z)
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x, voxel += floats)
                voxel[floats - 1] = float(5 + std::cos(TwoPi * 4 * x / 64) + std::cos(TwoPi * 12 * z / 64));
    return volume;
}

} // namespace

class TVolumeFiltersTest : public QObject {
    Q_OBJECT

private slots:
    /// In real space and between two transforms, real and complex.
    void passes()
    {
        struct TCase {
            void (*filter)(TImage3D &, float);
            float frequency;
            double mean, first, second; ///< what is left of each part
            float samplingZ = 1, axisAngle = 90;
        };
        const double squareOfFirst = std::pow(4.0 / 64, 2);
        // A frequency at the limit is kept by both filters, so a high pass at 0 leaves the mean.
        // Below its limit the Wilson filter multiplies by the square of the frequency, 0.0625^2 =
        // 0.0039 for the first wave. With a sampling of 0.5 along z the second wave has 0.375
        // cycles per unit and no longer passes 0.25. At 120 degrees the first has 0.0625 /
        // sin(120°) = 0.072, above the limit that it just met at 90.
        const TCase cases[] = {{LowPassFilter, 0.1f, 5, 1, 0},
                               {HighPassFilter, 0.1f, 0, 0, 1},
                               {LowPassFilter, 0, 5, 0, 0},
                               {HighPassFilter, 0, 5, 1, 1},
                               {LowPassFilter, 12.f / 64, 5, 1, 1},
                               {WilsonFilter, 0.1f, 0, squareOfFirst, 1},
                               {LowPassFilter, 0.25f, 5, 1, 0, 0.5f},
                               {LowPassFilter, 4.f / 64, 5, 1, 0},
                               {LowPassFilter, 4.f / 64, 5, 0, 0, 1, 120}};
        for (const TCase &test : cases) {
            for (const int kind : {TArray::kReal, TArray::kComplex}) {
                for (const bool isTransform : {false, true}) {
                    // Filters work in place, so each run needs a new volume.
                    const auto volume = Waves(kind);
                    volume->SetSampling(1, 1, test.samplingZ);
                    volume->axisAngle = test.axisAngle;
                    if (isTransform)
                        volume->FFT();
                    test.filter(*volume, test.frequency);
                    if (isTransform)
                        volume->IFFT(kind == TArray::kComplex);
                    QCOMPARE(volume->isComplex, kind == TArray::kComplex);
                    const int part = volume->isComplex ? 1 : 0;
                    // Going up in x and down in z, this line crosses both waves at once; along y
                    // nothing changes.
                    for (int i = 0; i < 64; ++i) {
                        const double expected = test.mean + test.first * std::cos(TwoPi * 4 * i / 64)
                            + test.second * std::cos(TwoPi * 12 * (63 - i) / 64);
                        QVERIFY(std::abs(volume->voxels.GetVoxelPtr(i, 7, 63 - i)[part] - expected) < 1e-5);
                    }
                }
            }
        }
    }

    void sections()
    {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(12, 7, 5, TArray::kReal));
        for (int i = 0; i < 12 * 7 * 5; ++i)
            volume->voxels.Write()[i] = float(i * i % 23);
        const TArray3D old = volume->voxels;
        TransformSections(*volume);
        const auto section = TRef<TImage>::Adopt(new TImage(12, 7));
        // A section has 12 * 7 = 84 values, and its transform twice as many floats.
        std::copy_n(old.GetVoxelPtr(0, 0, 3), 84, section->array.Write());
        section->FFT();
        for (int i = 0; i < 168; ++i)
            QVERIFY(std::abs(volume->voxels.GetVoxelPtr(0, 0, 3)[i] - section->array.Read()[i]) < 1e-3);
        for (const bool keepComplex : {false, true}) {
            TImage3D back(*volume);
            TransformSectionsBack(back, keepComplex);
            QCOMPARE(back.isComplex, keepComplex);
            QCOMPARE(back.axisAngle, 90.0f);
            // In a complex result the real parts are at the even places.
            for (qint64 i = 0; i < old.count; ++i)
                QVERIFY(std::abs(back.voxels.Read()[keepComplex ? 2 * i : i] - old.Read()[i]) < 1e-4);
        }

        // Those of a stack of transforms were calibrated as such; these patterns stay some.
        TImage3D transforms(12, 7, 5, TArray::kComplex);
        // The first stack is complex from the start, so its unit and sampling describe transforms.
        // The second came from TransformSections, so its unit is that of the images it was made
        // from and stays as it is.
        for (TImage3D *const sections : {&transforms, volume.Get()}) {
            sections->SetUnitCode(kPerNanometre);
            sections->SetSampling(0.5f, 0.25f, 3);
            TransformSectionsBack(*sections, false);
        }
        QCOMPARE(volume->unitCode, int(kPerNanometre));
        QCOMPARE(transforms.unitCode, int(kNanometre));
        // 12 voxels of 0.5 give 1 / (12 * 0.5) = 1/6. Along z nothing is transformed, so that
        // sampling stays 3.
        QCOMPARE(transforms.samplingX, 1 / 6.0f);
        QCOMPARE(transforms.samplingZ, 3.0f);

        // There and back, complex ones are what they were. A file tells that the images were real.
        transforms.SetUnitCode(kPerNanometre);
        TransformSections(transforms);
        TransformSectionsBack(transforms, true);
        QCOMPARE(transforms.unitCode, int(kPerNanometre));
        // With this set, the same sections count as transforms of real images, and the unit is
        // inverted.
        transforms.returnsToReal = true;
        TransformSectionsBack(transforms, false);
        QCOMPARE(transforms.unitCode, int(kNanometre));
    }

    void phases()
    {
        TImage3D volume(2, 2, 1, TArray::kComplex);
        // Pairs of real and imaginary parts: 0, 2i, -i and -1. Zero has no direction and gets the
        // phase 0, and -1 gets Pi, not -Pi.
        const float values[] = {0, 0, 0, 2, 0, -1, -1, 0};
        std::copy_n(values, 8, volume.voxels.Write());
        const TRef<TImage3D> phases = PhaseVolume(volume);
        QCOMPARE(phases->VoxelValue(0, 0, 0), 0.0f);
        QCOMPARE(phases->VoxelValue(1, 0, 0), float(HalfPi));
        QCOMPARE(phases->VoxelValue(0, 1, 0), float(-HalfPi));
        QCOMPARE(phases->VoxelValue(1, 1, 0), float(Pi));
    }
};

TAVRO_TEST(TVolumeFiltersTest)
#include "volumefilterstest.moc"
