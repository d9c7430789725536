/*
 * Checks the electron-optical numbers of a microscope, the conversion between beam tilts and
 * reciprocal pixels, the mask of a phase plate, and how microscopes and reconstruction settings
 * are stored and copied. The storage tests work through QSettings and the shared objects
 * MicroscopeList, DefaultMicroscope and ReconstructionSetup(), so what one test leaves there is
 * seen by the next. Entries and the setup hold millimetres, the microscope used for computing
 * holds angstroms.
 */
#include "documents/reconstructionsetup.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QFile>
#include <QSettings>

using TPixel = std::complex<float>;

class TMicroscopeTest : public QObject {
    Q_OBJECT
private slots:
    void voltages();
    void tilts_data();
    void tilts();
    void phasePlate();
    void storedList();
    void settingsThatCannotBeWritten();
    void storedDefault();
    void setupTables();
};

void TMicroscopeTest::voltages()
{
    TMicroscope microscope;
    // A microscope made without arguments starts at 300 kV. Wavelengths are relativistic and in
    // angstroms.
    QCOMPARE(microscope.wavelength, 0.019686453f);
    QCOMPARE(microscope.interactionConstant, 0.00065272185f);
    microscope.SetHighVoltage(200);
    QCOMPARE(microscope.wavelength, 0.025078041f);
    QCOMPARE(microscope.interactionConstant, 0.00072894152f);
    QCOMPARE(float(ElectronWavelength(200)), 0.025078041f);
}

void TMicroscopeTest::tilts_data()
{
    QTest::addColumn<double>("h");
    QTest::addColumn<double>("k");
    QTest::addColumn<double>("degrees");
    QTest::newRow("right") << 3.0 << 0.0 << 0.0;
    QTest::newRow("up") << 0.0 << 3.0 << 90.0;
    QTest::newRow("left") << -3.0 << 0.0 << 180.0;
    QTest::newRow("down") << 0.0 << -3.0 << -90.0;
    // Scaled by the pixel sizes both components are -0.03, hence 225 degrees; the bare indices
    // would give about 243. It is 225 and not -135 although straight down is -90, so the angles
    // run upwards from -90.
    QTest::newRow("down and left") << -3.0 << -6.0 << 225.0;
}

/// Pixels that are twice as wide as high.
void TMicroscopeTest::tilts()
{
    QFETCH(double, h);
    QFETCH(double, k);
    QFETCH(double, degrees);
    const double wavelength = 0.02, du = 0.01, dv = 0.005;
    QCOMPARE(TiltAzimuth(h, k, du, dv), degrees);
    const double mrad = TiltAngle(h, k, wavelength, du, dv) * 1000;
    // For h = 3 and k = 0 the angle is 0.02 * 0.03 = 0.0006 rad, or 0.6 mrad; the factor 20 is the
    // wavelength times 1000.
    QVERIFY(std::abs(mrad - 20 * std::hypot(h * du, k * dv)) < 1e-4);
    double newH = 0, newK = 0;
    TiltToReciprocal(mrad, degrees, wavelength, du, dv, newH, newK);
    QVERIFY(std::hypot(newH - h, newK - k) < 1e-9);
}

/// Told in the picture of the mask, whose rows count downwards.
void TMicroscopeTest::phasePlate()
{
    const auto at = [](const TArray &mask, int x, int y) {
        const float *const pixel = mask.PixelPtr(50 + x, 40 - y);
        return TPixel(pixel[0], pixel[1]);
    };
    const TPhasePlate plate(0.5f, 0.1f, 0.2f, 2, 0.04f); // bars to the right and up
    const TArray upright = MakeApertureMask(101, 80, TAxes(0.01, 0.01, 90), 90, plate);
    // The phase is told in units of pi: 0.5 gives the factor i inside the hole, and the 1 used
    // further down gives -1.
    QVERIFY(std::abs(at(upright, 0, 5) - TPixel(0, 1)) < 1e-6f);
    // At 0.01 per pixel the ring blocks radii from 10 to 20 pixels, so 15 is dark and 30 is clear.
    // A bar 0.04 wide reaches 2 pixels to either side of its axis: y = 2 is blocked, y = 3 passes.
    const struct {
        int x, y;
        float passes;
    } places[] = {{-15, 0, 0}, {-30, 0, 1}, {0, -30, 1}, {30, 0, 0}, {30, 2, 0}, {30, 3, 1}, {0, 30, 0}, {3, 30, 1}};
    for (const auto &[x, y, passes] : places)
        QCOMPARE(at(upright, x, y), TPixel(passes));

    const TArray turned = MakeApertureMask(101, 80, TAxes(0.01, 0.01, 90), 120, plate); // to 30 and 120 degrees
    QCOMPARE(at(turned, 26, 15), TPixel(0));
    QCOMPARE(at(turned, -15, 26), TPixel(0));
    QCOMPARE(at(turned, 30, 0), TPixel(1));

    // Without a ring only the hole is left.
    const TArray hole = MakeApertureMask(101, 80, TAxes(0.01, 0.01, 90), 90, TPhasePlate(1, 0.1f, 0.1f, 0, 0));
    QVERIFY(std::abs(at(hole, 9, 0) - TPixel(-1)) < 1e-6f);
    QCOMPARE(at(hole, 11, 0), TPixel(1));
}

void TMicroscopeTest::storedList()
{
    QSettings().clear();
    // Reading from empty settings fills the list with six built-in entries and stores them too,
    // which the check of mVoltage relies on. Arrays in QSettings count from 1, so key 4 is entry
    // 3.
    ReadMicroscopeList();
    QCOMPARE(MicroscopeList.size(), std::size_t(6));
    QCOMPARE(MicroscopeList[3].name, QString("ARM"));
    QCOMPARE(QSettings().value("microscopes/4/mVoltage").toDouble(), 800.0);

    // A row that can't be used doesn't take the others with it.
    const MicroscopeEntry titan{"März", 200, 1.2f, 5, 30, 0.1f, 2};
    SetMicroscopeList({{"broken", 0}, titan});
    MicroscopeList.clear();
    QSettings().setValue("microscopes/size", 2'000'000'000); // damaged
    // Reading has to end with the rows that exist, whatever size is stored.
    ReadMicroscopeList();
    QCOMPARE(MicroscopeList.size(), std::size_t(1));
    QCOMPARE(MicroscopeList[0].name, titan.name);
    QCOMPARE(MicroscopeList[0].cs5, titan.cs5);

    SetMicroscopeList({{"broken", 0}});
    // With no usable row left, the six built-in entries come back.
    ReadMicroscopeList();
    QCOMPARE(MicroscopeList.size(), std::size_t(6));
}

/// Nothing can be written below a file.
void TMicroscopeTest::settingsThatCannotBeWritten()
{
    const QString folder = qEnvironmentVariable("XDG_CONFIG_HOME"), file = folder + "/file";
    QVERIFY(QFile(file).open(QIODevice::WriteOnly));
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, file);
    Recorded().Clear();
    const bool isListStored = SetMicroscopeList({{"mine"}}), isDefaultStored = SetDefaultMicroscope({"mine"});
    // The path is put back before the first check, because a failing QVERIFY leaves the function
    // at once and later tests would still store below the file.
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, folder);
    QVERIFY(!isListStored && !isDefaultStored);
    QCOMPARE(Recorded().messages.size(), 2);
    QCOMPARE(MicroscopeList[0].name, QString("mine")); // they can be used all the same
    QVERIFY(SetMicroscopeList({{"mine"}}) && SetDefaultMicroscope({}));
}

void TMicroscopeTest::storedDefault()
{
    SetDefaultMicroscope({"mine", 200, 1.2f, 3, 25, 0.4f, 1.1f});
    // Both shared objects are emptied, so that the values checked below have to come from the
    // settings.
    DefaultMicroscope = {};
    ReconstructionSetup().microscope = {};
    ReadDefaultMicroscope();
    QCOMPARE(DefaultMicroscope.name, QString("mine"));
    // 1.2 mm are 12,000,000 angstroms and 0.4 mrad are 0.0004 rad.
    QCOMPARE(DefaultMicroscope.cs, 12'000'000.f);
    QCOMPARE(DefaultMicroscope.convergence, 0.0004f);
    QCOMPARE(DefaultMicroscope.wavelength, 0.025078041f);
    QCOMPARE(ReconstructionSetup().microscope.cs, 1.2f);
    QCOMPARE(DefaultMicroscopeEntry().cs, 1.2f);
    QCOMPARE(DefaultMicroscopeEntry().divergence, 0.4f);

    const TMicroscope computing = ReconstructionSetup().microscope.InAngstrom();
    QCOMPARE(computing.cs5, 3e7f);
    QCOMPARE(computing.convergence, 0.0004f);
    SetDefaultMicroscope({});
}

void TMicroscopeTest::setupTables()
{
    TReconstructionSetup setup;
    setup.increment = 2;
    setup.AllocateImageTables(3);
    setup.imageShiftTable = {{1, 2}, {3, 4}, {5, 6}};
    QCOMPARE(setup.foundFocusTable, (std::vector<float>{-2400, -2360, -2320}));
    setup.exitWaveImage = TRef<TImage>::Adopt(new TImage(4, 4));

    // Copying duplicates the tables but leaves the exit wave behind; assignment even drops one
    // that the target already had.
    TReconstructionSetup copy = setup;
    copy.foundFocusTable[1] = 0;
    QCOMPARE(setup.foundFocusTable[1], -2360.f);
    QCOMPARE(copy.imageShiftTable[2].x, 5.0);
    QVERIFY(!copy.exitWaveImage);
    copy.exitWaveImage = setup.exitWaveImage;
    copy = setup;
    QVERIFY(!copy.exitWaveImage);

    setup.seriesDirectory = "folder";
    setup.wienerFilter = true;
    setup.Reset();
    QVERIFY(!setup.exitWaveImage && setup.foundFocusTable.empty());
    QCOMPARE(setup.seriesDirectory, QString("folder"));
    QVERIFY(setup.wienerFilter);
    // The table is empty after Reset, yet a copy has three entries again, so its size doesn't come
    // from the vector copied.
    QCOMPARE(TReconstructionSetup(setup).foundFocusTable.size(), std::size_t(3));
}

// The moc output is included below because a class with Q_OBJECT is declared in a source file and
// not in a header.
TAVRO_TEST(TMicroscopeTest)
#include "microscopetest.moc"
