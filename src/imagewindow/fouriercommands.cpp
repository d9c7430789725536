#include "imagewindow/commands.h"

#include "frame/windowlist.h"
#include "imagewindow/imagewindow.h"

/// Puts a new window beside its source when the screen has room: both are looked at
/// together. It has no frame yet, which counts from its content.
static void PlaceBeside(TWindow *window, const TWindow &source)
{
    const int left = source.frameGeometry().right() + 1;
    if (left + window->width() < AvailableScreenGeometry().right())
        window->move(left, source.geometry().top());
}

void TImageWindow::doCommandLinked_Fourier_Transform()
{
    const bool isPlain = image->GetType() == Code("imag"), isMember = image->GetType() == Code("stkI");
    if (!selection && !isPlain && !isMember)
        return;
    const TRef<TImage> transform = CopySelected(*this, false);
    if (!transform)
        return;
    transform->FFT();
    transform->SetName("Linked Fourier Transform of " + image->name);
    transform->Show();
    auto *const window = dynamic_cast<TImageWindow *>(transform->widget);
    if (!window)
        return;
    PlaceBeside(window, *this);
    if (selection || isMember) {
        LinkListeners(this, window, Code("Lfft"));
    } else {
        LinkListeners(window, this, Code("Lfft"));
        window->ListenTo(Code("cMsk"));
    }
}
