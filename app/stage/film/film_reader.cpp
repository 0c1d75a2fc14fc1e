#include "app/stage/film/film_reader.h"

#include <cstdlib>
#include <stdexcept>
#include <tuple>

#include <QTransform>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace quillo {

namespace {

using std::chrono::microseconds;

constexpr std::int64_t kMostPixels = 8192 * 8192;
constexpr int kRowsOfHd = 720;  // from here on, colours without a label are those of HD
constexpr int kRowStep = 64;    // bytes; the converter writes past the end of narrower rows
constexpr AVRational kMicroseconds{1, 1'000'000};
constexpr AVRational kUsualRate{25, 1};

/// Calls the library's function that frees a thing and forgets the pointer to it.
template <auto free>
struct Freed {
    template <class Thing>
    void operator()(Thing* thing) const {
        free(&thing);
    }
};
struct FreeScaler {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

int checked(int result) {
    if (result >= 0) return result;
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(result, text, sizeof text);
    throw std::runtime_error(text);
}

template <class Thing>
Thing* checked(Thing* made) {
    if (!made) throw std::bad_alloc();
    return made;
}

/// How a picture that was taken with a turned camera is put upright.
QTransform uprightOf(const AVStream& stream) {
    std::size_t size = 0;
    const auto* const matrix =
        reinterpret_cast<const std::int32_t*>(av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size));
    if (!matrix || size < 9 * sizeof *matrix) return {};
    const auto part = [matrix](int i) { return qRound(matrix[i] / 65536.0); };  // quarter turns and mirrored pictures alone
    const QTransform upright(part(0), part(1), part(3), part(4), 0, 0);
    return std::abs(upright.determinant()) == 1 ? upright : QTransform();
}

/// Which formula made a picture's colours.
int colorSpaceOf(const AVFrame& frame) {
    if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RGB) return frame.colorspace;
    return frame.height >= kRowsOfHd ? SWS_CS_ITU709 : SWS_CS_ITU601;
}

}  // namespace

struct FilmReader::Film {
    std::function<bool()> isWanted;
    std::unique_ptr<AVFormatContext, Freed<avformat_close_input>> file;
    AVStream* stream = nullptr;
    std::unique_ptr<AVCodecContext, Freed<avcodec_free_context>> decoder;
    std::unique_ptr<AVPacket, Freed<av_packet_free>> packet{checked(av_packet_alloc())};
    std::unique_ptr<AVFrame, Freed<av_frame_free>> frame{checked(av_frame_alloc())};
    microseconds length{};
    microseconds time{};
    std::int64_t begin = AV_NOPTS_VALUE;
    QTransform upright;

    std::unique_ptr<SwsContext, FreeScaler> converter;
    std::tuple<int, int, int, int, int> converted{};  // what the converter was made for

    void open(const QString& path);
    void feed();
    void tellTime();
    void prepareConverter();
};

FilmReader::FilmReader(const QString& path, std::function<bool()> isWanted) : film_(std::make_unique<Film>()) {
    film_->isWanted = std::move(isWanted);
    film_->open(path);
}

FilmReader::~FilmReader() = default;

microseconds FilmReader::time() const { return film_->time; }
microseconds FilmReader::length() const { return film_->length; }

void FilmReader::Film::open(const QString& path) {
    av_log_set_level(AV_LOG_QUIET);  // what matters is thrown
    AVFormatContext* opened = checked(avformat_alloc_context());
    opened->interrupt_callback = {[](void* film) { return int(!static_cast<Film*>(film)->isWanted()); }, this};
    // A film never reaches for anything but files, whatever it says.
    opened->protocol_whitelist = av_strdup("file");
    // Where this fails, it frees the context.
    checked(avformat_open_input(&opened, ("file:" + path.toUtf8()).constData(), nullptr, nullptr));
    file.reset(opened);
    checked(avformat_find_stream_info(file.get(), nullptr));

    const AVCodec* codec = nullptr;
    stream = file->streams[checked(av_find_best_stream(file.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0))];
    for (unsigned i = 0; i < file->nb_streams; ++i)
        if (file->streams[i] != stream) file->streams[i]->discard = AVDISCARD_ALL;
    upright = uprightOf(*stream);
    AVRational rate = av_guess_frame_rate(file.get(), stream, nullptr);
    if (rate.num <= 0 || rate.den <= 0) rate = kUsualRate;
    length = microseconds(av_rescale_q(1, av_inv_q(rate), kMicroseconds));

    decoder.reset(checked(avcodec_alloc_context3(codec)));
    checked(avcodec_parameters_to_context(decoder.get(), stream->codecpar));
    decoder->pkt_timebase = stream->time_base;
    decoder->max_pixels = kMostPixels;
    checked(avcodec_open2(decoder.get(), codec, nullptr));
}

bool FilmReader::next() {
    Film& film = *film_;
    while (film.isWanted()) {
        const int got = avcodec_receive_frame(film.decoder.get(), film.frame.get());
        if (got == AVERROR_EOF) return false;
        if (got >= 0) {
            film.tellTime();
            return true;
        }
        film.feed();  // also when a picture was damaged: the next may be whole
    }
    return false;
}

/// Gives the decoder the next piece of the film; at the end, none.
void FilmReader::Film::feed() {
    while (av_read_frame(file.get(), packet.get()) >= 0) {
        const bool isOfFilm = packet->stream_index == stream->index;
        if (isOfFilm) avcodec_send_packet(decoder.get(), packet.get());
        av_packet_unref(packet.get());
        if (isOfFilm) return;
    }
    avcodec_send_packet(decoder.get(), nullptr);
}

/// Pictures without a time, or with one that runs backwards, follow the one before.
void FilmReader::Film::tellTime() {
    const std::int64_t at = frame->best_effort_timestamp;
    const bool isFirst = begin == AV_NOPTS_VALUE;
    if (isFirst) begin = at == AV_NOPTS_VALUE ? 0 : at;
    const microseconds told(at == AV_NOPTS_VALUE ? 0 : av_rescale_q(at - begin, stream->time_base, kMicroseconds));
    if (!isFirst) time = told > time ? told : time + length;
}

QImage FilmReader::picture() {
    Film& film = *film_;
    const AVFrame& frame = *film.frame;
    film.prepareConverter();
    const int rowBytes = (4 * frame.width + kRowStep - 1) / kRowStep * kRowStep;
    auto* const pixels = static_cast<std::uint8_t*>(std::malloc(std::size_t(rowBytes) * std::size_t(frame.height)));
    if (!pixels) return {};
    QImage picture(pixels, frame.width, frame.height, rowBytes, QImage::Format_ARGB32, std::free, pixels);
    sws_scale(film.converter.get(), frame.data, frame.linesize, 0, frame.height, &pixels, &rowBytes);
    picture.convertTo(QImage::Format_RGB32);  // in its place; what a film leaves open is not seen through
    return film.upright.isIdentity() ? picture : picture.transformed(film.upright);
}

void FilmReader::Film::prepareConverter() {
    const bool isFullRange = frame->color_range == AVCOL_RANGE_JPEG;
    const int space = colorSpaceOf(*frame);
    const std::tuple wanted(frame->width, frame->height, frame->format, space, int(isFullRange));
    if (converter && converted == wanted) return;
    const auto [width, height] = std::pair(frame->width, frame->height);
    converter.reset(checked(sws_getContext(width, height, AVPixelFormat(frame->format), width, height, AV_PIX_FMT_RGB32,
                                           SWS_BILINEAR, nullptr, nullptr, nullptr)));
    constexpr int kAsItIs = 1 << 16;
    const int* const formula = sws_getCoefficients(space);
    sws_setColorspaceDetails(converter.get(), formula, isFullRange, formula, 1, 0, kAsItIs, kAsItIs);
    converted = wanted;
}

}  // namespace quillo
