/*
 * Picks the plural form for a locale's tag and a signed count, by the size of the count alone: -1
 * reads like 1.
 */
#include "app/l10n/table/plural_rules.h"

namespace quillo {

PluralRow pluralRule(std::string_view locale, std::int64_t count) {
    // Subtracting as unsigned also gives the right size for the smallest int64, which has no
    // positive counterpart.
    const std::uint64_t size = count < 0 ? 0 - std::uint64_t(count) : std::uint64_t(count);
    if (locale == "en") return size == 1 ? PluralRow::one : PluralRow::other;
    if (locale == "es") {
        if (size == 1) return PluralRow::one;
        return size != 0 && size % 1'000'000 == 0 ? PluralRow::many : PluralRow::other;
    }
    if (locale == "ru") {
        const auto lastDigit = size % 10;
        const bool teen = size / 10 % 10 == 1;
        if (lastDigit == 1 && !teen) return PluralRow::one;
        return lastDigit >= 2 && lastDigit <= 4 && !teen ? PluralRow::few : PluralRow::many;
    }
    return PluralRow::other;  // ja, ko, th, vi and zh know one form only
}

}  // namespace quillo
