/*
 * Shows an image as a picture, table, line plot, Argand plot or surface. ViewAs changes the window
 * that the image has, while Create and CreateTable leave it alone and open a copy. ViewAs and
 * Create let TypeFor adapt the wanted display to the image, and do nothing if no window opener
 * exists for the result. IsShownAs tells whether a view has a certain display at the moment.
 */
#include "core/openers.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/representationwindow.h"
#include "peaks/table.h"
#include "view3d/renderedwindow.h"

#include <algorithm>

// Other ways to show an image: in the place of its window, or in a second one.

namespace {

/// The window of an image that can be shown in another way, or none.
TWindow *WindowOfImage(TView &view)
{
    // Views of other kinds give none, even if they are windows.
    static constexpr TCode kKinds[] = {Code("iwnd"), Code("iTbl"), Code("igrf"), Code("srfc")};
    const bool suits = std::find(std::begin(kKinds), std::end(kKinds), view.Kind()) != std::end(kKinds);
    return suits ? dynamic_cast<TWindow *>(&view) : nullptr;
}

// The display is a template argument, so that the command table can hold a plain function for
// each.
template<int displayType>
bool IsShownAs(const TView &view)
{
    switch (view.Kind()) {
    case Code("iTbl"):
        return displayType == kTable;
    case Code("srfc"):
        return displayType == kSurface;
    // One kind of window serves for lines and for Argand plots, so the image has to tell which it
    // is. Complex lines count as lines here.
    case Code("igrf"):
        return displayType == (IsShownAsArgandPlot(*view.ShownImage()) ? kArgand : kLines);
    default:
        return displayType == kPicture;
    }
}

/// Complex lines are a display type of their own.
int TypeFor(const TImage &image, int displayType)
{
    // Curves of points keep the plain line display even when they are complex. Displays other than
    // lines come back unchanged.
    const bool isComplex = image.isComplex && CurveKind(image) != TCurveKind::kPoints;
    return displayType == kLines && isComplex ? kComplexLines : displayType;
}

/// An image of a stack or a volume would lose the others: nothing happens.
template<int displayType>
void ViewAs(TView &view)
{
    TWindow *const window = WindowOfImage(view);
    // A reference of its own holds the image while ShowAs puts another display in the place of the
    // one that shows it.
    const TRef<TImage> image(view.ShownImage());
    const int type = TypeFor(*image, displayType);
    // A picture is refused only where the window is one already; an Argand plot needs complex
    // values, and a surface needs OpenGL. All tests come before ShowAs, so a refused command
    // leaves the window as it is.
    if (!window || image->GetType() != Code("imag") || !WindowOpenerFor(type)
        || (type == kPicture && window->kind == Code("iwnd")) || (type == kArgand && !image->isComplex)
        || (type == kSurface && !HasOpenGL()))
        return;

    ShowAs(*window, type);
}

/// Opens a copy of the image in another display.
void Create(const TView &view, int displayType, const QString &title)
{
    const TImage &image = *view.ShownImage();
    const int type = TypeFor(image, displayType);
    if (!WindowOpenerFor(type))
        return;
    // Name and display are set on the copy before it is shown, so it appears in its final form and
    // the image in the view keeps its own.
    const auto copy = TRef<TImage>::Adopt(new TImage(image));
    copy->SetName(title + image.name);
    copy->SetDisplayType(type);
    copy->Show();
}

void CreateTable(TView &view)
{
    // The table window is made directly here, without a display type or a search for an opener.
    const auto copy = TRef<TImage>::Adopt(new TImage(*view.ShownImage()));
    copy->SetName("Table from Image " + view.ShownImage()->name);
    new TTable(copy.Get(), 60, 24);
}

void CreateLinePlot(TView &view)
{
    Create(view, kLines, "Line Plots of ");
}

void CreateArgandPlot(TView &view)
{
    Create(view, kArgand, "Argand Plots of ");
}

void CreateSurfacePlot(TView &view)
{
    Create(view, kSurface, {}); // the window's title says so
}

} // namespace

TCommandTable RepresentationCommands()
{
    // The rows that change a window end with a test for whether the view has that display already.
    // The rows that create a copy have no such test, as they leave the view as it is.
    static const TCommand rows[] = {
        {"doCommandViewAsRasterImage", Code("rast"), kWindow, ViewAs<kPicture>, kWindow, IsShownAs<kPicture>},
        {"doCommandViewAsTable", Code("tble"), kWindow | kPlain | kTableWindows, ViewAs<kTable>,
         kWindow | kTableWindows, IsShownAs<kTable>},
        {"doCommandViewAsLinePlot", Code("lplt"), kWindow | kPlain | kLineWindows, ViewAs<kLines>,
         kWindow | kLineWindows, IsShownAs<kLines>},
        {"doCommandViewAsArgandPlot", Code("argn"), kWindow | kReal | kComplex | kPlain | kArgandWindows,
         ViewAs<kArgand>, kWindow | kReal | kComplex | kArgandWindows, IsShownAs<kArgand>},
        {"doCommandViewAsSurfacePlot", 3, kWindow | kReal | kPlain | kSurfaceWindows, ViewAs<kSurface>,
         kNotForCurves, IsShownAs<kSurface>},
        {"doCommandCreateTable", Code("TBLE"), kPlain | kTableWindows, CreateTable, kTableWindows},
        {"doCommandCreateLinePlot", Code("LPLT"), kPlain | kLineWindows, CreateLinePlot, kLineWindows},
        {"doCommandCreateArgandPlot", Code("ARGN"), kReal | kComplex | kPlain | kArgandWindows, CreateArgandPlot,
         kReal | kComplex | kArgandWindows},
        {"doCommandCreateSurfacePlot", 0, kSurfaceWindows, CreateSurfacePlot},
    };
    return rows;
}
