/*
 * Everything that follows a finished reconstruction happens here, as far as the set-up asks for
 * it: the wave is filtered and shown, images are saved or put into windows, and focus values and
 * drift are logged and drawn. ShowExitWave leads through these steps, and their order matters,
 * because filters change the wave in place and the last window takes the images over. TLine fits
 * the straight lines for ReportFocus and ReportDrift, which both draw their curves with
 * ShowForImages.
 */
#include "reconstruction/exitwaveresults.h"

#include "core/report.h"
#include "core/safewriter.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "graphs/graphwindow.h"
#include "processing/filters.h"
#include "reconstruction/alignedimageswindow.h"
#include "reconstruction/gerchbergsaxton.h"
#include "reconstruction/preparation.h"
#include "reconstruction/propagatedimageswindow.h"
#include "reconstruction/series.h"

#include <QDir>

#include <cmath>

namespace {

// --- the wave

void FilterWave(TImage &wave, const TArray &damping, const TReconstructionSetup &setup)
{
    if (setup.postLowFrequencyFilter)
        AnnularHighPassFilter(wave, setup.postLowFrequencyFilterValue, 0, true);
    if (!setup.applyCTFDamping)
        return;
    TArray spectrum = wave.array;
    spectrum.FFT();
    // Multiplied element by element, so the damping needs the size of the wave and the order of
    // its transform, with frequency zero first.
    spectrum *= damping;
    spectrum.IFFT(true, true);
    wave.array.AssignValues(spectrum);
    wave.ContentChanged();
}

void ShowDamping(const TArray &damping, const TReconstructionSetup &setup)
{
    // Neighbouring frequencies are one wave per image width apart: 1000 pixels of 0.1 Å give steps
    // of 0.01 per Å.
    const double step = 1 / (double(setup.sampling) * damping.width);
    if (!setup.showAverage2DCTF) {
        // The first half of the first row holds the frequencies from zero upwards along x;
        // negative ones follow behind. With 1000 columns and steps of 0.01 the curve has 500
        // points up to 4.99 per Å.
        const int count = damping.width / 2;
        TArray frequencies(count, TArray::kReal);
        for (int i = 0; i < count; ++i)
            frequencies.Write()[i] = float(i * step);
        new TGraphWindow("Average CTF Frequency Damping", &frequencies, TArray(count, TArray::kReal, damping.Read()),
                         "1/Angstrom");
        return;
    }
    // Turned round in a copy, so that frequency zero comes to the middle of the picture while the
    // damping keeps its order.
    TArray centred = damping;
    centred.UnshiftQuadrants();
    const auto image = TRef<TImage>::Adopt(new TImage(std::move(centred), 90));
    image->SetCalibration(step, 1 / (double(setup.sampling) * damping.height), kPerAngstrom);
    image->SetName("Average CTF Frequency Damping Function");
    image->Show();
}

void ShowWave(TImage &wave, const TReconstructionSetup &setup)
{
    wave.SetName(setup.baseName + "_ExitWave");
    ShowResult(wave, setup);
    // Comes after ShowResult, because the selection belongs to the window. An area that covers the
    // whole wave needs no selection.
    const IRect area = PixelsOf(setup.reconstructionRect, wave);
    if (wave.widget && (area.Width() != wave.width || area.Height() != wave.height))
        wave.widget->SetSelectionRect(area);
}

// --- the images

void SaveImages(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup)
{
    PrintToLog("Saving Aligned Images...");
    for (int i = 0; i < int(images.size()); ++i) {
        const QString name = SeriesFileName(setup, setup.baseName + "_aligned_", i, ".raw");
        WriteToLog("\nSaving Aligned Image " + name + '\n');
        // The first failure ends the loop, so a full disk brings one message and not one per
        // image. The focus values below are written all the same.
        if (!images[size_t(i)]->ExportRaw(setup.seriesDirectory + '/' + name, kFloat32, false)) {
            ShowMessage("Unable to save the aligned/filtered series");
            break;
        }
    }
    PrintToLog("Writing out Focus Values for the Images...");
    const QString name = setup.baseName + "_aligned_focii.txt";
    QByteArray text;
    // One line per image with two decimals: -412.346 becomes -412.35.
    for (const float focus : setup.foundFocusTable)
        text += QByteArray::number(double(focus), 'f', 2) + '\n';
    WriteToLog("\nSaving Focii File " + name + '\n');
    if (!WriteWholeFile(setup.seriesDirectory + '/' + name, text))
        WriteToLog("\nERROR: Trying to Save Focii File " + name + '\n');
}

std::vector<TRef<TImage>> Intensities(const std::vector<TRef<TImage>> &amplitudes)
{
    std::vector<TRef<TImage>> images;
    for (const TRef<TImage> &amplitude : amplitudes) {
        // Squares a copy, since the amplitudes are still needed: ShowExitWave may ask for
        // intensities twice and then hands the amplitudes on.
        images.push_back(TRef<TImage>::Adopt(new TImage(*amplitude)));
        images.back()->Square();
        images.back()->name = amplitude->name;
    }
    return images;
}

// --- focus and drift

/// The straight line that lies nearest to values at 0, 1, 2 …
struct TLine {
    double slope = 0, start = 0, slopeError = 0, startError = 0;
    double chiSquare = 0; ///< per value

    explicit TLine(const std::vector<double> &values)
    {
        // Positions count from the middle, so the mean doesn't influence the slope. For 1, 3, 5
        // the middle is 1 and the spread 2; the slope is (-1 * 1 + 1 * 5) / 2 = 2, and the start
        // is 3 - 2 * 1 = 1.
        const double count = double(values.size()), middle = (count - 1) / 2;
        double spread = 0, mean = 0;
        for (size_t i = 0; i < values.size(); ++i) {
            spread += std::pow(double(i) - middle, 2);
            slope += (double(i) - middle) * values[i];
            mean += values[i] / count;
        }
        // A single value has no spread; its line is level and starts at that value.
        slope = spread > 0 ? slope / spread : 0;
        start = mean - slope * middle;
        // Both errors hold for values that are each uncertain by 1 in their own unit. They follow
        // from the number of values alone, not from how well the line fits: three values give 0.71
        // for the slope and 0.91 for the start. The misfit is in chiSquare.
        slopeError = spread > 0 ? std::sqrt(1 / spread) : 0;
        startError = std::sqrt(1 / count + (spread > 0 ? middle * middle / spread : 0));
        for (size_t i = 0; i < values.size(); ++i)
            chiSquare += std::pow(values[i] - start - slope * double(i), 2) / count;
    }
};

/// A curve for each row, above the numbers that the log gives the images: the first one blue,
/// the second green.
void ShowForImages(TImage &values, const QString &unit)
{
    values.xOrigin = 1;
    values.unitX = "Image";
    values.unitY = unit;
    values.SetDisplayType(kLines);
    values.Show();
    // The window exists only after Show, and curves can be styled just if it is a graph. Otherwise
    // the values stay as they are shown.
    auto *const graph = dynamic_cast<TGraphWindow *>(values.widget);
    if (!graph)
        return;
    for (TPlot::TPlottedCurve &curve : graph->plot.curves) {
        curve.style.drawStyle = TGraphStyle::kPointsAndLine;
        if (&curve != &graph->plot.curves.front())
            curve.style.color = {0, 0.6f, 0, 1};
    }
    graph->plot.AxesChanged();
}

void ReportFocus(const TReconstructionSetup &setup)
{
    const std::vector<float> &foci = setup.foundFocusTable;
    // One row, thus a single curve with a point per image.
    const auto image = TRef<TImage>::Adopt(new TImage(int(foci.size()), 1, foci.data()));
    image->SetName("Optimum Focus");
    ShowForImages(*image, "Å");
    WriteToLog("\n\nEstimated Optimum Focus Values for the Series:\n");
    for (size_t i = 0; i < foci.size(); ++i)
        WriteToLog(QString::asprintf("\tImage # %d\t- Focus:%.0f [A]\n", int(i + 1), double(foci[i])));
    // The line counts images from 0 while the log counts from 1, so its start is the fitted focus
    // of image 1 and its slope the change from one image to the next.
    const TLine line(std::vector<double>(foci.begin(), foci.end()));
    WriteToLog("\n\n\n--------------------------------\nResult from focus series:\n"
               "\nFitting of Straight Line to 'optimum' Focal Values");
    WriteToLog(QString::asprintf("\nDefocus Increment = %f (+/-%f),  Starting defocus = %f (+/-%f)   chi-square = "
                                 "%f\n\n", line.slope, line.slopeError, line.start, line.startError, line.chiSquare));
}

void ReportDrift(const std::vector<DPoint> &shifts)
{
    const int count = int(shifts.size());
    // Row 0 takes x and row 1 takes y, which ShowForImages draws as the first and the second
    // curve.
    const auto image = TRef<TImage>::Adopt(new TImage(count, 2));
    std::vector<double> x, y, distance;
    for (int i = 0; i < count; ++i) {
        const DPoint &shift = shifts[size_t(i)];
        image->SetPixel(i, 0, float(shift.x));
        image->SetPixel(i, 1, float(shift.y));
        x.push_back(shift.x);
        y.push_back(shift.y);
        // The length of the total shift, not of the step since the image before.
        distance.push_back(Length(shift));
    }
    image->SetName("Image Drift (dx-blue and dy-green vs Image Number )");
    ShowForImages(*image, "px");
    const auto report = [](const char *what, const char *slope, const std::vector<double> &values) {
        const TLine line(values);
        WriteToLog(QString("\nFitting of Straight Line to drift in %1").arg(what));
        WriteToLog(QString::asprintf("\nSlope (%s-per-image) = %f (+/-%f),  chi-square = %f\n\n", slope, line.slope,
                                     line.slopeError, line.chiSquare));
    };
    report("x-direction", "dx", x);
    report("y-direction", "dy", y);
    report("Image displacement", "displacement", distance);
}

} // namespace

void ShowResult(TImage &result, const TReconstructionSetup &setup)
{
    result.origin.path = QDir(setup.seriesDirectory).filePath(setup.baseName); // where it will be saved
    result.Show();
}

void ShowExitWave(TExitWave result, const TReconstructionSetup &setup)
{
    if (setup.searchForOptimumFocii)
        ReportFocus(setup);
    TImage &wave = *result.wave;
    // Copied before FilterWave changes the wave, because the propagated images start from the
    // unfiltered one.
    const auto unfiltered = TRef<TImage>::Adopt(new TImage(wave));
    unfiltered->SetName(setup.baseName + "_ExitWave");
    if (setup.postProcessing)
        FilterWave(wave, result.damping, setup);
    if (setup.showAverageCTF)
        ShowDamping(result.damping, setup);
    ShowWave(wave, setup);

    // The measured images are amplitudes; what is saved and shown are their squares.
    if (setup.saveAlignedImages)
        SaveImages(Intensities(result.measured), setup);
    if (setup.showAlignedImages)
        new TAlignedImagesWindow(setup, Intensities(result.measured));
    // A stopped non-linear run has images of different iterations.
    if (setup.showImagePlaneWaveFunctions && !(result.wasStopped && result.isNonLinear)) {
        // Hands over the measured and calculated images, so whatever else reads them has to come
        // before this.
        PrintToLog("Preparing Propagated Wave/Images...");
        (new TPropagatedImagesWindow(setup, std::move(result.calculated), std::move(result.measured), unfiltered,
                                     result.isNonLinear))->show();
    }
    for (size_t i = 0; i < result.shifts.size(); ++i)
        WriteToLog(QString::asprintf("Total Shift of Image %d : x = %.4f , y = %.4f\n", int(i + 1),
                                     result.shifts[i].x, result.shifts[i].y));
    if (setup.exportImageShifts && !result.shifts.empty())
        SaveShifts(setup, result.shifts);
    ShowReconstructionLog(setup.baseName + "_Reconstruction.txt", setup, result.shifts);
    // Without shifts there is nothing to draw, and TLine would divide by a count of zero.
    if (!result.shifts.empty())
        ReportDrift(result.shifts);
}
