#include "native/imaging/import/layer_place.h"

#include <algorithm>

namespace Vantor::Psd {

namespace {

// Found from the centre in 32-bit reals and cut towards zero.
std::int32_t edgeFromCentre(std::int32_t low, std::int32_t high) {
    const auto centre = static_cast<float>((static_cast<double>(low) + high) * 0.5);
    const float edge = centre - static_cast<float>((high - low) / 2);
    constexpr float kMost = 2147483520.0f;  // the largest that an integer of 32 bits holds
    return static_cast<std::int32_t>(std::clamp(edge, -kMost, kMost));
}

}  // namespace

LayerPlace placeOf(const Rect& rect) {
    return {edgeFromCentre(rect.left, rect.right), edgeFromCentre(rect.top, rect.bottom)};
}

}  // namespace Vantor::Psd
