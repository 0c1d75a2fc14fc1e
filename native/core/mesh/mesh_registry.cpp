/*
 * Builds the one shared mesh registry on the first call.
 */
#include "native/core/mesh/mesh_registry.h"

namespace Vantor::Core {

HandleRegistry<LayerMesh>& meshRegistry() {
    static HandleRegistry<LayerMesh> registry;
    return registry;
}

}  // namespace Vantor::Core
