/*
 * Checks how an axis from a file, given as its first position, its step and the text of its unit,
 * is brought to one of the program's units, and how two such axes calibrate an image. AxisInUnit()
 * scales one axis, and Calibrate() takes two of its results and has to settle on one unit for both
 * directions. Qt Test calls a slot whose name ends in _data first, to fill the rows that its
 * namesake then runs through.
 */
#include "fileformats/fileaxes.h"
#include "fileformats/formats.h"
#include "support/test.h"

class TFileAxesTest : public QObject {
    Q_OBJECT
private slots:
    void units_data();
    void units();
    void twoAxes_data();
    void twoAxes();
    void fallingAxis();
};

void TFileAxesTest::units_data()
{
    QTest::addColumn<int>("code");
    QTest::addColumn<double>("step"); ///< of 2 in the unit
    QTest::addColumn<QString>("foreign");
    // The name of a row is also the input: units() reads the unit back from the tag, so renaming a
    // row changes what is tested.
    const auto add = [](const char *unit, int code, double step, const char *foreign = "") {
        QTest::newRow(unit) << code << step << QString::fromUtf8(foreign);
    };
    add("", kPixels, 2);
    add("pixels", kPixels, 2);
    add("Å", kAngstrom, 2);
    add("[n_m]", kNanometre, 2);
    add("µm", kNanometre, 2000);
    add("[m]", kNanometre, 2e9);
    add("1/m", kPerNanometre, 2e-9);
    add("1/µm", kPerNanometre, 0.002);
    add("[n_m^-1]", kPerNanometre, 2);
    add("A^-1", kPerAngstrom, 2);
    add("Å⁻¹", kPerAngstrom, 2);
    add("1 / nm", kPerNanometre, 2);
    add("keV", kElectronVolt, 2000);
    add("meV", kElectronVolt, 0.002);
    add("[m_rad]", kPixels, 2, "mrad");
    add("s^-1", kPixels, 2, "s^-1");
}

void TFileAxesTest::units()
{
    QFETCH(int, code);
    QFETCH(double, step);
    QFETCH(QString, foreign);
    const TFileAxis axis = AxisInUnit(1, 2, QString::fromUtf8(QTest::currentDataTag()));
    QCOMPARE(axis.unit, code);
    QCOMPARE(axis.step, step);
    // The axis starts at 1 with a step of 2, and one factor must scale both: 1000 and 2000 for µm.
    QCOMPARE(axis.first, step / 2);
    QCOMPARE(axis.foreignUnit, foreign);
}

void TFileAxesTest::twoAxes_data()
{
    QTest::addColumn<QString>("unitX");
    QTest::addColumn<QString>("unitY");
    QTest::addColumn<float>("samplingY"); ///< 0 when they have nothing in common
    QTest::newRow("equal") << "nm" << "nm" << 3.0f;
    QTest::newRow("micrometres beside nanometres") << "nm" << "um" << 3000.0f;
    QTest::newRow("nanometres beside Angstrom") << "A" << "nm" << 30.0f;
    QTest::newRow("reciprocal") << "1/A" << "1/nm" << 0.3f;
    QTest::newRow("foreign") << "mrad" << "mrad" << 3.0f;
    QTest::newRow("length and energy") << "nm" << "eV" << 0.0f;
    QTest::newRow("angle and pixels") << "mrad" << "" << 0.0f;
}

/// An image has one unit, and pixels of a size.
void TFileAxesTest::twoAxes()
{
    QFETCH(QString, unitX);
    QFETCH(QString, unitY);
    QFETCH(float, samplingY);
    TImage image(2, 2);
    // The step along y is negative, yet the sampling is expected positive and in the unit of x: 3
    // µm beside nm give 3000.
    const bool hasCommonUnit = Calibrate(image, AxisInUnit(0, 2, unitX), AxisInUnit(0, -3, unitY));
    QCOMPARE(hasCommonUnit, samplingY != 0);
    QCOMPARE(image.samplingX, hasCommonUnit ? 2.0f : 1.0f);
    QCOMPARE(image.samplingY, hasCommonUnit ? samplingY : 1.0f);
    QCOMPARE(image.unitX, hasCommonUnit ? unitX : "Pixels");
}

/// A spectrum over the wavelength, from 900 nm down.
void TFileAxesTest::fallingAxis()
{
    const float values[] = {1, 2, 3};
    TImage row(3, 1, values);
    const TFileAxis axis = AxisInUnit(0.9, -0.1, "um");
    QVERIFY(Calibrate(row, axis, axis));
    // The values stood at 900, 800 and 700 nm. Turned round, they rise from 0.9 - 2 * 0.1 = 0.7
    // µm.
    QCOMPARE(Values(row.array), (TFloats{3, 2, 1}));
    QCOMPARE(row.samplingX, 100.0f);
    QCOMPARE(row.xOrigin, 700.0f);
}

TAVRO_TEST(TFileAxesTest)
#include "fileaxestest.moc"
