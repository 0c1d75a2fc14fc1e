/*
 * Builds a dump as one growing string, chunk by chunk. Lists, records and chunks push a member
 * count when they open and pop it when they close, and the value writers call separate() first,
 * which sets the comma from the innermost count. A key counts as the member and raises a flag, so
 * that its value goes in without a comma.
 */
#include "native/core/dump/dump_writer.h"

#include <bit>
#include <charconv>

namespace Vantor::Core {

namespace {

constexpr char kHexDigits[] = "0123456789abcdef";

void appendDecimal(std::string& text, std::int64_t value) {
    // The longest value, -9223372036854775808, has 20 characters, and to_chars writes no
    // terminator.
    char digits[20];
    text.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

}  // namespace

void DumpWriter::separate() {
    // The key has already been counted as this member, so its value must neither add a comma nor
    // count again.
    if (afterKey_) {
        afterKey_ = false;
        return;
    }
    // The count is compared before it grows: 0 for the first member gives no comma, 1 for the
    // second gives one. Outside any bracket there is nothing to count.
    if (!counts_.empty() && counts_.back()++ > 0) text += ',';
}

void DumpWriter::open(char bracket) {
    // Counts the list or record in its parent, so this has to come before the new count is pushed.
    separate();
    text += bracket;
    counts_.push_back(0);
}

void DumpWriter::close(char bracket) {
    counts_.pop_back();
    text += bracket;
}

void DumpWriter::beginChunk(std::string_view tag) {
    text += tag;
    text += '{';
    counts_.push_back(0);
}

void DumpWriter::endChunk() {
    close('}');
    text += '\n';
}

void DumpWriter::writeKey(std::string_view name) {
    separate();
    text += name;
    text += '=';
    afterKey_ = true;
}

void DumpWriter::writeInt(std::int64_t value) {
    separate();
    appendDecimal(text, value);
}

void DumpWriter::writeFloat(float value) {
    separate();
    const auto bits = std::bit_cast<std::uint32_t>(value);
    char word[9] = {'f'};
    // The highest four bits come first: for 1.0, 0x3f800000, the shifts by 28 and 24 give '3' and
    // 'f'.
    for (int i = 0; i < 8; ++i) word[1 + i] = kHexDigits[bits >> (28 - 4 * i) & 15];
    text.append(word, sizeof word);
}

void DumpWriter::writeText(std::string_view value) {
    separate();
    text += '"';
    for (const char letter : value) {
        // Unsigned, or bytes from 0x80 up could be negative where char is signed and be escaped as
        // control characters.
        const auto byte = static_cast<std::uint8_t>(letter);
        if (byte < 0x20) {
            text += "\\x";
            text += kHexDigits[byte >> 4];
            text += kHexDigits[byte & 15];
            continue;
        }
        if (letter == '"' || letter == '\\') text += '\\';
        text += letter;
    }
    text += '"';
}

void DumpWriter::writeByteList(const std::vector<std::uint8_t>& list) {
    beginList();
    for (std::uint8_t value : list) writeInt(value);
    endList();
}

void DumpWriter::writeIntList(const std::vector<std::int32_t>& list) {
    beginList();
    for (std::int32_t value : list) writeInt(value);
    endList();
}

void DumpWriter::writeFloatList(const std::vector<float>& list) {
    beginList();
    for (float value : list) writeFloat(value);
    endList();
}

void DumpWriter::writeTextList(const std::vector<std::string>& list) {
    beginList();
    for (const std::string& value : list) writeText(value);
    endList();
}

void DumpWriter::writeKeyedFloatLists(const std::vector<KeyedPointList>& list) {
    beginList();
    for (const KeyedPointList& entry : list) {
        writeInt(entry.key);
        text += ':';
        // writeInt has counted the entry, so the list must follow as its value: two entries read
        // 3:[...],4:[...].
        afterKey_ = true;
        writeFloatList(entry.points);
    }
    endList();
}

}  // namespace Vantor::Core
