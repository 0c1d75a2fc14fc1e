/*
 * Times the moves of one open rest drag on a large mesh, with or without painting the handles into
 * an OpenGL framebuffer. Press and release stand outside the timed loop, so picking the vertex and
 * committing the edit are not measured.
 */
#include "app/tools/mesh/mesh_tool.h"

#include <QGuiApplication>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLPaintDevice>
#include <QPainter>
#include <benchmark/benchmark.h>

#include "app/base/bench_application_testing.h"
#include "app/tools/common/large_layer_testing.h"

namespace quillo {

/// A drag event and its painting, with a handle on each of 65,025 vertices. `0` leaves the painting out.
void dragVertex(benchmark::State& state) {
    // Static, because the benchmark library may call this function several times, and a process
    // can have just one application object.
    static const BenchApplication<QGuiApplication> app;
    LargeLayer<MeshTool> session(AppTool::mesh, 255, 8);
    session.tool.setMode(MeshToolMode::rest);

    QOffscreenSurface surface;
    surface.create();
    QOpenGLContext context;
    if (!context.create() || !context.makeCurrent(&surface)) return state.SkipWithError("no OpenGL");
    QOpenGLFramebufferObject picture(1024, 1024);
    picture.bind();
    QOpenGLPaintDevice device(picture.size());

    session.tool.press({{400, 400}});
    double x = 400;
    for (auto _ : state) {
        // Runs from 400 up to 411 and starts over, so the pointer changes place on every pass.
        session.tool.move({{x = x > 410 ? 400 : x + 1, 400}});
        if (state.range(0) == 0) continue;
        QPainter painter(&device);
        session.tool.paint(painter);
    }
    session.tool.release({{x, 400}});
}
BENCHMARK(dragVertex)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace quillo
