/*
 * Turns language tags into locales and back, and picks the supported locale for a user's wish. The
 * list of supported ones is built from languages() on first use and then kept.
 */
#include "app/l10n/app_locale.h"

#include <algorithm>

#include <QStringList>

#include "app/l10n/table/languages.h"

namespace quillo {

QString AppLocale::fullName() const {
    QStringList parts{language, script, country};
    // A null string equals an empty one, so missing parts leave no double "_": "es", "" and "MX"
    // give "es_MX".
    parts.removeAll(QString());
    return parts.join(u'_');
}

AppLocale localeFromTag(const QString& tag) {
    const QStringList parts = tag.split(u'_');
    // With two parts, the second is taken as the country, not the script.
    if (parts.size() < 3) return {parts.value(0), {}, parts.value(1)};
    return {parts[0], parts[1], parts[2]};
}

const std::vector<AppLocale>& supportedLocales() {
    static const std::vector<AppLocale> kLocales = [] {
        std::vector<AppLocale> locales;
        for (const Language& language : languages()) locales.push_back(localeFromTag(QString::fromLatin1(language.tag)));
        return locales;
    }();
    return kLocales;
}

bool isSupportedLocale(const AppLocale& locale) {
    return std::ranges::any_of(supportedLocales(), [&](const AppLocale& known) { return known.language == locale.language; });
}

AppLocale nearestSupportedLocale(const AppLocale& wanted) {
    if (wanted.language == u"zh") {
        // The script or the country is enough: "zh_TW" gives "zh_Hant_HK".
        const bool traditional = wanted.script == u"Hant" || QStringList{"HK", "TW", "MO"}.contains(wanted.country);
        return traditional ? AppLocale{"zh", "Hant", "HK"} : AppLocale{"zh"};
    }
    // Drops script and country: "es_MX" gives "es".
    return isSupportedLocale(wanted) ? AppLocale{wanted.language} : AppLocale{"en"};
}

}  // namespace quillo
