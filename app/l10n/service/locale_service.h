#pragma once

#include <memory>

#include "app/base/change_notifier.h"
#include "app/l10n/app_locale.h"
#include "app/l10n/service/locale_fonts.h"

class QTranslator;

namespace quillo {

class PreferencesStore;

/// The language that the user's settings ask for the system to speak in.
AppLocale systemLocale();

/// Keeps the messages in the language that the user chose, or in the system's. Tells its listeners when
/// the language has changed: texts shown before are to be read anew.
class LocaleService : public ChangeNotifier {
public:
    explicit LocaleService(const PreferencesStore& preferences, AppLocale system = systemLocale());
    ~LocaleService();

    const AppLocale& locale() const { return locale_; }
    const LocaleFonts& fonts() const { return fonts_; }

private:
    void follow(const PreferencesStore& preferences);

    AppLocale system_;
    AppLocale locale_;
    LocaleFonts fonts_;
    std::unique_ptr<QTranslator> toolkitTexts_;
    Subscription preferencesChanged_;
};

}  // namespace quillo
