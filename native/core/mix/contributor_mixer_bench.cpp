// What mixing costs a frame of a rig with 100 layers of 60 cage nodes.
#include <benchmark/benchmark.h>

#include <vector>

#include "native/core/mix/contributor_mixer.h"

namespace Vantor::Core {
namespace {

constexpr std::int32_t kLayers = 100, kNodes = 60;

void setContributor(ContributorMixer& mixer, std::int32_t contributor, const std::vector<std::int32_t>& regions) {
    // Each contributor sets the same deltas on every layer. No baseline or appearance is given in
    // these benchmarks, so the mixes start from zeros and the appearance pass finds only unset
    // fields.
    const std::vector<float> deltas(2 * kNodes, 0.5f);
    for (std::int32_t layer = 0; layer < kLayers; ++layer)
        mixer.setContributor(contributor, layer, deltas.data(), kNodes, 0.3f, regions.data(),
                             static_cast<std::int32_t>(regions.size()), false);
}

// Arguments: contributors, how many neighbouring nodes share a region (0: contributors act everywhere).
void mixFrame(benchmark::State& state) {
    ContributorMixer mixer;
    const auto contributors = static_cast<std::int32_t>(state.range(0));
    const auto neighbours = static_cast<std::int32_t>(state.range(1));
    std::vector<std::int32_t> regions;
    // With 15 neighbours the 60 nodes form four runs, one per region. With 1 the regions go 0, 1,
    // 2, 3, 0 and so on, which makes 60 runs of a single node, the most scattered case.
    for (std::int32_t node = 0; neighbours > 0 && node < kNodes; ++node) regions.push_back(node / neighbours % 4);
    for (std::int32_t layer = 0; layer < kLayers; ++layer) mixer.setLayerRegions(layer, regions.data(), kNodes);
    // With regions, 20 contributors spread evenly, five to each of the four.
    for (std::int32_t contributor = 0; contributor < contributors; ++contributor)
        setContributor(mixer, contributor, neighbours > 0 ? std::vector{contributor % 4} : std::vector<std::int32_t>());

    std::vector<float> deltas(2 * kNodes);
    // Kept outside the loop, as a caller would hold it from frame to frame.
    LayerAppearance appearance;
    for (auto _ : state) {
        for (std::int32_t layer = 0; layer < kLayers; ++layer) {
            benchmark::DoNotOptimize(mixer.mixDeltas(layer, deltas.data(), kNodes));
            benchmark::DoNotOptimize(mixer.mixAppearance(layer, appearance));
        }
    }
}
BENCHMARK(mixFrame)
    ->ArgNames({"contributors", "neighbours"})
    ->Args({4, 0})
    ->Args({20, 0})
    ->Args({20, 15})
    ->Args({20, 1})
    ->Unit(benchmark::kMicrosecond);

// An expression that moves one layer, taken away and set again among 50 others.
void driveOneLayer(benchmark::State& state) {
    ContributorMixer mixer;
    // Ids 0 to 49 on all 100 layers, so that a removal has to search full maps.
    for (std::int32_t contributor = 0; contributor < 50; ++contributor) setContributor(mixer, contributor, {});
    const std::vector<float> deltas(2 * kNodes, 0.5f);
    for (auto _ : state) {
        // Looks through every layer, though this contributor is only on layer 50. The first round
        // finds nothing to remove; later ones park the record that the next line takes up again.
        mixer.removeContributor(1000);
        mixer.setContributor(1000, 50, deltas.data(), kNodes, 0.3f, nullptr, 0, false);
    }
}
BENCHMARK(driveOneLayer)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Vantor::Core
