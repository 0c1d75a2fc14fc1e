#pragma once

#include <QString>

#include "app/settings/keys/key_bindings.h"

namespace quillo {

/// What the key bindings call an action: "Tool move".
QString actionTitle(AppAction action);

/// "Ctrl+Right button"
QString gestureText(const PointerBinding& binding);

}  // namespace quillo
