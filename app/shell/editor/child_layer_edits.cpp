/*
 * Sorts the cage shift of each command into the place where the rig will keep it: the layer's own
 * shape, or a residual that is added to what its parents make of it. The first pass of a command
 * chooses the place and remembers it in its Edit; later undo and redo passes go back to the same
 * place, whatever the parents do by then. The passes alternate, so follow() has to see every one
 * of them.
 */
#include "app/shell/editor/child_layer_edits.h"

#include <algorithm>
#include <cmath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/model/live/pose_layer_registry.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

constexpr double kLeastDeparture = 0.001;  // pixels

// Tests each point by its length, not the sum, so shifts that cancel each other still count. An
// empty list is nothing, too.
bool isNothing(const std::vector<QPointF>& offsets) {
    return std::all_of(offsets.begin(), offsets.end(),
                       [](QPointF offset) { return std::hypot(offset.x(), offset.y()) < kLeastDeparture; });
}

}  // namespace

ChildLayerEdits::ChildLayerEdits(DocumentState& document, const CommandStack& commands, LiveRigPort& liveRig)
    : document_(document),
      commands_(commands),
      liveRig_(liveRig),
      history_(commands.listen([this] { forgetDropped(); })) {}

// Shifts are added with the sign they come with, in both directions, so after undo the command has
// to report the way back.
void ChildLayerEdits::follow(const DocumentCommand& command) {
    const CageShifts shifts = command.cageShiftsByLayer();
    if (shifts.empty()) return;
    const auto [entry, isFirst] = edits_.try_emplace(&command);
    Edit& edit = entry->second;
    for (const auto& [layer, shift] : shifts) {
        if (isNothing(shift)) continue;
        const bool isBound = document_.part<PoseBindings>().isBound(layer);
        if (isBound && isFirst) {
            followFirst(layer, shift, edit);
        } else if (isBound || layerAs<PoseLayerNode>(document_.layers.layerNodeById(layer))) {
            followAgain(layer, shift, edit);
        }
    }
    // Turned only after the loop: meanwhile isApplied still tells the state before this pass, and
    // true means that it is an undo.
    edit.isApplied = !edit.isApplied;
}

// With all parents at rest, the shift goes into the own shape. Otherwise the layer departs from
// its parents: if the cage shows {4, 9} and the model makes {4, 6} of it, {0, 3} is the residual.
void ChildLayerEdits::followFirst(int layer, const std::vector<QPointF>& shift, Edit& edit) {
    const auto& cages = document_.part<MeshStore>();
    const OrderedSet<int>& parents = document_.part<PoseBindings>().linkedIds(layer);
    if (std::all_of(parents.begin(), parents.end(), [&](int parent) { return cages.isLayerAtRest(parent); })) {
        const std::vector<QPointF> before = *ownShapeOf(document_, layer);
        std::vector<QPointF> after = before;
        // A shape may have another number of points than the shift; those beyond the shorter list
        // stay as they are.
        for (std::size_t i = 0; i < std::min(shift.size(), after.size()); ++i) after[i] += shift[i];
        keepOwnShape(document_, layer, after);
        edit.shapes.set(layer, {before, std::move(after)});
        return;
    }
    if (document_.part<PoseLayerRegistry>().baseBlendOf(layer) == 0) return followAgain(layer, shift, edit);
    // It was relaxed, which ends here.
    const std::optional<std::vector<QPointF>> ridden = liveRig_.childComposition(layer, true);
    const std::vector<QPointF>* const deltas = cages.firstCageDeltasOfLayer(layer);
    if (!deltas) return;
    if (!ridden || ridden->size() != deltas->size()) return followAgain(layer, shift, edit);  // the cage is newer than the model
    std::vector<QPointF> residual = *deltas;
    for (std::size_t i = 0; i < residual.size(); ++i) residual[i] -= (*ridden)[i];
    setDeparture(layer, std::move(residual), edit);
}

// A shape that was kept is swapped as a whole, before for after. A residual is changed by the
// shift alone, so what other edits added to it meanwhile stays.
void ChildLayerEdits::followAgain(int layer, const std::vector<QPointF>& shift, Edit& edit) {
    if (const Edit::OwnShape* shape = edit.shapes.get(layer))
        return keepOwnShape(document_, layer, edit.isApplied ? shape->before : shape->after);
    const std::vector<QPointF>* const present = document_.part<PoseLayerRegistry>().residualOf(layer);
    if (!present && edit.isApplied && !edit.backAtRest.contains(layer)) return;  // another pose has taken it back already
    std::vector<QPointF> residual = present ? *present : std::vector<QPointF>();
    // Points without a residual begin at zero.
    residual.resize(shift.size());
    for (std::size_t i = 0; i < shift.size(); ++i) residual[i] += shift[i];
    setDeparture(layer, std::move(residual), edit);
}

void ChildLayerEdits::setDeparture(int layer, std::vector<QPointF> residual, Edit& edit) {
    auto& registry = document_.part<PoseLayerRegistry>();
    registry.setBaseBlend(layer, 0);
    if (isNothing(residual)) {
        registry.clearResidual(layer);
        // Remembered because a cleared residual looks the same as one that a pose took. Without
        // it, undoing an edit that led back to zero would be skipped in followAgain().
        edit.backAtRest.insert(layer);
    } else {
        registry.setResidual(layer, std::move(residual));
    }
}

// The keys are addresses, which a later command may get again once this one is freed. Its first
// pass would then be taken for a later one.
void ChildLayerEdits::forgetDropped() {
    std::erase_if(edits_, [&](const auto& entry) {
        const auto isIt = [&](const auto& command) { return command.get() == entry.first; };
        return std::none_of(commands_.undoList().begin(), commands_.undoList().end(), isIt) &&
               std::none_of(commands_.redoList().begin(), commands_.redoList().end(), isIt);
    });
}

}  // namespace quillo
