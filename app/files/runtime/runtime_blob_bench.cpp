// A file of 100 MB, written, beside copying its bytes; and the hash that a live rebuild adds.

#include <benchmark/benchmark.h>

#include "app/files/runtime/runtime_blob.h"

namespace quillo {
namespace {

// 100 layers; with `pictures` half of the bytes are pictures and half are bases, as in an export.
std::vector<RuntimeChunk> manyLayers(bool pictures) {
    // With pictures a layer has 4 * 360 * 360 = 518,400 bytes of texture and 1500 * 80 floats,
    // 480,000 bytes, of basis. That makes about 1 MB, and 100 MB for 100 layers.
    std::vector<RuntimeChunk> chunks = {DocChunk{4000, 4000}};
    for (int id = 1; id <= 100; ++id) {
        LayerChunk layer;
        layer.id = id;
        layer.rest.assign(2 * 1500, 1);
        layer.uvs.assign(2 * 1500, 1);
        layer.indices.assign(3 * 2900, 1);
        layer.cageRest.assign(2 * 80, 1);
        layer.nodeRegion.assign(80, 0);
        layer.texW = layer.texH = 360;
        if (pictures) {
            layer.texture = QByteArray(4 * 360 * 360, 7);
            layer.basis.assign(1500 * 80, 0.5f);
        }
        chunks.push_back(layer);
        PoseChunk::Keyframe keyframe;
        // One delta for each of the 80 cage nodes, in each of nine keyframes.
        keyframe.deltas.resize(80);
        chunks.push_back(PoseChunk{id, std::vector(9, keyframe)});
    }
    return chunks;
}

void copyBytes(benchmark::State& state) {
    const QByteArray file = writeRuntimeBlob(manyLayers(true));
    // Made from pointer and size, the array gets bytes of its own; copying the QByteArray itself
    // would only share them.
    for (auto _ : state) benchmark::DoNotOptimize(QByteArray(file.data(), file.size()));
    state.SetBytesProcessed(state.iterations() * file.size());
}
BENCHMARK(copyBytes)->Unit(benchmark::kMillisecond);

void writeExport(benchmark::State& state) {
    const std::vector<RuntimeChunk> chunks = manyLayers(true);
    qint64 size = 0;
    // The chunks stay the same, so the size of the last round holds for each of them.
    for (auto _ : state) benchmark::DoNotOptimize(size = writeRuntimeBlob(chunks).size());
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(writeExport)->Unit(benchmark::kMillisecond);

void writeLive(benchmark::State& state) {
    const std::vector<RuntimeChunk> chunks = manyLayers(false);
    // The layers carry neither texture nor basis here, which leaves mostly geometry and poses.
    for (auto _ : state) benchmark::DoNotOptimize(writeRuntimeBlob(chunks));
}
BENCHMARK(writeLive)->Unit(benchmark::kMillisecond);

void hashLive(benchmark::State& state) {
    const std::vector<RuntimeChunk> chunks = manyLayers(false);
    // The same chunks as in writeLive, so the two times can be added up.
    for (auto _ : state) benchmark::DoNotOptimize(runtimeStructureHash(chunks));
}
BENCHMARK(hashLive)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
