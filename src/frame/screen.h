#pragma once

#include <QRect>

class QWidget;

// Where windows stand on the screen.

QRect AvailableScreenGeometry();
QSize AvailableScreenSize();
QRect RoomForWindows(); ///< beside the tool windows, which would hide menus
void MoveIntoRoom(QWidget *window); ///< before it is shown; one that is too large shrinks
void SetWindowPosition(QWidget *window, const QPoint &position); ///< of the frame, at once
/// Puts a new window beside its source when the screen has room: both are looked at
/// together. It has no frame yet, which counts from its content.
bool PlaceBeside(QWidget *window, const QWidget &source);
void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height);
