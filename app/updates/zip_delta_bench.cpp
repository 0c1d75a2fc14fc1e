// A package of 200 MB of which a twentieth changed: the rebuild needs three hashes of its length.

#include <benchmark/benchmark.h>

#include "app/updates/zip_delta.h"
#include "app/updates/zip_packages_testing.h"

namespace quillo {
namespace {

Package packageOf(char changed) {
    std::vector<std::pair<QByteArray, QByteArray>> members;
    for (int i = 0; i < 20; ++i)
        members.emplace_back(QByteArray::number(i), QByteArray(10 << 20, i == 7 ? changed : char(i)));
    return Package(members);
}

void hashOnce(benchmark::State& state) {
    const Package package = packageOf('a');
    for (auto _ : state) benchmark::DoNotOptimize(hashOf(package.bytes));
}
BENCHMARK(hashOnce)->Unit(benchmark::kMillisecond);

void rebuild(benchmark::State& state) {
    const Package base = packageOf('a'), target = packageOf('b');
    const Package delta = deltaOf(base, target, 7);
    for (auto _ : state)
        if (!applyZipDelta(base.bytes, delta.bytes)) state.SkipWithError("not rebuilt");
}
BENCHMARK(rebuild)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
