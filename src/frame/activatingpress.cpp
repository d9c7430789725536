/*
 * Filters the application's events to swallow the left click that activated a window, if it hits a
 * canvas or drawing area. An activation is remembered for a short time; a press within it is
 * taken, and then the moves and the release that belong to it.
 */
#include "frame/activatingpress.h"

#include "core/programstate.h"
#include "frame/drawingarea.h"
#include "frame/floatingwindow.h"
#include "frame/window.h"

#include <QMouseEvent>

#include <utility>

TActivatingPress::TActivatingPress(QObject *application) : QObject(application)
{
    constexpr int kLongest = 150; // ms between the keyboard and the press
    mNow.setSingleShot(true);
    mNow.setInterval(kLongest);
    connect(&mNow, &QTimer::timeout, this, [this] { mActivated = nullptr; });
    application->installEventFilter(this);
}

bool TActivatingPress::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::WindowActivate: {
        // Child widgets and other objects can get this event too; they must not change mIsPalette.
        if (!watched->isWidgetType() || !static_cast<QWidget *>(watched)->isWindow())
            return false;
        // Who has chosen a tool goes on in the window that he works in.
        const bool fromPalette = std::exchange(mIsPalette, qobject_cast<TFloatingWindow *>(watched));
        auto *const window = qobject_cast<TWindow *>(watched);
        if (window && !(fromPalette && window == FrontWindow)) {
            mActivated = window;
            mNow.start();
        }
        return false;
    }
    case QEvent::MouseButtonPress:
        if (mActivated && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton
            && (qobject_cast<TCanvas *>(watched) || qobject_cast<TDrawingArea *>(watched))
            && static_cast<QWidget *>(watched)->window() == mActivated) {
            // Remembered so that the widget doesn't get moves or a release for a press it never
            // saw.
            mPressed = watched;
            mActivated = nullptr;
            return true;
        }
        return false;
    case QEvent::MouseMove:
        return watched == mPressed;
    case QEvent::MouseButtonRelease: {
        const bool isOurs = watched == mPressed;
        mPressed = nullptr;
        return isOurs;
    }
    default:
        return false;
    }
}
