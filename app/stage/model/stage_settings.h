#pragma once

#include <optional>

#include <QString>

#include "app/base/json_fwd.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {

/// What stands behind the rigs, and what falls on them.
struct StageSettings {
    QColor backgroundColor{0, 177, 64};  // a fully transparent one shows no backdrop
    StageLighting lighting{};
    std::optional<QString> backgroundVideo{};

    bool operator==(const StageSettings&) const = default;
};

/// The keys of the file `stage.json`, in its order.
Json stageSettingsToJson(const StageSettings& settings);
/// Reads what it can; the rest has its default.
StageSettings stageSettingsFromJson(const Json& json);

inline constexpr bool isBackLight(LightRole role) { return role == LightRole::rim; }

/// Puts a light on its role's side of the art: key and fill in front, the rim light behind it.
StageLight orientStageLight(LightRole role, StageLight light);
/// Keeps a light near the stage and on its role's side.
StageLight normaliseStageLight(LightRole role, StageLight light);

inline const StageLight& lightOf(const StageLighting& lighting, LightRole role) {
    return lighting.lights[std::size_t(role)];
}
StageLighting withLight(StageLighting lighting, LightRole role, const StageLight& light);

}  // namespace quillo
