// How long a build of the live model holds up the UI thread: 100 layers of 1,024 vertices, carried by a pose layer.
#include <QCoreApplication>
#include <QCoroTask>
#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/runtime_builder/rigged_document_testing.h"

namespace quillo {

namespace {

// Ids 100 to 199 keep clear of the fixture's own. The pose layer gets 32 x 32 = 1,024 vertices
// like the layers that it carries.
struct DenseDocument : RiggedDocument {
    DenseDocument() {
        setMesh(kHead, 32);
        for (int id = 100; id < 200; ++id) {
            add(std::make_unique<ImageLayer>(LayerFields{.id = id, .width = kSide, .height = kSide}, true));
            setMesh(id, 32);
            addCage(id);
            document.part<PoseBindings>().bind(id, kHead);
        }
    }
};

// The clock runs while buildLive() makes the chunks, up to its first wait, and stands still while
// the rest is finished.
void buildLiveModel(benchmark::State& state) {
    // QCoreApplication keeps a reference to the count, so the variable has to outlive it.
    int argumentCount = 0;
    const QCoreApplication app(argumentCount, nullptr);
    DenseDocument rig;
    const bool rebinds = state.range(0);
    for (auto _ : state) {
        // Clears the bindings, so that each timed build makes them anew instead of finding those
        // of the build before.
        if (rebinds) rig.builder.reset();
        Task<std::optional<RuntimeModelBytes>> building = rig.builder.buildLive();
        state.PauseTiming();
        finish(std::move(building));
        state.ResumeTiming();
    }
    state.SetLabel(rebinds ? "first build" : "later ones");
}
BENCHMARK(buildLiveModel)->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace quillo
