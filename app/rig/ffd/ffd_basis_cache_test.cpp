/*
 * Runs the basis cache and the fitter against a real engine, on a small grid with a cage over it.
 * The cache tests look at the weights themselves, at what makes a basis stale, at builds overtaken
 * by edits and at the outlines given to the engine. The fitter tests deform the grid by known
 * offsets and expect to get them back from the drawing. Tolerances allow for the engine's
 * approximations, so weights and offsets are compared as near, and identity only where one basis
 * must be reused.
 */
#include "app/rig/ffd/ffd_basis_cache.h"

#include <limits>
#include <numbers>

#include <QCoroTask>
#include <gmock/gmock.h>

#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/base/tool_enums.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/rig/ffd/caged_layer_testing.h"
#include "app/rig/ffd/engine_cage_fitter.h"

namespace quillo {

using testing::ElementsAre;

namespace {

constexpr int kLayer = CagedLayer::kLayer;

// `workers` stands before `bases`, which keeps its address and so has to be destroyed first.
struct CachedLayer : CagedLayer {
    const EngineWorkerService workers{builtEnginePath()};
    FfdBasisCache bases{document, engine, &workers};
};

}  // namespace

TEST(FfdBasisCache, GivesABasisByWhichVerticesFollowTheCage) {
    CachedLayer layer;
    const auto basis = layer.bases.basisFor(kLayer, layer.cage());
    ASSERT_TRUE(basis);
    ASSERT_EQ(basis->vertexCount, CagedLayer::kSide * CagedLayer::kSide);
    ASSERT_EQ(basis->controlCount, 4);
    const auto weight = [&](int point, int x, int y) { return basis->weightsOf(point)[CagedLayer::vertexAt(x, y)]; };
    EXPECT_GT(weight(0, 20, 20), 0.9);
    // The middle is equally far from all four corners, so each has a quarter of it.
    EXPECT_NEAR(weight(0, 50, 50), 0.25, 0.02);
    // Point 2 is the corner at (80, 80), opposite this vertex.
    EXPECT_NEAR(weight(2, 20, 20), 0, 0.05);
    float together = 0;
    for (int point = 0; point < 4; ++point) together += weight(point, 40, 60);
    // The weights of a vertex inside add up to 1, so equal offsets for all points move it by just
    // that offset.
    EXPECT_NEAR(together, 1, 1e-3) << "moving the whole cage moves what it holds";
}

// Whatever the cage looks like, moving all of it takes along what is tied to it.
TEST(FfdBasisCache, MovesWhatACageHoldsAsAWhole) {
    CachedLayer layer;
    struct Case {
        const char* name;
        std::vector<QPointF> points;
        std::vector<CageEdge> edges;
    };
    // The coordinates 47, 53 and 64 keep these curves off the grid's lines, which lie at multiples
    // of 10: the upright line runs 3 pixels beside the column at 50.
    const Case cases[] = {
        {"a small face", {{47, 47}, {64, 47}, {64, 64}, {47, 64}}, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}},
        {"a flat line", {{20, 53}, {50, 53}, {80, 53}}, {{0, 1}, {1, 2}}},
        {"an upright line", {{53, 20}, {53, 50}, {53, 80}}, {{0, 1}, {1, 2}}},
        {"a slanted line", {{20, 30}, {50, 45}, {75, 80}}, {{0, 1}, {1, 2}}},
    };
    for (const Case& c : cases) {
        const Cage cage("cage", kLayer, c.points, c.edges, {}, {});
        layer.document.part<MeshStore>().putCage(cage);
        const auto basis = layer.bases.basisFor(kLayer, cage);
        ASSERT_TRUE(basis) << c.name;
        // Read after basisFor(), for the same cage that was put into the store, so that roles and
        // weights belong together.
        const std::vector<float> field = layer.bases.fieldOfLayer(kLayer);
        int tied = 0;
        for (int vertex = 0; vertex < basis->vertexCount; ++vertex) {
            // Only vertices tied to a curve are held to the sum of 1.
            if (ffdBindRole(field, vertex) != FfdBindRole::cageAnchor) continue;
            ++tied;
            float together = 0;
            for (int point = 0; point < basis->controlCount; ++point) together += basis->weightsOf(point)[vertex];
            EXPECT_NEAR(together, 1, 5e-3) << c.name << ", vertex " << vertex;
        }
        // Without this, a cage that ties nothing would pass unnoticed.
        EXPECT_GT(tied, 0) << c.name;
    }

    const double nowhere = std::numeric_limits<double>::infinity();
    // A point that isn't finite spoils the sampled outline, and the build gives up before it calls
    // the engine.
    EXPECT_FALSE(layer.bases.basisFor(
        kLayer, Cage("cage", kLayer, {{0, 0}, {nowhere, 0}, {50, 50}}, {{0, 1}, {1, 2}, {2, 0}}, {}, {})));
}

TEST(FfdBasisCache, BuildsAnewOnlyForAnotherShapeOrMesh) {
    CachedLayer layer;
    auto& cages = layer.document.part<MeshStore>();
    const auto first = layer.bases.basisFor(kLayer, layer.cage());
    const int revision = layer.bases.revision().value();
    EXPECT_TRUE(layer.bases.isCurrent(kLayer));

    // Offsets aren't part of the hash, so the very same object comes back and the revision stands
    // still.
    cages.setCageDeltas("cage", {{5, 5}, {0, 0}, {0, 0}, {0, 0}});
    EXPECT_EQ(layer.bases.basisFor(kLayer, layer.cage()), first);
    EXPECT_EQ(layer.bases.revision().value(), revision);

    // The same four points, but a breakpoint at one of them makes it another shape.
    cages.putCage(CagedLayer::square("cage", {2}));
    EXPECT_FALSE(layer.bases.isCurrent(kLayer));
    const auto cornered = layer.bases.basisFor(kLayer, layer.cage());
    ASSERT_TRUE(cornered);
    EXPECT_NE(cornered, first);

    // Another mesh, though its record counts its changes from the beginning too.
    const auto old = layer.document.meshes.of(kLayer);
    // Moves the first vertex from x = 0 to -5. `old` keeps the former record alive, so the cache
    // must tell two living records apart.
    std::vector<float> vertices = old->restVertices();
    vertices[0] -= 5;
    layer.document.meshes.create(kLayer, 100, 100).setVertices(vertices, old->uvs(), old->indices());
    EXPECT_FALSE(layer.bases.isCurrent(kLayer));

    // What can't be built leaves the engine with what it has.
    const int generation = layer.bases.generationOf(kLayer);
    // Without edges there is no outline to build from.
    EXPECT_FALSE(layer.bases.basisFor(kLayer, Cage("bare", kLayer, {{1, 1}, {2, 2}}, {}, {}, {})));
    EXPECT_EQ(layer.bases.generationOf(kLayer), generation);
}

TEST(FfdBasisCache, BuildsInTheBackgroundAndDropsWhatIsStale) {
    CachedLayer layer;
    auto& cages = layer.document.part<MeshStore>();
    // Starts two builds of the same state, makes the edit while they are under way and only then
    // waits. Both have to agree, as the second call joins the first.
    const auto during = [&](const std::function<void()>& edit) {
        auto build = layer.bases.ensureBasis(kLayer);
        auto same = layer.bases.ensureBasis(kLayer);
        edit();
        const bool isReady = valueOf(std::move(build));
        EXPECT_EQ(valueOf(std::move(same)), isReady);
        return isReady;
    };
    // Here the guard lives on, and the build is dropped because the cage's hash is another one
    // when it returns.
    EXPECT_FALSE(during([&] { cages.putCage(CagedLayer::square("cage", {1})); })) << "edited";
    // Here the guard is gone. The second call still gets its answer, for it holds its own copy of
    // the future.
    EXPECT_FALSE(during([&] { layer.bases.forgetLayer(kLayer); })) << "forgotten";
    EXPECT_FALSE(during([&] { layer.bases.reset(); })) << "reset";
    EXPECT_FALSE(layer.bases.isCurrent(kLayer));

    const int revision = layer.bases.revision().value();
    EXPECT_TRUE(during([] {}));
    EXPECT_TRUE(layer.bases.isCurrent(kLayer));
    // Two builds adopted one after the other would have raised it by 2.
    EXPECT_EQ(layer.bases.revision().value(), revision + 1) << "both calls shared one build";
    EXPECT_TRUE(valueOf(layer.bases.ensureBasis(kLayer)));

    // The basis for the first cage is still there, but ensureBasis() wants exactly one cage on the
    // layer.
    cages.putCage(CagedLayer::square("second"));
    EXPECT_FALSE(valueOf(layer.bases.ensureBasis(kLayer))) << "two cages";
}

TEST(FfdBasisCache, GivesTheEngineTheOutlinesOnce) {
    CachedLayer layer;
    QStringList lines;
    setLogSink([&](const QString& line) { lines << line; });
    const std::vector<float> field = layer.bases.fieldOfLayer(kLayer);
    // The hash is the same as before, so this adds no line to the log.
    layer.bases.fieldOfLayer(kLayer);
    // 80 points for four edges makes 20 for each. The open curve below has 41 for its two: 2 * 20
    // and its end.
    EXPECT_THAT(lines, ElementsAre("[FfdSetup] layer 7: 1 entry (sizes=[80], closed=[1]), maxDepth=1"));

    layer.document.part<MeshStore>().putCage(
        Cage("tail", kLayer, {{80, 80}, {85, 90}, {90, 90}}, {{0, 1}, {1, 2}}, {}, {}));
    layer.bases.fieldOfLayer(kLayer);
    // Without cages, and below without a mesh, the cache stops before it logs, so the count of
    // lines stays at 2.
    layer.document.part<MeshStore>().clear();
    EXPECT_TRUE(layer.bases.fieldOfLayer(kLayer).empty());
    layer.document.meshes.clear();
    const Cage cage = CagedLayer::square("cage");
    const Cage* const cages[] = {&cage};
    EXPECT_FALSE(layer.bases.ensureMultiLoop(kLayer, cages));
    // The sink refers to the local `lines`, so it has to go before the test ends. The checks above
    // don't return early, and the ASSERT comes after it.
    setLogSink({});
    ASSERT_EQ(lines.size(), 2);
    EXPECT_EQ(lines[1], "[FfdSetup] layer 7: 2 entries (sizes=[80, 41], closed=[1, 0]), maxDepth=1");

    // `field` was read before the open curve was added, so the roles are those of the square
    // alone.
    const auto role = [&](int x, int y) { return ffdBindRole(field, CagedLayer::vertexAt(x, y)); };
    EXPECT_EQ(field.size(), std::size_t(CagedLayer::kSide * CagedLayer::kSide));
    EXPECT_EQ(role(20, 20), FfdBindRole::cageAnchor);
    EXPECT_EQ(role(50, 50), FfdBindRole::interior);
    EXPECT_EQ(role(0, 0), FfdBindRole::outside);
}

TEST(FfdBasisCache, WithoutAnEngineDoesNothing) {
    CachedLayer layer;
    layer.engine.destroy();
    EXPECT_FALSE(layer.bases.basisFor(kLayer, layer.cage()));
    EXPECT_FALSE(valueOf(layer.bases.ensureBasis(kLayer)));
    EXPECT_TRUE(layer.bases.fieldOfLayer(kLayer).empty());
    // These three still have to clear their records, but must not call an engine that is gone.
    layer.bases.forgetLayer(kLayer);
    layer.bases.reset();
    layer.bases.dispose();
}

TEST(EngineCageFitter, FindsTheCageThatMakesADrawing) {
    CachedLayer layer;
    EngineCageFitter fitter(layer.document, layer.engine, layer.bases);
    const std::vector<QPointF> deltas{{6, -3}, {0, 0}, {-2, 4}, {0, 0}};
    const auto drawing = fitter.deform(layer.cage(), deltas);
    ASSERT_TRUE(drawing);
    for (int round = 0; round < 2; ++round) {  // the second one meets another basis
        // Starts from no offsets at all, so the fit has to find them entirely from the drawing.
        const auto fit = fitter.fit(layer.cage(), *drawing, std::vector<QPointF>(4));
        ASSERT_TRUE(fit);
        EXPECT_LT(fit->report.maxError, 0.02);
        for (int i = 0; i < 4; ++i) {
            EXPECT_NEAR(fit->deltas[i].x(), deltas[i].x(), 0.02) << i;
            EXPECT_NEAR(fit->deltas[i].y(), deltas[i].y(), 0.02) << i;
        }
        // The next basis gets another generation, so the fitter has to prepare the engine again
        // and can't rely on the first round.
        layer.bases.forgetLayer(kLayer);
    }
    // Two numbers are one vertex, where the mesh has 121, so the sizes don't match and the engine
    // isn't asked.
    EXPECT_FALSE(fitter.fit(layer.cage(), std::vector<float>{1, 2}, deltas)) << "a drawing of another mesh";
}

/// One point of a fine cage far around the art is moved.
TEST(EngineCageFitter, LeavesPointsThatHardlyMoveTheArtWhereTheyAre) {
    constexpr int kPoints = 48;
    CachedLayer layer;
    EngineCageFitter fitter(layer.document, layer.engine, layer.bases);
    std::vector<QPointF> places, deltas;
    std::vector<CageEdge> edges;
    for (int i = 0; i < kPoints; ++i) {
        const double angle = 2 * std::numbers::pi * i / kPoints;
        // A ring of radius 75 around the middle. The corners of the mesh are about 70.7 away from
        // there, so the whole mesh lies within.
        places.push_back(QPointF(50, 50) + 75 * QPointF(std::cos(angle), std::sin(angle)));
        edges.push_back({i, (i + 1) % kPoints});
        // The first 24 points go 20 pixels to the right, the others don't, and all follow a wave
        // of up to 10 pixels up and down.
        deltas.push_back({i < kPoints / 2 ? 20.0 : 0.0, 10 * std::sin(1.3 * i)});
    }
    const auto put = [&] {
        layer.document.part<MeshStore>().putCage(Cage("cage", kLayer, places, edges, {}, {}));
    };
    put();
    const auto drawing = fitter.deform(layer.cage(), deltas);
    // Point 3 goes from about (119.3, 78.7) to (138.3, 78.7), further from the art. The drawing
    // was made with the former cage, so the fit has to make up for the difference.
    places[3] += QPointF(19, 0);
    put();
    const auto fit = drawing ? fitter.fit(layer.cage(), *drawing, deltas) : std::nullopt;
    ASSERT_TRUE(fit);
    EXPECT_LT(fit->report.maxError, 0.3);
    for (int i = 0; i < kPoints; ++i) {
        const QPointF away = fit->deltas[i] - deltas[i];
        // Offsets are measured from `deltas`, where the fit starts. With too little
        // regularisation, points with small weights could go far for a tiny gain.
        EXPECT_LT(std::hypot(away.x(), away.y()), 4) << i;
    }
}

TEST(FitCageDeltas, BringsVerticesToTheirTargets) {
    CachedLayer layer;
    // The weight of 4 becomes a factor of 2 on both sides: twice the vertex's place is to be (8,
    // 16), which still asks for (4, 8).
    const VertexTarget targets[] = {{.vertex = CagedLayer::vertexAt(20, 20), .offset = {4, 8}, .weight = 4}};
    EXPECT_FALSE(fitCageDeltas(layer.engine, kLayer, 4, targets, 1e-3)) << "no basis yet";
    const auto basis = layer.bases.basisFor(kLayer, layer.cage());
    // So small a regularisation hardly holds the points back from a single target.
    const auto deltas = fitCageDeltas(layer.engine, kLayer, 4, targets, 1e-6);
    ASSERT_TRUE(basis && deltas);
    QPointF reached;
    // Moves the vertex as a basis does, by the sum of each offset times its weight.
    for (int point = 0; point < 4; ++point) reached += (*deltas)[point] * basis->weightsOf(point)[targets[0].vertex];
    EXPECT_NEAR(reached.x(), 4, 0.01);
    EXPECT_NEAR(reached.y(), 8, 0.01);
    EXPECT_FALSE(fitCageDeltas(layer.engine, kLayer, 4, {}, 1e-3));
}

}  // namespace quillo
