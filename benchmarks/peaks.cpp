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

// Builds synthetic pictures, runs peak searches and fits on them, and prints times or counts
// beside the bound expected of them. The counting functions keep the true centres while they draw
// and compare the fitted positions with them afterwards. The timing ones hand their work to Time,
// which calls it ten times, so a lambda has to leave its input as it was. main installs a host
// before the fits and takes it away at the end. The bounds are only printed; no result changes the
// exit status.
void TimeSearch(const char *what, const TImage &image, int distance = 10)
{
    PeakFindCriteria criteria;
    // The noise goes up to 99,999 and the spots up to 1000, well inside these limits, so none of
    // those pixels drops out by its value.
    criteria.lowerThreshold = -1e6f;
    criteria.upperThreshold = 1e6f;
    criteria.cmRadius = criteria.edgeDistance = 5;
    criteria.minDistance = distance;
    int count = 0;
    const double time = Time([&] { count = FindPeaks2D(image, criteria)->Count(); });
    std::printf("%d x %d of %s, %d pixels apart: %d peaks in %.0f ms (at most 1000)\n", image.width, image.height, what,
                distance, count, time);
}

double Bell(double x, double y, double height, double width)
{
    // The value falls to 1/e at a distance of width, so the standard deviation is width / sqrt(2).
    // Height 60 and width 10 give 22.1 at a distance of 10.
    return height * std::exp(-(x * x + y * y) / (width * width));
}

/// 400 peaks of height 60 in noise of a tenth.
void CountWidePeaks()
{
    constexpr int kDistance = 60;
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 6);
    std::uniform_real_distribution<double> off(-0.5, 0.5);
    std::vector<DPoint> centres, places;
    for (int i = 0; i < 400; ++i) {
        // The division by 20 comes first and drops the remainder: i = 21 is column 1 of row 1 and
        // lands at 90, 90.
        places.emplace_back(i % 20 * kDistance + 30, i / 20 * kDistance + 30);
        centres.push_back(places.back() + DPoint(off(random), off(random)));
    }
    TImage image(20 * kDistance, 20 * kDistance);
    float *pixel = image.array.Write();
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            // Each pixel takes the bell of its own tile alone: 130, 70 belongs to tile 1 * 20 + 2
            // = 22. At the edge of a tile, about 30 pixels out, a bell is down to about 0.01, so
            // the seams vanish in the noise.
            const DPoint &centre = centres[size_t(y / kDistance * 20 + x / kDistance)];
            *pixel++ = float(100 + noise(random) + Bell(x - centre.x, y - centre.y, 60, 10));
        }
    const TPeakFits fits = FitGaussianPeaks(image, places, {});
    int good = 0;
    // fits.peaks leads from a row back to the place it started from, so the comparison doesn't
    // rely on one row for each place or on their order.
    for (int row = 0; row < fits.rows.height; ++row)
        good += Length(DPoint(fits.rows.ValueAt(2, row), fits.rows.ValueAt(3, row)) - centres[size_t(fits.peaks[size_t(row)])]) < 1;
    std::printf("wide peaks in noise: %d of 400 within a pixel (at least 390)\n", good);
}

/// 500 pairs that look like one peak.
void CountUnresolvedPairs()
{
    constexpr int kDistance = 50;
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 3);
    std::uniform_real_distribution<double> off(-0.5, 0.5);
    std::vector<DPoint> centres;
    TPeakList tops;
    for (int i = 0; i < 500; ++i) {
        // The second peak of a pair will lie 2.9, 2.5 further on. The single top at 25, 25 of the
        // tile is therefore between the two, near neither centre.
        centres.emplace_back(i % 25 * kDistance + 24 + off(random), i / 25 * kDistance + 24 + off(random));
        tops.AddPeak(TPeak(float(i % 25 * kDistance + 25), float(i / 25 * kDistance + 25), 90));
    }
    // The two are 3.83 pixels apart. Bells of width 3 have a standard deviation of 2.12, and two
    // of them closer than twice that, 4.24, add up to a single maximum.
    const DPoint between(2.9, 2.5);
    TImage image(25 * kDistance, 20 * kDistance);
    float *pixel = image.array.Write();
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            const DPoint from = DPoint(x, y) - centres[size_t(y / kDistance * 25 + x / kDistance)], to = from - between;
            *pixel++ = float(20 + noise(random) + Bell(from.x, from.y, 60, 3) + Bell(to.x, to.y, 45, 3));
        }
    TPairFitOptions options;
    options.unresolvedPeaks = true;
    const TPeakFits fits = FitDoublePeaks(image, tops, options);
    int good = 0;
    for (int row = 0; row < fits.rows.height; ++row) {
        DPoint one(fits.rows.ValueAt(0, row), fits.rows.ValueAt(1, row)), other(fits.rows.ValueAt(3, row), fits.rows.ValueAt(4, row));
        // The two peaks of a row may come in either order. The first centre has the smaller x,
        // because between.x is positive, so sorting by x matches them up.
        if (one.x > other.x)
            std::swap(one, other);
        // The tile is found from the fitted position, not from the row number: 74.3, 24.1 gives 0
        // * 25 + 1, the second pair.
        const DPoint &centre = centres[size_t(int(one.y) / kDistance * 25 + int(one.x) / kDistance)];
        good += std::max(Length(one - centre), Length(other - centre - between)) < 0.5;
    }
    std::printf("unresolved pairs: %d of 500 within half a pixel (at least 480)\n", good);
}

/// Ten times the peaks at the same density.
void TimeClosePeaks()
{
    const auto time = [](int count) {
        // The area grows with the count, 169 square pixels for each peak: 10,000 peaks lie in a
        // square of 1300, 100,000 in one of about 4111.
        const double size = 13 * std::sqrt(count);
        std::mt19937 random(1);
        std::uniform_real_distribution<float> place(0, float(size));
        TPeakList peaks;
        for (int i = 0; i < count; ++i)
            peaks.AddPeak({place(random), place(random), 1});
        // Each run thins a copy. On the same list, the runs after the first would have little left
        // to remove.
        return Time([&] { TPeakList(peaks).RemoveClosePeaks(3); });
    };
    // Ten times the peaks would take 10 times as long with linear work and 100 times with
    // quadratic work; the bound of 50 lies between.
    const double few = time(10000), many = time(100000);
    std::printf("close peaks of 100,000: %.0f ms, %.0f times those of 10,000 (at most 50)\n", many, many / few);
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
    // Showing the table, handling its events and closing it are part of the time. Closing it in
    // each run keeps ten tables from standing open together.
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
    // The pattern repeats every 16 voxels, which makes 16 atoms along each axis and 16 * 16 * 16 =
    // 4096 in all.
    const auto squared = [](int place) { return std::pow(place % 16 - 7.8, 2); };
    for (int z = 0; z < 256; ++z)
        for (int y = 0; y < 256; ++y)
            for (int x = 0; x < 256; ++x)
                *voxel++ = float(100 * std::exp(-(squared(x) + squared(y) + squared(z)) / 9) + random() % 20);
    int count = 0;
    // The voxel nearest to an atom's centre holds 98.7 plus 0 to 19 of noise, and noise alone
    // stays below 20, so 50 parts the two.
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
    // This search has to come before the loop below, which writes the spots into flat.
    TimeSearch("one value", flat);
    for (int i = 0; i < noise.array.count; ++i) // 8000 peaks in nothing
        flat.array.Write()[i] = random() % 2000 ? 0 : float(random() % 1000 + 1);
    TimeSearch("spots", flat, 10);
    TimeSearch("spots", flat, 400);
    TimeClosePeaks();
    TWindowHost host;
    // The host is a local object, so it is taken out again below before main destroys it.
    InstallHost(&host);
    CountWidePeaks();
    CountUnresolvedPairs();
    TimeVolume();
    TimeFits();
    InstallHost(nullptr);
}
