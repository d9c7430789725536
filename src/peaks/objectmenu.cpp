#include "peaks/objectmenu.h"

#include "core/lists.h"
#include "core/object.h"

#include <QMenu>
#include <QPointer>

QAction *ChooseFromMenu(QMenu &menu, const QPoint &globalPoint, const TObject *object)
{
    const TView *view = object->View();
    const QPointer<QWidget> widget = view ? view->Widget() : nullptr;
    QAction *const chosen = menu.exec(globalPoint);
    if (!view)
        return chosen;
    // A script or another window may have removed the object, or closed its window.
    const TDisplayObjectList *objects = widget ? view->DisplayObjects() : nullptr;
    return objects && objects->IndexOf(object) >= 0 ? chosen : nullptr;
}
