/*
 * Finds the cage point or mesh vertex at a document point, and tells whether a press missed them.
 * The press tests turn the pointer into a document point, take the layer selected first and ask
 * the matching pick function. Picking maps points into the document through the layer's placement
 * and measures there.
 */
#include "app/rig/geometry/pick_points.h"

#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

/// Whether `isMet(layer, documentPoint)` says no for the layer selected first.
template <class IsMet>
bool misses(const EditorContext& context, QPointF pointer, IsMet isMet) {
    const auto document = documentPointUnder(context.viewport, pointer);
    if (!document) return false;
    const std::optional<int> layer = context.document.selection.firstId();
    // Without a selected layer there is nothing to hit, so the press is a miss and `isMet` isn't
    // asked.
    return !layer || !isMet(*layer, *document);
}

}  // namespace

std::optional<QPointF> documentPointUnder(const Viewport& viewport, QPointF pointer) {
    QPointF document;
    if (!viewport.toDocument(pointer, document)) return std::nullopt;
    return document;
}

std::optional<PickedCagePoint> pickCagePoint(const EditorContext& context, int layer, QPointF document, double radius) {
    // Distances are measured in the document: at a scale of 2, 8 screen pixels are 4 there.
    const double reach = radius / context.viewport.scale();
    const LayerGeometry geometry(context.document.layers);
    for (const Cage* cage : context.document.part<MeshStore>().cagesOfLayer(layer)) {
        const LayerPlacement placement = geometry.placementOf(cage->layerId());
        const std::vector<QPointF> positions = cagePointPositions(context.liveRig, *cage);
        for (std::size_t i = 0; i < positions.size(); ++i)
            if (distance(placement.toDocument(positions[i]), document) < reach) return {{cage->id(), int(i)}};
    }
    return std::nullopt;
}

std::optional<int> pickMeshVertex(const EditorContext& context, int layer, QPointF document, double radius) {
    const auto mesh = context.document.meshes.of(layer);
    if (!mesh) return std::nullopt;
    const LayerPlacement placement = LayerGeometry(context.document.layers).placementOf(layer);
    const std::vector<float>& vertices = mesh->vertices();
    // Starts as the reach and shrinks to the best distance so far, so one comparison checks both
    // the radius and the nearest.
    double nearest = radius / context.viewport.scale();
    std::optional<int> picked;
    // Vertices are x, y pairs in a flat list; `i + 1` keeps a last odd float from being read as a
    // pair.
    for (std::size_t i = 0; i + 1 < vertices.size(); i += 2) {
        const double away = distance(placement.toDocument({vertices[i], vertices[i + 1]}), document);
        // On a tie the earlier vertex stays, and one exactly at the radius isn't picked.
        if (away >= nearest) continue;
        nearest = away;
        picked = int(i / 2);
    }
    return picked;
}

bool pressMissesCagePoints(const EditorContext& context, QPointF pointer, double radius) {
    return misses(context, pointer, [&](int layer, QPointF document) {
        return pickCagePoint(context, layer, document, radius).has_value();
    });
}

bool pressMissesMeshVertices(const EditorContext& context, QPointF pointer) {
    return misses(context, pointer,
                  [&](int layer, QPointF document) { return pickMeshVertex(context, layer, document).has_value(); });
}

}  // namespace quillo
