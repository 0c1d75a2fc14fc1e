#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

/// How layers look where the artist has authored it.
struct AppearanceSample {
    std::optional<QString> expressionId{};
    LayerAppearance appearance{};
    std::vector<float> features{};  // where that is
};

/// A model of the engine that predicts how layers look between its samples.
struct AppearanceModelHolder {
    explicit AppearanceModelHolder(const EngineBindings& bindings) : bindings(bindings), id(bindings.Appear_Create()) {}
    ~AppearanceModelHolder() { bindings.Appear_Destroy(id); }
    AppearanceModelHolder(const AppearanceModelHolder&) = delete;
    AppearanceModelHolder& operator=(const AppearanceModelHolder&) = delete;

    const EngineBindings& bindings;
    const std::uint64_t id;
    /// The expressions of the present samples: the engine's transitions are numbers in this list.
    std::vector<QString> expressionIds{};
};

/// Replaces the model's samples; none clears them. Features beyond `featureCount` don't count, missing ones are 0.
void setAppearanceSamples(AppearanceModelHolder& model, std::span<const AppearanceSample> samples, int featureCount);

}  // namespace quillo
