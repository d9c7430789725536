/*
 * Tests the shift of a wave to another focus and what is built on it: stacks of planes, scattered
 * intensity, a focus for each pixel, and the search for the focus by evenness. ShiftWaveFocus is
 * first checked against a formula and against a lens, and then serves as the reference for the
 * other functions. Wave and Atoms make the input, At and Difference read the results. Messages are
 * recorded globally and cleared before each test, so that refusals can be counted.
 */
#include "core/numbers.h"
#include "documents/image3d.h"
#include "documents/microscope.h"
#include "exitwave/focusscan.h"
#include "exitwave/wave.h"
#include "support/recordinghost.h"
#include "support/test.h"

using TPixel = std::complex<float>;

namespace {

TPixel At(const TImage &image, int x, int y)
{
    const float *const pixel = image.array.PixelPtr(x, y);
    return {pixel[0], pixel[1]};
}

TImage Wave(int width, int height, const std::function<TPixel(int, int)> &value)
{
    TImage wave(width, height, nullptr, 90, kComplex64);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            wave.SetPixelValue(x, y, value(x, y));
    return wave;
}

double Difference(const TImage &a, const TImage &b)
{
    // Compares the complex values, so a wrong phase counts as much as a wrong modulus. The second
    // image must be at least as large as the first.
    double largest = 0;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x)
            largest = std::max(largest, double(std::abs(At(a, x, y) - At(b, x, y))));
    return largest;
}

/// Small atoms: all frequencies.
TImage Atoms(int width, int height)
{
    return Wave(width, height, [=](int x, int y) {
        const double a = std::hypot(x - 0.3 * width, y - 0.4 * height), b = std::hypot(x - 0.7 * width, y - 0.6 * height);
        // The modulus is 1 everywhere, so in focus the object leaves no trace in the intensity.
        return TPixel(std::polar(1.0, std::exp(-a * a) + 0.5 * std::exp(-b * b / 2)));
    });
}

} // namespace

class TWaveFocusTest : public QObject {
    Q_OBJECT
private slots:
    void init() { Recorded().Clear(); }
    void gaussianWave();
    void leaningLens();
    void planes_data();
    void planes();
    void scatteredWave();
    void focusOfEachPixel();
    void unevenness();
    void refusals();
};

/// exp(−r²/8), r in Å, spreads as the formula for Gaussian beams tells, also on skewed axes. A lens that
/// has nothing but this focus does the same.
void TWaveFocusTest::gaussianWave()
{
    for (const float axisAngle : {90.f, 120.f}) {
        // Distance from the pixel (128, 128) in Å. On skewed axes a step down also moves sideways:
        // at 120° each row shifts by −0.5 pixel and is 0.866 pixel high.
        const auto distance = [axisAngle](int x, int y) {
            const double angle = axisAngle / DegreesPerRadian, down = y - 128;
            return 0.2 * std::hypot(x - 128 + down * std::cos(angle), down * std::sin(angle));
        };
        TImage wave = Wave(256, 256, [&](int x, int y) { return std::exp(-float(std::pow(distance(x, y), 2) / 8)); });
        wave.axisAngle = axisAngle;
        TImage shifted(wave), behindLens(wave);
        ShiftWaveFocus(shifted, 1000, 300, 0.2f, 0.2f);
        for (const auto &[x, y] : {std::pair(128, 128), std::pair(140, 128), std::pair(150, 150), std::pair(110, 150)})
            QVERIFY(std::abs(std::abs(At(shifted, x, y)) - 0.7872 * std::exp(-std::pow(distance(x, y), 2) / 12.908))
                    < 1e-4);
        QVERIFY(shifted.isComplex && shifted.InRealSpace());

        TMicroscope lens;
        // What remains is the focus alone. The lens keeps its default wavelength, so this
        // comparison also needs that to be the one for 300 kV.
        lens.cs = lens.focusSpread = lens.convergence = 0;
        lens.aperture = 10;
        lens.startFocus = 1000;
        behindLens.array.FFT();
        behindLens.array *= TransferFunction(lens, 256, 256, 0.2f, 0.2f, axisAngle);
        behindLens.array.IFFT(true, true);
        QVERIFY(Difference(shifted, behindLens) < 1e-4);
        // The shift turns phases and loses no frequency, so the opposite shift must restore the
        // wave.
        ShiftWaveFocus(shifted, -1000, 300, 0.2f, 0.2f);
        QVERIFY(Difference(shifted, wave) < 1e-5);
    }
}

/// What differs with the direction does so in the specimen: the same on skewed axes as on upright ones, whose
/// pixels lie at the same places.
void TWaveFocusTest::leaningLens()
{
    TMicroscope lens;
    lens.cs = lens.focusSpread = lens.convergence = 0;
    lens.aperture = 10;
    lens.astigmatism2 = 600;
    lens.astigmatism2Angle = 20;
    lens.coma = 5000;
    // Makes a Gaussian that is round in Å, whatever the axes, and sends it through the lens.
    // Axes.Way turns pixel steps into a place in the specimen.
    const auto behind = [&](int width, double columns, double rows, float axisAngle) {
        const TAxes axes(columns, rows, axisAngle);
        TImage wave = Wave(width, 256, [&](int x, int y) {
            const DPoint place = axes.Way(DPoint(x - width / 2, y - 128));
            return std::exp(-float(Dot(place, place) / 4));
        });
        wave.array.FFT();
        wave.array *= TransferFunction(lens, width, 256, float(columns), float(rows), axisAngle);
        wave.array.IFFT(true, true);
        return wave;
    };
    // Both waves cover 51.2 Å along a row. The upright one has columns half as wide and rows 0.2 ·
    // sin 120° = 0.173 Å high, so every pixel of the skewed grid falls on one of its own.
    const TImage skewed = behind(256, 0.2, 0.2, 120), upright = behind(512, 0.1, 0.2 * std::sqrt(0.75), 90);
    // The skewed pixel lies 0.2 · (x − y/2) Å to the right, which is 2x − y columns of 0.1 Å. For
    // x = y = 10 both give 1 Å.
    for (int y = -30; y <= 30; y += 5)
        for (int x = -30; x <= 30; x += 5)
            QVERIFY(std::abs(At(skewed, 128 + x, 128 + y) - At(upright, 256 + 2 * x - y, 128 + y)) < 1e-4);
}

void TWaveFocusTest::planes_data()
{
    QTest::addColumn<float>("from");
    QTest::addColumn<float>("to");
    QTest::addColumn<float>("step");
    QTest::addColumn<int>("count");
    QTest::addColumn<float>("usedStep");
    // The step is given without a sign; the order of the ends tells the direction.
    QTest::newRow("upwards") << -100.f << 100.f << 10.f << 21 << 10.f;
    QTest::newRow("downwards") << 100.f << -100.f << 10.f << 21 << 10.f;
    // Both ends must be planes, so the step is adjusted: 95 Å are split into 10 steps of 9.5 Å,
    // which makes 11 planes.
    QTest::newRow("a step that doesn't fit") << 0.f << 95.f << 10.f << 11 << 9.5f;
    QTest::newRow("one plane") << 50.f << 50.f << 10.f << 1 << 10.f;
    // Here the end is not reached. The single plane is at the start, and the step stays as given.
    QTest::newRow("a step beyond the end") << 50.f << 60.f << 100.f << 1 << 100.f;
}

void TWaveFocusTest::planes()
{
    QFETCH(float, from);
    QFETCH(float, to);
    QFETCH(float, step);
    QFETCH(int, count);
    QFETCH(float, usedStep);
    const TImage wave = Atoms(33, 40);
    const TRef<TImage3D> volume = PropagateExitWave(wave, from, to, step, 200, 0.2f, 0.3f);
    QCOMPARE(volume->nz, count);
    QCOMPARE(volume->samplingZ, usedStep);
    QCOMPARE(volume->samplingY, 0.3f);
    QCOMPARE(volume->unitCode, int(kAngstrom));
    for (const int plane : {0, count / 2, count - 1}) {
        TImage expected(wave);
        // A plane at height z is the wave shifted by −z. Going down from 100 in steps of 10, plane
        // 20 lies at −100 and needs a shift of +100.
        ShiftWaveFocus(expected, -(from + (to > from ? plane : -plane) * usedStep), 200, 0.2f, 0.3f);
        QVERIFY(Difference(*volume->GetSection(plane), expected) < 1e-5);
    }
}

void TWaveFocusTest::scatteredWave()
{
    // A wave of 1 has no scattered part, so |ψ − 1|² must vanish at each height.
    const TImage nothing = Wave(16, 16, [](int, int) { return TPixel(1); });
    const TRef<TImage3D> volume = PropagateSWaveModulusSquare(nothing, 0, 100, 50, 300, 0.2f, 0.2f);
    QVERIFY(!volume->isComplex);
    QVERIFY(volume->voxels.MaxValue() < 1e-10f);
    // With start and end at 0 nothing is propagated, so the voxel must be |ψ − 1|² of the wave
    // itself. The pixel (5, 6) is next to the first atom at (4.8, 6.4).
    const TRef<TImage3D> ofAtoms = PropagateSWaveModulusSquare(Atoms(16, 16), 0, 0, 1, 300, 0.2f, 0.2f);
    QVERIFY(std::abs(ofAtoms->VoxelValue(5, 6, 0) - std::norm(At(Atoms(16, 16), 5, 6) - 1.f)) < 1e-5f);
}

/// Every pixel as if the whole wave had been shifted by its focus, also at fine sampling.
void TWaveFocusTest::focusOfEachPixel()
{
    const TImage wave = Atoms(40, 36);
    TImage plate(40, 36);
    // Eight focus values from −50 to 50, mixed so that neighbours differ: pixel (0, 0) gets −50,
    // (1, 0) gets 50 and (0, 1) gets −7.14.
    for (int y = 0; y < 36; ++y)
        for (int x = 0; x < 40; ++x)
            plate.SetPixel(x, y, float(-50 + 100 * ((7 * x + 11 * y) % 8) / 7.0));
    const TRef<TImage> result = ApplyFocusPlate(wave, plate, 300, 0.1f, 0.1f);
    for (int i = 0; i < 8; ++i) {
        const float focus = float(-50 + 100 * i / 7.0);
        TImage shifted(wave);
        ShiftWaveFocus(shifted, focus, 300, 0.1f, 0.1f);
        // The comparison with == finds its pixels because focus is computed by the same
        // expression, rounded to float in the same way.
        for (int y = 0; y < 36; ++y)
            for (int x = 0; x < 40; ++x)
                if (plate.PixelValue(x, y) == focus)
                    QVERIFY(std::abs(At(*result, x, y) - At(shifted, x, y)) < 1e-4f);
    }
    // A plate of one value must do the same as a plain shift of the whole wave.
    plate.array = 30.f;
    TImage shifted(wave);
    ShiftWaveFocus(shifted, 30, 300, 0.1f, 0.1f);
    QVERIFY(Difference(*ApplyFocusPlate(wave, plate, 300, 0.1f, 0.1f), shifted) < 1e-5);
}

/// A thin object can't be seen in focus.
void TWaveFocusTest::unevenness()
{
    // Both cosines have whole periods in 256 pixels, so the wave continues across its edges
    // without a jump.
    TImage wave = Wave(256, 256, [](int x, int y) {
        const double phase = 0.3 * std::cos(TwoPi * (16 * x + 10 * y) / 256) + 0.2 * std::cos(TwoPi * (7 * x - 12 * y) / 256);
        return TPixel(std::polar(1.0, phase));
    });
    // Without a calibration the focus can't be scanned, so the result is empty and one message
    // appears.
    QVERIFY(ScanFocus(wave, -40, 81, 300).empty());
    QCOMPARE(Recorded().messages.size(), 1);
    // 0.02 nm are the 0.2 Å that the shift below is given.
    wave.SetCalibration(0.02, 0.02, kNanometre);
    ShiftWaveFocus(wave, 30, 300, 0.2f, 0.2f);
    const std::vector<double> deviations = ScanFocus(wave, -40, 81, 300);
    QCOMPARE(deviations.size(), std::size_t(81));
    const auto least = std::min_element(deviations.begin(), deviations.end());
    // The scan starts at −40 in steps of 1 Å, so index 10 is −30, which undoes the shift of 30.
    // There the modulus is 1 again and the deviation nearly 0.
    QCOMPARE(int(least - deviations.begin()), 10);
    QVERIFY(*least < 1e-5);
    QVERIFY(deviations.front() > 0.01);
}

void TWaveFocusTest::refusals()
{
    const TImage wave = Atoms(8, 8);
    TImage transform(wave);
    transform.FFT();
    const TImage before(transform);
    // A transform is refused and must be left as it was.
    ShiftWaveFocus(transform, 10, 300, 0.2f, 0.2f);
    QCOMPARE(Difference(transform, before), 0.0);
    TImage same(wave);
    // A voltage of 0 and a negative sampling are refused in turn, both without touching the wave.
    ShiftWaveFocus(same, 10, 0, 0.2f, 0.2f);
    ShiftWaveFocus(same, 10, 300, -1, 0.2f);
    QCOMPARE(Difference(same, wave), 0.0);
    // A step of 0 would never reach the end.
    QVERIFY(!PropagateExitWave(wave, 0, 100, 0, 300, 0.2f, 0.2f));
    QVERIFY(!PropagateExitWave(transform, 0, 100, 10, 300, 0.2f, 0.2f));
    // The plate must have the size of the wave and, as the next line shows, be real.
    QVERIFY(!ApplyFocusPlate(wave, TImage(8, 7), 300, 0.2f, 0.2f));
    QVERIFY(!ApplyFocusPlate(wave, wave, 300, 0.2f, 0.2f));
    TImage plate(8, 8);
    // A finite focus can also be refused for being far too large. The next plate holds NaN and
    // infinity together.
    plate.SetPixel(3, 3, 1e30f);
    QVERIFY(!ApplyFocusPlate(wave, plate, 300, 0.2f, 0.2f));
    plate.SetPixel(3, 3, std::numeric_limits<float>::quiet_NaN());
    plate.SetPixel(0, 0, std::numeric_limits<float>::infinity());
    QVERIFY(!ApplyFocusPlate(wave, plate, 300, 0.2f, 0.2f));
    // One message for each of the nine refused calls above, no more and no fewer.
    QCOMPARE(Recorded().messages.size(), 9);
}

TAVRO_TEST(TWaveFocusTest)
#include "wavefocustest.moc"
