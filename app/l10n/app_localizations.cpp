/*
 * Turns a locale into an AppLocalizations, which holds no more than an index into languages(), and
 * keeps the one that is in force. The lookup either finds an entry or throws, so a value that it
 * returns has a valid index.
 */
#include "app/l10n/app_localizations.h"

#include <QFuture>

#include "app/l10n/app_locale.h"
#include "app/l10n/table/languages.h"

namespace quillo {

namespace {

AppLocalizations& messagesInForce() {
    // Made on the first call rather than at program start. English has to be in the table, or that
    // call throws.
    static AppLocalizations messages = fallbackEnglishMessages();
    return messages;
}

}  // namespace

QString AppLocalizations::localeName() const {
    const std::string_view tag = languages()[std::size_t(language_)].tag;
    return QString::fromLatin1(tag.data(), qsizetype(tag.size()));
}

AppLocalizations lookupAppLocalizations(const AppLocale& locale) {
    const std::string wanted = (locale.fullName() == u"zh_Hant_HK" ? locale.fullName() : locale.language).toStdString();
    // The index is the entry's distance from the start of the table, so findLanguage has to return
    // a pointer into languages() itself, not to a copy.
    if (const Language* known = findLanguage(wanted)) return AppLocalizations(int(known - languages().data()));
    throw UnsupportedLocaleError("AppLocalizations.delegate failed to load unsupported locale \"" +
                                 locale.fullName().toStdString() +
                                 "\". Please report this to the makers of the message generator, with a sample app "
                                 "and the configuration that the messages were generated with.");
}

QFuture<AppLocalizations> loadAppLocalizations(const AppLocale& locale) {
    // The lookup runs before the future exists, so an unsupported locale throws straight from this
    // call and not from result().
    return QtFuture::makeReadyFuture(lookupAppLocalizations(locale));
}

AppLocalizations fallbackEnglishMessages() { return lookupAppLocalizations({"en"}); }

AppLocalizations currentMessages() { return messagesInForce(); }

void setCurrentMessages(AppLocalizations messages) { messagesInForce() = messages; }

}  // namespace quillo
