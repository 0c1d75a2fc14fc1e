/*
 * Measures how long the pose panel takes to answer one pointer move on its head pad. The setup
 * builds a session with one layer, one cage and a grid of pose keyframes, shows the panel and
 * presses the button once. The timed loop then sends a move, lets pending events run and repaints.
 */
#include <QApplication>
#include <QMouseEvent>
#include <benchmark/benchmark.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/panels/pose/pose_panel.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/ui/kit/kit_testing.h"
#include "app/ui/kit/plot.h"

namespace quillo {
namespace {

// Answers each request with nullopt, so no fitting work enters the measurement.
struct NoFitter final : CageFitter {
    void prepare(const Cage&) override {}
    std::optional<std::vector<float>> deform(const Cage&, std::span<const QPointF>) override { return std::nullopt; }
    std::optional<Fit> fit(const Cage&, std::span<const float>, std::span<const QPointF>) override { return std::nullopt; }
};

void sendPointer(QWidget& pad, QEvent::Type type, QPointF at) {
    // Qt reports a move with no button of its own, and the held one in the button set.
    QMouseEvent event(type, at, pad.mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                      Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&pad, &event);
}

/// One move of the pointer on the head pad, with everything that the panel shows brought up to date and painted.
void dragHeadPad(benchmark::State& state) {
    // Must be set before QApplication is constructed, which picks the platform then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    int argc = 0;
    QApplication app(argc, nullptr);
    useBuiltAssets();
    TestEditingSession session;
    NoFitter fitter;
    CageRetrofitService retrofit(session.document, fitter);
    session.context.parts.lend(retrofit);
    session.add(std::make_unique<PoseLayerNode>(LayerFields{.id = 1, .name = "Head", .width = 100, .height = 100}));
    session.document.part<MeshStore>().putCage(Cage("c", 1, {{0, 0}, {100, 0}, {100, 100}, {0, 100}}, {}, {}, {}));
    auto& poses = session.context.part<PoseEyeController>();
    // Five by five keyframes, from -0.8 to 0.8 in steps of 0.4 on both axes.
    for (int x = -2; x <= 2; ++x)
        for (int y = -2; y <= 2; ++y) poses.addPoseKeyframe(1, QPointF(x, y) / 2.5, std::nullopt, 0);

    PosePanel panel(session.context);
    panel.resize(700, 300);
    panel.show();
    QCoreApplication::processEvents();
    auto* const pad = panel.findChild<KPlot*>();
    const QPointF middle = pad->rect().center();
    sendPointer(*pad, QEvent::MouseButtonPress, middle);
    int step = 0;
    for (auto _ : state) {
        // Sweeps from 29 pixels left of the middle to 29 right, then jumps to 30 left.
        sendPointer(*pad, QEvent::MouseMove, middle + QPointF(++step % 60 - 30, 10));
        QCoreApplication::processEvents();
        panel.repaint();
    }
}
BENCHMARK(dragHeadPad)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
