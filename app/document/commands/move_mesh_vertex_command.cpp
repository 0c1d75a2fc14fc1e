#include "app/document/commands/move_mesh_vertex_command.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"

namespace quillo {

namespace {

std::vector<float> withVertex(std::vector<float> vertices, std::size_t vertex, QPointF position) {
    vertices[2 * vertex] = float(position.x());
    vertices[2 * vertex + 1] = float(position.y());
    return vertices;
}

}  // namespace

void MoveMeshVertexCommand::set(const Positions& positions) {
    const auto mesh = document_.meshes.of(layerId_);
    const auto vertex = std::size_t(vertex_);
    if (!mesh || vertex_ < 0) return;
    if (vertex >= mesh->restVertices().size() / 2 || vertex >= mesh->vertices().size() / 2) return;

    mesh->setRestVertices(withVertex(mesh->restVertices(), vertex, positions.rest));
    mesh->moveVertices(withVertex(mesh->vertices(), vertex, positions.current));
    applyVertexList(document_, layerId_);
    document_.part<LayerChanges>().changed.notify(layerId_);
}

}  // namespace quillo
