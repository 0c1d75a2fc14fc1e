#include "app/rig/commands/apply_expression_command.h"

#include "app/base/log.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

template <class T>
std::optional<T> find(const OrderedMap<int, T>& values, int layerId) {
    const T* value = values.get(layerId);
    return value ? std::optional(*value) : std::nullopt;
}

}  // namespace

void ApplyExpressionCommand::apply() {
    rememberLayers();
    changedLayers_.clear();
    if (const ExpressionKeyframe* expression = document_.part<ExpressionList>().findById(expressionId_))
        for (const auto& [layerId, state] : before_)
            if (applyTo(layerId, *expression)) changedLayers_.insert(layerId);
    takeAuthoredOffsets();
    tellOfChanges();
}

void ApplyExpressionCommand::undo() {
    auto& meshes = document_.part<MeshStore>();
    auto& offsets = document_.part<AuthoredOffsets>();
    auto& queries = document_.part<EyeQueries>();
    changedLayers_.clear();
    for (const auto& [layerId, state] : before_) {
        meshes.setCageDeltas(state.cageId, state.deltas);
        queries.forgetAside(layerId);  // a tracker may have put aside what the expression made of them
        if (state.gaze && state.gaze->isFollowed) queries.awaitGaze(layerId);  // it may be another now
        else if (state.gaze) queries.setGaze(layerId, *state.gaze);
        setLayerLook(document_, layerId, state.look);
        changedLayers_.insert(layerId);
    }
    for (const auto& [layerId, authored] : authoredBefore_) {
        if (authored) {
            offsets.set(layerId, *authored);
        } else {
            offsets.remove(layerId);
        }
    }
    tellOfChanges();
}

void ApplyExpressionCommand::rememberLayers() {
    before_.clear();
    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer()) {
        const int layerId = cage->layerId();
        if (layerAs<PoseLayerNode>(document_.layers.layerNodeById(layerId))) continue;
        bringBackEyes(document_, layerId);
        const EyeGaze* const gaze = document_.part<EyeQueries>().gazeOf(layerId);
        before_[layerId] = {cage->id(), cage->controlDeltas(), lookOfLayer(document_, layerId),
                            gaze ? std::optional(*gaze) : std::nullopt};
    }
}

bool ApplyExpressionCommand::applyTo(int layerId, const ExpressionKeyframe& expression) {
    const LayerState& state = before_.at(layerId);
    const std::size_t pointCount = state.deltas.size();
    const auto* stored = expression.deltas.get(layerId);
    if (stored && stored->size() != pointCount) {
        logLine(QStringLiteral("[ExpressionKeyframes] \"%1\"").arg(expression.name),
                QStringLiteral("layer %1 cage has %2 points, keyframe stored %3 — skipped")
                    .arg(layerId)
                    .arg(pointCount)
                    .arg(stored->size()));
        return false;
    }
    const std::vector<QPointF> drawn(pointCount);
    document_.part<MeshStore>().setCageDeltas(state.cageId, stored ? *stored : drawn);
    auto& queries = document_.part<EyeQueries>();
    if (document_.part<EyeKeyframeStore>().keyframesOf(layerId).empty()) queries.forgetGaze(layerId);
    else if (!stored || *stored == drawn) queries.awaitGaze(layerId);
    else queries.setGaze(layerId, {.query = queries.shownQueryOf(layerId)});
    setLayerLook(document_, layerId,
                 {.visible = find(expression.appearance.visibility, layerId),
                  .opacity = find(expression.appearance.opacity, layerId),
                  .blendMode = find(expression.appearance.blendMode, layerId),
                  .clipTargets = find(expression.clipTargets, layerId)});
    return true;
}

void ApplyExpressionCommand::takeAuthoredOffsets() {
    const auto& meshes = document_.part<MeshStore>();
    const auto& bindings = document_.part<PoseBindings>();
    auto& offsets = document_.part<AuthoredOffsets>();
    authoredBefore_.clear();
    for (const int layerId : changedLayers_) {
        if (!bindings.isBound(layerId)) continue;
        const auto* authored = offsets.find(layerId);
        authoredBefore_[layerId] = authored ? std::optional(*authored) : std::nullopt;
        offsets.set(layerId, *meshes.firstCageDeltasOfLayer(layerId));
    }
}

void ApplyExpressionCommand::tellOfChanges() {
    auto& changes = document_.part<LayerChanges>();
    for (const int layerId : changedLayers_) changes.changed.notify(layerId);
}

}  // namespace quillo
