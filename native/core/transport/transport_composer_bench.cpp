// A rig of 100 layers that ride on 100 others, with 1,000 vertices and 60 cage nodes each: what one
// frame of it costs, beside reading the bases once.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/testing/allocation_count_testing.h"
#include "native/core/transport/carried_grid_testing.h"
#include "native/core/transport/transport_composer.h"

namespace Vantor::Core {
namespace {

constexpr int kLayers = 100;
constexpr int kCells = 31;  // 1,024 vertices
constexpr int kNodes = 60;

// Members are initialised in the order they are declared: vertexCount reads the grid and status
// copies zeros, so both have to stay below what they use.
struct Rig {
    CarriedGrid grid{{}, {}, kCells, kCells, 10};
    int vertexCount = grid.child.points.size() / 2;
    TransportPairs pairs;
    TransportComposer composer;
    std::vector<DenseBasis> bases{kLayers};
    std::vector<std::int32_t> children, parents, offsets, cageOffsets, vertexOffsets;
    // Parentheses matter here: braces would make a vector of the two numbers.
    std::vector<std::int32_t> zeros = std::vector<std::int32_t>(kLayers, 0);
    std::vector<std::int32_t> status = zeros;
    std::vector<Placement> affines{kLayers};
    std::vector<float> cages, vertices;
    std::vector<FfdFitStats> stats{kLayers};
    std::vector<float> moved[2];
    int frame = 0;

    explicit Rig(bool cage) {
        std::vector<float> weights(kNodes * vertexCount, 0.0f);
        for (int v = 0; v < vertexCount; ++v) {
            // Six neighbouring nodes share each vertex, with weights 0/15 to 5/15 that add up to
            // 1. Vertex 512 of 1,024 starts at node 512 * 60 / 1024 = 30 and uses nodes 30 to 35.
            for (int k = 0; k < 6; ++k) weights[((v * kNodes / vertexCount + k) % kNodes) * vertexCount + v] = k / 15.f;
        }
        for (int i = 0; i <= kLayers; ++i) {
            offsets.push_back(i);
            cageOffsets.push_back(cage ? 2 * kNodes * i : 0);
            vertexOffsets.push_back(cage ? 0 : 2 * vertexCount * i);
        }
        // The extra float keeps data() from being null when all places are empty, which compose()
        // would refuse.
        cages.resize(cageOffsets.back() + 1);
        vertices.resize(vertexOffsets.back() + 1);
        for (int i = 0; i < kLayers; ++i) {
            children.push_back(i);
            parents.push_back(1000 + i);
            grid.uploadTo(pairs, i, 1000 + i);
            bases[i].assign(grid.child.points.data(), vertexCount, weights.data(), kNodes);
            bases[i].prepareFit(0.1f);
        }
        // Pose 0 only shifts the parent, pose 1 also shears it by 0.1. The full name is needed
        // because the member `moved` hides the function.
        for (int k : {0, 1}) moved[k] = Vantor::Core::moved(grid.parent.points, {{1, 0.1f * k, 0, 1}, {5, 5}});
    }

    // Without `moving` the revisions stay as they were, the uploads return early and compose()
    // finds nothing changed. The parent can be given the child's vertexCount because both grids
    // have kCells cells a side.
    void step(bool moving) {
        if (moving) ++frame;
        for (int i = 0; i < kLayers; ++i) {
            pairs.setParentFrame(parents[i], grid.parent.points.data(), grid.parent.indices.data(),
                                 grid.parent.indices.size(), vertexCount, moved[frame % 2].data(), frame);
            pairs.setChildExpression(i, grid.child.points.data(), vertexCount, 1);
        }
        const TransportStage stage{kLayers, children.data(), offsets.data(), parents.data(), affines.data()->data(),
                                   affines.data()->data(), cageOffsets.data(), vertexOffsets.data(), zeros.data(),
                                   zeros.data(), cages.data(), vertices.data(), stats.data(), status.data()};
        composer.compose(stage, pairs, [this](std::int32_t layer) { return &bases[layer]; }, workerPool());
    }
};

void BM_Frame(benchmark::State& state) {
    const bool cage = state.range(0);
    const bool moving = state.range(1);
    Rig rig(cage);
    // Lets the buffers grow to size before allocations are counted, and leaves a composed frame
    // behind for the runs that don't move.
    for (int i = 0; i < 3; ++i) rig.step(true);
    const long before = allocationCount;
    for (auto _ : state) rig.step(moving);
    // The sum over all iterations, not a figure per frame.
    state.counters["allocations"] = double(allocationCount - before);
    // Looks at the last frame: 1 for composed, 2 for unchanged.
    if (rig.status != std::vector<std::int32_t>(kLayers, moving ? 1 : 2)) state.SkipWithError("not composed");
}
// The work is done on pool threads, which the main thread's processor time would not show.
BENCHMARK(BM_Frame)->ArgNames({"cage", "moving"})->ArgsProduct({{0, 1}, {0, 1}})->UseRealTime();

// The yardstick: the same pool, split by layer as well, only reads the weights.
void BM_ReadBases(benchmark::State& state) {
    const Rig rig(true);
    std::vector<float> sums(kLayers);
    for (auto _ : state) {
        workerPool().run(kLayers, [&](std::int32_t i) {
            const auto weights = rig.bases[i].weights();
            float lanes[16] = {};
            // Sixteen separate sums keep the additions from waiting on one another. A remainder of
            // fewer than 16 weights is left out.
            for (std::size_t k = 0; k + 16 <= weights.size(); k += 16) {
                for (int lane = 0; lane < 16; ++lane) lanes[lane] += weights[k + lane];
            }
            sums[i] = std::accumulate(lanes, lanes + 16, 0.0f);
        });
        benchmark::DoNotOptimize(sums.data());
    }
}
BENCHMARK(BM_ReadBases)->UseRealTime();

}  // namespace
}  // namespace Vantor::Core
