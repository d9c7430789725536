/*
 * Checks volumes: how they are built from buffers, stacks and other volumes, their calibration,
 * arithmetic, sections and peaks. Much of it concerns the section image, which is a window onto
 * the voxels of the current slice: writes through it reach the volume, and it has to follow when
 * the volume changes slice, size or storage. Voxels may lie in real or reciprocal storage order,
 * and operations match them by their place in the picture. NewVolume fills voxels with their
 * running number, from which the expected values follow.
 */
#include "core/pixeltypes.h"
#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <vector>

namespace {

using TFloats = std::vector<float>;

TFloats Values(const TImage3D &volume)
{
    // A complex voxel counts as two floats, real part first, so 4 * 3 * 2 complex voxels give 48
    // values.
    return {volume.voxels.Read(), volume.voxels.Read() + volume.voxels.FloatCount()};
}

/// Voxels that count on from 0.
TRef<TImage3D> NewVolume(int nx, int ny, int nz, int kind = TArray::kReal)
{
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, kind));
    // x runs fastest, then y, then z. In a real volume the voxel (x, y, z) therefore holds x + nx
    // * (y + ny * z).
    for (qint64 i = 0; i < volume->voxels.FloatCount(); ++i)
        volume->voxels.Write()[i] = float(i);
    return volume;
}

} // namespace

class TImage3DTest : public QObject {
    Q_OBJECT
private slots:
    // Qt Test calls init before each test, so the tests can count messages from zero.
    void init() { Recorded().Clear(); }
    void construction();
    void typedBuffers();
    void cropping();
    void fromStackAndBack();
    void calibration();
    void sectionImageIsAView();
    void sectionImageKeepsItsVolume();
    void copyWhileShown();
    void sectionImageFollows();
    void sections();
    void arithmetic();
    void refusedSizes();
    void peaks();
};

void TImage3DTest::construction()
{
    const int imagesBefore = TImage::imageCount;
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(4, 3, 2, TArray::kComplex));
        QCOMPARE(Values(*volume), TFloats(48));
        TSectionImage *const section = volume->SectionImage();
        QCOMPARE(section->GetType(), Code("sect"));
        QCOMPARE(section->width, 4);
        QCOMPARE(section->height, 3);
        QVERIFY(section->isComplex);
        QCOMPARE(section->name, QString("untitled"));
        QCOMPARE(section->GetInfoText(), QString("Image3D Section 1\nuntitled\nWidth=4, Height=3\nDepth=2"));
        // Asking again gives the same object, so a pointer to the section image can be kept while
        // the volume lives.
        QCOMPARE(volume->SectionImage(), section);
    }
    QCOMPARE(int(TImage::imageCount), imagesBefore);

    const auto real = NewVolume(2, 2, 1), imaginary = NewVolume(2, 2, 1);
    *imaginary->voxels.Write() = 9;
    const TImage3D complex(*real, *imaginary);
    QCOMPARE(Values(complex), (TFloats{0, 9, 1, 1, 2, 2, 3, 3}));
    // Of a complex operand the real parts are taken: 0, 1, 2, 3 become the imaginary parts here.
    QCOMPARE(Values(TImage3D(*imaginary, complex)), (TFloats{9, 0, 1, 1, 2, 2, 3, 3}));
    // This changes the order of storage and not the values; the constructor has to pair voxels by
    // their place in the picture.
    imaginary->voxels.ConvertToReciprocalSpaceStorage(); // the picture is the same
    QCOMPARE(Values(TImage3D(*real, *imaginary)), Values(complex));
}

void TImage3DTest::typedBuffers()
{
    const qint16 numbers[] = {0, -1, 2, 3, 4, 5, 10, 11, 12, 13, 14, 15};
    QCOMPARE(Values(TImage3D(2, 3, 2, numbers, kInt16, 90, false)),
             TFloats(std::begin(numbers), std::end(numbers)));
    // With true as the last argument y runs fastest within each slice: voxel (x, y) is read from x
    // * ny + y, so (1, 0) is number 3 of its slice. The slices keep their order, and the two
    // floats of a complex value stay together.
    QCOMPARE(Values(TImage3D(2, 3, 2, numbers, kInt16, 90, true)),
             (TFloats{0, 3, -1, 4, 2, 5, 10, 13, 11, 14, 12, 15}));
    const float pairs[] = {0, 1, 10, 11, 20, 21, 30, 31};
    QCOMPARE(Values(TImage3D(2, 2, 1, pairs, kComplex64, 90, true)), (TFloats{0, 1, 20, 21, 10, 11, 30, 31}));
}

void TImage3DTest::cropping()
{
    const auto volume = NewVolume(10, 10, 4);
    volume->SetSampling(0.5f, 0.5f, 2);
    // The rectangle is cut to the volume and ends before its last coordinates: all 10 columns and
    // rows 3 to 7 remain. Voxel (0, 0, 1) was (0, 3, 1), hence 100 + 30.
    const TImage3D part(*volume, IRect(-2, 3, 20, 8));
    QCOMPARE(part.nx, 10);
    QCOMPARE(part.ny, 5);
    QCOMPARE(part.nz, 4);
    QCOMPARE(part.VoxelValue(0, 0, 1), 130.0f);
    QCOMPARE(part.samplingY, 0.5f);
    // The box gives its first corner and then its last. The 99 is cut to the end of the volume,
    // which leaves slices 1 to 3; voxel (1, 1, 0) was (3, 4, 1), hence 100 + 40 + 3.
    const TImage3D box(*volume, VoxelBox{2, 3, 1, 4, 5, 99});
    QCOMPARE(box.nz, 3);
    QCOMPARE(box.VoxelValue(1, 1, 0), 143.0f);
    // A last corner in front of the first gives an empty volume.
    QCOMPARE(TImage3D(*volume, VoxelBox{5, 5, 5, 2, 2, 2}).voxels.count, 0);
}

void TImage3DTest::fromStackAndBack()
{
    TImageStack stack;
    for (int i = 0; i < 5; ++i) {
        TImage image(8, 8);
        image.array = float(i);
        image.SetCalibration(2, 2, kAngstrom);
        stack.AddImage(new TStackImage(image, nullptr));
    }
    const TImage3D volume(stack);
    QCOMPARE(volume.samplingX, 2.0f);
    QCOMPARE(volume.samplingZ, 2.0f); // nobody has told another
    QCOMPARE(volume.Depth(), 10.0f);
    QCOMPARE(volume.unitX, QString("A"));
    QCOMPARE(volume.VoxelValue(7, 7, 3), 3.0f);

    TImageStack back(volume);
    QCOMPARE(back.Count(), 5);
    QCOMPARE(back.GetImage(4)->PixelValue(3, 3), 4.0f);
    QCOMPARE(back.GetImage(4)->ExtentX(), 16.0f);
    QCOMPARE(back.GetImage(4)->unitCode, int(kAngstrom));

    // Transforms lie one behind the other in the same order, real ones with their picture.
    for (int i = 0; i < 5; ++i) {
        stack.GetImage(i)->SetPixel(1, 2, 100);
        // This declares the image a transform without computing one, so the 100 is found at the
        // same place of the picture. The volume made from such real images counts as being in real
        // space.
        stack.GetImage(i)->SetRealSpace(false);
    }
    const TImage3D spectra(stack);
    QVERIFY(spectra.InRealSpace());
    QCOMPARE(spectra.VoxelValue(1, 2, 3), 100.0f);
    QCOMPARE(spectra.VoxelValue(0, 0, 1), 1.0f);
}

void TImage3DTest::calibration()
{
    const auto volume = NewVolume(10, 10, 20);
    // The section image is fetched before the calibration is set, so it has to follow each change
    // of the volume.
    TSectionImage *const section = volume->SectionImage();
    volume->SetSampling(0.5f, 0.5f, 2);
    volume->SetUnitCode(kNanometre);
    QCOMPARE(volume->Depth(), 40.0f);
    QCOMPARE(section->ExtentX(), 5.0f);
    QCOMPARE(section->unitX, QString("nm"));
    volume->ToggleReciprocalUnits();
    QCOMPARE(volume->unitCode, int(kPerNanometre));
    // The reciprocal sampling is one over the extent: 1 / (10 * 0.5) = 0.2 and 1 / (20 * 2) =
    // 0.025. Toggling again restores the old values.
    QCOMPARE(volume->samplingX, 0.2f);
    QCOMPARE(volume->samplingZ, 0.025f);
    QCOMPARE(section->samplingX, 0.2f);
    volume->ToggleReciprocalUnits();
    QCOMPARE(volume->samplingZ, 2.0f);
}

void TImage3DTest::sectionImageIsAView()
{
    const auto volume = NewVolume(4, 3, 5);
    TSectionImage *const section = volume->SectionImage();
    section->SetPixel(1, 0, 100);
    QCOMPARE(volume->VoxelValue(1, 0, 0), 100.0f);
    volume->SetSection(3);
    // A slice has 4 * 3 = 12 voxels, so slice 3 begins with 36.
    QCOMPARE(section->PixelValue(0, 0), 36.0f);
    volume->SetVoxel(0, 0, 3, -1);
    QCOMPARE(section->PixelValue(0, 0), -1.0f);
    section->array += 1.0f;
    // The last voxel of slice 3 goes from 47 to 48. The first of slice 4 was 48 before and must
    // stay so, which shows that the sum ends at the edge of the slice.
    QCOMPARE(volume->VoxelValue(3, 2, 3), 48.0f);
    QCOMPARE(volume->VoxelValue(0, 0, 4), 48.0f);
    // An operation may have replaced the array of the image.
    section->array = TArray(4, 3, TArray::kReal);
    // Before the section changes, the replaced array is written back to the slice being left:
    // slice 3 becomes zero, and the image then looks at slice 4.
    volume->SetSection(4);
    QCOMPARE(volume->VoxelValue(3, 2, 3), 0.0f);
    QCOMPARE(section->PixelValue(0, 0), 48.0f);
    // Setting a section stops at the last one, whereas stepping wraps around at both ends.
    volume->SetSection(99);
    QCOMPARE(volume->currentSection, 4);
    volume->StepSection(1);
    QCOMPARE(volume->currentSection, 0);
    QCOMPARE(Recorded().changedImage, section);
    QVERIFY(Recorded().description.startsWith("Image3D Section 1\n"));
    volume->StepSection(-1);
    QCOMPARE(volume->currentSection, 4);

    // Slices are compared at the black and white that the user has chosen.
    section->SetLevels(10, 20);
    volume->StepSection(-1);
    section->ShownPicture();
    QCOMPARE(section->displayMin, 10.0f);
    // Levels chosen on a linear scale are dropped once the scale is logarithmic. The slice stepped
    // to holds 24 to 35, so a minimum below 10 has to come from the logarithms.
    section->logScale = true;
    volume->StepSection(-1);
    section->ShownPicture();
    QVERIFY(section->displayMin < 10 && !section->kept.levels);
}

/// A window holds the section image and nothing else.
void TImage3DTest::sectionImageKeepsItsVolume()
{
    const int imagesBefore = TImage::imageCount;
    auto volume = NewVolume(4, 3, 5);
    TRef<TImage> section(volume->SectionImage());
    volume = nullptr;
    TImage3D *const kept = static_cast<TSectionImage *>(section.Get())->volume;
    kept->SetSection(4);
    kept->ContentChanged();
    QCOMPARE(section->PixelValue(0, 0), 48.0f);

    // A clone of the section image is a plain image with pixels of its own. It outlives the
    // volume, which goes with the last reference to the section image, so one image is left.
    const auto copy = TRef<TImage>::Adopt(static_cast<TImage *>(section->Clone()));
    section = nullptr;
    QCOMPARE(copy->GetType(), Code("imag"));
    QCOMPARE(copy->PixelValue(0, 0), 48.0f);
    QCOMPARE(int(TImage::imageCount), imagesBefore + 1);
}

/// Neither the copy nor the original writes into the other.
void TImage3DTest::copyWhileShown()
{
    const auto volume = NewVolume(4, 3, 5);
    const TImage3D before(*volume);
    QVERIFY(before.voxels.data.SharesWith(volume->voxels.data));
    // The voxels are still shared with the copy. A write through the section image has to separate
    // them first, or the copy would change too.
    volume->SectionImage()->SetPixel(0, 0, 100);
    QCOMPARE(before.VoxelValue(0, 0, 0), 0.0f);
    // This copy is made after the section image has already written, which must not let later
    // writes slip past the sharing.
    TImage3D after(*volume);
    volume->SectionImage()->SetPixel(0, 0, 200);
    QCOMPARE(after.VoxelValue(0, 0, 0), 100.0f);
    after.SetVoxel(1, 0, 0, 300);
    QCOMPARE(volume->SectionImage()->PixelValue(1, 0), 1.0f);
}

/// Whatever an operation does to the voxels, the section image looks at those that
/// there are.
void TImage3DTest::sectionImageFollows()
{
    const auto volume = NewVolume(4, 3, 5);
    TSectionImage *const section = volume->SectionImage();
    volume->SetSection(4);
    section->contrast = 2;
    volume->voxels = TArray3D(6, 2, 2, TArray::kComplex);
    // Code that replaces the voxels directly has to call ContentChanged. It fits the section image
    // to the new size and kind, cuts the current section from 4 to the last one, 1, and puts the
    // contrast back to 1.
    volume->ContentChanged();
    QCOMPARE(volume->SectionImage(), section);
    QCOMPARE(volume->currentSection, 1);
    QCOMPARE(section->width, 6);
    QVERIFY(section->isComplex);
    QCOMPARE(section->contrast, 1.0f);
    section->SetPixelValue(5, 1, {3, 4});
    // Pixel (5, 1) of slice 1 is voxel 12 + 6 + 5 = 23, whose floats are 46 and 47; the second is
    // the imaginary part.
    QCOMPARE(volume->voxels.Read()[47], 4.0f);

    const auto other = NewVolume(3, 4, 2);
    other->SetSampling(2, 2, 2);
    *volume = *other;
    QCOMPARE(volume->nx, 3);
    QCOMPARE(volume->samplingX, 2.0f);
    QCOMPARE(section->width, 3);
    QCOMPARE(section->ExtentY(), 8.0f);
    // The section image looks at the volume's own voxels after the assignment, so the source keeps
    // its 0.
    section->SetPixel(0, 0, 50);
    QCOMPARE(volume->VoxelValue(0, 0, 0), 50.0f);
    QCOMPARE(other->VoxelValue(0, 0, 0), 0.0f);

    // A single image of the size of a slice is put into every slice: 3 * 4 * 2 = 24 values of 7.
    TImage slice(3, 4);
    slice.array = 7;
    *volume = slice;
    QCOMPARE(Values(*volume), TFloats(24, 7));
    QCOMPARE(section->PixelValue(2, 3), 7.0f);
}

void TImage3DTest::sections()
{
    const auto volume = NewVolume(2, 2, 3);
    const auto section = volume->GetSection(2);
    QCOMPARE(section->PixelValue(1, 1), 11.0f);
    QVERIFY(!volume->GetSection(3) && !volume->GetSection(-1));
    QVERIFY(volume->SetSectionData(*section, 0));
    QCOMPARE(Values(*volume), (TFloats{8, 9, 10, 11, 4, 5, 6, 7, 8, 9, 10, 11}));
    // Data go in by their place in the picture, so pixel (1, 0) arrives as 9 although the image
    // now counts as a transform.
    section->SetRealSpace(false);
    QVERIFY(volume->SetSectionData(*section, 1));
    QCOMPARE(volume->VoxelValue(1, 0, 1), 9.0f);
    section->SetRealSpace(true);

    // Refused are complex data for a real volume, another size and a slice that doesn't exist.
    const TImage complex(2, 2, nullptr, 90, kComplex64);
    QVERIFY(!volume->SetSectionData(complex, 0));
    QVERIFY(!volume->SetSectionData(TImage(2, 3), 0));
    QVERIFY(!volume->SetSectionData(*section, 3));
    // The other way round is allowed: real data in a complex volume get imaginary parts of zero.
    TImage3D complexVolume(2, 2, 1, TArray::kComplex);
    QVERIFY(complexVolume.SetSectionData(*section, 0));
    QCOMPARE(Values(complexVolume), (TFloats{8, 0, 9, 0, 10, 0, 11, 0}));
}

void TImage3DTest::arithmetic()
{
    const auto volume = NewVolume(4, 2, 2), other = NewVolume(4, 2, 2);
    *volume += *other;
    QCOMPARE(volume->VoxelValue(3, 1, 1), 30.0f);

    // A partner in reciprocal space brings this one there; the partner stays.
    other->voxels.Fill(0);
    other->voxels.ConvertToReciprocalSpaceStorage();
    *volume += *other;
    QVERIFY(!volume->InRealSpace() && !volume->SectionImage()->InRealSpace());
    QCOMPARE(volume->voxels.fourierOrder, 1);
    // The voxels are reordered and not transformed: the middle one held 2 * 14 and now stands
    // first.
    QCOMPARE(volume->VoxelValue(0, 0, 0), 28.0f); // was at (2, 1, 1)

    const auto real = NewVolume(4, 2, 2);
    *volume -= *real;
    // The partner's 14 from (2, 1, 1) is subtracted from the 28, although the two are stored in
    // different orders; the partner itself is not reordered.
    QCOMPARE(volume->VoxelValue(0, 0, 0), 14.0f);
    QVERIFY(real->InRealSpace());
    QCOMPARE(real->VoxelValue(1, 0, 0), 1.0f);
}

/// Operands of another size change nothing, not even the order of the voxels.
void TImage3DTest::refusedSizes()
{
    const auto volume = NewVolume(2, 2, 2), other = NewVolume(3, 2, 2);
    // The partner's order differs as well, so matching the order before comparing sizes would show
    // up as moved voxels.
    other->voxels.ConvertToReciprocalSpaceStorage();
    const TFloats before = Values(*volume);
    // The mark is cleared here, so that a refused operation which sets it would be noticed.
    volume->SectionImage()->modified = false;
    *volume += *other;
    *volume -= *other;
    *volume *= *other;
    *volume /= *other;
    *volume = *other;
    *volume = TImage(5, 5);
    QCOMPARE(Recorded().messages.size(), 6);
    QCOMPARE(Recorded().messages[0], QString("Trying to add two different size 3D Arrays"));
    QCOMPARE(Values(*volume), before);
    QVERIFY(volume->InRealSpace() && !volume->SectionImage()->modified);
    QCOMPARE(volume->nx, 2);
    // Real and imaginary parts of unequal size give an empty volume.
    QCOMPARE(TImage3D(*volume, *other).voxels.count, 0);
}

void TImage3DTest::peaks()
{
    TImage3D volume(2, 2, 2, TArray::kReal);
    const float table[] = {1, 2, 3, 50, 4, 5, 6, 70};
    volume.peaksAtCurrentDepth = true;
    // Each row of the table is one peak, with z in the third column and the value in the fourth. A
    // new list also switches showPeaks on and peaksAtCurrentDepth off.
    volume.SetPeakListFromImage(TImage(4, 2, table));
    QCOMPARE(volume.peakList->Count(), 2);
    QCOMPARE(volume.peakList->ItemAt(1)->z, 6.0);
    QCOMPARE(volume.peakList->ItemAt(1)->value1, 70.0f);
    QVERIFY(volume.showPeaks && !volume.peaksAtCurrentDepth);
    // A table of two columns gives an empty list, which is not the same as having none: the
    // pointer becomes null with DeletePeakList.
    volume.SetPeakListFromImage(TImage(2, 2));
    QCOMPARE(volume.peakList->Count(), 0);
    volume.DeletePeakList();
    QVERIFY(!volume.peakList);
}

TAVRO_TEST(TImage3DTest)
#include "volumetest.moc"
