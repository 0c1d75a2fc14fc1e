#include "app/rig/model/common/numbered_name.h"

#include <algorithm>
#include <optional>

namespace quillo {

namespace {

/// The number of a name made of a prefix, decimal digits and a suffix. Ones that are too long for a
/// number of ours are none.
std::optional<qint64> numberIn(QStringView name, QStringView prefix, QStringView suffix) {
    constexpr int kMostDigits = 15;
    if (!name.startsWith(prefix)) return std::nullopt;
    name = name.sliced(prefix.size());
    if (!name.endsWith(suffix)) return std::nullopt;
    name.chop(suffix.size());
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    if (name.isEmpty() || name.size() > kMostDigits || !std::all_of(name.begin(), name.end(), isDigit))
        return std::nullopt;
    return name.toLongLong();
}

}  // namespace

QString nextNumberedName(const std::vector<QString>& names, const QString& english, const NumberedName& name) {
    // What stands around the number in the language in force shows when it names a known one.
    constexpr qint64 kKnown = 987654321;
    const QString known = name(kKnown);
    const QString digits = QString::number(kKnown);
    const qsizetype at = known.indexOf(digits);

    const QString englishPrefix = english + u' ';
    qint64 highest = 0;
    for (const QString& used : names) {
        highest = std::max(highest, numberIn(used, englishPrefix, {}).value_or(0));
        if (at < 0) continue;
        const QStringView prefix = QStringView(known).first(at);
        const QStringView suffix = QStringView(known).sliced(at + digits.size());
        highest = std::max(highest, numberIn(used, prefix, suffix).value_or(0));
    }
    return name(highest + 1);
}

}  // namespace quillo
