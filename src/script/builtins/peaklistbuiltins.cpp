/*
 * Carries out the script functions that read, change, save and plot the peaks and the lattice
 * drawn over an image. Peaks and lattices are reached through the image's view, so a handler first
 * checks the number and kind of its arguments, then looks for the view, and only then asks PeaksOf
 * or LatticeOf for the object. Results go back through the shared ScriptResult. Wrong arguments
 * throw a TScriptException, while several functions only log that there is no window and let the
 * script go on. The table near the end ties script names to handlers.
 */
#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "fileformats/peaktext.h"
#include "frame/window.h"
#include "script/builtins/builtin.h"
#include "script/builtins/peakarguments.h"
#include "script/evaluator.h"

#include <QDir>
#include <QFileInfo>

#include <vector>

// Peaks and lattices over images and graphs. A script has peaks as an image with x, y and
// value in each row.

namespace {

// Accepts a null view, so callers can pass the result of WindowOf unchecked: no view and a view
// without peaks both end in Missing. The dereference at the end relies on Missing not returning.
// The list comes back writable although the view is const.
TPeakList &RequirePeaks(TScriptArguments &arguments, const TView *view)
{
    TPeakList *const peaks = view ? PeaksOf(*view) : nullptr;
    if (!peaks)
        arguments.Missing(0, arguments.kNoPeaks);
    return *peaks;
}

/// The rows of the second argument.
const TImage &RequireRowsOfPeaks(TScriptArguments &arguments, const char *text)
{
    // An argument of an image type may still hold no image. That case is reported first, with the
    // name of the variable, and any other kind of argument falls through to the caller's text.
    const TImage *const rows = arguments[1].IsImage() ? arguments[1].Image() : nullptr;
    if (arguments[1].IsImage() && !rows)
        arguments.Missing(1, "The peakList Image %s has no peaks defined");
    // A complex table is refused with the same text as an argument that is not an image.
    if (!rows || rows->isComplex)
        throw TScriptException{text};
    // Two columns throw, three pass silently, and five pass with a line in the log that only the
    // first 3 of 5 count. Extra columns are no error, so the table is returned as it is.
    if (rows->width < 3)
        throw TScriptException{arguments.WithName(1, "The table %s needs three columns")};
    if (rows->width > 3) // as tables of fits, which begin with the pixels where these began
        LogForLine(QString("Only the first 3 of %1 columns count").arg(rows->width), ": x, y and value");
    return *rows;
}

// --- peak lists

void AddPeakList(TScriptArguments &arguments)
{
    // The table is checked before the window is looked up, so a bad table throws even for an image
    // that is not on screen, while a missing window alone does not stop the script.
    arguments.Expect(2, "Wrong number of arguments to AddPeakList(Image img, Image peakList)");
    RequireImage(arguments, "First argument to AddPeakList is not an image");
    const TImage &rows = RequireRowsOfPeaks(arguments, "Second argument to AddPeakList is not an image");
    TView *const view = WindowOf(arguments);
    if (!view)
        return LogNoWindow(arguments);
    // The first peaks of a view need a list to go into. ReplacePeaks takes over the new one, which
    // is why PeaksOf is asked again below instead of keeping a pointer from here. An existing list
    // is kept and extended.
    if (!PeaksOf(*view))
        ReplacePeaks(*view, std::make_unique<TPeakList>());
    PeaksOf(*view)->AddPeaks(rows);
    view->Widget()->update();
}

// Unlike AddPeakList, this drops the peaks that were there. The new list is filled before it is
// handed to the view, so if AddPeaks throws, the view still has its old peaks.
void SetPeakList(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SetPeakList(Image img, Image peakList)");
    RequireImage(arguments, "First argument to SetPeakList is not an image");
    const TImage &rows = RequireRowsOfPeaks(arguments, "Second argument to SetPeakList is not an image");
    TView *const view = WindowOf(arguments);
    if (!view)
        return LogNoWindow(arguments);
    auto peaks = std::make_unique<TPeakList>();
    peaks->AddPeaks(rows);
    ReplacePeaks(*view, std::move(peaks));
}

// An image without a view and one with an empty list both give no image through GiveNoImage. An
// image with a view but without any list goes through Missing in RequirePeaks instead.
void GetPeakList(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to GetPeakList(Image)");
    RequireImage(arguments, "First argument to GetPeakList is not an image");
    const TPeakList *const peaks = arguments.View(0) ? &RequirePeaks(arguments, WindowOf(arguments)) : nullptr;
    if (!peaks || peaks->Count() == 0)
        return GiveNoImage(arguments, arguments.kNoPeaks);
    ScriptResult = peaks->ToImage();
}

// Tests only whether a list exists, not whether it holds peaks: for an empty list this gives true,
// although GetPeakList gives no image for it.
void HasPeakList(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to HasPeakList(Image)");
    RequireImage(arguments, "First argument to HasPeakList is not an image");
    const TView *const view = WindowOf(arguments);
    ScriptResult = view && PeaksOf(*view);
}

// Gathers the peaks of all lists in the view into a new one, removes the old lists and then
// installs the new one. The order matters, because the peaks are read from the lists that are
// about to go.
void MergePeakLists(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to MergePeakLists(Image)");
    RequireImage(arguments, "First argument to MergePeakLists is not an image");
    TView *const view = WindowOf(arguments);
    if (!view)
        return LogNoWindow(arguments);
    if (!view->DisplayObjects())
        return;
    auto merged = std::make_unique<TPeakList>();
    // The display objects are of mixed kinds, and the cast picks out the peak lists. Peaks that
    // occur in two lists are not compared here: lists of 3 and 4 peaks lead to 7 calls of AddPeak,
    // even if they share a point.
    for (const TObject *const object : *view->DisplayObjects())
        if (const auto *const list = dynamic_cast<const TPeakList *>(object))
            for (const auto &peak : list->Peaks())
                merged->AddPeak(*peak);
    // Leaves before anything is removed, so a view whose lists are all empty keeps them.
    if (merged->Count() == 0)
        return;
    // PeaksOf gives one list at a time, so it is asked until none is left. The loop ends only
    // because RemoveDisplayObject takes the list out of what PeaksOf finds. It must stay outside
    // the loop above, which walks over the same collection.
    while (TPeakList *const list = PeaksOf(*view))
        view->RemoveDisplayObject(list);
    ReplacePeaks(*view, std::move(merged));
}

// Thins the list in place, with a distance of 3 when the script gives none. An image without a
// view is only logged, but one on screen without a peak list throws.
void RemoveClosePeaks(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to RemoveClosePeaks(Image[, number closestDistance=3)]");
    RequireImage(arguments, "First argument to RemoveClosePeaks is not an image");
    const float distance = arguments.Number(1, 3);
    if (!arguments.View(0))
        return LogNoWindow(arguments);
    const TView *const view = WindowOf(arguments);
    TPeakList *const peaks = view ? PeaksOf(*view) : nullptr;
    if (!peaks)
        throw TScriptException{"The image does not have a peak list"};
    peaks->RemoveClosePeaks(distance);
}

// --- files

void ReadPeaks(TScriptArguments &arguments)
{
    // Without an argument the path stays empty and is passed on as such. The same emptiness later
    // chooses between the two error texts when no image came back.
    arguments.Expect(0, 1, "Wrong number of arguments to ReadPeakList");
    const QString path =
        arguments.Count() == 1 ? ExistingFile(arguments, "ReadPeakList must be called with a string") : QString();
    // The lambda holds the path by reference and sets ScriptResult, which is tested on the next
    // line, so RunOperation has to finish the work before it returns.
    RunOperation([&path] { ScriptResult = ReadPeakList(path); });
    if (!ScriptResult.Image())
        throw TScriptException{path.isEmpty() ? "No image chosen" : "There are no peaks in the file " + path};
}

/// Scripts count the types from 1.
int FileTypeOf(TScriptArguments &arguments, int i)
{
    // Turns the script's number into an index from 0: a missing argument counts as 1 and gives 0,
    // 3 gives 2, and 0 or 4 throws. Callers can therefore use the result as an index into three
    // entries.
    const int type = arguments.Int(i, 1);
    if (type < 1 || type > 3)
        throw TScriptException{QString("Peaks are saved as type 1, 2 or 3, not as %1").arg(type)};
    return type - 1;
}

// Peaks and type are checked before the file name, so a wrong type throws even when the name is
// unusable.
void SavePeaks(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to SavePeaks(Image, string filename [, number type = text(1)])");
    RequireImage(arguments, "First argument to SavePeaks is not an image");
    if (!arguments.View(0))
        return LogForLine("No peaks were saved", ": the image has no window");
    TPeakList &peaks = RequirePeaks(arguments, WindowOf(arguments));
    const int type = FileTypeOf(arguments, 2);
    // A name that is empty or not a string ends the call without a file and without an error.
    if (arguments[1].type != kStringType || arguments[1].Text().isEmpty())
        return;
    const QString path = ScriptFilePath(arguments[1].Text());
    // The folder is checked before SaveToFile gets the path.
    CheckFolderOf(path);
    peaks.SaveToFile(path, type);
}

// Does the same as SavePeaks, except that the type is the second argument and the path comes from
// a dialog. When the dialog returns false, nothing is written.
void SavePeaksWithDialog(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SavePeaksWithDialog(Image [, number type = text(1)])");
    RequireImage(arguments, "First argument to SavePeaksWithDialog is not an image");
    if (!arguments.View(0))
        return LogForLine("No peaks were saved", ": the image has no window");
    TPeakList &peaks = RequirePeaks(arguments, WindowOf(arguments));
    const int type = FileTypeOf(arguments, 1);
    // In the order of the types that FileTypeOf returns: a script's type 2 becomes index 1 and
    // suggests Peaks.at. A further type needs an entry here as well as a wider range there.
    static constexpr const char *kNames[] = {"Peaks.txt", "Peaks.at", "Peaks.smp"};
    QString path;
    if (GetSaveFileName("Save Peaks as", ScriptFilePath(kNames[type]), path, Code("TEXT")))
        peaks.SaveToFile(path, type);
}

// --- complex values at peaks

/// The peaks over a complex image, which a box asks for otherwise.
TPeakList &PeaksOfWave(TScriptArguments &arguments, const char *noVariable, const char *notComplex)
{
    // An image argument has to be backed by a variable, that is, have a referent. Arguments that
    // are not images pass this test and are dealt with by ImageOrThrow.
    if (arguments[0].IsImage() && !arguments[0].referent)
        throw TScriptException{arguments.WithName(0, noVariable)};
    const TImage &wave = ImageOrThrow(arguments, 0, notComplex);
    if (!wave.isComplex)
        throw TScriptException{arguments.WithName(0, "The Image %s is not complex")};
    // The list is looked up through the widget of the image itself. An image without a widget gets
    // the same text as one whose widget has no peaks.
    TPeakList *const peaks = wave.widget ? PeaksOf(*wave.widget) : nullptr;
    if (!peaks)
        throw TScriptException{arguments.WithName(0, "The Image %s does not contain a peak list")};
    return *peaks;
}

// Shares PrintPeakValues with PrintPeakRealAndImaginary. The -1 sets this call apart, as the other
// function never passes a negative number.
void PrintPeakAmplitudeAndPhase(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to PrintPeakAmplitudeAndPhase(Image)");
    PeaksOfWave(arguments, "Argument %s to PrintPeakAmplitudeAndPhase is not an image variable",
                "Argument %s to PrintPeakAmplitudeAndPhase is not  a complex image")
        .PrintPeakValues(-1);
}

void PrintPeakRealAndImaginary(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to PrintPeakRealAndImaginary(Image [ , number n])");
    // The radius is raised to at least 0, so that -5 acts as 0 and 4 stays 4. Without this a
    // script could pass the -1 that PrintPeakAmplitudeAndPhase uses.
    PeaksOfWave(arguments, "Argument %s to PrintPeakRealAndImaginary is not an image variable",
                "Argument %s to PrintPeakRealAndImaginary is not  a complex image")
        .PrintPeakValues(std::max(arguments.Int(1, 0), 0));
}

// Reads the complex pixel under each peak and shows the values as a new image with the display
// type kArgand. The source image and its peaks stay as they are.
void PlotComplexPeaks(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to PlotComplexPeaks(Image)");
    RequireImage(arguments, "First argument to PlotComplexPeaks(Image) is not an image");
    const TImage *const wave = arguments.InPlace(0).Image();
    if (wave && !wave->isComplex)
        throw TScriptException{"First argument to PlotComplexPeaks(Image) is not a Complex image"};
    // Having no image, no widget or a widget of another kind ends the call quietly. A real image
    // has already been refused by then, whether on screen or not.
    if (!wave || !wave->widget || wave->widget->Kind() != Code("iwnd"))
        return;
    const TPeakList *const peaks = PeaksOf(*wave->widget);
    if (!peaks)
        throw TScriptException{"The image does not have a peak list associated with it"};
    // Holds two floats for each peak, the real part and then the imaginary part, which is the
    // layout the complex array below is built from.
    std::vector<float> values; // of the peaks that lie on the image
    for (const auto &peak : peaks->Peaks()) {
        // Peaks lie between pixels, so they are rounded before the test. On an image 100 wide, x =
        // -0.4 becomes 0 and counts, while x = 99.6 becomes 100 and is left out. The test must
        // come before ValueAt and ImagAt.
        const int x = RoundToInt(peak->x), y = RoundToInt(peak->y);
        if (x >= 0 && x < wave->width && y >= 0 && y < wave->height)
            values.insert(values.end(), {wave->ValueAt(x, y), wave->ImagAt(x, y)});
    }
    // Stops here because the plot would otherwise have a width of 0.
    if (values.empty())
        throw TScriptException{"No peak lies on the image"};
    // Two floats make one pixel: 3 peaks on the image give 6 floats and a plot 3 wide.
    const auto plot = TRef<TImage>::Adopt(new TImage(TArray(int(values.size() / 2), TArray::kComplex, values.data()), 90));
    plot->SetDisplayType(kArgand);
    plot->Show();
}

// --- lattices

void GetLattice(TScriptArguments &arguments)
{
    // As in GetPeakList, an image without a view gives no image, whereas a view without a lattice
    // goes through Missing.
    arguments.Expect(1, "Wrong number of arguments to GetLattice(Image)");
    RequireImage(arguments, "First argument to GetLattice is not an image");
    if (!arguments.View(0))
        return GiveNoImage(arguments, arguments.kNoLattice);
    const TView *const view = WindowOf(arguments);
    const TLattice *const lattice = view ? LatticeOf(*view) : nullptr;
    if (!lattice)
        arguments.Missing(0, arguments.kNoLattice);
    // The order of these points is the order of the rows that scripts read. An origin of (10, 20)
    // with U = (5, 0) and V = (0, 4) gives the rows 10 20, 5 0 and 0 4.
    const DPoint rows[] = {lattice->origin, lattice->U, lattice->V};
    auto result = TRef<TImage>::Adopt(new TImage(2, 3));
    for (int i = 0; i < 3; ++i) {
        result->SetPixel(0, i, float(rows[i].x));
        result->SetPixel(1, i, float(rows[i].y));
    }
    result->SetName("Lattice");
    ScriptResult = std::move(result);
}

void HasLattice(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to HasLattice(Image)");
    RequireImage(arguments, "First argument to HasLattice is not an image");
    const TView *const view = WindowOf(arguments);
    ScriptResult = view && LatticeOf(*view);
}

// Moves the lattice itself onto the peaks and returns the deviation. It needs a lattice and a peak
// list in the same view, and throws a separate text for each that is missing.
void FitLattice(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to FitLattice(Image, [number maxDeviation = 0.1])");
    RequireImage(arguments, "First argument to FitLattice is not an image");
    const float tolerance = arguments.Number(1, 0.1f);
    // Set first, so that the quiet returns below leave the script with 0 and not with an earlier
    // result.
    ScriptResult = 0;
    if (!arguments.InPlace(0).Image())
        return;
    if (!arguments.View(0))
        arguments.WrongType(0, "The Image %s has no window associated with it");
    TView *const view = WindowOf(arguments);
    if (!view)
        return;
    TLattice *const lattice = LatticeOf(*view);
    if (!lattice)
        throw TScriptException{"The image does not have a lattice associated with it"};
    const TPeakList *const peaks = PeaksOf(*view);
    if (!peaks)
        throw TScriptException{"The image does not have a peak list associated with it"};
    // A selection limits the fit to the peaks in it. For a graph none is used, and a null
    // selection is passed on.
    TSelection *const selection = view->IsGraph() ? nullptr : view->CurrentSelection();
    const std::optional<float> deviation = lattice->SettleOnPeaks(*PeaksInSelection(*peaks, selection), tolerance);
    // Redraws before the result is tested, so the view is also refreshed when the fit fails and
    // the exception leaves the function.
    view->Widget()->update();
    if (!deviation)
        throw TScriptException{kTooFewAtLattice};
    ScriptResult = *deviation;
}

// Script names are in lower case here and in mixed case in the help, whose first line is the
// signature and whose indented lines explain it. A handler's name may differ from the script's:
// readpeaklist runs ReadPeaks.
const TScriptBuiltin kBuiltins[] = {
    {"addpeaklist", 2, AddPeakList,
     "void AddPeakList(image source, image peaks)\n\tAdds peaks to those of an image"},
    {"setpeaklist", 2, SetPeakList,
     "void SetPeakList(image source, image peaks)\n\tReplaces the peaks of an image"},
    {"getpeaklist", 1, GetPeakList,
     "image GetPeakList(image source)\n\tThe peaks of an image: x, y and value in each row"},
    {"haspeaklist", 1, HasPeakList,
     "number HasPeakList(image source)\n\t1 when peaks are shown over an image"},
    {"mergepeaklists", 1, MergePeakLists,
     "void MergePeakLists(image source)\n\tMakes one list of all peaks of an image"},
    {"removeclosepeaks", 2, RemoveClosePeaks,
     "void RemoveClosePeaks(image source [, number distance = 3])\n"
     "\tRemoves peaks that lie within so many pixels of another one, of which one stays"},
    {"readpeaklist", 2, ReadPeaks,
     "image ReadPeakList([string fileName])\n"
     "\tReads peaks from a text file: x, y and value in each line, perhaps below a line of titles, or a saved\n"
     "\ttable of fits"},
    {"savepeaks", 3, SavePeaks,
     "void SavePeaks(image source, string fileName [, number type = 1])\n"
     "\tWrites the peaks of an image on screen to a file: 1 text, 2 structure of atoms, 3 numbers of 32\n"
     "\tbits: all x, all y, all values"},
    {"savepeakswithdialog", 2, SavePeaksWithDialog,
     "void SavePeaksWithDialog(image source, number type)\n"
     "\tWrites the peaks of an image to a file that the user chooses. The types are those of SavePeaks"},
    {"printpeakamplitudeandphase", 1, PrintPeakAmplitudeAndPhase,
     "void PrintPeakAmplitudeAndPhase(image wave)\n\tWrites amplitude and phase at all peaks to the log"},
    {"printpeakrealandimaginary", 2, PrintPeakRealAndImaginary,
     "void PrintPeakRealAndImaginary(image wave [, number radius = 0])\n"
     "\tWrites the complex values at all peaks to the log"},
    {"plotcomplexpeaks", 3, PlotComplexPeaks,
     "void PlotComplexPeaks(image wave)\n\tPlots the complex values at all peaks"},
    {"getlattice", 1, GetLattice,
     "image GetLattice(image source)\n"
     "\tThe lattice over an image: x and y of its origin and of both vectors, each in a row"},
    {"haslattice", 1, HasLattice,
     "number HasLattice(image source)\n\t1 when a lattice is shown over an image"},
    {"fitlattice", 2, FitLattice,
     "number FitLattice(image source [, number maxDeviation = 0.1])\n"
     "\tFits the lattice, which the user draws over the image, to the peaks near its points, and gives the\n"
     "\tdeviation. The greatest distance is a part of its vectors"},
};

} // namespace

// The span refers to the static table without copying it, so it stays valid as long as the program
// runs.
std::span<const TScriptBuiltin> PeakListBuiltins()
{
    return kBuiltins;
}
