/*
 * Shows one image in a widget, alone or out of an array, and keeps image, picture place and linked
 * views in step. Every change of image goes through Replace, which also moves the image's link to
 * its widget. The place is held as zoom and offsets; PlacePicture derives imageRect and the
 * image's bounds from them and must follow each change. A "draw" message carries the place to
 * views that follow this one.
 */
#include "frame/imagewidget.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/imagecontrolwindow.h"

#include <QPainter>

#include <algorithm>
#include <utility>

namespace {
constexpr int kMargin = 100; ///< image pixels around a selection that fills the view
}

TImageWidget::TImageWidget(QWidget *parent)
    : TDrawingArea(parent),
      mTools(*this)
{
    kind = Code("imgW");
    setFocusPolicy(Qt::ClickFocus);
    setMouseTracking(true);
}

TImageWidget::~TImageWidget()
{
    UnregisterAll();
    if (TListener *follower = FindListenerFor(Code("draw")))
        follower->StopListeningTo(Code("draw"));
    // What is drawn over the image refers to it.
    DropObjects();
    Replace(nullptr);
}

// --- what is shown

void TImageWidget::Replace(TImage *newImage)
{
    // The local reference keeps the old image alive until the end, while its ties to this widget
    // are undone. They are undone only if the image still names this widget, as another may have
    // taken it over.
    const TRef<TImage> oldImage = std::exchange(image, TRef<TImage>(newImage));
    if (oldImage && oldImage->widget == this) {
        oldImage->SetWidget(nullptr);
        if (!newImage)
            ForgetImageControlImage(oldImage.Get()); // it would change what nobody sees
    }
    if (!newImage)
        return;
    newImage->SetWidget(this);
    if (!displayObjects || oldImage.Get() == newImage)
        return;
    // Line traces hold a pointer to the image they measure and would go on with the old one.
    for (TObject *object : *displayObjects)
        if (object->GetType() == Code("trac"))
            object->ownerObject = static_cast<TLineTrace *>(object)->image = newImage;
}

void TImageWidget::SetImage(TImage *newImage)
{
    const auto isNew = [newImage](const TRef<TImage> &other) { return other.Get() == newImage; };
    // An image from the array leaves the array in place; one from elsewhere ends it.
    const bool fromArray = std::any_of(images.begin(), images.end(), isNew);
    if (!fromArray)
        images.clear();
    const TImageStack *const stack = newImage && image ? StackOf(*image) : nullptr;
    // Worked out before Replace, while image is still the old one. Stepping through an array or a
    // stack keeps zoom and offsets, provided a picture has been placed before.
    const bool keepsPlace = (fromArray || (stack && StackOf(*newImage) == stack)) && image && !imageRect.isEmpty();
    const bool isOther = newImage && newImage != image.Get();
    Replace(newImage);
    if (!keepsPlace)
        Fit();
    update();
    if (!isOther)
        return;
    // Image Control and Info go on with what is seen here, unless they tell of another window.
    const bool isControlled = ImageControlTellsOfViewOf(*newImage);
    if (isControlled)
        NotifyImageChanged(newImage, true);
    if (isControlled || (IsReadOut() && isActiveWindow())) {
        DescribeSelected();
        RefreshReadOut();
    }
}

void TImageWidget::SetImage3D(TImage3D *volume)
{
    SetImage(volume ? volume->SectionImage() : nullptr);
}

void TImageWidget::SetImageArray(std::vector<TRef<TImage>> newImages)
{
    // Stored first, so that SetImage finds the image in the array and does not clear it.
    images = std::move(newImages);
    SetImage(images.empty() ? nullptr : images.front().Get());
}

void TImageWidget::Redraw()
{
    if (!image)
        return;
    RefreshImageControl(image.Get());
    mTools.SendTransform();
    Broadcast(Code("chIM"), image.Get());
    RefreshReadOut();
    update();
}

bool TImageWidget::ReadOut(const QPointF &place) const
{
    return image && mTools.ReadOut(place, false);
}

void TImageWidget::RespondToMessage(TMessage *message)
{
    if (!ListensTo(message->code))
        return;
    switch (message->code) {
    case Code("draw"):
        // The data are x offset, y offset and zoom, in the order in which PlacePicture sends them.
        // A message without data ends the link.
        if (const auto *place = static_cast<const float *>(message->data))
            SetView(place[0], place[1], place[2]);
        else
            StopListeningTo(Code("draw"));
        break;
    case Code("cMrk"):
    case Code("cMsk"):
        update();
        break;
    }
}

// --- the place of the picture

void TImageWidget::Fit()
{
    if (!image) {
        imageRect = {};
        return;
    }
    // At least 1 by 1, so that the divisions below are defined.
    const QSizeF picture = image->PictureSize().expandedTo({1, 1});
    // A picture of 400 by 400 in a widget of 800 by 600 gets zoom 1.5 and offsets 100 and 0.
    zoom = std::min(width() / picture.width(), height() / picture.height());
    xOffset = (width() - picture.width() * zoom) / 2;
    yOffset = (height() - picture.height() * zoom) / 2;
    PlacePicture(false);
}

void TImageWidget::PlacePicture(bool tell)
{
    if (!image)
        return;
    imageRect = image->PlaceAt({xOffset, yOffset}, zoom).toRect();
    image->SetBounds(imageRect);
    update();
    if (!tell || !HasListenerFor(Code("draw")))
        return;
    float place[] = {float(xOffset), float(yOffset), float(zoom)};
    Broadcast(Code("draw"), place);
}

// The new place is not passed on, or two views that follow each other would answer without end.
void TImageWidget::SetView(float x, float y, float newZoom)
{
    xOffset = x;
    yOffset = y;
    zoom = newZoom;
    PlacePicture(false);
}

void TImageWidget::ResetZoom()
{
    Fit();
    update();
}

void TImageWidget::ZoomToSelection()
{
    if (!selection || !image)
        return;
    DRect region = selection->imageRect;
    // The negative inset enlarges: a region of 300 by 200 becomes 500 by 400 image pixels. ZoomTo
    // expects screen coordinates, hence the conversion after it.
    InsetDRect(region, -kMargin, -kMargin);
    ImageToScreen(region);
    mTools.ZoomTo(region.ToRectF());
    PlacePicture();
}

TMapping TImageWidget::Mapping() const
{
    return image ? image->MappingAt({xOffset, yOffset}, zoom) : TDrawingArea::Mapping();
}

// --- drawing

void TImageWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (image) {
        // Must come before drawing, which uses the zoom and offsets that Fit sets. The flag is
        // cleared at once, so one change of frame fits the picture once.
        if (std::exchange(image->frameChanged, false))
            Fit();
        image->DrawImage(&painter, image->GetDisplayFrame(), image->PlaceAt({xOffset, yOffset}, zoom), false);
        image->SetBounds(imageRect);
        // Keeps objects and selection within the picture. The clipping is lifted again for the
        // border, which runs round the whole widget.
        painter.setClipRect(imageRect);
        DrawDisplayObjects(&painter);
        if (selection)
            selection->Draw(&painter);
        painter.setClipping(false);
    }
    painter.setPen(QPen(palette().color(QPalette::WindowText), 2));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(rect());
}

// A new size fits the whole picture again, so an earlier zoom or shift is given up.
void TImageWidget::resizeEvent(QResizeEvent *)
{
    Fit();
}
