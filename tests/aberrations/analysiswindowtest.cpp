/*
 * Drives the analysis window through its buttons, fields and panes, and reads the results from its
 * lists, from the windows it opens and from the recorded messages and log. Analyze opens a wave,
 * runs the command on it and keeps the new window in mWindow, on which the helpers then act. The
 * usual path is findPeaks, createSymmetrizedWave, fitAberrations and correctAberrations, and a
 * later step needs the results of the earlier ones. The waves come from CrystalWave, with known
 * errors added, so that the expected numbers follow from what was put in. Windows and records are
 * cleared between tests, since many checks count messages or take the last window.
 */
#include "aberrations/analysiswindow.h"
#include "aberrations/crystal.h"
#include "aberrations/peakhistogram.h"
#include "core/host.h"
#include "core/job.h"
#include "core/openers.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "documents/reconstructionsetup.h"
#include "documents/waverun.h"
#include "exitwave/wave.h"
#include "exitwave/wavecorrection.h"
#include "frame/complexparts.h"
#include "frame/imagewidget.h"
#include "graphs/graphwindow.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QAbstractButton>
#include <QListWidget>
#include <QSpinBox>

#include <random>

/// The analysis as a user meets it.
class TAnalysisWindowTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }
    void twofoldAstigmatism();
    void coma_data();
    void coma();
    void columnsBetweenPeaks();
    void focus();
    void peakTypes();
    void ownValues();
    void regions();
    void peaksFollow();
    void refusals_data();
    void refusals();
    void senselessValues();

private:
    template<typename T>
    T *Find(const char *name) const
    {
        // Searches by object name and type through all levels of children. The result is null when
        // either doesn't fit, and most helpers use it unchecked, so a widget that is renamed must
        // be renamed here too.
        return mWindow->findChild<T *>(name);
    }
    void Click(const char *name) const { Find<QAbstractButton>(name)->click(); }
    // setText() sends textChanged() but not textEdited(), which Qt keeps for input by the user.
    // Where that matters a test must press keys, as focus() does.
    void Type(const char *name, const QString &text) const { Find<QLineEdit>(name)->setText(text); }
    QString Row(const char *list, int row) const { return Find<QListWidget>(list)->item(row)->text(); }
    TImageWidget *Pane(const char *name) const { return Find<TImageWidget>(name); }
    int PeakCount(const char *pane) const { return PeaksOf(*Pane(pane)) ? PeaksOf(*Pane(pane))->Count() : 0; }
    /// By a double click.
    const TImage &Opened(const char *pane) const
    {
        // The picture is taken from the last window in the list, so the double click must have
        // opened its window before the next line runs.
        QTest::mouseDClick(Pane(pane), Qt::LeftButton, {}, {2, 2});
        return *WindowList.last()->ShownImage();
    }
    void Analyze(const TRef<TImage> &wave);
    void MarkRange(double low, double high) const;

    QPointer<TImageWindow> mSource;
    // QPointer turns null when its window is destroyed, so a closed window leaves no dangling
    // pointer behind for the next test.
    QPointer<TAnalyzeAberrationWindow> mWindow;
};

namespace {

/// The number that stands behind a word of a line.
double NumberAfter(const QString &line, const QString &word)
{
    // Takes what follows the first occurrence of the word, up to the next space or degree sign. In
    // "= 40 at -120°" the word "=" gives 40 and " at " gives -120. Leading spaces are skipped;
    // text that is no number gives 0.
    return line.section(word, 1).section(QRegExp("[ °]"), 0, 0, QString::SectionSkipEmpty).toDouble();
}

TRef<TImage> AstigmaticWave(const std::vector<TColumnLattice> &lattices = CentredLattice)
{
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, lattices);
    const double lambda = ElectronWavelength(300);
    Disturb(*wave, [lambda](double k, double angle) {
        // The window tells this as a size of 40, twice the 20 before π/λ, and as an angle of -120
        // degrees, with the sign of the 120 turned round.
        return 20 * Pi / lambda * k * k * std::cos(2 * angle + 120 * Pi / 180);
    });
    return wave;
}

void AddNoise(TImage &wave, float deviation)
{
    // The generator starts from the same seed each time, so the limits in the tests meet the same
    // noise in each run.
    std::mt19937 random(1);
    std::normal_distribution<float> noise(0, deviation);
    float *const values = wave.array.Write();
    for (qint64 n = 0; n < wave.array.FloatCount(); ++n)
        values[n] += noise(random);
}

/// Of peaks from the columns that they belong to.
DPoint MeanOffset(const std::deque<std::unique_ptr<TPeak>> &peaks)
{
    DPoint sum;
    int count = 0;
    for (const auto &peak : peaks)
        for (const TColumnLattice &lattice : CentredLattice) {
            // The remainder is the signed distance to the nearest column. A peak at x = 25 with
            // corner 5.3 and step 19.3 gives 19.7 - 19.3 = 0.4.
            const DPoint offset(std::remainder(peak->x - lattice.corner.x, lattice.step.x),
                                std::remainder(peak->y - lattice.corner.y, lattice.step.y));
            // The columns of the other lattice stand half a step away in both directions, about
            // 12.9 pixels, so a peak counts for one lattice at most.
            if (Length(offset) > 4)
                continue;
            sum = sum + offset;
            ++count;
        }
    return 1. / count * sum;
}

double LargestDifference(const TImage &a, const TImage &b)
{
    TArray difference = a.array;
    difference -= b.array;
    // The modulus catches a difference in the real as well as in the imaginary part.
    difference.ToModulus(false);
    difference.ResetStatistics();
    return double(difference.Max());
}

} // namespace

void TAnalysisWindowTest::Analyze(const TRef<TImage> &wave)
{
    mSource = Open(wave);
    QVERIFY(mSource->RunCommand("doAberrationAnalysis"));
    // The cast gives null when the command has opened no analysis window, as then the last one is
    // the picture itself.
    mWindow = dynamic_cast<TAnalyzeAberrationWindow *>(WindowList.last());
    QVERIFY(mWindow);
}

void TAnalysisWindowTest::twofoldAstigmatism()
{
    const TRef<TImage> wave = AstigmaticWave();
    const std::complex<float> phase = std::polar(1.f, 2.2f); // of all of it, as others leave it. It means nothing
    wave->array *= phase;
    // The ideal wave gets the same constant phase; otherwise the differences below would show that
    // phase and not the errors of the lens.
    const TArray ideal = TArray::Multiply(phase, CrystalWave({-0.2, 0.8}, CentredLattice)->array);
    Analyze(wave);
    QCOMPARE(Pane("WaveFunction")->image->complexDisplayMode, int(kShowImaginary));
    Click("findPeaks");
    // Each row holds size, its tolerance, angle and its tolerance for one round. The second round
    // fits a wave that is already corrected and still expects 40, not 0: the list tells the sum of
    // what was taken out and what is found now.
    const double expected[2][4] = {{39, 2, -118, 3}, {40, 1, -120, 2}};
    for (const auto &[size, sizeError, angle, angleError] : expected) {
        Click("createSymmetrizedWave");
        Click("fitAberrations");
        const QString twofold = Row("aberrations2", 0);
        QVERIFY2(std::abs(NumberAfter(twofold, "=") - size) <= sizeError, qPrintable(twofold));
        QVERIFY2(std::abs(NumberAfter(twofold, " at ") - angle) <= angleError, qPrintable(twofold));
        QVERIFY2(NumberAfter(Row("aberrations2", 1), "=") < 10, qPrintable(Row("aberrations2", 1)));
        // A size of 39 marks the first round, in which the exit wave is not yet corrected, while
        // the smaller pane already shows a corrected wave after the fit.
        QCOMPARE(Pane("exitWave")->image->name, (size == 39 ? "" : "Corrected ") + wave->name);
        QCOMPARE(Pane("WaveFunction")->image->name, "Corrected " + wave->name);
        Click("correctAberrations");
    }
    // The wave as it left the crystal, but for its highest frequencies.
    TArray error = Opened("exitWave").array;
    error -= ideal;
    QVERIFY(error.RMS() < 0.012); // five times as much before
    // The phases stay, whatever the voltage: it sets how much astigmatism they tell of.
    Type("voltage", "200");
    Click("printAberrations");
    const QString printed = Recorded().log.section("----\n", 1).section('\n', 0, 0);
    // The phase is size/λ times a factor, at a given angle times λ, and the spatial frequency
    // brings λ² with it, so the size goes with 1/λ when the phase is kept. From 300 to 200 kV that
    // makes 40 · 0.0197 / 0.0251, about 31.
    QVERIFY2(std::abs(NumberAfter(printed, "=") - 40 * ElectronWavelength(300) / ElectronWavelength(200)) <= 1,
             qPrintable(printed));
    QCOMPARE(Row("aberrations2", 0).section(' ', 0, 3), printed.section(' ', 0, 3));
    // The log tells how to take it out by hand.
    QVERIFY(Recorded().log.contains("(180 - angle) / n degrees"));
    TWaveCorrection byHand;
    byHand.twofold = 40;
    // The rule from the log with angle = -120 and n = 2: (180 + 120) / 2 = 150 degrees.
    byHand.twofoldAngle = (180 + 120) / 2;
    error = wave->array;
    // The correction works on the spectrum, so the wave is transformed before it and back after
    // it, and stays complex for the difference with the ideal.
    error.FFT();
    CorrectWaveSpectrum(error, byHand, 300, 0.2f, 0.2f);
    error.IFFT(true, true);
    error -= ideal;
    QVERIFY(error.RMS() < 0.001);
    Click("resetAnalysis");
    // QCOMPARE with 0.0 passes for an exact 0 alone. Undoing the corrections by transforms would
    // leave rounding errors, so the reset must bring back the values of the wave itself.
    QCOMPARE(LargestDifference(Opened("exitWave"), *wave), 0.0);
    QCOMPARE(Pane("exitWave")->image->name, wave->name);
    QVERIFY(!Pane("SymmetrizedWaveFunction")->image);
    QVERIFY(!Find<QAbstractButton>("fitAberrations")->isEnabled());
    QCOMPARE(Recorded().messages, QStringList());
}

void TAnalysisWindowTest::coma_data()
{
    // The phase is that of one slice. 24 slices of 0.3 add up to 7.2 radians, about 413 degrees,
    // if the focus steps between them are left aside.
    QTest::addColumn<double>("phase");
    QTest::addColumn<int>("slices");
    QTest::addColumn<bool>("isFound");
    QTest::newRow("thin columns") << 0.5 << 1 << true;
    QTest::newRow("columns that shift the phase by more than 180 degrees") << 0.3 << 24 << true;
    QTest::newRow("columns that only the real part shows") << 0.8 << 24 << false;
}

/// It moves the columns a little, which a fit must not take for more of it. Where they can't be seen, the user is told
/// what to do.
void TAnalysisWindowTest::coma()
{
    QFETCH(double, phase);
    QFETCH(int, slices);
    QFETCH(bool, isFound);
    const TRef<TImage> slice = CrystalWave({0, phase}, CentredLattice), wave = TRef<TImage>::Adopt(new TImage(*slice));
    // The copy already holds the first slice, so multiplying begins with the second. Behind each
    // slice of a thick crystal the wave travels on by 5, which makes 24 · 5 = 120 in all; a single
    // slice stays as it is.
    for (int i = 0; i < slices; ++i) {
        if (i > 0)
            wave->array *= slice->array;
        if (slices > 1)
            ShiftWaveFocus(*wave, 5, 300, 0.2f, 0.2f);
    }
    const double coefficient = 700 * Pi / ElectronWavelength(300);
    Disturb(*wave, [coefficient](double k, double angle) { return coefficient * k * k * k * std::cos(angle); });
    AddNoise(*wave, 0.02f);
    Analyze(wave);
    Find<QAbstractButton>("c11")->setChecked(true);
    Click("findPeaks");
    if (!isFound) {
        Click("createSymmetrizedWave");
        Click("fitAberrations");
        // One message is expected here. It is cleared, because the rounds below check that no more
        // follow.
        QCOMPARE(Recorded().messages.size(), 1);
        Recorded().messages.clear();
        Click("resetAnalysis");
        // In the real part the columns are dark, so they are looked for as minima.
        ShowComplexPart(Pane("exitWave")->image.Get(), kShowReal);
        Click("findMinima");
        Click("findPeaks");
    }
    for (int round = 0; round < 4; ++round) {
        Click("createSymmetrizedWave");
        Click("fitAberrations");
        QCOMPARE(Recorded().messages, QStringList());
        QVERIFY2(std::abs(NumberAfter(Row("aberrations2", 2), "=") - 700) < 50, qPrintable(Row("aberrations2", 2)));
        // Two rounds run before the correction and two after it. All must tell 700: repeating a
        // fit must not make the result drift, and what is taken out still counts.
        if (round == 1)
            Click("correctAberrations");
    }
    QVERIFY(Length(MeanOffset(PeaksOf(*Pane("exitWave"))->Peaks())) < 0.2); // 0.6 where the coma had moved them
}

/// MoS2, in noise: those of sulphur are weaker than the preset, and stand 1.8 Å from those of molybdenum.
void TAnalysisWindowTest::columnsBetweenPeaks()
{
    // The height is √3 times the width, the rectangular cell of a hexagonal lattice, which holds
    // two columns of each kind, half a cell apart. The weaker ones stand 27.367 / 3 = 9.122 pixels
    // below the strong ones, and 9.122 · 0.2 Å is 1.8 Å.
    const DPoint step(15.8, 27.367), half(7.9, 13.683);
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, {{{3.3, 4.2}, step},
                                                        {DPoint(3.3, 4.2) + half, step},
                                                        {{3.3, 13.322}, step, 0.65},
                                                        {DPoint(3.3, 13.322) + half, step, 0.65}});
    const double coefficient = 600 / AberrationTerms[1].factor * Pi / ElectronWavelength(300);
    Disturb(*wave, [coefficient](double k, double angle) { return coefficient * k * k * k * std::cos(3 * angle + Pi / 2); });
    AddNoise(*wave, 0.03f);
    Analyze(wave);
    ShowComplexPart(Pane("exitWave")->image.Get(), kShowPhase);
    Click("findPeaks");
    const auto &peaks = PeaksOf(*Pane("exitWave"))->Peaks();
    for (const auto &peak : peaks)
        for (const auto &other : peaks)
            QVERIFY(peak == other || std::hypot(peak->x - other->x, peak->y - other->y) > 12);
    Click("createSymmetrizedWave");
    Click("fitAberrations");
    const QString threefold = Row("aberrations2", 1);
    QVERIFY2(std::abs(NumberAfter(threefold, "=") - 600) < 40, qPrintable(threefold));
    // The radius has come down from its preset to less than the 9.1 pixels between neighbours.
    QVERIFY(Find<QLineEdit>("maxR")->text().toInt() < 9);

    // What is typed counts.
    Type("maxR", "12");
    Type("minPeakDistance", "0");
    Click("findPeaks");
    Click("createSymmetrizedWave");
    QCOMPARE(Find<QLineEdit>("maxR")->text(), QString("12"));
    QCOMPARE(Find<QLineEdit>("minPeakDistance")->text(), QString("0"));
}

void TAnalysisWindowTest::focus()
{
    // With no real part in the factor the wave has modulus 1 everywhere when in focus, so its
    // modulus shows whether the focus has been brought back.
    const TRef<TImage> wave = CrystalWave({0, 0.8}, CentredLattice);
    ShiftWaveFocus(*wave, 30, 300, 0.2f, 0.2f);
    Analyze(wave);
    for (const char *const button : {"findPeaks", "createSymmetrizedWave"})
        Click(button);
    Click("fitAberrations");
    Click("correctAberrations");
    // The first click searches the focus and opens a graph, and the button then offers to apply
    // the result. The second click applies it.
    Click("checkFocus");
    QVERIFY(dynamic_cast<TGraphWindow *>(WindowList.last()));
    QCOMPARE(Find<QLineEdit>("dFocus")->text(), QString("-30"));
    QCOMPARE(Find<QAbstractButton>("checkFocus")->text(), QString("Apply Focus"));
    Click("checkFocus");
    TImage *const result = WindowList.last()->ShownImage();
    QCOMPARE(result->name, QString("Focus Corrected ExitWave"));
    // The region in the middle, 128 pixels wide, is the one compared.
    TArray modulus(result->array, {64, 64, 192, 192});
    modulus.ToModulus(false);
    QVERIFY(modulus.Sigma() < 0.01);
    // Real key presses, after which the old result no longer counts and the button must offer the
    // search again.
    QTest::keyClicks(Find<QLineEdit>("minFocus"), "0");
    QCOMPARE(Find<QAbstractButton>("checkFocus")->text(), QString("Check Focus"));
}

void TAnalysisWindowTest::MarkRange(double low, double high) const
{
    auto *const histogram = Find<TPeakHistogramDisplay>("peakHistogram");
    Click("selectPeakRange");
    QCOMPARE(CurrentTool(), int(kRulerTool));
    double fromX = low, toX = high, y = 1;
    histogram->DataToPixel(fromX, y);
    histogram->DataToPixel(toX, y);
    const QPoint from = QPointF(fromX, y).toPoint(), to = QPointF(toX, y).toPoint();
    QTest::mousePress(histogram, Qt::LeftButton, {}, from);
    // A move event names no button as its cause but lists those held down. With the left one held
    // the histogram sees a drag.
    QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(histogram, &move);
    QTest::mouseRelease(histogram, Qt::LeftButton, {}, to);
}

void TAnalysisWindowTest::peakTypes()
{
    std::vector<TColumnLattice> lattices = CentredLattice;
    // Half the strength gives half the phase, 0.4 against 0.8, before the lens has blurred it.
    // These are the two groups of heights that the ranges below divide.
    lattices[1].strength = 0.5;
    Analyze(AstigmaticWave(lattices));
    ShowComplexPart(Pane("exitWave")->image.Get(), kShowPhase);
    Type("minPeakValue", "0.2");
    Click("findPeaks");
    MarkRange(0.15, 0.46);
    Click("addPeakGroup");
    // The small addition keeps the highest peak itself inside the range.
    MarkRange(0.5, Find<TPeakHistogramDisplay>("peakHistogram")->highest + 0.005);
    Click("addPeakGroup");
    QVERIFY(!Find<QAbstractButton>("useSinglePeakType")->isChecked());
    QCOMPARE(Find<QListWidget>("peakTypes")->count(), 2);
    Click("apply");
    const auto &types = Find<TPeakHistogramDisplay>("peakHistogram")->Types();
    for (const char *const pane : {"exitWave", "WaveFunction"})
        for (const auto &peak : PeaksOf(*Pane(pane))->Peaks())
            QCOMPARE(peak->color, types[peak->height > 0.48f].color);
    Click("createSymmetrizedWave");
    const auto height = [this] { return Find<TGraphWidget>("ImagPartS")->plot.yExtent.max; };
    Find<QSpinBox>("spinBox")->setValue(2);
    const double strong = height();
    Find<QSpinBox>("spinBox")->setValue(1);
    // Without the lens the imaginary parts are exp(-0.1) · sin 0.4 = 0.35 and exp(-0.2) · sin 0.8
    // = 0.59. Their ratio of 0.6 is not quite a half, hence the wide tolerance.
    QVERIFY(std::abs(height() / strong - 0.5) < 0.15);

    // Corrected columns stay of their type, though they are higher.
    const auto untyped = [this] {
        const auto &peaks = PeaksOf(*Pane("exitWave"))->Peaks();
        return std::count_if(peaks.begin(), peaks.end(), [this](const auto &peak) {
            return Find<TPeakHistogramDisplay>("peakHistogram")->TypeOf(peak->height) < 0;
        });
    };
    QCOMPARE(untyped(), 0);
    Click("fitAberrations");
    Click("correctAberrations");
    QCOMPARE(untyped(), 0);

    // No peak is as high in another part of the wave.
    QCOMPARE(Recorded().messages, QStringList());
    ShowComplexPart(Pane("exitWave")->image.Get(), kShowImaginary);
    ShowComplexPart(Pane("exitWave")->image.Get(), kShowModulus);
    Type("calibration", "0.2");
    Click("distanceMatrix");
    QCOMPARE(Recorded().messages.size(), 1);
    Click("clear");
    QCOMPARE(Find<QListWidget>("peakTypes")->count(), 1);
    Click("distanceMatrix");
    // Still one message: with the types cleared the same button has nothing to complain about.
    QCOMPARE(Recorded().messages.size(), 1);
    // It has no shape functions yet.
    QVERIFY(!Find<QAbstractButton>("symmetrize")->isEnabled() && !Find<QSpinBox>("spinBox")->isEnabled());
    Click("shapeFunction");
    QVERIFY(Find<QAbstractButton>("symmetrize")->isEnabled());
}

/// Only pictures and searches are turned, which shows the columns whatever the phase of all of them. What leaves the
/// window is the wave's own, and knows its run.
void TAnalysisWindowTest::ownValues()
{
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, CentredLattice);
    Analyze(wave);
    const auto highest = [this] {
        Pane("exitWave")->image->ShownPicture();
        return TArray(Pane("exitWave")->image->ShownValues()).Max();
    };
    const float columns = highest();
    wave->array *= std::polar(1.f, 2.f);
    TReconstructionSetup setup;
    setup.baseName = "first_";
    BeginRun();
    SetRunOf(*wave, setup);
    // Another run begins after that of the wave, so that a setup taken from the latest run instead
    // of the wave's own would show.
    BeginRun();
    Analyze(wave);
    TImageWidget *const pane = Pane("exitWave");
    QVERIFY(std::abs(highest() - columns) < 1e-3f);

    const IRect region = pane->CurrentSelection()->imageRect.ToIRect();
    const auto opens = [&](const char *command, void (TArray::*part)(bool)) {
        // The same region of the untouched wave, with the same part taken, is what the command
        // must open.
        TArray expected(wave->array, region);
        (expected.*part)(false);
        mWindow->RunCommand(command);
        const TImage &opened = *WindowList.last()->ShownImage();
        return LargestDifference(opened, TImage(expected)) < 1e-6;
    };
    QVERIFY(opens("extractImagePhase", &TArray::ToPhaseAngle));
    QVERIFY(opens("extractImageImaginaryPart", &TArray::ToImaginary));
    QCOMPARE(LargestDifference(Opened("WaveFunction"), TImage(*wave, region)), 0.0);
    QCOMPARE(SetupOf(Opened("WaveFunction")).baseName, QString("first_"));

    auto *const line = new TLineTrace({0, 0}, pane->image.Get());
    pane->AddDisplayObject(line);
    line->imageStart = {10, 20};
    line->imageEnd = {60, 20};
    // The line is 50 pixels long and its profile holds the real parts first, then the imaginary
    // ones. Index 50 + 7 is therefore the imaginary part at x = 10 + 7.
    QCOMPARE(line->SampleProfile()->Read()[50 + 7], wave->ImagAt(17, 20));
}

void TAnalysisWindowTest::regions()
{
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, CentredLattice);
    // 0.02 nm are 0.2 Å, which the window must show whatever the unit of the wave.
    wave->SetCalibration(0.02, 0.02, kNanometre);
    Analyze(wave);
    QCOMPARE(Find<QLineEdit>("calibration")->text(), QString("0.2"));
    QCOMPARE(Find<QLineEdit>("maxR")->text(), QString("15"));
    QCOMPARE(Pane("exitWave")->image->unitCode, int(kAngstrom));
    TImageWidget *const pane = Pane("exitWave");
    // The rows build on each other. The first selection is 40 by 60 and grows to 60 by 60; the
    // empty one must leave that region standing.
    const struct { IRect selected, region; } rows[] = {
        {{10, 20, 50, 80}, {10, 20, 70, 80}}, // made square
        {{5, 5, 5, 5}, {10, 20, 70, 80}},     // nothing
        {{100, 100, 150, 150}, {100, 100, 150, 150}},
    };
    Click("findPeaks");
    for (const auto &row : rows) {
        Click("createSymmetrizedWave");
        const TJobGuard script; // which has nothing to do with it
        const TEventScope events;
        pane->SetSelection(new TSelection(row.selected, pane));
        pane->Broadcast(Code("chsl"), pane);
        QCOMPARE(pane->CurrentSelection()->imageRect.ToIRect(), row.region);
        QCOMPARE(Pane("WaveFunction")->image->width, row.region.Width());
    }
    QVERIFY(!Find<QAbstractButton>("fitAberrations")->isEnabled());
    pane->DropSelection(); // as a fitted lattice does
    QVERIFY(pane->CurrentSelection());
}

/// However they change.
void TAnalysisWindowTest::peaksFollow()
{
    Analyze(CrystalWave({-0.2, 0.8}, CentredLattice));
    Click("findPeaks");
    const int count = PeakCount("exitWave");
    // A lattice has about 256 / 19.3 · 256 / 17.1 = 199 columns in the picture, so two of them
    // have nearly 400. Some may be lost at the edges.
    QVERIFY(count > 300);
    QCOMPARE(PeakCount("WaveFunction"), count);
    {
        const TJobGuard script;
        PeaksOf(*Pane("exitWave"))->RemovePeak(3);
        Pane("exitWave")->update();
        // The peak was removed from the list directly, not by way of the window. The other pane
        // follows once events are handled, so the check waits for it.
        QTRY_COMPARE(PeakCount("WaveFunction"), count - 1);
    }
    Pane("exitWave")->RemoveDisplayObject(PeaksOf(*Pane("exitWave")));
    QTRY_VERIFY(!Find<QAbstractButton>("createSymmetrizedWave")->isEnabled());
    Click("findPeaks");
    QVERIFY(Find<QAbstractButton>("createSymmetrizedWave")->isEnabled());
}

void TAnalysisWindowTest::refusals_data()
{
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("text");
    // The fields are object names of the window. "nan" and "1e30" do parse as numbers, unlike the
    // empty text, so a check for parsing alone would let them through.
    for (const char *const field : {"calibration", "voltage", "maxR"})
        for (const char *const text : {"", "0", "-1", "1e30", "nan"})
            QTest::newRow(qPrintable(QString(field) + ' ' + text)) << field << text;
}

void TAnalysisWindowTest::refusals()
{
    QFETCH(QString, field);
    QFETCH(QString, text);
    Analyze(CrystalWave({-0.2, 0.8}, CentredLattice));
    Click("findPeaks");
    Type(qPrintable(field), text);
    Click("createSymmetrizedWave");
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(!Pane("SymmetrizedWaveFunction")->image);
}

void TAnalysisWindowTest::senselessValues()
{
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, CentredLattice, 64);
    TImage transform(*wave);
    transform.FFT();
    const auto refused = TRef<TImage>::Adopt(new TImage(transform));
    const int before = WindowList.size();
    Open(refused)->RunCommand("doAberrationAnalysis");
    // One window more is the picture of the transform; the analysis itself must not open.
    QCOMPARE(WindowList.size(), before + 1);
    QCOMPARE(Recorded().messages.size(), 1);
    const auto skewed = TRef<TImage>::Adopt(new TImage(*wave));
    skewed->axisAngle = 120;
    Open(skewed)->RunCommand("doAberrationAnalysis");
    QCOMPARE(WindowList.last()->ShownImage()->axisAngle, 90.f);
    // The analysis works on a copy with orthogonal axes, and the wave of the user keeps its angle.
    QCOMPARE(skewed->axisAngle, 120.f);

    Analyze(wave);
    Click("findPeaks");
    Click("createSymmetrizedWave");
    Find<QAbstractButton>("c02")->setChecked(false);
    Find<QAbstractButton>("c03")->setChecked(false);
    // With both boxes off no term is left to fit, which calls for a message.
    Click("fitAberrations");
    QCOMPARE(Recorded().messages.last(), QString("Please select a specific Aberration to test"));
    Click("correctAberrations");
    for (const char *const text : {"", "nan", "1e30"}) {
        Type("maxFocus", text);
        Recorded().messages.clear();
        Click("checkFocus");
        QCOMPARE(Recorded().messages.size(), 1);
    }
    mSource->close();
    // The window must go on without its source, and none of the refused values may have left a NaN
    // or an infinity in the wave.
    Click("createSymmetrizedWave");
    QVERIFY(std::isfinite(Pane("exitWave")->image->array.Mean()));
}

TAVRO_TEST(TAnalysisWindowTest)
#include "analysiswindowtest.moc"
