#include "native/core/appearance/appearance_registry.h"

namespace Vantor::Core {

HandleRegistry<AppearanceModel>& appearanceRegistry() {
    static HandleRegistry<AppearanceModel> registry;
    return registry;
}

}  // namespace Vantor::Core
