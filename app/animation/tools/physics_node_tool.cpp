/*
 * Lets the user place, pick, drag and bind the nodes of a soft body on the canvas, and paints
 * them. The tool holds only the drag or marquee in progress; selection and model belong to the
 * editor, whose changes repaint the viewport. A press selects and may prepare a drag, the first
 * move opens an edit, and the release commits it. Picking and painting happen in document
 * coordinates, while nodes are stored in those of their layer, so points pass through the layer's
 * placement on the way.
 */
#include "app/animation/tools/physics_node_tool.h"

#include <algorithm>
#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/viewport.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/model/mesh_store.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/tools/gizmos/gizmo_painter.h"

namespace quillo {

namespace {

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

QColor withAlpha(QColor color, double alpha) {
    // Scales the colour's own alpha, so a colour that is half transparent stays fainter than an
    // opaque one.
    color.setAlphaF(float(color.alphaF() * alpha));
    return color;
}

}  // namespace

PhysicsNodeTool::PhysicsNodeTool(EditorContext& session)
    : session_(session),
      editor_(session.part<PhysicsEditor>()),
      repaint_(editor_.listen([this] { session_.viewport.notifyListeners(); })) {}

void PhysicsNodeTool::deactivated() {
    drag_.reset();
    marquee_.reset();
    // Bind mode is a toggle, so it is switched only when it is on; otherwise leaving the tool
    // would turn it on.
    if (editor_.isBinding()) editor_.toggleBindMode();
}

// ---- What lies under the pointer ----

double PhysicsNodeTool::hitRadius() const { return appThemeTokens().physics.hitRadius / session_.viewport.scale(); }

std::optional<int> PhysicsNodeTool::pickNode(QPointF document) const {
    const PhysicsModel* const body = editor_.model();
    if (!body) return std::nullopt;
    const LayerPlacement placement = LayerGeometry(session_.document.layers).placementOf(body->layerId);
    // The radius is divided by the zoom, so it stays the same size on screen: 8 at a scale of 2
    // reaches 4 document units. It shrinks to each hit, which leaves the nearest node.
    double nearest = hitRadius();
    std::optional<int> picked;
    for (int i = 0; i < int(body->nodes.size()); ++i) {
        const PhysicsNode& node = body->nodes[std::size_t(i)];
        if (node.ownedBy) continue;  // picked through its cage point
        const double away = distance(placement.toDocument(editor_.nodePosition(*body, i)), document);
        if (away >= nearest) continue;
        nearest = away;
        // The id, not the index, goes out, and a selection or drag is kept by it.
        picked = node.id;
    }
    return picked;
}

std::optional<CageHandleRef> PhysicsNodeTool::pickHandle(QPointF document) const {
    const auto layer = editor_.layer();
    if (!layer) return std::nullopt;
    const LayerPlacement placement = LayerGeometry(session_.document.layers).placementOf(*layer);
    double nearest = hitRadius();
    std::optional<CageHandleRef> picked;
    for (const Cage* cage : session_.document.part<MeshStore>().cagesOfLayer(*layer)) {
        const std::vector<QPointF> positions = cagePointPositions(session_.liveRig, *cage);
        for (std::size_t i = 0; i < positions.size(); ++i) {
            const double away = distance(placement.toDocument(positions[i]), document);
            if (away >= nearest) continue;
            nearest = away;
            // Positions and handle ids of a cage run in parallel, so one index serves both.
            picked = CageHandleRef{cage->id(), cage->handleIds()[i]};
        }
    }
    return picked;
}

std::optional<PhysicsFocus> PhysicsNodeTool::pick(QPointF document) const {
    // Nodes come first: where a node and a cage point are both in reach, the node is taken even if
    // the point is nearer.
    if (const auto node = pickNode(document)) return *node;
    if (const auto handle = pickHandle(document)) return *handle;
    return std::nullopt;
}

bool PhysicsNodeTool::claims(const CanvasPointer& pointer) {
    const auto document = documentPointUnder(session_.viewport, pointer.position);
    // Only a node is claimed, not a cage point, and not with Shift held.
    return document && !pointer.keys.testFlag(Qt::ShiftModifier) && pickNode(*document);
}

bool PhysicsNodeTool::alsoSelects(const CanvasPointer& pointer) {
    const auto document = documentPointUnder(session_.viewport, pointer.position);
    if (!document) return false;
    // Without a layer to work on, any press on the canvas may select one. With a layer, only a
    // plain press on empty ground does, outside of bind mode.
    if (!editor_.layer()) return true;
    return !editor_.isBinding() && !pointer.keys.testFlag(Qt::ShiftModifier) && !pick(*document);
}

// ---- The pointer ----

void PhysicsNodeTool::press(const CanvasPointer& pointer) {
    drag_.reset();
    const auto document = documentPointUnder(session_.viewport, pointer.position);
    if (!document || !editor_.layer()) return;
    // In bind mode a press only ties or unties a cage point; selection and drag are left alone.
    if (editor_.isBinding()) {
        if (const auto handle = pickHandle(*document)) editor_.toggleBinding(*handle);
        return;
    }
    const auto hit = pick(*document);
    if (pointer.keys.testFlag(Qt::ShiftModifier)) {
        if (hit) editor_.select(*hit, true);
        else if (isActive()) beginOutline(marquee_, Marquee{*document, *document});
    } else if (!hit) {
        editor_.clearSelection();
    } else if (editor_.isSelected(*hit)) {
        // A node that is already selected only gets the focus, so the others stay selected and the
        // whole group can be dragged.
        editor_.focusOn(*hit);
    } else {
        editor_.select(*hit);
    }
    // Only nodes can be dragged; a hit on a cage point ends with the selection.
    if (hit && std::holds_alternative<int>(*hit)) startDrag(*document);
}

void PhysicsNodeTool::startDrag(QPointF document) {
    const PhysicsModel& body = *editor_.model();
    Drag drag{.from = LayerGeometry(session_.document.layers).documentToLayer(body.layerId, document), .starts = {}};
    // Read after the press has changed the selection. Nodes owned by a cage point are skipped, so
    // a selection of nothing else starts no drag.
    for (const int index : editor_.selectedNodeIndices()) {
        const PhysicsNode& node = body.nodes[std::size_t(index)];
        if (!node.ownedBy) drag.starts.emplace_back(node.id, node.point);
    }
    if (drag.starts.empty()) return;
    session_.document.part<CanvasGesture>().grabbedLayer = body.layerId;
    drag_ = std::move(drag);
}

void PhysicsNodeTool::move(const CanvasPointer& pointer) {
    const auto document = documentPointUnder(session_.viewport, pointer.position);
    if (!document) return;
    if (marquee_) {
        marquee_->to = *document;
        session_.viewport.notifyListeners();  // paints the rectangle
        return;
    }
    if (!drag_ || !editor_.model()) return;
    // Opened by the first move, not by the press, so a click in place begins no edit.
    if (!edit().isOpen())
        edit().begin([this] { editor_.commitEdit(); },
                     [this] {
                         // Without this, the next move would open a new edit and carry on the
                         // cancelled drag.
                         drag_.reset();
                         editor_.revertEdit();
                     });
    const QPointF way =
        LayerGeometry(session_.document.layers).documentToLayer(editor_.model()->layerId, *document) - drag_->from;
    // Moved from the starting points each time, not from the last place. A node at (10, 20),
    // grabbed at (12, 20) with the pointer now at (17, 24), moves by (5, 4) to (15, 24).
    std::vector<std::pair<int, QPointF>> places = drag_->starts;
    for (auto& [id, point] : places) point += way;
    editor_.moveNodes(places);
}

void PhysicsNodeTool::release(const CanvasPointer&) {
    // Taken out before it is used, so the repaint below no longer shows the rectangle.
    if (const auto marquee = std::exchange(marquee_, std::nullopt)) {
        editor_.selectWithin(marquee->area());
        session_.viewport.notifyListeners();
    }
    drag_.reset();
    edit().commit();
}

bool PhysicsNodeTool::takesClick(const CanvasPointer& pointer) {
    const auto document = documentPointUnder(session_.viewport, pointer.position);
    // In bind mode the press has done its work already, so the click must not add a node as well.
    if (!document || !editor_.layer() || editor_.isBinding()) return false;
    editor_.addNode(*document);
    return true;
}

bool PhysicsNodeTool::deleteSelection() { return editor_.removeSelectedNodes(); }

// ---- Painting ----

void PhysicsNodeTool::paint(QPainter& painter) {
    GizmoPainter gizmos(painter);
    if (isActive() && marquee_) gizmos.marqueeRect(marquee_->area());
    const auto layer = editor_.layer();
    if (!layer) return;
    const PhysicsModel* const body = editor_.model();
    // One document point for each node, in the order of the model; the paint methods below index
    // it with node indices.
    std::vector<QPointF> places;
    if (body) {
        const LayerPlacement placement = LayerGeometry(session_.document.layers).placementOf(*layer);
        for (int i = 0; i < int(body->nodes.size()); ++i)
            places.push_back(placement.toDocument(editor_.nodePosition(*body, i)));
    }
    if (isActive()) {
        paintCagePoints(gizmos, *layer);
        if (!body) return;
        paintLinks(gizmos, *body, places);
        paintBindings(gizmos, *body, places);
        paintNodes(gizmos, *body, places, Which::all);
    } else if (body) {
        {
            // Faint only within this block. The selected nodes are painted again after it at full
            // strength, on top of their faint copies.
            const auto faint = gizmos.faint();
            paintLinks(gizmos, *body, places);
            paintNodes(gizmos, *body, places, Which::all);
        }
        paintNodes(gizmos, *body, places, Which::selected);
    }
}

void PhysicsNodeTool::paintLinks(GizmoPainter& gizmos, const PhysicsModel& body, const std::vector<QPointF>& places) const {
    const ThemePhysicsTool& style = appThemeTokens().physics;
    std::vector<QLineF> lines;
    // Each link is drawn from its lower end only, as both ends list it. Links between two nodes
    // that are both owned by cage points are left out.
    for (int i = 0; i < int(body.nodes.size()); ++i)
        for (const int link : body.nodes[std::size_t(i)].links)
            if (i < link && !(body.nodes[std::size_t(i)].ownedBy && body.nodes[std::size_t(link)].ownedBy))
                lines.emplace_back(places[std::size_t(i)], places[std::size_t(link)]);
    gizmos.lines(lines, {.color = withAlpha(style.edgeColor, 0.85), .width = style.edgeWidth});
}

void PhysicsNodeTool::paintCagePoints(GizmoPainter& gizmos, int layer) const {
    const ThemePhysicsTool& style = appThemeTokens().physics;
    const LayerPlacement placement = LayerGeometry(session_.document.layers).placementOf(layer);
    std::vector<QPointF> points;
    for (const Cage* cage : session_.document.part<MeshStore>().cagesOfLayer(layer))
        for (const QPointF point : cagePointPositions(session_.liveRig, *cage)) points.push_back(placement.toDocument(point));
    gizmos.makeRoom(points);
    // Must live until the handles are drawn; the alpha depends on whether cage points can be bound
    // right now.
    const auto faint = gizmos.faint(editor_.isBinding() ? style.handleBindingAlpha : style.handleAlpha);
    gizmos.roundHandles(points, {.color = style.handleColor, .radius = style.handleRadius});
}

void PhysicsNodeTool::paintBindings(GizmoPainter& gizmos, const PhysicsModel& body,
                                    const std::vector<QPointF>& places) const {
    const auto index = editor_.focusedNodeIndex();
    if (!editor_.isBinding() || !index) return;
    const ThemePhysicsTool& style = appThemeTokens().physics;
    const LayerPlacement placement = LayerGeometry(session_.document.layers).placementOf(body.layerId);
    const PhysicsNode& node = body.nodes[std::size_t(*index)];
    // A copy, so the owner can be added to the list without changing the node.
    std::vector<CageHandleRef> bound = node.handles;
    if (node.ownedBy) bound.push_back(*node.ownedBy);
    std::vector<QLineF> lines;
    for (const CageHandleRef& handle : bound)
        if (const auto position = editor_.handlePosition(handle, body.layerId))
            lines.emplace_back(places[std::size_t(*index)], placement.toDocument(*position));
    gizmos.lines(lines, {.color = withAlpha(style.handleColor, 0.8), .width = 0.6 * style.edgeWidth});
}

void PhysicsNodeTool::paintNodes(GizmoPainter& gizmos, const PhysicsModel& body, const std::vector<QPointF>& places,
                                 Which which) const {
    const ThemePhysicsTool& style = appThemeTokens().physics;
    const std::vector<int> selected = editor_.selectedNodeIndices();
    for (int i = 0; i < int(body.nodes.size()); ++i) {
        // The binary search relies on the editor giving the selected indices in ascending order.
        const bool isSelected = std::ranges::binary_search(selected, i);
        if (which == Which::selected && !isSelected) continue;
        // In the faint pass of an inactive tool, selected nodes look like the others; the second
        // pass marks them.
        const bool shown = isSelected && (isActive() || which == Which::selected);
        if (body.nodes[std::size_t(i)].fixed)
            gizmos.squareHandle(places[std::size_t(i)], {.selected = shown, .color = style.fixedColor});
        else gizmos.roundHandle(places[std::size_t(i)], {.selected = shown, .color = style.nodeColor});
    }
}

}  // namespace quillo
