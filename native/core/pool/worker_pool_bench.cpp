// What it costs to hand out work: a job whose items do next to nothing.
#include <benchmark/benchmark.h>

#include "native/core/pool/worker_pool.h"

namespace Vantor::Core {
namespace {

void runItems(benchmark::State& state) {
    for (auto _ : state) {
        workerPool().run(static_cast<std::int32_t>(state.range(0)), [](int i) { benchmark::DoNotOptimize(i); });
    }
}
BENCHMARK(runItems)->Arg(1)->Arg(2)->Arg(8)->Arg(100)->Arg(1000)->UseRealTime();

}  // namespace
}  // namespace Vantor::Core
