// Searches and fits of many peaks.

#include "timing.h"

#include "core/report.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "frame/windowhost.h"
#include "peaks/fitresults.h"
#include "peaks/peakfind.h"
#include "peaks/table.h"

#include <QApplication>

#include <cmath>
#include <cstdio>
#include <random>

namespace {

void TimeSearch(const char *what, const TImage &image)
{
    PeakFindCriteria criteria;
    criteria.lowerThreshold = -1e6f;
    criteria.upperThreshold = 1e6f;
    criteria.cmRadius = criteria.edgeDistance = 5;
    criteria.minDistance = 10;
    int count = 0;
    const double time = Time([&] { count = FindPeaks2D(image, criteria)->Count(); });
    std::printf("%d x %d of %s: %d peaks in %.0f ms (at most 1000)\n", image.width, image.height, what, count, time);
}

/// With a line in the log for each peak, and a row in a table.
void TimeFits()
{
    TImage image(2600, 2600);
    float *pixel = image.array.Write();
    for (int y = 0; y < 2600; ++y)
        for (int x = 0; x < 2600; ++x)
            *pixel++ = float(100 + 50 * std::exp(-(std::pow(x % 26 - 13.2, 2) + std::pow(y % 26 - 12.9, 2)) / 25));
    std::vector<DPoint> places;
    for (int i = 0; i < 10000; ++i)
        places.emplace_back(26 * (i % 100) + 13, 26 * (i / 100) + 13);
    int count = 0;
    const double time = Time([&] {
        const TPeakFits fits = FitGaussianPeaks(image, places, {});
        count = fits.rows.height;
        TTable *const table = ShowFits(fits.rows, kGaussianPeak, "Fits");
        ProcessEvents();
        table->close();
    });
    std::printf("%d peaks fitted, logged and shown: %.0f ms (at most 1000)\n", count, time);
}

/// 4096 atoms in noise.
void TimeVolume()
{
    std::mt19937 random(1);
    TImage3D volume(256, 256, 256, TArray::kReal);
    float *voxel = volume.voxels.Write();
    const auto squared = [](int place) { return std::pow(place % 16 - 7.8, 2); };
    for (int z = 0; z < 256; ++z)
        for (int y = 0; y < 256; ++y)
            for (int x = 0; x < 256; ++x)
                *voxel++ = float(100 * std::exp(-(squared(x) + squared(y) + squared(z)) / 9) + random() % 20);
    int count = 0;
    const double time = Time([&] { count = FindPeaks3D(volume, 50, 200, 0)->Count(); });
    std::printf("256 x 256 x 256: %d peaks in %.0f ms (at most 2000)\n", count, time);
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    std::mt19937 random(1);
    TImage noise(4096, 4096), flat(4096, 4096);
    for (int i = 0; i < noise.array.count; ++i)
        noise.array.Write()[i] = float(random() % 100000);
    TimeSearch("noise", noise);
    TimeSearch("one value", flat);
    TWindowHost host;
    InstallHost(&host);
    TimeVolume();
    TimeFits();
    InstallHost(nullptr);
}
