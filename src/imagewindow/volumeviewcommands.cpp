#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/commandtables.h"
#include "view3d/surfacedisplaywindow.h"
#include "view3d/volumewindow.h"
#include "volumes/sectiontransforms.h"

// Volumes, and stacks as volumes, in three dimensions.

namespace {

/// A copy of the volume that the image is a part of, or one of the images of its stack; none
/// for other images, and after a message for a stack of unequal ones.
TRef<TImage3D> CopyOfVolume(const TView &view)
{
    const TImage &image = *view.ShownImage();
    TRef<TImage3D> volume;
    if (const TImage3D *const shown = VolumeOf(image)) {
        volume = TRef<TImage3D>::Adopt(new TImage3D(*shown));
        volume->title = shown->title;
    } else if (TImageStack *const stack = StackOf(image)) {
        volume = TRef<TImage3D>::Adopt(new TImage3D(*stack));
        volume->title = stack->title;
        if (image.isComplex && !image.InRealSpace())
            CentreSections(*volume);
    }
    return volume && volume->voxels.count > 0 ? volume : nullptr;
}

void ShowSurface(TView &view)
{
    if (const TRef<TImage3D> volume = HasOpenGL(TDrawnBy::kTavro) ? CopyOfVolume(view) : nullptr)
        ShowIsoSurface(volume, view.ShownImage()->GetType() == Code("stkI"));
}

template<auto show, TDrawnBy drawnBy>
void Show(TView &view)
{
    if (const TRef<TImage3D> volume = HasOpenGL(drawnBy) ? CopyOfVolume(view) : nullptr)
        show(volume);
}

} // namespace

TCommandTable VolumeViewCommands()
{
    static const TCommand rows[] = {
        {"doCommandShowVolume", 0, 0, Show<ShowVolume, TDrawnBy::kGraph>},
        {"doCommandShowIsoSurface", 0, 0, ShowSurface},
        {"doCommandThresholdVolume", 0, 0, Show<ShowThresholdedSurface, TDrawnBy::kTavro>},
    };
    return rows;
}
