#pragma once

#include <vector>

#include <QString>

namespace quillo {

/// A language as "ru", with a country as "es_MX", or with script and country as "zh_Hant_HK".
struct AppLocale {
    QString language;
    QString script = {};
    QString country = {};

    /// The parts that are there, joined by "_".
    QString fullName() const;
    bool operator==(const AppLocale&) const = default;
};

AppLocale localeFromTag(const QString& tag);

/// Those of all languages() that the app speaks.
const std::vector<AppLocale>& supportedLocales();

/// Whether the app speaks the language, whatever the script and country.
bool isSupportedLocale(const AppLocale& locale);

/// The supported locale that serves a user of `wanted` best; English when none does.
AppLocale nearestSupportedLocale(const AppLocale& wanted);

}  // namespace quillo
