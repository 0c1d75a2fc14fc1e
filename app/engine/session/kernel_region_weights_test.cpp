/*
 * Trains a kernel with a neutral and a smiling face, then asks for the weights of the smiling one.
 * It also covers two cases that must give nothing: an untrained kernel and a sample of another
 * schema.
 */
#include "app/engine/session/kernel_region_weights.h"

#include <gmock/gmock.h>

#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

TEST(KernelRegionWeights, TellWhichKeyframeASampleIsLike) {
    const EngineBindings& engine = builtEngine().engine;
    EngineSessionHolder session(engine);
    const KernelSchema schema{"tracker", {"open", "smile"}, 2};
    // The schema has two points, hence six coordinates; the smile differs in its second feature
    // and in the y of its second point.
    const KernelSample neutral{schema, {0, 0}, {0, 0, 0, 1, 0, 0}}, smile{schema, {0, 1}, {0, 0, 0, 1, 1, 0}};
    EXPECT_TRUE(regionWeightsFor(session, schema, smile, 0, 2).empty()) << "nothing is trained";

    const float still[4] = {}, moved[4] = {0, 2, 0, 2};
    engine.KernelExprAddKeyframe(session.engine(), neutral.cloudPoints.data(), 6, neutral.features.data(), 2, still, 4);
    engine.KernelExprAddKeyframe(session.engine(), smile.cloudPoints.data(), 6, smile.features.data(), 2, moved, 4);
    const std::int32_t regions[2] = {0, 0};
    ASSERT_TRUE(engine.KernelExprSetRegions(session.engine(), regions, 2, 1, 2));

    const std::vector<float> weights = regionWeightsFor(session, schema, smile, 0, 2);
    ASSERT_EQ(weights.size(), 2u);
    // Weights stand in the order of training: 0 is the neutral keyframe, 1 the smile.
    EXPECT_GT(weights[1], weights[0]);
    // Features and point count agree here, so the differing id alone has to rule the sample out.
    EXPECT_TRUE(regionWeightsFor(session, KernelSchema{"other", schema.features, 2}, smile, 0, 2).empty());
}

}  // namespace quillo
