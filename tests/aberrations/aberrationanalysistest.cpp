/*
 * Checks the steps of the analysis on computed crystal waves, for which the right answer is known.
 * A test disturbs a wave by a known phase, finds the columns, symmetrizes them and compares the
 * fitted coefficients with those put in. The order is fixed: columns, distances, shapes, ideal
 * wave, fit. After a correction the wave has changed, so that Symmetrize runs again before the
 * next fit. The search is tested through what it writes to the recorded log.
 */
#include "aberrations/aberrationanalysis.h"
#include "aberrations/aberrationsearch.h"
#include "aberrations/crystal.h"
#include "core/random.h"
#include "documents/shownpart.h"
#include "peaks/peakfind.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <random>

/// The steps of the analysis, without their window.
class TAberrationAnalysisTest : public QObject {
    Q_OBJECT
private slots:
    void init() { Recorded().Clear(); }
    void equalColumns_data();
    void equalColumns();
    void fits_data();
    void fits();
    void search();
};

namespace {

/// As the window finds them: the highest pixels of the phase.
std::vector<TAtomColumn> FindColumns(const TAberrationAnalysis &analysis)
{
    TImage wave(analysis.RegionWave());
    wave.complexDisplayMode = kShowPhase;
    const TRef<TImage> phase = ShownPart(wave);
    PeakFindCriteria criteria;
    criteria.upperThreshold = phase->array.Max();
    // Counts from the minimum, so that it also holds for negative phases: between -0.2 and 0.6 the
    // threshold is -0.2 + 0.75 · 0.8 = 0.4.
    criteria.lowerThreshold = phase->array.Min() + 0.75f * (criteria.upperThreshold - phase->array.Min());
    criteria.useCMRefinement = false;
    std::vector<TAtomColumn> columns;
    const std::unique_ptr<TPeakList> peaks = FindPeaks2D(*phase, criteria);
    for (const auto &peak : peaks->Peaks())
        columns.push_back({peak->x, peak->y, 0});
    return columns;
}

bool Symmetrize(TAberrationAnalysis &analysis)
{
    // The shapes are fitted after the distances are known, and the ideal wave is built from both;
    // when one step fails, the rest is left out and the caller gets false.
    if (!analysis.FindDistances(FindColumns(analysis), 1, 15) || !analysis.FitShapes())
        return false;
    analysis.BuildIdealWave();
    return true;
}

} // namespace

void TAberrationAnalysisTest::equalColumns_data()
{
    QTest::addColumn<double>("pixelHeight");
    QTest::newRow("square pixels") << 1.0;
    QTest::newRow("high pixels") << 1.5;
    QTest::newRow("low pixels") << 0.7;
}

/// Their shape is the wave of a single column without its background.
void TAberrationAnalysisTest::equalColumns()
{
    QFETCH(double, pixelHeight);
    // Corners and steps are whole numbers, so columns stand exactly on pixels, and 16 divides 256,
    // so the lattice also fits at the edges.
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, {{{8, 8}, {16, 16}}}, 256, pixelHeight);
    TAberrationAnalysis analysis(*wave);
    analysis.SetRegion({64, 64, 192, 192});
    QVERIFY(Symmetrize(analysis));
    const TArray shape = analysis.Shapes()->Shape(0);
    const float *const middle = shape.PixelPtr(15, 15);
    // At the middle of a column V is 1, as neighbours 16 pixels away add next to nothing, and far
    // from columns the wave is exp(0) = 1. What remains is about -0.43 + 0.59i.
    const std::complex<double> expected = std::exp(std::complex<double>(-0.2, 0.8)) - 1.0;
    QVERIFY(std::abs(std::complex<double>(middle[0], middle[1]) - expected) < 0.003);
    TArray difference = analysis.IdealWave();
    difference -= analysis.RegionWave();
    QVERIFY(difference.RMS() < 0.015);
}

void TAberrationAnalysisTest::fits_data()
{
    QTest::addColumn<int>("term");
    QTest::addColumn<double>("size");
    QTest::addColumn<double>("noise");
    QTest::addColumn<int>("mask");
    QTest::newRow("two-fold") << 0 << 40.0 << 0.0 << int(TAberrationAnalysis::TFitOptions::kCosineMask);
    QTest::newRow("noise") << 0 << 40.0 << 0.02 << int(TAberrationAnalysis::TFitOptions::kCosineMask);
    QTest::newRow("disc") << 0 << 40.0 << 0.0 << int(TAberrationAnalysis::TFitOptions::kCircularMask);
    QTest::newRow("three-fold") << 1 << 500.0 << 0.0 << int(TAberrationAnalysis::TFitOptions::kCosineMask);
    QTest::newRow("coma") << 2 << 500.0 << 0.0 << int(TAberrationAnalysis::TFitOptions::kCosineMask);
}

void TAberrationAnalysisTest::fits()
{
    QFETCH(int, term);
    QFETCH(double, size);
    QFETCH(double, noise);
    QFETCH(int, mask);
    const TRef<TImage> wave = CrystalWave({-0.2, 0.8}, CentredLattice);
    const TAberrationTerm &error = AberrationTerms[std::size_t(term)];
    const double coefficient = size / error.factor * Pi / ElectronWavelength(300);
    Disturb(*wave, [&](double k, double angle) {
        // The order of the term sets the power of k: i = 0 and j = 2 give k² · cos(2φ + 120°), i =
        // 0 and j = 3 give k³ · cos(3φ + 120°).
        return coefficient * std::pow(k, 2 * error.i + error.j) * std::cos(error.j * angle + 120 * Pi / 180);
    });
    // The fixed seed gives the same noise in each run. Real and imaginary parts get their own
    // values.
    std::mt19937 random(1);
    std::normal_distribution<float> normal;
    float *const values = wave->array.Write();
    for (qint64 n = 0; n < wave->array.FloatCount(); ++n)
        values[n] += float(noise) * normal(random);

    TAberrationAnalysis analysis(*wave);
    analysis.SetRegion({64, 64, 192, 192});
    TAberrationAnalysis::TFitOptions options;
    options.terms[std::size_t(term)] = true;
    options.mask = decltype(options.mask)(mask);
    QVERIFY(Symmetrize(analysis));
    QVERIFY(analysis.Fit(options));
    const QStringList found = analysis.Coefficients().mid(2 * term, 2);
    const std::complex<double> value(found[0].section(' ', 2).toDouble(), found[1].section(' ', 2).toDouble());
    // c · cos(jφ + δ) is c · cos δ · cos jφ - c · sin δ · sin jφ. The two factors are the parts of
    // c · exp(-iδ), hence the minus sign before 120 degrees.
    QVERIFY2(std::abs(value - std::polar(coefficient, -120 * Pi / 180)) < 0.06 * coefficient, qPrintable(found.join(' ')));

    // What is taken out is not found again.
    analysis.ApplyCorrections();
    QVERIFY(Symmetrize(analysis));
    QVERIFY(analysis.Fit(options));
    const QStringList left = analysis.Coefficients().mid(2 * term, 2);
    QVERIFY(std::hypot(left[0].section(' ', 2).toDouble(), left[1].section(' ', 2).toDouble()) < 0.06 * coefficient);
}

/// The smoothest of three runs has found what the lens has done.
void TAberrationAnalysisTest::search()
{
    const TRef<TImage> wave = CrystalWave({-0.05, 0.8}, CentredLattice);
    const double coefficient = 20 * Pi / ElectronWavelength(300);
    Disturb(*wave, [coefficient](double k, double angle) {
        return coefficient * k * k * std::cos(2 * angle + 120 * Pi / 180);
    });
    // A run counts when its deviation is below 1. If none does, found stays 0 and the last check
    // fails.
    double least = 1;
    std::complex<double> found;
    for (const int seed : {1, 2, 3}) {
        SeedRandom(seed);
        // Without this the first line in brackets would still be that of an earlier run.
        Recorded().Clear();
        SearchAberrations(wave->array, {0.2, 0.2}, 300);
        const QStringList lines = Recorded().log.split('\n');
        const double deviation = lines.filter("Deviation: ").last().section(' ', -1).toDouble();
        if (deviation >= least)
            continue;
        least = deviation;
        // "    (re,im)" for each column of the first row
        const QStringList numbers = lines.filter("    (").first().split(QRegExp("[(),\\s]+"), Qt::SkipEmptyParts);
        // Split at brackets, commas and spaces, the line gives two numbers per column, so 4 and 5
        // are the real and imaginary part of the third.
        found = {numbers[4].toDouble(), numbers[5].toDouble()};
    }
    QVERIFY(std::abs(found - std::polar(coefficient, -120 * Pi / 180)) < 0.1 * coefficient);
}

TAVRO_TEST(TAberrationAnalysisTest)
#include "aberrationanalysistest.moc"
