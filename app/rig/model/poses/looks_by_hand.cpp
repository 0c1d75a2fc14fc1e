/*
 * Records when looks were switched by hand and decides whether poses must leave them alone. Each
 * batch of switches gets a rising number and the directions of the heads at that time; a pose
 * layer remembers the latest number it knows. A switch is new to it while its number is higher,
 * and comparing the stored directions with the present ones tells whether the head has turned
 * since.
 */
#include "app/rig/model/poses/looks_by_hand.h"

#include <algorithm>
#include <utility>

#include "app/document/model/document_state.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

LooksByHand::Switches LooksByHand::newSwitches(const std::vector<LayerLook>& looks) {
    const Switch made{++latest_, document_.part<PoseDirectionState>().directions()};
    Switches switches;
    for (const LayerLook look : looks) switches[look] = made;
    return switches;
}

LooksByHand::Switches LooksByHand::add(int layer, Switches switches) {
    Switches before = switches_.valueOr(layer, {});
    // Inserting into a map leaves present keys alone, so the new switches win and the old ones
    // only fill in the other looks.
    switches.insert(before.begin(), before.end());
    set(layer, std::move(switches));
    return before;
}

void LooksByHand::set(int layer, Switches switches) { switches_.set(layer, std::move(switches)); }

bool LooksByHand::isNewTo(int poseLayer, int layer, LayerLook look) const {
    const Switches* const switches = switches_.get(layer);
    if (!switches) return false;
    const auto found = switches->find(look);
    // Numbers start at 1 and a pose layer that knows none counts as 0, so each switch is new to
    // it.
    return found != switches->end() && found->second.number > known_.valueOr(poseLayer, 0);
}

bool LooksByHand::isHeld(int layer, LayerLook look) const {
    if (!switches_.contains(layer)) return false;
    const auto& heads = document_.part<PoseDirectionState>().directions();
    const OrderedSet<int>& poseLayers = document_.part<PoseBindings>().linkedIds(layer);
    // Without the first check, a layer bound to no pose would count as held, since all_of is true
    // for an empty set.
    return !poseLayers.empty() && std::ranges::all_of(poseLayers, [&](int poseLayer) {
        // This comes first because it also proves that the look has a switch; `at` below would
        // throw without one.
        return isNewTo(poseLayer, layer, look) &&
               heads.valueOr(poseLayer, {}) == switches_.get(layer)->at(look).heads.valueOr(poseLayer, {});
    });
}

// The counter runs on, so numbers handed out before are not used again.
void LooksByHand::clear() {
    switches_.clear();
    known_.clear();
}

}  // namespace quillo
