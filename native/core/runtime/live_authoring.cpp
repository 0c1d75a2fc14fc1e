// Edits of the running model, so that it follows the artist's hand without being built anew.
#include <algorithm>

#include "native/core/engine/live_engine.h"
#include "native/core/reader/blob_chunks.h"
#include "native/core/reader/chunk_readers.h"
#include "native/core/runtime/frame_plan.h"
#include "native/core/runtime/runtime_model.h"
#include "native/core/softbody/cage_body.h"

namespace Vantor::Core {
namespace {

// An empty list fits no layer, not even one without a cage. Callers may use the layer once this is
// true, as null is turned away here.
bool holdsCageOf(const LayerState* layer, std::span<const float> points) {
    return layer && !points.empty() && points.size() == layer->ownDeltas.size();
}

}  // namespace

// --- Cages ----------------------------------------------------------------------------------------

bool RuntimeModel::setAuthoredCage(LayerId id, std::span<const float> points) {
    LayerState* const layer = findLayer(id);
    if (!holdsCageOf(layer, points)) return false;
    // Poses take hold of the cage again when they are next asked for.
    for (PoseState& pose : poseStates_)
        if (pose.layer == id) pose.drivesCage = pose.dirty = false;
    // They stay out of the way until setEyeQuery lets them in again; otherwise they could move the
    // cage that the artist has just shaped.
    for (EyePoseState& eyes : eyePoseStates_)
        if (eyes.layer == id) eyes.disabled = true;
    shapeCage(*layer, points);
    layer->reshaped = true;
    return true;
}

// Makes the points the baseline that the mixer builds on. An undriven layer gets them at once,
// unless it rides on nothing and has an override, which driveCage would write over; a riding
// layer's go to its childDeltas.
void RuntimeModel::shapeCage(LayerState& layer, std::span<const float> points) {
    const LayerId id = layer.record->id;
    // The copy is what the residual is added to. The points must not be a view of scratchDeltas_
    // itself, as a vector can't be assigned from its own elements.
    scratchDeltas_.assign(points.begin(), points.end());
    wearResidual(layer, 1);
    engine_->mixer.setBaseline(id, scratchDeltas_.data(), layer.nodeCount());
    // A layer that is driven gets it with the next mix.
    if (!engine_->mixer.isDriven(id) && (layer.ridesOnParents() || layer.cageOverride.empty()))
        layer.driveCage(scratchDeltas_);
}

// What was sculpted on a layer that rides on nothing lies on top of its poses.
void RuntimeModel::wearResidual(const LayerState& layer, float times) {
    // 1 puts the residual on, -1 takes it off again. addScaled stops at the shorter list, so an
    // empty residual changes nothing.
    if (!layer.ridesOnParents()) addScaled(layer.childResidual, times, scratchDeltas_);
}

bool RuntimeModel::setCageOverride(LayerId id, std::span<const float> points) {
    LayerState* const layer = findLayer(id);
    if (!holdsCageOf(layer, points)) return false;
    // A member may show the shape of its unified layers until now.
    if (layer->isMember && layer->cageOverride.empty()) ++layer->ownDeltasVersion;
    layer->cageOverride.assign(points.begin(), points.end());
    // Goes past the mixer and past childDeltas, even for a layer that rides on others.
    layer->setOwnDeltas(points);
    // setOwnDeltas renews the way just when the deltas differ, but the hand taking hold counts
    // even when they are the same.
    if (layer->way) layer->way->renew();
    return true;
}

// The cage is found again in one of three ways: a riding layer is composed anew, a driven one
// waits for the next mix, and any other goes back to its baseline, or to rest if there is none of
// its size.
bool RuntimeModel::clearCageOverride(LayerId id) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    if (layer->cageOverride.empty()) return true;
    layer->cageOverride.clear();
    layer->reshaped = true;
    if (layer->way) layer->way->renew();
    if (layer->ridesOnParents()) {
        // The deltas haven't changed; the new version alone marks them as due to be composed
        // again.
        ++layer->childDeltasVersion;
    } else if (!engine_->mixer.isDriven(id)) {
        const auto baseline = engine_->mixer.baseline(id);
        if (baseline && baseline->size() == layer->ownDeltas.size()) layer->setOwnDeltas(*baseline);
        else layer->setOwnDeltas(PointList(layer->ownDeltas.size()));
    }
    return true;
}

bool RuntimeModel::setChildBaseBlend(LayerId id, float blend) {
    LayerState* const layer = findLayer(id);
    if (!layer || !layer->ridesOnParents()) return false;
    // Keeps it within 0 and 1: 1.7 becomes 1 and -0.2 becomes 0. NaN fails the comparison and
    // becomes 0 too.
    const float wanted = blend > 0 ? std::min(blend, 1.0f) : 0;
    if (wanted == layer->childBaseBlend) return true;
    layer->childBaseBlend = wanted;
    ++layer->childCompositionVersion;
    // The blend also decides where placeLooseVertices puts the loose vertices, and these may move
    // even if the cage comes out the same.
    ++layer->ownDeltasVersion;
    return true;
}

// An empty list is refused here; clearChildResidual is the way to drop a residual.
bool RuntimeModel::setChildResidual(LayerId id, std::span<const float> points) {
    LayerState* const layer = findLayer(id);
    if (!holdsCageOf(layer, points)) return false;
    changeResidual(*layer, points);
    return true;
}

// For a layer that rides on nothing the mixer's baseline has the residual in it, so the old one is
// taken off and the new one put on: a baseline of 5 with a residual of 2 becomes 5 - 2 + 3 = 6
// when the residual becomes 3.
void RuntimeModel::changeResidual(LayerState& layer, std::span<const float> points) {
    const auto baseline = engine_->mixer.baseline(layer.record->id);
    // Zeros stand in when the mixer has no baseline of the cage's size.
    scratchDeltas_.assign(layer.ownDeltas.size(), 0);
    if (baseline && baseline->size() == scratchDeltas_.size())
        scratchDeltas_.assign(baseline->begin(), baseline->end());
    // Must come before childResidual is overwritten, as it takes off the old one.
    wearResidual(layer, -1);
    layer.childResidual.assign(points.begin(), points.end());
    ++layer.childCompositionVersion;
    // A riding layer's baseline never had the residual in it, so the new childCompositionVersion
    // is all it needs.
    if (layer.ridesOnParents()) return;
    wearResidual(layer, 1);
    engine_->mixer.setBaseline(layer.record->id, scratchDeltas_.data(), layer.nodeCount());
    if (!engine_->mixer.isDriven(layer.record->id) && layer.cageOverride.empty()) layer.driveCage(scratchDeltas_);
}

bool RuntimeModel::clearChildResidual(LayerId id) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    // Calls changeResidual directly, which takes an empty list: the old residual comes off and
    // nothing is put on.
    if (!layer->childResidual.empty()) changeResidual(*layer, {});
    return true;
}

// --- Looks and place ------------------------------------------------------------------------------

bool RuntimeModel::setAuthoredAppearance(LayerId id, float opacity, bool visible, std::int32_t blend,
                                         std::span<const LayerId> clipTargets) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    layer->authoredAppearance = {opacity, visible, blend, std::vector(clipTargets.begin(), clipTargets.end())};
    engine_->mixer.setBaselineAppearance(id, layer->authoredAppearance);
    updateAppearance(*layer);
    return true;
}

bool RuntimeModel::holdLooks(LayerId id, HeldLooks looks) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    // Replaces the whole set, so a look that isn't marked in the new one is let go.
    layer->heldLooks = looks;
    updateAppearance(*layer);
    return true;
}

bool RuntimeModel::setLayerTransform(LayerId id, std::int32_t x, std::int32_t y, float scaleX, float scaleY,
                                     float rotation, float pivotX, float pivotY) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    LayerRecord& record = *layer->record;
    record.x = x;
    record.y = y;
    record.scale = scaleX;
    record.scaleY = scaleY;
    record.rotation = rotation;
    // These two work as a shift: layerPlacement adds them to x and y, while the rotation turns
    // about the layer's own origin.
    record.tx = pivotX;
    record.ty = pivotY;
    layer->placement = layerPlacement(record);
    // Has to follow each change of the placement. A scale of 0 can't be inverted and gives all
    // zeros.
    layer->placementInverse = invertPlacement(layer->placement);
    layer->transformDirty = true;

    // Where members lie in their unified layer depends on the places of both.
    for (auto& [unifiedId, unified] : layerStates_) {
        // If the moved layer is itself the unified one, having a member is enough; otherwise one
        // of the bindings must name it.
        const auto& bindings = unified.memberBindings;
        if (unifiedId == id ? !bindings.empty()
                            : std::any_of(bindings.begin(), bindings.end(),
                                          [&](const MemberBindingRecord* binding) { return binding->member == id; })) {
            unified.rigDirty = true;
            if (unified.way) unified.way->renew();
        }
    }
    return true;
}

// --- Directions -----------------------------------------------------------------------------------

bool RuntimeModel::setEyeQuery(LayerId id, float headX, float headY, float gazeX, float gazeY) {
    bool found = false;
    for (EyePoseState& eyes : eyePoseStates_) {
        if (eyes.layer != id) continue;
        found = true;
        eyes.headX = headX;
        eyes.headY = headY;
        eyes.gazeX = gazeX;
        eyes.gazeY = gazeY;
        eyes.ownQuery = eyes.dirty = true;
        // Takes back what setAuthoredCage did to the eyes.
        eyes.disabled = false;
        findLayer(id)->reshaped = true;
    }
    return found;
}

// Notes where the head looks without letting the poses move the layer's own cage. False means that
// the layer has no poses.
bool RuntimeModel::setPoseContext(LayerId id, float yaw, float pitch, float roll) {
    bool found = false;
    for (PoseState& pose : poseStates_) {
        if (pose.layer != id) continue;
        found = true;
        pose.dx = yaw;
        pose.dy = pitch;
        pose.roll = roll;
        pose.hasDirection = true;
        pose.drivesCage = pose.dirty = false;
    }
    return found;
}

// An empty payload removes the layer's poses. The payload is read and the new states are built
// before the old ones go, so a payload that can't be read changes nothing.
bool RuntimeModel::setHeadPoses(LayerId id, std::span<const std::uint8_t> payload) {
    LayerState* const layer = findLayer(id);
    if (!layer) return false;
    std::vector<PoseSetRecord> sets;
    if (!payload.empty()) {
        BlobReader reader{payload.data(), payload.size()};
        if (!readPoseSet(reader, sets.emplace_back()) || sets.front().layer != id) return false;
    }
    std::vector<PoseState> poses;
    for (const PoseSetRecord& set : sets) {
        poses.emplace_back(set, *layer);
        // The old state is still in the list at this point, so the new poses can go on from its
        // direction.
        if (const PoseState* const before = poseDirection(id)) poses.back().continueFrom(*before);
    }

    const auto drives = [id](const PoseState& pose) {
        return pose.layer == id && pose.hasDirection && pose.drivesCage && !pose.keyframes.empty();
    };
    // Has to be asked before the old states are erased. If they drove the cage and no new one
    // does, the cage would keep the shape of a pose that is gone.
    const bool isLetGo = std::ranges::any_of(poseStates_, drives) && std::ranges::none_of(poses, drives);
    // Room is made before anything is erased, so the moves below need no memory, and running out
    // of it can't leave the layer without its old poses.
    data_.poseSets.reserve(data_.poseSets.size() + sets.size());
    poseStates_.reserve(poseStates_.size() + poses.size());
    std::erase_if(poseStates_, [id](const PoseState& pose) { return pose.layer == id; });
    std::erase_if(data_.poseSets, [id](const PoseSetRecord& set) { return set.layer == id; });
    std::ranges::move(sets, std::back_inserter(data_.poseSets));
    std::ranges::move(poses, std::back_inserter(poseStates_));
    prepareFits();
    // The plan holds pointers to pose states, and the erasing and moving above has shifted these.
    planPoses();
    for (const ChildPlan& child : plan_->children)
        if (std::ranges::count(child.layer->transportParents, id)) ++child.layer->childCompositionVersion;
    if (!isLetGo) return true;

    const auto base = std::ranges::find(data_.bases, id, &BaseRecord::layer);
    // A base of another size than the cage is passed over, and the cage goes to rest instead.
    const bool fits = base != data_.bases.end() && holdsCageOf(layer, base->deltas);
    shapeCage(*layer, fits ? base->deltas : PointList(layer->ownDeltas.size()));
    return true;
}

// --- Physics --------------------------------------------------------------------------------------

// Nodes that hang elsewhere now are put there. They don't swing there, and carry nothing along.
void RuntimeModel::continueBody(PhysicsBodyState& body) {
    const LayerState& layer = *findLayer(body.record.layer);
    for (PhysicsBodyState& before : physicsBodies_) {
        if (before.record.layer != layer.record->id) continue;
        // Both bodies are aimed at the layer as it is now, so their targets differ just by how the
        // nodes are hung: 12 now and 10 before is a way of 2.
        aimPhysicsBody(before, layer);
        aimPhysicsBody(body, layer);
        PointList ways = body.targets;
        if (ways.size() == before.targets.size()) addScaled(before.targets, -1, ways);
        body.continueFrom(before, ways);
        return;
    }
}

// An empty payload, or a record without nodes, leaves the layer without physics.
bool RuntimeModel::setPhysics(LayerId id, std::span<const std::uint8_t> payload) {
    if (!findLayer(id)) return false;
    PhysicsRecord record;
    if (!payload.empty()) {
        BlobReader reader{payload.data(), payload.size()};
        if (!readPhysics(reader, record, kNewestBlobVersion) || record.layer != id) return false;
    }

    std::vector<PhysicsBodyState> added;
    if (!record.nodes.empty()) {
        added.emplace_back(std::move(record));
        // Must run while the old body is still in the list, since the new one takes over from it.
        continueBody(added.back());
    }
    physicsBodies_.reserve(physicsBodies_.size() + added.size());
    std::erase_if(physicsBodies_, [&](const PhysicsBodyState& body) { return body.record.layer == id; });
    std::move(added.begin(), added.end(), std::back_inserter(physicsBodies_));
    // Bodies behind an erased one have moved up, so the plan, which names bodies by number, is
    // made anew.
    planSwings();
    return true;
}

}  // namespace Vantor::Core
