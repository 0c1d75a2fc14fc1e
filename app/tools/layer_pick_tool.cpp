/*
 * Selects layers by a click on the canvas. The position is converted to the document, the picker
 * chooses among the layers there, and the result is extended to the layer's whole group if it has
 * one. A layer selected by itself also gets its image loaded and its mesh pushed to the engine.
 */
#include "app/tools/layer_pick_tool.h"

#include "app/document/looks/clip_target_editor.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/mesh/layer_mesh_sync.h"
#include "app/rig/model/groups/layer_groups.h"

namespace quillo {

LayerPickTool::LayerPickTool(EditorContext& context)
    : context_(context), picker_(context.document, [&context](int layer) {
          return context.part<ClipTargetEditor>().canBePicked(layer);
      }) {
    // The picker is given the time of each pick, so the clock has to run before the first one.
    clock_.start();
}

void LayerPickTool::press(const CanvasPointer& pointer) {
    selectAt(pointer.position, 1, pointer.keys.testFlag(Qt::ShiftModifier));
}

void LayerPickTool::selectAt(QPointF position, int step, bool toggle) {
    QPointF point;
    if (!context_.viewport.toDocument(position, point)) return;
    const std::optional<int> layer = picker_.cycle(point, context_.viewport.scale(), clock_.elapsed(), step);
    if (!layer) {
        // A miss with Shift held keeps what has been gathered so far.
        if (!toggle) selectLayer(std::nullopt);
        return;
    }
    const LayerGroups& groups = context_.document.part<LayerGroups>();
    const std::optional<QString> group = groups.groupOfLayer(*layer);
    if (!group) return selectLayer(layer, toggle);

    LayerSelection& selection = context_.document.selection;
    // With `toggle` a group is added to the selection and never removed from it. The set is built
    // first, so the selection changes once and not per member.
    OrderedSet<int> layers = toggle ? selection.selectedIds() : OrderedSet<int>();
    for (const int member : groups.groups().get(*group)->layerIds) layers.insert(member);
    selection.setAll(layers);
}

void LayerPickTool::selectLayer(std::optional<int> layer, bool toggle) {
    context_.document.selection.select(layer, toggle);
    if (layer) bringIn(*layer);
}

/// What tools need of a layer.
void LayerPickTool::bringIn(int layer) {
    const auto* image = layerAs<ImageLayer>(context_.document.layers.layerNodeById(layer));
    if (!image || !image->hasPixelData) return;
    // The load is spawned and not waited for, so the mesh is pushed without the image necessarily
    // being there.
    if (!context_.images.has(layer)) spawn(context_.images.loadOnce(layer), "LayerPickTool: layer image");
    LayerMeshSync(context_.document, context_.engine).pushMesh(layer);
}

}  // namespace quillo
