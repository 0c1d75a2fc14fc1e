// How long it takes until a caged layer can move.
#include <benchmark/benchmark.h>

#include <cmath>

#include "native/core/ffd/basis_build.h"
#include "native/core/ffd/grid_mesh_testing.h"

namespace Vantor::Core {
namespace {

// A cage of 60 points with 20 samples for each, around about 1,000 vertices. A point moves the samples beside it.
void buildBasis(benchmark::State& state) {
    constexpr int kControls = 60, kSamples = 20 * kControls;
    const GridMesh grid(31);
    const std::vector<float> loop = circle(155, 155, 140, kSamples);
    const std::vector<std::int32_t> sizes{kSamples};
    std::vector<float> probes;
    for (int control = 0; control < kControls; ++control) {
        const std::size_t start = probes.size();
        probes.insert(probes.end(), loop.begin(), loop.end());
        for (int i = -19; i < 20; ++i)
            probes[start + 2 * std::size_t((20 * control + i + kSamples) % kSamples)] += 100 * (1 - std::abs(i) / 20.0f);
    }
    std::size_t bytes = 0;
    for (auto _ : state) {
        FfdBasisBuildResult build;
        if (!buildFfdBasis(grid.view(), {loop, sizes, {}}, 1, probes, kControls, 100, build)) state.SkipWithError("refused");
        bytes = build.setup.memoryBytes();
    }
    state.counters["setupBytes"] = double(bytes);
}
BENCHMARK(buildBasis)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
