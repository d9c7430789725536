/*
 * Fits models of peaks to synthetic images and curves with known parameters, and checks how many
 * peaks come back and how close they are. A fit takes places to start from and returns a table
 * with one row for each fitted peak, together with the index of the place that the row came from;
 * a place that can't be fitted gets no row. In the fits of single peaks, columns 0 and 1 belong to
 * the starting place and the fitted values begin at column 2. Messages and log lines go to a
 * shared recorder, which the tests clear after provoking messages.
 */
#include "core/job.h"
#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/peaklist.h"
#include "documents/imagefunctions.h"
#include "peaks/fitresults.h"
#include "peaks/peakfind.h"
#include "peaks/peakfits.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <random>

// shapes_data() passes whole images through a data column, which needs the type to be registered.
Q_DECLARE_METATYPE(TImage)

namespace {

// The width is the distance at which the height has fallen to 1/e. A standard deviation would be
// this width divided by the square root of 2.
double Bell(double x, double y, double x0, double y0, double height, double width)
{
    return height * std::exp(-(std::pow(x - x0, 2) + std::pow(y - y0, 2)) / (width * width));
}

/// From the third column on, where pixels end and fits begin.
QString Row(const TPeakFits &fits, int row = 0, int first = 2)
{
    QStringList texts;
    // Small negative values round to "-0.00", which would make texts of equal fits differ.
    for (int column = first; column < fits.rows.width; ++column)
        texts << QString::number(double(fits.rows.ValueAt(column, row)), 'f', 2).replace("-0.00", "0.00");
    return texts.join(' ');
}

} // namespace

class TPeakFitsTest : public QObject {
    Q_OBJECT

private slots:
    void gaussians()
    {
        const TImage image = Filled(256, 256, [](int x, int y) {
            return 100 + Bell(x, y, 60.3, 80.7, 50, 5) + Bell(x, y, 150.25, 80.5, 80, 4);
        });
        // Just the first and the third place have a peak that can be fitted. The second is 2
        // pixels from the border, the fourth lies outside the image and the last is on flat
        // ground.
        const std::vector<DPoint> places{{60, 81}, {2, 100}, {151, 80}, {-7, 1e9}, {60, 200}};
        const TPeakFits bright = FitGaussianPeaks(image, places, {});
        QCOMPARE(bright.peaks, (std::vector<int>{0, 2}));
        // x, y, height, width and background, in the order of columns 2 to 6.
        const float expected[2][5] = {{60.3f, 80.7f, 50, 5, 100}, {150.25f, 80.5f, 80, 4, 100}};
        for (int row = 0; row < 2; ++row)
            for (int column = 0; column < 5; ++column)
                QVERIFY(std::abs(bright.rows.ValueAt(column + 2, row) - expected[row][column]) < 0.001f);
        // In the negated image the centre and width stay the same, while height and background
        // change their signs.
        QCOMPARE(Row(FitGaussianPeaks(-image, places, {})), QString("60.30 80.70 -50.00 5.00 -100.00 0.00"));
        // The general fit of shapes has to agree with the special one for Gaussians in each
        // printed digit.
        QCOMPARE(Row(FitPeakShapes(image, places, {}, kGaussianPeak)), Row(bright));
    }

    /// Also with a peak that was added by hand, on a pixel that is dark for once.
    void noise()
    {
        std::mt19937 random(7);
        std::normal_distribution<double> noise(0, 3);
        TImage image = Filled(280, 280, [&](int x, int y) {
            double value = 100 + noise(random);
            for (int n = 0; n < 8; ++n)
                for (int m = 0; m < 8; ++m)
                    value += Bell(x, y, 31 * n + 31.3, 31 * m + 30.8, 30, 5);
            return value;
        });
        // The nearest peaks are at about 31 and 62 in both directions, so this pixel lies between
        // four of them. A value of 50 makes it much darker than the ground of 100.
        image.SetPixel(45, 45, 50);
        for (const double sign : {1.0, -1.0}) {
            TImage shown(image);
            shown *= float(sign);
            PeakFindCriteria criteria;
            criteria.findMaxima = sign > 0;
            criteria.lowerThreshold = sign > 0 ? 115 : -1000;
            criteria.upperThreshold = sign > 0 ? 1000 : -115;
            criteria.minDistance = 15;
            std::vector<DPoint> places{{45, 45}};
            const auto found = FindPeaks2D(shown, criteria);
            for (const auto &peak : found->Peaks())
                places.push_back({peak->x, peak->y});
            // The place added by hand and the 8 x 8 peaks that were found.
            QCOMPARE(places.size(), size_t(65));
            const TPeakFits fits = FitGaussianPeaks(shown, places, {});
            std::vector<float> heights;
            for (int row = 0; row < fits.rows.height; ++row) {
                const double x = fits.rows.ValueAt(2, row) - 31.3, y = fits.rows.ValueAt(3, row) - 30.8;
                // Counts a fit when it's within half a pixel of a true centre. Whatever comes of
                // the place at (45, 45) is left out unless it ends up on a peak.
                if (std::hypot(x - 31 * std::round(x / 31), y - 31 * std::round(y / 31)) < 0.5)
                    heights.push_back(fits.rows.ValueAt(4, row));
            }
            QVERIFY2(heights.size() >= 60, qPrintable(QString::number(heights.size())));
            std::sort(heights.begin(), heights.end());
            // The middle one of the sorted heights isn't moved much by a few bad fits, as a mean
            // would be. Dark peaks have negative heights, which the sign turns around.
            QVERIFY2(std::abs(sign * heights[heights.size() / 2] - 30) < 2, qPrintable(QString::number(heights[30])));
        }
    }

    /// A little noise makes valleys, which must not end the pixels of a peak on the one side of it.
    void peaksBesideTheirPixel()
    {
        constexpr int kAcross = 22, kDistance = 20;
        std::mt19937 random(1);
        std::normal_distribution<double> noise(0, 5);
        std::uniform_int_distribution<int> off(-2, 2);
        const TImage image = Filled(kAcross * kDistance, kAcross * kDistance, [&](int x, int y) {
            return noise(random) + Bell(x % kDistance, y % kDistance, 10.3, 9.8, 100, 2.5);
        });
        std::vector<DPoint> places;
        // Each cell of 20 x 20 pixels has its peak at (10.3, 9.8), but the fit starts up to 2
        // pixels beside the cell's middle in x and in y.
        for (int i = 0; i < kAcross * kAcross; ++i)
            places.emplace_back(i % kAcross * kDistance + 10 + off(random), i / kAcross * kDistance + 10 + off(random));
        const TPeakFits fits = FitGaussianPeaks(image, places, {});
        double sum = 0;
        // The remainder after whole cells is the place within a cell, so one true centre serves
        // for all rows.
        for (int row = 0; row < fits.rows.height; ++row)
            sum += std::pow(std::fmod(fits.rows.ValueAt(2, row), kDistance) - 10.3, 2)
                   + std::pow(std::fmod(fits.rows.ValueAt(3, row), kDistance) - 9.8, 2);
        const double deviation = std::sqrt(sum / fits.rows.height);
        // The bound is close to the 20 x 20 = 400 places that are left when the outermost ring of
        // the 22 x 22 is taken away.
        QVERIFY2(fits.rows.height > 390 && deviation < 0.1, qPrintable(QString::number(deviation)));
    }

    /// As reflections: of the many pixels around one of them noise makes some as high.
    void sharpPeaksInNoise()
    {
        constexpr int kAcross = 22, kDistance = 16;
        std::mt19937 random(1);
        std::normal_distribution<double> noise(0, 4.5);
        // One pixel from its centre such a peak has 29 % of its height left, about 9 of 30 or
        // twice the noise, so very few pixels carry it.
        const TImage image = Filled(kAcross * kDistance, kAcross * kDistance, [&](int x, int y) {
            return noise(random) + Bell(x % kDistance, y % kDistance, 8.2, 7.9, 30, 0.9);
        });
        std::vector<DPoint> places;
        for (int i = 0; i < kAcross * kAcross; ++i)
            places.emplace_back(i % kAcross * kDistance + 8, i / kAcross * kDistance + 8);
        const TPeakFits fits = FitGaussianPeaks(image, places, {});
        QVERIFY2(fits.rows.height > 0.95 * 400, qPrintable(QString::number(fits.rows.height)));
    }

    void widePeaksInNoise_data()
    {
        QTest::addColumn<int>("kind");
        QTest::newRow("Gaussians") << 0;
        QTest::newRow("dark Gaussians") << 1;
        QTest::newRow("shapes") << 2;
        QTest::newRow("ellipses") << 3;
        QTest::newRow("profiles") << 4;
    }

    /// Noise makes valleys on a flat top, which are none.
    void widePeaksInNoise()
    {
        QFETCH(const int, kind);
        constexpr int kAcross = 10, kDistance = 60;
        // A profile is an image with one row, so it has 10 peaks where the other kinds have 100.
        const int rows = kind == 4 ? 1 : kAcross;
        std::mt19937 random(5);
        std::normal_distribution<double> noise(0, 6);
        // Two pixels from the centre the bell is only 2.4 lower, less than half of the noise of 6,
        // so chance decides which pixels of the top look like valleys.
        const TImage image = Filled(kAcross * kDistance, kind == 4 ? 1 : kAcross * kDistance, [&](int x, int y) {
            const double height = kind == 1 ? -60 : 60, middleY = kind == 4 ? 0 : 30.2;
            return 100 + noise(random) + Bell(x % kDistance, y % kDistance, 30.3, middleY, height, 10);
        });
        std::vector<DPoint> places;
        for (int i = 0; i < rows * kAcross; ++i)
            places.emplace_back(i % kAcross * kDistance + 30, kind == 4 ? 0 : i / kAcross * kDistance + 30);
        const TPeakFits fits = kind < 2    ? FitGaussianPeaks(image, places, {})
                               : kind == 2 ? FitPeakShapes(image, places, {}, kGaussianPeak)
                               : kind == 3 ? FitEllipticalGaussians(image, places)
                                           : FitProfilePeaks(image, places);
        QCOMPARE(fits.rows.height, rows * kAcross);
        std::vector<float> heights;
        int near = 0;
        for (int row = 0; row < fits.rows.height; ++row) {
            const DPoint &place = places[size_t(fits.peaks[size_t(row)])];
            // x is compared with the true centre, 0.3 beside the starting place. y is compared
            // with the place itself, from which the centre is 0.2 off in images and not at all in
            // profiles.
            near += std::abs(fits.rows.ValueAt(2, row) - place.x - 0.3) < 1 && std::abs(fits.rows.ValueAt(3, row) - place.y) < 1.2;
            heights.push_back(std::abs(fits.rows.ValueAt(4, row)));
        }
        QVERIFY2(near >= int(heights.size()) - 2, qPrintable(QString::number(near)));
        // Just the middle value is needed, so the heights are put in order around it and not
        // sorted completely.
        std::nth_element(heights.begin(), heights.begin() + long(heights.size() / 2), heights.end());
        const float median = heights[heights.size() / 2];
        QVERIFY2(median > 55 && median < 67, qPrintable(QString::number(median)));
    }

    void denseLattices_data()
    {
        QTest::addColumn<int>("kind");
        QTest::newRow("Gaussians") << 0;
        QTest::newRow("shapes") << 1;
        QTest::newRow("ellipses") << 2;
    }

    /// Peaks whose slopes meet high above the ground.
    void denseLattices()
    {
        QFETCH(const int, kind);
        constexpr int kAcross = 20, kMargin = 30;
        constexpr double kDistance = 4.4;
        std::mt19937 random(3);
        std::normal_distribution<double> noise(0, 6);
        std::uniform_real_distribution<double> off(-0.5, 0.5);
        std::vector<DPoint> centres, places;
        for (int i = 0; i < kAcross * kAcross; ++i) {
            const DPoint point(kMargin + i % kAcross * kDistance, kMargin + i / kAcross * kDistance);
            // The centres are moved by up to half a pixel in x and y, while the fits start from
            // the rounded places of the regular lattice.
            centres.push_back(point + DPoint(off(random), off(random)));
            places.emplace_back(std::round(point.x), std::round(point.y));
        }
        const int size = int(kAcross * kDistance) + 2 * kMargin;
        const TImage image = Filled(size, size, [&](int x, int y) {
            double value = 100 + noise(random);
            // Halfway between two neighbours, 2.2 pixels from both, each bell still has 60 * 0.3 =
            // 18, so the valley between them stays about 36 above the ground.
            for (const DPoint &centre : centres)
                value += Bell(x, y, centre.x, centre.y, 60, 2);
            return value;
        });
        const TPeakFits fits = kind == 0   ? FitGaussianPeaks(image, places, {})
                               : kind == 1 ? FitPeakShapes(image, places, {}, kGaussianPeak)
                                           : FitEllipticalGaussians(image, places);
        int near = 0;
        for (int row = 0; row < fits.rows.height; ++row) {
            // Places can be missing among the rows, so the stored index leads from a row to its
            // true centre.
            const DPoint &centre = centres[size_t(fits.peaks[size_t(row)])];
            near += std::hypot(fits.rows.ValueAt(2, row) - centre.x, fits.rows.ValueAt(3, row) - centre.y) < 1;
        }
        QVERIFY2(near >= 300, qPrintable(QString::number(near)));
    }

    void shapes_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<TImage>("image");
        QTest::addColumn<QString>("fit");
        QTest::addColumn<int>("height");
        // The models get offsets from (48.3, 47.6), which lies between pixels, while the fits
        // start at (48, 48).
        const auto around = [](auto value) {
            return Filled(96, 96, [=](int x, int y) { return value(x - 48.3, y - 47.6); });
        };
        // The number after the text is the value at the centre with the background included: 50 +
        // 100 = 150 here, and 100 - 40 = 60 for the donut below.
        QTest::newRow("exponential") << int(kExponentialPeak)
            << around([](double x, double y) { return 100 + 50 * std::exp(-std::hypot(x, y) / 6); })
            << "48.30 47.60 50.00 6.00 100.00 0.00" << 150;
        QTest::newRow("parabola") << int(kParabolicPeak)
            << around([](double x, double y) { return 200 - 0.3 * x * x - 0.2 * y * y; })
            << "48.30 47.60 200.00 0.30 0.20 0.00" << 200;
        // The text is matched by its start, so for cones only the place and the height are
        // compared. Dividing y * y by 0.64 makes the cone steeper in y, by 1 / 0.8.
        QTest::newRow("cone") << int(kConePeak) << around([](double x, double y) {
            return 200 - 3 * std::sqrt(x * x + y * y / 0.64);
        }) << "48.30 47.60 200.00" << 200;
        QTest::newRow("steep cone") << int(kConePeak) << around([](double x, double y) {
            return 20000 - 900 * std::hypot(x, y);
        }) << "48.30 47.60 20000.00" << 20000;
        QTest::newRow("cosine") << int(kCosinePeak)
            << around([](double x, double y) { return 100 + 40 * std::cos(0.25 * x) * std::cos(0.2 * y); })
            << "48.30 47.60 40.00 0.25 0.20 100.00 0.00" << 140;
        QTest::newRow("donut") << int(kDonutFit) << around([](double x, double y) {
            return 100 - 0.3 * x * x - 0.24 * y * y - 40 * std::exp(-(x * x + y * y) / 36);
        }) << "48.30 47.60 100.00 -0.30 -0.24 -40.00 6.00 0.00" << 60;
        // The mixed term enters the quadratic form twice, so 0.04 * x * y comes back as a
        // coefficient of 0.02.
        QTest::newRow("ellipse") << int(kEllipseFit) << around([](double x, double y) {
            return 100 + 50 * std::exp(-(0.05 * x * x + 0.04 * x * y + 0.1 * y * y));
        }) << "48.30 47.60 50.00 0.05 0.02 0.10 100.00 0.00" << 150;
        QTest::newRow("dark ellipse") << int(kEllipseFit) << around([](double x, double y) {
            return 100 - 50 * std::exp(-(0.05 * x * x + 0.04 * x * y + 0.1 * y * y));
        }) << "48.30 47.60 -50.00 0.05 0.02 0.10 100.00 0.00" << 50;
    }

    void shapes()
    {
        QFETCH(int, kind);
        QFETCH(TImage, image);
        QFETCH(QString, fit);
        const std::vector<DPoint> places{{48, 48}};
        const TPeakFits fits = kind == kDonutFit     ? FitDonuts(image, places, {})
                               : kind == kEllipseFit ? FitEllipticalGaussians(image, places)
                                                     : FitPeakShapes(image, places, {}, TPeakModel(kind));
        QCOMPARE(fits.rows.height, 1);
        QVERIFY2(Row(fits).startsWith(fit), qPrintable(Row(fits) + Recorded().log));
        // The model describes the image exactly, so the value in the last column must come out
        // near 0.
        QVERIFY(fits.rows.ValueAt(fits.rows.width - 1, 0) < 0.005f);
        QTEST(RoundToInt(PeaksOfFits(fits.rows, kind)->GetPeak(0)->height), "height");
    }

    void complexEllipses()
    {
        const auto part = [](double base, double height, double a, double b) {
            return Filled(96, 96, [=](int x, int y) {
                return base + height * std::exp(-(a * std::pow(x - 48.3, 2) + b * std::pow(y - 47.6, 2)));
            });
        };
        // Both parts have their centre at (48.3, 47.6) but differ in base, height and widths, and
        // the second is a dip where the first is a bump. One centre has to serve for two sets of
        // values.
        const TImage wave(part(10, 20, 0.05, 0.08), part(5, -3, 0.04, 0.03));
        const TPeakFits fits = FitEllipticalGaussians(wave, {{48, 48}});
        QCOMPARE(fits.rows.height, 1);
        QCOMPARE(fits.rows.width, 15);
        QVERIFY2(std::abs(fits.rows.ValueAt(2, 0) - 48.3f) < 0.01f && std::abs(fits.rows.ValueAt(3, 0) - 47.6f) < 0.01f,
                 qPrintable(Row(fits)));
    }

    void pairs()
    {
        const TImage image = Filled(100, 100, [](int x, int y) {
            return 20 + Bell(x, y, 50.2, 50.4, 60, 3) + Bell(x, y, 58.1, 50.9, 45, 3);
        });
        TPeakList peaks;
        peaks.AddPeak(TPeak(58, 51, 65));
        peaks.AddPeak(TPeak(20, 20, 20)); // without a partner
        peaks.AddPeak(TPeak(50, 50, 80));
        const TPeakFits fits = FitDoublePeaks(image, peaks, {});
        QCOMPARE(fits.rows.height, 1);
        // Each peak has x, y and height, followed by the width and background that both share. No
        // starting place comes before them, so these are columns 0 to 7.
        const float expected[] = {50.2f, 50.4f, 60, 58.1f, 50.9f, 45, 3, 20};
        for (int i = 0; i < 8; ++i)
            QVERIFY2(std::abs(fits.rows.ValueAt(i, 0) - expected[i]) < 0.001f, qPrintable(Row(fits, 0, 0)));

        // One peak where there are two: from any start, towards either side.
        const TImage merged = Filled(100, 100, [](int x, int y) {
            return 20 + Bell(x, y, 50.2, 50.4, 60, 3) + Bell(x, y, 53.1, 52.9, 45, 3);
        });
        const float both[] = {50.2f, 50.4f, 60, 53.1f, 52.9f, 45, 3, 20};
        for (const int place : {50, 51, 52}) {
            TPeakList top;
            top.AddPeak(TPeak(float(place), float(place), 90));
            TPairFitOptions unresolved;
            unresolved.unresolvedPeaks = true;
            const TPeakFits pair = FitDoublePeaks(merged, top, unresolved);
            QCOMPARE(pair.rows.height, 1);
            for (int i = 0; i < 8; ++i)
                QVERIFY2(std::abs(pair.rows.ValueAt(i, 0) - both[i]) < 0.001f, qPrintable(Row(pair, 0, 0)));
        }

        TPairFitOptions alone;
        // With no separation allowed, the same list that gave a pair above has no partners, and a
        // message says so.
        alone.maxSeparation = 0;
        QVERIFY(FitDoublePeaks(image, peaks, alone).peaks.empty());
        QCOMPARE(Recorded().messages, QStringList("No double peaks were found"));
        // No init() empties the recorder in this class, and later tests compare the whole list of
        // messages, so a test clears what it has caused.
        Recorded().Clear();
    }

    void profiles()
    {
        const TImage profile = Filled(
            200, 1, [](int x, int) { return 10 + Bell(x, 0, 60.3, 0, 50, 5) + Bell(x, 0, 120.6, 0, 30, 4); });
        // The y of a place doesn't matter in a profile: 55 and 7 come back as 0. The third place
        // has just two samples to its right, too few for a fit.
        const TPeakFits fits = FitProfilePeaks(profile, {{60, 55}, {121, 7}, {197, 0}});
        QCOMPARE(fits.rows.height, 2);
        QVERIFY(Recorded().log.endsWith("Not fitted: an end of the curve is too near\n"));
        QCOMPARE(Row(fits, 0), QString("60.30 0.00 50.00 5.00 10.00 0.00"));
        QCOMPARE(Row(fits, 1), QString("120.60 0.00 30.00 4.00 10.00 0.00"));
        // A place at 60 was fitted above. What makes the size too small here is the second place,
        // 2 samples away.
        QVERIFY(FitProfilePeaks(profile, {{60, 0}, {62, 0}}).peaks.empty());
        QCOMPARE(Recorded().messages, QStringList("Peak Size is too small"));
        Recorded().Clear();
    }

    /// The background of most spectra: one side of each peak leads on down.
    void profilesOnASlope()
    {
        const DPoint lines[] = {{200, 800}, {568, 500}, {1064, 300}};
        const TImage spectrum = Filled(1200, 1, [&](int x, int) {
            // At the first line the ground falls by 1433 / 600 = 2.4 per sample, so it's about 24
            // lower one line width further on.
            double value = 2000 * std::exp(-x / 600.0);
            for (const DPoint &line : lines)
                value += Bell(x, 0, line.x, 0, line.y, 10);
            return value;
        });
        const TPeakFits fits = FitProfilePeaks(spectrum, {{200, 0}, {568, 0}, {1064, 0}});
        QCOMPARE(fits.rows.height, 3);
        for (int row = 0; row < 3; ++row) {
            QVERIFY(std::abs(fits.rows.ValueAt(2, row) - lines[row].x) < 0.5);
            QVERIFY(std::abs(fits.rows.ValueAt(4, row) - lines[row].y) < 0.02 * lines[row].y);
        }
    }

    /// Wide misfits don't lead peaks away from the samples that were fitted.
    void profilesOfNoise()
    {
        std::mt19937 random(7);
        std::normal_distribution<double> noise(100, 10);
        const TImage profile = Filled(2000, 1, [&](int, int) { return noise(random); });
        const float *const values = profile.array.Read();
        std::vector<DPoint> places;
        // There is nothing but noise, so the highest of ten samples in each step of twenty serves
        // as a peak to start from.
        for (int x = 20; x < 1980; x += 20)
            places.emplace_back(std::max_element(values + x, values + x + 10) - values, 0);
        const TPeakFits fits = FitProfilePeaks(profile, places);
        // With hardly any rows the loop below would prove nothing. It compares the fitted x in
        // column 2 with the starting x in column 0.
        QVERIFY(fits.rows.height > 10);
        for (int row = 0; row < fits.rows.height; ++row)
            QVERIFY2(std::abs(fits.rows.ValueAt(2, row) - fits.rows.ValueAt(0, row)) < 50, qPrintable(Row(fits, row)));
    }

    /// Which run on all cores, so many at a time. The user may stop them.
    void manyPeaks()
    {
        constexpr int kAcross = 40, kDistance = 14;
        // The offset depends on the number of the peak, so neither the starting place nor one
        // common offset would pass for a fit.
        const auto off = [](int i) { return 0.4 * std::sin(i); };
        const TImage image = Filled(kAcross * kDistance, kAcross * kDistance, [&](int x, int y) {
            const int i = y / kDistance * kAcross + x / kDistance;
            return 10 + Bell(x % kDistance, y % kDistance, 7 + off(i), 7 - off(i), 100, 2);
        });
        std::vector<DPoint> places;
        for (int i = 0; i < kAcross * kAcross; ++i)
            places.emplace_back(i % kAcross * kDistance + 7, i / kAcross * kDistance + 7);
        // A window of 12 still fits around the outermost places, which have 6 or 7 pixels between
        // them and the border.
        const TPeakFitOptions options{10, 12, 40, 10};
        const TPeakFits fits = FitGaussianPeaks(image, places, options);
        QCOMPARE(fits.rows.height, kAcross * kAcross);
        for (int i = 0; i < fits.rows.height; ++i) {
            // The rows keep the order of the places, whichever fit is done first.
            QCOMPARE(fits.peaks[size_t(i)], i);
            QVERIFY(std::abs(fits.rows.ValueAt(2, i) - places[size_t(i)].x - off(i)) < 0.01);
        }
        // The log counts peaks from 1, and its last entry has to be the last place, although the
        // fits run at the same time.
        const int last = int(Recorded().log.lastIndexOf("Fitted Peak #"));
        QVERIFY(Recorded().log.mid(last).startsWith("Fitted Peak #1600 "));

        // The default window is larger and loses the outermost ring of places: 1600 - 38 * 38 =
        // 156.
        FitGaussianPeaks(image, places, {});
        QVERIFY(Recorded().log.contains("\n156 of 1600 not fitted: the border is nearer"));
        // The place is 20 pixels from the left border, one too few.
        FitEllipticalGaussians(image, {{20, 50}});
        QVERIFY(Recorded().log.endsWith("1 of 1 not fitted: the border is nearer than 21 pixels\n"));

        const TJobGuard script; // clears the flag itself
        StopFlag = true;
        // FitOrTell() turns the stop into an empty result, with a line in the log but no message.
        QVERIFY(FitOrTell([&] { return FitGaussianPeaks(image, places, options); }).peaks.empty());
        QVERIFY(Recorded().messages.isEmpty() && Recorded().log.endsWith("Canceled ----\n"));
        // The flag is shared, so leaving it set could stop fits that come later.
        StopFlag = false;
        Recorded().Clear();
    }

    void alignment()
    {
        TImage correlation = Filled(64, 64, [](int x, int y) { return Bell(x, y, 30.3, 33.8, 1, 4); });
        const TPeakFitOptions options{10, 25, 100, 10};
        // The height of 0.9 is a starting value too: a fit that succeeds writes both place and
        // height back into the peak.
        TPeak peak(30, 34, 0.9f);
        QVERIFY(FitPeakForAlignment(peak, correlation, options, kGaussianPeak));
        QVERIFY(std::hypot(peak.x - 30.3, peak.y - 33.8) < 0.001);
        QVERIFY(std::abs(peak.height - 1) < 0.001f);
        // The first is only 5 pixels from two borders, less than half the window of 25. The second
        // is on the slope, 6.3 pixels beside the top. The third is near the top, but is used once
        // the image has been negated.
        TPeak outside(5, 5, 1), beside(24, 34, 1), dark(30, 34, 1);
        QVERIFY(!FitPeakForAlignment(outside, correlation, options, kGaussianPeak));
        QVERIFY(!FitPeakForAlignment(beside, correlation, options, kGaussianPeak));
        // A failed fit leaves the peak where it was.
        QCOMPARE(beside.x, 24.0);
        QVERIFY(Recorded().log.contains("Peak at (24,34) NOT FITTED"));
        // This comes last because the fits above need a bright top.
        correlation *= -1.f;
        QVERIFY(!FitPeakForAlignment(dark, correlation, options, kGaussianPeak));
        QCOMPARE(Recorded().messages, QStringList("Badly Formed Peak. Is this a Minima instead of a Maxima?"));
        Recorded().Clear();
    }

    void senselessOptions_data()
    {
        QTest::addColumn<int>("window");
        QTest::addColumn<int>("pixels");
        QTest::addColumn<int>("iterations");
        QTest::addColumn<bool>("fits");
        QTest::newRow("small window") << 3 << 100 << 10 << false;
        // The image has just 64 x 64 pixels, so no place in it has room for such a window.
        QTest::newRow("huge window") << 2600 << 100 << 10 << false;
        QTest::newRow("few pixels") << 26 << 9 << 10 << false;
        // The window holds 26 x 26 = 676 pixels, so asking for more simply means all of them. The
        // number fits into an int, but twice the number wouldn't.
        QTest::newRow("all pixels") << 26 << 2000000000 << 10 << true;
        QTest::newRow("no iteration") << 26 << 100 << -5 << false;
    }

    void senselessOptions()
    {
        QFETCH(int, window);
        QFETCH(int, pixels);
        QFETCH(int, iterations);
        const TPeakFitOptions options{10, window, pixels, iterations};
        const TImage image = Filled(64, 64, [](int x, int y) { return 10 + Bell(x, y, 30.3, 33.8, 9, 4); });
        QTEST(!FitGaussianPeaks(image, {{30, 34}}, options).peaks.empty(), "fits");
        QTEST(!FitPeakShapes(image, {{30, 34}}, options, kGaussianPeak).peaks.empty(), "fits");
        // An image without a top gives no parabola, not even with the options that do fit the bell
        // above.
        const TImage flat(64, 64);
        QVERIFY(FitPeakShapes(flat, {{30, 34}}, options, kParabolicPeak).peaks.empty());
        Recorded().Clear();
    }
};

TAVRO_TEST(TPeakFitsTest)
#include "peakfitstest.moc"
