/*
 * Applies members to a stack and to one image taken from it, and lets the script throw if the two
 * results differ. Stacks are saved to files once and reopened for each row of the data table,
 * which gives the call, the source file and the label in the result's file name. By changing the
 * global PhysicalMemorySize the same call is run in memory, where the stack itself changes, and
 * then on disk, where the result goes to a new file.
 */
#include "core/programstate.h"
#include "frame/windowlist.h"
#include "script/interpreter.h"
#include "script/members.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QSettings>
#include <QTemporaryDir>

/// Members of stacks do to every image what those of images do to one: in memory, and on
/// disk into a file that is named after them.
class TStackMembersTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase();
    void emptyStacks();
    void operations_data();
    void operations();
    void cleanupTestCase() { PhysicalMemorySize = mMemory; }

private:
    QTemporaryDir mFolder;
    // Read when the test object is made, before operations() changes the global, so that
    // cleanupTestCase can restore it.
    const quint64 mMemory = PhysicalMemorySize;
};

void TStackMembersTest::initTestCase()
{
    QSettings().setValue("images/opendirectory", mFolder.path());
    LoadOpenDirectory();
    // The values of a reach 2.01 and those of the last image 16.08, so acos, asin and others also
    // meet values outside their domain and give NaN. The files are saved without a folder and go
    // to the open directory set above.
    QVERIFY(RunScript(R"(imagestack plain, waves
                         image a(12, 8)
                         a = icol*0.1 + irow*0.13
                         for (int i = 1; i <= 8; i++) {
                             plain.addimage(a*i)
                             waves.addimage(complex(a, a*(0 - i)))
                         }
                         plain.save("plain.mrc")
                         waves.save("waves.mrc"))"));
}

/// Some members end the run then, none the program.
void TStackMembersTest::emptyStacks()
{
    // The results are ignored on purpose: with too few or too many arguments a script may fail,
    // but the program has to survive.
    for (const auto &member : ImageStackMembers().rows)
        for (const char *const values : {"", "1", "1, 1", "1, 1, 1"})
            RunScript(QString("imagestack s; s.%1(%2)").arg(member.name, values));
    QVERIFY(RunScript("imagestack s; s.align(); s.smooth()"));
}

void TStackMembersTest::operations_data()
{
    QTest::addColumn<QString>("source");
    QTest::addColumn<QString>("label");
    // The call serves as the name of the row and, through currentDataTag, as script text, so it
    // must be unique and valid as it stands.
    const auto add = [](const char *source, const char *call, const char *label) {
        QTest::newRow(call) << source << label;
    };
    for (const char *name : {"acos",  "acosh", "asin", "asinh", "atan", "atanh", "cos",   "cosh", "exp",  "exp1",
                             "log",   "log1",  "log2", "log10", "pow2", "pow10", "round", "sin",  "sinh", "sq",
                             "sqrt",  "tan",   "tanh", "trunc", "polar", "rect", "factorial"})
        add("plain", qPrintable(QString(name) + "()"), name);
    add("plain", "square()", "sq");
    add("plain", "pow(1.5)", "pow");
    add("plain", "ceiling(0.7)", "ceiling");
    add("plain", "floor(0.7)", "floor");
    add("plain", "clip(0.4, 0.7)", "clip");
    add("plain", "sharpen()", "Sharpen");
    add("plain", "smooth()", "Smooth");
    add("plain", "sobel()", "Sobel");
    add("plain", "repeat(2, 3)", "Repeat");
    add("plain", "ps()", "PowerSpectrum");
    add("plain", "applycosinemask()", "Mask");
    add("plain", "applyhanningmask()", "Mask");
    add("plain", "applycircularmask(3, 1)", "Mask");
    add("plain", "bgs(0.5)", "BackgroundSubtractFilter");
    add("plain", "thf()", "ThresholdFilter");
    add("plain", "wienerfilter(2)", "WienerFilter");
    add("plain", "wf()", "WienerFilter");
    add("plain", "ccd()", "RemoveCCDDefects");
    add("plain", "inverse()", "Inverse");
    add("plain", "laplacian()", "Laplacian");
    add("plain", "fliphorizontal()", "FlipHorizontal");
    add("plain", "flipvertical()", "FlipVertical");
    add("plain", "rotate(30)", "RotateClockWise");
    add("plain", "rotateleft()", "RotateLeft");
    add("plain", "rotateright()", "RotateRight");
    add("waves", "atan2()", "atan2");
    add("waves", "real()", "Real");
    add("waves", "imaginary()", "Imaginary");
    add("waves", "modulus()", "Modulus");
    add("waves", "intensity()", "Intensity");
    add("waves", "phase()", "Phase");
}

void TStackMembersTest::operations()
{
    QFETCH(QString, source);
    QFETCH(QString, label);
    // a is taken from the stack before s changes and gets the operation by itself. Pixels that are
    // NaN in both count as equal, as NaN never equals itself.
    const QString script = R"(imagestack s = openimage("%1.mrc", 1)
                              image a = s.getimage(2)
                              a.%2
                              s.%2
                              imagestack results = %3
                              image b = results.getimage(2)
                              image same = a == b || (a != a && b != b)
                              if (same.min() != 1) throw("%2 gives something else"))";
    const auto run = [&](const QString &results) {
        Recorded().Clear();
        RunScript(script.arg(source, QTest::currentDataTag(), results));
        return Recorded().messages.join('\n');
    };
    PhysicalMemorySize = 4'000'000'000;
    QCOMPARE(run("s"), QString());
    // Now s stays as it is, so the result is read from the new file, such as plain_sq.mrc. The
    // source has to remain unchanged because later rows open it again.
    PhysicalMemorySize = 10'000; // holds an image, but no stack
    QCOMPARE(run(QString("openimage(\"%1_%2.mrc\", 1)").arg(source, label)), QString());
    // Told once for the whole stack, not once for each image.
    const QString told = QString("%1.mrc is too large for the memory and stays as it is. The result is in %2\n")
                             .arg(source, mFolder.filePath(source + '_' + label + ".mrc"));
    QCOMPARE(Recorded().log.count(told), 1);
}

TAVRO_TEST(TStackMembersTest)
#include "stackmemberstest.moc"
