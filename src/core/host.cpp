/*
 * Stands between the program and its user: free functions pass messages, questions, dialogs and
 * progress to the installed Host, whose base class answers on the console. What is said during
 * parallel work waits in Pending until ShowPendingMessages is called where the user may be
 * reached. TMessageCollector, TNoticesInLog and TDirectMessages redirect messages or notices while
 * they live; each keeps the former state and puts it back, so they must end in the reverse order
 * of their beginning. ProcessEvents, RunDialog and RunMenu raise the count that EventDepth
 * returns.
 */
#include "core/host.h"

#include "core/filenames.h"
#include "core/format.h"
#include "core/numbers.h"
#include "core/object.h"
#include "core/parallel.h"
#include "core/programstate.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QFileInfo>
#include <QMenu>
#include <QMutex>
#include <QStringList>
#include <QThread>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>

std::atomic<bool> StopFlag = false;

namespace {

Host ConsoleHost;
// Never null, as InstallHost puts ConsoleHost in the place of null; so the functions below call it
// without a test.
Host *InstalledHost = &ConsoleHost;

int Events = 0;
// The innermost collector, or null when messages go straight to the host.
TMessageCollector *Collector = nullptr;
bool NoticesInLog = false;

/// What parallel work wants to say.
struct TPending {
    // Guards the fields below, which several threads may fill at once.
    QMutex mutex;
    QStringList messages, notices;
    QString log;
    bool opensLog = false;
} Pending;

// A text that already waits is dropped, so that a hundred pieces of work that fail alike give one
// message.
void AppendOnce(QStringList &texts, const QString &text)
{
    if (!texts.contains(text))
        texts.append(text);
}

bool OnInterfaceThread()
{
    // Without an application object there is no interface thread to compare with, and any thread
    // passes.
    const QCoreApplication *application = QCoreApplication::instance();
    return !application || application->thread() == QThread::currentThread();
}

/// The calling thread works too: a box that it opened, or an event that it let through,
/// would meet images that the others still write.
bool MayReachUser()
{
    return OnInterfaceThread() && !IsParallelWorker();
}

// Shows nothing, but lets events through and then returns StopFlag, which one of them may have
// set.
class TSilentProgress : public TProgressReporter {
public:
    bool Report(float, const QString &) override
    {
        ProcessEventsIfDue();
        return StopFlag;
    }
};

// Asks for the real reporter in the first report after half a second, so that short work opens no
// window. Until then a report lets no events through and only returns StopFlag.
class TLateProgress : public TProgressReporter {
public:
    explicit TLateProgress(const QString &title) : mTitle(title) { mSinceStart.start(); }
    bool Report(float fraction, const QString &text) override
    {
        constexpr int kPatience = 500; // ms
        if (!mShown && mSinceStart.elapsed() > kPatience)
            mShown = NewProgressReporter(mTitle);
        return mShown ? mShown->Report(fraction, text) : bool(StopFlag);
    }

private:
    const QString mTitle;
    QElapsedTimer mSinceStart;
    std::unique_ptr<TProgressReporter> mShown;
};

QString Position(int x, int y)
{
    return QString("x = %1, y = %2\n").arg(x).arg(y);
}

} // namespace

// Returns null for the console host, so that the result can be given back later to restore what
// was there. Only the pointer is kept: the host must live until another one takes its place.
Host *InstallHost(Host *host)
{
    Host *const before = InstalledHost;
    InstalledHost = host ? host : &ConsoleHost;
    return before == &ConsoleHost ? nullptr : before;
}

void Host::Message(const QString &text)
{
    std::fprintf(stderr, "%s\n", qPrintable(text));
}

// Nobody is there to answer, so the accepting button counts as pressed, whatever the preset. With
// this version MayReplaceFiles agrees to replace files.
bool Host::Question(const QString &text, const QString &accept, const QString &, TDefaultButton)
{
    std::fprintf(stderr, "%s %s\n", qPrintable(text), qPrintable(accept));
    return true;
}

TSaveAnswer Host::SaveQuestion(const QString &text, QWidget *)
{
    std::fprintf(stderr, "%s Discard\n", qPrintable(text));
    return TSaveAnswer::kDiscard;
}

// Accepts the proposed value unchanged, so that the caller goes on with its default. Integer does
// the same.
bool Host::Number(const QString &, const QString &prompt, double &value, QWidget *)
{
    std::fprintf(stderr, "%s %g\n", qPrintable(prompt), value);
    return true;
}

bool Host::Integer(const QString &prompt, int &value, QWidget *)
{
    std::fprintf(stderr, "%s %d\n", qPrintable(prompt), value);
    return true;
}

// This and the next four functions answer as a cancelled dialog does, with false or an empty path.
bool Host::OpenPath(QString &)
{
    return false;
}

QString Host::OpenFile(const QString &, const QString &, const QString &)
{
    return {};
}

QString Host::OpenFolder(const QString &, const QString &)
{
    return {};
}

bool Host::SavePath(const QString &, const TSaveDialogSetup &, QString &)
{
    return false;
}

bool Host::SaveImagePath(const QString &, const std::vector<TFileFormat> &, QString &, int &)
{
    return false;
}

// Goes to stdout, while messages go to stderr, so that the two can be redirected apart. No line
// end is added.
void Host::Log(const QString &text)
{
    const QByteArray bytes = text.toUtf8();
    std::fwrite(bytes.constData(), 1, size_t(bytes.size()), stdout);
}

void Host::Events()
{
    QCoreApplication::processEvents();
}

std::unique_ptr<TProgressReporter> Host::NewProgress(const QString &)
{
    return std::make_unique<TSilentProgress>();
}

TMessageCollector::TMessageCollector() : mOuter(std::exchange(Collector, this)) {}

TMessageCollector::~TMessageCollector()
{
    // The outer collector has to be back first: ShowMessage and ShowNotice then hand the texts to
    // it or, if there is none, onwards. With this one still in place they would end in its own
    // lists and be lost with it.
    Collector = mOuter;
    for (const QString &text : Take())
        ShowMessage(text);
    for (const QString &text : mNotices)
        ShowNotice(text);
}

QStringList TMessageCollector::Take()
{
    // Leaves the list empty, so that the destructor doesn't show again what the caller took. The
    // notices stay.
    return std::exchange(mTexts, {});
}

TNoticesInLog::TNoticesInLog() : mBefore(std::exchange(NoticesInLog, true)) {}

TNoticesInLog::~TNoticesInLog()
{
    NoticesInLog = mBefore;
}

// Sets both redirections aside while it lives, so that a message reaches the host at once even
// inside a collector.
TDirectMessages::TDirectMessages()
    : mOuter(std::exchange(Collector, nullptr)), mNoticesInLog(std::exchange(NoticesInLog, false))
{
}

TDirectMessages::~TDirectMessages()
{
    Collector = mOuter;
    NoticesInLog = mNoticesInLog;
}

void ShowMessage(const QString &text)
{
    // The test comes before the look at Collector, which no lock guards: parallel work has to stay
    // away from it.
    if (!MayReachUser()) {
        QMutexLocker lock(&Pending.mutex);
        AppendOnce(Pending.messages, text);
    } else if (Collector) {
        AppendOnce(Collector->mTexts, text);
    } else {
        InstalledHost->Message(text);
    }
}

void ShowNotice(const QString &text)
{
    if (!MayReachUser()) {
        QMutexLocker lock(&Pending.mutex);
        AppendOnce(Pending.notices, text);
    } else if (Collector) {
        // The collector comes before the log. Whether a notice ends in the log is decided when the
        // collector passes it on.
        AppendOnce(Collector->mNotices, text);
    } else if (NoticesInLog) {
        WriteToLog(text + '\n');
    } else {
        InstalledHost->Message(text);
    }
}

void WriteToLog(const QString &text)
{
    if (MayReachUser())
        return InstalledHost->Log(text);
    QMutexLocker lock(&Pending.mutex);
    Pending.log += text;
}

void ShowPendingMessages()
{
    if (!MayReachUser())
        return;
    QMutexLocker lock(&Pending.mutex);
    const QStringList messages = std::exchange(Pending.messages, {});
    const QStringList notices = std::exchange(Pending.notices, {});
    const QString log = std::exchange(Pending.log, {});
    const bool opensLog = std::exchange(Pending.opensLog, false);
    // The texts are taken out under the lock but shown without it. Showing calls the host, which
    // may wait for the user, and the functions below may lock the same mutex again, which would
    // block for ever.
    lock.unlock();
    // The window is opened before the text goes to it, the same order as in PrintToLog.
    if (opensLog)
        OpenLogWindow();
    if (!log.isEmpty())
        WriteToLog(log);
    for (const QString &message : messages)
        ShowMessage(message);
    for (const QString &notice : notices)
        ShowNotice(notice);
}

void PrintToLog(const QString &text)
{
    OpenLogWindow();
    WriteToLog(text + '\n');
}

void OpenLogWindow()
{
    if (MayReachUser())
        return InstalledHost->OpenLog();
    QMutexLocker lock(&Pending.mutex);
    Pending.opensLog = true;
}

void ClearLogWindow(bool saveFirst)
{
    InstalledHost->ClearLog(saveFirst);
}

void ProcessEvents()
{
    if (!MayReachUser())
        return;
    // Lets code that an event starts see from EventDepth that other work is still under way
    // beneath it.
    TEventScope scope;
    InstalledHost->Events();
}

void ProcessEventsIfDue()
{
    // A pause as long as they took leaves the work half of the time, however slow a window paints. Somebody
    // may also have read a message meanwhile, and wants to press Stop then.
    constexpr qint64 kLeastPause = 20, kMostPause = 500; // ms
    static qint64 pause = kLeastPause;
    static QElapsedTimer sinceLast;
    // MayReachUser is asked first, so that parallel workers don't touch the two statics, which
    // have no lock. On the first call the timer isn't valid yet, and events are let through at
    // once.
    if (!MayReachUser() || (sinceLast.isValid() && sinceLast.elapsed() < pause))
        return;
    QElapsedTimer duration;
    duration.start();
    ProcessEvents();
    // Events that took 5 ms are followed by a pause of 20, those of 80 ms by one of 80, and those
    // of 2000 ms by one of 500. It counts from their end.
    pause = std::clamp(duration.elapsed(), kLeastPause, kMostPause);
    sinceLast.start();
}

bool RunDialog(QDialog &dialog)
{
    // A host that runs no dialogs gets the answer of a cancelled one, and the dialog never
    // appears.
    if (!InstalledHost->RunsDialogs())
        return false;
    // The tool windows stay visible beside the file dialogs of the system, with which
    // the program may count as inactive.
    const bool before = FileDialogOpenFlag;
    // A dialog opened from within a file dialog keeps the flag set, and the former value comes
    // back below, so that dialogs may nest.
    FileDialogOpenFlag = before || qobject_cast<QFileDialog *>(&dialog);
    const TEventScope events;
    // A command that has to ask or tell something may be in the middle of long work.
    const bool isWaiting = QApplication::overrideCursor();
    // Qt keeps these cursors on a stack: the arrow lies on top while the dialog runs, and removing
    // it brings the waiting cursor back.
    if (isWaiting)
        QApplication::setOverrideCursor(Qt::ArrowCursor);
    const bool accepted = dialog.exec() == QDialog::Accepted;
    if (isWaiting)
        QApplication::restoreOverrideCursor();
    FileDialogOpenFlag = before;
    return accepted;
}

QAction *RunMenu(QMenu &menu, const QPoint &point)
{
    // The result is null here as it is when the user picks nothing, so one test by the caller
    // covers both.
    if (!InstalledHost->RunsDialogs())
        return nullptr;
    const TEventScope events;
    return menu.exec(point);
}

int EventDepth()
{
    return Events;
}

TEventScope::TEventScope()
{
    ++Events;
}

TEventScope::~TEventScope()
{
    --Events;
}

void Beep()
{
    InstalledHost->Sound();
}

bool IsAltKeyDown()
{
    return InstalledHost->AltKeyDown();
}

bool IsShiftKeyDown()
{
    return InstalledHost->ShiftKeyDown();
}

bool AnyMouseButtonDown()
{
    return InstalledHost->MouseButtonDown();
}

bool AskOkCancel(const QString &text)
{
    return AskTwoButtonQuestion(text, "OK", "Cancel");
}

bool AskTwoButtonQuestion(const QString &text, const QString &accept, const QString &reject,
                          TDefaultButton preset)
{
    return InstalledHost->Question(text, accept, reject, preset);
}

bool AskContinueOrStop(const QString &text)
{
    return AskTwoButtonQuestion(text, "Continue", "Stop");
}

TSaveAnswer AskToSave(const QString &text, QWidget *parent)
{
    return InstalledHost->SaveQuestion(text, parent);
}

bool GetNumber(const QString &prompt, double &value)
{
    // The host gets a copy, so that a cancelled question leaves value as it was, even if the host
    // wrote into the answer.
    double answer = value;
    if (!InstalledHost->Number({}, prompt, answer, nullptr))
        return false;
    value = answer;
    return true;
}

bool GetNumberWithTitle(const QString &heading, const QString &prompt, float &value, QWidget *parent)
{
    double answer = double(value);
    if (!InstalledHost->Number(heading, prompt, answer, parent))
        return false;
    value = float(answer);
    return true;
}

int GetInteger(const QString &prompt, int value, QWidget *parent)
{
    int answer = value;
    // A cancelled question can't be told from an unchanged number, as both return value.
    return InstalledHost->Integer(prompt, answer, parent) ? answer : value;
}

int GetIntegerValue(int value, QWidget *parent)
{
    return GetInteger("Enter Integer Value", value, parent);
}

bool ChooseFileToOpen(QString &path)
{
    return InstalledHost->OpenPath(path);
}

QString ChooseFile(const QString &title, const QString &folder, const QString &filter)
{
    return InstalledHost->OpenFile(title, folder, filter);
}

QString ChooseFolder(const QString &title, const QString &folder)
{
    return InstalledHost->OpenFolder(title, folder);
}

bool GetSaveFileName(const QString &title, const QString &name, QString &path, TCode fileType)
{
    return ChooseFileToSave(title, SaveDialogSetup(name, fileType), path);
}

bool ChooseFileToSave(const QString &title, const TSaveDialogSetup &setup, QString &path)
{
    QString chosen;
    if (!InstalledHost->SavePath(title, setup, chosen))
        return false;
    // The dialog has asked about the name that was chosen.
    const QString file = setup.FileFor(chosen);
    // If the suffix was added here, the dialog asked about "a" while "a.tif" would be replaced, so
    // that one needs a question of its own. The caller's path changes only after a yes.
    if (file != chosen && !setup.isBaseName && !MayReplaceFiles({file}))
        return false;
    path = file;
    return true;
}

bool MayReplaceFiles(const QStringList &paths)
{
    // One question covers all: of three paths with two existing ones, it speaks of 2 files and
    // names the first. When none exists, the answer is yes without a question.
    QStringList existing;
    std::copy_if(paths.begin(), paths.end(), std::back_inserter(existing),
                 [](const QString &path) { return QFileInfo::exists(path); });
    if (existing.isEmpty())
        return true;
    const QString question =
        existing.size() == 1
            ? existing[0] + " already exists.\nDo you want to replace it?"
            : QString("%1 files already exist, the first is\n%2\nDo you want to replace them?")
                  .arg(QString::number(existing.size()), existing[0]);
    return AskTwoButtonQuestion(question, "Replace", "Cancel", TDefaultButton::kSecond);
}

bool GetSaveImageName(const QString &title, const std::vector<TFileFormat> &formats, QString &path,
                      int &format)
{
    return InstalledHost->SaveImagePath(title, formats, path, format);
}

void OpenProgressWindow(const QString &title)
{
    InstalledHost->OpenProgress(title);
}

void UpdateProgressWindow(int percent, const QString &title)
{
    InstalledHost->UpdateProgress(percent, title);
}

void CloseProgressWindow()
{
    InstalledHost->CloseProgress();
}

std::unique_ptr<TProgressReporter> NewProgressReporter(const QString &title)
{
    return InstalledHost->NewProgress(title);
}

std::unique_ptr<TProgressReporter> NewLateProgressReporter(const QString &title)
{
    // The host isn't asked for a reporter yet; the one installed at the first late report will
    // supply it.
    return std::make_unique<TLateProgress>(title);
}

void ShowInfoPixelValue(int x, int y, float value)
{
    InstalledHost->ReadOut(Position(x, y) + "val = " + FormatNumber(value));
}

void ShowInfoComplexPixelValue(int x, int y, float amplitude, float phase)
{
    InstalledHost->ReadOut(Position(x, y) + "amp = " + FormatNumber(amplitude)
                           + QString::asprintf("\nphs = %.4f (%.2f)", phase,
                                               phase * DegreesPerRadian));
}

void ShowInfoComplexValue(int x, int y, std::complex<float> value, int displayMode)
{
    const float modulus = std::abs(value), phase = std::arg(value);
    QString line;
    // Any other mode adds no line, and amplitude and phase follow in each case. For 3 + 4i mode 1
    // shows 5 and mode 3 shows 25, since std::norm is the square of the modulus.
    switch (displayMode) {
    case 1: line = "Modulus = " + FormatNumber(modulus) + '\n'; break;
    case 2: line = QString::asprintf("Phase = %.4f\n", phase); break;
    case 3: line = "Modulus Square = " + FormatNumber(std::norm(value)) + '\n'; break;
    case 4: line = "Real Value = " + FormatNumber(value.real()) + '\n'; break;
    case 5: line = "Imaginary Value = " + FormatNumber(value.imag()) + '\n'; break;
    }
    InstalledHost->ReadOut(Position(x, y) + line + "amp = " + FormatNumber(modulus)
                           + QString::asprintf(",phs = %.3f", phase));
}

void ShowInfoGraphValue(float x, float value)
{
    InstalledHost->ReadOut("x = " + FormatNumber(x) + "\nval = " + FormatNumber(value));
}

void ShowInfoOfObject(TObject *object)
{
    // Null and objects without info are passed over, and the host hears nothing of them.
    if (object && object->info)
        InstalledHost->Describe(object->GetInfoText());
}

void NotifyImageChanged(TImage *image, bool force)
{
    InstalledHost->ImageChanged(image, force);
}

// Elsewhere the call is dropped and not kept in Pending as messages are: by the time it was
// delivered, the pointer would lead to an image that is gone.
void ForgetImageControlImage(TImage *image)
{
    // Images die on worker threads too; those were never shown.
    if (OnInterfaceThread())
        InstalledHost->ImageGone(image);
}

bool ImageControlTellsOfViewOf(const TImage &image)
{
    return InstalledHost->TellsOfViewOf(image);
}

int CurrentTool()
{
    return InstalledHost->Tool();
}

void SetCurrentTool(int tool)
{
    InstalledHost->ChooseTool(tool);
}
