/*
 * Brings windows up to date after a script has changed pixels, either at once or with later events
 * when nobody listens for derived values. Volumes are shown through their section image, so they
 * end in the same path as plain images.
 */
#include "script/refresh.h"

#include "core/lists.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "frame/window.h"
#include "script/imagevalues.h"

#include <QCoreApplication>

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
    // The list is read afresh on each turn, because removal changes it.
    while (TObject *const object = view->DisplayObjects() ? view->DisplayObjects()->OldestItem() : nullptr)
        view->RemoveDisplayObject(object);
}

void RefreshShown(TImage &image)
{
    if (!image.widget)
        return;
    // Comes before the picture is rebuilt, so nothing placed for the old size is drawn over the
    // new one.
    if (image.frameChanged) // another size
        DropDrawnObjects(image);
    image.UpdateDisplay();
    image.ShowNewValues();
}

void RefreshShown(TImage3D &volume)
{
    if (volume.widget)
        RefreshShown(*volume.SectionImage());
}

void RefreshSoon(TImage &image)
{
    // Values of others follow: of a linked transform, or of profiles. The script may read them next.
    const auto *const view = dynamic_cast<const TCommander *>(image.widget);
    if (view && (view->HasListenerFor(Code("Lfft")) || view->HasListenerFor(Code("chIM"))))
        image.ShowNews();
    else
        image.ShowSoon();
}

void FreeClosed(TWindow &window)
{
    // Other posted events of the window stay queued.
    QCoreApplication::sendPostedEvents(&window, QEvent::DeferredDelete);
}
