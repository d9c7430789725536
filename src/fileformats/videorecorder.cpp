/*
 * Feeds the images of a source to a VideoEncoder, one for each tick of a single-shot timer. Start
 * opens the movie, RecordNext adds an image and sets the timer again, and every end goes through
 * Stop, which flushes and closes. The encoder pointer is the state: it is set only while a
 * recording runs.
 */
#include "fileformats/videorecorder.h"

#include "core/host.h"
#include "fileformats/videoencoder.h"

TVideoRecorder::TVideoRecorder()
{
    // Set again after each picture, since a message about one of them lets events through. Windows are painted and
    // answer in between; a timer of 0 ms would wait until none of them has anything to do.
    mTimer.setSingleShot(true);
    mTimer.setInterval(1);
    connect(&mTimer, &QTimer::timeout, this, &TVideoRecorder::RecordNext);
}

TVideoRecorder::~TVideoRecorder()
{
    Stop();
}

bool TVideoRecorder::Start(const TSource &source, const QString &path)
{
    if (mEncoder) {
        ShowMessage("A movie of these images is being recorded already.");
        return false;
    }
    auto encoder = std::make_unique<VideoEncoder>(path, kMPEG2Codec);
    if (!encoder->ErrorText().isEmpty()) {
        ShowMessage("Failed to initialize video export:\n" + encoder->ErrorText());
        return false;
    }
    OpenLogWindow();
    // The first image has to be on show before its size can be asked for; that size then holds for
    // the whole movie.
    source.show(0);
    mSize = source.picture().size();
    WriteToLog("Starting video recorder\n");
    if (!encoder->Initialize(mSize.width(), mSize.height())) {
        ShowMessage("Failed to start the movie recorder\n");
        return false;
    }
    // Only now does the recording count as running. After a failure above, the local encoder goes
    // away and the members stay as they were.
    mEncoder = std::move(encoder);
    mSource = source;
    mNext = 0;
    mTimer.start();
    return true;
}

void TVideoRecorder::RecordNext()
{
    if (mNext == mSource.count)
        WriteToLog("Reached the number of frames to record\n");
    if (mNext == mSource.count || !mSource.show(mNext))
        return Stop();

    WriteToLog(QString::asprintf("Recording frame # %d\n", mNext++));
    QImage picture = mSource.picture();
    // The encoder reads as many bytes as its fixed size demands, so an image of another size must
    // be fitted first.
    if (picture.size() != mSize)
        picture = picture.scaled(mSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    mEncoder->AddFrame(picture.constBits());
    mTimer.start();
}

void TVideoRecorder::Finish()
{
    // Does the timer's work without the waiting. RecordNext calls Stop after the last image, which
    // clears mEncoder and ends the loop.
    while (mEncoder && !StopFlag) {
        RecordNext();
        ProcessEventsIfDue();
    }
    Stop();
}

void TVideoRecorder::Stop()
{
    mTimer.stop();
    mSource = {};
    // Taken out before the flush and close, which may show a message: a Stop that comes in
    // meanwhile finds nothing to do, and the signal is sent once.
    const std::unique_ptr<VideoEncoder> encoder = std::move(mEncoder);
    if (!encoder)
        return;
    WriteToLog("Stopping\n");
    encoder->FlushFrames();
    encoder->Close();
    emit stopped();
}
