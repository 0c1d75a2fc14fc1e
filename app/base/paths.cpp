/*
 * Compares paths as text, unit by unit after folding, without asking the disk: "C:\Art" matches
 * "c:/art", but "a/../b" doesn't match "b".
 */
#include "app/base/paths.h"

#include <algorithm>

namespace quillo {

namespace {

char16_t folded(QChar character) {
    const char16_t unit = character.unicode();
    if (unit == u'\\') return u'/';
    return unit >= u'A' && unit <= u'Z' ? char16_t(unit + (u'a' - u'A')) : unit;
}

}  // namespace

bool samePath(QStringView a, QStringView b) {
    // Sizes come first, as std::equal with three iterators would read past a shorter `b`.
    return a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), [](QChar x, QChar y) { return folded(x) == folded(y); });
}

}  // namespace quillo
