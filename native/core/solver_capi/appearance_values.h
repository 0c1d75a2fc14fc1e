// A layer's appearance as the plain values of the C interface: an opacity of NaN, and a visible, blend or clip count
// below 0, say nothing.
#pragma once

#include <cstdint>

#include "native/core/mix/layer_appearance.h"

namespace Vantor::Core {

LayerAppearance appearanceFrom(float opacity, std::int32_t visible, std::int32_t blend, const std::int32_t* clipTargets,
                               std::int32_t clipCount);

// Where a caller wants them; each may be null. `clipCount` receives the full count.
struct AppearanceOuts {
    float* opacity;
    std::int32_t* visible;
    std::int32_t* blend;
    std::int32_t* clipTargets;
    std::int32_t clipCapacity;
    std::int32_t* clipCount;

    void write(const LayerAppearance& appearance) const;
};

}  // namespace Vantor::Core
