/*
 * Ties the window of a stack to a recorder. The command asks for a file and calls SaveAsMovie,
 * which finds the window of the stack; that window gives its recorder the number of images, a
 * function that shows one of them and a function that draws it.
 */
#include "imagewindow/stackmovie.h"

#include "core/filenames.h"
#include "core/host.h"
#include "documents/imagestack.h"
#include "fileformats/imagesave.h"
#include "fileformats/videorecorder.h"
#include "imagewindow/imagewindow.h"

bool TImageWindow::StartVideoRecorder(const QString &path)
{
    const TRef<TImageStack> stack(StackOf(*image));
    if (!stack)
        return false;
    if (!mRecorder)
        mRecorder = std::make_unique<TVideoRecorder>();
    // The copied reference keeps the stack alive as long as this function exists, while the window
    // is held by a plain pointer.
    const auto show = [this, stack](int index) {
        stack->SetCurrentImage(index);
        // Another image has come into the window, or this one could not be read.
        return StackOf(*image) == stack.Get() && stack->currentIndex == index;
    };
    const auto picture = [this] {
        QImage picture;
        RenderToImage(picture);
        return picture;
    };
    return mRecorder->Start({stack->Count(), show, picture}, path);
}

void TImageWindow::FinishVideoRecorder()
{
    if (mRecorder)
        mRecorder->Finish();
}

void SaveStackAsMovie(TView &view)
{
    const TRef<TImageStack> stack(StackOf(*view.ShownImage()));
    if (!stack)
        return;
    QString path;
    if (GetSaveFileName("Save as a Movie File...", ProposedFile(*stack->currentImage, stack->title, "mpg"), path, Code("MPEG")))
        stack->SaveAsMovie(path, 1);
}

/// The duration of a picture is that of the format.
bool TImageStack::SaveAsMovie(const QString &target, float)
{
    // A stack without such a window gives false, and no recorder is made.
    auto *const shown = dynamic_cast<TImageWindow *>(window);
    return shown && shown->StartVideoRecorder(WithSuffix(target, "mpg"));
}
