/*
 * Counts the nested jobs that guards stand for, tells a job's own calls from events let in
 * meanwhile by comparing event loop depths, and parks actions until the outermost guard ends.
 */
#include "core/job.h"

#include "core/host.h"

#include <QPointer>
#include <QTimer>

#include <utility>
#include <vector>

namespace {

int Depth = 0, Blocking = 0;
int EventsOfJob = 0; // event loops that the outermost job was started from

struct TWaiting {
    QPointer<QObject> context;
    std::function<void()> action;
};
std::vector<TWaiting> Waiting;

} // namespace

TJobGuard::TJobGuard(TWindows windows) : mStarted(MayStart()), mBlocks(mStarted && windows == kBlocked)
{
    Blocking += mBlocks;
    if (mStarted && Depth++ == 0) {
        EventsOfJob = EventDepth();
        StopFlag = false;
    }
}

TJobGuard::~TJobGuard()
{
    Blocking -= mBlocks;
    if (!mStarted || --Depth > 0)
        return;
    // The list is emptied before the loop, and each action goes through the event loop again, so a
    // job begun by then parks it once more.
    for (TWaiting &waiting : std::exchange(Waiting, {}))
        if (waiting.context)
            WhenIdle(waiting.context, std::move(waiting.action));
}

bool TJobGuard::MayStart()
{
    const bool may = !IsInterrupted();
    if (!may)
        ShowMessage("Another calculation is still running.\nPlease stop it or wait for its end.");
    return may;
}

bool TJobGuard::IsRunning()
{
    return Depth > 0;
}

bool TJobGuard::BlocksWindows()
{
    return Blocking > 0;
}

bool TJobGuard::IsInterrupted()
{
    // A job started at depth 1 may start others at depth 1, but a click handled at depth 2 counts
    // as interrupting.
    return IsRunning() && EventDepth() > EventsOfJob;
}

void TJobGuard::WhenIdle(QObject *context, std::function<void()> action)
{
    QTimer::singleShot(0, context, [context, action = std::move(action)] {
        if (IsRunning()) // perhaps another one by now
            Waiting.push_back({context, action});
        else
            action();
    });
}
