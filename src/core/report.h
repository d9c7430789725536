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

void ShowMessage(const QString &text);    ///< box with an OK button
/// Keeps the messages of the code that it stands beside for a caller who has more
/// to say, equal ones once. What nobody takes is shown at the end. It stands outside of
/// parallel work, whose messages reach it when the threads have joined.
class TMessageCollector {
public:
    TMessageCollector();
    ~TMessageCollector();
    TMessageCollector(const TMessageCollector &) = delete;
    TMessageCollector &operator=(const TMessageCollector &) = delete;
    QStringList Take();
    bool IsEmpty() const { return mTexts.isEmpty(); }

private:
    friend void ShowMessage(const QString &text);
    QStringList mTexts;
    TMessageCollector *mOuter;
};
/// Lets messages reach the user at once as long as it lives, past all collectors: what is
/// told is no failure of the code that they stand beside.
class TDirectMessages {
public:
    TDirectMessages();
    ~TDirectMessages();
    TDirectMessages(const TDirectMessages &) = delete;
    TDirectMessages &operator=(const TDirectMessages &) = delete;

private:
    TMessageCollector *mOuter;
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
