/*
 * Commands that add, edit and fit a lattice, thin out the peaks by lattice or selection, and save
 * or load peaks. Each works on what LatticeOf() and PeaksOf() find in the view at that moment, and
 * those that open a dialog look again afterwards, as objects may have gone or been replaced
 * meanwhile. LatticeCommands() ties the functions to their names and codes.
 */
#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "fileformats/peaktext.h"
#include "frame/commandtables.h"
#include "frame/objectview.h"
#include "peaks/displacements.h"
#include "peaks/latticedialogs.h"
#include "peaks/motifs.h"

#include <QWidget>

// Lattices, and the peaks that belong to them or not.

namespace {

/// Info tells of it from now on, also when the window becomes active again behind a dialog.
void Choose(TLattice *lattice, TView &view)
{
    // The cast to a reference throws std::bad_cast if the view is no TObjectView, so the lattice
    // commands need one.
    auto &holder = dynamic_cast<TObjectView &>(view);
    holder.DeselectAll();
    lattice->SetSelected(true);
    holder.currentObject = lattice;
    ShowInfoOfObject(lattice);
}

void AddLattice(TView &view)
{
    const TImage &image = *view.ShownImage();
    // In a graph the lattice starts at the centre of the widget, otherwise a little left of the
    // middle of the image: a width of 1024 gives x = 448. The product is formed in 64 bits, so
    // that wide images can't overflow it.
    const QPoint place =
        view.IsGraph() ? view.Widget()->rect().center() : QPoint(int(image.width * 7ll / 16), image.height / 2);
    auto *const lattice = new TLattice(place, &view, &image);
    view.AddDisplayObject(lattice);
    Choose(lattice, view);
    SetCurrentTool(kPointerTool);
}

void EditLattice(TView &view)
{
    if (TLattice *const lattice = LatticeOf(view))
        lattice->EditWithDialog();
    // Looked up anew and not kept from above, as a pointer from before the dialog could dangle.
    if (TLattice *const lattice = LatticeOf(view)) // it may be gone by now
        Choose(lattice, view);
}

void FitLattice(TView &view)
{
    if (!LatticeOf(view) || !PeaksOf(view))
        return;
    // The dialog works on a copy, so cancelling leaves the lattice in the view as it was.
    TLattice estimate(*LatticeOf(view));
    float tolerance = 0.1f;
    if (!AskForLattice(estimate, tolerance, view.IsGraph(), view.Widget()))
        return;
    // They may be others by now.
    TLattice *const lattice = LatticeOf(view);
    const TPeakList *const list = PeaksOf(view);
    if (!lattice || !list)
        return;

    *lattice = estimate;
    // The fit starts from the values of the dialog, which have just been assigned. An empty result
    // means that it failed; then the selection stays, so that the user can change it and try
    // again.
    const bool isFitted = lattice->SettleOnPeaks(*PeaksInSelection(*list, view.CurrentSelection()), tolerance).has_value();
    if (isFitted)
        view.DropSelection();
    Choose(lattice, view);
    // Told last, when the lattice is chosen already and Info shows it behind the message.
    if (!isFitted)
        ShowMessage(kTooFewAtLattice);
}

// --- fewer peaks

/// Asks how near to a lattice point, and runs one of the two filters.
void FilterByLattice(TView &view, const QString &heading, void (TPeakList::*filter)(const TLattice &, float))
{
    const QString prompt =
        view.IsGraph() ? "Enter toleranse in fractional distance" : " Enter Toleranse (relative lattice unit):";
    float tolerance = 0.15f;
    if (!GetNumberWithTitle(heading, prompt, tolerance, view.Widget()))
        return;
    // Written as a negation so that NaN is refused as well, since each comparison with it is
    // false. Both 0 and 1 are allowed.
    if (!(tolerance >= 0 && tolerance <= 1))
        return ShowMessage("The tolerance is a fraction of the lattice vectors, from 0 to 1");
    // Fetched only now, as the peaks or the lattice may have changed while the dialog was open.
    TPeakList *const peaks = PeaksOf(view);
    const TLattice *const lattice = LatticeOf(view);
    if (!peaks || !lattice)
        return;
    (peaks->*filter)(*lattice, tolerance);
    view.Widget()->update();
}

void KeepAtLattice(TView &view)
{
    FilterByLattice(view, view.IsGraph() ? "Keep Peaks ALONG lattice" : "Enter Max. Distance From Lattice to keep Peak ",
                    &TPeakList::KeepPeaksAtLattice);
}

void KeepAwayFromLattice(TView &view)
{
    FilterByLattice(
        view, view.IsGraph() ? "Keep Peaks NOT on lattice" : "Enter Closest Distance From Lattice to remove Peak ",
        &TPeakList::KeepPeaksNotAtLattice);
}

// The filter is a template argument and not a parameter, so that each instance is a plain function
// of a view, as the table of commands takes it. FilterByLattice() needs a heading too and has
// small wrappers instead.
template<void (TPeakList::*filter)(TSelection *)>
void FilterBySelection(TView &view)
{
    if (TPeakList *const peaks = PeaksOf(view))
        (peaks->*filter)(view.CurrentSelection());
    view.Widget()->update();
}

// --- files

template<void (TPeakList::*save)()>
void SavePeaks(TView &view)
{
    if (TPeakList *const peaks = PeaksOf(view))
        (peaks->*save)();
}

void LoadPeaks(TView &view)
{
    const TRef<TImage> table = ReadPeakList({});
    // Without a table the peaks in the view stay as they are.
    if (!table)
        return;
    // The new list is filled completely before it takes the place of the old one.
    auto peaks = std::make_unique<TPeakList>();
    peaks->AddPeaks(*table);
    ReplacePeaks(view, std::move(peaks));
}

} // namespace

TCommandTable LatticeCommands()
{
    // Static, so that the rows are built once and outlive the call.
    static const TCommand rows[] = {
        {"doAddLattice", Code("ALtc"), kOverlays, AddLattice, 0},
        {"doEditLattice", Code("ELtc"), kLattice, EditLattice, kLattice},
        {"doFitLattice", Code("FLtc"), kLattice | kPeaks | kPlain, FitLattice, kLattice | kPeaks},
        {"doKeepPeaksAtLattice", Code("RmPL"), kLattice | kPeaks | kPlain, KeepAtLattice, kLattice | kPeaks},
        {"doKeepPeaksNotAtLattice", Code("KPLa"), kLattice | kPeaks | kPlain, KeepAwayFromLattice, kLattice | kPeaks},
        {"doAnalyzePeakDisplacements", Code("adsp"), kLattice | kPeaks, AnalyzeDisplacements},
        {"doKeepPeaksInSelection", Code("RPSe"), kPeaks | kSelection | kPlain,
         FilterBySelection<&TPeakList::KeepPeaksInSelection>},
        {"doKeepPeaksNotInSelection", Code("KPSe"), kPeaks | kSelection | kPlain,
         FilterBySelection<&TPeakList::KeepPeaksNotInSelection>},
        {"doSavePeaksToTextFile", Code("sPkT"), kPeaks, SavePeaks<&TPeakList::SaveAsTextFile>, kPeaks},
        {"doSavePeaksToStructureFile", Code("sPkA"), kPeaks, SavePeaks<&TPeakList::SaveAsStructureFile>, kPeaks},
        {"doLoadPeaksFromTextFile", Code("LPks"), kPlain | kOverlays, LoadPeaks},
        {"doExtractMotif", Code("aMtf"), kNoSection | kPeaks | kPlain, AverageMotifWithDialog},
    };
    return rows;
}
