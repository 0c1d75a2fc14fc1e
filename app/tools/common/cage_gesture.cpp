#include "app/tools/common/cage_gesture.h"

#include <memory>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

CageGesture::CageGesture(EditorContext& context, const Cage& cage)
    : context_(context), cageId_(cage.id()), before_(cage.controlDeltas()) {
    context.document.part<CanvasGesture>().grabbedLayer = cage.layerId();
}

const Cage* CageGesture::cage() const { return context_.document.part<MeshStore>().cageById(cageId_); }

void CageGesture::setDeltas(std::vector<QPointF> deltas) {
    if (context_.document.part<MeshStore>().setCageDeltas(cageId_, std::move(deltas))) context_.liveRig.pushEditNow();
}

std::unique_ptr<DocumentCommand> CageGesture::step() const {
    const Cage* const now = cage();
    if (!now || now->controlDeltas() == before_) return nullptr;
    return std::make_unique<SetCageDeltasCommand>(context_.document, cageId_, before_, now->controlDeltas());
}

void CageGesture::commit() {
    if (auto command = step()) context_.commands.push(std::move(command));
}

void CageGesture::cancel() {
    if (const Cage* const now = cage(); now && now->controlDeltas() != before_) setDeltas(before_);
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
        if ((corner.y() > point.y()) != (before.y() > point.y())) {
            const double share = (point.y() - corner.y()) / (before.y() - corner.y());
            if (point.x() < corner.x() + (before.x() - corner.x()) * share) isInside = !isInside;
        }
        before = corner;
    }
    return isInside;
}

double signedArea(std::span<const QPointF> polygon) {
    double twice = 0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QPointF a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        twice += a.x() * b.y() - b.x() * a.y();
    }
    return twice / 2;
}

}  // namespace quillo
