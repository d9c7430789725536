/*
 * Finds peaks in images and volumes, averages the surroundings of peaks, compares images with
 * templates, and fits or subtracts a tilted background. The searches read the values on show,
 * narrow them to a selection if there is one, and store the peaks with the window or volume. The
 * averaging functions start from such stored peaks and, where one exists, from a lattice, so a
 * search has to come before most of them. The background functions share a mask that leaves out a
 * disc around the middle. PeakBuiltins gives out the table through which scripts reach all this.
 */
#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "documents/shownpart.h"
#include "frame/commands.h"
#include "peaks/fitresults.h"
#include "peaks/latticesearch.h"
#include "peaks/motifs.h"
#include "peaks/peakfind.h"
#include "peaks/rampfit.h"
#include "processing/motif.h"
#include "processing/templatematch.h"
#include "script/builtins/builtin.h"
#include "script/builtins/peakarguments.h"
#include "script/imagevalues.h"
#include "script/refresh.h"

#include <QWidget>

#include <algorithm>
#include <cmath>

// Peaks found in images and volumes, what they look like on average, and the background
// under them.

namespace {

constexpr const char *kNothingFound = "Failed to find any peaks for the specified parameters";

// --- search

/// The criteria of a call for the values that are searched.
PeakFindCriteria CriteriaFor(TScriptArguments &arguments, bool findMaxima, float least, float most)
{
    PeakFindCriteria criteria;
    criteria.findMaxima = findMaxima;
    const float range = most - least;
    // Searching for maxima, the default threshold lies at 80 % of the range: values from 10 to 110
    // give 90. Searching for minima, the window starts at the least value itself.
    criteria.lowerThreshold = findMaxima ? arguments.Number(1, least + 0.8f * range) : least;
    // The upper bound for maxima lies 1 % above the largest value, so that the highest peak stays
    // below it: 110 gives 111.1. The absolute value keeps the margin pointing upwards for negative
    // data, as -50 gives -49.5. For minima the default lies at 20 % of the range, 30 for values
    // from 10 to 110.
    criteria.upperThreshold = findMaxima ? most + 0.01f * std::abs(most) : arguments.Number(1, least + 0.2f * range);
    criteria.minDistance = arguments.Int(2, 0);
    criteria.cmRadius = arguments.Int(3, 0);
    criteria.edgeDistance = arguments.Int(4, 0);
    return criteria;
}

std::unique_ptr<TPeakList> Search(TScriptArguments &arguments, const TView *view, bool findMaxima)
{
    // Without a window there is neither a selection nor a graph, and the search covers the whole
    // shown part of the image.
    const TRef<TImage> values = view ? ValuesUnderPeaks(*view) : ShownPart(*arguments.InPlace(0).Image());
    // A graph is searched in its first row only, whatever the height of its values. The selection
    // is cut to the same bottom below, so one that begins under that row leaves an empty region.
    IRect region(0, 0, values->width, view && view->IsGraph() ? 1 : values->height);
    if (const auto selected = view ? SelectedRect(*view) : std::nullopt)
        region = IRect(selected->left, selected->top, selected->right, std::min(selected->bottom, region.bottom));
    // An empty list, not null, lets the callers go on to test Count() without a separate case.
    if (region.ToRect().isEmpty())
        return std::make_unique<TPeakList>();
    // A rectangle limits the search, an ellipse or polygon picks from it.
    TSelection *const selection = view ? view->CurrentSelection() : nullptr;
    const bool picks = selection && selection->GetType() != Code("tsel");
    // The default thresholds come from the least and largest of these pixels, so they follow the
    // selection and not the whole image. A bright spot outside it does not raise the threshold.
    TArray searched = picks ? PixelsInside(*selection, values->array) : TArray(values->array, region);
    auto peaks = FindPeaks2D(*values, CriteriaFor(arguments, findMaxima, searched.Min(), searched.Max()), &region);
    // FindPeaks2D knows only the rectangular region, so peaks between the outline of the selection
    // and its bounding rectangle have to be dropped afterwards.
    if (picks)
        peaks->KeepPeaksInSelection(selection);
    return peaks;
}

// Searches a volume for maxima and gives a table with one row per peak. Finding nothing is written
// to the log and does not throw, unlike the search in an image. The volume keeps its previous
// peaks unless some are left after the selection has been applied.
void FindPeaksOfVolume(TScriptArguments &arguments)
{
    TImage3D &volume = arguments.VolumeInPlace(0);
    const TRef<TImage3D> values = ValuesUnderPeaks(volume);
    const float least = values->voxels.MinValue(), most = values->voxels.MaxValue();
    // These are the defaults that CriteriaFor uses for maxima, here for the whole volume: the
    // selection plays no part in them and only filters the peaks later.
    const float lower = arguments.Number(1, least + 0.8f * (most - least)), upper = most + 0.01f * std::abs(most);
    // A threshold at or above the upper bound skips the search, and the null pointer then counts
    // as no peaks. A volume of zeros ends here too, since both bounds are 0.
    auto peaks = lower < upper ? FindPeaks3D(*values, lower, upper, arguments.Number(2, 0)) : nullptr; // else minima
    if (!peaks || peaks->Count() == 0) {
        WriteToLog(arguments.WithName(0, "\n **** No peaks were found in Image3D %s ****\n"));
        return;
    }
    const TView *const view = arguments.View(0);
    if (view && view->CurrentSelection())
        KeepInSelection(*peaks, *view->CurrentSelection());
    if (peaks->Count() == 0)
        return;
    // Each row holds x, y, z and value, written one after the other, which is why the width must
    // match the four parts of the inner loop.
    auto table = TRef<TImage>::Adopt(new TImage(4, peaks->Count()));
    float *value = table->array.Write();
    for (const auto &peak : peaks->Items())
        for (const double part : {peak->x, peak->y, peak->z, double(peak->value1)})
            *value++ = float(part);
    // From here on peaks is empty, as release() has handed the list on. The table has to be filled
    // before this line.
    volume.SetPeakList(peaks.release());
    // A volume need not have a window; the peaks are stored either way, and only the repaint
    // depends on one.
    if (view)
        view->Widget()->update();
    ScriptResult = std::move(table);
}

// Volumes branch off to their own search. For an image the result is a table of the peaks, and
// they are also attached to its window if it has one, so the function works on images that are not
// on screen.
void FindMaxima(TScriptArguments &arguments)
{
    arguments.Expect(1, 5,
                     "Wrong number of arguments to FindMaxima(Image, number minPeak, [number minPeakDistance], [number "
                     "cmRadius], [number distanceFromEdgde])");
    if (arguments.InPlace(0).IsVolume())
        return FindPeaksOfVolume(arguments);
    if (!arguments.InPlace(0).IsImage())
        arguments.WrongType(0, "Argument %s to FindPeaks is not an Image or image3D");
    TView *const view = WindowOf(arguments);
    // WindowOf returns null both for no window and for a window of another kind. Only the second
    // case ends the call here, without a result; an image with no window at all is still searched.
    if (!arguments.InPlace(0).Image() || (arguments.View(0) && !view))
        return;
    auto peaks = Search(arguments, view, true);
    if (peaks->Count() == 0)
        throw TScriptException{kNothingFound};
    // The table must be made before the list is moved to the window.
    ScriptResult = peaks->ToImage();
    if (view)
        ReplacePeaks(*view, std::move(peaks));
}

// The minima are stored with the window and nothing is returned, so a window is required here. If
// none are found, the call ends quietly and the peaks already there remain.
void FindMinima(TScriptArguments &arguments)
{
    arguments.Expect(1, 5,
                     "Wrong number of arguments to FindMinima(Image, number maxPeak, [number minPeakDistance], [number "
                     "cmRadius], [number distanceFromEdgde])");
    RequireImage(arguments, "First argument to FindMinima is not an image");
    TView *const view = WindowOf(arguments);
    if (!view)
        return LogNoWindow(arguments);
    if (auto peaks = Search(arguments, view, false); peaks->Count() > 0)
        ReplacePeaks(*view, std::move(peaks));
}

// Shared by both lattice searches. A motif selects the fitted search, which uses leastCoefficient;
// without one, radius is used instead. The argument that does not apply is ignored, and the
// callers pass 0 for it.
void SearchLattice(TScriptArguments &arguments, const TImage *motif, float leastCoefficient, int radius)
{
    TView *const view = WindowOf(arguments);
    if (!view || view->IsGraph())
        return LogNoWindow(arguments);
    const TLattice *const lattice = LatticeOf(*view);
    // The lattice is dereferenced below, so Missing must not return.
    if (!lattice)
        arguments.Missing(0, "The Image %s does not have a lattice");
    const TRef<TImage> values = ShownPart(*view->ShownImage());
    auto peaks = motif ? FindFittedPeaksAlongLattice(*values, *lattice, *motif, leastCoefficient)
                       : FindPeaksAlongLattice(*values, *lattice, radius);
    // A null list ends the call silently, while an empty one is reported as a failed search.
    if (!peaks)
        return;
    if (peaks->Count() == 0)
        throw TScriptException{kNothingFound};
    // The count was tested before this filter, so a selection that contains none of the peaks
    // passes an empty list on to the window.
    peaks->KeepPeaksInSelection(view->CurrentSelection());
    ReplacePeaks(*view, std::move(peaks));
}

void FindAlongLattice(TScriptArguments &arguments)
{
    arguments.Expect(1, 5,
                     "Wrong number of arguments to FindPeaksAlongLattice(Image [, number radius = 2]) or "
                     "FindPeaksAlongLattice(Image, Image motif [, number XCF-Min = 0.5])");
    if (!arguments.InPlace(0).IsImage())
        arguments.WrongType(0, "Argument %s to FindPeaksAlongLattice is not an Image");
    // The type of the second argument decides between the two call forms. When it is left out, the
    // search takes the second form with a radius of 2.
    if (arguments[1].IsImage())
        SearchLattice(arguments, &arguments.Image(1), arguments.Number(2, 0.5f), 0);
    else
        SearchLattice(arguments, nullptr, 0, arguments.Int(1, 2));
}

void FindFittedAlongLattice(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to FindFittedPeaksAlongLattice(Image, Image Motif, number XCF-Min)");
    if (!arguments.InPlace(0).IsImage())
        arguments.WrongType(0, "Argument %s to FindFittedPeaksAlongLattice is not an Image");
    // Unlike in FindAlongLattice, the motif and the least coefficient have no defaults here, as
    // all three arguments are expected.
    SearchLattice(arguments, &arguments.Image(1), arguments.Number(2), 0);
}

// --- averages

/// An image window with peaks.
struct TPeakedView {
    // The view has to stay the first member: members are initialized in the order of their
    // declaration, and the initializers of the other two dereference it.
    TView *view;
    TPeakArray peaks;
    TLattice *lattice; ///< or none

    TPeakedView(TScriptArguments &arguments, const char *noWindow)
        : view(Required(arguments, noWindow)), peaks(*PeaksOf(*view)), lattice(LatticeOf(*view))
    {
    }

    // Needs a lattice, which the callers test for. If too few peaks lie at its points, the user
    // gets a notice, but the caller continues with the lattice as it then is.
    void RefineLattice()
    {
        if (!lattice->SettleOnPeaks(peaks, 0.1f))
            ShowNotice(kTooFewAtLattice);
        view->Widget()->update();
    }

    // Averages equal-sized surroundings of the peaks in the shown part of the image. Without
    // onlyNear all peaks are handed over with no lattice to restrict them. The result can be null,
    // so test it before use.
    TRef<TImage> Average(int width, int height, const TLattice *onlyNear = nullptr) const
    {
        CheckNewSize(width, height);
        TMotif motif;
        motif.widthTemplate = width;
        motif.heightTemplate = height;
        motif.useLatticePeaks = onlyNear;
        return AverageMotif(*ShownPart(*view->ShownImage()), peaks, onlyNear, motif).average;
    }

private:
    // Static, because it runs in the initializer list, before the object is complete. It returns
    // only a view that has peaks, which is what lets the constructor dereference PeaksOf without a
    // test.
    static TView *Required(TScriptArguments &arguments, const char *noWindow)
    {
        TView *const view = WindowOf(arguments);
        if (!view)
            arguments.WrongType(0, noWindow);
        if (!PeaksOf(*view))
            arguments.Missing(0, "The Image %s has no peaklist associated with it");
        return view;
    }
};

// A null image is passed on without a name, so callers can hand over an average without checking
// it.
void GiveNamed(TRef<TImage> image, const QString &name)
{
    if (image)
        image->SetName(name);
    ScriptResult = std::move(image);
}

// Dereferences the image of the first argument, so the caller has to make sure that there is one.
QString NameFrom(TScriptArguments &arguments, const char *what)
{
    return what + ShownName(*arguments.InPlace(0).Image());
}

/// The upright cell that repeats along the lattice, where it has one; else a square.
QSize CellSize(const TLattice &lattice)
{
    const DPoint &U = lattice.U, &V = lattice.V;
    // At least 1, so that the divisions below also work for a vector of length 0, and no side of
    // the cell can become 0.
    const int u = std::max(RoundToInt(Length(U)), 1), v = std::max(RoundToInt(Length(V)), 1), least = std::min(u, v);
    constexpr double kUpright = 0.1;
    // A component below a tenth of the length counts as upright, which is a tilt of about 6
    // degrees. U = (20, 1) and V = (0, 30) give 20 by 30. With U = (20, 0) and V = (10, 17), V is
    // slanted, so the height falls back to the shorter length and the cell is 20 by 20.
    if (std::abs(U.y) / u < kUpright)
        return {u, std::abs(V.x) / v < kUpright ? v : least};
    // The same with the roles exchanged, for a lattice whose V runs along the rows.
    if (std::abs(V.y) / v < kUpright)
        return {v, std::abs(U.x) / u < kUpright ? u : least};
    return {least, least};
}

// With the image alone, the size comes from the lattice, or is 36 by 36 without one, and the
// average is the result. With a size, two averages are made: that of all peaks is shown in a
// window, and the one restricted by the lattice becomes the result.
void FindAverageMotif(TScriptArguments &arguments)
{
    arguments.Expect(1, 6,
                     "Wrong number of arguments to FindAverageMotif(Image theImage [number width=36],[number "
                     "height=width])");
    RequireImage(arguments, "First argument to FindAverageMotif is not an image");
    const TScriptVariable &size = arguments[1];
    if (arguments.Count() > 1 && !size.IsNumber() && !size.IsImage())
        throw TScriptException{
            "Wrong Type for second argument to FindAverageMotif(Image theImage [Image Motif / number "
            "width=36],[number height=width])"};
    TPeakedView peaked(arguments, "The Image %s has no window associated with it");
    const QString name = NameFrom(arguments, "Average Motif from ");
    if (arguments.Count() == 1) {
        QSize cell(36, 36);
        if (peaked.lattice) {
            // Refining comes first, because the size of the cell is read from the adjusted
            // vectors.
            peaked.RefineLattice();
            cell = CellSize(*peaked.lattice);
        }
        return GiveNamed(peaked.Average(cell.width(), cell.height()), name);
    }
    // An image as second argument lends only its width and height; its pixels are not used.
    const TImage *const like = size.IsImage() ? &arguments.Image(1) : nullptr;
    const int width = like ? like->width : arguments.Int(1);
    // The height comes from the image, else from a third argument that is a number, else it equals
    // the width. Thus 40 alone gives 40 by 40.
    const int height = like ? like->height : arguments[2].IsNumber() ? arguments.Int(2) : width;
    const TRef<TImage> first = peaked.Average(width, height);
    if (!first)
        return;
    first->SetName(name);
    first->Show();
    // The lattice is used as it stands, without refining. If there is none, the null pointer makes
    // this an average of all peaks again.
    GiveNamed(peaked.Average(width, height, peaked.lattice), "Average Template");
}

void FindAveragePeak(TScriptArguments &arguments)
{
    arguments.Expect(1, 6,
                     "Wrong number of arguments to FindAveragePeak(Image theImage, Image fittedPeaks) or "
                     "FindAveragePeak(Image theImage, number peakSize)");
    RequireImage(arguments, "First argument to FindAveragePeak is not an image");
    const QString name = arguments.InPlace(0).Image() ? NameFrom(arguments, "Average Peak from ") : QString();
    // With an image as second argument the peaks come from that image, so neither a window nor a
    // peak list is needed. A lattice is passed along if the window has one.
    if (arguments[1].IsImage()) {
        const TView *const view = WindowOf(arguments);
        const TLattice *const lattice = view && !view->IsGraph() ? LatticeOf(*view) : nullptr;
        return GiveNamed(FindAveragePeakMotif(*ShownPart(arguments.Image(0)), arguments.Image(1), lattice), name);
    }
    TPeakedView peaked(arguments, "The Image %s has no window and peaklist associated with it");
    int size = arguments.Int(1, 36);
    if (peaked.lattice) {
        peaked.RefineLattice();
        const double shorter = std::min(Length(peaked.lattice->U), Length(peaked.lattice->V));
        // The lattice limits a given size as well as the default. The limit is an even number near
        // three quarters of the shorter vector: a length of 30 gives 2 * 11 = 22, which replaces
        // 36. The inner maximum keeps the size at 1 or more for very short vectors.
        size = std::min(size, std::max(2 * RoundToInt(0.375 * shorter), 1));
    }
    GiveNamed(peaked.Average(size, size), name);
}

void FindAveragePeakMotif(TScriptArguments &arguments)
{
    arguments.Expect(1, 5, "Wrong number of arguments to image FindAveragePeakMotif(Image)");
    if (!arguments.InPlace(0).IsImage())
        arguments.WrongType(0, "Argument %s to FindAveragePeakMotif is not an Image");
    // Set first, so that the quiet return for an image without a suitable window leaves an empty
    // image as the result.
    ScriptResult = TRef<TImage>();
    const TView *const view = WindowOf(arguments);
    if (!view || view->IsGraph())
        return;
    const TLattice *const lattice = LatticeOf(*view);
    if (!lattice)
        arguments.Missing(0, "The Image %s does not have a lattice");
    if (!PeaksOf(*view))
        arguments.Missing(0, "The Image %s does not have a peak list");
    TPeakArray peaks(*PeaksOf(*view));
    // Sorts the local array before the averaging, which receives the peaks in this order.
    peaks.SortByValue(1);
    ScriptResult = FindAveragePeakMotifAlongLattice(*ShownPart(*view->ShownImage()), lattice, peaks, 5);
}

void FindPatternOf(TScriptArguments &arguments)
{
    arguments.Expect(
        1, 3,
        "Wrong number of arguments to FindPattern(Image searchImage,[ Image template ], [number normalize])");
    RequireImage(arguments, "First argument to FindPattern is not an image");
    const TImage &image = arguments.Image(0);
    // Without a template the normalize number moves up to the second place, so its index depends
    // on this.
    const bool hasPattern = arguments[1].IsImage();
    const TView *const view = WindowOf(arguments);
    // The template is the second argument, else the selected part of the window, else the whole
    // image when it has no window.
    const TRef<TImage> pattern = hasPattern ? arguments.CopyOfImage(1)
                                 : view     ? CopySelected(*view, false)
                                            : arguments.CopyOfImage(0);
    // Only exactly 1 switches normalizing on. Without a template no search is made and
    // ScriptResult is not set.
    if (pattern)
        ScriptResult = FindPattern(*pattern, image, arguments.Number(hasPattern ? 2 : 1, 0) == 1);
}

// --- volumes

void GetPeakMotif(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to Image GetPeakMotif(image3d image[, number widthInAngstrom])");
    TImage3D &volume = arguments.VolumeInPlace(0, "Argument %s to GetPeakMotif is not a 3D Image");
    // A second argument that is missing or not a number gives a width of 1.
    TRef<TImage> motif = volume.GetPeakMotif(arguments[1].IsNumber() ? arguments.Number(1) : 1);
    if (!motif)
        throw TScriptException{"No Peak Motif was found in GetPeakMotif(image3d image[, number widthInAngstrom])"};
    ScriptResult = std::move(motif);
}

void ThresholdWithMotif(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to ThresholdPeaksUsingPeakMotif(image3d image, Image motif [, number "
                     "ccThreshold])");
    TImage3D &volume = arguments.VolumeInPlace(0, "Argument %s to ThresholdPeaksUsingPeakMotif is not a 3D Image");
    const TImage &motif = arguments.Image(1, "Second Argument %s to ThresholdPeaksUsingPeakMotif is not an Image");
    // Works on the peaks stored in the volume itself, so there is no result to return, and a
    // window that shows the volume needs the repaint below.
    ThresholdPeaksWithMotif(volume, motif, arguments[2].IsNumber() ? arguments.Number(2) : 0.9f);
    if (const TView *const view = arguments.View(0))
        view->Widget()->update();
}

// --- the background

/// 1 where the squared distance from the middle is large enough.
TImage Surroundings(const TImage &image, double leastSquare)
{
    TImage mask(image.width, image.height);
    float *pixel = mask.array.Write();
    // The pointer advances row by row, so x has to be the inner loop. The middle is the integer
    // half of each side: in an image of 8 by 8 with a least square of 4, pixel (6,4) lies at 4 and
    // counts, while (5,5) lies at 2 and does not. A least square of 0 lets all pixels count.
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            *pixel++ = std::pow(x - image.width / 2, 2) + std::pow(y - image.height / 2, 2) >= leastSquare;
    return mask;
}

/// Of the disc that isn't background, for a peak of some radius. −1 stands for most of the image.
double DiscRadius(const TImage &image, int peakRadius)
{
    // With 100 by 80 pixels half is 40. A radius of -1 then gives 30, a radius of 5 gives 10, and
    // 25 would give 50, which is beyond half and becomes 36. A radius of 0 stays 0, so that no
    // disc is cut out.
    const int half = std::min(image.width / 2, image.height / 2);
    if (peakRadius < 0)
        return RoundToInt(0.75 * half);
    const double radius = 2.0 * peakRadius;
    return radius > half ? RoundToInt(0.9 * half) : radius;
}

const TImage &RealImage(TScriptArguments &arguments, const char *text)
{
    const TScriptVariable &value = arguments.InPlace(0);
    // A variable without an image passes this test and is left to the Image call below.
    if (value.type != kImageType || (value.Image() && value.Image()->isComplex))
        throw TScriptException{text};
    return arguments.Image(0);
}

void RequireNumber(TScriptArguments &arguments, int i, const char *text)
{
    // An argument that was not passed is fine, as the callers have defaults for it.
    if (i < arguments.Count() && !arguments[i].IsNumber())
        throw TScriptException{text};
}

// Raises the shared limit of the fit to at least 20 and never lowers a higher one. The new limit
// remains after the call, and each background function sets it before fitting.
void FitMorePasses()
{
    RampFitMaxIterations = std::max(RampFitMaxIterations, 20);
}

// Leaves the source alone and returns the fitted ramp as a new image of the same size. The
// constant of the fit is kept apart and goes to the second argument.
void FitRamp(TScriptArguments &arguments)
{
    arguments.Expect(1, 6, "Wrong number of arguments to FitRamp(Image,number bg , number radius=0)");
    const TImage &image = RealImage(arguments, "First argument to FitRamp/Ramp is not an image");
    RequireNumber(arguments, 1, "Second argument to FitRamp/Ramp is not a number");
    RequireNumber(arguments, 2, "Third argument to FitRamp/Ramp is not a number");
    const double radius = DiscRadius(image, arguments.Int(2, -1));
    FitMorePasses();
    auto ramp = TRef<TImage>::Adopt(new TImage(image.width, image.height));
    const float constant = FitRampMasked(image, Surroundings(image, radius * radius), *ramp);
    // The constant is written back only if the second argument has a referent; otherwise it is
    // dropped and only the ramp is returned. The earlier check means that this argument must hold
    // a number even though it serves as output.
    if (arguments.Count() > 1 && arguments[1].referent)
        arguments.SetOutput(1, constant);
    ScriptResult = std::move(ramp);
}

// Changes the image in place and returns what was taken away. RealImage serves only as a check
// here; the image to be written comes from ImageInPlace.
void RemoveBackground(TScriptArguments &arguments)
{
    arguments.Expect(1, 6, "Wrong number of arguments to RemoveBackground(Image,[fittingRadius = -1])");
    RealImage(arguments, "First argument to RemoveBackground is not an image");
    RequireNumber(arguments, 1, "Second argument to RemoveBackground is not a number");
    TImage &image = arguments.ImageInPlace(0);
    const double radius = 0.75 * DiscRadius(image, arguments.Int(1, -1));
    // Squared pixel distances are whole numbers, so this bound keeps only pixels strictly farther
    // away than the radius. For 100 by 80 pixels and -1 the radius is 0.75 * 30 = 22.5, its square
    // 506.25 and the bound 507. A radius of 0 gives 1, which leaves out just the middle pixel.
    const TImage mask = Surroundings(image, std::floor(radius * radius) + 1);
    FitMorePasses();
    // Must be copied before the passes, as it holds the original values from which the background
    // is worked out.
    auto background = TRef<TImage>::Adopt(new TImage(image));
    // The second pass fits what the first has left over, with the same mask.
    for (int pass = 0; pass < 2; ++pass)
        SubtractRamp(image, mask);
    // Original minus remainder is the sum of what both passes have subtracted.
    background->array -= image.array;
    // Both pixel arrays were written directly, so each image has to be told before anything is
    // redrawn.
    background->ContentChanged();
    image.ContentChanged();
    RefreshShown(image);
    ScriptResult = std::move(background);
}

// Subtracts the fitted ramp in place and returns the constant of the fit. It makes a single fit
// with the full disc of DiscRadius, where RemoveBackground makes two with three quarters of it.
void RemoveRamp(TScriptArguments &arguments)
{
    arguments.Expect(1, 6, "Wrong number of arguments to RemoveRamp(Image,[fittingRadius = -1])");
    RealImage(arguments, "First argument to RemoveRamp is not an image");
    RequireNumber(arguments, 1, "Second argument to RemoveRamp is not a number");
    TImage &image = arguments.ImageInPlace(0);
    const double radius = DiscRadius(image, arguments.Int(1, -1));
    FitMorePasses();
    TImage ramp(image); // in the order of its pixels
    ScriptResult = FitRampMasked(image, Surroundings(image, radius * radius), ramp);
    // Has to be tested before the subtraction, which can itself produce negative values. An image
    // that had none is floored at 0 afterwards: a pixel of 3 under a ramp of 5 ends as 0, not -2.
    // Images with negative values keep theirs.
    const bool areCounts = image.array.Min({}) >= 0;
    image.array -= ramp.array;
    if (areCounts)
        image.Floor(0);
    image.ContentChanged();
    RefreshShown(image);
}

// Here too the number after a name matches the upper limit that the function passes to Expect. The
// two entries for findpeaksalonglattice document two call forms of one function, which tells them
// apart by the type of its second argument.
const TScriptBuiltin kBuiltins[] = {
    {"fitramp", 6, FitRamp,
     "image FitRamp(image source [, number background [, number peakWidth = -1]])\n"
     "\tThe tilt of the background as an image; the constant goes into the variable background. Pixels\n"
     "\tnearer to the middle than twice the width of a peak do not count: with -1 most of the image, with 0\n"
     "\tnone"},
    {"ramp", 6, FitRamp,
     "image Ramp(image source [, number background [, number peakWidth = -1]])\n"
     "\tAs FitRamp"},
    {"findaveragemotif", 6, FindAverageMotif,
     "image FindAverageMotif(image source [, number width [, number height = width]])\n"
     "\tAverage around the peaks of an image on screen, as large as a cell of its lattice, or 36 pixels\n"
     "\twithout one. With a size it shows this average, and gives that of the peaks at points of the lattice"},
    {"findaveragepeak", 6, FindAveragePeak,
     "image FindAveragePeak(image source [, number peakSize = 36])\n"
     "\tAverage around all peaks of an image on screen, at most as large as three quarters of the lattice"},
    {"findaveragepeakmotif", 5, FindAveragePeakMotif,
     "image FindAveragePeakMotif(image source)\n"
     "\tAverage around the brightest four fifths of the peaks, with mean 0 and norm 1. It needs a lattice,\n"
     "\twhich the user draws over the image"},
    {"findmaxima", 5, FindMaxima,
     "image FindMaxima(image source [, number threshold [, number minDistance = 0 [, number radius = 0 [, number "
     "edgeDistance = 0]]]])\n"
     "\tAs FindPeaks"},
    {"findpeaks", 5, FindMaxima,
     "image FindPeaks(image source [, number threshold [, number minDistance = 0 [, number radius = 0 [, number "
     "edgeDistance = 0]]]])\n"
     "\tFinds the pixels above a threshold that none of their neighbors exceeds, in the selection if there\n"
     "\tis one, and gives x, y and value in each row. Without a threshold it lies at 80 % of the range. Of\n"
     "\tpeaks within minDistance the strongest stays, of those within radius their center of mass; with 0\n"
     "\tall stay, also those of noise on top of a peak. Of a volume: threshold and distance, and x, y, z and\n"
     "\tvalue"},
    {"findminima", 5, FindMinima,
     "void FindMinima(image source [, number threshold [, number minDistance = 0 [, number radius = 0 [, number "
     "edgeDistance = 0]]]])\n"
     "\tFinds dark peaks of an image on screen, below a threshold at 20 % of the range unless it is given.\n"
     "\tThe other numbers are those of FindPeaks"},
    {"findpattern", 3, FindPatternOf,
     "image FindPattern(image source [, image template] [, bool normalize = 0])\n"
     "\tHow well a template, or the selected part, fits at each pixel: 1 where both are the same.\n"
     "\tNormalized, brightness does not matter"},
    {"templatematch", 3, FindPatternOf,
     "image TemplateMatch(image source [, image template] [, bool normalize = 0])\n"
     "\tAs FindPattern"},
    {"removebackground", 6, RemoveBackground,
     "image RemoveBackground(image source [, number peakWidth = -1])\n"
     "\tSubtracts the plane through the background in place, constant and tilt, and gives it. The width is\n"
     "\tthat of FitRamp",
     1},
    {"subtractbackground", 6, RemoveBackground,
     "image SubtractBackground(image source [, number peakWidth = -1])\n"
     "\tAs RemoveBackground",
     1},
    {"removeramp", 6, RemoveRamp,
     "number RemoveRamp(image source [, number peakWidth = -1])\n"
     "\tSubtracts the tilt of the background in place. The constant stays in the image, and is the result.\n"
     "\tThe width is that of FitRamp",
     1},
    {"subtractramp", 6, RemoveRamp,
     "number SubtractRamp(image source [, number peakWidth = -1])\n"
     "\tAs RemoveRamp",
     1},
    {"findpeaksalonglattice", 5, FindAlongLattice,
     "void FindPeaksAlongLattice(image source [, number searchRadius = 2])\n"
     "\tFinds the peaks near the points of the lattice, which the user draws over the image"},
    {"findpeaksalonglattice", 5, FindAlongLattice,
     "void FindPeaksAlongLattice(image source, image motif [, number minCoefficient = 0.5])\n"
     "\tFinds what looks like the motif near the points of the lattice"},
    {"findfittedpeaksalonglattice", 3, FindFittedAlongLattice,
     "void FindFittedPeaksAlongLattice(image source, image motif, number minCoefficient)\n"
     "\tFinds and fits peaks near the points of the lattice"},
    {"getpeakmotif", 2, GetPeakMotif,
     "image GetPeakMotif(image3d source [, number width = 1])\n"
     "\tAverage around the peaks of a volume, as wide as so many A"},
    {"thresholdpeakswithmotif", 3, ThresholdWithMotif,
     "void ThresholdPeaksWithMotif(image3d source, image motif [, number threshold = 0.9])\n"
     "\tKeeps the peaks of a volume that look like the motif. 0 is nothing in common; the same gives 1 where\n"
     "\tthe mean around a peak is 0, but columns on a dark ground only 0.7 to 0.9"},
};

} // namespace

std::span<const TScriptBuiltin> PeakBuiltins()
{
    return kBuiltins;
}
