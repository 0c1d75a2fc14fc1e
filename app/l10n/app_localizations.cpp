#include "app/l10n/app_localizations.h"

#include <QFuture>

#include "app/l10n/app_locale.h"
#include "app/l10n/table/message_table.h"
#include "app/l10n/table/plural_rules.h"

namespace quillo {

namespace messages {
extern const MessageTable en, es, ja, ko, ru, th, vi, zh_Hant_HK, zh;
}

namespace {

const MessageTable* const kLanguages[] = {&messages::en, &messages::es, &messages::ja, &messages::ko,
                                          &messages::ru, &messages::th, &messages::vi, &messages::zh};

/// Where a message that begins at `row` is read: in its own language or, untranslated, in English.
const MessageTable& tableWith(const MessageTable& table, int row) {
    return table.text(row).empty() ? messages::en : table;
}

/// Puts the arguments in their places in one pass, so that nothing inside them is taken for a place.
QString filled(std::u16string_view text, std::initializer_list<QString> arguments) {
    const auto argumentOf = [&](char16_t c) -> const QString* {
        return c >= 1 && c <= arguments.size() ? arguments.begin() + (c - 1) : nullptr;
    };
    QString result;
    qsizetype size = 0;
    for (const char16_t c : text) size += argumentOf(c) ? argumentOf(c)->size() : 1;
    result.reserve(size);
    for (const char16_t c : text) {
        if (const QString* argument = argumentOf(c))
            result += *argument;
        else
            result += QChar(c);
    }
    return result;
}

AppLocalizations& messagesInForce() {
    static AppLocalizations messages = fallbackEnglishMessages();
    return messages;
}

}  // namespace

QString AppLocalizations::localeName() const { return QString::fromLatin1(table_->locale); }

QString AppLocalizations::rowText(int row) const {
    const std::u16string_view text = tableWith(*table_, row).text(row);
    return QString::fromRawData(reinterpret_cast<const QChar*>(text.data()), qsizetype(text.size()));
}

QString AppLocalizations::rowText(int row, std::initializer_list<QString> arguments) const {
    return filled(tableWith(*table_, row).text(row), arguments);
}

QString AppLocalizations::pluralRowText(int row, MessageNumber count, std::initializer_list<QString> arguments) const {
    const int other = row + int(PluralRow::other);
    const MessageTable& table = tableWith(*table_, other);
    const qint64 number = count.value();
    std::u16string_view form;
    if (number >= 0 && number <= 2) form = table.text(row + int(number));
    if (form.empty()) form = table.text(row + int(pluralRule(table.locale, number)));
    if (form.empty()) form = table.text(other);
    return filled(form, arguments);
}

AppLocalizations lookupAppLocalizations(const AppLocale& locale) {
    if (locale.fullName() == u"zh_Hant_HK") return AppLocalizations(messages::zh_Hant_HK);
    for (const MessageTable* table : kLanguages)
        if (locale.language == QLatin1StringView(table->locale)) return AppLocalizations(*table);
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
