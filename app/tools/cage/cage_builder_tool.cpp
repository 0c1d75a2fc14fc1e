/*
 * Draws a cage on a layer, or edits the points of the one it has. While building, the pointer
 * changes the value `build_`, earlier copies of it serve undo and redo, and the layer's cage keeps
 * its shape until a commit pushes a command. Otherwise the pointer selects and drags points of the
 * stored cage. setBuilding() clears the state of a drawing, so whoever starts with something fills
 * it in afterwards. Outlines and united images may arrive late, and a request counter tells
 * whether they are still wanted.
 */
#include "app/tools/cage/cage_builder_tool.h"

#include <algorithm>
#include <cmath>

#include "app/base/ids.h"
#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/context/viewport.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/canvas_messages.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/mesh/mesh_layer_builder.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/rig/model/mesh_store.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/tools/common/mirroring.h"

namespace quillo {

namespace {

void log(QAnyStringView message) { logLine("[CageBuilderTool]", message); }

double hitRadius() { return appThemeTokens().gizmo.hitRadius; }

}  // namespace

CageBuilderTool::CageBuilderTool(EditorContext& context) : context_(context) {
    listeners_.listen(cages(), [this] { notifyListeners(); });
    listeners_.listen(context.document.selection, [this] {
        // The selection also changes while another tool is at hand; then the layer isn't prepared,
        // but the selected node is still checked.
        if (isActive()) prepareSelectedLayer(context_);
        forgetUnselectedNode();
        notifyListeners();
    });
}

void CageBuilderTool::forgetUnselectedNode() {
    const std::optional<int> node = cages().selectedNodeIndex();
    // The binary search relies on selectedPoints() returning sorted indexes.
    if (node && !std::ranges::binary_search(selectedPoints(), *node)) cages().setSelectedNode(std::nullopt);
}

/// What is drawn stays on its layer, whatever is selected meanwhile.
std::optional<int> CageBuilderTool::layer() const {
    // The id is looked up anew with each call, so a layer that was deleted during the drawing
    // gives nothing until it is back. Callers have to check before they dereference the result.
    const std::optional<int> layer = isBuilding_ ? buildLayer_ : context_.document.selection.firstId();
    const LayerNode* const node = layer ? context_.document.layers.layerNodeById(*layer) : nullptr;
    return node && node->kind() != LayerKind::group ? layer : std::nullopt;
}
MeshStore& CageBuilderTool::cages() const { return context_.document.part<MeshStore>(); }
const Cage* CageBuilderTool::cage() const { return layer() ? cages().firstCageOfLayer(*layer()) : nullptr; }

// ---- Beginning and end ----

void CageBuilderTool::activated() {
    setBuilding(false);
    prepareSelectedLayer(context_);
    log("Activated");
    const LayerModel& layers = context_.document.layers;
    // A draft is taken up only in the document it was drawn in and while its layer exists. It is
    // moved out of `waiting_` first, because takeUp() may put it back there.
    if (waiting_ && waiting_->document == layers.documentRevision() && layers.layerNodeById(waiting_->layer))
        takeUp(*std::exchange(waiting_, std::nullopt));
}

void CageBuilderTool::deactivated() {
    marquee_.reset();
    // This has to come before setBuilding(false): layer() answers with the layer drawn on only
    // while building, and with the selected one afterwards.
    if (cages().editingLayerId() && cages().editingLayerId() == layer()) cages().clearEditing();
    cages().setSelectedNode(std::nullopt);
    setBuilding(false);
    log("Deactivated");
}

/// Begins or ends with nothing drawn.
void CageBuilderTool::setBuilding(bool building) {
    isBuilding_ = building;
    // The preview is held at rest for as long as `atRest_` keeps the hold; an empty one takes its
    // place when the drawing ends.
    atRest_ = building ? context_.liveRig.holdAtRest() : PreviewHold();
    // From here on layer() stays with this layer and no longer follows the selection.
    buildLayer_ = context_.document.selection.firstId();
    isOutlining_ = false;
    // Makes an outline or a commit that is still waiting stale: both compare this number when they
    // go on.
    ++outlineRequests_;
    build_ = {};
    steps_.clear();
    undone_.clear();
    isBroughtBack_ = isDrawnOn_ = false;
    draggedNode_.reset();
    preview_.reset();
    notifyListeners();
}

void CageBuilderTool::startNew() {
    if (!layer()) return;
    cages().setSelectedNode(std::nullopt);
    setBuilding(true);
}

void CageBuilderTool::startEditing() {
    const Cage* const present = cage();
    if (!present) return;
    setBuilding(true);
    // Filled in only after setBuilding(), which empties `build_`. The handle ids come along, so
    // that points keep theirs through the edit.
    build_ = CageBuild::of(*present);
    cages().beginEditing(present->layerId());
    notifyListeners();
}

void CageBuilderTool::cancelBuild() {
    if (cages().editingLayerId()) cages().clearEditing();
    setBuilding(false);
}

// The undo step for a drawing that was left: applying it keeps a copy and ends the drawing,
// undoing it opens the copy again. It refers to the tool, which has to outlive it.
class CageBuilderTool::LeaveDraftCommand final : public DocumentCommand {
public:
    explicit LeaveDraftCommand(CageBuilderTool& tool) : tool_(tool) {}

    void apply() override {
        // When nothing is drawn at a redo, the draft from before is kept.
        if (tool_.hasDrawn()) draft_ = tool_.drawn();  // also what was added since an undo
        tool_.waiting_.reset();
        tool_.cancelBuild();
    }
    void undo() override { tool_.takeUp(draft_); }
    bool isOnCanvasAlone() const override { return true; }

private:
    CageBuilderTool& tool_;
    Draft draft_;
};

void CageBuilderTool::leaveEdit() {
    CanvasTool::leaveEdit();
    // Without its layer hasDrawn() is false, so the drawing has to be put aside before the return
    // below.
    if (isBuilding_ && !layer() && !build_.nodes.empty()) waiting_ = drawn();  // its layer may come back
    if (!hasDrawn()) return;
    // Copied before the push: apply() ends the drawing and empties `waiting_`, which can be set
    // only after that.
    const Draft draft = drawn();
    context_.commands.push(std::make_unique<LeaveDraftCommand>(*this));
    // On the stage, undo would take back what the audience sees: there the draft comes back by itself.
    if (context_.workspace.workspace() == AppMode::stage) waiting_ = draft;
    else context_.document.part<MeshNotices>().warning.notify(canvasMessages().theCageWasNotCommitted());
}

CageBuilderTool::Draft CageBuilderTool::drawn() const {
    // `buildLayer_` must be set, as it is while something is drawn. The undone steps aren't part
    // of a draft, so redo within the drawing ends when it is left.
    return {.document = context_.document.layers.documentRevision(),
            .layer = *buildLayer_,
            .isEdit = cages().editingLayerId().has_value(),
            .build = build_,
            .steps = steps_,
            .isOutlining = isOutlining_,
            .outlined = outlined_};
}

/// On the stage it waits until cages are drawn again: a performance isn't left for it.
void CageBuilderTool::takeUp(const Draft& draft) {
    const AppMode workspace = context_.workspace.workspace();
    if (workspace == AppMode::stage) {
        waiting_ = draft;
        return;
    }
    // Workspace, tool and layer come first, in this order. Choosing the tool may run activated(),
    // which clears the drawing, and starting needs the draft's layer to be the selected one.
    if (workspace != AppMode::image && workspace != AppMode::rig) context_.workspace.enterWorkspace(AppMode::image);
    context_.workspace.chooseTool(AppTool::ffd);
    context_.document.selection.select(draft.layer);
    draft.isEdit ? startEditing() : startNew();
    // The start above has just emptied these fields, so the draft goes in after it.
    build_ = draft.build;
    steps_ = draft.steps;
    // Lets undo() and redo() pass the key on to the document once the drawing's own steps are used
    // up.
    isBroughtBack_ = true;
    isOutlining_ = draft.isOutlining;
    outlined_ = draft.outlined;
    notifyListeners();
}

// To be called before `build_` changes, since it saves the state to go back to. A new change also
// ends what could be redone.
void CageBuilderTool::remember() {
    steps_.push_back(build_);
    undone_.clear();
    isDrawnOn_ = true;
}

// ---- Nodes ----

std::optional<int> CageBuilderTool::nodeAt(QPointF inLayer) const {
    // Distances are measured in the document, so that the layer's own scale doesn't alter the
    // reach. A hit radius of 12 at a viewport scale of 2 reaches 6 units there.
    const double reach = hitRadius() / context_.viewport.scale();
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer());
    const QPointF point = placement.toDocument(inLayer);
    for (std::size_t i = 0; i < build_.nodes.size(); ++i) {
        const QPointF away = placement.toDocument(build_.nodes[i]) - point;
        // The first node within reach wins, not the nearest.
        if (std::hypot(away.x(), away.y()) < reach) return int(i);
    }
    return std::nullopt;
}

// `joins` is false for a press and true for a click. A press on a node only takes hold of it,
// which is no step yet. In the other cases a step is saved, and the node that was hit or added
// becomes the current one, joined to the one before only when `joins` is set.
void CageBuilderTool::pressNode(QPointF place, bool joins) {
    std::optional<int> hit = nodeAt(place);
    if (hit && !joins) {
        build_.current = hit;
        // The distance from pointer to node is kept, so that the node doesn't jump. A node at 50
        // pressed at 47 has a grip of 3, and a pointer at 60 puts it at 63.
        draggedNode_ = {*hit, build_.nodes[std::size_t(*hit)] - place};
        return;
    }
    remember();
    // Looked up again after the snap, which may have moved the place onto a node of the axis; else
    // a second one would lie on top of it.
    if (!hit) hit = nodeAt(place = snappedToAxis(place));
    // Read now, because addNode() makes the new node the current one.
    const std::optional<int> before = joins ? build_.current : std::nullopt;
    const auto join = [&](int node) {
        if (!before) return;
        build_.join(*before, node);
        // The mirrored edge is drawn along. With partners 0 and 1, and 2 and 3, joining 0 to 2
        // also joins 1 to 3.
        if (build_.partners.contains(*before) && build_.partners.contains(node))
            build_.join(build_.partners.at(*before), build_.partners.at(node));
    };
    if (hit) {
        join(*hit);
        build_.current = hit;
        return;
    }
    const int node = build_.addNode(place);
    // Before the join, which can draw the mirrored edge only when the partner is known.
    addPartner(node);
    join(node);
    // Set again, as adding the partner made that one current.
    build_.current = node;
}

/// A click reaches the mirror axis from as far as it reaches a node, and from a pixel beside it at any zoom.
QPointF CageBuilderTool::snappedToAxis(QPointF inLayer) const {
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer());
    const QPointF place = placement.toDocument(inLayer);
    const auto mirrored = mirrorPartner(context_.document, place);
    if (!mirrored) return inLayer;
    // The mirrored place lies as far behind the axis as this one before it, so half the way ends
    // on the axis: with the axis at 100, a place at 96 is mirrored to 104, and 4 leads to 100.
    const QPointF toAxis = (*mirrored - place) / 2;
    const double reach = std::max(hitRadius() / context_.viewport.scale(), 1.0);
    return std::hypot(toAxis.x(), toAxis.y()) < reach ? placement.toLayer(place + toAxis) : inLayer;
}

/// The node on the other side of the mirror axis. One on the axis is its own partner.
void CageBuilderTool::addPartner(int node) {
    constexpr double kLeastDistance = 2;  // the layer's pixels
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer());
    const QPointF place = build_.nodes[std::size_t(node)];
    const auto mirrored = mirrorPartner(context_.document, placement.toDocument(place));
    if (!mirrored) return;
    const QPointF there = placement.toLayer(*mirrored);
    // Mirroring doubles the distance to the axis: a node half a pixel beside it has its image one
    // pixel away, below 2, and counts as on it. Without this, two nodes would lie almost on each
    // other.
    const bool isOnAxis = std::hypot(there.x() - place.x(), there.y() - place.y()) < kLeastDistance;
    build_.pair(node, isOnAxis ? node : build_.addNode(there));
}

void CageBuilderTool::moveNode(QPointF place) {
    // The step is saved with the first movement only, so a press that just chooses a node leaves
    // none, and a whole drag is one step.
    if (!std::exchange(draggedNode_->hasMoved, true)) remember();
    const int node = draggedNode_->node;
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer());
    const QPointF point = placement.toDocument(place + draggedNode_->grip);
    build_.nodes[std::size_t(node)] = placement.toLayer(point);
    const auto partner = build_.partners.find(node);
    const auto mirrored = mirrorPartner(context_.document, point);
    if (!mirrored || partner == build_.partners.end()) return;
    const bool isOnAxis = partner->second == node;  // and stays there
    // For a node on the axis this replaces the place set above by the middle between it and its
    // image, so it slides along the axis: with the axis at 100, (108, 40) and (92, 40) give (100,
    // 40).
    build_.nodes[std::size_t(partner->second)] = placement.toLayer(isOnAxis ? (point + *mirrored) / 2 : *mirrored);
}

void CageBuilderTool::deleteNode() {
    if (!build_.current) return;
    remember();
    // Erasing leaves no current node, so pressing the key again deletes nothing until another is
    // chosen. A mirror partner stays.
    build_.erase(*build_.current);
    draggedNode_.reset();
    notifyListeners();
}

// Nothing means that there is no node to ask about, which differs from a node that isn't a
// breakpoint.
std::optional<bool> CageBuilderTool::isBreakpoint() const {
    if (isBuilding_) {
        if (!build_.current) return std::nullopt;
        return build_.breakpoints.contains(*build_.current);
    }
    const std::optional<int> node = cages().selectedNodeIndex();
    const Cage* const present = cage();
    // The stored index may be left from a cage with more points, so it is checked against the
    // present count.
    if (!present || !node || *node < 0 || *node >= present->pointCount()) return std::nullopt;
    return present->breakpoints().contains(*node);
}

void CageBuilderTool::toggleBreakpoint() {
    // Also guards the dereferences below: an answer means that a current node, or a cage with a
    // selected node, is there.
    if (!isBreakpoint()) return;
    if (isBuilding_) {
        remember();
        build_.toggleBreakpoint(*build_.current);
    } else {
        context_.commands.push(
            std::make_unique<ToggleBreakpointCommand>(context_.document, cage()->id(), *cages().selectedNodeIndex()));
        prepareSelectedLayer(context_);
    }
    notifyListeners();
}

// ---- Around the drawing ----

/// The outline stays around its layers, whatever is selected meanwhile.
std::vector<int> CageBuilderTool::outlinedLayers() const {
    std::vector<int> layers;
    for (const int id : isOutlining_ ? outlined_ : context_.document.selection.selectedIds()) {
        const LayerNode* const node = context_.document.layers.layerNodeById(id);
        if (node && node->kind() != LayerKind::group) layers.push_back(id);
    }
    return layers;
}

bool CageBuilderTool::canOutline() const {
    const std::vector<int> layers = outlinedLayers();
    // One selected layer with a mesh is enough, even when the others have none.
    return layer() && std::any_of(layers.begin(), layers.end(), [&](int id) { return context_.document.meshes.of(id) != nullptr; });
}

void CageBuilderTool::startOutline() {
    if (!canOutline()) return;
    const MeshSpacing standard = context_.part<RemeshService>().settingsOf(layer().value_or(-1)).standard;
    padding_ = standard.padding;
    spacing_ = standard.maxSpacing;
    // Lets takeOutline() adapt the standard spacing to the shape, once. setOutline() turns this
    // off, so that a spacing set there is kept.
    suggestsSpacing_ = true;
    cages().setSelectedNode(std::nullopt);
    setBuilding(true);
    // After setBuilding(), which resets `isOutlining_`. The ids are stored because
    // outlinedLayers() reads them instead of the selection from now on.
    outlined_ = context_.document.selection.selectedIds();
    isOutlining_ = true;
    spawn(outline(), "CageBuilderTool: outline");
}

void CageBuilderTool::setOutline(double padding, double spacing) {
    padding_ = padding;
    spacing_ = spacing;
    suggestsSpacing_ = false;
    spawn(outline(), "CageBuilderTool: outline");
}

Task<> CageBuilderTool::outline() {
    const std::vector<int> layers = outlinedLayers();
    if (!isBuilding_ || layers.empty()) co_return;
    // Taken before the wait. Each later outline, and each start or end of a drawing, raises the
    // counter, and the result of this one is then dropped.
    const int request = ++outlineRequests_;
    // A single layer is outlined at once from its own paths; several need a common mesh, which
    // takes a wait.
    if (layers.size() == 1) {
        preview_.reset();
        const std::vector<QPainterPath> paths = layerOutlines(context_.document, layers);
        if (!paths.empty()) takeOutline(polygonAround(samplePathPolygons(paths.front())), layers.front());
        co_return;
    }
    const WeakGuard alive = guard_.watch();
    auto verified = co_await context_.part<MeshLayerBuilder>().buildVerifiedMesh(layers);
    // `alive` is tested first: when the tool is gone, none of its members may be read.
    if (!alive || request != outlineRequests_ || !verified) co_return;
    const HuggingMesh& mesh = preview_.emplace(std::move(verified->mesh));
    takeOutline(polygonAround(meshBoundaryPolygons(mesh.boundary, mesh.vertices, mesh.topLeft)), layers.front());
}

void CageBuilderTool::takeOutline(const Polygon& polygon, int layer) {
    if (std::exchange(suggestsSpacing_, false)) spacing_ = widestSpacingAround(polygon, padding_, spacing_);
    // Padding and spacing apply in the document; only the finished corners are turned into the
    // layer's pixels.
    Polygon corners = resampleClosedPolygon(offsetPolygon(polygon, padding_), spacing_);
    // With fewer than two corners the drawing stays as it was.
    if (corners.size() > 1) {
        const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(layer);
        for (QPointF& corner : corners) corner = placement.toLayer(corner);
        build_.setRing(std::move(corners));
        // The ring replaces everything that was drawn, and undo doesn't lead back to what was
        // before it.
        steps_.clear();
        undone_.clear();
        draggedNode_.reset();  // it is gone
    }
    notifyListeners();
}

// ---- Committing ----

/// For the layer's present cage, when it has one.
CageShape CageBuilderTool::drawnShape() const {
    CageShape shape{.points = build_.nodes, .edges = build_.edges, .breakpoints = build_.breakpoints};
    // In an edit the ids have travelled with their nodes. A cage drawn afresh over a present one
    // gets them by distance instead, and without a present cage the list stays empty.
    if (cages().editingLayerId() == layer()) shape.handleIds = build_.handleIds;
    else if (const Cage* const present = cage()) shape.handleIds = handleIdsFrom(*present, shape.points);
    return shape;
}

bool CageBuilderTool::hasDrawn() const {
    if (!isBuilding_ || !layer()) return false;
    if (build_.nodes.empty()) return cages().editingLayerId() == layer();  // all were deleted
    // An edit that changed nothing equals the stored shape and so doesn't count as drawn.
    return !cage() || drawnShape() != CageShape::of(*cage());
}

bool CageBuilderTool::hasDraft() const { return hasDrawn() && build_.nodes.size() >= 2 && !build_.edges.empty(); }

Task<> CageBuilderTool::commitDraft() {
    const std::optional<int> layer = this->layer();
    if (!isBuilding_ || !layer) co_return;
    if (build_.nodes.size() < 2 || build_.edges.empty()) co_return log("Need >=2 nodes and >=1 edge to commit");
    if (!context_.document.selection.contains(*layer)) context_.document.selection.select(*layer);  // the cage stays in sight
    CageShape shape = drawnShape();
    // A present cage is reshaped instead of getting a second one beside it. An edit whose cage has
    // gone takes this way too, and commitShape() leaves it open.
    if (cages().editingLayerId() == layer || cage()) co_return commitShape(std::move(shape), true);
    std::vector<int> images;
    for (const int id : outlinedLayers())
        if (layerAs<ImageLayer>(context_.document.layers.layerNodeById(id))) images.push_back(id);
    // Two or more images are united into one that carries the cage. Its pixels aren't those of
    // this layer, so the points are handed over in the document's coordinates.
    if (images.size() >= 2) {
        const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer);
        for (QPointF& point : shape.points) point = placement.toDocument(point);
        co_return co_await commitUnified(std::move(images), std::move(shape));
    }
    context_.commands.push(std::make_unique<AddCageCommand>(
        context_.document, Cage(makeTimestampedId("cage_"), *layer, std::move(shape.points), std::move(shape.edges),
                                std::move(shape.breakpoints), {})));
    log("Committed cage");
    setBuilding(false);
    prepareSelectedLayer(context_);
}

/// Gives the layer's first cage another shape. What was drawn stays open when that isn't possible.
void CageBuilderTool::commitShape(CageShape shape, bool endsBuild) {
    context_.part<LookedAt>().endAll();  // what the cage is shaped to is fitted anew
    if (!layer() || !cage()) return log("The cage is gone; what was drawn stays open");
    // An unchanged shape pushes no command, but the drawing still ends below.
    if (shape != CageShape::of(*cage())) {
        auto command = std::make_unique<EditCageCommand>(context_.document, context_.part<CageRetrofitService>(), *layer(),
                                                         std::move(shape));
        // Returning here leaves `build_` and the editing mark untouched, so nothing that was drawn
        // is lost.
        if (!command->isUpToDate()) return log("The cage was changed meanwhile; what was drawn stays open");
        context_.commands.push(std::move(command));
        // Points are selected by index, and an index may mean another point in the new shape.
        deselectCagePoints(context_.document, *layer());
    }
    // Deleting and filling points work on the stored cage directly and have no drawing to end.
    if (!endsBuild) return;
    cages().clearEditing();
    setBuilding(false);
}

Task<> CageBuilderTool::commitUnified(std::vector<int> layers, CageShape shape) {
    const WeakGuard alive = guard_.watch();
    auto& builder = context_.part<MeshLayerBuilder>();
    // Raising the counter drops an outline that is under way. When these layers are being united
    // already, it stays, so that the call waiting from the first click still finds its number.
    if (!builder.isUniting(layers)) ++outlineRequests_;  // else the first click ends what is drawn
    const int request = outlineRequests_;
    const bool isMade = co_await builder.createUnifiedImage(std::move(layers), std::move(shape));
    // Another number means that the drawing was ended, begun anew or outlined again during the
    // wait, and it isn't closed then.
    if (alive && isMade && request == outlineRequests_) setBuilding(false);
}

// ---- The cage that the layer has ----

void CageBuilderTool::deleteCage() {
    if (const Cage* const present = cage())
        context_.commands.push(std::make_unique<RemoveCageCommand>(context_.document, *present));
}

std::vector<int> CageBuilderTool::selectedPoints() const {
    const Cage* const present = cage();
    std::vector<int> points;
    if (!present) return points;
    for (const CageNodeRef& ref : context_.document.selection.cagePoints())
        if (ref.layerId == present->layerId() && ref.pointIndex < present->pointCount()) points.push_back(ref.pointIndex);
    // The order matters to the callers: one searches by halves, one deletes from the back, and one
    // takes the first as the lower end.
    std::sort(points.begin(), points.end());
    return points;
}

void CageBuilderTool::deletePoints() {
    if (isBuilding_) return deleteNode();
    const std::vector<int> points = selectedPoints();
    if (points.empty()) return;
    // At least two points have to remain. Of four, two may go, as 2 + 2 is not above 4; with three
    // selected the whole cage is deleted.
    if (int(points.size()) + 2 > cage()->pointCount()) return deleteCage();  // nothing is left to deform with
    CageShape shape = CageShape::of(*cage());
    // From the highest index down, so that the indexes still to come stay valid. Points, ids,
    // edges and breakpoints have to shrink together in each round.
    for (auto point = points.rbegin(); point != points.rend(); ++point) {
        shape.points.erase(shape.points.begin() + *point);
        shape.handleIds.erase(shape.handleIds.begin() + *point);
        shape.edges = joinedWithoutNode(std::move(shape.edges), *point);
        shape.breakpoints = withoutNode(shape.breakpoints, *point);
    }
    commitShape(std::move(shape), false);
}

void CageBuilderTool::fillPoints() {
    const std::vector<int> ends = selectedPoints();
    if (ends.size() != 2) return;
    // A copy, because allocating handle ids changes the cage, and the stored one may change only
    // through the command.
    Cage present = *cage();
    CageShape shape = CageShape::of(present);
    const int second = ends[1], count = fillCount_;
    const QPointF from = shape.points[std::size_t(ends[0])], to = shape.points[std::size_t(second)];
    for (int i = 0; i < count; ++i) {
        // The new points go in just before the second end, evenly spaced. Three between x = 0 and
        // x = 80 land at 20, 40 and 60; between the ends 1 and 4 they get the indexes 4, 5 and 6,
        // and the old 4 becomes 7.
        shape.points.insert(shape.points.begin() + second + i, from + (to - from) * (i + 1) / (count + 1));
        shape.handleIds.insert(shape.handleIds.begin() + second + i, present.allocateHandleId());
    }
    // Looked up and removed before the renumbering, while the edges still hold the old indexes.
    const auto line = findEdge(shape.edges, ends[0], second);
    const bool isLine = line != shape.edges.end();
    if (isLine) shape.edges.erase(line);
    const auto moved = [&](int index) { return index >= second ? index + count : index; };
    for (CageEdge& edge : shape.edges)
        for (int& end : edge) end = moved(end);
    // Replaces the removed line by a chain through the new points, in the example 1-4, 4-5, 5-6
    // and 6-7. Ends that weren't joined stay so, and the new points have no edges.
    for (int i = 0; isLine && i <= count; ++i) shape.edges.push_back({i ? second + i - 1 : ends[0], second + i});
    shape.breakpoints.clear();
    for (const int point : present.breakpoints()) shape.breakpoints.insert(moved(point));
    commitShape(std::move(shape), false);
}

void CageBuilderTool::setFillCount(double count) {
    // Rounded first and then limited: 0.4 becomes 1, and 25 becomes 20.
    fillCount_ = int(std::clamp(std::round(count), 1.0, 20.0));
    notifyListeners();
}

void CageBuilderTool::toggle(Overlay overlay) {
    bool& shown = overlays_[std::size_t(overlay)];
    shown = !shown;
    notifyListeners();
}

// ---- The pointer ----

bool CageBuilderTool::claims(const CanvasPointer& pointer) {
    return layer() && !pressMissesCagePoints(context_, pointer.position, hitRadius());
}

bool CageBuilderTool::alsoSelects(const CanvasPointer& pointer) {
    if (!layer()) return true;
    // Shift is kept for adding points, with the marquee too, and a drawing must not lose a press
    // to the selection of layers.
    return !isBuilding_ && !pointer.keys.testFlag(Qt::ShiftModifier) &&
           pressMissesCagePoints(context_, pointer.position, hitRadius());
}

void CageBuilderTool::press(const CanvasPointer& pointer) {
    // A drag that is still open is taken back before this press begins another.
    edit().cancel();
    draggedNode_.reset();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!layer() || !point) return;
    if (isBuilding_) {
        pressNode(LayerGeometry(context_.document.layers).documentToLayer(*layer(), *point), false);
    } else {
        pressPoint(pointer, *point);
    }
    notifyListeners();
}

bool CageBuilderTool::takesClick(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!isBuilding_ || !layer() || !point) return false;
    pressNode(LayerGeometry(context_.document.layers).documentToLayer(*layer(), *point), true);
    notifyListeners();
    return true;
}

void CageBuilderTool::pressPoint(const CanvasPointer& pointer, QPointF point) {
    LayerSelection& selection = context_.document.selection;
    const bool adds = pointer.keys.testFlag(Qt::ShiftModifier);
    const auto hit = pickCagePoint(context_, *layer(), point, hitRadius());
    if (!hit) {
        // On empty ground, Shift opens a marquee that adds points, while a plain press lets go of
        // the cage points and leaves the physics nodes selected.
        if (adds && isActive()) {
            beginOutline(marquee_, Marquee{point, point});
        } else if (!adds) {
            cages().setSelectedNode(std::nullopt);
            selection.setPoints({}, selection.physicsNodes());
        }
        return;
    }
    const Cage& held = *cages().cageById(hit->cageId);
    // The grabbed point's own layer is used for the drag, so that pressed and moved places are in
    // the same pixels.
    const int owner = held.layerId();
    const CageNodeRef ref{owner, hit->index};
    OrderedSet<CageNodeRef> points = selection.cagePoints();
    // Shift adds the point or takes it out. A plain press on a point that is already selected
    // changes nothing, so that the whole group can be dragged.
    if (adds) {
        if (!points.erase(ref)) points.insert(ref);
    } else if (!points.contains(ref)) {
        points = {ref};
    }
    drag_.emplace(PointDrag{CageGesture(context_, held), owner, hit->index,
                            LayerGeometry(context_.document.layers).documentToLayer(owner, point)});
    // Set before the points: when Shift has just taken this point out, the listener on the
    // selection forgets it again.
    cages().setSelectedNode(hit->index);
    selection.setPoints(std::move(points), selection.physicsNodes());
    // Exactly one of the two is meant to end the drag, so both have to empty `drag_`.
    edit().begin(
        [this] {
            drag_->cage.commit();
            drag_.reset();
        },
        [this] {
            drag_->cage.cancel();
            drag_.reset();
        });
}

void CageBuilderTool::move(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!layer() || !point) return;
    if (draggedNode_) {
        moveNode(LayerGeometry(context_.document.layers).documentToLayer(*layer(), *point));
    } else if (marquee_) {
        marquee_->to = *point;
    } else if (drag_) {
        movePoints(*point);
    } else {
        return;
    }
    notifyListeners();
}

/// The grabbed point, or all that are selected with it.
void CageBuilderTool::movePoints(QPointF point) {
    // Measured from the press, not from the last event, and added to the deltas from before the
    // drag. Pressed at 10 and moved to 14 and then 12, a point ends 2 away, not 6.
    const QPointF offset =
        LayerGeometry(context_.document.layers).documentToLayer(drag_->layer, point) - drag_->pressedAt;
    std::vector<QPointF> deltas = drag_->cage.before();
    std::vector<int> moved;
    for (const CageNodeRef& ref : context_.document.selection.cagePoints())
        if (ref.layerId == drag_->layer && ref.pointIndex >= 0 && ref.pointIndex < int(deltas.size()))
            moved.push_back(ref.pointIndex);
    // With fewer than two selected, the grabbed point moves, even when Shift has just taken it out
    // of the selection.
    if (moved.size() < 2) moved = {drag_->point};
    for (const int index : moved) deltas[std::size_t(index)] += offset;
    drag_->cage.setDeltas(std::move(deltas));
}

void CageBuilderTool::release(const CanvasPointer&) {
    draggedNode_.reset();
    if (marquee_) selectInMarquee();
    edit().commit();
    notifyListeners();
}

void CageBuilderTool::selectInMarquee() {
    // Emptied first, so that listeners told of the new selection no longer find a marquee.
    const Marquee marquee = *std::exchange(marquee_, std::nullopt);
    if (!layer()) return;
    OrderedSet<CageNodeRef> points = context_.document.selection.cagePoints();
    // Covers all cages of the layer, while cage() gives only the first. The points found are added
    // to those already selected.
    for (const Cage* cage : cages().cagesOfLayer(*layer())) {
        const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(cage->layerId());
        const std::vector<QPointF> places = cagePointPositions(context_.liveRig, *cage);
        for (std::size_t i = 0; i < places.size(); ++i)
            if (marquee.contains(placement.toDocument(places[i]))) points.insert({cage->layerId(), int(i)});
    }
    context_.document.selection.setPoints(std::move(points), context_.document.selection.physicsNodes());
}

// ---- Keys ----

// While its layer is gone, both keys are meant for the document, which may bring it back.

bool CageBuilderTool::undo() {
    // True means that the key is used up. A drawing keeps it even without steps, so that undo
    // doesn't reach past it into the document. One that was brought back lets go when its steps
    // run out.
    if (!isBuilding_ || !layer() || (isBroughtBack_ && steps_.empty())) return false;
    go(steps_, undone_);
    return true;
}

bool CageBuilderTool::redo() {
    // A drawing that was brought back and not touched since leaves the key to the document, where
    // the step that put it aside can be redone. After a change the key stays here.
    if (!isBuilding_ || !layer() || (isBroughtBack_ && !isDrawnOn_ && undone_.empty())) return false;
    go(undone_, steps_);
    return true;
}

// Serves both ways: undo and redo call it with the two stacks swapped, and the present state goes
// onto the other one.
void CageBuilderTool::go(std::vector<CageBuild>& from, std::vector<CageBuild>& to) {
    if (from.empty()) return;
    to.push_back(std::exchange(build_, std::move(from.back())));
    from.pop_back();
    // The node being dragged may not exist in the state that was restored.
    draggedNode_.reset();
    notifyListeners();
}

/// Deletes a cage only while the tool is at hand: else the key is meant for the layer.
bool CageBuilderTool::deleteSelection() {
    if (!isActive()) return false;
    // While building, the key is used up even when no node is current, so that it never falls
    // through to the layer.
    if (isBuilding_) {
        deleteNode();
        return true;
    }
    if (!cage()) return false;
    deleteCage();
    return true;
}

}  // namespace quillo
