/*
 * Measures how long the profile and the search for looks take on one shared, made-up hour of
 * tracking.
 */
#include <random>

#include <benchmark/benchmark.h>

#include "app/tracker/analysis/clip_profile.h"
#include "app/tracker/analysis/take_states.h"

using namespace quillo;

namespace {

/// An hour of a face that goes through many looks; without its points, which no analysis reads.
const FrameIndex& hour() {
    // Built on the first call, which both benchmarks make before their timed loop. The fixed seed
    // gives the same take in each run.
    static const FrameIndex take = [] {
        std::mt19937 random(1);
        FrameFileWriter file;
        TrackerFrame frame;
        for (int i = 0; i < 60 * 3600; ++i) {
            // Multiplying first keeps 60 frames to the second: 0, 16, 33, 50 ms.
            frame.time = i * 50 / 3;
            // New values come every 1.5 seconds and are held in between.
            if (i % 90 == 0)
                for (int shape = 0; shape < 52; ++shape)
                    frame.blendShapes.set(QStringLiteral("blendShape%1").arg(shape), double(random() % 100) / 100);
            file.append(frame);
        }
        return FrameIndex(file.finish());
    }();
    return take;
}

void profileAnHour(benchmark::State& state) {
    const FrameIndex& take = hour();
    for (auto _ : state) benchmark::DoNotOptimize(clipProfileOf(take));
}
BENCHMARK(profileAnHour)->Unit(benchmark::kMillisecond);

void findLooksOfAnHour(benchmark::State& state) {
    const FrameIndex& take = hour();
    for (auto _ : state) benchmark::DoNotOptimize(takeStatesOf(take));
}
BENCHMARK(findLooksOfAnHour)->Unit(benchmark::kMillisecond);

}  // namespace
