/*
 * Fits peak shapes and circles for scripts, and hands out a table of the functions that do it. One
 * template serves a single place in an image, another the whole peak list of a window; each is
 * instantiated with a TShapeFit that supplies the shape and the texts. Both check the arguments,
 * read the optional numbers through TFitArguments, fit, update the peaks of the window and then
 * pass the rows to Report. The peaks come before the report because a table is shown together with
 * the list that the window holds by then. Circle fits need no window: they turn rows of complex
 * values into points.
 */
#include "core/format.h"
#include "core/host.h"
#include "displayobjects/peaklist.h"
#include "documents/shownpart.h"
#include "peaks/circlefit.h"
#include "peaks/fitresults.h"
#include "peaks/fittedpeakimage.h"
#include "peaks/table.h"
#include "script/builtins/builtin.h"
#include "script/builtins/peakarguments.h"
#include "script/refresh.h"

#include <QWidget>

// Shapes fitted to peaks, and circles to points.

namespace {

// Scripts pass these as plain numbers, so their order is fixed: 0 is kNoReport, 1 kAsTable, 2
// kInLog and 3 kInFile. Another number matches no branch in Report and gives no output.
enum TReport { kNoReport, kAsTable, kInLog, kInFile };

/// What differs between the functions for a shape.
struct TShapeFit {
    int kind; ///< TPeakModel or kDonutFit
    // FitOne alone reads noPlace, so the shapes for FitAll leave it null.
    const char *noArguments, *noImage, *noPlace;
    const char *title;
};

/// These come behind the image, or behind the place in it.
struct TFitArguments {
    // Holds a TReport value, but as an int, since a script may pass a number outside the enum.
    int report;
    TPeakFitOptions options;

    // first is the index of the output number; the options follow it in a fixed order: largest
    // chi-square, peak width, fewest pixels, most iterations. FitOne passes 3, so they sit at 4 to
    // 7; FitAll passes 1, which puts them at 2 to 5. Missing ones take the defaults 10, 26, 100
    // and 10, which the help texts repeat.
    TFitArguments(TScriptArguments &arguments, int first)
        : report(arguments.Int(first, kNoReport)),
          options{arguments.Number(first + 1, 10), arguments.Int(first + 2, 26), arguments.Int(first + 3, 100),
                  arguments.Int(first + 4, 10)}
    {
        // Happens while the arguments are read and thus before the fit, so the log window is
        // opened even when nothing is fitted afterwards.
        if (report == kInLog)
            OpenLogWindow();
    }
};

/// The rows of a fit for the user. The peaks may be none.
void Report(int report, const TArray &rows, int kind, const QString &title, TPeakList *peaks)
{
    if (report == kAsTable) {
        ShowFits(rows, kind, title, peaks);
    } else if (report == kInLog) {
        LogFits(rows, kind);
    } else if (report == kInFile && kind == kGaussianPeak) {
        // The file is written by way of a table window, which must stay open until SaveAsText is
        // done and is closed straight after. It gets no peaks, as it does not outlive this call.
        // Shapes other than the Gaussian never come here, so output 3 gives nothing for them.
        TTable *const table = ShowFits(rows, kind, title);
        table->SaveAsText(ScriptFilePath("FittedGaussians.txt"));
        table->close();
        FreeClosed(*table);
    }
}

/// Without a window, the image as it would be shown.
TRef<TImage> FittedValues(TScriptArguments &arguments, const TView *view)
{
    // A null view stands for an image without a window. Argument 0 must then hold an image, which
    // FitOne has checked before it calls.
    return view ? ValuesUnderPeaks(*view) : ShownPart(*arguments.InPlace(0).Image());
}

// --- one peak

template<const TShapeFit &fit>
void FitOne(TScriptArguments &arguments)
{
    // Fits one shape at one place. Without a window the fit runs on the image alone and the steps
    // for the peak list are left out; the report is made either way.
    if (arguments.Count() == 0)
        throw TScriptException{fit.noArguments};
    // Comes before the test for the place, so a script that passes something other than an image
    // hears of that first, even if the place is missing too.
    RequireImage(arguments, fit.noImage);
    if (arguments.Count() < 3)
        throw TScriptException{fit.noPlace};
    TView *const view = WindowOf(arguments);
    // Two quiet exits: the variable holds no image, or View(0) finds something for which WindowOf
    // gives no view. Past this line a null view means that View(0) was null as well.
    if (!arguments.InPlace(0).Image() || (arguments.View(0) && !view))
        return;
    // The fit functions take a list of places, so the one point becomes a list of one. Its
    // coordinates are read as whole numbers.
    const std::vector<DPoint> place{DPoint(arguments.Int(1), arguments.Int(2))};
    const TFitArguments wanted(arguments, 3);
    const TRef<TImage> values = FittedValues(arguments, view);
    // Only a Gaussian on a graph goes to the profile fit; other shapes on a graph still go to
    // FitPeakShapes. The cast holds because none of the shapes used with FitOne is kDonutFit.
    const TPeakFits fits = view && view->IsGraph() && fit.kind == kGaussianPeak
                               ? FitProfilePeaks(*values, place, wanted.options)
                               : FitPeakShapes(*values, place, wanted.options, TPeakModel(fit.kind));
    // Finding nothing is no error here: the peaks stay as they are and no report is made. FitAll
    // differs and throws through HasFits.
    if (fits.peaks.empty())
        return;
    if (view) {
        std::unique_ptr<TPeakList> peaks = PeaksOfFits(fits.rows, fit.kind);
        // Has to be done before the list is moved into the window, since the local pointer is
        // empty after that.
        if (view->IsGraph()) // with their width
            KeepFittedPeaks(*peaks, fits);
        ReplacePeaks(*view, std::move(peaks));
    }
    // Asks the window for its list, as the local pointer has been moved from. Without a window
    // there are no peaks to pass.
    Report(wanted.report, fits.rows, fit.kind, fit.title, view ? PeaksOf(*view) : nullptr);
    // Logged whichever output was chosen, but only for Gaussians in a window.
    if (view && fit.kind == kGaussianPeak)
        WriteToLog(QString("Fitted %1 Peaks to Gaussians\n").arg(fits.rows.height));
}

// Objects at namespace scope have a fixed address, which a template needs to take them by
// reference. The names fitgaussian, fitpeak, fitsinglegaussian and fitsinglepeak share this one
// and so give the same messages.
constexpr TShapeFit kGaussian{
    kGaussianPeak,
    "Wrong number of arguments to FitPeak(Image,number posX, number posY [number output (0:none[default], 1:Table, "
    "2:Write to Log window)]",
    "First argument to FitPeak is not an image",
    "Insufficient number of arguments to FitSinglePeak/nMinimum set of arguments is an image plus (x,y) position",
    "Fitted Gaussian"};
constexpr TShapeFit kExponential{
    kExponentialPeak,
    "Wrong number of arguments to FitExponential(Image,number posX, number posY[,number createTable = false])",
    "First argument to FitExponential is not an image",
    "Insufficient number of arguments to FitSingleExponential/nMinimum set of arguments is an image plus (x,y) "
    "position",
    "Fitted Exponential"};
constexpr TShapeFit kParabola{
    kParabolicPeak,
    "Wrong number of arguments to FitParabola(Image,number posX, number posY,[number createTable = false])",
    "First argument to FitParabola is not an image",
    "Insufficient number of arguments to FitParabola/nMinimum set of arguments is an image plus (x,y) position",
    "Fitted Parabolas"};
constexpr TShapeFit kCone{
    kConePeak, "Wrong number of arguments to FitCone(Image,number poxX, number posY [number createTable = false])",
    "First argument to FitCone is not an image",
    "Insufficient number of arguments to FitCone/nMinimum set of arguments is an image plus (x,y) position",
    "Fitted Cone"};
constexpr TShapeFit kCosine{
    kCosinePeak, "Wrong number of arguments to FitCosine(Image,[number createTable = false])",
    "First argument to FitCosine is not an image",
    "Insufficient number of arguments to FitCosine/nMinimum set of arguments is an image plus (x,y) position\n"
    "FitCosine fits a single peak",
    "Fitted Cosine"};

// --- all peaks of a window

/// None for a kind of window that has no peaks to fit.
TPeakList *PeaksToFit(TScriptArguments &arguments)
{
    // Keeps three cases apart: no window at all, a view without peaks, and a window for which
    // WindowOf gives no view. The first two are reported with their own texts, the third gives
    // null and leaves the decision to the caller. A result that is not null also proves that
    // WindowOf gives a view, which FitAll and FitDoublePeaks rely on when they dereference it.
    if (!arguments.View(0))
        arguments.WrongType(0, "The Image %s has no window and peaklist associated with it");
    const TView *const view = WindowOf(arguments);
    TPeakList *const peaks = view ? PeaksOf(*view) : nullptr;
    if (view && !peaks)
        arguments.Missing(0, "The Image %s has no peaklist associated with it");
    return peaks;
}

/// False when the user has stopped them, which ends the script at its next statement.
bool HasFits(const TPeakFits &fits)
{
    // An empty result has two meanings. With StopFlag set it comes from the stop, and false lets
    // the caller leave quietly; otherwise it is an error. Fits finished before a stop still count,
    // as one of them is enough for true.
    if (fits.peaks.empty() && !StopFlag)
        throw TScriptException{"No peaks were properly fitted"};
    return !fits.peaks.empty();
}

// Fits a shape to the peaks that a window lists, so an image without a window is not enough here,
// unlike in FitOne. Gaussians update the list in place; the other shapes put a new list in its
// stead.
template<const TShapeFit &fit>
void FitAll(TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        throw TScriptException{fit.noArguments};
    RequireImage(arguments, fit.noImage);
    // A variable without an image skips PeaksToFit and so ends quietly below, not with the message
    // about a missing window.
    TPeakList *const peaks = arguments.InPlace(0).Image() ? PeaksToFit(arguments) : nullptr;
    TView *const view = WindowOf(arguments);
    // The order matters: view may be null when peaks is, so it is followed only once peaks is
    // known to exist. Donuts on a graph end here without a message.
    if (!peaks || (fit.kind == kDonutFit && view->IsGraph()))
        return;
    const TFitArguments wanted(arguments, 1);
    // The lambda lets the result be const although three functions can supply it. Gaussians get
    // the view and the list itself; the others work on pixel values and bare places.
    const TPeakFits fits = [&] {
        if (fit.kind == kGaussianPeak)
            return FitGaussiansOf(*view, *peaks, wanted.options);
        const TRef<TImage> values = ValuesUnderPeaks(*view);
        // Donuts are singled out first, so the cast sees only kinds that are a TPeakModel.
        return fit.kind == kDonutFit ? FitDonuts(*values, PlacesOf(*peaks), wanted.options)
                                     : FitPeakShapes(*values, PlacesOf(*peaks), wanted.options, TPeakModel(fit.kind));
    }();
    if (!HasFits(fits))
        return;
    // KeepFittedPeaks works on the list that the fits were made from. ReplacePeaks gives the
    // window another one, after which the pointer peaks must not be used any more.
    if (fit.kind == kGaussianPeak)
        KeepFittedPeaks(*peaks, fits);
    else
        ReplacePeaks(*view, PeaksOfFits(fits.rows, fit.kind));
    // Only schedules a repaint, as Qt does it; the painting follows when control is back in the
    // event loop.
    view->Widget()->update();
    // The list is fetched anew because it may have been exchanged just before.
    Report(wanted.report, fits.rows, fit.kind, fit.title, PeaksOf(*view));
}

constexpr TShapeFit kGaussians{kGaussianPeak,
                               "Wrong number of arguments to FitPeaks(Image,[number createTable = false])",
                               "First argument to FitPeaks is not an image", nullptr, "Fitted Gaussians"};
constexpr TShapeFit kExponentials{kExponentialPeak,
                                  "Wrong number of arguments to FitExponentials(Image,[number createTable = false])",
                                  "First argument to FitExponentials is not an image", nullptr, "Fitted Exponentials"};
constexpr TShapeFit kParabolas{kParabolicPeak,
                               "Wrong number of arguments to FitParabolas(Image,[number createTable = false])",
                               "First argument to FitParabolas is not an image", nullptr, "Fitted Parabolas"};
constexpr TShapeFit kCones{kConePeak, "Wrong number of arguments to FitCones(Image,[number createTable = false])",
                           "First argument to FitCones is not an image", nullptr, "Fitted Cones"};
constexpr TShapeFit kCosines{kCosinePeak, "Wrong number of arguments to FitCosines(Image,[number createTable = false])",
                             "First argument to FitCosines is not an image", nullptr, "Fitted Cosines"};
// The one kind here that is not a TPeakModel. FitAll treats it apart twice: it leaves graphs alone
// and calls FitDonuts.
constexpr TShapeFit kDonuts{kDonutFit, "Wrong number of arguments to FitDonuts(Image,[number createTable = false])",
                            "First argument to FitDonuts is not an image", nullptr, "Fitted Donuts"};

// Takes the same path as FitAll, but with options of its own and a plain table flag at 1 in place
// of the output number. Arguments 2 to 9 fill the options, and missing ones take the defaults
// written here.
void FitDoublePeaks(TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        throw TScriptException{"Wrong number of arguments to FitDoublePeaks(Image,[number maxPeakSeparation=10] "
                               "[,number outputTable=false])"};
    RequireImage(arguments, "First argument to FitDoublePeaks is not an image");
    if (!arguments.InPlace(0).Image())
        return;
    const TPeakList *const peaks = PeaksToFit(arguments);
    // FitAll leaves quietly when there is no list; here the same case is reported.
    if (!peaks)
        arguments.Missing(0, "The Image %s has no peaklist associated with it");
    TPairFitOptions options;
    options.maxSeparation = arguments.Int(2, 10);
    options.maxChiSquare = arguments.Number(3, 10);
    options.windowSize = arguments.Int(4, 26);
    options.minPixels = arguments.Int(5, 100);
    options.maxIterations = arguments.Int(6, 10);
    options.unresolvedPeaks = arguments.Flag(7);
    options.dx = arguments.Int(8, 0);
    options.dy = arguments.Int(9, 0);
    TView &view = *WindowOf(arguments);
    const TPeakFits fits = FitDoublePeaks(*ValuesUnderPeaks(view), *peaks, options);
    if (!HasFits(fits))
        return;
    // The last pair is the newest.
    ReplacePeaks(view, std::make_unique<TPeakList>(*PeaksOfFits(fits.rows, kPairFit)));
    // The new list must be in the window by now, since the table is linked to the one that PeaksOf
    // finds at this moment.
    if (arguments.Flag(1))
        LinkTable(*ShowFits(fits.rows, kPairFit, "Fitted Double Gaussians"), *PeaksOf(view), 2, true);
}

void FittedPeaks(TScriptArguments &arguments)
{
    // Needs no window: both images go to MakeFittedPeakImage, and what it makes is the value of
    // the call. Without a third argument the limit for chi-square is 2, stricter than the default
    // of 10 in the fits.
    arguments.Expect(
        2, 6,
        "Wrong number of arguments to FittedPeaks(Image theImage, Image fittedPeaks [number maxChiSquare = "
        "2.0])");
    RequireImage(arguments, "First argument to FittedPeaks is not an image");
    ScriptResult = MakeFittedPeakImage(arguments.Image(0), arguments.Image(1), arguments.Number(2, 2));
}

// --- circles

/// A row of complex values, whose parts are x and y.
TArray PointsOfRow(const TImage &image, int row)
{
    // The array is as wide as the image and two rows high: row 0 takes the real parts as x, row 1
    // the imaginary parts as y. A value 3+4i in column 7 becomes 3 at (7, 0) and 4 at (7, 1).
    TArray points(image.width, 2, TArray::kReal);
    for (int i = 0; i < image.width; ++i) {
        *points.PixelPtr(i, 0) = image.ValueAt(i, row);
        *points.PixelPtr(i, 1) = image.ImagAt(i, row);
    }
    return points;
}

const TImage &ComplexImage(TScriptArguments &arguments, const char *wrongType)
{
    // Images of real values are turned away because PointsOfRow takes y from the imaginary part.
    const TImage &image = arguments.Image(0, wrongType);
    if (!image.isComplex)
        arguments.WrongType(0, "The Image %s is not complex");
    return image;
}

// Gives four numbers: middle and radius go into the variables at 1 to 3, and the sum of squares is
// the value of the call. Only row 0 is used, however high the image is.
void FitOneCircle(TScriptArguments &arguments)
{
    arguments.Expect(
        4, 6,
        "Wrong number of arguments to 'FitCircle(compleximage dataxy, number &x0, number &y0, number &r0 [ "
        "number niter=100 , number gamma = 0.0001])'");
    double x, y, radius;
    const double sum = FitCircle(
        PointsOfRow(ComplexImage(arguments, "Argument %s to FitCircle is not an image"), 0), x, y, radius);
    // The fit works in double; its results are rounded to float for the script.
    arguments.SetOutput(1, float(x));
    arguments.SetOutput(2, float(y));
    arguments.SetOutput(3, float(radius));
    ScriptResult = float(sum);
}

// Has two modes, chosen by the count of arguments: with one, each circle is written to the log;
// with more, the circles become an image in the second argument.
void FitCircles(TScriptArguments &arguments)
{
    arguments.Expect(1, 4,
                     "Wrong number of arguments to 'FitCircles(compleximage dataxy[,image result , number niter=100 , "
                     "number gamma = 0.0001])'");
    const TImage &image = ComplexImage(arguments, "Argument %s to FitCircles is not an image");
    const bool inLog = arguments.Count() == 1;
    if (inLog)
        OpenLogWindow();
    else if (arguments[1].type != kImageType)
        arguments.WrongType(1, "Second argument %s to FitCircles is not an image");
    // One row for each row of the source. It is filled in log mode too, and then released when the
    // function ends.
    auto circles = TRef<TImage>::Adopt(new TImage(4, image.height));
    for (int row = 0; row < image.height; ++row) {
        double x, y, radius;
        const double sum = FitCircle(PointsOfRow(image, row), x, y, radius);
        // Circles are counted from 1 for the reader, so row 0 is printed as number 1. The first
        // call of arg replaces %1, the second fills %2 to %5 together.
        if (inLog)
            WriteToLog(QString("Circle Number %1 : x0 = %2 , y0 = %3 , r0 = %4  ; ChiSq = %5  \n")
                           .arg(row + 1)
                           .arg(DecimalText(x), DecimalText(y), DecimalText(radius), QString::number(sum, 'f', 6)));
        int column = 0;
        // The order of this list fixes the columns: 0 is x, 1 is y, 2 the radius and 3 the sum of
        // squares.
        for (const double value : {x, y, radius, sum})
            circles->SetPixel(column++, row, float(value));
    }
    // Assigned only after the last row, so the source is read to its end even when a script names
    // the same variable for both.
    if (!inLog)
        AssignVariable(arguments.Output(1), std::move(circles));
}

// For the peak shapes and pairs, the number is the highest index that the function reads, plus
// one: FitOne reads up to 7 and has 8, FitAll up to 5 and has 6, FitDoublePeaks up to 9 and has
// 10. A further option therefore changes this number and the help text along with the code.
const TScriptBuiltin kBuiltins[] = {
    {"fitgaussian", 8, FitOne<kGaussian>,
     "void FitGaussian(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, number "
     "peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits a Gaussian to the peak at a point, and shows its place. Output: 0 none, 1 a table, 2 the log, 3\n"
     "\tthe file FittedGaussians.txt. At least minPixels are taken from a square of peakWidth; worse fits\n"
     "\tthan maxChiSquare are refused. Sigma is where exp(-r*r/(sigma*sigma)) has fallen to 1/e.\n"
     "\tOn graphs, the curve tells how many samples a peak has"},
    {"fitpeak", 8, FitOne<kGaussian>,
     "void FitPeak(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, number "
     "peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitGaussian"},
    {"fitsinglegaussian", 8, FitOne<kGaussian>,
     "void FitSingleGaussian(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitGaussian"},
    {"fitsinglepeak", 8, FitOne<kGaussian>,
     "void FitSinglePeak(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitGaussian"},
    {"fitexponential", 8, FitOne<kExponential>,
     "void FitExponential(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits an exponential to the peak at a point. Output: 0 none, 1 a table, 2 the log; the other numbers\n"
     "\tare those of FitGaussian"},
    {"fitsingleexponential", 8, FitOne<kExponential>,
     "void FitSingleExponential(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 "
     "[, number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitExponential"},
    {"fitparabola", 8, FitOne<kParabola>,
     "void FitParabola(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, number "
     "peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits a parabola to the peak at a point. Output: 0 none, 1 a table, 2 the log; the other numbers are\n"
     "\tthose of FitGaussian"},
    {"fitsingleparabola", 8, FitOne<kParabola>,
     "void FitSingleParabola(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitParabola"},
    {"fitcone", 8, FitOne<kCone>,
     "void FitCone(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, number "
     "peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits a cone to the peak at a point. Output: 0 none, 1 a table, 2 the log; the other numbers are\n"
     "\tthose of FitGaussian"},
    {"fitsinglecone", 8, FitOne<kCone>,
     "void FitSingleCone(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitCone"},
    {"fitcosine", 8, FitOne<kCosine>,
     "void FitCosine(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, number "
     "peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits a cosine to the peak at a point. Output: 0 none, 1 a table, 2 the log; the other numbers are\n"
     "\tthose of FitGaussian"},
    {"fitsinglecosine", 8, FitOne<kCosine>,
     "void FitSingleCosine(image source, number x, number y [, number output = 0 [, number maxChiSquare = 10 [, "
     "number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitCosine"},
    {"fitgaussians", 6, FitAll<kGaussians>,
     "void FitGaussians(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits Gaussians to all peaks of an image on screen and moves the peaks there; those without a fit go.\n"
     "\tTheir value becomes amplitude and baseline of the fit.\n"
     "\tThe numbers are those of FitGaussian, but no more than minPixels are taken: with 200 and more, heights\n"
     "\tand widths become more exact"},
    {"fitpeaks", 6, FitAll<kGaussians>,
     "void FitPeaks(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tAs FitGaussians"},
    {"fitexponentials", 6, FitAll<kExponentials>,
     "void FitExponentials(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 "
     "[, number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits exponentials to all peaks of an image on screen. Output: 0 none, 1 a table, 2 the log; the\n"
     "\tother numbers are those of FitGaussian"},
    {"fitparabolas", 6, FitAll<kParabolas>,
     "void FitParabolas(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits parabolas to all peaks of an image on screen. Output: 0 none, 1 a table, 2 the log; the other\n"
     "\tnumbers are those of FitGaussian"},
    {"fitcones", 6, FitAll<kCones>,
     "void FitCones(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits cones to all peaks of an image on screen. Output: 0 none, 1 a table, 2 the log; the other\n"
     "\tnumbers are those of FitGaussian"},
    {"fitcosines", 6, FitAll<kCosines>,
     "void FitCosines(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits cosines to all peaks of an image on screen. Output: 0 none, 1 a table, 2 the log; the other\n"
     "\tnumbers are those of FitGaussian"},
    {"fitdonuts", 6, FitAll<kDonuts>,
     "void FitDonuts(image source [, number output = 0 [, number maxChiSquare = 10 [, number peakWidth = 26 [, "
     "number minPixels = 100 [, number maxIterations = 10]]]]])\n"
     "\tFits rings around a dip to all peaks of an image on screen. Output: 0 none, 1 a table, 2 the log;\n"
     "\tthe other numbers are those of FitGaussian"},
    {"fitdoublepeaks", 10, FitDoublePeaks,
     "void FitDoublePeaks(image source [, bool table = 0 [, number maxSeparation = 10 [, number maxChiSquare = 10 "
     "[, number peakWidth = 26 [, number minPixels = 100 [, number maxIterations = 10 [, bool unresolved = 0 [, "
     "number dx = 0 [, number dy = 0]]]]]]]]])\n"
     "\tFits pairs of Gaussians to peaks closer than maxSeparation. Unresolved ones get a partner at the\n"
     "\tdistance dx, dy"},
    {"fitcircle", 6, FitOneCircle,
     "number FitCircle(image wave, number x0, number y0, number r0 [, number iterations = 100 [, number gamma = "
     "0.0001]])\n"
     "\tFits a circle to the complex values of the first row, puts middle and radius into the variables and\n"
     "\tgives the sum of squares"},
    {"fitcircles", 4, FitCircles,
     "void FitCircles(image wave [, image result [, number iterations = 100 [, number gamma = "
     "0.0001]]])\n"
     "\tFits a circle to each row of complex values: x, y, radius and sum of squares"},
    {"fittedpeaks", 6, FittedPeaks,
     "image FittedPeaks(image source, image fits [, number maxChiSquare = 2])\n"
     "\tImage of the fitted Gaussians; the fits are the table of FitGaussians, as GetFrontTable gives it"},
};

} // namespace

// The span only points at kBuiltins, which lives as long as the program, so it stays valid after
// the return.
std::span<const TScriptBuiltin> FitBuiltins()
{
    return kBuiltins;
}
