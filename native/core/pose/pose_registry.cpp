/*
 * Holds the one process-wide registry of pose models, built on first use.
 */
#include "native/core/pose/pose_registry.h"

namespace Vantor::Core {

HandleRegistry<PoseModel>& poseRegistry() {
    static HandleRegistry<PoseModel> registry;
    return registry;
}

}  // namespace Vantor::Core
