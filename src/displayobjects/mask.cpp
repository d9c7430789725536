#include "displayobjects/mask.h"

#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/maskpanels.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

TMask::TMask(TView *view) : TObject(view)
{
    typeTag = Code("mask");
    CreateInfo("mask");
    selected = hasExtent = true;
    if (view)
        bounds = view->GetViewRect();
    CentreOn(Image());
}

TMask::TMask(const TMask &source)
    : TObject(source), TCommander(), centerX(source.centerX), centerY(source.centerY), opaque(source.opaque),
      useSoftEdge(source.useSoftEdge), edgeWidth(source.edgeWidth), axes(source.axes)
{
    CreateInfo("mask");
    hasExtent = true;
}

TMask::~TMask()
{
    panel.reset();
    // Those who hear of it look for the masks that are left.
    if (ownerList)
        ownerList->Forget(this);
    NotifyChange();
}

void TMask::NotifyChange()
{
    Broadcast(Code("cMsk"));
}

void TMask::SetSoftEdge(int width)
{
    edgeWidth = std::max(width, 0);
    useSoftEdge = edgeWidth > 0;
}

float TMask::GetZoom()
{
    return widget ? widget->GetZoom() : 1;
}

/// The panel is a child of the view's widget, which may be gone before the mask.
void TMask::SetWidget(TView *view)
{
    if (view != widget)
        panel.reset();
    TObject::SetWidget(view);
}

const TImage *TMask::Image() const
{
    return widget ? widget->ShownImage() : nullptr;
}

/// A linked transform may get another size, and a copy may come to another image.
void TMask::CentreOn(const TImage *image)
{
    if (!image)
        return;
    centerX = float(image->width / 2);
    centerY = float(image->height / 2);
    axes = TAxes(1, 1, image->axisAngle);
}

// --- the kinds

TSpotMask::TSpotMask(TView *view) : TMask(view)
{
    ShowInfoOfObject(this);
}

TCircleMask::TCircleMask(TView *view) : TMask(view), innerRadius(centerX / 8), outerRadius(centerX / 4)
{
    ShowInfoOfObject(this);
}

TLatticeMask::TLatticeMask(TView *view) : TMask(view), vectorU(centerX / 4, 0), vectorV(0, -centerY / 4)
{
    ShowInfoOfObject(this);
}

TWedgeMask::TWedgeMask(TView *view)
    : TMask(view), edge1(centerX / 4, -centerY / 8), edge2(centerX / 8, -centerY / 4)
{
    ShowInfoOfObject(this);
}

TLineMask::TLineMask(TView *view) : TMask(view), direction(centerX / 2, -centerY / 4)
{
    SetLineDistance(centerX / 5);
    ShowInfoOfObject(this);
}

void TLineMask::SetNumSpacings(int count)
{
    numSpacings = std::max(count, 1);
    lineDistance = float(Away(spacingVector) / numSpacings);
}

/// Up from the lines, or to the right of vertical ones.
DPoint TLineMask::Across() const
{
    const DPoint shown = axes.Way(direction);
    if (shown.x == 0)
        return {1, 0};
    return 1 / std::copysign(Length(shown), shown.x) * axes.Pixels({shown.y, -shown.x});
}

void TLineMask::SetLineDistance(float distance)
{
    lineDistance = distance;
    spacingVector = numSpacings * double(distance) * Across();
}
