/*
 * Puts a mesh without a picture into the document as a layer, and ties other layers to it. The
 * first apply uses up the layer, mesh and cage that the constructor was given. Undo hands the
 * layer to `removal_`, and a later apply puts it back from there. The bindings are made once and
 * are applied again each time, after the layer is in place.
 */
#include "app/rig/mesh/add_mesh_layer_command.h"

#include <utility>

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/mesh/layer_mesh_sync.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

// `layerId_` is declared before `layer_`, so the id is read before the pointer is moved away. The
// bindings need only ids, so they can be made while the layer is not in the document yet.
AddMeshLayerCommand::AddMeshLayerCommand(EditorContext& context, std::unique_ptr<LayerNode> layer, HuggingMesh mesh,
                                         const std::vector<int>& children, const OrderedSet<int>& parents,
                                         std::optional<Cage> cage)
    : context_(context),
      layerId_(layer->id),
      layer_(std::move(layer)),
      mesh_(std::move(mesh)),
      cage_(std::move(cage)),
      removal_(context.document, context.pixels) {
    for (const int child : children)
        bindings_.push_back(std::make_unique<BindChildCommand>(context.document, child, layerId_));
    for (const int parent : parents)
        bindings_.push_back(std::make_unique<BindChildCommand>(context.document, layerId_, parent));
}

void AddMeshLayerCommand::apply() {
    // Must come before insert(), which selects the new layer.
    selectedBefore_ = context_.document.selection.layers();
    // insert() leaves `layer_` null, which is how a redo is told from the first apply.
    layer_ ? insert() : removal_.putBack();
    for (const auto& binding : bindings_) binding->apply();
}

void AddMeshLayerCommand::insert() {
    DocumentState& document = context_.document;
    const LayerNode& layer = document.layers.insertLayer(std::move(layer_), std::nullopt, 0);
    // All zero, but as many as the vertex coordinates.
    std::vector<float> uvs(mesh_.vertices.size());  // the layer has no picture
    document.meshes.create(layerId_, layer.width, layer.height)
        .setVertices(std::move(mesh_.vertices), std::move(uvs), std::move(mesh_.indices));
    applyVertexList(document, layerId_);
    LayerMeshSync(document, context_.engine).pushMesh(layerId_);
    // The exchange leaves the optional empty; a plain move would leave it set, with a moved-from
    // cage inside.
    if (cage_) document.part<MeshStore>().putCage(*std::exchange(cage_, std::nullopt));
    document.selection.select(layerId_);
    // Told last, so listeners find the mesh, cage and selection in place. The bindings follow only
    // after insert().
    document.part<LayerChanges>().changed.notify(layerId_);
}

void AddMeshLayerCommand::undo() {
    // Last one first, and all before the layer goes, so each binding is undone in the state that
    // its apply left. The selection is restored once the layer is out.
    for (auto binding = bindings_.rbegin(); binding != bindings_.rend(); ++binding) (*binding)->undo();
    removal_.remove(layerId_);
    context_.document.selection.restore(selectedBefore_);
}

// The ids are fixed from construction on, so the new layer is named even before it exists in the
// document.
OrderedSet<int> AddMeshLayerCommand::affectedLayerIds() const {
    OrderedSet<int> layers{layerId_};
    for (const auto& binding : bindings_) layers.insertAll(binding->affectedLayerIds());
    return layers;
}

}  // namespace quillo
