// A frame of a rig whose layers all move, against plainly reading the same bases with the same threads.
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/testing/plain_read_testing.h"

namespace Vantor::Core {
namespace {

// The fixed seed yields the same numbers on each call and each run, and the range starts at 0.1,
// so no weight and no displacement is zero.
std::vector<float> randomFloats(std::size_t count) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> value(0.1f, 1.0f);
    std::vector<float> values(count);
    for (float& each : values) each = value(random);
    return values;
}

// Every layer is assigned from a plain pointer rather than from shared weights, so equal layers
// still hold separate copies. With 100 layers of 1000 vertices and 60 control points that is 100 *
// 60000 * 4 = 24,000,000 bytes to go through per frame.
struct Rig {
    std::vector<DenseBasis> layers;
    std::vector<float> displacements;

    Rig(int layerCount, int vertexCount, int controlCount)
        : layers(layerCount), displacements(randomFloats(2 * controlCount)) {
        const auto rest = randomFloats(2 * vertexCount);
        const auto weights = randomFloats(std::size_t(vertexCount) * controlCount);
        for (auto& layer : layers) layer.assign(rest.data(), vertexCount, weights.data(), controlCount);
    }
    // Needs at least one layer, and counts on all layers having the size of the first.
    std::int64_t bytes() const { return std::int64_t(layers.size() * layers[0].weights().size_bytes()); }
};

// Side by side calls are allowed here because each task evaluates a different layer into that
// layer's own buffer; the displacements are only read.
void manyLayersMove(benchmark::State& state) {
    Rig rig(100, 1000, 60);
    compareWithRead(
        state,
        [&] { workerPool().run(100, [&](int i) { rig.layers[i].evaluateSerial(rig.displacements.data(), 60); }); },
        [&] { workerPool().run(100, [&](int i) { readThrough(rig.layers[i].weights()); }); });
    state.SetBytesProcessed(state.iterations() * rig.bytes());
}
void oneLargeLayerMoves(benchmark::State& state) {
    Rig rig(1, 40000, 200);
    const auto weights = rig.layers[0].weights();
    // 40000 * 200 weights split evenly into 8 parts of 1,000,000. A size that 8 does not divide
    // would leave the remainder unread and make the comparison uneven.
    const std::size_t part = weights.size() / 8;
    compareWithRead(
        state, [&] { rig.layers[0].evaluateWithPool(rig.displacements.data(), 200, workerPool()); },
        [&] { workerPool().run(8, [&](int i) { readThrough(weights.subspan(i * part, part)); }); });
    state.SetBytesProcessed(state.iterations() * rig.bytes());
}
BENCHMARK(manyLayersMove)->UseManualTime();
BENCHMARK(oneLargeLayerMoves)->UseManualTime();

void prepareFit(benchmark::State& state) {
    Rig rig(1, 1000, 60);
    for (auto _ : state) rig.layers[0].prepareFit(1e-6f);
}
// Preparation stays outside the timed loop, since one factor serves many targets.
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
