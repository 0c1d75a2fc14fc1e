#pragma once

// Stage, lighting and depth.

#include "app/base/enum_names.h"

namespace quillo {

QUILLO_ENUM(LightRole, key, fill, rim)
QUILLO_ENUM(LightingPart, preparation, lighting, lights, nudge)
QUILLO_ENUM(DepthEncoder, vits, vitb, vitl, da3MonoLarge)

/// The state of a depth bake.
QUILLO_ENUM(DepthBakeState, running, done, failed, unknown)

/// The state that the engine's status number means.
constexpr DepthBakeState depthBakeState(int status) {
    return enumAt<DepthBakeState>(status).value_or(DepthBakeState::unknown);
}

}  // namespace quillo
