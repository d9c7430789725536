#include "core/job.h"

#include "core/host.h"

#include <QPointer>
#include <QTimer>

#include <utility>
#include <vector>

namespace {

int Depth = 0, Blocking = 0;
int Jobs = 0;        // that have started, without those that belong to others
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
        ++Jobs;
        EventsOfJob = EventDepth();
        StopFlag = false;
    }
}

TJobGuard::~TJobGuard()
{
    Blocking -= mBlocks;
    if (!mStarted || --Depth > 0)
        return;
    for (TWaiting &waiting : std::exchange(Waiting, {}))
        if (waiting.context)
            QTimer::singleShot(0, waiting.context, std::move(waiting.action));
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
    return IsRunning() && EventDepth() > EventsOfJob;
}

bool TJobGuard::IsAtWork()
{
    return IsRunning() && !IsInterrupted();
}

void TJobGuard::WhenDone(QObject *context, std::function<void()> action)
{
    const int job = IsAtWork() ? Jobs : 0;
    const auto whenDone = [=, action = std::move(action)] {
        if (IsRunning() && job == Jobs)
            Waiting.push_back({context, action});
        else
            action();
    };
    QMetaObject::invokeMethod(context, whenDone, Qt::QueuedConnection);
}

void TJobGuard::WhenIdle(QObject *context, std::function<void()> action)
{
    // Another job may have started before the event loop comes round.
    const auto whenIdle = [context, action = std::move(action)] {
        if (IsRunning())
            WhenIdle(context, action);
        else
            action();
    };
    if (IsRunning())
        Waiting.push_back({context, whenIdle});
    else
        QTimer::singleShot(0, context, whenIdle);
}
