/*
 * Checks that the controller's edits to expressions, their pairs and the rig's shape land in the
 * document and come back whole on undo. Face sets up a session with three layers and holds
 * references into the document's parts, so a test can change the rig directly, call the controller
 * and read the result from the lists. The steps in a test build on each other: each undo takes
 * back the latest recorded edit, so the number of undo calls has to match the edits made before.
 * The last test needs no Face; it drives expressions through a rig that records what it is sent.
 */
#include "app/rig/expressions/expression_controller.h"

#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/engine/session/live_drive_request.h"
#include "app/rig/expressions/driven_expressions.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

using testing::ElementsAre;
using testing::Pair;
using Points = std::vector<QPointF>;

namespace {

constexpr int kHead = 1, kMouth = 2, kBrow = 3;

// A session with a pose layer for the head and image layers for mouth and brow. Each layer gets a
// cage of two points at rest, named after the layer: layer 2 has cage "c2".
struct Face : TestEditingSession {
    MeshStore& cages = document.part<MeshStore>();
    ExpressionList& list = document.part<ExpressionList>();
    PairList& pairs = document.part<PairList>();
    MocapLibrary& library = document.part<MocapLibrary>();
    ExpressionController& controller = context.part<ExpressionController>();

    Face() {
        add(std::make_unique<PoseLayerNode>(LayerFields{.id = kHead}));
        for (const int layer : {kMouth, kBrow}) add(std::make_unique<ImageLayer>(LayerFields{.id = layer}));
        for (const int layer : {kHead, kMouth, kBrow})
            cages.putCage(Cage(QStringLiteral("c%1").arg(layer), layer, Points(2), {}, {}, {}));
    }
    // Moves the first of the cage's two points and sets the second back to rest. This changes the
    // cages directly, without going through the controller.
    void shape(int layer, QPointF delta) { cages.setCageDeltas(QStringLiteral("c%1").arg(layer), {delta, {}}); }
    QPointF delta(int layer) { return cages.firstCageOfLayer(layer)->controlDeltas()[0]; }
    std::vector<QString> names() {
        std::vector<QString> names;
        for (const auto& expression : list.expressions()) names.push_back(expression.name);
        return names;
    }
};

TEST(ExpressionController, TakesTheRigAndPutsItBack) {
    Face face;
    face.shape(kHead, {9, 9});
    face.shape(kMouth, {5, 0});
    const QString smile = face.controller.createNamed(QStringLiteral("Smile"));
    // Only the mouth is kept. The brow has not moved, and the head is a pose layer, so its (9, 9)
    // stays out of the expression.
    EXPECT_EQ(face.list.findById(smile)->deltas, (LayerDeltas{{kMouth, {{5, 0}, {0, 0}}}}));
    // Two entries, for the mouth and the brow; the head has none here either.
    EXPECT_EQ(face.list.findById(smile)->appearance.opacity.size(), 2u);

    face.shape(kMouth, {});
    face.shape(kBrow, {0, 3});
    const QString second = face.controller.createNamed();
    // The expression without a name gets "Expression 1", although it is the second in the list.
    EXPECT_THAT(face.names(), ElementsAre("Smile", "Expression 1"));
    EXPECT_TRUE(face.controller.select(smile));
    EXPECT_EQ(face.delta(kMouth), QPointF(5, 0));
    // Smile has no entry for the brow, so selecting it takes the brow from (0, 3) back to rest.
    // The head is not part of an expression and keeps its place.
    EXPECT_EQ(face.delta(kBrow), QPointF());
    EXPECT_EQ(face.delta(kHead), QPointF(9, 9));
    face.commands.undo();
    EXPECT_EQ(face.delta(kBrow), QPointF(0, 3));
    // Creating an expression also selects it, so undoing the selection of Smile leads back to the
    // second one, together with the shape that the rig had then.
    EXPECT_TRUE(face.controller.isSelected(second));
    face.commands.redo();
    EXPECT_TRUE(face.controller.isSelected(smile));

    EXPECT_TRUE(face.controller.remove(smile));
    EXPECT_FALSE(face.controller.selected());
    EXPECT_FALSE(face.controller.rename(smile, QStringLiteral("Grin")));
    face.controller.rename(second, QStringLiteral("Frown"));
    EXPECT_THAT(face.names(), ElementsAre("Frown"));
    // Two undo calls are enough for the rename to Frown and the removal. The refused rename to
    // Grin between them recorded no step, or Smile would still be missing here.
    face.commands.undo();
    face.commands.undo();
    EXPECT_THAT(face.names(), ElementsAre("Smile", "Expression 1"));
}

TEST(ExpressionController, UndoSelectsTheExpressionFromBefore) {
    Face face;
    std::vector<QString> ids;
    for (const char* name : {"Smile", "Frown", "Wink"}) ids.push_back(face.controller.createNamed(QString(name)));
    // Wink was created last and is selected, so this makes the selection differ from the end of
    // the list. An undo that simply picked the last expression would fail below.
    face.controller.select(ids[0]);
    const QString added = face.controller.createNamed();
    face.commands.undo();
    EXPECT_TRUE(face.controller.isSelected(ids[0]));
    face.commands.redo();
    EXPECT_TRUE(face.controller.isSelected(added));
}

TEST(ExpressionController, PairsFacesWithExpressions) {
    Face face;
    const QString smile = face.controller.createNamed(QStringLiteral("Smile"));
    std::vector<QString> faces;
    // The next free name is asked for anew on each turn, after the earlier capture is in the
    // library, which gives Mocap 1 to Mocap 3.
    for (int i = 0; i < 3; ++i)
        faces.push_back(captureMocapKeyframe(face.context, {.time = i}, nextMocapKeyframeName(face.library.data())));
    EXPECT_EQ(findMocapKeyframe(face.library, faces[2])->tracking.name, QStringLiteral("Mocap 3"));
    // Groups the first two keyframes directly in the library, without an undo step to count later.
    face.library.update([&](TrackerDataSet& data) {
        data.groups = {{.id = "grins", .name = "Grins", .members = {faces[0], faces[1]}}};
    });
    EXPECT_THAT(ungroupedKeyframeIds(face.library), ElementsAre(faces[2]));
    // An expression is selected, since creating one selects it, but there is no armed face to pair
    // it with.
    EXPECT_FALSE(face.controller.pairSelection(QStringLiteral("nothing armed")));

    // Arming one member is enough to pair its whole group: the name comes from the group, and both
    // of its keyframes get a pair. The same pairing again changes nothing and is refused.
    face.pairs.armKeyframe(faces[1]);
    EXPECT_EQ(face.controller.nextPairName(), QStringLiteral("Grins"));
    EXPECT_TRUE(face.controller.pairSelection(QStringLiteral("Grins")));
    EXPECT_FALSE(face.controller.pairSelection(QStringLiteral("Grins")));
    face.pairs.armKeyframe(faces[2]);
    EXPECT_TRUE(face.controller.pairSelection(face.controller.nextPairName()));
    // Two pairs come from the group and one from the keyframe that stands alone.
    EXPECT_EQ(face.pairs.pairs().size(), 3u);

    // Whatever goes takes its pairs along, and undo brings all of it back.
    const std::vector<MatchedPair> all = face.pairs.pairs();
    // A reference, so the checks below see the library as it is after each deletion and undo.
    const TrackerDataSet& data = face.library.data();
    // Takes the keyframe out of its group as well as its pair out of the list, so 3 pairs become 2
    // and the group has one member left.
    deleteMocapKeyframe(face.context, faces[0]);
    EXPECT_EQ(face.pairs.pairs().size(), 2u);
    EXPECT_THAT(data.groups.front().members, ElementsAre(faces[1]));
    deleteKeyframeGroup(face.context, QStringLiteral("grins"));
    // Deleting a group removes no keyframes, so the pair of its remaining member stays and merely
    // loses its link to the group.
    EXPECT_FALSE(face.pairs.pairs()[0].group);
    face.controller.remove(smile);
    EXPECT_TRUE(face.pairs.pairs().empty());
    // One undo for each of the three deletions: the keyframe, the group and the expression. The
    // pairs come back with them and need no undo of their own.
    for (int i = 0; i < 3; ++i) face.commands.undo();
    EXPECT_EQ(face.pairs.pairs(), all);
    EXPECT_EQ(data.keyframes.front().id, faces[0]);
    EXPECT_EQ(data.groups.front().members.size(), 2u);
    // A group's id removes the pairs of both its members at once, which leaves the one of the
    // ungrouped keyframe.
    EXPECT_TRUE(face.controller.removePairs(QStringLiteral("grins")));
    EXPECT_EQ(face.pairs.pairs().size(), 1u);
}

TEST(ExpressionController, RelaxesWhatTheArtistMadeOfBoundLayersToo) {
    Face face;
    face.document.part<PoseBindings>().bind(kMouth, kHead);
    face.shape(kMouth, {10, 0});
    face.cages.setOwnDeltas(face.cages.firstCageOfLayer(kMouth)->id(), {{4, 0}, {0, 0}});  // the rest is the pose's
    face.shape(kBrow, {0, 2});
    face.controller.relax.begin();
    face.controller.relax.set(0.5);
    face.controller.relax.end();
    // Of the mouth's 10, the artist made 4 and the pose gives 6. Relaxing by half takes only the
    // artist's part down to 2, so 6 + 2 = 8 is left. The brow is all the artist's and goes from 2
    // to 1.
    EXPECT_EQ(face.delta(kMouth), QPointF(8, 0));
    EXPECT_EQ(face.cages.firstCageOfLayer(kMouth)->ownDeltas().front(), QPointF(2, 0));
    EXPECT_EQ(face.delta(kBrow), QPointF(0, 1));
    // Everything from begin to end is a single undo step, across both layers.
    face.commands.undo();
    EXPECT_EQ(face.delta(kMouth), QPointF(10, 0));
    EXPECT_EQ(face.delta(kBrow), QPointF(0, 2));
}

TEST(DrivenExpressions, LetGoOfWhatIsNotDrivenAnyMore) {
    // Keeps the expressions of each request in order, so the test can see how many were sent and
    // what each one said.
    struct RecordingRig : StillLiveRig {
        std::vector<OrderedMap<QString, double>> driven;
        void forwardLiveDrive(const LiveDriveRequest& drive) override { driven.push_back(drive.expressions); }
    } rig;
    TestEditingSession session;
    // Built from the session's own parts except for the rig, so that the drives arrive at the
    // recording one.
    EditorContext context{session.document, session.pixels, session.images,   session.commands,
                          session.engine,   rig,            session.viewport, session.workspace};
    DrivenExpressions& expressions = context.part<DrivenExpressions>();
    // Nothing is driven yet, so this sends no request. That is why four calls give only three
    // entries below.
    expressions.release();
    expressions.drive({{"a", 0.25}, {"b", 0.75}});
    expressions.drive({{"b", 1.0}});
    expressions.release();
    ASSERT_EQ(rig.driven.size(), 3u);
    // The second drive no longer names "a", so it is sent once more with weight 0, after the
    // weights that were asked for.
    EXPECT_THAT(rig.driven[1], ElementsAre(Pair("b", 1.0), Pair("a", 0.0)));
    // Only "b" is let go of, since "a" already went to 0 with the request before.
    EXPECT_THAT(rig.driven[2], ElementsAre(Pair("b", 0.0)));
}

}  // namespace
}  // namespace quillo
