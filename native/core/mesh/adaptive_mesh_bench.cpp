/*
 * Times the adaptive mesher on a synthetic ring at three picture sizes. The picture is drawn once
 * before the timed loop. Standard output points to /dev/null while the loop runs and is put back
 * afterwards, so that the results can still be printed.
 */
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>

#include "native/core/mesh/layer_mesh.h"

namespace Vantor::Core {
namespace {

// A ring that fills a square picture.
void ring(benchmark::State& state) {
    const auto size = std::int32_t(state.range(0));
    std::vector<std::uint8_t> pixels(4 * std::size_t(size) * std::size_t(size));
    for (std::int32_t y = 0; y < size; ++y) {
        for (std::int32_t x = 0; x < size; ++x) {
            // Measured in half sides, so the ring grows with the picture: at 512 it lies between
            // about 77 and 243 pixels from the middle.
            const double distance = 2 * std::hypot(x + 0.5 - size / 2.0, y + 0.5 - size / 2.0) / size;
            const std::size_t pixel = std::size_t(y) * std::size_t(size) + std::size_t(x);
            pixels[4 * pixel + 3] = distance > 0.3 && distance < 0.95 ? 255 : 0;
        }
    }
    // The mesher tells its counts on standard output: keep them out of the table.
    std::fflush(stdout);
    const int table = dup(STDOUT_FILENO), nowhere = open("/dev/null", O_WRONLY);
    dup2(nowhere, STDOUT_FILENO);
    for (auto _ : state) {
        LayerMesh mesh;
        mesh.setupAdaptiveMesh({pixels.data(), size, size}, {10, 12, 25, false});
        benchmark::DoNotOptimize(mesh.triangles().data());
    }
    dup2(table, STDOUT_FILENO);
    close(table);
    close(nowhere);
}
BENCHMARK(ring)->Arg(512)->Arg(2048)->Arg(4096)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Vantor::Core
