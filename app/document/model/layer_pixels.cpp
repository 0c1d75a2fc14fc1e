#include "app/document/model/layer_pixels.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include <QtEndian>
#include <zlib.h>

namespace quillo {

namespace {

constexpr int kCompressionLevel = 2;           // pixels are compressed while the artist waits for a file
constexpr int kRawDeflate = -MAX_WBITS;        // no header, no trailer
constexpr int kMaxSide = 1 << 20;              // far above what can be drawn; keeps sizes within 64 bits
constexpr qint64 kMaxInflation = 1032;         // what one byte of DEFLATE can hold at most
constexpr std::size_t kOutputPiece = 1 << 18;  // bytes

/// Gives zlib the next piece of the input; its counters have 32 bits.
void feed(z_stream& stream, QByteArrayView& input) {
    if (stream.avail_in > 0 || input.isEmpty()) return;
    const qsizetype size = std::min<qsizetype>(input.size(), std::numeric_limits<int>::max());
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = uInt(size);
    input = input.sliced(size);
}

QByteArray deflated(QByteArrayView raw) {
    z_stream stream{};
    if (deflateInit2(&stream, kCompressionLevel, Z_DEFLATED, kRawDeflate, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, deflateEnd);

    QByteArray result;
    std::vector<char> piece(kOutputPiece);
    int status = Z_OK;
    while (status != Z_STREAM_END) {
        feed(stream, raw);
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = uInt(piece.size());
        status = deflate(&stream, raw.isEmpty() ? Z_FINISH : Z_NO_FLUSH);
        if (status == Z_STREAM_ERROR) throw std::runtime_error("layer pixels could not be compressed");
        result.append(piece.data(), qsizetype(piece.size() - stream.avail_out));
    }
    result.squeeze();
    return result;
}

QByteArray inflated(QByteArrayView compressed, qint64 size) {
    const auto fail = [] { throw std::runtime_error("the pixels of a layer are damaged"); };
    if (size > compressed.size() * kMaxInflation + kMaxInflation) fail();

    z_stream stream{};
    if (inflateInit2(&stream, kRawDeflate) != Z_OK) throw std::bad_alloc();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);

    QByteArray result(size, Qt::Uninitialized);
    qint64 written = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        feed(stream, compressed);
        const auto room = uInt(std::min<qint64>(size - written, std::numeric_limits<int>::max()));
        stream.next_out = reinterpret_cast<Bytef*>(result.data() + written);
        stream.avail_out = room;
        status = inflate(&stream, Z_NO_FLUSH);
        written += room - stream.avail_out;
    }
    if (status != Z_STREAM_END || written != size) fail();
    return result;
}

quint32 crcOf(QByteArrayView raw) {
    return quint32(crc32_z(0, reinterpret_cast<const Bytef*>(raw.data()), std::size_t(raw.size())));
}

}  // namespace

void checkPixels(const LayerPixels& pixels) {
    const bool sizeFits = pixels.width > 0 && pixels.height > 0 && pixels.width <= kMaxSide && pixels.height <= kMaxSide;
    if (!sizeFits || (!pixels.raw.isEmpty() && pixels.raw.size() != pixels.rawSize()) ||
        (pixels.raw.isEmpty() && pixels.compressed.isEmpty())) {
        throw std::invalid_argument("layer pixels: " + std::to_string(pixels.raw.size()) + " bytes don't fit " +
                                    std::to_string(pixels.width) + "x" + std::to_string(pixels.height));
    }
}

LayerPixels compressPixels(LayerPixels pixels) {
    if (pixels.compressed.isEmpty() || !pixels.crc32 || !pixels.hash || !pixels.coverage) {
        const QByteArray raw = rawBytesOf(pixels);
        if (pixels.compressed.isEmpty()) pixels.compressed = deflated(raw);
        if (!pixels.crc32) pixels.crc32 = crcOf(raw);
        if (!pixels.hash) pixels.hash = pixelHash(raw);
        if (!pixels.coverage) pixels.coverage = alphaCoverage(raw);
    }
    pixels.raw.clear();
    return pixels;
}

QByteArray rawBytesOf(const LayerPixels& pixels) {
    checkPixels(pixels);
    return pixels.raw.isEmpty() ? inflated(pixels.compressed, pixels.rawSize()) : pixels.raw;
}

QString pixelHash(QByteArrayView raw) {
    // FNV-1a, taken over whole words for speed.
    constexpr quint64 kPrime = 0x100000001b3;
    quint64 hash = 0xcbf29ce484222325;
    const qsizetype wordBytes = raw.size() & ~qsizetype(7);
    for (qsizetype i = 0; i < wordBytes; i += 8) hash = (hash ^ qFromLittleEndian<quint64>(raw.data() + i)) * kPrime;
    for (const char byte : raw.sliced(wordBytes)) hash = (hash ^ quint8(byte)) * kPrime;

    const bool isNegative = qint64(hash) < 0;
    const QString digits = QString::number(isNegative ? 0 - hash : hash, 16);
    return (isNegative ? QLatin1Char('-') + digits : digits).rightJustified(16, QLatin1Char('0'));
}

double alphaCoverage(QByteArrayView raw) {
    qint64 samples = 0;
    qint64 covered = 0;
    for (qsizetype i = 3; i < raw.size(); i += 16, ++samples) covered += quint8(raw[i]) > 16;
    return samples ? double(covered) / double(samples) : 0.6;
}

}  // namespace quillo
