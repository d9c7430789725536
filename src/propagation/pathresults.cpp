/*
 * Turns the fitted paths of the peaks into results outside the analysis: a histogram, a graph, an
 * image and a text file. Each function only reads the paths it is given and shares no state with
 * the others, so they may be called in any order. What matters is how far the fits have come: the
 * histogram needs circles and the plate needs foci, and without them they return before showing a
 * result, whereas the table writes 0 for what is missing.
 */
#include "propagation/pathresults.h"

#include "core/format.h"
#include "core/host.h"
#include "core/numbers.h"
#include "core/tabletext.h"
#include "documents/imagefunctions.h"
#include "fileformats/imagesave.h"
#include "graphs/graphwindow.h"
#include "processing/histogram.h"

#include <cmath>

void ShowRadiusHistogram(const TPeakPaths &paths)
{
    std::vector<float> radii;
    for (const TPeakPath &path : paths.peaks)
        if (path.circle)
            radii.push_back(float(path.circle->radius));
    if (radii.empty())
        return;
    if (paths.peaks.size() < 10)
        ShowNotice("Number of peaks must be greater than 5");
    const auto [least, most] = std::minmax_element(radii.begin(), radii.end());
    const float end = *most > *least ? *most : 1.1f * *least; // equal ones stand in the first bin
    // A tenth of the number of peaks, with or without a circle, but at least ten bins: 250 peaks
    // give 25, and 40 give 10.
    const int bins = std::max(int(paths.peaks.size()) / 10, 10);
    const TRef<TImage> histogram = HistogramData(TImage(int(radii.size()), 1, radii.data()), bins, *least, end);
    if (!histogram)
        return;
    histogram->SetName("Histogram of Radii");
    histogram->SetDisplayType(kLines);
    histogram->Show();
}

void ShowSeparations(const TPeakPaths &paths)
{
    if (paths.peaks.empty())
        return;
    const int steps = paths.planes.steps;
    TArray foci(steps, 1, TArray::kReal), separations(steps, int(paths.peaks.size()), TArray::kReal);
    // A separation belongs to two planes and is drawn at the second: from 0 in steps of 1, the
    // first one stands at 1.
    for (int step = 0; step < steps; ++step) {
        *foci.PixelPtr(step, 0) = float(paths.planes.from + (step + 1) * paths.planes.Step());
        for (int i = 0; i < separations.height; ++i)
            *separations.PixelPtr(step, i) = float(paths.peaks[size_t(i)].StepFrom(step));
    }
    new TGraphWindow("Propagated Peak Separations vs focus", &foci, separations, "Angstrom");
}

void ShowFocusPlate(const TPeakPaths &paths, int width, int height)
{
    constexpr double kRadius = 0.5; // Å
    // These bounds start the wrong way round, so without a single focus least stays above most and
    // no plate is made.
    double least = HUGE_VAL, most = -HUGE_VAL;
    for (const TPeakPath &path : paths.peaks) {
        if (!path.focus)
            continue;
        least = std::min(least, *path.focus);
        most = std::max(most, *path.focus);
    }
    if (least > most)
        return;
    const auto plate = TRef<TImage>::Adopt(new TImage(width, height));
    const TAxes axes(paths.sampling.x, paths.sampling.y, paths.axisAngle);
    // Half the size in pixels of the box round a disc. The sine widens it for oblique axes, and
    // the image size bounds the loops when the sampling is very fine. At 0.2 Å and a right angle
    // it is 0.5 / 0.2 = 2.5, so dx runs from −2 to 2.
    const double reachX = std::min(kRadius / axes.sine / axes.x, double(width));
    const double reachY = std::min(kRadius / axes.sine / axes.y, double(height));
    float *const pixels = plate->array.Write();
    for (const TPeakPath &path : paths.peaks) {
        if (!path.focus)
            continue;
        // All are raised, so that every column stands out from 0.
        const auto value = float(std::abs(least) + 0.2 * (most - least) + *path.focus);
        // With foci from −10 to 20 the values run from 10 + 6 − 10 = 6 to 10 + 6 + 20 = 36. Where
        // discs overlap, the later peak in the list wins.
        for (int dy = -int(reachY); dy <= reachY; ++dy) {
            for (int dx = -int(reachX); dx <= reachX; ++dx) {
                const int x = RoundToInt(path.x + dx), y = RoundToInt(path.y + dy);
                const bool isInDisc = Length(axes.Way(DPoint(dx, dy))) <= kRadius;
                if (isInDisc && x >= 0 && x < width && y >= 0 && y < height)
                    pixels[qint64(y) * width + x] = value;
            }
        }
    }
    plate->axisAngle = paths.axisAngle;
    plate->samplingX = float(paths.sampling.x);
    plate->samplingY = float(paths.sampling.y);
    plate->unitCode = kAngstrom;
    plate->UpdateUnitStrings();
    plate->ContentChanged();
    plate->SetName("Focus Plate");
    plate->SetBlackBodyPalette();
    plate->SetLimits(plate->array.Min(), plate->array.Max()); // few pixels matter
    plate->Show();
}

void SaveFittedData(const TPeakPaths &paths, const TImage &wave)
{
    const DPoint common = paths.commonPoint.value_or(DPoint());
    // Each value brings its own tab in front, so a row can go on from text that ends without one.
    const auto columns = [](std::initializer_list<double> values) {
        QString text;
        for (const double value : values)
            text += '\t' + DecimalText(value);
        return text + '\n';
    };
    QString text = QString("Fitted Data for %1 number of peaks and %2 focus values\nCommon Point")
                       .arg(paths.peaks.size())
                       .arg(paths.planes.steps + 1);
    text += columns({common.x, common.y});
    text += "image-x\timage-y\tOrigin-x\tOrigin-y\tRadius  \tIntersect-x\tIntersect-y\tFocus Offset\n";
    for (const TPeakPath &path : paths.peaks) {
        const TPlaneCircle circle = path.circle.value_or(TPlaneCircle());
        const DPoint opposite = path.opposite.value_or(DPoint());
        text += QString::asprintf("%4d\t%4d", RoundToInt(path.x), RoundToInt(path.y));
        text += columns({circle.centre.x, circle.centre.y, circle.radius, opposite.x, opposite.y, path.focus.value_or(0)});
    }
    QString path;
    if (GetSaveFileName("Save Fitted Data to:", ProposedFile(wave, "FocusPropagationData", "txt"), path, Code("TEXT")))
        WriteTable(path, text.toUtf8());
}
