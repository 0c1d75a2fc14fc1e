/*
 * Holds the table of languages with their fonts, scripts and plural rules, and finds an entry by
 * its tag. Each entry refers to one of the form functions above it, which take the count without
 * its sign.
 */
#include "app/l10n/table/languages.h"

#include <algorithm>

namespace quillo {

namespace {

// ---- Which form a number takes: one, few, many or other ----

PluralRow oneForm(std::uint64_t) { return PluralRow::other; }

PluralRow englishForm(std::uint64_t count) { return count == 1 ? PluralRow::one : PluralRow::other; }

// 1'000'000 and 2'000'000 take "many", 1'500'000 takes "other". Zero also divides evenly and has
// to be kept out.
PluralRow spanishForm(std::uint64_t count) {
    if (count == 1) return PluralRow::one;
    return count != 0 && count % 1'000'000 == 0 ? PluralRow::many : PluralRow::other;
}

PluralRow russianForm(std::uint64_t count) {
    const auto lastDigit = count % 10;
    // The tens digit decides: 21 takes "one" and 22 "few", but 11, 12 and 112 take "many".
    const bool teen = count / 10 % 10 == 1;
    if (lastDigit == 1 && !teen) return PluralRow::one;
    return lastDigit >= 2 && lastDigit <= 4 && !teen ? PluralRow::few : PluralRow::many;
}

// An entry's index is also its place in the message tables, so English must stay first to match
// kEnglish.
constexpr Language kLanguages[] = {
    {"en", "English", englishForm, Script::letters},
    {"ko", "한국어", oneForm, Script::squares, "Malgun Gothic,Apple SD Gothic Neo,Noto Sans KR,Noto Sans CJK KR"},
    {"ja", "日本語", oneForm, Script::squares, "Yu Gothic UI,Meiryo UI,Hiragino Sans,Noto Sans JP,Noto Sans CJK JP"},
    {"zh", "简体中文", oneForm, Script::squares, "Microsoft YaHei UI,PingFang SC,Noto Sans SC,Noto Sans CJK SC"},
    {"zh_Hant_HK", "繁體中文（粵語）", oneForm, Script::squares,
     "Microsoft JhengHei UI,PingFang HK,PingFang TC,Noto Sans HK,Noto Sans TC,Noto Sans CJK TC"},
    {"th", "ไทย", oneForm, Script::thai, "Leelawadee UI,Thonburi,Noto Sans Thai"},
    {"vi", "Tiếng Việt", oneForm, Script::letters},
    {"es", "Español", spanishForm, Script::letters},
    {"ru", "Русский", russianForm, Script::letters},
};

}  // namespace

std::span<const Language> languages() { return kLanguages; }

// Only the exact tag matches: "zh_Hant" finds nothing.
const Language* findLanguage(std::string_view tag) {
    const auto* const found = std::ranges::find(kLanguages, tag, &Language::tag);
    return found == std::end(kLanguages) ? nullptr : found;
}

}  // namespace quillo
