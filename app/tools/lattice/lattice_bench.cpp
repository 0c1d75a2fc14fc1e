#include <benchmark/benchmark.h>

#include "app/tools/common/large_layer_testing.h"
#include "app/tools/lattice/lattice_warp_tool.h"

namespace quillo {

/// One event of a node's drag over 10,000 vertices that 100 cage points move.
void latticeStep(benchmark::State& state) {
    LargeLayer<LatticeWarpTool> session(AppTool::lattice, 100, 100);
    session.drag({-1, -1}, {{401, -1}, {401, 401}, {-1, 401}});
    session.tool.press({{200, 200}});
    double x = 200;
    for (auto _ : state) session.tool.move({{x = x > 210 ? 200 : x + 1, 200}});
    session.tool.release({{x, 200}});
}
BENCHMARK(latticeStep)->Unit(benchmark::kMillisecond);

}  // namespace quillo
