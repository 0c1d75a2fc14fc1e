// The soft bodies that the app holds by id.
#pragma once

#include "native/core/handles/handle_registry.h"
#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

HandleRegistry<XpbdBody>& xpbdRegistry();

// Null for an id that names no body.
inline XpbdBody* findXpbd(std::uint64_t id) { return xpbdRegistry().find(id); }

}  // namespace Vantor::Core
