/*
 * Times searchFilter for several kinds of query against a generated tree of 5,000 layers.
 * filterByName builds the tree before the timed loop, so only the search itself is measured.
 */
#include "app/document/model/layer_search.h"

#include <benchmark/benchmark.h>

namespace quillo {
namespace {

/// 5,000 layers in groups four deep, named as artists name them.
LayerList manyLayers() {
    static const char* const kNames[] = {"Hair front", "前髪 ハイライト", "eye_L iris", "ﾊﾞﾗ 影", "Ribbon copy 12", "왼쪽 눈썹"};
    LayerList roots;
    int id = 0;
    const auto named = [&id] {
        ++id;
        return LayerFields{.id = id, .name = QString::fromUtf8(kNames[id % 6]) + " " + QString::number(id)};
    };
    while (id < 5000) {
        LayerList children;
        for (int i = 0; i < 17; ++i) children.push_back(std::make_unique<ImageLayer>(named()));
        // The first pass wraps the 17 images in a group and the next two wrap that group again, so
        // the images lie under three groups. A root thus holds 20 layers, and 250 roots reach
        // 5,000 exactly.
        for (int depth = 0; depth < 3; ++depth) {
            auto group = std::make_unique<GroupLayer>(named(), std::move(children));
            children.clear();
            children.push_back(std::move(group));
        }
        roots.push_back(std::move(children.front()));
    }
    return roots;
}

void filterByName(benchmark::State& state, const char* query) {
    const LayerList roots = manyLayers();
    for (auto _ : state) benchmark::DoNotOptimize(searchFilter(query, roots));
}
BENCHMARK_CAPTURE(filterByName, words, "eye ir")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filterByName, letters, "rbnpy")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filterByName, kana, "バラ")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filterByName, everything, "1")->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
