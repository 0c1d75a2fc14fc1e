// The stage in which members follow their unified layer.
#include "native/core/engine/live_engine.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

void RuntimeModel::followMembers() {
    for (UnifiedPlan& unified : plan_->unifiedLayers) unified.changed = unified.layer->rigDirty;
    for (const UnifiedPlan& unified : plan_->unifiedLayers)
        for (const MemberPlan& binding : unified.members) {
            if (!unified.changed && binding.member->evaluatedOwnVersion >= 0) continue;
            const CostTimer timer(*unified.layer, kCostMemberBindings);
            if (moveMember(*unified.layer, *binding.member)) fitSiblings(unified, binding);
        }
}

bool RuntimeModel::moveMember(const LayerState& unified, LayerState& member) {
    const Placement toMember = composePlacements(unified.placement, member.placementInverse);
    if (!engine_->memberBindings.evaluate(unified.record->id, member.record->id, unified.rigVertices.data(),
                                          unified.vertexCount(), toMember.data(), member.rigVertices.data(),
                                          member.vertexCount()))
        return false;
    member.takeEvaluation();
    return true;
}

// Other unified layers with the same member come along, unless they have a way of their own in this frame, and
// bring the rest of their members.
void RuntimeModel::fitSiblings(const UnifiedPlan& unified, const MemberPlan& binding) {
    constexpr float kRegularisation = 0.5f;
    const LayerState& member = *binding.member;
    for (const UnifiedPlan* const sibling : *binding.unifiedLayers) {
        LayerState& layer = *sibling->layer;
        if (sibling == &unified || sibling->changed || !layer.basis || !layer.cageOverride.empty()) continue;
        const Placement toSibling = composePlacements(member.placement, layer.placementInverse);
        const float matrix[] = {toSibling[0], toSibling[1], toSibling[3], toSibling[4]};
        scratchDeltas_.resize(layer.ownDeltas.size());
        if (engine_->memberBindings.fitSibling(*layer.basis, layer.record->id, member.record->id,
                                               member.record->rest.data(), member.rigVertices.data(),
                                               member.vertexCount(), matrix, kRegularisation, scratchDeltas_.data(),
                                               layer.nodeCount()))
            layer.fitCage(scratchDeltas_);
        else if (!layer.releaseCage())  // nothing moves the member any more
            continue;
        evaluateLayer(layer, false);
        for (const MemberPlan& other : sibling->members)
            if (other.member != binding.member) moveMember(layer, *other.member);
    }
}

}  // namespace Vantor::Core
