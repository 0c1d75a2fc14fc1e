/*
 * Turns the language preference into a locale and switches fonts, messages and Qt's own texts to
 * it. The constructor does this once and then again whenever the preferences report a change; a
 * locale that stays the same ends the work early.
 */
#include "app/l10n/service/locale_service.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QTranslator>

#include "app/l10n/app_localizations.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

AppLocale systemLocale() {
    const QLocale locale = QLocale::system();
    return {QLocale::languageToCode(locale.language()), QLocale::scriptToCode(locale.script()),
            QLocale::territoryToCode(locale.territory())};
}

namespace {

/// Qt's own texts, as in its file dialog. Without a translation they stay English.
std::unique_ptr<QTranslator> translateToolkit(const AppLocale& locale) {
    const QString chinese = locale.script == u"Hant" ? "zh_TW" : "zh_CN";
    const QString name = "qtbase_" + (locale.language == u"zh" ? chinese : locale.language);
    auto translator = std::make_unique<QTranslator>();
    // The caller takes null for no translation, and nothing is installed.
    if (!translator->load(name, QLibraryInfo::path(QLibraryInfo::TranslationsPath))) return nullptr;
    QCoreApplication::installTranslator(translator.get());
    return translator;
}

}  // namespace

LocaleService::LocaleService(const PreferencesStore& preferences, AppLocale system) : system_(std::move(system)) {
    follow(preferences);
    preferencesChanged_ = preferences.listen([this, &preferences] { follow(preferences); });
}

// Defined here because the header only declares QTranslator, which the unique_ptr must be able to
// delete.
LocaleService::~LocaleService() = default;

void LocaleService::follow(const PreferencesStore& preferences) {
    const QString choice = preferences.read(preferences::kLanguage);
    AppLocale locale = choice == u"system" ? nearestSupportedLocale(system_) : localeFromTag(choice);
    if (locale == locale_) return;
    locale_ = std::move(locale);
    fonts_ = fontsFor(locale_);
    setCurrentMessages(lookupAppLocalizations(locale_));
    // The old translator goes with this assignment, and its destructor takes it out of the
    // application.
    toolkitTexts_ = translateToolkit(locale_);
    // Comes last, so that listeners already read the new messages.
    notifyListeners();
}

}  // namespace quillo
