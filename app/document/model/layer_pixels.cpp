/*
 * Converts a layer's pixels between raw bytes and DEFLATE data and works out the checksum, hash
 * and coverage kept beside them. compressPixels() gets its bytes from rawBytesOf(), which checks
 * the size before it inflates anything, so a nonsensical one is refused before memory is asked
 * for. A wrong description throws std::invalid_argument, while compressed data that doesn't give
 * the expected bytes throws DamagedPixelsError.
 */
#include "app/document/model/layer_pixels.h"

#include <stdexcept>
#include <string>

#include <QtEndian>

#include "app/base/deflate.h"

namespace quillo {

namespace {

constexpr int kMaxSide = 1 << 20;  // far above what can be drawn; keeps sizes within 64 bits

QByteArray inflated(const LayerPixels& pixels) {
    QByteArray raw;
    try {
        raw = inflateBytes(pixels.compressed, quint64(pixels.rawSize()));
    } catch (const ZipError&) {
        throw DamagedPixelsError();
    }
    // Pixels may come without a checksum; then only the inflating itself can show damage.
    if (pixels.crc32 && *pixels.crc32 != crc32Of(raw)) throw DamagedPixelsError();
    return raw;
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
    // Compressed pixels are inflated too when one of the other values is missing. With all four
    // present, only the raw form is dropped.
    if (pixels.compressed.isEmpty() || !pixels.crc32 || !pixels.hash || !pixels.coverage) {
        const QByteArray raw = rawBytesOf(pixels);
        if (pixels.compressed.isEmpty()) {
            DeflatedBytes deflated = deflateBytes(raw);
            deflated.data.squeeze();  // it is kept for long
            pixels.compressed = std::move(deflated.data);
            pixels.crc32 = deflated.crc32;
        }
        if (!pixels.crc32) pixels.crc32 = crc32Of(raw);
        if (!pixels.hash) pixels.hash = pixelHash(raw);
        if (!pixels.coverage) pixels.coverage = alphaCoverage(raw);
    }
    pixels.raw.clear();
    return pixels;
}

QByteArray rawBytesOf(const LayerPixels& pixels) {
    checkPixels(pixels);
    return pixels.raw.isEmpty() ? inflated(pixels) : pixels.raw;
}

QString pixelHash(QByteArrayView raw) {
    // FNV-1a, taken over whole words for speed.
    constexpr quint64 kPrime = 0x100000001b3;
    quint64 hash = 0xcbf29ce484222325;
    const qsizetype wordBytes = raw.size() & ~qsizetype(7);
    for (qsizetype i = 0; i < wordBytes; i += 8) hash = (hash ^ qFromLittleEndian<quint64>(raw.data() + i)) * kPrime;
    for (const char byte : raw.sliced(wordBytes)) hash = (hash ^ quint8(byte)) * kPrime;

    const bool isNegative = qint64(hash) < 0;
    // Negated as an unsigned number, which is defined even for the smallest signed value. Empty
    // input leaves the start value, whose top bit is set, and so gives -340d631b7bdddcdb.
    const QString digits = QString::number(isNegative ? 0 - hash : hash, 16);
    return (isNegative ? QLatin1Char('-') + digits : digits).rightJustified(16, QLatin1Char('0'));
}

double alphaCoverage(QByteArrayView raw) {
    qint64 samples = 0;
    qint64 covered = 0;
    // Begins at the first alpha byte and moves on by 16 bytes, which is four pixels. An alpha of
    // 17 counts as covered, 16 doesn't.
    for (qsizetype i = 3; i < raw.size(); i += 16, ++samples) covered += quint8(raw[i]) > 16;
    return samples ? double(covered) / double(samples) : 0.6;
}

}  // namespace quillo
