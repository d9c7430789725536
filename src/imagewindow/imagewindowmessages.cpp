#include "imagewindow/imagewindow.h"

#include "core/lists.h"
#include "core/report.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "frame/screen.h"
#include "imagewindow/imageproperties.h"
#include "imagewindow/linkedsource.h"

#include <QScopedValueRollback>

#include <cmath>

namespace {

/// Allows for the rounding of a scale that has gone to a transform and back.
bool HaveOneScale(const TImageProperties &a, const TImageProperties &b)
{
    const auto isNear = [](float x, float y) { return std::abs(x - y) <= 1e-6f * std::abs(y); };
    return isNear(a.samplingX, b.samplingX) && isNear(a.samplingY, b.samplingY) && a.unit == b.unit
           && a.foreignUnit == b.foreignUnit;
}

/// Whether both can be seen.
bool StandsBeside(const QWidget &window, const QWidget &source)
{
    const QRect place = window.frameGeometry();
    return RoomForWindows().contains(place) && !place.intersects(source.frameGeometry());
}

} // namespace

void TImageWindow::RespondToMessage(TMessage *message)
{
    if (message->code == Code("clos"))
        return RemoveListener(static_cast<TImageWindow *>(message->data));
    if (!ListensTo(message->code))
        return;

    switch (message->code) {
    case Code("Lfft"):
        if (message->data)
            TakeTransform(static_cast<TImage *>(message->data), static_cast<TObjectView *>(message->sender));
        else
            EndFollowing();
        break;
    case Code("Lown"):
        mLinkedSource->ShowOwn();
        image->ShowNewValues();
        break;
    case Code("cMsk"):
        SendMaskedInverse();
        break;
    }
    Widget()->update();
}

bool TImageWindow::CanBeLinked() const
{
    // A section is too little to follow: the volume has transforms of its own.
    return (selection || image->GetType() != Code("sect")) && !HasListenerFor(Code("Lfft"))
           && !ListensTo(Code("Lfft"));
}

void TImageWindow::NotifySelectionChange(bool linkFollows)
{
    Broadcast(Code("chsl"), this);
    if (linkFollows)
        mTools.SendTransform();
    Widget()->update();
}

void TImageWindow::NotifySelectionGone()
{
    Broadcast(Code("chsl"), this);
    if (image->InRealSpace()) // a transform is followed for its masks
        mTools.EndLink();
    Widget()->update();
}

void TImageWindow::DropSelection()
{
    SetSelection(nullptr);
    NotifySelectionGone();
}

/// What the masks over a transform let through, to the window of its source.
void TImageWindow::SendMaskedInverse()
{
    if (image->InRealSpace() || !HasListenerFor(Code("Lfft")))
        return;
    const auto inverse = TRef<TImage>::Adopt(new TImage(*image));
    const std::unique_ptr<TArray> weights = UnionOfMaskWeights(*this, *inverse);
    if (!weights)
        return Broadcast(Code("Lown"));
    const TMessageCollector failures; // after which the values are others
    inverse->array *= *weights;
    inverse->IFFT(!inverse->returnsToReal);
    if (!failures.IsEmpty())
        return;
    Broadcast(Code("Lfft"), inverse.Get());
}

void TImageWindow::FollowMasksOf(TImageWindow &transform)
{
    mLinkedSource = std::make_unique<TLinkedSource>(image.Get());
    LinkListeners(&transform, this, Code("Lfft"));
    ListenTo(Code("Lown"));
    transform.ListenTo(Code("cMsk"));
    ShareScaleWith(transform);
}

void TImageWindow::SendTransformsTo(TImageWindow &follower)
{
    LinkListeners(this, &follower, Code("Lfft"));
    ShareScaleWith(follower);
}

void TImageWindow::EndFollowing()
{
    if (ListensTo(Code("Lfft")))
        EndSharedScale();
    StopListeningTo(Code("Lfft"));
    if (!mLinkedSource)
        return;
    StopListeningTo(Code("Lown"));
    mLinkedSource.reset();
    image->ShowNewValues();
}

/// An image that someone else has changed follows its masks no longer.
bool TImageWindow::EndBrokenLink()
{
    if (!mLinkedSource || mLinkedSource->IsUntouched())
        return false;
    EndFollowing();
    return true;
}

bool TImageWindow::IsFiltered() const
{
    return mLinkedSource && mLinkedSource->IsFiltered();
}

// --- one scale for an image and its linked transform

void TImageWindow::ShareScaleWith(TImageWindow &linked)
{
    EndSharedScale();
    linked.EndSharedScale();
    mLinked = &linked;
    linked.mLinked = this;
}

void TImageWindow::EndSharedScale()
{
    if (mLinked)
        mLinked->mLinked = nullptr;
    mLinked = nullptr;
}

void TImageWindow::CalibrationChanged()
{
    if (image->PlaceAt({xOffset, yOffset}, zoom).toRect() != imageRect) // the pixels have another shape
        FitWindowToImage();
    if (mLinked)
        mLinked->TakeScaleOf(*image);
    Broadcast(Code("chIM"), image.Get());
    RefreshReadOut();
    Widget()->update();
}

/// As long as one of the two still is the transform of what the other one shows or has selected.
void TImageWindow::TakeScaleOf(const TImage &linked)
{
    if (mLinked->mTakesScale) // from here: rounding would send both round in circles
        return;
    const TImageWindow &source = image->InRealSpace() ? *this : *mLinked;
    const TImage &transform = image->InRealSpace() ? linked : *image;
    const IRect whole(0, 0, source.image->width, source.image->height);
    const IRect part = source.selection && !source.mLinkedSource ? source.selection->imageRect.ToIRect() : whole;
    if (!source.image->InRealSpace() || transform.InRealSpace() || part.Width() != transform.width
        || part.Height() != transform.height)
        return;

    TImage scale; // that this image has when it is transformed
    scale.width = transform.width;
    scale.height = transform.height;
    scale.TakeScale(linked);
    scale.ToggleReciprocalUnits();

    const float angle = 180 - linked.axisAngle; // as transforms turn it
    const bool hasAngle = std::abs(image->axisAngle - angle) < 1e-4f;
    const QScopedValueRollback<bool> taking(mTakesScale, true);
    if (!hasAngle)
        SetAxisAngle(*image, angle);
    const TImageProperties given = PropertiesOf(scale);
    if (!HaveOneScale(given, PropertiesOf(*image)))
        SetScale(*image, given.samplingX, given.samplingY, given);
    image->ShowNews();
}

void TImageWindow::TakeTransform(TImage *transform, TObjectView *sender)
{
    const QWidget &source = *sender->Widget()->window();
    const bool stoodBeside = StandsBeside(*this, source);
    if (mLinkedSource) {
        if (EndBrokenLink())
            return;
        if (!transform->InRealSpace()) // of an image that has taken the place of the masked one
            return EndFollowing();
        mLinkedSource->ShowFiltered(transform->array);
        return image->ShowNewValues();
    }
    // In the image that is shown already, which keeps its name and how it is shown.
    image->array = transform->array;
    image->returnsToReal = transform->returnsToReal;
    image->axisAngle = transform->axisAngle;
    if (!HaveOneScale(PropertiesOf(*transform), PropertiesOf(*image))) // else the digits stay that someone typed
        image->TImageScale::TakeScale(*transform);
    image->ValuesChanged();
    image->ShowNewValues();
    // That of a larger part may have grown over its source.
    if (stoodBeside && !StandsBeside(*this, source) && PlaceBeside(this, source))
        FitWindowToImage();

    // The next window of the chain shows what comes of this one.
    if (!image->InRealSpace() && displayObjects && displayObjects->ContainsType(Code("mask")))
        SendMaskedInverse();
}
