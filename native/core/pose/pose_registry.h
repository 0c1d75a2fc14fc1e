// The pose models that the app holds by id.
#pragma once

#include "native/core/handles/handle_registry.h"
#include "native/core/pose/pose_model.h"

namespace Vantor::Core {

HandleRegistry<PoseModel>& poseRegistry();

// Null for an id that names no model.
inline PoseModel* findPose(std::uint64_t id) { return poseRegistry().find(id); }

}  // namespace Vantor::Core
