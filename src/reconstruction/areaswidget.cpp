/*
 * Keeps three rectangles in pixels of the shown image, converted from shares of its sides by
 * TakeAreas and back by StoreAreas. TakeAreas has to come first, with an image set, because the
 * other methods use the selections and the size that it stores. Mouse and typed sizes both change
 * the chosen rectangle. The inner ones may stick out of the first for a while, until KeepInside
 * cuts them at the end of a drag or before storing.
 */
#include "reconstruction/areaswidget.h"

#include "core/numbers.h"
#include "core/paint.h"
#include "documents/reconstructionsetup.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

// The order is that of kNames and kColors, and the first has to be the outer area, which
// KeepInside and the mouse limits take from index 0.
constexpr DRect TReconstructionValues::*kFields[] = {&TReconstructionValues::reconstructionRect,
                                                     &TReconstructionValues::alignmentRect,
                                                     &TReconstructionValues::normalizationRect};

/// What of one side lies in the outer one, or all of that when nothing does.
void KeepSideInside(double &low, double &high, double least, double most)
{
    // Within 100 to 200, a side from 50 to 150 becomes 100 to 150, while one from 50 to 80 would
    // end up reversed and so becomes 100 to 200.
    low = std::max(low, least);
    high = std::min(high, most);
    if (high <= low) {
        low = least;
        high = most;
    }
}

} // namespace

const char *const TAreasWidget::kNames[] = {"Reconstruction Area", "Focus / Image Comparison Area",
                                            "Normalization (Vacuum) Area"};
const FRGBColor TAreasWidget::kColors[] = {{1, 0, 0}, {1, 1, 0}, {0, 0, 1}};

TAreasWidget::TAreasWidget(QWidget *parent) : TImageWidget(parent) {}

void TAreasWidget::TakeAreas(const TReconstructionValues &setup)
{
    mWidth = image->width;
    mHeight = image->height;
    for (int i = 0; i < kAreas; ++i) {
        const DRect &part = setup.*kFields[i];
        // IRect takes left, top, right, bottom, whereas DRect takes top, left, bottom, right, as
        // in StoreAreas.
        IRect pixels(RoundToInt(mWidth * part.left), RoundToInt(mHeight * part.top), RoundToInt(mWidth * part.right),
                     RoundToInt(mHeight * part.bottom));
        // A share that is empty or rounds to no pixels stands for the whole image.
        if (pixels.Width() <= 0 || pixels.Height() <= 0)
            pixels = IRect(0, 0, mWidth, mHeight);
        mAreas[i] = std::make_unique<TSelection>(pixels, this);
        // Both colours are the same, so that an area is known by its colour whether or not it is
        // selected.
        mAreas[i]->selectedColor = mAreas[i]->plainColor = kColors[i];
        mAreas[i]->handleColor = {0, 1, 0};
    }
    KeepInside();
    Choose(0);
}

void TAreasWidget::StoreAreas(TReconstructionValues &setup)
{
    // Typed sizes don't cut the inner areas, so this has to happen before they are stored.
    KeepInside();
    for (int i = 0; i < kAreas; ++i) {
        const DRect &area = mAreas[i]->imageRect;
        setup.*kFields[i] =
            DRect(area.top / mHeight, area.left / mWidth, area.bottom / mHeight, area.right / mWidth);
    }
}

void TAreasWidget::Choose(int area)
{
    mChosen = area;
    for (int i = 0; i < kAreas; ++i)
        mAreas[i]->selected = i == area;
    update();
}

QSize TAreasWidget::AreaSize() const
{
    const DRect &area = mAreas[mChosen]->imageRect;
    return {RoundToInt(area.Width()), RoundToInt(area.Height())};
}

bool TAreasWidget::IsWholeImage() const
{
    // Compares sizes alone, not positions.
    return AreaSize() == QSize(mWidth, mHeight);
}

void TAreasWidget::UseEntireImage()
{
    // An inner area may now be larger than the outer one, until KeepInside runs again.
    mAreas[mChosen]->imageRect = DRect(0, 0, mHeight, mWidth);
    update();
}

void TAreasWidget::SetAreaWidth(int width)
{
    SetSide(&DRect::left, &DRect::right, width, mWidth);
}

void TAreasWidget::SetAreaHeight(int height)
{
    SetSide(&DRect::top, &DRect::bottom, height, mHeight);
}

void TAreasWidget::SetSide(double DRect::*low, double DRect::*high, int size, int most)
{
    if (size < kLeastSide)
        return;
    size = std::min(size, most);
    DRect &area = mAreas[mChosen]->imageRect;
    // Keeps the middle unless an edge of the image is in the way: 100 to 200 with size 64 gives
    // 118 to 182, but 0 to 40 with size 100 gives 0 to 100. Since size is at most the side of the
    // image, the upper bound of the clamp can't be negative.
    area.*low = std::clamp(int((area.*low + area.*high) / 2) - size / 2, 0, most - size);
    area.*high = area.*low + size;
    // What is typed may be the beginning of a larger number, and the inner areas don't grow back.
    update();
}

void TAreasWidget::KeepInside()
{
    const DRect outer = mAreas[0]->imageRect;
    for (int i = 1; i < kAreas; ++i) {
        DRect &area = mAreas[i]->imageRect;
        KeepSideInside(area.left, area.right, outer.left, outer.right);
        KeepSideInside(area.top, area.bottom, outer.top, outer.bottom);
    }
}

// --- mouse

/// The chosen area has the press, except where the outline of another one crosses it.
int TAreasWidget::AreaAt(const QPoint &point)
{
    const auto isHit = [&](int i) {
        // Testing a point must not change which area looks selected, so the flag is put back after
        // PickHandle.
        const bool wasSelected = mAreas[i]->selected, hit = mAreas[i]->PickHandle(point);
        mAreas[i]->selected = wasSelected;
        return hit;
    };
    // The outline of the chosen area comes first, then outlines of others, then the inside of the
    // chosen one. The inside of another area doesn't choose it and gives -1.
    const bool chosenIsHit = isHit(mChosen);
    if (chosenIsHit && !mAreas[mChosen]->Contains(point, true))
        return mChosen;
    for (int i = 0; i < kAreas; ++i)
        if (i != mChosen && isHit(i) && !mAreas[i]->Contains(point, true))
            return i;
    return chosenIsHit ? mChosen : -1;
}

void TAreasWidget::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !image || !image->InRealSpace() || !mAreas[0])
        return;
    const int area = AreaAt(event->pos());
    if (area < 0) {
        // The area only looks unselected: mChosen stays, so typed sizes still go to it.
        mAreas[mChosen]->selected = false;
        return update();
    }
    Choose(area);
    mAreas[area]->MousePress(event, kPointerTool);
    // Taken anew at each press, as the outer area may have changed since the last one.
    if (area > 0)
        mAreas[area]->limits = mAreas[0]->imageRect;
    leftDown = true;
    mDragStart.Press(event->pos());
    emit areaChanged();
}

void TAreasWidget::mouseMoveEvent(QMouseEvent *event)
{
    // Until the pointer has gone far enough from the press, a click doesn't move or resize
    // anything.
    if (!leftDown || !mDragStart.HasBegun(event->pos()))
        return;
    mAreas[mChosen]->MouseMove(event, kPointerTool);
    emit areaChanged();
    update();
}

void TAreasWidget::mouseReleaseEvent(QMouseEvent *event)
{
    // Ignores a release whose press didn't start a drag here.
    if (!std::exchange(leftDown, false))
        return;
    mAreas[mChosen]->MouseRelease(event, kPointerTool);
    // Inner areas are cut only now, since they don't grow back if the outer one is made small and
    // large again within one drag.
    KeepInside();
    update();
}

// --- drawing

void TAreasWidget::paintEvent(QPaintEvent *event)
{
    TImageWidget::paintEvent(event);
    if (!image || !image->InRealSpace() || !mAreas[0])
        return;
    QPainter painter(this);
    // Backwards, so that the outer area is drawn over the inner ones.
    for (int i = kAreas - 1; i >= 0; --i)
        mAreas[i]->Draw(&painter);
    // The chosen one lies on top, with a second outline.
    painter.setPen(QPen(RGBToColor(kColors[mChosen]), 2));
    // Moved in by 2 pixels, so that the second outline runs inside the area's own.
    painter.drawRect(mAreas[mChosen]->ScreenRect().toRect().adjusted(2, 2, -2, -2));
    mAreas[mChosen]->Draw(&painter);
}
