#include "script/refresh.h"

#include "core/lists.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "frame/window.h"
#include "script/imagevalues.h"

#include <QCoreApplication>

#include <algorithm>
#include <utility>
#include <vector>

void RefreshObject(const TScriptVariable &value)
{
    if (TImage3D *const volume = value.Volume())
        RefreshShown(*volume);
    else if (TImage *const image = ShownImage(value))
        RefreshShown(*image);
}

void DropDrawnObjects(const TImage &image)
{
    TView *const view = image.widget;
    if (!view || view->Kind() != Code("iwnd")) // graphs have axes
        return;
    if (view->CurrentSelection())
        view->DropSelection();
    while (TObject *const object = view->DisplayObjects() ? view->DisplayObjects()->OldestItem() : nullptr)
        view->RemoveDisplayObject(object);
}

void RefreshShown(TImage &image)
{
    if (!image.widget)
        return;
    if (image.frameChanged) // another size
        DropDrawnObjects(image);
    image.UpdateDisplay();
    image.ShowNewValues();
}

void RefreshShown(TImage3D &volume)
{
    if (!volume.widget)
        return;
    volume.SetSection(volume.currentSection);
    RefreshShown(*volume.SectionImage());
}

void RefreshVoxels(TImage3D &volume)
{
    volume.UpdateSectionImage();
    if (volume.widget)
        RefreshShown(*volume.SectionImage());
}

namespace {

/// Those whose windows show older values.
struct {
    std::vector<TRef<TImage>> images;
    std::vector<TRef<TImage3D>> volumes;
} UntilEvents;
std::vector<TRef<TImage3D>> UntilRunEnds;

/// False when it is there already.
template<typename T>
bool AddOnce(std::vector<TRef<T>> &waiting, T &object)
{
    if (std::any_of(waiting.begin(), waiting.end(), [&](const TRef<T> &other) { return other.Get() == &object; }))
        return false;
    // A loop may show one image after the other; those whose windows have closed needn't stay.
    std::erase_if(waiting, [](const TRef<T> &other) { return !other->widget; });
    waiting.emplace_back(&object);
    return true;
}

template<typename T>
void Wait(std::vector<TRef<T>> &waiting, T &object)
{
    if (AddOnce(waiting, object)) // such events come before the next painting
        QMetaObject::invokeMethod(QCoreApplication::instance(), RefreshWaiting, Qt::QueuedConnection);
}

/// Whether values of other images follow: those of a linked transform, or of profiles. A script may read them next.
bool HasFollowers(const TView &view)
{
    const TDisplayObjectList *const objects = view.DisplayObjects();
    const bool isSection = view.ShownImage()->GetType() == Code("sect"); // linked by a selection only
    return (!view.CanBeLinked() && !(isSection && !view.CurrentSelection()))
           || (objects && objects->ContainsType(Code("trac")));
}

} // namespace

void RefreshLater(TImage &image)
{
    if (!image.widget || HasFollowers(*image.widget))
        return RefreshShown(image);
    Wait(UntilEvents.images, image);
}

void RefreshLater(TImage3D &volume)
{
    if (!volume.widget || HasFollowers(*volume.widget))
        return RefreshVoxels(volume);
    Wait(UntilEvents.volumes, volume);
}

void RefreshWaiting()
{
    for (const TRef<TImage> &image : std::exchange(UntilEvents.images, {}))
        RefreshShown(*image);
    for (const TRef<TImage3D> &volume : std::exchange(UntilEvents.volumes, {}))
        RefreshVoxels(*volume);
}

void VoxelChanged(TImage3D &volume)
{
    volume.modified = true;
    if (volume.widget)
        AddOnce(UntilRunEnds, volume);
}

void RefreshAfterRun()
{
    for (const TRef<TImage3D> &volume : std::exchange(UntilRunEnds, {}))
        Wait(UntilEvents.volumes, *volume);
}

void FreeClosed(TWindow &window)
{
    QCoreApplication::sendPostedEvents(&window, QEvent::DeferredDelete);
}
