/*
 * Checks how MRC files are read and written, mostly by building files byte by byte, opening them
 * as an image, a stack and a volume, saving them and comparing headers and values. TFileOfBytes
 * and its helpers make the input, and AnswerDialog queues a reply before a call that opens a
 * dialog. The global PhysicalMemorySize decides whether a stack is loaded or stays on disk, so
 * tests lower it to reach the second path, and init() resets it along with the recorded messages.
 * The folder is shared by all tests, and files of the same name replace one another in it.
 */
#include "core/pixeltypes.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/microscope.h"
#include "fileformats/formats.h"
#include "fileformats/imagefiles.h"
#include "fileformats/mrc.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QApplication>
#include <QDateTime>
#include <QDialog>
#include <QDialogButtonBox>
#include <QRadioButton>
#include <QTemporaryDir>
#include <QTimer>

#include <array>
#include <cmath>
#include <cstring>
#include <random>

namespace {

// An MRC file in memory that starts as 1024 zero bytes, the length of the main header. Data and
// extended headers are appended behind it. Where a test wants big-endian numbers it sets bigEndian
// before the first number is put.
struct TFileOfBytes : TFileBytes {
    TFileOfBytes() { bytes = QByteArray(1024, '\0'); }
    void Header(int nx, int ny, int nz, int mode)
    {
        // Bytes 0 to 15 hold columns, rows, sections and the mode of the values. The three words
        // from 64 name the cell axis along which columns, rows and sections run; 1, 2, 3 is the
        // plain order X, Y, Z.
        const qint32 words[] = {nx, ny, nz, mode};
        for (int i = 0; i < 4; ++i)
            Put(4 * i, words[i]);
        for (int axis = 0; axis < 3; ++axis)
            Put(64 + 4 * axis, qint32(axis + 1));
    }
    void Cell(float x, float y, float z)
    {
        // The size of the whole cell in Å, not of a pixel. The pixel size follows on division by
        // the intervals at bytes 28 to 39, which stay 0 unless a test puts them.
        Put(40, x);
        Put(44, y);
        Put(48, z);
    }
};

/// Sections of nx × ny floats that count on.
TFileOfBytes CountingFile(int nx, int ny, int nz)
{
    TFileOfBytes file;
    file.Header(nx, ny, nz, 2);
    // The value at (x, y, z) is x + nx * (y + ny * z), so a misplaced row or section shows at
    // once. In a file of 4 × 3 × 2 the second section begins with 12.
    for (int i = 0; i < nx * ny * nz; ++i)
        file.Append(float(i));
    return file;
}

/// A tilted map of floats: axes in another order, symmetry, a place in space, labels, and a header
/// behind the header.
TFileOfBytes MapOfOthers(bool bigEndian = false)
{
    TFileOfBytes file;
    file.bigEndian = bigEndian;
    file.Header(4, 3, 2, 2);
    // Columns run along Z, rows along X and sections along Y. The cell and its intervals are
    // stored by axis, not by column and row, so a column step is 1.1 / 3, a row step 3.3 / 2 and a
    // section step 7.7 / 10.
    const qint32 starts[] = {-7, 8, 90}, intervals[] = {2, 10, 3}, order[] = {3, 1, 2};
    const float cells[] = {3.3f, 7.7f, 1.1f}, angles[] = {90, 101.5f, 90}, origins[] = {1.5f, -2.5f, 1e3f};
    for (int axis = 0; axis < 3; ++axis) {
        file.Put(16 + 4 * axis, starts[axis]);
        file.Put(28 + 4 * axis, intervals[axis]);
        file.Put(40 + 4 * axis, cells[axis]);
        file.Put(52 + 4 * axis, angles[axis]);
        file.Put(64 + 4 * axis, order[axis]);
        file.Put(196 + 4 * axis, origins[axis]);
    }
    file.Put(88, qint32(5)); // symmetry
    // The length of the extended header, which has to match the 40 bytes appended below before the
    // numbers. The data thus begin at 1064.
    file.Put(92, qint32(40));
    file.bytes.replace(104, 4, "CAM1");
    file.bytes.replace(208, 4, "MAP ");
    file.Put(220, qint32(2));
    // Each label takes 80 bytes from 224 on, so the second one starts at 304. The count of 2
    // stands in the word before them, at 220.
    file.bytes.replace(224, 27, "Tilt axis angle = 85.3     ");
    file.bytes.replace(304, 6, "second");
    file.bytes.append(40, 'x');
    for (int i = 0; i < 4 * 3 * 2; ++i)
        file.Append(float(i));
    return file;
}

/// Answers the next dialog that opens: the button of this name is chosen, "" takes what is
/// proposed, none cancels.
void AnswerDialog(const QString &choice)
{
    // The timer fires when the modal dialog runs its own event loop, so this has to be called
    // before the code that opens the dialog, which then blocks until the answer comes.
    QTimer::singleShot(0, qApp, [choice] {
        auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        // A null string is also empty, so cancelling has to be told apart first. AnswerDialog({})
        // cancels, while AnswerDialog("") goes on and accepts the choice as it stands.
        if (choice.isNull())
            return dialog->reject();
        if (!choice.isEmpty())
            dialog->findChild<QRadioButton *>(choice)->setChecked(true);
        dialog->findChild<QDialogButtonBox *>("buttonBox")->accepted();
    });
}

} // namespace

TSampleFile MRCSample()
{
    // The sample pairs a file with the values expected from it, 4 × 3 for each of the two sections
    // in one row, and with the function that opens it.
    return {CountingFile(4, 3, 2).bytes,
            {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23},
            [](const QString &path) { return TMRCFileLoader(path).image; }};
}

class TMRCTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void modes_data();
    void modes();
    void byteOrder_data();
    void byteOrder();
    void angleOfAxes();
    void otherSuffixes();
    void calibration_data();
    void calibration();
    void orderOfAxes();
    void distanceOfImages_data();
    void distanceOfImages();
    void olderStacks();
    void transforms_data();
    void transforms();
    void pictureBesideTransform();
    void otherUnits_data();
    void otherUnits();
    void choiceOfDocument();
    void stackOnDisk();
    void saveOverTheSource();
    void changesInSeveralImagesOnDisk();
    void headersOfOthers();
    void headersOfStacksOnDisk();
    void headersOfFormerFiles();
    void extendedHeader();
    void recordsOfImages_data();
    void recordsOfImages();
    void writtenHeaders();
    void scatteringSeries();
    void namesOfFiles();
    void outputOfAnOperation();
    void refusedFiles_data();
    void refusedFiles();
    void damagedFiles();

private:
    // Replaces a file of the same name and returns its full path. Tests that call it twice with
    // the default name therefore change the file under documents that are already open, which some
    // of them do on purpose.
    QString Write(const TFileOfBytes &file, const QString &name = "test.mrc")
    {
        QFile target(mFolder.filePath(name));
        target.open(QIODevice::WriteOnly);
        target.write(file.bytes);
        return target.fileName();
    }
    // Inside the class this hides the free function Bytes that turns a number into bytes, so the
    // tests call that one as ::Bytes.
    QByteArray Bytes(const QString &name)
    {
        QFile file(mFolder.filePath(name));
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }

    QTemporaryDir mFolder;
};

void TMRCTest::init()
{
    // Qt calls init() before each test function and each of its data rows. With 4 GB the small
    // test files are loaded whole; a test that wants a stack on disk lowers the number afterwards.
    PhysicalMemorySize = 4'000'000'000;
    Recorded().Clear();
}

void TMRCTest::modes_data()
{
    QTest::addColumn<int>("mode");
    QTest::addColumn<QVector<double>>("parts");
    QTest::newRow("int8") << 0 << QVector<double>{-1, 127, -128, 0};
    QTest::newRow("int16") << 1 << QVector<double>{-1, 300, -32768, 32767};
    QTest::newRow("float") << 2 << QVector<double>{0.5, -1e20, 3, 4};
    // The images are 2 × 1 in two sections, four values in all. The complex modes need eight
    // parts, real and imaginary in turn.
    QTest::newRow("complex int16") << 3 << QVector<double>{-1, 2, -300, 4, 5, 6, 7, 32767};
    QTest::newRow("complex float") << 4 << QVector<double>{0.5, 2, -3, 4, 5, 6, 7, 1e10};
    // 65535 and 40000 lie above the signed range, so reading them as int16 would give -1 and
    // -25536.
    QTest::newRow("uint16") << 6 << QVector<double>{65535, 1, 2, 40000};
}

void TMRCTest::modes()
{
    QFETCH(int, mode);
    QFETCH(QVector<double>, parts);
    for (const bool bigEndian : {false, true}) {
        // Two sections, a gap before the data and some bytes too many.
        TFileOfBytes file;
        file.bigEndian = bigEndian;
        file.Header(2, 1, 2, mode);
        // The data start at 1024 + 200 = 1224. Reading from 1024 would deliver the bytes of the
        // gap as values.
        file.Put(92, qint32(200));
        file.bytes.append(200, 'x');
        for (const double part : parts) {
            switch (mode) {
            case 0: file.Append(qint8(part)); break;
            case 1:
            case 3: file.Append(qint16(part)); break;
            case 2:
            case 4: file.Append(float(part)); break;
            case 6: file.Append(quint16(part)); break;
            }
        }
        file.bytes.append("more");
        const QString path = Write(file);
        // The expected values pass through float as well, so that numbers such as -1e20 are
        // rounded like those that were read.
        const TFloats expected(parts.begin(), parts.end());

        const TMRCFileLoader loader(path);
        QVERIFY(loader.stack);
        QCOMPARE(loader.stack->Count(), 2);
        // The sections are joined in file order, which checks that the second one starts right
        // behind the first in each size of value.
        TFloats read = Values(loader.stack->GetImage(0)->array);
        const TFloats second = Values(loader.stack->GetImage(1)->array);
        read.insert(read.end(), second.begin(), second.end());
        QCOMPARE(read, expected);
        QCOMPARE(loader.image->isComplex, mode == 3 || mode == 4);
        QVERIFY(!loader.image->modified);

        // The volume reads the same file by itself, and has to arrive at the same numbers in one
        // block.
        const TImage3D volume(path);
        QCOMPARE(TFloats(volume.voxels.Read(), volume.voxels.Read() + volume.voxels.FloatCount()), expected);
    }
    QVERIFY(Recorded().messages.isEmpty());
}

void TMRCTest::byteOrder_data()
{
    QTest::addColumn<bool>("bigEndian");
    QTest::addColumn<QByteArray>("stamp");
    // Each stamp is combined with both orders. 44 44 and 44 41 stand for little-endian and 11 11
    // for big-endian numbers, so some rows carry a stamp that contradicts the file, and others one
    // that says nothing usable.
    for (const char *stamp : {"44440000", "44410000", "11110000", "00000000", "00004444"}) {
        QTest::addRow("little, %s", stamp) << false << QByteArray::fromHex(stamp);
        QTest::addRow("big, %s", stamp) << true << QByteArray::fromHex(stamp);
    }
}

/// Whatever the stamp claims, the numbers of the header tell the order.
void TMRCTest::byteOrder()
{
    QFETCH(bool, bigEndian);
    QFETCH(QByteArray, stamp);
    TFileOfBytes file;
    file.bigEndian = bigEndian;
    // Small sizes give the order away: a width of 3 read the wrong way round would be 50331648.
    // The stamp is put as raw bytes, so it doesn't follow bigEndian.
    file.Header(3, 1, 1, 1);
    file.bytes.replace(212, 4, stamp);
    for (const qint16 value : {1, -2, 3000})
        file.Append(value);
    const auto image = OpenMRCImage(Write(file));
    QVERIFY(image);
    QCOMPARE(Values(image->array), (TFloats{1, -2, 3000}));
}

void TMRCTest::calibration_data()
{
    QTest::addColumn<float>("cell");
    QTest::addColumn<int>("intervals");
    QTest::addColumn<float>("sampling");
    QTest::addColumn<int>("unit");
    // The pixel size is the cell divided by the intervals: 8 / 4 and 80 / 40 both give 2 Å. Where
    // the intervals are 0 the width of 4 takes their place, and a cell that isn't positive leaves
    // the image uncalibrated, with 1 pixel as its step.
    QTest::newRow("cell of the image") << 8.0f << 4 << 2.0f << int(kAngstrom);
    QTest::newRow("no intervals told") << 8.0f << 0 << 2.0f << int(kAngstrom);
    QTest::newRow("cell larger than the image") << 80.0f << 40 << 2.0f << int(kAngstrom);
    QTest::newRow("no cell") << 0.0f << 4 << 1.0f << int(kPixels);
    QTest::newRow("negative cell") << -40.0f << 4 << 1.0f << int(kPixels);
}

/// Columns, rows and sections may run along any axis of the cell.
void TMRCTest::orderOfAxes()
{
    TFileOfBytes file = CountingFile(4, 3, 2);
    const float cell[] = {20, 4, 9}; // 10, 1 and 3 a pixel
    // Columns run along Y, rows along Z and sections along X. The steps by axis are 20 / 2 = 10, 4
    // / 4 = 1 and 9 / 3 = 3, so x gets 1, y gets 3 and z gets 10.
    const qint32 intervals[] = {2, 4, 3}, order[] = {2, 3, 1};
    for (int axis = 0; axis < 3; ++axis) {
        file.Put(28 + 4 * axis, intervals[axis]);
        file.Put(40 + 4 * axis, cell[axis]);
        file.Put(64 + 4 * axis, order[axis]);
    }
    const QString path = Write(file);
    TImageStack stack(path);
    QCOMPARE(stack.currentImage->samplingX, 1.0f);
    QCOMPARE(stack.currentImage->samplingY, 3.0f);
    QCOMPARE(stack.zStep, 10.0f);
    const TImage3D volume(path);
    QCOMPARE(volume.samplingX, 1.0f);
    QCOMPARE(volume.samplingY, 3.0f);
    QCOMPARE(volume.samplingZ, 10.0f);
}

void TMRCTest::distanceOfImages_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<int>("kind");
    QTest::addColumn<float>("step");
    QTest::addColumn<float>("cell");
    QTest::addColumn<float>("read");
    // The source has four images, and the cell is in Å. A step of 1.5 nm is 15 Å and gives a cell
    // of 60, which reads back as 15 because the file knows no nanometres.
    QTest::newRow("Å") << int(kAngstrom) << 0 << 1.5f << 6.0f << 1.5f;
    QTest::newRow("nm") << int(kNanometre) << 0 << 1.5f << 60.0f << 15.0f;
    QTest::newRow("transforms") << int(kPerNanometre) << 0 << 1.5f << 60.0f << 15.0f;
    QTest::newRow("pixels") << int(kPixels) << 0 << 3.0f << 12.0f << 3.0f;
    // For kind 8 the cell spans the range from the first to the last image, three steps of 5 for
    // four images, and isn't converted to Å.
    QTest::newRow("angles") << int(kNanometre) << 8 << 5.0f << 15.0f << 5.0f;
    // Four steps of 0.25 make exactly 1, which is the mark of an older stack whose step is
    // unknown. The next larger float is written instead, so that the step is believed when it is
    // read.
    QTest::newRow("not taken for an older file") << int(kAngstrom) << 0 << 0.25f << std::nextafter(1.0f, 2.0f) << 0.25f;
}

/// A stack keeps it in its file, in the file that an operation writes, and as a volume.
void TMRCTest::distanceOfImages()
{
    QFETCH(int, unit);
    QFETCH(int, kind);
    QFETCH(float, step);
    QFETCH(float, cell);
    QFETCH(float, read);
    TImageStack source;
    source.zStep = step;
    source.kind = kind;
    for (int i = 0; i < 4; ++i) {
        source.AddImage(new TStackImage(TImage(2, 2), nullptr));
        source.GetImage(i)->SetCalibration(0.5, 0.5, unit);
    }
    TImageStack stack(source);
    const QString saved = mFolder.filePath("saved.mrc"), result = mFolder.filePath("steps.mrc");
    QCOMPARE(stack.SaveAsMRC(saved), TSaveResult::kWritten);
    QVERIFY(stack.OpenOutputMRCFile(result));
    // The images go out one at a time, each with its index. This path writes its header separately
    // from SaveAsMRC, so both files are held to the same cell.
    for (int i = 0; i < 4; ++i)
        QVERIFY(stack.AddImageToMRCFile(*stack.GetImage(i), i));
    QVERIFY(stack.CloseOutputMRCFile());
    for (const QString &path : {saved, result}) {
        MRCHeader header;
        QVERIFY(ReadMRCHeader(header, path));
        QCOMPARE(header.cellZ, cell);
        QCOMPARE(TImageStack(path).zStep, read);
        QCOMPARE(TImageStack(path).kind, kind);
    }
    // A volume made in memory keeps the step in the unit of the stack; only the way through a file
    // turns it into Å.
    QCOMPARE(TImage3D(stack).samplingZ, step);
    if (kind == 0)
        QCOMPARE(TImage3D(saved).samplingZ, read);
}

/// All stacks had a cell of 1, whatever their step was.
void TMRCTest::olderStacks()
{
    TFileOfBytes file = CountingFile(4, 4, 10);
    file.Cell(6, 6, 1);
    // Ten intervals in a cell of 1 would give a step of 0.1. That number is not believed, and the
    // step becomes 1.
    file.Put(36, qint32(10));
    const QString path = Write(file);
    QCOMPARE(TImageStack(path).zStep, 1.0f);
    QCOMPARE(TImage3D(path).samplingZ, 1.0f);
}

void TMRCTest::transforms_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<float>("read");
    QTest::addColumn<int>("unitRead");
    QTest::newRow("1/Pixels") << int(kPerPixel) << 0.5f << int(kPerPixel);
    QTest::newRow("1/A") << int(kPerAngstrom) << 0.5f << int(kPerAngstrom);
    // One nanometre is 10 Å, so 0.5 per nm is 0.05 per Å. The file doesn't keep which of the two
    // units was used.
    QTest::newRow("1/nm") << int(kPerNanometre) << 0.05f << int(kPerAngstrom);
}

/// They come back as what they were, in memory and on disk, and so does what was transformed.
void TMRCTest::transforms()
{
    QFETCH(int, unit);
    QFETCH(float, read);
    QFETCH(int, unitRead);
    TImage spectrum(4, 2);
    spectrum.SetCalibration(0.5, 0.5, unit);
    const QString path = mFolder.filePath("spectrum.mrc");
    QCOMPARE(spectrum.ExportScaled(path, kSaveMRC), TSaveResult::kWritten);
    const auto opened = OpenMRCImage(path);
    QVERIFY(opened && opened->InRealSpace());
    QCOMPARE(opened->unitCode, unitRead);
    QCOMPARE(opened->samplingY, read);

    TImageStack stack;
    for (int i = 0; i < 3; ++i) {
        stack.AddImage(new TStackImage(spectrum, &stack));
        stack.GetImage(i)->MakeComplex();
        // Complex values alone don't make a transform; the order of the array marks the images as
        // such. The spectrum exported above had only a reciprocal unit and therefore came back in
        // real space.
        stack.GetImage(i)->array.fourierOrder = 1;
    }
    QCOMPARE(stack.SaveAsMRC(path), TSaveResult::kWritten);
    TImage3D volume(path);
    QVERIFY(volume.InRealSpace()); // no transform along z
    QCOMPARE(volume.unitCode, unitRead);
    const QString transformed = mFolder.filePath("volume.mrc");
    QCOMPARE(TImage3D(stack).SaveAsMRC(transformed), TSaveResult::kWritten);
    QCOMPARE(TImage3D(transformed).samplingZ, volume.samplingZ); // as far apart as in the stack
    volume.voxels.ConvertToReciprocalSpaceStorage();
    QCOMPARE(volume.SaveAsMRC(transformed), TSaveResult::kWritten);
    QVERIFY(!TImage3D(transformed).InRealSpace());
    // The stack is opened once in memory and once on disk, since images from disk are loaded later
    // and have to learn unit and order again. With 100 bytes of memory the file is far above the
    // quarter that may be loaded.
    for (const quint64 memory : {quint64(4'000'000'000), quint64(100)}) {
        PhysicalMemorySize = memory;
        TImageStack again(path);
        QCOMPARE(again.fileBacked, memory == 100);
        for (const int i : {0, 2}) {
            QVERIFY(!again.GetImage(i)->InRealSpace());
            QCOMPARE(again.GetImage(i)->unitCode, unitRead);
            QCOMPARE(again.GetImage(i)->samplingX, read);
        }
    }
}

/// A file has one order for all of its images, which look as they did.
void TMRCTest::pictureBesideTransform()
{
    const QString path = mFolder.filePath("both.mrc");
    // The first image decides for the file. If it is the transform, both come back as transforms;
    // if the second one is, both come back as pictures.
    for (const int transform : {0, 1}) {
        TImageStack stack;
        for (const int i : {0, 1}) {
            TImage image(5, 4);
            // A single bright pixel off the middle shows a wrong order. The odd width matters as
            // well, because the halves of a row then differ in length when they are swapped.
            image.SetPixel(1, 0, 7);
            image.SetRealSpace(i != transform);
            stack.AddImage(new TStackImage(image, &stack));
        }
        QCOMPARE(stack.SaveAsMRC(path), TSaveResult::kWritten);
        TImageStack again(path);
        const TImage3D volume(path);
        for (const int i : {0, 1}) {
            QCOMPARE(again.GetImage(i)->InRealSpace(), transform == 1);
            QCOMPARE(again.GetImage(i)->ValueAt(1, 0), 7.0f);
            QCOMPARE(volume.VoxelValue(1, 0, i), 7.0f);
        }
    }
}

void TMRCTest::otherUnits_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<int>("height");
    QTest::addColumn<float>("x");
    QTest::addColumn<float>("y");
    QTest::addColumn<float>("first");
    QTest::addColumn<QString>("name"); // of a unit that is only a text
    QTest::newRow("energies") << int(kElectronVolt) << 1 << 0.3f << 1.0f << -100.7f << "";
    // A step of 1 has the same numbers as an image without calibration, so only the unit tells
    // them apart.
    QTest::newRow("steps of 1 eV") << int(kElectronVolt) << 1 << 1.0f << 1.0f << 0.0f << "";
    QTest::newRow("a unit that is only a text") << int(kPixels) << 3 << 1.0f << 1.0f << 0.0f << "µrad, raw";
    QTest::newRow("a profile that begins later") << int(kAngstrom) << 1 << 0.5f << 0.5f << 12.5f << "";
    QTest::newRow("several spectra") << int(kElectronVolt) << 3 << 0.5f << 1.0f << 400.0f << "";
    QTest::newRow("oblong pixels without a length") << int(kPixels) << 3 << 1.0f << 2.0f << 0.0f << "";
}

/// What is no length, or has its beginning elsewhere, and its transform, from which it returns.
void TMRCTest::otherUnits()
{
    QFETCH(int, unit);
    QFETCH(int, height);
    QFETCH(float, x);
    QFETCH(float, y);
    QFETCH(float, first);
    QFETCH(QString, name);
    const QString path = mFolder.filePath("units.mrc");
    TImage image(5, height);
    image.SetPixel(1, 0, -3);
    image.SetCalibration(x, y, unit);
    image.xOrigin = first;
    // Called for the rows without a name too, whose text is empty, so that one path serves the
    // whole table.
    TakeForeignUnit(image, name);
    // The second round works on the transform of the same image. The expected values are read from
    // the image after the FFT, except for its beginning, which has to outlast the transform so
    // that the way back can restore it.
    for (const bool isTransform : {false, true}) {
        if (isTransform)
            image.FFT();
        QCOMPARE(image.ExportScaled(path, kSaveMRC), TSaveResult::kWritten);
        // Some programs fill the labels up with blanks.
        TFileOfBytes file;
        file.bytes = Bytes("units.mrc");
        // The ten labels fill bytes 224 to 1023. What is read out of them must not depend on a
        // zero byte as the end of a text.
        std::replace(file.bytes.begin() + 224, file.bytes.begin() + 1024, '\0', ' ');
        TRef<TImage> opened;
        // The file as it was written comes last, so that the inverse transform below starts from
        // it and not from the copy with blanks.
        for (const QString &written : {Write(file, "filled.mrc"), path}) {
            opened = OpenMRCImage(written);
            QVERIFY(opened);
            QCOMPARE(opened->InRealSpace(), !isTransform);
            QCOMPARE(Values(opened->array), Values(image.array));
            QCOMPARE(opened->unitCode, image.unitCode);
            QCOMPARE(opened->unitX, image.unitX);
            QCOMPARE(opened->samplingX, image.samplingX);
            QCOMPARE(opened->samplingY, image.samplingY);
            QCOMPARE(opened->xOrigin, first);
            QCOMPARE(opened->ShownQuantity(), image.ShownQuantity());
        }
        TImage3D single(path);
        QCOMPARE(single.InRealSpace(), !isTransform);
        QCOMPARE(Values(single.SectionImage()->array), Values(image.array));
        QCOMPARE(single.SectionImage()->unitX, image.unitX);
        QCOMPARE(single.returnsToReal, isTransform);
        if (isTransform) {
            opened->IFFT(false);
            // The pixel was set to -3, so adding 3 leaves only the rounding of the transform there
            // and back.
            QVERIFY(!opened->isComplex && std::abs(opened->PixelValue(1, 0) + 3) < 1e-5f);
        }
    }

    TImage3D volume(2, 2, 3, TArray::kReal);
    volume.SetSampling(x, y, 4);
    volume.SetUnitCode(unit);
    QCOMPARE(volume.SaveAsMRC(path), TSaveResult::kWritten);
    const TImage3D again(path);
    QCOMPARE(again.unitCode, unit);
    QCOMPARE(again.samplingY, y);
    QCOMPARE(again.samplingZ, 4.0f);
}

/// The header has a place for it, where others may leave 0 or tell of other axes.
void TMRCTest::angleOfAxes()
{
    // This file has zeros where the angles belong, which is taken as 90 degrees and not as an
    // angle of 0.
    TFileOfBytes file = CountingFile(4, 3, 2);
    const QString path = Write(file), saved = mFolder.filePath("skewed.mrc");
    TImage image(4, 4);
    image.axisAngle = 80;
    QCOMPARE(image.ExportScaled(saved, kSaveMRC), TSaveResult::kWritten);
    QCOMPARE(OpenMRCImage(saved)->axisAngle, 80.0f);
    image.axisAngle = 70; // in the header that is there
    QCOMPARE(image.Save(), TSaveResult::kWritten);
    QCOMPARE(OpenMRCImage(saved)->axisAngle, 70.0f);
    QCOMPARE(TImageStack(path).currentImage->axisAngle, 90.0f);
    TImage3D volume(path);
    QCOMPARE(volume.axisAngle, 90.0f);
    volume.axisAngle = 120;
    QCOMPARE(volume.SaveAsMRC(saved), TSaveResult::kWritten);
    QCOMPARE(TImage3D(saved).axisAngle, 120.0f);
    QCOMPARE(TImageStack(saved).GetImage(1)->axisAngle, 120.0f);
    // The map has 101.5 as its second angle and 90 as its third, together with another order of
    // axes. The 101.5 must not end up as the angle between rows and columns.
    QCOMPARE(TImage3D(Write(MapOfOthers())).axisAngle, 90.0f);
}

/// Tilt series and maps have names of their own.
void TMRCTest::otherSuffixes()
{
    TImage image(3, 2);
    TImage3D volume(3, 2, 4, TArray::kReal);
    for (const QString name : {"t.rec", "t.MAP", "t.st"}) {
        const QString path = mFolder.filePath(name);
        // With 0 as the type of file, the suffix alone has to select MRC, also in capitals.
        QCOMPARE(image.ExportScaled(path, 0), TSaveResult::kWritten);
        const TRef<TImage> opened = OpenImageFile(path);
        QVERIFY(opened);
        QCOMPARE(opened->name, QString("t"));
        QCOMPARE(volume.SaveAsMRC(path), TSaveResult::kWritten);
        QCOMPARE(volume.FilePath(), path);
    }
    // The file doesn't exist, yet the message is about the suffix, so that is looked at before the
    // file is opened. It also shows that a suffix which merely begins with "st" isn't enough.
    QVERIFY(!OpenImageFile(mFolder.filePath("t.steps")));
    QCOMPARE(Recorded().messages, QStringList("Cannot read the image. Invalid Image file extension"));
}

void TMRCTest::calibration()
{
    QFETCH(float, cell);
    QFETCH(int, intervals);
    QFETCH(float, sampling);
    QFETCH(int, unit);
    TFileOfBytes file = CountingFile(4, 4, 1);
    file.Cell(cell, cell, cell);
    // The three words from 28 are the intervals along X, Y and Z. With 0 in them the size of the
    // image has to serve instead.
    for (const int offset : {28, 32, 36})
        file.Put(offset, qint32(intervals));
    const QString path = Write(file, QString::fromUtf8("Ünï 测试.mrc"));

    const auto image = OpenMRCImage(path);
    QVERIFY(image);
    QCOMPARE(image->samplingX, sampling);
    QCOMPARE(image->samplingY, sampling);
    QCOMPARE(image->unitCode, unit);
    QCOMPARE(image->name, QString::fromUtf8("Ünï 测试"));
    QCOMPARE(image->origin.saveType, int(kSaveMRC));
    QCOMPARE(image->origin.sourceFormat, int(kFromMRC));

    const TImage3D volume(path);
    QCOMPARE(volume.samplingX, sampling);
    QCOMPARE(volume.samplingY, sampling);
    QCOMPARE(volume.unitCode, unit);
}

/// The image that comes back holds its stack or volume.
void TMRCTest::choiceOfDocument()
{
    const QString path = Write(CountingFile(3, 2, 4), "series.mrc");
    AnswerDialog("imageStack");
    auto image = OpenMRCImage(path);
    auto *const member = dynamic_cast<TStackImage *>(image.Get());
    QVERIFY(member && member->stack);
    QCOMPARE(member->stack->Count(), 4);
    QCOMPARE(member->stack->title, QString("series.mrc"));

    AnswerDialog("image3D");
    image = OpenMRCImage(path);
    auto *const section = dynamic_cast<TSectionImage *>(image.Get());
    QVERIFY(section && section->volume);
    section->volume->SetSection(3);
    // A section has 3 × 2 values, so section 3 begins with 18. The image that was returned is the
    // view of the volume and follows SetSection.
    QCOMPARE(section->PixelValue(0, 0), 18.0f);
    QCOMPARE(section->origin.saveType, int(kSaveMRC));

    // The null string cancels the dialog. That gives no image, but it is a choice of the user and
    // so leaves no message.
    AnswerDialog({});
    QVERIFY(!OpenMRCImage(path));
    QVERIFY(Recorded().messages.isEmpty());

    // A volume of ours is proposed as one, also when it has been saved again.
    TImage3D volume(2, 2, 3, 1);
    volume.SetUnitCode(kPixels);
    // The second round writes over the first file, so that the mark of a volume is seen to survive
    // a repeated save.
    for (int time = 0; time < 2; ++time) {
        QCOMPARE(volume.SaveAsMRC(mFolder.filePath("volume.mrc")), TSaveResult::kWritten);
        AnswerDialog("");
        QVERIFY(dynamic_cast<TSectionImage *>(OpenMRCImage(mFolder.filePath("volume.mrc")).Get()));
    }

    // Of others, those with a space group are, but for movies without a depth.
    constexpr struct {
        int symmetry;
        float x, z;
        bool isVolume;
    } kFiles[] = {{1, 8, 6, true},    {1, 0, 0, true},  {0, 8, 6, false},
                  {401, 8, 6, false}, {1, 8, 0, false}, {1, -8, 0, false}};
    for (const auto &[symmetry, x, z, isVolume] : kFiles) {
        TFileOfBytes file = CountingFile(4, 4, 3);
        file.Put(88, qint32(symmetry));
        file.Cell(x, x, z);
        file.bytes.replace(208, 4, "MAP ");
        AnswerDialog("");
        const TRef<TImage> opened = OpenMRCImage(Write(file));
        QCOMPARE(dynamic_cast<TSectionImage *>(opened.Get()) != nullptr, isVolume);
    }

    // The images of a volume are none any more.
    TImageStack sections(TImage3D(mFolder.filePath("volume.mrc")));
    QCOMPARE(sections.SaveAsMRC(mFolder.filePath("sections.mrc")), TSaveResult::kWritten);
    AnswerDialog("");
    QVERIFY(dynamic_cast<TStackImage *>(OpenMRCImage(mFolder.filePath("sections.mrc")).Get()));

    // An image may have one too; a stack of such images hasn't, and one of ours has that of ours.
    TFileOfBytes file = CountingFile(4, 4, 1);
    file.Put(88, qint32(1));
    file.bytes.replace(208, 4, "MAP ");
    const TRef<TImage> single = OpenMRCImage(Write(file));
    TImageStack stack;
    for (int i = 0; i < 3; ++i)
        stack.AddImage(new TStackImage(*single, &stack));
    QCOMPARE(stack.SaveAsMRC(mFolder.filePath("series.mrc"), TExistingFiles::kReplace), TSaveResult::kWritten);
    AnswerDialog("");
    QVERIFY(dynamic_cast<TStackImage *>(OpenMRCImage(mFolder.filePath("series.mrc")).Get()));
    QCOMPARE(TImage(4, 4).ExportScaled(mFolder.filePath("own.mrc"), kSaveMRC), TSaveResult::kWritten);
    TImageStack own;
    for (int i = 0; i < 3; ++i)
        own.AddImage(new TStackImage(*OpenMRCImage(mFolder.filePath("own.mrc")), &own));
    MRCHeader header;
    QCOMPARE(own.SaveAsMRC(mFolder.filePath("series.mrc"), TExistingFiles::kReplace), TSaveResult::kWritten);
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("series.mrc")));
    // Images from files of the program itself carry its own space group, which the stack keeps, so
    // 1 is expected here in contrast to the foreign image above.
    QCOMPARE(header.ispg, 1);
}

/// A file above a quarter of the memory stays on disk, one of a quarter doesn't.
void TMRCTest::stackOnDisk()
{
    constexpr int kSide = 80, kBytes = 4 * kSide * kSide;
    TFileOfBytes file = CountingFile(kSide, kSide, 3);
    file.Cell(2 * kSide, 2 * kSide, 1);
    const QString path = Write(file);
    // The file has 1024 + 3 * 25600 = 77824 bytes. Four times that puts it exactly at a quarter of
    // the memory, which still loads; 4 bytes less bring the quarter to 77823, and the stack stays
    // on disk.
    PhysicalMemorySize = quint64(4 * file.bytes.size());
    QVERIFY(!TImageStack(path).fileBacked);
    PhysicalMemorySize -= 4;
    TImageStack stack(path);
    QVERIFY(stack.fileBacked);
    QCOMPARE(stack.Count(), 3);
    QCOMPARE(stack.offsets, (std::vector<qint64>{1024, 1024 + kBytes, 1024 + 2 * kBytes}));

    // Looking at others leaves the shown image alone.
    TImage *const shown = stack.currentImage;
    QCOMPARE(stack.GetImage(2)->PixelValue(0, 0), float(2 * kSide * kSide));
    QCOMPARE(stack.GetImage(2)->samplingX, 2.0f);
    QCOMPARE(shown->PixelValue(0, 0), 0.0f);
    // Selecting replaces the pixels inside the one shown image and returns the same object. A
    // pointer to it stays valid, but its values change with each selection.
    QCOMPARE(stack.SelectImage(1), shown);
    QCOMPARE(shown->PixelValue(0, 0), float(kSide * kSide));
    // Image 1 is shown, and two steps on from it would be index 3 of three images, which wraps
    // round to 0.
    QCOMPARE(stack.SteppedIndex(2), 0);

    // What the user has declared them to be holds for all images.
    stack.transformOrder = 1;
    QVERIFY(!stack.GetImage(2)->InRealSpace() && stack.GetImage(2)->array.fourierOrder);

    // More than the memory holds is refused before an image is read.
    stack.width = stack.height = 1 << 20;
    QVERIFY_EXCEPTION_THROWN(TImageStack(stack, TStackRange{0, 0, 0, 1 << 20, 1 << 20, 2}), std::bad_alloc);
    stack.width = stack.height = kSide;

    // What is gone is reported, and the shown image stays.
    QVERIFY(QFile::resize(path, 1024 + kBytes));
    QVERIFY(!stack.SelectImage(2) && !stack.GetImage(2));
    QCOMPARE(Recorded().messages.size(), 2);
    QCOMPARE(stack.currentIndex, 1);
    QCOMPARE(shown->PixelValue(0, 0), float(kSide * kSide));
}

void TMRCTest::saveOverTheSource()
{
    TFileOfBytes file;
    file.Header(2, 2, 3, 0);
    for (int i = 0; i < 12; ++i)
        file.Append(qint8(i));
    const QString path = Write(file);
    // The file has 1036 bytes, and a quarter of this memory is 250, so the stack reads its images
    // from the file that it is about to replace.
    PhysicalMemorySize = 1000;
    TImageStack stack(path);
    QVERIFY(stack.fileBacked);
    // The open stack goes on with what it has written, so that a second change doesn't undo the first.
    for (const int changed : {0, 1}) {
        QVERIFY(stack.SelectImage(changed));
        stack.currentImage->SetPixel(0, 0, 90);
        // Saving the shown image writes its whole stack. The source held one byte per value and
        // the new file four, so the stack must also take on the new offsets and mode before it
        // reads its next image.
        QCOMPARE(stack.currentImage->ExportScaled(path, kSaveMRC), TSaveResult::kWritten);
        QCOMPARE(Bytes("test.mrc").size(), 1024 + 12 * 4);
    }
    TImageStack again(path);
    for (TImageStack *const each : {&stack, &again}) {
        QCOMPARE(Values(each->GetImage(0)->array), (TFloats{90, 1, 2, 3}));
        // The second image began with 4, 5, 6, 7. Finding 90 in both files' first two images shows
        // that the second save started from the result of the first.
        QCOMPARE(Values(each->GetImage(1)->array), (TFloats{90, 5, 6, 7}));
        QCOMPARE(Values(each->GetImage(2)->array), (TFloats{8, 9, 10, 11}));
    }
}

/// The shown image is the only one in memory. What was changed in others is still to be saved.
void TMRCTest::changesInSeveralImagesOnDisk()
{
    const QString path = Write(CountingFile(2, 2, 3)), saved = mFolder.filePath("saved.mrc");
    PhysicalMemorySize = 100;
    TImageStack stack(path);
    QVERIFY(stack.fileBacked && !stack.currentImage->IsModified());
    for (const int changed : {0, 1}) {
        stack.SelectImage(changed)->SetPixel(0, 0, 90);
        stack.currentImage->ValuesChanged();
    }
    // Image 2 itself is untouched. It counts as modified because the question is answered for the
    // whole stack, including changed images that have left the display.
    stack.SelectImage(2);
    QVERIFY(stack.currentImage->IsModified());
    // A copy also has to see the changes that aren't in the file yet, and not read image 0 from
    // the disk again.
    QCOMPARE(TImageStack(stack).GetImage(0)->ValueAt(0, 0), 90.0f);
    QCOMPARE(stack.SaveAsMRC(saved), TSaveResult::kWritten);
    QVERIFY(!stack.currentImage->IsModified());
    for (const int i : {0, 1, 2})
        QCOMPARE(TImageStack(saved).GetImage(i)->ValueAt(0, 0), i < 2 ? 90.0f : 8.0f);

    // A camera writes the next movie into the open file.
    TImageStack movie(path);
    QVERIFY(movie.GetImage(1) && !Recorded().log.contains("written by another program"));
    QFile next(path);
    QVERIFY(next.open(QIODevice::ReadWrite));
    // A time of change one minute ahead stands for another program that has written to the file.
    // The two reads that follow may note it only once.
    QVERIFY(next.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime));
    QVERIFY(movie.GetImage(2) && movie.GetImage(1));
    QCOMPARE(Recorded().log.count("written by another program"), 1);

    // A file holds images of one size: the good one stays.
    const QByteArray good = Bytes("saved.mrc");
    // Complex values need another mode than the real ones of the other images, and a file has a
    // single mode. The save must fail before it touches the file that is there.
    stack.currentImage->MakeComplex();
    QCOMPARE(stack.SaveAsMRC(saved, TExistingFiles::kReplace), TSaveResult::kFailed);
    QCOMPARE(Bytes("saved.mrc"), good);
}

/// All but statistics and stamp.
static QByteArray Kept(QByteArray bytes)
{
    // First go the 12 bytes of minimum, maximum and mean at 76. What follows moves up by 12, so
    // the stamp and the deviation, 8 bytes from 212, are then found at 200. The argument is a
    // copy, so the bytes of the caller stay whole.
    return bytes.replace(76, 12, {}).replace(212 - 12, 8, {});
}

/// What Tavro doesn't know of a file comes back with each save, in whatever it was opened.
void TMRCTest::headersOfOthers()
{
    const TFileOfBytes file = MapOfOthers();
    const QString path = Write(file);
    MRCHeader header;
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(path));
    // Either image saves the document that it belongs to, so both have to reproduce the full file
    // with two sections.
    for (TImage *const image : {static_cast<TImage *>(stack->currentImage), static_cast<TImage *>(volume->SectionImage())}) {
        QCOMPARE(image->ExportScaled(mFolder.filePath("other.mrc"), kSaveMRC), TSaveResult::kWritten);
        QCOMPARE(Kept(Bytes("other.mrc")), Kept(file.bytes));
        QVERIFY(image->SavesUnasked());
        QCOMPARE(image->Save(), TSaveResult::kWritten);
        QCOMPARE(Kept(Bytes("other.mrc")), Kept(file.bytes));
        QVERIFY(ReadMRCHeader(header, mFolder.filePath("other.mrc")));
        QCOMPARE(header.dmax, 23.0f);
        QCOMPARE(header.dmean, 11.5f);
        // For the numbers 0 to n - 1 the deviation is the root of (n² - 1) / 12; with 24 of them
        // that is the root of 575 / 12, about 6.92.
        QCOMPARE(header.rms, std::sqrt((24 * 24 - 1) / 12.0f));
    }

    // A pixel of another size, along the axes that the columns and rows have.
    stack->GetImage(0)->SetCalibration(2, 5, kAngstrom);
    QCOMPARE(stack->SaveAsMRC(path), TSaveResult::kWritten);
    QVERIFY(ReadMRCHeader(header, path));
    QCOMPARE(header.cellZ, 3 * 2.0f);
    QCOMPARE(header.cellX, 2 * 5.0f);
    QCOMPARE(header.cellY, 7.7f);
    QCOMPARE(TImageStack(path).currentImage->samplingX, 2.0f);

    // Our labels come first, and only once.
    for (int time = 0; time < 2; ++time) {
        // The reciprocal unit needs a label of its own, which goes before the two foreign ones and
        // moves "second" to index 2. After the second save there must still be three, not four.
        for (const int i : {0, 1})
            stack->GetImage(i)->SetCalibration(0.2, 0.5, kPerAngstrom);
        QCOMPARE(stack->SaveAsMRC(path), TSaveResult::kWritten);
        QVERIFY(ReadMRCHeader(header, path));
        QCOMPARE(header.nlabl, 3);
        QCOMPARE(QByteArray(header.labels[0]), QByteArray("Unit: 1/A"));
        QCOMPARE(QByteArray(header.labels[2]), QByteArray("second"));
    }

    // A filtered volume or image lies where the first one did.
    const auto filtered = TRef<TImage3D>::Adopt(new TImage3D(*volume));
    QCOMPARE(filtered->SaveAsMRC(mFolder.filePath("filtered.mrc")), TSaveResult::kWritten);
    TImage part(*stack->GetImage(1));
    QCOMPARE(part.ExportScaled(mFolder.filePath("image.mrc"), kSaveMRC), TSaveResult::kWritten);
    for (const char *const name : {"filtered.mrc", "image.mrc"}) {
        QVERIFY(ReadMRCHeader(header, mFolder.filePath(name)));
        QCOMPARE(header.originY, -2.5f);
    }

    // An image of the series knows where it lay, one of another size only the labels.
    QCOMPARE(stack->SaveAsFiles(mFolder.filePath("single.mrc")), TSaveResult::kWritten);
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("single_001.mrc")));
    QCOMPARE(header.ispg, 5);
    // The extended header describes the series and is left out of the single file, while symmetry
    // and cell are kept.
    QCOMPARE(header.nsymbt, 0);
    QCOMPARE(header.cellY, 7.7f);
    // With 5 columns instead of 4 the old place and axes no longer fit, so the group and the order
    // of axes are those of a new file. No unit label is added, so "second" stays at index 1.
    TImage larger(5, 3);
    larger.ComeFrom(*stack);
    QCOMPARE(larger.ExportScaled(mFolder.filePath("larger.mrc"), kSaveMRC), TSaveResult::kWritten);
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("larger.mrc")));
    QCOMPARE(header.ispg, 1);
    QCOMPARE(header.mapc, 1);
    QCOMPARE(QByteArray(header.labels[1]), QByteArray("second"));
}

/// Of a file that the camera writes anew for its next image, or that goes, they are those of its images.
void TMRCTest::headersOfFormerFiles()
{
    const TFileOfBytes file = MapOfOthers();
    const QString path = Write(file);
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(path));
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*volume));
    // The stack in between is gone once the volume exists, so the volume itself has to hold what
    // it needs of the header.
    const auto averaged = TRef<TImage3D>::Adopt(new TImage3D(*TRef<TImageStack>::Adopt(new TImageStack(path))));
    TFileOfBytes next;
    next.Header(4, 3, 2, 0);
    // The new file has the same name, but another mode and no extended header. Reading the header
    // again at the time of saving would bring in these foreign numbers.
    Write(next);
    const QString saved = mFolder.filePath("former.mrc");
    QCOMPARE(stack->SaveAsMRC(saved), TSaveResult::kWritten);
    QCOMPARE(Kept(Bytes("former.mrc")), Kept(file.bytes));
    QVERIFY(QFile::remove(path));
    QCOMPARE(averaged->SaveAsMRC(saved), TSaveResult::kWritten);
    // The file is gone by now, and still the length of 40 for the extended header has to come out.
    QCOMPARE(Bytes("former.mrc").mid(92, 4), file.bytes.mid(92, 4));
}

/// Also the file that an operation on a stack on disk writes.
void TMRCTest::headersOfStacksOnDisk()
{
    const TFileOfBytes file = MapOfOthers();
    PhysicalMemorySize = 100;
    TImageStack stack(Write(file));
    QVERIFY(stack.fileBacked);
    QVERIFY(stack.OpenOutputMRCFile(mFolder.filePath("same.mrc")));
    for (const int i : {0, 1})
        QVERIFY(stack.AddImageToMRCFile(*stack.GetImage(i), i));
    QVERIFY(stack.CloseOutputMRCFile());
    QCOMPARE(Kept(Bytes("same.mrc")), Kept(file.bytes));
    // The stack writes over the file from which it reads its images. Afterwards image 1 has to be
    // found behind 1024 + 40 bytes of headers again.
    QCOMPARE(stack.SaveAsMRC(mFolder.filePath("test.mrc")), TSaveResult::kWritten);
    QCOMPARE(Kept(Bytes("test.mrc")), Kept(file.bytes));
    QCOMPARE(stack.GetImage(1)->PixelValue(0, 0), 12.0f); // behind both headers
}

/// Of cameras it holds what no other file does, so that Save doesn't take it away unasked.
void TMRCTest::extendedHeader()
{
    for (const bool bigEndian : {false, true}) {
        const TFileOfBytes file = MapOfOthers(bigEndian);
        const QString path = Write(file);
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
        // From a big-endian file the extended header can't be carried over, so saving over it asks
        // from the start. In the other case it asks only after an image has been taken out, since
        // the 40 bytes can't be matched to the images that remain.
        QCOMPARE(stack->currentImage->SavesUnasked(), !bigEndian);
        if (!bigEndian) // one that fails to open is taken out
            stack->Remove(stack->GetImage(1));
        QVERIFY(!stack->currentImage->SavesUnasked());
        // The dialogs propose this file.
        Recorded().Clear();
        Recorded().paths << path;
        // Two answers of "no", one for Save and one for SaveAsMRC. Both must cancel and leave the
        // file as it was, byte for byte.
        Recorded().answers << false << false;
        QCOMPARE(stack->currentImage->Save(), TSaveResult::kCancelled);
        QCOMPARE(stack->SaveAsMRC(path), TSaveResult::kCancelled);
        QCOMPARE(Recorded().questions.size(), 2);
        QCOMPARE(Bytes("test.mrc"), file.bytes);
        QCOMPARE(stack->currentImage->ExportScaled(mFolder.filePath("other.mrc"), kSaveMRC), TSaveResult::kWritten);
        // The image now belongs to the new file, which has no extended header to lose, so the next
        // save needs no question.
        QVERIFY(stack->currentImage->SavesUnasked());
        MRCHeader header;
        QVERIFY(ReadMRCHeader(header, mFolder.filePath("other.mrc")));
        QCOMPARE(header.nsymbt, 0);
        QCOMPARE(header.originY, -2.5f);
        QCOMPARE(QByteArray(header.labels[1]), QByteArray("second"));
    }
}

void TMRCTest::recordsOfImages_data()
{
    QTest::addColumn<QByteArray>("kind");
    QTest::addColumn<int>("length"); // of a record, or 0 where the header doesn't tell it
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("pixel"); // where its size stands in a record
    // The header holds one record for each of the four images here. The table has room for 1024
    // records, and in the tilt series 40 bytes are used and the rest is filling. A 0 as the place
    // of the pixel means that none is checked.
    QTest::newRow("long records") << QByteArray("FEI1") << 768 << 4 * 768 << 156;
    QTest::newRow("table") << QByteArray(4, '\0') << 128 << 1024 * 128 << 44;
    QTest::newRow("tilt series") << QByteArray("SERI") << 10 << 1024 << 0;
    QTest::newRow("numbers") << QByteArray("AGAR") << 48 << 4 * 48 << 0;
    QTest::newRow("others") << QByteArray("CAM1") << 0 << 4 * 128 << 0;
}

/// Angle, dose and more follow their image, wherever a script puts it.
void TMRCTest::recordsOfImages()
{
    QFETCH(QByteArray, kind);
    QFETCH(int, length);
    QFETCH(int, size);
    QFETCH(int, pixel);
    TFileOfBytes file;
    file.Header(4, 3, 4, 2);
    file.Cell(8, 6, 0);
    file.Put(92, qint32(size));
    file.bytes.replace(104, 4, kind);
    // The length of a record is told in different ways: as bytes in the word at 128, as a count of
    // 4-byte numbers at 130, where 48 bytes give 12, or at the start of the record itself.
    file.Put(128, qint16(kind == "SERI" ? length : 0));
    file.Put(130, qint16(kind == "AGAR" ? length / 4 : 0));
    for (int i = 0; i < 4; ++i) {
        // Each record is filled with one letter, a to d, so that its last byte tells later which
        // image it came from.
        QByteArray record(length, char('a' + i));
        if (kind == "FEI1")
            record.replace(0, 4, ::Bytes(qint32(length)));
        file.bytes += record;
    }
    file.bytes = file.bytes.leftJustified(1024 + size, 'x');
    for (int i = 0; i < 4 * 4 * 3; ++i)
        file.Append(float(i));

    const auto lastBytes = [&](const QString &name) {
        const QByteArray saved = Bytes(name);
        MRCHeader header;
        ReadMRCHeader(header, mFolder.filePath(name));
        QByteArray found;
        // Takes the last byte of each record, and nothing when the extended header is too short
        // for all images. Without the test for nsymbt > 0 a length of 0 would read the end of the
        // main header instead.
        for (int i = 1; i <= header.nz && header.nsymbt >= header.nz * length && header.nsymbt > 0; ++i)
            found += saved.at(1024 + i * length - 1);
        return found;
    };
    // Where the length of a record isn't known the records can't be moved with their images, so a
    // changed order is expected to drop them all.
    const auto expected = [length](const QByteArray &records) { return length ? records : QByteArray(); };
    const QString path = Write(file);
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
    const auto save = [&](TImageStack &saved) { return saved.SaveAsMRC(mFolder.filePath("sorted.mrc")); };
    // Has to be a copy, as image 0 is overwritten by the next line. From a b c d the steps make c
    // b a d, then c a d, c a d a, and c a d a with an empty one behind; at last the second becomes
    // empty, which gives c, 0, d, a, 0.
    const TImage first(*stack->GetImage(0));
    stack->AssignImageAt(*stack->GetImage(2), 0);
    stack->AssignImageAt(first, 2);
    stack->Remove(stack->GetImage(1));
    stack->AppendImage(new TStackImage(first, nullptr));
    stack->AppendImage(new TStackImage(TImage(4, 3), nullptr)); // that no microscope has taken
    stack->AssignImageAt(TImage(4, 3), 1);
    QCOMPARE(save(*stack), TSaveResult::kWritten);
    QCOMPARE(lastBytes("sorted.mrc"), expected(QByteArray("c\0da\0", 5)));
    // Saves again from the state that the first save left behind. The records must not be sorted a
    // second time.
    QCOMPARE(stack->currentImage->Save(), TSaveResult::kWritten);
    QCOMPARE(lastBytes("sorted.mrc"), expected(QByteArray("c\0da\0", 5)));

    TImage single(*stack->GetImage(2));
    QCOMPARE(single.ExportScaled(mFolder.filePath("single.mrc"), kSaveMRC), TSaveResult::kWritten);
    QCOMPARE(lastBytes("single.mrc"), expected("d"));
    // The last index of the range is included, so 1 to 2 takes two images, those with the records
    // b and c.
    TImageStack opened(path), part(opened, TStackRange{0, 0, 1, 2, 2, 2});
    QCOMPARE(save(part), TSaveResult::kWritten);
    QCOMPARE(lastBytes("sorted.mrc"), expected("bc"));

    // Other programs read the size of a pixel there, in metres.
    for (int i = 0; i < 4; ++i)
        opened.GetImage(i)->SetCalibration(5, 5, kAngstrom);
    QCOMPARE(save(opened), TSaveResult::kWritten);
    QByteArray records = file.bytes.mid(1024, size);
    for (int i = 0; i < 4 && pixel; ++i) {
        // 5 Å are 5e-10 m. The long records hold it as two doubles, for x and y, and the table as
        // one float. The rest of the extended header has to stay as it was, also for the kind
        // without a known length, because the order is unchanged.
        const QByteArray told = kind == "FEI1" ? ::Bytes(5e-10) + ::Bytes(5e-10) : ::Bytes(5e-10f);
        records.replace(i * length + pixel, told.size(), told);
    }
    QCOMPARE(Bytes("sorted.mrc").mid(1024, size), records);
}

void TMRCTest::writtenHeaders()
{
    TImage image(2, 2, TFloats{0, 2, 4, 6}.data());
    image.SetCalibration(2.5, 2.5, kNanometre);
    QVERIFY(image.WriteMRCFile(mFolder.filePath("image.MRC")));
    const QByteArray bytes = Bytes("image.MRC");
    QCOMPARE(bytes.size(), 1024 + 16);
    QCOMPARE(bytes.mid(212, 4), QByteArray::fromHex("11110000"));

    MRCHeader header;
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("image.MRC")));
    QVERIFY(!header.swap);
    QCOMPARE(header.mode, 2);
    // Two pixels of 2.5 nm are 5 nm, which is 50 Å.
    QCOMPARE(header.cellX, 50.0f);
    QCOMPARE(header.cellZ, 1.0f);
    QCOMPARE(header.dmax, 6.0f);
    QCOMPARE(header.dmean, 3.0f);
    QCOMPARE(header.gamma, 90.0f);
    QCOMPARE(header.maps, 3);
    QCOMPARE(ReadMRCSectionCount(mFolder.filePath("image.MRC")), 1);

    // Energies and pixels have no length in Å. The depth has its number all the same.
    image.unitCode = kElectronVolt;
    MakeMRCHeaderForImage(header, image);
    // A cell of 0 says that there is no length, so an energy can't be mistaken for Å by a reader
    // that knows only the cell.
    QCOMPARE(header.cellX, 0.0f);
    TImage3D volume(2, 2, 5, TArray::kReal);
    volume.SetSampling(1, 1, 3);
    QCOMPARE(volume.SaveAsMRC(mFolder.filePath("pixels.mrc")), TSaveResult::kWritten);
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("pixels.mrc")));
    QCOMPARE(header.cellX, 0.0f);
    // The step of 3 survives although the cell along x is 0, so the depth has to be read
    // separately from the calibration of the image.
    QCOMPARE(TImage3D(mFolder.filePath("pixels.mrc")).samplingZ, 3.0f);
    QCOMPARE(TImage3D(mFolder.filePath("pixels.mrc")).unitCode, int(kPixels));

    volume.SetSampling(1, 1, 1.4f);
    volume.SetUnitCode(kNanometre);
    MakeMRCHeaderForVolume(header, volume);
    // Five sections of 1.4 nm are 7 nm, or 70 Å.
    QCOMPARE(header.cellZ, 70.0f);

    // Below a file nothing can be written.
    QVERIFY(!image.WriteMRCFile(mFolder.filePath("image.MRC/below.mrc")));
}

void TMRCTest::scatteringSeries()
{
    TImage3D volume(2, 2, 11, TArray::kReal);
    volume.kind = 8;
    // The eleven sections together span 50. As a series of angles that range has ten steps, so the
    // stack read back from the file has a step of 5 and not 50 / 11.
    volume.SetSampling(2, 2, 50.0f / 11);
    volume.SetUnitCode(kNanometre);
    DefaultMicroscope.wavelength = 0.0251f;
    const QString path = mFolder.filePath("angles.mrc");
    // Its section saves the whole volume.
    QCOMPARE(volume.SectionImage()->ExportScaled(path, kSaveMRC), TSaveResult::kWritten);
    MRCHeader header;
    QVERIFY(ReadMRCHeader(header, path));
    QCOMPARE(header.nlabl, 3);
    QCOMPARE(header.cellX, 40.0f);
    QCOMPARE(header.cellZ, 50.0f);

    // Cleared first, so that 0.0251 can only have come from the file. Opening such a file sets the
    // global microscope.
    DefaultMicroscope.wavelength = 0;
    TImageStack stack(path);
    QCOMPARE(stack.kind, 8);
    QCOMPARE(stack.zStep, 5.0f);
    QCOMPARE(DefaultMicroscope.wavelength, 0.0251f);
    // Each goes on with its own wavelength, whatever was opened since, and its parts with the step.
    DefaultMicroscope.wavelength = 0.0197f;
    const TImage3D opened(path);
    // This range includes its last index and takes images 2 to 5, while the box below ends before
    // section 6. Both hold four images, and for angles that makes three steps of 5, the depth of
    // 15.
    TImageStack part(stack, {0, 0, 2, 1, 1, 5});
    QCOMPARE(part.SaveAsMRC(mFolder.filePath("part.mrc")), TSaveResult::kWritten);
    TImage3D box(opened, VoxelBox{0, 0, 2, 2, 2, 6});
    QCOMPARE(box.Depth(), 15.0f);
    QCOMPARE(box.SaveAsMRC(mFolder.filePath("box.mrc")), TSaveResult::kWritten);
    for (const char *const name : {"part.mrc", "box.mrc"}) {
        // Set to another value before each file, or the wavelength left by the one before could
        // pass for that of this file.
        DefaultMicroscope.wavelength = 0.0197f;
        QCOMPARE(TImageStack(mFolder.filePath(name)).zStep, 5.0f);
        QCOMPARE(DefaultMicroscope.wavelength, 0.0251f);
    }
    QCOMPARE(TImage3D(path).kind, 8);
    // Opened through the loader, the same file gives a stack of the ordinary kind 0.
    QCOMPARE(TMRCFileLoader(path).stack->kind, 0);

    // Its transforms are both.
    volume.FFT();
    QCOMPARE(volume.SaveAsMRC(path), TSaveResult::kWritten);
    const TImage3D transform(path);
    QCOMPARE(transform.kind, 8);
    QVERIFY(!transform.InRealSpace());
    QCOMPARE(transform.unitCode, int(kPerAngstrom));
}

/// A foreign suffix is replaced, but no other file unasked.
void TMRCTest::namesOfFiles()
{
    const QString kept = Write(CountingFile(1, 1, 1), "kept.mrc");
    TImageStack stack;
    stack.AddImage(new TStackImage(TImage(4, 4), nullptr));
    Recorded().answers << false;
    // The name ends up as kept.mrc, which exists, so the user is asked and declines.
    QCOMPARE(stack.SaveAsMRC(mFolder.filePath("kept.tif")), TSaveResult::kCancelled);
    QCOMPARE(Bytes("kept.mrc").size(), 1024 + 4);
    // The permission to replace was given for kept.tif. It doesn't extend to kept.mrc, the file
    // that would really be overwritten, so this is cancelled as well.
    QCOMPARE(stack.SaveAsMRC(mFolder.filePath("kept.tif"), TExistingFiles::kReplace), TSaveResult::kCancelled);
    QCOMPARE(Bytes("kept.mrc").size(), 1024 + 4);
    QCOMPARE(Recorded().messages.size(), 1);
    Recorded().messages.clear();
    QCOMPARE(stack.SaveAsMRC(mFolder.filePath("kept.tif")), TSaveResult::kWritten);
    QCOMPARE(Bytes("kept.mrc").size(), 1024 + 64);

    // The images now have 4 × 4 and 4 × 3 pixels, which one file can't hold. The 64 bytes of data
    // from the save before must still be there.
    stack.AddImage(new TStackImage(TImage(4, 3), nullptr));
    QCOMPARE(stack.SaveAsMRC(kept), TSaveResult::kFailed);
    QCOMPARE(Recorded().messages.size(), 1);
    QCOMPARE(Bytes("kept.mrc").size(), 1024 + 64);
}

/// Image by image into a file that appears only when whole.
void TMRCTest::outputOfAnOperation()
{
    TImageStack stack;
    for (int i = 0; i < 2; ++i)
        stack.AddImage(new TStackImage(TImage(2, 2), nullptr));
    // Without a file the name falls back on the home folder. Below, only the suffix .mrc is
    // removed, in either case of letters; another one such as .ser stays part of the name, and a
    // slash in the name of the stack becomes an underscore.
    QCOMPARE(stack.MakeOutputName("FFT"), QDir::homePath() + "/ImageStack_FFT.mrc");
    stack.SetFileName(mFolder.filePath("series.a.mrc"));
    QCOMPARE(stack.MakeOutputName("FFT"), mFolder.filePath("series.a_FFT.mrc"));
    stack.SetFileName(mFolder.filePath("TILT.MRC"));
    QCOMPARE(stack.MakeOutputName("FFT"), mFolder.filePath("TILT_FFT.mrc"));
    stack.SetFileName(mFolder.filePath("series.a.ser"));
    QCOMPARE(stack.MakeOutputName("FFT"), mFolder.filePath("series.a.ser_FFT.mrc"));
    stack.SetFileName(mFolder.filePath("series.a.mrc"));
    stack.SetName("gain 1/2");
    QCOMPARE(stack.MakeOutputName("FFT"), mFolder.filePath("gain 1_2_FFT.mrc"));

    TImage result(3, 3), other(2, 2);
    QVERIFY(stack.OpenOutputMRCFile(mFolder.filePath("result.mrc")));
    QVERIFY(stack.AddImageToMRCFile(result, 0));
    // The first image fixes the size at 3 × 3, which needn't be that of the stack. A refused image
    // doesn't use up its index, so the next one is added as 1 again.
    QVERIFY(!stack.AddImageToMRCFile(other, 1));
    result.array = 4.0f;
    QVERIFY(stack.AddImageToMRCFile(result, 1));
    QVERIFY(!QFile::exists(mFolder.filePath("result.mrc")));
    QVERIFY(stack.CloseOutputMRCFile() && !stack.output);
    MRCHeader header;
    QVERIFY(ReadMRCHeader(header, mFolder.filePath("result.mrc")));
    // Nine pixels of 0 and nine of 4 give a mean of 2 and a deviation of 2. The statistics thus
    // cover all images and not just the last.
    QCOMPARE((std::array{header.dmin, header.dmax, header.dmean, header.rms}), (std::array{0.0f, 4.0f, 2.0f, 2.0f}));
    QCOMPARE(TImageStack(mFolder.filePath("result.mrc")).Count(), 2);
    QVERIFY(!stack.OpenOutputMRCFile(mFolder.filePath("result.mrc/below.mrc")));
}

void TMRCTest::refusedFiles_data()
{
    QTest::addColumn<QByteArray>("bytes");
    // Starts from a sound file of 4 × 4 floats and spoils one word of its header, so that each row
    // has a single reason to be refused.
    const auto with = [](int offset, qint32 value) {
        TFileOfBytes file = CountingFile(4, 4, 1);
        file.Put(offset, value);
        return file.bytes;
    };
    QTest::newRow("empty") << QByteArray();
    QTest::newRow("half a header") << QByteArray(500, '\0');
    QTest::newRow("no sections") << with(8, 0);
    QTest::newRow("negative width") << with(0, -4);
    // 2^30 columns of 4 bytes are 2^32 bytes, which wraps to 0 in 32 bits and would pass a check
    // against the length of the file.
    QTest::newRow("width that overflows") << with(0, 0x40000000);
    QTest::newRow("more sections than data") << with(8, 2000000000);
    QTest::newRow("data start behind the file") << with(92, 2000000000);
    // 1024 - 2000 would place the data at -976.
    QTest::newRow("data start before the file") << with(92, -2000);
    QTest::newRow("mode that is not read") << with(12, 101);
    QTest::newRow("half the data") << CountingFile(4, 4, 1).bytes.left(1024 + 32);
}

void TMRCTest::refusedFiles()
{
    QFETCH(QByteArray, bytes);
    TFileOfBytes file;
    file.bytes = bytes;
    const QString path = Write(file);
    QVERIFY(!OpenMRCImage(path));
    // Counted before the stack and the volume are tried, as those open the file again by
    // themselves. They can't return null from a constructor, so they stay empty instead.
    QCOMPARE(Recorded().messages.size(), 1);
    QCOMPARE(TImageStack(path).Count(), 0);
    QVERIFY(!TImage3D(path).SectionImage());
}

/// Whatever happens to a file, it opens whole or gives one message.
void TMRCTest::damagedFiles()
{
    const QByteArray sound = CountingFile(5, 4, 3).bytes;
    // The fixed seed gives the same 500 files in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
        TFileOfBytes file;
        // Even rounds cut the file somewhere, always by at least one of its 1264 bytes. Odd rounds
        // keep the length and overwrite one to four of the first 100 bytes, where sizes, mode,
        // cell and the start of the data are told.
        file.bytes = sound.left(i % 2 ? sound.size() : int(random() % sound.size()));
        for (int n = i % 2 ? 1 + int(random() % 4) : 0; n > 0; --n)
            file.bytes[int(random() % 100)] = char(random());
        const QString path = Write(file);
        Recorded().Clear();
        PhysicalMemorySize = i % 3 ? 4'000'000'000 : 100; // every third stack stays on disk
        const TMRCFileLoader loader(path);
        // Goes through the images from the last to the first. For a stack on disk this is where
        // they are really read, so a file that was accepted must have all of them.
        for (int n = loader.stack ? loader.stack->Count() : 0; n > 0; --n)
            QVERIFY(loader.stack->GetImage(n - 1));
        QCOMPARE(Recorded().messages.size(), loader.image ? 0 : 1);
        const TImage3D volume(path);
        // The volume has its own way of reading, and must accept and refuse the same files as the
        // loader.
        QCOMPARE(volume.voxels.count > 0, bool(loader.image));
    }
}

TAVRO_TEST(TMRCTest)
#include "mrctest.moc"
