/*
 * Saves images, stacks, volumes, texts and setups under names that contain dots and checks which
 * files appear and whether they open again. Every row gets a new, empty folder from init(), which
 * is also made the open directory, so that the bare names in scripts lead there. Files are written
 * in two ways, by a call in a script or by a command of a window, whose dialog takes its path from
 * Recorded().paths. Counting the files at the end reveals any that were overwritten or written in
 * addition.
 */
#include "core/filenames.h"
#include "core/openers.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "frame/textwindow.h"
#include "frame/windowlist.h"
#include "reconstruction/series.h"
#include "script/interpreter.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QDir>
#include <QPlainTextEdit>
#include <QSettings>
#include <QTemporaryDir>

/// A dot may belong to a name. What is written under such names opens again under them, and
/// replaces nothing unasked.
class TFileNamesTest : public QObject {
    Q_OBJECT

private slots:
    void init();
    void cleanup() { CloseAll(); }
    void suffixes_data();
    void suffixes();
    void documents_data();
    void documents();
    void offeredFiles();
    void refusedNames();
    void textsAndSetups();

private:
    // Plain files only, sorted by name.
    QStringList Files() const { return QDir(mFolder->path()).entryList(QDir::Files); }

    // A new folder in init() deletes the one before, with what it holds.
    std::unique_ptr<QTemporaryDir> mFolder;
};

void TFileNamesTest::init()
{
    // The scripts below show a stack, which needs an opener for its window.
    SetWindowOpener(kPicture, OpenImageWindow);
    Recorded().Clear();
    mFolder = std::make_unique<QTemporaryDir>();
    QSettings().setValue("images/opendirectory", mFolder->path());
    // Reads the setting, so it has to follow setValue().
    LoadOpenDirectory();
}

void TFileNamesTest::suffixes_data()
{
    QTest::addColumn<QString>("asMRC");
    QTest::addColumn<QString>("bare");
    const auto row = [](const char *path, const char *asMRC, const char *bare) {
        // The path is also the tag of the row, from which suffixes() takes it back.
        QTest::newRow(path) << asMRC << bare;
    };
    row("/d/s.MRC", "/d/s.MRC", "/d/s");
    // Suffixes of MRC files stay, in whatever case; other known ones are replaced.
    row("/d/s.mrcs", "/d/s.mrcs", "/d/s");
    row("/d/s.tiff", "/d/s.mrc", "/d/s");
    row("/d/s.png", "/d/s.mrc", "/d/s");
    row("/d/s.", "/d/s.mrc", "/d/s");
    // The dot of a folder doesn't count, nor does one in front of something that is no suffix, as
    // 5nm or series1 in the next rows.
    row("/d.tif/s", "/d.tif/s.mrc", "/d.tif/s");
    row("/d/s_0.5nm", "/d/s_0.5nm.mrc", "/d/s_0.5nm");
    row("/d/s.series1", "/d/s.series1.mrc", "/d/s.series1");
}

void TFileNamesTest::suffixes()
{
    QTEST(WithSuffix(QTest::currentDataTag(), "mrc"), "asMRC");
    QTEST(WithoutSuffix(QTest::currentDataTag()), "bare");
}

void TFileNamesTest::documents_data()
{
    QTest::addColumn<QString>("call");
    QTest::addColumn<QString>("command"); // of the window of the stack, which asks for a file
    QTest::addColumn<QString>("ending");  // of the first file
    const auto row = [](const char *call, const char *command, const char *ending) {
        // One of call and command is empty in each row, so both together name it.
        QTest::newRow(qPrintable(QString(call) + command)) << call << command << ending;
    };
    row("saveimage(a, \"NAME.tif\")", "", ".tif");
    row("saveimage(a, \"NAME.gtiff\")", "", ".gtiff");
    // With no suffix in the name the number decides: 5 gives .tif and 7 .mrc, while .map above 7
    // stays as it is.
    row("a.save(\"NAME\", 5)", "", ".tif");
    row("saveimage(a, \"NAME.csv\", 1)", "", ".csv"); // which other programs open
    row("saveimage(a, \"NAME.tsv\")", "", ".tsv");
    row("a.save(\"NAME.map\", 7)", "", ".map");
    row("a.save(\"NAME\", 7)", "", ".mrc");
    row("s.save(\"NAME\")", "", ".mrc");
    row("saveimage(s, \"NAME\")", "", ".mrc");
    row("v.save(\"NAME\")", "", ".mrc");
    // A series writes one file per image, numbered from _001, as .raw unless the name has a
    // suffix.
    row("s.saveasimageseries(\"NAME\")", "", "_001.raw");
    row("s.saveasimageseries(\"NAME.dat\")", "", "_001.dat");
    row("s.saveasimageseries(\"NAME.tif\")", "", "_001.tif");
    row("s.saveasmovie(\"NAME\")", "", ".mpg");
    row("", "doCommandSaveAs", ".mrc");
    row("", "doSaveStackAsMRCFile", ".mrc");
    row("", "doSaveStackAsRawFile", "_001.raw");
    row("", "doSaveStackAsTIFFFile", "_001.tif");
    row("", "doSaveStackAsMpegMovie", ".mpg");
}

void TFileNamesTest::documents()
{
    QFETCH(QString, call);
    QFETCH(QString, command);
    QFETCH(QString, ending);
    const QString script = R"(image a(16, 16); a = irow*0.5 - 3
                              imagestack s; s.addimage(a); s.addimage(a)
                              image3d v(4, 4, 2)
                              s.show()
                              )";
    QStringList written;
    // The names differ only behind the dot. If they were cut there, both would become focus_0 and
    // the second would replace the first.
    for (const QString name : {"focus_0.5nm", "focus_0.7nm"}) {
        // replace() changes the text it is called on, hence the copy of call.
        QVERIFY(RunScript(script + QString(call).replace("NAME", name)));
        // The window that s.show() has just opened.
        auto *const window = dynamic_cast<TImageWindow *>(WindowList.last());
        // The dialog returns the name without a suffix, which the command has to add.
        Recorded().paths = QStringList{mFolder->filePath(name)};
        if (!command.isEmpty())
            QVERIFY(window->RunCommand(command.toLatin1()));
        window->FinishVideoRecorder();
        const QString path = mFolder->filePath(name + ending);
        QVERIFY2(QFile::exists(path), qPrintable(Files().join(' ')));
        written << path;

        // Files of numbers ask for their size, MRC files what they shall be.
        if (ending == ".mrc")
            QCOMPARE(WithoutSuffix(TImageStack(path).title), name);
        else if (KindOf(ending) == "tif")
            QCOMPARE(OpenImageFile(path)->name, name + WithoutSuffix(ending));
        if (ending == ".mrc" && !command.isEmpty())
            QCOMPARE(FindImageByTitle(name), window->ShownImage());
        // Row 1 holds 1*0.5 - 3 = -2.5, a value that whole, unsigned grey levels could not keep.
        if (call.startsWith("saveimage") && KindOf(ending) == "tif") // which keeps the values
            QCOMPARE(OpenImageFile(path)->PixelValue(0, 1), -2.5f);
    }
    // The stack has two images, so a series leaves 2 files for each name and 4 in all; everything
    // else leaves 2.
    const int each = ending.startsWith('_') ? 2 : 1;
    QCOMPARE(Files().size(), 2 * each);
    QCOMPARE(Recorded().messages, QStringList());

    // The name that was chosen is not that of the file, so the dialog has not asked.
    if (command.isEmpty())
        return;
    Recorded().questions.clear();
    // The answer is no, and the question has to name the first file. Without a question value(0)
    // is an empty text, and the check fails.
    Recorded().answers = {false};
    Recorded().paths = QStringList{mFolder->filePath("focus_0.5nm")};
    WindowList.last()->RunCommand(command.toLatin1());
    QVERIFY(Recorded().questions.value(0).contains(written[0]));
}

void TFileNamesTest::offeredFiles()
{
    // The blank behind a pattern makes sure that it isn't just the beginning of a longer one.
    for (const char *const pattern : {"*.tiff ", "*.rec ", "*.ser ", "*.h5"})
        QVERIFY(ImageFilter(kForUser).contains(pattern));
    QVERIFY(!ImageFilter(kForSeries).contains("h5") && !ImageFilter(kForNewStack).contains("ser"));
    // A pattern of the caller's comes last, inside the brackets.
    QVERIFY(ImageFilter(kForSeries, "*.mal").endsWith(" *.mal)"));
}

/// No image can be in such a file, unless the script says what to write.
void TFileNamesTest::refusedNames()
{
    for (const QString suffix : {"png", "jpg", "jpeg", "gif", "bmp", "pdf", "dm3", "h5"}) {
        // Caught errors leave lines in the log too, so the test looks for the word, not for an
        // empty log.
        const QString script = R"(image a(4, 4); imagestack s; s.addimage(a)
                                  try { saveimage(a, "a.SUFFIX"); print("written") } catch {}
                                  try { s.saveasimageseries("a.SUFFIX"); print("written") } catch {})";
        QVERIFY(RunScript(QString(script).replace("SUFFIX", suffix)));
        QVERIFY(!Recorded().log.contains("written"));
        // Not even an empty file may remain.
        QCOMPARE(Files(), QStringList());
    }
}

void TFileNamesTest::textsAndSetups()
{
    for (const QString name : {"focus_0.5nm", "focus_0.7nm"}) {
        auto *const text = new TTextWindow;
        text->editor->setPlainText(name);
        Recorded().paths = QStringList{mFolder->filePath(name)};
        QVERIFY(text->fileSaveAs());
        QFile file(mFolder->filePath(name + ".txt"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), name.toUtf8());

        // What comes of a series is named after it.
        TReconstructionSetup setup, read;
        // The setup names a series whose file has a dot in its name; the log is saved as text and
        // read back as a setup.
        setup.multiImage = true;
        setup.seriesDirectory = mFolder->path();
        setup.seriesPath = mFolder->filePath(name + ".mrc");
        ShowReconstructionLog(name + "_Reconstruction.txt", setup, {});
        auto *const log = dynamic_cast<TTextWindow *>(WindowList.last());
        // Given without .txt, so the saving has to add it behind the dot of 0.5nm.
        Recorded().paths = QStringList{mFolder->filePath(name + "_Reconstruction")};
        QVERIFY(log->fileSaveAs());
        QVERIFY(ReadSetupFile(mFolder->filePath(name + "_Reconstruction.txt"), read));
        // The base name is that of the series file without .mrc, with its own dot kept.
        QCOMPARE(read.baseName, name);
        QCOMPARE(read.seriesExtension, QString(".mrc"));
    }
    // A text and a log for each of the two names.
    QCOMPARE(Files().size(), 4);
}

TAVRO_TEST(TFileNamesTest)
#include "filenamestest.moc"
