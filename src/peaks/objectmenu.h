#pragma once

class QAction;
class QMenu;
class QPoint;
class TObject;

/// Shows the menu of a display object and waits for the choice. None when nothing was
/// chosen, or when the object has gone while the menu was open.
QAction *ChooseFromMenu(QMenu &menu, const QPoint &globalPoint, const TObject *object);
