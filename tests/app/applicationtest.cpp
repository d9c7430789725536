/*
 * Tests how the application quits, opens files and swaps the window of an image. Recorded() takes
 * the place of the user: a test first queues answers or paths there, then gives a command and
 * reads back the questions and messages. WindowList, FrontWindow and Quitting are global, so
 * cleanup() empties the list and resets the flag after each test. Tests of Exit run a real event
 * loop and judge by its exit code.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "app/application.h"
#include "app/commands.h"
#include "core/job.h"
#include "core/openers.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/commands.h"
#include "frame/window.h"
#include "peaks/fitresults.h"
#include "peaks/table.h"

#include <QTemporaryDir>
#include <QTimer>

namespace {

// The cast is unchecked, so the program that runs these tests must have created a
// TTavroApplication as its qApp.
TTavroApplication &Application()
{
    return *static_cast<TTavroApplication *>(qApp);
}

/// Stands for a kind of window that shows an image.
class TDisplay : public TWindow {
public:
    TDisplay(TImage *shown, TCode kindOfWindow) : image(shown)
    {
        kind = kindOfWindow;
        SetWindowTag(shown->windowTag);
    }
    TImage *ShownImage() const override { return image.Get(); }
    bool MaybeSave() override
    {
        return !modified || AskToSave("Save?") != TSaveAnswer::kCancel;
    }
    void Dismiss() override
    {
        modified = false;
        close();
    }

    TRef<TImage> image;
};

TView *OpenTable(TImage *image)
{
    return new TDisplay(image, Code("iTbl"));
}

/// Runs the event loop of the program; says whether Exit ended it.
bool ExitEndsTheProgram()
{
    // The timer fires once exec() runs. A granted exit sets Quitting and exec() returns 0; a
    // refused one leaves the loop running, so exit(1) ends it and the function returns false.
    QTimer::singleShot(0, [] {
        Application().quitApplication();
        if (!Quitting)
            QCoreApplication::exit(1);
    });
    return QCoreApplication::exec() == 0;
}

} // namespace

class TApplicationTest : public QObject {
    Q_OBJECT

private slots:
    void init() { Recorded().Clear(); }
    void cleanup()
    {
        // The loop ends only because the destructor of a window takes it off WindowList.
        while (!WindowList.isEmpty())
            delete WindowList.first();
        Quitting = false;
    }

    void numbersHaveDecimalPoints() { QCOMPARE(QByteArray::number(1.5), QByteArray("1.5")); }

    /// The program lives on, and only who paints can't tell.
    void eventsSurviveWithoutMemory()
    {
        // Throws for whichever event it gets. The exception has to be caught inside sendEvent(),
        // and a message is expected for the press alone.
        struct TGreedy : QWidget {
            bool event(QEvent *) override { throw std::bad_alloc(); }
        } widget;
        QEvent paint(QEvent::Paint), press(QEvent::MouseButtonPress);
        QCoreApplication::sendEvent(&widget, &paint);
        QVERIFY(Recorded().messages.isEmpty());
        QCoreApplication::sendEvent(&widget, &press);
        QCOMPARE(Recorded().messages, QStringList("Out of Memory"));
    }

    void exitAsksOnce()
    {
        QVERIFY(ExitEndsTheProgram());
        QVERIFY(Recorded().questions.isEmpty());

        TWindow a, b, log;
        log.kind = Code("logW");
        log.modified = true;
        QVERIFY(ExitEndsTheProgram());
        QVERIFY(Recorded().questions.isEmpty());

        // Two modified windows, but one question: the single answer false refuses the exit and
        // keeps all three windows.
        a.modified = b.modified = true;
        Recorded().answers = {false};
        QVERIFY(!ExitEndsTheProgram());
        QCOMPARE(Recorded().questions.size(), 1);
        QVERIFY(!Quitting);
        QCOMPARE(WindowList.size(), 3);

        Recorded().answers = {true};
        QVERIFY(ExitEndsTheProgram());
        QVERIFY(Quitting);

        // With Alt and Shift held the exit goes through unasked: the count stays at 2, one
        // question refused and one granted.
        Recorded().alt = Recorded().shift = true;
        QVERIFY(ExitEndsTheProgram());
        QCOMPARE(Recorded().questions.size(), 2);
    }

    /// They can be made again, and close without a question, but not all at once by a slip from Ctrl+W.
    void exitAsksForFits()
    {
        const TArray fit(8, 1, TArray::kReal);
        TTable *const table = ShowFits(fit, kGaussianPeak, "Fitted Gaussians");
        // Closing the table alone asks nothing, whereas the exit that follows asks and is refused.
        // Once saved as text, the fits no longer hold up the exit, so the count stays at 1.
        QVERIFY(table->MaybeSave());
        Recorded().answers = {false};
        QVERIFY(!ExitEndsTheProgram());
        const QTemporaryDir folder;
        QVERIFY(table->SaveAsText(folder.filePath("fits.txt")));
        QVERIFY(ExitEndsTheProgram());
        QCOMPARE(Recorded().questions.size(), 1);
    }

    void exitStopsARunningJobWhenAsked()
    {
        TWindow window;
        {
            TJobGuard job;
            const auto exit = [&window] { window.exit(); };
            // The first exit is refused and leaves StopFlag unset. The second is granted, but
            // while the guard lives it only sets StopFlag; Quitting follows after the job has
            // ended, which the loop at the end checks.
            Recorded().answers = {false, true};
            QTimer::singleShot(0, &window, exit);
            ProcessEvents();
            QVERIFY(!StopFlag);
            QTimer::singleShot(0, &window, exit);
            ProcessEvents();
            QVERIFY(StopFlag);
            QVERIFY(!Quitting);
        }
        // Behind what has waited for the end of the job.
        QTimer::singleShot(0, &window, [] {
            if (!Quitting)
                QCoreApplication::exit(1);
        });
        QCOMPARE(QCoreApplication::exec(), 0);
    }

    void openingAFileThatIsNotThere()
    {
        RunCommand("doCommandOpenImage"); // cancelled
        QVERIFY(Recorded().messages.isEmpty());
        // One path serves the dialog of the command; openRecentFile() gets its path directly. Both
        // must give the same text, with the name of the file but not its folder.
        Recorded().paths << "/no/such/file.tif";
        RunCommand("doCommandOpenImage");
        Application().openRecentFile("/no/such/file.tif");
        const QString message = "Unable to open file\nfile.tif\nNo such file or directory";
        QCOMPARE(Recorded().messages, QStringList({message, message}));
    }

    /// One message with the name of the file and what its reader found.
    void openingADamagedFile()
    {
        QTemporaryDir folder;
        for (const char *name : {"cut.mrc", "notes.txt"}) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly));
            file.write("not an image");
            file.close();
            Recorded().Clear();
            Application().openRecentFile(file.fileName());
            QCOMPARE(Recorded().messages.size(), 1);
            QVERIFY(Recorded().messages[0].startsWith(QString("Encountered an error reading the file ") + name));
        }
        QCOMPARE(WindowList.size(), 0);
    }


    /// View As puts another window in the place of the front window, which loses
    /// neither changes nor a document of many images.
    void viewAs()
    {
        // The opener is registered globally and would outlast the test, hence the nullptr at the
        // end.
        SetWindowOpener(kTable, OpenTable);
        const auto image = TRef<TImage>::Adopt(new TImage(4, 3));
        image->SetName("Lattice");
        image->windowTag = 7;
        auto *const window = new TDisplay(image.Get(), Code("iwnd"));
        window->modified = image->modified = true;

        RunCommand("doCommandViewAsArgandPlot", window); // of real values
        QCOMPARE(FrontWindow.data(), window);
        image->typeTag = Code("stkI");
        Application().handleCommand(Code("tble"));
        QCOMPARE(FrontWindow.data(), window);

        image->typeTag = Code("imag");
        // The table takes the place of the window without a question although both are modified:
        // one window remains, and it carries on tag 7, the name and the modified flag.
        Application().handleCommand(Code("tble"));
        QVERIFY(Recorded().questions.isEmpty());
        QCOMPARE(WindowList.size(), 1);
        QVERIFY(FrontWindow != window);
        QCOMPARE(FrontWindow->kind, Code("iTbl"));
        QCOMPARE(FrontWindow->WindowTag(), 7);
        QCOMPARE(FrontWindow->ShownImage()->name, QString("Lattice"));
        QVERIFY(FrontWindow->ShownImage()->modified);

        // In capitals the code keeps the window and opens a second one on an image with a name of
        // its own.
        Application().handleCommand(Code("TBLE"));
        QCOMPARE(WindowList.size(), 2);
        QCOMPARE(FrontWindow->ShownImage()->name, QString("Table from Image Lattice"));
        SetWindowOpener(kTable, nullptr);
    }
};

TAVRO_TEST(TApplicationTest)
#include "applicationtest.moc"
