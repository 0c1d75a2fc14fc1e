/*
 * Builds a PNG in memory from the signature, a header chunk, a single chunk with all rows
 * compressed by zlib, and an empty end chunk, each chunk framed with its length and checksum.
 */
#include "app/stage/depth/png_writer.h"

#include <cstring>
#include <stdexcept>
#include <vector>

#include <QtEndian>
#include <zlib.h>

namespace quillo {

namespace {

void appendNumber(QByteArray& out, quint32 number) {
    const quint32 bytes = qToBigEndian(number);
    out.append(reinterpret_cast<const char*>(&bytes), sizeof bytes);
}

void appendChunk(QByteArray& out, const char* type, const QByteArray& data) {
    appendNumber(out, quint32(data.size()));
    // The checksum covers type and data but not the length, so it begins here and spans 4 bytes
    // more than the data.
    const qsizetype begin = out.size();
    out.append(type, 4).append(data);
    appendNumber(out, quint32(crc32_z(0, reinterpret_cast<const Bytef*>(out.constData() + begin), std::size_t(data.size()) + 4)));
}

}  // namespace

QByteArray writePngChunks(std::span<const uchar> rgba, int width, int height) {
    const std::size_t row = std::size_t(std::max(width, 0)) * 4, rows = std::size_t(std::max(height, 0));
    // Dividing avoids an overflow of row times rows. At width 1, 9 bytes hold 9 / 4 = 2 rows, and
    // the ninth is ignored.
    if (row == 0 || rows == 0 || rgba.size() / row < rows) throw std::invalid_argument("too few bytes for a picture");

    std::vector<uchar> filtered(rows * (row + 1));  // a zero before each row: not filtered
    for (std::size_t y = 0; y < rows; ++y) std::memcpy(&filtered[y * (row + 1) + 1], &rgba[y * row], row);
    // An upper bound at first; compress2 replaces it with the size really used.
    uLongf size = compressBound(filtered.size());
    QByteArray data(qsizetype(size), Qt::Uninitialized);
    if (compress2(reinterpret_cast<Bytef*>(data.data()), &size, filtered.data(), filtered.size(), Z_DEFAULT_COMPRESSION) != Z_OK)
        throw std::runtime_error("the picture can't be compressed");
    data.truncate(qsizetype(size));

    QByteArray header;
    appendNumber(header, quint32(width));
    appendNumber(header, quint32(height));
    // The length is given because the text contains zero bytes.
    header.append("\x08\x06\0\0\0", 5);  // 8 bits, RGBA

    QByteArray png("\x89PNG\r\n\x1a\n", 8);
    appendChunk(png, "IHDR", header);
    appendChunk(png, "IDAT", data);
    appendChunk(png, "IEND", {});
    return png;
}

}  // namespace quillo
