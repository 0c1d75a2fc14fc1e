// How long binding 150 layers of 1,024 vertices to a pose layer holds up the UI thread.
#include <benchmark/benchmark.h>

#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/runtime_builder/layer_bindings.h"
#include "app/rig/runtime_builder/rigged_document_testing.h"

namespace quillo {

namespace {

void bindLayers(benchmark::State& state) {
    RiggedDocument rig;
    // The mesh is a grid of 32 by 32 points, which makes the 1,024 vertices.
    rig.setMesh(rig.kHead, 32);
    for (int id = 100; id < 250; ++id) {
        rig.add(std::make_unique<ImageLayer>(LayerFields{.id = id, .width = rig.kSide, .height = rig.kSide}, true));
        rig.setMesh(id, 32);
        rig.document.part<PoseBindings>().bind(id, rig.kHead);
    }
    // Collected ahead of the loop, so that this work isn't part of the measured time.
    const std::vector<LayerChunk> layers = collectLayerRecords(rig.document, rig.pixels);
    LayerBindings bindings(rig.document, rig.engine);
    for (auto _ : state) {
        // Without this, every round after the first would find its 150 bindings kept and measure
        // little more than the comparison.
        bindings.clear();
        benchmark::DoNotOptimize(bindings.collectTransportBindings(layers));
    }
}
BENCHMARK(bindLayers)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace quillo
