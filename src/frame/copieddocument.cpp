/*
 * Puts whole stacks on the clipboard in the guise of one image, and opens copies of what lies
 * there. ShowCopiedDocument finds out the kind of the item and hands stacks and volumes to
 * ShowCopy. What is pasted is a copy, so changes to it don't reach the clipboard.
 */
#include "frame/copieddocument.h"

#include "core/clipboard.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"

namespace {

class TCopiedStack : public TStackImage {
public:
    // The base is built before the member, so the reference is still full when currentImage is
    // read and is moved only afterwards. The stack must have a current image.
    explicit TCopiedStack(TRef<TImageStack> copied)
        : TStackImage(*copied->currentImage, nullptr), whole(std::move(copied))
    {
    }
    const TRef<TImageStack> whole;
};

} // namespace

TObject *NewCopiedStack(TRef<TImageStack> stack)
{
    return new TCopiedStack(std::move(stack));
}

bool ShowCopiedDocument()
{
    TObject *const copied = InternalClipboard.OldestItem();
    // The stack has to be tested first: it is an image too, and the last test would paste its
    // shown image alone. A null item fails all three casts and gives false.
    if (const auto *const stack = dynamic_cast<TCopiedStack *>(copied)) {
        ShowCopy(*stack->whole);
    } else if (const auto *const volume = dynamic_cast<TImage3D *>(copied)) {
        ShowCopy(*volume);
    } else if (const auto *const source = dynamic_cast<TImage *>(copied)) {
        const auto copy = TRef<TImage>::Adopt(new TImage(*source));
        copy->SetDisplayRangeMode(0);
        copy->SetName("untitled");
        copy->Show();
    } else {
        return false;
    }
    return true;
}

void ShowCopy(TImageStack &stack)
{
    const auto copy = TRef<TImageStack>::Adopt(new TImageStack(stack));
    copy->SetName("untitled");
    copy->Show();
}

void ShowCopy(const TImage3D &volume)
{
    const auto copy = TRef<TImage3D>::Adopt(new TImage3D(volume));
    copy->SetTitle("untitled");
    copy->Show();
}
