/*
 * Builds the context menus of peak lists and peak arrays from two constant tables, runs the chosen
 * row and, for lists, may announce the change. ContextMenu asks Offers what the view allows, as a
 * set of the same flags that the rows carry; Choose compares the two, shows the menu and hands
 * back the row. Flags mix conditions, places in the menu and effects, so a new one has to be dealt
 * with in Offers as well as in the tables.
 */
#include "core/clipboard.h"
#include "core/lists.h"
#include "displayobjects/objectmenu.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "peaks/markerfits.h"
#include "peaks/peakhistograms.h"
#include "peaks/table.h"

#include <QContextMenuEvent>
#include <QMenu>

namespace {

/// What an entry needs, and how it is shown.
enum TEntryFlags {
    // Offered by TPeakList::ContextMenu, not by Offers. Flags are combined and compared bit by
    // bit, so each must be a power of two of its own.
    kNeedsMaxima = 1,
    kNeedsSelection = 2,
    kNeedsLattice = 4,
    kComplexOnly = 8,   ///< left out for real images and graphs
    kTellsOthers = 16,  ///< sends 'EPks' afterwards
    kSaves = 32,        ///< in the submenu "Save Peaks as"
    kShowsSnap = 64,    ///< ticked while added peaks snap
    kNeedsPicture = 128, ///< not for peaks of curves
};

/// A row of a context menu: a separator without a text, disabled without an operation.
template<typename TPeaks>
struct TEntry {
    const char *text = nullptr;
    // A plain function pointer, so the lambdas in the tables can't capture; what they work on
    // comes in as peaks.
    void (*operation)(TPeaks &peaks) = nullptr;
    int flags = 0;
};

constexpr int kFit = kNeedsMaxima | kTellsOthers;
constexpr int kBySelection = kNeedsSelection | kTellsOthers;
constexpr int kByLattice = kNeedsLattice | kTellsOthers;

// As template arguments, the choices make each combination a function of its own, whose address
// fits TEntry::operation.
template<TEllipses ellipses, TFitTable table>
void FitEllipses(TPeakList &peaks)
{
    FitToEllipticalGaussians(peaks, ellipses, table);
}

// Rows appear in this order, and {} makes a separator. A row without flags is enabled whatever the
// view shows.
const TEntry<TPeakList> kListEntries[] = {
    {"Raw peaks (Pixel position)", [](TPeakList &peaks) { peaks.SnapToPixelMaxima(); }},
    {"Parabolic fit to nearest neighbors", [](TPeakList &peaks) { FitParabolas(peaks); }, kFit},
    {"Fit to Gaussians", [](TPeakList &peaks) { FitToGaussians(peaks, TFitTable::kNone); }, kFit},
    {"Fit to Gaussians / shows fitting table", [](TPeakList &peaks) { FitToGaussians(peaks, TFitTable::kShown); }, kFit},
    {"Fit to Elliptical Gaussians", FitEllipses<TEllipses::kOfShownPart, TFitTable::kNone>,
     kFit | kNeedsPicture},
    {"Fit to Elliptical Gaussians / Table", FitEllipses<TEllipses::kOfShownPart, TFitTable::kShown>,
     kFit | kNeedsPicture},
    {"Fit to Complex Elliptical Gaussians", FitEllipses<TEllipses::kOfBothParts, TFitTable::kNone>,
     kNeedsMaxima | kComplexOnly},
    {"Fit to Complex Elliptical Gaussians / Table", FitEllipses<TEllipses::kOfBothParts, TFitTable::kShown>,
     kNeedsMaxima | kComplexOnly},
    {},
    {"Remove Peaks Outside Selection", [](TPeakList &peaks) { peaks.RemoveOutsideSelectionCommand(); }, kBySelection},
    {"Remove Peaks Inside Selection", [](TPeakList &peaks) { peaks.RemoveInsideSelectionCommand(); }, kBySelection},
    {},
    {"Remove Peaks NOT at Lattice Points...", [](TPeakList &peaks) { peaks.KeepAtLatticeCommand(); }, kByLattice},
    {"Remove Peaks AT Lattice Points...", [](TPeakList &peaks) { peaks.KeepNotAtLatticeCommand(); }, kByLattice},
    {},
    {"Delete Peaks", [](TPeakList &peaks) { peaks.DeleteAllCommand(); }, kTellsOthers},
    {},
    {"Create Histogram of Peaks...", [](TPeakList &peaks) { ShowHistogram(peaks); }},
    {},
    {"Show Peaks in Table", [](TPeakList &peaks) { ShowPeaksInTable(peaks); }},
    {"Tab Delimited Text File...", [](TPeakList &peaks) { peaks.SaveAsTextFile(); }, kSaves},
    {"Morvik Structure File...", [](TPeakList &peaks) { peaks.SaveAsStructureFile(); }, kSaves},
    {},
    {"Snap Added Peaks to nearest 'maxima'", [](TPeakList &peaks) { peaks.snap = !peaks.snap; }, kShowsSnap},
    {},
    {"Copy", [](TPeakList &peaks) { SetClipboardObject(peaks.Clone()); }},
};

// kNeedsMaxima would keep a row disabled here, as nothing offers it for arrays, and kTellsOthers
// would have no effect, as their ContextMenu sends no message.
const TEntry<TPeakArray> kArrayEntries[] = {
    {"Raw peaks (Pixel position)", [](TPeakArray &peaks) { peaks.SnapToPixelMaxima(); }},
    {"Parabolic fit to nearest neighbors", [](TPeakArray &peaks) { FitParabolas(peaks); }},
    {"Fit to Gaussians", [](TPeakArray &peaks) { FitToGaussians(peaks, TFitTable::kNone); }},
    {"Fit to Gaussians / shows fitting table", [](TPeakArray &peaks) { FitToGaussians(peaks, TFitTable::kShown); }},
    {},
    {"Remove Peaks Outside Selection", [](TPeakArray &peaks) { peaks.RemoveBySelectionCommand(true); }, kNeedsSelection},
    {"Remove Peaks Inside Selection", [](TPeakArray &peaks) { peaks.RemoveBySelectionCommand(false); }, kNeedsSelection},
    {},
    {"Remove Peaks NOT at Lattice Points...", [](TPeakArray &peaks) { peaks.KeepAtLatticeCommand(true); }, kNeedsLattice},
    {"Remove Peaks AT Lattice Points...", [](TPeakArray &peaks) { peaks.KeepAtLatticeCommand(false); }, kNeedsLattice},
    {},
    {"Show Peaks in Table", [](TPeakArray &peaks) { ShowPeaksInTable(peaks); }},
    {"Tab Delimited Text File...", [](TPeakArray &peaks) { peaks.SaveAsTextFile(); }, kSaves},
    {"Morvik Structure File...", [](TPeakArray &peaks) { peaks.SaveAsStructureFile(); }, kSaves},
};

/// What the view of some peaks offers, as a set of flags.
int Offers(const TObject &peaks)
{
    const TView *view = peaks.widget;
    const TDisplayObjectList *objects = view ? view->DisplayObjects() : nullptr;
    const TImage *image = view ? view->ShownImage() : nullptr;
    // These three aren't conditions. They are offered regardless, since Choose would otherwise
    // disable the rows that carry them.
    int offers = kTellsOthers | kSaves | kShowsSnap;
    // Without a view, nothing is held back for want of a selection, lattice or picture; only
    // kComplexOnly needs an image to look at.
    if (!view || view->CurrentSelection())
        offers |= kNeedsSelection;
    if (!view || (objects && objects->ContainsType(Code("latt"))))
        offers |= kNeedsLattice;
    if (!view || !view->IsGraph())
        offers |= kNeedsPicture | (image && image->isComplex ? kComplexOnly : 0);
    return offers;
}

/// The entry that the user chose, or none.
template<typename TPeaks, int count>
const TEntry<TPeaks> *Choose(const TEntry<TPeaks> (&entries)[count], QContextMenuEvent *event, const TPeaks &peaks,
                             int offers, bool snaps = false)
{
    QMenu menu;
    QMenu *saveMenu = nullptr;
    QHash<QAction *, const TEntry<TPeaks> *> rows;
    for (const TEntry<TPeaks> &entry : entries) {
        if (!entry.text) {
            menu.addSeparator();
            continue;
        }
        if ((entry.flags & kComplexOnly) && !(offers & kComplexOnly))
            continue;
        // Made at the first row that saves, so the submenu stands in that row's place.
        if ((entry.flags & kSaves) && !saveMenu)
            saveMenu = menu.addMenu(QObject::tr("Save Peaks as"));
        QAction *const action = (entry.flags & kSaves ? saveMenu : &menu)->addAction(QObject::tr(entry.text));
        // The elliptical fits have kFit | kNeedsPicture, 1 + 16 + 128 = 145. On a graph 128 isn't
        // offered, so it remains after the mask and disables the entry.
        action->setEnabled(entry.operation && (entry.flags & ~offers) == 0);
        // Has to precede setChecked. An action that isn't checkable shows no tick, so snaps can be
        // passed to each of them.
        action->setCheckable(entry.flags & kShowsSnap);
        action->setChecked(snaps);
        rows[action] = &entry;
    }
    // An action that isn't in rows, such as null, gives a null entry. The entries live in the
    // static tables and so outlast the menu.
    return rows.value(ChooseFromMenu(menu, event->globalPos(), &peaks));
}

} // namespace

bool TPeakList::ContextMenu(QContextMenuEvent *event)
{
    // For a list of minima the bit stays out, which disables the rows that fit maxima.
    const int offers = Offers(*this) | (minima ? 0 : kNeedsMaxima);
    if (const auto *entry = Choose(kListEntries, event, *this, offers, snap)) {
        entry->operation(*this);
        // The operation returns nothing, so the message goes out even if no peak was changed.
        if (entry->flags & kTellsOthers)
            Broadcast(Code("EPks"));
    }
    return true;
}

bool TPeakArray::ContextMenu(QContextMenuEvent *event)
{
    if (const auto *entry = Choose(kArrayEntries, event, *this, Offers(*this)))
        entry->operation(*this);
    return true;
}
