// A document of 100 layers, saved and opened, beside copying the file to the same disk and inflating its entries.
// "MB" is the memory that a run needs at most above what it found.

#include <fstream>

#include <malloc.h>

#include "app/base/files.h"
#include "app/document/project/full_document_testing.h"
#include "app/document/project/open_project.h"
#include "app/document/project/save_project.h"
#include "app/files/bundle/project_bench_testing.h"

namespace quillo {
namespace {

constexpr int kLayers = 100;

// Built at the first call and shared by all benchmarks of the process; the layer tree tells
// whether that has happened. The fixed seed makes the numbers drawn here the same in each process.
TestEditor& largeDocument() {
    static TestEditor editor;
    if (editor.document.layers.document()) return editor;
    std::mt19937 random(1);
    LayerDocument tree{.width = 2048, .height = 2048};
    for (int id = 1; id <= kLayers; ++id)
        tree.rootLayers.push_back(
            std::make_unique<ImageLayer>(LayerFields{.id = id, .name = "Layer", .width = 1024, .height = 1024}, true));
    editor.document.layers.setDocument(std::move(tree));

    std::vector<ExpressionKeyframe> expressions;
    for (int i = 0; i < 30; ++i) expressions.push_back({.id = QStringLiteral("expression %1").arg(i)});
    for (int id = 1; id <= kLayers; ++id) {
        editor.pixels.putRecord(id, std::make_shared<LayerPixelRecord>(drawnTexture(random)));
        // 4000 numbers are the x and y of 2000 vertices, each between 0 and about 1031.
        std::vector<float> vertices(4000);
        for (float& coordinate : vertices) coordinate = float(random() % 100000) / 97;
        std::vector<std::uint16_t> indices;
        // Triangle k takes the vertices k, k + 1 and k + 2: first 0, 1, 2, then 1, 2, 3. The
        // modulo keeps the 4000 triangles within the 2000 vertices, so triangle 1999 is 1999, 0,
        // 1.
        for (int i = 0; i < 12000; ++i) indices.push_back(std::uint16_t((i / 3 + i % 3) % 2000));
        editor.document.meshes.create(id, 2048, 2048).setVertices(vertices, vertices, indices);

        const auto points = [&] {
            std::vector<QPointF> points(40);
            for (QPointF& point : points) point = {double(random() % 100000) / 97, double(random() % 100000) / 97};
            return points;
        };
        editor.document.part<MeshStore>().putCage(Cage(QStringLiteral("cage_%1").arg(id), id, points(), {}, {}, {}));
        // Gives 30 expressions 40 points for each of 100 layers, which is 120000 points in all.
        for (ExpressionKeyframe& expression : expressions) expression.deltas.set(id, points());
    }
    editor.document.part<ExpressionList>().replaceAll(std::move(expressions));
    return editor;
}

void save(const QString& path) {
    TestEditor& editor = largeDocument();
    writeProjectBundle(path, collectBundleContent(editor.document, editor.pixels, editor.sections).bundle);
}

// A file that is already there is taken as it is, so later callers do not pay for writing it.
QString savedProject() {
    const QString path = benchFile("saved.qilproject");
    if (!QFile::exists(path)) save(path);
    return path;
}

// A line such as "VmRSS: 204800 kB" gives 200: stod() skips the blanks and stops at the unit. A
// field that is not found gives 0.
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
        // The temporary stream closes at the end of the statement, so the reset has been written
        // before the next line measures.
        std::ofstream("/proc/self/clear_refs") << 5;  // forgets the peak so far
        before_ = processMegabytes("VmRSS:");
    }
    // The kernel keeps the highest resident size since the reset, so this is the peak over all
    // iterations, not their sum.
    ~PeakMemory() { state_.counters["MB"] = processMegabytes("VmHWM:") - before_; }

private:
    benchmark::State& state_;
    double before_ = 0;
};

void saveDocument(benchmark::State& state) {
    const QByteArray bytes = readFile(savedProject());
    // A file of its own, so that the project the other benchmarks read stays as it was.
    const QString path = benchFile("again.qilproject");
    compare(state, [&] { copyToDisk(bytes); }, [&] { save(path); });
}
BENCHMARK(saveDocument)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(25);

void saveMemory(benchmark::State& state) {
    const QString path = savedProject();
    // Declared after the path, so that writing the project for the first time does not count.
    const PeakMemory memory(state);
    for (auto _ : state) save(path);
}
BENCHMARK(saveMemory)->Unit(benchmark::kMillisecond)->UseRealTime();

/// What the editor waits for.
void collectDocument(benchmark::State& state) {
    // Fetched before the loop, which keeps the building of the document out of the measured time.
    TestEditor& editor = largeDocument();
    for (auto _ : state)
        benchmark::DoNotOptimize(collectBundleContent(editor.document, editor.pixels, editor.sections));
}
BENCHMARK(collectDocument)->Unit(benchmark::kMillisecond)->UseRealTime();

void openDocument(benchmark::State& state) {
    const QString path = savedProject();
    compare(state, [&] { inflateEntries(path); }, [&] {
        const ProjectBundle bundle = readProjectBundle(path);
        // Each run opens into a new editor, so nothing is left from the run before; taking the
        // editor down again is part of what is run.
        TestEditor editor;
        openProject(editor.document, editor.pixels, editor.sections, bundle, std::move(*layerTreeOf(bundle)));
    });
}
BENCHMARK(openDocument)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5);

}  // namespace
}  // namespace quillo
