#include "app/document/clipboard/layer_edit_service.h"

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/open/engine_meshes.h"
#include "app/document/project/document_file_state.h"
#include "app/document/project/layer_clipboard.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/commands/layer_removal.h"

namespace quillo {

bool LayerEditService::copyLayer() {
    const auto selected = context_.document.selection.firstId();
    if (!selected) return false;
    LayerClipboard copy = quillo::copyLayer(context_.document, context_.pixels, *selected);
    if (copy.isEmpty()) return false;
    clipboard_ = std::move(copy);
    return true;
}

bool LayerEditService::cutLayer() {
    context_.commands.commitOpenEdits();
    return cutSelectedLayer(context_.document, context_.pixels, context_.commands, clipboard_);
}

bool LayerEditService::pasteLayers() {
    DocumentState& document = context_.document;
    if (!document.layers.document() || clipboard_.isEmpty()) return false;
    context_.commands.commitOpenEdits();
    pasteLayerClipboard(document, context_.pixels, clipboard_);
    for (const auto& [layer, mesh] : document.meshes.all())
        if (!context_.engine.meshes.of(layer)) uploadNewMesh(context_, layer);
    document.part<DocumentFileState>().markModified();
    context_.liveRig.scheduleRebuild();
    return true;
}

bool LayerEditService::deleteSelectedLayer() {
    if (deleteInTools && deleteInTools()) return true;
    DocumentState& document = context_.document;
    const auto selected = document.selection.firstId();
    if (!selected || !document.layers.layerNodeById(*selected)) return false;
    context_.commands.commitOpenEdits();
    context_.commands.push(std::make_unique<DeleteLayerCommand>(document, context_.pixels, *selected));
    return true;
}

}  // namespace quillo
