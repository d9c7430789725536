#pragma once

#include <QList>
#include <QObject>
#include <QPointer>

class TWindow;

/// The graphs that the runs of one script window have opened, which owns this. Its next run
/// measures what was in front before them, until the user clicks one: else a script that shows
/// a curve of the front image would go on with that curve. For all others they are in front.
class TShownCurves : public QObject {
public:
    /// As long as it lives, the script runs.
    class TRun {
    public:
        explicit TRun(TShownCurves &curves);
        ~TRun();

    private:
        TShownCurves &mCurves;
        const QPointer<TWindow> mGraph, mWindow; ///< in front when it began
        const QList<TWindow *> mOpen;
    };
    /// The user is at the script again: what comes to the front from now on is his choice.
    void ScriptActivated() { mIsChoice = true; }

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    QList<QPointer<TWindow>> mGraphs;
    QPointer<TWindow> mMeasured; ///< in front of the last run
    bool mIsChoice = false;
};
