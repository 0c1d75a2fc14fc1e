// Holds what a benchmark measures against plainly reading the same memory.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <span>
#include <vector>

namespace Vantor::Core {

// Enough sums side by side that the additions don't hold up the reading.
inline void readThrough(std::span<const float> values) {
    using Lanes [[gnu::vector_size(32)]] = float;
    Lanes sums[8] = {};
    for (std::size_t i = 0; i + 64 <= values.size(); i += 64) {
#pragma GCC unroll 8
        for (int k = 0; k < 8; ++k) {
            Lanes part;
            std::memcpy(&part, values.data() + i + 8 * k, sizeof part);
            sums[k] += part;
        }
    }
    for (auto& sum : sums) benchmark::DoNotOptimize(sum);
}

// `work` and `read` take turns, so that what else the machine does meets both alike. Time is that of `work`; the
// counter is the median of how many times longer it takes. The benchmark must use manual time.
template <class Work, class Read>
void compareWithRead(benchmark::State& state, Work&& work, Read&& read) {
    using Clock = std::chrono::steady_clock;
    std::vector<double> ratios;
    for (auto _ : state) {
        const auto start = Clock::now();
        work();
        const auto middle = Clock::now();
        read();
        const std::chrono::duration<double> working = middle - start;
        const std::chrono::duration<double> reading = Clock::now() - middle;
        state.SetIterationTime(working.count());
        ratios.push_back(working / reading);
    }
    std::nth_element(ratios.begin(), ratios.begin() + ratios.size() / 2, ratios.end());
    state.counters["times_a_plain_read"] = ratios[ratios.size() / 2];
}

}  // namespace Vantor::Core
