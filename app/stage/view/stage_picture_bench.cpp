// Three lit rigs that all move, on a large stage. With GALLIUM_NOOP=1 in the environment, Mesa's drivers leave the
// drawing out: what is measured then is our own work and the upper half of the driver.

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QTemporaryDir>

#include "app/base/bench_application_testing.h"
#include "app/canvas/document_canvas_painter.h"
#include "app/canvas/painted_document_testing.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/settings/assets/asset_path_testing.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/stage/view/backdrop_video.h"
#include "app/stage/view/stage_picture.h"
#include "app/stage/view/stage_view.h"
#include "app/tracker/drive/live_drive.h"
#include "platform/texture/texture_receiver.h"

namespace quillo {
namespace {

constexpr int kRigs = 3, kLayers = 100;
constexpr int kColumns = 11;  // 144 vertices
constexpr QSize kStage(1920, 1080);

// A context without a window, and the rigs in a picture that has settled. The application object
// must exist before it is made.
struct Stage {
    Stage() {
        context.setFormat(canvasSurfaceFormat());
        context.create();
        surface.setFormat(context.format());
        surface.create();
        context.makeCurrent(&surface);
        std::vector<StageFigure> figures;
        for (int i = 0; i < kRigs; ++i) {
            // The figures keep plain pointers to the rigs, so each rig has its own allocation and
            // stays in place while the vector grows.
            PaintedDocument& rig = *rigs.emplace_back(std::make_unique<PaintedDocument>(1024, 1024));
            for (int layer = 1; layer <= kLayers; ++layer) {
                QImage color(256, 256, QImage::Format_RGBA8888_Premultiplied), relief(256, 256, QImage::Format_RGBA8888);
                color.fill(QColor(10 + layer, 20, 30, 200));
                relief.fill(QColor(128, 128, 255, 100));
                rig.depths[layer] = relief;
                // The last layer starts at 700, 500 and ends at 956, 756, so all layers lie inside
                // the document of 1024 by 1024 and overlap heavily.
                rig.addLayer({.id = layer, .x = layer * 7, .y = layer * 5}, color, kColumns);
            }
            StageLighting light;
            light.enabled = true;
            // The rigs start at x = 0, 400 and 800. The last ends at 1824, 1044, so none is cut
            // off by the stage.
            figures.push_back({.id = i + 1, .source = &rig, .toStage = QTransform::fromTranslate(400 * i, 20), .lighting = light});
        }
        picture.setFigures(figures);
        // Runs ahead of the timed loop, so that loading the layers does not count as painting
        // moving rigs.
        for (int i = 0; i < 300; ++i) {  // pictures reach the card between the paints
            QCoreApplication::processEvents();
            paint();
        }
    }
    ~Stage() {
        // release() needs the context current, and the members are destroyed only after this body.
        context.makeCurrent(&surface);
        picture.release();
    }

    void paint() {
        context.makeCurrent(&surface);
        picture.paint(kStage, kStage);
    }
    void moveRigs() {
        for (const auto& rig : rigs)
            for (int layer = 1; layer <= kLayers; ++layer) {
                // Changes one coordinate in each of the 300 meshes, so every layer of every rig
                // has moved before each timed paint.
                LiveMeshRecord& mesh = *rig->state.meshes.of(layer);
                std::vector<float> points = mesh.vertices();
                points[0] += 0.01f;
                mesh.moveVertices(points);
            }
    }

    QOpenGLContext context;
    QOffscreenSurface surface;
    std::vector<std::unique_ptr<PaintedDocument>> rigs;
    // Declared last and so destroyed first, while the rigs it follows and the context still exist.
    StagePicture picture;
};

void paintMovingRigs(benchmark::State& state) {
    const BenchApplication<QGuiApplication> app;
    useSourceAssets();
    Stage stage;
    for (auto _ : state) {
        // Moving the meshes is left out of the measured time; what counts is the paint call alone.
        state.PauseTiming();
        stage.moveRigs();
        state.ResumeTiming();
        stage.paint();
        state.PauseTiming();
        // Waits for the card outside the measured time, so work queued by one round does not slow
        // down the next.
        stage.context.functions()->glFinish();
        QCoreApplication::processEvents();
        state.ResumeTiming();
    }
}
BENCHMARK(paintMovingRigs)->Unit(benchmark::kMillisecond)->Iterations(200);

/// A picture that stands on the stage.
class PictureItem final : public StageItem {
public:
    PictureItem() {
        QImage color(400, 400, QImage::Format_RGBA8888_Premultiplied);
        color.fill(Qt::red);
        picture_.addLayer({.id = 1}, color);
    }
    LayerViewSource* source() const override { return &picture_; }
    // Reports nothing: the benchmark moves the item itself and notifies the scene's listeners by
    // hand.
    void follow(ListenerScope&, const std::function<void()>&) const override {}
    void attach() override {}
    void release() override {}
    void letGo() override {}
    void drive(const LiveDriveRequest&) override {}
    void showNow() override {}
    std::optional<KernelSchema> kernelSchema() const override { return std::nullopt; }
    QString label() const override { return {}; }

private:
    // Mutable because source() is const but hands out a pointer through which the document can be
    // changed.
    mutable PaintedDocument picture_{400, 400};
};

/// From a change on the stage until another program has the frame that shows it.
void sendFrame(benchmark::State& state) {
    const BenchApplication<QApplication> app;
    useSourceAssets();
    const QTemporaryDir folder;
    // Set before the service is made, so that whatever looks up these folders from then on finds
    // the temporary one.
    qputenv("APPDATA", folder.path().toUtf8());
    qputenv("XDG_RUNTIME_DIR", folder.path().toUtf8());
    StageService service(&builtEngine().engine, {.isShown = [] { return true; }});
    StageScene scene({.documents = [] { return std::vector<StageDocument>(); },
                      .current = [] { return nullptr; },
                      .isVisible = [] { return true; }});
    StageItem& item = scene.addItem(std::make_unique<PictureItem>());
    BackdropVideo video(service);
    // The place must be a window, since a docked view sends no frames.
    StageView view(service, scene, video, StageView::Place::window);
    view.resize(960, 540);
    view.show();
    service.startSpout();
    // Keeps handling events while it waits; a plain sleep would hold up the view's timers and
    // paints.
    const auto waitFor = [](std::chrono::milliseconds time) {
        for (QDeadlineTimer end(time); !end.hasExpired();) QCoreApplication::processEvents();
    };
    // Longer than the 500 ms after which a new window counts as settled.
    waitFor(std::chrono::seconds(2));
    platform::TextureReceiver receiver("vantor");
    platform::TextureFrame frame;
    for (auto _ : state) {
        // Longer than the 33 ms between frames of a moving stage and the 4 ms for copying, so the
        // previous round's frame can get out. The receive that follows takes it away, and the loop
        // below then waits for a newer one.
        waitFor(std::chrono::milliseconds(100));
        receiver.receive(frame);
        const auto begin = std::chrono::steady_clock::now();
        item.position.rx() += 1;
        scene.notifyListeners();
        while (!receiver.receive(frame)) QCoreApplication::processEvents();
        // Manual time leaves out the waiting above; it covers the change, the paint, the copy and
        // the receipt.
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}
BENCHMARK(sendFrame)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(100);

}  // namespace
}  // namespace quillo
