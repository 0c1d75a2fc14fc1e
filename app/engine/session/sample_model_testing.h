/*
 * Loads a rig into the built engine for tests: the model data is turned into the bytes of a model
 * file, which the core then reads from memory.
 */
#pragma once

#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/session/load_live_model.h"
#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"

namespace quillo {

inline CoreModelPtr loadModel(const Vantor::Core::ModelData& data = Vantor::Core::sampleRig()) {
    const CoreBindings& core = builtEngine().core;
    const std::vector<std::uint8_t> file = Vantor::Core::modelFile(data);
    // The deleter holds the unload function of the same core that loaded the model.
    return CoreModelPtr(core.Core_LoadFromMemory(file.data(), file.size(), nullptr), {core.Core_Unload.pointer()});
}

// The layers of the sample rig.
enum SampleLayer : int { kHead = 1, kFace, kNose, kHair, kEyes, kIris };

}  // namespace quillo
