/*
 * Encodes short films with FFmpeg in several containers, codecs and pixel formats, and reads them
 * back through FilmReader. Each film repeats one picture with two coloured halves, so that size,
 * turning, colour formula and range can be judged from two pixels. The writer converts from RGB
 * with the formula and range that the reader has to find out for itself. The kinds share one
 * temporary folder, and each is written completely before it is opened for reading.
 */
#include "app/stage/film/film_reader.h"

#include <gmock/gmock.h>

#include <QPainter>
#include <QTemporaryDir>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace quillo {
namespace {

constexpr int kPictures = 3;
const QColor kLeft(200, 40, 30), kRight(20, 60, 180);

struct Kind {
    const char* file;
    const char* encoder;
    AVPixelFormat pixels;
    // 34 pixels take 136 bytes, which is no multiple of 64, so the reader has to pad its rows to
    // 192.
    QSize size = {34, 24};  // narrow rows
    int turned = 0;         // degrees, clockwise
    // Such a film needs at least 720 rows, since the reader goes by the height where the label is
    // missing.
    bool isHd = false;      // its colours have the formula of HD, and don't say so
};

/// Three pictures, the left half in one colour and the right half in another.
void writeFilm(const QString& path, const Kind& kind) {
    const auto [width, height] = std::pair(kind.size.width(), kind.size.height());
    AVFormatContext* file = nullptr;
    ASSERT_GE(avformat_alloc_output_context2(&file, nullptr, nullptr, path.toUtf8()), 0);
    const AVCodec* codec = avcodec_find_encoder_by_name(kind.encoder);
    ASSERT_TRUE(codec);
    AVCodecContext* encoder = avcodec_alloc_context3(codec);
    encoder->width = width;
    encoder->height = height;
    encoder->pix_fmt = kind.pixels;
    encoder->time_base = {1, 25};
    encoder->framerate = {25, 1};
    // Some containers keep the codec's setup in their own header. The encoder must know this
    // before it is opened, and the stream copies its parameters only afterwards.
    if (file->oformat->flags & AVFMT_GLOBALHEADER) encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    ASSERT_GE(avcodec_open2(encoder, codec, nullptr), 0);
    AVStream* stream = avformat_new_stream(file, codec);
    avcodec_parameters_from_context(stream->codecpar, encoder);
    stream->time_base = encoder->time_base;
    // This has to be in the stream before the header is written.
    if (kind.turned)
        av_display_rotation_set(reinterpret_cast<std::int32_t*>(av_stream_new_side_data(
                                    stream, AV_PKT_DATA_DISPLAYMATRIX, 9 * sizeof(std::int32_t))),
                                kind.turned);
    ASSERT_GE(avio_open(&file->pb, path.toUtf8(), AVIO_FLAG_WRITE), 0);
    ASSERT_GE(avformat_write_header(file, nullptr), 0);

    QImage drawn(kind.size, QImage::Format_RGB32);
    drawn.fill(kRight);
    QPainter(&drawn).fillRect(0, 0, width / 2, height, kLeft);
    AVFrame* frame = av_frame_alloc();
    frame->width = width;
    frame->height = height;
    frame->format = kind.pixels;
    av_frame_get_buffer(frame, 0);
    SwsContext* converter = sws_getContext(width, height, AV_PIX_FMT_RGB32, width, height, kind.pixels, SWS_BILINEAR, nullptr,
                                           nullptr, nullptr);
    const int* const formula = sws_getCoefficients(kind.isHd ? SWS_CS_ITU709 : SWS_CS_ITU601);
    // This format uses the full range of values; the others with YUV colours get the limited one.
    const bool isFullRange = kind.pixels == AV_PIX_FMT_YUVJ422P;
    sws_setColorspaceDetails(converter, formula, 1, formula, isFullRange, 0, 1 << 16, 1 << 16);
    const std::uint8_t* const rows = drawn.constBits();
    const int rowBytes = int(drawn.bytesPerLine());
    sws_scale(converter, &rows, &rowBytes, 0, height, frame->data, frame->linesize);
    AVPacket* packet = av_packet_alloc();
    // One round more than there are pictures: the null frame in the last one makes the encoder
    // hand out what it still holds back.
    for (int i = 0; i <= kPictures; ++i) {
        frame->pts = i;
        avcodec_send_frame(encoder, i < kPictures ? frame : nullptr);
        while (avcodec_receive_packet(encoder, packet) >= 0) {
            // One picture long in the encoder's time base, 1/25 s. The muxer may have changed the
            // stream's time base while writing the header, so times and duration are converted.
            packet->duration = 1;
            av_packet_rescale_ts(packet, encoder->time_base, stream->time_base);
            av_interleaved_write_frame(file, packet);
        }
    }
    av_write_trailer(file);
    av_packet_free(&packet);
    av_frame_free(&frame);
    sws_freeContext(converter);
    avcodec_free_context(&encoder);
    avio_closep(&file->pb);
    avformat_free_context(file);
}

// The greatest difference in a single channel: between kLeft and kRight it is 180, from red.
int distance(QColor a, QColor b) {
    return std::max({std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue())});
}

TEST(FilmReader, showsEachKindOfFilmUprightAndInItsColours) {
    const Kind kinds[] = {
        {"raw.avi", "rawvideo", AV_PIX_FMT_BGR24},
        {"animation.mov", "qtrle", AV_PIX_FMT_ARGB},
        {"png.mov", "png", AV_PIX_FMT_RGBA},
        {"prores.mov", "prores_ks", AV_PIX_FMT_YUV422P10},
        {"mjpeg.avi", "mjpeg", AV_PIX_FMT_YUVJ422P},
        {"lossless.mkv", "ffv1", AV_PIX_FMT_YUV444P},
        {"mpeg.mpg", "mpeg1video", AV_PIX_FMT_YUV420P},
        {"hd.mkv", "ffv1", AV_PIX_FMT_YUV444P, {64, 720}, 0, true},
        {"upright.mov", "mjpeg", AV_PIX_FMT_YUVJ422P, {34, 24}, 90},
    };
    const QTemporaryDir folder;
    for (const Kind& kind : kinds) {
        SCOPED_TRACE(kind.file);
        const QString path = folder.filePath(QString::fromLatin1(kind.file));
        writeFilm(path, kind);
        FilmReader film(path, [] { return true; });
        int count = 0;
        for (; film.next(); ++count) {
            const QImage picture = film.picture();
            ASSERT_EQ(picture.size(), kind.turned ? kind.size.transposed() : kind.size);
            // Two pixels away from the edges and far from the border between the colours, where
            // they may blend. Turned clockwise by 90 degrees, 34 by 24 becomes 24 by 34 and the
            // left half comes to the top, so the first corner still shows kLeft and the last one,
            // (21, 31), kRight. A turn the other way would swap them.
            const QPoint last(picture.width() - 3, picture.height() - 3);
            // Lossy codecs and rounding shift the colours a little, hence the tolerance.
            EXPECT_LT(distance(picture.pixelColor(2, 2), kLeft), 12) << picture.pixelColor(2, 2).name().toStdString();
            EXPECT_LT(distance(picture.pixelColor(last), kRight), 12) << picture.pixelColor(last).name().toStdString();
            // Read from the raw bytes, because pixelColor() reports an RGB32 picture as opaque
            // whatever its alpha byte holds.
            EXPECT_EQ(qAlpha(reinterpret_cast<const QRgb*>(picture.constBits())[0]), 255);
        }
        EXPECT_EQ(count, kPictures);
        // The time stays at the last picture once next() has returned false. The third one begins
        // after 2 * 40,000 microseconds, counted from the first one even where a container's times
        // don't begin at zero.
        EXPECT_EQ(film.time().count(), 80'000);
    }
}

}  // namespace
}  // namespace quillo
