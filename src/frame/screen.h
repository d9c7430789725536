#pragma once

#include <QRect>

class QWidget;

// Where windows stand on the screen.

QRect AvailableScreenGeometry();
QSize AvailableScreenSize();
QPoint OnMainScreen(int x, int y); ///< from its corner; another screen may lie to its left or above
QRect RoomForWindows(); ///< beside the tool windows, which would hide menus
void MoveIntoRoom(QWidget *window); ///< before it is shown; one that is too large shrinks
void SetWindowPosition(QWidget *window, const QPoint &position); ///< of the frame, at once
// A new window stands where there is more room, beside others that stand there already, and shrinks
// to it. False, without a change, when that would leave next to nothing of it.
bool PlaceBeside(QWidget *window, const QWidget &source); ///< both are looked at together
bool PlaceAround(QWidget *window, const QRect &place); ///< of the screen, which stays free
void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height);
