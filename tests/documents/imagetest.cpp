/*
 * Checks what a TImage does with its values and their description: copying, cutting, arithmetic,
 * Fourier transforms, units, names, and the exchange with buffers and matrices. Most tests start
 * from an image whose values tell their position, apply one operation, and compare the stored
 * floats or single pixels with numbers worked out by hand. A transform is stored with the zero
 * frequency first but addressed with it in the centre, so the tests distinguish PixelValue, which
 * reads as stored, from ValueAt and GetModulusAt. Refusals are read from the messages of the
 * recording host, which a test clears once it has checked them.
 */
#include "core/errors.h"
#include "core/kernelmatrix.h"
#include "core/matrix.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>
#include <limits>
#include <vector>

namespace {

/// Pixel (x, y) is x + 10·y.
TImage Counting(int width, int height)
{
    TImage image(width, height);
    for (int y = 0; y < height; ++y) {
        // The values are unique up to a width of 10. In wider images they repeat: (10, 0) and (0,
        // 1) both hold 10.
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, float(x + 10 * y));
    }
    return image;
}

// The floats come in the order of storage. A complex image gives two per pixel, and a transform
// begins with its zero frequency.
std::vector<float> Values(const TImage &image)
{
    return {image.array.Read(), image.array.Read() + image.array.FloatCount()};
}

// Arrays of different length give 1e30, which fails any tolerance and keeps the loop from reading
// beyond the shorter one.
double LargestDifference(const TImage &a, const TImage &b)
{
    double difference = a.array.FloatCount() == b.array.FloatCount() ? 0 : 1e30;
    for (qint64 i = 0; i < a.array.FloatCount() && difference < 1e30; ++i)
        difference = std::max(difference, std::abs(double(a.array.Read()[i]) - b.array.Read()[i]));
    return difference;
}

} // namespace

class TImageTest : public QObject {
    Q_OBJECT
private slots:
    void newImages();
    void memoryIsCounted();
    void copiesLookTheSame();
    void partsOfImages();
    void partsOfTransforms();
    void assignment();
    void buffers();
    void units();
    void names();
    void arithmetic();
    void arithmeticAcrossSpaces();
    void unequalImages();
    void kernels();
    void valueFunctions();
    void matrices();
    void transforms_data();
    void transforms();
    void parts();
    void functions();
};

void TImageTest::newImages()
{
    const TImage skewed(100, 50, nullptr, 60);
    // The frame has to hold the slanted image: 100 + 50 · cos 60° = 125 by 50 · sin 60° = 43.3.
    QCOMPARE(skewed.bounds, QRect(0, 0, 125, 43));
    QCOMPARE(TImage(100, 50, nullptr, 120).bounds, QRect(0, 0, 125, 43));
    // An angle that misses 90° by so little counts as a right one; otherwise the frame could
    // change by rounding.
    QCOMPARE(TImage(100, 50, nullptr, 90.005f).bounds, QRect(0, 0, 100, 50));
    QCOMPARE(skewed.displayType, int(kPicture));
    // A single row is shown as a curve rather than a picture, with its own type for complex
    // values.
    QCOMPARE(TImage(100, 1).displayType, int(kLines));
    QCOMPARE(TImage(100, 1, nullptr, 90, kComplex64).displayType, int(kComplexLines));
    QVERIFY(skewed.modified);
    QCOMPARE(skewed.ExtentX(), 100.0f);

    const quint16 pixels[] = {1, 65535};
    TImage typed(2, 1, pixels, 90, kUInt16);
    // Read as a signed number, 65535 would come out as −1.
    QCOMPARE(Values(typed), (std::vector<float>{1, 65535}));
    QCOMPARE(typed.mean, 32768.0);

    // Both halves of a complex image need the same shape.
    const TImage refused(Counting(4, 2), Counting(2, 4));
    QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
    QVERIFY(!refused.isComplex);
    Recorded().Clear();
}

void TImageTest::memoryIsCounted()
{
    // The counters are shared by all images, and others may exist already, so the test looks at
    // differences.
    const int count = TImage::imageCount;
    const qint64 memory = TImage::imageMemory;
    {
        TImage image(512, 512);
        QCOMPARE(TImage::imageCount - count, 1);
        // 512 · 512 pixels of 4 bytes each.
        QCOMPARE(TImage::imageMemory - memory, qint64(1048576));
        const TImage copy(image);
        // A copy counts in full, although it shares its pixels until one of the two is written to.
        QCOMPARE(TImage::imageMemory - memory, qint64(2 * 1048576));
        image.MakeComplex();
        // The complex image now takes two megabytes and the copy still one.
        QCOMPARE(TImage::imageMemory - memory, qint64(3 * 1048576));
        image.array = TArray(10, 10, TArray::kReal);
        // The counter follows the replaced array by this call: 100 floats of 4 bytes remain, next
        // to the megabyte of the copy.
        image.ValuesChanged();
        QCOMPARE(TImage::imageMemory - memory, qint64(1048576 + 400));
    }
    // Leaving the block has destroyed both images, and what they counted must be gone with them.
    QCOMPARE(TImage::imageCount, count);
    QCOMPARE(TImage::imageMemory, memory);
}

void TImageTest::copiesLookTheSame()
{
    TImage source = Counting(20, 10);
    source.SetFileName("/somewhere/foo.tar.dm3");
    source.SetBlackBodyPalette();
    source.displayType = kSurface;
    source.SetCalibration(0.5, 0.25, kNanometre);
    source.SetLimits(3, 4);

    TImage copy(source);
    QCOMPARE(copy.paletteKind, int(kBlackBodyPalette));
    QCOMPARE(copy.palette->entries[84], (RGBColor16{65535, 0, 0}));
    QCOMPARE(copy.displayType, int(kSurface));
    QCOMPARE(copy.ExtentX(), 10.0f);
    QCOMPARE(copy.unitX, QString("nm"));
    // Limits set by hand belong to the look that a copy takes over.
    QVERIFY(copy.kept.limits && copy.displayMax == 4);
    // Name and path are not copied. The copy is a new image that isn't saved anywhere, and so it
    // counts as modified.
    QVERIFY(copy.name.isEmpty() && copy.FilePath().isEmpty() && copy.origin.state == TOrigin::kSource && copy.modified);

    // Writing to one leaves the other alone, and until then both share the pixels.
    QVERIFY(copy.array.data.SharesWith(source.array.data));
    copy.SetPixel(1, 0, 77);
    QCOMPARE(source.PixelValue(1, 0), 1.0f);

    // Unlike a copy, the result of a calculation starts with the default look. The pixel checked
    // below is 2 · (5 + 30) = 70.
    const TImage value = 2 * source;
    QCOMPARE(value.displayType, int(kPicture));
    QCOMPARE(value.paletteKind, int(kGreyPalette));
    QCOMPARE(value.PixelValue(5, 3), 70.0f);
}

void TImageTest::partsOfImages()
{
    TImage source(512, 512);
    source.SetCalibration(2, 2, kAngstrom);
    source.SetPixel(10, 12, 5);
    // The rectangle is cut to the image, so 512 − 10 = 502 pixels remain each way. With a sampling
    // of 2 they extend over 1004.
    const TImage part(source, IRect(10, 10, 1000, 1000));
    QCOMPARE(QSize(part.width, part.height), QSize(502, 502));
    QCOMPARE(part.ExtentX(), 1004.0f);
    // Pixel (10, 12) of the source lies at (0, 2) once the corner (10, 10) is taken off.
    QCOMPARE(part.PixelValue(0, 2), 5.0f);
    QCOMPARE(part.bounds, QRect(0, 0, 502, 502));
    source.axisAngle = 60; // it has the same shape
    const TImage skewed(source, IRect(0, 0, 100, 100));
    // The part inherits the angle: 100 + 100 · cos 60° = 150 by 100 · sin 60° = 86.6.
    QCOMPARE(skewed.GetDisplayFrame(), QRect(0, 0, 150, 87));

    // A rectangle wholly outside gives an image without pixels instead of reading beyond the
    // array.
    const TImage outside(source, IRect(600, 600, 700, 700));
    QCOMPARE(outside.array.count, 0);

    // A spectrum goes on where it was cut, also under another name.
    TImage spectrum(100, 1), target(10, 1);
    spectrum.SetCalibration(0.5, 1, kElectronVolt);
    spectrum.xOrigin = 95;
    target = TImage(spectrum, IRect(10, 0, 20, 1));
    // Ten channels of 0.5 were cut off in front, so the origin moves from 95 to 100. It must also
    // survive the assignment to an existing image.
    QCOMPARE(target.xOrigin, 100.0f);
    TImage several(100, 3);
    several.SetCalibration(0.5, 1, kElectronVolt);
    several.xOrigin = 95;
    QCOMPARE(TImage(several, IRect(10, 0, 20, 3)).xOrigin, 100.0f);
    // Joining two whole images to a complex one cuts nothing off, so the origin stays.
    QCOMPARE(TImage(spectrum, spectrum).xOrigin, 95.0f);
}

void TImageTest::partsOfTransforms()
{
    // The rectangle is meant in the centred picture; the part is an ordinary image.
    TImage source = Counting(6, 6);
    // The mark alone declares the values a transform stored with its zero frequency first; they
    // aren't moved.
    source.array.fourierOrder = 1;
    const TImage part(source, IRect(2, 2, 4, 4));
    QVERIFY(part.InRealSpace() && !part.array.fourierOrder);
    // The centre of the 6 × 6 picture is (3, 3), where the first stored value 0 belongs. Centred
    // (2, 2) lies one before it both ways, which wraps around to stored (5, 5) = 55; the other two
    // are (0, 5) = 50 and (5, 0) = 5.
    QCOMPARE(Values(part), (std::vector<float>{55, 50, 5, 0}));
    QCOMPARE(source.GetModulusAt(3, 3), 0.0f);
    QCOMPARE(source.ValueAt(2, 3), 5.0f);

    // Its phases have no logarithm either.
    source.MakeComplex();
    source.logScale = true;
    for (const int mode : {kShowModulus, kShowPhase}) {
        source.complexDisplayMode = mode;
        QCOMPARE(TImage(source, IRect(2, 2, 4, 4)).IsLogarithmic(), mode == kShowModulus);
    }
    // Nor has a real part, though nobody has looked at it yet.
    TImage real = Counting(6, 6);
    real.array.fourierOrder = 1;
    // Working on the array directly bypasses the image. The values now run from −20 to 35, and
    // negative ones mark a real part that has no logarithm.
    real.array -= 20.0f;
    real.logScale = true;
    const auto isLogarithmic = [&real] { return TImage(real, IRect(2, 2, 4, 4)).IsLogarithmic(); };
    QVERIFY(!isLogarithmic());
    // What was found is kept until someone says that the values have changed.
    real.array += 20.0f;
    // The values are 0 and above again, but the image hasn't been told. Code that writes to the
    // array has to call ValuesChanged, or the earlier finding stays in force.
    QVERIFY(!isLogarithmic());
    real.ValuesChanged();
    QVERIFY(isLogarithmic());
}

void TImageTest::assignment()
{
    TImage target = Counting(4, 2);
    target.SetName("kept");
    // Both sizes have 8 pixels, so the assignment succeeds and the target takes the new shape. Its
    // name belongs to it and stays.
    target = Counting(2, 4);
    QCOMPARE(QSize(target.width, target.height), QSize(2, 4));
    QCOMPARE(target.array.width, 2);
    QCOMPARE(target.PixelValue(1, 3), 31.0f);
    QCOMPARE(target.name, QString("kept"));

    // Nine values don't go into eight, so the target is left as it was and a message tells why.
    target = Counting(3, 3);
    QCOMPARE(Recorded().messages, QStringList("Trying to equate two arrays of unequal size [2,4] = [3,3]"));
    Recorded().Clear();
    QCOMPARE(QSize(target.width, target.height), QSize(2, 4));

    // An image that has no pixels yet takes any size.
    TImage empty;
    empty = Counting(3, 3);
    QCOMPARE(empty.PixelValue(2, 2), 22.0f);
}

void TImageTest::buffers()
{
    TImage image(2, 3);
    const float columns[] = {0, 1, 2, 3, 4, 5};
    // The flag says that the buffer runs column by column: 0, 1, 2 is the first column, so the
    // first row is 0 and 3.
    image.SetDataFromBuffer(columns, kFloat32, true);
    QCOMPARE(Values(image), (std::vector<float>{0, 3, 1, 4, 2, 5}));
    QCOMPARE(image.mean, 2.5);

    // Twelve doubles are real and imaginary parts in turn for the 6 pixels; those not given are 0.
    const double pairs[12] = {1, 2};
    image.SetDataFromBuffer(pairs, kComplex128, false);
    QVERIFY(image.isComplex);
    QCOMPARE(image.ImagAt(0, 0), 2.0f);
    // The type of the buffer decides in both directions, so a complex image becomes real again.
    image.SetDataFromBuffer(columns, kFloat32, false);
    QVERIFY(!image.isComplex);
}

void TImageTest::units()
{
    TImage image(512, 256);
    image.SetCalibration(0.1, 0.1, kAngstrom);
    image.ToggleReciprocalUnits();
    QCOMPARE(image.unitCode, int(kPerAngstrom));
    QCOMPARE(image.unitY, QString("1/A"));
    // A reciprocal pixel is one over the whole extent, 1 / (512 · 0.1). The 512 of them then
    // extend over 1 / 0.1 = 10.
    QCOMPARE(image.samplingX, 1 / 51.2f);
    QCOMPARE(image.samplingY, 1 / 25.6f);
    QCOMPARE(image.ExtentX(), 10.0f);
    image.ToggleReciprocalUnits();
    // The second toggle has to bring back the first sampling exactly, or switching to and fro
    // would add up errors.
    QCOMPARE(image.samplingX, 0.1f);
    QCOMPARE(image.ExtentY(), 25.6f);

    // Files with calibrations that make no sense leave the image as it is.
    image.SetCalibration(0, 1, kNanometre);
    image.SetCalibration(1, std::numeric_limits<double>::infinity(), kNanometre);
    // One bad value, zero or infinite, is enough to refuse the whole call, its unit included.
    QCOMPARE(image.unitCode, int(kAngstrom));

    image.unitCode = kElectronVolt;
    image.ToggleReciprocalUnits();
    QCOMPARE(image.unitX, QString("1/eV"));
    image.ToggleReciprocalUnits();
    QCOMPARE(image.unitX, QString("eV"));
    QCOMPARE(image.samplingX, 0.1f);
}

void TImageTest::names()
{
    TImage image(2, 3);
    image.SetFileName("/any.folder/grid_0.5nm.dm3");
    // The folder goes, and so does the last ending, but the dot within 0.5 must not be taken for
    // the start of one.
    QCOMPARE(image.name, QString("grid_0.5nm"));
    QCOMPARE(image.FilePath(), QString("/any.folder/grid_0.5nm.dm3"));
    QCOMPARE(image.GetInfoText(), QString("Image: \ngrid_0.5nm\nWidth = 2\nHeight = 3"));

    // A name may hold what stands for a value in a text, as those from the web do.
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    stack->AddImage(new TStackImage(image, stack.Get()));
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(2, 3, 4, TArray::kReal));
    // The three kinds of image compose their texts in their own way, so each could trip over such
    // a name.
    for (TImage *const named : std::initializer_list<TImage *>{&image, stack->GetImage(0), volume->SectionImage()}) {
        // QString::arg replaces the lowest numbered mark in the text. If the name were inserted
        // first, a later call would put the width or height into its %1.
        named->name = "50%1 Au%2CCu%3";
        // Spaces are dropped because the layout may differ between the three; the order of name
        // and size is what counts.
        const QString info = named->GetInfoText().remove(' ');
        QVERIFY2(info.contains("\n50%1Au%2CCu%3\nWidth=2") && info.contains("Height=3"), qPrintable(info));
    }
}

void TImageTest::arithmetic()
{
    TImage image = Counting(3, 2), other = Counting(3, 2);
    // The statistics are computed beforehand so that there is something for the addition to
    // invalidate.
    image.ComputeModulusStatistics();
    image.modified = false;
    image += other;
    QCOMPARE(image.PixelValue(2, 1), 24.0f);
    QCOMPARE(image.mean, kStatNotComputed);
    QCOMPARE(image.array.max, float(kStatNotComputed));
    QVERIFY(image.modified);
    image /= 2;
    image -= 1;
    // Dividing by zero leaves the values alone. The last pixel stays at 24 / 2 − 1 = 11.
    image /= 0;
    QCOMPARE(Values(image), (std::vector<float>{-1, 0, 1, 9, 10, 11}));
    QCOMPARE(Values(-image), (std::vector<float>{1, 0, -1, -9, -10, -11}));

    // A real image meets a complex one.
    TImage complex(3, 2, nullptr, 90, kComplex64);
    complex.AssignComplexConstant({2, 3});
    // The flag must not pass to the sum: its imaginary part is real content, which a way back to a
    // real image would lose.
    image.returnsToReal = true;
    const TImage sum = image + complex;
    QVERIFY(sum.isComplex && !sum.returnsToReal && !image.isComplex);
    QCOMPARE(sum.ValueAt(2, 1), 13.0f);
    QCOMPARE(sum.ImagAt(2, 1), 3.0f);
}

void TImageTest::arithmeticAcrossSpaces()
{
    TImage spectrum(4, 4), mask = Counting(4, 4);
    spectrum += 1;
    // The transform of a constant 1 has its number of pixels, 16, at the zero frequency and 0
    // elsewhere.
    spectrum.FFT();
    spectrum *= mask;
    QVERIFY(!spectrum.InRealSpace() && spectrum.array.fourierOrder == 1);
    // Only the zero frequency is not zero; the centre of the mask belongs to it.
    QCOMPARE(spectrum.GetModulusAt(2, 2), 16 * 22.0f);
    // The mask stays as it was needed, and looks as before.
    QVERIFY(!mask.InRealSpace());
    QCOMPARE(mask.PixelValue(0, 0), 22.0f);
    QCOMPARE(mask.ValueAt(2, 2), 22.0f);
}

void TImageTest::unequalImages()
{
    TImage image = Counting(64, 64), other(32, 32);
    // A transform on the right would normally pull the left image into its space. The sizes have
    // to be compared before that, or the refused addition would leave the image rearranged.
    other.SetRealSpace(false);
    const TImage before(image);
    image += other;
    QCOMPARE(Recorded().messages, QStringList("Trying to add two arrays of unequal size [64,64] + [32,32]"));
    Recorded().Clear();
    QVERIFY(image.InRealSpace() && !image.array.fourierOrder);
    QCOMPARE(Values(image), Values(before));
}

void TImageTest::kernels()
{
    TImage image(4, 4);
    image.SetPixel(0, 0, 9);
    KernelMatrix box(3, 3);
    std::fill(box.weights.begin(), box.weights.end(), 1.0f);
    image.ApplyKernel(box);
    // Edges wrap around, and the weights count as fractions.
    QCOMPARE(Values(image), (std::vector<float>{1, 1, 0, 1, 1, 1, 0, 1, 0, 0, 0, 0, 1, 1, 0, 1}));

    TImage constant(4, 4);
    constant += 5;
    // Eight ones and −8 add up to 0. Such weights are used as they are, and on a constant image
    // they cancel.
    box[1][1] = -8;
    constant.ApplyKernel(box);
    QCOMPARE(constant.PixelValue(2, 2), 0.0f);

    // What rounding leaves of a sum is not divided by.
    KernelMatrix edge(3, 1);
    // In single precision these add up to a tiny number instead of 0. Dividing by it would blow up
    // the rounding errors. The image is all 0 after the first kernel, so the 5 is added anew.
    edge.weights = {0.3f, -0.1f, -0.2f};
    constant += 5;
    constant.ApplyKernel(edge);
    QVERIFY(std::abs(constant.PixelValue(2, 2)) < 1e-5);
}

void TImageTest::valueFunctions()
{
    TImage image(2, 1);
    image.SetPixel(0, 0, -3);
    image.contrast = 2;
    const TImage amplitude = Amplitude(image), phase = Phase(image);
    // A real image has no modulus to take: its sign stays, and its phase is 0 even for a negative
    // value.
    QCOMPARE(Values(amplitude), (std::vector<float>{-3, 0}));
    QCOMPARE(Values(phase), (std::vector<float>{0, 0}));
    // The contrast of 2 suited the old values and doesn't pass on.
    QVERIFY(amplitude.contrast == 1 && amplitude.complexDisplayMode == kShowModulus);
    QCOMPARE(Cos(image).PixelValue(0, 0), std::cos(-3.0f));

    const TImage complex = MakeComplexImage(Counting(2, 2), Counting(2, 2));
    QCOMPARE(Amplitude(complex).PixelValue(1, 1), std::hypot(11.0f, 11.0f));
    const auto angle = ImageAtan2(Counting(2, 2), Counting(2, 2));
    QCOMPARE(angle->PixelValue(1, 1), std::atan2(11.0f, 11.0f));
    const auto raised = ImagePlusConstant(image, {1, 2});
    // A constant with an imaginary part makes the result complex even though the image is real.
    QCOMPARE(raised->ImagAt(1, 0), 2.0f);
}

void TImageTest::matrices()
{
    // The order concerns the storage of the matrix alone. Images have to come out row by row
    // either way.
    for (const int order : {Matrix::kRowMajor, Matrix::kColumnMajor}) {
        Matrix matrix(3, 2, order);
        for (int i = 0; i < 6; ++i)
            matrix.SetElement(i / 2, i % 2, i + 1);
        const std::vector<float> rows{1, 2, 3, 4, 5, 6};
        QCOMPARE(Values(TImage(matrix)), rows);
        // Rows of the matrix are rows of the image, so 3 rows by 2 columns make an image 2 wide
        // and 3 high.
        TImage image(2, 3);
        image.AssignFromMatrix(matrix);
        QCOMPARE(Values(image), rows);
        // It has the same six pixels but the other shape, and that must throw rather than fill in
        // the values wrongly.
        TImage turned(3, 2);
        QVERIFY_EXCEPTION_THROWN(turned.AssignFromMatrix(matrix), TScriptException);

        Matrix back;
        back = image;
        QCOMPARE(back.Element(2, 1), 6.0);
    }
    // A transform goes out and comes back as it is stored.
    TImage spectrum = Counting(4, 4);
    spectrum.FFT();
    const TImage before(spectrum);
    Matrix coefficients;
    // Whatever order is used on the way out has to be the one expected on the way back; otherwise
    // the centre would end up elsewhere.
    coefficients = spectrum;
    spectrum.AssignFromMatrix(coefficients);
    QCOMPARE(spectrum.GetModulusAt(2, 2), before.GetModulusAt(2, 2));

    Vector vector(Counting(2, 2));
    QCOMPARE(vector.data, (std::vector<double>{0, 1, 10, 11}));
    vector.MakeComplex();
    // A vector turns into a single row, here of four values, and keeps its imaginary parts.
    const TImage row(vector);
    QVERIFY(row.isComplex && row.width == 4 && row.height == 1);
}

void TImageTest::transforms_data()
{
    QTest::addColumn<QSize>("size");
    QTest::addColumn<float>("axisAngle");
    QTest::addColumn<bool>("complex");
    QTest::newRow("even") << QSize(32, 16) << 90.0f << false;
    // Odd sizes have no exact middle, so moving the zero frequency there and moving it back are
    // different shifts.
    QTest::newRow("odd, skewed") << QSize(31, 15) << 60.0f << false;
    QTest::newRow("complex") << QSize(16, 16) << 90.0f << true;
    QTest::newRow("one row") << QSize(64, 1) << 90.0f << false;
}

void TImageTest::transforms()
{
    QFETCH(QSize, size);
    QFETCH(float, axisAngle);
    QFETCH(bool, complex);
    TImage image = Counting(size.width(), size.height());
    image.axisAngle = axisAngle;
    image.SetCalibration(0.3, 0.7, kNanometre);
    if (complex)
        image.MakeComplex();
    const TImage before(image);
    // Taken after the copy, so that the comparison at the end sees just what the two transforms
    // leave behind.
    const qint64 memory = TImage::imageMemory;

    image.FFT();
    QVERIFY(!image.InRealSpace() && image.isComplex && image.IsLogarithmic());
    QCOMPARE(image.returnsToReal, !complex);
    QCOMPARE(image.axisAngle, 180 - axisAngle);
    QCOMPARE(image.unitX, QString("1/nm"));
    // Skewed axes lie further apart in the transform.
    QVERIFY(std::abs(image.samplingX * size.width() * 0.3 * std::sin(axisAngle * Pi / 180) - 1) < 1e-6);
    QCOMPARE(image.complexDisplayMode, int(size.height() == 1 ? kShowModulus : kShowModulusSquared));

    {
        TImage fromFile(image); // with the zero frequency in the middle
        // Switching the flag off and on again leaves a transform as a file would bring it. The
        // inverse must return the same image from either arrangement.
        fromFile.SetRealSpace(true);
        fromFile.SetRealSpace(false);
        fromFile.IFFT(!image.returnsToReal);
        QVERIFY(LargestDifference(fromFile, before) < 1e-3);
    }

    // The flag was set for an image that was real before; the argument asks for a complex result
    // otherwise.
    image.IFFT(!image.returnsToReal);
    QVERIFY(image.InRealSpace() && image.isComplex == complex && !image.logScale);
    QCOMPARE(image.axisAngle, axisAngle);
    QCOMPARE(image.unitCode, int(kNanometre));
    QCOMPARE(image.samplingX, 0.3f);
    QCOMPARE(image.samplingY, 0.7f);
    QVERIFY(LargestDifference(image, before) < 1e-3);
    // The room for the imaginary parts has to be released again after the way back.
    QCOMPARE(TImage::imageMemory.load(), memory);
}

void TImageTest::parts()
{
    TImage image(1, 1, nullptr, 90, kComplex64);
    image.SetPixelValue(0, 0, {3, -4});
    image.logScale = true;
    // Each operation works on its own copy, as it replaces the complex values. The last argument
    // tells whether the logarithm outlasts it: a phase has none.
    const auto check = [&](auto operation, float expected, bool spectrum) {
        TImage part(image);
        operation(part);
        QCOMPARE(part.PixelValue(0, 0), expected);
        QVERIFY(!part.isComplex && part.returnsToReal);
        QCOMPARE(part.IsLogarithmic(), spectrum);
    };
    check([](TImage &i) { i.Real(); }, 3, true);
    check([](TImage &i) { i.Imaginary(); }, -4, true);
    check([](TImage &i) { i.Modulus(); }, 5, true);
    check([](TImage &i) { i.Intensity(); }, 25, true);
    check([](TImage &i) { i.Phase(); }, std::atan2(-4.0f, 3.0f), false);
    check([](TImage &i) { i.Atan2(); }, std::atan2(-4.0f, 3.0f), false);

    // Of a real image they leave the same behind however often they are taken.
    const float value = -4;
    TImage real(1, 1, &value);
    for (const auto part : {&TImage::Modulus, &TImage::Modulus, &TImage::Atan2, &TImage::Modulus}) {
        (real.*part)();
        // Taking the modulus of a real image keeps the −4 instead of turning it into 4, and
        // nothing marks the image as one that was complex.
        QVERIFY(real.PixelValue(0, 0) == -4 && !real.returnsToReal);
    }
}

void TImageTest::functions()
{
    const float pixels[] = {2.5f, -2.5f, 4.4f, 13, 1e12f, 0.4f};
    TImage image(6, 1, pixels), copy(image);
    copy.contrast = 2;
    copy.Round();
    // Halves are rounded away from zero, and 1e12 must not pass through a 32-bit integer. Rounding
    // keeps the contrast.
    QCOMPARE(Values(copy), (std::vector<float>{3, -3, 4, 13, 1e12f, 0}));
    QCOMPARE(copy.contrast, 2.0f);
    copy = image;
    copy.Truncate();
    QCOMPARE(Values(copy), (std::vector<float>{2, -2, 4, 13, 1e12f, 0}));
    copy = image;
    copy.Factorial();
    // The values are rounded first: 2.5 gives 3! = 6 and 4.4 gives 4! = 24. −2.5 and 0.4 give 0,
    // and what exceeds a float becomes infinite.
    QCOMPARE(Values(copy), (std::vector<float>{6, 0, 24, 6227020800.0f, INFINITY, 0}));
    copy = image;
    copy.contrast = 2;
    // The lower limit is above the upper one here, and then it decides for every pixel. Clipping
    // also resets the contrast.
    copy.Clip(5, 2);
    QCOMPARE(Values(copy), (std::vector<float>{5, 5, 5, 5, 5, 5}));
    QCOMPARE(copy.contrast, 1.0f);
    copy = image;
    copy.Log();
    // The logarithm of −2.5 doesn't exist, and 0 takes its place instead of a NaN.
    QCOMPARE(copy.PixelValue(1, 0), 0.0f);
}

TAVRO_TEST(TImageTest)
#include "imagetest.moc"
