/*
 * Compresses and restores DEFLATE data in memory. Raw data goes through libdeflate in one call,
 * zlib data and all compression through zlib's stream calls, in steps its 32-bit counters can
 * hold. Pieces compressed one by one, each with the bytes before it, can be joined in order into a
 * single raw stream that the last piece closes.
 */
#include "app/base/deflate.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <new>

#include <libdeflate.h>
#include <zlib.h>

namespace quillo {

namespace {

constexpr int kLevel = 2;
constexpr qsizetype kWindowSize = 32 * 1024;  // how far back DEFLATE refers
constexpr quint64 kMostPerByte = 1032;  // what one byte of DEFLATE data can hold
constexpr qsizetype kLargestStep = std::numeric_limits<int>::max();  // zlib counts with 32 bits

/// Gives zlib the next piece of the input.
void feed(z_stream& stream, QByteArrayView& input) {
    // Input that zlib still holds must be used up first. Afterwards the view covers only what is
    // not yet handed over, so empty means zlib has it all.
    if (stream.avail_in > 0 || input.isEmpty()) return;
    const qsizetype size = std::min(input.size(), kLargestStep);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = uInt(size);
    input = input.sliced(size);
}

/// Whole data at once, which is much quicker.
QByteArray inflateRaw(QByteArrayView data, quint64 size) {
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!decompressor) throw std::bad_alloc();
    QByteArray result(qsizetype(size), Qt::Uninitialized);
    const libdeflate_result status = libdeflate_deflate_decompress(
        decompressor.get(), data.data(), std::size_t(data.size()), result.data(), std::size_t(size), nullptr);
    if (status != LIBDEFLATE_SUCCESS)
        throw ZipError(std::string("compressed data is damaged: ") + (status == LIBDEFLATE_BAD_DATA ? "unreadable" : "wrong size"));
    return result;
}

/// Also data that ends before its checksum.
QByteArray inflateZlib(QByteArrayView data, quint64 size) {
    z_stream stream{};
    if (inflateInit2(&stream, MAX_WBITS) != Z_OK) throw std::bad_alloc();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);

    QByteArray result(qsizetype(size), Qt::Uninitialized);
    qsizetype written = 0;
    int status = Z_OK;
    while (status == Z_OK) {
        feed(stream, data);
        const auto room = uInt(std::min(result.size() - written, kLargestStep));
        stream.next_out = reinterpret_cast<Bytef*>(result.data() + written);
        stream.avail_out = room;
        status = inflate(&stream, Z_NO_FLUSH);
        written += room - stream.avail_out;
    }
    // Z_BUF_ERROR says that inflate could get no further, as when the checksum is cut off. That
    // passes if the result is full; input that stops sooner leaves it short and throws.
    const bool isWhole = written == result.size() && (status == Z_STREAM_END || status == Z_BUF_ERROR);
    if (!isWhole) throw ZipError(std::string("compressed data is damaged: ") + (stream.msg ? stream.msg : "wrong size"));
    return result;
}

}  // namespace

quint32 crc32Of(QByteArrayView bytes) { return libdeflate_crc32(0, bytes.data(), std::size_t(bytes.size())); }

QByteArray deflatePiece(QByteArrayView before, QByteArrayView piece, bool isLast) {
    z_stream stream{};
    // Negative window bits give raw DEFLATE, without zlib's header and checksum.
    if (deflateInit2(&stream, kLevel, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK) throw std::bad_alloc();
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, deflateEnd);
    const QByteArrayView window = before.last(std::min(before.size(), kWindowSize));
    if (!window.isEmpty()) deflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(window.data()), uInt(window.size()));

    QByteArray data;
    qsizetype written = 0;
    for (bool isWhole = false; !isWhole;) {
        // A piece of 4000 bytes starts with room for 1064, which doubles to 2128 when full.
        if (written == data.size()) data.resize(std::max<qsizetype>(data.size() * 2, piece.size() / 4 + 64));
        feed(stream, piece);
        const auto room = uInt(std::min(data.size() - written, kLargestStep));
        stream.next_out = reinterpret_cast<Bytef*>(data.data() + written);
        stream.avail_out = room;
        // Flushing waits until zlib has the last of the input. A sync flush ends on a whole byte
        // without closing the stream, so another piece can follow.
        const int status = deflate(&stream, !piece.isEmpty() ? Z_NO_FLUSH : isLast ? Z_FINISH : Z_SYNC_FLUSH);
        if (status == Z_STREAM_ERROR) throw ZipError("data could not be compressed");
        written += room - stream.avail_out;
        // Room left over shows that the flush is complete; a buffer filled to the brim may hide
        // more output, so it takes another round.
        isWhole = isLast ? status == Z_STREAM_END : piece.isEmpty() && stream.avail_out > 0;
    }
    data.truncate(written);
    return data;
}

DeflatedBytes deflateBytes(QByteArrayView bytes) {
    return {.data = deflatePiece({}, bytes, true), .crc32 = crc32Of(bytes), .size = quint64(bytes.size())};
}

QByteArray inflateBytes(QByteArrayView data, quint64 size, DeflateForm form) {
    // Checked before the result is allocated, so a false size can't claim huge memory. Five bytes
    // pass with a size up to 6191, as the division rounds down, and fail from 6192.
    if (size / kMostPerByte > quint64(data.size())) throw ZipError("compressed data is damaged: too short for its size");
    return form == DeflateForm::raw ? inflateRaw(data, size) : inflateZlib(data, size);
}

}  // namespace quillo
