/*
 * Checks the fit of a plane to a background, the search for peaks around the points of a lattice,
 * and the averaging of peaks into a motif that is then searched for. The searches and motifs use a
 * synthetic crystal with peaks at 20 + 24k pixels in both directions, so that places and counts
 * are known. Messages end up in a shared recorder, which init() empties before each test so that
 * their number can be compared.
 */
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "peaks/latticesearch.h"
#include "peaks/motifs.h"
#include "peaks/rampfit.h"

#include <cmath>

namespace {

TLattice LatticeOf(const DPoint &origin, const DPoint &U, const DPoint &V)
{
    TLattice lattice;
    lattice.origin = origin;
    lattice.U = U;
    lattice.V = V;
    return lattice;
}

/// Ten by ten peaks, 24 pixels apart, on a slope.
TImage Crystal()
{
    return Filled(260, 260, [](int x, int y) {
        // Distance from the nearest of ten places, 20 to 236. At 50, 30 / 24 rounds to 1, which
        // leaves 6. Without the clamp, peaks centred at -4 and 260 would show their flanks at the
        // borders.
        const auto off = [](int at) { return at - 20 - 24 * std::clamp(std::lround((at - 20) / 24.0), 0l, 9l); };
        return 100 + 0.1 * x + 50 * std::exp(-(off(x) * off(x) + off(y) * off(y)) / 16.0);
    });
}

} // namespace

/// Planes through backgrounds, the search along lattices, and average motifs.
class TLatticeSearchTest : public QObject {
    Q_OBJECT

private slots:
    void init() { Recorded().Clear(); }

    void planes_data()
    {
        QTest::addColumn<double>("scale");
        QTest::newRow("counts") << 1000.0;
        QTest::newRow("plain") << 1.0;
        QTest::newRow("small") << 1e-6;
    }

    /// A tenth of the pixels stands out, and doesn't draw the plane towards it.
    void planes()
    {
        QFETCH(const double, scale);
        const TImage image = Filled(300, 200, [scale](int x, int y) {
            // The plane is 2 + 0.5x - 0.25y. A pattern of at most 0.05 lies on it, and every tenth
            // column is 40 higher.
            return scale * (2 + 0.5 * x - 0.25 * y + 0.01 * ((x * 7 + y * 13) % 11 - 5) + (x % 10 == 3 ? 40 : 0));
        });
        const TImage everywhere = Filled(300, 200, [](int, int) { return 1; });
        TImage ramp(300, 200);
        // The offset at pixel (0, 0) is returned, while the ramp holds the slopes alone: 0.5 * 299
        // = 149.5 and -0.25 * 199 = -49.75.
        QVERIFY(std::abs(FitRampMasked(image, everywhere, ramp) / scale - 2) < 0.01);
        QVERIFY(std::abs(ramp.PixelValue(299, 0) / scale - 149.5) < 0.01);
        QVERIFY(std::abs(ramp.PixelValue(0, 199) / scale + 49.75) < 0.01);
    }

    void planesThatAreNone()
    {
        TImage ramp = Filled(4, 4, [](int, int) { return 7; });
        // Two pixels don't determine a plane. The ramp keeps its 7s, 0 is returned and one message
        // is left.
        const TImage twoPixels = Filled(4, 4, [](int x, int y) { return y == 0 && x < 2; });
        QCOMPARE(FitRampMasked(Noise(4, 4), twoPixels, ramp), 0.0f);
        QCOMPARE(ramp.PixelValue(1, 1), 7.0f);
        QCOMPARE(Recorded().messages.size(), 1);

        // Only 65535 itself is a saturated detector.
        const TImage everywhere = Filled(4, 4, [](int, int) { return 1; });
        TImage saturated = Filled(4, 4, [](int x, int) { return x == 2 ? 65535 : 1; });
        QVERIFY(!SubtractRampMasked(saturated, everywhere));
        SubtractRamp(saturated, everywhere); // a background may have such pixels
        QVERIFY(saturated.PixelValue(0, 0) != 1);
        // These values lie far above 65535 but none equals it, so the plane is subtracted.
        TImage summed = Filled(4, 4, [](int x, int y) { return 1e6 + 1000 * x + y; });
        QVERIFY(SubtractRampMasked(summed, everywhere));
        QVERIFY(std::abs(summed.PixelValue(3, 3)) < 0.1);
    }

    void brightestPixels()
    {
        const TImage image = Crystal();
        // The lattice starts one pixel off in x and in y, and the squares around its points must
        // still lead to the true tops.
        const auto peaks = FindPeaksAlongLattice(image, LatticeOf({21, 19}, {24, 0}, {0, 24}), 2);
        QCOMPARE(peaks->Count(), 100);
        // The first item is the peak at the far end of the lattice. Its words hold its place along
        // the vectors: 9 + 100 * 9 = 909.
        const TPeak &last = *peaks->GetPeak(0);
        QCOMPARE(DPoint(last.x, last.y), DPoint(236, 236));
        QCOMPARE(last.word1 + 100 * last.word2, 909);

        // Next to all borders, as long as the square around a point lies in the image.
        const TImage slope = Filled(30, 30, [](int x, int y) { return x + y + 1; });
        // The lattice points inside the image are the four at 1.2 or 27.2 in x and y, of which
        // three give a peak.
        const auto atBorders = FindPeaksAlongLattice(slope, LatticeOf({1.2, 1.2}, {26, 0}, {0, 26}), 2);
        QCOMPARE(atBorders->Count(), 3);

        // Parallel, tiny and endless vectors have no points, and the border has no peaks.
        const double infinity = HUGE_VAL;
        for (const DPoint &V : {DPoint(48, 0), DPoint(1e-5, 0.02), DPoint(), DPoint(infinity, 1)})
            QCOMPARE(FindPeaksAlongLattice(image, LatticeOf({}, {24, 0}, V), 2)->Count(), 0);
        const TImage negative = Filled(20, 20, [](int, int) { return -1; });
        QCOMPARE(FindPeaksAlongLattice(negative, LatticeOf({}, {10, 0}, {0, 10}), 2)->Count(), 0);
    }

    /// The motif correlates with the peaks that it was made of, and finds them again.
    void motifs()
    {
        TImage image = Crystal();
        // The steps differ in x and y, so a motif with the two exchanged wouldn't pass below.
        image.SetCalibration(0.2, 0.3, kAngstrom);
        const TLattice lattice = LatticeOf({20, 20}, {24, 0}, {0, 24});
        TPeakArray peaks(100);
        for (int i = 0; i < 100; ++i) {
            peaks.x[i] = float(20 + 24 * (i % 10));
            peaks.y[i] = float(20 + 24 * (i / 10));
        }
        const auto motif = FindAveragePeakMotifAlongLattice(image, &lattice, peaks, 5);
        QCOMPARE(motif->width, 20);
        QVERIFY(std::abs(motif->array.Mean()) < 1e-6);
        QVERIFY(std::abs(motif->array.Norm() - 1) < 1e-5);
        TImage expected = Filled(20, 20, [](int x, int y) { return std::exp(-((x - 10) * (x - 10) + (y - 10) * (y - 10)) / 16.0); });
        QVERIFY(motif->DotProduct(expected, true) > 0.999);

        const auto found = FindFittedPeaksAlongLattice(image, lattice, *motif, 0.9f);
        QCOMPARE(found->Count(), 100);
        const auto none = FindFittedPeaksAlongLattice(Noise(260, 260), lattice, *motif, 0.9f);
        QCOMPARE(none->Count(), 0);
        QVERIFY(Recorded().messages.isEmpty());
        for (const int size : {3, 4}) // the smaller one leaves no background
            FindFittedPeaksAlongLattice(image, lattice, TImage(*motif, IRect(8, 8, 8 + size, 8 + size)), 0.5f);
        QCOMPARE(Recorded().messages, QStringList("A motif to search for has at least 4 x 4 pixels"));

        // Columns 2 and 3 are the fitted x and y. Both rows point to the peak at 20 + 2 * 24 = 68,
        // so the average of two equal cuts has the image's own value in its middle.
        TImage fits = Filled(8, 2, [](int x, int y) { return x == 2 || x == 3 ? 68 : x == 7 ? 1.99 + 0.01 * y : 0; });
        const auto average = FindAveragePeakMotif(image, fits, &lattice);
        QCOMPARE(average->width, 18);
        for (const TImage *const result : {motif.Get(), average.Get()})
            QVERIFY(result->samplingX == 0.2f && result->samplingY == 0.3f && result->unitCode == kAngstrom);
        QCOMPARE(average->PixelValue(9, 9), image.PixelValue(68, 68));

        // No black picture when nothing was averaged.
        Recorded().Clear();
        QVERIFY(!FindAveragePeakMotif(image, TImage(3, 2), &lattice));
        QVERIFY(!FindAveragePeakMotif(image, Filled(8, 1, [](int, int) { return 9; }), &lattice));
        QCOMPARE(Recorded().messages.size(), 2);
    }
};

TAVRO_TEST(TLatticeSearchTest)
#include "latticesearchtest.moc"
