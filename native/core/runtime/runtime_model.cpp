/*
 * Turns the bytes of a model file into linked runtime state and answers questions about single
 * layers. load parses into data_, then builds and checks step by step; a failed parse or check
 * ends it at once, with the earlier steps left in place. layerStates_ is what the rest leans on:
 * physics bodies are made just for layers found there, and the layer queries look up the same map.
 */
#include "native/core/runtime/runtime_model.h"

#include <utility>

#include "native/core/engine/live_engine.h"
#include "native/core/reader/parse_blob.h"
#include "native/core/runtime/frame_plan.h"

namespace Vantor::Core {

RuntimeModel::RuntimeModel() = default;
// Defined here because the header merely declares FramePlan, and unique_ptr needs the full type to
// delete it.
RuntimeModel::~RuntimeModel() = default;

bool RuntimeModel::load(std::span<const std::uint8_t> bytes, std::string& error,
                        const std::function<void(ModelData&)>& prepare, AppearanceMemory* memory) {
    if (!parseBlob(bytes.data(), bytes.size(), data_, error)) return false;
    if (prepare) prepare(data_);

    engine_ = std::make_unique<LiveEngine>();
    buildLayerStates();
    if (!checkBindings(error)) return false;
    applyStoredBases();
    if (!checkKernel(error)) return false;
    buildAppearanceModel(memory);
    buildPhysicsBodies();
    buildDrawOrder();
    buildEvaluationOrder();
    buildFramePlan();

    // A frame of no duration puts parameters on their targets and publishes, so queries have a
    // frame to read straight after loading.
    update(0);
    return true;
}

void RuntimeModel::buildPhysicsBodies() {
    physicsBodies_.clear();
    for (PhysicsRecord& record : data_.physics)
        if (!record.nodes.empty() && findLayer(record.layer)) physicsBodies_.emplace_back(std::move(record));
    // The kept records were moved from, so the list is emptied rather than left with hollow
    // entries. From here on the bodies own them.
    data_.physics.clear();
}

LayerState* RuntimeModel::findLayer(LayerId layer) {
    const auto found = layerStates_.find(layer);
    return found == layerStates_.end() ? nullptr : &found->second;
}

// The cast lets both lookups share one search; findLayer itself changes nothing.
const LayerState* RuntimeModel::layer(LayerId layer) const { return const_cast<RuntimeModel*>(this)->findLayer(layer); }

bool RuntimeModel::layerAppearance(LayerId id, CoreLayerAppearance& appearance) const {
    const LayerState* const found = layer(id);
    if (!found) return false;
    const LayerAppearance& current = found->currentAppearance;
    const PoseContext& context = found->poseContext;
    appearance.opacity = current.opacity.value_or(found->record->opacity);
    appearance.visible = current.visible.value_or(found->record->visible);
    appearance.blend = current.blend.value_or(found->record->blend);
    appearance.x = found->placement[2];
    appearance.y = found->placement[5];
    appearance.poseContextSet = context.set;
    appearance.poseDx = context.dx;
    appearance.poseDy = context.dy;
    appearance.poseRoll = context.roll;
    appearance.poseCentreX = context.centreX;
    appearance.poseCentreY = context.centreY;
    return true;
}

std::span<const float> RuntimeModel::layerCageDeltas(LayerId id) const {
    const LayerState* const found = layer(id);
    if (!found) return {};
    return found->physicsActive ? found->totalDeltas : found->ownDeltas;
}

}  // namespace Vantor::Core
