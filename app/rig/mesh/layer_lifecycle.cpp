/*
 * Drops a layer's cached image, its cage bases and its member binding in the engine as soon as the
 * document reports the layer removed. The listener uses this object, and dispose ends it.
 */
#include "app/rig/mesh/layer_lifecycle.h"

#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/ffd/ffd_basis_cache.h"

namespace quillo {

LayerLifecycle::LayerLifecycle(EditorContext& context, FfdBasisCache& bases) : context_(context), bases_(bases) {
    removals_ = context.document.part<LayerChanges>().removed.listen([this](int layer) { forgetLayer(layer); });
}

void LayerLifecycle::forgetLayer(int layer) {
    context_.images.remove(layer);
    bases_.forgetLayer(layer);
    const EngineSessionHolder& session = context_.engine;
    // The caches are cleared even without an engine; only the release of the binding needs one.
    if (session.engine()) session.bindings().Members_Release(session.engine(), layer);
}

}  // namespace quillo
