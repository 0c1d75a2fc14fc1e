#include <cmath>

#include <QCoroTask>
#include <QCoroTimer>
#include <QCoreApplication>
#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/kernel/kernel_schema.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kExpressions = 30;
constexpr int kLayers = 24, kNodes = 12;

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

TrackerFrame faceOf(int expression) {
    const KernelSchema& schema = defaultKernelSchema();
    TrackerFrame face;
    for (std::size_t i = 0; i < schema.features.size(); ++i)
        face.blendShapes.set(schema.features[i], std::abs(std::sin(expression * 7 + double(i))));
    for (int i = 0; i < schema.cloudPoints; ++i)
        face.points.push_back({std::sin(i), std::cos(i), 0.1 * std::sin(expression + 0.01 * i)});
    return face;
}

/// The whole way from the artist's click to the trained model. `longest_stall_ms` is how long the window stands still.
void trainThirtyExpressions(benchmark::State& state) {
    int argc = 0;
    QCoreApplication app(argc, nullptr);
    TestEditingSession session;
    const EngineWorkerService workers{builtEnginePath()};
    WeightSmoothingSettings smoothing;
    auto& cages = session.document.part<MeshStore>();
    for (int layer = 1; layer <= kLayers; ++layer) {
        session.add(std::make_unique<ImageLayer>(LayerFields{.id = layer}));
        std::vector<QPointF> points;
        std::vector<CageEdge> edges;
        for (int i = 0; i < kNodes; ++i) {
            points.push_back({100 * std::sin(i), 100 * std::cos(i)});
            edges.push_back({i, (i + 1) % kNodes});
        }
        cages.putCage(Cage(QStringLiteral("c%1").arg(layer), layer, std::move(points), std::move(edges), {}, {}));
    }
    auto& expressions = session.context.part<ExpressionController>();
    for (int i = 0; i < kExpressions; ++i) {
        for (int layer = 1; layer <= kLayers; ++layer)
            cages.setCageDeltas(QStringLiteral("c%1").arg(layer),
                                std::vector<QPointF>(kNodes, {20 * std::sin(i * layer), 20 * std::cos(i + layer)}));
        const QString face = captureMocapKeyframe(session.context, faceOf(i), {});
        session.document.part<PairList>().add({.mocapId = face, .exprId = expressions.createNamed()});
    }
    KernelTrainer trainer(session.context, &workers, &smoothing);

    double longest = 0;
    for (auto _ : state) {
        Clock::time_point turn = Clock::now();
        const auto endTurn = [&] {
            longest = std::max(longest, millisecondsSince(turn));
            turn = Clock::now();
        };
        QTimer everyTurn;
        QObject::connect(&everyTurn, &QTimer::timeout, endTurn);
        everyTurn.start(0);
        if (!valueOf(trainer.trainAnew())) return state.SkipWithError(trainer.status().toUtf8());
        endTurn();
    }
    state.counters["longest_stall_ms"] = longest;
}
BENCHMARK(trainThirtyExpressions)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace quillo
