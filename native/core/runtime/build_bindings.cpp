// What ties the layers of a new model to each other and to the head. A file whose records do not fit each
// other is refused here.
#include <set>
#include <string>

#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/runtime/list_data.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {

// Runs the checks that can refuse the file first, then the steps that cannot fail. prepareFits has
// to follow buildPoseStates, because it looks through poseStates_ for poses that blend the mesh. A
// failure leaves its message in `error` and does not undo what earlier steps uploaded or stored.
bool RuntimeModel::checkBindings(std::string& error) {
    if (!checkTransportPairs(error) || !checkMemberBindings(error)) return false;
    if (!buildPoseStates(error) || !buildEyePoseStates(error)) return false;
    prepareFits();
    buildClipStates();
    parameterStates_.assign(data_.parameters.size(), {});
    buildExpressionIndex();
    return true;
}

bool RuntimeModel::checkTransportPairs(std::string& error) {
    for (const TransportPairRecord& pair : data_.transportPairs) {
        LayerState* const child = findLayer(pair.child);
        const LayerState* const parent = findLayer(pair.parent);
        if (!child || !parent) {
            error = "transport pair names a layer the file does not carry";
            return false;
        }
        const std::string name = "transport pair " + std::to_string(pair.child) + "->" + std::to_string(pair.parent);
        const std::size_t vertices = child->record->rest.size() / 2;
        // Per child vertex there are two bind coordinates, one parent triangle and three weights.
        // A child with 9 vertices thus needs lists of 18, 9 and 27.
        if (pair.bindPose.size() != 2 * vertices || pair.tri.size() != vertices || pair.w3.size() != 3 * vertices) {
            error = name + " does not match the child's mesh";
            return false;
        }
        // Triangles are counted, not indices: a parent with 24 indices has 8, so 7 is the last
        // valid number. A vertex outside the parent's mesh carries -1 and passes.
        const auto triangles = static_cast<std::int32_t>(parent->record->indices.size() / 3);
        for (std::int32_t triangle : pair.tri)
            if (triangle >= triangles) {
                error = name + " names parent triangle " + std::to_string(triangle) + " of " + std::to_string(triangles);
                return false;
            }
        const std::vector<std::int32_t>& indices = child->record->indices;
        if (!engine_->transportPairs.uploadPair(pair.child, pair.parent, pair.bindPose.data(), child->vertexCount(),
                                                pair.tri.data(), pair.w3.data(), dataOf(indices),
                                                static_cast<std::int32_t>(indices.size()))) {
            error = name + " refused";
            return false;
        }
        // Noted only once the engine has taken the pair, so the parents stand in the order of the
        // file's pairs.
        child->transportParents.push_back(pair.parent);
    }
    return true;
}

bool RuntimeModel::checkMemberBindings(std::string& error) {
    for (const MemberBindingRecord& binding : data_.memberBindings) {
        LayerState* const unified = findLayer(binding.unified);
        LayerState* const member = findLayer(binding.member);
        if (!unified || !member) {
            error = "member binding names a layer the file does not carry";
            return false;
        }
        const std::size_t vertices = member->record->rest.size() / 2;
        // Unlike a transport pair, a binding names the three corner vertices themselves, so both
        // lists have three entries per member vertex.
        if (binding.tri3.size() != 3 * vertices || binding.w3.size() != 3 * vertices) {
            error = "member binding " + std::to_string(binding.unified) + "/" + std::to_string(binding.member) +
                    " does not match the member's mesh";
            return false;
        }
        engine_->memberBindings.upload(binding.unified, binding.member, binding.tri3.data(), binding.w3.data(),
                                       member->vertexCount());
        // This points into data_.memberBindings, which must not grow or be replaced while the
        // layer states are in use.
        unified->memberBindings.push_back(&binding);
        member->isMember = true;
    }
    return true;
}

bool RuntimeModel::buildPoseStates(std::string& error) {
    // All layers are looked up before the workers start, so that a missing one becomes an error
    // message here and at() below cannot throw inside a worker.
    for (const PoseSetRecord& set : data_.poseSets)
        if (!findLayer(set.layer)) {
            error = "pose keyframes name a layer the file does not carry";
            return false;
        }
    poseStates_.clear();
    // The list gets its full size beforehand, so each worker writes its own slot and nothing is
    // moved meanwhile. State i belongs to pose set i.
    poseStates_.resize(data_.poseSets.size());
    workerPool().run(static_cast<std::int32_t>(poseStates_.size()), [this](std::int32_t i) {
        const PoseSetRecord& set = data_.poseSets[i];
        poseStates_[i] = PoseState(set, layerStates_.at(set.layer));
    });
    return true;
}

bool RuntimeModel::buildEyePoseStates(std::string& error) {
    eyePoseStates_.clear();
    for (const EyeSetRecord& set : data_.eyeSets) {
        const LayerState* const layer = findLayer(set.layer);
        if (!layer) {
            error = "eye keyframes name a layer the file does not carry";
            return false;
        }
        EyePoseState eyes;
        eyes.layer = set.layer;
        for (const EyeKeyframeRecord& keyframe : set.keyframes) {
            // A keyframe without deltas, or with a number of them that does not fit the layer's
            // cage, is left out and does not refuse the file.
            if (keyframe.deltas.empty() || keyframe.deltas.size() != layer->ownDeltas.size()) continue;
            eyes.keyframes.push_back(&keyframe);
            // The three lists grow together: keyframe i has its head and gaze points at 2 * i and
            // 2 * i + 1.
            eyes.headPoints.insert(eyes.headPoints.end(), {keyframe.hx, keyframe.hy});
            eyes.gazePoints.insert(eyes.gazePoints.end(), {keyframe.gx, keyframe.gy});
        }
        // A set with no usable keyframe gets no state, so positions here need not match those in
        // data_.eyeSets.
        if (!eyes.keyframes.empty()) eyePoseStates_.push_back(std::move(eyes));
    }
    return true;
}

// Preparing takes vertices x nodes x nodes, so only what will be fitted gets it: cages of layers that ride on
// parents, and those of head poses that blend the mesh. Again whenever the head poses are others.
void RuntimeModel::prepareFits() {
    constexpr float kRegularisation = 1e-6f;
    // A set, because a layer may both ride on parents and have poses that blend its mesh. Listed
    // twice, it would be prepared by two workers at once.
    std::set<LayerId> fitted;
    for (const auto& [id, layer] : layerStates_)
        if (layer.basis && layer.ridesOnParents()) fitted.insert(id);
    for (const PoseState& pose : poseStates_)
        if (pose.model.hasMeshChannels()) fitted.insert(pose.layer);

    std::vector<LayerState*> layers;
    // A basis that is already prepared is skipped, which keeps repeated calls cheap. With 1500
    // vertices and 80 nodes, preparing takes about 1500 × 80 × 80 = 9.6 million steps.
    for (const LayerId id : fitted)
        if (LayerState* const layer = findLayer(id); !layer->basis->isFitPrepared()) layers.push_back(layer);
    // Each worker changes one layer and its basis, and no layer occurs twice, so no lock is needed
    // for them.
    workerPool().run(static_cast<std::int32_t>(layers.size()), [&](std::int32_t i) {
        LayerState& layer = *layers[i];
        layer.basis->prepareFit(kRegularisation);
        if (layer.ridesOnParents()) layer.looseVertices = layer.basis->uninfluencedVertices();
    });
}

}  // namespace Vantor::Core
