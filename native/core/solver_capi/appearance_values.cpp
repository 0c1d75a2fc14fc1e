/*
 * Translates a layer's optional appearance fields to and from plain C values. Reading leaves a
 * field unset where the plain value says nothing, and writing puts that same value back for an
 * unset field. A round trip therefore keeps "not given" apart from real values such as an opacity
 * of 0.
 */
#include "native/core/solver_capi/appearance_values.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Vantor::Core {

LayerAppearance appearanceFrom(float opacity, std::int32_t visible, std::int32_t blend, const std::int32_t* clipTargets,
                               std::int32_t clipCount) {
    LayerAppearance appearance;
    if (!std::isnan(opacity)) appearance.opacity = opacity;
    if (visible >= 0) appearance.visible = visible != 0;
    if (blend >= 0) appearance.blend = blend;
    // A count of 0 makes a list that is present but empty, while -1 leaves it unset. A null
    // pointer with a positive count also ends as an empty list.
    if (clipCount >= 0) {
        appearance.clipTargets.emplace();
        if (clipTargets) appearance.clipTargets->assign(clipTargets, clipTargets + clipCount);
    }
    return appearance;
}

void AppearanceOuts::write(const LayerAppearance& appearance) const {
    if (opacity) *opacity = appearance.opacity.value_or(std::numeric_limits<float>::quiet_NaN());
    // The conditional widens the flag to an integer. `value_or(-1)` on an optional bool would turn
    // -1 into true and report an unset flag as 1.
    if (visible) *visible = appearance.visible ? *appearance.visible : -1;
    if (blend) *blend = appearance.blend.value_or(-1);
    if (clipCount) *clipCount = appearance.clipTargets ? static_cast<std::int32_t>(appearance.clipTargets->size()) : -1;
    if (clipTargets && appearance.clipTargets) {
        const auto& targets = *appearance.clipTargets;
        // With 5 targets and room for 3, the first 3 are copied while `clipCount` has received 5,
        // which tells the caller how much room to bring. A negative capacity counts as 0, so
        // `copy_n` writes nothing.
        std::copy_n(targets.begin(), std::min<std::ptrdiff_t>(targets.size(), std::max(clipCapacity, 0)), clipTargets);
    }
}

}  // namespace Vantor::Core
