/*
 * Finds rows of the command tables by name or code, works out which facts hold for a view, and
 * runs the action of a row on it. For menus, IsOffered compares the bits from FactsOf with the
 * needs of a row; RunCommand asks for less and starts the action through RunForUser. Rows that
 * make a new image hold a TImageCommand, whose call operator looks at the document behind the
 * shown image and passes the work to the runner for an image, a stack in memory, a stack on disk
 * or a volume. The runners that open a window work on a copy and drop it when the operation fails.
 */
#include "frame/commands.h"

#include "core/lists.h"
#include "core/openers.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "displayobjects/selection.h"
#include "documents/curves.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "frame/commandtables.h"
#include "frame/window.h"
#include "volumes/processmodedialog.h"
#include "volumes/stackmaps.h"

#include <algorithm>
#include <new>

// --- rows

namespace {

// The tables are searched in the order of CommandTables and the first row that fits wins, so of
// two rows with the same name the later one is never found. The pointer leads into the table
// itself and is good only as long as its rows are.
template<typename TCondition>
const TCommand *FindRow(const TCondition &fits)
{
    for (const TCommandTable &table : CommandTables()) {
        const auto found = std::find_if(table.begin(), table.end(), fits);
        if (found != table.end())
            return &*found;
    }
    return nullptr;
}

unsigned FactsOfWindows()
{
    static constexpr struct {
        TDisplayType type;
        TNeed fact;
    } kWindows[] = {{kTable, kTableWindows},
                    {kLines, kLineWindows},
                    {kArgand, kArgandWindows},
                    {kSurface, kSurfaceWindows}};
    // Nothing is remembered between calls: a bit is set when WindowOpenerFor has something for
    // that display type at this moment.
    unsigned facts = 0;
    for (const auto &[type, fact] : kWindows)
        facts |= WindowOpenerFor(type) ? unsigned(fact) : 0;
    return facts;
}

} // namespace

const TCommand *FindCommand(const QByteArray &name)
{
    return FindRow([&name](const TCommand &row) { return name == row.name; });
}

const TCommand *FindCommand(TCode code)
{
    // Code 0 marks a row without a code. The test for zero keeps a search for 0 from returning the
    // first such row.
    return FindRow([code](const TCommand &row) { return code && row.code == code; });
}

std::vector<TCode> CodesOfCommands()
{
    std::vector<TCode> codes;
    for (const TCommandTable &table : CommandTables())
        for (const TCommand &row : table)
            if (row.code)
                codes.push_back(row.code);
    return codes;
}

// Some facts come in pairs of which exactly one is set: kComplex or kRealValues, kReal or
// kTransform, kSection or kNoSection. A row can so ask for either side, or for neither when it
// doesn't care.
unsigned FactsOf(const TView &view)
{
    TImage *const image = view.ShownImage();
    if (!image)
        return 0;
    unsigned facts = FactsOfWindows();
    // Only sets bits. A condition that fails leaves its fact out and never clears one that was set
    // before.
    const auto add = [&facts](unsigned fact, bool holds) { facts |= holds ? fact : 0; };
    // A graph of points counts as real-valued even if its image is complex. The facts below use
    // this value and not the flag of the image, so kOnePart stays unset for such a graph too.
    const bool isComplex = image->isComplex && !(view.IsGraph() && CurveKind(*image) == TCurveKind::kPoints);
    add(isComplex ? kComplex : kRealValues, true);
    const bool isArgandPlot = view.IsGraph() && CurveKind(*image) == TCurveKind::kArgandPlot;
    add(kOnePart, isComplex && !isArgandPlot);
    add(kAlongX, view.IsGraph() && !isArgandPlot);
    add(image->InRealSpace() ? kReal : kTransform, true);
    const TCode type = image->GetType();
    add(kPlain, type == Code("imag"));
    add(kStack, type == Code("stkI"));
    add(type == Code("sect") ? kSection : kNoSection, true);
    add(kComplexOrSection, isComplex || type == Code("sect"));
    // Relies on the order of the unit codes: those up to kNanometre count as real units.
    add(kRealUnits, image->unitCode <= kNanometre);
    add(kUnlinked, view.CanBeLinked());

    add(kWindow, dynamic_cast<const TWindow *>(&view));
    add(kOverlays, view.Kind() != Code("iTbl") && view.Kind() != Code("srfc"));
    const TSelection *const selection = view.CurrentSelection();
    add(kSelection, selection);
    // Without a selection the image itself decides kSquare: one of 512 by 512 sets it, while a
    // selection of 100 by 80 in it doesn't. The rectangle isn't clipped to the image here, as it
    // is in SelectedRect.
    const IRect region = selection ? selection->imageRect.ToIRect() : IRect(0, 0, image->width, image->height);
    add(kSquare, region.Width() == region.Height());
    if (const TDisplayObjectList *const objects = view.DisplayObjects()) {
        add(kLattice, objects->ContainsType(Code("latt")));
        add(kPeaks, objects->ContainsType(Code("pkLs")));
        add(kMask, objects->ContainsType(Code("mask")));
        add(kChosenMask, objects->FindSelected(Code("mask")));
        add(kChosenRuler, objects->FindSelected(Code("rulr")));
    }
    return facts;
}

bool IsOffered(const TCommand &command, const TView *view, unsigned facts)
{
    if (command.action.alone)
        return true;
    if (!command.action.onView || !view || !view->ShownImage())
        return false;
    const unsigned needs = view->IsGraph() ? command.curveNeeds : command.needs;
    // Every needed bit must be there: needs of 0b101 pass with facts 0b111 but not with 0b110,
    // where only 0b100 is left. FactsOf never sets kNotForCurves, so a row with that bit is never
    // offered for a graph.
    return (facts & needs) == needs;
}

// The handler takes std::bad_alloc alone; any other exception goes on to the caller. When it runs,
// the local objects of the action are already destroyed, so their memory is free again for the
// message.
void RunForUser(const std::function<void()> &action)
try {
    action();
} catch (const std::bad_alloc &) {
    ShowMessage("Out of Memory");
}

// True means that the action was started, not that it succeeded: RunForUser keeps a lack of memory
// to itself, and a TImageCommand may stop early without a result.
bool RunCommand(const TCommand &command, TView *view)
{
    if (command.action.alone) {
        RunForUser(command.action.alone);
        return true;
    }
    if (!command.action.onView || !view || !view->ShownImage()
        || (view->IsGraph() && command.curveNeeds == kNotForCurves))
        return false;
    RunForUser([&] { command.action.onView(*view); });
    return true;
}

bool RunCommand(const QByteArray &name, TView *view)
{
    const TCommand *const command = FindCommand(name);
    return command && RunCommand(*command, view);
}

// --- the copies that a command works on

std::optional<IRect> SelectedRect(const TView &view)
{
    const TSelection *const selection = view.CurrentSelection();
    if (!selection)
        return {};
    // A view with a selection must also show an image, since the pointer is followed without a
    // test.
    const TImage &image = *view.ShownImage();
    // Of a selection on a graph only the left and right sides count; they are turned into samples
    // of the active curve.
    if (view.IsGraph())
        return SamplesWithin(image, view.ActiveCurve(), selection->imageRect.left, selection->imageRect.right);
    const IRect rect = selection->imageRect.ToIRect();
    // In an image 512 wide, a selection from -10 to 600 becomes 0 to 512. One that lies wholly to
    // the right, from 520 to 600, becomes 520 to 512: sides can end up in reverse order, so
    // callers must test for an empty rectangle before they copy.
    return IRect(std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, image.width),
                 std::min(rect.bottom, image.height));
}

namespace {

/// False where nothing is selected, which curves can have anywhere along their axis.
bool HoldsAnything(const TView &view, const IRect &rect)
{
    // Each side is tested by itself, because clipping can make both negative and their product
    // would then be positive.
    if (rect.Width() > 0 && rect.Height() > 0)
        return true;
    if (view.IsGraph())
        ShowMessage("The chosen curve has no samples in the selection");
    return false;
}

} // namespace

TRef<TImage> CopySelected(const TView &view, bool blankOutside)
{
    const TImage &image = *view.ShownImage();
    const std::optional<IRect> rect = SelectedRect(view);
    // A part of a curve's transform would stand at other frequencies.
    if (!rect || (view.IsGraph() && !image.InRealSpace()))
        return TRef<TImage>::Adopt(new TImage(image));
    if (!HoldsAnything(view, *rect))
        return {};
    // Not null here: SelectedRect gives a value only when there is a selection.
    TSelection *const selection = view.CurrentSelection();
    // The curves are cut by the sides of the selection itself. The rectangle in samples served
    // only to find out whether the active curve has anything there.
    if (view.IsGraph())
        return CutCurves(image, view.ActiveCurve(), selection->imageRect.left, selection->imageRect.right);
    const auto part = TRef<TImage>::Adopt(new TImage(image, *rect));
    if (blankOutside && (selection->GetType() == Code("osel") || selection->GetType() == Code("psel")))
        part->ClearOutsideSelection(selection);
    return part;
}

namespace {

/// An option of the runner's own: the operation knows curves already.
constexpr unsigned kOnCurves = 1u << 31;

/// An operation that tells what went wrong has failed, and what it leaves isn't shown.
template<typename TDocumentKind>
bool Succeeds(const std::function<void(TDocumentKind &)> &operation, TDocumentKind &document)
{
    // Must stand before the call, to be there when the operation reports. A single message counts
    // as failure, even if the operation went on to the end.
    const TMessageCollector messages;
    operation(document);
    return messages.IsEmpty();
}

/// The part that was cut out of a transform is a picture of it. For an operation it is a
/// transform again, with the zero frequency in its middle.
std::function<void(TImage &)> OperationOn(const TImage &source, const TImageCommand &command)
{
    if (source.InRealSpace())
        return command.onImage;
    // Keeps its own copy of the operation and no reference to the source or the command, so it
    // doesn't depend on how long these live.
    return [operation = command.onImage](TImage &image) {
        image.SetRealSpace(false);
        operation(image);
    };
}

void RunOnImage(const TView &view, const TImageCommand &command, const QString &title)
{
    const TImage &source = *view.ShownImage();
    const bool whole = command.options & kWholeImage;
    const TRef<TImage> result = whole ? TRef<TImage>::Adopt(new TImage(source))
                                      : CopySelected(view, command.options & kBlankOutside);
    if (!result)
        return;
    if (!Succeeds(OperationOn(source, command), *result))
        return;
    result->SetName(title);
    result->Show();
}

void RunOnStackInMemory(const TView &view, TImageStack &source, const TImageCommand &command,
                        const QString &title)
{
    const std::optional<IRect> rect = command.options & kWholeImage ? std::nullopt : SelectedRect(view);
    if (rect && !HoldsAnything(view, *rect))
        return;
    // A null pointer in place of the rectangle stands for no cut at all.
    const auto result = TRef<TImageStack>::Adopt(new TImageStack(source, rect ? &*rect : nullptr));
    // The shown image decides for the whole stack whether its images are turned back into
    // transforms before the operation.
    if (!RunOnStack(*result, command.label, OperationOn(*view.ShownImage(), command), true))
        return;
    result->SetName(title);
    result->Show();
}

/// Into a new file. A selection counts for the shown image alone.
void RunOnStackOnDisk(const TView &view, TImageStack &source, const TImageCommand &command)
{
    RunOnStack(source, command.label, OperationOn(*view.ShownImage(), command));
}

void RunOnVolume(const TView &view, const TImage3D &source, const TImageCommand &command, const QString &title)
{
    const std::optional<IRect> rect = command.options & kPartOfVolume ? SelectedRect(view) : std::nullopt;
    // Clipping may have left no width or height; then no volume is made and no window opens.
    if (rect && rect->ToRect().isEmpty())
        return;
    const auto result = TRef<TImage3D>::Adopt(rect ? new TImage3D(source, *rect) : new TImage3D(source));
    if (!Succeeds(command.onVolume, *result))
        return;
    result->SetTitle(title);
    result->Show();
}

} // namespace

// The cases are tried in the order graph, volume, stack, and each returns once it has passed the
// work on. RunOnImage gets what is left: single images, sections with kSectionAsImage, and the
// shown image of a stack on disk.
void TImageCommand::operator()(TView &view) const
{
    // Wraps the operation in RunOnCurves and calls the operator again on a changed copy of the
    // command. The bit kOnCurves keeps that second call out of this branch; without it the calls
    // would never end.
    if (view.IsGraph() && !(options & kOnCurves)) {
        const bool eachAlone = !(options & kCurvesTogether);
        const auto onCurves = [operation = onImage, eachAlone](TImage &image) {
            RunOnCurves(image, operation, eachAlone);
        };
        return TImageCommand{title, label, onCurves, onVolume, options | kOnCurves, ending}(view);
    }
    // The window of the view may close while the work lets events through.
    const TRef<TImage> image(view.ShownImage());
    const QString name = title + ShownName(*image) + ending;
    if (const TImage3D *const volume = VolumeOf(*image)) {
        if (onVolume) {
            const TWaitCursor waiting;
            return RunOnVolume(view, *volume, *this, name);
        }
        // A volume without an operation of its own ends here, unless its shown section may pass
        // for an image.
        if (!(options & kSectionAsImage))
            return;
    }
    if (TImageStack *const stack = StackOf(*image)) {
        if (!stack->fileBacked) {
            const TWaitCursor waiting;
            return RunOnStackInMemory(view, *stack, *this, name);
        }
        // Holds the suggestion for the question and then the answer. With kShownImageOnDisk it
        // starts as false, so the question is skipped and the shown image goes to RunOnImage. When
        // the question returns false, the whole command ends.
        bool wholeStack = !(options & kShownImageOnDisk);
        if (wholeStack && !AskImagestackProcessMode(wholeStack, view.Widget()->window()))
            return;
        if (wholeStack)
            return RunOnStackOnDisk(view, *stack, *this);
    }
    // Begins only after the question about the stack, so that the waiting cursor doesn't stand
    // over that dialog.
    const TWaitCursor waiting;
    RunOnImage(view, *this, name);
}
