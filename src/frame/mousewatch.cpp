/*
 * Filters the events of all widgets and swallows a mouse event by returning true. The handlers
 * leave marks for later events: an activation sets mActivated for 150 ms, a left press into that
 * window's picture turns it into mPressed, and moves of that widget are then swallowed up to the
 * release. The place of the last right press judges moves in menus, and the place of the last
 * scrolling judges the wheel over boxes.
 */
#include "frame/mousewatch.h"

#include "core/programstate.h"
#include "frame/drawingarea.h"
#include "frame/floatingwindow.h"
#include "frame/window.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QMenu>
#include <QMouseEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>

#include <utility>

namespace {

bool IsNear(const QPoint &place, const QPoint &other)
{
    // Manhattan length: with a drag distance of 10, an offset of 4 and 5 is near and one of 5 and
    // 5 is not.
    return (place - other).manhattanLength() < QApplication::startDragDistance();
}

bool TurnsWithWheel(const QObject &control)
{
    return qobject_cast<const QAbstractSpinBox *>(&control) || qobject_cast<const QComboBox *>(&control)
           || qobject_cast<const QSlider *>(&control) || qobject_cast<const TDrawingArea *>(&control);
}

} // namespace

TMouseWatch::TMouseWatch(QObject *application) : QObject(application)
{
    constexpr int kLongest = 150; // ms between the keyboard and the press
    mNow.setSingleShot(true);
    mNow.setInterval(kLongest);
    connect(&mNow, &QTimer::timeout, this, [this] { mActivated = nullptr; });
    application->installEventFilter(this);
}

bool TMouseWatch::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType())
        return false;
    switch (event->type()) {
    case QEvent::WindowActivate:
        Activated(*static_cast<QWidget *>(watched));
        return false;
    case QEvent::MouseButtonPress:
        return TakesPress(*watched, *static_cast<QMouseEvent *>(event));
    case QEvent::MouseMove:
        return TakesMove(*watched, *static_cast<QMouseEvent *>(event));
    // Any release clears mPressed, but it is swallowed only at the widget that lost its press.
    case QEvent::MouseButtonRelease:
        return std::exchange(mPressed, nullptr) == watched;
    case QEvent::Polish: // the wheel alone would give them the keyboard
        if (auto *const control = static_cast<QWidget *>(watched);
            TurnsWithWheel(*control) && control->focusPolicy() == Qt::WheelFocus)
            control->setFocusPolicy(Qt::StrongFocus);
        return false;
    case QEvent::Wheel:
        return TakesWheel(*watched, *static_cast<QWheelEvent *>(event));
    default:
        return false;
    }
}

void TMouseWatch::Activated(QWidget &window)
{
    // Qt hands the activation on to the child widgets, and one of those would set mIsPalette back
    // to false.
    if (!window.isWindow())
        return;
    // Who has chosen a tool goes on in the window that he works in.
    const bool fromPalette = std::exchange(mIsPalette, qobject_cast<TFloatingWindow *>(&window));
    // After a palette, a window other than FrontWindow still counts, so its first press is taken.
    if (qobject_cast<TWindow *>(&window) && !(fromPalette && &window == FrontWindow)) {
        mActivated = &window;
        mNow.start();
    }
}

bool TMouseWatch::TakesPress(QObject &watched, const QMouseEvent &press)
{
    if (press.button() == Qt::RightButton)
        mMenuPress = press.globalPos();
    // A press 100 ms after the activation is taken, one after 200 ms gets through, and one on a
    // button leaves mActivated to the timer.
    if (!mActivated || press.button() != Qt::LeftButton
        || !(qobject_cast<TCanvas *>(&watched) || qobject_cast<TDrawingArea *>(&watched))
        || static_cast<QWidget &>(watched).window() != mActivated)
        return false;
    mPressed = &watched;
    mActivated = nullptr;
    return true;
}

bool TMouseWatch::TakesMove(QObject &watched, const QMouseEvent &move) const
{
    return &watched == mPressed
           || (qobject_cast<QMenu *>(&watched) && (move.buttons() & Qt::RightButton)
               && IsNear(move.globalPos(), mMenuPress));
}

bool TMouseWatch::TakesWheel(QObject &watched, QWheelEvent &wheel)
{
    const QPoint place = wheel.globalPosition().toPoint();
    const auto *const area = qobject_cast<QScrollArea *>(watched.parent());
    // An area with nothing to scroll notes no place.
    if (area && &watched == area->viewport() && area->verticalScrollBar()->maximum() > 0 && wheel.angleDelta().y() != 0)
        mScrolled = place;
    if (!TurnsWithWheel(watched) || !IsNear(place, mScrolled))
        return false;
    wheel.ignore(); // then the window gets it
    return true;
}
