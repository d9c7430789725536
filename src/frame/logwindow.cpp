#include "frame/logwindow.h"

#include "core/programstate.h"
#include "frame/screen.h"
#include "frame/toolwindow.h"
#include "frame/windowhost.h"
#include "frame/windowlist.h"

#include <QApplication>
#include <QPlainTextEdit>
#include <QTextBlock>

#include <utility>

namespace {

constexpr int kFlushInterval = 33; // ms
TLogWindow *Log = nullptr;

bool IsDue(const QElapsedTimer &timer)
{
    return !timer.isValid() || timer.elapsed() >= kFlushInterval;
}

/// An editor spends its time on paragraphs: a long text gets a tenth of a second in place
/// of several when each holds many lines. It shows, copies and saves the same.
constexpr int kLongText = 10000, kLinesInParagraph = 50;

void InsertText(QTextCursor &cursor, QString text)
{
    if (text.count('\n') < kLongText) {
        cursor.insertText(text);
        return;
    }
    int line = 0;
    for (QChar &character : text)
        if (character == '\n' && ++line % kLinesInParagraph != 0)
            character = QChar::LineSeparator;
    QTextBlock paragraph = cursor.block();
    cursor.beginEditBlock(); // the scroll bar counts the lines when it ends
    cursor.insertText(text);
    for (const int end = cursor.blockNumber(); paragraph.isValid() && paragraph.blockNumber() <= end;
         paragraph = paragraph.next())
        paragraph.setLineCount(1 + paragraph.text().count(QChar::LineSeparator));
    cursor.endEditBlock();
}

} // namespace

TLogWindow::TLogWindow()
{
    Log = this;
    kind = Code("logW");
    QFont fixed("Courier", 10);
    fixed.setStyleHint(QFont::TypeWriter);
    editor->setFont(fixed);
    editor->setTabStopDistance(40);

    QPoint place = OnMainScreen(156, 30);
    if (const TToolWindow *const palette = TToolWindow::Instance())
        if (palette->geometry().right() < OnMainScreen(2 * palette->width(), 0).x())
            place.setX(palette->geometry().right() + 2);
    move(place);
    SetWindowSize(800, 100);
    MoveIntoRoom(this);
    SetTitle("Log Window");

    mFlushTimer.setSingleShot(true);
    connect(&mFlushTimer, &QTimer::timeout, this, &TLogWindow::Flush);
}

TLogWindow::~TLogWindow()
{
    Log = nullptr;
}

TLogWindow *TLogWindow::Instance()
{
    return Log;
}

void TLogWindow::Append(const QString &text)
{
    mPending += text;
    if (IsDue(mSinceFlush))
        Flush();
    else if (!mFlushTimer.isActive())
        mFlushTimer.start(kFlushInterval);
}

void TLogWindow::Flush()
{
    if (mPending.isEmpty())
        return;
    RestoreQuietly(this);
    const bool keepsSelection = editor->textCursor().hasSelection();
    QTextCursor cursor(editor->document());
    cursor.movePosition(QTextCursor::End);
    InsertText(cursor, std::exchange(mPending, {}));
    if (!keepsSelection) {
        editor->setTextCursor(cursor);
        editor->ensureCursorVisible();
    }
    // Jobs write from loops that let no paint event through.
    editor->viewport()->repaint();
    mSinceFlush.start();
}

void TLogWindow::BringToView()
{
    // Called for every printed line.
    if (isVisible() && !IsDue(mSinceRaised))
        return;
    if (isVisible())
        RaiseQuietly(this);
    else
        bringToFront(); // else nobody has the keyboard after the start
    if (QWidget *const dialog = QApplication::activeModalWidget())
        dialog->raise(); // the user can't move the log away from it
    mSinceRaised.start();
}

bool TLogWindow::MaybeSave()
{
    return Quitting;
}

bool TLogWindow::fileSave()
{
    Flush();
    return TTextWindow::fileSave();
}

void TLogWindow::doCommandClear()
{
    mPending.clear();
    editor->clear();
}

void TLogWindow::on_actionFileMenuAboutToShow()
{
    Flush();
    TTextWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionClose"}, false);
}

void TLogWindow::on_actionEditMenuAboutToShow()
{
    TTextWindow::on_actionEditMenuAboutToShow();
    EnableActions({"actionDelete"}, false); // it would clear everything
}

void TWindowHost::Log(const QString &text)
{
    if (::Log)
        ::Log->Append(text);
}

void TWindowHost::OpenLog()
{
    if (!::Log)
        new TLogWindow;
    ::Log->BringToView();
}

void TWindowHost::ClearLog(bool saveFirst)
{
    if (!::Log)
        return;
    if (saveFirst)
        ::Log->doCommandSave();
    ::Log->doCommandClear();
}
