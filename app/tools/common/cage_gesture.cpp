/*
 * Applies a drag of cage points to the document while it lasts, and holds the small geometry
 * helpers that go with it. The constructor notes the points and, for the first cage of a layer,
 * the layer's kept shape; each `setDeltas()` compares with the points before it, and `commit()` or
 * `cancel()` compares with those of the start. A first cage is changed through the kept shape, any
 * other directly, and the undo step differs accordingly.
 */
#include "app/tools/common/cage_gesture.h"

#include <memory>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/commands/kept_shapes_command.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"

namespace quillo {

namespace {

/// The rig may not have shown yet what was undone just before.
const std::vector<QPointF>& presentDeltas(EditorContext& context, const Cage& cage) {
    context.liveRig.bringCages();
    return cage.controlDeltas();
}

}  // namespace

CageGesture::CageGesture(EditorContext& context, const Cage& cage)
    : context_(context), cageId_(cage.id()), before_(presentDeltas(context, cage)), now_(before_) {
    const int layer = cage.layerId();
    context.document.part<CanvasGesture>().grabbedLayer = layer;
    if (context.document.part<MeshStore>().firstCageOfLayer(layer)->id() == cageId_)
        kept_ = keptShapeOf(context.document, layer);
}

// Looked up by id each time, because the cage may go while the gesture lasts.
const Cage* CageGesture::cage() const { return context_.document.part<MeshStore>().cageById(cageId_); }

void CageGesture::setDeltas(std::vector<QPointF> deltas) {
    const Cage* const cage = this->cage();
    auto& cages = context_.document.part<MeshStore>();
    if (!cage || deltas.size() != now_.size() || int(deltas.size()) != cage->pointCount()) {
        if (cage) cages.logDeltaMismatch(*cage, deltas.size());
        return;
    }
    // `now_` takes a copy of the new points and gives up the old ones, so `change` is just the
    // step since the last call.
    const std::vector<QPointF> change = sumOf(deltas, std::exchange(now_, deltas), -1);
    if (!kept_) {
        cages.setCageDeltas(cageId_, std::move(deltas));
    } else {
        // Back at the start the kept shape is put back as it was, instead of adding up steps.
        // `cancel()` comes this way too.
        if (now_ == before_) setKeptShape(context_.document, cage->layerId(), *kept_);
        else shapeByHand(context_.document, cage->layerId(), change);
        cages.followRig(cageId_, std::move(deltas));
        cages.notifyListeners();
    }
    context_.liveRig.pushEditNow();
}

void CageGesture::commit() {
    const Cage* const cage = this->cage();
    // A drag that ends where it began leaves no undo step.
    if (!cage || now_ == before_) return;
    DocumentState& document = context_.document;
    if (!kept_) {
        context_.commands.push(std::make_unique<SetCageDeltasCommand>(document, cageId_, before_, now_));
    } else if (auto step = shapesSince(document, {{cage->layerId(), *kept_}})) {
        context_.commands.push(std::move(step));
    }
}

void CageGesture::cancel() {
    if (now_ != before_) setDeltas(before_);
}

namespace {

Task<> buildBasis(FfdBasisCache& bases, int layer) { co_await bases.ensureBasis(layer); }

}  // namespace

void prepareSelectedLayer(EditorContext& context) {
    if (const std::optional<int> layer = context.document.selection.firstId())
        spawn(buildBasis(context.part<FfdBasisCache>(), *layer), "Tools: basis");
}

bool isInLasso(std::span<const QPointF> lasso, QPointF point) {
    if (lasso.size() < 3) return false;
    bool isInside = false;
    QPointF before = lasso.back();
    for (const QPointF& corner : lasso) {
        // An edge counts when just one of its ends lies below the point. A corner at the same
        // height is thus not counted twice, and a level edge is skipped, so the division below
        // never has a zero divisor.
        if ((corner.y() > point.y()) != (before.y() > point.y())) {
            const double share = (point.y() - corner.y()) / (before.y() - corner.y());
            // Each edge to the right of the point flips the answer. An edge from (10, 10) to (5,
            // 2) crosses height 5 at x 6.875, so it counts for a point at x 1 but not for one at x
            // 8.
            if (point.x() < corner.x() + (before.x() - corner.x()) * share) isInside = !isInside;
        }
        before = corner;
    }
    return isInside;
}

// The shoelace sum: (0, 0), (10, 0), (10, 10), (0, 10) gives 200 / 2 = 100, and the same corners
// in reverse give -100. No points give 0.
double signedArea(std::span<const QPointF> polygon) {
    double twice = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QPointF a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        twice += a.x() * b.y() - b.x() * a.y();
    }
    return twice / 2;
}

}  // namespace quillo
