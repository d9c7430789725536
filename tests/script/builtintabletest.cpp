/*
 * Checks the table of script builtins in two ways: directly, through its row order and name
 * lookup, and from a script, through the text that the help command prints. The listing cases are
 * data rows, each pairing a script with the start of its expected output. They share one recorder,
 * which collects what a script prints.
 */
#include "script/builtins/builtin.h"
#include "support/recordinghost.h"
#include "support/test.h"

class TBuiltinTableTest : public QObject {
    Q_OBJECT

private slots:
    void allNamesInTheirOrder();
    void helpListings_data();
    void helpListings();
};

void TBuiltinTableTest::allNamesInTheirOrder()
{
    QStringList names;
    for (const TScriptBuiltin *const row : BuiltinTable())
        names << row->name;
    // Counts rows, so a name with two forms counts twice; it is a lower bound, and new builtins
    // don't break it.
    QVERIFY(names.size() >= 425);

    // Alphabetical, but for two names that stand behind others.
    const int aberrations = names.indexOf("correctaberrations"),
              motif = names.indexOf("thresholdpeakswithmotif");
    QCOMPARE(names[aberrations - 1], QString("correlate"));
    QCOMPARE(names[motif - 1], QString("transposematrix"));
    names.removeAll("correctaberrations");
    names.removeAll("thresholdpeakswithmotif");
    QStringList sorted = names;
    // Ignoring case matches the table's order, where besselJ stands before besselj0.
    sorted.sort(Qt::CaseInsensitive);
    QCOMPARE(names, sorted);

    // Five names stand twice, with two forms of one function.
    QCOMPARE(names.removeDuplicates(), 5);
    // Lookup ignores case but needs the whole name: "BESSELj" finds besselJ, while the bare prefix
    // "bessel" finds nothing.
    QCOMPARE(QString(LookupBuiltin("BESSELj")->name), QString("besselJ"));
    QVERIFY(!LookupBuiltin("bessel"));
}

void TBuiltinTableTest::helpListings_data()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("begin");
    QTest::newRow("all") << "help *" << "------  Available function Names ---------\n\tabs\n\tac\n\tacos\n";
    // graph and graphxy have two forms each, and the listing prints a line per form.
    QTest::newRow("prefix") << "help graph*" << "graph\ngraph\ngraphxy\ngraphxy\n";
    QTest::newRow("as a function") << "help(\"besselj*\")" << "besselJ\nbesselj0\n";
    QTest::newRow("one match") << "help CreateImageFromD*"
                               << "createimagefromdisplay\nimage CreateImageFromDisplay()\n";
    QTest::newRow("one function") << "help print" << "void Print(value)\n";
    QTest::newRow("both forms") << "help graph"
                                << "void Graph(image wave)\n\tPlots the imaginary parts against the real parts\n"
                                   "void Graph(image x, image y [";
    QTest::newRow("members")
        << "help cmplx"
        << "Available Complex Number Member Functions:\n\tset\t\t\tvoid set(number x, number y) - ";
    QTest::newRow("of vectors") << "help vector" << "Available Vector Member Functions:\n\tangle\t";
    QTest::newRow("library") << "help library" << "Available Library Functions:\n\tabs\n";
    QTest::newRow("nothing") << "help xyz" << "No matching Function Names\n";
    // A number is no topic, yet the script must still run successfully and print the syntax.
    QTest::newRow("no topic") << "Help(3)" << "Syntax: help function\n\tUse of wild card";
}

void TBuiltinTableTest::helpListings()
{
    QFETCH(QString, script);
    QFETCH(QString, begin);
    // Without this, output from the previous row would stand at the front of the log.
    Recorded().Clear();
    QVERIFY(RunScript(script));
    // Only the first begin.size() characters count, so an expected text may stop mid-line; a
    // shorter log fails.
    QCOMPARE(Recorded().log.left(begin.size()), begin);
}

TAVRO_TEST(TBuiltinTableTest)
#include "builtintabletest.moc"
