// A rig of 100 layers with 1,024 vertices each, and with a cage of 60 points. What the UI thread pays for the live
// preview.
#include <ctime>

#include <QCoreApplication>
#include <QTimer>
#include <benchmark/benchmark.h>

#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/live/live_document_testing.h"

namespace quillo {
namespace {

void needEventLoop() {
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    static QCoreApplication application(count, arguments);
}

const EngineWorkerService& engineWorkers() {
    static const EngineWorkerService service(builtEnginePath());
    return service;
}

struct LargeRig : LiveStudio {
    LargeRig() : LiveStudio((needEventLoop(), 100), 32, 15, &engineWorkers()) {}
    void run() {
        rig.attach();
        if (!waitUntil([&] { return rig.model() != nullptr; })) std::abort();
        wait(400);
    }
    LiveRig rig{surroundings()};
};

struct RunningLargeRig : LargeRig {
    RunningLargeRig() { run(); }
};

// The longest time for which the event loop did not get to its next turn.
class StallWatch {
public:
    StallWatch() {
        QObject::connect(&turns_, &QTimer::timeout, [this] {
            longest_ = std::max(longest_, sinceTurn_.nsecsElapsed());
            sinceTurn_.start();
        });
        sinceTurn_.start();
        turns_.start(0);
    }
    double seconds() const { return double(longest_) / 1e9; }

private:
    QTimer turns_;
    QElapsedTimer sinceTurn_;
    qint64 longest_ = 0;
};

void quietFrame(benchmark::State& state) {
    RunningLargeRig studio;
    for (auto _ : state) studio.rig.frame(0.016);
}
BENCHMARK(quietFrame)->Unit(benchmark::kMicrosecond);

// From the edit of a cage to its art in the document's mesh.
void cageDrag(benchmark::State& state) {
    RunningLargeRig studio;
    double x = 0;
    for (auto _ : state) {
        studio.document.moveCage({x = x < 5 ? x + 0.5 : 0, 0});
        studio.rig.pushEditNow();
        studio.rig.frame(0.016);
    }
}
BENCHMARK(cageDrag)->Unit(benchmark::kMicrosecond);

// The longest stall of the UI thread until a document that was opened is live.
void firstModel(benchmark::State& state) {
    for (auto _ : state) {
        LargeRig studio;
        const StallWatch watch;
        studio.run();
        state.SetIterationTime(watch.seconds());
    }
}
BENCHMARK(firstModel)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// The same for another model, from the call until the old one is gone.
void rebuild(benchmark::State& state) {
    RunningLargeRig studio;
    for (auto _ : state) {
        const StallWatch watch;
        QCoro::waitFor(studio.rig.rebuildModel(true));
        wait(150);
        state.SetIterationTime(watch.seconds());
    }
}
BENCHMARK(rebuild)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

// All threads of the process, in percent of one core, while nobody touches anything.
void idleStudio(benchmark::State& state) {
    RunningLargeRig studio;
    for (auto _ : state) {
        wait(2000);
        const std::clock_t before = std::clock();
        wait(3000);
        state.counters["percent"] = 100 * double(std::clock() - before) / CLOCKS_PER_SEC / 3;
    }
}
BENCHMARK(idleStudio)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
