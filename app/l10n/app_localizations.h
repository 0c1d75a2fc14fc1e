#pragma once

#include <concepts>
#include <initializer_list>
#include <stdexcept>

#include <QString>

template <class T>
class QFuture;

namespace quillo {

struct AppLocale;
struct MessageTable;

/// A whole number in a message. Made from any integer; a text, a real number or a bool does not compile.
class MessageNumber {
public:
    template <std::integral Number>
        requires(!std::same_as<Number, bool>)
    MessageNumber(Number value) : value_(qint64(value)) {}

    qint64 value() const { return value_; }
    operator QString() const { return QString::number(value_); }

private:
    qint64 value_;
};

/// Every text of the app in one language: `currentMessages().addToTarget(name)`. The messages stand in
/// messages/en.json; what a language lacks reads in English. Small and never changing: copy it freely.
class AppLocalizations {
public:
    /// "en", "zh_Hant_HK"
    QString localeName() const;
    bool operator==(const AppLocalizations&) const = default;

#include "app/l10n/message_accessors.inc"

private:
    friend AppLocalizations lookupAppLocalizations(const AppLocale& locale);
    explicit AppLocalizations(const MessageTable& table) : table_(&table) {}

    QString rowText(int row) const;
    QString rowText(int row, std::initializer_list<QString> arguments) const;
    QString pluralRowText(int row, MessageNumber count, std::initializer_list<QString> arguments) const;

    const MessageTable* table_;
};

class UnsupportedLocaleError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The messages for a locale. Traditional Chinese is chosen by "zh_Hant_HK" only, the others by their
/// language. Throws UnsupportedLocaleError for a language that the app doesn't speak.
AppLocalizations lookupAppLocalizations(const AppLocale& locale);

/// The same for code that waits for its texts: the future is ready at once.
QFuture<AppLocalizations> loadAppLocalizations(const AppLocale& locale);

AppLocalizations fallbackEnglishMessages();

/// The messages in force; English until a language was chosen. Read it whenever a text is shown. Belongs
/// to the UI thread.
AppLocalizations currentMessages();

/// The locale service does this.
void setCurrentMessages(AppLocalizations messages);

}  // namespace quillo
