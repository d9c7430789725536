/*
 * Records the images of a stack into a movie and checks the finished file together with the log.
 * Each test gets a new window with four images and a path named after the test. The recorder works
 * through events, so tests let events run until enough frames are logged, and only then resize,
 * close or count.
 */
#include "core/openers.h"
#include "documents/imagestack.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QTemporaryDir>

namespace {

/// The pictures in an MPEG-2 stream, each of which has a start code; −1 without an end.
int CountPictures(const QString &path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    // The lengths are given because the codes begin with zero bytes, at which a plain C string
    // would already end.
    const QByteArray bytes = file.readAll(), end("\0\0\1\xB7", 4), start("\0\0\1\0", 4);
    return bytes.endsWith(end) ? bytes.count(start) : -1;
}

} // namespace

/// Movies of the images of a stack, as their window shows them.
class TVideoRecorderTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init()
    {
        Recorded().Clear();
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // Slopes of 0 to 3 along x make four different images.
        for (int i = 0; i < 4; ++i)
            stack->AddImage(new TStackImage(
                *NewImage(161, 131, "Image", [i](int x, int y) { return x * i + y; }), stack.Get()));
        stack->Show();
        mWindow = WaitFor(stack->window);
        mPath = mFolder.filePath(QString(QTest::currentTestFunction()) + ".mpg");
    }
    void cleanup() { CloseAll(); }

    void recordsEveryImage()
    {
        Recorded().paths << mPath;
        mWindow->RunCommand("doSaveStackAsMpegMovie");
        // While a movie is being recorded, a second start has to fail with one message and must
        // not create its file.
        QVERIFY(!mWindow->StartVideoRecorder(mFolder.filePath("second.mpg")));
        QVERIFY(!QFile::exists(mFolder.filePath("second.mpg")));
        QCOMPARE(Recorded().messages.size(), 1);
        RecordTwo();
        mWindow->ResizeCanvas(300, 260); // later pictures are made to fit
        // This lets events run until the log is complete, so the file isn't read before the
        // recorder has stopped.
        QTRY_COMPARE(Recorded().log, QString("Starting video recorder\n"
                                             "Recording frame # 0\nRecording frame # 1\n"
                                             "Recording frame # 2\nRecording frame # 3\n"
                                             "Reached the number of frames to record\nStopping\n"));
        QCOMPARE(CountPictures(mPath), 4);
    }

    void aClosedWindowLeavesAWholeMovie()
    {
        QVERIFY(mWindow->StartVideoRecorder(mPath));
        RecordTwo();
        mWindow->close();
        // How many frames were done before the window closed is left open; the movie must have its
        // end code and as many pictures as the log names.
        QCOMPARE(CountPictures(mPath), Recorded().log.count("Recording frame"));
    }

    void refuses()
    {
        QVERIFY(!mWindow->StartVideoRecorder(mFolder.filePath("no folder/a.mpg")));
        QCOMPARE(Recorded().messages, QStringList("Failed to initialize video export:\n"
                                                  "Could not open the movie file"));
        const auto image = NewImage(100, 100, "Alone", [](int x, int) { return x; });
        // The window of a single image has no stack to record, so it refuses even a path that
        // could be written.
        QVERIFY(!Open(image)->StartVideoRecorder(mPath));
        QVERIFY(!QFile::exists(mPath));
    }

private:
    /// The others come with later events.
    static void RecordTwo()
    {
        // A recorder must be running already, as this loop ends only when the log names frame 1.
        while (!Recorded().log.contains("# 1\n"))
            QCoreApplication::processEvents();
    }

    QTemporaryDir mFolder;
    QString mPath;
    TImageWindow *mWindow = nullptr;
};

TAVRO_TEST(TVideoRecorderTest)
#include "videorecordertest.moc"
