/*
 * Loads the images of the visible layers one after another, in the order in which the tree gives
 * them.
 */
#include "app/document/open/visible_images.h"

#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"

namespace quillo {

Task<> loadVisibleImages(EditorSession& session) {
    const WeakGuard alive = session.watch();
    const EditorContext& context = session.context();
    // Ids rather than pointers, as the tree may change during a wait and leave pointers dangling.
    std::vector<int> visible;
    for (const ImageLayer* layer : visiblePixelLayers(context.document.layers.document()->rootLayers))
        visible.push_back(layer->id);
    for (const int layer : visible) {
        co_await context.images.loadOnce(layer);
        // The context belongs to the session, so it must not be used again once that has ended.
        if (!alive) co_return;
    }
}

}  // namespace quillo
