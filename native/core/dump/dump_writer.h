#pragma once

// The text of a dump: `LAYR{key=value,key=[1,2],key=[{key=value}]}`, without blanks or line breaks
// inside a line. Puts the commas where they belong.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "native/core/reader/model_data.h"

namespace Vantor::Core {

class DumpWriter {
public:
    std::string text;

    void beginChunk(std::string_view tag);
    void endChunk();

    // The value that follows belongs to this key.
    void writeKey(std::string_view name);

    void writeInt(std::int64_t value);
    void writeFloat(float value);  // bit for bit: 1.0 is f3f800000
    void writeText(std::string_view value);

    void beginList() { open('['); }
    void endList() { close(']'); }
    void beginRecord() { open('{'); }
    void endRecord() { close('}'); }

    void writeByteList(const std::vector<std::uint8_t>& list);
    void writeIntList(const std::vector<std::int32_t>& list);
    void writeFloatList(const std::vector<float>& list);
    void writeTextList(const std::vector<std::string>& list);
    void writeKeyedFloatLists(const std::vector<KeyedPointList>& list);

private:
    void separate();
    void open(char bracket);
    void close(char bracket);

    std::vector<std::int32_t> counts_;  // members written in each open list or record
    bool afterKey_ = false;
};

}  // namespace Vantor::Core
