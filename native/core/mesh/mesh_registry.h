// The layer meshes that the app holds by id.
#pragma once

#include "native/core/handles/handle_registry.h"
#include "native/core/mesh/layer_mesh.h"

namespace Vantor::Core {

HandleRegistry<LayerMesh>& meshRegistry();

// Null for an id that names no mesh.
inline LayerMesh* findMesh(std::uint64_t id) { return meshRegistry().find(id); }

}  // namespace Vantor::Core
