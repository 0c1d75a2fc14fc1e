#include "native/core/runtime/driver_states.h"

#include <utility>

#include "native/core/softbody/cage_body.h"

namespace Vantor::Core {

PhysicsBodyState::PhysicsBodyState(PhysicsRecord from)
    : record(std::move(from)), body(bodyFromRecord(record)), targets(2 * record.nodes.size()), offsets(targets) {}

void PhysicsBodyState::continueFrom(const PhysicsBodyState& before) {
    if (before.body.nodeCount() != body.nodeCount()) return;
    strength = before.strength;
    steps = before.steps;
    offsets = before.offsets;
    body.continueFrom(before.body);
}

}  // namespace Vantor::Core
