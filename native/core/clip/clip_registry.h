// The clips that the app holds by id.
#pragma once

#include "native/core/clip/clip_sampler.h"
#include "native/core/handles/handle_registry.h"

namespace Vantor::Core {

HandleRegistry<ClipSampler>& clipRegistry();

// Null for an id that names no clip.
inline ClipSampler* findClip(std::uint64_t id) { return clipRegistry().find(id); }

}  // namespace Vantor::Core
