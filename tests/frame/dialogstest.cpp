/*
 * Opens the program's dialogs for real and works their buttons and fields from timers. A modal
 * dialog blocks its caller, so a test queues its reply with Answer or Click first, then makes the
 * call that opens the dialog, and checks the result and the output variables once that call
 * returns. The window host member is installed before a test function runs, and the recording host
 * is put back after it. Forms and progress windows that are shown without blocking are driven
 * directly.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "core/filenames.h"
#include "core/job.h"
#include "core/programstate.h"
#include "frame/floatingwindow.h"
#include "frame/progresswindow.h"
#include "frame/recordform.h"
#include "frame/screen.h"
#include "frame/timebar.h"
#include "frame/windowhost.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>

#include <array>

/// The real dialogs, answered as a user would.
class TDialogsTest : public QObject {
    Q_OBJECT

private:
    /// Does something with the next modal dialog.
    template<typename T>
    void Answer(std::function<void(T *)> answer)
    {
        // The zero timer fires once an event loop runs, normally that of the dialog itself. With
        // this as its context it is dropped when the test object goes.
        QTimer::singleShot(0, this, [this, answer] {
            auto *dialog = qobject_cast<T *>(QApplication::activeModalWidget());
            // A modal widget of another type, or none yet, leads to another try, so a reply may be
            // queued before its dialog exists.
            if (dialog)
                answer(dialog);
            else
                Answer<T>(answer);
        });
    }

    // Queues a press of the given button, after typing the text if there is one. An empty text
    // leaves the field as the dialog filled it.
    void Click(QDialogButtonBox::StandardButton button, const QString &text = {})
    {
        // The lambda runs after Click has returned, so it captures button and text by copy.
        Answer<QDialog>([=](QDialog *dialog) {
            if (auto *edit = dialog->findChild<QLineEdit *>("valueString"); edit && !text.isEmpty())
                edit->setText(text);
            dialog->findChild<QDialogButtonBox *>()->button(button)->click();
        });
    }

    TWindowHost mHost;

private slots:
    void init() { InstallHost(&mHost); }
    void cleanup() { InstallHost(&Recorded()); }

    void questions()
    {
        Click(QDialogButtonBox::Ok);
        QVERIFY(AskOkCancel("Go on?"));
        Answer<QDialog>([](QDialog *dialog) { dialog->close(); });
        QVERIFY(!AskContinueOrStop("Go on?"));
        qApp->setStyleSheet("* { button-layout: 3 }"); // GNOME has the first button on the right
        // Return goes to the focus widget. With kFirst that has to give Quit and true, with
        // kSecond Cancel and false.
        for (const auto preset : {TDefaultButton::kFirst, TDefaultButton::kSecond}) {
            Answer<QDialog>([](QDialog *dialog) {
                QTRY_VERIFY(dialog->focusWidget());
                QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
            });
            QCOMPARE(AskTwoButtonQuestion("Quit?", "Quit", "Cancel", preset), preset == TDefaultButton::kFirst);
        }
        qApp->setStyleSheet({});
        Answer<QMessageBox>([](QMessageBox *box) { box->button(QMessageBox::Discard)->click(); });
        QVERIFY(AskToSave("Save?") == TSaveAnswer::kDiscard);

        QString shown;
        int depth = 0;
        Answer<QMessageBox>([&](QMessageBox *box) {
            // A label that would interpret markup yields an empty string here, so the comparison
            // with the tagged text fails.
            shown = box->findChild<QLabel *>("qt_msgbox_label")->textFormat() == Qt::PlainText ? box->text() : "";
            // Sampled while the box is open, as its event loop has ended by the time ShowMessage
            // returns.
            depth = EventDepth();
            box->accept();
        });
        ShowMessage("a <b>bold</b> name");
        QCOMPARE(shown, QString("a <b>bold</b> name"));
        QCOMPARE(depth, 1);
    }

    void numbers()
    {
        double value = 1234.5678;
        // OK without typing must give back the double itself and not the shorter text parsed
        // again.
        Click(QDialogButtonBox::Ok);
        QVERIFY(GetNumber("Width", value));
        QCOMPARE(value, 1234.5678); // more digits than are shown
        Click(QDialogButtonBox::Cancel, "7");
        QVERIFY(!GetNumber("Width", value));
        QCOMPARE(value, 1234.5678);
        Click(QDialogButtonBox::Ok, " 1.25e2 ");
        QVERIFY(GetNumber("Width", value));
        QCOMPARE(value, 125.0);
        Click(QDialogButtonBox::Ok, "12,5");
        QVERIFY(GetNumber("Width", value));
        QCOMPARE(value, 12.5);

        // GetInteger has no success flag; cancelling returns the number passed in.
        Click(QDialogButtonBox::Cancel, "7");
        QCOMPARE(GetInteger("Count", 2), 2);
        Click(QDialogButtonBox::Ok, "7");
        QCOMPARE(GetInteger("Count", 2), 7);
    }

    void onlyNumbersAreAccepted()
    {
        // Texts with the verdicts expected from GetNumber and from GetInteger. Being static, the
        // table is usable in the lambda without a capture.
        static const struct {
            const char *text;
            bool isNumber, isWhole;
        } kTexts[] = {{"12", true, true}, {"-12.5", true, false}, {"12,5", true, false}, {"12 nm", false, false},
                      {"abc", false, false}, {"", false, false}, {"inf", false, false}};
        for (const bool whole : {false, true}) {
            Answer<QDialog>([whole](QDialog *dialog) {
                const auto *const ok = dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
                for (const auto &[text, isNumber, isWhole] : kTexts) {
                    dialog->findChild<QLineEdit *>()->setText(text);
                    QVERIFY2(ok->isEnabled() == (whole ? isWhole : isNumber), text);
                }
                dialog->reject();
            });
            double number = 1;
            QVERIFY(whole ? GetInteger("Count", 2) == 2 : !GetNumber("Width", number));
        }
    }

    void saveDialogFollowsNameAndType_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<TCode>("type");
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("filter");
        QTest::addColumn<QString>("suffix");
        const QString text = "Text Files (*.txt)", image = "Image Files (*.tif)";
        QTest::newRow("type") << "a" << Code("MRC ") << "/usr/share/a" << "Image Files (*.mrc)" << "mrc";
        QTest::newRow("suffix wins") << "a.TIF" << Code("TEXT") << "/usr/share/a.TIF" << image << "tif";
        // The ending dat is matched through the at inside it, so the list with *.at is offered.
        QTest::newRow("contained") << "a.dat" << Code("TEXT") << "/usr/share/a.dat"
                                   << "Text Files (*.at *.lay *.xyz)" << "at";
        // What follows the dot also contains at, yet it counts as part of the name and the type
        // decides.
        QTest::newRow("part of the name") << "Si.lattice1_Series_" << Code("TEXT")
                                          << "/usr/share/Si.lattice1_Series_" << text << "txt";
        QTest::newRow("peaks") << "a.smp" << Code("TEXT") << "/usr/share/a.smp" << "Peak Files (*.smp)" << "smp";
        QTest::newRow("no name") << "" << Code("TEXT") << "/usr/share/untitled" << text << "txt";
        QTest::newRow("path") << "/x.mrc/a.txt" << Code("BIN ") << "/x.mrc/a.txt" << text << "txt";
        QTest::newRow("folder with a dot") << "/x.mrc/a" << Code("TIFF") << "/x.mrc/a" << image << "tif";
        QTest::newRow("other type") << "a" << Code("none") << "/usr/share/a" << "" << "";
    }

    void saveDialogFollowsNameAndType()
    {
        QFETCH(QString, name);
        QFETCH(TCode, type);
        DefaultOpenDirectory = "/usr/share";
        const TSaveDialogSetup setup = SaveDialogSetup(name, type);
        // Cleared ahead of the checks, because a failing QTEST returns at once and would leave the
        // global set.
        DefaultOpenDirectory.clear();
        QTEST(setup.path, "path");
        QTEST(setup.filter, "filter");
        QTEST(setup.suffix, "suffix");
    }

    /// The user may name texts and bare numbers freely, but not as what other programs open as
    /// something else.
    void savedFilesKeepGivenSuffixes_data()
    {
        QTest::addColumn<TCode>("type");
        QTest::addColumn<QString>("chosen");
        QTest::addColumn<QString>("file");
        const TCode text = Code("TEXT"), numbers = Code("BIN ");
        QTest::newRow("table") << text << "a.csv" << "a.csv";
        QTest::newRow("numbers in a text") << text << "a.dat" << "a.dat";
        // The foreign suffix is replaced from the last dot, so the one in 0.5nm survives.
        QTest::newRow("text as image") << text << "a_0.5nm.tif" << "a_0.5nm.txt";
        QTest::newRow("text as picture") << text << "a.PNG" << "a.txt";
        QTest::newRow("base of a series") << numbers << "run.tif" << "run.tif";
        QTest::newRow("one format") << Code("MRC ") << "a.tif" << "a.mrc";
    }

    void savedFilesKeepGivenSuffixes()
    {
        QFETCH(TCode, type);
        QFETCH(QString, chosen);
        QTEST(SaveDialogSetup("", type).FileFor(chosen), "file");
    }

    void saveDialogGivesAPath()
    {
        const QTemporaryDir folder;
        QString path = "before";
        Answer<QFileDialog>([](QFileDialog *dialog) { dialog->reject(); });
        QVERIFY(!GetSaveFileName("Save", folder.filePath("peaks"), path, Code("TEXT")));
        QCOMPARE(path, QString("before"));

        bool flagged = false;
        Answer<QFileDialog>([&](QFileDialog *dialog) {
            flagged = FileDialogOpenFlag;
            // QFileDialog declares accept as protected. Through the base class the call is allowed
            // and, being virtual, still runs the file dialog's own version.
            static_cast<QDialog *>(dialog)->accept();
        });
        QVERIFY(GetSaveFileName("Save", folder.filePath("peaks"), path, Code("TEXT")));
        QCOMPARE(path, folder.filePath("peaks.txt"));
        QVERIFY(flagged && !FileDialogOpenFlag);

        // With a dot in the name the dialog adds nothing, and asks about another file.
        QVERIFY(QFile(folder.filePath("peaks_0.5nm.txt")).open(QIODevice::WriteOnly));
        // Declining comes first: path still holds peaks.txt from the call above, so an unwanted
        // write would show.
        for (const bool isAgreed : {false, true}) {
            Answer<QFileDialog>([=, this](QFileDialog *dialog) {
                static_cast<QDialog *>(dialog)->accept();
                // Click takes any QDialog, and a file dialog is one, so it is queued after accept
                // has closed that dialog.
                Click(isAgreed ? QDialogButtonBox::Ok : QDialogButtonBox::Cancel);
            });
            QCOMPARE(GetSaveFileName("Save", folder.filePath("peaks_0.5nm"), path, Code("TEXT")), isAgreed);
            QCOMPARE(path, folder.filePath(isAgreed ? "peaks_0.5nm.txt" : "peaks.txt"));
        }
    }

    void saveDialogGivesTheFormat()
    {
        QTemporaryDir folder;
        const std::vector<TFileFormat> formats{{"16 Bit TIFF", "tif"}, {"MRC File", "mrc"}, {"ASCII", "txt"}};
        QString path = folder.filePath("a");
        // An index into formats, read as the preselection and written back on success. Here 1 is
        // the MRC entry and gives a.mrc.
        int format = 1;
        const auto accept = [](QFileDialog *dialog) {
            dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save)->click();
        };
        Answer<QFileDialog>(accept);
        QVERIFY(GetSaveImageName("Save", formats, path, format));
        QCOMPARE(format, 1);
        QCOMPARE(path, folder.filePath("a.mrc"));
        Answer<QFileDialog>([=](QFileDialog *dialog) {
            QTest::keyClick(dialog->findChild<QComboBox *>("fileTypeCombo"), Qt::Key_Down);
            accept(dialog);
        });
        path = folder.filePath("b");
        QVERIFY(GetSaveImageName("Save", formats, path, format));
        QCOMPARE(format, 2);
        QCOMPARE(path, folder.filePath("b.txt"));
    }

    void recordsChangeOnlyByGoodValues()
    {
        int width = 512, kind = 3;
        float level = 1.23456789f;
        // The field shows level as text; accepting it unedited must not round the float.
        const float exact = level;
        bool swap = false;
        QDialog dialog;
        TRecordForm form(&dialog);
        QLineEdit *const widthEdit = form.Number("width", "Width:", width, 1, 65536);
        form.Number("level", "Level:", level);
        form.Check("swap", "Swap bytes", swap)->setChecked(true);
        // Labels pair with the values at the same index, so kind 3 preselects B, and choosing
        // index 0 later gives 1.
        QComboBox *const kinds = form.Choice("kind", "Kind:", {"A", "B"}, {1, 3}, kind);
        QCOMPARE(kinds->currentText(), QString("B"));
        kinds->setCurrentIndex(0);
        QPushButton *const ok = form.Buttons()->button(QDialogButtonBox::Ok);
        dialog.show();
        // Below and above the range 1 to 65536, not whole, with a group separator, empty, too
        // large and not a number. One bad field has to hold back the others too, so swap and kind
        // are checked as well.
        for (const char *text : {"0", "65537", "2.5", "1,000", "", "1e99", "nan"}) {
            widthEdit->setText(text);
            ok->click();
            QVERIFY2(dialog.isVisible() && width == 512 && !swap && kind == 3, text);
        }
        widthEdit->setText(" 64 ");
        ok->click();
        QVERIFY(!dialog.isVisible());
        QVERIFY(width == 64 && swap && kind == 1 && level == exact);
    }

    /// A dialog larger than the screen scrolls, and tool windows above it go meanwhile.
    void dialogsFitOntoTheScreen()
    {
        TFloatingWindow palette("Tools", nullptr);
        palette.show();
        const QRect screen = AvailableScreenGeometry();
        // Eighty rows with labels of 300 characters make a form too large for an ordinary screen
        // in both directions.
        std::array<int, 80> fields{};
        TRecordForm form("TLongDialog", QString(200, 'x'));
        for (int &field : fields)
            form.Number("field", QString(300, 'x'), field, 0);
        // The field got a minimum of 0, so -1 is invalid. Refresh carries the changed variable
        // into the edit field.
        fields.back() = -1;
        form.Refresh();
        bool isWhole = false, isMarked = false, isFree = false;
        Answer<QDialog>([&](QDialog *dialog) {
            isWhole = dialog->width() <= screen.width() && dialog->height() <= screen.height();
            QPushButton *const ok = dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
            // OK is refused because of the last field, which has to be scrolled into view. A field
            // outside the visible part has an empty visible region.
            ok->click();
            const auto *const last = dialog->findChildren<QLineEdit *>("field").last();
            isMarked = !last->visibleRegion().isEmpty();
            // The palette is looked at one turn of the event loop later. The dialog pointer is a
            // parameter of the outer lambda, gone by then, and so is copied.
            QTimer::singleShot(0, dialog, [&, dialog] {
                isFree = !palette.isVisible();
                dialog->reject();
            });
        });
        QVERIFY(!form.Run());
        QVERIFY(isWhole && isMarked && isFree && palette.isVisible());
    }

    void typingReplacesTheFirstNumber()
    {
        int factor = 2;
        Answer<QDialog>([](QDialog *dialog) {
            // Wait until the window is active, so that it has its focus widget. The content must
            // be selected by then: 3 has to replace 2 and not make 23 or 32.
            if (QTest::qWaitForWindowActive(dialog))
                QTest::keyClicks(dialog->focusWidget(), "3");
            dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        TRecordForm form("TOversampleDialog", "Oversample");
        form.Number("factor", "Factor", factor);
        QVERIFY(form.Run());
        QCOMPARE(factor, 3);
    }

    void progressWindowsAreApart()
    {
        const auto titles = [] {
            QStringList titles;
            for (QWidget *window : QApplication::topLevelWidgets())
                if (qobject_cast<TProgressWindow *>(window) && window->isVisible())
                    titles << window->windowTitle();
            // The order of topLevelWidgets is not defined.
            titles.sort();
            return titles;
        };
        OpenProgressWindow("Program");
        TProgressWindow own("Own");
        // Goes to the window opened by OpenProgressWindow and not to own.
        UpdateProgressWindow(40);
        QCOMPARE(own.findChild<QProgressBar *>()->value(), 0);
        QTest::keyClick(&own, Qt::Key_Escape);
        QCOMPARE(titles(), QStringList({"Own", "Program"}));
        // A second opening replaces Program and adds no window.
        OpenProgressWindow("Next");
        QCOMPARE(titles(), QStringList({"Next", "Own"}));
        CloseProgressWindow();
        UpdateProgressWindow(50);
        QCOMPARE(titles(), QStringList({"Own"}));
    }

    void progressStepsAsideForQuestions()
    {
        TProgressWindow progress("Job");
        QDialog question;
        question.setModal(true);
        question.show();
        QTRY_VERIFY(!progress.isVisible());
        question.hide();
        QVERIFY(!progress.isVisible()); // else it would get the keyboard of the question
        question.show();                // another one
        QCoreApplication::processEvents();
        QVERIFY(!progress.isVisible());
        question.hide();
        QTRY_VERIFY(progress.isVisible());
    }

    void timeBarEstimatesAndStops()
    {
        // A flag left set must not stop the new bar: its first Report has to return false.
        StopFlag = true; // by an earlier job
        QElapsedTimer sinceStart;
        sinceStart.start();
        TTimeBar bar("Fit");
        QVERIFY(!bar.Report(0.005f));
        const auto *remaining = bar.findChild<QLabel *>("remainingTime");
        const QString before = remaining->text();
        // The comma expression sends another Update on each try, as the estimate is refreshed by
        // such calls.
        QTRY_VERIFY((bar.Update(0.01f), remaining->text() != before)); // after 0.2 s
        const QRegularExpression duration("^Remaining Time:  (?:(\\d+)min )?(\\d+)sec$");
        const QRegularExpressionMatch match = duration.match(remaining->text());
        const int seconds = 60 * match.captured(1).toInt() + match.captured(2).toInt();
        // At 1 percent the remaining time is 99 times the elapsed time. From 0.2 s on that is at
        // least 19.8, cut to 19. The upper bound uses a clock started before the bar.
        QVERIFY2(seconds >= 19 && seconds <= 99 * sinceStart.elapsed() / 1000, qPrintable(remaining->text()));
        QCOMPARE(bar.findChild<QProgressBar *>()->value(), 1);

        // It opens while somebody writes.
        for (const auto key : {Qt::Key_Space, Qt::Key_Return})
            QTest::keyClick(&bar, key);
        // Neither key may press the cancel button; the click below does.
        QVERIFY(!bar.Report(0.02f));
        bar.findChild<QPushButton *>()->click();
        QVERIFY(bar.Report(0.02f));
        QCOMPARE(bar.findChild<QLabel *>("message")->text(), QString("Operation has been Canceled by User"));
        StopFlag = false;

        // One that blocks the window of a script takes its key.
        const TJobGuard job(TJobGuard::kBlocked);
        TTimeBar blocking("Fit");
        QVERIFY(QTest::qWaitForWindowActive(&blocking));
        QTest::keyClick(&blocking, Qt::Key_Period, Qt::ControlModifier);
        // Tests the flag and clears it in one step, so that nothing is left for later tests.
        QVERIFY(StopFlag.exchange(false));
    }
};

TAVRO_TEST(TDialogsTest)
#include "dialogstest.moc"
