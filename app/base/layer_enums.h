#pragma once

#include "app/base/enum_names.h"

namespace quillo {

/// The engine takes a blend mode by its position, files by its name.
QUILLO_ENUM(LayerBlendMode, normal, multiply, screen, add, overlay, softLight, hardLight, colorDodge, colorBurn)

/// How a layer takes the stage lighting.
QUILLO_ENUM(LayerLight, off, flat, lit)

}  // namespace quillo
