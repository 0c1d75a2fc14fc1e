#pragma once

#include <cstdint>
#include <string_view>

namespace quillo {

/// The rows of a message that depends on a number, in their order; every other message has one row.
enum class PluralRow { exactlyZero, exactlyOne, exactlyTwo, one, few, many, other };
inline constexpr int kPluralRows = 7;

/// The texts of one topic in all languages(). An argument's place is a character of its own: 1 for the first, 2
/// for the second and so on, up to 8.
struct MessageTable {
    int rows;
    const char16_t* texts;        // of every row in English, then in the next language, one after the other
    const std::uint32_t* starts;  // of each of them, and the end of the last

    /// Empty where the language has no text.
    constexpr std::u16string_view text(int language, int row) const {
        const std::uint32_t* start = starts + language * rows + row;
        return {texts + start[0], start[1] - start[0]};
    }
};

}  // namespace quillo
