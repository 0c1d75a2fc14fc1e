#pragma once

// Reads little-endian values from one chunk's payload. A read that the payload cannot satisfy
// clears `ok`; from then on every read yields nothing, so a record may be read to its end and `ok`
// looked at once. Begin one with `BlobReader{data, size}`.

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

#include "native/core/reader/model_data.h"

namespace Vantor::Core {

static_assert(std::endian::native == std::endian::little, "values are copied as they lie in the file");

class BlobReader {
public:
    const std::uint8_t* data = nullptr;  // borrowed
    std::uint64_t size = 0;
    std::uint64_t pos = 0;
    bool ok = true;

    std::uint64_t left() const { return size - pos; }

    std::uint8_t readU8() { return readValue<std::uint8_t>(); }
    bool readBool() { return readU8() != 0; }
    std::uint32_t readU32() { return readValue<std::uint32_t>(); }
    std::int32_t readI32() { return readValue<std::int32_t>(); }
    float readF32() { return readValue<float>(); }
    std::string readString();

    void readBytes(std::uint64_t count, std::vector<std::uint8_t>& list);
    void readF32Array(std::uint64_t count, std::vector<float>& list);
    void readI32Array(std::uint64_t count, std::vector<std::int32_t>& list);
    void readStrings(std::uint64_t count, std::vector<std::string>& list);

    // Lists that begin with their own count.
    void readByteList(std::vector<std::uint8_t>& list) { readBytes(readU32(), list); }
    void readF32List(std::vector<float>& list) { readF32Array(readU32(), list); }
    void readI32List(std::vector<std::int32_t>& list) { readI32Array(readU32(), list); }
    void readPointList(PointList& list);
    void readKeyedPointLists(std::vector<KeyedPointList>& list);
    void readLayerValues(std::vector<LayerValue>& list);
    void readLayerFlags(std::vector<LayerFlag>& list);

    // Clears `ok` unless `count` elements of at least `smallest` bytes each can still follow.
    bool fits(std::uint64_t count, std::uint64_t smallest) {
        if (ok && count > left() / smallest) ok = false;
        return ok;
    }

    // A count, then that many records, each read by `readOne(record)`.
    template <class Record, class ReadOne>
    void readList(std::uint64_t smallest, std::vector<Record>& list, ReadOne readOne) {
        const std::uint32_t count = readU32();
        list.clear();
        if (!fits(count, smallest)) return;
        // A record can be much larger in memory than in the file: the list grows with what is there.
        list.reserve(std::min<std::uint64_t>(count, left() / sizeof(Record)));
        for (std::uint32_t i = 0; i < count && ok; ++i) readOne(list.emplace_back());
    }

private:
    template <class Value>
    Value readValue() {
        Value value{};
        if (!fits(1, sizeof(Value))) return value;
        std::memcpy(&value, data + pos, sizeof(Value));
        pos += sizeof(Value);
        return value;
    }

    template <class Value>
    void readArray(std::uint64_t count, std::vector<Value>& list);
};

}  // namespace Vantor::Core
