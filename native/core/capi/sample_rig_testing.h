#pragma once

#include <cstdint>
#include <vector>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {

// The names of the sample rig's layers.
enum SampleLayer : std::int32_t { kHead = 1, kFace, kNose, kHair, kEyes, kIris };

// The sample rig with its hair hanging from where it is drawn, so that it can swing.
inline ModelData swingingRig() {
    ModelData rig = sampleRig();
    for (PhysicsNodeRecord& node : rig.physics[0].nodes) {
        if (!node.fixed) continue;
        node.bx = 0;
        node.by = static_cast<float>(rig.layers[3].y - rig.layers[1].y);
    }
    return rig;
}

// A rig that was written to a file's bytes and loaded again.
class LoadedRig {
public:
    explicit LoadedRig(const ModelData& data = sampleRig()) {
        const std::vector<std::uint8_t> file = modelFile(data);
        model_ = Core_LoadFromMemory(file.data(), file.size(), nullptr);
    }
    ~LoadedRig() { Core_Unload(model_); }
    LoadedRig(const LoadedRig&) = delete;
    LoadedRig& operator=(const LoadedRig&) = delete;
    operator CoreModel*() const { return model_; }

    std::vector<float> vertices(std::int32_t layer) const {
        std::int32_t count = 0;
        const float* const points = Core_LayerVertices(model_, layer, &count);
        return {points, points + 2 * count};
    }

    // How far the layer's first vertex has been moved.
    std::vector<float> shift(std::int32_t layer) const {
        const float* const rest = Core_LayerRestVertices(model_, layer, nullptr);
        const float* const moved = Core_LayerVertices(model_, layer, nullptr);
        return {moved[0] - rest[0], moved[1] - rest[1]};
    }

private:
    CoreModel* model_;
};

}  // namespace Vantor::Core
