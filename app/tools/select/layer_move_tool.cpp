#include "app/tools/select/layer_move_tool.h"

#include "app/animation/commands/move_layers_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_picker.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/tools/common/carried_layers.h"
#include "app/tools/layer_pick_tool.h"

namespace quillo {

namespace {

using Moves = OrderedMap<int, MoveLayersCommand::Move>;

/// A layer that rides on others is moved by its cage, or the others would take it back with the next frame. Gives the
/// commands for these, and leaves in `moves` the layers that move by themselves.
std::vector<std::unique_ptr<DocumentCommand>> moveCages(EditorContext& session, Moves& moves) {
    DocumentState& document = session.document;
    const auto& bindings = document.part<PoseBindings>();
    const LayerGeometry geometry(document.layers);
    std::vector<std::unique_ptr<DocumentCommand>> commands;
    OrderedSet<int> carried;
    for (const auto& [layer, move] : moves) {
        const OrderedSet<int>& carriers = bindings.linkedIds(layer);
        const bool carrierMoves = std::any_of(carriers.begin(), carriers.end(), [&](int id) { return moves.contains(id); });
        const Cage* const cage = document.part<MeshStore>().firstCageOfLayer(layer);
        if (carriers.empty() || carrierMoves || !cage) continue;
        const LayerPlacement place = geometry.placementOf(layer);
        const QPointF origin = place.toDocument({});
        const QPointF shift = place.toLayer(origin + move.after - move.before) - place.toLayer(origin);
        std::vector<QPointF> deltas = cage->controlDeltas();
        for (QPointF& delta : deltas) delta += shift;
        commands.push_back(std::make_unique<SetCageDeltasCommand>(document, cage->id(), cage->controlDeltas(), std::move(deltas)));
        carried.insert(layer);
    }
    for (const int layer : withCarriedLayers(session.document, carried)) moves.erase(layer);
    return commands;
}

}  // namespace

/// Whether one of several selected layers lies under the point.
bool LayerMoveTool::pressesSelected(QPointF document) const {
    const LayerSelection& selection = session_.document.selection;
    if (selection.selectedIds().size() < 2) return false;
    const std::vector<int> under = LayerPicker(session_.document).layersAt(document);
    return std::any_of(under.begin(), under.end(), [&](int layer) { return selection.contains(layer); });
}

void LayerMoveTool::press(const CanvasPointer& pointer) {
    const std::optional<QPointF> at = documentPointUnder(session_.viewport, pointer.position);
    if (!at) return;
    const bool adds = pointer.keys.testFlag(Qt::ShiftModifier);
    keepsSelection_ = !adds && pressesSelected(*at);
    if (!keepsSelection_) picker_.selectAt(pointer.position, 1, adds);
    edit().begin([this] { commit(); }, [this] { restore(); });
    start_ = at;
    releasedAt_ = pointer.position;
    for (const int layer : withCarriedLayers(session_.document, session_.document.selection.selectedIds()))
        offsets_[layer] = session_.document.layers.looks().offsetOf(layer).value();
}

void LayerMoveTool::move(const CanvasPointer& pointer) {
    const std::optional<QPointF> at = documentPointUnder(session_.viewport, pointer.position);
    if (!start_ || !at) return;
    for (const auto& [layer, offset] : offsets_) session_.document.layers.looks().offsetOf(layer).set(offset + *at - *start_);
}

void LayerMoveTool::release(const CanvasPointer& pointer) {
    releasedAt_ = pointer.position;
    edit().commit();
}

void LayerMoveTool::commit() {
    Moves moves;
    for (const auto& [layer, before] : offsets_) {
        if (!session_.document.layers.layerNodeById(layer)) continue;
        ValueNotifier<QPointF>& offset = session_.document.layers.looks().offsetOf(layer);
        if (offset.value() != before) moves[layer] = {.before = before, .after = offset.value()};
    }
    const bool wasClick = moves.empty();
    const bool picksOne = std::exchange(keepsSelection_, false) && wasClick;
    restore();
    if (picksOne) picker_.selectAt(releasedAt_);
    if (wasClick) return;

    std::vector<std::unique_ptr<DocumentCommand>> commands = moveCages(session_, moves);
    if (!moves.empty()) commands.push_back(std::make_unique<MoveLayersCommand>(session_.document, std::move(moves)));
    if (commands.size() == 1) return session_.commands.push(std::move(commands.front()));
    session_.commands.push(std::make_unique<CompoundCommand>(std::move(commands)));
}

void LayerMoveTool::restore() {
    for (const auto& [layer, offset] : offsets_)
        if (session_.document.layers.layerNodeById(layer)) session_.document.layers.looks().offsetOf(layer).set(offset);
    forget();
}

void LayerMoveTool::forget() {
    start_.reset();
    offsets_.clear();
    keepsSelection_ = false;
}

}  // namespace quillo
