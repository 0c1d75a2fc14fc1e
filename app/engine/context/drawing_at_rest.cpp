/*
 * Gives out the wrapped view's meshes with their rest vertices in place of the moved ones, and
 * keeps one such record per layer.
 */
#include "app/engine/context/drawing_at_rest.h"

#include "app/document/model/live_mesh.h"

namespace quillo {

std::shared_ptr<const LiveMeshRecord> DrawingAtRest::mesh(int layer) const {
    const auto moved = ForwardingLayerView::mesh(layer);
    if (!moved) return nullptr;
    // A reference into the map, so assigning to it below replaces the kept record, while holders
    // of the old one keep theirs unchanged.
    std::shared_ptr<const LiveMeshRecord>& known = meshes_[layer];
    if (!known || known->vertices() != moved->restVertices() || known->uvs() != moved->uvs() ||
        known->indices() != moved->indices()) {
        const auto resting = std::make_shared<LiveMeshRecord>(moved->width(), moved->height());
        resting->setVertices(moved->restVertices(), moved->uvs(), moved->indices());
        known = resting;
    }
    return known;
}

}  // namespace quillo
