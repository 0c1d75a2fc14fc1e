// The appearance models that the app holds by id.
#pragma once

#include "native/core/appearance/appearance_model.h"
#include "native/core/handles/handle_registry.h"

namespace Vantor::Core {

HandleRegistry<AppearanceModel>& appearanceRegistry();

// Null for an id that names no model.
inline AppearanceModel* findAppearance(std::uint64_t id) { return appearanceRegistry().find(id); }

}  // namespace Vantor::Core
