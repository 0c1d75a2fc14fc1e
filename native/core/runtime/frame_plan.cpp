/*
 * Works out ahead of the frames which layers the parameters, expressions, head poses and physics
 * bodies reach, and in which batches riding layers are moved. buildFramePlan starts a new plan and
 * runs the steps in an order that counts: drivers, children with their poses, members with their
 * companions, shapes, swings. The plan holds pointers into the model's records and layer states
 * and between its own lists, so those must stay in place while it is used. evaluationOrder_ has to
 * be built beforehand. planPoses and planSwings clear what they filled and can run again by
 * themselves.
 */
#include "native/core/runtime/frame_plan.h"

#include <algorithm>
#include <limits>
#include <set>
#include <stdexcept>

#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

// Samples that share an expression share its deltas, so few bytes of a file can ask for many entries.
constexpr std::size_t kMostParameterEntries = std::size_t{1} << 26;

// Gathers, for each child riding on the pose's layer, the deltas that the keyframes give it. The
// lists are flat: for a child of 8 deltas named in 3 keyframes, directions holds 6 floats and
// deltas 24, so entry k starts at 2k and 8k.
void addOverrides(const PoseState& pose, std::map<LayerId, ChildPlan*>& children) {
    for (std::size_t i = 0; i < pose.keyframes.size(); ++i)
        for (const KeyedPointList& entry : pose.keyframes[i]->overrides) {
            const auto child = children.find(entry.key);
            // Deltas of another length than the child's are skipped, since one such entry would
            // shift all that follow it in the flat list.
            if (child == children.end() || entry.points.empty() ||
                entry.points.size() != child->second->layer->ownDeltas.size())
                continue;
            std::vector<PoseOverride>& overrides = child->second->overrides;
            if (overrides.empty() || overrides.back().pose != &pose) overrides.emplace_back().pose = &pose;
            PoseOverride& list = overrides.back();
            list.directions.insert(list.directions.end(), &pose.keyframePoints[2 * i], &pose.keyframePoints[2 * i] + 2);
            list.deltas.insert(list.deltas.end(), entry.points.begin(), entry.points.end());
        }
}

// Each keyframe that says anything on a child's look gets one entry, at the same index in
// directions, opacities, visibles and blends. What it leaves open is marked: a keyframe with just
// an opacity of 0.5 gives 0.5, -1 and -1.
void addLooks(const PoseState& pose, std::map<LayerId, ChildPlan*>& children) {
    for (std::size_t i = 0; i < pose.keyframes.size(); ++i) {
        const PoseKeyframeRecord& keyframe = *pose.keyframes[i];
        // The entries of this keyframe for a layer; null for one that doesn't ride on the pose's layer.
        const auto looksOf = [&](LayerId layer) -> PoseLooks* {
            const auto child = children.find(layer);
            if (child == children.end()) return nullptr;
            std::vector<PoseLooks>& all = child->second->looks;
            if (all.empty() || all.back().pose != &pose) all.emplace_back().pose = &pose;
            PoseLooks& looks = all.back();
            // The three loops below can name the same layer for one keyframe; the later ones then
            // fill in the entry that the first one made.
            if (looks.lastKeyframe == &keyframe) return &looks;
            looks.lastKeyframe = &keyframe;
            looks.directions.insert(looks.directions.end(), {keyframe.dx, keyframe.dy});
            looks.opacities.push_back(std::numeric_limits<float>::quiet_NaN());
            looks.visibles.push_back(-1);
            looks.blends.push_back(-1);
            return &looks;
        };
        for (const LayerValue& entry : keyframe.opacity)
            if (PoseLooks* const looks = looksOf(entry.layer)) looks->opacities.back() = entry.value;
        for (const LayerFlag& entry : keyframe.visible)
            if (PoseLooks* const looks = looksOf(entry.layer)) looks->visibles.back() = entry.value != 0;
        for (const LayerFlag& entry : keyframe.blend)
            if (PoseLooks* const looks = looksOf(entry.layer)) looks->blends.back() = entry.value;
    }
}

}  // namespace

// Packs the children's data into flat arrays. Each offset list has one value more than there are
// children, so child i takes the range from offsets[i] up to offsets[i + 1]: children with 2 and 1
// parents give 0, 2, 3.
ChildBatch::ChildBatch(std::span<ChildPlan> all) : children(all) {
    parentOffsets = cageOffsets = vertexOffsets = {0};
    for (const ChildPlan& child : children) {
        const LayerState& layer = *child.layer;
        childIds.push_back(layer.record->id);
        childPlacements.insert(childPlacements.end(), layer.placement.begin(), layer.placement.end());
        for (LayerState* const parent : child.parents) {
            parentIds.push_back(parent->record->id);
            parents.push_back(parent);
            parentPlacements.insert(parentPlacements.end(), parent->placement.begin(), parent->placement.end());
        }
        parentOffsets.push_back(static_cast<std::int32_t>(parentIds.size()));
        // A child with a basis gets room for its cage, one without for its vertices, and the other
        // range is empty. With a basis and 9 nodes it takes 18 floats in cages and none in
        // vertices.
        cageOffsets.push_back(cageOffsets.back() + (layer.basis ? 2 * layer.nodeCount() : 0));
        vertexOffsets.push_back(vertexOffsets.back() + (layer.basis ? 0 : 2 * layer.vertexCount()));
    }
    // parentIds keeps repeats and order because parentOffsets counts on them; parents is reduced
    // to each layer once. Its order is that of addresses, so its places don't match those of
    // parentIds.
    std::sort(parents.begin(), parents.end());
    parents.erase(std::unique(parents.begin(), parents.end()), parents.end());

    tokens.resize(children.size());
    force.resize(children.size());
    status.resize(children.size());
    stats.resize(children.size());
    cages.resize(cageOffsets.back() + 1);  // never without data
    vertices.resize(vertexOffsets.back() + 1);
}

// Copies nothing: the stage points into this batch's vectors, so the batch has to outlive it and
// none of them may be resized meanwhile.
TransportStage ChildBatch::stage() {
    return {static_cast<std::int32_t>(children.size()),
            childIds.data(),
            parentOffsets.data(),
            parentIds.data(),
            childPlacements.data(),
            parentPlacements.data(),
            cageOffsets.data(),
            vertexOffsets.data(),
            tokens.data(),
            force.data(),
            cages.data(),
            vertices.data(),
            stats.data(),
            status.data(),
            true};
}

void RuntimeModel::buildFramePlan() {
    plan_ = std::make_unique<FramePlan>();
    planDrivers();
    planChildren();
    planMembers();

    std::map<const LayerState*, const ChildPlan*> childOf;
    for (const ChildPlan& child : plan_->children) childOf[child.layer] = &child;
    for (const LayerId id : evaluationOrder_) {
        LayerState* const layer = findLayer(id);
        const auto child = childOf.find(layer);
        plan_->shapes.push_back({layer, layer->ownerUnifiedId < 0 ? nullptr : findLayer(layer->ownerUnifiedId),
                                 child == childOf.end() ? nullptr : child->second});
        if (layer->movesAlone()) plan_->ownLayers.push_back(layer);
    }
    planSwings();
}

void RuntimeModel::planDrivers() {
    // Counted over all parameters together, not for each. 1000 samples that share an expression
    // with 500 entries make 500000 from a single set of deltas.
    std::size_t entries = 0;
    for (const ParameterRecord& parameter : data_.parameters) {
        std::map<LayerId, ParameterLane> lanes;
        for (std::uint32_t i = 0; i < parameter.samples.size(); ++i) {
            const ParameterSample& sample = parameter.samples[i];
            const std::int32_t expression = sample.ownsPose ? -1 : expressionIndex(sample.exprId);
            if (!sample.ownsPose && expression < 0) continue;
            for (const KeyedPointList& entry : sample.ownsPose ? sample.deltas : data_.expressions[expression].deltas) {
                LayerState* const layer = findLayer(entry.key);
                if (!layer || layer->nodeCount() == 0) continue;
                if (++entries > kMostParameterEntries)
                    throw std::length_error("parameter '" + parameter.id + "' takes unreasonably much memory");
                ParameterLane& lane = lanes[entry.key];
                lane.layer = layer;
                // Keeps the sample's number, as left-out samples make gaps, and a pointer to the
                // deltas, which stay in the records.
                lane.deltas.emplace_back(i, &entry.points);
            }
        }
        std::vector<ParameterLane>& list = plan_->parameters.emplace_back();
        for (auto& [id, lane] : lanes) list.push_back(std::move(lane));
    }

    for (const ExpressionRecord& expression : data_.expressions) {
        ExpressionPlan& plan = plan_->expressions.emplace_back();
        for (const KeyedPointList& entry : expression.deltas) plan.movedLayers.push_back(entry.key);
        std::sort(plan.movedLayers.begin(), plan.movedLayers.end());

        // Four separate lists are joined into one look for each layer; of two entries for the same
        // value, the later wins. What no list names keeps the default of LayerAppearance.
        std::map<LayerId, LayerAppearance> looks;
        for (const LayerValue& entry : expression.opacity) looks[entry.layer].opacity = entry.value;
        for (const LayerFlag& entry : expression.visible) looks[entry.layer].visible = entry.value != 0;
        for (const LayerFlag& entry : expression.blend) looks[entry.layer].blend = entry.value;
        for (const ClipTargets& entry : expression.clips) looks[entry.layer].clipTargets = entry.targets;
        for (auto& [layer, look] : looks)
            if (findLayer(layer)) plan.looks.emplace_back(layer, std::move(look));
    }
}

// Children go in batches: each batch rides only on layers that are in place when its turn comes. Layers that
// ride on each other in a circle get no turn.
void RuntimeModel::planChildren() {
    // Each child counts in missing the parents that ride themselves. A parent listed twice is
    // counted twice but also finds the child twice in waiting, so the count still comes down to 0.
    std::map<const LayerState*, std::vector<LayerState*>> waiting;  // for each child: those that ride on it
    std::map<const LayerState*, std::size_t> missing;
    std::vector<LayerState*> ready;
    for (const LayerId id : evaluationOrder_) {
        LayerState* const layer = findLayer(id);
        if (!layer->ridesOnParents()) continue;
        for (const LayerId parent : layer->transportParents)
            if (LayerState* const found = findLayer(parent); found->ridesOnParents()) {
                waiting[found].push_back(layer);
                ++missing[layer];
            }
        if (!missing.contains(layer)) ready.push_back(layer);
    }
    std::vector<ChildPlan>& children = plan_->children;
    std::vector<std::size_t> ends;
    // One round makes one batch. If A rides on a layer that doesn't ride, B on A, and C on both A
    // and B, the rounds are A, then B, then C, and ends becomes 1, 2, 3.
    while (!ready.empty()) {
        std::vector<LayerState*> next;
        for (LayerState* const layer : ready) {
            children.emplace_back().layer = layer;
            for (LayerState* const child : waiting[layer])
                if (--missing[child] == 0) next.push_back(child);
        }
        ends.push_back(children.size());
        ready = std::move(next);
    }

    for (ChildPlan& child : children) {
        const LayerRecord& record = *child.layer->record;
        for (const LayerId id : child.layer->transportParents) child.parents.push_back(findLayer(id));
        if (record.kind != LayerRecord::kUnifiedKind) {
            child.seenInPose = {child.layer};
            continue;
        }
        for (const LayerId member : record.members)
            if (LayerState* const found = findLayer(member)) child.seenInPose.push_back(found);
    }
    planPoses();

    std::size_t begin = 0;
    for (const std::size_t end : ends) {
        // The batch views its part of children without copying: ends of 3 and 5 give the elements
        // 0 to 2 and 3 to 4. Another child added later could move the list away from under it.
        plan_->batches.emplace_back(std::span(children).subspan(begin, end - begin));
        begin = end;
    }
}

// Again whenever the head poses are others.
void RuntimeModel::planPoses() {
    plan_->posedLayers.clear();
    for (const PoseState& pose : poseStates_) {
        PosedLayer& posed = plan_->posedLayers[pose.layer];
        posed.layer = findLayer(pose.layer);
        posed.poses.push_back(&pose);
    }
    for (ChildPlan& child : plan_->children) {
        child.posedParents.clear();
        child.overrides.clear();
        child.looks.clear();
        // Sorted and made unique on a copy, so a parent named twice yields a single entry, while
        // transportParents itself is left as it is.
        std::vector<LayerId> ids = child.layer->transportParents;
        std::sort(ids.begin(), ids.end());
        ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
        for (const LayerId id : ids) {
            const auto posed = plan_->posedLayers.find(id);
            if (posed == plan_->posedLayers.end()) continue;
            child.posedParents.push_back(&posed->second);
            posed->second.children.push_back(&child);
        }
    }
    for (const auto& [id, posed] : plan_->posedLayers) {
        std::map<LayerId, ChildPlan*> riding;
        for (ChildPlan* const child : posed.children) riding[child->layer->record->id] = child;
        for (const PoseState* pose : posed.poses) {
            addOverrides(*pose, riding);
            addLooks(*pose, riding);
        }
    }
}

void RuntimeModel::planMembers() {
    std::vector<MemberPlan>& members = plan_->members;
    std::map<LayerId, std::size_t> placeOf;
    for (const LayerRecord& record : data_.layers) {
        LayerState* const unified = findLayer(record.id);
        // Of records that share an id, only the one that the layer state points to counts;
        // otherwise its bindings would be gone through twice.
        if (unified->record != &record) continue;
        for (const MemberBindingRecord* const binding : unified->memberBindings) {
            LayerState* const member = findLayer(binding->member);
            if (member->ridesOnParents()) continue;
            // Places are remembered, not pointers, because members still grows and may move its
            // elements.
            const auto [place, isFirst] = placeOf.emplace(binding->member, members.size());
            if (isFirst) members.emplace_back().layer = member;
            std::vector<LayerState*>& all = members[place->second].unifiedLayers;
            if (all.empty() || all.back() != unified) all.push_back(unified);
        }
    }
    planCompanions();
}

void RuntimeModel::planCompanions() {
    std::map<LayerId, CompanionPlan> companions;
    for (MemberPlan& member : plan_->members) {
        std::vector<LayerState*>& all = member.unifiedLayers;
        if (all.size() < 2) continue;
        // One that rides on another is carried already, and one that rides on nothing doesn't know where the head is.
        const auto rank = [&](const LayerState* layer) {
            const bool isCarried =
                std::any_of(all.begin(), all.end(), [&](const LayerState* other) { return ridesOn(*layer, *other); });
            return std::pair(isCarried, !layer->ridesOnParents());
        };
        // false sorts before true: layers that ride on something outside the group come first,
        // then those that ride on nothing, then those carried by another of the group. If A rides
        // on nothing, B on an outside layer and C on B, the order is B, A, C.
        std::stable_sort(all.begin(), all.end(), [&](auto* a, auto* b) { return rank(a) < rank(b); });
        for (LayerState* const layer : all) {
            if (!layer->basis) continue;
            CompanionPlan::Shared shared{member.layer, {}, nullptr};
            // In that example A gets B as its carrier, provided both have a basis; B and C get
            // none.
            if (!layer->ridesOnParents() && all.front()->ridesOnParents() && all.front()->basis)
                shared.carrier = all.front();
            // Others share the member without being linked by riding in either direction: for A
            // these are B and C, for B and for C just A.
            for (const LayerState* const other : all)
                if (other != layer && other->basis && !ridesOn(*layer, *other) && !ridesOn(*other, *layer))
                    shared.others.push_back(other);
            CompanionPlan& companion = companions[layer->record->id];
            companion.layer = layer;
            companion.shared.push_back(std::move(shared));
        }
    }
    for (auto& [id, companion] : companions) {
        LayerState& layer = *companion.layer;
        const PointList still(layer.ownDeltas.size());
        layer.way = SharedWay{.driven = layer.ownDeltas, .ridden = still, .along = still};
        plan_->companions.push_back(std::move(companion));
    }
}

// Directly or through others.
bool RuntimeModel::ridesOn(const LayerState& layer, const LayerState& other) {
    // Layers that ride on each other in a circle would keep this walk going for ever; seen lets
    // each be expanded once.
    std::set<LayerId> seen;
    std::vector<LayerId> next = layer.transportParents;
    while (!next.empty()) {
        const LayerId id = next.back();
        next.pop_back();
        if (id == other.record->id) return true;
        if (!seen.insert(id).second) continue;
        const std::vector<LayerId>& parents = findLayer(id)->transportParents;
        next.insert(next.end(), parents.begin(), parents.end());
    }
    return false;
}

// Again whenever the bodies are others. What has no plan yet, should this fail, is moved without physics.
void RuntimeModel::planSwings() {
    plan_->swings.clear();
    // Cleared for all first, since layers that no longer swing would otherwise keep the flag from
    // the former plan.
    for (auto& [id, layer] : layerStates_) layer.evaluatedWithPhysics = false;

    std::map<LayerId, SwingPlan> swings;
    // One that swings at the moment has to come to rest, even if nothing moves it any more.
    for (auto& [id, layer] : layerStates_)
        if (layer.physicsActive) swings[id].layer = &layer;
    for (std::size_t i = 0; i < physicsBodies_.size(); ++i) {
        const PhysicsRecord& record = physicsBodies_[i].record;
        if (!record.enabled) continue;
        for (std::size_t node = 0; node < record.nodes.size(); ++node) {
            const auto pull = [&](LayerId id, std::int32_t cageNode) {
                LayerState* const layer = findLayer(id);
                if (!layer || !layer->hasNode(cageNode)) return;
                SwingPlan& swing = swings[id];
                swing.layer = layer;
                swing.pulls.push_back({static_cast<std::int32_t>(i), static_cast<std::int32_t>(node), cageNode});
            };
            if (record.nodes[node].ownerLayer >= 0) pull(record.nodes[node].ownerLayer, record.nodes[node].ownerCp);
            for (const PhysicsBound& bound : record.nodes[node].bound) pull(bound.layer, bound.cp);
        }
    }
    for (auto& [id, swing] : swings) {
        LayerState& layer = *swing.layer;
        swing.sum.resize(layer.ownDeltas.size());
        swing.alone = layer.ownerUnifiedId < 0 && !layer.ridesOnParents();
        plan_->swings.push_back(std::move(swing));
        layer.evaluatedWithPhysics = layer.movesAlone() && !layer.isMember && layer.memberBindings.empty();
    }
    // Has to follow the loop above, which may set the flag for a layer that others ride on.
    for (const ChildPlan& child : plan_->children)
        for (LayerState* const parent : child.parents) parent->evaluatedWithPhysics = false;
}

}  // namespace Vantor::Core
