#include "frame/screen.h"

#include "frame/floatingwindow.h"

#include <QApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <initializer_list>
#include <vector>

namespace {

/// Around the content of a window; not known before it is shown.
constexpr QMargins kFrame(4, 32, 4, 4);

QRect RoomBeyond(Qt::Edge side, const QRect &place)
{
    QRect room = RoomForWindows();
    switch (side) {
    case Qt::LeftEdge: room.setRight(place.left() - 1); break;
    case Qt::RightEdge: room.setLeft(place.right() + 1); break;
    case Qt::TopEdge: room.setBottom(place.top() - 1); break;
    case Qt::BottomEdge: room.setTop(place.bottom() + 1); break;
    }
    return room.marginsRemoved(kFrame);
}

/// What else the user looks at there.
std::vector<const QWidget *> WindowsIn(const QRect &room, const QRect &place, const QWidget *window)
{
    std::vector<const QWidget *> found;
    for (const QWidget *const other : QApplication::topLevelWidgets()) {
        const QRect frame = other->frameGeometry();
        if (other != window && other->isVisible() && !other->isMinimized() && other->windowType() == Qt::Window
            && frame.intersects(room) && !frame.intersects(place))
            found.push_back(other);
    }
    return found;
}

/// What is left below or to the right of the others, or all of it when the window would lose too
/// much there.
QRect FreePart(const QRect &room, const QRect &place, const QWidget *window, const QSize &least)
{
    QRect below = room, beyond = room;
    for (const QWidget *const other : WindowsIn(room, place, window)) {
        const QRect frame = other->frameGeometry();
        below.setTop(std::max(below.top(), frame.bottom() + 1 + kFrame.top()));
        beyond.setLeft(std::max(beyond.left(), frame.right() + 1 + kFrame.left()));
    }
    const auto areaIn = [window, &least](const QRect &part) {
        const QSize size = window->size().boundedTo(part.size());
        return size.expandedTo(least) == size ? size.width() * size.height() : 0;
    };
    const QRect &free = areaIn(beyond) > areaIn(below) ? beyond : below;
    return 2 * areaIn(free) > areaIn(room) ? free : room;
}

/// On the side where it keeps most of its size, the first of equal ones.
bool PlaceBeyond(std::initializer_list<Qt::Edge> sides, const QRect &place, QWidget *window)
{
    const QSize least = QSize(300, 200).boundedTo(window->size());
    QRect best, bestRoom;
    for (const Qt::Edge side : sides) {
        const QRect room = FreePart(RoomBeyond(side, place), place, window, least);
        const QSize size = window->size().boundedTo(room.size());
        if (size.expandedTo(least) != size || size.width() * size.height() <= best.width() * best.height())
            continue;
        // As near to the place as it can be.
        best = {QPoint(std::clamp(place.left(), room.left(), room.right() + 1 - size.width()),
                       std::clamp(place.top(), room.top(), room.bottom() + 1 - size.height())),
                size};
        bestRoom = room;
    }
    if (best.isEmpty())
        return false;
    // Not right over another one, whose title would be hidden, too.
    const std::vector<const QWidget *> others = WindowsIn(best, place, window);
    const auto isCovered = [&best](const QWidget *other) {
        return (other->geometry().topLeft() - best.topLeft()).manhattanLength() < kFrame.top();
    };
    while (best.height() > least.height() && std::any_of(others.begin(), others.end(), isCovered))
        best = best.translated(0, kFrame.top()).intersected(bestRoom);
    window->setGeometry(best);
    return true;
}

} // namespace

QRect AvailableScreenGeometry()
{
    return QGuiApplication::primaryScreen()->availableGeometry();
}

QSize AvailableScreenSize()
{
    return AvailableScreenGeometry().size();
}

QPoint OnMainScreen(int x, int y)
{
    return QGuiApplication::primaryScreen()->geometry().topLeft() + QPoint(x, y);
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
    constexpr QSize frame(kFrame.left() + kFrame.right(), kFrame.top() + kFrame.bottom());
    const QRect room = RoomForWindows();
    const QSize least = window->minimumSizeHint().expandedTo(window->minimumSize());
    window->resize(window->size().boundedTo(room.size() - frame).expandedTo(least)); // as it will be
    const QPoint last = room.bottomRight() - QPoint(window->width(), window->height())
                        - QPoint(frame.width(), frame.height());
    // The place of a window that is known to the system, and has no frame yet, is that of its content.
    const bool isContent = window->windowHandle() && window->pos() == window->geometry().topLeft();
    const QPoint first = isContent ? room.marginsRemoved(kFrame).topLeft() : room.topLeft();
    window->move(std::max(std::min(window->x(), last.x()), first.x()),
                 std::max(std::min(window->y(), last.y()), first.y()));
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
    QRect place = source.frameGeometry();
    place.setTop(source.geometry().top()); // the new window has no frame yet, which counts from its content
    return PlaceBeyond({Qt::RightEdge, Qt::LeftEdge}, place, window);
}

bool PlaceAround(QWidget *window, const QRect &place)
{
    return PlaceBeyond({Qt::BottomEdge, Qt::TopEdge, Qt::RightEdge, Qt::LeftEdge}, place, window);
}

void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height)
{
    widget->setGeometry({widget->geometry().topLeft(), QSize(width, height)});
}
