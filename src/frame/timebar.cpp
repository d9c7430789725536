/*
 * A progress window that estimates the time left and lets the user stop the work. The working code
 * calls Report or Update again and again; each call first lets events through, then looks at
 * StopFlag, and only then changes the message, the bar and the estimate. The Stop key and the
 * closing of the dialog end in cancel(), which sets both StopFlag and cancelled, and Report hands
 * cancelled back to the worker.
 */
#include "frame/timebar.h"

#include "core/job.h"
#include "frame/windowhost.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

namespace {

constexpr int kEstimateInterval = 200; // ms
const char kNoEstimate[] = "No Time Estimate. Be Patient or Stop Execution";

QString DurationText(qint64 seconds)
{
    // 3725 seconds give 1 h, 2 min and 5 sec; leading units that are zero are left out.
    const long long hours = seconds / 3600, minutes = seconds / 60 % 60, rest = seconds % 60;
    if (hours > 0)
        return QString::asprintf(" %lldh %lldmin %lldsec", hours, minutes, rest);
    if (minutes > 0)
        return QString::asprintf(" %lldmin %lldsec", minutes, rest);
    return QString::asprintf(" %lldsec", rest);
}

} // namespace

TTimeBar::TTimeBar(const QString &message, QWidget *parent)
    : TJobWindow(parent), mMessage(new QLabel(message)), mRemainingTime(new QLabel(kNoEstimate)),
      mBar(new QProgressBar)
{
    setWindowTitle("Progress Window");
    // Qt heeds a change of modality only before the window is shown, so this comes ahead of
    // show().
    if (TJobGuard::BlocksWindows()) {
        setModal(true);
        // As a script has it, whose own key is blocked, too.
        new QShortcut(
            QKeySequence("Ctrl+."), this, [this] { cancel(); }, Qt::ApplicationShortcut);
    }
    mMessage->setObjectName("message");
    mMessage->setTextFormat(Qt::PlainText);
    mRemainingTime->setObjectName("remainingTime");
    mBar->setObjectName("progressBar");
    mBar->setRange(0, 100);
    mBar->setValue(0);

    auto *row = new QHBoxLayout;
    row->addWidget(mRemainingTime, 1);
    row->addWidget(NewStopButton("stop", "pushButton"));
    auto *column = new QVBoxLayout(this);
    column->addWidget(mMessage);
    column->addWidget(mBar);
    column->addLayout(row);
    setMinimumWidth(420);

    // Within a job the flag may hold a stop that the job hasn't seen yet.
    if (!TJobGuard::IsRunning())
        StopFlag = false;
    mSinceEstimate.start();
    show();
}

void TTimeBar::cancel()
{
    cancelled = true;
    StopFlag = true;
}

void TTimeBar::Update(float fraction, const QString &message)
{
    // Also before the first percent, or nobody could stop a slow start.
    ProcessEventsIfDue();
    // Tested after the events, since one of them may just have called cancel(). The flag can also
    // be set elsewhere, so cancelled follows it here.
    if (StopFlag) {
        cancelled = true;
        mMessage->setText("Operation has been Canceled by User");
        repaint();
        return;
    }
    if (!message.isEmpty())
        mMessage->setText(message);
    if (fraction == -1) {
        mRemainingTime->setText(kNoEstimate);
        mBar->setValue(0);
    } else if (int(fraction * 100) > 0 && mSinceEstimate.elapsed() >= kEstimateInterval) {
        // Reached from 1 percent on, which also keeps the division by the fraction away from zero.
        ShowEstimate(fraction);
    }
}

void TTimeBar::ShowEstimate(float fraction)
{
    mWorkingTime += mSinceEstimate.restart();
    // Assumes that the rest goes on at the average speed so far: a quarter done in 10000 ms gives
    // 0.75 * 10000 / 0.25 / 1000 = 30 seconds.
    const double remaining = (1 - fraction) * mWorkingTime / fraction / 1000;
    mRemainingTime->setText("Remaining Time: " + DurationText(qint64(remaining)));
    mBar->setValue(int(fraction * 100));
    repaint();
}

bool TTimeBar::Report(float fraction, const QString &text)
{
    // Update compares with exactly -1, so every negative fraction becomes that.
    Update(fraction < 0 ? -1 : fraction, text);
    return cancelled;
}

std::unique_ptr<TProgressReporter> TWindowHost::NewProgress(const QString &title)
{
    return std::make_unique<TTimeBar>(title);
}
