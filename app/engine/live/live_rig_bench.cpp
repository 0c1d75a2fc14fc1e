// A rig of 100 layers with 1,024 vertices each, and with a cage of 60 points. What the UI thread pays for the live
// preview.
#include <ctime>

#include <QCoreApplication>
#include <QTimer>
#include <benchmark/benchmark.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/bench_application_testing.h"
#include "app/base/task_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/live/live_document_testing.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {
namespace {

void needEventLoop() {
    static const BenchApplication<QCoreApplication> application;
}

const EngineWorkerService& engineWorkers() {
    static const EngineWorkerService service(builtEnginePath());
    return service;
}

struct LargeRig : LiveStudio {
    explicit LargeRig(int layers = 100) : LiveStudio((needEventLoop(), layers), 32, 15, &engineWorkers()) {}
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

// 20 layers on which 50 clips play, and 100 nodes swing. Arguments: clips, nodes.
void motionFrame(benchmark::State& state) {
    constexpr int kLayers = 20;
    needEventLoop();
    LiveStudio studio(kLayers, 32, 15, &engineWorkers());
    auto& clips = studio.document.state.part<ClipStore>();
    const int points = studio.document.cages().firstCageOfLayer(kCaged)->pointCount();
    LiveDriveRequest drive;
    for (int i = 0; i < state.range(0); ++i) {
        AnimationClip clip{.id = QString::number(i), .layerId = kCaged + i % kLayers, .loop = true};
        for (int key = 0; key < 3; ++key)
            clip.keys.push_back({.t = 300.0 * key, .deltas = {{clip.layerId, std::vector<QPointF>(points, {key == 1 ? 4.0 : 0.0, 0})}}});
        clips.add(clip);
        drive.clips.push_back({ClipEventKind::play, clip.id});
    }
    for (int i = 0; i < state.range(1); ++i)
        studio.document.state.part<PhysicsModelStore>().update(kCaged + i % kLayers, [](PhysicsModel& body) {
            PhysicsNode node;
            node.point = {20, 10.0 + 4 * double(body.nodes.size())};
            node.fixed = body.nodes.empty();
            body.addNode(node);
            body.linkNodes(int(body.nodes.size()) - 2, int(body.nodes.size()) - 1);
        });
    LiveRig rig(studio.surroundings());
    rig.attach();
    if (!waitUntil([&] { return rig.model() != nullptr; })) std::abort();
    wait(400);
    rig.forwardLiveDrive(drive);
    for (auto _ : state) rig.frame(0.016);
}
BENCHMARK(motionFrame)->Args({0, 0})->Args({50, 0})->Args({0, 100})->Args({50, 100})->Unit(benchmark::kMicrosecond);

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

// Until every cage of a very large document moves its art, and what the engine keeps of a layer.
void comingAlive(benchmark::State& state) {
    const int layers = int(state.range(0));
    for (auto _ : state) {
        LargeRig studio(layers);
        QElapsedTimer time;
        time.start();
        studio.rig.attach();
        if (!waitUntil([&] { return studio.rig.model() != nullptr; })) state.SkipWithError("it doesn't live");
        state.SetIterationTime(double(time.nsecsElapsed()) / 1e9);
        state.counters["kilobytesPerLayer"] =
            double(studio.engine.bindings().Engine_RigMemoryBytes(studio.engine.engine())) / 1024 / layers;
    }
}
BENCHMARK(comingAlive)->Arg(1000)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// The same for another model, from the call until the old one is gone.
void rebuild(benchmark::State& state) {
    RunningLargeRig studio;
    for (auto _ : state) {
        const StallWatch watch;
        finish(studio.rig.rebuildModel(true));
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
