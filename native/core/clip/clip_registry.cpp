/*
 * Holds the one shared clip registry, built on first use.
 */
#include "native/core/clip/clip_registry.h"

namespace Vantor::Core {

HandleRegistry<ClipSampler>& clipRegistry() {
    static HandleRegistry<ClipSampler> registry;
    return registry;
}

}  // namespace Vantor::Core
