// A frame of a rig whose layers all move, against plainly reading the same bases with the same threads.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <random>
#include <vector>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {
namespace {

std::vector<float> randomFloats(std::size_t count) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> value(0.1f, 1.0f);
    std::vector<float> values(count);
    for (float& each : values) each = value(random);
    return values;
}

struct Rig {
    std::vector<DenseBasis> layers;
    std::vector<float> displacements;

    Rig(int layerCount, int vertexCount, int controlCount)
        : layers(layerCount), displacements(randomFloats(2 * controlCount)) {
        const auto rest = randomFloats(2 * vertexCount);
        const auto weights = randomFloats(std::size_t(vertexCount) * controlCount);
        for (auto& layer : layers) layer.assign(rest.data(), vertexCount, weights.data(), controlCount);
    }
    std::int64_t bytes() const { return std::int64_t(layers.size() * layers[0].weights().size_bytes()); }
};

// Enough sums side by side that the additions don't hold up the reading.
void readThrough(std::span<const float> values) {
    using Lanes [[gnu::vector_size(32)]] = float;
    Lanes sums[8] = {};
    for (std::size_t i = 0; i + 64 <= values.size(); i += 64) {
#pragma GCC unroll 8
        for (int k = 0; k < 8; ++k) {
            Lanes part;
            std::memcpy(&part, values.data() + i + 8 * k, sizeof part);
            sums[k] += part;
        }
    }
    for (auto& sum : sums) benchmark::DoNotOptimize(sum);
}

// Runs both in turn, so that what else the machine does meets both alike. Time is that of `move`.
template <class Move, class Read>
void compare(benchmark::State& state, const Rig& rig, Move move, Read read) {
    using Clock = std::chrono::steady_clock;
    std::vector<double> ratios;
    for (auto _ : state) {
        const auto start = Clock::now();
        move();
        const auto middle = Clock::now();
        read();
        const std::chrono::duration<double> moving = middle - start;
        const std::chrono::duration<double> reading = Clock::now() - middle;
        state.SetIterationTime(moving.count());
        ratios.push_back(moving / reading);
    }
    std::nth_element(ratios.begin(), ratios.begin() + ratios.size() / 2, ratios.end());
    state.counters["times_a_plain_read"] = ratios[ratios.size() / 2];
    state.SetBytesProcessed(state.iterations() * rig.bytes());
}

void manyLayersMove(benchmark::State& state) {
    Rig rig(100, 1000, 60);
    compare(
        state, rig,
        [&] { workerPool().run(100, [&](int i) { rig.layers[i].evaluateSerial(rig.displacements.data(), 60); }); },
        [&] { workerPool().run(100, [&](int i) { readThrough(rig.layers[i].weights()); }); });
}
void oneLargeLayerMoves(benchmark::State& state) {
    Rig rig(1, 40000, 200);
    const auto weights = rig.layers[0].weights();
    const std::size_t part = weights.size() / 8;
    compare(
        state, rig, [&] { rig.layers[0].evaluateWithPool(rig.displacements.data(), 200, workerPool()); },
        [&] { workerPool().run(8, [&](int i) { readThrough(weights.subspan(i * part, part)); }); });
}
BENCHMARK(manyLayersMove)->UseManualTime();
BENCHMARK(oneLargeLayerMoves)->UseManualTime();

void prepareFit(benchmark::State& state) {
    Rig rig(1, 1000, 60);
    for (auto _ : state) rig.layers[0].prepareFit(1e-6f);
}
void fitTargets(benchmark::State& state) {
    Rig rig(1, 1000, 60);
    rig.layers[0].prepareFit(1e-6f);
    const auto targets = randomFloats(2000);
    std::vector<float> displacements(120);
    for (auto _ : state) rig.layers[0].fitTargets(targets.data(), displacements.data(), 60, nullptr);
}
BENCHMARK(prepareFit);
BENCHMARK(fitTargets);

}  // namespace
}  // namespace Vantor::Core
