/*
 * Implements the reads of variable length on top of the bounds check in `fits`. Each asks whether
 * its count of elements can still follow before it allocates or copies, so a damaged count cannot
 * demand a huge buffer. Lists are cleared before that check, so a count that fails it leaves an
 * empty list, not old content. Lists of records go through `readList`, which is told the fewest
 * bytes one record can take in the file.
 */
#include "native/core/reader/blob_reader.h"

namespace Vantor::Core {

std::string BlobReader::readString() {
    const std::uint32_t length = readU32();
    if (!fits(length, 1)) return {};
    std::string text(reinterpret_cast<const char*>(data + pos), length);
    pos += length;
    return text;
}

void BlobReader::readBytes(std::uint64_t count, std::vector<std::uint8_t>& list) {
    list.clear();
    if (!fits(count, 1)) return;
    list.assign(data + pos, data + pos + count);
    pos += count;
}

// The payload need not be aligned, and resizing first would touch all the memory twice; so the
// values go through a small aligned block that stays in the cache.
template <class Value>
void BlobReader::readArray(std::uint64_t count, std::vector<Value>& list) {
    list.clear();
    // `fits` divides the bytes left by the element size, so a huge count cannot overflow a
    // product; the multiplications below rely on that.
    if (!fits(count, sizeof(Value))) return;
    list.reserve(count);
    Value block[2048];
    while (count > 0) {
        // 5000 floats go as blocks of 2048, 2048 and 904.
        const std::uint64_t part = std::min<std::uint64_t>(count, std::size(block));
        std::memcpy(block, data + pos, part * sizeof(Value));
        list.insert(list.end(), block, block + part);
        pos += part * sizeof(Value);
        count -= part;
    }
}

void BlobReader::readF32Array(std::uint64_t count, std::vector<float>& list) { readArray(count, list); }

void BlobReader::readI32Array(std::uint64_t count, std::vector<std::int32_t>& list) { readArray(count, list); }

void BlobReader::readStrings(std::uint64_t count, std::vector<std::string>& list) {
    list.clear();
    // Even an empty string takes its 4-byte length.
    if (!fits(count, 4)) return;
    for (std::uint64_t i = 0; i < count && ok; ++i) list.push_back(readString());
}

void BlobReader::readPointList(PointList& list) {
    const std::uint64_t count = readU32();
    list.clear();
    // The stored count is of points, 8 bytes each, while the list holds two floats for each: 3
    // points give 6 values.
    if (fits(count, 8)) readF32Array(2 * count, list);
}

void BlobReader::readKeyedPointLists(std::vector<KeyedPointList>& list) {
    readList(8, list, [this](KeyedPointList& entry) {
        entry.key = readI32();
        readPointList(entry.points);
    });
}

void BlobReader::readLayerValues(std::vector<LayerValue>& list) {
    readList(8, list, [this](LayerValue& entry) {
        entry.layer = readI32();
        entry.value = readF32();
    });
}

void BlobReader::readLayerFlags(std::vector<LayerFlag>& list) {
    // Five bytes: a 4-byte id and its flag lie packed in the file.
    readList(5, list, [this](LayerFlag& entry) {
        entry.layer = readI32();
        entry.value = readU8();
    });
}

}  // namespace Vantor::Core
