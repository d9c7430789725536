/*
 * Compares the imaging of a wave by a lens with references got in other ways: a slow sum over
 * pairs of frequencies, numbers worked out for a grating, and closed formulas for single lens
 * errors. AtomsInWave makes a wave, CalculateImageFromWave and ImageOfPairs each turn it into an
 * image, and Difference compares the two results. The later tests leave out the image and look at
 * the transfer function itself, which holds exp(−iχ), so that its phase has to be negated before
 * it is compared with χ. Each test sets up its own microscope, so their order doesn't matter.
 */
#include "core/numbers.h"
#include "documents/image.h"
#include "documents/microscope.h"
#include "exitwave/wave.h"
#include "exitwave/wavecorrection.h"
#include "support/recordinghost.h"
#include "support/test.h"

using TPixel = std::complex<float>;
using TNumber = std::complex<double>;

namespace {

/// 1 and a few atoms as small as pixels, so that all frequencies are there.
TArray AtomsInWave(int width, int height, double strength)
{
    TArray wave(width, height, TArray::kComplex);
    for (int i = 0; i < wave.count; ++i) {
        double phase = 0;
        for (const auto &[x, y] : {std::pair(0.5, 0.5), {0.3, 0.7}, {0.35, 0.65}}) {
            // Places are fractions of the size, so an atom may lie between pixels: 0.3 of 32
            // columns is 9.6. The Gaussian has a standard deviation of one pixel.
            const double dx = i % width - x * width, dy = i / width - y * height;
            phase += strength * std::exp(-(dx * dx + dy * dy) / 2);
        }
        // The modulus falls where the phase rises, so the wave is not a pure phase object. At the
        // centre of a lone atom of strength 1.5 the phase is 1.5 and the modulus 0.85.
        reinterpret_cast<TPixel *>(wave.Write())[i] = TPixel(std::polar(1 - phase / 10, phase));
    }
    return wave;
}

/// The sum over all pairs of frequencies, term by term as in textbooks.
TArray ImageOfPairs(const TArray &wave, const TMicroscope &m, double samplingX, double samplingY)
{
    struct TWave {
        int i, j;
        double x, y, squared;
        TNumber amplitude;
    };
    const int width = wave.width, height = wave.height;
    const double gx = 1 / (width * samplingX), gy = 1 / (height * samplingY), lambda = m.wavelength;
    // The microscope holds half widths at half maximum. A Gaussian exp(−x²/2s²) has fallen to half
    // at x = s·√(2 ln 2), and exp(−x²/t²) at x = t·√(ln 2), hence the two different divisors. The
    // envelope below relies on these two forms.
    const double spread = m.focusSpread / std::sqrt(2 * std::log(2)), tilt = m.convergence / std::sqrt(std::log(2));
    const auto radians = [](double degrees) { return degrees * Pi / 180; };
    TArray spectrum = wave;
    spectrum.FFT();
    std::vector<TWave> waves;
    // Here j counts upwards while the rows of the spectrum count downwards, so the two ranges are
    // mirrored. With 32 rows j runs from −15 to 16 and the row −j from −16 to 15, which visits
    // each frequency once. With 27 rows both run from −13 to 13.
    for (int j = (height - 1) / 2 * -1; j <= height / 2; ++j)
        for (int i = width / 2 * -1; i <= (width - 1) / 2; ++i) {
            // The aperture has its own centre, apart from the optic axis from which the phase
            // below is measured. A frequency that is blocked here takes part in no pair, which
            // also shortens the double loop.
            const double fromCentre = std::hypot((i - m.apertureCentreH) * gx, (j - m.apertureCentreK) * gy);
            if (fromCentre < m.innerAperture || fromCentre > m.aperture)
                continue;
            const double x = (i - m.opticAxisH) * gx, y = (j - m.opticAxisK) * gy;
            const double k = std::hypot(x, y), azimuth = std::atan2(y, x);
            // All terms are phases in radians, with lengths in Å and k in 1/Å. The terms in k² and
            // k⁴ come from focus and cs, and the angular ones repeat after a half turn, a third of
            // a turn and a full turn.
            const double chi = Pi * lambda * m.startFocus * k * k + Pi / 2 * m.cs * std::pow(lambda, 3) * std::pow(k, 4)
                + Pi / 3 * m.cs5 * std::pow(lambda, 5) * std::pow(k, 6)
                + Pi / 2 * lambda * m.astigmatism2 * k * k * std::cos(2 * (azimuth - radians(m.astigmatism2Angle)))
                + 2 * Pi / 3 * lambda * lambda * m.astigmatism3 * k * k * k
                    * std::cos(3 * (azimuth - radians(m.astigmatism3Angle)))
                + Pi * lambda * lambda * m.coma * k * k * k * std::cos(azimuth - radians(m.comaAngle));
            // The row is −j because j points upwards. The spectrum keeps its zero frequency in the
            // corner, so negative indices have to wrap around.
            const float *const pixel = spectrum.ElementPtrWrapped(i, -j);
            // Dividing by the number of pixels makes each amplitude the share of one plane wave: a
            // wave of 1 everywhere gives 1 at frequency 0.
            waves.push_back({i, j, x, y, k * k, TNumber(pixel[0], pixel[1]) / double(wave.count) * std::polar(1.0, -chi)});
        }
    std::vector<TNumber> sums(wave.count);
    // Every ordered pair counts, also a wave with itself. The pairs (a, b) and (b, a) give
    // conjugate terms at opposite frequencies, which is what makes the image real.
    for (const TWave &a : waves)
        for (const TWave &b : waves) {
            const int i = a.i - b.i, j = a.j - b.j;
            // A difference of half the size or more has no unambiguous place in the image's
            // spectrum and would fold back onto another frequency. With 32 columns differences
            // from −15 to 15 are kept, with 31 columns the same.
            if (2 * std::abs(i) >= width || 2 * std::abs(j) >= height)
                continue;
            // Proportional to the slope of χ along k, divided by k. Focus and cs enter here, but
            // cs5, astigmatism and coma do not, so the source size is not damped by those.
            const double ta = Pi * tilt * (m.startFocus + m.cs * lambda * lambda * a.squared);
            const double tb = Pi * tilt * (m.startFocus + m.cs * lambda * lambda * b.squared);
            const double difference = a.squared - b.squared;
            // The last three terms are the squared length of the vector ta·a − tb·b. For a pair of
            // equal frequencies everything cancels and the envelope is 0, so that neither spread
            // changes the mean intensity.
            const double envelope = Pi * Pi / 2 * lambda * lambda * spread * spread * difference * difference
                + ta * ta * a.squared + tb * tb * b.squared - 2 * ta * tb * (a.x * b.x + a.y * b.y);
            const double direction = radians(m.vibrationAngle);
            // The difference vector is turned into the axes of the vibration, so that each
            // amplitude damps its own direction. An angle of 0 puts vibrationX along the rows.
            const double along = i * gx * std::cos(direction) + j * gy * std::sin(direction);
            const double across = j * gy * std::cos(direction) - i * gx * std::sin(direction);
            const double shaken = Pi * Pi * (std::pow(m.vibrationX * along, 2) + std::pow(m.vibrationY * across, 2));
            // Vibration acts on the finished intensity, hence on the difference of the two
            // frequencies. Its factor is taken as 0 from an exponent of 9 on, where it would be
            // about 0.00012. The row index −j turns the upward count back into rows.
            sums[WrappedIndex(-j, height) * width + WrappedIndex(i, width)] +=
                a.amplitude * std::conj(b.amplitude) * std::exp(-envelope) * (shaken < 9 ? std::exp(-shaken) : 0);
        }
    TArray image(width, height, TArray::kComplex);
    std::copy(sums.begin(), sums.end(), reinterpret_cast<TPixel *>(image.Write()));
    // The sums are the spectrum of the intensity, not of a wave, so the modulus after the
    // transform is the image itself and must not be squared.
    image.IFFT(true, false);
    image.ToModulus(false);
    return image;
}

double Difference(const TArray &a, const TArray &b)
{
    // Arrays of different sizes give 1e30, which fails any tolerance and also keeps the loop from
    // reading past the shorter one.
    double largest = a.count == b.count ? 0 : 1e30;
    for (int i = 0; i < a.count && largest < 1e30; ++i)
        largest = std::max(largest, std::abs(double(a.Read()[i]) - double(b.Read()[i])));
    return largest;
}

} // namespace

class TLensTest : public QObject {
    Q_OBJECT
private slots:
    void nonLinear_data();
    void nonLinear();
    void grating_data();
    void grating();
    void emptyWave();
    void transferFunction();
    void directions();
    void replacedCorrections();
};

void TLensTest::nonLinear_data()
{
    QTest::addColumn<QSize>("size");
    QTest::addColumn<TMicroscope>("microscope");
    // Each row starts from a default microscope, so a change made for one row can't leak into the
    // next.
    const auto row = [](const char *name, QSize size, const std::function<void(TMicroscope &)> &change) {
        TMicroscope microscope;
        change(microscope);
        QTest::newRow(name) << size << microscope;
    };
    row("as it is", {32, 32}, [](TMicroscope &) {});
    // Even sizes have a frequency at the very edge without an opposite partner, odd sizes don't,
    // so the wrapping differs.
    row("odd sizes", {31, 27}, [](TMicroscope &) {});
    row("no spreads", {32, 24}, [](TMicroscope &m) { m.focusSpread = m.convergence = 0; });
    row("far from focus, wide source", {36, 36}, [](TMicroscope &m) {
        m.startFocus = -3000;
        m.convergence = 0.0005f;
    });
    // With pixels of 0.2 and 0.25 Å the highest frequencies are 2.5 and 2 per Å, so this aperture
    // lets the edges of the spectrum through.
    row("wide aperture", {36, 36}, [](TMicroscope &m) { m.aperture = 3; });
    row("all at once", {32, 30}, [](TMicroscope &m) {
        m.astigmatism2 = 200, m.astigmatism2Angle = 20, m.astigmatism3 = 3000, m.astigmatism3Angle = 40;
        m.coma = 2000, m.comaAngle = 70, m.cs5 = 1e7f;
        m.opticAxisH = 2, m.opticAxisK = -1, m.apertureCentreH = 1, m.apertureCentreK = 2, m.innerAperture = 0.2f;
        m.vibrationX = 0.3f, m.vibrationY = 0.8f, m.vibrationAngle = 30;
    });
}
Q_DECLARE_METATYPE(TMicroscope)

void TLensTest::nonLinear()
{
    QFETCH(QSize, size);
    QFETCH(TMicroscope, microscope);
    // A weak object, whose image comes almost wholly from pairs with the unscattered wave, and a
    // strong one, where scattered waves interfere with each other.
    for (const double strength : {0.1, 1.5}) {
        const TArray wave = AtomsInWave(size.width(), size.height(), strength);
        TArray image;
        // The two samplings differ so that exchanged axes would show.
        CalculateImageFromWave(wave, microscope, 0.2f, 0.25f, image, false);
        QVERIFY(Difference(image, ImageOfPairs(wave, microscope, 0.2, 0.25)) < 2e-4);
    }
}

/// A phase grating, calculated by hand.
void TLensTest::grating_data()
{
    QTest::addColumn<float>("strength");
    QTest::addColumn<float>("focus");
    QTest::addColumn<float>("spread");
    QTest::addColumn<bool>("linear");
    QTest::addColumn<QVector<double>>("values"); // at x = 0 and 4, and the mean
    // Half the difference between crest and trough is 0.0612 in both modes, as it comes from
    // interference with the unscattered wave. The mean differs: the full sum keeps 1 + 0.2²/2 =
    // 1.02.
    QTest::newRow("linear") << 0.2f << -600.f << 60.f << true << QVector<double>{1.0679, 0.9456, 1.0034};
    QTest::newRow("non-linear") << 0.2f << -600.f << 60.f << false << QVector<double>{1.0930, 0.9706, 1.0200};
    // With all interference damped away, the intensities simply add up to 1 + 1²/2 = 1.5
    // everywhere.
    QTest::newRow("no interference left") << 1.f << -3000.f << 30.f << false << QVector<double>{1.5, 1.5, 1.5};
}

void TLensTest::grating()
{
    QFETCH(float, strength);
    QFETCH(float, focus);
    QFETCH(float, spread);
    QFETCH(bool, linear);
    QFETCH(QVector<double>, values);
    TMicroscope microscope;
    microscope.startFocus = focus;
    microscope.focusSpread = spread;
    microscope.convergence = 0.0005f;
    TArray wave(128, 64, TArray::kComplex), image;
    // One period is 8 columns, so x = 0 lies on a crest and x = 4 in a trough. All rows are equal,
    // and the row 7 read below could be any other.
    for (int i = 0; i < wave.count; ++i)
        reinterpret_cast<TPixel *>(wave.Write())[i] = {1, float(strength * std::cos(TwoPi * 16 * (i % 128) / 128))};
    CalculateImageFromWave(wave, microscope, 0.2f, 0.2f, image, linear);
    // The looser limit is for the row at −3000, where interference is nearly but not exactly gone.
    const double tolerance = focus < -2000 ? 0.005 : 1e-4;
    QVERIFY(std::abs(image.ValueAt(0, 7) - values[0]) < tolerance);
    QVERIFY(std::abs(image.ValueAt(4, 7) - values[1]) < tolerance);
    QVERIFY(std::abs(image.Mean() - values[2]) < tolerance);
}

void TLensTest::emptyWave()
{
    TArray wave(16, 9, TArray::kComplex), image;
    CalculateImageFromWave(wave, {}, 0.2f, 0.2f, image, false);
    QCOMPARE(image.Max(), 0.f);
    // A wave of 1 has nothing but frequency 0, so no lens error can change its intensity, and both
    // modes must give exactly that back.
    wave = 1.f;
    for (const bool linear : {false, true}) {
        CalculateImageFromWave(wave, {}, 0.2f, 0.2f, image, linear);
        QVERIFY(std::abs(image.Max() - 1) < 1e-6 && std::abs(image.Min() - 1) < 1e-6);
    }
}

/// With half widths and without a phase plate, along the middle row.
void TLensTest::transferFunction()
{
    TMicroscope microscope;
    microscope.aperture = 2.5f;
    TImage ctf(1024, 1024);
    CalculateCTF(ctf, microscope, 0.2f, 0.2f);
    // A column lies (column − 512) / 204.8 per Å from the centre: 552 is 0.195 and 712 is 0.977.
    // The values are sin χ with the damping included, which is why the imaginary part is negated.
    const std::pair<int, double> sines[] = {{552, -0.9626}, {592, 0.7372}, {612, 0.9679}, {652, -0.8537}, {712, -0.2685}};
    for (const auto &[column, value] : sines)
        QVERIFY(std::abs(-ctf.ImagAt(column, 512) - value) < 1e-4);
    QCOMPARE(ctf.samplingX, float(1 / (1024 * 0.2)));
    QCOMPARE(ctf.unitCode, int(kPerAngstrom));
    TImage oblong(24, 16);
    CalculateCTF(oblong, microscope, 0.2f, 0.3f);
    // Each axis takes its own size and sampling, here 1 / (16 · 0.3) = 0.208.
    QCOMPARE(oblong.samplingY, float(1 / (16 * 0.3)));

    // Nothing is left beyond the aperture, nor where a plate blocks, unless it is switched off.
    microscope.focusSpread = microscope.convergence = 0;
    microscope.phasePlate = TPhasePlate(0.5f, 0.1f, 0.2f, 1, 0.1f);
    for (const bool active : {true, false}) {
        microscope.phasePlate->active = active;
        CalculateCTF(ctf, microscope, 0.2f, 0.2f);
        QCOMPARE(ctf.GetModulusAt(512 + 200, 512) < 0.5, active);
        QVERIFY(ctf.GetModulusAt(512 - 200, 512) > 0.999);
        QCOMPARE(ctf.GetModulusAt(512 + 513 - 1, 512), 0.f);
    }
}

/// A tilted, astigmatic lens as one sees it in a picture: upwards and counter-clockwise.
void TLensTest::directions()
{
    TMicroscope microscope;
    microscope.cs = microscope.startFocus = 0;
    microscope.focusSpread = microscope.convergence = 0;
    // 256 pixels of 0.2 Å make 51.2 Å, so 100 pixels from the centre are 100 / 51.2 = 1.95 per Å,
    // well within the aperture of 3.
    const double k = 100 / 51.2, lambda = microscope.wavelength;
    // The microscope is captured by reference, so each call sees the changes made since. y counts
    // upwards here and is subtracted from the row. A phase is known up to full turns, so the
    // errors below are kept small.
    const auto phaseAt = [&microscope](int x, int y) {
        TImage ctf(256, 256);
        CalculateCTF(ctf, microscope, 0.2f, 0.2f);
        return -double(ctf.PhaseAt(128 + x, 128 - y));
    };
    microscope.aperture = 3;
    microscope.coma = 100;
    microscope.comaAngle = 90;
    // Coma is odd: along its angle the cosine is 1, and opposite to it −1, so the phase changes
    // sign below the centre.
    const double coma = Pi * lambda * lambda * 100 * k * k * k;
    QVERIFY(std::abs(phaseAt(0, 100) - coma) < 1e-4);
    QVERIFY(std::abs(phaseAt(0, -100) + coma) < 1e-4);
    microscope.coma = 0;
    microscope.astigmatism2 = 10;
    microscope.astigmatism2Angle = 45;
    QVERIFY(std::abs(phaseAt(60, 80) - Pi / 2 * lambda * 10 * k * k * 0.96) < 1e-4); // cos 2(53.13° − 45°)
    microscope.astigmatism2 = 0;
    microscope.startFocus = 20;
    microscope.opticAxisK = 30;
    QVERIFY(std::abs(phaseAt(0, 30)) < 1e-6);
    // The phase is measured from the optic axis, 30 pixels above. The centre is thus 0.3 k away
    // from it, and 0.3² = 0.09.
    QVERIFY(std::abs(phaseAt(0, 0) - Pi * lambda * 20 * 0.09 * k * k) < 1e-4);
}

/// The errors of both lenses pass the wave one after the other.
void TLensTest::replacedCorrections()
{
    TShownMicroscope first;
    first.SetHighVoltage(300);
    // Damping depends on the focus, and a correction that turns phases can't undo it, so the
    // spreads must be 0 for the two spectra to agree.
    first.cs = first.focusSpread = first.convergence = 0;
    first.aperture = 10;
    first.startFocus = 40;
    first.astigmatism2 = 30, first.astigmatism2Angle = 10;
    first.astigmatism3 = 900, first.astigmatism3Angle = 25;
    first.coma = 500, first.comaAngle = -70;
    const TWaveCorrection found{15, 20, 50, 700, 80, 300, 100};
    TShownMicroscope both = first;
    // Nothing is replaced by the errors found, so they come on top of those of the first lens.
    ReplaceCorrection(both, {}, found);

    TArray spectrum = TransferFunction(both.InAngstrom(), 24, 16, 2, 3);
    // Takes the errors found out of the joint transfer function, which must leave that of the
    // first lens alone. The 300 has to match the high voltage set above, as phases depend on the
    // wavelength.
    CorrectWaveSpectrum(spectrum, found, 300, 2, 3);
    const TArray expected = TransferFunction(first.InAngstrom(), 24, 16, 2, 3);
    // Each element is complex and takes two floats.
    for (int i = 0; i < 2 * expected.count; ++i)
        QVERIFY(std::abs(spectrum.Read()[i] - expected.Read()[i]) < 1e-4);
}

TAVRO_TEST(TLensTest)
#include "lenstest.moc"
