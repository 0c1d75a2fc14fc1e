// A document of 100 layers, saved and opened, beside copying the file to the same disk and inflating its entries.
// "MB" is the memory that a run needs at most above what it found.

#include <fstream>
#include <random>

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/document/project/full_document_testing.h"
#include "app/document/project/open_project.h"
#include "app/document/project/save_project.h"
#include "app/files/zip/zip_reader.h"

namespace quillo {
namespace {

const bool isQuiet = (setLogSink([](const QString&) {}), true);
constexpr int kLayers = 100;

/// Half of each texture is noise: it compresses to about a third, as drawn layers do.
LayerPixels texture(std::mt19937& random) {
    LayerPixels pixels{.width = 1024, .height = 1024, .raw = QByteArray(4 * 1024 * 1024, 0)};
    for (qsizetype i = 0; i < pixels.raw.size(); i += 4)
        if ((i / 4096) % 2) pixels.raw[i] = char(random()), pixels.raw[i + 1] = char(random());
    return compressPixels(std::move(pixels));
}

TestEditor& largeDocument() {
    static TestEditor editor;
    if (editor.document.layers.document()) return editor;
    std::mt19937 random(1);
    LayerDocument tree{.width = 2048, .height = 2048};
    for (int id = 1; id <= kLayers; ++id)
        tree.rootLayers.push_back(
            std::make_unique<ImageLayer>(LayerFields{.id = id, .name = "Layer", .width = 1024, .height = 1024}, true));
    editor.document.layers.setDocument(std::move(tree));

    std::vector<ExpressionKeyframe> expressions(30);
    for (int id = 1; id <= kLayers; ++id) {
        editor.pixels.putRecord(id, std::make_shared<LayerPixelRecord>(texture(random)));
        std::vector<float> vertices(4000);
        for (float& coordinate : vertices) coordinate = float(random() % 100000) / 97;
        std::vector<std::uint16_t> indices;
        for (int i = 0; i < 12000; ++i) indices.push_back(std::uint16_t((i / 3 + i % 3) % 2000));
        editor.document.meshes.create(id, 2048, 2048).setVertices(vertices, vertices, indices);

        std::vector<QPointF> points;
        for (int i = 0; i < 40; ++i) points.emplace_back(random() % 1024, random() % 1024);
        editor.document.part<MeshStore>().putCage(Cage(QStringLiteral("cage_%1").arg(id), id, points, {}, {}, {}));
        for (ExpressionKeyframe& expression : expressions) expression.deltas.set(id, points);
    }
    editor.document.part<ExpressionList>().replaceAll(std::move(expressions));
    return editor;
}

const QTemporaryDir& folder() {
    static const QTemporaryDir folder;
    return folder;
}

void save(const QString& path) {
    TestEditor& editor = largeDocument();
    writeProjectBundle(path, collectBundleContent(editor.document, editor.pixels, editor.sections).bundle);
}

QString savedProject() {
    static const QString path = [] {
        const QString path = folder().filePath("saved.qilproject");
        save(path);
        return path;
    }();
    return path;
}

double processMegabytes(const std::string& field) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(field)) return std::stod(line.substr(field.size())) / 1024;
    return 0;
}

/// Of what happens while it lives.
class PeakMemory {
public:
    explicit PeakMemory(benchmark::State& state) : state_(state) {
        malloc_trim(0);  // else earlier runs leave it the room that it needs
        std::ofstream("/proc/self/clear_refs") << 5;  // forgets the peak so far
        before_ = processMegabytes("VmRSS:");
    }
    ~PeakMemory() { state_.counters["MB"] = processMegabytes("VmHWM:") - before_; }

private:
    benchmark::State& state_;
    double before_ = 0;
};

void copyToDisk(benchmark::State& state) {
    const QByteArray bytes = readFile(savedProject());
    for (auto _ : state) {
        QFile copy(folder().filePath("copy"));
        copy.open(QIODevice::WriteOnly);
        copy.write(bytes);
        copy.flush();
        fsync(copy.handle());
    }
    state.counters["file MB"] = double(bytes.size()) / 1e6;
}
BENCHMARK(copyToDisk)->Unit(benchmark::kMillisecond)->UseRealTime();

void saveDocument(benchmark::State& state) {
    savedProject();
    const PeakMemory memory(state);
    for (auto _ : state) save(folder().filePath("again.qilproject"));
}
BENCHMARK(saveDocument)->Unit(benchmark::kMillisecond)->UseRealTime();

void collectDocument(benchmark::State& state) {
    TestEditor& editor = largeDocument();
    for (auto _ : state)
        benchmark::DoNotOptimize(collectBundleContent(editor.document, editor.pixels, editor.sections));
}
BENCHMARK(collectDocument)->Unit(benchmark::kMillisecond)->UseRealTime();

void inflateAll(benchmark::State& state) {
    for (auto _ : state) {
        ZipReader archive = ZipReader::openFile(savedProject());
        for (const auto& [name, entry] : archive.entries()) benchmark::DoNotOptimize(archive.read(entry));
    }
}
BENCHMARK(inflateAll)->Unit(benchmark::kMillisecond)->UseRealTime();

void openDocument(benchmark::State& state) {
    for (auto _ : state) {
        const ProjectBundle bundle = readProjectBundle(savedProject());
        TestEditor editor;
        openProject(editor.document, editor.pixels, editor.sections, bundle, std::move(*layerTreeOf(bundle)));
    }
}
BENCHMARK(openDocument)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace quillo
