#pragma once

#include "core/codes.h"
#include "core/document.h"
#include "core/geometry.h"

#include <QString>

#include <functional>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

class TImage;
class TImage3D;
class TView;

// Commands are rows of tables: a name, by which menus, codes, context menus and scripts
// find it, and what it does. A row runs on every view that shows an image: the image
// window, a pane of an analysis window, a graph.

/// What a command can need of the view that it runs on.
enum TNeed : unsigned {
    kReal = 1 << 0,      ///< real space
    kTransform = 1 << 1, ///< or reciprocal space
    kComplex = 1 << 2,
    kRealValues = 1 << 3,
    kSquare = 1 << 4,    ///< the selection, or the image without one
    kPlain = 1 << 5,     ///< these three: which kind of image
    kStack = 1 << 6,
    kSection = 1 << 7,
    kNoSection = 1 << 8,
    kComplexOrSection = 1 << 9,
    kRealUnits = 1 << 10, ///< pixels, Angstrom or nm
    kUnlinked = 1 << 11,  ///< no linked transform yet
    kOnePart = 1 << 23,   ///< of complex values one part is shown, and no Argand plot of two

    kSelection = 1 << 12, ///< these hold for what is drawn over the image
    kLattice = 1 << 13,
    kPeaks = 1 << 14,
    kMask = 1 << 15,
    kChosenMask = 1 << 16, ///< a selected one
    kChosenRuler = 1 << 17,

    kOverlays = 1 << 22, ///< objects can be drawn over it: no table
    kWindow = 1 << 24,   ///< the view is a window, no pane in one
    kAlongX = 1 << 25,   ///< a graph whose curves run along x: no Argand plot of a wave

    kTableWindows = 1 << 18, ///< there are windows that show an image in this way
    kLineWindows = 1 << 19,
    kArgandWindows = 1 << 20,
    kSurfaceWindows = 1 << 21,

    kNotForCurves = 1u << 31, ///< graphs don't have the command
};

/// What a row does: something with a view, or something that needs none.
class TCommandAction {
public:
    TCommandAction(std::nullptr_t = nullptr) {} ///< still to come: its menu entry is grey
    template<typename TAction>
    TCommandAction(TAction action)
    {
        if constexpr (std::is_invocable_v<TAction, TView &>)
            onView = std::move(action);
        else
            alone = std::move(action);
    }

    std::function<void(TView &)> onView;
    std::function<void()> alone;
};

struct TCommand {
    const char *name;
    TCode code = 0;     ///< for callers from outside: TTavroApplication::handleCommand; 0 when it has none
    unsigned needs = 0; ///< all of them; else its menu entry is grey
    TCommandAction action = {};
    unsigned curveNeeds = kNotForCurves; ///< the same for graphs
    bool (*isChecked)(const TView &view) = nullptr; ///< of entries with a mark
};
using TCommandTable = std::span<const TCommand>;

const TCommand *FindCommand(const QByteArray &name); ///< none when there is no such row
const TCommand *FindCommand(TCode code);
std::vector<TCode> CodesOfCommands();

/// False for a row to come, and for one that needs a view that shows an image when there
/// is none. What the row needs besides is for menus: it isn't asked here.
bool RunCommand(const TCommand &command, TView *view);
bool RunCommand(const QByteArray &name, TView *view = nullptr);

/// What holds for a view; nothing without an image.
unsigned FactsOf(const TView &view);
/// Whether a menu offers the row. The facts are those of the view.
bool IsOffered(const TCommand &command, const TView *view, unsigned facts);

/// Runs what the user has asked for. When memory runs out he is told, and nothing of it
/// remains. Rows run so; what a menu, a button or a key starts without one goes through
/// this too.
void RunForUser(const std::function<void()> &action);

// --- commands that make a new image

/// Where a command departs from the usual way.
enum TImageCommandOption : unsigned {
    kWholeImage = 1 << 0,       ///< a selection doesn't limit it
    kBlankOutside = 1 << 1,     ///< of one image, what lies outside an ellipse or polygon becomes 0
    kPartOfVolume = 1 << 2,     ///< a selection limits volumes too
    kSectionAsImage = 1 << 3,   ///< takes the shown section of a volume for an image
    kShownImageOnDisk = 1 << 4, ///< of a stack on disk always the shown image, unasked
    kCurvesTogether = 1 << 5,   ///< takes all curves of a graph as one image
};

/// Makes something new of what a view shows. The shown image never changes: a copy goes
/// through the operation, gets the title and the name of its source, and opens in a
/// window of its own. The copy is, of
///
///   an image           the part inside the rectangle of the selection;
///   a stack in memory  all images, each cut to that rectangle;
///   a stack on disk    the shown image or, into a new file, all of them: the user chooses;
///   a volume           all of it, if there is an operation for volumes.
///
/// The curves of a graph go through the operation one by one, and a selection means the
/// samples inside it.
///
/// An operation that tells the user with ShowMessage what went wrong has failed: no window opens.
///
/// It is the action of a row; one that asks for values first calls it with them:
///
///     TImageCommand{"Repeated ", "Repeat", [=](TImage &image) { image.Repeat(x, y); }}(view);
struct TImageCommand {
    QString title; ///< begins the name of the result
    QString label; ///< ends the name of a file of results, and names the work in its progress
    std::function<void(TImage &)> onImage; ///< for stacks on several threads at once
    std::function<void(TImage3D &)> onVolume = nullptr;
    unsigned options = 0;
    QString ending = {}; ///< ends the name of the result

    void operator()(TView &view) const;
};

/// The pixels of the shown image inside the rectangle of the selection, perhaps none of
/// them. No value without a selection.
std::optional<IRect> SelectedRect(const TView &view);

/// The part of the shown image inside that rectangle, or all of it; what
/// lies outside an ellipse or polygon becomes 0 when asked. None when nothing is selected
/// of the image; of a curve the user is told.
TRef<TImage> CopySelected(const TView &view, bool blankOutside);
