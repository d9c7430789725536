#pragma once

#include <functional>

class QObject;

/// Marks that a job runs that takes long and lets events through.
///
/// A job that is started from within the events of a running one is refused: its
/// guard is false, and the user has been told. Jobs that a running job starts
/// itself, as a script does, belong to it. The stop flag is cleared when the
/// outermost job starts.
class TJobGuard {
public:
    /// What the user can do beside its progress window. A job that works on what lies over an image
    /// blocks the others, where he could delete it.
    enum TWindows { kUsable, kBlocked };
    explicit TJobGuard(TWindows windows = kUsable);
    ~TJobGuard();
    TJobGuard(const TJobGuard &) = delete;
    TJobGuard &operator=(const TJobGuard &) = delete;
    explicit operator bool() const { return mStarted; }

    /// For a command that asks before it works: false, and the user has been told, when its
    /// guard would be refused now.
    static bool MayStart();
    static bool IsRunning();
    static bool BlocksWindows();
    /// Whether the caller comes in through events that a running job has let
    /// through: a command, or the user who closes a window.
    static bool IsInterrupted();
    /// Runs the action as soon as no job runs, from the event loop, unless the
    /// context has died by then. Windows close and documents go this way.
    static void WhenIdle(QObject *context, std::function<void()> action);

private:
    bool mStarted;
    bool mBlocks;
};
