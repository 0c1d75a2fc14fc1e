#pragma once

#include <vector>

#include "app/files/runtime/runtime_blob.h"

namespace quillo {

/// Moves the pictures of layers, and their normal maps, to common atlases; those that are too large for one
/// stay where they are. For background work.
void packAtlases(std::vector<RuntimeChunk>& chunks);

}  // namespace quillo
