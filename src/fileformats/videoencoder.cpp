/*
 * Turns RGB pictures into a compressed movie stream with libavcodec, and reads the picture size
 * back out of such a stream. Each picture is converted to YUV by the scaler, sent to the encoder,
 * and whatever packets are ready go to the file. The frame is there only between a successful
 * Initialize and Close, and the other methods take it as the sign that a movie is under way. Its
 * pts counts the pictures and so also tells Close whether there were any. The file gets its name
 * only with the final commit.
 */
#include "fileformats/videoencoder.h"

#include "core/filereader.h"
#include "core/report.h"
#include "core/safewriter.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr qint64 kBitRate = 16'000'000; ///< bits in a second
constexpr char kSequenceEnd[] = {0, 0, 1, char(0xB7)};

// The first three functions take the address of a pointer and clear it; here that is just the
// parameter, while the unique_ptr looks after its own.
struct TFree {
    void operator()(AVCodecContext *context) const { avcodec_free_context(&context); }
    void operator()(AVFrame *frame) const { av_frame_free(&frame); }
    void operator()(AVPacket *packet) const { av_packet_free(&packet); }
    void operator()(SwsContext *scaler) const { sws_freeContext(scaler); }
};

template<typename T>
using TOwned = std::unique_ptr<T, TFree>;

} // namespace

struct VideoEncoder::TParts {
    explicit TParts(const QString &path) : file(path) {}

    bool Encode(const AVFrame *picture);
    void Complain(const QString &text);

    TSafeWriter file;
    QString error;
    // Belongs to the library, so it is never freed here.
    const AVCodec *codec = nullptr;
    TOwned<AVCodecContext> context;
    // One buffer, used again for each picture.
    TOwned<AVFrame> frame;
    TOwned<AVPacket> packet;
    TOwned<SwsContext> scaler;
    bool complained = false; ///< about a picture: the others would tell the same
};

/// Hands a picture to the encoder, or the end of the movie, and writes what is ready. The
/// encoder keeps some pictures back, since those between two others are stored after them.
bool VideoEncoder::TParts::Encode(const AVFrame *picture)
{
    // Null starts the draining, after which the encoder takes no more pictures. Fetching packets
    // until it has none left also ensures that it can accept the next picture.
    int result = avcodec_send_frame(context.get(), picture);
    while (result >= 0 && (result = avcodec_receive_packet(context.get(), packet.get())) >= 0) {
        file.Write(packet->data, packet->size); // a failure shows at the end
        av_packet_unref(packet.get());
    }
    // These two are the normal ends of the loop: the encoder wants another picture, or it is
    // drained. Any other code is a real failure.
    return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
}

void VideoEncoder::TParts::Complain(const QString &text)
{
    if (!complained)
        ShowMessage(text);
    complained = true;
}

VideoEncoder::VideoEncoder(const QString &path, int codecId) : m(std::make_unique<TParts>(path))
{
    m->codec = avcodec_find_encoder(AVCodecID(codecId));
    if (!m->codec) {
        m->error = "Codec not found";
        return;
    }
    m->context.reset(avcodec_alloc_context3(m->codec));
    // After any of these errors Initialize refuses to go on, so it never meets a missing context.
    if (!m->context)
        m->error = "Could not allocate video codec context";
    else if (!m->file.IsOpen())
        m->error = "Could not open the movie file";
    else
        m->context->bit_rate = kBitRate;
}

VideoEncoder::~VideoEncoder() = default;

QString VideoEncoder::ErrorText() const
{
    return m->error;
}

bool VideoEncoder::Initialize(int width, int height)
{
    if (!m->error.isEmpty())
        return false;
    AVCodecContext &context = *m->context;
    context.width = width;
    context.height = height;
    // One tick is one picture, so pts 25 is shown after one second. These fields must be set
    // before avcodec_open2.
    context.time_base = {1, 25};
    context.framerate = {25, 1};
    context.gop_size = 10;
    context.max_b_frames = 1;
    context.pix_fmt = AV_PIX_FMT_YUV420P;
    // The scaler's colours. Players take others for large pictures unless the movie tells.
    context.color_primaries = AVCOL_PRI_SMPTE170M;
    context.color_trc = AVCOL_TRC_SMPTE170M;
    context.colorspace = AVCOL_SPC_SMPTE170M;
    context.color_range = AVCOL_RANGE_MPEG;
    // Only the private options of an H.264 encoder may know this name; the result is ignored, so
    // an encoder without it still works.
    if (m->codec->id == AV_CODEC_ID_H264)
        av_opt_set(context.priv_data, "preset", "slow", 0);

    const auto fail = [](const char *text) {
        ShowMessage(text);
        return false;
    };
    if (avcodec_open2(&context, m->codec, nullptr) < 0)
        return fail("Could not open codec");
    m->packet.reset(av_packet_alloc());
    TOwned<AVFrame> frame(av_frame_alloc());
    if (!frame || !m->packet)
        return fail("Could not allocate video frame");
    frame->format = context.pix_fmt;
    frame->width = width;
    frame->height = height;
    frame->pts = 0;
    if (av_frame_get_buffer(frame.get(), 32) < 0)
        return fail("Could not allocate raw picture buffer");
    // Handed over last, so that after a failure above AddFrame, FlushFrames and Close find no
    // frame and do nothing.
    m->frame = std::move(frame);
    return true;
}

void VideoEncoder::AddFrame(const void *pixels)
{
    if (!pixels || !m->frame)
        return;
    AVFrame &frame = *m->frame;
    // Made with the first picture. The size stays the same; only the pixel format changes.
    if (!m->scaler) {
        m->scaler.reset(sws_getContext(frame.width, frame.height, AV_PIX_FMT_0RGB32, frame.width, frame.height,
                                       AVPixelFormat(frame.format), SWS_BICUBIC, nullptr, nullptr, nullptr));
        if (!m->scaler)
            return m->Complain("Could not initialize the conversion context\n");
    }
    // The encoder may still hold the picture before this one.
    if (av_frame_make_writable(&frame) < 0)
        return m->Complain("Could not allocate raw picture buffer");
    const auto *const source = static_cast<const std::uint8_t *>(pixels);
    const int stride = 4 * frame.width;
    sws_scale(m->scaler.get(), &source, &stride, 0, frame.height, frame.data, frame.linesize);
    if (!m->Encode(&frame))
        m->Complain("Error encoding frame");
    // Goes up even if encoding failed, but not when the picture couldn't be converted.
    ++frame.pts;
}

void VideoEncoder::FlushFrames()
{
    if (m->frame && !m->Encode(nullptr))
        m->Complain("Error encoding frame");
}

bool VideoEncoder::Close()
{
    // Without a picture there is no movie, and what stood under its name stays.
    if (!m->frame || m->frame->pts == 0)
        return false;
    // Makes a second Close return false and later pictures go nowhere.
    m->frame = nullptr;
    // The end code must come after the packets that FlushFrames brings out, so that call has to
    // precede this one.
    if (m->file.Write(kSequenceEnd, sizeof kSequenceEnd) && m->file.Commit())
        return true;
    ShowMessage("Could not write the movie file: " + m->file.ErrorText());
    return false;
}

bool ProbeMovieSize(const QString &path, QSize &size, QString &error)
{
    // A header further into the file than 8 MiB isn't found.
    constexpr qint64 kMostBeforeHeader = 8 << 20;
    constexpr int kExtensionId = 1, kHeaderSize = 8;
    TFileReader file(path);
    if (!file.IsOpen()) {
        error = "Could not open " + path;
        return false;
    }
    const QByteArray bytes = file.Bytes(std::min(file.Size(), kMostBeforeHeader));
    // Reads zero past the end, so a header that is cut off gives an empty size or at least no
    // access outside the data.
    const auto byte = [&bytes](int i) { return i < bytes.size() ? uchar(bytes[i]) : 0; };
    // Without a match indexOf gives -1 and this becomes 3, which the check for less than 4
    // catches.
    const int header = bytes.indexOf(QByteArray::fromHex("000001b3")) + 4;
    // Twelve bits each for width and height, in three bytes. 28 01 E0 gives 0x280 = 640 and 0x1E0
    // = 480.
    size = {byte(header) << 4 | byte(header + 1) >> 4, (byte(header + 1) & 15) << 8 | byte(header + 2)};
    if (header < 4 || size.isEmpty()) {
        error = "Error reading video frame";
        return false;
    }
    // The extension of MPEG-2 comes next, and has the upper bits.
    const int next = bytes.indexOf(QByteArray::fromHex("000001"), header + kHeaderSize) + 3;
    if (next > 3 && byte(next) == 0xb5 && byte(next + 1) >> 4 == kExtensionId) {
        // Two more bits on top of the twelve: with 1 here and 904 in the header the width is 4096
        // + 904 = 5000.
        size.rwidth() |= ((byte(next + 2) & 1) << 1 | byte(next + 3) >> 7) << 12;
        size.rheight() |= (byte(next + 3) >> 5 & 3) << 12;
    }
    return true;
}
