#pragma once

#include "core/document.h"
#include "peaks/peakfits.h"

#include <functional>
#include <memory>

class TImage3D;
class TPeakList;
class TTable;
class TView;

// From the peaks of a view to fits, and from fits to markers, tables and texts.

/// What peaks over a view are fitted on: what it shows of its image, or the active curve of a graph.
TRef<TImage> ValuesUnderPeaks(const TView &view);
TRef<TImage3D> ValuesUnderPeaks(TImage3D &volume); ///< itself when it is real, as it may be large
std::vector<DPoint> PlacesOf(const TPeakList &peaks);

/// Gaussians for images, those along the curve for graphs.
TPeakFits FitGaussiansOf(const TView &view, const TPeakList &peaks, const TPeakFitOptions &options);
/// Runs a fit. When it gives nothing, the user is told, by the fit itself or here.
TPeakFits FitOrTell(const std::function<TPeakFits()> &fit, const char *nothing = "No peaks were properly fitted");

/// Lines along a curve are fitted, and listed, in samples. These are their place and full width at half height as
/// the axis of their graph has them, and the titles with its unit.
struct TLineOnAxis {
    TLineOnAxis(const TView &graph, double sample, double sigmaInSamples);
    static QStringList Titles(const TView &graph);
    double place, width;
};
/// Puts them into the two columns for y, which lines leave empty. Nothing for other views.
void FillPlacesOnAxis(TTable &table, const TView *view);

/// What the columns of the rows are. The first ones are those of TPeakModel.
enum TFitKind { kDonutFit = kCosinePeak + 1, kPairFit, kEllipseFit };
const QStringList &TitlesOfFits(int kind);
/// In the order of the rows, both of each pair. Their height is what the fit has there: its own and that of the
/// ground below it.
std::unique_ptr<TPeakList> PeaksOfFits(const TArray &rows, int kind);
/// Gives the peaks their fitted places and heights, and removes the others. Row i then belongs to
/// the peak of index i.
void KeepFittedPeaks(TPeakList &peaks, const TPeakFits &fits, int kind = kGaussianPeak);

/// Its rows select the peaks of a list, and these the rows. Lines of a graph are also told as
/// its axis has them.
TTable *ShowFits(const TArray &rows, int kind, const QString &title, TPeakList *peaks = nullptr);
void LogFits(const TArray &rows, int kind);
/// Where a file begins that tells of what lies over an image: beside that of the image.
QString FileBeside(const TView *view, const QString &name);
/// Asks for a file ("Peaks.txt"). Single Gaussians or pairs; lines of a graph also as its axis has them.
void SaveFits(const TArray &rows, int kind, const TView *view);
