/*
 * Decodes a PNG into tightly packed RGBA rows. The chunk loop reads the header and joins the
 * compressed pieces, which are then inflated in one go. After that each row is unfiltered in place
 * and widened to four bytes a pixel. Rows must be handled from top to bottom, since the filters
 * refer to the finished row above.
 */
#include "app/files/depth/depth_png.h"

#include <cstdlib>

#include <QtEndian>

#include "app/base/deflate.h"

namespace quillo {

namespace {

// With both sides capped here, the largest buffer computed below is about 2^34 bytes, far from
// overflowing a qsizetype of 64 bits.
constexpr quint32 kLargestSide = 1 << 16;

struct Header {
    quint32 width = 0;
    quint32 height = 0;
    int colorType = 0;
};

Header readHeader(QByteArrayView data) {
    if (data.size() < 13) throw DepthPngError("the depth PNG ends early");
    const int depth = quint8(data[8]);
    const int interlace = quint8(data[12]);
    if (depth != 8 || interlace != 0)
        throw DepthPngError("depth PNG must be 8-bit and not interlaced (bit depth " + std::to_string(depth) +
                            ", interlace " + std::to_string(interlace) + ")");
    return {qFromBigEndian<quint32>(data.data()), qFromBigEndian<quint32>(data.data() + 4), quint8(data[9])};
}

// Samples are one byte here, so this is also the number of channels. It doubles as the check of
// the colour type: a palette picture (3) ends here.
int bytesPerPixel(int colorType) {
    switch (colorType) {
        case 0: return 1;
        case 2: return 3;
        case 4: return 2;
        case 6: return 4;
        default: throw DepthPngError("unsupported PNG colour type " + std::to_string(colorType));
    }
}

// The prediction is p = a + b - c, and the distances are simplified: p - a is b - c, and p - b is
// a - c. For a = 3, b = 5, c = 2 they are 3, 1 and 4, so b wins. Ties go to a, then b, as in the
// encoder; another order would give wrong pixels.
quint8 paeth(int a, int b, int c) {
    const int pa = std::abs(b - c), pb = std::abs(a - c), pc = std::abs(a + b - 2 * c);
    if (pa <= pb && pa <= pc) return quint8(a);
    return quint8(pc < pb ? c : b);
}

/// Undoes the filter of one row in place. `above` is the finished row before it.
void unfilter(int filter, quint8* row, const quint8* above, qsizetype size, int pixel) {
    switch (filter) {
        case 0:
            return;
        case 1:
            // Goes from left to right because row[i - pixel] must already be restored. Sums wrap
            // at 256 on purpose: 200 + 100 gives 44.
            for (qsizetype i = pixel; i < size; ++i) row[i] += row[i - pixel];
            return;
        case 2:
            for (qsizetype i = 0; i < size; ++i) row[i] += above[i];
            return;
        case 3:
            // The sum is an int, so 255 + 255 halves to 255 and doesn't wrap before the division.
            for (qsizetype i = 0; i < size; ++i) row[i] += quint8(((i < pixel ? 0 : row[i - pixel]) + above[i]) / 2);
            return;
        case 4:
            // Left of the first pixel a and c count as 0, and paeth(0, b, 0) is b, so adding the
            // byte above is enough.
            for (qsizetype i = 0; i < pixel; ++i) row[i] += above[i];
            for (qsizetype i = pixel; i < size; ++i) row[i] += paeth(row[i - pixel], above[i], above[i - pixel]);
            return;
        default:
            throw DepthPngError("bad PNG filter " + std::to_string(filter));
    }
}

void expandToRgba(const quint8* from, qsizetype pixels, int colorType, quint8* to) {
    for (qsizetype i = 0; i < pixels; ++i, to += 4) {
        const bool isGrey = colorType == 0 || colorType == 4;
        const bool hasAlpha = colorType == 4 || colorType == 6;
        to[0] = from[0];
        to[1] = from[isGrey ? 0 : 1];
        to[2] = from[isGrey ? 0 : 2];
        from += isGrey ? 1 : 3;
        to[3] = hasAlpha ? *from++ : 255;
    }
}

}  // namespace

DepthPixels decodeDepthPng(QByteArrayView png) {
    if (!png.startsWith(QByteArrayView("\x89PNG\r\n\x1A\n"))) throw DepthPngError("not a PNG");
    // Without an IHDR chunk the sides stay 0, and the size check below refuses the file.
    Header header;
    QByteArray compressed;
    for (QByteArrayView rest = png.sliced(8); rest.size() >= 8;) {
        const quint32 length = qFromBigEndian<quint32>(rest.data());
        const QByteArrayView type = rest.sliced(4, 4);
        if (type == QByteArrayView("IEND")) break;
        // The loop condition keeps the subtraction from going negative, and this check keeps
        // sliced() within the file.
        if (length > rest.size() - 8) throw DepthPngError("the depth PNG ends early");
        const QByteArrayView data = rest.sliced(8, length);
        if (type == QByteArrayView("IHDR")) header = readHeader(data);
        // One zlib stream may be cut anywhere between chunks, so the pieces are joined before
        // inflating.
        if (type == QByteArrayView("IDAT")) compressed.append(data);
        // The 12 bytes are length, type and checksum, four each. The minimum lets a file that
        // stops inside the last checksum end the loop normally.
        rest = rest.sliced(std::min<qsizetype>(qsizetype(length) + 12, rest.size()));
    }

    const int pixel = bytesPerPixel(header.colorType);
    if (header.width == 0 || header.height == 0 || header.width > kLargestSide || header.height > kLargestSide)
        throw DepthPngError("the depth PNG has no usable size");
    const qsizetype stride = qsizetype(header.width) * pixel;
    QByteArray rows;
    try {
        // Each row has a filter byte in front: two grey pixels by four rows take (2 + 1) * 4 = 12
        // bytes. The row loop has no bounds checks and relies on this length.
        rows = inflateBytes(compressed, quint64(stride + 1) * header.height, DeflateForm::zlib);
    } catch (const ZipError& error) {
        throw DepthPngError(std::string("the depth PNG is damaged: ") + error.what());
    }

    DepthPixels result{int(header.width), int(header.height), QByteArray(4 * qsizetype(header.width) * header.height, Qt::Uninitialized)};
    // Stands in for the row above the first one, which the filters take as zeros.
    const QByteArray nothing(stride, 0);
    const auto* above = reinterpret_cast<const quint8*>(nothing.constData());
    auto* row = reinterpret_cast<quint8*>(rows.data());
    auto* to = reinterpret_cast<quint8*>(result.rgba.data());
    for (quint32 y = 0; y < header.height; ++y) {
        const int filter = *row++;
        unfilter(filter, row, above, stride, pixel);
        expandToRgba(row, header.width, header.colorType, to);
        // Points at the restored bytes, past the filter byte, as the next row needs them.
        above = row;
        row += stride;
        to += 4 * qsizetype(header.width);
    }
    return result;
}

}  // namespace quillo
