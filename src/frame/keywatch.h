#pragma once

#include <QObject>

/// Keeps held keys from actions that don't repeat. X tells of a held key as if it were let go and
/// pressed again at the same moment, which the toolkit often takes for a new press. The program has
/// one, which watches all events.
class TKeyWatch : public QObject {
public:
    explicit TKeyWatch(QObject *application);
    bool eventFilter(QObject *watched, QEvent *event) override;

    static bool IsHeld(); ///< whether the last press came from a key that was down already

private:
    int mKey = 0; ///< let go last
    unsigned long mTime = 0;
};
