/*
 * Measures how fast a painted layer of 16 MiB is compressed and inflated again, with the
 * throughput given in raw bytes both times.
 */
#include "app/document/model/layer_pixels.h"

#include <cmath>

#include <benchmark/benchmark.h>

namespace quillo {
namespace {

/// A soft round stroke on a transparent ground, 2048 pixels a side.
LayerPixels paintedLayer() {
    constexpr int side = 2048;
    LayerPixels pixels{.width = side, .height = side, .raw = QByteArray(qsizetype(side) * side * 4, '\0')};
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const double edge = 900 - std::hypot(x - 1024, y - 1024);
            // Opaque up to 860 pixels from the centre and gone at 900; at 880 the edge is 20 and
            // alpha 20 * 255 / 40 = 127.
            const int alpha = int(std::clamp(edge, 0.0, 40.0) * 255 / 40);
            char* pixel = pixels.raw.data() + (qsizetype(y) * side + x) * 4;
            // Scaled by alpha, so that no channel exceeds it, as premultiplied pixels need.
            for (int c = 0; c < 3; ++c) pixel[c] = char(alpha * (128 + (x * (c + 1) + y) / 64 % 32) / 255);
            pixel[3] = char(alpha);
        }
    }
    return pixels;
}

void compress(benchmark::State& state) {
    const LayerPixels pixels = paintedLayer();
    // compressPixels() drops the raw form of its own copy, so each round starts from raw pixels
    // again.
    for (auto _ : state) benchmark::DoNotOptimize(compressPixels(pixels));
    state.SetBytesProcessed(state.iterations() * pixels.rawSize());
}
BENCHMARK(compress)->Unit(benchmark::kMillisecond);

void inflate(benchmark::State& state) {
    const LayerPixels pixels = compressPixels(paintedLayer());
    for (auto _ : state) benchmark::DoNotOptimize(rawBytesOf(pixels));
    state.SetBytesProcessed(state.iterations() * pixels.rawSize());
}
BENCHMARK(inflate)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
