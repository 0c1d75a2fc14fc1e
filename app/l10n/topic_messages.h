#pragma once

#include <initializer_list>

#include "app/l10n/app_localizations.h"
#include "app/l10n/message_number.h"

namespace quillo {

struct MessageTable;

/// What the messages of each topic are made on: one language's texts out of the topic's table, or the English
/// ones where it has none.
class TopicMessages {
protected:
    TopicMessages(AppLocalizations language, const MessageTable& table) : table_(&table), language_(language.language_) {}

    QString text(int row) const;
    QString text(int row, std::initializer_list<QString> arguments) const;
    QString pluralText(int row, MessageNumber count, std::initializer_list<QString> arguments) const;

private:
    int languageWith(int row) const;

    const MessageTable* table_;
    int language_;
};

}  // namespace quillo
