/*
 * Checks that a model file without bases bends by those of the editor's engine. CagedLayer builds
 * one layer in two forms: a basis that is put into the session's engine, and a file that leaves
 * the basis out. The test loads that file with and without naming the layer, in a worker and on
 * the calling thread, moves the cage and compares vertices. The basis must be in the engine before
 * the load, which takes a copy of it.
 */
#include "app/engine/session/load_live_model.h"

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/live_model_session.h"
#include "native/core/reader/model_file_testing.h"

namespace quillo {

namespace {

// A layer with a grid of 5 x 5 vertices, 10 pixels apart, and a square cage around its middle.
struct CagedLayer {
    static constexpr int kLayer = 7;
    std::vector<float> vertices;
    std::vector<int> indices;
    std::vector<float> cage{10, 10, 30, 10, 30, 30, 10, 30};

    CagedLayer() {
        for (int i = 0; i < 25; ++i) vertices.insert(vertices.end(), {10.f * (i % 5), 10.f * (i / 5)});
        // Two triangles for each of the 4 x 4 cells. The last row and the last column start no
        // cell, so i stops at 19 and i % 5 at 3.
        for (int i = 0; i < 20; ++i)
            if (i % 5 < 4) indices.insert(indices.end(), {i, i + 1, i + 5, i + 1, i + 6, i + 5});
    }

    void giveBasisTo(const EngineSessionHolder& session) const {
        constexpr float kStep = 10;
        std::vector<float> probes;
        // Each probe is the whole cage with one point moved 10 to the right. A probe takes 8
        // floats, so point 2 has its x at 8 * 2 + 2 * 2 = 20, which goes from 30 to 40.
        for (int point = 0; point < 4; ++point) {
            probes.insert(probes.end(), cage.begin(), cage.end());
            probes[8 * point + 2 * point] += kStep;
        }
        const std::int32_t loopSize = 4;
        const EngineBindings& engine = session.bindings();
        auto* const build = engine.FfdBasisBuild(vertices.data(), 25, indices.data(), int(indices.size()), cage.data(),
                                                 4, &loopSize, nullptr, 1, 1, probes.data(), 4, kStep);
        EXPECT_TRUE(engine.Engine_FfdAdoptBuild(session.engine(), kLayer, build));
        // The build still belongs to this function after the engine has adopted it.
        engine.FfdBasisBuildFree(build);
    }

    // As the live rig writes it: no basis, no picture.
    QByteArray file() const {
        Vantor::Core::LayerRecord layer;
        layer.id = kLayer;
        layer.w = layer.h = 40;
        layer.texW = layer.texH = 40;
        layer.rest = vertices;
        layer.uvs = vertices;
        // From pixels to fractions of the picture, which is 40 wide and high.
        for (float& uv : layer.uvs) uv /= 40;
        layer.indices = indices;
        layer.cageRest = cage;
        layer.nodeRegion.assign(4, -1);
        Vantor::Core::ModelData model;
        model.width = model.height = 40;
        model.layers = {layer};
        const std::vector<std::uint8_t> bytes = modelFile(model);
        return {reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())};
    }
};

CoreModelPtr load(const EngineSessionHolder& session, const EngineWorkerService* workers, QByteArray file,
                  std::vector<int> layers) {
    return valueOf(loadLiveModel(session, workers, std::move(file), std::move(layers)));
}

QString failureOf(const EngineSessionHolder& session, const EngineWorkerService* workers, QByteArray file) {
    return failureOf(loadLiveModel(session, workers, std::move(file), {}));
}

}  // namespace

TEST(LoadLiveModel, BendsLayersByTheBasesOfTheEditorsEngine) {
    const BuiltEngine& built = builtEngine();
    const EngineWorkerService inBackground(builtEnginePath());
    const CagedLayer layer;
    EngineSessionHolder session(built.engine);
    ASSERT_TRUE(session.engine());
    layer.giveBasisTo(session);

    for (const EngineWorkerService* workers : {&inBackground, static_cast<const EngineWorkerService*>(nullptr)}) {
        for (const bool named : {true, false}) {
            const std::vector<int> layers = named ? std::vector{CagedLayer::kLayer} : std::vector<int>();
            LiveModelSession live(built.core, load(session, workers, layer.file(), layers));
            // Moves the four cage points 5 to the right, as x, y pairs.
            const float deltas[8] = {5, 0, 5, 0, 5, 0, 5, 0};
            EXPECT_TRUE(built.engine.Live_SetAuthoredCage(live.model(), CagedLayer::kLayer, deltas, 4));
            live.updateNow(0);
            // Vertex 12 rests at (20, 20), with its x at element 24. With the bases it follows the
            // cage to 25; when the layer isn't named, no basis comes along and it stays at 20.
            EXPECT_NEAR(live.vertices(CagedLayer::kLayer)[2 * 12], named ? 25 : 20, 0.01) << "the middle vertex";
            EXPECT_FLOAT_EQ(live.vertices(CagedLayer::kLayer)[0], 0) << "a vertex outside the cage";
        }
        EXPECT_TRUE(failureOf(session, workers, "no model").startsWith("vantor_core: "));
    }

    // Without an engine the result is a null model, not an exception.
    session.destroy();
    EXPECT_EQ(load(session, &inBackground, layer.file(), {}), nullptr);
}

}  // namespace quillo
