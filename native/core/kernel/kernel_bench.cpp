// What a tracked face costs each frame, and how long an artist waits for training.
#include <benchmark/benchmark.h>

#include <random>

#include "native/core/kernel/kernel_expression_model.h"

namespace Vantor::Core {
namespace {

constexpr int kPoints = 1220, kFeatures = 52, kNodes = 600, kRegions = 12;

std::vector<float> randomFloats(int count) {
    static std::mt19937 random(7);
    std::normal_distribution<float> value;
    std::vector<float> values(count);
    for (float& each : values) each = value(random);
    return values;
}

KernelExpressionModel faceRig(int keyframes) {
    KernelExpressionModel model;
    for (int k = 0; k < keyframes; ++k)
        model.addKeyframe(randomFloats(3 * kPoints).data(), 3 * kPoints, randomFloats(kFeatures).data(), kFeatures,
                          randomFloats(2 * kNodes).data(), 2 * kNodes);
    std::vector<std::int32_t> nodeRegion(kNodes);
    for (int node = 0; node < kNodes; ++node) nodeRegion[node] = node % kRegions;
    model.setRegions(nodeRegion.data(), kNodes, kRegions, 40);
    return model;
}

void predictFrame(benchmark::State& state) {
    KernelExpressionModel model = faceRig(int(state.range(0)));
    const auto cloud = randomFloats(3 * kPoints), features = randomFloats(kFeatures);
    std::vector<float> deltas(2 * kNodes);
    for (auto _ : state)
        model.predict(cloud.data(), 3 * kPoints, features.data(), kFeatures, deltas.data(), 2 * kNodes);
}
BENCHMARK(predictFrame)->Arg(20)->Arg(60)->Arg(200)->Unit(benchmark::kMicrosecond);

void trainAsTheStudioDoes(benchmark::State& state) {
    KernelExpressionModel model = faceRig(int(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(model.fitMetric(400));
}
BENCHMARK(trainAsTheStudioDoes)->Arg(20)->Arg(60)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
