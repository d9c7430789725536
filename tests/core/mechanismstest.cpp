/*
 * Runs the parallel loops, job and event guards, file reader and whole-file writer under awkward
 * conditions: short memory, nested event loops, overflowing sizes and a full disk. The recording
 * host stands in for the user and keeps messages and log in one shared Recorded(), so a test that
 * reads it clears it first. Guards and collectors act by scope, which is why many checks sit right
 * inside or right after a block.
 */
#include "core/filereader.h"
#include "core/host.h"
#include "core/job.h"
#include "core/parallel.h"
#include "core/safewriter.h"
#include "support/littlememory.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDir>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <numeric>

#include <sys/resource.h>

class TMechanismsTest : public QObject {
    Q_OBJECT

private slots:
    void parallelWorkCoversEachItemOnce()
    {
        // Nothing, a single item, fewer items than the 10 passed along, and a large count.
        for (const int count : {0, 1, 7, 100'000}) {
            std::vector<int> visits(count);
            ParallelRanges(count, 10, [&](qint64 begin, qint64 end) {
                // The counters are plain ints, so this is free of races just because no two ranges
                // share an item.
                for (qint64 i = begin; i < end; ++i)
                    ++visits[i];
                ParallelRanges(3, 1, [](qint64, qint64) {}); // inside a worker it runs in place
            });
            QCOMPARE(std::accumulate(visits.begin(), visits.end(), 0), count);
        }
        // The exception may arise in a helper thread and still has to come out of the call in the
        // caller's thread.
        QVERIFY_EXCEPTION_THROWN(ParallelItems(64, [](int i) { if (i == 40) throw std::bad_alloc(); }),
                                 std::bad_alloc);

        // Where helpers can't be called for want of memory, those that came do the work.
        for (int requests = 0; requests < 20; ++requests) {
            std::vector<std::atomic<int>> visits(200);
            // Built before memory runs short, so that wrapping the lambda can't use up one of the
            // requests.
            const std::function<void(int)> visit = [&](int i) {
                // 200 items of at least 50 µs make 10 ms of work, which gives helpers time to join
                // in.
                QThread::usleep(50);
                ++visits[i];
            };
            bool isRefused = false;
            try {
                // Declared inside the try block, so the shortage is over before the handler and
                // the checks run.
                const TLittleMemory memory(requests);
                ParallelItems(200, visit);
            } catch (const std::bad_alloc &) {
                isRefused = true;
            }
            // A refusal must come before the first item: either no item has run or each has run
            // once.
            const int expected = isRefused ? 0 : 1;
            QVERIFY(std::all_of(visits.begin(), visits.end(), [=](const auto &count) { return count == expected; }));
            // With four or more requests granted the call has to succeed.
            QVERIFY(!isRefused || requests < 4);
        }
    }

    void parallelWorkReachesTheUserAfterwards()
    {
        Recorded().Clear();
        const QThread *const caller = QThread::currentThread();
        std::atomic<bool> callerWorks = false;
        std::atomic<int> done = 0;
        int doneAtEvent = -1;
        // Fires when events are next processed and notes how many items were done by then.
        // ProcessEvents() within an item must not let it through, not even on the caller's thread,
        // or it would note less than 200.
        QTimer::singleShot(0, this, [&] { doneAtEvent = done; });
        ParallelItems(200, [&](int) {
            if (QThread::currentThread() == caller) {
                callerWorks = true;
                callerWorks.notify_all();
            }
            // Blocks until the caller has taken an item. Otherwise the helpers could finish all
            // 200 and the caller's own case would go untested.
            callerWorks.wait(false); // the others leave it a part
            ShowMessage("Images need to have the same dimensions");
            WriteToLog("x");
            ProcessEvents();
            ++done;
        });
        ProcessEvents();
        QCOMPARE(doneAtEvent, 200);
        // 200 equal messages shrink to one, while the log keeps each of the 200 characters.
        QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
        QCOMPARE(Recorded().log.size(), 200);
    }

    void noticesAreNoFailures()
    {
        Recorded().Clear();
        {
            const TMessageCollector operation;
            ParallelItems(3, [](int) { ShowNotice("once"); });
            QVERIFY(operation.IsEmpty());
        }
        QCOMPARE(Recorded().messages, QStringList("once"));
        // Sends notices to the log until the end of the test, except inside an event scope opened
        // later.
        const TNoticesInLog whileScriptRuns;
        {
            const TMessageCollector operation;
            ShowNotice("in the log");
            const TEventScope dialog; // in which the user does something else
            ShowNotice("in a box");
        }
        QCOMPARE(Recorded().messages, (QStringList{"once", "in a box"}));
        QCOMPARE(Recorded().log, QString("in the log\n"));
    }

    void onlyTheRunningJobStartsOthers()
    {
        Recorded().Clear();
        // Set beforehand to show that starting a job clears it.
        StopFlag = true;
        bool closed = false;
        {
            const TJobGuard job;
            QVERIFY(bool(job));
            QVERIFY(!StopFlag);
            QVERIFY(bool(TJobGuard())); // as a script does
            bool refused = false;
            // The timer fires from within ProcessEvents() while the job is still running, so its
            // guard has to be refused.
            QTimer::singleShot(0, this, [&] { refused = !TJobGuard(); });
            TJobGuard::WhenIdle(this, [&] { closed = true; });
            // Each try processes events first and then looks at the flag; the inner parentheses
            // keep the comma from splitting the macro's arguments.
            QTRY_VERIFY((ProcessEvents(), refused));
            QVERIFY(!closed);
        }
        // The refused guard told the user once; the nested one that was granted said nothing.
        QCOMPARE(Recorded().messages.size(), 1);
        QTRY_VERIFY(closed);

        const TEventScope dialog;
        const TJobGuard ofDialog;
        QVERIFY(bool(TJobGuard())); // a part of the job that the dialog has started
        // A further event scope cuts off the dialog's job: what starts here no longer counts as a
        // part of it.
        const TEventScope question;
        QVERIFY(!TJobGuard());
    }

    void readersStayInsideTheFile()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("Ünï 测试.bin");
        QVERIFY(WriteWholeFile(path, QByteArray::fromHex("0102030405060708")));
        TFileReader reader(path);
        QCOMPARE(reader.Value<quint16>(), quint16(0x0201));
        reader.bigEndian = true;
        QCOMPARE(reader.Value<quint32>(), quint32(0x03040506));
        // 4 · 2^62 · 8 is 2^67, which wraps to 0 in 64 bits and would then seem to fit.
        QVERIFY(!reader.Holds(4, qint64(1) << 62, 8)); // a product beyond 64 bits
        QVERIFY(!reader.Holds(-1, 1));
        QVERIFY(!reader.Failed());
        // Two bytes are left where four are wanted: the value is 0, the position stays at 6 and
        // the reader counts as failed from here on. The questions to Holds() above left no such
        // mark.
        QCOMPARE(reader.Value<quint32>(), quint32(0));
        QVERIFY(reader.Failed());
        QCOMPARE(reader.Position(), 6);
        QVERIFY(!TFileReader(folder.filePath("none")).IsOpen());
    }

    void filesAppearWholeOrNotAtAll()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("old.txt");
        QVERIFY(WriteWholeFile(path, "old"));
        {
            // Goes out of scope without Commit(), so the old text has to stay and no second file
            // may be left in the folder.
            TSafeWriter writer(path);
            QVERIFY(writer.Write("new, but never finished"));
        }
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), QByteArray("old"));
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files).size(), 1);

        QString error;
        QVERIFY(!WriteWholeFile(path + "/below a file", "x", &error));
        QVERIFY(!error.isEmpty());

        // A disk that lacks the last bytes, which wait in a buffer until the end.
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        // Lowers the soft limit alone; with the hard limit kept, the process may raise it again.
        const rlimit small{4, usual.rlim_max};
        // By default this signal ends the process. Ignored, it lets the write fail with EFBIG
        // instead.
        const auto handler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        const bool written = WriteWholeFile(path, "too long", &error);
        TSafeWriter writer(path);
        // The 6 bytes of the header already exceed the limit of 4 but still wait in the buffer, so
        // the first write succeeds; the large one has to reach the disk and fails.
        const bool headWritten = writer.Write("header"), dataWritten = writer.Write(QByteArray(100'000, 'x'));
        // Limit and handler are restored before the checks, since a failed check leaves the
        // function at once.
        setrlimit(RLIMIT_FSIZE, &usual);
        std::signal(SIGXFSZ, handler);
        QVERIFY(!written);
        QCOMPARE(error, qt_error_string(EFBIG));
        QVERIFY(headWritten && !dataWritten && !writer.Commit());
        QCOMPARE(writer.ErrorText(), qt_error_string(EFBIG));
        // Opened anew, because the earlier handle could go on showing the old file after a
        // replacement.
        file.close();
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), QByteArray("old"));
    }
};

TAVRO_TEST(TMechanismsTest)
#include "mechanismstest.moc"
