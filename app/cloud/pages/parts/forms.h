#pragma once

#include "app/ui/kit/dialog.h"

namespace quillo {

/// A dialog with fields to fill in. Their frames begin in line with its title, and so do the texts between them, which
/// formText() sets in.
View formDialog(const QWidget* dialog, KSheetDialog::Props props);
View formText(const QWidget* dialog, View text);
/// A KSelect with a frame, as it stands among other fields.
View formSelect(const QWidget* form, View select);

}  // namespace quillo
