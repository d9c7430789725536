/*
 * Drives a shown script window with simulated keys and clicks, then checks the text, colours,
 * files and log that come of it. Before each test, init() clears the recording host and opens a
 * fresh window, and cleanup() closes it again, so the tests share only that host and the two
 * members. Recorded() stands in for dialogs: a test queues its answers or paths before the call
 * that asks, and reads the questions, messages and log afterwards. Tests of running scripts queue
 * a timer first, because the run returns only when the script ends.
 */
#include "app/windowopeners.h"
#include "core/programstate.h"
#include "core/safewriter.h"
#include "documents/image.h"
#include "script/completionwords.h"
#include "script/highlighter.h"
#include "script/scriptwindow.h"
#include "script/textedit.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QAbstractItemView>
#include <QAction>
#include <QCompleter>
#include <QPointer>
#include <QTemporaryDir>
#include <QTextBlock>
#include <QTextLayout>
#include <QTimer>

// Qt Test runs each private slot as a test, except init(), cleanup() and the _data slot, whose
// rows each run the test of the same name.
class TEditorTest : public QObject {
    Q_OBJECT

private slots:
    void init()
    {
        // The host outlives a test, so the counts of questions and messages hold only if they
        // start from nothing.
        Recorded().Clear();
        mWindow = new TScriptWindow;
        mWindow->show();
        // If this fails, mText is not set, but Qt Test then doesn't run the test itself.
        QVERIFY(QTest::qWaitForWindowExposed(mWindow));
        mText = mWindow->textEdit;
    }
    void cleanup()
    {
        // The window is already gone if the test has closed it.
        if (mWindow) {
            // Leaves no unsaved change to ask about, as no answer is queued for it.
            mWindow->SetModified(false);
            mWindow->close();
        }
        // Turns the event loop until the window is deleted and the QPointer is null; a window that
        // stays alive fails its test here.
        QTRY_VERIFY(!mWindow);
    }

    void tabsFollowTheBraces()
    {
        QTest::keyClicks(mText, "void main() {");
        QTest::keyClick(mText, Qt::Key_Return);
        QTest::keyClicks(mText, "if (x) {");
        QTest::keyClick(mText, Qt::Key_Return);
        QTest::keyClicks(mText, "}");
        // The second { makes the new line start with two tabs, and typing } takes one of them
        // away.
        QCOMPARE(mText->toPlainText(), "void main() {\n\tif (x) {\n\t}");
    }

    void parenthesesAreChecked_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<QString>("log");
        // An empty log means that the line passes; the ( behind // belongs to a comment and isn't
        // counted.
        QTest::newRow("sound") << "f(a[1]) // (" << "";
        QTest::newRow("open") << "x = (1 + 2" << "Missing Parenthesis\n";
        // The // and the ) within the quotation marks are text, so neither begins a comment nor
        // closes print( too early.
        QTest::newRow("texts") << "print(\"http://a :)\") // (" << "";
        QTest::newRow("too many") << "y = 3)" << "Too Many Parentheseses\n";
        // One bracket opens and one closes, so only their kinds can tell that the line is wrong.
        QTest::newRow("mixed") << "a = b[c);" << "Expected \"a = b[c]\" instead of \"a = b[c)\"\n";
    }
    void parenthesesAreChecked()
    {
        QFETCH(QString, line);
        // Goes in without key events, so Return is the first key that the editor handles.
        mText->insertPlainText(line);
        QTest::keyClick(mText, Qt::Key_Return);
        QTEST(Recorded().log, "log");
    }

    // The list opens at the third letter, not at the second, and a ( closes it. The chosen name
    // replaces the typed part: aco becomes acosh, not acoacosh.
    void namesAreOffered()
    {
        QTest::keyClicks(mText, "ac");
        QVERIFY(!mText->completer->popup()->isVisible());
        QTest::keyClicks(mText, "o");
        QTRY_VERIFY(mText->completer->popup()->isVisible());
        QCOMPARE(mText->completer->currentCompletion(), "acos");
        mText->insertCompletion("acosh");
        QCOMPARE(mText->toPlainText(), "acosh");
        QTest::keyClicks(mText, "(");
        QVERIFY(!mText->completer->popup()->isVisible());
        mText->setPlainText("acos");
        // setPlainText() leaves the cursor at the start, where no word stands before it.
        mText->moveCursor(QTextCursor::End);
        QKeyEvent press(QEvent::KeyPress, Qt::Key_B, Qt::ControlModifier, "\x02"); // no command, as Ctrl+R during a run
        QApplication::sendEvent(mText, &press);
        QVERIFY(!mText->completer->popup()->isVisible());
        QStringList words = CompletionWords();
        QVERIFY(words.size() >= 564);
        // removeDuplicates() returns how many it took out and shortens the list, so the size has
        // to be checked before.
        QCOMPARE(words.removeDuplicates(), 4); // functions of two forms
        QVERIFY(!words.contains("ran1") && words.contains("setfocusspread"));
    }

    void aWholeNameNeedsNoList()
    {
        QTest::keyClicks(mText, "else");
        QTRY_VERIFY(mText->completer->popup()->isVisible());
        QTest::keyClick(mText, Qt::Key_Return);
        QVERIFY(!mText->completer->popup()->isVisible());
        QTest::keyClicks(mText, "aco");
        QTRY_VERIFY(mText->completer->popup()->isVisible());
        QTest::keyClick(mText, Qt::Key_Return); // for the list
        QCOMPARE(mText->toPlainText(), "else\naco");

        // threshold is a variable of this script and also the beginning of a longer offered name;
        // Return has to end the line, not take the longer one.
        mText->setPlainText("number threshold\n");
        mText->moveCursor(QTextCursor::End);
        QTest::keyClicks(mText, "a > threshold");
        QTRY_VERIFY(mText->completer->popup()->isVisible()); // thresholdfilter
        QTest::keyClick(mText, Qt::Key_Return);
        QCOMPARE(mText->toPlainText(), "number threshold\na > threshold\n");
    }

    void titlesShowUnsavedChanges()
    {
        QVERIFY(!mWindow->isWindowModified());
        mText->insertPlainText("x");
        QVERIFY(mWindow->isWindowModified());
        mWindow->SetTitle("another"); // whoever sets it
        // [*] is the place where Qt shows the mark of a modified window; SetTitle() adds it
        // itself.
        QCOMPARE(mWindow->windowTitle(), "another[*]");
    }

    void wordsHaveColours()
    {
        mText->setPlainText("number x = BesselJ(y) /* for\nfor */ for (;;) my(\"a//b\" // sin(");
        // A highlighter puts its formats into the layout of a block, not into the document, so
        // they are looked up there. A column without a format gives an invalid colour.
        const auto formatAt = [this](int line, int column) {
            for (const auto &range : mText->document()->findBlockByNumber(line).layout()->formats())
                if (column >= range.start && column < range.start + range.length)
                    return range.format.foreground().color();
            return QColor();
        };
        const auto is = [this](Highlighter::TFormat format) {
            return mWindow->highlighter->Format(format).foreground().color();
        };
        // Waits for the first colour, as highlighting may come later; the rest is then checked at
        // once.
        QTRY_COMPARE(formatAt(0, 0), is(Highlighter::kType));
        QCOMPARE(formatAt(0, 11), is(Highlighter::kBuiltin));
        QCOMPARE(formatAt(0, 25), is(Highlighter::kComment));
        QCOMPARE(formatAt(1, 0), is(Highlighter::kComment));
        QCOMPARE(formatAt(1, 7), is(Highlighter::kKeyword));
        QCOMPARE(formatAt(1, 16), is(Highlighter::kFunction));
        // Column 22 is a slash within "a//b"; column 29 is the sin behind the real //.
        QCOMPARE(formatAt(1, 22), is(Highlighter::kQuotation));
        QCOMPARE(formatAt(1, 29), is(Highlighter::kComment));
        QVERIFY(!mText->document()->isUndoAvailable()); // colours are no matter of undoing
    }

    void scriptsKeepTheirCharacters()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("Fokus ü.s");
        const QString text = QString::fromUtf8("a < b && c > d // µm Å 测试 5\u00A0nm\n");
        QVERIFY(WriteWholeFile(path, text.toUtf8()));
        QVERIFY(mWindow->LoadScript(path));
        // Text() is compared, as toPlainText() of Qt would turn the no-break space into a blank.
        QCOMPARE(mWindow->Text(), text);
        mText->insertPlainText("x");
        QVERIFY(mWindow->IsModified());
        QVERIFY(mWindow->fileSave());
        QVERIFY(!mWindow->IsModified());
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), ("x" + text).toUtf8());

        // Meanwhile another editor has saved it.
        QVERIFY(WriteWholeFile(path, "theirs"));
        mText->insertPlainText("y");
        // No comes first: the save fails and the file keeps the 6 bytes of "theirs". After yes it
        // is replaced, and the next save asks nothing, so two questions remain.
        for (const bool isAgreed : {false, true}) {
            Recorded().answers << isAgreed;
            QCOMPARE(mWindow->fileSave(), isAgreed);
            QCOMPARE(QFileInfo(path).size() == 6, !isAgreed);
        }
        QVERIFY(mWindow->fileSave());
        QCOMPARE(Recorded().questions.size(), 2);

        // An older one, in Latin-1.
        const QString older = folder.filePath("older.s");
        // In Latin-1 the µ is a single byte, B5, which is not valid UTF-8, so loading has to
        // notice that and read the file differently.
        QVERIFY(WriteWholeFile(older, QString::fromUtf8("b // µm Å").toLatin1()));
        QVERIFY(mWindow->LoadScript(older));
        QCOMPARE(mText->toPlainText(), QString::fromUtf8("b // µm Å"));

        const QString bare = folder.filePath("script");
        QVERIFY(WriteWholeFile(bare, "a"));
        QVERIFY(mWindow->LoadScript(bare));
        mText->insertPlainText("b");
        QVERIFY(mWindow->fileSave());
        QCOMPARE(QFileInfo(bare).size(), 2);
        QVERIFY(!QFileInfo::exists(bare + ".txt"));

        // An image that was chosen by mistake.
        const QString image = folder.filePath("image.mrc");
        // The length is given because the literal would otherwise end at its zero byte.
        QVERIFY(WriteWholeFile(image, QByteArray("a\0b", 3)));
        QVERIFY(!mWindow->LoadScript(image));
        QCOMPARE(mWindow->filePath, bare);

        mText->insertPlainText("y");
        // The path goes through a file as if it were a folder, so writing fails whatever the
        // user's rights are.
        mWindow->filePath = path + "/below a file.s";
        QVERIFY(!mWindow->fileSave());
        QVERIFY(mWindow->IsModified());
        QCOMPARE(Recorded().messages.size(), 1);
    }

    /// Also what lies beyond the edge of the paper.
    void printsWholeLines()
    {
        QTemporaryDir folder;
        mText->setPlainText(QString(10000, 'x')); // some pages
        Recorded().paths << folder.filePath("script.pdf");
        mWindow->ExportPdf();
        QFile file(folder.filePath("script.pdf"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        // The line end keeps "/Type /Pages", the node above the pages, from being counted.
        QVERIFY(file.readAll().count("/Type /Page\n") > 1);
    }

    void printsDarkTextOnPaper()
    {
        QTemporaryDir folder;
        mWindow->handleBackgroundChanged(1);
        mText->setPlainText("mine(x)"); // the name is white
        Recorded().paths << folder.filePath("script.pdf");
        mWindow->ExportPdf();
        QFile file(folder.filePath("script.pdf"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        // qUncompress() expects the length of the result in four bytes in front, which a PDF
        // stream lacks; 00010000 stands for 65536 bytes.
        const QByteArray document = file.readAll(), begin = "stream\n", size = QByteArray::fromHex("00010000");
        const QByteArray page = qUncompress(size + document.mid(document.indexOf(begin) + begin.size()));
        // scn sets the fill colour: blue must occur, white must not.
        QVERIFY(page.contains("0 0 1 scn"));
        QVERIFY(!page.contains("1 1 1 scn"));
    }

    void runsWithPlainQuotesAndStops()
    {
        mText->setPlainText(QString::fromUtf8("string\u00A0s = “5\u00A0nm”; print(s);"));
        QTest::keyClick(mText, Qt::Key_Enter, Qt::KeypadModifier);
        QCOMPARE(Recorded().log, QString::fromUtf8("5\u00A0nm\n"));
        mText->setPlainText("while (1) { int i = 1; }");
        // Fires while the loop below runs and calls the same slot again, which then stops the
        // script; without it startStop() would not return.
        QTimer::singleShot(0, mWindow, &TScriptWindow::startStop);
        mWindow->startStop();
        QVERIFY(!mWindow->isRunning);
        QVERIFY(Recorded().messages.isEmpty());
    }

    /// Its own curves are no front image, until the user clicks one.
    void measuresWhatWasInFrontOfItsCurves()
    {
        // The image is 7 wide and 5 high, and its projection is a curve of 5 points; the
        // projection of that curve has 1. The printed width thus tells which of them was in front.
        const QString measure = "image a = getfrontimage(); print(getwidth(a)); show(horizontalprojection(a))";
        const auto run = [&measure](TScriptWindow &window) {
            Recorded().log.clear();
            window.textEdit->setPlainText(measure);
            window.runScript();
            return Recorded().log.simplified();
        };
        FillWindowOpeners();
        TRef<TImage>::Adopt(new TImage(7, 5))->Show();
        QCOMPARE(run(*mWindow), "7");
        QCOMPARE(run(*mWindow), "7");
        TScriptWindow other;
        QCOMPARE(run(other), "5");
        QCOMPARE(run(other), "5"); // again the curve of the first one

        FrontGraphWindow->bringToFront();
        QTest::mouseClick(FrontGraphWindow->windowHandle(), Qt::LeftButton, {}, {90, 90});
        // After the click the window's own curve counts as the front image.
        QCOMPARE(run(other), "1");
        // A copy, since closing takes windows out of WindowList during the loop.
        const QList<TWindow *> windows = WindowList;
        for (TWindow *const window : windows) {
            if (window != &other && window != mWindow)
                window->CloseWindow();
        }
    }

    void closesWhenItsScriptHasEnded()
    {
        mText->setPlainText("while (1) { int i = 1; }");
        // Closes first and stops only in a later event, so the window is closed while its script
        // still runs.
        QTimer::singleShot(0, mWindow, [this] {
            mWindow->SetModified(false);
            mWindow->close();
            QTimer::singleShot(0, mWindow, &TScriptWindow::stopScript);
        });
        mWindow->runScript();
        // runScript() is a method of the window, which therefore must live until the run has
        // returned.
        QVERIFY(mWindow);
        QTRY_VERIFY(!mWindow);
    }

    /// Changed or not, and no other windows.
    void closesAllScriptsWithAlt()
    {
        // On the heap, because the command closes it; text stays open and can live on the stack.
        auto *const other = new TScriptWindow;
        other->SetModified(true);
        TTextWindow text;
        Recorded().alt = true;
        mWindow->doCommandClose();
        QCOMPARE(WindowList, QList<TWindow *>{&text});
        QVERIFY(Recorded().questions.isEmpty());
    }

    void untitledScriptsAreNumbered()
    {
        TScriptWindow other;
        mWindow->SetTitle("Untitled Script");
        other.SetTitle("Untitled Script");
        // Both windows have the same title by now; the one that asks first keeps it bare, the next
        // gets 1.
        mWindow->SetUntitledNumber();
        other.SetUntitledNumber();
        QCOMPARE(mWindow->Title(), "Untitled Script");
        QCOMPARE(other.Title(), "Untitled Script 1");
    }

private:
    // Becomes null when the window is deleted, which the tests wait for; mText then points to
    // nothing until the next init().
    QPointer<TScriptWindow> mWindow;
    TTextEdit *mText = nullptr;
};

// Q_OBJECT in a .cpp file needs the .moc included below, or the slots would have no meta-object to
// be found by.
TAVRO_TEST(TEditorTest)
#include "editortest.moc"
