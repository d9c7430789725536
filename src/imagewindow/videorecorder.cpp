/*
 * Records a stack picture by picture, driven by a timer. Start prepares the encoder and fixes the
 * size, each RecordNext shows, draws and encodes one image and sets the timer again, and Stop
 * closes the file. Finish runs the same steps in a loop instead of waiting. The encoder is also
 * the sign that a recording is going on: it is set last in Start and taken away in Stop.
 */
#include "imagewindow/videorecorder.h"

#include "core/host.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/videoencoder.h"
#include "imagewindow/imagewindow.h"

namespace {

TImageStack *ShownStack(const TImageWindow &window)
{
    const auto *const member = dynamic_cast<TStackImage *>(window.image.Get());
    return member ? member->stack : nullptr;
}

} // namespace

TVideoRecorder::TVideoRecorder(TImageWindow &window) : mWindow(window)
{
    // Set again after each picture, since a message about one of them lets events through.
    mTimer.setSingleShot(true);
    mTimer.setInterval(100);
    connect(&mTimer, &QTimer::timeout, this, &TVideoRecorder::RecordNext);
}

TVideoRecorder::~TVideoRecorder()
{
    Stop();
}

bool TVideoRecorder::Start(TImageStack &stack, const QString &path)
{
    if (mEncoder) {
        ShowMessage("A movie of this stack is being recorded already.");
        return false;
    }
    // Kept in a local variable until it is initialized, so a failure leaves the recorder free for
    // another attempt.
    auto encoder = std::make_unique<VideoEncoder>(path, kMPEG2Codec);
    if (!encoder->ErrorText().isEmpty()) {
        ShowMessage("Failed to initialize video export:\n" + encoder->ErrorText());
        return false;
    }
    OpenLogWindow();
    // Drawn only to learn the size. The image is shown and drawn again as the first picture, since
    // mNext starts at 0.
    stack.SetCurrentImage(0);
    QImage picture;
    mWindow.RenderToImage(picture);
    mSize = picture.size();
    WriteToLog("Starting video recorder\n");
    if (!encoder->Initialize(mSize.width(), mSize.height())) {
        ShowMessage("Failed to start the movie recorder\n");
        return false;
    }
    mEncoder = std::move(encoder);
    mStack = TRef<TImageStack>(&stack);
    mNext = 0;
    mTimer.start();
    return true;
}

void TVideoRecorder::RecordNext()
{
    // A stack of 3 images records 0, 1 and 2, and the fourth call ends the movie.
    if (mNext == mStack->Count())
        WriteToLog("Reached the number of frames to record\n");
    else
        mStack->SetCurrentImage(mNext);
    // Another image has come into the window, or one could not be read.
    if (mNext == mStack->Count() || ShownStack(mWindow) != mStack.Get() || mStack->currentIndex != mNext)
        return Stop();

    // The log counts from 0, and from here on mNext is already the image after this one.
    WriteToLog(QString::asprintf("Recording frame # %d\n", mNext++));
    QImage picture;
    mWindow.RenderToImage(picture);
    // The encoder was set up for mSize and gets a bare pointer to the pixels, so a picture of
    // another size, as after a resized window, must be scaled first.
    if (picture.size() != mSize)
        picture = picture.scaled(mSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    mEncoder->AddFrame(picture.constBits());
    mTimer.start();
}

void TVideoRecorder::Finish()
{
    // RecordNext calls Stop after the last image, which clears mEncoder and so ends the loop. When
    // StopFlag ends it earlier, the Stop below closes the file.
    while (mEncoder && !StopFlag) {
        RecordNext();
        ProcessEventsIfDue();
    }
    Stop();
}

void TVideoRecorder::Stop()
{
    mTimer.stop();
    mStack = nullptr;
    // Taken out of the member before the file is closed, so that a further call, such as the one
    // from the destructor, finds nothing to do.
    const std::unique_ptr<VideoEncoder> encoder = std::move(mEncoder);
    if (!encoder)
        return;
    WriteToLog("Stopping\n");
    encoder->FlushFrames();
    encoder->Close();
}

bool TImageWindow::StartVideoRecorder(const QString &path)
{
    TImageStack *const stack = ShownStack(*this);
    if (!stack)
        return false;
    // Made at the first recording and used again for later ones.
    if (!mRecorder)
        mRecorder = std::make_unique<TVideoRecorder>(*this);
    return mRecorder->Start(*stack, path);
}

void TImageWindow::FinishVideoRecorder()
{
    if (mRecorder)
        mRecorder->Finish();
}

void SaveStackAsMovie(TView &view)
{
    const auto *const member = dynamic_cast<TStackImage *>(view.ShownImage());
    if (!member || !member->stack)
        return;
    // Holds the stack while the dialog is open.
    const TRef<TImageStack> stack(member->stack);
    QString path;
    const QString name = WithoutImageSuffix(stack->title) + ".mpg";
    if (GetSaveFileName("Save as a Movie File...", name, path, Code("MPEG")))
        stack->SaveAsMovie(path, 1);
}

/// The duration of a picture is that of the format.
bool TImageStack::SaveAsMovie(const QString &target, float)
{
    auto *const shown = dynamic_cast<TImageWindow *>(window);
    return shown && shown->StartVideoRecorder(target);
}
