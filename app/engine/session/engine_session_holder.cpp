/*
 * Frees the layer meshes before the engine; the exchanged pointer makes repeated calls harmless.
 */
#include "app/engine/session/engine_session_holder.h"

#include <utility>

namespace quillo {

void EngineSessionHolder::destroy() {
    meshes.destroyAll();
    if (LiveEngine* const engine = std::exchange(engine_, nullptr)) bindings_.Engine_Destroy(engine);
}

}  // namespace quillo
