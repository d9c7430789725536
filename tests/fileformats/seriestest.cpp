/*
 * Checks how the number in a file name becomes a series, and how separate files, one file of many
 * images and a stack in memory are counted, named and read. TakeSeriesName() fills a
 * TReconstructionSetup from a path, and the tests pass this set-up on to the other functions. What
 * the program reports lands in Recorded(), which a test has to clear before it counts messages or
 * compares the log.
 */
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

class TSeriesTest : public QObject {
    Q_OBJECT
private slots:
    void names_data();
    void names();
    void filesAndStacks();
    void missingImages();

private:
    /// Images of 2 × 1 pixels, raw floats; the first pixel is the number.
    void WriteFile(const QString &name, std::initializer_list<float> values)
    {
        QFile file(mFolder.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(reinterpret_cast<const char *>(values.begin()), qint64(values.size() * sizeof(float)));
    }
    TReconstructionSetup SetupOf(const QString &name)
    {
        TReconstructionSetup setup;
        TakeSeriesName(mFolder.filePath(name), setup);
        setup.imageWidth = 2;
        setup.imageHeight = 1;
        return setup;
    }
    // Shared by all tests of the class, so files of one are still there in the next.
    // missingImages() relies on there being no img_3.raw.
    QTemporaryDir mFolder;
};

void TSeriesTest::names_data()
{
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("typed"); // null: nothing
    QTest::addColumn<QString>("base");
    QTest::addColumn<QString>("next"); // three numbers on
    const QString none;
    const auto row = [](const char *file, const QString &typed, const char *base, const char *next) {
        QTest::newRow(qPrintable(file + ('/' + typed))) << file << typed << base << next;
    };
    row("img_0001.tif", none, "img_", "img_0004.tif");
    row("img_099.tif", none, "img_", "img_102.tif");
    row("img_07.tif", none, "img_", "img_10.tif");
    // The count of digits is a least width: 7 + 3 needs a second digit and gets it.
    row("img_7.dm3", none, "img_", "img_10.dm3");
    row("012.tif", none, "", "015.tif");
    // Of several runs of digits the last is the number; letters behind it, as in scan12a, stay in
    // the name.
    row("run2_5nm_008.dat", none, "run2_5nm_", "run2_5nm_011.dat");
    row("scan12a.dat", none, "scan", "scan15a.dat");
    // Only the last nine digits are the number, which fits 32 bits: 115093000 + 3 = 115093003. The
    // others go to the base.
    row("t20240115093000.tif", none, "t20240", "t20240115093003.tif");
    row("m\u00e4rz 3.tif", none, "m\u00e4rz ", "m\u00e4rz 6.tif");
    // What the user types is taken literally; that such a file isn't there is another matter.
    row("img_01_30s.tif", "img_", "img_", "img_04_30s.tif");
    // What lies between the typed text and the number is dropped, so the underscore is missing
    // from the next name.
    row("img_01.tif", "img", "img", "img04.tif");
    // A null name makes names() expect failure and one message. In the next row no digits are left
    // behind the typed text.
    row("img.dm3", none, "img", nullptr);
    row("img_7.mrc", "img_7", "img_7", nullptr);
}

void TSeriesTest::names()
{
    QFETCH(QString, file);
    QFETCH(QString, typed);
    QFETCH(QString, base);
    QFETCH(QString, next);
    Recorded().Clear();
    TReconstructionSetup setup;
    setup.increment = 3;
    const bool found = TakeSeriesName("/some folder/" + file, setup,
                                      typed.isNull() ? std::nullopt : std::optional(typed));
    QCOMPARE(found, !next.isNull());
    QCOMPARE(Recorded().messages.size(), found ? 0 : 1);
    QCOMPARE(setup.baseName, base);
    QCOMPARE(setup.seriesDirectory, QString("/some folder"));
    if (found)
        QCOMPARE(SeriesImageName(setup, 1), next);
}

/// The same images as files and as one file: image k is the k-th that takes part.
void TSeriesTest::filesAndStacks()
{
    for (int i = 0; i < 7; ++i)
        WriteFile(QString("img_%1.raw").arg(i + 8, 4, 10, QChar('0')), {float(i), -1});
    TReconstructionSetup files = SetupOf("img_0009.raw");
    files.numImages = 3;
    files.increment = 2;

    WriteFile("all.raw", {0, -1, 1, -1, 2, -1, 3, -1, 4, -1, 5, -1, 6, -1});
    TReconstructionSetup stack = files;
    stack.multiImage = true;
    stack.seriesPath = mFolder.filePath("all.raw");
    stack.baseName = "all";
    stack.numImages = 7;
    // Numbers in a stack count from 0: with the increment of 2, the images 1, 3 and 5 take part,
    // with the same pixels as img_0009, img_0011 and img_0013. Names count from 1, hence #6 for
    // the last.
    stack.firstNumber = 1;
    stack.lastNumber = 6;

    for (const TReconstructionSetup *const setup : {&files, &stack}) {
        QCOMPARE(CountSeriesImages(*setup), 3);
        for (int k = 0; k < 3; ++k) {
            const TRef<TImage> image = ReadSeriesImage(*setup, k);
            QVERIFY(image);
            QCOMPARE(image->PixelValue(0, 0), float(1 + 2 * k));
            QCOMPARE(image->name, SeriesImageName(*setup, k));
        }
    }
    QCOMPARE(SeriesImageName(files, 2), QString("img_0013.raw"));
    QCOMPARE(SeriesImageName(stack, 2), QString("all.raw #6"));
    QCOMPARE(SeriesFileName(files, "img_aligned_", 2, ".tif"), QString("img_aligned_0013.tif"));

    // The log of a job tells which they are.
    Recorded().Clear();
    QCOMPARE(ReadWholeSeries(files, {"Image %1"}).size(), size_t(3));
    QVERIFY(Recorded().log.endsWith("Image 3\nAllocating Image 3: img_0013.raw\n"));
    QCOMPARE(ReadWholeSeries(stack, {"Image %1"}).size(), size_t(3));
    QVERIFY(Recorded().log.endsWith("Image 3 from Stack Image Number 6\n"));

    // A stack in memory counts, whatever the set-up thinks that it holds.
    stack.seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 5; ++i) {
        const float pixels[] = {float(10 * i), 0};
        stack.seriesStack->AddImage(new TStackImage(stack.seriesStack.Get(), 2, 1, pixels));
    }
    // Of five images 1 and 3 take part, as 5 would be past the end; image 3 holds 10 × 3.
    QCOMPARE(CountSeriesImages(stack), 2);
    QCOMPARE(ReadSeriesImage(stack, 1)->PixelValue(0, 0), 30.f);
}

void TSeriesTest::missingImages()
{
    WriteFile("img_1.raw", {1, 2});
    WriteFile("img_2.raw", {1});
    const TReconstructionSetup setup = SetupOf("img_1.raw");
    // k counts from 0, so 1 is img_2.raw with 4 of its 8 bytes, and 2 is img_3.raw.
    for (const int k : {1, 2}) { // too short, not there
        Recorded().Clear();
        QVERIFY(!ReadSeriesImage(setup, k));
        QCOMPARE(Recorded().messages.size(), 1);
    }
    TReconstructionSetup stack = setup;
    stack.multiImage = true;
    stack.seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    Recorded().Clear();
    QVERIFY(!ReadSeriesImage(stack, 0));
    QCOMPARE(Recorded().messages.size(), 1);
    QCOMPARE(CountSeriesImages(stack), 0);
}

TAVRO_TEST(TSeriesTest)
#include "seriestest.moc"
