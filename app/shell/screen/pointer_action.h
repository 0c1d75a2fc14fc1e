#pragma once

#include <span>

#include "app/settings/keys/key_bindings.h"

namespace quillo {

/// What a mouse button does over the canvas while exactly these keys are held; `none` for nothing.
AppAction resolveMouseAction(std::span<const PointerBinding> bindings, Qt::MouseButton button, Qt::KeyboardModifiers held);

}  // namespace quillo
