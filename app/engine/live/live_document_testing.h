/*
 * Builds small documents with meshes and cages for tests and wires them to a real engine session,
 * command stack and model builder. LiveStudio owns these and hands them to a live rig through
 * surroundings(). The rig gets its models through OrderedModelSource, where a test can delay a
 * build, make it fail or slip in an edit before the result arrives.
 */
#pragma once

// A document with one caged layer, and all that a live rig needs around it.

#include <QCoroTask>
#include <QCoroTimer>

#include "app/base/task_testing.h"
#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/context/frame_timings.h"
#include "app/engine/context/runtime_model_source.h"
#include "app/engine/live/live_rig.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/runtime_builder/runtime_builder.h"

namespace quillo {

inline void wait(int milliseconds) { finish(QCoro::sleepFor(std::chrono::milliseconds(milliseconds))); }

// Gives up after 3000 waits of 10 ms, about 30 seconds, so a test fails instead of hanging. The
// condition is asked again for the result and must bear repeated calls.
inline bool waitUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000 && !condition(); ++i) wait(10);
    return condition();
}

inline constexpr int kCaged = 7;
// Row 2, column 2 of the default 5 x 5 grid: 2 * 5 + 2, at (20, 20). With another side the index
// means another vertex, or none.
inline constexpr int kMiddleVertex = 12;

/// Layers of 40 x 40 pixels, from kCaged on, with a square cage around the middle of each. By default one
/// with a grid of 5 x 5 vertices, and a cage of its corners alone.
struct CagedDocument {
    DocumentState state;

    // `side` must be at least 2, as the spacing divides by side - 1, and at most 256, as the
    // indices have 16 bits. `pointsPerEdge` must be at least 1.
    explicit CagedDocument(int layers = 1, int side = 5, int pointsPerEdge = 1) {
        LayerDocument tree{40, 40};
        for (int layer = kCaged; layer < kCaged + layers; ++layer)
            tree.rootLayers.push_back(
                std::make_unique<ImageLayer>(LayerFields{.id = layer, .width = 40, .height = 40}, true));
        state.layers.setDocument(std::move(tree));

        std::vector<float> vertices;
        std::vector<std::uint16_t> indices;
        const float step = 40.f / float(side - 1);
        // Row by row, x before y: with a side of 5 the spacing is 10, and vertex 6 lies at (10,
        // 10).
        for (int i = 0; i < side * side; ++i)
            vertices.insert(vertices.end(), {step * float(i % side), step * float(i / side)});
        for (int i = 0; i < side * (side - 1); ++i) {
            // The last vertex of a row has no cell to its right.
            if (i % side == side - 1) continue;
            // Two triangles for each cell: the first cell of a 5 x 5 grid gives 0, 1, 5 and 1, 6,
            // 5.
            for (const int vertex : {i, i + 1, i + side, i + 1, i + side + 1, i + side})
                indices.push_back(std::uint16_t(vertex));
        }
        for (int layer = kCaged; layer < kCaged + layers; ++layer) {
            state.meshes.create(layer, 40, 40).setVertices(vertices, vertices, indices);
            cages().putCage(squareCage(layer, pointsPerEdge));
        }
    }

    static Cage squareCage(int layer, int pointsPerEdge = 1) {
        std::vector<QPointF> points;
        std::vector<CageEdge> edges;
        // The first corner comes again at the end, so that the fourth side has an end point to run
        // to.
        const QPointF corners[] = {{10, 10}, {30, 10}, {30, 30}, {10, 30}, {10, 10}};
        for (int i = 0, count = 4 * pointsPerEdge; i < count; ++i) {
            const QPointF from = corners[i / pointsPerEdge], to = corners[i / pointsPerEdge + 1];
            // Multiplied before it is divided, so the fraction isn't lost to whole numbers. With 2
            // points per edge, point 1 is (20, 10), halfway along the first side.
            points.push_back(from + (to - from) * (i % pointsPerEdge) / pointsPerEdge);
            // The remainder leads the last point back to point 0 and closes the cage.
            edges.push_back({i, (i + 1) % count});
        }
        // Corners are `pointsPerEdge` apart in the list: 0, 2, 4 and 6 with 2 points per edge.
        const int quarter = pointsPerEdge;
        return Cage(cageId(layer), layer, points, edges, {0, quarter, 2 * quarter, 3 * quarter}, {});
    }

    static QString cageId(int layer) { return QStringLiteral("cage %1").arg(layer); }
    MeshStore& cages() { return state.part<MeshStore>(); }
    // Gives each point of the first layer's cage the same delta. This goes straight to the store,
    // past the command stack.
    void moveCage(QPointF delta) {
        const int points = cages().firstCageOfLayer(kCaged)->pointCount();
        cages().setCageDeltas(cageId(kCaged), std::vector<QPointF>(points, delta));
    }
    QPointF middle() const {
        const auto& vertices = state.meshes.of(kCaged)->vertices();
        return {vertices[2 * kMiddleVertex], vertices[2 * kMiddleVertex + 1]};
    }
};

/// The real builder, with delays and failures to order.
class OrderedModelSource final : public RuntimeModelSource {
public:
    explicit OrderedModelSource(RuntimeModelSource& builder) : builder_(builder) {}

    Task<std::optional<RuntimeModelBytes>> buildLive() override {
        ++builds;
        // Stays in force until the test empties it. The build is counted, but the orders for the
        // next one are not used up.
        if (!failure.isEmpty()) throw RuntimeBlobError(failure);
        // Both orders are taken before the first co_await, so a build that starts while this one
        // waits doesn't get them too.
        const std::chrono::milliseconds wait = std::exchange(nextTakes, {});
        const std::function<void()> edit = std::exchange(beforeNext, nullptr);
        std::optional<RuntimeModelBytes> made = co_await builder_.buildLive();
        if (wait.count() > 0) co_await QCoro::sleepFor(wait);
        // The bytes are made by now, so the edit leaves them behind the document, as when the
        // artist edits during a build.
        if (edit) edit();
        if (made && training != 0) made->inputs.training = training;
        co_return made;
    }

    int builds = 0;
    int training = 0;  // that the models are said to have
    std::chrono::milliseconds nextTakes{};
    std::function<void()> beforeNext;  // called once, when a model is ready
    // Thrown by buildLive() as long as it isn't empty.
    QString failure;

private:
    RuntimeModelSource& builder_;
};

// The order of the members matters: the later ones are built from references to the earlier ones.
// `workers` is not owned and must outlive the studio.
struct LiveStudio {
    /// Without `workers` all is done on the calling thread.
    explicit LiveStudio(int layers = 1, int side = 5, int pointsPerEdge = 1,
                        const EngineWorkerService* workers = nullptr)
        : document(layers, side, pointsPerEdge), workers(workers) {
        // Each layer is filled with 0xff, four bytes per pixel, in the size that CagedDocument
        // gave it.
        for (int layer = kCaged; layer < kCaged + layers; ++layer)
            pixels.put(layer, QByteArray(40 * 40 * 4, '\xff'), 40, 40);
    }

    CagedDocument document;
    const EngineWorkerService* const workers;
    CommandStack commands;
    EngineSessionHolder engine{builtEngine().engine};
    FfdBasisCache bases{document.state, engine, workers};
    LayerPixelStore pixels{document.state.layers};
    RuntimeModelBuilder builder{document.state, pixels, engine, bases};
    OrderedModelSource models{builder};
    FrameTimings timings;
    LiveModelSession editor{builtEngine().core, loadModel()};  // any source of pictures will do

    LiveRigSurroundings surroundings() {
        return {.document = document.state,
                .commands = commands,
                .engine = engine,
                .core = builtEngine().core,
                .editor = editor,
                .models = models,
                .bases = bases,
                .timings = timings,
                .workers = workers};
    }
    /// An edit that the stack tells of and that changes nothing.
    void edit() {
        // Both closures are empty, so a test can set off what listens to the stack without
        // altering the document.
        commands.push(std::make_unique<ClosureCommand>([] {}, [] {}, OrderedSet<int>{}));
    }
};

}  // namespace quillo
