#pragma once

#include "core/report.h"
#include "frame/progresswindow.h"

#include <QElapsedTimer>

class QLabel;
class QProgressBar;

/// Progress with an estimate of the remaining time and a Stop button. Code below
/// this folder gets one through NewProgressReporter (core/host.h). It shows
/// itself; its maker deletes it.
class TTimeBar : public TJobWindow, public TProgressReporter {
    Q_OBJECT

public:
    explicit TTimeBar(const QString &message, QWidget *parent = nullptr);

    /// Fraction 0 … 1, exactly −1 when no estimate is possible. Lets events
    /// through, and shows at most five estimates a second.
    void Update(float fraction, const QString &message = {});
    bool Report(float fraction, const QString &text = {}) override;

    bool cancelled = false;

public slots:
    void cancel();
    void reject() override { cancel(); }

private:
    void ShowEstimate(float fraction);

    QLabel *mMessage, *mRemainingTime;
    QProgressBar *mBar;
    QElapsedTimer mSinceEstimate;
    qint64 mWorkingTime = 0; ///< ms
};
