// A project of 100 layers, saved and opened, beside copying its bytes to the same disk and inflating its entries.

#include "app/base/files.h"
#include "app/files/bundle/project_bench_testing.h"
#include "app/files/bundle/project_bundle.h"

namespace quillo {
namespace {

// Textures of 4 MB with meshes of 2,000 vertices.
const ProjectBundle& largeProject() {
    static const ProjectBundle project = [] {
        // The fixed seed gives each run the same project to measure.
        std::mt19937 random(1);
        ProjectBundle bundle;
        for (int id = 1; id <= 100; ++id) {
            BundleLayerRecord layer{.layerId = id, .texture = drawnTexture(random)};
            // 4,000 floats are 2,000 points, with coordinates from 0 to about 1031.
            for (int i = 0; i < 4000; ++i) layer.mesh.vertices.push_back(float(random() % 100000) / 97);
            layer.mesh.restVertices = layer.mesh.vertices;
            layer.mesh.uvs = layer.mesh.vertices;
            // Triangle n joins the vertices n, n + 1 and n + 2, wrapped at 2,000: the first is 0,
            // 1, 2 and the last 1999, 0, 1.
            for (int i = 0; i < 12000; ++i) layer.mesh.indices.push_back((i / 3 + i % 3) % 2000);
            bundle.layers.push_back(std::move(layer));
        }
        return bundle;
    }();
    return project;
}

QString savedProject() {
    const QString path = benchFile("saved.qilproject");
    // Whichever benchmark comes first writes the file, and the other finds it there.
    if (!QFile::exists(path)) writeProjectBundle(path, largeProject());
    return path;
}

void saveBundle(benchmark::State& state) {
    // This also builds the project if need be, before any clock runs.
    const QByteArray bytes = readFile(savedProject());
    const QString path = benchFile("again.qilproject");
    compare(state, [&] { copyToDisk(bytes); }, [&] { writeProjectBundle(path, largeProject()); });
}
// Manual time, because each iteration runs the yardstick too; compare() reports only the time of
// the save.
BENCHMARK(saveBundle)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(25);

void openBundle(benchmark::State& state) {
    const QString path = savedProject();
    compare(state, [&] { inflateEntries(path); }, [&] { benchmark::DoNotOptimize(readProjectBundle(path)); });
}
BENCHMARK(openBundle)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5);

}  // namespace
}  // namespace quillo
