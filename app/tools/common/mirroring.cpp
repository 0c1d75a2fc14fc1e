/*
 * Reflects document points at the mirror axis, which runs through the centre that was placed or
 * else through the middle of the document.
 */
#include "app/tools/common/mirroring.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/mirror_switch.h"

namespace quillo {

QPointF mirrorCentre(DocumentState& document) {
    if (const auto& placed = document.part<MirrorSwitch>().centre.value()) return *placed;
    const LayerDocument* const tree = document.layers.document();
    // Without a document the centre is the origin, so that callers needn't handle a missing one.
    return tree ? QPointF(tree->width, tree->height) / 2 : QPointF();
}

std::optional<QPointF> mirrorPartner(DocumentState& document, QPointF point) {
    const auto& mirror = document.part<MirrorSwitch>();
    if (!mirror.on.value()) return std::nullopt;
    return mirrored(point, mirror.axis.value(), mirrorCentre(document));
}

}  // namespace quillo
