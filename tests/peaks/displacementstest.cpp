/*
 * Checks that MatchPeaksToLattice() gives each peak on a lattice the right pair of whole numbers,
 * also where strain has moved it several cells away from its ideal place. A film of known columns
 * is built, shuffled and matched, and the pairs are compared with the numbers kept while building
 * it. A second test counts how many peaks are left at three tolerances.
 */
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "peaks/displacements.h"
#include "support/test.h"

#include <map>
#include <random>

class TDisplacementsTest : public QObject {
    Q_OBJECT

private slots:
    void strainedFilm_data()
    {
        QTest::addColumn<double>("strain");
        QTest::addColumn<double>("shear");
        QTest::addColumn<int>("percentMissing");
        QTest::addColumn<QPointF>("origin"); // of the lattice, in its vectors from the first column
        QTest::newRow("on its substrate") << 0.03 << 0.0 << 0 << QPointF(0, 0);
        QTest::newRow("much strain and shear") << 0.12 << 0.12 << 0 << QPointF(0, 0);
        QTest::newRow("missing columns") << -0.03 << 0.03 << 15 << QPointF(0, 0);
        // Lattice point (0, 0) is then at column 20 of row 45, 33 rows above the substrate, so the
        // numbers run negative as well.
        QTest::newRow("lattice drawn in the film") << 0.03 << 0.0 << 0 << QPointF(20, 45);
        QTest::newRow("no strain") << 0.0 << 0.0 << 90 << QPointF(0, 0);
    }

    /// Each column has its own lattice point, however far it is by now. The second atoms of the cells have none.
    void strainedFilm()
    {
        QFETCH(const double, strain);
        QFETCH(const double, shear);
        QFETCH(const int, percentMissing);
        QFETCH(const QPointF, origin);
        constexpr int kRows = 60, kOfSubstrate = 12;
        const DPoint U(20, 0.7), V(-0.5, 18);
        std::mt19937 random(1);
        std::normal_distribution<double> noise(0, 0.03);
        std::vector<DPoint> places;
        // The keys are rounded to float because the peaks store floats, and the lookup below needs
        // exactly equal values.
        std::map<std::pair<float, float>, std::pair<int, int>> expected;
        for (int m = 0; m < kRows; ++m)
            for (int n = 0; n < kRows; ++n)
                for (const double second : {0.0, 0.5}) {
                    if (int(random() % 100) < percentMissing)
                        continue;
                    // Rows above the substrate. In the first atom of the top row this is 59 - 12 =
                    // 47, so a strain of 0.12 moves it 5.6 cells away from its own lattice point,
                    // and the nearest point would be a wrong one.
                    const double above = std::max(m + second - kOfSubstrate, 0.0);
                    const double a = n + second + shear * above + noise(random) - origin.x();
                    const double b = m + second + strain * above + noise(random) - origin.y();
                    places.push_back(a * U + b * V);
                    // Second atoms are half a cell off in both directions, more than the tolerance
                    // of 0.3, so no pair is expected for them.
                    if (second == 0)
                        expected[{float(places.back().x), float(places.back().y)}] = {n - int(origin.x()),
                                                                                      m - int(origin.y())};
                }
        std::shuffle(places.begin(), places.end(), random);
        TPeakArray peaks(int(places.size()));
        for (size_t i = 0; i < places.size(); ++i) {
            peaks.x[i] = float(places[i].x);
            peaks.y[i] = float(places[i].y);
        }
        TLattice lattice;
        lattice.U = U;
        lattice.V = V;
        const std::vector<TDisplacement> pairs = MatchPeaksToLattice(peaks, lattice, 0.3f);
        QCOMPARE(pairs.size(), expected.size());
        for (const TDisplacement &pair : pairs) {
            const auto found = expected.find({float(pair.peak.x), float(pair.peak.y)});
            QVERIFY(found != expected.end() && found->second == std::pair(pair.n, pair.m));
            QVERIFY(Length(pair.point - pair.n * U - pair.m * V) < 1e-9);
        }
    }

    /// What is off by more than the tolerance is left out, alone or among others.
    void tolerance()
    {
        TPeakArray peaks(10);
        for (int i = 0; i < 10; ++i) {
            // Peak 4, in the middle of a 3 x 3 block, gets x = 12 instead of 10, which is 0.2 of a
            // vector off.
            peaks.x[i] = float(10 * (i % 3) + (i == 4 ? 2 : 0));
            peaks.y[i] = float(10 * (i / 3));
        }
        // Peak 9 stands alone at 50.2 vectors, just as far off. So 0.3 keeps all ten, 0.1 drops
        // these two, and 0 drops even the eight that lie exactly on the lattice.
        peaks.x[9] = 502;
        TLattice lattice;
        lattice.U = {10, 0};
        lattice.V = {0, 10};
        QCOMPARE(MatchPeaksToLattice(peaks, lattice, 0.3f).size(), 10u);
        QCOMPARE(MatchPeaksToLattice(peaks, lattice, 0.1f).size(), 8u);
        QCOMPARE(MatchPeaksToLattice(peaks, lattice, 0).size(), 0u);
    }
};

TAVRO_TEST(TDisplacementsTest)
#include "displacementstest.moc"
