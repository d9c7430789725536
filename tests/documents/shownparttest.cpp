/*
 * Checks that ShownPart turns a complex image or volume into a real one in real space, holding the
 * part that complexDisplayMode selects. Images are compared pixel by pixel with their own
 * accessors, volumes at single voxels that tell where the shift to the centre puts them.
 */
#include "documents/image3d.h"
#include "documents/shownpart.h"
#include "support/images.h"
#include "support/test.h"

class TShownPartTest : public QObject {
    Q_OBJECT

private slots:
    void images()
    {
        // An odd width and an even height cover both ways of halving a size when a transform is
        // centred.
        TImage wave(Noise(7, 6, 1), Noise(7, 6, 2)), transform(wave);
        transform.FFT();
        for (TImage *const image : {&wave, &transform}) {
            for (const int part : {kShowModulus, kShowPhase, kShowModulusSquared, kShowReal, kShowImaginary}) {
                image->complexDisplayMode = part;
                const TRef<TImage> shown = ShownPart(*image);
                QVERIFY(!shown->isComplex && shown->InRealSpace());
                for (int y = 0; y < 6; ++y) {
                    for (int x = 0; x < 7; ++x) {
                        const float modulus = image->GetModulusAt(x, y);
                        const float expected = part == kShowModulus          ? modulus
                                               : part == kShowPhase          ? image->PhaseAt(x, y)
                                               : part == kShowModulusSquared ? modulus * modulus
                                               : part == kShowReal           ? image->ValueAt(x, y)
                                                                             : image->ImagAt(x, y);
                        // The tolerance grows with the value, since squared moduli of a transform
                        // can be large.
                        QVERIFY(std::abs(shown->PixelValue(x, y) - expected) < 1e-4f * (1 + std::abs(expected)));
                    }
                }
            }
        }
    }

    void volumes()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(5, 4, 3, TArray::kReal));
        for (int i = 0; i < 60; ++i)
            volume->voxels.Write()[i] = float(i % 7);
        volume->FFT();
        // The part is chosen on the section image and holds for the whole volume.
        volume->SectionImage()->complexDisplayMode = kShowReal;
        const TRef<TImage3D> shown = ShownPart(*volume);
        QVERIFY(!shown->isComplex && shown->InRealSpace());
        QCOMPARE(shown->VoxelValue(2, 2, 1), volume->VoxelValue(0, 0, 0)); // the sum stands in the middle
        // Shown voxel (x, y, z) comes from (x - 2, y - 2, z - 1), wrapped at the sizes 5, 4 and 3:
        // here x = 0 gives -2, which is 3.
        QCOMPARE(shown->VoxelValue(0, 2, 1), volume->VoxelValue(3, 0, 0));
        QCOMPARE(shown->VoxelValue(4, 0, 2), volume->VoxelValue(2, 2, 1));
    }
};

TAVRO_TEST(TShownPartTest)
#include "shownparttest.moc"
