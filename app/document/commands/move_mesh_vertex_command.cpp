/*
 * Moves a vertex of a mesh both at rest and where it is shown, then tells those who listen for
 * changed layers.
 */
#include "app/document/commands/move_mesh_vertex_command.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"

namespace quillo {

void moveRestVertex(const DocumentState& document, int layer, int vertex, QPointF position) {
    const auto mesh = document.meshes.of(layer);
    if (!mesh || vertex < 0) return;
    std::vector<float> rest = mesh->restVertices(), shown = mesh->vertices();
    // Vertices lie as x, y pairs in one flat list: vertex 1 is the floats 2 and 3.
    const std::size_t x = 2 * std::size_t(vertex), y = x + 1;
    if (y >= rest.size() || y >= shown.size()) return;
    // Keeps the offset between shown and rest, so it has to run before rest is overwritten. With
    // rest 4, shown 5 and a new position of 6, shown becomes 7.
    shown[x] = float(position.x() + (shown[x] - rest[x]));
    shown[y] = float(position.y() + (shown[y] - rest[y]));
    rest[x] = float(position.x());
    rest[y] = float(position.y());
    mesh->setRestVertices(std::move(rest));
    mesh->moveVertices(shown);
    applyVertexList(document, layer);
}

void MoveMeshVertexCommand::set(QPointF position) {
    moveRestVertex(document_, layerId_, vertex_, position);
    document_.part<LayerChanges>().changed.notify(layerId_);
}

}  // namespace quillo
