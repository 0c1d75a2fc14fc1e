#pragma once

#include "app/ui/view/view.h"

namespace quillo {

/// Why a setting didn't become what was wanted, below the settings; nothing without a text.
View failureLine(const QWidget* section, const QString& text);

}  // namespace quillo
