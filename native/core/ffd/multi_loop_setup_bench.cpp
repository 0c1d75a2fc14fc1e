// Binding a mesh to a loop (once a mesh or cage changes) and solving it (on every drag).
#include <benchmark/benchmark.h>

#include "native/core/ffd/grid_mesh_testing.h"
#include "native/core/ffd/multi_loop_setup.h"

namespace Vantor::Core {
namespace {

struct Scene {
    GridMesh grid;
    std::vector<float> loop;
    std::vector<std::int32_t> sizes{200};

    explicit Scene(int cells) : grid(cells), loop(circle(5.0f * cells, 5.0f * cells, 4.5f * cells, 200)) {}
    LoopSet loops() const { return {loop, sizes, {}}; }
};

void bindLoops(benchmark::State& state) {
    const Scene scene(static_cast<int>(state.range(0)));
    MultiLoopSetup setup;
    for (auto _ : state) setup.precompute(scene.grid.view(), scene.loops(), 1);
}
void solveLoops(benchmark::State& state) {
    const Scene scene(static_cast<int>(state.range(0)));
    MultiLoopSetup setup;
    setup.precompute(scene.grid.view(), scene.loops(), 1);
    for (auto _ : state) benchmark::DoNotOptimize(setup.solve(scene.loop, scene.sizes));
}
// Cells a side: about 1,000, 10,000 and 40,000 vertices.
BENCHMARK(bindLoops)->Arg(31)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);
BENCHMARK(solveLoops)->Arg(31)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
