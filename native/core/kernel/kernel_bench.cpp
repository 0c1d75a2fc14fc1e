// What a tracked face costs each frame, and how long an artist waits for training.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "native/core/kernel/kernel_expression_model.h"

namespace Vantor::Core {
namespace {

// 600 nodes in 12 regions make 50 nodes, or 100 delta floats, for each region.
constexpr int kPoints = 1220, kFeatures = 52, kNodes = 600, kRegions = 12;

// The generator is static and runs on from call to call: keyframes differ from each other, while
// the fixed seed repeats the same sequence in the next run.
std::vector<float> randomFloats(int count) {
    static std::mt19937 random(7);
    std::normal_distribution<float> value;
    std::vector<float> values(count);
    for (float& each : values) each = value(random);
    return values;
}

KernelExpressionModel faceRig(int keyframes) {
    KernelExpressionModel model;
    // The temporary lists live until the call returns, which is enough because addKeyframe copies
    // them.
    for (int k = 0; k < keyframes; ++k)
        model.addKeyframe(randomFloats(3 * kPoints).data(), 3 * kPoints, randomFloats(kFeatures).data(), kFeatures,
                          randomFloats(2 * kNodes).data(), 2 * kNodes);
    std::vector<std::int32_t> nodeRegion(kNodes);
    for (int node = 0; node < kNodes; ++node) nodeRegion[node] = node % kRegions;
    // Must come after the keyframes, which set the node count that setRegions checks against. With
    // 20 keyframes or more and 40 of 1220 points, it also goes through the choice of points by
    // their motion.
    model.setRegions(nodeRegion.data(), kNodes, kRegions, 40);
    return model;
}

// Model and input are built before the timed loop, so only predict is measured.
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
// The model is built once, outside the timed loop, so a second iteration would call fitMetric on
// the model that the first had already worked on.
BENCHMARK(trainAsTheStudioDoes)->Arg(20)->Arg(30)->Arg(60)->Iterations(1)->Unit(benchmark::kMillisecond);

// What the same training costs when written down plainly: in each step every keyframe is compared with every other one,
// coordinate by coordinate, once for the weights and once for their gradient.
void trainInAPlainLoop(benchmark::State& state) {
    // 3 * 40 + 52 = 172 numbers describe a face, and 2 * 600 / 12 = 100 describe a region's
    // movement. These match the sizes that faceRig sets up.
    constexpr int kCoordinates = 3 * 40 + kFeatures, kComponents = 2 * kNodes / kRegions;
    const int keyframes = int(state.range(0));
    const auto faces = randomFloats(keyframes * kCoordinates), deltas = randomFloats(keyframes * kComponents);
    for (auto _ : state) {
        // With 30 keyframes, 12 regions * 400 steps * 900 pairs * 172 coordinates make about 743
        // million differences for the distances, and as many again for the gradient. All regions
        // reuse the same random data, since only the time counts.
        for (int region = 0; region < kRegions; ++region) {
            std::vector<float> logWeights(kCoordinates, -5), weights(keyframes), residual(kComponents);
            for (int step = 0; step < 400; ++step) {
                std::vector<float> gradient(kCoordinates);
                for (int i = 0; i < keyframes; ++i) {
                    float sum = 0;
                    for (int j = 0; j < keyframes; ++j) {
                        float distance = 0;
                        for (int c = 0; c < kCoordinates; ++c) {
                            const float way = faces[i * kCoordinates + c] - faces[j * kCoordinates + c];
                            // Weights are kept as logarithms, so a step of any size or sign leaves
                            // them positive.
                            distance += std::exp(logWeights[c]) * way * way;
                        }
                        // A keyframe gets no weight in its own prediction. At distance 0 it would
                        // outweigh the others and hide how well they predict it.
                        sum += weights[j] = i == j ? 0 : std::exp(-distance);
                    }
                    for (int k = 0; k < kComponents; ++k) {
                        // Starts at minus the true movement and adds the weighted mean of the
                        // others, which leaves the prediction's error.
                        residual[k] = -deltas[i * kComponents + k];
                        for (int j = 0; j < keyframes; ++j) residual[k] += weights[j] / sum * deltas[j * kComponents + k];
                    }
                    for (int j = 0; j < keyframes; ++j) {
                        // Doesn't depend on the coordinate, so it is summed once for each pair,
                        // ahead of the loop over coordinates.
                        float pull = 0;
                        for (int k = 0; k < kComponents; ++k) pull += residual[k] * deltas[j * kComponents + k];
                        for (int c = 0; c < kCoordinates; ++c) {
                            const float way = faces[i * kCoordinates + c] - faces[j * kCoordinates + c];
                            gradient[c] -= weights[j] / sum * pull * way * way;
                        }
                    }
                }
                for (int c = 0; c < kCoordinates; ++c) logWeights[c] -= 1e-6f * gradient[c];
            }
            benchmark::DoNotOptimize(logWeights.data());
        }
    }
}
BENCHMARK(trainInAPlainLoop)->Arg(30)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
