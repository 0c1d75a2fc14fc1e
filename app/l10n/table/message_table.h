#pragma once

#include <cstdint>
#include <string_view>

namespace quillo {

/// The rows of a message that depends on a number, in their order; every other message has one row.
enum class PluralRow { exactlyZero, exactlyOne, exactlyTwo, one, few, many, other };
inline constexpr int kPluralRows = 7;

/// The texts of one locale. An argument's place is a character of its own: 1 for the first, 2 for the
/// second and so on, up to 8.
struct MessageTable {
    const char* locale;
    const char16_t* texts;        // of all rows, one after the other
    const std::uint32_t* starts;  // of every row's text, and the end of the last

    /// Empty where this locale has no text.
    constexpr std::u16string_view text(int row) const {
        return {texts + starts[row], starts[row + 1] - starts[row]};
    }
};

}  // namespace quillo
