/*
 * Finds the first reason why a shaping tool has nothing to work on, and returns its message or an
 * empty string. The hint for bending builds on the general one and adds a reason only where that
 * found none.
 */
#include "app/tools/common/shaping_hints.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"

namespace quillo {

namespace {

/// As the artist sees it: a hidden group hides what it holds.
bool isHidden(DocumentState& document, int layer) {
    LayerDocument* const tree = document.layers.document();
    const LayerNode* node = document.layers.layerNodeById(layer);
    // Goes up from the layer through its parents: a single hidden one is enough, however visible
    // the layer itself is.
    while (tree && node) {
        if (!document.layers.looks().flagOf(node->id, node->isVisible).value()) return true;
        node = findLayer(*tree, node->id).parent;
    }
    return false;
}

}  // namespace

QString hintForSelectedLayer(EditorContext& context) {
    DocumentState& document = context.document;
    const std::optional<int> id = document.selection.firstId();
    const LayerNode* const layer = id ? document.layers.layerNodeById(*id) : nullptr;
    if (!layer) return {};
    const CanvasMessages say = canvasMessages();
    // Asked before the mesh, or a group without one would be called an empty layer.
    if (layer->kind() == LayerKind::group) return say.aGroupHasNoDrawingOfItsOwn();
    if (!document.meshes.of(*id)) return say.thisLayerIsEmpty();
    return isHidden(document, *id) ? say.thisLayerIsHidden() : QString();
}

QString hintForBending(EditorContext& context) {
    // The vertices are a flat list of coordinates, two to a corner, so the size to compare with is
    // 8.
    constexpr std::size_t kFirstMesh = 2 * 4;  // the four corners that every layer has at first
    const QString hint = hintForSelectedLayer(context);
    const std::optional<int> layer = context.document.selection.firstId();
    const auto mesh = layer ? context.document.meshes.of(*layer) : nullptr;
    return hint.isEmpty() && mesh && mesh->vertices().size() == kFirstMesh ? canvasMessages().meshThisLayerFirst() : hint;
}

}  // namespace quillo
