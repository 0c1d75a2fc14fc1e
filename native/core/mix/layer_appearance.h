#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace Vantor::Core {

// What somebody says about how a layer looks. A field without a value says nothing: the layer keeps
// what it has elsewhere.
struct LayerAppearance {
    std::optional<float> opacity = {};
    std::optional<bool> visible = {};
    std::optional<std::int32_t> blend = {};                     // index of a blend mode
    std::optional<std::vector<std::int32_t>> clipTargets = {};  // layer ids; an empty list means "not clipped"

    friend bool operator==(const LayerAppearance&, const LayerAppearance&) = default;
};

}  // namespace Vantor::Core
