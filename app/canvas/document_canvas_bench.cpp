// Painting a large document again. With GALLIUM_NOOP=1 in the environment, Mesa's drivers leave the drawing
// out: what is measured then is the painter and the upper half of the driver.

#include <chrono>

#include <benchmark/benchmark.h>

#include <QGuiApplication>

#include "app/base/bench_application_testing.h"
#include "app/canvas/offscreen_canvas_testing.h"
#include "app/canvas/painted_document_testing.h"

namespace quillo {
namespace {

constexpr int kLayers = 100;
constexpr int kColumns = 31;  // 1,024 vertices
constexpr QSize kSize(1024, 1024);

// The static is built by the first benchmark that gets here and kept until the process ends, so
// the others share one application.
void startApplication() {
    static const BenchApplication<QGuiApplication> app;
}

// Layer i is moved by (7i, 5i), so the last lies at (693, 495) and still ends inside the 1024 ×
// 1024 canvas. Neighbours overlap almost wholly, and with an alpha of 200 they blend with what is
// below.
void addLayers(PaintedDocument& document) {
    for (int i = 0; i < kLayers; ++i) {
        QImage picture(256, 256, QImage::Format_RGBA8888_Premultiplied);
        picture.fill(QColor(10 + i, 20, 30, 200));
        document.addLayer({.id = i + 1, .x = i * 7, .y = i * 5}, picture, kColumns);
    }
}

/// `change` runs before each frame.
template <class Change>
void paintFrames(benchmark::State& state, PaintedDocument& document, Change change) {
    OffscreenCanvas canvas(kSize);
    // This paint waits until the pictures are sent, so that they don't count towards the first
    // measured frame.
    canvas.paint(document, {.wait = true});
    const std::size_t before = canvas.painter.uploadedBytes();
    for (auto _ : state) {
        change();
        canvas.paint(document);
        // The clock stands still while the card finishes: one frame's work can't slow the next,
        // and what is measured is the time in change() and paint().
        state.PauseTiming();
        canvas.gl().glFinish();
        state.ResumeTiming();
    }
    state.counters["bytes sent a frame"] =
        benchmark::Counter(double(canvas.painter.uploadedBytes() - before), benchmark::Counter::kAvgIterations);
}

void paintUnchanged(benchmark::State& state) {
    startApplication();
    PaintedDocument document(kSize.width(), kSize.height());
    addLayers(document);
    paintFrames(state, document, [] {});
}
BENCHMARK(paintUnchanged)->Unit(benchmark::kMillisecond)->Iterations(200);

void paintWithOneMovedLayer(benchmark::State& state) {
    startApplication();
    PaintedDocument document(kSize.width(), kSize.height());
    addLayers(document);
    LiveMeshRecord& mesh = *document.state.meshes.of(50);
    std::vector<float> points = mesh.vertices();
    paintFrames(state, document, [&] {
        // A new value in every frame makes the mesh a changed one each time; over 200 frames the
        // point wanders by about 2 pixels.
        points[0] += 0.01f;
        mesh.moveVertices(points);
    });
}
BENCHMARK(paintWithOneMovedLayer)->Unit(benchmark::kMillisecond)->Iterations(200);

/// A picture arrives in full size. What counts is the longest paint: that is how long the window doesn't answer.
void receiveLargePicture(benchmark::State& state) {
    startApplication();
    constexpr int kSide = 4096;
    QImage picture(kSide, kSide, QImage::Format_RGBA8888_Premultiplied);
    PaintedDocument document(kSide, kSide);
    document.addLayer({.id = 1}, picture, kColumns);
    OffscreenCanvas canvas(kSize);
    // Moved 8192 to the left, the layer ends at x = -4096, out of sight. This paint sets the
    // painter up before anything is timed.
    canvas.paint(document, {.transform = QTransform::fromTranslate(-2 * kSide, 0), .wait = true});
    double longest = 0;
    for (auto _ : state) {
        document.images[1].fill(QColor(10, 20, 30, 200));
        const std::size_t before = canvas.painter.uploadedBytes();
        // A paint without `wait` sends only a little, so it goes on until 4096 × 4096 × 4 =
        // 67,108,864 bytes have gone out since the change.
        while (canvas.painter.uploadedBytes() - before < std::size_t(kSide) * kSide * 4) {
            const auto begin = std::chrono::steady_clock::now();
            canvas.paint(document);
            const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - begin;
            longest = std::max(longest, taken.count());
            canvas.gl().glFinish();
        }
    }
    state.counters["longest paint in ms"] = longest;
}
BENCHMARK(receiveLargePicture)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace quillo
