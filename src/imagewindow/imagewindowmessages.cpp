#include "imagewindow/imagewindow.h"

#include "core/lists.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"

bool TImageWindow::RespondToMessage(TMessage *message)
{
    if (message->code == Code("clos")) {
        RemoveListener(static_cast<TImageWindow *>(message->data));
        return false;
    }
    if (!ListensTo(message->code))
        return false;

    switch (message->code) {
    case Code("Lfft"):
        if (message->data)
            TakeTransform(static_cast<TImage *>(message->data));
        else
            StopListeningTo(Code("Lfft"));
        break;
    case Code("cMsk"):
        SendMaskedInverse();
        break;
    case Code("cMrk"):
        Widget()->update();
        return true;
    }
    Widget()->update();
    return false;
}

bool TImageWindow::CanBeLinked() const
{
    return !HasListenerFor(Code("Lfft")) && !ListensTo(Code("Lfft"));
}

void TImageWindow::TellSelectionChange(bool linkFollows)
{
    TMessage changed{nullptr, Code("chsl"), this};
    Broadcast(&changed);
    if (linkFollows)
        mTools.SendTransform();
    Widget()->update();
}

void TImageWindow::TellSelectionGone()
{
    TMessage changed{nullptr, Code("chsl"), this};
    Broadcast(&changed);
    mTools.EndLink();
    Widget()->update();
}

/// What the masks over a transform let through, to the linked window.
void TImageWindow::SendMaskedInverse()
{
    if (image->realSpace || !HasListenerFor(Code("Lfft")))
        return;
    const auto inverse = TRef<TImage>::Adopt(new TImage(*image));
    if (const std::unique_ptr<TArray> weights = UnionOfMaskWeights(*this, *inverse))
        inverse->array *= *weights;
    inverse->IFFT(!inverse->returnsToReal);
    TMessage filtered{nullptr, Code("Lfft"), inverse.Get()};
    Broadcast(&filtered);
}

void TImageWindow::TakeTransform(TImage *transform)
{
    const bool sameSize = image->width == transform->width && image->height == transform->height;
    if (sameSize && image->GetType() == Code("imag")) {
        image->array = transform->array;
        image->ArrayReplaced();
        image->ValuesChanged();
    } else {
        const auto copy = TRef<TImage>::Adopt(new TImage(*transform));
        copy->name = image->name;
        SetShownImage(copy.Get());
    }
    Redraw();

    // The next window of the chain shows what comes of this one.
    if (!image->realSpace && displayObjects && displayObjects->ContainsType(Code("mask")))
        SendMaskedInverse();
    else if (selection)
        mTools.SendTransform();
}
