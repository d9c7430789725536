#include "frame/keywatch.h"

#include <QAction>
#include <QKeyEvent>

namespace {
bool Held = false;
constexpr char kRunsOnce[] = "runsOnce"; // the toolkit's own mark would stop quick presses, too
} // namespace

TKeyWatch::TKeyWatch(QObject *application) : QObject(application)
{
    application->installEventFilter(this);
}

void TKeyWatch::RunOnce(QAction &action)
{
    action.setProperty(kRunsOnce, true);
}

bool TKeyWatch::IsHeld()
{
    return Held;
}

bool TKeyWatch::Stops(const QObject &action)
{
    return Held && action.property(kRunsOnce).toBool();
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
        const bool followsAtOnce =
            press.isAutoRepeat() || (press.key() == mKey && press.timestamp() == mTime && mTime > 0);
        if (!followsAtOnce)
            mSince = press.timestamp();
        constexpr int kShortest = 150; // ms until keys repeat
        Held = followsAtOnce && press.timestamp() >= mSince + kShortest;
        return false;
    }
    case QEvent::Shortcut:
        return Stops(*watched);
    default:
        return false;
    }
}
