// A file of 100 MB, parsed, beside reading the same bytes from disk and copying them.

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>

#include <benchmark/benchmark.h>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/parse_blob.h"

namespace Vantor::Core {
namespace {

// Large blocks always come fresh from the system, as they do for the first file that is loaded.
const bool freshMemory = mallopt(M_MMAP_THRESHOLD, 128 * 1024) == 1;

// 100 layers: half of the bytes are pictures, half are bases, with meshes and poses between.
const std::vector<std::uint8_t>& largeFile() {
    // The lambda runs once, on the first call, and the file then stays for the whole process. Each
    // benchmark fetches it before its timed loop, so building it is not measured.
    static const std::vector<std::uint8_t> file = [] {
        ModelData model;
        for (int id = 1; id <= 100; ++id) {
            LayerRecord layer;
            layer.id = id;
            layer.texW = layer.texH = 360;
            // One picture takes 4 × 360 × 360 = 518400 bytes and one basis 1500 × 80 floats =
            // 480000 bytes, so 100 layers come to a little over 100 MB.
            layer.texture.assign(4 * 360 * 360, 7);
            layer.rest.assign(2 * 1500, 1);
            layer.uvs.assign(2 * 1500, 1);
            // Index 1 lies within the 1500 vertices; parseBlob would refuse the layer otherwise.
            layer.indices.assign(3 * 2900, 1);
            layer.cageRest.assign(2 * 80, 1);
            layer.nodeRegion.assign(80, 0);
            layer.basis.assign(1500 * 80, 0.5f);
            model.layers.push_back(layer);
            const PoseKeyframeRecord keyframe{0, 0, 0, PointList(2 * 80), {}, {}, {}, {}};
            model.poseSets.push_back({id, std::vector(9, keyframe)});
        }
        return modelFile(model);
    }();
    return file;
}

void readIntoMemory(benchmark::State& state) {
    const std::vector<std::uint8_t>& file = largeFile();
    const std::string path = std::filesystem::temp_directory_path() / ("parse_blob_bench" + std::to_string(getpid()));
    // The stream is a temporary and closes at the end of this statement, so the whole file is
    // written out before the first timed read.
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());
    for (auto _ : state) {
        // Allocated in every round and not zeroed by the program: the cost of getting fresh memory
        // counts, that of filling it beforehand does not.
        const auto bytes = std::make_unique_for_overwrite<char[]>(file.size());
        std::ifstream(path, std::ios::binary).read(bytes.get(), file.size());
        benchmark::DoNotOptimize(bytes.get());
    }
    std::filesystem::remove(path);
    state.SetBytesProcessed(state.iterations() * file.size());
}
BENCHMARK(readIntoMemory)->Unit(benchmark::kMillisecond)->UseRealTime();

void copyInMemory(benchmark::State& state) {
    const std::vector<std::uint8_t>& file = largeFile();
    for (auto _ : state) {
        const auto bytes = std::make_unique_for_overwrite<std::uint8_t[]>(file.size());
        std::copy(file.begin(), file.end(), bytes.get());
        benchmark::DoNotOptimize(bytes.get());
    }
    state.SetBytesProcessed(state.iterations() * file.size());
}
BENCHMARK(copyInMemory)->Unit(benchmark::kMillisecond)->UseRealTime();

void parseLargeFile(benchmark::State& state) {
    const std::vector<std::uint8_t>& file = largeFile();
    for (auto _ : state) {
        // A new model in every round, so the time includes allocating its lists and freeing them
        // again, and no round profits from the capacity of the one before.
        ModelData model;
        std::string error;
        if (!parseBlob(file.data(), file.size(), model, error)) state.SkipWithError(error.c_str());
        benchmark::DoNotOptimize(model);
    }
    state.SetBytesProcessed(state.iterations() * file.size());
}
BENCHMARK(parseLargeFile)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace Vantor::Core
