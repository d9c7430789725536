/*
 * Runs scripts in the interpreter with a recording host in place of the user, and compares log,
 * messages and questions with what is expected. Answers, numbers and paths are laid into the host
 * before a script asks for them, and init() clears it, both before each test and between the parts
 * of one. The tests share a temporary folder, where names without a path are looked up, and files
 * of earlier tests stay there. The open directory and the front window are global to the program,
 * so a test that changes them has to put them back or close its windows.
 */
#include "app/windowopeners.h"
#include "core/filenames.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "frame/windowlist.h"
#include "imagewindow/imagewindow.h"
#include "script/interpreter.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QRegularExpression>
#include <QSettings>
#include <QTemporaryDir>
#include <QTimer>

/// What functions ask the user, and how they fail. What they compute is in tests/scripts.
class TBuiltinsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void questions();
    void progress();
    void notesOutliveTheRun();
    void filesOfTheUser();
    void scriptsStayInTheirFolder();
    void recordsOfImages();
    void filesOfStacksAndVolumes();
    void seriesStay();
    void imagesOfMRCFilesStayImages();
    void openedFilesBringTheirNames();
    void namesBelongToPixels();
    void changedImagesStay();
    void bareNumbersAreTold();
    void openedFilesKeepWhatIsTheirs();
    void noticesHoldNothingUp();
    void failures_data();
    void failures();
    void frontImage();
    void selectionsHavePixels();
    void closingAsks();
    void closedWindowsAreFreed();

private:
    // No test may write none.tif or none.txt here, since failures_data() and
    // noticesHoldNothingUp() expect them to be missing.
    QTemporaryDir mFolder;
};

namespace {

/// The log of a run, or the messages of one that failed.
QString Run(const QString &script)
{
    // Line ends and runs of spaces become one space, so three prints give "1 0 1". Failures that a
    // script catches, and notices, stand in the log among the prints; a run that ends by a failure
    // returns its messages instead, and its prints are lost here.
    return RunScript(script) ? Recorded().log.simplified() : Recorded().messages.join('|');
}

} // namespace

void TBuiltinsTest::initTestCase()
{
    FillWindowOpeners();
    // The setting has to be there before LoadOpenDirectory() reads it into DefaultOpenDirectory.
    QSettings().setValue("images/opendirectory", mFolder.path());
    LoadOpenDirectory();
}

void TBuiltinsTest::init()
{
    Recorded().Clear();
}

void TBuiltinsTest::questions()
{
    TRecordingHost &host = Recorded();
    // Taken in the order of the questions, so yes, no, yes prints 1 0 1.
    host.answers = {true, false, true};
    QCOMPARE(Run(R"(print(okcanceldialog("a"))
                    print(continuecanceldialog("b"))
                    print(twobuttondialog("c", "d", "e")))"),
             QString("1 0 1"));
    QCOMPARE(host.questions, (QStringList{"a", "b", "c"}));

    init();
    // The first call offers 5 and receives 7.5 in x; the second has no separate default and offers
    // x itself. 20261201 is odd and above 2^24 = 16777216, so a float could not hold it: the
    // digits show that the number stays a double up to the print.
    host.numbers = {7.5, 20261201};
    QCOMPARE(Run(R"(number x = 3
                    print(getnumber("x", 5, x) + ", " + x)
                    print(getnumber("x", x) + ", " + x))"),
             QString("1, 7.5000 1, 20261201"));

    init();
    // Only the low 16 bits of the error number are left: 70000 - 65536 = 4464. The question after
    // it must not be asked any more.
    Run(R"(okdialog("text"); errordialog(70000); twobuttondialog("c", "d"))");
    QCOMPARE(host.messages, (QStringList{"text", "Error: 4464"}));
    QCOMPARE(host.questions, QStringList());
}

void TBuiltinsTest::progress()
{
    QVERIFY(RunScript(R"(for (int i = 1; i < 9; i++) openandsetprogresswindow("a", "step", "" + i))"));
    // The script leaves its progress window open, so the end of the run has to remove it. Closing
    // a window that isn't there, as in the next line, is no failure.
    QVERIFY(!ScriptProgress);
    QVERIFY(RunScript("closeprogresswindow()"));
}

void TBuiltinsTest::notesOutliveTheRun()
{
    // x starts at 1 so that the 0 printed first proves that a missing note sets the variable, and
    // doesn't leave it as it was.
    const QString read = R"(number x = 1; getpersistentnumbernote("my/note", x); print(x))";
    QCOMPARE(Run(read), QString("0"));
    QVERIFY(RunScript(R"(setpersistentnumbernote("my/note", 2.5))"));
    // Run() returns the whole log since the last clearing, which would still hold the 0 of the
    // first read.
    init();
    QCOMPARE(Run(read), QString("2.5000"));
}

void TBuiltinsTest::filesOfTheUser()
{
    QTemporaryDir other;
    const QString path = other.filePath("chosen.tif");
    // The chosen file lies outside the open directory, so the scripts need its full path in place
    // of PATH.
    const auto run = [&path](const char *script) { return Run(QString(script).replace("PATH", path)); };
    QCOMPARE(run(R"(image a(8, 6, 3); saveimage(a, "PATH"); print(1))"), QString("1"));
    // Saving under a full path must not move the open directory.
    QCOMPARE(DefaultOpenDirectory, mFolder.path());

    // Members and functions look for a name in the same folder.
    init();
    QVERIFY(QDir(mFolder.path()).mkdir("sub"));
    QCOMPARE(Run(R"(image b(5, 4, 1); b.save("sub/b.tif", 5); print(getwidth(openimage("sub/b.tif"))))"),
             QString("5"));

    // Only the functions that are about the dialog stay in the chosen folder.
    init();
    Recorded().paths = QStringList{path, path};
    // The width 8 is that of the image saved above under the same path. A file chosen in the
    // dialog of openimage() does not move the open directory either.
    QCOMPARE(run("print(getwidth(openimage()))"), QString("8"));
    QCOMPARE(DefaultOpenDirectory, mFolder.path());
    init();
    Recorded().paths = QStringList{path};
    // openwithdialog() does move it, to the folder of the chosen file. Below, setdirectory()
    // without a name takes the folder that the user chooses.
    QCOMPARE(Run("openwithdialog(); print(getdirectory())"), other.path());
    QCOMPARE(DefaultOpenDirectory, other.path());
    Recorded().paths = QStringList{mFolder.path()};
    QVERIFY(RunScript("setdirectory()"));
    QCOMPARE(DefaultOpenDirectory, mFolder.path());
    QVERIFY(RunScript("string old = getdirectory(); setdirectory(\"/\"); setdirectory(old)"));
    QCOMPARE(DefaultOpenDirectory, mFolder.path());
    // A relative name starts from the current directory, and ".." must give back the plain path of
    // the folder, not one that ends in "sub/..".
    QVERIFY(RunScript("setdirectory(\"sub\")"));
    QCOMPARE(DefaultOpenDirectory, mFolder.path() + "/sub");
    QVERIFY(RunScript("setdirectory(\"..\")"));
    QCOMPARE(DefaultOpenDirectory, mFolder.path());

    // A file is replaced unasked only by one of its own format.
    init();
    // The second saveimage(a) has no name and writes to the file of the first, which then holds 5.
    // The image read back from bare numbers has no such right and needs a name. Its last pixel,
    // [7, 5] of 8 by 6, shows that the file was read to its end.
    QVERIFY(run(R"(image a(8, 6); saveimage(a, "PATH"); a = 5; saveimage(a)
                   image b = openimage("PATH"); print(b[0, 0])
                   exportimage(a, "a.bin", 8); b = openimage("a.bin", 8, 6, 8)
                   try { saveimage(b) } catch { print(b[7, 5]) })")
                .contains(QRegularExpression("^5 Caught .* SaveImage needs a name 5$")));

    // Who tells the type agrees that values are scaled, in all files of the run.
    init();
    QVERIFY(RunScript(R"(image a(8, 6, 1e6); saveimage(a, "a.tif", 3); a.save("b.tif", 4))"));
    QCOMPARE(Recorded().questions, QStringList());

    // What can't be written is no success; without a file the run goes on.
    init();
    // PATH is a file, so no folder can be found under that name and the first save fails. The
    // second has no file to go to; this is only told, so that 2 is still printed.
    QCOMPARE(run(R"(image a("n", 8, 6)
                    try { saveimage(a, "PATH/a.tif") } catch { saveimage(a); print(2) })"),
             QString(
                 "Caught in line 2: Failed to set path to the file: there is no folder %1 The image n does not have "
                 "a file specification 2")
                 .arg(path));
}

/// Not only behind the run, which may show thousands of images.
void TBuiltinsTest::closedWindowsAreFreed()
{
    Recorded().saveAnswers = {TSaveAnswer::kDiscard};
    // Hidden widgets are counted too, so a window that is merely hidden after its image is gone
    // would make the number grow. The script goes through images, volumes, stacks, a changed
    // display type and a table, as each may leave a window of its own.
    const int windows = QApplication::topLevelWidgets().size();
    QVERIFY(RunScript(R"(image a(8, 8); show(a); delete(a)
                         image b(8, 8); show(b); closeimage(b)
                         image3d v(4, 4, 4); show(v); delete(v)
                         imagestack s; image c(8, 8); s.addimage(c); show(s); delete(s); s.addimage(c); show(s); closeimage(s)
                         image d(8, 8); show(d); setdisplaytype(d, 5); d.setdisplaytype(1); delete(d)
                         createtablefromimage(createimage(3, 3)); image t := getfronttable(); deletetable(t))"));
    QCOMPARE(QApplication::topLevelWidgets().size(), windows);
}

/// Whatever the user opens while they run.
void TBuiltinsTest::scriptsStayInTheirFolder()
{
    QTemporaryDir monday, tuesday;
    QStringList whereUserStarts;
    // Called from the event loop while the script below is still running. The user is offered the
    // folder of a name that is given, then the folder that the script has set, and after
    // RememberOpenDirectory() the new one. The setting comes last, because it lets the script go
    // on to save.
    const auto openAnother = [&] {
        whereUserStarts << StartFolder(monday.filePath("a.tif")) << StartFolder();
        RememberOpenDirectory(tuesday.filePath("a.tif"));
        whereUserStarts << StartFolder();
        QSettings().setValue("another/opened", 1);
    };
    // The loop waits for the note that openAnother stores as a setting. It ends only because the
    // interpreter handles events while it runs; otherwise the timer would never fire.
    const QString script = R"(setdirectory("MONDAY")
                              number opened = 0
                              while (opened == 0) getpersistentnumbernote("another/opened", opened)
                              image a(4, 4)
                              saveimage(a, "result.tif")
                              print(getdirectory()))";
    QTimer::singleShot(0, this, openAnother);
    QCOMPARE(Run(QString(script).replace("MONDAY", monday.path())), monday.path());
    // The name has no path, and tuesday is the user's folder by now, yet the file has to be in the
    // folder that the script chose.
    QVERIFY(QFile::exists(monday.filePath("result.tif")));
    QCOMPARE(whereUserStarts, (QStringList{monday.path(), monday.path(), tuesday.path()}));

    init();
    // A new run starts from the folder where the user opened last, not from that of the run
    // before.
    QCOMPARE(Run("print(getdirectory())"), tuesday.path());
    // Later tests expect the shared folder as the open directory.
    RememberOpenDirectory(mFolder.filePath("a.tif"));
}

/// What cameras tell of each image goes with it, also between stacks of several files.
void TBuiltinsTest::recordsOfImages()
{
    // Each file gets two sections and an extended header of two bytes, one letter for each
    // section, right behind the 1024 bytes of the main header. The name is made of the same
    // letters, so the letters found later tell which file and which section a record came from.
    for (const char *const records : {"AB", "ab"}) {
        const QString name = QString(records) + ".mrc";
        QVERIFY(RunScript("image3d v(4, 3, 2); saveimage(v, \"" + name + "\")"));
        QFile file(QDir(mFolder.path()).filePath(name));
        QVERIFY(file.open(QIODevice::ReadWrite));
        QByteArray bytes = file.readAll().insert(1024, records);
        bytes[92] = 2; // as long are both records
        bytes.replace(104, 4, "SERI");
        bytes[128] = 1; // and each one
        file.seek(0);
        file.write(bytes);
    }
    init();
    // The stack starts with the records A and B, and the second section of the other file adds b.
    // The sum put in place of section 0 brings the record of its only opened image, a. The result
    // is "aBb", and it must survive the return from the function and the assignment to a stack
    // that held another file.
    QCOMPARE(Run(R"(imagestack joined() {
                        imagestack a = openstack("AB.mrc"), b = openstack("ab.mrc")
                        a.addimage(b.getimage(1))
                        image mask(4, 3)
                        a.setimage(mask + b.getimage(0), 0)
                        return a
                    }
                    void main() { imagestack s = openstack("ab.mrc"); s = joined(); saveimage(s, "joined.mrc") })"),
             QString());
    QFile joined(QDir(mFolder.path()).filePath("joined.mrc"));
    QVERIFY(joined.open(QIODevice::ReadOnly));
    QCOMPARE(joined.readAll().mid(1024, 3), QByteArray("aBb"));
}

/// Nothing in a file is lost without a name that says so, and no other file is replaced.
void TBuiltinsTest::filesOfStacksAndVolumes()
{
    QVERIFY(RunScript(R"(image3d v(4, 3, 2); saveimage(v, "plain.mrc"); image a(4, 3); saveimage(a, "single.tif"))"));
    QFile plain(QDir(mFolder.path()).filePath("plain.mrc")), camera(QDir(mFolder.path()).filePath("camera.mrc"));
    QVERIFY(plain.open(QIODevice::ReadOnly) && camera.open(QIODevice::WriteOnly));
    static constexpr char extendedHeader[] = "tilt angles of a camera";
    // sizeof counts the closing zero too, so 24 bytes are inserted. The length is below 128 and
    // fits into the single byte at 92.
    QByteArray bytes = plain.readAll().insert(1024, extendedHeader, sizeof extendedHeader);
    bytes[92] = sizeof extendedHeader;
    camera.write(bytes);
    camera.close();
    // Opened anew for each look, because the scripts replace the file in between.
    const auto extended = [&camera] {
        camera.open(QIODevice::ReadOnly);
        const QByteArray stored = camera.readAll().mid(1024, sizeof extendedHeader);
        camera.close();
        return stored;
    };
    // cos() changes the pixels but not the number of sections, so the file can be replaced without
    // a name and keep its extended header, whether it was opened as a volume or as a stack.
    for (const char *const opened : {"image3d v = openimage", "imagestack v = openstack"}) {
        QVERIFY(RunScript(opened + QString(R"(("camera.mrc"); v.cos(); saveimage(v))")));
        QCOMPARE(extended(), QByteArray(extendedHeader, sizeof extendedHeader));
    }
    // With a section deleted, the extended header no longer fits the stack, so saving without a
    // name is refused. A new name is accepted and the loss is told. From then on the stack belongs
    // to copy.mrc, so the last save needs no name, and camera.mrc is left as it was.
    QString log = Run(R"(imagestack s = openstack("camera.mrc"); s.deleteimage(1); try { saveimage(s) } catch { print(1) }
                         saveimage(s, "copy.mrc"); saveimage(s); print(2))");
    const QString end = "SaveImage needs a name 1 copy.mrc can't keep the extended header of its source 2";
    QVERIFY2(log.startsWith("Caught") && log.endsWith(end), qPrintable(log));
    QCOMPARE(extended(), QByteArray(extendedHeader, sizeof extendedHeader));
    init();
    // The whole name allows the replacement, but both losses are told: the extended header, and
    // the second image, as copy.mrc has one section left.
    QCOMPARE(Run(R"(imagestack s = openstack("copy.mrc"); saveimage(s, "camera.mrc"))"),
             QString("camera.mrc is replaced without its extended header "
                     "camera.mrc had several images, and has one now"));
    init();

    // A stack read from a TIFF file is saved without a name as single.mrc beside it. The second
    // stack wants the same file, which exists by now and is not its own, so that save fails
    // instead of asking.
    log = Run(R"(imagestack s = openstack("single.tif"); saveimage(s)
                               imagestack t = openstack("single.tif"); try { saveimage(t) } catch { print(1) })");
    QVERIFY2(log.contains("Caught") && log.contains("single.mrc already") && log.endsWith(" 1"), qPrintable(log));
    QCOMPARE(Recorded().questions, QStringList());
}

/// One image takes the place of a series only by the whole name of its file.
void TBuiltinsTest::seriesStay()
{
    // The series is written anew for each script, so no case depends on the one before. The number
    // of sections is read in a run of its own and appended to the log: a log that ends in 5 means
    // that the series is whole. The second init() keeps the script's log from being returned
    // twice.
    const auto run = [this](const QString &script) {
        init();
        const QString log = Run(R"(image3d v(4, 3, 5); saveimage(v, "tilt.mrc"); )" + script);
        init();
        return log + Run(R"(imagestack s = openstack("tilt.mrc"); print(s.getnumberofimages()))");
    };
    // One image, however it was taken from the series, may not replace it without a name, nor
    // under "tilt" without the extension. The text is the part of the message that tells which
    // rule refused it.
    const struct {
        const char *script, *log;
    } kept[] = {
        {R"(image a = openimage("tilt.mrc"); saveimage(a))", "tilt does not have a file"},
        {R"(image a = openimage("tilt.mrc"); saveimage(a, getname(a)))", "its whole name"},
        {R"(image a = openimage("tilt.mrc"); saveimage(a, "tilt", 7))", "its whole name"},
        {R"(image3d one(4, 3, 1); saveimage(one, "tilt"))", "its whole name"},
        {R"(imagestack s = openstack("tilt.mrc"); image a = s.getimage(0); saveimage(a))", "image a does not have"},
        {R"(imagestack s = openstack("tilt.mrc"); show(s); image a := getnamedimage("tilt.mrc")
            s.deleteimage(0); saveimage(a); closeimage(s))",
         "does not have a file"},
    };
    for (const auto &[script, text] : kept) {
        const QString log = run(script);
        QVERIFY2(log.contains(text) && log.endsWith("5"), qPrintable(script + (": " + log)));
    }
    // The whole name is enough. The 1 at the end is the count of sections, which run() appends
    // without a space.
    QCOMPARE(run(R"(image a = openimage("tilt.mrc"); saveimage(a, "tilt.mrc"))"),
             QString("tilt.mrc had several images, and has one now1"));
    init();
    // The same notice has to come from exportimage().
    QCOMPARE(Run(R"(image3d v(4, 3, 5); saveimage(v, "tilt.mrc"); image a(4, 3); exportimage(a, "tilt.mrc"))"),
             QString("tilt.mrc had several images, and has one now"));
}

/// A series may be opened into one variable.
void TBuiltinsTest::imagesOfMRCFilesStayImages()
{
    // b holds the image of the first file when the second is opened into it, and c has no pixels
    // at all before. The means 5 and 10 tell the files apart, and the scale of 0.5 has to come
    // along with both.
    QCOMPARE(Run(R"(image a(8, 6); a = 5; a.setscale(0.5, 1)
                    saveimage(a, "a.mrc"); saveimage(2*a, "b.mrc")
                    image b = openimage("a.mrc"); print(b.mean() + " " + getscale(b))
                    b = openimage("b.mrc"); print(b.mean() + " " + getscale(b))
                    image c; c = openimage("b.mrc"); print(c.mean()))"),
             QString("5 0.500000 10 0.500000 10"));
    init();
    // The name follows the file opened last. Saving as c.tif must not leave a name behind that the
    // next file would take over.
    QCOMPARE(Run(R"(image a; a = openimage("a.mrc"); print(getname(a)); a = openimage("b.mrc"); print(getname(a))
                    saveimage(a, "c.tif"); a = openimage("a.mrc"); a = openimage("c.tif"); print(getname(a)))"),
             QString("a b c"));
    init();
    // The files hold 5 and 10, so the prints are 10 - 5 = 5, 5 / 10 = 0.5 and 0.5 * 5 = 2.5,
    // followed by the mean 5 and the width 8. The comparison fills a with 1 before the region is
    // set to 5. The matrix is indexed by row and column, so at(5, 7) is the last of 6 rows and 8
    // columns.
    QCOMPARE(Run(R"(image d = openimage("a.mrc"); image a = openimage("b.mrc") - d; print(a.mean())
                    a = d/openimage("b.mrc"); print(a.mean()); a *= openimage("a.mrc"); print(a.mean())
                    print(mean(openimage("a.mrc"))); image b := openimage("b.mrc"); print(getwidth(b))
                    a = openimage("b.mrc") > d; a[0 : 8, 0 : 6] = openimage("a.mrc"); print(a.mean())
                    matrix m = openimage("a.mrc"); print(m.at(5, 7)))"),
             QString("5 0.500000 2.5000 5 8 5 5"));

    // What is declared as a volume becomes one, and no image fills the sections of the file before.
    init();
    // m.mrc has 30 sections and the other files one. A variable that held 30 must give depth 1
    // once it is given a single image, and an image opened from m.mrc still passes all 30 to a
    // function that takes a volume or a stack. The complex number printed as "10, 0" is twice the
    // pixel value 5. The calls of twice() stand before its definition, so a function may be
    // defined after its use.
    QCOMPARE(Run(R"(void depth(image3d v) { print(v.getdepth()) }
                    void kind(compleximage w) { print(modulus(w)[0, 0]) }
                    void count(imagestack s) { print(s.getnumberofimages()) }
                    main() {
                        image3d m(8, 6, 30); saveimage(m, "m.mrc"); image a = openimage("a.mrc"), b
                        image3d v = openimage("a.mrc"); depth(v); v = openimage("m.mrc"); depth(v)
                        v = openimage("b.mrc"); depth(v); depth(a); depth(openimage("a.mrc"))
                        b = openimage("m.mrc"); depth(b); b = openimage("b.mrc"); print(b[0, 0])
                        b = openimage("m.mrc"); b = 2*a; print(b[0, 0]); complexnumber z = twice(a); print(z)
                        imagestack s = openstack("m.mrc"); s = openimage("a.mrc"); print(s.getnumberofimages())
                        count(a); count(openimage("m.mrc")); depth(openstack("m.mrc"))
                        b = openimage("m.mrc"); delete(b); b = openimage("b.mrc"); print(b[0, 0])
                        image3d full(8, 6, 4, openimage("a.mrc")); print(full[0, 0, 3])
                    }
                    complexnumber twice(compleximage w) { return 2*w[0, 0] })"),
             QString("1 30 1 1 1 30 10 10 10, 0 1 1 30 30 10 5"));
}

/// Else the images of a series would replace each other, or the file that was opened first.
void TBuiltinsTest::openedFilesBringTheirNames()
{
    // At first a.raw holds 0 and b.raw 1. After "+= 4" the variable still owns b.raw, which
    // becomes 5, while a.raw stays 0. An image returned by read(), or made by subtracting from an
    // opened one, has the name of the file but not the right to replace it, so both saves are
    // refused and the means stay 0 and 5. The volumes do the same: 3 + 1 = 4 goes to u.mrc, and
    // v.mrc stays 0.
    QCOMPARE(Run(R"(image read(string name) { image a = openimage(name, 4, 4); a += 1; return a }
                    main() {
                        exportimage(createimage(4, 4), "a.raw", 7); exportimage(1 + createimage(4, 4), "b.raw", 7)
                        image a = openimage("a.raw", 4, 4); show(a)
                        a = openimage("b.raw", 4, 4); print(getname(a)); a += 4; saveimage(a)
                        print(mean(openimage("a.raw", 4, 4)) + " " + mean(openimage("b.raw", 4, 4)))
                        a = read("a.raw"); print(getname(a)); saveimage(a)
                        a = openimage("b.raw", 4, 4) - 5; saveimage(a)
                        print(mean(openimage("a.raw", 4, 4)) + " " + mean(openimage("b.raw", 4, 4)))
                        image3d v(4, 4, 4), u(4, 4, 4); saveimage(v, "v.mrc"); u = 3; saveimage(u, "u.mrc")
                        v = openimage("v.mrc"); v = openimage("u.mrc"); v += 1; saveimage(v)
                        v = openimage("v.mrc"); u = openimage("u.mrc"); print(v.max() + " " + u.max())
                        image f = createimage(5, 5); setname(f, "front"); show(f); a = getfrontimage()
                        print(getname(a)); a = f; a = read("b.raw"); print(getname(a)); delete(f); delete(a)
                    })"),
             QString("b 0 5 a The image a does not have a file specification "
                     "The image b does not have a file specification 0 5 0 4 front b"));
}

/// The best image of a series is told and saved under its own name.
void TBuiltinsTest::namesBelongToPixels()
{
    // Assigning a named image passes its name on, also with a change of size, out of a choice, a
    // list or a file. An expression such as c*2 or icol leaves the name alone, so c is printed a
    // second time. A name that was given in the declaration, or by setname(), stays whatever is
    // assigned: sum, d and e. f takes the name a, but once it is shown it keeps that name through
    // two further assignments.
    QCOMPARE(Run(R"(image a("a", 4, 4, 1), b("b", 4, 4, 2), c("c", 5, 5, 3), best = a
                    best = b; print(getname(best)); best = c; print(getname(best))
                    best = c*2; best = icol; print(getname(best)); best = 0 ? a : b; print(getname(best))
                    image list[2]; list[0] = c; list[1] = a; list[0] = list[1]; print(getname(list[0]))
                    image3d v("v", 4, 4, 4), w; w = iplane; w = v; string t; w.getname(t); print(t)
                    saveimage(v, "n.mrc"); w = openimage("n.mrc"); w.getname(t); print(t)
                    image sum("sum", 4, 4), d, e; sum = a; sum = c; print(getname(sum))
                    d = a; setname(d, "d"); d = b; print(getname(d)); e = a; e.setname("e"); e = b; print(getname(e))
                    image f = d; f = a; print(getname(f)); show(f); f = b; f = c; print(getname(f)); delete(f))"),
             QString("b c c b a v n sum d e a a"));
}

/// Only what is made of an opened image, or saved under a name, may take the place of its file.
void TBuiltinsTest::openedFilesKeepWhatIsTheirs()
{
    QVERIFY(RunScript(R"(image a(4, 4, 5); saveimage(a, "i.mrc"); image3d v(4, 4, 4, 5); saveimage(v, "v.mrc")
                         imagestack s = v; saveimage(s, "s.mrc"))"));
    // Opens a file that holds 5, keeps a copy g and an image h of 2, changes a as told, and saves
    // a without a name. What is read back at the end of the log shows whether the file was
    // replaced.
    const auto left = [](const char *kind, const char *file, const char *value) {
        Recorded().Clear();
        const QString script = R"(%1 a = openimage(%2); %1 g = a; image h(4, 4, 2)
                                  %3; saveimage(a); %1 b = openimage(%2); print(b%4))";
        const char *const pixel = QString(kind) == "image" ? "[1, 1]" : "[1, 1, 1]";
        return Run(script.arg(kind, file, value, pixel));
    };
    const std::pair<const char *, const char *> kinds[] = {
        {"image", "\"i.mrc\""}, {"image3d", "\"v.mrc\""}, {"imagestack", "\"s.mrc\", 1"}};
    for (const auto &[kind, file] : kinds) {
        // The pixels of a no longer come from the opened file, not even with "a = g", since g is a
        // variable of its own. The save is refused and the file still holds 5.
        for (const char *const value : {"a = g", "a = 2", "a = h", "a = h*h"}) {
            const QString log = left(kind, file, value);
            QVERIFY2(log.contains("does not have a file") && log.endsWith(" 5"), qPrintable(kind + (": " + log)));
        }
    }
    // Each of these starts from a itself and gives 7: 5*2 - 3, 5 + 2, 5*2 - 3 again as the roots
    // cancel, and the choice of 7 because 5 > 3.
    for (const char *const kept : {"a = a*2 - 3", "a += 2", "a = sqrt(a)*h*a/sqrt(a) - 3", "a = a > 3 ? 7 : a"}) {
        QCOMPARE(left("image", "\"i.mrc\"", kept), QString("7"));
        // The save has replaced the file, and the next case counts on 5 again.
        QVERIFY(RunScript(R"(image a(4, 4, 5); saveimage(a, "i.mrc"))"));
    }
    // mean(a) is only a number, so nothing of the image a is left in the result.
    QVERIFY(left("image", "\"i.mrc\"", "a = g*mean(a)").endsWith(" 5"));
    // A volume made from a does not inherit the file either: neither its own save nor that of a
    // may replace the 5.
    QVERIFY(left("image", "\"i.mrc\"", "image3d v = a; v *= 2; saveimage(v); a = g").endsWith(" 5"));
    // Naming the file in a save ties the variable to it, so the later save of a foreign image is
    // accepted and 2 is read back.
    QCOMPARE(left("image", "\"i.mrc\"", "saveimage(a, \"i.mrc\"); a = h"), QString("2"));
}

/// Of functions that change their image, the variable keeps that, whatever else they give.
void TBuiltinsTest::changedImagesStay()
{
    // The source is a ramp that ends at 10 + 0.5*31 = 25.5. Where a function's result is assigned
    // to its own argument, the flattened image has to stay, hence 0. Where it goes to another
    // variable, that one receives the other image, with the maximum 25.5, and the argument is
    // flattened all the same. The elements of a list follow the same rule. The last line shifts a
    // peak by 3 and 2, and align() must bring it back to 16, 16.
    QCOMPARE(Run(R"(number i, j; image source(32, 32), a, b, list[2]; source = 10 + 0.5*icol
                    a = source; a = removebackground(a); print(round(a.max()))
                    a = source; a = removeramp(a); print(round(a.max() - a.min()))
                    a = source; b = removebackground(a); print(round(a.max()) + " " + b.max())
                    list[0] = source; list[1] = source; list[0] = subtractbackground(list[1]); a = list[0]; print(a.max())
                    list[1] = source; list[1] = subtractbackground(list[1]); a = list[1]; print(round(a.max()))
                    a = exp(-1*iradius*iradius/20); b = shift(a, 3, 2); b = align(a, b); b.max(i, j); print(i + " " + j))"),
             QString("0 0 0 25.5000 25.5000 0 16 16"));
}

/// Nothing opens them by itself.
void TBuiltinsTest::bareNumbersAreTold()
{
    // bare1, the name with type 2 and "b" are written without a size too, but only bare0 is told,
    // so one run does not repeat the notice for each file. Saving a series has a notice of its
    // own. An extension, even .raw, says enough about the file and is not told.
    QCOMPARE(Run(R"(image a(4, 4); for (int i = 0; i < 2; i++) saveimage(a, "bare" + i)
                    saveimage(a, "bare.raw"); saveimage(a, "bare", 2); saveimage(a, "a.tif"); saveimage(a, "b")
                    try { saveimage(createimage(3, 3), "a.jpg") } catch { }
                    imagestack s = a; s.saveasimageseries("s.tif"); s.saveasimageseries("s.raw")
                    s.saveasimageseries("series"))"),
             QString("bare0 has got bare numbers, without size and scale, in line 1: a name with .tif or .mrc keeps both "
                     "Caught in line 3: Images can't be saved in files of the kind \"jpg\" "
                     "series has got bare numbers, without size and scale, in line 5: a name with .tif or .mrc keeps both"));

    // One image of a recording goes into a file of its own.
    init();
    // shown stands for the displayed image, not for the file movie.mrc, so it can be saved under
    // new names while the recording stays as it is.
    QCOMPARE(Run(R"(imagestack s = createimage(4, 4); s.addimage(createimage(4, 4)); saveimage(s, "movie.mrc"); s.display()
                    image shown := getnamedimage("movie.mrc"); saveimage(shown, "one.tif"); saveimage(shown, "one"); closeimage(s))"),
             QString("one has got bare numbers, without size and scale, in line 2: a name with .tif or .mrc keeps both"));
}

/// What the user should only know of ends no run, and opens no box that it would wait for.
void TBuiltinsTest::noticesHoldNothingUp()
{
    QVERIFY(RunScript(R"(image a(8, 6, 1); saveimage(a, "a.mrc", 7))"));
    // With one byte of memory the small file counts as too large, which gives the notice without a
    // huge file.
    const quint64 memory = std::exchange(PhysicalMemorySize, 1);
    const QString log = Run(R"(imagestack s = openimage("a.mrc", 1); s.show(); print("on"))");
    // Restored before the check, because QVERIFY2 leaves the function when it fails and later
    // tests would run with one byte.
    PhysicalMemorySize = memory;
    QVERIFY2(log.startsWith("File is too large to hold in memory") && log.endsWith(" on"), qPrintable(log));
    // The window outlives the run that opened it, and would be the front image of the tests that
    // follow.
    QVERIFY(FrontImageWindow->close());

    // A failure opens none either where "try" catches it.
    init();
    // The 8 by 8 file can't supply 99 by 99 pixels. The list holds a single peak with all values
    // 0, too near to the border for a fit, so fitpeaks() first tells how many peaks it left out
    // and then fails. All of this goes to the log; the list of messages has to stay empty.
    QCOMPARE(Run(R"(saveimage(createimage(8, 8), "a.tif")
                    image a = createimage(32, 32); show(a)
                    setpeaklist(a, createimage(3, 1))
                    try { openimage("none.tif") } catch { print(1) }
                    try { openimage("a.tif", 99, 99) } catch { print(2) }
                    try { fitpeaks(a) } catch { print(3) })"),
             QString("Caught in line 4: The file none.tif was not found 1 "
                     "Caught in line 5: The file a.tif could not be read: Error Reading the requested number of "
                     "bytes from the file 2 "
                     "1 of 1 not fitted: the border is nearer than half of the pixels across a peak "
                     "Caught in line 6: No peaks were properly fitted 3"));
    QCOMPARE(Recorded().messages, QStringList());
    QVERIFY(FrontImageWindow->close());
}

void TBuiltinsTest::failures_data()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("expected"); ///< messages of the run that it ends
    QTest::addColumn<bool>("isCaught");
    // The script names its row and is also the second line of the message, since a failure quotes
    // the line where it happened.
    const auto throws = [](const char *script, const char *messages) {
        QTest::newRow(script) << QString(script) << QString("%1 in line 1 \n%2").arg(messages, script) << true;
    };
    // A failure that "try" can't catch is marked by "Error: " in front.
    const auto ends = [](const char *script, const char *text) {
        const QString message = QString("Error: %1 in line 1 \n%2").arg(text, script);
        QTest::newRow(script) << QString(script) << message << false;
    };
    // Wrong counts can be caught; what is wrong with an argument ends the run; what
    // depends on the data can be caught too.
    throws("getwidth()", "Wrong number of arguments to 'getwidth(image)'");
    // Indices start at 0, so 4 is the first one outside of 4 pixels.
    throws("image a(4, 4); a[4, 0]", "Outside Image bounds");
    throws("image a(4, 4); a.getpixel(4, 0)", "Pixel [4,0] is not within image");
    throws("image a(4, 4); a.setscale(0)", "The size of a pixel must be a number above 0");
    throws("imagestack s = createimage(4, 4); s.getimage(1)", "Invalid number for the image to retrieve");
    throws("matrix m(4, 4); m.at(5, 5)", "Element [5,5] is not within the matrix");
    throws("number n[4]; n[4]", "Outside of Array bounds");
    throws("readpeaklist(\"none.txt\")", "The file none.txt was not found");
    throws("image a = complex(createimage(4, 4), createimage(4, 4)); verticalprojection(a)",
           "Argument a to VerticalProjection is not a Real image");
    ends("image a[2]; getwidth(a[1])", "The Image a does not exist");
    throws("image3d v(4, 4, 4); mean(v)", "Argument v to Mean is not an image");
    // The argument is quoted as it was written, also when it is a whole expression.
    throws("image3d v(4, 4, 4); mean(v[0, 0, 0, 2, 2, 2]*(1 + v[0, 1, 2]))",
           "Argument v[0, 0, 0, 2, 2, 2]*(1 + v[0, 1, 2]) to Mean is not an image");
    throws("image3d v(4, 4, 4); v.mean()", "mean is not a member function of class Image3D");
    ends("getwidth(3)", "Argument 3 to GetWidth is not an image");
    ends("image a; getwidth(a)", "The Image a does not exist");
    // The same text as in the row before, but getpixel() lets it be caught, while getwidth() ends
    // the run.
    throws("image a; getpixel(a, 0, 0)", "The Image a does not exist");
    // Coordinates are rounded down, so -0.5 is pixel -1; cut towards zero it would pass as pixel
    // 0.
    throws("image a(4, 4); getpixel(a, -0.5, 0)", "Pixel [-1,0] is not within image");
    throws("image a(4, 4); setpixel(a, 4, 0, 1)", "Pixel [4,0] is not within image");
    ends("getsize(createimage(3, 3), 1, 2)", "Argument 2 is not a variable");
    throws("getfrontimage()", "No (or undefined) front image window");
    throws("getnamedimage(\"none\")", "The image 'none' does not exist");
    ends("image a(4, 4); setselection(a, 0, 0, 1, 1)", "SetSelection: The Image a is not displayed");
    // Sizes
    throws("createimage(\"a\", \"b\", 3)", "The dimensions must be numbers");
    throws("createimage(0, 3)", "The dimensions must be numbers above 0");
    // 1e6 * 1e6 are 1e12 pixels; the size is refused with a message instead of ending the program.
    throws("random(1e6, 1e6)", "The dimensions are too large for the memory");
    throws("image a; a = random()", "Unkown Image Dimensions");
    throws("image a(4, 4), b(3, 4); complex(a, b)",
           "Images need to have the same dimensions");
    // What an operation of the program tells, in an expression or a function
    throws("image a(3, 3), b(4, 4); a = a*b", "Trying to multiply two arrays of unequal size [3,3] * [4,4]");
    throws("image a(3, 3), b; a = b", "The Image b does not exist");
    throws("image a(3, 3), b(4, 4); a = max(a, b)", "The expression gives no image");
    throws("image a(3, 3); a.save(\"a\", 99)", "There is no save type 99");
    throws("matrix a, b; matrixmultiply(a, b)", "Matrix is not Defined");
    throws("matrixmultiply(creatematrix(2, 3), creatematrix(3, 2))",
           "Matricies have different number of rows");
    throws("matrix a(2, 2), b(3, 3); matrixmultiply(a, a, b)",
           "Attempting to Equate Two Matricies of unequal Size");
    // Kinds
    ends("image a(4, 4); real(a)", "The Image a is not Complex");
    throws("exp(\"a\")", "Wrong type of arguments to exp");
    throws("compleximage a(4, 4); clip(a, 0, 1)", "Clip does not take a complex image");
    throws("image a(4, 4); negate(a*2)", "a*2 is not an image");
    throws("invert(createimage(4, 1))", "Invert is not implemented on a 1D image");
    // Members
    ends("image a(4, 4); a.ceiling()", "Wrong number of arguments to 'ceiling(number x'");
    ends("imagestack s; s.ceiling()", "Wrong number of arguments to 'ceiling(number max)'");
    throws("imagestack s = createimage(4, 4); s.repeat(1e5, 1e5)", "The dimensions are too large for the memory");
    // Waves and microscopes
    throws("microscope m; m.setvoltage(0)", "Argument 1 must be greater than 0");
    throws("microscope m; m.setaperture(-1)", "Argument 1 must be greater than 0");
    throws("microscope m; m.setimagesampling(0)", "Argument 1 must be greater than 0");
    // A division by zero in a script gives an infinite number and doesn't fail by itself, so the
    // function has to refuse it.
    throws("microscope m; m.setfocus(1/0)", "Argument 1 must be a finite number");
    throws("microscope m; m.setfocus()", "Variable is not a number");
    throws("microscope m; m.setimagesize(1e5, 1e6)", "The dimensions are too large for the memory");
    throws("microscope m; m.phaseplate()", "The Phase Plate was not created");
    ends("microscope m; m.vibration(1, 2)", "Argument 1 is not a variable");
    ends("microscope m; m.lens()", "lens is not a member function of class Microscope");
    ends("microscope m; m = 3", "No match for Microscope = Number");
    ends("image a(4, 4); calculateimagefromwave(a, a)", "The Microscope Variable  a does not exist");
    throws("image a(4, 4); shiftwavefocus(a, 3)", "The Image a is not complex");
    throws("compleximage a(4, 4); shiftwavefocus(a, 3, 0)", "Voltage and sampling must be greater than 0");
    throws("compleximage a(4, 4); propagateexitwave(a, 0, 9, 0)", "The focus step must not be 0");
    // The range divided by the step gives 1e12 waves.
    throws("compleximage a(4, 4); propagateexitwave(a, 0, 1e9, 0.001)", "Out of Memory");
    ends("image a(4, 4); calculateimageshift(a, a, 2)",
         "Invalid type for method for clculating image shifts. Must be 0 or 1");
    throws("align(createimage(4, 4))",
           "Wrong number of arguments to AlignTwoImages(Image,Image,[number method=0(CrossCorr=default),"
           "1(Phase-Corr)],[number],[number],[number]) ");
    // Files
    throws("openimage(\"none.tif\")", "The file none.tif was not found");
    throws("openimage(3, 4, 5)", "Wrong number of arguments to openimage");

    throws("solveaxequalb(creatematrix(3, 2), createvector(2))",
           "The vector must be as long as the matrix has rows");
    ends("complexmatrix a(2, 2); solveaxequalb(a, createvector(2))", "The Matrix a is complex");

    ends("correctaberrations(3)", "Argument 1: 3 is not an Image");
    ends("image a(4, 4); correctaberrations(a)", "The Image a is not Complex");
    throws("compleximage a(4, 4); correctaberrations(a, 0)", "The sampling must be a number above 0");
}

void TBuiltinsTest::failures()
{
    QFETCH(QString, script);
    QFETCH(QString, expected);
    QFETCH(bool, isCaught);
    // Run bare first, for the full text of the failure; the messages are compared before the
    // second run can add to them.
    QVERIFY(!RunScript(script));
    QCOMPARE(Recorded().messages.join('|'), expected);
    // RunScript() succeeds here only if "try" has caught the failure, which tells the two kinds of
    // rows apart.
    QCOMPARE(RunScript("try { " + script + " } catch { }"), isCaught);
}

void TBuiltinsTest::frontImage()
{
    const TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(4, 4, 4, TArray::kReal));
    volume->Show();
    // getfrontimage(v) fills v with a copy and returns 1, so the 5 written to v must not reach the
    // volume on the screen, as the check of the voxel shows. Given an image instead of a volume,
    // the same function delivers one that is 4 wide.
    QCOMPARE(Run(R"(image3d v; print(getfrontimage(v)); v[1, 2, 3] = 5
                    image a; getfrontimage(a); print(getwidth(a)))"),
             QString("1 4"));
    QCOMPARE(volume->VoxelValue(1, 2, 3), 0.0f);
    init();
    QCOMPARE(Run("image a = getfrontimage(); print(getwidth(a))"), QString("4"));
    init();
    QCOMPARE(Run("imagestack s; getfrontimage(s)"), QString("Front Image is not an ImageStack in line 1 \nimagestack s; getfrontimage(s)"));

    // A spectrum in front is an image too, until its window is closed or another one comes before it.
    init();
    // The widths tell which image is in front. The spectrum of 9 gives way to the image of 5 and
    // comes back when it is shown again. updateimage(b) must not bring b to the front: once d is
    // deleted, c with 3 follows, and b with 4 only after c is gone.
    QCOMPARE(Run(R"(image s(9, 1); show(s); print(getwidth(getfrontimage()))
                    image a(5, 5); show(a); print(getwidth(getfrontimage())); delete(a)
                    show(s); print(getwidth(getfrontimage())); delete(s)
                    image b(4, 4), c(3, 3), d(2, 2); show(b); show(c); show(d); updateimage(b); delete(d)
                    print(getwidth(getfrontimage())); delete(c); print(getwidth(getfrontimage())); delete(b))"),
             QString("9 5 9 3 4"));
    volume->Show();
    // ":=" ties v to the shown volume itself, so this time the 5 arrives in it. delete(v) closes
    // the window, but the reference held by the test keeps the volume alive for the check.
    QVERIFY(RunScript("image3d v := getfrontimage(); v[1, 2, 3] = 5; delete(v)"));
    QCOMPARE(volume->VoxelValue(1, 2, 3), 5.0f);
    QVERIFY(!FrontImageWindow);
}

void TBuiltinsTest::selectionsHavePixels()
{
    // The selection starts at 9, beyond the last pixel 7. The run fails after show(a), so the
    // window is still there for the test to close.
    QVERIFY(!RunScript("image a(8, 8); show(a); setselection(a, 9, 9, 12, 12)"));
    QVERIFY(Recorded().messages.value(0).startsWith("There are no pixels in this part of the image"));
    QVERIFY(FrontImageWindow->close());
}

void TBuiltinsTest::closingAsks()
{
    Recorded().saveAnswers = {TSaveAnswer::kCancel, TSaveAnswer::kDiscard};
    QVERIFY(!RunScript(R"(image a(8, 8); show(a)
                          closeimage(a); print(getwidth(a))
                          closeimage(a); getwidth(a))"));
    QCOMPARE(Recorded().log, QString("8\n"));
    QVERIFY(Recorded().messages.value(0).startsWith("Error: The Image a does not exist in line 3"));
    QCOMPARE(Recorded().questions.size(), 2);

    // A deleted image is asked about only on demand.
    init();
    QVERIFY(RunScript("image a(8, 8); show(a); delete(a)"));
    QCOMPARE(Recorded().questions.size(), 0);
    QVERIFY(RunScript("image a(8, 8); show(a); delete(a, 1)"));
    QCOMPARE(Recorded().questions.size(), 1);

    // A single changed voxel is a change, and so is a scale; opening and saving are none.
    const std::pair<const char *, int> runs[] = {
        {"image3d v(4, 4, 4); show(v); saveimage(v, \"v.mrc\")", 0},
        {"image3d v = openimage(\"v.mrc\"); show(v)", 0},
        {"image3d v = openimage(\"v.mrc\"); show(v); v[1, 2, 3] = 5", 1},
        {"image3d v(4, 4, 4); v.save(\"v.mrc\"); v.setvoxel(1, 2, 3, 5); show(v)", 1},
        {"image a(8, 8); saveimage(a, \"a.tif\"); show(a); a.setscale(2, 1)", 1}};
    for (const auto &[script, questions] : runs) {
        init();
        QVERIFY(RunScript(script));
        // The run leaves the window open; it is closing it here that raises the question, if there
        // is one.
        QVERIFY(FrontImageWindow->close());
        QCOMPARE(Recorded().questions.size(), questions);
    }
}

TAVRO_TEST(TBuiltinsTest)
#include "builtinstest.moc"
