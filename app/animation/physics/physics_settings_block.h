#pragma once

#include <optional>

#include <QString>

#include "app/animation/model/physics_model.h"

namespace quillo {

/// The settings of a soft body as a text for the clipboard.
QString physicsSettingsBlockText(const PhysicsParams& params);
/// None for any other text.
std::optional<PhysicsParams> parsePhysicsSettingsBlock(const QString& text);

}  // namespace quillo
