/*
 * Writes to the log through the free functions and compares what the editor of the log window then
 * holds. Each test starts with its own window host installed and a newly opened log, and cleanup()
 * deletes that window and puts the recording host back, so no text or host passes on to the next
 * test. Written text can reach the editor late, which is why most comparisons go through Text(),
 * which flushes first. The tests that save install the recording host, which hands out the queued
 * answers and paths.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "core/programstate.h"
#include "frame/logwindow.h"
#include "frame/windowhost.h"

#include <QDialog>
#include <QFile>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTemporaryDir>

/// The log and the text window.
class TLogWindowTest : public QObject {
    Q_OBJECT

private:
    static QString Text()
    {
        // Without this the editor could still lack what was written last.
        TLogWindow::Instance()->Flush();
        return TLogWindow::Instance()->editor->toPlainText();
    }
    static QString Content(const QString &path)
    {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        // The bytes become a QString as UTF-8, which the comparison with "Å text" relies on. A
        // file that could not be opened reads as empty and fails the comparison.
        return file.readAll();
    }

    TWindowHost mHost;

private slots:
    void init()
    {
        InstallHost(&mHost);
        // This has to come before the window is opened. The first test expects exactly "abc\n", so
        // text written without a log must be dropped and not kept for later.
        WriteToLog("lost, as there is no log yet");
        OpenLogWindow();
    }
    void cleanup()
    {
        delete TLogWindow::Instance();
        InstallHost(&Recorded());
        Recorded().Clear();
    }

    void textGoesToTheEnd()
    {
        // WriteToLog adds the text as it is, while PrintToLog ends the line: "a", "b" and "c" give
        // "abc\n".
        WriteToLog("a");
        WriteToLog("b");
        PrintToLog("c");
        QCOMPARE(Text(), QString("abc\n"));

        QPlainTextEdit *const editor = TLogWindow::Instance()->editor;
        // A cursor moved elsewhere must not decide where new text goes, and it follows to the end.
        editor->moveCursor(QTextCursor::Start);
        WriteToLog("x");
        QCOMPARE(Text(), QString("abc\nx"));
        QVERIFY(editor->textCursor().atEnd());

        // A selection is the exception: the text is still added at the end, but the cursor stays
        // so that the selection survives.
        editor->selectAll();
        WriteToLog("y");
        QCOMPARE(Text(), QString("abc\nxy"));
        QVERIFY(editor->textCursor().hasSelection());
    }

    /// Window managers look at a new window once, when it appears.
    void opensWithTheKeyboard()
    {
        QWidget work;
        work.show();
        // Another window must have the keyboard first, or the last check would prove nothing.
        // Hiding the log makes OpenLogWindow() show it anew.
        QVERIFY(QTest::qWaitForWindowActive(&work));
        TLogWindow *const log = TLogWindow::Instance();
        log->hide();
        OpenLogWindow();
        QVERIFY(!log->windowHandle()->flags().testFlag(Qt::WindowDoesNotAcceptFocus));
        QTRY_VERIFY(log->isActiveWindow());
    }

    /// Window managers give the keyboard to a window that comes back.
    void comesBackWithoutTheKeyboard()
    {
        QWidget work;
        work.show();
        work.activateWindow();
        TLogWindow *const log = TLogWindow::Instance();
        log->showMinimized();
        QTRY_VERIFY(work.isActiveWindow());
        // Text brings the minimized window back once it is flushed, yet the keyboard must stay
        // with the other window.
        WriteToLog("a");
        log->Flush();
        QVERIFY(!log->isMinimized());
        log->activateWindow(); // as they do
        QTRY_VERIFY(work.isActiveWindow());
    }

    void longTextsKeepTheirLines()
    {
        QString text("last\n");
        for (int i = 0; i < 200000; ++i)
            text += QString::number(i) + '\n';
        WriteToLog(text);
        WriteToLog("next");
        QVERIFY(Text() == text + "next");
        const QScrollBar *const bar = TLogWindow::Instance()->editor->verticalScrollBar();
        // The bar counts lines, and its maximum plus one page is their number: "last", 200000
        // numbers and "next" make 200002. One line of difference is allowed for rounding of the
        // page.
        QVERIFY(std::abs(bar->maximum() + bar->pageStep() - 200002) <= 1);
    }

    void theLastTextShowsByItself()
    {
        WriteToLog("a");
        WriteToLog("b");
        // There is no Flush() here: the text must appear while the event loop runs.
        QTRY_COMPARE(TLogWindow::Instance()->editor->toPlainText(), QString("ab"));
    }

    void staysBehindDialogs()
    {
        struct TDialog : QDialog {
            bool event(QEvent *event) override
            {
                // The |= keeps an earlier hit when events of other types follow.
                isRaised |= event->type() == QEvent::ZOrderChange;
                return QDialog::event(event);
            }
            bool isRaised = false;
        } dialog;
        dialog.setModal(true);
        dialog.show();
        // Showing the dialog may have raised it already, so only what happens from here on counts.
        // The log is hidden so that printing has to show it again, after which the dialog must
        // come back to the top.
        dialog.isRaised = false;
        TLogWindow::Instance()->hide();
        PrintToLog("read while the dialog is open");
        QVERIFY(dialog.isRaised);
    }

    void closesOnlyAtTheEnd()
    {
        QVERIFY(!TLogWindow::Instance()->close());
        Quitting = true;
        QVERIFY(TLogWindow::Instance()->close());
        Quitting = false;
    }

    void clearsAlsoWhenSavingIsCancelled()
    {
        const QTemporaryDir folder;
        InstallHost(&Recorded());
        // One path for each round: the first is saved with ".txt" added to its name, the empty one
        // stands for a cancelled choice.
        Recorded().paths << folder.filePath("log") << "";
        for (const char *text : {"first", "second"}) {
            TLogWindow::Instance()->Append(text);
            mHost.ClearLog(true);
            QCOMPARE(Text(), QString());
        }
        // Still "first": the cancelled round emptied the log without touching the file.
        QCOMPARE(Content(folder.filePath("log.txt")), QString("first"));
    }

    void textWindowAsksBeforeItCloses()
    {
        InstallHost(&Recorded());
        const QTemporaryDir folder;
        // The pointer turns null when the window is deleted, which the last check waits for, as
        // closing deletes the window only later.
        QPointer<TTextWindow> window = new TTextWindow("/data/notes.txt");
        QCOMPARE(window->windowTitle(), QString("notes.txt"));
        QVERIFY(window->MaybeSave());
        window->editor->insertPlainText("Å text");
        QVERIFY(window->IsModified());

        // The four answers serve the four calls of close() in order. Cancel needs no path, so the
        // three paths go to the three saves: none chosen, a folder that doesn't exist, and a file
        // that can be written. Only the failed write gives a message.
        Recorded().saveAnswers = {TSaveAnswer::kCancel, TSaveAnswer::kSave, TSaveAnswer::kSave, TSaveAnswer::kSave};
        Recorded().paths << "" << folder.filePath("none/notes.txt") << folder.filePath("notes.txt");
        QVERIFY(!window->close());
        QVERIFY(!window->close()); // no file chosen
        QVERIFY(!window->close()); // not writable
        QCOMPARE(Recorded().messages.size(), 1);
        QVERIFY(window->IsModified());
        QVERIFY(window->close());
        QCOMPARE(Content(folder.filePath("notes.txt")), QString("Å text"));
        QTRY_VERIFY(!window);
    }
};

TAVRO_TEST(TLogWindowTest)
#include "logwindowtest.moc"
