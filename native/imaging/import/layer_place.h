#pragma once

#include <cstdint>

#include "native/imaging/psd/layer.h"

namespace Vantor::Psd {

// A layer's left and top edge as the app gets to know them.
struct LayerPlace {
    std::int32_t x = 0;
    std::int32_t y = 0;
};

// For an odd size and a negative edge that is one more than the edge itself; stored documents count on it.
LayerPlace placeOf(const Rect& rect);

}  // namespace Vantor::Psd
