/*
 * Finds out where the vertices of one layer lie in the triangles of another, for layers bound to
 * parents and for members of unified images. Both collect methods hand each pair to keepOrBind,
 * which moves the binding of the last call over if meshes and placement are the same, and
 * otherwise calls the given bind function. The new map then replaces the old one, so pairs that no
 * longer occur are forgotten. Callers get copies of the chunks.
 */
#include "app/rig/runtime_builder/layer_bindings.h"

#include <set>

#include "app/document/model/document_state.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/mesh/mesh_binding.h"
#include "app/rig/runtime_builder/triangle_locator.h"

namespace quillo {

namespace {

std::set<int> idsOf(const std::vector<LayerChunk>& layers) {
    std::set<int> ids;
    for (const LayerChunk& layer : layers) ids.insert(layer.id);
    return ids;
}

template <class Bindings>
auto chunksOf(const Bindings& bindings) {
    std::vector<decltype(bindings.begin()->second.chunk)> chunks;
    chunks.reserve(bindings.size());
    for (const auto& [key, binding] : bindings) chunks.push_back(binding.chunk);
    return chunks;
}

}  // namespace

std::vector<TransformChunk> LayerBindings::collectTransportBindings(const std::vector<LayerChunk>& layers) {
    const std::set<int> present = idsOf(layers);
    BindingsByPair<TransformChunk> current;
    // Children of the same parent share its locator. It is built when the first of them has to be
    // bound, so a call that keeps every binding builds none.
    std::map<int, TriangleLocator> locators;  // by parent
    for (const LayerChunk& child : layers) {
        for (const int parent : child.parents) {
            if (!present.contains(parent)) continue;
            keepOrBind(transports_, current, {child.id, parent}, child.id, parent,
                       [&](const LiveMeshRecord& childMesh, const LiveMeshRecord& parentMesh) {
                           TransformChunk chunk{child.id, parent, childMesh.restVertices(), {}, {}};
                           const TriangleLocator& locator =
                               locators.try_emplace(parent, parentMesh.restVertices(), parentMesh.indices())
                                   .first->second;
                           // The search needs the child's vertices in the parent's coordinates,
                           // while the chunk's bind pose keeps them in the child's own.
                           const std::vector<float> points = pointsIn(parent, child.id, childMesh.restVertices());
                           for (std::size_t i = 0; i + 1 < points.size(); i += 2) {
                               const auto place = locator.locate({points[i], points[i + 1]});
                               chunk.tri.push_back(place.triangle);
                               for (const double weight : place.weights) chunk.w3.push_back(float(weight));
                           }
                           return chunk;
                       });
        }
    }
    transports_ = std::move(current);
    return chunksOf(transports_);
}

std::vector<MembersChunk> LayerBindings::collectMemberBindings(const std::vector<LayerChunk>& layers) {
    const std::set<int> present = idsOf(layers);
    BindingsByPair<MembersChunk> current;
    for (const LayerChunk& unified : layers) {
        for (const int member : unified.members) {
            if (!present.contains(member)) continue;
            // The key starts with the unified image, which is the carrier, yet keepOrBind takes
            // the carried layer first. For transports both orders agree.
            keepOrBind(
                members_, current, {unified.id, member}, member, unified.id,
                [&](const LiveMeshRecord& memberMesh, const LiveMeshRecord& unifiedMesh) {
                    MeshBinding binding =
                        bindMeshVerticesToCdt(session_.bindings(), unifiedMesh.restVertices(), unifiedMesh.indices(),
                                              pointsIn(unified.id, member, memberMesh.restVertices()));
                    // Has to come before the return, which moves indices and weights out of the
                    // binding. A kept binding doesn't get here, so the engine isn't told of it
                    // again.
                    bindMembersToMesh(session_, unified.id, member, binding, int(binding.pointCount()));
                    return MembersChunk{unified.id, member, std::move(binding.indices), std::move(binding.weights)};
                });
        }
    }
    members_ = std::move(current);
    return chunksOf(members_);
}

void LayerBindings::clear() {
    transports_.clear();
    members_.clear();
}

template <class Chunk, class Bind>
void LayerBindings::keepOrBind(BindingsByPair<Chunk>& known, BindingsByPair<Chunk>& current, std::pair<int, int> key,
                               int carried, int carrier, Bind bind) {
    const RestMesh carriedMesh = restMeshOf(carried), carrierMesh = restMeshOf(carrier);
    // Such a pair gets no entry in the new map, so a binding from an earlier call is dropped as
    // well.
    if (!carriedMesh.record || !carrierMesh.record || carrierMesh.record->indices().empty()) return;
    // Three corners that aren't on one line show a shift, turn or scaling of the layers against
    // each other; moving both together leaves them in place. They are compared exactly, so even a
    // rounding difference binds anew.
    std::vector<float> place = pointsIn(carrier, carried, {0, 0, 100, 0, 0, 100});
    // Takes the entry out of the old map, so a kept chunk moves over without a copy. One that no
    // longer fits is discarded with the handle.
    auto found = known.extract(key);
    if (found && found.mapped().carried == carriedMesh && found.mapped().carrier == carrierMesh &&
        found.mapped().place == place) {
        current.insert(std::move(found));
    } else {
        current.emplace(key, Binding<Chunk>{carriedMesh, carrierMesh, std::move(place),
                                            bind(*carriedMesh.record, *carrierMesh.record)});
    }
}

/// Without a record when the layer has no mesh at rest.
LayerBindings::RestMesh LayerBindings::restMeshOf(int layer) const {
    const std::shared_ptr<const LiveMeshRecord> record = document_.meshes.of(layer);
    if (!record || record->restVertices().empty()) return {};
    // Record and version are compared together. As a kept binding shares ownership of its record,
    // another mesh can't turn up at the same address and pass for it.
    return {record, record->restVersion()};
}

/// A layer's points as points of the layer that carries it.
std::vector<float> LayerBindings::pointsIn(int carrier, int carried, std::vector<float> points) const {
    const LayerGeometry geometry(document_.layers);
    const LayerPlacement from = geometry.placementOf(carried), to = geometry.placementOf(carrier);
    // Takes x and y in pairs, by way of document coordinates; an odd value at the end would stay
    // as it is.
    for (std::size_t i = 0; i + 1 < points.size(); i += 2) {
        const QPointF point = to.toLayer(from.toDocument({points[i], points[i + 1]}));
        points[i] = float(point.x());
        points[i + 1] = float(point.y());
    }
    return points;
}

}  // namespace quillo
