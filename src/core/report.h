#pragma once

#include <QStringList>

#include <atomic>
#include <memory>

// What code without windows tells the user while it works: messages, the log, the
// progress of long jobs. All of it goes to the installed host (core/host.h).
//
// Inside parallel work (core/parallel.h), on the calling thread as on the others,
// messages, log texts and events wait until all threads have joined; equal messages
// are shown once.

/// What went wrong, in a box with an OK button. A command drops its result then, and a
/// script fails with the text.
void ShowMessage(const QString &text);
/// What the user should know of work that goes on: a box too, but a line of the log while
/// a script runs, so that nothing waits for a click.
void ShowNotice(const QString &text);

/// Keeps what the code that it stands beside tells, equal texts once, for a caller who has
/// more to say of a failure. What nobody takes is shown at the end. It stands outside of
/// parallel work, whose messages reach it when the threads have joined.
class TMessageCollector {
public:
    TMessageCollector();
    ~TMessageCollector();
    TMessageCollector(const TMessageCollector &) = delete;
    TMessageCollector &operator=(const TMessageCollector &) = delete;
    QStringList Take();                               ///< what went wrong
    bool IsEmpty() const { return mTexts.isEmpty(); } ///< nothing has
    void DropNotices() { mNotices.clear(); }

private:
    friend void ShowMessage(const QString &text);
    friend void ShowNotice(const QString &text);
    QStringList mTexts, mNotices;
    TMessageCollector *mOuter;
};
/// Notices go into the log as long as it lives.
class TNoticesInLog {
public:
    TNoticesInLog();
    ~TNoticesInLog();
    TNoticesInLog(const TNoticesInLog &) = delete;
    TNoticesInLog &operator=(const TNoticesInLog &) = delete;

private:
    bool mBefore;
};
/// Everything reaches the user at once, in boxes, as long as it lives: what is told has
/// nothing to do with the code that collects messages further out.
class TDirectMessages {
public:
    TDirectMessages();
    ~TDirectMessages();
    TDirectMessages(const TDirectMessages &) = delete;
    TDirectMessages &operator=(const TDirectMessages &) = delete;

private:
    TMessageCollector *mOuter;
    bool mNoticesInLog;
};
void WriteToLog(const QString &text);     ///< unchanged; nothing without a log window
void PrintToLog(const QString &text);     ///< opens the log, adds a line end

void ProcessEvents();                     ///< all that wait
void ProcessEventsIfDue();                ///< for loops: at most every 20 ms

/// The program-wide progress bar, in percent; updating lets events through.
void OpenProgressWindow(const QString &title);
void UpdateProgressWindow(int percent, const QString &title = {});
void CloseProgressWindow();

/// Progress of one job. It closes with its owner.
class TProgressReporter {
public:
    virtual ~TProgressReporter() = default;
    /// Fraction 0 … 1, below 0 when unknown. True when the user stopped the job.
    virtual bool Report(float fraction, const QString &text = {}) = 0;
};
std::unique_ptr<TProgressReporter> NewProgressReporter(const QString &title);
/// The same for a job that is mostly short: nothing shows in its first half second.
std::unique_ptr<TProgressReporter> NewLateProgressReporter(const QString &title);

/// Set by every Stop button, polled by long loops, cleared when a job starts
/// and when it honours it.
extern std::atomic<bool> StopFlag;

/// Shows what parallel work has left. Called when its threads have joined.
void ShowPendingMessages();
