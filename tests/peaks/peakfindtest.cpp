#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "peaks/peakfind.h"
#include "support/images.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>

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
    void latticeOfPeaks()
    {
        const TImage image = Filled(200, 200, [](int x, int y) {
            double value = 0;
            for (int n = 0; n < 5; ++n)
                for (int m = 0; m < 5; ++m)
                    value += std::exp(
                        -(std::pow(x - 30.3 - 31.7 * n - 2.6 * m, 2) + std::pow(y - 28.6 - 1.9 * n - 33.1 * m, 2))
                        / 2.25);
            return value;
        });
        PeakFindCriteria criteria = Between(0.3f, 2);
        criteria.minDistance = 8;
        criteria.cmRadius = 3;
        criteria.edgeDistance = 10;
        const auto peaks = FindPeaks2D(image, criteria);
        QCOMPARE(peaks->Count(), 25);
        for (const auto &peak : peaks->Peaks()) {
            const double n = std::round((peak->x - 30.3 - 2.6 * (peak->y - 28.6) / 33.1) / 31.6);
            const double m = std::round((peak->y - 28.6 - 1.9 * n) / 33.1);
            QVERIFY(std::hypot(peak->x - 30.3 - 31.7 * n - 2.6 * m, peak->y - 28.6 - 1.9 * n - 33.1 * m) < 0.1);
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

        QTest::newRow("one value") << Filled(64, 40, [](int, int) { return 5; }) << 0 << 0 << 0 << "32,20";
        QTest::newRow("two flat tops") << Spots(30, 20, {{4, 4, 5}, {5, 5, 5}, {6, 4, 5}, {20, 9, 5}, {21, 9, 5}})
                                       << 0 << 0 << 0 << "5,4 21,9";
        const TImage pair = Spots(40, 20, {{10, 10, 5}, {16, 10, 6}});
        QTest::newRow("stronger stays") << pair << 0 << 6 << 0 << "16,10";
        QTest::newRow("far enough") << pair << 0 << 5 << 0 << "10,10 16,10";
        QTest::newRow("first of equals") << Spots(40, 20, {{10, 10, 5}, {15, 8, 5}}) << 0 << 6 << 0 << "15,8";
        QTest::newRow("merged to the left") << Spots(40, 40, {{20, 20, 9}, {22, 20, 9}, {16, 21, 9}})
                                            << 5 << 0 << 0 << "19,20";
        QTest::newRow("border") << Spots(40, 40, {{3, 20, 5}, {4, 10, 5}, {35, 20, 5}, {36, 10, 5}, {20, 3, 5}})
                                << 0 << 0 << 4 << "4,10 35,20";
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
        for (const auto &peak : all->Peaks())
            left.insert(left.begin(), peak.get());
        criteria.minDistance = distance;
        QStringList expected;
        for (size_t i = 0; i < left.size();) {
            const TPeak &peak = *left[i];
            const auto isNear = [&](const TPeak *other) {
                return other->y >= peak.y && std::hypot(other->x - peak.x, other->y - peak.y) <= distance;
            };
            const TPeak *best = nullptr;
            for (const TPeak *const other : left)
                if (isNear(other) && (!best || other->height > best->height))
                    best = other;
            if (best != &peak) {
                left.erase(left.begin() + long(i));
                continue;
            }
            expected << QString("%1,%2").arg(peak.x).arg(peak.y);
            std::erase_if(left, [&](const TPeak *other) { return other != &peak && isNear(other); });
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
        QCOMPARE(Places(faint, Between(1.5e-5f, 2e-5f)), QString("14,14"));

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
        image.SetPixel(20, 19, -3.999f);
        PeakFindCriteria criteria = Between(4, 100);
        criteria.cmRadius = 3;
        QCOMPARE(Places(image, criteria), QString("20,20"));
    }

    void volumes()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(64, 64, 64, TArray::kReal));
        float *voxel = volume->voxels.Write();
        for (int z = 0; z < 64; ++z)
            for (int y = 0; y < 64; ++y)
                for (int x = 0; x < 64; ++x)
                    *voxel++ = float(
                        100
                        * std::exp(-(std::pow(x - 20.3, 2) + std::pow(y - 30.6, 2) + std::pow(z - 40.2, 2)) / 4));
        const auto peaks = FindPeaks3D(*volume, 30, 100, 0);
        QCOMPARE(peaks->Count(), 1);
        const TPeak3D &peak = *peaks->ItemAt(0);
        QVERIFY(std::abs(peak.x - 20.204) < 0.002 && std::abs(peak.y - 30.729) < 0.002
                && std::abs(peak.z - 40.136) < 0.002);
        QVERIFY(std::abs(peak.value1 - 93.0) < 0.05);

        volume->voxels.Fill(0);
        *volume->voxels.GetVoxelPtr(10, 10, 10) = 100; // seen by one plane of each direction
        QCOMPARE(FindPeaks3D(*volume, 30, 100, 0)->Count(), 0);
        *volume->voxels.GetVoxelPtr(0, 30, 30) = 100; // which is enough on a face
        QCOMPARE(FindPeaks3D(*volume, 30, 100, 0)->Count(), 1);

        // Lengths of whole voxels are rounded, and mean all of them.
        voxel = volume->voxels.Write();
        for (int z = 0; z < 64; ++z)
            for (int i = 0; i < 64 * 64; ++i) {
                const double square = std::pow(i % 64 - 20, 2) + std::pow(i / 64 - 30, 2);
                *voxel++ = float(100 * std::exp(-(square + std::pow(z - 20, 2)) / 4)
                                 + 90 * std::exp(-(square + std::pow(z - 33, 2)) / 4));
            }
        volume->SetSampling(0.2f, 0.2f, 0.2f);
        QCOMPARE(FindPeaks3D(*volume, 30, 100, 2.4f)->Count(), 2);
        QCOMPARE(FindPeaks3D(*volume, 30, 100, 2.6f)->Count(), 1);
    }
};

TAVRO_TEST(TPeakFindTest)
#include "peakfindtest.moc"
