#pragma once

#include <cstdint>

namespace Vantor::Core {

// What one sample says of one layer.
struct LayerCell {
    std::int32_t layer;
    std::int32_t sample;
    float value;

    friend bool operator==(const LayerCell&, const LayerCell&) = default;
};

}  // namespace Vantor::Core
