#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "app/l10n/table/message_table.h"

namespace quillo {

/// What the characters of a language look like, which decides on the size and the room of its texts.
enum class Script { letters, squares, thai };

/// A language that the app speaks.
struct Language {
    std::string_view tag;   // "ru", "zh_Hant_HK"; its texts lie in the file of this name in `messages/`
    std::string_view name;  // as its speakers call it, in UTF-8
    PluralRow (&plural)(std::uint64_t count);  // the form that its grammar asks for with a whole number
    Script script;
    std::string_view fonts = {};  // for characters that the theme's font lacks, best first, separated by commas
};

/// All of them, English first, in the order in which the settings offer them and the message tables hold them.
std::span<const Language> languages();
inline constexpr int kEnglish = 0;  // messages that a language lacks read in this one

/// Null for a language that the app doesn't speak.
const Language* findLanguage(std::string_view tag);

}  // namespace quillo
