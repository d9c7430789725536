/*
 * Does the work around a peak fit: it prepares the values under the markers, runs the fit with its
 * messages, and brings the result back as markers, a table, a log entry or a file. Results travel
 * as an array with a row for each fit, whose columns depend on the kind; TextsOf has their titles.
 * Fits of curves stay in samples, and only a table or file adds places on the axis.
 */
#include "peaks/fitresults.h"

#include "core/filenames.h"
#include "core/format.h"
#include "core/host.h"
#include "core/job.h"
#include "core/tabletext.h"
#include "core/view.h"
#include "displayobjects/peaklist.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/shownpart.h"
#include "fileformats/imagesave.h"
#include "fileformats/peaktext.h"
#include "peaks/table.h"

#include <cmath>

TRef<TImage> ValuesUnderPeaks(const TView &view)
{
    if (view.IsGraph())
        return ValuesOfActiveCurve(view);
    const TImage &image = *view.ShownImage();
    if (!image.isComplex || image.shownTurn == 1.f)
        return ShownPart(image);
    // The turn goes into a copy, so the image keeps its values while the fit sees the turned ones.
    TImage turned(image);
    turned.array = TArray::Multiply(image.shownTurn, turned.array);
    return ShownPart(turned);
}

// A real volume in real space comes back itself, not as a copy: whoever changes the result changes
// the volume.
TRef<TImage3D> ValuesUnderPeaks(TImage3D &volume)
{
    return volume.isComplex || !volume.InRealSpace() ? ShownPart(volume) : TRef<TImage3D>(&volume);
}

// Keeps the order of the list, as KeepFittedPeaks finds the markers of a fit by their index.
std::vector<DPoint> PlacesOf(const TPeakList &peaks)
{
    std::vector<DPoint> places;
    for (const auto &peak : peaks.Peaks())
        places.emplace_back(peak->x, peak->y);
    return places;
}

TPeakFits FitGaussiansOf(const TView &view, const TPeakList &peaks, const TPeakFitOptions &options)
{
    const TRef<TImage> values = ValuesUnderPeaks(view);
    return view.IsGraph() ? FitProfilePeaks(*values, PlacesOf(peaks), options)
                          : FitGaussianPeaks(*values, PlacesOf(peaks), options);
}

// The text in nothing appears only if the fit found no peaks, left no message of its own and
// wasn't stopped. Without the job the result is empty and the fit isn't called.
TPeakFits FitOrTell(const std::function<TPeakFits()> &fit, const char *nothing)
{
    const TMessageCollector messages;
    const TJobGuard job; // with a stop flag of its own
    if (!job)
        return {};
    TPeakFits fits = fit();
    if (fits.peaks.empty() && messages.IsEmpty() && !StopFlag)
        ShowMessage(nothing);
    return fits;
}

TLineOnAxis::TLineOnAxis(const TView &graph, double sample, double sigmaInSamples) : place(PeakPlace(&graph, sample))
{
    // The half width is 0.833 sigma: a sigma of 3 samples reaches 2.5 samples to each side. Both
    // ends are converted, and the absolute value below serves axes that run downwards.
    const double half = std::sqrt(std::log(2)) * sigmaInSamples; // exp(−r²/sigma²) is 0.5 there
    width = std::abs(PeakPlace(&graph, sample + half) - PeakPlace(&graph, sample - half));
}

QStringList TLineOnAxis::Titles(const TView &graph)
{
    const QString unit = " (" + graph.ShownImage()->unitX + ')';
    return {"X" + unit, "FWHM" + unit};
}

// Puts place and width on the axis over columns 1 and 3, the two of y, which a curve doesn't need.
// Columns 2 and 5, X and sigma in samples, stay as the source of both. Without a graph the table
// is left unchanged.
void FillPlacesOnAxis(TTable &table, const TView *view)
{
    if (!view || !view->IsGraph())
        return;
    TImage &rows = *table.ShownImage();
    for (int row = 0; row < rows.height; ++row) {
        const TLineOnAxis line(*view, rows.ValueAt(2, row), rows.ValueAt(5, row));
        rows.SetPixel(1, row, float(line.place));
        rows.SetPixel(3, row, float(line.width));
    }
    QStringList titles;
    for (int column = 0; column < table.CountColumns(); ++column)
        titles << table.ColumnTitle(column);
    const QStringList onAxis = TLineOnAxis::Titles(*view);
    titles[1] = onAxis[0];
    titles[3] = onAxis[1];
    table.SetColumnTitles(titles);
}

// --- tables and texts

namespace {

struct TFitTexts {
    QStringList columns;
    const char *logTitles;
};

const TFitTexts &TextsOf(int kind)
{
    static const TFitTexts bell{{" IX ", " IY ", "  X  ", "  Y  ", "Amplitude", "Sigma", "Baseline", "Chi-Square"},
                                "IX\tIY\tX\tY\tAmp\tSigma\tBaseline\tChiSq\n"};
    // In the order of the kinds from kParabolicPeak on, since the distance from it is the index: a
    // new kind needs its entry at the same position. The last entry has no titles for the log.
    static const TFitTexts others[] = {
        {{" IX ", " IY ", "  X  ", "  Y  ", "Height", "a", "b", "Chi-Square"},
         "IX\tIY\tX\tY\tHeight\ta\tb\tChiSq\n"},
        {{" IX ", " IY ", "  X  ", "  Y  ", "Height", "a", "b", "c", "Chi-Square"},
         "IX\tIY\tX\tY\tHeight\ta\tb\tc\tChiSq\n"},
        {{" IX ", " IY ", "  X  ", "  Y  ", "Height-c", "a", "b", "Baseline-d", "Chi-Square"},
         "IX\tIY\tX\tY\tAmp\ta\tb\tBaseline-d\tChiSq\n"},
        {{" IX ", " IY ", "  X  ", "  Y  ", "Height", "a-xsq", "b-ysq", "Gaussian Amplitude", "Gaussian sigma",
          "Chi-Square"},
         "IX\tIY\tX\tY\tHeight\ta-xsq\tb-ysq\tGaussian Amplitude\tGaussian sigma\tChiSq\n"},
        {{" X1", " Y1 ", "Amplitude", " X2  ", " Y2  ", "Amplitude", "Sigma", "Baseline", "Chi-Square"},
         "X1\tY1\tAmplitude\tX2\tY2\tAmplitude\tSigma\tBaseline\tChi-Square\n"},
        {{"IX", "IY", "X-Pos", "Y-Pos", "Ampl", "B1", "B2", "B3", "Base", "Chi-Sq"}, nullptr},
    };
    return kind < kParabolicPeak ? bell : others[kind - kParabolicPeak];
}

} // namespace

const QStringList &TitlesOfFits(int kind)
{
    return TextsOf(kind).columns;
}

std::unique_ptr<TPeakList> PeaksOfFits(const TArray &rows, int kind)
{
    const std::vector<TPeakColumns> peaksOfRow = PeakColumns(TitlesOfFits(kind));
    auto peaks = std::make_unique<TPeakList>();
    // From last to first, also within a row; KeepFittedPeaks relies on peak n of the list being
    // that of row n.
    for (int row = rows.height; row-- > 0;)
        for (auto columns = peaksOfRow.rbegin(); columns != peaksOfRow.rend(); ++columns) {
            float height = 0;
            for (const int column : columns->height)
                height += rows.ValueAt(column, row);
            peaks->AddPeak({rows.ValueAt(columns->x, row), rows.ValueAt(columns->y, row), height});
        }
    return peaks;
}

void KeepFittedPeaks(TPeakList &peaks, const TPeakFits &fits, int kind)
{
    const std::unique_ptr<TPeakList> fitted = PeaksOfFits(fits.rows, kind);
    size_t row = fits.peaks.size();
    // Backwards, so that a removal doesn't shift the markers still to come; fits.peaks must
    // ascend. With four markers and fits of 0 and 2, marker 3 goes, 2 takes row 1, 1 goes and 0
    // takes row 0.
    for (int i = peaks.Count(); i-- > 0;) {
        if (row == 0 || fits.peaks[row - 1] != i) {
            peaks.RemovePeak(i);
            continue;
        }
        const TPeak &fit = *fitted->GetPeak(int(--row));
        TPeak &peak = *peaks.GetPeak(i);
        peak.x = fit.x;
        peak.height = fit.height;
        // A fitted y of exactly 0 is taken as the sign of a curve: the marker keeps its y and gets
        // column 5, the sigma, as its width.
        if (fit.y != 0)
            peak.y = fit.y;
        else // along a curve, perhaps another one than that of the marker
            peak.width = fits.rows.ValueAt(5, int(row));
    }
}

TTable *ShowFits(const TArray &rows, int kind, const QString &title, TPeakList *peaks)
{
    const auto image = TRef<TImage>::Adopt(new TImage(rows, 90));
    auto *const table = new TTable(image.Get(), 80, 24);
    table->holdsFits = true;
    table->SetHeading(title);
    table->SetColumnTitles(TitlesOfFits(kind));
    // A row of a pair holds two places, in columns 0, 1 and 3, 4, which is why LinkTable gets a 2
    // for it below.
    table->SetPlaceColumns(kind == kPairFit ? std::vector{0, 1, 3, 4} : std::vector{0, 1, 2, 3});
    if (peaks) {
        if (kind == kGaussianPeak)
            FillPlacesOnAxis(*table, peaks->widget);
        LinkTable(*table, *peaks, kind == kPairFit ? 2 : 1);
    }
    return table;
}

void LogFits(const TArray &rows, int kind)
{
    QString text = TextsOf(kind).logTitles;
    for (int row = 0; row < rows.height; ++row) {
        text += QString::asprintf("%.0f\t%.0f", double(rows.ValueAt(0, row)), double(rows.ValueAt(1, row)));
        // Stops before the last column, which has its own format and ends the line.
        for (int column = 2; column < rows.width - 1; ++column)
            text += '\t' + DecimalText(rows.ValueAt(column, row), column == 4 ? 3 : 2);
        text += QString::asprintf("\t%.2f\n", double(rows.ValueAt(rows.width - 1, row))); // a chi-square
    }
    WriteToLog(text);
}

QString FileBeside(const TView *view, const QString &name)
{
    const TImage *const image = view ? view->ShownImage() : nullptr;
    return (image ? FolderOf(*image) : StartFolder()) + '/' + name;
}

void SaveFits(const TArray &rows, int kind, const TView *view)
{
    QString path;
    if (!GetSaveFileName("Save Fitted Peaks as", FileBeside(view, "Peaks.txt"), path, Code("TEXT")) || path.isEmpty())
        return;
    const bool isPair = kind == kPairFit;
    QByteArray text = isPair ? TextsOf(kind).logTitles
                             : "IX\tIY\tX-pos\tY-pos\tAmplitude\tSigma\tBaseline\tChi-Square\n";
    const TView *const graph = view && view->IsGraph() ? view : nullptr;
    // The new titles go in before the line break that ends the title line.
    if (graph)
        text.insert(text.size() - 1, '\t' + TLineOnAxis::Titles(*graph).join('\t').toUtf8());
    for (int row = 0; row < rows.height; ++row) {
        for (int column = 0; column < rows.width; ++column) {
            // With eight columns the digits are 0, 0, 4, 4, 4, 4, 6, 6. A pair begins with X1 and
            // Y1, which get 4 digits too.
            const int digits = column >= rows.width - 2 ? 6 : column < 2 && !isPair ? 0 : 4;
            text += (column > 0 ? "\t" : "") + DecimalText(rows.ValueAt(column, row), digits);
        }
        if (graph) {
            // The values in samples keep their columns; place and width on the axis follow as two
            // more.
            const TLineOnAxis line(*graph, rows.ValueAt(2, row), rows.ValueAt(5, row));
            text += '\t' + DecimalText(line.place, 4) + '\t' + DecimalText(line.width, 4);
        }
        text += '\n';
    }
    WriteTable(path, text);
}
