/*
 * Keeps bindings, kept shapes and keyframes in step where one operation touches several of them.
 * Binding, unbinding and pruning call standAlone() for a remaining layer that has lost its last
 * binding. Corrections of older projects become overrides in the keyframes, which therefore have
 * to be loaded before them. completePoseLayers() turns what the cages of pose layers hold into
 * departures and, in older records, drops looks that change nothing.
 */
#include "app/rig/model/poses/pose_loading.h"

#include "app/base/json_points.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/pose_looks.h"

namespace quillo {

bool bindChild(DocumentState& document, int childId, int poseId) {
    auto& bindings = document.part<PoseBindings>();
    if (!bindings.bind(childId, poseId)) return false;
    if (const auto* unified = layerAs<UnifiedImageLayer>(document.layers.layerNodeById(childId))) {
        // Members must not be bound beside their unified image; canBind() refuses that afterwards,
        // and this clears what was bound before. If image 3 follows pose 7 and unified image 5
        // with member 3 is bound, 3 loses its binding. The set is copied because unbindAll() runs
        // listeners during the loop.
        const OrderedSet<int> members = unified->memberLayerIds;
        for (const int memberId : members)
            if (bindings.unbindAll(memberId)) standAlone(document, memberId);
    }
    return true;
}

bool unbindChild(DocumentState& document, int childId, int poseId) {
    auto& bindings = document.part<PoseBindings>();
    if (!bindings.unbind(childId, poseId)) return false;
    // A child of poses 7 and 8 that loses 7 still rides on 8 and is left as it is.
    if (!bindings.isBound(childId)) standAlone(document, childId);
    return true;
}

void applyLegacyCorrection(PoseKeyframeStore& keyframes, int poseId, int childId, QPointF direction,
                           std::vector<QPointF> residual) {
    // This radius is wider than kNear, so several keyframes may qualify; the first in the list
    // takes the correction, in place of any override it has for the child.
    if (const PoseKeyframe* keyframe = keyframes.findNear(poseId, direction, 0.05)) {
        keyframes.setOverride(poseId, keyframe->id, childId, std::move(residual));
        return;
    }
    logLine("PoseKeyframes",
            QStringLiteral("legacy correction for child %1 at (%2, %3) has no keyframe within 0.05 — dropped")
                .arg(childId)
                .arg(direction.x())
                .arg(direction.y()));
}

// Corrections go into the store as they are read, so those ahead of an unreadable entry stay
// applied when it throws.
void applyLegacyCorrections(PoseKeyframeStore& keyframes, const Json& list) {
    if (!list.is_array()) throwJsonType("a list of corrections", list);
    for (const Json& entry : list) {
        const JsonRecord record(entry);
        const int poseId = record.get<int>("pose"), childId = record.get<int>("child");
        for (const Json& json : record.list("corrections")) {
            const JsonRecord correction(json);
            applyLegacyCorrection(keyframes, poseId, childId, correction.get<QPointF>("dir"),
                                  correction.get<std::vector<QPointF>>("residual"));
        }
    }
}

namespace {

/// Looks that all keyframes agree on, as far as they have them, changed nothing.
template <class Value>
void dropIdleLooks(std::vector<PoseKeyframe>& keyframes, OrderedMap<int, Value> LayerAppearance::*values) {
    // Gathered over all keyframes before anything is erased, because each look is judged against
    // the whole list. If two keyframes both give layer 4 opacity 0.5, it is dropped from both;
    // with 0.5 and 0.8, both stay.
    OrderedSet<int> idle;
    for (const PoseKeyframe& keyframe : keyframes)
        for (const auto& [layer, value] : keyframe.appearance.*values)
            if (looksInPoses(keyframes, values, layer, value).empty()) idle.insert(layer);
    for (PoseKeyframe& keyframe : keyframes)
        (keyframe.appearance.*values).eraseIf([&](int layer, const Value&) { return idle.contains(layer); });
}

}  // namespace

void completePoseLayers(DocumentState& document, bool isAutosave) {
    auto& cages = document.part<MeshStore>();
    auto& poses = document.part<PoseKeyframeStore>();
    const bool isCurrent = document.part<PoseRecordsForm>().isCurrent;
    for (const Cage* cage : cages.cagesByLayer()) {
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(cage->layerId())) || cage->isAtRest()) continue;
        // Zeros, one a point, since keyframes shape a pose layer; what was sculpted goes into the
        // departure.
        KeptShape shape{.own = std::vector<QPointF>(std::size_t(cage->pointCount()))};
        // Only an autosave in the older form skips this and ends at rest. The deltas must be read
        // before setKeptShape() gives the cage its new shape.
        if (isCurrent || !isAutosave) shape.departure.residual = cage->ownDeltas();
        setKeptShape(document, cage->layerId(), std::move(shape));
    }
    if (isCurrent) return;
    // Loops over a copy of the lists, because setKeyframes() writes to the store's own map on the
    // way.
    for (auto [layer, keyframes] : PoseKeyframeStore::Lists(poses.lists())) {
        dropIdleLooks(keyframes, &LayerAppearance::opacity);
        dropIdleLooks(keyframes, &LayerAppearance::visibility);
        dropIdleLooks(keyframes, &LayerAppearance::blendMode);
        poses.setKeyframes(layer, std::move(keyframes));
    }
}

void prunePoseRecords(DocumentState& document, const OrderedSet<int>& layerIds) {
    auto& bindings = document.part<PoseBindings>();
    // Copied, since afterwards the bindings no longer tell who has lost the last one. If child 3
    // follows only 7 and just 3 is kept, it stands alone; a child that is itself gone is passed
    // over.
    const PoseBindings::PosesByChild before = bindings.posesByChild();
    bindings.retainLayers(layerIds);
    for (const auto& [childId, poses] : before)
        if (layerIds.contains(childId) && !bindings.isBound(childId)) standAlone(document, childId);
    document.part<PoseKeyframeStore>().retainLayers(layerIds);
    document.part<EyeKeyframeStore>().retainLayers(layerIds);
}

}  // namespace quillo
