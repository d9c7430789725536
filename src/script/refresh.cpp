#include "script/refresh.h"

#include "core/lists.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "frame/window.h"
#include "script/imagevalues.h"

#include <QCoreApplication>

#include <algorithm>
#include <functional>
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
    auto *const window = dynamic_cast<TWindow *>(image.widget);
    if (window)
        return window->Redraw(); // which fits the window and tells the tools too
    image.UpdateDisplay(true);
    image.UpdateWidget();
}

namespace {

/// Runs what makes the section anew. Its window makes the picture, once.
void RefreshSection(TImage3D &volume, const std::function<void()> &attach)
{
    TImage &section = *volume.SectionImage();
    const bool isShown = std::exchange(section.shown, false);
    attach();
    section.shown = isShown;
    RefreshShown(section);
}

} // namespace

void RefreshShown(TImage3D &volume)
{
    if (volume.widget)
        RefreshSection(volume, [&volume] { volume.SetSection(volume.currentSection); });
}

void RefreshVoxels(TImage3D &volume)
{
    if (volume.widget)
        RefreshSection(volume, [&volume] { volume.UpdateSectionImage(); });
    else
        volume.UpdateSectionImage();
}

namespace {

/// Those whose windows show older values.
struct TWaiting {
    std::vector<TRef<TImage>> images;
    std::vector<TRef<TImage3D>> volumes;
};
TWaiting UntilEvents, UntilRunEnds;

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

void PixelChanged(TImage &image)
{
    image.ValuesChanged();
    if (image.widget)
        AddOnce(UntilRunEnds.images, image);
}

void VoxelChanged(TImage3D &volume)
{
    volume.modified = true;
    if (volume.widget)
        AddOnce(UntilRunEnds.volumes, volume);
}

void RefreshAfterRun()
{
    for (const TRef<TImage> &image : std::exchange(UntilRunEnds.images, {}))
        Wait(UntilEvents.images, *image);
    for (const TRef<TImage3D> &volume : std::exchange(UntilRunEnds.volumes, {}))
        Wait(UntilEvents.volumes, *volume);
}

void FreeClosed(TWindow &window)
{
    QCoreApplication::sendPostedEvents(&window, QEvent::DeferredDelete);
}
