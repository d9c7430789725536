/*
 * Checks that the text of a reconstruction and the lists of image series are read back as they
 * were meant, and that damaged ones are refused with one message and no change. The text is taken
 * from the log window that the program shows, written to a file, often altered by a replacement
 * first, and read by ReadSetupFile(). Such replacements rest on the exact wording and spacing of
 * that text. Lists go the same way through ReadSeriesFileList(), next to a tiny raw file that they
 * describe. Before each test the recorded messages are cleared, and after it the windows are
 * deleted.
 */
#include "core/programstate.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/rawimport.h"
#include "fileformats/series.h"
#include "frame/screen.h"
#include "frame/textwindow.h"
#include "reconstruction/series.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QPlainTextEdit>
#include <QTemporaryDir>

class TSeriesTextsTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void cleanup();
    void roundTrips_data();
    void roundTrips();
    void editedTexts();
    void olderTexts();
    void damagedTexts();
    void lists();
    void damagedLists_data();
    void damagedLists();

private:
    // Replaces a file of the same name and returns its full path. The file is closed, and so
    // written out, when the function returns. mFolder ends with a slash, so the name can follow
    // directly.
    QString Write(const QString &name, const QByteArray &text)
    {
        QFile file(mFolder + name);
        file.open(QIODevice::WriteOnly);
        file.write(text);
        return file.fileName();
    }
    /// Of the window that the program shows.
    QByteArray TextOf(const TReconstructionSetup &setup, const std::vector<DPoint> &shifts = {})
    {
        ShowReconstructionLog("test_Reconstruction.txt", setup, shifts);
        // A new window goes to the end of the list, so this has to come right after the text is
        // shown. The window stays there for tests that go on with it.
        auto *const window = dynamic_cast<TTextWindow *>(WindowList.last());
        return window->editor->toPlainText().toUtf8();
    }

    QTemporaryDir mTemporary;
    QString mFolder;
};

namespace {

/// Three images out of a longer series, every value other than at first.
TReconstructionSetup Setup(const QString &folder, bool isStack)
{
    TReconstructionSetup setup;
    setup.seriesDirectory = folder;
    setup.multiImage = isStack;
    setup.increment = 3;
    if (isStack) {
        setup.seriesPath = folder + "/all images.mrc";
        setup.numImages = 12;
        setup.firstNumber = 4;
        // From 4 in steps of 3 the images are 4, 7 and 10, three out of twelve. The end at 11
        // isn't hit, so counting must round down.
        setup.lastNumber = 11;
    } else {
        TakeSeriesName(folder + "/img_0001.tif", setup);
    }
    setup.AllocateImageTables(isStack ? 12 : 3);
    // The tables differ from entry to entry, so that a mix-up of images or columns shows.
    setup.foundFocusTable[1] = -1234.5f;
    setup.startingFocusTable[2] = 77;
    setup.focusLockedTable[1] = true;
    setup.fileFormat = isStack ? 5 : 1;
    setup.dataOffset = 99;
    setup.byteSwap = setup.useCustomFocii = setup.nonLinearImaging = setup.wienerFilter = true;
    setup.searchForOptimumFocii = false;
    setup.alignmentRect = {0.1, 0.2, 0.7, 0.9};
    setup.normalizationRect = {0.25, 0, 0.5, 1};
    setup.sampling = 0.1234f;
    // The voltage goes through its setter, and roundTrips() compares the wavelength that belongs
    // to it.
    setup.microscope.SetHighVoltage(200);
    setup.microscope.cs = -0.015f;
    setup.microscope.astigmatism3 = 500;
    setup.microscope.astigmatism3Angle = -40;
    setup.fadeWidth = 7;
    return setup;
}

} // namespace

void TSeriesTextsTest::init()
{
    Recorded().Clear();
    // The folder has a space and a letter beyond ASCII, so names that are cut at spaces or read in
    // a wrong encoding lead to no file.
    mFolder = mTemporary.path() + "/M\u00e4rz 3/";
    QDir().mkpath(mFolder);
}

void TSeriesTextsTest::cleanup()
{
    // The loop ends because a window takes itself off the list when it is deleted. Going from the
    // last one avoids stepping through a list that shrinks.
    while (!WindowList.isEmpty())
        delete WindowList.last();
}

void TSeriesTextsTest::roundTrips_data()
{
    QTest::addColumn<bool>("isStack");
    QTest::newRow("numbered files") << false;
    QTest::newRow("stack") << true;
}

void TSeriesTextsTest::roundTrips()
{
    QFETCH(bool, isStack);
    // The set-up names its folder without the slash at the end that mFolder has.
    const TReconstructionSetup setup = Setup(mFolder.chopped(1), isStack);
    const std::vector<DPoint> shifts = {{0, 0}, {1.25, -3.5}, {100, 2}};
    const QByteArray text = TextOf(setup, shifts);
    TReconstructionSetup read;
    QVERIFY(ReadSetupFile(Write("setup.txt", text), read));
    QCOMPARE(Recorded().messages, QStringList());

    QCOMPARE(CountSeriesImages(read), 3);
    QCOMPARE(read.imagesToUse, 3);
    QCOMPARE(read.increment, 3);
    QCOMPARE(read.firstNumber, isStack ? 4 : 1);
    for (int i = 0; i < 3; ++i) {
        // A file name for each image exists with numbered files alone; a stack has one file for
        // all of them.
        if (!isStack)
            QCOMPARE(SeriesImageName(read, i), SeriesImageName(setup, i));
        QCOMPARE(read.startingFocusTable[size_t(i)], setup.startingFocusTable[size_t(i)]);
        QCOMPARE(read.foundFocusTable[size_t(i)], setup.foundFocusTable[size_t(i)]);
        QCOMPARE(read.focusLockedTable[size_t(i)], setup.focusLockedTable[size_t(i)]);
        QCOMPARE(read.imageShiftTable[size_t(i)], shifts[size_t(i)]);
    }
    QCOMPARE(read.seriesPath, setup.seriesPath);
    QCOMPARE(read.microscope.wavelength, setup.microscope.wavelength);
    // What is read gives the same text: all values are there.
    QCOMPARE(TextOf(read, read.imageShiftTable), text);
}

/// Save writes what the window shows, and asks before it replaces a file of another run.
void TSeriesTextsTest::editedTexts()
{
    const TReconstructionSetup setup = Setup(mFolder.chopped(1), false);
    const QByteArray text = TextOf(setup);
    auto *const window = dynamic_cast<TTextWindow *>(WindowList.last());
    QCOMPARE(window->windowTitle(), QString("test_Reconstruction.txt"));
    QVERIFY(AvailableScreenGeometry().contains(window->geometry()));
    QVERIFY(window->IsModified());
    // The sampling is changed in the editor and not in the set-up, so reading 0.5 back proves that
    // the shown text was saved.
    window->editor->setPlainText(window->editor->toPlainText().replace("0.1234", "0.5000"));
    QVERIFY(window->fileSave());
    QVERIFY(!window->IsModified());
    TReconstructionSetup read;
    QVERIFY(ReadSetupFile(mFolder + "test_Reconstruction.txt", read));
    QCOMPARE(read.sampling, 0.5f);
    // The file is now this window's own, so saving it again needs no question.
    QVERIFY(window->fileSave());
    QVERIFY(Recorded().questions.isEmpty());

    // A second window with the same title belongs to another run. Its Save must ask, and with the
    // answer no it has to report that nothing was saved.
    TextOf(setup);
    Recorded().answers << false;
    QVERIFY(!dynamic_cast<TTextWindow *>(WindowList.last())->fileSave());
    QCOMPARE(Recorded().questions.size(), 1);
}

/// Without the last lines, in Latin-1, with a name that has no quotes.
void TSeriesTextsTest::olderTexts()
{
    const TReconstructionSetup setup = Setup(mFolder.chopped(1), false);
    QString text = TextOf(setup);
    // What stood from this line on is missing, so the reader has to do without it: the rectangle
    // set beforehand stays, while the fade width becomes 16 and not the 7 of the set-up.
    text.truncate(text.indexOf("Reconstruction Rectangle"));
    text.replace("\"img_0001.tif\"", "img_0001.tif").replace('\n', "\r\n");
    TReconstructionSetup read;
    read.reconstructionRect = {0, 0, 0.5, 0.5};
    // In Latin-1 the umlaut of the folder is a single byte that is no valid UTF-8. The path comes
    // out right if the reader notices this.
    QVERIFY(ReadSetupFile(Write("old.txt", text.toLatin1()), read));
    QCOMPARE(read.seriesPath, setup.seriesPath);
    QCOMPARE(read.foundFocusTable, setup.foundFocusTable);
    QCOMPARE(read.reconstructionRect.right, 0.5);
    QVERIFY(!read.fadeToMean);
    QCOMPARE(read.fadeWidth, 16);
    // They tell no format of files with several images.
    text = TextOf(Setup(mFolder.chopped(1), true));
    QVERIFY(ReadSetupFile(Write("old.txt", text.replace("Type:\t\t5", "Type:\t\t0").toUtf8()), read));
    QCOMPARE(read.fileFormat, int(kFromMRC));
}

/// Each changes nothing and has one message.
void TSeriesTextsTest::damagedTexts()
{
    const QByteArray text = TextOf(Setup(mFolder.chopped(1), true));
    // Gives an empty text if the pattern wasn't found. The loop below rejects that, so a changed
    // layout of the text can't turn a case into one that tests nothing.
    const auto replaced = [&text](const char *before, const char *after) {
        QByteArray changed = text;
        changed.replace(before, after);
        return changed == text ? QByteArray() : changed;
    };
    // The cases are no text at all, a text cut short, a label without its colon, values that can't
    // be, and counts that don't fit each other. 2147483647 is the largest int, so adding to it
    // without care would overflow.
    const QList<QByteArray> damaged = {
        "\n",
        text.left(text.indexOf("Post-processing")),
        replaced("Sampling [Angstrom]:", "Sampling"),
        replaced("0.1234", "0"),
        replaced("[kV]:\t200", "[kV]:\t-200"),
        replaced("12  3  5  3", "12  40000  5  3"),
        replaced("12  3  5  3", "2  3  5  3"),
        replaced("12  3  5  3", "12  3  5  0"),
        replaced("12  3  5  3", "12  3  5  2147483647"),
        replaced("12  3  5  3", "12  3  11  3"),
        replaced("12  3  5  3", "12  3  2147483647  3"),
        replaced("12  3  5  3", "-1  3  5  3"),
        replaced("Files to use:\t\t1", "Files to use:\t\t40000"),
    };
    for (const QByteArray &bytes : damaged) {
        QVERIFY(!bytes.isEmpty());
        Recorded().Clear();
        TReconstructionSetup read;
        // The 5 is there to be kept: a reader that fills the set-up before it has checked
        // everything would replace it.
        read.dataOffset = 5;
        QVERIFY(!ReadSetupFile(Write("damaged.txt", bytes), read));
        QCOMPARE(Recorded().messages.size(), 1);
        QCOMPARE(read.dataOffset, 5);
        QVERIFY(read.foundFocusTable.empty());
    }
    Recorded().Clear();
    TReconstructionSetup read;
    QVERIFY(!ReadSetupFile(mFolder + "missing.txt", read));
    QCOMPARE(Recorded().messages.size(), 1);
    // Regions are made usable, and values that are none leave those of before.
    read.alignmentRect = {0.1, 0.1, 0.6, 0.6};
    // The text has the numbers of each pair the other way round than the braces in the code. So -5
    // becomes 0 and 7 becomes 1, while "abc" and "nan" leave the earlier 0.1 and 0.6, which makes
    // (0, 0.1, 0.6, 1).
    QByteArray odd = replaced("0.20\t0.10\t0.90\t0.70", "abc\t-5\t7\tnan");
    odd.replace("Normalization Rectangle (left,top,right,bottom):\t\t0.0000\t0.2500\t1.0000\t0.5000",
                "Normalization Rectangle:0.5 0.5 0.5 0.9");
    QVERIFY(ReadSetupFile(Write("odd.txt", odd), read));
    QCOMPARE(read.alignmentRect, DRect(0, 0.1, 0.6, 1));
    // Two of the opposite edges are both 0.5, so the region has no extent and the default one
    // takes its place.
    QCOMPARE(read.normalizationRect, DRect());
}

namespace {

// The position of a line tells its meaning, so a line with no value still has to be there. Numbers
// may have blanks, a unit or a word around them, which the reader must skip.
const QByteArray kList = "crystal\n00\n-\n4,2,1\n   0.02  nm\n\n\n-\n-\n0.05\n-\n200\n1.2\n0.3\n4\n15 aperture\n-\n"
                         "6\n-200\n10\n3\n-\n-\n-\n-\n-\n-\nON\n";

} // namespace

void TSeriesTextsTest::lists()
{
    // The length is given because the text contains zero bytes. After four bytes of header come
    // the values 1 to 4, two bytes each with the high one first, as an image of 2 x 2 pixels.
    Write("crystal_003.dat", QByteArray("head\0\1\0\2\0\3\0\4", 12));
    TReconstructionSetup setup;
    // The list doesn't replace this step, so the image after crystal_003.dat is crystal_005.dat.
    setup.increment = 2;
    setup.imagesAreSimulated = true;
    const TRef<TImage> image = ReadSeriesFileList(Write("crystal.mal", kList), setup);
    QVERIFY(image);
    QCOMPARE(image->PixelValue(1, 1), 4.f);
    // Lengths in the list are in nm and in the set-up in Angstrom: 0.02 becomes 0.2.
    QCOMPARE(setup.sampling, 0.2f);
    QCOMPARE(setup.microscope.vibrationY, 0.5f);
    QCOMPARE(setup.microscope.aperture, 1.5f);
    QCOMPARE(setup.microscope.startFocus, -1800.f); // 3 is the first file, and the list tells the focus of 1
    // File 1 has -2000 Angstrom and each number adds 100. File 3 thus has -1800, and the third
    // image, file 7, has -2000 + 6 * 100 = -1400.
    QCOMPARE(setup.foundFocusTable[2], -1400.f);
    QCOMPARE(SeriesImageName(setup, 1), QString("crystal_005.dat"));
    QCOMPARE(CountSeriesImages(setup), 6);
    QVERIFY(!setup.imagesAreSimulated && setup.alignImages);
    QCOMPARE(RawImportSettings.byteOffset, qint64(4));
    QCOMPARE(ReadSeriesImage(setup, 0)->PixelValue(1, 0), 2.f);
    // No other series has that.
    setup.Reset();
    QCOMPARE(setup.microscope.vibrationY, 0.f);
    QCOMPARE(setup.microscope.aperture, 1.5f);
}

void TSeriesTextsTest::damagedLists_data()
{
    QTest::addColumn<QByteArray>("list");
    // The patterns include the line breaks so that they hit a whole line: "\n200\n" finds the
    // voltage and spares the -200 further down.
    const auto row = [](const char *name, const char *before, const char *after) {
        QTest::newRow(name) << QByteArray(kList).replace(before, after);
    };
    QTest::newRow("cut") << kList.left(kList.indexOf("ON"));
    row("no voltage", "\n200\n", "\n0\n");
    row("no images", "\n6\n", "\n0\n");
    row("too many images", "\n6\n", "\n2000000000\n");
    row("size beyond the file", "4,2,1", "4,3,1");
    // Sizes and offsets near or above the range of an int must be compared with the file length
    // without overflowing.
    row("size beyond everything", "4,2,1", "4,2147483647,1");
    row("offset beyond the file", "4,2,1", "40,2,1");
    row("offset beyond everything", "4,2,1", "4000000000,2,1");
    row("no offset", "4,2,1", "-,2,1");
    row("missing file", "crystal", "glass");
}

void TSeriesTextsTest::damagedLists()
{
    QFETCH(QByteArray, list);
    // The file that the intact list describes is there, so a refusal comes from the damage in the
    // list.
    Write("crystal_003.dat", QByteArray("head\0\1\0\2\0\3\0\4", 12));
    TReconstructionSetup setup;
    QVERIFY(!ReadSeriesFileList(Write("damaged.mal", list), setup));
    QCOMPARE(Recorded().messages.size(), 1);
    QCOMPARE(setup.sampling, 0.2f);
    QCOMPARE(setup.microscope.cs, 0.6f);
    // The list has to be checked before tables are allocated, or a refused one would leave them
    // behind.
    QVERIFY(setup.foundFocusTable.empty());
}

TAVRO_TEST(TSeriesTextsTest)
#include "seriestextstest.moc"
