/*
 * Checks FindPattern, which maps how well a small image matches a larger one around each pixel,
 * and AverageMotif, which averages boxes or unit cells cut out at peaks. The maps are compared
 * with DifferenceFromSums, a slow direct calculation that also covers the places where the pattern
 * doesn't fit. The averages are compared with values known from waves and ramps, with TCrystal
 * supplying the lattice and the peaks. Refused input gives no image but a message; the tests count
 * these, and cleanup empties the record in between.
 */
#include "core/numbers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "processing/motif.h"
#include "processing/templatematch.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>
#include <limits>

namespace {

/// The largest difference between the map of a pattern and plain sums at each place.
double DifferenceFromSums(const TImage &pattern, const TImage &image, bool normalise)
{
    using TNumber = std::complex<double>;
    // Complex pixels are pairs of floats. In a real image value[1] would belong to the next pixel,
    // so the imaginary part is taken as 0.
    const auto at = [](const TImage &source, int x, int y) {
        const float *const value = source.array.PixelPtr(x, y);
        return TNumber(value[0], source.isComplex ? value[1] : 0);
    };
    const auto map = FindPattern(pattern, image, normalise);
    const int width = pattern.width, height = pattern.height;
    const double count = double(width) * height;
    // Without normalise the means stay 0 and nothing is subtracted, but the division by both sums
    // of squares below remains.
    TNumber mean;
    for (int i = 0; normalise && i < int(count); ++i)
        mean += at(pattern, i % width, i / width) / count;
    double largest = 0;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            // A place in the map is the pixel under the middle of the pattern, so the pattern
            // begins width / 2 columns before it.
            const int left = x - width / 2, top = y - height / 2;
            double expected = 0;
            // Tells whether a place lies past the last one used. A pattern of 7 in 40 columns has
            // places 3 to 36, all 34 that fit; one of 8 in 37 has 4 to 32, one fewer than would
            // fit. The maximum saves the one place of a pattern as large as the image: for 16 in
            // 16 the end is 9 instead of 8, and place 8 remains.
            const auto ends = [](int place, int size, int ofPattern) {
                return place >= std::max(size - ofPattern / 2, ofPattern / 2 + 1);
            };
            if (left >= 0 && top >= 0 && !ends(x, image.width, width) && !ends(y, image.height, height)) {
                TNumber here;
                for (int i = 0; normalise && i < int(count); ++i)
                    here += at(image, left + i % width, top + i / width) / count;
                double product = 0, squares = 0, ofPattern = 0;
                for (int i = 0; i < int(count); ++i) {
                    const TNumber a = at(image, left + i % width, top + i / width) - here;
                    const TNumber b = at(pattern, i % width, i / width) - mean;
                    product += (a * std::conj(b)).real();
                    squares += std::norm(a);
                    ofPattern += std::norm(b);
                }
                // The correlation is 1 for a perfect match. Where the image has no contrast the
                // quotient would be 0 / 0, so 0 is expected, as at the places the pattern doesn't
                // fit.
                expected = squares > 0 ? product / std::sqrt(squares * ofPattern) : 0;
            }
            largest = std::max(largest, std::abs(map->PixelValue(x, y) - expected));
        }
    }
    return largest;
}

/// A lattice of squares, turned by 7 degrees, and a peak on each of its points in the image.
struct TCrystal {
    // For the spacings used here, steps from -size to size reach well beyond the image, and just
    // the points inside become peaks. A size of 0 keeps none, which leaves a crystal whose peaks a
    // test adds by hand.
    explicit TCrystal(double spacing, int size) : peaks(0)
    {
        const double angle = 7 / DegreesPerRadian;
        lattice.U = {spacing * std::cos(angle), spacing * std::sin(angle)};
        // U turned by a quarter, which makes Cross(U, V) positive: it is the square of the
        // spacing.
        lattice.V = {-lattice.U.y, lattice.U.x};
        lattice.origin = {size / 2.0, size / 2.0};
        for (int n = -size; n <= size; ++n) {
            for (int m = -size; m <= size; ++m) {
                const DPoint at = lattice.origin + double(n) * lattice.U + double(m) * lattice.V;
                if (at.x >= 0 && at.y >= 0 && at.x < size && at.y < size)
                    Add(at);
            }
        }
    }
    // The coordinates are stored as floats in separate arrays, so the peaks have to grow by Resize
    // before the new last element can be filled.
    void Add(const DPoint &at)
    {
        peaks.Resize(peaks.count + 1);
        peaks.x.back() = float(at.x);
        peaks.y.back() = float(at.y);
    }
    double WaveAt(const DPoint &point) const
    {
        const DPoint from = point - lattice.origin;
        // The cross products divided by the area are the coordinates of the point in steps of U
        // and V. At a lattice point both cosines are 1 and the value is 12; in the middle of a
        // cell both are -1 and it is 8.
        const double area = Cross(lattice.U, lattice.V);
        return 10 + std::cos(TwoPi * Cross(from, lattice.V) / area) + std::cos(TwoPi * Cross(lattice.U, from) / area);
    }

    TLattice lattice;
    TPeakArray peaks;
};

} // namespace

class TTemplatesTest : public QObject {
    Q_OBJECT
private slots:
    // Qt Test calls this after each test and each row of data, so that a count of messages starts
    // from 0.
    void cleanup() { Recorded().Clear(); }

    void findsAPattern()
    {
        TImage image = Noise(512, 512);
        image.SetCalibration(0.1, 0.2, kNanometre);
        // The pattern is 33 × 33 pixels cut from the image at (200, 300). Its middle is 16 further
        // on, at (216, 316), where it has to match itself with 1. Once that place is set to 0,
        // nothing else may come near.
        const auto map = FindPattern(TImage(image, IRect(200, 300, 233, 333)), image, true);
        int x = 0, y = 0;
        QVERIFY(std::abs(map->array.MaxWithPosition(x, y) - 1) < 5e-5);
        QCOMPARE(QPoint(x, y), QPoint(216, 316));
        map->SetPixel(x, y, 0);
        map->ValuesChanged();
        QVERIFY(map->array.Max() < 0.3f);
        QVERIFY(!map->isComplex && map->samplingY == 0.2f && map->unitX == "nm");
    }

    void matchesPlainSums_data()
    {
        QTest::addColumn<QSize>("image");
        QTest::addColumn<QSize>("pattern");
        QTest::newRow("odd") << QSize(40, 33) << QSize(7, 5);
        QTest::newRow("even") << QSize(37, 40) << QSize(8, 6);
        QTest::newRow("one place") << QSize(16, 16) << QSize(16, 16);
        QTest::newRow("a row") << QSize(50, 1) << QSize(5, 1);
        QTest::newRow("one pixel") << QSize(9, 9) << QSize(1, 1);
    }
    void matchesPlainSums()
    {
        QFETCH(QSize, image);
        QFETCH(QSize, pattern);
        const TImage noise = Noise(image.width(), image.height());
        const TImage small = Noise(pattern.width(), pattern.height(), 2);
        const TImage other = Noise(pattern.width(), pattern.height(), 3);
        QVERIFY(DifferenceFromSums(small, noise, false) < 1e-4);
        QVERIFY(DifferenceFromSums(TImage(small, other), noise, false) < 1e-4);
        // A single pixel less its own mean is 0, which leaves no contrast to normalise by.
        if (pattern == QSize(1, 1))
            return;
        QVERIFY(DifferenceFromSums(small, noise, true) < 1e-4);
        QVERIFY(DifferenceFromSums(TImage(small, other), noise, true) < 1e-4);
        QVERIFY(DifferenceFromSums(small, TImage(noise, Noise(image.width(), image.height(), 4)), true) < 1e-4);
    }

    /// Weak contrast beside strong one, and none at all.
    void staysExactNextToBrightParts()
    {
        const TImage noise = Noise(64, 64), pattern = Noise(7, 7, 2);
        // Columns up to 19 are flat, those up to 39 vary by a hundredth of the noise, and the rest
        // by 1e5 times the noise. A rounding error that is tiny beside the bright part could
        // exceed the whole contrast of the weak one.
        const TImage image = Filled(64, 64, [&](int x, int y) {
            return 1000 + (x < 20 ? 0 : x < 40 ? 0.01 : 1e5) * noise.PixelValue(x, y);
        });
        QVERIFY(DifferenceFromSums(pattern, image, true) < 1e-4);
        const auto map = FindPattern(pattern, image, true);
        // The pattern reaches 3 columns to either side. At 16 it ends in column 19, which is flat,
        // and at 17 it takes in column 20, the first with contrast.
        for (int x = 0; x < 17; ++x)
            QCOMPARE(map->PixelValue(x, 30), 0.0f);
        QVERIFY(map->PixelValue(17, 30) != 0);
    }

    void leavesOutPixelsWithoutNumbers()
    {
        TImage image = Noise(64, 64);
        const TImage pattern(image, IRect(40, 40, 47, 47));
        // Pattern and reference map have to be made while the pixel still has a number.
        const auto whole = FindPattern(pattern, image, true);
        image.SetPixel(10, 10, std::numeric_limits<float>::quiet_NaN());
        const auto map = FindPattern(pattern, image, true);
        for (int y = 0; y < 64; ++y) {
            for (int x = 0; x < 64; ++x) {
                // A pattern of 7 × 7 covers the pixel from places up to 3 away. These 49 are 0,
                // and the others keep their values: a NaN in a sum they share would spoil them
                // too.
                const bool touches = std::abs(x - 10) <= 3 && std::abs(y - 10) <= 3;
                QVERIFY(std::abs(map->PixelValue(x, y) - (touches ? 0 : whole->PixelValue(x, y))) < 1e-4);
            }
        }
    }

    void refusesPatternsThatFitNowhere()
    {
        const TImage image = Noise(20, 20);
        QVERIFY(FindPattern(Noise(21, 21), image, true)); // one place, without its last row and column
        // Refused are a pattern that is too wide, one without contrast, and a transform sought in
        // an image in real space. They account for the three messages, so the accepted call above
        // leaves none.
        QVERIFY(!FindPattern(Noise(22, 4), image, true));
        QVERIFY(!FindPattern(Filled(4, 4, [](int, int) { return 5; }), image, true));
        TImage transform(image);
        transform.FFT();
        QVERIFY(!FindPattern(transform, image, true));
        QCOMPARE(Recorded().messages.size(), 3);
    }

    void averagesUnitCells()
    {
        const TCrystal crystal(20.3, 256);
        TImage waves = Filled(256, 256, [&](int x, int y) { return crystal.WaveAt(DPoint(x, y)); });
        waves.SetCalibration(0.02, 0.02, kNanometre);
        TMotif motif{.averageUnitCells = true, .calculateSigmaMotif = true};
        motif.widthImage = motif.heightImage = 3;
        const TMotifAverage block = AverageMotif(waves, crystal.peaks, &crystal.lattice, motif);
        QCOMPARE(block.average->name, QString("3 by 3 Average Unit Cells"));
        QCOMPARE(block.deviation->name, QString("3 by 3 Sigma Unit Cells"));
        QCOMPARE(block.average->samplingX, 0.02f);
        // Fewer blocks count than there are peaks, as those near the border would reach beyond the
        // image. The wave repeats from cell to cell, so the blocks are alike and their deviation
        // is close to 0.
        QVERIFY(block.count > 80 && block.count < crystal.peaks.count);
        QVERIFY(block.deviation->array.Max() < 0.05f);
        // The corner of a cell, half a cell away from a peak, lies at a whole pixel: the upper
        // one of a block that is turned clockwise.
        const DPoint u = crystal.lattice.U, v = crystal.lattice.V;
        // In numbers, u is about (20.15, 2.47) and v (-2.47, 20.15). The upper corner lies at
        // trunc(-26.51) = -26 from the peak and the leftmost one at trunc(34.45) - 67.87 = -33.87,
        // so the upper corner is at column 7.87 of row 0.
        const double first = std::trunc(-3 * (u.x + v.x) / 2);
        const double leftmost = std::trunc(first + 3 * u.x) + 3 * (v.x - u.x);
        const DPoint corner = crystal.lattice.origin - 0.5 * (u + v);
        for (int y = 0; y < block.average->height; ++y) {
            for (int x = 0; x < block.average->width; ++x) {
                const double expected = crystal.WaveAt(corner + DPoint(x - (first - leftmost), y));
                QVERIFY(std::abs(block.average->PixelValue(x, y) - expected) < 0.05);
            }
        }

        // Now a single cell is resampled, with its peak in the middle: 12 is expected at (20, 10)
        // and 8 at the corner. Both sides still measure 20.3 × 0.02 = 0.406 nm, although one has
        // 40 pixels and the other 20.
        motif.resampleMotif = true;
        motif.widthMotif = 40;
        motif.heightMotif = 20;
        const TMotifAverage cell = AverageMotif(waves, crystal.peaks, &crystal.lattice, motif);
        QCOMPARE(cell.average->name, QString("Resampled Average Unit Cell"));
        QVERIFY(std::abs(cell.average->PixelValue(20, 10) - 12) < 0.05);
        QVERIFY(std::abs(cell.average->PixelValue(0, 0) - 8) < 0.05);
        for (const float extent : {cell.average->ExtentX(), cell.average->ExtentY()})
            QVERIFY(std::abs(extent - 20.3 * 0.02) < 1e-5);
        QVERIFY(std::abs(cell.average->axisAngle - 90) < 0.001);

        // Whichever way round a lattice was drawn, its cell is no mirror image.
        TCrystal turned(20, 0);
        const auto valueAt = [](const DPoint &place) {
            return float(std::sin(place.x * TwoPi / 20) + 2 * std::cos(place.y * TwoPi / 20));
        };
        const TImage grid = Filled(200, 200, [&](int x, int y) { return valueAt(DPoint(x, y)); });
        turned.peaks.Resize(0);
        turned.Add({100, 100});
        // Here Cross(U, V) is 20 × 20 - 40 × 20 = -400, the opposite sense to the lattice above.
        // Both vectors span whole periods of the grid, so its cells are still alike.
        turned.lattice.U = {20, 40};
        turned.lattice.V = {20, 20};
        const TMotifAverage upright = AverageMotif(grid, turned.peaks, &turned.lattice, motif);
        // The cell is expected along U and the reverse of V, which makes its area +400. Pixel (20,
        // 5), for instance, lies a quarter of down before the peak, at (105, 105).
        const DPoint across(20, 40), down(-20, -20);
        for (const auto &[x, y] : {std::pair(10, 3), {20, 5}, {33, 16}}) {
            const DPoint place = DPoint(100, 100) + (x / 40. - 0.5) * across + (y / 20. - 0.5) * down;
            QVERIFY(std::abs(upright.average->PixelValue(x, y) - valueAt(place)) < 0.1f);
        }
    }

    void averagesBoxes()
    {
        // Each pixel is its column, so a box shows how far its peaks lie apart.
        const TImage columns = Filled(40, 30, [](int x, int) { return x; });
        TCrystal crystal(10, 0);
        crystal.peaks.Resize(0);
        TMotif motif{.widthTemplate = 6, .heightTemplate = 5, .calculateSigmaTemplate = true};
        // A list without peaks isn't refused: there is an average, with a count of 0 and no value
        // above 0.
        const TMotifAverage none = AverageMotif(columns, crystal.peaks, nullptr, motif);
        QVERIFY(none.count == 0 && none.average->array.Max() == 0);
        crystal.Add({10.5, 10});
        // Pixel (3, 2) is the middle of a 6 × 5 box and lies on the peak, so 10.5 is read between
        // columns 10 and 11. A single box has a deviation of 0, where dividing by n - 1 would give
        // no number.
        const TMotifAverage single = AverageMotif(columns, crystal.peaks, nullptr, motif);
        QCOMPARE(single.average->PixelValue(3, 2), 10.5f);
        QCOMPARE(single.deviation->PixelValue(3, 2), 0.0f);
        crystal.Add({14.5, 12});
        crystal.Add({37, 12});  // these reach over the border
        crystal.Add({20, 1.5});
        // Two of the four peaks count. Pixel (0, 0) lies 3 columns to their left, where 7.5 and
        // 11.5 have the mean 9.5. The deviation divides by n - 1: √((2² + 2²) / 1) = 2.83.
        const TMotifAverage two = AverageMotif(columns, crystal.peaks, nullptr, motif);
        QCOMPARE(two.count, 2);
        QCOMPARE(two.average->PixelValue(0, 0), 9.5f);
        QVERIFY(std::abs(two.deviation->PixelValue(0, 0) - 4 / std::sqrt(2)) < 1e-5);

        // For complex images the squares of both parts are added under the root: √(8 + 8) = 4.
        const TMotifAverage wave = AverageMotif(TImage(columns, columns), crystal.peaks, nullptr, motif);
        QVERIFY(wave.average->isComplex && wave.average->ImagAt(0, 0) == 9.5f);
        QVERIFY(std::abs(wave.deviation->PixelValue(0, 0) - 4) < 1e-5);
    }

    void averagesReflections()
    {
        // Nine periods in 64 pixels put the reflections 9 pixels from the middle, at 23 and 41.
        // Each has half of the 4096 pixels as its value, 2048. The constant 1 ends up at (32, 32),
        // outside the boxes.
        TImage waves = Filled(64, 64, [](int x, int y) { return std::cos(TwoPi * 9 * x / 64) + std::cos(TwoPi * 9 * y / 64) + 1; });
        waves.FFT();
        TCrystal crystal(10, 0);
        crystal.peaks.Resize(0);
        for (const DPoint &place : {DPoint(23, 32), DPoint(41, 32), DPoint(32, 23), DPoint(32, 41)})
            crystal.Add(place);
        const TMotif box{.widthTemplate = 6, .heightTemplate = 6};
        QVERIFY(std::abs(AverageMotif(waves, crystal.peaks, nullptr, box).average->ValueAt(3, 3) - 2048) < 0.1);
    }

    void keepsPeaksAtLatticePoints()
    {
        TCrystal crystal(10, 0);
        crystal.lattice.U = {10, 0};
        crystal.lattice.V = {0, 10};
        crystal.lattice.origin = {};
        crystal.peaks.Resize(0);
        for (const double x : {20.0, 20.5, 20.6})
            crystal.Add({x, 20});
        // A peak 0.5 pixels from the lattice point (20, 20) is kept and one 0.6 away isn't.
        // Without a lattice the flag has no effect, and all three count.
        const TMotif motif{.useLatticePeaks = true, .widthTemplate = 5, .heightTemplate = 5};
        QCOMPARE(AverageMotif(Noise(40, 40), crystal.peaks, &crystal.lattice, motif).count, 2);
        QCOMPARE(AverageMotif(Noise(40, 40), crystal.peaks, nullptr, motif).count, 3);
    }

    void refusesMotifsWithoutSize()
    {
        const TImage image = Noise(40, 40);
        TCrystal crystal(10, 40);
        // The four messages belong to unit cells without a lattice, a box without width, a block
        // without height and, at the end, a lattice that spans no area because V is parallel to U.
        QVERIFY(!AverageMotif(image, crystal.peaks, nullptr, {.averageUnitCells = true}).average);
        QVERIFY(!AverageMotif(image, crystal.peaks, nullptr, {.widthTemplate = 0}).average);
        const TMotif none{.averageUnitCells = true, .heightImage = 0};
        QVERIFY(!AverageMotif(image, crystal.peaks, &crystal.lattice, none).average);
        // Such a block can't be allocated. The failure has to arrive as an exception, not as a
        // message; a size that overflowed on the way could ask for a small block instead.
        const TMotif huge{.averageUnitCells = true, .widthImage = 1 << 30, .heightImage = 1 << 30};
        QVERIFY_EXCEPTION_THROWN(AverageMotif(image, crystal.peaks, &crystal.lattice, huge), std::bad_alloc);
        crystal.lattice.V = -2.0 * crystal.lattice.U;
        QVERIFY(!AverageMotif(image, crystal.peaks, &crystal.lattice, {.averageUnitCells = true}).average);
        QCOMPARE(Recorded().messages.size(), 4);
    }
};

TAVRO_TEST(TTemplatesTest)
#include "templatestest.moc"
