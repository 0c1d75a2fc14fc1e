#pragma once

#include "app/rig/model/cage_merge.h"

namespace quillo {

class JointRigStore;
class MeshStore;
class PhysicsModelStore;

/// For a document just loaded: makes one cage of the cages of every layer that has several, and points
/// joints and physics nodes at it. Lists with a delta per control point (expressions, poses, clips)
/// grow by CageMergeResult::extend; that is the caller's.
std::vector<CageMergeResult> applyCageMerges(MeshStore& meshes, JointRigStore& joints, PhysicsModelStore& physics);

}  // namespace quillo
