// Files with one wrong byte, loaded and driven: a refusal is fine, harm is not. A sanitized build shows it.
#include <gtest/gtest.h>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {
namespace {

// Results are ignored, since a damaged id may get a call refused. The schema id is read back from
// the model, so the sample names the id that the model holds even when the wrong byte is in it.
void driveEverything(CoreModel* model) {
    Core_SetHeadDirection(model, 0.4f, 0.1f, 0.2f);
    Core_SetGaze(model, 0.5f, 0.1f);
    Core_SetParameter(model, "mouth", 1, 1);
    Core_SetParameterDirection(model, "mouth", 1, 0);
    Core_SetExpression(model, "smile", 0.5f, nullptr, 0);
    Core_PlayClip(model, "nod", 1, 10, 10, 1, nullptr, 0);
    const float features[] = {0.1f, 0.9f}, cloud[] = {0, 0, 0, 1, 1, 0};
    Core_PushKernelSample(model, Core_KernelSchemaId(model), features, 2, cloud, 6);
    Core_Update(model, 0.02f);
    Core_Update(model, 0.02f);
    std::int32_t layer, region;
    Core_HitTest(model, 12, 12, &layer, &region);
    Core_ResetToRest(model);
    Core_Update(model, 0.02f);
}

TEST(DamagedModel, DoesNoHarm) {
    ModelData rig = sampleRig();
    rig.atlases.clear();
    for (LayerRecord& layer : rig.layers) {
        layer.texture.resize(4);
        layer.atlasIndex = -1;
    }
    std::vector<std::uint8_t> file = modelFile(rig);
    int accepted = 0;
    for (std::uint8_t& byte : file) {
        // Flipping all eight bits gives a byte that is sure to differ, such as 0x12 to 0xed. The
        // same step at the end of the round brings 0x12 back, so one byte is wrong at a time.
        byte ^= 0xff;
        if (CoreModel* const model = Core_LoadFromMemory(file.data(), file.size(), nullptr)) {
            ++accepted;
            driveEverything(model);
            Core_Unload(model);
        }
        byte ^= 0xff;
    }
    // Without this, a loader that refused everything would pass with no model ever driven.
    EXPECT_GT(accepted, 1000);
}

}  // namespace
}  // namespace Vantor::Core
