// A rig of 100 layers with 1,024 vertices each. What the UI thread pays for a frame of the live preview.
#include <ctime>

#include <QCoreApplication>
#include <benchmark/benchmark.h>

#include "app/engine/live/live_document_testing.h"

namespace quillo {
namespace {

void needEventLoop() {
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    static QCoreApplication application(count, arguments);
}

struct LargeRig : LiveStudio {
    LargeRig() : LiveStudio((needEventLoop(), 100), 32) {
        rig.attach();
        if (!waitUntil([&] { return rig.model() != nullptr; })) std::abort();
        wait(400);
    }
    LiveRig rig{surroundings()};
};

void quietFrame(benchmark::State& state) {
    LargeRig studio;
    for (auto _ : state) studio.rig.frame(0.016);
}
BENCHMARK(quietFrame)->Unit(benchmark::kMicrosecond);

// From the edit of a cage to its art in the document's mesh.
void cageDrag(benchmark::State& state) {
    LargeRig studio;
    double x = 0;
    for (auto _ : state) {
        studio.document.moveCage({x = x < 5 ? x + 0.5 : 0, 0});
        studio.rig.pushEditNow();
        studio.rig.frame(0.016);
    }
}
BENCHMARK(cageDrag)->Unit(benchmark::kMicrosecond);

void rebuild(benchmark::State& state) {
    LargeRig studio;
    for (auto _ : state) QCoro::waitFor(studio.rig.rebuildModel(true));
}
BENCHMARK(rebuild)->Unit(benchmark::kMillisecond);

// All threads of the process, in percent of one core, while nobody touches anything.
void idleStudio(benchmark::State& state) {
    LargeRig studio;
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
