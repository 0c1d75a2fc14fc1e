// What a layer costs in a bake, without what the model takes.
#include <benchmark/benchmark.h>

#include "native/imaging/bake/bake_stages.h"

namespace Vantor::Depth {

namespace {

// Also the divisor that turns the time of one run into the time per layer.
constexpr std::int32_t kLayers = 8;

// A background and discs that lie partly over each other.
void bakeLayers(benchmark::State& state) {
    const auto side = static_cast<std::int32_t>(state.range(0));
    DepthBakeInput whole;
    whole.width = whole.height = side;
    whole.visibleLayers = {{}};
    for (std::int32_t layer = 0; layer < kLayers; ++layer) {
        DepthMask mask(side, side, layer == 0);
        // The centres run down the diagonal in steps of side / 9 per axis, about 0.157 of the side
        // apart. With a diameter of 0.3, neighbouring discs overlap.
        const float radius = 0.15f * static_cast<float>(side),
                    centre = static_cast<float>(side * (layer + 1)) / (kLayers + 1);
        for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
            const float x = static_cast<float>(i % side) - centre, y = static_cast<float>(i / side) - centre;
            if (x * x + y * y < radius * radius) mask.bytes[i] = 1;
        }
        whole.layerMasks.emplace_back(mask);
        whole.visibleLayers[0].push_back(layer);
    }
    whole.compositeMasks = {DepthMask(side, side, true)};
    whole.compositeDepths = {Field(side, side)};
    for (std::size_t i = 0; i < whole.compositeDepths[0].values.size(); ++i) {
        // A scattered part below 1 on top of the row number, so the depths rise downwards without
        // being smooth.
        whole.compositeDepths[0].values[i] =
            static_cast<float>(i * 7919 % 1000) * 0.001f + static_cast<float>(i / side);
    }
    // Built once and shared, so a call costs no more than copying a pointer.
    const auto estimate = std::make_shared<const DepthEstimate>(Field(518, 518, 1.0f), side, side);
    whole.layerDepth = [&](std::int32_t) { return estimate; };

    // The input is passed by value, so each run works on a fresh copy, and the time for copying is
    // included.
    for (auto _ : state) benchmark::DoNotOptimize(runBakeStages(whole));
    // The rate is layers per second over all iterations; inverted, it reads as seconds per layer.
    state.counters["perLayer"] =
        benchmark::Counter(kLayers, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(bakeLayers)->Arg(1024)->Arg(4096)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace Vantor::Depth
