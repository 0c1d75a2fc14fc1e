/*
 * Carries the shapes of bound layers between a document and its JSON form. On the way out, the
 * whole shape of each bound layer is gathered, and layers whose offsets are all zero are left out.
 * On the way in, the lists are held here until they are given to the cages, so cages and bindings
 * must be in the document by then.
 */
#include "app/rig/model/poses/authored_offsets.h"

#include <algorithm>
#include <utility>

#include "app/base/json_points.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

AuthoredOffsets AuthoredOffsets::of(DocumentState& document) {
    AuthoredOffsets offsets;
    for (const auto& [layer, poses] : document.part<PoseBindings>().posesByChild()) {
        const std::optional<KeptShape> shape = keptShapeOf(document, layer);
        if (!shape) continue;
        std::vector<QPointF> whole = wholeShapeOf(*shape);
        if (std::ranges::any_of(whole, [](QPointF offset) { return !offset.isNull(); }))
            offsets.offsets_.set(layer, std::move(whole));
    }
    return offsets;
}

void AuthoredOffsets::replaceFromJson(const Json& object) {
    if (!object.is_object()) throwJsonType("an object", object);
    LayerDeltas offsets;
    for (const auto& [key, points] : object.items())
        if (const auto layerId = idFromKey(key)) offsets.set(*layerId, readJson<std::vector<QPointF>>(points));
    offsets_ = std::move(offsets);
}

void AuthoredOffsets::giveToCages(DocumentState& document) {
    // The offsets are taken out, so they are given once; a second call would find none and set the
    // bound cages to zero.
    const LayerDeltas offsets = std::exchange(offsets_, {});
    auto& cages = document.part<MeshStore>();
    for (const auto& [layer, poses] : document.part<PoseBindings>().posesByChild()) {
        const Cage* const cage = cages.firstCageOfLayer(layer);
        if (!cage) continue;
        const std::vector<QPointF>* const own = offsets.get(layer);
        const std::size_t points = std::size_t(cage->pointCount());
        // A missing list or one of the wrong length becomes zeros: four offsets for a cage of five
        // points give five zeros, not a partial shape.
        cages.setCageDeltas(cage->id(), own && own->size() == points ? *own : std::vector<QPointF>(points));
    }
}

}  // namespace quillo
