#pragma once

#include <QSize>
#include <QString>

#include <memory>

/// Codecs, by the encoding library's numbers.
constexpr int kMPEG2Codec = 2;

/// Writes pictures of one size as an MPEG movie, 25 for each second. In this order:
///
///     VideoEncoder encoder(path, kMPEG2Codec);
///     if (encoder.ErrorText().isEmpty() && encoder.Initialize(width, height)) …
///     encoder.AddFrame(pixels);  // for every picture
///     encoder.FlushFrames();
///     encoder.Close();
class VideoEncoder {
public:
    VideoEncoder(const QString &path, int codecId);
    ~VideoEncoder(); ///< closes the file
    VideoEncoder(const VideoEncoder &) = delete;
    VideoEncoder &operator=(const VideoEncoder &) = delete;

    /// Why there can be no movie, such as a folder that doesn't exist; empty when all is well.
    QString ErrorText() const;
    /// Even width and height. False after a message.
    bool Initialize(int width, int height);
    /// A picture as QImage::Format_RGB32 holds it, without gaps between its rows.
    void AddFrame(const void *pixels);
    void FlushFrames();
    /// False, after a message, when not all of the movie has reached the disk.
    bool Close();

private:
    struct TParts;
    std::unique_ptr<TParts> m;
};

/// The size that the first header of an MPEG file tells. False, with the reason, when there
/// is none.
bool ProbeMovieSize(const QString &path, QSize &size, QString &error);
