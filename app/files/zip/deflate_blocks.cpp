/*
 * Compresses long data block by block on several threads and joins the pieces into one deflate
 * stream with one checksum, each piece being made with the bytes before it at hand.
 */
#include "app/files/zip/deflate_blocks.h"

#include <algorithm>
#include <vector>

#include <zlib.h>

#include "app/files/zip/in_parallel.h"

namespace quillo {

namespace {

constexpr qsizetype kBlockSize = 128 * 1024;  // part of the format's bytes: another size gives other files

}  // namespace

DeflatedBytes deflateInBlocks(QByteArrayView bytes) {
    if (bytes.size() <= kBlockSize) return deflateBytes(bytes);
    struct Block {
        QByteArray data;
        quint32 crc32;
        qsizetype size;
    };
    // Rounded up: 300000 bytes give 3 blocks, the last of 37856 bytes.
    std::vector<Block> blocks(std::size_t((bytes.size() + kBlockSize - 1) / kBlockSize));
    // Each call writes only its own element, so no lock is needed.
    inParallel(blocks.size(), [&](std::size_t i) {
        const qsizetype start = qsizetype(i) * kBlockSize;
        const QByteArrayView block = bytes.sliced(start, std::min(kBlockSize, bytes.size() - start));
        blocks[i] = {deflatePiece(bytes.first(start), block, i + 1 == blocks.size()), crc32Of(block), block.size()};
    });

    DeflatedBytes result{.size = quint64(bytes.size())};
    qsizetype size = 0;
    for (const Block& block : blocks) size += block.data.size();
    result.data.reserve(size);
    for (const Block& block : blocks) {
        result.data += block.data;
        // The length is that of the block before compression, since the checksum is one of the
        // plain bytes.
        result.crc32 = quint32(crc32_combine(result.crc32, block.crc32, z_off_t(block.size)));
    }
    return result;
}

}  // namespace quillo
