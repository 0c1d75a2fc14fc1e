// From a drag of a tuning slider to the motion that the panel shows for it, with the panel's event loop running.
#include <QCoreApplication>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>

#include "app/animation/physics/physics_tuner.h"
#include "app/base/bench_application_testing.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/bindings/engine_worker_service.h"

namespace quillo {
namespace {

PhysicsModel strand(int nodes) {
    PhysicsModel body;
    for (int i = 0; i < nodes; ++i) {
        PhysicsNode node;
        node.point = {50, 20.0 * i};
        node.fixed = i == 0;
        body.addNode(node);
        body.linkNodes(i - 1, i);
    }
    // Set explicitly, because the benchmark changes the frequency through this optional.
    body.params = defaultPhysicsParams;
    return body;
}

void newMotion(benchmark::State& state) {
    // Static, so that it is made once and outlives the repeated runs of this function.
    static const BenchApplication<QCoreApplication> application;

    const EngineWorkerService workers(builtEnginePath());
    PhysicsTuner tuner(builtEngine().engine, &workers);
    bool isShown = false;
    const Subscription watch = tuner.listen([&] { isShown = true; });

    PhysicsModel body = strand(int(state.range(0)));
    // Taken once, so the drive stays the same while the frequency changes.
    const TuneRanges ranges = tuneRanges(body, 0);
    double longest = 0;
    for (auto _ : state) {
        // Each round needs another frequency, as the tuner ignores a test equal to the last one.
        // It climbs by 0.01 and starts again at 1 after reaching 10.
        body.params->frequency = body.params->frequency < 10 ? body.params->frequency + 0.01 : 1;
        QElapsedTimer time;
        time.start();
        // Cleared before asking, so only the result of this round ends the wait.
        isShown = false;
        tuner.show(body, 0, {.amplitude = ranges.amplitude, .speed = ranges.speed});
        while (!isShown) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        longest = std::max(longest, double(time.nsecsElapsed()) / 1e6);
    }
    state.counters["longest_ms"] = longest;
}
// Measured in real time, since the work happens in a worker and this thread mostly waits.
BENCHMARK(newMotion)->ArgName("nodes")->Arg(6)->Arg(30)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
