/*
 * Turns selection and gestures on one layer into changes of its soft body, and works out where
 * nodes and cage points stand. Discrete edits go through pushEdit, which hands a function to an
 * undoable command. Live edits write straight to the model store: beginEdit keeps a copy of the
 * earlier model, later calls change the store, and commitEdit turns the difference into one
 * command, while revertEdit puts the copy back. The selection itself lives in the document; the
 * editor adds a focus, which counts only while that item is selected.
 */
#include "app/animation/physics/physics_editor.h"

#include <algorithm>
#include <cmath>

#include <QRectF>

#include "app/animation/commands/physics_model_command.h"
#include "app/animation/model/physics_model_store.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

PhysicsEditor::PhysicsEditor(EditorContext& session)
    : session_(session),
      document_(session.document),
      selection_(document_.selection),
      cages_(document_.part<MeshStore>()),
      models_(document_.part<PhysicsModelStore>()) {
    // When the command stack demands that open edits end, a live edit is committed rather than
    // lost.
    listeners_.listen(session.commands.openEditsMustEnd(), [this] { commitEdit(); });
    listeners_.listen(selection_, [this] {
        // Binding needs a focused node, so the mode ends with the selection that supplied it. This
        // comes before the notification, so listeners see the final state.
        if (isBinding_ && !focusedNodeIndex()) isBinding_ = false;
        notifyListeners();
    });
    listeners_.listen(models_, [this] { notifyListeners(); });
}

void PhysicsEditor::reset() {
    // An open edit is forgotten here, neither committed nor reverted: the store keeps what it
    // holds and no undo step appears.
    edit_.reset();
    focus_.reset();
    isBinding_ = false;
}

void PhysicsEditor::dispose() { listeners_.clear(); }

std::optional<int> PhysicsEditor::layer() const { return selection_.firstId(); }

const PhysicsModel* PhysicsEditor::model() const {
    const auto selected = layer();
    return selected ? models_.modelOfLayer(*selected) : nullptr;
}

PhysicsParams PhysicsEditor::params() const {
    // The usual values stand in both when the layer has no body and when its body carries no
    // parameters of its own.
    const PhysicsModel* const body = model();
    return body ? body->params.value_or(defaultPhysicsParams) : defaultPhysicsParams;
}

// ---- What is selected ----

std::optional<CageNodeRef> PhysicsEditor::pointOf(const CageHandleRef& handle) const {
    // Cage handles go by cage and point id, while the selection stores layer and point index. This
    // converts the first form to the second and gives nothing if the handle no longer resolves.
    const auto found = cages_.resolve(handle);
    if (!found) return std::nullopt;
    return CageNodeRef{found->cage->layerId(), found->index};
}

std::optional<CageHandleRef> PhysicsEditor::handleRefAt(const CageNodeRef& point) const {
    const auto selected = layer();
    if (!selected || point.layerId != *selected) return std::nullopt;
    // The reference names a layer and an index but no cage, so the first cage of the layer with
    // enough points answers.
    for (const Cage* cage : cages_.cagesOfLayer(*selected))
        if (point.pointIndex >= 0 && point.pointIndex < cage->pointCount())
            return CageHandleRef{cage->id(), cage->handleIds()[std::size_t(point.pointIndex)]};
    return std::nullopt;
}

bool PhysicsEditor::isSelected(const PhysicsFocus& item) const {
    if (const int* node = std::get_if<int>(&item)) {
        const PhysicsModel* const body = model();
        // A node id that is still in the selection but no longer in the model doesn't count as
        // selected.
        return body && body->indexOfNode(*node) && selection_.physicsNodes().contains({body->layerId, *node});
    }
    const auto point = pointOf(std::get<CageHandleRef>(item));
    return point && selection_.cagePoints().contains(*point);
}

std::optional<PhysicsFocus> PhysicsEditor::focus() const {
    // A remembered focus that isn't selected is passed over, not cleared, so it counts again once
    // its item is reselected. Otherwise nodes come before cage points.
    if (focus_ && isSelected(*focus_)) return focus_;
    for (const PhysicsNodeRef& node : selection_.physicsNodes())
        if (isSelected(node.nodeId) && node.layerId == layer()) return node.nodeId;
    for (const CageNodeRef& point : selection_.cagePoints())
        if (const auto handle = handleRefAt(point)) return *handle;
    return std::nullopt;
}

std::optional<int> PhysicsEditor::focusedNodeIndex() const {
    const PhysicsModel* const body = model();
    const auto item = focus();
    if (!body || !item) return std::nullopt;
    if (const int* node = std::get_if<int>(&*item)) return body->indexOfNode(*node);
    // A focused cage point leads to the node bound to it, so the result is empty when that point
    // carries none.
    return body->indexOfNodeBoundTo(std::get<CageHandleRef>(*item));
}

const PhysicsNode* PhysicsEditor::focusedNode() const {
    const auto index = focusedNodeIndex();
    // The pointer leads into the model's node list; don't keep it across an edit that may change
    // that list.
    return index ? &model()->nodes[std::size_t(*index)] : nullptr;
}

std::optional<CageHandleRef> PhysicsEditor::focusedHandle() const {
    const auto item = focus();
    const CageHandleRef* const handle = item ? std::get_if<CageHandleRef>(&*item) : nullptr;
    return handle ? std::optional(*handle) : std::nullopt;
}

std::vector<int> PhysicsEditor::selectedNodeIndices() const {
    const PhysicsModel* const body = model();
    if (!body) return {};
    // The set sorts the indices and merges duplicates: a node selected both directly and through
    // its cage point is listed once, so an edit is applied to it once.
    std::set<int> indices;
    for (const PhysicsNodeRef& node : selection_.physicsNodes())
        if (const auto index = node.layerId == body->layerId ? body->indexOfNode(node.nodeId) : std::nullopt)
            indices.insert(*index);
    for (const CageNodeRef& point : selection_.cagePoints())
        if (const auto handle = handleRefAt(point))
            if (const auto index = body->indexOfNodeBoundTo(*handle)) indices.insert(*index);
    return {indices.begin(), indices.end()};
}

void PhysicsEditor::select(const PhysicsFocus& item, bool toggle) {
    const auto selected = layer();
    if (!selected) return;
    // Without toggle both sets start empty, so the flip below can only insert, and the item ends
    // up selected alone.
    OrderedSet<CageNodeRef> points;
    OrderedSet<PhysicsNodeRef> nodes;
    if (toggle) {
        points = selection_.cagePoints();
        nodes = selection_.physicsNodes();
    }
    const auto flip = [](auto& items, const auto& value) {
        if (!items.erase(value)) items.insert(value);
    };
    if (const int* node = std::get_if<int>(&item)) flip(nodes, PhysicsNodeRef{*selected, *node});
    else if (const auto point = pointOf(std::get<CageHandleRef>(item))) flip(points, *point);
    // Set before the selection changes, so that code reacting to the change finds the new focus.
    // If the toggle took the item away, focus() falls back to the first one still selected.
    focus_ = item;
    selection_.setPoints(std::move(points), std::move(nodes));
}

void PhysicsEditor::focusOn(const PhysicsFocus& item) {
    focus_ = item;
    // The selection stays as it is, so its listener won't pass the change on; the notification has
    // to come from here.
    notifyListeners();
}

void PhysicsEditor::clearSelection() {
    focus_.reset();
    if (!selection_.cagePoints().empty() || !selection_.physicsNodes().empty()) selection_.setPoints({}, {});
}

void PhysicsEditor::selectWithin(const QRectF& document) {
    const auto selected = layer();
    if (!selected) return;
    const auto isInside = [&](QPointF point) {
        // Left and top edges count as inside, right and bottom edges don't. A rectangle without
        // width or height therefore selects nothing.
        return point.x() >= document.left() && point.x() < document.right() && point.y() >= document.top() &&
               point.y() < document.bottom();
    };
    OrderedSet<CageNodeRef> points = selection_.cagePoints();
    OrderedSet<PhysicsNodeRef> nodes = selection_.physicsNodes();
    // Points are tested in document space at the places the preview shows. Nodes owned by a cage
    // point are skipped in the first loop, since the second one picks up the cage points
    // themselves.
    const LayerPlacement placement = LayerGeometry(document_.layers).placementOf(*selected);
    if (const PhysicsModel* const body = model())
        for (int i = 0; i < int(body->nodes.size()); ++i)
            if (!body->nodes[std::size_t(i)].ownedBy && isInside(placement.toDocument(nodePosition(*body, i))))
                nodes.insert({body->layerId, body->nodes[std::size_t(i)].id});
    for (const Cage* cage : cages_.cagesOfLayer(*selected)) {
        const std::vector<QPointF> positions = cagePointPositions(session_.liveRig, *cage);
        for (std::size_t i = 0; i < positions.size(); ++i)
            if (isInside(placement.toDocument(positions[i]))) points.insert({*selected, int(i)});
    }
    selection_.setPoints(std::move(points), std::move(nodes));
}

// ---- Where things are ----

std::optional<QPointF> PhysicsEditor::handlePointInLayer(const CageHandleRef& handle, int layer) const {
    const auto found = cages_.resolve(handle);
    if (!found) return std::nullopt;
    const LayerGeometry geometry(document_.layers);
    const QPointF point = found->cage->deformedPoint(found->index);
    if (found->cage->layerId() == layer) return point;
    // A cage on another layer has its own coordinates, so the point goes through document space to
    // reach the requested layer.
    return geometry.documentToLayer(layer, geometry.layerToDocument(found->cage->layerId(), point));
}

std::optional<QPointF> PhysicsEditor::handlePosition(const CageHandleRef& handle, int layer) const {
    const auto found = cages_.resolve(handle);
    if (!found) return std::nullopt;
    const LayerGeometry geometry(document_.layers);
    // Differs from handlePointInLayer in its source: the live rig supplies the point here, not the
    // cage's stored deformation.
    const QPointF point = cagePointPosition(session_.liveRig, *found->cage, found->index);
    if (found->cage->layerId() == layer) return point;
    return geometry.documentToLayer(layer, geometry.layerToDocument(found->cage->layerId(), point));
}

QPointF PhysicsEditor::nodePosition(const PhysicsModel& model, int index) const {
    // The order of sources matters: the owning cage point first, then a running drag, then the
    // preview, and last the resting place.
    const PhysicsNode& node = model.nodes[std::size_t(index)];
    if (node.ownedBy)
        if (const auto position = handlePosition(*node.ownedBy, model.layerId)) return *position;
    // While nodes are dragged, the preview is a frame behind the hand.
    if (edit_ && edit_->leads && edit_->layer == model.layerId) return node.point + (*edit_->leads)[std::size_t(index)];
    // Preview positions are matched by index, so they are used only if their count equals the
    // model's. Otherwise the node is shown where it hangs at rest.
    const std::span<const QPointF> live = session_.liveRig.livePhysicsNodes(model.layerId);
    return live.size() == model.nodes.size() ? live[std::size_t(index)] : placeOf(node, model.layerId);
}

/// Its point is where it was put, however its cages stood then.
QPointF PhysicsEditor::placeOf(const PhysicsNode& node, int layer) const {
    // Dividing by the weights actually found keeps the mean right when a handle no longer
    // resolves: with weights 0.75 and 0.25 and the second missing, the result is 0.75p / 0.75 = p,
    // plus the offset. With no usable anchor the stored point serves.
    QPointF sum;
    double weights = 0;
    for (const PhysicsAnchor& anchor : node.anchors)
        if (const auto point = handlePointInLayer(anchor.handle, layer)) {
            sum += anchor.weight * *point;
            weights += anchor.weight;
        }
    return weights > 0 ? sum / weights + node.bindOffset : node.point;
}

// ---- Edits ----

void PhysicsEditor::pushEdit(std::function<void(PhysicsModel&)> edit) {
    // A live edit still open is closed first, so it becomes an earlier undo step of its own.
    // Callers must make sure a layer is selected, because layer() is dereferenced unchecked, and
    // their functions should capture by value, since the command takes them over.
    session_.commands.commitOpenEdits();
    session_.commands.push(std::make_unique<PhysicsModelCommand>(document_, *layer(), std::move(edit)));
}

void PhysicsEditor::anchor(PhysicsNode& node, int layer, QPointF place) const {
    constexpr std::size_t kMostAnchors = 4;
    struct Candidate {
        CageHandleRef handle;
        QPointF point;
        double away;
    };
    std::vector<Candidate> near;
    for (const Cage* cage : cages_.cagesOfLayer(layer))
        for (int i = 0; i < cage->pointCount(); ++i) {
            const QPointF point = cage->deformedPoint(i);
            near.push_back({{cage->id(), cage->handleIds()[std::size_t(i)]},
                            point,
                            std::hypot(point.x() - place.x(), point.y() - place.y())});
        }
    // The stable sort keeps cage order among equally distant points, so the choice of anchors is
    // repeatable. Fewer than four points are all kept.
    std::ranges::stable_sort(near, {}, &Candidate::away);
    near.resize(std::min(near.size(), kMostAnchors));

    double sum = 0;
    // Nearer points weigh more, and the added 1 prevents division by zero at distance 0. Distances
    // 0 and 3 give 1 and 0.25, which the division by their sum turns into weights 0.8 and 0.2.
    for (const Candidate& candidate : near) sum += 1 / (candidate.away + 1);
    node.anchors.clear();
    // The offset ends as the place minus the weighted mean of the anchors, so placeOf returns
    // exactly this place while the cages keep their pose. With points at x = 0 and 3, weights 0.8
    // and 0.2 and place 0, it is -0.6.
    node.bindOffset = near.empty() ? QPointF() : place;
    for (const Candidate& candidate : near) {
        const double weight = 1 / (candidate.away + 1) / sum;
        node.anchors.push_back({candidate.handle, weight});
        node.bindOffset -= weight * candidate.point;
    }
}

void PhysicsEditor::addNode(QPointF document) {
    const auto selected = layer();
    if (!selected) return;
    const auto previous = focusedNodeIndex();
    PhysicsNode node;
    node.point = LayerGeometry(document_.layers).documentToLayer(*selected, document);
    // With no node in focus the new one is fixed; otherwise it is linked to the focused node. As
    // the new node is then selected, adding A, B and C in a row gives a fixed A with links A–B and
    // B–C.
    node.fixed = !previous;
    anchor(node, *selected, node.point);
    pushEdit([node, previous](PhysicsModel& body) {
        body.addNode(node);
        if (previous) body.linkNodes(*previous, int(body.nodes.size()) - 1);
    });
    select(model()->nodes.back().id);
}

bool PhysicsEditor::removeSelectedNodes() {
    const std::vector<int> selected = selectedNodeIndices();
    if (selected.empty()) return false;
    std::vector<int> ids;
    // Collected as ids, because indices shift while nodes are being removed.
    for (const int index : selected) ids.push_back(model()->nodes[std::size_t(index)].id);
    const bool wasFree = !model()->nodes[std::size_t(selected.front())].ownedBy;
    pushEdit([ids](PhysicsModel& body) { body.removeNodesById(ids); });

    const int left = int(model()->nodes.size());
    // After a single free node is removed, the one before it is selected, so repeated deletion
    // walks back along the list: removing index 2 of 4 selects index 1, and removing index 0
    // selects the new index 0.
    if (ids.size() == 1 && wasFree && left > 0)
        select(model()->nodes[std::size_t(std::clamp(selected.front() - 1, 0, left - 1))].id);
    else clearSelection();
    return true;
}

/// The points that share an edge with it.
std::vector<int> PhysicsEditor::neighboursOf(const CageHandleRef& handle) const {
    std::vector<int> neighbours;
    const auto found = cages_.resolve(handle);
    if (!found) return neighbours;
    // An edge may name the point at either end, so both ends are checked. The result holds point
    // ids, not indices.
    for (const auto& [a, b] : found->cage->validEdges()) {
        if (a == found->index) neighbours.push_back(found->cage->handleIds()[std::size_t(b)]);
        if (b == found->index) neighbours.push_back(found->cage->handleIds()[std::size_t(a)]);
    }
    return neighbours;
}

void PhysicsEditor::setPhysicsOnHandles(bool on) {
    const auto focused = focusedHandle();
    if (!layer() || !focused) return;
    // The focused point goes first and is left out of the loop, so that it isn't listed twice.
    std::vector<CageHandleRef> handles{*focused};
    for (const CageNodeRef& point : selection_.cagePoints())
        if (const auto handle = handleRefAt(point); handle && *handle != *focused) handles.push_back(*handle);

    const PhysicsModel* const body = model();
    const auto nodeOf = [&](const CageHandleRef& handle) {
        return body ? body->indexOfNodeBoundTo(handle) : std::optional<int>();
    };
    if (!on) {
        std::vector<int> ids;
        for (const CageHandleRef& handle : handles)
            if (const auto index = nodeOf(handle)) ids.push_back(body->nodes[std::size_t(*index)].id);
        // Nothing is pushed for an empty list, which avoids an undo step that changes nothing.
        if (!ids.empty()) pushEdit([ids](PhysicsModel& edited) { edited.removeNodesById(ids); });
        return;
    }
    std::vector<PhysicsNodeOnHandle> entries;
    for (const CageHandleRef& handle : handles) {
        // Points that already carry a node are skipped, so switching physics on for a mixed
        // selection keeps existing nodes and adds the rest.
        if (nodeOf(handle)) continue;
        if (const auto point = handlePointInLayer(handle, *layer()))
            entries.push_back({handle, *point, neighboursOf(handle)});
    }
    if (!entries.empty()) pushEdit([entries](PhysicsModel& edited) { edited.createNodesForHandles(entries); });
}

void PhysicsEditor::toggleBindMode() {
    // The mode can always be switched off, but on only while a node is in focus.
    isBinding_ = !isBinding_ && focusedNodeIndex();
    notifyListeners();
}

void PhysicsEditor::toggleBinding(const CageHandleRef& handle) {
    const PhysicsNode* const node = focusedNode();
    // A node's own cage point can't be bound to it or released from it here.
    if (!node || node->ownedBy == handle) return;
    // The node is captured by id and looked up again inside the edit, since the pointer may not
    // survive a change of the model.
    pushEdit([id = node->id, handle](PhysicsModel& body) {
        const auto index = body.indexOfNode(id);
        if (!index) return;
        std::vector<CageHandleRef>& handles = body.nodes[std::size_t(*index)].handles;
        // Erasing tells whether the handle was bound: if nothing was removed, it is added instead.
        if (std::erase(handles, handle) == 0) handles.push_back(handle);
    });
}

void PhysicsEditor::applyParams(const PhysicsParams& params, Change change) {
    if (!model()) return;
    // Repeated live calls keep the first copy: dragging a value from 10 through 20 to 30 and then
    // committing leaves one step, which undoes to 10.
    beginEdit();
    models_.update(*layer(), [&](PhysicsModel& body) { body.params = params; });
    if (change == Change::whole) commitEdit();
}

void PhysicsEditor::applyToSelectedNodes(const std::function<void(PhysicsNode&)>& edit, Change change) {
    // Indices stay valid through the update because the function receives single nodes and can't
    // add or remove any.
    const std::vector<int> selected = selectedNodeIndices();
    if (selected.empty()) return;
    beginEdit();
    models_.update(*layer(), [&](PhysicsModel& body) {
        for (const int index : selected) edit(body.nodes[std::size_t(index)]);
    });
    if (change == Change::whole) commitEdit();
}

void PhysicsEditor::setOwnSettings(bool on) {
    // Read before the edit, so each selected node is filled from the same shared values.
    const PhysicsParams shared = params();
    applyToSelectedNodes([&](PhysicsNode& node) { on ? node.fillOverrides(shared) : node.clearOverrides(); },
                         Change::whole);
}

void PhysicsEditor::moveNodes(std::span<const std::pair<int, QPointF>> places) {
    if (!model()) return;
    beginEdit();
    // Measured once per drag, as the shown position minus the stored point. A node stored at x =
    // 10 but shown at 14 has a lead of 4, so moving it to 20 shows it at 24. Leads are matched by
    // index, so the node list must keep its order and length during the drag.
    if (!edit_->leads) {
        const PhysicsModel& body = *model();
        std::vector<QPointF> leads;
        for (int i = 0; i < int(body.nodes.size()); ++i)
            leads.push_back(nodePosition(body, i) - body.nodes[std::size_t(i)].point);
        edit_->leads = std::move(leads);
    }
    models_.update(*layer(), [&](PhysicsModel& body) {
        for (const auto& [id, point] : places) {
            const auto index = body.indexOfNode(id), from = edit_->before->indexOfNode(id);
            if (!index || !from) continue;
            // Counted from what it hung on before: step by step, a head that moves meanwhile would take it from the hand.
            const PhysicsNode& start = edit_->before->nodes[std::size_t(*from)];
            PhysicsNode& node = body.nodes[std::size_t(*index)];
            // Each call starts again from the original anchors and offset, so a node dragged back
            // to its start regains exactly what it had.
            node.point = point;
            node.anchors = start.anchors;
            node.bindOffset = start.bindOffset;
            // The movement is added to where the node hung, which may differ from its stored
            // point: stored at x = 10, hanging at 12 and dragged to 15, it is anchored at 17.
            if (const QPointF way = point - start.point; !way.isNull())
                anchor(node, body.layerId, placeOf(start, body.layerId) + way);
        }
    });
}

// ---- Live edits ----

void PhysicsEditor::beginEdit() {
    // Does nothing while an edit is open, which protects the first copy. Other open edits are
    // committed before copying, so their result belongs to the earlier state. The copy is empty
    // for a layer without a body.
    if (edit_ || !layer()) return;
    session_.commands.commitOpenEdits();
    const PhysicsModel* const body = model();
    edit_ = OpenEdit{*layer(), body ? std::optional(*body) : std::nullopt};
}

void PhysicsEditor::commitEdit() {
    // Cleared before the push, so a request to end open edits that arrives meanwhile finds nothing
    // to commit twice.
    auto edit = std::exchange(edit_, std::nullopt);
    if (!edit) return;
    auto command = std::make_unique<PhysicsModelCommand>(document_, edit->layer, std::move(edit->before));
    // The store already holds the new state, so the command gets the earlier one; an edit that
    // ended where it began leaves no undo step.
    if (command->changesAnything()) session_.commands.push(std::move(command));
}

void PhysicsEditor::revertEdit() {
    auto edit = std::exchange(edit_, std::nullopt);
    // The earlier model returns through the store without a command, so undo history gains
    // nothing. An empty copy stands for a layer that had no body.
    if (edit) models_.set(edit->layer, std::move(edit->before));
}

}  // namespace quillo
