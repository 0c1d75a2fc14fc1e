/*
 * Puts layers into the state stored in an expression and can take that back. Applying first
 * remembers the shape and look of the layers concerned, then overwrites both from the expression,
 * and finally notifies for the layers that changed. Undo writes the remembered state back and
 * notifies in the same way.
 */
#include "app/rig/commands/apply_expression_command.h"

#include "app/base/log.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/expression_looks.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"

namespace quillo {

namespace {

template <class T>
std::optional<T> find(const OrderedMap<int, T>& values, int layerId) {
    const T* value = values.get(layerId);
    return value ? std::optional(*value) : std::nullopt;
}

}  // namespace

void ApplyExpressionCommand::apply() {
    // Done on every apply, so after a redo, undo returns to what was there just before that redo.
    rememberLayers();
    changedLayers_.clear();
    const auto& expressions = document_.part<ExpressionList>();
    // An expression that no longer exists changes nothing and notifies nobody.
    if (const auto index = expressions.indexOf(expressionId_)) {
        const std::vector<ExpressionLooks> looks = looksOfExpressions(expressions.expressions());
        for (const auto& [layerId, state] : before_)
            if (applyTo(layerId, expressions.expressions()[*index], looks[*index])) changedLayers_.insert(layerId);
    }
    tellOfChanges();
}

// Restores all remembered layers, including those that apply skipped, and so reports them as
// changed too.
void ApplyExpressionCommand::undo() {
    changedLayers_.clear();
    for (const auto& [layerId, state] : before_) {
        setKeptShape(document_, layerId, state.shape);
        setLayerLook(document_, layerId, state.look);
        changedLayers_.insert(layerId);
    }
    tellOfChanges();
}

void ApplyExpressionCommand::rememberLayers() {
    before_.clear();
    // Pose layers are left out here, which keeps them out of both apply and undo, as those go
    // through this map.
    for (const auto& [layerId, shape] : keptShapes(document_))
        if (!layerAs<PoseLayerNode>(document_.layers.layerNodeById(layerId)))
            before_[layerId] = {shape, lookOfLayer(document_, layerId)};
}

bool ApplyExpressionCommand::applyTo(int layerId, const ExpressionKeyframe& expression, const ExpressionLooks& looks) {
    const KeptShape& before = before_.at(layerId).shape;
    const std::size_t pointCount = before.own.size();
    const auto* stored = expression.deltas.get(layerId);
    // Stored offsets belong to cage points by index, so another count can't be matched up. The
    // layer is then skipped whole, its look included.
    if (stored && stored->size() != pointCount) {
        logLine(QStringLiteral("[ExpressionKeyframes] \"%1\"").arg(expression.name),
                QStringLiteral("layer %1 cage has %2 points, keyframe stored %3 — skipped")
                    .arg(layerId)
                    .arg(pointCount)
                    .arg(stored->size()));
        return false;
    }
    // One zero offset per point, which is the shape as drawn. A layer that the expression has no
    // offsets for returns to it.
    const std::vector<QPointF> drawn(pointCount);
    KeptShape shape{.own = stored ? *stored : drawn};
    // Where eye keyframes fit the cage, all-zero or absent offsets mean that the pose decides: the
    // layer is posed and its own earlier offsets are kept. With a single point stored at (2, 0) it
    // is worn instead, and the stored offsets count.
    if (anyFits(document_.part<EyeKeyframeStore>().keyframesOf(layerId), int(pointCount))) {
        const bool isDrawn = shape.own == drawn;
        shape.eyes = isDrawn ? EyeStance::posed : EyeStance::worn;
        if (isDrawn) shape.own = before.own;
    }
    setKeptShape(document_, layerId, std::move(shape));
    setLayerLook(document_, layerId,
                 {.visible = find(looks.appearance.visibility, layerId),
                  .opacity = find(looks.appearance.opacity, layerId),
                  .blendMode = find(looks.appearance.blendMode, layerId),
                  .clipTargets = find(looks.clipTargets, layerId)});
    return true;
}

// Called after all layers are written, so listeners don't meet a half-applied expression.
void ApplyExpressionCommand::tellOfChanges() {
    auto& changes = document_.part<LayerChanges>();
    for (const int layerId : changedLayers_) changes.changed.notify(layerId);
}

}  // namespace quillo
