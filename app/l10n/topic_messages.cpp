/*
 * Reads texts out of a topic's table by row, in the chosen language or else in English, and fills
 * in the arguments. Both the plain and the plural texts pick their language through languageWith
 * first, so a text never mixes forms of two languages.
 */
#include "app/l10n/topic_messages.h"

#include "app/l10n/table/languages.h"

namespace quillo {

namespace {

/// Puts the arguments in their places in one pass, so that nothing inside them is taken for a place.
QString filled(std::u16string_view text, std::initializer_list<QString> arguments) {
    // A character beyond the number of arguments is no place and stays in the text as it is.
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

}  // namespace

int TopicMessages::languageWith(int row) const { return table_->text(language_, row).empty() ? kEnglish : language_; }

QString TopicMessages::text(int row) const {
    const std::u16string_view text = table_->text(languageWith(row), row);
    // The QString points into the table without copying, so the table's texts must outlive it.
    return QString::fromRawData(reinterpret_cast<const QChar*>(text.data()), qsizetype(text.size()));
}

QString TopicMessages::text(int row, std::initializer_list<QString> arguments) const {
    return filled(table_->text(languageWith(row), row), arguments);
}

QString TopicMessages::pluralText(int row, MessageNumber count, std::initializer_list<QString> arguments) const {
    const int other = row + int(PluralRow::other);
    // "other" decides on the language for all forms.
    const int language = languageWith(other);
    const qint64 number = count.value();
    std::u16string_view form;
    // The first three rows are those for exactly 0, 1 and 2. A Russian 2 tries row + 2, then "few"
    // at row + 4, then "other" at row + 6.
    if (number >= 0 && number <= 2) form = table_->text(language, row + int(number));
    if (form.empty()) {
        const quint64 size = number < 0 ? 0 - quint64(number) : quint64(number);
        form = table_->text(language, row + int(languages()[std::size_t(language)].plural(size)));
    }
    if (form.empty()) form = table_->text(language, other);
    return filled(form, arguments);
}

}  // namespace quillo
