// What a session adds to each frame on the UI thread: 100 layers of 1,024 vertices, all of them moved or none.
#include <benchmark/benchmark.h>

#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"

namespace quillo {

namespace {

// Vertices along one side of a layer's grid: 32 x 32 = 1,024 in a layer.
constexpr int kSide = 32;

// Replaces the square's own mesh by the grid. The cage data is cleared with it, as it was made for
// the old mesh.
CoreModelPtr denseModel() {
    Vantor::Core::ModelData model;
    model.width = model.height = 1024;
    for (int id = 0; id < 100; ++id) {
        auto layer = Vantor::Core::squareLayer(id, "layer", 0, 0, 8);
        layer.rest.clear(), layer.indices.clear(), layer.cageRest.clear(), layer.basis.clear(),
            layer.nodeRegion.clear();
        for (int i = 0; i < kSide * kSide; ++i) {
            layer.rest.insert(layer.rest.end(), {float(i % kSide), float(i / kSide)});
            // Skips the first row and column, which have no vertex above or to the left. Vertex 33
            // is the first to give a triangle: 33, 32, 1.
            if (i % kSide && i >= kSide) layer.indices.insert(layer.indices.end(), {i, i - 1, i - kSide});
        }
        layer.uvs = layer.rest;
        model.layers.push_back(std::move(layer));
    }
    return loadModel(model);
}

void readBack(benchmark::State& state) {
    LiveModelSession session(builtEngine().core, denseModel());
    session.updateNow(0);
    // No frame runs inside the loop, so the engine's own work stays out of the measured time.
    for (auto _ : state) session.readBack(state.range(0) != 0);
    state.SetLabel(state.range(0) ? "all moved" : "none moved");
}
BENCHMARK(readBack)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

}  // namespace quillo
