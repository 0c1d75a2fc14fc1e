/*
 * Times triangulateOutlines on scattered points, on a regular grid and on a round outline among
 * scattered points. The input is built before the timed loop, and fixed seeds give the same points
 * on every run. Grid and outline hold about 100000 points each, like the third size of the
 * scattered run, so their times can be compared.
 */
#include "native/core/triangulation/constrained_delaunay.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <random>

namespace Vantor::Core {
namespace {

void randomPoints(benchmark::State& state) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 1000);
    std::vector<PlanePoint> points(state.range(0));
    for (PlanePoint& point : points) point = {place(random), place(random)};
    for (auto _ : state) benchmark::DoNotOptimize(triangulateOutlines(points, {}));
    state.SetComplexityN(state.range(0));
}
// Runs 1000, 10000, 100000 and 1000000 points; Complexity() fits a growth curve to the times,
// using the size given to SetComplexityN.
BENCHMARK(randomPoints)->RangeMultiplier(10)->Range(1000, 1000000)->Unit(benchmark::kMillisecond)->Complexity();

// Ties everywhere: the case for exact arithmetic.
void pixelGrid(benchmark::State& state) {
    std::vector<PlanePoint> points;
    for (int row = 0; row < state.range(0); ++row)
        for (int column = 0; column < state.range(0); ++column) points.push_back({column + 0.5, row + 0.5});
    for (auto _ : state) benchmark::DoNotOptimize(triangulateOutlines(points, {}));
}
// 316 rows of 316 make 99856 points.
BENCHMARK(pixelGrid)->Arg(316)->Unit(benchmark::kMillisecond);

void roundOutline(benchmark::State& state) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(-500, 500);
    const std::int32_t corners = std::int32_t(state.range(0));
    std::vector<PlanePoint> points;
    std::vector<VertexPair> outline;
    for (std::int32_t i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        points.push_back({400 * std::cos(angle), 400 * std::sin(angle)});
        outline.push_back({i, (i + 1) % corners});
    }
    // With 10000 corners this adds 90000 points. The square reaches 500 from the centre and the
    // circle only 400, so points land on both sides of the outline.
    for (std::int32_t i = 0; i < 9 * corners; ++i) points.push_back({place(random), place(random)});
    for (auto _ : state) benchmark::DoNotOptimize(triangulateOutlines(points, outline));
}
BENCHMARK(roundOutline)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
