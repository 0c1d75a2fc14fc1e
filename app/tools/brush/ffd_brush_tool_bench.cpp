#include "app/tools/brush/ffd_brush_tool.h"

#include <benchmark/benchmark.h>

#include "app/tools/common/large_layer_testing.h"

namespace quillo {

/// One event of a stroke over 10,000 vertices that 100 cage points move.
void brushStep(benchmark::State& state) {
    LargeLayer<FfdBrushTool> session(AppTool::inverseBrush, 100, 100);
    session.tool.setSettings({.mode = BrushMode::grab, .radius = 400});
    session.tool.press({{200, 200}});
    double x = 200;
    for (auto _ : state) session.tool.move({{x = x > 210 ? 200 : x + 1, 200}});
    session.tool.release({{x, 200}});
}
BENCHMARK(brushStep)->Unit(benchmark::kMillisecond);

}  // namespace quillo
