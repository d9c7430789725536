#pragma once

#include <QPointer>
#include <QWidget>

class QAction;
class QMenu;
class QPoint;
class TObject;
class TView;

/// Tells whether a display object still exists after a menu or a dialog: a script or
/// another window may have removed it meanwhile, or closed its window. An object outside
/// the list of a view counts as existing.
class TObjectWatch {
public:
    explicit TObjectWatch(const TObject *object);
    bool IsThere() const;

private:
    const TObject *mObject;
    const TView *mView;
    QPointer<QWidget> mWidget;
};

/// Shows the menu of a display object and waits for the choice. None when nothing was
/// chosen, or when the object has gone while the menu was open.
QAction *ChooseFromMenu(QMenu &menu, const QPoint &globalPoint, const TObject *object);
