#pragma once

#include <QObject>

class QAction;

/// Keeps held keys from actions that should run once. X tells of a held key as if it were let go and
/// pressed again at the same moment, which the toolkit often takes for a new press. Quick presses look
/// the same when a slow line delivers them together, and the toolkit takes those for a held key: how
/// long the key has been down tells them apart. The program has one, which watches all events.
class TKeyWatch : public QObject {
public:
    explicit TKeyWatch(QObject *application);
    bool eventFilter(QObject *watched, QEvent *event) override;

    static void RunOnce(QAction &action); ///< for each press, however long that lasts
    static bool IsHeld(); ///< whether the last press came from a key that was down already
    static bool Stops(const QObject &action); ///< now

private:
    int mKey = 0; ///< let go last
    unsigned long mTime = 0;
    unsigned long mSince = 0; ///< the first of the presses that follow each other without a pause
};
