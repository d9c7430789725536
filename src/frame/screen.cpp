#include "frame/screen.h"

#include "frame/floatingwindow.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>

QRect AvailableScreenGeometry()
{
    return QGuiApplication::primaryScreen()->availableGeometry();
}

QSize AvailableScreenSize()
{
    return AvailableScreenGeometry().size();
}

QRect RoomForWindows()
{
    QRect room = AvailableScreenGeometry();
    const int edge = room.left();
    for (const TFloatingWindow *window : TFloatingWindow::All()) {
        const QRect place = window->frameGeometry();
        if (window->isVisible() && place.left() < edge + place.width())
            room.setLeft(std::max(room.left(), place.right() + 1));
    }
    return room;
}

void MoveIntoRoom(QWidget *window)
{
    constexpr QSize frame(8, 36); // around the window; not known before it is shown
    const QRect room = RoomForWindows();
    const QSize least = window->minimumSizeHint().expandedTo(window->minimumSize());
    window->resize(window->size().boundedTo(room.size() - frame).expandedTo(least)); // as it will be
    const QPoint last = room.bottomRight() - QPoint(window->width(), window->height())
                        - QPoint(frame.width(), frame.height());
    window->move(std::max(std::min(window->x(), last.x()), room.left()),
                 std::max(std::min(window->y(), last.y()), room.top()));
}

void SetWindowPosition(QWidget *window, const QPoint &position)
{
    window->move(position);
    // The toolkit doesn't know the frame of a window that has only just been shown. The
    // window manager does.
    if (QWindow *const handle = window->windowHandle())
        handle->setFramePosition(position);
}

bool PlaceBeside(QWidget *window, const QWidget &source)
{
    const int left = source.frameGeometry().right() + 1;
    if (left + window->width() >= AvailableScreenGeometry().right())
        return false;
    window->move(left, source.geometry().top());
    return true;
}

void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height)
{
    widget->setGeometry({widget->geometry().topLeft(), QSize(width, height)});
}
