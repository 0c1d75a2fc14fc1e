// What loading a file of 100 MB takes, against reading it into memory. The two rigs stand for the extremes:
// nearly all pictures, and nothing but deformation bases.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "native/core/reader/model_file_testing.h"
#include "native/core/runtime/large_rig_testing.h"
#include "native/rigbridge.h"

namespace Vantor::Core {
namespace {

// Keeps a rig on disk for as long as a benchmark runs and removes it afterwards. The path is
// fixed, so two of these must not live at the same time.
class RigFile {
public:
    explicit RigFile(const ModelData& rig) {
        const std::vector<std::uint8_t> bytes = modelFile(rig);
        // The stream is a temporary: it is flushed and closed at the end of this statement, before
        // anyone can open the path.
        std::ofstream(path_, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        size_ = bytes.size();
    }
    ~RigFile() { std::filesystem::remove(path_); }

    const char* path() const { return path_.c_str(); }
    std::size_t size() const { return size_; }

private:
    std::string path_ = std::filesystem::temp_directory_path() / "loading_bench.rig";
    std::size_t size_ = 0;
};

ModelData pictures() { return largeRig(60, 600); }
ModelData bases() { return largeRig(360); }

void readIntoMemory(benchmark::State& state, ModelData (*makeRig)()) {
    const RigFile file(makeRig());
    for (auto _ : state) {
        // Leaves the buffer unzeroed, since clearing 100 MB first would be counted as reading
        // time.
        const auto bytes = std::make_unique_for_overwrite<char[]>(file.size());
        std::FILE* const stream = std::fopen(file.path(), "rb");
        // Without a stdio buffer fread can fill the target directly, which keeps an extra copy out
        // of the baseline.
        std::setvbuf(stream, nullptr, _IONBF, 0);
        benchmark::DoNotOptimize(std::fread(bytes.get(), 1, file.size(), stream));
        std::fclose(stream);
    }
    state.SetBytesProcessed(state.iterations() * file.size());
}

void load(benchmark::State& state, ModelData (*makeRig)()) {
    const RigFile file(makeRig());
    for (auto _ : state) {
        CoreModel* const model = Core_LoadFromFile(file.path(), nullptr);
        // There is no model to ask after a failure, so the text comes from the thread's error.
        if (!model) return state.SkipWithError(Core_LastError(nullptr));
        // Freeing the model is kept out of the measured time, which covers the load alone.
        state.PauseTiming();
        Core_Unload(model);
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * file.size());
}

// Real time counts the waits for the disk, which CPU time would leave out. Each rig is read
// plainly and then loaded, so the two rows can be compared.
BENCHMARK_CAPTURE(readIntoMemory, pictures, pictures)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(load, pictures, pictures)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(readIntoMemory, bases, bases)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(load, bases, bases)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace Vantor::Core
