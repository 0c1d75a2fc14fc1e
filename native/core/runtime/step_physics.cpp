// The last stages that move anything: soft bodies swing after the cages that they hang on, and what they add is
// carried on to members and to the layers that ride on them.
#include <algorithm>
#include <bit>

#include "native/core/engine/live_engine.h"
#include "native/core/plane/plane.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

bool holdsNode(const LayerState& layer, std::int32_t node) { return node >= 0 && node < layer.nodeCount(); }

// From one layer's pixels to another's.
Affine2 between(const LayerState& from, const LayerState& to) {
    return Affine2::from(composePlacements(from.placement, to.placementInverse).data());
}

}  // namespace

// --- Bodies ---------------------------------------------------------------------------------------

void RuntimeModel::stepPhysics(float dt) {
    workerPool().run(static_cast<std::int32_t>(physicsBodies_.size()), [&](std::int32_t i) {
        PhysicsBodyState& body = physicsBodies_[i];
        const LayerState* const layer = findLayer(body.record.layer);
        if (!body.record.enabled || !layer) return;
        aimPhysicsBody(body, *layer);
        body.body.setExternalAcceleration({windX_, windY_});
        if (body.body.stepTargets(dt, body.targets.data())) body.body.displacements(body.offsets.data());
    });
}

// Each node is drawn to where its anchors are, which are nodes of other cages.
void RuntimeModel::aimPhysicsBody(PhysicsBodyState& body, const LayerState& layer) {
    // Neighbouring anchors mostly lie in one cage.
    LayerId anchorId = -1;
    const LayerState* anchorLayer = nullptr;
    Affine2 toBody;
    for (std::size_t i = 0; i < body.record.nodes.size(); ++i) {
        const PhysicsNodeRecord& node = body.record.nodes[i];
        Vector2 sum;
        float weights = 0;
        for (const PhysicsAnchor& anchor : node.anchors) {
            if (anchor.layer != anchorId || !anchorLayer) {
                anchorId = anchor.layer;
                anchorLayer = findLayer(anchorId);
                if (anchorLayer) toBody = between(*anchorLayer, layer);
            }
            if (!anchorLayer || !holdsNode(*anchorLayer, anchor.cp)) continue;
            const Vector2 point = pointAt(anchorLayer->record->cageRest.data(), anchor.cp) +
                                  pointAt(anchorLayer->ownDeltas.data(), anchor.cp);
            sum = sum + anchor.weight * toBody(point);
            weights += anchor.weight;
        }
        storePoint(body.targets.data(), i,
                   weights > 1e-9f ? 1 / weights * sum + Vector2{node.bx, node.by} : Vector2{node.rx, node.ry});
    }
}

// --- What they do to cages ------------------------------------------------------------------------

void RuntimeModel::spreadPhysics() {
    for (auto& [id, sum] : physicsSums_) std::fill(sum.begin(), sum.end(), 0.0f);
    for (const PhysicsBodyState& body : physicsBodies_) {
        const LayerState* const from = findLayer(body.record.layer);
        if (!body.record.enabled || !from) continue;
        for (std::size_t i = 0; i < body.record.nodes.size(); ++i) {
            const PhysicsNodeRecord& node = body.record.nodes[i];
            const Vector2 offset = body.strength * pointAt(body.offsets.data(), i);
            if (offset.x == 0 && offset.y == 0) continue;
            const auto push = [&](LayerId id, std::int32_t cageNode) {
                const LayerState* const layer = findLayer(id);
                if (!layer || !holdsNode(*layer, cageNode)) return;
                PointList& sum = physicsSums_[id];
                sum.resize(layer->ownDeltas.size());
                storePoint(sum.data(), cageNode,
                           pointAt(sum.data(), cageNode) + between(*from, *layer).linear * offset);
            };
            if (node.ownerLayer >= 0) push(node.ownerLayer, node.ownerCp);
            for (const PhysicsBound& bound : node.bound) push(bound.layer, bound.cp);
        }
    }
    for (const auto& [id, sum] : physicsSums_) {
        LayerState& layer = *findLayer(id);
        if (sum == layer.physicsOffsets) continue;
        layer.physicsOffsets = sum;
        layer.physicsActive = std::any_of(sum.begin(), sum.end(), [](float value) { return value != 0; });
        ++layer.physicsVersion;
        layer.ownDeltasDirty = true;
    }
}

// --- And to vertices ------------------------------------------------------------------------------

void RuntimeModel::shapeLayers() {
    // Layers that hang on no other are shaped side by side; the rest finds them done.
    movedLayers_.clear();
    for (const ShapePlan& shape : plan_->shapes)
        if (!shape.owner && !shape.child && shape.layer->physicsActive) movedLayers_.push_back(shape.layer);
    workerPool().run(static_cast<std::int32_t>(movedLayers_.size()), [&](std::int32_t i) {
        shapeLayer({.layer = movedLayers_[i]});
        if (movedLayers_[i]->rigDirty) movedLayers_[i]->writeOutput();
    });
    for (const ShapePlan& shape : plan_->shapes) shapeLayer(shape);
}

void RuntimeModel::shapeLayer(const ShapePlan& shape) {
    LayerState& layer = *shape.layer;
    if (layer.physicsActive && (layer.totalDeltasOwnVersion != layer.ownDeltasVersion ||
                                layer.totalDeltasPhysicsVersion != layer.physicsVersion)) {
        layer.totalDeltas = layer.ownDeltas;
        addScaled(layer.physicsOffsets, 1, layer.totalDeltas);
        layer.totalDeltasOwnVersion = layer.ownDeltasVersion;
        layer.totalDeltasPhysicsVersion = layer.physicsVersion;
    }

    const bool follows = shape.owner && shape.owner->shapedValid;
    const bool swings = !follows && layer.physicsActive && layer.basis;
    const bool carried = !follows && shape.child &&
                         std::any_of(shape.child->parents.begin(), shape.child->parents.end(),
                                     [](const LayerState* parent) { return parent->shapedValid; });
    if (!follows && !swings && !carried) {
        if (!layer.shapedValid) return;
        layer.shapedValid = false;
        ++layer.shapedVersion;
        layer.rigDirty = true;
        return;
    }

    std::uint64_t hash = 0x14650fb0739d0383;
    const auto mix = [&](std::int32_t version) {
        hash = (hash ^ static_cast<std::uint64_t>(std::int64_t{version})) * 0x100000001b3;
    };
    mix(layer.rigVerticesVersion);
    mix(swings ? layer.physicsVersion : -1);
    mix(follows ? shape.owner->shapedVersion : -1);
    if (shape.child)
        for (const LayerState* const parent : shape.child->parents)
            mix(parent->shapedValid ? parent->shapedVersion : -1);
    if (layer.shapedValid && layer.shapedInputHash == hash) return;

    const CostTimer timer(layer, follows ? kCostMemberBindings : kCostChildComposition);
    layer.shapedVertices = layer.rigVertices;
    if (follows) {
        const Placement toMember = composePlacements(shape.owner->placement, layer.placementInverse);
        engine_->memberBindings.evaluate(shape.owner->record->id, layer.record->id, shape.owner->shapedVertices.data(),
                                         shape.owner->vertexCount(), toMember.data(), layer.shapedVertices.data(),
                                         layer.vertexCount());
    }
    if (swings) layer.basis->accumulate(layer.physicsOffsets.data(), layer.nodeCount(), layer.shapedVertices.data());
    if (carried) carryPhysics(*shape.child);
    layer.shapedValid = true;
    layer.shapedInputHash = hash;
    ++layer.shapedVersion;
    layer.rigDirty = true;
}

// Each parent has an equal share in where the layer is, so it has in how the layer swings.
void RuntimeModel::carryPhysics(const ChildPlan& child) {
    LayerState& layer = *child.layer;
    const float share = 1 / static_cast<float>(child.parents.size());
    for (const LayerState* const parent : child.parents) {
        if (!parent->shapedValid) continue;
        scratchVertices_.resize(parent->rigVertices.size());
        for (std::size_t i = 0; i < scratchVertices_.size(); ++i)
            scratchVertices_[i] = parent->shapedVertices[i] - parent->rigVertices[i];
        const Matrix2 toChild = between(*parent, layer).linear;
        const float matrix[] = {share * toChild.xx, share * toChild.xy, share * toChild.yx, share * toChild.yy};
        engine_->transportPairs.addBarycentric(layer.record->id, parent->record->id, scratchVertices_.data(),
                                               parent->vertexCount(), matrix, layer.shapedVertices.data(),
                                               layer.vertexCount());
    }
}

}  // namespace Vantor::Core
