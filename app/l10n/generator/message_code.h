#pragma once

#include <string>

#include "app/l10n/generator/message_files.h"

namespace quillo {

/// The member functions of AppLocalizations, as they stand in its class.
std::string accessorDeclarations(const MessageCatalogue& catalogue);
std::string accessorDefinitions(const MessageCatalogue& catalogue);

/// The source file with one locale's MessageTable, `messages::<locale>`.
std::string tableSource(const LocaleTexts& texts);

}  // namespace quillo
