/*
 * Checks how files of bare numbers and EBN files become images, and how the dialog works out their
 * size. Small files are built byte by byte in memory, written to a temporary folder and opened,
 * either through the dialog, which is filled in by code, or directly. Messages and questions go to
 * a recorder, which the tests read afterwards. The import settings, the recorder and the assumed
 * memory size are global, so init resets them before each test and data row. Later tests work on
 * the dialog alone and read back the settings it was given.
 */
#include "core/programstate.h"
#include "documents/imagestack.h"
#include "fileformats/formats.h"
#include "fileformats/rawimport.h"
#include "fileformats/rawimportdialog.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QTemporaryDir>

namespace {

// Two bytes for each value, the low one first. A value such as 40000 keeps its bit pattern through
// the cast to quint16.
QByteArray Shorts(const QVector<int> &values)
{
    TFileBytes file;
    for (const int value : values)
        file.Append(quint16(value));
    return file.bytes;
}

// The header takes 2 + 4 + 4 + 4 = 14 bytes, and the counting bytes 0, 1, 2 and so on follow at
// once, whatever offset the header claims. A pixel therefore tells where it was read from: the one
// at byte 14 is 0x0100, the one at byte 16 is 0x0302.
QByteArray EBNFile(int width, int height, int offset, int bytes)
{
    TFileBytes file;
    file.Append(qint16(5));
    file.Append(qint32(width));
    file.Append(qint32(height));
    file.Append(qint32(offset));
    for (int i = 0; i < bytes; ++i)
        file.Append(quint8(i));
    return file.bytes;
}

} // namespace

TSampleFile EBNSample()
{
    return {EBNFile(2, 2, 14, 8), {0x100, 0x302, 0x504, 0x706}, OpenEBNImage};
}

TSampleFile RawSample()
{
    // The offset of 2 bytes skips the 99, which would turn up as the first pixel if the offset
    // were ignored.
    return {Shorts({99, 1, 2, 3, 4, 5, 6}), {1, 2, 3, 4, 5, 6}, [](const QString &path) {
                TRawImportSettings settings;
                settings.width = 3;
                settings.height = 2;
                settings.byteOffset = 2;
                return ReadRawImage(path, settings);
            }};
}

class TRawImportTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void images_data();
    void images();
    void byteOrder_data();
    void byteOrder();
    void damagedFiles_data();
    void damagedFiles();
    void seriesOnDisk();
    void ebnHeaders_data();
    void ebnHeaders();
    void sizeEstimates();
    void severalImages();

private:
    // Each call replaces the same file, so an earlier one is gone after the next. The file is
    // closed on return, which puts the bytes on disk before anything opens the path.
    QString Write(const QByteArray &bytes)
    {
        QFile file(mFolder.filePath("test.dat"));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        return file.fileName();
    }
    /// Types into the fields of the dialog.
    TRef<TImage> Open(const QByteArray &bytes, const QList<QPair<QString, QString>> &answers)
    {
        const QString path = Write(bytes);
        AcceptDialog(answers);
        return OpenRawImage(path);
    }
    /// Images of 2 × 1 pixels behind 2 other bytes.
    TRef<TImage> OpenSeries(int first, int last)
    {
        const QString path = Write(Shorts({99, 1, 2, 3, 4, 5, 6, 7, 8}));
        // OpenRawImage returns only after its dialog has closed, so the filling in must be
        // scheduled before the call. The timer fires in the event loop of the dialog, when it is
        // the active modal widget.
        QTimer::singleShot(0, [first, last] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            dialog->findChild<QGroupBox *>("multiImageFile")->setChecked(true);
            // The depth of 9 claims more than the file has: behind the offset there are 8 values,
            // or 4 images. Image n, counted from 1, starts at byte 2 + 4 (n − 1), so image 3 holds
            // 5 and 6.
            const std::pair<const char *, int> fields[] = {{"imageWidth", 2}, {"imageHeight", 1},
                                                           {"byteOffset", 2}, {"imageDepth", 9},
                                                           {"readFrom", first}, {"readTo", last}};
            for (const auto &[name, value] : fields)
                dialog->findChild<QLineEdit *>(name)->setText(QString::number(value));
            dialog->accept();
        });
        return OpenRawImage(path);
    }

    QTemporaryDir mFolder;
};

void TRawImportTest::init()
{
    RawImportSettings = {};
    // Enough for the small files to be read into memory; seriesOnDisk lowers it for itself.
    PhysicalMemorySize = 4'000'000'000;
    Recorded().Clear();
}

void TRawImportTest::images_data()
{
    QTest::addColumn<int>("first");
    QTest::addColumn<int>("last");
    QTest::addColumn<TFloats>("values");
    QTest::newRow("some of them") << 2 << 3 << TFloats{3, 4, 5, 6};
    QTest::newRow("a single one") << 3 << 3 << TFloats{5, 6};
    QTest::newRow("more than there are") << 3 << 9 << TFloats{5, 6, 7, 8};
}

void TRawImportTest::images()
{
    QFETCH(int, first);
    QFETCH(int, last);
    QFETCH(TFloats, values);
    const TRef<TImage> image = OpenSeries(first, last);
    QVERIFY(image);
    QCOMPARE(AllValues(*image), values);
    // The accepted entries remain in the global settings after the import.
    QCOMPARE(RawImportSettings.width, 2);
}

void TRawImportTest::byteOrder_data()
{
    QTest::addColumn<int>("value");
    QTest::addColumn<bool>("swapped");
    QTest::addColumn<bool>("asks");
    // What counts is the value after swapping. 300 is likely as it is and 40000 is not; 0x8001
    // turns into 0x0180 = 384, which is likely, and 0x0190 into 0x9001 = 36865, which raises the
    // question.
    QTest::newRow("likely") << 300 << false << false;
    QTest::newRow("unlikely") << 40000 << false << true;
    QTest::newRow("likely when swapped") << 0x8001 << true << false;
    QTest::newRow("unlikely when swapped") << 0x0190 << true << true;
}

void TRawImportTest::byteOrder()
{
    QFETCH(int, value);
    QFETCH(bool, swapped);
    QFETCH(bool, asks);
    RawImportSettings.swapBytes = swapped;
    // Refusing makes the question visible in the result: no image comes back exactly where one was
    // asked.
    Recorded().answers << false;
    const TRef<TImage> image = Open(Shorts({value}), {});
    QCOMPARE(Recorded().questions.size(), int(asks));
    QCOMPARE(bool(image), !asks);
    if (image)
        QCOMPARE(image->PixelValue(0, 0), float(swapped ? 0x0180 : value));
}

void TRawImportTest::damagedFiles_data()
{
    QTest::addColumn<QString>("width");
    QTest::addColumn<QString>("offset");
    QTest::addColumn<QString>("message");
    const QString reading = "Error Reading the requested number of bytes from the file";
    // The file has 8 bytes. Five pixels need 10, and one pixel at offset 7 ends at byte 9. A width
    // of 2147483647 needs 4294967294 bytes, more than a 32-bit int can hold.
    QTest::newRow("too large") << "5"
                               << "0" << reading;
    QTest::newRow("size that overflows") << "2147483647" << "0" << reading;
    QTest::newRow("offset behind the last pixel") << "1"
                                                  << "7" << reading;
    // What the dialog marks, and stays open.
    for (const char *const width : {"0", "1,024", "2 pixels", ""})
        QTest::newRow(width) << width << "0"
                             << "";
    for (const char *const offset : {"-2", "9", "2 bytes"})
        QTest::newRow(offset) << "1" << offset << "";
}

void TRawImportTest::damagedFiles()
{
    QFETCH(QString, width);
    QFETCH(QString, offset);
    QFETCH(QString, message);
    const QByteArray bytes = Shorts({1, 2, 3, 4});
    const QList<QPair<QString, QString>> answers = {
        {"adjustSize", ""}, {"imageWidth", width}, {"imageHeight", "1"}, {"byteOffset", offset}};
    QVERIFY(!Open(bytes, answers));
    QCOMPARE(Recorded().messages.join('\n'), message);
    // The length of the file reaches the global settings only when the dialog is accepted. This
    // tells a failed read, which has a message, from entries that the dialog refused.
    QCOMPARE(RawImportSettings.fileLength == 8, !message.isEmpty());
}

/// What does not fit into the memory is read image by image.
void TRawImportTest::seriesOnDisk()
{
    PhysicalMemorySize = 8;
    const TRef<TImage> image = OpenSeries(2, 4);
    // The cast relies on a series of several images giving a member of a stack; a null image stops
    // the test before it.
    QVERIFY(image && static_cast<TStackImage &>(*image).stack->fileBacked);
    QCOMPARE(AllValues(*image), (TFloats{3, 4, 5, 6, 7, 8}));
}

void TRawImportTest::ebnHeaders_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<QString>("message"); // none: opens
    // The pixels end at 16 + 4 = 20, just the length of the file. With 4 bytes of data instead of
    // 6, as in a later row, the file ends at 18 and the same offset leads past it.
    QTest::newRow("data behind a gap") << EBNFile(2, 1, 16, 6) << QString();
    QTest::newRow("short file") << EBNFile(1000, 1000, 14, 100) << "does not contain sufficient data";
    QTest::newRow("offset behind the end") << EBNFile(2, 1, 100, 4) << "past the end of the file";
    QTest::newRow("data beyond the end") << EBNFile(2, 1, 16, 4) << "read past the end";
    // The product of the sides is 2^60, whose low 32 bits are all 0, so a check in 32 bits would
    // find the file large enough.
    QTest::newRow("size that overflows") << EBNFile(1 << 30, 1 << 30, 14, 4) << "sufficient data";
}

void TRawImportTest::ebnHeaders()
{
    QFETCH(QByteArray, bytes);
    QFETCH(QString, message);
    const TRef<TImage> image = OpenEBNImage(Write(bytes));
    QCOMPARE(bool(image), message.isEmpty());
    QCOMPARE(Recorded().messages.join(' ').contains(message), true);
    if (image)
        QCOMPARE(Values(image->array), (TFloats{0x302, 0x504}));

    // Pixels follow the header, though it says 10.
    const TRef<TImage> older = OpenEBNImage(Write(EBNFile(2, 1, 10, 4)));
    // Bytes 10 to 13 are the offset field itself; read from there, the pixels would be 10 and 0.
    QCOMPARE(Values(older->array), (TFloats{0x100, 0x302}));
}

namespace {

/// The dialog for a file of some length, and a hand to type into it.
struct TDialogUser {
    TRawImportSettings settings;
    // Works on the settings above through a pointer. They are declared first so that they outlive
    // it, and a TDialogUser must stay where it was built.
    std::unique_ptr<TImportRawImageDialog> dialog;

    TDialogUser(qint64 fileLength, int dataType)
    {
        settings.fileLength = fileLength;
        settings.dataType = dataType;
        // Without a size to start from, the dialog estimates one from the length.
        settings.width = settings.height = 0;
        dialog = std::make_unique<TImportRawImageDialog>(&settings);
    }
    template<typename TWidget>
    TWidget *Find(const char *name)
    {
        return dialog->findChild<TWidget *>(name);
    }
    void Type(const char *name, const QString &text)
    {
        // The selection makes the keys replace the old text. Real key presses count as typing,
        // which setText does not, and the dialog treats typed sides differently from estimated
        // ones.
        Find<QLineEdit>(name)->selectAll();
        QTest::keyClicks(Find<QLineEdit>(name), text);
    }
    QString Size()
    {
        return Find<QLineEdit>("imageWidth")->text() + " x " + Find<QLineEdit>("imageHeight")->text();
    }
};

} // namespace

void TRawImportTest::sizeEstimates()
{
    TDialogUser user(2'097'152, kUInt16);
    QCOMPARE(user.Size(), QString("1024 x 1024"));
    // The entries of the list follow the numbers of the types, which start at 1. At 4 bytes there
    // are 524288 pixels, whose root is 724.08.
    user.Find<QComboBox>("dataType")->setCurrentIndex(kFloat32 - 1);
    QCOMPARE(user.Size(), QString("724 x 724"));
    QCOMPARE(TDialogUser(0, kUInt8).Size(), QString("1024 x 1024"));
    // The width is the root rounded down, the height what then fits: √1000 gives 31, and 1000 / 31
    // gives 32.
    QCOMPARE(TDialogUser(1000, kUInt8).Size(), QString("31 x 32"));
    QCOMPARE(TDialogUser(qint64(8) << 30, kUInt8).Size(), QString("92681 x 92682"));

    // The other side follows; what was typed stays.
    TDialogUser typist(100, kUInt8);
    typist.Type("imageWidth", "30");
    QCOMPARE(typist.Size(), QString("30 x 3"));
    // A side of 0 leaves the other one alone, as there is nothing to divide by.
    typist.Type("imageHeight", "0");
    QCOMPARE(typist.Size(), QString("30 x 0"));
    typist.Type("imageHeight", "4");
    typist.Type("byteOffset", "20");
    // The height was typed last, so the width gives way: (100 − 20) / 4 = 20, and half of it at 2
    // bytes per pixel.
    QCOMPARE(typist.Size(), QString("20 x 4"));
    typist.Find<QComboBox>("dataType")->setCurrentIndex(kUInt16 - 1);
    QCOMPARE(typist.Size(), QString("10 x 4"));
}

void TRawImportTest::severalImages()
{
    TDialogUser user(8'388'608, kUInt16);
    QCOMPARE(user.Size(), QString("2048 x 2048"));
    auto *const several = user.Find<QGroupBox>("multiImageFile");
    QTest::keyClick(several, Qt::Key_Space);
    user.Type("imageDepth", "4");
    QCOMPARE(user.Size(), QString("1024 x 1024"));
    QTest::keyClick(several, Qt::Key_Space);
    QCOMPARE(user.Size(), QString("2048 x 2048"));
    QTest::keyClick(several, Qt::Key_Space);
    user.Type("imageDepth", "4");
    user.Type("imageWidth", "512");
    // With both sides known the depth follows: 4194304 pixels / (512 × 1024) = 8.
    QCOMPARE(user.Find<QLineEdit>("imageDepth")->text(), QString("8"));
    user.Type("readFrom", "2");
    QVERIFY(!user.Find<QCheckBox>("readAll")->isChecked());
    user.dialog->accept();
    QCOMPARE(user.settings.imageCount, 8);
    QCOMPARE(user.settings.firstImage, 2);
    QCOMPARE(user.settings.lastImage, 8);

    QTest::keyClick(several, Qt::Key_Space);
    // As a single image the file has 4194304 / 512 = 8192 rows, and the range of images shrinks to
    // the first.
    QCOMPARE(user.Size(), QString("512 x 8192"));
    user.dialog->accept();
    QCOMPARE(user.settings.lastImage, 1);
}

TAVRO_TEST(TRawImportTest)
#include "rawimporttest.moc"
