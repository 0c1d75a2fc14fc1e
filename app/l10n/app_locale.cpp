#include "app/l10n/app_locale.h"

#include <algorithm>

#include <QStringList>

namespace quillo {

QString AppLocale::fullName() const {
    QStringList parts{language, script, country};
    parts.removeAll(QString());
    return parts.join(u'_');
}

AppLocale localeFromTag(const QString& tag) {
    const QStringList parts = tag.split(u'_');
    if (parts.size() < 3) return {parts.value(0), {}, parts.value(1)};
    return {parts[0], parts[1], parts[2]};
}

const std::vector<AppLocale>& supportedLocales() {
    static const std::vector<AppLocale> kLocales{{"en"}, {"es"}, {"ja"}, {"ko"}, {"ru"},
                                                 {"th"}, {"vi"}, {"zh"}, {"zh", "Hant", "HK"}};
    return kLocales;
}

bool isSupportedLocale(const AppLocale& locale) {
    return std::ranges::any_of(supportedLocales(), [&](const AppLocale& known) { return known.language == locale.language; });
}

AppLocale nearestSupportedLocale(const AppLocale& wanted) {
    if (wanted.language == u"zh") {
        const bool traditional = wanted.script == u"Hant" || QStringList{"HK", "TW", "MO"}.contains(wanted.country);
        return traditional ? AppLocale{"zh", "Hant", "HK"} : AppLocale{"zh"};
    }
    return isSupportedLocale(wanted) ? AppLocale{wanted.language} : AppLocale{"en"};
}

}  // namespace quillo
