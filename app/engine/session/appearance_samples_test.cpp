/*
 * Gives samples to the built engine and asks it for predictions at the very features of those
 * samples, where each look should come back nearly unchanged. This also shows that features are
 * cut or padded, that expression ids are numbered, and that an empty list clears the model.
 */
#include "app/engine/session/appearance_samples.h"

#include <map>

#include <gmock/gmock.h>

#include "app/engine/bindings/built_engine_testing.h"

namespace quillo {

namespace {

struct Look {
    float opacity = 0;
    int visible = 0;
    int blend = 0;
};

struct Prediction {
    std::map<int, Look> layers;
    int transition = -1;
};

// Looks the function up in the library by itself and turns its parallel arrays into a map by
// layer. The arrays have room for four layers, which is the limit passed to the engine.
Prediction predict(const AppearanceModelHolder& model, std::vector<float> features) {
    const EngineFunction<decltype(::Appear_Predict)> predictAppearance{builtEngine().library, "Appear_Predict"};
    constexpr int kMost = 4;
    std::int32_t layers[kMost], visible[kMost], blend[kMost];
    float opacity[kMost];
    Prediction prediction;
    const int count = predictAppearance(model.id, features.data(), int(features.size()), 1, layers, opacity, visible,
                                        blend, kMost, &prediction.transition, nullptr, nullptr);
    for (int i = 0; i < count; ++i) prediction.layers[layers[i]] = {opacity[i], visible[i], blend[i]};
    return prediction;
}

}  // namespace

TEST(AppearanceSamples, ReachTheEngineLayerByLayer) {
    AppearanceModelHolder model(builtEngine().engine);
    const AppearanceSample neutral{.expressionId = "calm",
                                   .appearance = {.opacity = {{7, 0.25}, {9, 1}}, .visibility = {{9, true}}},
                                   .features = {0}};
    // The third feature lies beyond the two that are used below, while the first sample lacks its
    // second one, which counts as 0.
    const AppearanceSample smile{.expressionId = "smile",
                                 .appearance = {.opacity = {{9, 0.5}},
                                                .visibility = {{9, false}},
                                                .blendMode = {{9, LayerBlendMode::colorBurn}}},
                                 .features = {50, 50, 9}};
    const AppearanceSample nameless{.appearance = {.opacity = {{9, 0.75}}}, .features = {0, 100}};
    // One expression is given twice but listed once, so the samples get the indices 0, 1, 1 and
    // -1.
    setAppearanceSamples(model, std::vector{neutral, smile, smile, nameless}, 2);
    EXPECT_THAT(model.expressionIds, testing::ElementsAre("calm", "smile"));

    Prediction found = predict(model, {0, 0});
    EXPECT_EQ(found.transition, 0);
    EXPECT_NEAR(found.layers[7].opacity, 0.25, 1e-3);
    EXPECT_NEAR(found.layers[9].opacity, 1, 1e-3);
    EXPECT_EQ(found.layers[9].visible, 1);

    found = predict(model, {50, 50});
    EXPECT_EQ(found.transition, 1);
    EXPECT_NEAR(found.layers[9].opacity, 0.5, 1e-3);
    EXPECT_EQ(found.layers[9].visible, 0);
    EXPECT_EQ(found.layers[9].blend, int(LayerBlendMode::colorBurn));

    found = predict(model, {0, 100});
    // The nearest sample has no expression, so there is no transition to name.
    EXPECT_EQ(found.transition, -1);
    EXPECT_NEAR(found.layers[9].opacity, 0.75, 1e-3);

    // The second call replaces the samples and the ids together, so no old index is left pointing
    // into the list.
    setAppearanceSamples(model, {}, 2);
    EXPECT_TRUE(model.expressionIds.empty());
    EXPECT_TRUE(predict(model, {0, 0}).layers.empty());
}

}  // namespace quillo
