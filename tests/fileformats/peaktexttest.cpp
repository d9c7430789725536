/*
 * Writes small text tables to temporary files, has ReadPeakList load them, and compares the
 * resulting floats and the messages kept by the recording host. Each row of read_data passes
 * through read, which expects three floats per peak, x, y and height, with the file's last peak
 * first. Recorded() is shared by the tests, so they clear it before a load.
 */
#include "core/safewriter.h"
#include "documents/image.h"
#include "fileformats/peaktext.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

class TPeakTextTest : public QObject {
    Q_OBJECT
private slots:
    void read_data();
    void read();
    void numbersInPart();
};

void TPeakTextTest::read_data()
{
    using TRows = QVector<float>;
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<TRows>("rows");
    QTest::newRow("last peak first") << QByteArray("X Y Height\n10 20 5\n30 40 7\n") << TRows{30, 40, 7, 10, 20, 5};
    // A lone \r ends a line too, and what follows the third number is ignored.
    QTest::newRow("line ends, tabs, signs")
        << QByteArray("\r\n  X\tY\tHeight\r\n\t+1\t-2e3 \t.5 more 8 9 10\r4 5 6") << TRows{4, 5, 6, 1, -2000, 0.5};
    QTest::newRow("decimal commas") << QByteArray("X Y Height\n1,5\t+2,5\t-0,25\n") << TRows{1.5, 2.5, -0.25};
    // Only the last line gives a peak; a short line, a # or a nan drops its line without failing
    // the file.
    QTest::newRow("other lines") << QByteArray("X Y Height\n1, 2, 3\n1 2\n# 1 2 3\n\n1 2 nan\n1 2 3") << TRows{1, 2, 3};
    QTest::newRow("long line") << "X Y Height\n1 2 3" + QByteArray(600, ' ') + "4 5 6 7 8\n" << TRows{1, 2, 3};
    QTest::newRow("no titles") << QByteArray("\t1\t2\t3\n\t4\t5\t6\n") << TRows{4, 5, 6, 1, 2, 3};
    // X-pos and Y-pos win over IX and IY, and the height is amplitude plus baseline, 5 + 100 =
    // 105.
    QTest::newRow("fits") << QByteArray("IX IY X-pos Y-pos Amplitude Sigma Baseline\n10 20 10.25 19.5 5 2 100\n")
                          << TRows{10.25, 19.5, 105};
    QTest::newRow("fits along a curve")
        << QByteArray("IX\tX (eV)\tX\tFWHM (eV)\tAmplitude\tSigma\tBaseline\n10\t5\t10.25\t7\t5\t2\t100\n")
        << TRows{10.25, 0, 105};
    // One line holds two peaks that share the baseline: 3 + 100 and 6 + 100.
    QTest::newRow("pairs") << QByteArray("X1 Y1 Amplitude X2 Y2 Amplitude Sigma Baseline\n1 2 3 4 5 6 7 100\n")
                           << TRows{4, 5, 106, 1, 2, 103};
    const QByteArray waves = "\tIX\tIY\tX-Pos\tY-Pos\tAmpl\tBase\tAmpl-I\tBase-I\n";
    // The expected 5 is the length of the vector (2 + 1, 3 + 1).
    QTest::newRow("fits to waves") << waves + "\t10\t20\t10.25\t19.5\t2\t1\t3\t1\n" << TRows{10.25, 19.5, 5};
    QTest::newRow("a curve") << QByteArray("\tX\tHeight\n\t10.25\t5\n") << TRows{10.25, 0, 5};
    // The leading tab makes an empty first title, so the row number 7 belongs to no coordinate.
    QTest::newRow("numbered rows") // as other programs write them
        << QByteArray("\tX\tY\tIntensity\n7\t10.25\t19.5\t5\n") << TRows{10.25, 19.5, 5};
    const QByteArray mark = "\xEF\xBB\xBF"; // of UTF-8
    QTest::newRow("from a spreadsheet") << mark + "1.5\t2,5\t1,234.5\n4\t5\t-1.234,5\n"
                                        << TRows{4, 5, -1234.5, 1.5, 2.5, 1234.5};
    // 1.5 settles that the point is decimal, so 16,041 means 16041.
    QTest::newRow("thousands and a point")
        << QByteArray("X\tY\tHeight\n1.5\t2\t16,041\n4\t5\t1,234,567\n") << TRows{4, 5, 1234567, 1.5, 2, 16041};
    // Here 1,5 makes the comma decimal; the date and (1.0) behind the height have no say.
    QTest::newRow("thousands and a comma")
        << QByteArray("X\tY\tHeight\n1,5\t2\t16.041\t02.01.2027\t(1.0)\n") << TRows{1.5, 2, 16041};
    // Nothing settles the question here, so either sign is taken as decimal.
    QTest::newRow("three digits everywhere")
        << QByteArray("X\tY\tHeight\n10,125\t20.125\t16,041*\n") << TRows{10.125, 20.125, 16.041f};
    QTest::newRow("quotes") << QByteArray("\"IX\"\t\"X\"\t\"Y\"\t\"Height\"\n10\t10.25\t\"19.5\"\t5\n")
                            << TRows{10.25, 19.5, 5};
    QTest::newRow("titles only") << QByteArray("X Y Height\n") << TRows();
    QTest::newRow("two titles") << QByteArray("X Y\n1 2 3\n") << TRows();
    QTest::newRow("empty") << QByteArray() << TRows();
}

void TPeakTextTest::read()
{
    QFETCH(QByteArray, text);
    QFETCH(QVector<float>, rows);
    const QTemporaryDir folder;
    QFile file(folder.filePath(QString::fromUtf8("é.txt")));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text) == text.size());
    file.close();
    Recorded().Clear();
    // The empty path given to ReadPeakList makes it take this one.
    Recorded().paths << file.fileName();

    const auto image = ReadPeakList({});
    QCOMPARE(bool(image), !rows.isEmpty());
    if (image) {
        QCOMPARE(image->width, 3);
        QCOMPARE(QVector<float>(image->array.Read(), image->array.Read() + image->array.count), rows);
    }
    // Titles without peaks still mark a peak file, so no image and no message is expected then.
    const bool isPeakFile = image || text.startsWith("X Y Height");
    QCOMPARE(Recorded().messages, isPeakFile ? QStringList() : QStringList("Error Reading the file " + file.fileName()));
}

/// Nothing is loaded rather than a part of a number. What lies behind the height doesn't matter.
void TPeakTextTest::numbersInPart()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("peaks.txt");
    // An octal escape ends after three digits, so the 234 behind \222 stays text.
    for (const QByteArray number : {"1 234,5", "1\u00a0234,5", "1\222234.5", "12,34.5"}) { // \222: an apostrophe
        Recorded().Clear();
        QVERIFY(WriteWholeFile(path, "X\tY\tHeight\n1\t2\t3\t" + number + "\n\n4\t5\t" + number + "\n"));
        QVERIFY(!ReadPeakList(path));
        QVERIFY2(Recorded().messages.value(0).startsWith("Line 4 of the file"), number);
    }
    Recorded().Clear();
}

TAVRO_TEST(TPeakTextTest)
#include "peaktexttest.moc"
