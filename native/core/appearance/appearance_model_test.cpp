/*
 * Checks training, prediction and transitions of AppearanceModel on small sample sets, most of
 * whose results can be worked out by hand. A test hands samples to setSamples, may train with fit
 * or add transitions with setTransition, then queries the model and compares layers, weights and
 * ids. The transition tests share a fixture with two samples, and each starts from a fresh model.
 * The order of calls matters: setSamples drops earlier training, so fit or adoptTraining must come
 * after it.
 */
#include "native/core/appearance/appearance_model.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

AppearanceEntry entry(std::int32_t layer, float value) { return {layer, value}; }

// Takes x and y in turn, so there are half as many points as values: {0, 1, 1, 1} is the two
// points (0, 1) and (1, 1).
UnitCurve curve(std::vector<float> points) {
    return UnitCurve(points.data(), static_cast<std::int32_t>(points.size() / 2));
}

AppearancePrediction predict(AppearanceModel& model, std::vector<float> query, bool useTransitions = false) {
    AppearancePrediction prediction;
    // A failed expectation does not end the test here; the prediction is returned either way.
    EXPECT_TRUE(model.predict(query.data(), useTransitions, prediction));
    return prediction;
}

TEST(AppearanceModel, LearnsWhichFeatureMatters) {
    // Opacity follows the first feature; the second is noise.
    std::mt19937 random(1);
    std::vector<AppearanceSample> samples;
    for (int i = 0; i < 24; ++i) {
        const float x = float(i) / 23, noise = float(random() % 1000) / 1000;
        // Layer 1 rises with x and layer 2 falls with its square, so nothing ties an opacity to
        // the noise.
        samples.push_back({.features = {x, noise}, .opacityEntries = {{1, x}, {2, 1 - x * x}}});
    }
    AppearanceModel model;
    model.setSamples(2, samples);
    float errorBefore = 0, errorAfter = 0;
    // A single iteration gives the error that the longer training is compared with.
    EXPECT_EQ(model.fit(1, 0.08f, &errorBefore), AppearanceFit::trained);
    EXPECT_EQ(model.fit(400, 0.08f, &errorAfter), AppearanceFit::trained);
    EXPECT_GT(errorBefore, 0.1f);
    EXPECT_LT(errorAfter, 0.1f * errorBefore);
    EXPECT_GT(model.featureWeights()[0], 50 * model.featureWeights()[1]);
    // exp(-3) is about 0.05, the least bandwidth accepted after training; the factor leaves room
    // for rounding.
    EXPECT_GE(model.bandwidth(), std::exp(-3) * 0.999);
    EXPECT_NEAR(predict(model, {0.5f, 0.1f}).opacity[0].value, 0.5f, 0.05f);

    AppearanceModel again;  // as when a rig under edit is loaded anew
    // A changed visibility must not stand in the way of adopting the training, while the changed
    // opacity further down must.
    samples[3].visibilityEntries = {{1, 1}};
    again.setSamples(2, samples);
    EXPECT_TRUE(again.adoptTraining(model));
    EXPECT_EQ(predict(again, {0.5f, 0.1f}).opacity, predict(model, {0.5f, 0.1f}).opacity);
    samples[3].opacityEntries[0].value = 0.9f;
    again.setSamples(2, samples);
    EXPECT_FALSE(again.adoptTraining(model));

    model.setSamples(2, samples);
    EXPECT_EQ(model.bandwidth(), 1);
    EXPECT_THAT(model.featureWeights(), ElementsAre(1, 1));
}

TEST(AppearanceModel, TellsWhenThereIsNothingToTrain) {
    // The two share no layer, so neither can predict the other. Their squared distance is 3 * 3 +
    // 4 * 4 = 25, the bandwidth expected below.
    const std::vector<AppearanceSample> strangers{{.features = {0, 0}, .opacityEntries = {{1, 1}}},
                                                  {.features = {3, 4}, .opacityEntries = {{2, 1}}}};
    // Two samples in the same place are at distance 0, which cannot serve as a divisor; the
    // bandwidth expected for them is 1.
    const std::vector<AppearanceSample> twins(2, {.features = {1, 1}, .opacityEntries = {{1, 1}}});
    const struct {
        const char* name;
        std::int32_t featureCount;
        std::vector<AppearanceSample> samples;
        std::int32_t iterations;
        AppearanceFit result;
        double bandwidth;
    } cases[] = {
        {"no samples", 2, {}, 10, AppearanceFit::nothingToTrain, 1},
        {"no features", -1, twins, 10, AppearanceFit::nothingToTrain, 1},
        {"one sample", 2, {strangers[0]}, 10, AppearanceFit::singleSample, 1},
        {"no layer in common", 2, strangers, 10, AppearanceFit::nothingMeasurable, 25},
        {"no iterations", 2, strangers, 0, AppearanceFit::nothingMeasurable, 25},
        {"in one place", 2, twins, 0, AppearanceFit::nothingMeasurable, 1},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        AppearanceModel model;
        model.setSamples(each.featureCount, each.samples);
        // Starts at a value that no case expects, so that a fit that leaves the error untouched is
        // noticed.
        float error = 7;
        EXPECT_EQ(model.fit(each.iterations, 0.1f, &error), each.result);
        EXPECT_EQ(error, 0);
        EXPECT_NEAR(model.bandwidth(), each.bandwidth, 1e-9);
    }
}

TEST(AppearanceModel, ShowsWhatASingleSampleShows) {
    // At rest, smiling, surprised, blinking: closed eyes are a layer of their own.
    const auto face = [](std::vector<float> features, float closed) {
        // All faces give layer 1 the same opacity, so only features and visibility tell them
        // apart.
        return AppearanceSample{std::move(features), {{1, 1}}, {{1, closed}}};
    };
    const std::vector<AppearanceSample> faces{face({0, 0, 0, 0}, 0), face({0, 0, 0.8f, 0.8f}, 0),
                                              face({0, 0, 1, 0}, 0), face({1, 1, 0, 0}, 1)};
    AppearanceModel model;
    model.setSamples(4, faces);
    model.fit(kTrainingIterations, kTrainingRate, nullptr);
    model.settleVisibility();
    for (const AppearanceSample& sample : faces)
        EXPECT_EQ(predict(model, sample.features).visibility, sample.visibilityEntries);
    // Unweighted, the squared distance is 0.06 to the blink and 1.46 to rest. For the next query
    // it is 0.99 and 0.19, so the layer stays hidden.
    EXPECT_EQ(predict(model, {0.9f, 0.8f, 0.1f, 0}).visibility, faces[3].visibilityEntries);
    EXPECT_EQ(predict(model, {0.3f, 0.3f, 0.1f, 0}).visibility, faces[0].visibilityEntries);
}

TEST(AppearanceModel, PredictsByNearness) {
    AppearanceModel model;
    AppearancePrediction prediction;
    const float query[] = {0.5f};
    EXPECT_FALSE(model.predict(query, false, prediction));

    // Both samples weigh a half at 0.5.
    model.setSamples(1, std::vector<AppearanceSample>{
                            {.features = {0, 9},
                             .opacityEntries = {{4, 1}, {2, 0.2f}},
                             .visibilityEntries = {{4, 1}, {2, 0}},
                             .blendEntries = {{4, 3}, {2, 5}, {6, -1}}},
                            {.opacityEntries = {{4, 0}}, .visibilityEntries = {{4, 0}}, .blendEntries = {{4, 2}}}});
    // The first sample has a feature too many and the second has none; the model has to take both.
    prediction = predict(model, {0.5f});
    // Layer 4 blends to (1 + 0) / 2. Layer 2 is given by the first sample alone, which counts in
    // full there, so 0.2 is not halved. Results come by layer, though the samples name 4 before 2.
    EXPECT_THAT(prediction.opacity, ElementsAre(entry(2, 0.2f), entry(4, 0.5f)));
    // Exactly half of the weight is enough to show layer 4.
    EXPECT_THAT(prediction.visibility, ElementsAre(entry(2, 0), entry(4, 1)));
    // On layer 4 the values 2 and 3 tie, and the smaller wins. Layer 6 has only -1, which leaves
    // it out.
    EXPECT_THAT(prediction.blend, ElementsAre(entry(2, 5), entry(4, 2)));
    EXPECT_EQ(prediction.transitionId, kNoTransition);

    EXPECT_FALSE(model.predict(nullptr, false, prediction));
    // NaN spreads to the sum of the weights, which then fails its test. The lists are cleared
    // before that, so the earlier result does not linger.
    const float nowhere[] = {NAN};
    EXPECT_FALSE(model.predict(nowhere, false, prediction));
    EXPECT_THAT(prediction.opacity, IsEmpty());
}

// Two samples a unit apart; the query lies on the first, whose weight is 1 / (1 + 1/e).
struct TwoTransitions : testing::Test {
    TwoTransitions() {
        model.setSamples(1, std::vector<AppearanceSample>{{.features = {0},
                                                           .opacityEntries = {{1, 1}},
                                                           .visibilityEntries = {{1, 1}},
                                                           .blendEntries = {{1, 4}},
                                                           .transitionId = 10},
                                                          {.features = {1},
                                                           .opacityEntries = {{1, 0}},
                                                           .visibilityEntries = {{1, 0}},
                                                           .blendEntries = {{1, 6}},
                                                           .transitionId = 20}});
    }

    // About 0.731, which leaves 0.269 for the second sample.
    const float near = 1 / (1 + std::exp(-1.0f));
    AppearanceModel model;
};

TEST_F(TwoTransitions, TheHeaviestSampleSwitchesOverItsThresholds) {
    AppearancePrediction prediction = predict(model, {0}, true);
    EXPECT_EQ(prediction.transitionId, 10);
    EXPECT_FLOAT_EQ(prediction.winnerWeight, near);
    EXPECT_TRUE(prediction.settled);
    EXPECT_THAT(prediction.visibility, ElementsAre(entry(1, 1)));
    EXPECT_THAT(prediction.blend, ElementsAre(entry(1, 4)));

    // The winner's 0.731 passes the blend threshold of 0.7 but not the 0.8 for visibility and
    // settling.
    model.setTransition(10, {.visibilityThreshold = 0.8f, .blendThreshold = 0.7f, .settleThreshold = 0.8f});
    prediction = predict(model, {0}, true);
    EXPECT_THAT(prediction.visibility, IsEmpty());
    EXPECT_THAT(prediction.blend, ElementsAre(entry(1, 4)));
    EXPECT_FALSE(prediction.settled);
}

TEST_F(TwoTransitions, CurvesShapeWeights) {
    const UnitCurve full = curve({0, 1, 1, 1}), none = curve({0, 0, 1, 0}), half = curve({0, 0.5f, 1, 0.5f});
    // `mass`, about 0.368, is the second sample's nearness before normalising; `far`, about 0.269,
    // is its weight afterwards.
    const float far = 1 - near, mass = std::exp(-1.0f);
    const auto opacity = [&] { return predict(model, {0}, true).opacity[0].value; };
    EXPECT_FLOAT_EQ(opacity(), near);

    // Opacity follows the switch curve until it has its own.
    model.setTransition(10, {.switchCurve = none});
    // The first sample is shaped to 0, so the second has all the weight and its opacity of 0
    // remains.
    EXPECT_FLOAT_EQ(opacity(), 0);
    EXPECT_EQ(predict(model, {0}, true).transitionId, 20);
    model.setTransition(10, {.switchCurve = none, .opacityCurve = half});
    EXPECT_FLOAT_EQ(opacity(), 0.5f / (0.5f + far));

    // The other sample is near by `mass`: by so much its pair curve replaces the transition's own.
    model.setTransition(10, {.opacityCurve = half, .opacityPairCurves = {{10, none}, {20, full}, {30, none}}});
    // The curve for 10 is skipped as the transition's own, the one for 30 because no sample has
    // that id. That leaves 0.632 * 0.5 + 0.368 = 0.684 against 0.269, an opacity of about 0.718.
    const float paired = (1 - mass) * 0.5f + mass;
    EXPECT_FLOAT_EQ(opacity(), paired / (paired + far));
    // Seen from the second sample, the first has the whole mass.
    model.setTransition(10, {});
    model.setTransition(20, {.switchCurve = none, .switchPairCurves = {{10, full}}});
    // For opacity the second sample falls back on the switch curve but not on the switch pair
    // curves, so it is shaped to 0 and the first decides alone.
    EXPECT_FLOAT_EQ(opacity(), 1);
    // For switches the pair curve gives 1 against the first sample's 0.731, and 1 / 1.731 is about
    // 0.578.
    EXPECT_FLOAT_EQ(predict(model, {0}, true).winnerWeight, 1 / (1 + near));
    EXPECT_EQ(predict(model, {0}, true).transitionId, 20);

    // Curves that leave nothing are ignored.
    model.setTransition(10, {.switchCurve = none});
    model.setTransition(20, {.switchCurve = none});
    EXPECT_FLOAT_EQ(opacity(), near);
    model.clearTransitions();
    EXPECT_TRUE(model.transitionOrDefault(10).switchCurve.empty());
}

TEST_F(TwoTransitions, PredictAFrameWithoutAllocating) {
    model.setTransition(20, {.switchPairCurves = {{10, curve({0, 0, 1, 1})}}});
    AppearancePrediction prediction;
    const float query[] = {0.2f};
    const auto frame = [&] {
        EXPECT_TRUE(model.predict(query, true, prediction));
        EXPECT_TRUE(model.predict(query, false, prediction));
    };
    // The first frame may grow the buffers; the second must find them large enough, with and
    // without transitions.
    frame();
    const long before = allocationCount;
    frame();
    EXPECT_EQ(allocationCount, before);
}

}  // namespace
}  // namespace Vantor::Core
