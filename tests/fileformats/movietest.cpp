/*
 * Records thirty drawn pictures through VideoEncoder, then decodes the written bytes with
 * libavcodec itself, so that the encoder is judged by an independent reader. Snapshot draws the
 * frames, Decode samples two pixels of each decoded frame, and Near compares them with the drawn
 * colours. The second test covers recordings that cannot start and files that cannot be played, by
 * way of the messages that Recorded() collects.
 */
#include "fileformats/videoencoder.h"
#include "fileformats/videowindow.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <algorithm>
#include <vector>

namespace {

constexpr int kWidth = 320, kHeight = 240, kFrames = 30;

/// A bar of one colour that moves over a ground of another.
QImage Snapshot(int frame)
{
    QImage picture(kWidth, kHeight, QImage::Format_RGB32);
    picture.fill(qRgb(200, 60, 20));
    // The bar is 32 pixels wide and moves 8 pixels a frame. In the last frame, 29, it covers
    // columns 232 to 263 and so stays inside the 320 columns, as setPixel needs.
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < 32; ++x)
            picture.setPixel(8 * frame + x, y, qRgb(30, 120, 220));
    return picture;
}

struct TMovie {
    int codec = 0, width = 0, height = 0;
    double framesPerSecond = 0;
    std::vector<QRgb> left, right; ///< of each frame: in the bar, and 40 pixels beside it
};

// Converts one pixel from limited-range YCbCr to RGB. The colour planes have half the width and
// height, so pixel (17, 120) takes its colour from (8, 60). Luma 16 gives 0 and 235 gives about
// 255; the clamp catches what rounding and compression push beyond.
QRgb Colour(const AVFrame &frame, int x, int y)
{
    const double luma = 1.164 * (frame.data[0][y * frame.linesize[0] + x] - 16);
    const int half = y / 2 * frame.linesize[1] + x / 2;
    const double blue = frame.data[1][half] - 128, red = frame.data[2][half] - 128;
    const auto byte = [](double value) { return int(std::clamp(value, 0.0, 255.0)); };
    return qRgb(byte(luma + 1.596 * red), byte(luma - 0.392 * blue - 0.813 * red), byte(luma + 2.017 * blue));
}

/// What another program sees in the movie.
TMovie Decode(const QByteArray &bytes)
{
    const AVCodec *const codec = avcodec_find_decoder(AV_CODEC_ID_MPEG2VIDEO);
    AVCodecParserContext *const parser = av_parser_init(codec->id);
    AVCodecContext *context = avcodec_alloc_context3(codec);
    avcodec_open2(context, codec, nullptr);
    AVPacket *packet = av_packet_alloc();
    AVFrame *frame = av_frame_alloc();
    TMovie movie;
    const auto decode = [&](const AVPacket *data) {
        avcodec_send_packet(context, data);
        while (avcodec_receive_frame(context, frame) >= 0) {
            // The number of frames decoded so far serves as the index of this one. Frame n has its
            // bar at 8n to 8n + 31, so 8n + 16 is its middle, and 40 further is ground, 25 pixels
            // behind the bar's last column. A lost frame would shift all later samples.
            const int x = 8 * int(movie.left.size()) + 16;
            movie.left.push_back(Colour(*frame, x, kHeight / 2));
            movie.right.push_back(Colour(*frame, (x + 40) % kWidth, kHeight / 2));
        }
    };
    const auto *data = reinterpret_cast<const std::uint8_t *>(bytes.constData());
    int rest = bytes.size();
    for (bool ended = false; !ended;) {
        // The loop runs once more with no bytes left, because the parser hands out its last
        // picture only when it is told that the stream has ended.
        ended = rest == 0;
        const int used = av_parser_parse2(parser, context, &packet->data, &packet->size, data, rest,
                                          AV_NOPTS_VALUE, AV_NOPTS_VALUE, 0);
        data += used;
        rest -= used;
        if (packet->size)
            decode(packet);
    }
    // A null packet drains the frames that the decoder still holds back for reordering. Without it
    // the count would fall short of kFrames.
    decode(nullptr);
    movie.codec = context->codec_id;
    movie.width = context->width;
    movie.height = context->height;
    movie.framesPerSecond = av_q2d(context->framerate);
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&context);
    av_parser_close(parser);
    return movie;
}

bool Near(QRgb a, QRgb b)
{
    // Lossy compression and the conversion of colours shift the values a little, so each channel
    // may differ by up to 11.
    return std::abs(qRed(a) - qRed(b)) < 12 && std::abs(qGreen(a) - qGreen(b)) < 12
        && std::abs(qBlue(a) - qBlue(b)) < 12;
}

} // namespace

class TMovieTest : public QObject {
    Q_OBJECT
private slots:
    void record();
    void refuse();

private:
    QTemporaryDir mFolder;
};

void TMovieTest::record()
{
    const QString path = mFolder.filePath(QString::fromUtf8("Ünï 测试.mpg"));
    VideoEncoder encoder(path, kMPEG2Codec);
    QCOMPARE(encoder.ErrorText(), QString());
    QVERIFY(encoder.Initialize(kWidth, kHeight));
    for (int i = 0; i < kFrames; ++i)
        encoder.AddFrame(Snapshot(i).constBits());
    encoder.FlushFrames();
    QVERIFY(encoder.Close());
    QCOMPARE(Recorded().messages, QStringList());

    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    // These four bytes are the MPEG sequence end code, so the stream was finished and not merely
    // cut off.
    QCOMPARE(bytes.right(4), QByteArray("\x00\x00\x01\xB7", 4));
    QSize size;
    QString error;
    QVERIFY(ProbeMovieSize(path, size, error));
    QCOMPARE(size, QSize(kWidth, kHeight));
    const TMovie movie = Decode(bytes);
    QCOMPARE(movie.codec, int(AV_CODEC_ID_MPEG2VIDEO));
    QCOMPARE(QSize(movie.width, movie.height), QSize(kWidth, kHeight));
    QCOMPARE(movie.framesPerSecond, 25.0);
    QCOMPARE(int(movie.left.size()), kFrames);
    for (int i = 0; i < kFrames; ++i) {
        QVERIFY2(Near(movie.left[i], qRgb(30, 120, 220)), qPrintable(QString::number(movie.left[i], 16)));
        QVERIFY2(Near(movie.right[i], qRgb(200, 60, 20)), qPrintable(QString::number(movie.right[i], 16)));
    }
}

void TMovieTest::refuse()
{
    VideoEncoder elsewhere(mFolder.filePath("missing/movie.mpg"), kMPEG2Codec);
    QCOMPARE(elsewhere.ErrorText(), "Could not open the movie file");
    QCOMPARE(VideoEncoder(mFolder.filePath("movie.mpg"), 0).ErrorText(), "Codec not found");

    // A recording that never got a picture leaves the file that was there.
    QFile old(mFolder.filePath("old.mpg"));
    QVERIFY(old.open(QIODevice::WriteOnly) && old.write("old") == 3);
    old.close();
    VideoEncoder encoder(old.fileName(), kMPEG2Codec);
    QVERIFY(!encoder.Initialize(0, 0));
    QCOMPARE(Recorded().messages, QStringList("Could not open codec"));
    encoder.FlushFrames();
    encoder.Close();
    QCOMPARE(old.size(), 3);

    // The message from Initialize would otherwise stand first in the list that is compared below.
    Recorded().Clear();
    QVERIFY(!PlayMovie(old.fileName()));
    QVERIFY(!PlayMovie("/missing.MPG"));
    QCOMPARE(Recorded().messages, (QStringList{"Failure to import video file:\nError reading video frame",
                                               "Failure to import video file:\nCould not open /missing.MPG"}));
}

TAVRO_TEST(TMovieTest)
#include "movietest.moc"
