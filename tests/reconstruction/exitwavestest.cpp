/*
 * Makes series of images from a wave or phase that is known, spoils them with drift, noise, wrong
 * foci or a stop, and checks how much of the truth comes back. Typically WaveOf turns a phase into
 * a wave, ImagesOf or DriftingField takes images of it, and AlignSeries or ReconstructExitWave
 * gets these with a setup. The setup is input and output at once, as found foci and shifts come
 * back in its tables. Recorded() keeps log, messages and answers to questions, and init resets it
 * before each test.
 */
#include "core/numbers.h"
#include "core/report.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "reconstruction/correlation.h"
#include "reconstruction/gerchbergsaxton.h"
#include "reconstruction/preparation.h"
#include "reconstruction/schiske.h"
#include "reconstruction/shifts.h"
#include "reconstruction/transportofintensity.h"
#include "simulatedseries.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

namespace {

using TSeries = std::vector<TRef<TImage>>;

// Gives 1 for images that differ by a positive factor only, and a negative value for reversed
// contrast. An image of zeros leads to 0 / 0, which is no number and fails the comparison with a
// limit.
double Correlation(TImage a, TImage b)
{
    return a.DotProduct(b, true) / std::sqrt(a.DotProduct(a, true) * b.DotProduct(b, true));
}

/// Remembers the fits, and can stop the run.
class TFits : public TRunWatcher {
public:
    explicit TFits(int stopAt = -1) : mStopAt(stopAt) {}
    void Label(const QString &) override { Count(); }
    void AddPoint(int, double chiSquare) override
    {
        values.push_back(chiSquare);
        Count();
    }
    std::vector<double> values;

private:
    void Count()
    {
        // Labels and points share one count that starts at 0, so mStopAt names the call that
        // raises the global StopFlag, and the default of -1 is never met. AddPoint stores its
        // value before it counts, so the point that stops the run is kept.
        if (mCalls++ == mStopAt)
            StopFlag = true;
    }
    int mCalls = 0;
    const int mStopAt;
};

bool HoldsNumbers(const TImage &image)
{
    const float *const values = image.array.Read();
    return std::all_of(values, values + image.array.FloatCount(), [](float v) { return std::isfinite(v); });
}

/// Each image has moved by the drift against the one before.
void CheckShifts(const TSeries &images, const std::vector<DPoint> &shifts, const DPoint &drift = {2, 4},
                 double most = 0.5)
{
    QCOMPARE(shifts.size(), images.size());
    // A shift moves an image back onto the first, so its sum with the drift so far is near zero:
    // with (2, 4), image 3 should have (-6, -12).
    for (size_t i = 0; i < shifts.size(); ++i)
        QVERIFY2(Length(shifts[i] + double(i) * drift) < most,
                 qPrintable(QString("%1: %2, %3").arg(i).arg(shifts[i].x).arg(shifts[i].y)));
}

/// With both methods, when no shifts are known.
void CheckAlignment(const TSeries &images, TReconstructionSetup &setup, const DPoint &drift = {2, 4}, double most = 0.5,
                    const IRect *region = nullptr)
{
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        // AlignSeries takes shifts that it finds in the table into account, so the table is
        // emptied for the second method too.
        setup.imageShiftTable.clear();
        CheckShifts(images, AlignSeries(images, setup, setup.foundFocusTable, method, region), drift, most);
    }
}

} // namespace

/// Waves, potentials and phases from series whose wave is known.
class TExitWavesTest : public QObject {
    Q_OBJECT

private slots:
    void init()
    {
        Recorded().Clear();
        Recorded().answers = {false, false, false, false}; // no more cycles
    }

    /// What a vibration along x has taken from fringes comes back.
    void vibration()
    {
        TReconstructionSetup setup = SimulatedSeries(1, 0, 0);
        setup.microscope.vibrationX = 0.4f;
        // Three periods in 24 pixels of 0.2 Å are 0.625 per Å, so exp(-(π · 0.4 · 0.625)²) = 0.54
        // of the contrast is left, and 0.3 becomes 0.16. Fringes along y keep their 0.3, which the
        // correction must not touch.
        const double left = std::exp(-std::pow(Pi * 0.4 * 3 / (24 * 0.2), 2));
        const auto fringes = [](double u, double v) {
            return Oblong([=](int x, int y) { return 1 + u * std::cos(TwoPi * 3 * x / 24) + v * std::cos(TwoPi * 2 * y / 16); });
        };
        const auto image = TRef<TImage>::Adopt(new TImage(fringes(0.3 * left, 0.3)));
        image->SetCalibration(0.2, 0.3, kAngstrom);
        QVERIFY(PrepareSeries({image}, setup));
        const TImage expected = fringes(0.3, 0.3);
        for (int i = 0; i < 24 * 16; ++i)
            QVERIFY(std::abs(image->array.Read()[i] - expected.array.Read()[i]) < 1e-3);
    }
    void deadPixel();
    void wave_data();
    void wave();
    void focus();
    void drift();
    void nonLinear();
    void noisyField();
    void throughFocus_data();
    void throughFocus();
    void thickCrystal_data();
    void thickCrystal();
    void farDrift_data();
    void farDrift();
    void smoothParticle();
    void beginInFocus();
    void driftThatTurnsBack();
    void emptyImage();
    void weakCrystal();
    void unevenBeam();
    void previousShifts_data();
    void previousShifts();
    void lateFocus();
    void potential();
    void phase();
    void driftingPhase_data();
    void driftingPhase();
    void stop_data();
    void stop();
    void emptyImages();
    void fading();
};

/// One that holds no number gets the mean of the others.
void TExitWavesTest::deadPixel()
{
    TReconstructionSetup setup = SimulatedSeries(2, 0, 0);
    setup.multiImage = true;
    setup.imageWidth = setup.imageHeight = 16;
    setup.lastNumber = 1;
    setup.seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 2; ++i) {
        // The corner becomes no number in the first image and is 300 in the second, where it has
        // to stay, as being bright is no reason to replace it. Of the other 255 pixels 127 hold 1
        // and 128 hold 2, so their mean is 383 / 255 = 1.502.
        TImage image = Filled(16, 16, [i](int x, int y) { return x + y < 1 ? 300 * i : 1 + x % 2; });
        if (i == 0)
            image.SetPixel(0, 0, std::numeric_limits<float>::quiet_NaN());
        setup.seriesStack->AddImage(new TStackImage(image, setup.seriesStack.Get()));
    }
    const TSeries images = ReadSeries(setup, 1);
    QCOMPARE(int(images.size()), 2);
    QCOMPARE(images[0]->PixelValue(0, 0), float((127 + 2 * 128) / 255.));
    QCOMPARE(images[1]->PixelValue(0, 0), 300.f);
}

void TExitWavesTest::wave_data()
{
    QTest::addColumn<int>("cycles");
    QTest::addColumn<double>("error");
    QTest::addColumn<double>("correlation");
    QTest::addColumn<double>("fit");
    QTest::newRow("one cycle") << 1 << 0.0148 << 0.979 << 0.44;
    QTest::newRow("three cycles") << 3 << 0.0121 << 0.985 << 0.14;
}

void TExitWavesTest::wave()
{
    QFETCH(int, cycles);
    QFETCH(double, error);
    QFETCH(double, correlation);
    QFETCH(double, fit);
    const TImage phase = AtomPhase(0.8);
    const TArray wave = WaveOf(phase);
    TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    setup.numCycles = cycles;
    TFits fits;
    const TExitWave result = ReconstructExitWave(ImagesOf(wave, setup), setup, fits);
    QVERIFY(result.wave);
    QVERIFY(RelativeError(result.wave->array, wave) < error);
    QVERIFY(Correlation(Phase(*result.wave), phase) > correlation); // and not the other way round
    QVERIFY(fits.values.front() > 10 && fits.values.back() < fit);
    QCOMPARE(int(fits.values.size()), 9 * cycles); // the last iteration only goes back
    QCOMPARE(setup.numCycles, cycles);
}

/// One image was taken at another focus than told.
void TExitWavesTest::focus()
{
    const TArray wave = WaveOf(AtomPhase(0.8));
    TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    TSeries images = ImagesOf(wave, setup);
    // Kept aside, as the run overwrites the table. Image 10 is told as -2400 + 10 · 20 = -2200 but
    // taken at -2185, which the search has to find within 3. Image 3 is locked and must keep its
    // starting focus.
    const float told = setup.foundFocusTable[10];
    images[10] = ImageAt(wave, setup, told + 15);
    setup.searchForOptimumFocii = true;
    setup.focusLockedTable[3] = true;
    TFits fits;
    const TExitWave result = ReconstructExitWave(images, setup, fits);
    QVERIFY(std::abs(setup.foundFocusTable[10] - told - 15) <= 3);
    QCOMPARE(setup.foundFocusTable[3], setup.startingFocusTable[3]);
    QVERIFY(RelativeError(result.wave->array, wave) < 0.0128);
}

void TExitWavesTest::drift()
{
    const TArray wave = WaveOf(AtomPhase(0.8));
    TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    setup.imagesAreSimulated = false;
    TSeries images = ImagesOf(wave, setup);
    std::vector<DPoint> drift;
    // The drift turns back: y rises to 13.4 at image 9 and falls to -24.9 at image 19. Images move
    // by the negative drift, so the shifts that undo this are the drift itself. Image 0 stays in
    // place, and the others are measured against it.
    for (int i = 0; i < 20; ++i) {
        drift.emplace_back(20 * std::sin(0.15 * i), 2.3 * i - 0.01 * i * i * i);
        MoveImage(*images[size_t(i)], -1 * drift.back());
    }
    TFits fits;
    const TExitWave result = ReconstructExitWave(images, setup, fits);
    QCOMPARE(result.shifts.size(), images.size());
    for (size_t i = 0; i < images.size(); ++i)
        QVERIFY(Length(result.shifts[i] - drift[i]) < 0.1);
    QVERIFY(RelativeError(result.wave->array, wave) < 0.015);
}

/// Strong phases seen with a spread of focus: the mean of images, not the image of a mean.
void TExitWavesTest::nonLinear()
{
    const TArray wave = WaveOf(AtomPhase(1.5));
    TReconstructionSetup setup = SimulatedSeries(12, -1200, 40);
    // The spread is zero while the single images are made, as the sum below brings it in. It is
    // set to 60 just for the run, or it would count twice.
    setup.microscope.focusSpread = setup.microscope.convergence = 0;
    TSeries images;
    for (const float focus : setup.foundFocusTable) {
        TImage sum(kWaveSize, kWaveSize);
        // The foci lie 0.3 standard deviations of 51 apart, which is 15.3, and reach three
        // deviations at either end, where the weight is exp(-4.5) = 0.011. At 60 from the middle
        // the weight would be exp(-60² / (2 · 51²)) = 0.50, so the spread of 60 is the half width
        // at half maximum.
        for (int i = -10; i <= 10; ++i) {
            const TRef<TImage> image = ImageAt(wave, setup, focus + 0.3f * 51 * float(i));
            *image *= float(std::exp(-0.09 * i * i / 2));
            sum += *image;
        }
        images.push_back(TRef<TImage>::Adopt(new TImage(sum)));
    }
    setup.microscope.focusSpread = 60;
    setup.nonLinearImaging = true;
    TFits fits;
    const TExitWave result = ReconstructExitWave(images, setup, fits);
    QVERIFY(result.isNonLinear);
    QCOMPARE(int(fits.values.size()), 54);
    // The 54 values are six cycles of nine, and index 26 ends the third. The first half still fits
    // badly, above 0.2, and the second has to get below 0.06.
    QVERIFY(fits.values[26] > 0.2 && fits.values.back() < 0.06);
}

namespace {

/// That of a crystal, or of atoms.
TImage LargePhase(bool isCrystal)
{
    if (isCrystal)
        return Filled(768, 768, [](int x, int y) {
            // Both waves fit into 768 pixels a whole number of times, so the field has no seam at
            // its borders. The pattern repeats after 768 · (48, 8) / (48² + 8²) = (15.57, 2.59)
            // pixels, and the crystal alone can't show a shift by that much.
            return 0.1 * (std::cos(TwoPi * (48 * x + 8 * y) / 768) + std::cos(TwoPi * (48 * y - 8 * x) / 768));
        });
    TImage phase = AtomPhase(0.8);
    phase.Repeat(3, 3);
    return phase;
}

/// The wave behind a crystal of seven layers, of which two are missing in places. A film on it is faint.
TArray WaveOfThickCrystal()
{
    const TImage layer = Filled(768, 768, [](int x, int y) {
        const double tops = std::cos(TwoPi * (40 * x + 8 * y) / 768) + std::cos(TwoPi * (40 * y - 8 * x) / 768);
        return 0.4 * std::exp(2 * tops - 4) + 0.2 * std::exp(-2 * tops - 4);
    });
    TImage film = Noise(768, 768);
    film.Smooth();
    film.Smooth();
    film *= 0.05f / film.array.Sigma();
    TImage wave(WaveOf(film), 90);
    for (int i = 0; i < 7; ++i) {
        // The wave takes up the phase of a layer and then travels on by 3.9, seven times. Where a
        // layer is missing its phase is 0, which leaves the wave as it is, but the way to the next
        // layer stays. The gaps, a circle around (300, 0) and the side beyond a slanted line,
        // break the strict period.
        TImage phase(layer);
        for (int y = 0; y < 768; ++y)
            for (int x = 0; x < 768; ++x)
                if ((i == 5 && (x - 300) * (x - 300) + y * y < 200000) || (i == 6 && 2 * x + y > 900))
                    phase.SetPixel(x, y, 0);
        wave.array *= WaveOf(phase);
        ShiftWaveFocus(wave, 3.9f, 300, 0.2f, 0.2f);
    }
    return wave.array;
}

/// A part of a larger field, with noise. From image to image it drifts by (2, 4) pixels.
TSeries DriftingField(const TArray &wave, const TReconstructionSetup &setup, const std::vector<float> &foci,
                      const QPoint &drift = {2, 4}, float deviation = 0.02f)
{
    TSeries images;
    for (int i = 0; i < int(foci.size()); ++i) {
        // The part is 512 of 768 pixels wide, so the drift must keep its corner between 0 and 256.
        // Twenty images at 4 pixels end at 100 + 19 · 4 = 176.
        const int x = 100 + i * drift.x(), y = 100 + i * drift.y();
        const TRef<TImage> whole = ImageAt(wave, setup, foci[size_t(i)]);
        images.push_back(TRef<TImage>::Adopt(new TImage(*whole, IRect(x, y, x + 512, y + 512))));
        // Noise spread evenly between 0 and 1 has a standard deviation of 1 / √12, hence the
        // factor below. Each image passes a number of its own, as equal noise would stand still
        // while the object drifts and speak for a shift of zero.
        TImage noise = Noise(512, 512, unsigned(i + 1));
        noise -= 0.5f;
        noise *= deviation * std::sqrt(12.f);
        *images.back() += noise;
    }
    return images;
}

} // namespace

/// With the options as they are at first.
void TExitWavesTest::noisyField()
{
    TImage phase = AtomPhase(0.8);
    phase.Repeat(3, 3);
    TReconstructionSetup setup;
    setup.microscope.focusStep = 40;
    setup.AllocateImageTables(10);
    TFits fits;
    const TExitWave result =
        ReconstructExitWave(DriftingField(WaveOf(phase), setup, setup.foundFocusTable), setup, fits);
    // The first image begins at pixel 100 of the field and the wave lies where that image does, so
    // pixel 128 here is pixel 228 of the phase. The margin is left out because drift takes some
    // images out of it.
    const TImage found(Phase(*result.wave), IRect(128, 128, 384, 384));
    QVERIFY(Correlation(found, TImage(phase, IRect(228, 228, 484, 484))) > 0.95);
}

void TExitWavesTest::throughFocus_data()
{
    QTest::addColumn<bool>("isCrystal");
    QTest::addColumn<float>("step");
    QTest::addColumn<float>("error"); // of all foci
    QTest::newRow("atoms") << false << 20.f << 0.f;
    QTest::newRow("crystal") << true << 20.f << 0.f;
    QTest::newRow("crystal, 100 too high") << true << 20.f << 100.f;
    QTest::newRow("crystal, 100 too low") << true << 20.f << -100.f;
    QTest::newRow("crystal, large steps") << true << 50.f << 0.f;
}

/// In corrected microscopes all contrast turns around at focus 0, where there is hardly any.
void TExitWavesTest::throughFocus()
{
    QFETCH(bool, isCrystal);
    QFETCH(float, step);
    QFETCH(float, error);
    TReconstructionSetup setup;
    setup.microscope.cs = -0.015f;
    setup.microscope.startFocus = -5 * step;
    setup.microscope.focusStep = step;
    setup.AllocateImageTables(11);
    const TSeries images = DriftingField(WaveOf(LargePhase(isCrystal)), setup, setup.foundFocusTable);
    // The told foci become wrong only after the images are made. With 100 too high, images taken
    // at -100 to 100 are told as 0 to 200, so the contrast seems to turn at the first image
    // instead of the sixth.
    for (float &focus : setup.foundFocusTable)
        focus += error;
    CheckAlignment(images, setup);
    QCOMPARE(Recorded().log.contains("may be wrong by whole periods"), isCrystal);
}

void TExitWavesTest::thickCrystal_data()
{
    QTest::addColumn<int>("count");
    QTest::addColumn<float>("focus");
    QTest::addColumn<float>("step");
    QTest::addColumn<QPoint>("drift");
    QTest::newRow("through focus") << 13 << -120.f << 20.f << QPoint(2, 4);
    QTest::newRow("large steps") << 8 << 0.f << 150.f << QPoint(-9, 5);
    QTest::newRow("beyond focus") << 8 << 500.f << 30.f << QPoint(2, 4);
}

/// In focus it shows other waves than elsewhere, which may agree best many periods away.
void TExitWavesTest::thickCrystal()
{
    QFETCH(int, count);
    QFETCH(float, focus);
    QFETCH(float, step);
    QFETCH(QPoint, drift);
    TReconstructionSetup setup;
    setup.microscope.cs = 0;
    setup.microscope.startFocus = focus;
    setup.microscope.focusStep = step;
    setup.AllocateImageTables(count);
    const TSeries images = DriftingField(WaveOfThickCrystal(), setup, setup.foundFocusTable, drift);
    CheckAlignment(images, setup, DPoint(drift));
}

void TExitWavesTest::farDrift_data()
{
    QTest::addColumn<bool>("isCrystal");
    QTest::addColumn<int>("count");
    QTest::addColumn<float>("sampling");
    QTest::addColumn<float>("focus");
    QTest::addColumn<float>("step");
    QTest::addColumn<int>("side"); // of what is looked at
    QTest::newRow("thin crystal") << true << 8 << 0.2f << -300.f << 25.f << 512;
    QTest::newRow("small part of one") << true << 8 << 0.2f << -300.f << 25.f << 128;
    QTest::newRow("smooth objects") << false << 3 << 2.f << -40000.f << 10000.f << 512;
}

/// By a period of the crystal from image to image, which only a faint film tells from none. Of smooth
/// objects few waves tell anything.
void TExitWavesTest::farDrift()
{
    QFETCH(bool, isCrystal);
    QFETCH(int, count);
    QFETCH(float, sampling);
    QFETCH(float, focus);
    QFETCH(float, step);
    QFETCH(int, side);
    TImage film = Noise(768, 768);
    for (int i = 0; i < (isCrystal ? 2 : 400); ++i)
        film.Smooth();
    // Smoothing weakens the noise, so it is scaled afterwards. The film on the crystal gets a
    // deviation of 0.01, a tenth of the height of the crystal's own waves.
    film *= (isCrystal ? 0.01f : 0.05f) / film.array.Sigma();
    if (isCrystal)
        film.array += LargePhase(true).array;
    TReconstructionSetup setup;
    setup.sampling = sampling;
    setup.microscope.cs = 0;
    setup.microscope.startFocus = focus;
    setup.microscope.focusStep = step;
    setup.AllocateImageTables(count);
    // A drift of (16, 3) is the crystal's period of (15.57, 2.59) and a rest of (0.43, 0.41), so
    // the crystal alone would fit that rest just as well. The limit of 1 pixel tells the two
    // apart, and the film gives the log no reason for doubt.
    const TSeries images = DriftingField(WaveOf(film), setup, setup.foundFocusTable, {16, 3});
    const IRect middle{256 - side / 2, 256 - side / 2, 256 + side / 2, 256 + side / 2};
    CheckAlignment(images, setup, {16, 3}, 1, side < 512 ? &middle : nullptr);
    QVERIFY(!Recorded().log.contains("may be wrong by whole periods"));
}

/// Nothing else tells where the images lie.
void TExitWavesTest::smoothParticle()
{
    TReconstructionSetup setup;
    setup.microscope.startFocus = -300;
    setup.microscope.focusStep = -50;
    setup.AllocateImageTables(9);
    // A wave without phase, darker by a tenth at (430, 400), which is (330, 300) in the first
    // image. The dip falls to 1/e after √4000 = 63 pixels and so has no sharp edge to go by.
    TImage wave = Filled(768, 768, [](int x, int y) {
        return 1 - 0.1 * std::exp(-(std::pow(x - 430, 2) + std::pow(y - 400, 2)) / 4000);
    });
    wave.array.ToComplex();
    for (const float noise : {0.02f, 0.f})
        CheckAlignment(DriftingField(wave.array, setup, setup.foundFocusTable, {9, -5}, noise), setup, {9, -5}, 1);
}

/// Two crystals that meet, which tell one period from the next.
static TArray WaveOfInterface()
{
    const TImage left = LargePhase(true);
    // Moved by the left period of (15.57, 2.59), the second wave on the right is off by (49 · 2.59
    // + 3 · 15.57) / 768 = 0.23 periods, so a wrong choice shows there. The border at column 384
    // is at 284 in an image that starts at 100, which keeps both sides in view.
    return WaveOf(Filled(768, 768, [&](int x, int y) {
        return x < 384 ? double(left.ValueAt(x, y))
                       : 0.1 * (std::cos(TwoPi * (49 * x - 3 * y) / 768) + std::cos(TwoPi * (49 * y + 3 * x) / 768));
    }));
}

/// There an image shows too little to tell that the next one has moved by a period. The other images do.
void TExitWavesTest::beginInFocus()
{
    TReconstructionSetup setup;
    setup.microscope.cs = 0;
    setup.microscope.startFocus = 0;
    setup.microscope.focusStep = 60;
    setup.AllocateImageTables(5);
    const TSeries images = DriftingField(WaveOfInterface(), setup, setup.foundFocusTable, {16, 3});
    CheckShifts(images, AlignSeries(images, setup, setup.foundFocusTable, kPhaseCorrelation), {16, 3});
}

/// The next image lies nearer to the place a period beyond the last one than to where the drift led.
void TExitWavesTest::driftThatTurnsBack()
{
    const TArray wave = WaveOfInterface();
    constexpr int kTurn = 6, kCount = 2 * kTurn;
    TReconstructionSetup setup;
    setup.microscope.cs = 0;
    setup.microscope.startFocus = -300;
    setup.microscope.focusStep = 20;
    setup.AllocateImageTables(kCount);
    const std::vector<float> &foci = setup.foundFocusTable;
    const QPoint drift(3, 6);
    TSeries images = DriftingField(wave, setup, {foci.begin(), foci.begin() + kTurn + 1}, drift);
    // Entry k becomes the focus of image 12 - k, and the 0 put in front fills entry 0, whose image
    // is not used. So back[5] lies at five drifts and has the focus of image 7, the first after
    // the turn.
    std::vector<float> reversed(foci.rbegin(), foci.rend());
    reversed.insert(reversed.begin(), 0);
    const TSeries back = DriftingField(wave, setup, reversed, drift);
    for (int i = kTurn - 1; i > 0; --i)
        images.push_back(back[size_t(i)]);
    // After image 6 the drift would lead on to (21, 42), but image 7 lies at (15, 30), 13.4 pixels
    // from there. One period of (-2.59, 15.57) further, at (12.4, 45.6), it is just 9.3, so the
    // place nearest to the expected one is wrong.
    const std::vector<DPoint> shifts = AlignSeries(images, setup, foci, kPhaseCorrelation);
    for (int i = 0; i < kCount; ++i)
        QVERIFY2(Length(shifts[size_t(i)] + std::min(i, kCount - i) * DPoint(drift)) < 1,
                 qPrintable(QString("%1: %2, %3").arg(i).arg(shifts[size_t(i)].x).arg(shifts[size_t(i)].y)));
}

/// It lies between its neighbours, and the log says that this is a guess.
void TExitWavesTest::emptyImage()
{
    TReconstructionSetup setup;
    setup.microscope.startFocus = -900;
    setup.microscope.focusStep = 20;
    setup.AllocateImageTables(5);
    TSeries images = DriftingField(WaveOf(LargePhase(false)), setup, setup.foundFocusTable);
    *images[2] = Noise(512, 512, 99);
    images[2]->SetCalibration(0.2, 0.2, kAngstrom);
    // The noise holds no trace of the object, so (-4, -8) has to come from the neighbours, as the
    // middle between (-2, -4) and (-6, -12). The log counts from 1 and calls this image # 3.
    CheckShifts(images, AlignSeries(images, setup, setup.foundFocusTable, kPhaseCorrelation));
    QCOMPARE(Recorded().log.count("Nothing tells where image"), 1);
    QVERIFY(Recorded().log.contains("Nothing tells where image # 3 lies"));
}

/// A perfect one has but a few waves, weaker than the noise.
void TExitWavesTest::weakCrystal()
{
    TReconstructionSetup setup;
    setup.microscope.cs = 0;
    setup.microscope.startFocus = -300;
    setup.microscope.focusStep = 25;
    setup.AllocateImageTables(8);
    TImage phase = LargePhase(true);
    // This leaves waves of 0.1 · 0.02 = 0.002 under noise of 0.02, so they can be found only over
    // many pixels.
    phase.array *= 0.02f;
    const TSeries images = DriftingField(WaveOf(phase), setup, setup.foundFocusTable);
    CheckAlignment(images, setup);
    for (const TRef<TImage> &image : images) // as cameras do, which gives low frequencies more noise
        image->Smooth();
    CheckAlignment(images, setup);
}

/// It stands still, with its spots, and a thin crystal shows less than that.
void TExitWavesTest::unevenBeam()
{
    TReconstructionSetup setup;
    setup.microscope.startFocus = -900;
    setup.microscope.focusStep = 20;
    setup.AllocateImageTables(11);
    TImage phase = LargePhase(true);
    phase.array *= 0.3f;
    const TSeries images = DriftingField(WaveOf(phase), setup, setup.foundFocusTable);
    for (const TRef<TImage> &image : images)
        for (int y = 0; y < image->height; ++y)
            for (int x = 0; x < image->width; ++x) {
                // u and v belong to the image and not to the drifting object, so this pattern
                // stays put and speaks for a shift of zero. The beam falls from 1 in the middle to
                // exp(-1) = 0.37 in the corners, while a wave of the crystal has a phase of 0.1 ·
                // 0.3 = 0.03.
                const double u = 2. * x / image->width - 1, v = 2. * y / image->height - 1;
                const double spot = 0.05 * std::exp(-20 * (std::pow(u - 0.3, 2) + v * v));
                *image->array.PixelPtr(x, y) *= float(std::exp(-0.5 * (u * u + v * v)) + spot);
            }
    CheckShifts(images, AlignSeries(images, setup, setup.foundFocusTable, kPhaseCorrelation));
}

void TExitWavesTest::previousShifts_data()
{
    QTest::addColumn<bool>("isCorrected");
    QTest::newRow("from a run that went wrong") << false;
    QTest::newRow("corrected by a period of the crystal") << true;
}

void TExitWavesTest::previousShifts()
{
    QFETCH(bool, isCorrected);
    // The first change is one period of the crystal, 768 · (48, 8) / 2368, which the images can't
    // contradict, so the given shifts must survive. The second one does contradict the atoms and
    // has to go.
    const DPoint change = isCorrected ? DPoint(15.568, 2.595) : DPoint(60, 30);
    constexpr int kCount = 20, kChanged = 6;
    TReconstructionSetup setup;
    setup.microscope.startFocus = -800;
    setup.microscope.focusStep = 20;
    setup.AllocateImageTables(kCount);
    const TSeries images = DriftingField(WaveOf(LargePhase(isCorrected)), setup, setup.foundFocusTable);
    std::vector<DPoint> expected;
    for (int i = 0; i < kCount; ++i) {
        const DPoint drift(-2 * i, -4 * i);
        // A correction moves image 6 and those after it together. The bad run has misplaced image
        // 6 alone, at (48, 6) instead of (-12, -24).
        setup.imageShiftTable.push_back(i == kChanged || (isCorrected && i > kChanged) ? drift + change : drift);
        expected.push_back(isCorrected ? setup.imageShiftTable.back() : drift);
    }
    const std::vector<DPoint> shifts = AlignSeries(images, setup, setup.foundFocusTable, kPhaseCorrelation);
    for (size_t i = 0; i < kCount; ++i)
        QVERIFY2(Length(shifts[i] - expected[i]) < 0.5,
                 qPrintable(QString("%1: %2, %3").arg(i).arg(shifts[i].x).arg(shifts[i].y)));
    QCOMPARE(Recorded().log.contains("Previous shifts don't fit the images"), !isCorrected);
}

/// Foci that the last cycle finds make the wave too.
void TExitWavesTest::lateFocus()
{
    const TArray wave = WaveOf(AtomPhase(0.8));
    TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    TSeries images;
    for (int i = 0; i < 20; ++i)
        images.push_back(ImageAt(wave, setup, setup.foundFocusTable[size_t(i)] + float(12 * std::sin(5 * i))));
    setup.searchForOptimumFocii = true;
    setup.numCycles = 1;
    TFits fits;
    const TExitWave result = ReconstructExitWave(images, setup, fits);
    // One cycle is asked for, but 18 values are two cycles of nine: the further one works with the
    // foci that were found.
    QCOMPARE(int(fits.values.size()), 18);
    QVERIFY(fits.values.back() < 0.3);
    QVERIFY(RelativeError(result.wave->array, wave) < 0.0135);

    // The cycle for them takes none away from the non-linear ones.
    setup = SimulatedSeries(4, -600, 60);
    for (int i = 0; i < 4; ++i)
        images[size_t(i)] = ImageAt(wave, setup, setup.foundFocusTable[size_t(i)] + float(12 * std::sin(5 * i)));
    images.resize(4);
    setup.searchForOptimumFocii = setup.nonLinearImaging = true;
    setup.numCycles = 2;
    Recorded().Clear();
    Recorded().answers = {false}; // to going on at the end
    ReconstructExitWave(images, setup, fits);
    QCOMPARE(Recorded().log.count("Starting Linear"), 3);
    QCOMPARE(Recorded().log.count("Starting Non-Linear"), 2);
}

void TExitWavesTest::potential()
{
    TImage phase = AtomPhase(0.3);
    TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    setup.microscope.focusSpread = setup.microscope.convergence = 0;
    const TRef<TImage> potential = ReconstructPotential(ImagesOf(WaveOf(phase), setup), setup);
    QVERIFY(potential);
    phase /= 19 * setup.microscope.interactionConstant;
    QVERIFY(Correlation(*potential, phase) > 0.99);
    // This is the factor that fits the phase to the potential by least squares. The correlation is
    // blind to it, so the size of the potential needs a check of its own.
    const double scale = potential->DotProduct(phase, true) / phase.DotProduct(phase, true);
    QVERIFY(std::abs(scale - 1) < 0.02);
    QCOMPARE(potential->array.Min(), 0.f);
}

/// A smooth phase where the wave is also brighter.
void TExitWavesTest::phase()
{
    const TImage phase = Filled(kWaveSize, kWaveSize, [](int x, int y) {
        return std::exp(-(std::pow(x - 128, 2) + std::pow(y - 128, 2)) / 800);
    });
    TArray wave = WaveOf(phase);
    // The amplitude is the root of 1 + 0.5 · phase, so the intensity is 1.5 in the middle and 1
    // far out. This brightness must not be taken for phase.
    for (int i = 0; i < wave.count; ++i)
        reinterpret_cast<std::complex<float> *>(wave.Write())[i] *= std::sqrt(1 + 0.5f * phase.array.Read()[i]);
    TReconstructionSetup setup = SimulatedSeries(3, -500, 500);
    TSeries images;
    for (const float focus : setup.foundFocusTable) {
        // Each focus starts from the wave itself, as the two calls below turn the image into an
        // intensity, from which no other focus can be reached.
        images.push_back(TRef<TImage>::Adopt(new TImage(wave, 90)));
        ShiftWaveFocus(*images.back(), focus, 300, setup.sampling, setup.sampling);
        images.back()->Intensity();
    }
    const TRef<TImage> found = ReconstructPhase(images, setup);
    QVERIFY(found);
    // Intensities leave a constant of the phase open, so the middle is compared with the corner,
    // where the phase is exp(-41) and thus practically 0.
    QVERIFY(std::abs(found->array.ValueAt(128, 128) - found->array.ValueAt(0, 0) - 0.997f) < 0.002f);

    images.pop_back();
    QVERIFY(!ReconstructPhase(images, setup));
    QCOMPARE(Recorded().messages, QStringList("The transport of intensity needs three images"));
}

void TExitWavesTest::driftingPhase_data()
{
    QTest::addColumn<QPoint>("drift");
    QTest::addColumn<bool>("hasOwnFoci");
    QTest::newRow("little drift") << QPoint(2, 4) << false;
    QTest::newRow("much drift") << QPoint(20, -15) << false;
    QTest::newRow("foci of its own") << QPoint(2, 4) << true;
}

/// Three images as the microscope takes them, with the options as they are at first.
void TExitWavesTest::driftingPhase()
{
    QFETCH(QPoint, drift);
    QFETCH(bool, hasOwnFoci);
    const TImage phase = Filled(768, 768, [](int x, int y) {
        return std::cos(TwoPi * 9 * x / 768) * std::cos(TwoPi * 6 * y / 768) + 0.5 * std::cos(TwoPi * (7 * x + 10 * y) / 768);
    });
    TReconstructionSetup setup;
    setup.microscope.focusStep = 500;
    setup.AllocateImageTables(3);
    const std::vector<float> foci{-500, 0, 500};
    if (hasOwnFoci) {
        setup.useCustomFocii = true;
        setup.foundFocusTable = foci;
        // Set after the table of foci and at odds with it, so the steps of 500 in the log can't
        // come from here.
        setup.microscope.focusStep = 30;
    }
    for (int i = 0; i < 3; ++i)
        setup.imageShiftTable.emplace_back(-i * drift.x(), -i * drift.y());
    // Thicker on the right, and so darker there than at the opposite edge.
    TArray wave = WaveOf(phase);
    // Values lie row by row, so i % 768 is the column. The amplitude falls from 1 to 0.9 and the
    // intensity to 0.81, which makes opposite edges unequal.
    for (int i = 0; i < wave.count; ++i)
        reinterpret_cast<std::complex<float> *>(wave.Write())[i] *= 1 - 0.1f * float(i % 768) / 768;
    const TRef<TImage> found = ReconstructPhase(DriftingField(wave, setup, foci, drift), setup);
    QVERIFY(found);
    QVERIFY(Recorded().log.contains("first three of 3 images, with focus steps of 500 and 500 Å"));
    TImage part(*found, IRect(128, 128, 384, 384)), truth(phase, IRect(228, 228, 484, 484));
    // The mean of a phase found this way means nothing, so both are taken off. The correlation
    // then checks the form, and the ratio of the deviations the size.
    part -= float(part.array.Mean());
    truth -= float(truth.array.Mean());
    QVERIFY(Correlation(part, truth) > 0.99);
    QVERIFY(std::abs(part.array.Sigma() / truth.array.Sigma() - 1) < 0.05);
}

void TExitWavesTest::stop_data()
{
    QTest::addColumn<int>("call");
    QTest::addColumn<bool>("hasWave");
    QTest::newRow("preparation") << 0 << false;
    QTest::newRow("alignment") << 1 << false;
    QTest::newRow("transfer functions") << 2 << false;
    QTest::newRow("begin") << 3 << true;
    QTest::newRow("linear cycle") << 5 << true;
    QTest::newRow("end of a cycle") << 7 << true;
    QTest::newRow("non-linear cycle") << 18 << true;
}

/// It ends at once, with the wave so far, and the next run begins anew.
void TExitWavesTest::stop()
{
    QFETCH(int, call);
    QFETCH(bool, hasWave);
    TReconstructionSetup setup = SimulatedSeries(4, -600, 60);
    setup.imagesAreSimulated = false;
    setup.searchForOptimumFocii = setup.nonLinearImaging = true;
    setup.iterationsPerCycle = 5;
    TFits fits(call);
    const TExitWave result = ReconstructExitWave(ImagesOf(WaveOf(AtomPhase(0.8)), setup), setup, fits);
    QCOMPARE(setup.imageShiftTable.empty(), call < 2); // half of them would mislead the next run
    QCOMPARE(bool(result.wave), hasWave);
    QCOMPARE(result.wasStopped, hasWave);
    // The calls 0 to 3 bring no values, so a stop at call 5 leaves 5 - 3 = 2 of them. At call 3
    // the difference is 0, but a run that has come this far still delivers one value before it
    // ends.
    QCOMPARE(int(fits.values.size()), !hasWave ? 0 : std::max(call - 3, 1)); // not without a first one
    // The run has to lower the global flag itself, or the next one would stop at once.
    QVERIFY(!StopFlag);
    QVERIFY(!result.wave || HoldsNumbers(*result.wave));
}

/// Nothing in them becomes no number.
void TExitWavesTest::emptyImages()
{
    TReconstructionSetup setup = SimulatedSeries(3, -600, 60);
    setup.imagesAreSimulated = false;
    setup.searchForOptimumFocii = setup.nonLinearImaging = setup.fadeToMean = true;
    // A fresh series for each run, so that nothing one run writes into its images reaches the
    // next.
    const auto images = [] {
        TSeries series;
        for (int i = 0; i < 3; ++i)
            series.push_back(TRef<TImage>::Adopt(new TImage(64, 48)));
        return series;
    };
    TFits fits;
    const TExitWave result = ReconstructExitWave(images(), setup, fits);
    QVERIFY(result.wave && HoldsNumbers(*result.wave));
    // They fade once more when all else is done.
    const QString &log = Recorded().log;
    // indexOf gives the first place of a text and -1 for none, so a log that lacks one of the two
    // entries fails as well.
    QVERIFY(log.indexOf("Starting Non-Linear") > 0 && log.indexOf("Feathering") > log.indexOf("Starting Non-Linear"));
    for (const auto reconstruct : {ReconstructPotential, ReconstructPhase}) {
        Recorded().log.clear();
        const TRef<TImage> image = reconstruct(images(), setup);
        QVERIFY(image && HoldsNumbers(*image));
        QVERIFY(Recorded().log.contains("3 of 3 images have a mean of 0.001 or less"));
    }
}

void TExitWavesTest::fading()
{
    // A ramp from 0 to 99 has a mean of 49.5. With a width of 16, the outer 16 pixels become the
    // mean and the next 16 lead over to the image: column 24 is half way, at 36.75, and column 32
    // keeps its value.
    const TImage source = Filled(100, 80, [](int x, int) { return x; });
    const IRect whole(0, 0, 100, 80);
    TImage image(source);
    FadeImageToMean(image, whole, 0);
    QCOMPARE(image.array.ValueAt(0, 0), 0.f);
    FadeImageToMean(image, whole, 16);
    QCOMPARE(image.array.ValueAt(15, 40), 49.5f);
    QCOMPARE(image.array.ValueAt(24, 40), (49.5f + 24) / 2); // half way
    QCOMPARE(image.array.ValueAt(32, 40), 32.f);
    QCOMPARE(image.array.ValueAt(60, 79), 49.5f);
    image = source;
    // A width beyond the size of the image must not wipe it out: column 10 becomes the mean, but
    // the middle keeps its 50.
    FadeImageToMean(image, whole, 1000);
    QCOMPARE(image.array.ValueAt(10, 40), 49.5f);
    QCOMPARE(image.array.ValueAt(50, 40), 50.f);
}

TAVRO_TEST(TExitWavesTest)
#include "exitwavestest.moc"
