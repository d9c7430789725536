#include "app/application.h"

#include "core/openers.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/window.h"

namespace {

/// The image of the front window, if its kind can show it in another way.
TImage *FrontImage()
{
    static constexpr TCode kKinds[] = {Code("iwnd"), Code("iTbl"), Code("igrf"), Code("srfc")};
    const bool suits = FrontWindow && std::find(std::begin(kKinds), std::end(kKinds), FrontWindow->kind)
                                          != std::end(kKinds);
    return suits ? FrontWindow->ShownImage() : nullptr;
}

int LinePlotOf(const TImage &image)
{
    return image.isComplex ? kComplexLines : kLines;
}

/// Replaces the front window by another display of its image, under the same tag.
/// An image of a stack or a volume would lose the others: nothing happens.
void ViewAs(int displayType)
{
    TImage *const image = FrontImage();
    if (!image || image->GetType() != Code("imag") || !WindowOpenerFor(displayType)
        || (displayType == kPicture && FrontWindow->kind == Code("iwnd")))
        return;

    const auto copy = TRef<TImage>::Adopt(new TImage(*image));
    const bool wasModified = FrontWindow->IsModified();
    copy->SetName(image->name);
    copy->windowTag = FrontWindow->WindowTag();
    copy->SetDisplayType(displayType);
    if (displayType == kComplexLines)
        copy->complexDisplayMode = kShowModulusSquared;

    // The copy takes the changes along, so there is nothing to save.
    FrontWindow->SetModified(false);
    if (!FrontWindow->close()) {
        FrontWindow->SetModified(wasModified);
        return;
    }
    copy->modified = wasModified;
    copy->Show();
}

/// Opens a copy of the front window's image in another display.
void Create(int displayType, const QString &prefix)
{
    TImage *const image = FrontImage();
    if (!image || !WindowOpenerFor(displayType))
        return;
    const auto copy = TRef<TImage>::Adopt(new TImage(*image));
    copy->SetName(prefix + image->name);
    copy->SetDisplayType(displayType);
    copy->Show();
}

} // namespace

void TTavroApplication::doCommandViewAsRasterImage()
{
    ViewAs(kPicture);
}

void TTavroApplication::doCommandViewAsTable()
{
    ViewAs(kTable);
}

void TTavroApplication::doCommandViewAsLinePlot()
{
    if (const TImage *image = FrontImage())
        ViewAs(LinePlotOf(*image));
}

void TTavroApplication::doCommandViewAsArgandPlot()
{
    ViewAs(kArgand);
}

void TTavroApplication::doCommandViewAsSurfacePlot()
{
    ViewAs(kSurface);
}

void TTavroApplication::doCommandCreateTable()
{
    Create(kTable, "Table from Image ");
}

void TTavroApplication::doCommandCreateLinePlot()
{
    if (const TImage *image = FrontImage())
        Create(LinePlotOf(*image), "Line Plots of ");
}

void TTavroApplication::doCommandCreateArgandPlot()
{
    Create(kArgand, "Argand Plots of ");
}

void TTavroApplication::doCommandCreateSurfacePlot()
{
    Create(kSurface, "Surface Plot of ");
}
