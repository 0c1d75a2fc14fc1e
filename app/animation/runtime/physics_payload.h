#pragma once

#include <optional>

#include "app/files/runtime/physics_chunk.h"

namespace quillo {

class MeshStore;
struct PhysicsModel;

/// The physics record of a layer; none for a model without nodes. What refers to a cage point that is gone
/// is left out.
std::optional<PhysicsChunk> buildLivePhysicsPayload(const PhysicsModel& model, const MeshStore& cages);

}  // namespace quillo
