// The last stages that move anything: soft bodies swing after the cages that they hang on, and what they add is
// carried on to members and to the layers that ride on them.
#include <algorithm>
#include <atomic>
#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/plane/plane.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// From one layer's pixels to another's.
Affine2 between(const LayerState& from, const LayerState& to) {
    // The point goes out through the placement of one layer and back through the inverse of the
    // other, so both must be current. A way instead of a point needs the linear part alone.
    return Affine2::from(composePlacements(from.placement, to.placementInverse).data());
}

// At the end of its scope, so that nobody waits for ever for one who failed.
struct CountDown {
    std::atomic<std::int32_t>& left;
    ~CountDown() { --left; }
};

}  // namespace

// --- Bodies ---------------------------------------------------------------------------------------

// One thread does all for a layer, while it is at hand; what it waits for is that the bodies have moved.
void RuntimeModel::stepPhysics(float dt) {
    // Bodies take the first indices and cages the rest. Without time to pass no body is stepped,
    // but the cages still take up offsets, so that a new strength shows at dt 0.
    std::vector<SwingPlan>& swings = plan_->swings;
    const auto bodies = static_cast<std::int32_t>(physicsEnabled_ && dt > 0 ? physicsBodies_.size() : 0);
    const auto count = bodies + static_cast<std::int32_t>(swings.size());
    std::atomic<std::int32_t> unfinished = bodies;
    workerPool().run(count, [&](std::int32_t i) {
        if (i < bodies) {
            const CountDown whenStepped{unfinished};
            stepBody(physicsBodies_[i], dt);
            return;
        }
        SwingPlan& swing = swings[i - bodies];
        LayerState& layer = *swing.layer;
        if (layer.evaluatedWithPhysics && layer.cageMoved()) {
            const CostTimer timer(layer, kCostOwn);
            evaluateLayer(layer, count > 1);
        }
        // All bodies must be through, not one: the pulls of a cage may come from several, and
        // swingCage reads their offsets without a lock.
        WorkerPool::waitUntil([&] { return unfinished == 0; });
        // While physics is off the last offsets stay, and the cage stands still where it was.
        if (physicsEnabled_) swingCage(swing);
        if (!swing.alone || !layer.physicsActive) return;
        // Neither owner nor child is given, so shapeLayer can't reach swingOf, whose scratch list
        // the threads would share.
        shapeLayer({.layer = &layer});
        if (layer.rigDirty) layer.writeOutput();
    });
}

// The targets must be set before the body advances. Where advance reports false the old offsets
// stay, and this body gives swingCage nothing new.
void RuntimeModel::stepBody(PhysicsBodyState& body, float dt) {
    const LayerState* const layer = findLayer(body.record.layer);
    if (!body.record.enabled || !layer) return;
    aimPhysicsBody(body, *layer);
    body.body.setExternalAcceleration({windX_, windY_});
    if (body.steps.advance(body.body, dt, body.targets)) body.body.displacements(body.offsets.data());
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
            // A lost anchor drops out with its weight, and the others share the whole among them.
            if (!anchorLayer || !anchorLayer->hasNode(anchor.cp)) continue;
            // ownDeltas leave out the swing, so a body that hangs on a cage it moves isn't driven
            // by itself.
            const Vector2 point = pointAt(anchorLayer->record->cageRest.data(), anchor.cp) +
                                  pointAt(anchorLayer->ownDeltas.data(), anchor.cp);
            sum = sum + anchor.weight * toBody(point);
            weights += anchor.weight;
        }
        // The weighted mean plus the node's own offset: one anchor at (6, 0) with weight 1 and bx
        // 1 gives (7, 0). Without weight there is nothing to divide by, and the node goes to rx,
        // ry.
        storePoint(body.targets.data(), i,
                   weights > 1e-9f ? 1 / weights * sum + Vector2{node.bx, node.by} : Vector2{node.rx, node.ry});
    }
}

// --- What they do to cages ------------------------------------------------------------------------

void RuntimeModel::swingCage(SwingPlan& swing) {
    LayerState& layer = *swing.layer;
    std::fill(swing.sum.begin(), swing.sum.end(), 0.0f);
    std::int32_t from = -1;
    Matrix2 toLayer;
    for (const SwingPlan::Pull& pull : swing.pulls) {
        const PhysicsBodyState& body = physicsBodies_[pull.body];
        const Vector2 offset = body.strength * pointAt(body.offsets.data(), pull.node);
        if (offset.x == 0 && offset.y == 0) continue;
        // The matrix is kept for as long as pulls of one body follow each other. Offsets are ways,
        // so only the linear part counts: into a layer at twice the scale, 4 becomes 2.
        if (std::exchange(from, pull.body) != pull.body) toLayer = between(*findLayer(body.record.layer), layer).linear;
        storePoint(swing.sum.data(), pull.cageNode, pointAt(swing.sum.data(), pull.cageNode) + toLayer * offset);
    }
    // Equal sums leave the version as it is, so nothing that hangs on this cage is shaped anew for
    // its sake.
    if (swing.sum == layer.physicsOffsets) return;
    layer.physicsOffsets = swing.sum;
    layer.physicsActive = std::any_of(swing.sum.begin(), swing.sum.end(), [](float value) { return value != 0; });
    ++layer.physicsVersion;
    layer.ownDeltasDirty = true;
}

// --- And to vertices ------------------------------------------------------------------------------

// Those that swing alone are done by now.
void RuntimeModel::shapeLayers() {
    // The plan must list owners and parents before those that hang on them, as shapeLayer reads
    // their shapedValid and shapedVersion.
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

    // A shaped owner wins over the layer's own swing and over its parents; they aren't added up.
    const bool follows = shape.owner && shape.owner->shapedValid;
    const bool swings = !follows && layer.physicsActive && layer.basis;
    const bool carried = !follows && shape.child &&
                         std::any_of(shape.child->parents.begin(), shape.child->parents.end(),
                                     [](const LayerState* parent) { return parent->shapedValid; });
    if (!follows && !swings && !carried) {
        // The swing has just ended: one more version tells followers to drop it, and after that
        // the layer costs nothing here.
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
    // An influence that is absent counts as -1, so its coming and going changes the hash as a new
    // version does.
    mix(swings ? layer.physicsVersion : -1);
    mix(follows ? shape.owner->shapedVersion : -1);
    if (shape.child)
        for (const LayerState* const parent : shape.child->parents)
            mix(parent->shapedValid ? parent->shapedVersion : -1);
    if (layer.shapedValid && layer.shapedInputHash == hash) return;

    const CostTimer timer(layer, follows ? kCostMemberBindings : kCostChildComposition);
    // Begins again from the vertices without swing; adding to the last result would pile up from
    // frame to frame.
    layer.shapedVertices = layer.rigVertices;
    if (follows) displaceMember(*shape.owner, swingOf(*shape.owner), layer, layer.shapedVertices);
    if (swings) layer.basis->accumulate(layer.physicsOffsets.data(), layer.nodeCount(), layer.shapedVertices.data());
    if (carried) carryPhysics(*shape.child);
    layer.shapedValid = true;
    layer.shapedInputHash = hash;
    ++layer.shapedVersion;
    layer.rigDirty = true;
}

// What the physics added: shaped less rig vertices. The result lives in scratchVertices_ and lasts
// until the next use of that list.
const PointList& RuntimeModel::swingOf(const LayerState& layer) {
    scratchVertices_ = layer.shapedVertices;
    addScaled(layer.rigVertices, -1, scratchVertices_);
    return scratchVertices_;
}

// Each parent has an equal share in where the layer is, so it has in how the layer swings.
void RuntimeModel::carryPhysics(const ChildPlan& child) {
    LayerState& layer = *child.layer;
    // Parents that don't swing count too: if one of two swings, the layer goes half its way.
    const float share = 1 / static_cast<float>(child.parents.size());
    for (const LayerState* const parent : child.parents) {
        if (!parent->shapedValid) continue;
        const Matrix2 toChild = between(*parent, layer).linear;
        const float matrix[] = {share * toChild.xx, share * toChild.xy, share * toChild.yx, share * toChild.yy};
        engine_->transportPairs.addBarycentric(layer.record->id, parent->record->id, swingOf(*parent).data(),
                                               parent->vertexCount(), matrix, layer.shapedVertices.data(),
                                               layer.vertexCount());
    }
}

}  // namespace Vantor::Core
