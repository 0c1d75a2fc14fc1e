/*
 * Merges the cages in the meshes first, then points the references of joints and physics nodes at
 * the merged cages through one lookup from old cage id to merge.
 */
#include "app/animation/model/apply_cage_merges.h"

#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

std::vector<CageMergeResult> applyCageMerges(MeshStore& meshes, JointRigStore& joints, PhysicsModelStore& physics) {
    const std::vector<CageMergeResult> results = mergeLayerCages(meshes);
    if (results.empty()) return results;

    // The values point into results, which stays in place until both remaps are done.
    std::map<QString, const CageMergeResult*> mergeOfCage;
    for (const CageMergeResult& result : results)
        for (const auto& [cageId, offset] : result.offsets) mergeOfCage[cageId] = &result;

    // A reference to a cage that wasn't merged passes unchanged; a node without an index in the
    // merged cage gives none.
    joints.remapRefs([&](const JointCageRef& ref) -> std::optional<JointCageRef> {
        const auto merge = mergeOfCage.find(ref.cage);
        if (merge == mergeOfCage.end()) return ref;
        const auto index = merge->second->mergedIndex(ref.cage, ref.node);
        if (!index) return std::nullopt;
        return JointCageRef{merge->second->cageId, *index};
    });
    physics.remapCageRefs([&](const CageHandleRef& ref) -> std::optional<CageHandleRef> {
        const auto merge = mergeOfCage.find(ref.cage);
        return merge == mergeOfCage.end() ? ref : merge->second->merged(ref);
    });
    return results;
}

}  // namespace quillo
