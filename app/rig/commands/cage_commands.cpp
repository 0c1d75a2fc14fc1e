/*
 * Adds, removes and edits cages in MeshStore, and keeps in the commands what undo needs. Adding a
 * cage also gives a pose layer its base pose or teaches expressions the look of another layer;
 * removing one can take regions and physics along. Undo finds the base pose, the base expression
 * and the later cages by id and passes over those that are gone.
 */
#include "app/rig/commands/cage_commands.h"

#include <algorithm>

#include "app/animation/model/physics_model_store.h"
#include "app/document/model/document_state.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

void SetCageDeltasCommand::set(const std::vector<QPointF>& deltas) {
    changedLayers_.clear();
    auto& meshes = document_.part<MeshStore>();
    if (meshes.setCageDeltas(cageId_, deltas)) changedLayers_.insert(meshes.cageById(cageId_)->layerId());
}

// Toggling is its own inverse, so apply and undo both come here. A missing cage or an index
// outside 0 to pointCount() - 1 changes nothing.
void ToggleBreakpointCommand::toggle() {
    auto& meshes = document_.part<MeshStore>();
    const Cage* present = meshes.cageById(cageId_);
    if (!present || pointIndex_ < 0 || pointIndex_ >= present->pointCount()) return;
    Cage cage = *present;
    cage.toggleBreakpoint(pointIndex_);
    meshes.putCage(std::move(cage));
}

void AddCageCommand::apply() {
    document_.part<MeshStore>().putCage(cage_);
    const LayerNode* layer = document_.layers.layerNodeById(cage_.layerId());
    if (!layerAs<PoseLayerNode>(layer)) {
        // Read before teachLook() touches the expressions: undo erases the layer's deltas from the
        // taught ones and then puts these lists back.
        shapesBefore_ = storedDeltasOfLayer(document_, cage_.layerId());
        std::erase_if(shapesBefore_, [](const auto& list) { return list.holder != StoredDeltas::Holder::expression; });
        taughtExpressions_ = teachLook(document_, cage_.layerId());
    } else if (document_.part<PoseKeyframeStore>().keyframesOf(layer->id).empty()) {
        addBasePose();
    }
}

void AddCageCommand::addBasePose() {
    // Made once, with a null offset for each control point, so a cage of 12 points gets 12 times
    // (0, 0). Redo adds the same keyframe with the same id.
    if (!basePose_)
        basePose_ = PoseKeyframe{.name = QStringLiteral("Base"),
                                 .deltas = std::vector<QPointF>(std::size_t(cage_.pointCount()))};
    document_.part<PoseKeyframeStore>().add(cage_.layerId(), *basePose_);

    auto& expressions = document_.part<ExpressionList>();
    // On redo the kept expression returns, but not beside others. The first time ensureBase() may
    // give no id; then there is nothing for undo to remove.
    if (baseExpression_) {
        if (expressions.expressions().empty()) expressions.add(*baseExpression_);
    } else if (const auto id = ensureBase(document_)) {
        baseExpression_ = *expressions.findById(*id);
    }
}

void AddCageCommand::undo() {
    if (basePose_) {
        auto& poses = document_.part<PoseKeyframeStore>();
        const auto& keyframes = poses.keyframesOf(cage_.layerId());
        const auto base = std::find_if(keyframes.begin(), keyframes.end(),
                                       [&](const PoseKeyframe& keyframe) { return keyframe.id == basePose_->id; });
        if (base != keyframes.end()) poses.removeAt(cage_.layerId(), int(base - keyframes.begin()));
    }
    if (baseExpression_) {
        auto& expressions = document_.part<ExpressionList>();
        if (const auto index = expressions.indexOf(baseExpression_->id)) expressions.removeAt(*index);
    }
    // Takes back what captureLook() has set, and the deltas too. The lists from before have to be
    // put back after this, or they would be erased with the rest.
    for (const QString& id : taughtExpressions_) {
        document_.part<ExpressionList>().update(id, [layer = cage_.layerId()](ExpressionKeyframe& expression) {
            expression.appearance.opacity.erase(layer);
            expression.appearance.visibility.erase(layer);
            expression.appearance.blendMode.erase(layer);
            expression.clipTargets.erase(layer);
            expression.deltas.erase(layer);
        });
    }
    putStoredDeltas(document_, cage_.layerId(), shapesBefore_);
    document_.part<MeshStore>().removeCage(cage_.id());
    deselectCagePoints(document_, cage_.layerId());
}

void RemoveCageCommand::apply() {
    auto& meshes = document_.part<MeshStore>();
    const Cage* present = meshes.cageById(cage_.id());
    if (!present) return;
    cage_ = present->asKept();

    laterCageIds_.clear();
    bool isLater = false;
    kept_ = *keptShapeOf(document_, cage_.layerId());
    auto& regions = document_.part<KernelRegionSet>();
    regionNodes_ = regions.nodesOfLayer(cage_.layerId());
    if (meshes.firstCageOfLayer(cage_.layerId()) == present) {
        document_.part<PoseLayerRegistry>().markChanged(cage_.layerId());
        regions.setNodesOfLayer(cage_.layerId(), {});
    }
    // The flag is set after the test, so the cage itself isn't listed: with a, b and c, removing b
    // lists just c.
    for (const Cage* cage : meshes.cagesOfLayer(cage_.layerId())) {
        if (isLater) laterCageIds_.push_back(cage->id());
        isLater = isLater || cage->id() == cage_.id();
    }
    meshes.removeCage(cage_.id());
    deselectCagePoints(document_, cage_.layerId());

    auto& physics = document_.part<PhysicsModelStore>();
    const PhysicsModel* const body = physics.modelOfLayer(cage_.layerId());
    // Asked after the removal: no first cage now means that this was the last one. The model is
    // copied before the store lets go of it.
    physics_ = body && !meshes.firstCageOfLayer(cage_.layerId()) ? std::optional(*body) : std::nullopt;
    if (physics_) physics.set(cage_.layerId(), std::nullopt);
}

void RemoveCageCommand::undo() {
    auto& meshes = document_.part<MeshStore>();
    meshes.putCage(cage_);
    if (physics_) document_.part<PhysicsModelStore>().set(cage_.layerId(), physics_);
    // The first cage of a layer is the one that its keyframes belong to, so the order has to come back.
    for (const QString& id : laterCageIds_) {
        // The returned cage goes to the end, so each later one is moved behind it: a, c, b becomes
        // a, b, c. It is copied first, as `present` points into the store.
        const Cage* present = meshes.cageById(id);
        if (!present) continue;
        Cage later = *present;
        meshes.removeCage(id);
        meshes.putCage(std::move(later));
    }
    setKeptShape(document_, cage_.layerId(), kept_);
    document_.part<KernelRegionSet>().setNodesOfLayer(cage_.layerId(), regionNodes_);
}

void deselectCagePoints(DocumentState& document, int layerId) {
    // Points of other layers and physics nodes stay selected, and without a match the selection
    // isn't set at all.
    OrderedSet<CageNodeRef> points = document.selection.cagePoints();
    if (points.eraseIf([&](const CageNodeRef& point) { return point.layerId == layerId; }) > 0)
        document.selection.setPoints(std::move(points), document.selection.physicsNodes());
}

}  // namespace quillo
