/*
 * Sees the events of the application before their targets do, remembers the last key release, and
 * compares it with the next press to tell a held key from a new one.
 */
#include "frame/keywatch.h"

#include <QAction>
#include <QKeyEvent>

namespace {
bool Held = false;
}

TKeyWatch::TKeyWatch(QObject *application) : QObject(application)
{
    application->installEventFilter(this);
}

bool TKeyWatch::IsHeld()
{
    return Held;
}

bool TKeyWatch::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyRelease: {
        const auto &release = *static_cast<QKeyEvent *>(event);
        mKey = release.key();
        mTime = release.timestamp();
        return false;
    }
    case QEvent::ShortcutOverride: { // the first to tell of a press
        const auto &press = *static_cast<QKeyEvent *>(event);
        // A release and a press of the same key, both stamped 5000, count as held; a stamp of 0
        // proves nothing.
        Held = press.isAutoRepeat() || (press.key() == mKey && press.timestamp() == mTime && mTime > 0);
        return false;
    }
    case QEvent::Shortcut: {
        const auto *const action = qobject_cast<QAction *>(watched);
        // True stops the shortcut before the action sees it.
        return Held && action && !action->autoRepeat();
    }
    default:
        return false;
    }
}
