// What a pose layer costs each frame while the head turns.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "native/core/pose/pose_model.h"

namespace Vantor::Core {
namespace {

// 32 columns squared make 1024 vertices and 2 * 31 * 31 = 1922 triangles.
constexpr int kKeyframes = 9, kNodes = 60, kColumns = 32;

PoseModel headLayer() {
    std::vector<float> directions, cages, rest, meshes;
    std::vector<std::int32_t> triangles;
    for (int i = 0; i < kColumns * kColumns; ++i) {
        rest.insert(rest.end(), {float(i % kColumns), float(i / kColumns)});
        // The first row and column have no cell to their upper left; going on would give indices
        // below 0 or join a row to the end of another.
        if (i % kColumns == 0 || i < kColumns) continue;
        triangles.insert(triangles.end(), {i, i - 1, i - kColumns - 1, i, i - kColumns - 1, i - kColumns});
    }
    for (int k = 0; k < kKeyframes; ++k) {
        // A 3 by 3 grid from -1 to 1, with k = 4 at (0, 0).
        directions.insert(directions.end(), {float(k % 3 - 1), float(k / 3 - 1)});
        for (int i = 0; i < 2 * kNodes; ++i) cages.push_back(float(std::sin(k * i)));
        for (float value : rest) meshes.push_back(value * (1 + 0.1f * float(k)));
    }
    PoseModel model;
    // Has to come before the mesh fields: it drops them, and they need its basis.
    model.setKeyframes(directions.data(), cages.data(), kKeyframes, kNodes);
    model.setMeshFields(rest.data(), kColumns * kColumns, triangles.data(), int(triangles.size() / 3), meshes.data());
    return model;
}

void blendCage(benchmark::State& state) {
    const PoseModel model = headLayer();
    std::vector<float> out(2 * kNodes);
    // No keyframe lies at (0.3, 0.4), so this times the weighted blend and not the copy for an
    // exact hit.
    for (auto _ : state) benchmark::DoNotOptimize(model.blendCage(0.3f, 0.4f, out.data()));
}
BENCHMARK(blendCage)->Unit(benchmark::kMicrosecond);

void blendMesh(benchmark::State& state) {
    const PoseModel model = headLayer();
    std::vector<float> out(2 * model.vertexCount());
    for (auto _ : state) benchmark::DoNotOptimize(model.blendMesh(0.3f, 0.4f, out.data()));
}
BENCHMARK(blendMesh)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Vantor::Core
