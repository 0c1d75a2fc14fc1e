// A frame of a rig with 1,000 vertices and 60 cage nodes in each layer, against plainly reading the bases of the
// layers that move with the same threads.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <stdexcept>
#include <string>

#include "native/core/ffd/dense_basis.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/reader/model_file_testing.h"
#include "native/core/runtime/large_rig_testing.h"
#include "native/core/runtime/runtime_model.h"
#include "native/core/softbody/cage_body.h"
#include "native/core/testing/allocation_count_testing.h"
#include "native/core/testing/plain_read_testing.h"

namespace Vantor::Core {
namespace {

// Times RuntimeModel::update on made-up rigs. Helpers fill a ModelData with expressions, transport
// pairs, clips or hair, and load then makes a model of it, so a rig must be complete before that
// call. Each benchmark first runs some frames untimed, so that buffers can grow to their size
// before allocations or times are taken. Where a frame is set against something, that is a lower
// bound or a simpler case: reading the bases, a single clip, or the bodies stepped alone.
constexpr float kFrame = 1 / 60.0f;

// An expression moves the first layers of the rig.
void addExpression(ModelData& rig, int moving) {
    ExpressionRecord expression;
    // Layer ids start at 1, so moving must not exceed the number of layers in the rig.
    for (LayerId id = 1; id <= moving; ++id) {
        PointList deltas(rig.layers[0].cageRest.size());
        // The deltas rise as 1, 1.1, 1.2 and so on, so the nodes do not all move alike.
        for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] = 1 + 0.1f * static_cast<float>(i);
        expression.deltas.push_back({id, std::move(deltas)});
    }
    // This replaces what expressions there were, so the new one has index 0, which the benchmarks
    // set.
    rig.expressions = {std::move(expression)};
}

// Where the vertices of a layer lie in the mesh of another: each on the corner of a triangle that it belongs to.
struct SamePlaces {
    std::vector<std::int32_t> triangles;
    std::vector<float> weights;

    explicit SamePlaces(const LayerRecord& layer) {
        for (int i = 0; i < layer.vertexCount(); ++i) {
            // The first place of the vertex in the index list names both triangle and corner:
            // place 7 is corner 1 of triangle 2, with weights 0, 1, 0. Each vertex must belong to
            // some triangle, or the search ends past the list.
            const auto corner = std::find(layer.indices.begin(), layer.indices.end(), i) - layer.indices.begin();
            triangles.push_back(static_cast<std::int32_t>(corner / 3));
            for (int k = 0; k < 3; ++k) weights.push_back(k == corner % 3);
        }
    }
};

// The mesh of the first layer stands for both, so child and parent must have the same one.
void ride(ModelData& rig, LayerId child, LayerId parent) {
    const SamePlaces places(rig.layers[0]);
    rig.transportPairs.push_back({child, parent, rig.layers[0].rest, places.triangles, places.weights});
}

// Every other layer rides on its neighbour.
void addTransport(ModelData& rig) {
    // Layer 2 rides on 1, 4 on 3 and so on. Parents are odd and children even, so no chains arise.
    for (LayerId child = 2; child <= static_cast<LayerId>(rig.layers.size()); child += 2) ride(rig, child, child - 1);
}

std::unique_ptr<RuntimeModel> load(const ModelData& rig) {
    auto model = std::make_unique<RuntimeModel>();
    std::string error;
    // A rig that cannot be read ends the run here, before anything is measured on an empty model.
    if (!model->load(modelFile(rig), error)) throw std::runtime_error(error);
    return model;
}

void moves(benchmark::State& state, const ModelData& rig, int moving) {
    const auto model = load(rig);
    float value = 0;
    const auto frame = [&] {
        // The value climbs by 0.01 to about 0.9 and falls back to 0.1. It differs in each frame,
        // so the layers have to move every time.
        value = value < 0.9f ? value + 0.01f : 0.1f;
        model->setExpression(0, value, {}, false);
        model->update(kFrame);
    };
    for (int i = 0; i < 10; ++i) frame();

    long allocated = 0;
    // The other side reads the bases of layers 1 to moving, the same ones that the expression
    // moves.
    compareWithRead(
        state,
        [&] {
            // Counting around the frame alone leaves out what the reading and the harness
            // allocate.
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
// The first two cases move the same 100 layers, so their difference is what 900 idle ones cost.
BENCHMARK(layersMove)
    ->ArgNames({"moving", "layers"})
    ->Args({100, 100})
    ->Args({100, 1000})
    ->Args({10, 1000})
    ->UseManualTime();

void layersMoveAndCarryOthers(benchmark::State& state) {
    const auto layers = static_cast<int>(state.range(0));
    ModelData rig = largeRig(layers);
    addExpression(rig, layers);
    addTransport(rig);
    moves(state, rig, layers);
}
BENCHMARK(layersMoveAndCarryOthers)->ArgName("layers")->Arg(100)->Arg(1000)->UseManualTime();

// A face on air: the head turns, the eyes look about and blink. Each iris belongs to its eye and to the lids.
void facesLookAndBlink(benchmark::State& state) {
    constexpr LayerId kHead = 1, kLayers = 40;
    ModelData rig = largeRig(kLayers);
    const SamePlaces places(rig.layers[0]);
    const auto unite = [&](LayerId unified, std::initializer_list<LayerId> members) {
        for (const LayerId member : members) {
            LayerRecord& layer = rig.layers[member - 1];
            // Without cage and basis a member moves by its bindings alone. The empty basis also
            // tells members apart further down, so unite must run before the rides are added.
            layer.cageRest.clear(), layer.basis.clear(), layer.nodeRegion.clear();
            MemberBindingRecord binding{unified, member, {}, places.weights};
            // The binding wants vertex indices, not triangle numbers: triangle 2 gives the three
            // at places 6, 7 and 8.
            for (const std::int32_t triangle : places.triangles)
                binding.tri3.insert(binding.tri3.end(), &layer.indices[3 * triangle], &layer.indices[3 * triangle] + 3);
            rig.memberBindings.push_back(std::move(binding));
        }
    };
    const LayerId eyes[] = {2, 4}, lids[] = {3, 5};
    for (const int side : {0, 1}) {
        // The irises are layers 6 and 9. Eye 2 gets 6 and 7, lid 3 gets 6 and 8; on the other side
        // eye 4 gets 9 and 10, lid 5 gets 9 and 11.
        const LayerId iris = 6 + 3 * side;
        unite(eyes[side], {iris, iris + 1});
        unite(lids[side], {iris, iris + 2});
    }
    // Members are passed over, since they follow their unified layers instead of riding on the
    // head.
    for (LayerId layer = 2; layer <= kLayers; ++layer)
        if (!rig.layers[layer - 1].basis.empty()) ride(rig, layer, kHead);
    const auto expression = [&](std::string id, std::initializer_list<LayerId> layers, float way) {
        ExpressionRecord record;
        record.id = std::move(id);
        for (const LayerId layer : layers)
            record.deltas.push_back({layer, PointList(rig.layers[0].cageRest.size(), way)});
        rig.expressions.push_back(std::move(record));
    };
    // The order counts: the frame below sets the expressions by index, 0 to 2.
    expression("turn", {kHead}, 30);
    expression("look", {eyes[0], eyes[1]}, 37);
    expression("blink", {lids[0], lids[1]}, 20);
    const auto model = load(rig);
    float time = 0;
    const auto frame = [&] {
        time += kFrame;
        // Each value swings between 0.1 and 0.9 at its own speed, so none drops to where it has no
        // effect.
        for (int i = 0; i < 3; ++i)
            model->setExpression(i, 0.5f + 0.4f * std::sin(time * static_cast<float>(i + 1)), {}, false);
        model->update(kFrame);
    };
    for (int i = 0; i < 10; ++i) frame();
    for (auto _ : state) frame();
}
// Real time is needed because the CPU time of this thread would miss the work of the pool.
BENCHMARK(facesLookAndBlink)->UseRealTime()->Unit(benchmark::kMicrosecond);

// An expression is held, and nothing moves.
void nothingChanges(benchmark::State& state) {
    ModelData rig = largeRig(100);
    addExpression(rig, 100);
    if (state.range(0)) addTransport(rig);
    const auto model = load(rig);
    // Set once, before the untimed frames, so that no input changes while the clock runs.
    model->setExpression(0, 0.5f, {}, false);
    for (int i = 0; i < 10; ++i) model->update(kFrame);
    const long before = allocationCount;
    for (auto _ : state) model->update(kFrame);
    // This is the sum over all iterations, so even a rare allocation shows.
    state.counters["allocations"] = static_cast<double>(allocationCount - before);
}
BENCHMARK(nothingChanges)->ArgName("riding")->Arg(0)->Arg(1);

// ---- Clips and hair ----

constexpr int kSwinging = 20;  // layers, all of them

// All layers go up and down for as long as it plays.
ClipRecord waveOf(const ModelData& rig, LayerId first, LayerId last) {
    ClipRecord clip;
    clip.id = "clip";
    clip.layer = first;
    clip.loop = true;
    for (int key = 0; key < 3; ++key) {
        ClipKeyRecord record;
        record.timeMs = 300.0f * static_cast<float>(key);
        // The keys at 0, 300 and 600 ms hold 0, 8 and 0. First and last agree, so the loop closes
        // without a jump.
        const PointList deltas(rig.layers[0].cageRest.size(), key == 1 ? 8.0f : 0.0f);
        for (LayerId layer = first; layer <= last; ++layer) record.lanes.push_back({.layer = layer, .deltas = deltas});
        clip.keys.push_back(std::move(record));
    }
    return clip;
}

// A strand that hangs down the middle of the layer's cage; each node carries the two cage nodes beside it.
PhysicsRecord strand(const LayerRecord& layer, int nodes) {
    constexpr int kCageColumns = 10;
    PhysicsRecord body;
    body.layer = layer.id;
    for (int i = 0; i < nodes; ++i) {
        // Node 2 lies between cage nodes 24 and 25, in the middle of the third row. A strand may
        // therefore have no more nodes than the cage has rows.
        const std::int32_t left = kCageColumns * i + 4, right = left + 1;
        PhysicsNodeRecord node;
        node.fixed = i == 0;
        node.rx = (layer.cageRest[2 * left] + layer.cageRest[2 * right]) / 2;
        node.ry = layer.cageRest[2 * left + 1];
        // The ends have one neighbour. Every link is entered from both of its nodes.
        for (const std::int32_t neighbour : {i - 1, i + 1})
            if (neighbour >= 0 && neighbour < nodes) node.links.push_back(neighbour);
        // Two halves put the anchor midway between the cage nodes, where rx lies as well.
        node.anchors = {{layer.id, left, 0.5f}, {layer.id, right, 0.5f}};
        node.bound = {{layer.id, left}, {layer.id, right}};
        body.nodes.push_back(std::move(node));
    }
    return body;
}

std::unique_ptr<RuntimeModel> play(const ModelData& rig) {
    auto model = load(rig);
    for (std::size_t i = 0; i < rig.clips.size(); ++i) model->playClip(static_cast<int>(i), 1, 0, 0, true, {});
    // A hundred frames are about 1.7 seconds, nearly three rounds of the 600 ms wave.
    for (int i = 0; i < 100; ++i) model->update(kFrame);
    return model;
}

// Many clips and physics nodes, against the same layers moved by a single clip and the bodies stepped alone.
void clipsAndHair(benchmark::State& state) {
    ModelData plain = largeRig(kSwinging), rig = plain;
    plain.clips = {waveOf(plain, 1, kSwinging)};
    // Clips are dealt out in turn: of 50, layers 1 to 10 get three each and 11 to 20 get two.
    for (int i = 0; i < state.range(0); ++i) rig.clips.push_back(waveOf(rig, 1 + i % kSwinging, 1 + i % kSwinging));
    // waveOf gives every clip the same id, so a number sets them apart.
    for (std::size_t i = 0; i < rig.clips.size(); ++i) rig.clips[i].id += std::to_string(i);
    // 100 nodes make strands of five. With 0 each layer still gets a record, but one without
    // nodes.
    const auto nodes = static_cast<int>(state.range(1)) / kSwinging;
    for (const LayerRecord& layer : rig.layers) rig.physics.push_back(strand(layer, nodes));
    const auto moving = play(plain), swinging = play(rig);

    std::vector<XpbdBody> bodies;
    for (const PhysicsRecord& record : rig.physics) bodies.push_back(bodyFromRecord(record));
    std::vector<float> targets, displacements(2 * static_cast<std::size_t>(nodes));
    int frame = 0;
    const auto stepBodies = [&] {
        // The targets keep swinging, so the solver always has work.
        const float y = 8 * std::sin(0.1f * static_cast<float>(++frame));
        for (std::size_t i = 0; i < bodies.size(); ++i) {
            targets.clear();
            for (const PhysicsNodeRecord& node : rig.physics[i].nodes) targets.insert(targets.end(), {node.rx, node.ry + y});
            if (bodies[i].stepTargets(kFrame, targets.data())) bodies[i].displacements(displacements.data());
        }
    };
    // One call ahead of the count lets targets grow to its size.
    stepBodies();

    using Clock = std::chrono::steady_clock;
    const auto timed = [](auto&& work) {
        const auto start = Clock::now();
        work();
        return std::chrono::duration<double, std::micro>(Clock::now() - start).count();
    };
    std::vector<double> frames, plainFrames, solver;
    // With this room push_back does not allocate during the count, up to a million iterations.
    frames.reserve(1'000'000), plainFrames.reserve(1'000'000), solver.reserve(1'000'000);
    const long before = allocationCount;
    // All three are timed in turn within each iteration, so a slower spell of the machine hits
    // them alike. Just the frame of the full rig becomes the iteration time.
    for (auto _ : state) {
        plainFrames.push_back(timed([&] { moving->update(kFrame); }));
        frames.push_back(timed([&] { swinging->update(kFrame); }));
        solver.push_back(timed(stepBodies));
        state.SetIterationTime(frames.back() / 1e6);
    }
    // This covers all three works, not the full rig alone.
    state.counters["allocations"] = static_cast<double>(allocationCount - before);
    // A few slow frames hardly shift a median. It reorders the values and needs at least one.
    const auto median = [](std::vector<double>& values) {
        std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
        return values[values.size() / 2];
    };
    const double solverTime = median(solver), plainTime = median(plainFrames);
    state.counters["solver_us"] = solverTime;
    state.counters["one_clip_us"] = plainTime;
    // What remains without the solver is counted in frames of one clip: 90 with a solver time of
    // 30, over 20, gives 3.
    state.counters["times_one_clip"] = (median(frames) - solverTime) / plainTime;
}
BENCHMARK(clipsAndHair)
    ->ArgNames({"clips", "nodes"})
    ->Args({50, 100})
    ->Args({50, 0})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Vantor::Core
