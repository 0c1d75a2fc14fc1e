/*
 * Keeps one process-wide registry of soft bodies, created on first call.
 */
#include "native/core/softbody/body_registry.h"

namespace Vantor::Core {

HandleRegistry<XpbdBody>& xpbdRegistry() {
    static HandleRegistry<XpbdBody> registry;
    return registry;
}

}  // namespace Vantor::Core
