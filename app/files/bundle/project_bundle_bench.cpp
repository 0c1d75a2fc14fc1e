// A project of 100 layers, saved and opened, beside copying its bytes to the same disk and inflating its textures.

#include <random>

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <unistd.h>

#include "app/base/log.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {
namespace {

const bool isQuiet = (setLogSink([](const QString&) {}), true);

// Textures of 4 MB that compress to about a third, as drawn layers do, with meshes of 2,000 vertices.
const ProjectBundle& largeProject() {
    static const ProjectBundle project = [] {
        std::mt19937 random(1);
        ProjectBundle bundle;
        for (int id = 1; id <= 100; ++id) {
            LayerPixels pixels{.width = 1024, .height = 1024, .raw = QByteArray(4 * 1024 * 1024, 0)};
            for (qsizetype i = 0; i < pixels.raw.size(); i += 4)
                if ((i / 4096) % 2) pixels.raw[i] = char(random()), pixels.raw[i + 1] = char(random());
            BundleLayerRecord layer{.layerId = id, .texture = compressPixels(std::move(pixels))};
            for (int i = 0; i < 4000; ++i) layer.mesh.vertices.push_back(float(random() % 100000) / 97);
            layer.mesh.restVertices = layer.mesh.vertices;
            layer.mesh.uvs = layer.mesh.vertices;
            for (int i = 0; i < 12000; ++i) layer.mesh.indices.push_back((i / 3 + i % 3) % 2000);
            bundle.layers.push_back(std::move(layer));
        }
        return bundle;
    }();
    return project;
}

const QTemporaryDir& folder() {
    static const QTemporaryDir folder;
    return folder;
}

QString savedProject() {
    static const QString path = [] {
        const QString path = folder().filePath("saved.qilproject");
        writeProjectBundle(path, largeProject());
        return path;
    }();
    return path;
}

void copyToDisk(benchmark::State& state) {
    QFile saved(savedProject());
    saved.open(QIODevice::ReadOnly);
    const QByteArray bytes = saved.readAll();
    for (auto _ : state) {
        QFile copy(folder().filePath("copy"));
        copy.open(QIODevice::WriteOnly);
        copy.write(bytes);
        copy.flush();
        fsync(copy.handle());
    }
    state.SetBytesProcessed(state.iterations() * bytes.size());
}
BENCHMARK(copyToDisk)->Unit(benchmark::kMillisecond)->UseRealTime();

void save(benchmark::State& state) {
    for (auto _ : state) writeProjectBundle(folder().filePath("again.qilproject"), largeProject());
}
BENCHMARK(save)->Unit(benchmark::kMillisecond)->UseRealTime();

void inflateAll(benchmark::State& state) {
    for (auto _ : state) {
        ZipReader archive = ZipReader::openFile(savedProject());
        for (const auto& [name, entry] : archive.entries()) benchmark::DoNotOptimize(archive.read(entry));
    }
}
BENCHMARK(inflateAll)->Unit(benchmark::kMillisecond)->UseRealTime();

void open(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(readProjectBundle(savedProject()));
}
BENCHMARK(open)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace quillo
