/*
 * Brings images, volumes and stacks onto the screen, in the window they already have or in a new
 * one. A first showing goes through TImage::Show: section and stack images take over settings of
 * their document before it, such as tag or title, and store the resulting widget in the document
 * after it. Later calls for a stack find that window and swap the image within it.
 */
#include "core/host.h"
#include "core/openers.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "frame/window.h"

#include <utility>

// How documents come into their windows.

namespace {

TWindow *WindowOf(const TView *view)
{
    // Null for no view, and for one whose window is not a TWindow.
    return view ? qobject_cast<TWindow *>(view->Widget()->window()) : nullptr;
}

void BringToFront(const TView *view)
{
    if (TWindow *const window = WindowOf(view))
        window->bringToFront();
}

/// The current image in the window that the stack has already.
void ShowCurrentImage(TImageStack &stack)
{
    // Needs both a window and a current image; the callers see to that.
    TStackImage *const image = stack.currentImage;
    image->SetDisplayRangeMode(stack.displayRangeMode);
    stack.window->SetShownImage(image);
    if (!stack.title.isEmpty())
        image->SetName(stack.title);
    NotifySliceChanged(*image);
}

} // namespace

void TImage::Show(TView *owner, const QRect *rect)
{
    if (widget) {
        widget->SetShownImage(this);
        BringToFront(widget);
        return;
    }
    if (owner) {
        SetWidget(owner);
        if (displayType != kPicture)
            return;
        SetBounds(rect ? *rect : GetDisplayFrame());
        if (displayImage.isNull())
            MakeDisplayImage(true);
        return;
    }

    // What has no window of its kind is at least a picture.
    TWindowOpener open = WindowOpenerFor(displayType);
    if (!open)
        open = WindowOpenerFor(kPicture);
    if (!open)
        return;
    if (displayImage.isNull())
        MakeDisplayImage(true);
    SetWidget(open(this));
    NotifyImageChanged(this, true);
}

void TImage::ShowAt(int x, int y, TView *owner, const QRect *rect)
{
    // Set before Show, so that the position is there when a window is opened.
    windowPosition = {x, y};
    Show(owner, rect);
}

void TImage::InvalidateDisplay()
{
    const TRef<TImage> self(this); // the window lets go of it
    if (TWindow *const window = WindowOf(widget))
        window->Dismiss();
    SetWidget(nullptr);
}

void TSectionImage::Show(TView *owner, const QRect *rect)
{
    if (!volume)
        return;
    windowTag = volume->windowTag;
    TImage::Show(owner, rect);
    // Has to follow the base call, which sets widget.
    volume->SetWidget(widget);
}

void TStackImage::Show(TView *owner, const QRect *rect)
{
    if (!stack)
        return TImage::Show(owner, rect);
    if (this != stack->currentImage && stack->fileBacked) {
        // The stack will soon read another image into this one.
        const auto copy = TRef<TImage>::Adopt(new TImage(*this));
        copy->name = name;
        // The copy is a plain TImage, so this does not come back here.
        return copy->Show(owner, rect);
    }
    // The stack keeps to one window: an image outside it becomes the current one there.
    if (stack->window && !widget) {
        stack->SetCurrentImage(stack->IndexOf(this));
        return BringToFront(stack->window);
    }
    SetDisplayRangeMode(stack->displayRangeMode);
    if (!stack->title.isEmpty())
        SetName(stack->title);
    TImage::Show(owner, rect);
    if (!stack->window)
        stack->window = widget;
    ShowInfoOfObject(this);
    // exchange returns the old flag while setting it, so the notice comes once per stack.
    if (stack->fileBacked && !std::exchange(stack->noticeShown, true))
        ShowNotice("File is too large to hold in memory. Images will be loaded one by one from file. "
                   "Save individual Images if you make changes to any of them");
}

void TImage3D::Show(TView *owner)
{
    TSectionImage *const section = SectionImage();
    if (!section)
        return;
    SetSection(currentSection);
    section->Show(owner);
}

void TImageStack::SetCurrentImage(int index)
{
    // The window may hold the only reference, through the image that leaves it.
    const TRef<TImageStack> self(this);
    // If SelectImage fails, the window keeps what it shows.
    if (SelectImage(index) && window)
        ShowCurrentImage(*this);
}

void TImageStack::Show()
{
    if (!currentImage)
        return;
    if (window) {
        ShowCurrentImage(*this);
        return BringToFront(window);
    }
    // A first showing starts at image 0, and TStackImage::Show then records the window.
    if (SelectImage(0))
        currentImage->Show();
}
