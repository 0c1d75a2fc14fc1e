// What a physics layer costs each frame, while its cage moves and when everything is at rest.
#include <benchmark/benchmark.h>

#include <cmath>

#include "native/core/reader/model_data.h"
#include "native/core/softbody/cage_body.h"
#include "native/core/testing/allocation_count_testing.h"

namespace Vantor::Core {
namespace {

constexpr float kFrame = 1 / 60.0f;

// A lock of hair: a strip of 3 nodes across, held at the top.
XpbdBody lockOfHair(int rows) {
    PhysicsRecord record;
    for (int i = 0; i < 3 * rows; ++i) {
        PhysicsNodeRecord node;
        node.rx = float(i % 3) * 20;
        node.ry = float(i / 3) * 20;
        node.fixed = i < 3;
        // The order is above, left, right, below. A missing side neighbour is -1, while above and
        // below run out of range on the first and last rows: node 0 lists -3, -1, 1 and 3.
        for (const int neighbour : {i - 3, i % 3 ? i - 1 : -1, i % 3 < 2 ? i + 1 : -1, i + 3})
            node.links.push_back(neighbour);
        record.nodes.push_back(node);
    }
    return bodyFromRecord(record);
}

void step(benchmark::State& state, float reach) {
    XpbdBody body = lockOfHair(int(state.range(0)) / 3);
    std::vector<float> rest(2 * body.nodeCount());
    body.positions(rest.data());
    std::vector<float> targets = rest, displacements = rest;
    // Five simulated seconds on unmoved targets keep the start-up work out of the loop and give
    // the body time to fall asleep.
    for (int frame = 0; frame < 300; ++frame) body.stepTargets(kFrame, targets.data());

    const long before = allocationCount;
    int frame = 0;
    for (auto _ : state) {
        const float x = reach * std::sin(float(++frame) * 0.1f);
        for (std::size_t i = 0; i < rest.size(); i += 2) targets[i] = rest[i] + x;
        // Displacements are read only when the step reports a change, so a sleeping body pays for
        // little more than the comparison of its targets.
        if (body.stepTargets(kFrame, targets.data())) body.displacements(displacements.data());
    }
    // This is the total over the whole run, not per iteration, so a single allocation still shows.
    state.counters["allocations"] = double(allocationCount - before);
    state.counters["links"] = double(body.links().size());
    state.counters["bends"] = double(body.bends().size());
}
BENCHMARK_CAPTURE(step, moving, 40.0f)->Arg(30)->Arg(60)->Arg(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(step, asleep, 0.0f)->Arg(60)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Vantor::Core
