// A frame of a rig with 1,000 vertices and 60 cage nodes in each layer, against plainly reading the bases of the
// layers that move with the same threads.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <stdexcept>
#include <string>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/reader/model_file_testing.h"
#include "native/core/runtime/large_rig_testing.h"
#include "native/core/runtime/runtime_model.h"
#include "native/core/testing/allocation_count_testing.h"
#include "native/core/testing/plain_read_testing.h"

namespace Vantor::Core {
namespace {

constexpr float kFrame = 1 / 60.0f;

// An expression moves the first layers of the rig.
void addExpression(ModelData& rig, int moving) {
    ExpressionRecord expression;
    for (LayerId id = 1; id <= moving; ++id) {
        PointList deltas(rig.layers[0].cageRest.size());
        for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] = 1 + 0.1f * static_cast<float>(i);
        expression.deltas.push_back({id, std::move(deltas)});
    }
    rig.expressions = {std::move(expression)};
}

// Every other layer rides on its neighbour.
void addTransport(ModelData& rig) {
    for (LayerId child = 2; child <= static_cast<LayerId>(rig.layers.size()); child += 2) {
        const LayerRecord& layer = rig.layers[0];
        TransportPairRecord pair{child, child - 1, layer.rest, {}, {}};
        for (int i = 0; i < layer.vertexCount(); ++i) {
            // Each vertex lies on the corner of a triangle that it belongs to.
            const auto corner = std::find(layer.indices.begin(), layer.indices.end(), i) - layer.indices.begin();
            pair.tri.push_back(static_cast<std::int32_t>(corner / 3));
            for (int k = 0; k < 3; ++k) pair.w3.push_back(k == corner % 3);
        }
        rig.transportPairs.push_back(std::move(pair));
    }
}

std::unique_ptr<RuntimeModel> load(const ModelData& rig) {
    auto model = std::make_unique<RuntimeModel>();
    std::string error;
    if (!model->load(modelFile(rig), error)) throw std::runtime_error(error);
    return model;
}

void moves(benchmark::State& state, const ModelData& rig, int moving) {
    const auto model = load(rig);
    float value = 0;
    const auto frame = [&] {
        value = value < 0.9f ? value + 0.01f : 0.1f;
        model->setExpression(0, value, {}, false);
        model->update(kFrame);
    };
    for (int i = 0; i < 10; ++i) frame();

    long allocated = 0;
    compareWithRead(
        state,
        [&] {
            const long before = allocationCount;
            frame();
            allocated += allocationCount - before;
        },
        [&] { workerPool().run(moving, [&](int i) { readThrough(model->layer(i + 1)->basis->weights()); }); });
    state.counters["allocations"] = static_cast<double>(allocated);
}

void layersMove(benchmark::State& state) {
    const auto moving = static_cast<int>(state.range(0));
    ModelData rig = largeRig(static_cast<int>(state.range(1)));
    addExpression(rig, moving);
    moves(state, rig, moving);
}
BENCHMARK(layersMove)
    ->ArgNames({"moving", "layers"})
    ->Args({100, 100})
    ->Args({100, 1000})
    ->Args({10, 1000})
    ->UseManualTime();

void layersMoveAndCarryOthers(benchmark::State& state) {
    ModelData rig = largeRig(100);
    addExpression(rig, 100);
    addTransport(rig);
    moves(state, rig, 100);
}
BENCHMARK(layersMoveAndCarryOthers)->UseManualTime();

// An expression is held, and nothing moves.
void nothingChanges(benchmark::State& state) {
    ModelData rig = largeRig(100);
    addExpression(rig, 100);
    if (state.range(0)) addTransport(rig);
    const auto model = load(rig);
    model->setExpression(0, 0.5f, {}, false);
    for (int i = 0; i < 10; ++i) model->update(kFrame);
    const long before = allocationCount;
    for (auto _ : state) model->update(kFrame);
    state.counters["allocations"] = static_cast<double>(allocationCount - before);
}
BENCHMARK(nothingChanges)->ArgName("riding")->Arg(0)->Arg(1);

}  // namespace
}  // namespace Vantor::Core
