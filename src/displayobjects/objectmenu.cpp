/*
 * Notes where a display object lives before its menu opens and looks it up again afterwards, so
 * that a choice for an object that has gone is dropped.
 */
#include "displayobjects/objectmenu.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/object.h"

#include <QMenu>

TObjectWatch::TObjectWatch(const TObject *object)
    : mObject(object), mView(object->ownerList ? object->widget : nullptr),
      mWidget(mView ? mView->Widget() : nullptr)
{
}

bool TObjectWatch::IsThere() const
{
    if (!mView)
        return true;
    // QPointer turns null when the widget is deleted; mView isn't used after that.
    const TDisplayObjectList *const objects = mWidget ? mView->DisplayObjects() : nullptr;
    return objects && objects->IndexOf(mObject) >= 0;
}

QAction *ChooseFromMenu(QMenu &menu, const QPoint &globalPoint, const TObject *object)
{
    const TObjectWatch watch(object);
    QAction *const chosen = RunMenu(menu, globalPoint);
    return watch.IsThere() ? chosen : nullptr;
}
