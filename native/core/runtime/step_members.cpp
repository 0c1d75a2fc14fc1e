// The stage in which members follow their unified layers, and those that share members come along with each other.
#include <algorithm>
#include <cmath>
#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

bool isHeld(const LayerState& layer) { return !layer.cageOverride.empty(); }

bool isAsDrawn(const LayerState& layer) {
    constexpr float kLeast = 0.01f;  // pixels
    const PointList& rest = layer.record->rest;
    return std::equal(layer.rigVertices.begin(), layer.rigVertices.end(), rest.begin(), rest.end(),
                      [](float a, float b) { return std::abs(a - b) < kLeast; });
}

}  // namespace

// How far the layer leaves the place where those that it rides on would have it.
void RuntimeModel::takeWay(LayerState& layer) {
    SharedWay& way = *layer.way;
    thread_local PointList deltas;
    deltas = way.driven;
    addScaled(way.ridden, -1, deltas);
    way.vertices.assign(layer.rigVertices.size(), 0);
    layer.basis->accumulate(deltas.data(), layer.nodeCount(), way.vertices.data());
    way.isNew = true;
    layer.rigDirty = true;  // the shared members go, even if the layer stays
}

// Everything is worked out anew when one way changes, so that it never matters who moved last.
bool RuntimeModel::bringCompanionsAlong() {
    std::vector<CompanionPlan>& companions = plan_->companions;
    if (std::none_of(companions.begin(), companions.end(), [](const auto& plan) { return plan.layer->way->isNew; })) return false;
    for (const CompanionPlan& plan : companions)
        if (plan.layer->way->vertices.empty() || isHeld(*plan.layer)) takeWay(*plan.layer);
    // A cage stays where the artist's hand holds it: its way is what is left of that without coming along.
    for (const CompanionPlan& plan : companions)
        if (isHeld(*plan.layer)) comeAlong(plan);
    for (const CompanionPlan& plan : companions)
        if (isHeld(*plan.layer)) addScaled(plan.layer->way->alongVertices, -1, plan.layer->way->vertices);
    workerPool().run(static_cast<std::int32_t>(companions.size()), [&](std::int32_t i) {
        const CompanionPlan& plan = companions[i];
        LayerState& layer = *plan.layer;
        const CostTimer timer(layer, kCostMemberBindings);
        layer.way->isNew = false;
        if (isHeld(layer)) {
            layer.showCage(layer.cageOverride);
        } else {
            comeAlong(plan);
            thread_local PointList deltas;
            deltas = layer.way->driven;
            addScaled(layer.way->along, 1, deltas);
            layer.showCage(deltas);
        }
        if (layer.cageMoved()) evaluateLayer(layer, true);
    });
    return true;
}

// Takes from the others' ways what moves the shared members. Of several, each fit takes what the earlier ones left.
void RuntimeModel::comeAlong(const CompanionPlan& plan) {
    constexpr float kRegularisation = 0.5f;
    LayerState& layer = *plan.layer;
    SharedWay& way = *layer.way;
    way.along.assign(layer.ownDeltas.size(), 0);
    way.alongVertices.assign(layer.rigVertices.size(), 0);
    thread_local PointList moved, taken, ridden, fitted;
    for (const auto& [member, others, carrier] : plan.shared) {
        moved.assign(member->rigVertices.size(), 0);
        taken = moved;
        for (const LayerState* const other : others) displaceMember(*other, other->way->vertices, *member, moved);
        if (carrier) {
            ridden.assign(carrier->rigVertices.size(), 0);
            carrier->basis->accumulate(carrier->way->ridden.data(), carrier->nodeCount(), ridden.data());
            displaceMember(*carrier, ridden, *member, moved);
        }
        if (member != plan.shared.front().member) displaceMember(layer, way.alongVertices, *member, taken);
        const Placement toLayer = composePlacements(member->placement, layer.placementInverse);
        const float matrix[] = {toLayer[0], toLayer[1], toLayer[3], toLayer[4]};
        fitted.resize(way.along.size());
        if (!engine_->memberBindings.fitSibling(*layer.basis, layer.record->id, member->record->id, taken.data(),
                                                moved.data(), member->vertexCount(), matrix, kRegularisation,
                                                fitted.data(), layer.nodeCount()))
            continue;
        addScaled(fitted, 1, way.along);
        layer.basis->accumulate(fitted.data(), layer.nodeCount(), way.alongVertices.data());
    }
}

void RuntimeModel::followMembers() {
    bringCompanionsAlong();
    for (const MemberPlan& member : plan_->members) {
        if (isHeld(*member.layer)) continue;  // it shows its own shape under the artist's hand
        const std::vector<LayerState*>& all = member.unifiedLayers;
        const auto moved =
            std::find_if(all.begin(), all.end(), [](const LayerState* unified) { return unified->rigDirty; });
        // One with a cage shows its own shape when its unified layers have none, and theirs when it has none.
        const bool movesItself = member.layer->nodeCount() > 0;
        const bool cameToRest = movesItself && member.layer->rigDirty && isAsDrawn(*member.layer);
        const bool wasReshaped = std::exchange(member.layer->reshaped, false);
        if (moved == all.end() && member.layer->evaluatedOwnVersion >= 0 && !cameToRest && !wasReshaped) continue;
        const CostTimer timer(moved == all.end() ? *all.front() : **moved, kCostMemberBindings);
        if (movesItself && std::all_of(all.begin(), all.end(), [](const LayerState* unified) { return isAsDrawn(*unified); })) {
            evaluateLayer(*member.layer, true);
            continue;
        }
        if (all.size() == 1) moveMember(*all.front(), all.front()->rigVertices, *member.layer);
        else moveSharedMember(member);
        member.layer->takeEvaluation();
    }
}

void RuntimeModel::moveMember(const LayerState& unified, const PointList& vertices, LayerState& member) {
    const Placement toMember = composePlacements(unified.placement, member.placementInverse);
    engine_->memberBindings.evaluate(unified.record->id, member.record->id, vertices.data(), unified.vertexCount(),
                                     toMember.data(), member.rigVertices.data(), member.vertexCount());
}

void RuntimeModel::displaceMember(const LayerState& unified, const PointList& ways, const LayerState& member,
                                  PointList& vertices) const {
    const Placement toMember = composePlacements(unified.placement, member.placementInverse);
    engine_->memberBindings.displace(unified.record->id, member.record->id, ways.data(), unified.vertexCount(),
                                     toMember.data(), vertices.data(), member.vertexCount());
}

// It goes the ways of all its unified layers together, from its place on what they ride on.
void RuntimeModel::moveSharedMember(const MemberPlan& plan) {
    LayerState& member = *plan.layer;
    const LayerState& first = *plan.unifiedLayers.front();
    scratchVertices_ = first.rigVertices;
    if (first.way) addScaled(first.way->alongVertices, -1, scratchVertices_);
    member.rigVertices = member.record->rest;
    moveMember(first, scratchVertices_, member);
    for (const LayerState* const unified : plan.unifiedLayers)
        if (unified != &first && unified->way) displaceMember(*unified, unified->way->vertices, member, member.rigVertices);
}

}  // namespace Vantor::Core
