/*
 * Checks the path from raw similarities to what a user sees: addTransitions turns the frames of a
 * take into edges, FrameSampling thins long takes, and embedExpressionMap and weightsNear lay
 * faces out and weigh them around a point. These are tested as plain functions with small numbers.
 * The last test then joins them in an editing session, where it makes expressions, pairs them with
 * captures, trains, adds a take and computes. The order matters there, as compute gives no graph
 * until the trainer has run.
 */
#include "app/rig/transitions/transition_graph.h"

#include <gmock/gmock.h>

#include <QCoroTask>

#include "app/base/task_testing.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/engine/session/live_drive_request.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/kernel/saved_kernel_fit.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/transitions/expression_map.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// In the first take the highest value of each frame is 1, 0.9, 0.6 and 1, so its weakest moment is
// 0.6; in the second, going back, it is 0.3. One edge holds both directions: count 2, and the
// better strength, 0.6.
TEST(TransitionGraph, TellsHowDirectlyFacesChange) {
    using Frames = std::vector<std::vector<double>>;
    std::vector<TransitionGraph::Edge> edges;
    addTransitions(Frames{{1, 0, 0}, {0.9, 0.2, 0}, {0.6, 0.5, 0}, {0, 1, 0}}, edges);
    addTransitions(Frames{{0, 1, 0}, {0.3, 0.2, 0.3}, {0.9, 0, 0}}, edges);  // back, past something else
    // A take with a single frame changes nothing, and no edge joins it to the take before.
    addTransitions(Frames{{0, 0, 1}}, edges);
    EXPECT_THAT(edges, ElementsAre(TransitionGraph::Edge{0, 1, 0.6, 2}));
    // The tie in the first frame goes to node 1, so the step to node 2 makes a second edge. Had
    // node 2 won the tie, there would be no change to see.
    addTransitions(Frames{{0, 1, 1}, {0, 0, 1}}, edges);
    EXPECT_THAT(edges, SizeIs(2)) << "of equals the first one counts";
}

// Counts how many of 60 frames are taken. 20,000 frames fit the budget whole, while one more
// already halves the share: 30 of 60. With 50,000 every third is taken, 20 of 60, as 48 ms pass
// before the 66 ms do. At 66 ms apart the time rule wins, and all 60 are taken.
TEST(FrameSampling, TakesWhatIsFarApartAndAShareOfTheRest) {
    const auto countOf = [](qint64 frames, qint64 apart) {
        FrameSampling sampling(frames);
        int taken = 0;
        for (int i = 0; i < 60; ++i) taken += sampling.takes(i * apart);
        return taken;
    };
    EXPECT_EQ(countOf(20000, 16), 60);
    EXPECT_EQ(countOf(20001, 33), 30);
    EXPECT_EQ(countOf(50000, 16), 20);
    EXPECT_EQ(countOf(50000, 66), 60);
}

// The map is centred: one face, or several equal ones, lie at the origin, and two that are 6 apart
// lie at 3 and -3.
TEST(ExpressionMap, LaysLikeFacesNearEachOther) {
    using Vectors = std::vector<std::vector<double>>;
    EXPECT_THAT(embedExpressionMap(Vectors{{1, 2}}), ElementsAre(QPointF()));
    EXPECT_THAT(embedExpressionMap(Vectors{{1, 1}, {1, 1}, {1, 1}}), ElementsAre(QPointF(), QPointF(), QPointF()));
    const auto pair = embedExpressionMap(Vectors{{0, 0, 0}, {0, 6, 0}});
    EXPECT_NEAR(pair[0].x(), 3, 1e-9);
    EXPECT_NEAR(pair[1].x(), -3, 1e-9);
    // The corners of a 4 by 3 rectangle whose third value is constant, so two dimensions hold them
    // without loss. Distances are compared instead of positions, which leaves the turn of the map
    // open.
    const auto flat = embedExpressionMap(Vectors{{0, 0, 5}, {4, 0, 5}, {4, 3, 5}, {0, 3, 5}});
    const auto distance = [&](int a, int b) { return std::hypot(flat[a].x() - flat[b].x(), flat[a].y() - flat[b].y()); };
    EXPECT_NEAR(distance(0, 1), 4, 1e-9);
    EXPECT_NEAR(distance(1, 2), 3, 1e-9);
    EXPECT_NEAR(distance(0, 2), 5, 1e-9);

    // On a place the whole weight goes to it, and of two places at the same point to the first.
    // From (1, 0) all three are 1 away and get a third each.
    const QPointF points[] = {{0, 0}, {2, 0}, {2, 0}};
    EXPECT_THAT(weightsNear(points, {2, 0}), ElementsAre(0, 1, 0));
    EXPECT_THAT(weightsNear(points, {1, 0}), ElementsAre(DoubleNear(1. / 3, 1e-9), DoubleNear(1. / 3, 1e-9),
                                                         DoubleNear(1. / 3, 1e-9)));
}

TEST(TransitionGraphService, FindsWhatPerformersDoInTheirTakes) {
    TestEditingSession session;
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 1}));
    auto& cages = session.document.part<MeshStore>();
    cages.putCage(Cage("c", 1, {{0, 0}, {9, 0}}, {{0, 1}}, {}, {}));
    session.document.part<SavedKernelFit>().schema = {.source = "arkit", .features = {"jawOpen"}, .cloudPoints = 1};
    // The jaw value goes into both the tracked point and the blend shape, the two inputs that the
    // schema above names.
    const auto faceAt = [](double jaw, qint64 time) {
        TrackerFrame face{.time = time, .points = {{jaw, 0, 0}}};
        face.blendShapes.set("jawOpen", jaw);
        return face;
    };
    auto& expressions = session.context.part<ExpressionController>();
    for (const double jaw : {0.0, 0.5, 1.0}) {
        cages.setCageDeltas("c", {{jaw * 10, 0}, {jaw * 10, 0}});
        const QString id = expressions.createNamed(jaw == 0 ? QStringLiteral("Base") : QStringLiteral("Jaw %1").arg(jaw));
        session.document.part<PairList>().add(
            {.mocapId = captureMocapKeyframe(session.context, faceAt(jaw, 0), {}), .exprId = id});
    }
    auto& service = session.context.part<TransitionGraphService>();
    finish(service.compute());
    EXPECT_FALSE(service.graph()) << "nothing is trained";

    auto& trainer = session.context.part<KernelTrainer>();
    ASSERT_TRUE(trainer.buildRegions());
    ASSERT_TRUE(valueOf(trainer.train()));
    std::vector<TrackerFrame> take;
    // 41 frames, 100 ms apart, are all beyond the 66 ms limit, so each is looked at. The jaw opens
    // evenly from 0 to 1 past 0.5, hence edges 0-1 and 1-2 but none from 0 to 2.
    for (int i = 0; i <= 40; ++i) take.push_back(faceAt(i / 40.0, 100 * i));
    session.document.part<MocapLibrary>().update(
        [&](TrackerDataSet& data) { data.recordings.emplace_back("r", "Take", QDateTime(), take); });
    finish(service.compute());
    ASSERT_TRUE(service.graph());
    EXPECT_TRUE(service.graph()->nodes[0].isBase);
    EXPECT_EQ(service.frameCount(), 41);
    ASSERT_THAT(service.graph()->edges, SizeIs(2));
    EXPECT_EQ(service.graph()->edges[0].to, 1);
    EXPECT_EQ(service.graph()->edges[1].from, 1);
    // Computing must leave no trace in the trainer's live results, neither a weight nor
    // similarities.
    EXPECT_FALSE(trainer.lastWeightOf(expressions.selected()->id)) << "nobody performs";
    EXPECT_THAT(trainer.lastSimilarities(), IsEmpty()) << "a clip would begin to play";
    service.setThreshold(1.4);
    EXPECT_EQ(service.threshold(), 1);

    auto& map = session.context.part<ExpressionMap>();
    ASSERT_THAT(map.places(), SizeIs(3));
    map.moveCursor(map.places()[2].at);
    EXPECT_EQ(map.places()[2].weight, 1);
    session.workspace.enterWorkspace(AppMode::stage);
    EXPECT_EQ(map.places()[2].weight, 0) << "it was only looked at";
}

}  // namespace
}  // namespace quillo
