/*
 * Checks averages over rings about the middle of an image, and noise spectra in the same layouts:
 * a profile by radius, a plane with the averages put back in place, and one that keeps the image
 * in its left half. The values of many test images follow from the radius, so an average has to
 * return the radius of its ring. A ring is as wide as a column, also where rows are spaced
 * differently or axes are skewed, and pixels of value 0 are left out. The _data slots supply the
 * rows for the tests of the same name.
 */
#include "processing/radialaverages.h"

#include "core/numbers.h"
#include "core/random.h"
#include "documents/image.h"
#include "support/images.h"
#include "support/test.h"

#include <cmath>

namespace {

/// The distance from the middle, and nothing at one pixel.
TImage Distances(int width, int height)
{
    // The 5 keeps the middle pixel off 0, which would be left out of the averages.
    TImage image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, float(5 + std::hypot(x - width / 2, y - height / 2)));
    return image;
}

} // namespace

class TRadialAveragesTest : public QObject {
    Q_OBJECT
private slots:
    void profiles_data()
    {
        // As many rings as fit into the shorter side: 33 rows allow 33 / 2 = 16, however wide the
        // image is, and a single pixel still has one.
        QTest::addColumn<QSize>("size");
        QTest::addColumn<int>("rings");
        QTest::newRow("square") << QSize(64, 64) << 32;
        QTest::newRow("odd") << QSize(63, 63) << 31;
        QTest::newRow("wide") << QSize(64, 33) << 16;
        QTest::newRow("high") << QSize(20, 65) << 10;
        QTest::newRow("column") << QSize(1, 9) << 1;
        QTest::newRow("pixel") << QSize(1, 1) << 1;
    }
    void profiles()
    {
        QFETCH(QSize, size);
        QFETCH(int, rings);
        TImage image = Distances(size.width(), size.height());
        image.SetCalibration(0.5, 0.5, kNanometre);
        // About 16 pixels with values near 8 lie around radius 3. A 0 that counted among them
        // would lower their mean by about 0.5, more than the 0.3 allowed. An image of one row has
        // no pixel there.
        if (size.height() > 6)
            image.SetPixel(size.width() / 2, size.height() / 2 + 3, 0); // is left out
        const auto profile = RadialAverage(image, kProfile);
        QCOMPARE(profile->width, std::max(size.width() / 2, 1));
        for (int r = 0; r < rings; ++r)
            QVERIFY(std::abs(profile->PixelValue(r, 0) - 5 - r) < 0.3);
        // The profile is half the width long whatever the height, so that of 64 × 33 pixels ends
        // in 16 zeros.
        for (int r = rings; r < profile->width; ++r)
            QCOMPARE(profile->PixelValue(r, 0), 0.0f);
        QCOMPARE(profile->unitX, QString("nm"));

        const auto plane = RadialAverage(image, kPlane), extended = RadialAverage(image, kPlane, true);
        const auto split = RadialAverage(image, kSplitPlane);
        // Beyond the last ring the plane is 0; with the last argument true, the value of that ring
        // goes on to the corners instead.
        const float last = profile->PixelValue(rings - 1, 0);
        for (int y = 0; y < size.height(); ++y) {
            for (int x = 0; x < size.width(); ++x) {
                const double radius = std::hypot(x - size.width() / 2, y - size.height() / 2);
                if (radius <= rings - 1)
                    QVERIFY(std::abs(plane->PixelValue(x, y) - 5 - radius) < 0.3);
                else
                    QCOMPARE(plane->PixelValue(x, y), 0.0f);
                QCOMPARE(extended->PixelValue(x, y), radius <= rings - 1 ? plane->PixelValue(x, y) : last);
                QCOMPARE(split->PixelValue(x, y), (x < size.width() / 2 ? image : *plane).PixelValue(x, y));
            }
        }
    }

    /// Most pixels of a counted image are 0, and the mean of the others isn't its own.
    void tellsOfZeros()
    {
        for (const bool isComplex : {false, true}) {
            // One pixel in five is 1. Counted with the zeros the mean would be 0.2, but it has to
            // be 1, and the notice may name 79 to 81 %.
            TImage counts = Filled(60, 60, [](int x, int y) { return (x + 2 * y) % 5 == 0; });
            if (isComplex)
                counts.MakeComplex();
            QString notice;
            QCOMPARE(RadialAverage(counts, kProfile, false, &notice)->ValueAt(20, 0), 1.0f);
            QVERIFY2(notice.endsWith(" % of the pixels are 0 and don't count")
                         && std::abs(notice.left(2).toInt() - 80) < 2,
                     qPrintable(notice));
            // Emptied first, as the old notice would otherwise pass for one from the next call,
            // which finds no zeros.
            notice.clear();
            counts += 1;
            RadialAverage(counts, kPlane, false, &notice);
            QCOMPARE(notice, QString());
        }
    }

    /// White noise has the same power everywhere, and a wave in it is none.
    void noise()
    {
        TImage image(96, 64);
        SeedRandom(5);
        // The wave has a peak of (3 / 2 × 6144)², about 85 million, 12 columns from the middle,
        // while the noise is expected at ln 2 × 6144, about 4259. A plain mean over ring 12 would
        // be far too high, yet the profile has to stay within half of the noise level there.
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 96; ++x)
                image.SetPixel(x, y, float(10 + 3 * std::cos(2 * Pi * 12 * x / 96) + GaussianDeviate(std::sqrt(std::log(2)))));
        image.SetCalibration(0.5, 0.5, kNanometre);
        const auto profile = NoiseSpectrum(image, kProfile);
        QCOMPARE(profile->width, 48);
        QCOMPARE(profile->PixelValue(0, 0), 0.0f);
        for (int i = 10; i < 48; ++i)
            QVERIFY(std::abs(profile->PixelValue(i, 0) / (std::log(2) * 96 * 64) - 1) < 0.5);
        QCOMPARE(profile->unitX, QString("1/nm"));
        QCOMPARE(profile->samplingX, float(1 / 48.0));

        // A column is 1 / (96 × 0.5) = 1/48 per nm and a row 1/32, so 30 columns and 20 rows are
        // both 0.625 per nm.
        const auto plane = NoiseSpectrum(image, kPlane), split = NoiseSpectrum(image, kSplitPlane);
        QCOMPARE(plane->PixelValue(48 + 30, 32), profile->PixelValue(30, 0));
        QCOMPARE(plane->PixelValue(48, 32 + 20), profile->PixelValue(30, 0)); // the same frequency
        // Column 60 lies 12 to the right of the middle and shows the level of the noise. Column
        // 36, as far to the left, shows the power of the image itself with the wave in it.
        QCOMPARE(split->PixelValue(60, 32), profile->PixelValue(12, 0));
        QVERIFY(split->PixelValue(36, 32) > 100 * profile->PixelValue(12, 0));
        QVERIFY(!NoiseSpectrum(image, TRadialLayout(3)));
        // A transform gives the same spectrum as its image. This comes last because FFT changes
        // the image.
        image.FFT();
        QCOMPARE(NoiseSpectrum(image, kProfile)->PixelValue(20, 0), profile->PixelValue(20, 0));
    }

    /// Rings are circles in the specimen, and one frequency in a transform.
    void oblongPixels_data()
    {
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QPointF>("sampling");
        QTest::addColumn<int>("rings");
        // Rings end at the nearer border, measured in columns. Here the halves are 30 × 0.2 = 6
        // and 25 × 0.3 = 7.5, and 6 / 0.2 = 30; in the next row they are 9 and 6, and 6 / 0.3 =
        // 20.
        QTest::newRow("high pixels") << QSize(60, 50) << QPointF(0.2, 0.3) << 30;
        QTest::newRow("low pixels") << QSize(60, 60) << QPointF(0.3, 0.2) << 20;
        QTest::newRow("transform of an oblong image") << QSize(96, 64) << QPointF(1 / 96.0, 1 / 64.0) << 48;
        QTest::newRow("transform of a high one") << QSize(64, 128) << QPointF(1 / 64.0, 1 / 128.0) << 32;
    }
    void oblongPixels()
    {
        QFETCH(QSize, size);
        QFETCH(QPointF, sampling);
        QFETCH(int, rings);
        // The radius counted in columns: with rows of 0.2 and columns of 0.3, three rows are as
        // far as two columns.
        const auto radius = [&](int x, int y) {
            return std::hypot(x - size.width() / 2, (y - size.height() / 2) * sampling.y() / sampling.x());
        };
        TImage image = Filled(size.width(), size.height(), [&](int x, int y) { return 5 + radius(x, y); });
        image.SetCalibration(sampling.x(), sampling.y(), kNanometre);
        const auto profile = RadialAverage(image, kProfile), plane = RadialAverage(image, kPlane);
        for (int r = 0; r < profile->width; ++r)
            QVERIFY(std::abs(profile->PixelValue(r, 0) - (r < rings ? 5 + r : 0)) < 0.3);
        // A pixel at the radius rings - 1 still has its average; 0.999 keeps the rounding of the
        // scaled radius from deciding about it.
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x)
                QVERIFY(std::abs(plane->PixelValue(x, y) - (radius(x, y) < rings - 0.999 ? image.PixelValue(x, y) : 0)) < 0.3);
    }

    /// On skewed axes too. A ring of a transform is as wide as its columns, which lie further apart there.
    void skewedAxes()
    {
        const double cosine = std::cos(100 / DegreesPerRadian), sine = std::sin(100 / DegreesPerRadian);
        // A step down also moves by cos 100° = -0.17 columns, and its height shrinks to sin 100° =
        // 0.98. Pixel (50, 50) is thus 24.5 from the middle, not 26.9 as on square axes, a
        // difference well beyond the tolerance.
        const auto radius = [=](int x, int y) { return std::hypot(x - 32 + (y - 30) * cosine, (y - 30) * sine); };
        TImage image = Filled(64, 60, [&](int x, int y) { return 5 + radius(x, y); });
        image.axisAngle = 100;
        const auto profile = RadialAverage(image, kProfile), plane = RadialAverage(image, kPlane);
        for (int r = 0; r < 30; ++r)
            QVERIFY(std::abs(profile->PixelValue(r, 0) - 5 - r) < 0.3);
        QVERIFY(std::abs(plane->PixelValue(50, 50) - image.PixelValue(50, 50)) < 0.3);
        QVERIFY(std::abs(plane->PixelValue(20, 46) - image.PixelValue(20, 46)) < 0.3);
        image.SetCalibration(0.5, 0.5, kNanometre);
        image.FFT();
        // The step is 1 / (64 × 0.5 × sin 100°) = 0.0317 per nm instead of 1/32 = 0.0313.
        QVERIFY(std::abs(RadialAverage(image, kProfile)->samplingX - 1 / (32 * sine)) < 1e-6);
    }

    /// A complex image part by part, and a transform about its zero frequency.
    void partsAndTransforms()
    {
        // Both parts start with the same distances; Conjugate turns the sign of the imaginary one,
        // so that a mix-up of the parts shows.
        TImage image(Distances(31, 31), Distances(31, 31));
        image.Conjugate();
        const auto expected = RadialAverage(Distances(31, 31), kProfile);
        // No FFT is run: the image merely counts as a transform, whose zero frequency lies in
        // column and row 31 / 2 = 15. The averages count as real space all the same.
        image.SetRealSpace(false);
        const auto profile = RadialAverage(image, kProfile), plane = RadialAverage(image, kPlane);
        for (int r = 0; r < 15; ++r) {
            QCOMPARE(profile->ValueAt(r, 0), expected->ValueAt(r, 0));
            QCOMPARE(profile->ImagAt(r, 0), -expected->ValueAt(r, 0));
            QCOMPARE(plane->ImagAt(15 + r, 15), -expected->ValueAt(r, 0));
        }
        QVERIFY(!image.InRealSpace() && plane->InRealSpace());
    }
};

TAVRO_TEST(TRadialAveragesTest)
#include "radialaveragestest.moc"
