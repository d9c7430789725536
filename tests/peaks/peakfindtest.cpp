/*
 * Checks FindPeaks2D() and FindPeaks3D() on synthetic images and volumes: which candidates stay,
 * and where their places end up. The tests of the 2D rules turn the result into a text of places
 * in reading order through Places(), with Spots() and Between() supplying small images and limits.
 * For distances in noise the expected text comes from a slow, plain version of the rule, run on
 * the candidates that the search itself gives without a distance. The volume tests compare counts
 * and, for atoms and balls, the places.
 */
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "peaks/peakfind.h"
#include "support/images.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <random>

// Lets QTest carry whole images in a data column, as rules_data() does.
Q_DECLARE_METATYPE(TImage)

namespace {

PeakFindCriteria Between(float lower, float upper)
{
    PeakFindCriteria criteria;
    criteria.lowerThreshold = lower;
    criteria.upperThreshold = upper;
    return criteria;
}

/// Places in reading order.
QString Places(const TImage &image, const PeakFindCriteria &criteria, const IRect *region = nullptr)
{
    QStringList places;
    const auto peaks = FindPeaks2D(image, criteria, region);
    // The list has the peak found last at its front, so prepending restores reading order. A
    // number gets up to six digits, as in 20.3333.
    for (const auto &peak : peaks->Peaks())
        places.prepend(QString("%1,%2").arg(peak->x).arg(peak->y));
    return places.join(' ');
}

TImage Spots(int width, int height, const std::vector<std::array<int, 3>> &spots)
{
    TImage image(width, height);
    for (const auto &[x, y, value] : spots)
        image.SetPixel(x, y, float(value));
    return image;
}

} // namespace

class TPeakFindTest : public QObject {
    Q_OBJECT

private slots:
    void latticeOfPeaks_data()
    {
        QTest::addColumn<int>("background");
        QTest::addColumn<int>("height");
        QTest::newRow("on black") << 0 << 1;
        QTest::newRow("on grey") << 50 << 1;
        QTest::newRow("dark on grey") << 50 << -1;
    }

    void latticeOfPeaks()
    {
        QFETCH(const int, background);
        QFETCH(const int, height);
        const TImage image = Filled(200, 200, [&](int x, int y) {
            double value = background;
            for (int n = 0; n < 5; ++n)
                for (int m = 0; m < 5; ++m) {
                    // The lattice is slightly skewed: a step in n moves by (31.7, 1.9) and one in
                    // m by (2.6, 33.1), and the centres fall between pixels.
                    const double dx = x - 30.3 - 31.7 * n - 2.6 * m, dy = y - 28.6 - 1.9 * n - 33.1 * m;
                    value += height * std::exp(-(dx * dx + dy * dy) / 2.25);
                }
            return value;
        });
        // For dark peaks the two limits change places: on a background of 50 they are 49.7 and 48,
        // and the criteria take the lower one first.
        const auto [lower, upper] = std::minmax({background + 0.3f * float(height), background + 2.f * float(height)});
        PeakFindCriteria criteria = Between(lower, upper);
        criteria.findMaxima = height > 0;
        criteria.minDistance = 8;
        criteria.cmRadius = 3;
        criteria.edgeDistance = 10;
        const auto peaks = FindPeaks2D(image, criteria);
        QCOMPARE(peaks->Count(), 25);
        for (const auto &peak : peaks->Peaks()) {
            // Finds n from the place alone. Taking m from y brings in an extra 1.9n / 33.1, so
            // what is left of x is 31.55n instead of 31.7n. Divided by 31.6 that gives 3.99 for n
            // = 4.
            const double n = std::round((peak->x - 30.3 - 2.6 * (peak->y - 28.6) / 33.1) / 31.6);
            const double m = std::round((peak->y - 28.6 - 1.9 * n) / 33.1);
            QVERIFY(std::hypot(peak->x - 30.3 - 31.7 * n - 2.6 * m, peak->y - 28.6 - 1.9 * n - 33.1 * m) < 0.02);
        }
        criteria.useCMRefinement = false;
        const auto onPixels = FindPeaks2D(image, criteria);
        for (const auto &peak : onPixels->Peaks())
            QCOMPARE(peak->x, std::round(peak->x));
    }

    void rules_data()
    {
        QTest::addColumn<TImage>("image");
        QTest::addColumn<int>("radius");
        QTest::addColumn<int>("distance");
        QTest::addColumn<int>("edge");
        QTest::addColumn<QString>("places");

        // The place of a flat top is its rounded mean. Here the columns average to 31.5 and the
        // rows to 19.5, which gives 32,20.
        QTest::newRow("one value") << Filled(64, 40, [](int, int) { return 5; }) << 0 << 0 << 0 << "32,20";
        // Pixels that touch at their corners form one top. The first three have their mean at (5,
        // 4.33), so the expected place isn't even a pixel of that top. In the second top 20.5
        // rounds up to 21.
        QTest::newRow("two flat tops") << Spots(30, 20, {{4, 4, 5}, {5, 5, 5}, {6, 4, 5}, {20, 9, 5}, {21, 9, 5}})
                                       << 0 << 0 << 0 << "5,4 21,9";
        const TImage pair = Spots(40, 20, {{10, 10, 5}, {16, 10, 6}});
        // The two are exactly 6 pixels apart, and a distance equal to the limit counts as too
        // near.
        QTest::newRow("stronger stays") << pair << 0 << 6 << 0 << "16,10";
        QTest::newRow("far enough") << pair << 0 << 5 << 0 << "10,10 16,10";
        // These are 5.4 pixels apart and equally high, so the one that comes first in reading
        // order stays, which is the upper one.
        QTest::newRow("first of equals") << Spots(40, 20, {{10, 10, 5}, {15, 8, 5}}) << 0 << 6 << 0 << "15,8";
        // The three spots average to (19.33, 20.33). They become one peak although the outer two
        // are 6.1 pixels apart, more than the radius of 5.
        QTest::newRow("merged to the left") << Spots(40, 40, {{20, 20, 9}, {22, 20, 9}, {16, 21, 9}})
                                            << 5 << 0 << 0 << "19,20";
        // A border of 4 leaves x from 4 to 35 in 40 columns.
        QTest::newRow("border") << Spots(40, 40, {{3, 20, 5}, {4, 10, 5}, {35, 20, 5}, {36, 10, 5}, {20, 3, 5}})
                                << 0 << 0 << 4 << "4,10 35,20";
        // Two borders of 4 would use up all 8 rows, yet the peak in row 0 is expected to count.
        QTest::newRow("border of half the image") << Spots(40, 8, {{5, 0, 5}}) << 0 << 0 << 4 << "5,0";
        QTest::newRow("one row") << Spots(40, 1, {{5, 0, 5}, {20, 0, 7}}) << 0 << 0 << 0 << "5,0 20,0";
    }

    void rules()
    {
        QFETCH(TImage, image);
        QFETCH(int, radius);
        QFETCH(int, distance);
        QFETCH(int, edge);
        PeakFindCriteria criteria = Between(4, 100);
        criteria.cmRadius = radius;
        criteria.minDistance = distance;
        criteria.edgeDistance = edge;
        criteria.useCMRefinement = false;
        QTEST(Places(image, criteria), "places");
    }

    /// Where a centre of mass would need pixels beside the image, the pixel itself counts.
    void centresOfMass()
    {
        PeakFindCriteria criteria = Between(4, 100);
        criteria.cmRadius = 3;
        // In rows stored one after another, the 3s at (0, 11) and (1, 11) follow (39, 10), so a
        // window that reached over the right border from (38, 10) would take them for x = 40 and
        // 41. Away from the border, (20 * 6 + 21 * 3) / 9 gives 20.3333.
        const TImage image = Spots(40, 20, {{38, 10, 6}, {0, 11, 3}, {1, 11, 3}, {20, 10, 6}, {21, 10, 3}});
        QCOMPARE(Places(image, criteria), QString("20.3333,10 38,10"));
    }

    void distancesInNoise_data()
    {
        QTest::addColumn<int>("distance");
        QTest::newRow("small") << 9;
        QTest::newRow("large") << 43; // whole tiles of pixels lie within it
    }

    /// Against the plain rule: a candidate stays when none of its half disc is stronger.
    void distancesInNoise()
    {
        QFETCH(const int, distance);
        const TImage image = Noise(200, 150, 3);
        PeakFindCriteria criteria = Between(0.2f, 1);
        const auto all = FindPeaks2D(image, criteria);
        std::vector<const TPeak *> left;
        // Inserting at the front gives reading order, which decides between equal heights below.
        for (const auto &peak : all->Peaks())
            left.insert(left.begin(), peak.get());
        criteria.minDistance = distance;
        QStringList expected;
        for (size_t i = 0; i < left.size();) {
            const TPeak &peak = *left[i];
            const auto isNear = [&](const TPeak *other) {
                // Only rows from this one downwards count, but within its own row the half disc
                // reaches to both sides.
                return other->y >= peak.y && std::hypot(other->x - peak.x, other->y - peak.y) <= distance;
            };
            const TPeak *best = nullptr;
            // The peak is near itself, so best is never null after this loop. The strict
            // comparison keeps the earliest of equals.
            for (const TPeak *const other : left)
                if (isNear(other) && (!best || other->height > best->height))
                    best = other;
            if (best != &peak) {
                // A dropped candidate no longer competes with later ones. The index stays, because
                // the next candidate moves into its place.
                left.erase(left.begin() + long(i));
                continue;
            }
            expected << QString("%1,%2").arg(peak.x).arg(peak.y);
            std::erase_if(left, [&](const TPeak *other) { return other != &peak && isNear(other); });
            // Candidates to the left in the same row may have been erased too, which shifts this
            // peak, so its index is looked up again.
            i = size_t(std::find(left.begin(), left.end(), &peak) - left.begin()) + 1;
        }
        QVERIFY(expected.size() > 10);
        QCOMPARE(Places(image, criteria), expected.join(' '));
    }

    void thresholdsAndRegions()
    {
        const TImage tiny = Spots(20, 20, {{5, 5, 1}, {14, 14, 2}}) ;
        TImage faint(tiny);
        faint *= 1e-5f; // an image of small values isn't full of peaks
        // The spots are now 1e-5 and 2e-5. Only the second reaches the lower limit, and it equals
        // the upper one, which is included.
        QCOMPARE(Places(faint, Between(1.5e-5f, 2e-5f)), QString("14,14"));

        // One region reaches beyond the image and counts as far as the two overlap. The other
        // misses it and gives no peaks.
        const IRect beyond(10, 10, 1000, 1000), nowhere(50, 50, 60, 60);
        QCOMPARE(Places(tiny, Between(1, 2), &beyond), QString("14,14"));
        QCOMPARE(Places(tiny, Between(1, 2), &nowhere), QString());

        PeakFindCriteria minima = Between(-2, -1);
        minima.findMaxima = false;
        const auto dark = FindPeaks2D(-tiny, minima);
        QCOMPARE(dark->Count(), 2);
        QCOMPARE(dark->minima, 1);
        QCOMPARE(dark->GetPeak(0)->height, -2.0f);
    }

    void centresStayNearTheirPixel()
    {
        // A sum of about 0 would send the centre of mass far away.
        TImage image = Spots(40, 40, {{20, 20, 9}});
        image.SetPixel(21, 20, -5);
        // The three values add up to 0.001 and their moment in x is -5, so the plain centre would
        // lie 5000 pixels to the left.
        image.SetPixel(20, 19, -3.999f);
        PeakFindCriteria criteria = Between(4, 100);
        criteria.cmRadius = 3;
        QCOMPARE(Places(image, criteria), QString("20,20"));
    }

    void volumes_data()
    {
        QTest::addColumn<float>("background");
        QTest::addColumn<float>("height");
        QTest::addColumn<int>("noise");
        QTest::addColumn<bool>("isWhole");
        QTest::newRow("on black") << 0.f << 100.f << 0 << false;
        QTest::newRow("dark on grey") << 1000.f << -100.f << 0 << false;
        QTest::newRow("whole numbers") << 0.f << 12.f << 0 << true;
        QTest::newRow("noise") << 0.f << 100.f << 30 << false;
    }

    /// Rocksalt: each atom has others within 5 voxels, and half of them are weak.
    void volumes()
    {
        QFETCH(const float, background);
        QFETCH(const float, height);
        QFETCH(const int, noise);
        QFETCH(const bool, isWhole);
        constexpr int kSize = 31;
        constexpr double kStep = 5.3;
        std::vector<float> field(size_t(kSize) * kSize * kSize, background);
        // Strong and weak atoms alternate along each axis. The weak ones have 0.6 of the height,
        // still beyond the first limit of 0.4 below.
        const auto heightAt = [&](int i, int j, int k) { return (i + j + k) % 2 ? 0.6f * height : height; };
        std::mt19937 random(1);
        for (size_t index = 0; index < field.size(); ++index) {
            const int place[] = {int(index % kSize), int(index / kSize % kSize), int(index / kSize / kSize)};
            for (int atom = 0; atom < 125; ++atom) {
                const int i = atom % 5, j = atom / 5 % 5, k = atom / 25;
                const double square = std::pow(place[0] - 4.3 - kStep * i, 2) + std::pow(place[1] - 4.4 - kStep * j, 2)
                    + std::pow(place[2] - 4.2 - kStep * k, 2);
                field[index] += heightAt(i, j, k) * float(std::exp(-square / 2.4));
            }
            if (noise)
                field[index] += float(random() % noise);
            if (isWhole)
                field[index] = std::round(field[index]);
        }
        TImage3D volume(kSize, kSize, kSize, TArray::kReal);
        std::copy(field.begin(), field.end(), volume.voxels.Write());
        // No argument tells bright from dark: for a height of -100 on 1000 the limits run from 960
        // down to 800.
        const auto peaks = FindPeaks3D(volume, background + 0.4f * height, background + 2 * height, 0);
        QCOMPARE(peaks->Count(), 125);
        for (const auto &peak : peaks->Items()) {
            const double x = (peak->x - 4.3) / kStep, y = (peak->y - 4.4) / kStep, z = (peak->z - 4.2) / kStep;
            const double off = std::hypot(x - std::round(x), y - std::round(y), z - std::round(z)) * kStep;
            QVERIFY2(off < (noise ? 0.5 : isWhole ? 0.2 : 0.1), qPrintable(QString::number(off)));
        }
    }

    void flatVolumes()
    {
        TImage3D volume(50, 40, 40, TArray::kReal);
        volume.voxels.Fill(100);
        QCOMPARE(FindPeaks3D(volume, 30, 200, 0)->Count(), 1);

        float *voxel = volume.voxels.Write();
        for (int z = 0; z < 40; ++z)
            for (int y = 0; y < 40; ++y)
                for (int x = 0; x < 50; ++x)
                    *voxel++ = std::min(std::hypot(x - 12, y - 20, z - 14), std::hypot(x - 34, y - 20, z - 22)) < 7
                        ? 100
                        : 0;
        // All voxels of a ball are equally high, so the middle of each flat top has to come out,
        // exactly at the ball's centre.
        const auto balls = FindPeaks3D(volume, 30, 200, 0);
        QCOMPARE(balls->Count(), 2);
        QVERIFY(balls->ItemAt(0)->x == 12 && balls->ItemAt(0)->z == 14);
        QVERIFY(balls->ItemAt(1)->x == 34 && balls->ItemAt(1)->z == 22);

        volume.voxels.Fill(0);
        *volume.voxels.GetVoxelPtr(10, 10, 10) = 100; // as reflections are
        *volume.voxels.GetVoxelPtr(14, 12, 10) = 50;
        *volume.voxels.GetVoxelPtr(0, 30, 30) = 100;
        QCOMPARE(FindPeaks3D(volume, 30, 200, 0)->Count(), 3);
    }

    /// Lengths of whole voxels are rounded, and mean all of them.
    void radiusInVolumes()
    {
        TImage3D volume(40, 40, 40, TArray::kReal);
        volume.SetSampling(0.2f, 0.2f, 0.2f);
        // 13 voxels of 0.2 are 2.6 long, and a step of (5, 12) is 13 voxels too. With axes at 120
        // degrees, (9, 9) is sqrt(81 + 81 - 81) = 9 voxels or 1.8 long, and (9, -9) is sqrt(243) =
        // 15.59 voxels or 3.1177.
        const struct {
            int step[3];
            float apart = 2.6f, axisAngle = 90;
        } pairs[] = {{{13, 0, 0}}, {{0, 13, 0}},           {{0, 0, 13}},
                     {{5, 12, 0}}, {{9, 9, 0}, 1.8f, 120}, {{9, -9, 0}, 3.1177f, 120}};
        for (const auto &[step, apart, axisAngle] : pairs) {
            volume.axisAngle = axisAngle;
            for (int i = 0; i < volume.voxels.count; ++i) {
                const int x = i % 40 - 12, y = i / 40 % 40 - 12, z = i / 1600 - 12;
                volume.voxels.Write()[i] =
                    float(100 * std::exp(-(x * x + y * y + z * z) / 4.0)
                          + 90 * std::exp(-std::pow(std::hypot(x - step[0], y - step[1], z - step[2]), 2) / 4));
            }
            // 0.92 * 2.6 is 11.96 voxels, rounded to 12, so peaks 13 voxels apart both stay. The
            // full distance itself counts as too near and leaves one.
            QCOMPARE(FindPeaks3D(volume, 30, 100, 0.92f * apart)->Count(), 2);
            QCOMPARE(FindPeaks3D(volume, 30, 100, apart)->Count(), 1);
            // The higher peak reaches 100, beyond the limit of 95, so just its flanks lie between
            // the limits and the lower peak is the one that counts.
            QCOMPARE(FindPeaks3D(volume, 30, 95, 0)->Count(), 1); // the flanks of a peak are none
        }
    }
};

TAVRO_TEST(TPeakFindTest)
#include "peakfindtest.moc"
