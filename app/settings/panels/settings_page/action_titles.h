#pragma once

#include <QString>

#include "app/base/app_action.h"

namespace quillo {

/// What the key bindings call an action: "Tool move".
QString actionTitle(AppAction action);

}  // namespace quillo
