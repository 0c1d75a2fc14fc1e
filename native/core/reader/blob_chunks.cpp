/*
 * Checks the file header, then steps through the chunks and lends each payload to the callback as
 * a reader bounded to it. The cursor `pos` stays at or below `size` throughout, which keeps the
 * unsigned `size - pos` from wrapping. The walk succeeds only if the last chunk ends exactly where
 * the file does; a header with no chunks passes.
 */
#include "native/core/reader/blob_chunks.h"

namespace Vantor::Core {

namespace {

// Copies instead of casting, because a chunk of odd length leaves the next header unaligned.
std::uint32_t u32At(const std::uint8_t* bytes) {
    std::uint32_t value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

}  // namespace

bool walkBlobChunks(const std::uint8_t* data, std::uint64_t size, std::uint32_t maxVersion,
                    std::uint32_t& version, std::string& error, const BlobChunkCallback& callback) {
    constexpr std::uint64_t kHeaderSize = 12;
    constexpr std::uint64_t kChunkHeaderSize = 8;

    if (!data || size < kHeaderSize) {
        error = "not a runtime blob (too short)";
        return false;
    }
    const char* text = reinterpret_cast<const char*>(data);
    if (std::string_view(text, kBlobMagic.size()) != kBlobMagic) {
        error = "not a runtime blob (bad magic)";
        return false;
    }
    version = u32At(data + kBlobMagic.size());
    if (version == 0 || version > maxVersion) {
        error = "runtime blob version " + std::to_string(version) + " is not supported";
        return false;
    }

    std::uint64_t pos = kHeaderSize;
    while (size - pos >= kChunkHeaderSize) {
        std::string_view tag(text + pos, 4);
        // A tag that fills all four bytes has no zero: `find` gives npos and `substr` keeps it
        // whole.
        tag = tag.substr(0, tag.find('\0'));
        const std::uint32_t length = u32At(data + pos + 4);
        pos += kChunkHeaderSize;
        if (length > size - pos) {
            error = "chunk " + std::string(tag) + " runs past the end";
            return false;
        }
        BlobReader reader{data + pos, length};
        if (!callback(tag, reader)) {
            if (error.empty()) error = "chunk " + std::string(tag) + " is malformed";
            return false;
        }
        pos += length;
    }
    // One to seven bytes can be left here, too few for a chunk header.
    if (pos != size) {
        error = "trailing bytes after the last chunk";
        return false;
    }
    return true;
}

}  // namespace Vantor::Core
