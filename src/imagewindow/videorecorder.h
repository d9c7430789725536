#pragma once

#include "core/document.h"

#include <QSize>
#include <QTimer>

#include <memory>

class TImageStack;
class TImageWindow;
class TView;
class VideoEncoder;

/// Records a stack as a movie: its window shows one image after the other, ten in a
/// second, and is drawn into the movie each time. Whatever ends the recording, also that
/// the window closes, leaves a whole file with the pictures so far.
class TVideoRecorder : public QObject {
    Q_OBJECT

public:
    explicit TVideoRecorder(TImageWindow &window);
    ~TVideoRecorder() override;

    /// False, after a message, when the movie can't be written or another one is still
    /// being recorded.
    bool Start(TImageStack &stack, const QString &path);
    void Finish(); ///< records what is left, without the time between the pictures
    void Stop();

private:
    void RecordNext();

    TImageWindow &mWindow;
    TRef<TImageStack> mStack;
    std::unique_ptr<VideoEncoder> mEncoder; ///< while it records
    QSize mSize; ///< of all pictures, whatever becomes of the window
    int mNext = 0;
    QTimer mTimer;
};

/// The command for the stack that the view shows an image of: asks for the file.
void SaveStackAsMovie(TView &view);
