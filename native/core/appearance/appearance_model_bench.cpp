// What an appearance model costs each frame, and how long a rig waits for its training when it loads.
#include <benchmark/benchmark.h>

#include <random>

#include "native/core/appearance/appearance_model.h"

namespace Vantor::Core {
namespace {

// Both benchmarks use the same 60 samples of 52 features, so their times differ by the number of
// layers and by the work done, not by the size of the rig.
constexpr std::int32_t kFeatures = 52, kSamples = 60;

// Builds the same model at each call, as the seed is fixed. It calls setSamples but not fit, so
// the training benchmark runs fit itself.
AppearanceModel trainedOn(std::int32_t layers) {
    std::mt19937 random(5);
    std::uniform_real_distribution<float> value(0, 1);
    std::vector<AppearanceSample> samples(kSamples);
    for (std::int32_t i = 0; i < kSamples; ++i) {
        // Sixty samples over twelve ids give each transition five samples, whose nearness adds up
        // to one mass.
        samples[i].transitionId = i % 12;
        for (std::int32_t feature = 0; feature < kFeatures; ++feature) samples[i].features.push_back(value(random));
        for (std::int32_t layer = 0; layer < layers; ++layer) {
            // With 100 layers this makes 6000 opacity cells to blend per query.
            samples[i].opacityEntries.push_back({layer, value(random)});
            samples[i].visibilityEntries.push_back({layer, 1});
            samples[i].blendEntries.push_back({layer, 0});
        }
    }
    AppearanceModel model;
    model.setSamples(kFeatures, samples);
    return model;
}

void predictFrame(benchmark::State& state) {
    AppearanceModel model = trainedOn(100);
    const std::vector<float> query(kFeatures, 0.5f);
    AppearancePrediction prediction;
    // The iterations share one prediction, so its lists keep their capacity between frames.
    for (auto _ : state) benchmark::DoNotOptimize(model.predict(query.data(), state.range(0) != 0, prediction));
}
BENCHMARK(predictFrame)->ArgName("transitions")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void trainAsTheRuntimeDoes(benchmark::State& state) {
    AppearanceModel model = trainedOn(static_cast<std::int32_t>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(model.fit(400, 0.08f, nullptr));
}
BENCHMARK(trainAsTheRuntimeDoes)->ArgName("layers")->Arg(5)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
