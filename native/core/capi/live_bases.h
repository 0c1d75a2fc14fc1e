#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "native/core/appearance/appearance_memory.h"
#include "native/core/reader/model_data.h"
#include "native/rigbridge.h"

struct LiveBasis {
    std::int32_t vertexCount = 0;
    std::int32_t nodeCount = 0;
    std::shared_ptr<const std::vector<float>> weights;  // the engine's own, as `LayerRecord::basis`
};

// What a model under edit takes over from the live engine instead of carrying it in its file.
struct LiveBases {
    std::map<std::int32_t, LiveBasis> layers;
    std::shared_ptr<Vantor::Core::AppearanceMemory> appearanceMemory{};  // the engine's
};

namespace Vantor::Core {

// The bases of those layers; layers without one are left out.
LiveBases copyLiveBases(LiveEngine& engine, const std::int32_t* layers, std::int32_t count);

// Completes the records of a live file: its pictures are with the host, its bases in `bases`, where they fit.
void applyLiveBases(ModelData& model, const LiveBases& bases);

}  // namespace Vantor::Core
