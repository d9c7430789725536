#pragma once

#include <QImage>
#include <QObject>
#include <QTimer>

#include <functional>
#include <memory>

class VideoEncoder;

/// Records a view that shows images one after the other as a movie, while the program goes on.
/// Whatever ends the recording, also that the view dies with its recorder, leaves a whole
/// file with the pictures so far.
class TVideoRecorder : public QObject {
    Q_OBJECT

public:
    struct TSource {
        int count; ///< of the images
        std::function<bool(int index)> show; ///< false when that image can't be shown any more
        std::function<QImage()> picture; ///< of even width and height, Format_RGB32
    };

    TVideoRecorder();
    ~TVideoRecorder() override;

    /// False, after a message, when the movie can't be written or another one is still
    /// being recorded.
    bool Start(const TSource &source, const QString &path);
    void Finish(); ///< records what is left before it returns
    void Stop();

signals:
    void stopped();

private:
    void RecordNext();

    TSource mSource;
    std::unique_ptr<VideoEncoder> mEncoder; ///< while it records
    QSize mSize; ///< of all pictures, whatever becomes of the view
    int mNext = 0;
    QTimer mTimer;
};
