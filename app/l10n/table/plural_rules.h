#pragma once

#include <cstdint>
#include <string_view>

#include "app/l10n/table/message_table.h"

namespace quillo {

/// The form that a locale's grammar asks for with a whole number: one, few, many or other.
PluralRow pluralRule(std::string_view locale, std::int64_t count);

}  // namespace quillo
