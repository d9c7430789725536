#pragma once

#include "core/codes.h"
#include "core/report.h"

#include <QStringList>

#include <complex>
#include <memory>
#include <vector>

class QAction;
class QDialog;
class QMenu;
class QPoint;
class QWidget;
class TImage;
class TObject;
struct TSaveDialogSetup;

// What code without windows may ask of the user. The free functions can be
// called from everywhere; each asks the one installed host. The program
// installs the host with windows, tests one that records texts and answers
// questions from a list; without either, texts go to the console and questions
// answer themselves with their default.
// Messages, the log and progress have a header of their own (core/report.h).

void OpenLogWindow();
void ClearLogWindow(bool saveFirst);      ///< clears even when saving was cancelled

/// Runs a dialog until it is closed; true when the user has accepted it. The one way to
/// do so, for questions, file dialogs and messages too: commands that come in meanwhile
/// are known to come from within a running job, and where nobody sits at a screen, as
/// when scripts run alone, the dialog counts as cancelled.
bool RunDialog(QDialog &dialog);
/// The same for a context menu, at a point of the screen: the chosen entry, or none.
QAction *RunMenu(QMenu &menu, const QPoint &point);

/// How many event loops the program stands in, of ProcessEvents and of modal dialogs.
int EventDepth();
/// One more event loop, as long as it lives. Messages of its events are shown at once.
class TEventScope {
public:
    TEventScope();
    ~TEventScope();
    TEventScope(const TEventScope &) = delete;
    TEventScope &operator=(const TEventScope &) = delete;

private:
    TDirectMessages mMessages;
};
void Beep();
bool IsAltKeyDown();
bool IsShiftKeyDown();
bool AnyMouseButtonDown();

bool AskOkCancel(const QString &text);
/// The one that Enter presses.
enum class TDefaultButton { kFirst, kSecond };
/// True for the first button.
bool AskTwoButtonQuestion(const QString &text, const QString &accept, const QString &reject,
                          TDefaultButton preset = TDefaultButton::kFirst);
bool AskContinueOrStop(const QString &text);
/// Before changes would be lost.
enum class TSaveAnswer { kSave, kDiscard, kCancel };
TSaveAnswer AskToSave(const QString &text, QWidget *parent = nullptr);
bool GetNumber(const QString &prompt, double &value); ///< false leaves the value
bool GetNumberWithTitle(const QString &heading, const QString &prompt, float &value,
                        QWidget *parent = nullptr);
int GetInteger(const QString &prompt, int value, QWidget *parent = nullptr); ///< the default when cancelled
int GetIntegerValue(int value, QWidget *parent = nullptr);
/// A text file; the dialog starts in the folder of the path.
bool ChooseFileToOpen(QString &path);
/// A file to open: empty when cancelled. The filter is the toolkit's ("Images (*.tif)").
QString ChooseFile(const QString &title, const QString &folder, const QString &filter);
QString ChooseFolder(const QString &title, const QString &folder); ///< empty when cancelled
/// The file type ('TEXT', 'TIFF', 'MRC ', 'BIN ', 'MPEG', 'STRC') sets filter and suffix.
bool GetSaveFileName(const QString &title, const QString &name, QString &path, TCode fileType);
/// The same for a file of any kind. The path is that of the file, with a suffix; the user has
/// agreed when it replaces one. False when cancelled, and the path stays as it was.
bool ChooseFileToSave(const QString &title, const TSaveDialogSetup &setup, QString &path);
/// Whether files may be written that the user has not chosen himself, such as those of a
/// series: one question when any of them exists, none otherwise.
bool MayReplaceFiles(const QStringList &paths);
/// One of the formats that a file can be written in.
struct TFileFormat {
    QString name, suffix;
};
/// A file for an image. Path and index of the format are proposed and chosen; false
/// leaves them. The suffix of the chosen path may be that of another format.
bool GetSaveImageName(const QString &title, const std::vector<TFileFormat> &formats, QString &path,
                      int &format);

// Read-outs of the Info window.
void ShowInfoPixelValue(int x, int y, float value);
void ShowInfoComplexPixelValue(int x, int y, float amplitude, float phase);
/// With a line for the part that the display mode of the image shows.
void ShowInfoComplexValue(int x, int y, std::complex<float> value, int displayMode);
void ShowInfoGraphValue(float x, float value);
/// Nothing changes for none or an object without a name record.
void ShowInfoOfObject(TObject *object);

// The Image Control window.
void NotifyImageChanged(TImage *image, bool force);
void ForgetImageControlImage(TImage *image);
/// Whether it has told of this image, or of another one in the same view: of the view that was in front last.
bool ImageControlTellsOfViewOf(const TImage &image);

/// The program-wide tool, as TToolWindow::CurrentTool gives it too.
int CurrentTool();
void SetCurrentTool(int tool);

/// What a host can do. The base writes to the console.
class Host {
public:
    virtual ~Host() = default;

    virtual bool RunsDialogs() { return false; } ///< somebody sits at a screen
    virtual void Message(const QString &text);
    virtual bool Question(const QString &text, const QString &accept, const QString &reject,
                          TDefaultButton preset);
    virtual TSaveAnswer SaveQuestion(const QString &text, QWidget *parent);
    virtual bool Number(const QString &heading, const QString &prompt, double &value, QWidget *parent);
    virtual bool Integer(const QString &prompt, int &value, QWidget *parent);
    virtual bool OpenPath(QString &path);
    virtual QString OpenFile(const QString &title, const QString &folder, const QString &filter);
    virtual QString OpenFolder(const QString &title, const QString &folder);
    virtual bool SavePath(const QString &title, const TSaveDialogSetup &setup, QString &path);
    virtual bool SaveImagePath(const QString &title, const std::vector<TFileFormat> &formats, QString &path,
                               int &format);

    virtual void Log(const QString &text);
    virtual void OpenLog() {}
    virtual void ClearLog(bool saveFirst) {}

    virtual void Events();
    virtual void Sound() {}
    virtual bool AltKeyDown() { return false; }
    virtual bool ShiftKeyDown() { return false; }
    virtual bool MouseButtonDown() { return false; }

    virtual void OpenProgress(const QString &title) {}
    virtual void UpdateProgress(int percent, const QString &title) {}
    virtual void CloseProgress() {}
    virtual std::unique_ptr<TProgressReporter> NewProgress(const QString &title);

    virtual void ReadOut(const QString &text) {}    ///< under the mouse
    virtual void Describe(const QString &text) {}   ///< the current object
    virtual void ImageChanged(TImage *image, bool force) {}
    virtual void ImageGone(TImage *image) {}
    virtual bool TellsOfViewOf(const TImage &image) { return true; } ///< Image Control

    virtual int Tool() { return mTool; }
    virtual void ChooseTool(int tool) { mTool = tool; }

private:
    int mTool = kPointerTool;
};

/// Installs a host and gives back the one before; none stands for the console.
/// The caller owns both.
Host *InstallHost(Host *host);
