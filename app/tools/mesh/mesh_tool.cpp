/*
 * Lets a press grab one mesh vertex and carries it along until the edit is committed or cancelled.
 * A press builds a Drag and opens an edit whose callbacks are commit() and cancel(); moves then
 * work from the state at the press, never from the previous move. In rest mode the vertex itself
 * is written to the document, while in delta mode the offset is spread over the points of the
 * layer's cage. Whether the drag holds a cage, not the current mode, decides how it is moved,
 * committed and taken back.
 */
#include "app/tools/mesh/mesh_tool.h"

#include <cmath>

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/move_mesh_vertex_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/geometry/pick_points.h"
#include "app/rig/model/mesh_store.h"
#include "app/tools/gizmos/gizmo_painter.h"

namespace quillo {

namespace {

// In the layer's pixels: a rest drag that ends closer than this to its start adds no undo step.
constexpr double kLeastMove = 1e-9;

// Coordinates lie in pairs, x before y: vertex 3 is at places 6 and 7. The caller checks the
// range.
QPointF vertexAt(const std::vector<float>& vertices, int vertex) {
    return {vertices[2 * std::size_t(vertex)], vertices[2 * std::size_t(vertex) + 1]};
}

}  // namespace

// An open drag is taken back before the mode changes, so that one begun in rest mode cannot go on
// in delta mode. Choosing the present mode again returns early and leaves an open drag alone.
void MeshTool::setMode(MeshToolMode mode) {
    if (mode == mode_) return;
    edit().cancel();
    mode_ = mode;
    if (mode_ == MeshToolMode::delta) prepareSelectedLayer(context_);
    notifyListeners();
}

// The mode is kept while another tool is in use, and setMode() does nothing for an unchanged mode,
// so coming back in delta mode has to prepare the layer here.
void MeshTool::activated() {
    if (mode_ == MeshToolMode::delta) prepareSelectedLayer(context_);
}

bool MeshTool::alsoSelects(const CanvasPointer& pointer) {
    return mode_ == MeshToolMode::remesh || pressMissesMeshVertices(context_, pointer.position);
}

void MeshTool::press(const CanvasPointer& pointer) {
    edit().cancel();
    const std::optional<int> layer = context_.document.selection.firstId();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (mode_ == MeshToolMode::remesh || !layer || !point) return;
    const std::optional<int> vertex = pickMeshVertex(context_, *layer, *point);
    const auto mesh = context_.document.meshes.of(*layer);
    // Both coordinates must exist before the rest position is read: vertex 10 needs places 20 and
    // 21, so at least 22 numbers. The missing vertex is tested first, which keeps it from being
    // dereferenced.
    if (!vertex || 2 * std::size_t(*vertex) + 1 >= mesh->restVertices().size()) return;

    Drag drag{.layer = *layer,
              .vertex = *vertex,
              .pressedAt = *point,
              .rest = vertexAt(mesh->restVertices(), *vertex)};
    // A refused cage ends the press before `drag_` is set or an edit begun, so later moves find
    // nothing to drag.
    if (mode_ == MeshToolMode::delta && !holdCage(drag)) return;
    drag_.emplace(std::move(drag));
    edit().begin([this] { commit(); }, [this] { cancel(); });
    notifyListeners();
}

// Fills the drag's shares and cage, or logs why it can't and returns false. The vertex moves by
// the sum of weight times delta over the cage points. Among all deltas that give a wanted offset,
// the smallest in the sense of least squares are the weights divided by the sum of their squares,
// times that offset. With weights 0.2 and 0.4 the sum is 0.2 and the shares are 1 and 2; the
// vertex then moves by 0.2 * 1 + 0.4 * 2 = 1 times the offset.
bool MeshTool::holdCage(Drag& drag) {
    const auto refuse = [](const QString& why) {
        logLine("[MeshTool]", why);
        return false;
    };
    const auto cages = context_.document.part<MeshStore>().cagesOfLayer(drag.layer);
    if (cages.size() != 1)
        return refuse(QStringLiteral("delta edit needs exactly one cage (layer %1 has %2)").arg(drag.layer).arg(cages.size()));
    const auto basis = context_.part<FfdBasisCache>().basisFor(drag.layer, *cages.front());
    if (!basis) return refuse(QStringLiteral("no basis available for layer %1").arg(drag.layer));

    double norm = 0;
    for (int point = 0; point < basis->controlCount; ++point) {
        // A vertex beyond the basis counts as weightless instead of being read out of range, and
        // the test of the sum below then refuses it.
        const double weight = drag.vertex < basis->vertexCount ? basis->weightsOf(point)[std::size_t(drag.vertex)] : 0;
        drag.shares.push_back(weight);
        norm += weight * weight;
    }
    // Also keeps the division below from blowing up: tiny weights would ask for huge cage
    // movements.
    if (norm < 1e-9)
        return refuse(
            QStringLiteral("vertex %1 is outside the cage band — the cage cannot move it; use Rest mode instead").arg(drag.vertex));
    for (double& share : drag.shares) share /= norm;
    drag.cage.emplace(context_, *cages.front());
    return true;
}

void MeshTool::move(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!drag_ || !point) return;
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(drag_->layer);
    // Measured from the press, not from the vertex, so grabbing a handle off its centre doesn't
    // make the vertex jump. Both points go through the same placement, which turns the difference
    // into the layer's pixels.
    const QPointF offset = placement.toLayer(*point) - placement.toLayer(drag_->pressedAt);
    if (drag_->cage) {
        // The offset covers the whole drag, so it is added to the deltas from before it. Adding it
        // to the latest ones would count earlier moves again.
        std::vector<QPointF> deltas = drag_->cage->before();
        for (std::size_t i = 0; i < std::min(deltas.size(), drag_->shares.size()); ++i) deltas[i] += drag_->shares[i] * offset;
        drag_->cage->setDeltas(std::move(deltas));
    } else {
        moveRest(offset);
    }
    notifyListeners();
}

// Writes the starting position plus the whole offset, so calling it with a zero offset puts the
// vertex back, as cancel() does. The offset is kept for commit() to build its command from.
void MeshTool::moveRest(QPointF offset) {
    drag_->offset = offset;
    moveRestVertex(context_.document, drag_->layer, drag_->vertex, drag_->rest + offset);
    context_.liveRig.pushEditNow();
}

void MeshTool::commit() {
    // The drag is taken out first, so code that runs while the command is pushed finds no open
    // drag, and a second commit does nothing.
    std::optional<Drag> drag = std::exchange(drag_, std::nullopt);
    if (!drag) return;
    if (drag->cage) {
        drag->cage->commit();
    } else if (std::hypot(drag->offset.x(), drag->offset.y()) >= kLeastMove) {
        context_.commands.push(std::make_unique<MoveMeshVertexCommand>(context_.document, drag->layer, drag->vertex, drag->rest,
                                                                       drag->rest + drag->offset));
    }
    notifyListeners();
}

// The vertex or cage is put back while `drag_` still exists, because moveRest() reads the layer,
// vertex and start from it.
void MeshTool::cancel() {
    if (!drag_) return;
    if (drag_->cage) drag_->cage->cancel();
    else moveRest({});
    drag_.reset();
    notifyListeners();
}

void MeshTool::paint(QPainter& painter) {
    const std::optional<int> layer = context_.document.selection.firstId();
    const auto mesh = layer ? context_.document.meshes.of(*layer) : nullptr;
    if (mode_ == MeshToolMode::remesh || !mesh) return;
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(*layer);
    const QPointF origin = placement.toDocument({0, 0});
    // The placement is reduced to an origin and two axis steps, so each vertex costs a few
    // multiplications instead of a call. This holds as long as the placement is affine. With
    // origin (10, 10) and a scale of 2, vertex (3, 4) lands at (16, 18).
    const QPointF right = placement.toDocument({1, 0}) - origin, down = placement.toDocument({0, 1}) - origin;
    const std::vector<float>& vertices = mesh->vertices();
    handles_.resize(vertices.size() / 2);
    for (std::size_t i = 0; i < handles_.size(); ++i)
        handles_[i] = origin + double(vertices[2 * i]) * right + double(vertices[2 * i + 1]) * down;

    GizmoPainter gizmos(painter);
    gizmos.makeRoom(handles_);
    const double radius = gizmos.tokens().tangentRadius;
    gizmos.roundHandles(handles_, {.color = mode_ == MeshToolMode::rest ? gizmos.tokens().handleColor : gizmos.tokens().lineColor,
                                   .radius = radius});
    // Painted last to lie on top of its neighbours. The check covers a mesh that has fewer
    // vertices now than when the drag began.
    if (drag_ && std::size_t(drag_->vertex) < handles_.size())
        gizmos.roundHandle(handles_[std::size_t(drag_->vertex)], {.selected = true, .radius = radius});
}

}  // namespace quillo
