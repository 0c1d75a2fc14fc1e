#include "app/l10n/app_localizations.h"

#include <algorithm>

#include <QFuture>

#include "app/l10n/app_locale.h"
#include "app/l10n/table/message_table.h"

namespace quillo {

namespace {

AppLocalizations& messagesInForce() {
    static AppLocalizations messages = fallbackEnglishMessages();
    return messages;
}

}  // namespace

QString AppLocalizations::localeName() const {
    const std::string_view name = kMessageLocales[language_];
    return QString::fromLatin1(name.data(), qsizetype(name.size()));
}

AppLocalizations lookupAppLocalizations(const AppLocale& locale) {
    const std::string wanted = (locale.fullName() == u"zh_Hant_HK" ? locale.fullName() : locale.language).toStdString();
    const auto known = std::ranges::find(kMessageLocales, wanted);
    if (known != std::end(kMessageLocales)) return AppLocalizations(int(known - std::begin(kMessageLocales)));
    throw UnsupportedLocaleError("AppLocalizations.delegate failed to load unsupported locale \"" +
                                 locale.fullName().toStdString() +
                                 "\". Please report this to the makers of the message generator, with a sample app "
                                 "and the configuration that the messages were generated with.");
}

QFuture<AppLocalizations> loadAppLocalizations(const AppLocale& locale) {
    return QtFuture::makeReadyFuture(lookupAppLocalizations(locale));
}

AppLocalizations fallbackEnglishMessages() { return lookupAppLocalizations({"en"}); }

AppLocalizations currentMessages() { return messagesInForce(); }

void setCurrentMessages(AppLocalizations messages) { messagesInForce() = messages; }

}  // namespace quillo
