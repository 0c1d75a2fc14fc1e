/*
 * Measures how long canonical writing, the JSON library's own dump and parsing take on one shared
 * value. That value is built once, on first use, and stays alive until the program ends, so the
 * timings can be compared.
 */
#include "app/base/json.h"

#include <benchmark/benchmark.h>

using namespace quillo;

namespace {

// The deltas of 200 keyframes with 500 points each, as a project's part files hold them.
const Json& keyframes() {
    static const Json made = [] {
        Json list = Json::array();
        for (int k = 0; k < 200; ++k) {
            Json deltas = Json::array();
            // A thousand numbers make 500 x, y pairs. Dividing by 9.7 gives long fractions, as
            // 7919 / 9.7 = 816.39…, which are costly to write.
            for (int i = 0; i < 1000; ++i) deltas.push_back(double((i * 7919 + k) % 10007) / 9.7);
            list.push_back({{"t", k * 40.0}, {"id", "ak" + std::to_string(k)}, {"layers", {{"12", {{"d", deltas}}}}}});
        }
        return list;
    }();
    return made;
}

void writeCanonical(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(encodeCanonicalJson(keyframes()));
}
BENCHMARK(writeCanonical)->Unit(benchmark::kMillisecond);

void writeByLibrary(benchmark::State& state) {  // for comparison; neither sorted nor always shortest
    for (auto _ : state) benchmark::DoNotOptimize(keyframes().dump());
}
BENCHMARK(writeByLibrary)->Unit(benchmark::kMillisecond);

void parse(benchmark::State& state) {
    // Written before the loop, so that parsing alone is timed.
    const QByteArray text = jsonText(keyframes());
    for (auto _ : state) benchmark::DoNotOptimize(parseJson(text));
    state.SetBytesProcessed(std::int64_t(state.iterations()) * text.size());
}
BENCHMARK(parse)->Unit(benchmark::kMillisecond);

}  // namespace
