/*
 * Turns the two forms in which a file stores a layer's name into UTF-8. UTF-16 is read unit by
 * unit, pairs are joined and lone halves replaced. Short names are kept if they pass as strict
 * UTF-8, else they are translated byte by byte. Both ways encode through `append`, which doesn't
 * check its input, so callers must not give it surrogates or anything above 0x10FFFF.
 */
#include "native/imaging/psd/layer_name.h"

#include <array>

namespace Vantor::Psd {

namespace {

constexpr char32_t kReplacement = 0xFFFD;

// 0x80 to 0x9F; the other bytes of Windows-1252 are the first characters of Unicode.
constexpr std::array<char16_t, 32> kWindows1252 = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

void append(std::string& text, char32_t character) {
    const auto put = [&](char32_t byte) { text.push_back(static_cast<char>(byte)); };
    if (character < 0x80) {
        put(character);
        return;
    }
    if (character < 0x800) {
        put(0xC0 | character >> 6);
    } else {
        // Three or four bytes. 0x9AEA, for example, becomes E9 AB AA.
        if (character < 0x10000) {
            put(0xE0 | character >> 12);
        } else {
            put(0xF0 | character >> 18);
            put(0x80 | (character >> 12 & 0x3F));
        }
        put(0x80 | (character >> 6 & 0x3F));
    }
    put(0x80 | (character & 0x3F));
}

bool isUtf8(std::span<const std::uint8_t> bytes) {
    for (std::size_t at = 0; at < bytes.size();) {
        const std::uint8_t lead = bytes[at++];
        if (lead < 0x80) continue;
        const int following = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
        // Leads below 0xC2 are following bytes or could only begin forms that are too long. The
        // size check keeps the loop below within the span.
        if (lead < 0xC2 || lead > 0xF4 || bytes.size() - at < static_cast<std::size_t>(following)) return false;
        // Leaves the lead's own bits: 0x1F, 0x0F or 0x07 for one, two or three following bytes.
        char32_t character = lead & (0x3F >> following);
        for (int i = 0; i < following; ++i) {
            if ((bytes[at] & 0xC0) != 0x80) return false;
            character = character << 6 | (bytes[at++] & 0x3F);
        }
        const bool isTooLong = character < (following == 3 ? 0x10000u : following == 2 ? 0x800u : 0x80u);
        if (isTooLong || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) return false;
    }
    return true;
}

}  // namespace

std::string nameFromUtf16(std::span<const std::uint8_t> bytes) {
    const auto unit = [&](std::size_t at) -> char32_t {
        return at + 1 < bytes.size() ? bytes[at] << 8 | bytes[at + 1] : 0;
    };
    std::string text;
    for (std::size_t at = 0; at + 1 < bytes.size(); at += 2) {
        char32_t character = unit(at);
        if (character >= 0xD800 && character < 0xE000) {
            // Past the end `unit` gives 0, which is no low half, so a high half at the very end is
            // replaced too.
            const char32_t low = unit(at + 2);
            if (character < 0xDC00 && low >= 0xDC00 && low < 0xE000) {
                // 0xD83D and 0xDC7D give 0x10000 + 0xF400 + 0x7D = 0x1F47D.
                character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
                at += 2;
            } else {
                // Only this unit is used up; the next one is read by itself.
                character = kReplacement;
            }
        }
        append(text, character);
    }
    while (!text.empty() && text.back() == '\0') text.pop_back();
    return text;
}

std::string nameFromLegacyBytes(std::span<const std::uint8_t> bytes) {
    if (isUtf8(bytes)) return std::string(bytes.begin(), bytes.end());
    std::string text;
    for (const std::uint8_t byte : bytes) {
        append(text, byte >= 0x80 && byte < 0xA0 ? kWindows1252[byte - 0x80] : byte);
    }
    return text;
}

}  // namespace Vantor::Psd
