#include "imagewindow/commands.h"

#include "displayobjects/selection.h"
#include "imagewindow/imagewindow.h"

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
    if (selection || isMember) {
        LinkListeners(this, window, Code("Lfft"));
    } else {
        LinkListeners(window, this, Code("Lfft"));
        window->ListenTo(Code("cMsk"));
    }
}
