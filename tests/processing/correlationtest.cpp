/*
 * Checks convolution, deconvolution and correlation on images whose result is known beforehand. A
 * spread function of one pixel, a periodic wave under a box and a copy moved around the edges each
 * give an expected image or peak. Most results are compared float by float through Difference(),
 * with a tolerance for the rounding of the transforms. Refused calls return nothing and leave a
 * message in the shared recorder, which cleanup() empties between tests.
 */
#include "processing/correlation.h"

#include "core/numbers.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>

namespace {

/// The largest difference between two images of one size.
double Difference(const TImage &a, const TImage &b)
{
    // The count is that of the floats in a, so both parts of a complex image take part. b must
    // hold at least as many, since nothing checks it here.
    double largest = 0;
    for (int i = 0; i < a.array.FloatCount(); ++i)
        largest = std::max(largest, std::abs(double(a.array.Read()[i]) - b.array.Read()[i]));
    return largest;
}

} // namespace

class TCorrelationTest : public QObject {
    Q_OBJECT
private slots:
    void cleanup() { Recorded().Clear(); }

    /// A single bright pixel in the middle of a spread function changes nothing.
    void spreadByOnePixel_data()
    {
        QTest::addColumn<QSize>("image");
        QTest::addColumn<QSize>("spread");
        // Even and odd sizes put the middle, size / 2, differently with respect to the edges, so
        // the mixed rows would show a shift by one pixel.
        QTest::newRow("same size") << QSize(32, 20) << QSize(32, 20);
        QTest::newRow("odd on even") << QSize(32, 20) << QSize(5, 7);
        QTest::newRow("even on odd") << QSize(31, 21) << QSize(4, 8);
        QTest::newRow("one pixel") << QSize(1, 1) << QSize(1, 1);
        QTest::newRow("a row") << QSize(17, 1) << QSize(3, 1);
    }
    void spreadByOnePixel()
    {
        QFETCH(QSize, image);
        QFETCH(QSize, spread);
        const TImage noise = Noise(image.width(), image.height());
        TImage spot(spread.width(), spread.height());
        // A value of 2 rather than 1 shows that the spread function isn't normalised: the blurred
        // image has to be twice the original.
        spot.SetPixel(spread.width() / 2, spread.height() / 2, 2);
        const auto blurred = Convolve(noise, spot, true);
        TImage twice(noise);
        twice *= 2;
        QVERIFY(Difference(*blurred, twice) < 1e-5);
        // The transform of a single pixel has the same modulus at each frequency, so dividing by
        // it is possible even with a last argument of 0.
        QVERIFY(Difference(*Deconvolve(*blurred, spot, true, 0), noise) < 1e-5);

        // Not centred, the middle of the picture moves to its corner.
        twice.Shift(-float(image.width() / 2), -float(image.height() / 2));
        QVERIFY(Difference(*Convolve(noise, spot, false), twice) < 1e-5);
    }

    void deconvolvesWhatABoxHasBlurred()
    {
        // There are 4 periods across 64 pixels. The transform of a box 8 wide is zero at multiples
        // of 8, so the wave lies between the zeros and can be recovered.
        TImage wave = Filled(64, 64, [](int x, int) { return 10 + std::cos(TwoPi * x / 16); });
        wave.SetCalibration(0.1, 0.2, kNanometre);
        const TImage box = Filled(8, 8, [](int, int) { return 1; });
        const auto blurred = Convolve(wave, box, true);
        // The box sums 64 pixels of mean 10. A value that differs from 640 shows that the wave has
        // survived the blurring, so there is something to restore.
        QVERIFY(std::abs(blurred->PixelValue(9, 9) - 64 * 10) > 1);
        const auto back = Deconvolve(*blurred, box, true, 0);
        QVERIFY(Difference(*back, wave) < 0.001);
        QCOMPARE(back->samplingY, 0.2f);
        QCOMPARE(back->unitX, QString("nm"));
        // An empty spread function has no frequency to divide by; the result has to be an empty
        // image, not infinities.
        QCOMPARE(Deconvolve(wave, TImage(8, 8), true, 0)->array.Max(), 0.0f);
    }

    void keepsWavesComplex()
    {
        // The parts hold different noise, so mixing or swapping them would show.
        const TImage re = Noise(16, 12), im = Noise(16, 12, 2);
        const TImage box = Filled(3, 3, [](int x, int y) { return 1 + x * y; });
        const auto blurred = Convolve(TImage(re, im), box, true);
        QVERIFY(blurred->isComplex);
        QVERIFY(Difference(*blurred, TImage(*Convolve(re, box, true), *Convolve(im, box, true))) < 1e-5);
    }

    void findsAShift()
    {
        const TImage first = Noise(300, 200);
        // 3 columns further right and 2 rows further up, around the edges.
        const TImage second = Filled(300, 200, [&first](int x, int y) {
            return first.PixelValue((x + 297) % 300, (y + 2) % 200);
        });
        const auto correlation = CrossCorrelate(first, second);
        int x, y;
        // The result is normalised, so the peak between equal images is 1 whatever their
        // brightness.
        QVERIFY(std::abs(correlation->array.MaxWithPosition(x, y) - 1) < 1e-5);
        QCOMPARE(QPoint(x, y), QPoint(153, 102));
        QVERIFY(correlation->InRealSpace() && !correlation->array.fourierOrder);

        // Where both parts show the same, nothing is shifted.
        const IRect here(10, 20, 51, 61), there(13, 18, 54, 59);
        const auto ofParts = CrossCorrelateRegion(first, second, &here, &there);
        QVERIFY(std::abs(ofParts->array.MaxWithPosition(x, y) - 1) < 1e-5);
        QCOMPARE(QPoint(x, y), QPoint(20, 20));
        QCOMPARE(ofParts->width, 41);

        // An image without any content has a norm of 0, which must not be divided by.
        QCOMPARE(CrossCorrelate(first, TImage(300, 200))->array.Max(), 0.0f);
    }

    void correlatesWithItself()
    {
        // Two dots, so that the image fits itself at their distance too.
        for (const QSize size : {QSize(20, 16), QSize(21, 15)}) {
            TImage dots(size.width(), size.height());
            dots.SetPixel(4, 4, 1);
            dots.SetPixel(7, 6, 1);
            dots.SetCalibration(2, 2, kAngstrom);
            AutoCorrelate(dots);
            const int x = size.width() / 2, y = size.height() / 2;
            QVERIFY(std::abs(dots.PixelValue(x, y) - 1) < 1e-6);
            // Moved by the distance of 3 columns and 2 rows, one of the two dots meets the other,
            // which is half of the full match.
            QVERIFY(std::abs(dots.PixelValue(x + 3, y + 2) - 0.5) < 1e-6);
            QVERIFY(std::abs(dots.PixelValue(x - 3, y - 2) - 0.5) < 1e-6);
            // No dots meet here. The value is 0 only because the mean isn't taken off before
            // correlating.
            QVERIFY(std::abs(dots.PixelValue(x + 3, y - 2)) < 1e-6);
            QCOMPARE(dots.unitX, QString("A"));
        }
    }

    void refusals()
    {
        const TImage image(16, 16), small(8, 8);
        TImage transform(8, 8);
        transform.FFT();
        // The part beyond has the right size and only its place is wrong: 18 is more than the
        // width of 16.
        const IRect inside(0, 0, 8, 8), beyond(10, 0, 18, 8), nothing(5, 5, 5, 5);
        QVERIFY(!Convolve(small, image, true));
        QVERIFY(!Convolve(image, transform, true));
        QVERIFY(!Deconvolve(transform, small, true, 1));
        // These differ in both size and kind; the size is reported. The next pair has equal sizes,
        // so there the kind is.
        QVERIFY(!CrossCorrelate(image, transform));
        QVERIFY(!CrossCorrelate(small, transform));
        QVERIFY(!CrossCorrelateRegion(image, image, &inside, &beyond));
        QVERIFY(!CrossCorrelateRegion(image, image, &nothing, &nothing));
        const QString real = "Images need to be real", size = "Images need to have the same dimensions";
        const QString outside = "The regions to correlate must lie inside their images";
        QCOMPARE(Recorded().messages, (QStringList{"Image 2 (PSF) cannot be greater than image 1", real, real,
                                                   size, real, outside, outside}));
    }
};

TAVRO_TEST(TCorrelationTest)
#include "correlationtest.moc"
