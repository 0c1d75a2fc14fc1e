/*
 * Looks a locale up in the language table and turns its script and font list into text settings,
 * or the defaults when the table lacks it.
 */
#include "app/l10n/service/locale_fonts.h"

#include "app/l10n/app_locale.h"
#include "app/l10n/table/languages.h"

namespace quillo {

LocaleFonts fontsFor(const AppLocale& locale) {
    const Language* const language = findLanguage(locale.fullName().toStdString());
    if (!language) return {};
    // Without fonts in the table the list stays empty, not one empty name.
    const QStringList families = QString::fromLatin1(language->fonts).split(u',', Qt::SkipEmptyParts);
    switch (language->script) {
        case Script::letters: return {.families = families};
        case Script::squares: return {1.2, false, true, families};
        case Script::thai: return {1.15, false, false, families, 1.3};
    }
    return {};
}

}  // namespace quillo
