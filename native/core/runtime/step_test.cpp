// Small rigs whose frames can be worked out by hand. See sample_rig_testing.h for the layers' shape.
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "native/core/reader/model_file_testing.h"
#include "native/core/reader/sample_rig_testing.h"
#include "native/core/runtime/runtime_model.h"

namespace Vantor::Core {
namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;
using testing::Pointwise;
using testing::UnorderedElementsAre;

// Not a number equals nothing, not even itself, so a key can carry it without its passing for a
// real value.
constexpr float kUnset = std::numeric_limits<float>::quiet_NaN();
constexpr float kFrame = 1 / 60.0f;

// A model loaded by way of the file format, so that the reader is part of what is tested. After
// load a frame is published already: some tests read vertices before the first update.
class Running : public RuntimeModel {
public:
    explicit Running(const ModelData& rig) {
        std::string error;
        EXPECT_TRUE(load(modelFile(rig), error)) << error;
    }

    // How far each vertex is from its rest.
    PointList moved(LayerId id) const {
        // Both lists are in the layer's own pixels, so the same way on the picture gives half the
        // number in a layer at scale 2.
        const PointList& rest = layer(id)->record->rest;
        PointList way(rest.size());
        const std::span<const float> now = *layerVertices(id);
        for (std::size_t i = 0; i < way.size(); ++i) way[i] = now[i] - rest[i];
        return way;
    }
    CoreLayerAppearance looks(LayerId id) const {
        CoreLayerAppearance appearance{};
        EXPECT_TRUE(layerAppearance(id, appearance));
        return appearance;
    }
};

// The ways of a square layer's nine vertices.
auto allBy(float x, float y, float tolerance = 1e-3f) {
    PointList way;
    for (int i = 0; i < 9; ++i) way.insert(way.end(), {x, y});
    return Pointwise(FloatNear(tolerance), way);
}

// Ids begin with 1 and indices with 0: layers[0] is layer 1. All squares lie on each other at the
// corner of the picture.
ModelData squares(int count) {
    ModelData rig;
    rig.width = rig.height = 64;
    for (LayerId id = 1; id <= count; ++id) rig.layers.push_back(squareLayer(id, "", 0, 0, 8));
    return rig;
}

ExpressionRecord expression(std::string id, std::vector<KeyedPointList> deltas) {
    ExpressionRecord record;
    record.id = std::move(id);
    record.deltas = std::move(deltas);
    return record;
}

// --- Parameters, expressions, clips ---------------------------------------------------------------

TEST(Frame, ParameterEasesTowardsItsTarget) {
    ModelData rig = squares(1);
    rig.parameters = {{"jaw", "", -1, 120, {{true, "", 0, 0, {{1, shift(0, 8)}}}}, {}}};
    Running model(rig);
    model.setParameter(0, 1, true);
    EXPECT_EQ(model.parameterValue(0), 0);
    model.update(kFrame);
    EXPECT_NEAR(model.parameterValue(0), 0.121951f, 1e-5f);  // 16.67 / (16.67 + 120)
    EXPECT_THAT(model.moved(1), allBy(0, 0.975610f));

    // An eased step would add about an eighth of 0.0004 and end near 0.12200; the tolerance is
    // fine enough to tell this from the jump.
    model.setParameter(0, model.parameterValue(0) + 0.0004f, true);
    model.update(kFrame);
    EXPECT_NEAR(model.parameterValue(0), 0.122351f, 1e-5f);  // near enough to be there
    model.setParameter(0, 0.5f, true);
    // With no time to pass the value goes straight to its target, and 0.5 * 8 = 4.
    model.update(0);
    EXPECT_EQ(model.parameterValue(0), 0.5f);
    EXPECT_THAT(model.moved(1), allBy(0, 4));
    // Taken as it is, this would move the layer by 0.0032, which the tolerance of 0.001 would
    // catch.
    model.setParameter(0, 0.0004f, false);  // as good as nothing
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(0, 0));
}

TEST(Frame, ParameterBlendsTheSamplesAroundItsDirection) {
    ModelData rig = squares(2);
    rig.expressions = {expression("left", {{1, shift(-4, 0)}}), expression("right", {{1, shift(2, 0)}, {2, {8, 0}}})};
    // Samples stand at (-1, 0), (1, 0) and (0, 1). The last names an expression that doesn't
    // exist, which must not keep the rig from loading.
    rig.parameters = {
        {"mouth", "", -1, 0, {{false, "left", -1, 0, {}}, {false, "right", 1, 0, {}}, {false, "?", 0, 1, {}}}, {}}};
    Running model(rig);
    model.setParameter(0, 1, false);
    model.setParameterDirection(0, 1, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 0));
    EXPECT_FLOAT_EQ(model.moved(2)[0], 8);  // the list has one node only: its corner
    EXPECT_FLOAT_EQ(model.moved(2)[8], 2);  // and a quarter of it in the middle
    // Halfway, the nearest two count alike; the third, as near, takes its share but moves nothing.
    model.setParameterDirection(0, 0, 0);
    model.update(kFrame);
    // All three are at distance 1 from (0, 0), so each has a third: (-4 + 2 + 0) / 3.
    EXPECT_THAT(model.moved(1), allBy(-2 / 3.0f, 0));
    // Now "left" has all the weight, and it has no deltas for layer 2.
    model.setParameterDirection(0, -1, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(0, 0));  // it is let go
}

TEST(Frame, ExpressionKeepsToItsRegions) {
    ModelData rig = squares(3);
    // Nodes 0 and 1 belong to region 0, nodes 2 and 3 to region 1.
    rig.layers[0].nodeRegion = {0, 0, 1, 1};
    rig.layers[2].kind = LayerRecord::kPoseKind;
    rig.bases = {{2, shift(6, 0)}, {3, shift(6, 0)}};
    rig.expressions = {expression("smile", {{1, shift(4, 0)}})};
    rig.expressions[0].opacity = {{2, 0.5f}};
    rig.expressions[0].visible = {{2, 0}};
    Running model(rig);
    EXPECT_THAT(model.moved(2), allBy(6, 0));
    const std::int32_t regions[] = {1};
    model.setExpression(0, 0.5f, regions, false);
    model.update(kFrame);
    // Nodes of region 1 go 4 * 0.5 = 2, those of region 0 stay, and the vertices between them get
    // the half.
    EXPECT_THAT(model.moved(1), Pointwise(FloatNear(1e-4f), {0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 2, 0, 2, 0, 2, 0}));
    // Half the way from 1 to 0.5. Visibility can't be halved and is taken over whole.
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.75f);
    EXPECT_FALSE(model.looks(2).visible);
    EXPECT_THAT(model.moved(2), allBy(6, 0));

    // No regions means all of them, and the last argument draws layers that the expression doesn't
    // name back to rest.
    model.setExpression(0, 0.5f, {}, true);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 0));
    EXPECT_THAT(model.moved(2), allBy(3, 0));  // halfway to rest
    EXPECT_THAT(model.moved(3), allBy(6, 0));  // head poses have their own say

    model.setExpression(0, 0, {}, false);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(6, 0));
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 1);
    EXPECT_TRUE(model.looks(2).visible);
}

// What is authored while a driver only changes a layer's looks must show.
TEST(Frame, ShowsANewCageWhileOnlyLooksAreDriven) {
    ModelData rig = squares(1);
    rig.expressions = {expression("pale", {})};
    rig.expressions[0].opacity = {{1, 0.5f}};
    Running model(rig);
    // The expression has no deltas, so the layer is driven for its opacity alone. The new cage
    // must not wait for a driver that never moves it.
    model.setExpression(0, 1, {}, false);
    model.update(kFrame);
    EXPECT_FLOAT_EQ(model.looks(1).opacity, 0.5f);
    model.setAuthoredCage(1, shift(3, 0));
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(3, 0));
}

ModelData clipRig(bool loop) {
    ModelData rig = squares(1);
    // At t ms the clip has layer 1 at y = t / 100 and opacity 1 - t / 1000, which gives the
    // numbers in the tests below.
    const ClipKeyRecord start{0, 0, {{1, shift(0, 0), 1, -1, -1}}, {}, kUnset, -1, -1};
    const ClipKeyRecord end{1000, 0, {{1, shift(0, 10), 0, -1, -1}}, {}, kUnset, -1, -1};
    rig.clips = {{"nod", "", 1, loop, {}, {start, end}}};
    return rig;
}

TEST(Frame, ClipPlaysToItsEnd) {
    Running model(clipRig(false));
    model.playClip(0, 2, 200, 200, false, {});  // no more than the whole weight
    // At 100 ms the clip says 1 and 0.9, and 100 of 200 ms of the fade give weight 0.5: 0.5 for
    // the way, 1 - 0.5 * 0.1 = 0.95 for opacity.
    model.update(0.1f);
    EXPECT_FLOAT_EQ(model.clipPlayheadMs(0), 100);
    EXPECT_THAT(model.moved(1), allBy(0, 0.5f));  // half faded in
    EXPECT_NEAR(model.looks(1).opacity, 0.95f, 1e-5f);
    // At 500 ms the weight is whole. A weight of 2 taken as it is would give 10.
    model.update(0.4f);
    EXPECT_THAT(model.moved(1), allBy(0, 5));
    // At 900 ms the fade out is under way, though nobody stopped the clip: 9 * 0.5 = 4.5.
    model.update(0.4f);
    EXPECT_THAT(model.moved(1), allBy(0, 4.5f));  // half faded out
    // The end is reached, and the last key isn't held: the layer goes back to rest.
    model.update(0.1f);
    EXPECT_FALSE(model.clipIsPlaying(0));
    EXPECT_THAT(model.moved(1), allBy(0, 0));
    EXPECT_FLOAT_EQ(model.looks(1).opacity, 1);
}

TEST(Frame, LoopingClipGoesRoundUntilItIsStopped) {
    Running model(clipRig(true));
    model.playClip(0, 1, 0, 400, true, {});
    model.update(2.25f);
    EXPECT_NEAR(model.clipPlayheadMs(0), 250, 1e-3f);
    EXPECT_THAT(model.moved(1), allBy(0, 2.5f));
    // Each step is one whole round, so the playhead stays at 250 ms. Time summed up in a float
    // would by now go in steps of about 4 ms and lose the 16.6 that follow.
    for (int i = 0; i < 40'000; ++i) model.step(1);  // eleven hours later
    model.update(0.0166f);
    EXPECT_NEAR(model.clipPlayheadMs(0), 266.6f, 0.1f);
    model.update(0.1334f);
    model.playClip(0, 1, 0, 400, true, {});  // fades out
    model.update(0.1f);
    EXPECT_THAT(model.moved(1), allBy(0, 5 * 0.75f, 1e-2f));
    // Started again while it fades, the clip plays from 0 at full weight: 100 ms give 1.
    model.playClip(0, 1, 0, 400, true, {});  // begins again
    model.update(0.1f);
    EXPECT_THAT(model.moved(1), allBy(0, 1, 1e-2f));
    model.stopClip(0);
    // A second stop must neither begin the fade anew nor take it back, so 0.4 s are enough to end
    // it.
    model.stopClip(0);
    model.update(0.4f);
    EXPECT_FALSE(model.clipIsPlaying(0));
    EXPECT_THAT(model.moved(1), allBy(0, 0));

    model.playClip(0, 1, 0, 0, true, {});
    model.update(std::numeric_limits<float>::infinity());
    // Where an endless step lands is left open, but NaN would fail both comparisons.
    EXPECT_THAT(model.moved(1), Each(AllOf(testing::Ge(0), testing::Le(10))));
    model.stopClip(0);  // at once
    EXPECT_FALSE(model.clipIsPlaying(0));
}

// --- Head, gaze and what rides on the head --------------------------------------------------------

// 1 is the head, 2 rides on it and 3 on 2. The head is drawn at twice the size.
ModelData headRig() {
    ModelData rig = squares(0);
    rig.layers = {squareLayer(1, "head", 0, 0, 16), squareLayer(2, "face", 8, 8, 8), squareLayer(3, "nose", 10, 10, 4)};
    // The child comes first, then the layer that it rides on.
    rig.transportPairs = {transportPair(rig.layers[1], rig.layers[0]), transportPair(rig.layers[2], rig.layers[1])};
    rig.layers[0].kind = LayerRecord::kPoseKind;
    // Keyframes at dx 0 and 1; the second moves the head by 2.
    rig.poseSets = {{1, {{0, 0, 0, shift(0, 0), {}, {}, {}, {}}, {1, 0, 0, shift(2, 0), {}, {}, {}, {}}}}};
    return rig;
}

TEST(Frame, HeadCarriesWhatRidesOnIt) {
    ModelData rig = headRig();
    rig.expressions = {expression("smile", {{2, shift(0, 1)}})};
    Running model(rig);
    for (LayerId id : {1, 2, 3}) EXPECT_THAT(model.moved(id), allBy(0, 0)) << id;
    model.setHeadDirection(1, 0, 0);
    model.setExpression(0, 1, {}, false);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 0));
    // 2 from the head and 1 from the smile; the nose gets both from the face, which must therefore
    // be finished first.
    EXPECT_THAT(model.moved(2), allBy(2, 1));
    EXPECT_THAT(model.moved(3), allBy(2, 1));  // in the same frame
    EXPECT_THAT(model.childComposition(2, false), Pointwise(FloatNear(1e-3f), shift(2, 1)));

    const CoreLayerAppearance looks = model.looks(2);
    EXPECT_TRUE(looks.poseContextSet);
    // 1 * 60 for the turn, and the centre of the head at 8 of 64 pixels. The nose gets no context,
    // as the face that it rides on has no poses.
    EXPECT_THAT((std::vector{looks.poseDx, looks.poseDy, looks.poseCentreX}), ElementsAre(60, 0, 0.125f));
    EXPECT_FALSE(model.looks(3).poseContextSet);

    model.setPoseDirection(1, 0, 0, 3.14159265f / 2);  // the head's corners go round; (0, 0) comes to (16, 0)
    model.update(kFrame);
    EXPECT_NEAR(model.moved(1)[0], 16, 1e-3f);
    EXPECT_NEAR(model.moved(2)[0], -1, 1e-3f);  // at the head's centre; the smile's way is turned too
    EXPECT_NEAR(model.moved(2)[1], 0, 1e-3f);
    EXPECT_NEAR(model.looks(2).poseRoll, 90, 1e-3f);
}

TEST(Frame, HeadPoseCorrectsWhatRidesOnIt) {
    ModelData rig = headRig();
    PoseKeyframeRecord& turned = rig.poseSets[0].keyframes[1];
    // The correction for layer 3 must have no effect: the head isn't what it rides on.
    turned.overrides = {{2, shift(0, 3)}, {3, shift(9, 9)}};
    turned.opacity = {{2, 0.5f}};
    turned.visible = {{2, 0}};
    turned.blend = {{2, 4}};
    rig.expressions = {expression("pale", {})};
    rig.expressions[0].opacity = {{2, 0}};
    Running model(rig);
    model.setHeadDirection(1, 0, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(2, 3));
    EXPECT_THAT(model.moved(3), allBy(2, 3));  // rides on the face, not on the head
    EXPECT_THAT(model.childComposition(2, false), Pointwise(FloatNear(1e-3f), shift(2, 0)));
    EXPECT_THAT(model.childComposition(2, true), Pointwise(FloatNear(1e-3f), shift(2, 3)));
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.5f);
    EXPECT_FALSE(model.looks(2).visible);
    EXPECT_EQ(model.looks(2).blend, 4);

    // They hold against drivers, in every frame.
    model.setExpression(0, 1, {}, false);
    // The expression asks for opacity 0 in every frame and must not win, not even in one after the
    // first.
    for (int i = 0; i < 3; ++i) {
        model.update(kFrame);
        EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.5f);
    }
    model.setExpression(0, 0, {}, false);

    // But for those that are held.
    model.setAuthoredAppearance(2, 0.7f, true, 0, {});
    model.update(kFrame);
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.5f);
    // Only opacity is held, so visibility still comes from the pose. The head is turned away and
    // back to make the pose state its looks again.
    EXPECT_TRUE(model.holdLooks(2, {.opacity = true}));
    model.setHeadDirection(0, 0, 0);
    model.update(0);
    model.setHeadDirection(1, 0, 0);
    model.update(kFrame);
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.7f);
    EXPECT_FALSE(model.looks(2).visible);
    // Letting go shows the pose's opacity at once, without an update.
    model.holdLooks(2, {});
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 0.5f);
    model.setAuthoredAppearance(2, 1, true, 0, {});

    model.setChildResidual(2, shift(4, 0));
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(6, 3));
    model.setAuthoredCage(2, shift(0, 1));
    // A quarter of the layer's own shape (0, 1) and three quarters of the composed one (6, 3 + 1):
    // (4.5, 3.25).
    model.setChildBaseBlend(2, 0.25f);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(6 * 0.75f, 4 * 0.75f + 0.25f));

    // An override stands as it is, whatever residual, blend and correction would add, and the nose
    // is carried by it.
    model.setCageOverride(2, shift(1, 1));
    model.setHeadDirection(0, 0, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(1, 1));
    EXPECT_THAT(model.moved(3), allBy(1, 1));

    // Must also undo the override, residual and blend set above, which would still show otherwise.
    model.resetToRest();
    model.update(kFrame);
    for (LayerId id : {1, 2, 3}) EXPECT_THAT(model.moved(id), allBy(0, 0)) << id;
    EXPECT_FLOAT_EQ(model.looks(2).opacity, 1);
    EXPECT_TRUE(model.looks(2).visible);
    EXPECT_FALSE(model.looks(2).poseContextSet);
}

// 4 is the body, on which the face rides as well.
TEST(Frame, PoseTakesNothingWhereALookIsTheLayersOwn) {
    ModelData rig = headRig();
    rig.layers.push_back(squareLayer(4, "body", 0, 0, 32));
    rig.layers.back().kind = LayerRecord::kPoseKind;
    rig.transportPairs.push_back(transportPair(rig.layers[1], rig.layers[3]));
    // A copy of the head's poses, then given to the body, so that both sets ask for the same
    // looks.
    rig.poseSets.push_back(rig.poseSets[0]);
    rig.poseSets[1].layer = 4;
    for (PoseSetRecord& poses : rig.poseSets) {
        PoseKeyframeRecord &ahead = poses.keyframes[0], &turned = poses.keyframes[1];
        // Straight ahead the keyframes name the looks that the layer has anyway. Such a look must
        // not count as a wish, or it would hold back the driver and the other set.
        ahead.opacity = {{2, 1}}, ahead.visible = {{2, 1}}, ahead.blend = {{2, 0}};
        turned.opacity = {{2, 0.5f}}, turned.visible = {{2, 0}}, turned.blend = {{2, 4}};
    }
    rig.expressions = {expression("pale", {})};
    rig.expressions[0].opacity = {{2, 0.25f}};
    Running model(rig);
    const auto looksAt = [&](float head, float body) {
        model.setPoseDirection(1, head, 0, 0);
        model.setPoseDirection(4, body, 0, 0);
        model.update(kFrame);
        const CoreLayerAppearance looks = model.looks(2);
        return std::vector{looks.opacity, float(looks.visible), float(looks.blend)};
    };
    const auto near = [](std::vector<float> looks) { return Pointwise(FloatNear(1e-4f), looks); };
    EXPECT_THAT(looksAt(0, 0), near({1, 1, 0}));
    EXPECT_THAT(looksAt(1, 0), near({0.5f, 0, 4}));
    EXPECT_THAT(looksAt(0, 1), near({0.5f, 0, 4}));
    EXPECT_THAT(looksAt(1, 1), near({0.5f, 0, 4}));
    // The two sets disagree when one is fully turned and the other barely; the result must be that
    // of the turned one alone.
    EXPECT_THAT(looksAt(1, 0.01f), near({0.5f, 0, 4})) << "nothing jumps";
    model.setAuthoredAppearance(2, 0.75f, false, 2, {});
    EXPECT_THAT(looksAt(0, 0.01f), near({0.75f, 0, 2})) << "before the poses know of it";
    model.setAuthoredAppearance(2, 1, true, 0, {});
    model.setExpression(0, 1, {}, false);
    EXPECT_THAT(looksAt(0, 0), near({0.25f, 1, 0}));
    EXPECT_THAT(looksAt(1, 0), near({0.5f, 0, 4}));
}

TEST(Frame, LayersWithoutCageAreCarriedToo) {
    ModelData rig = headRig();
    rig.layers[1].cageRest.clear(), rig.layers[1].basis.clear(), rig.layers[1].nodeRegion.clear();
    Running model(rig);
    model.setHeadDirection(1, 0, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(2, 0));
    EXPECT_THAT(model.moved(3), allBy(2, 0));
    EXPECT_THAT(model.layerCosts(),
                testing::Contains(testing::AllOf(testing::Field(&LayerCost::layer, 2),
                                                 testing::Field(&LayerCost::stage, kCostChildComposition))));
}

// Also a lock whose tip alone has a cage.
TEST(Frame, WhatNoCageNodeMovesGoesWithTheHead) {
    ModelData caged = headRig();
    // Every node goes another way, so a vertex that takes the wrong one is found out.
    caged.poseSets[0].keyframes[1].deltas = {8, 0, 0, 4, 0, 0, -3, 1};
    ModelData plain = caged;
    plain.layers[1].cageRest.clear(), plain.layers[1].basis.clear(), plain.layers[1].nodeRegion.clear();
    PointList& basis = caged.layers[1].basis;
    const auto isLoose = [](std::size_t vertex) { return vertex % 3 == 2; };  // those of the right column
    // The basis has nine weights for each node, one node after the other, so i % 9 is the vertex.
    // Those of the right column get no weight from any node.
    for (std::size_t i = 0; i < basis.size(); ++i)
        if (isLoose(i % 9)) basis[i] = 0;
    Running model(caged), carried(plain);
    const auto expectPlaces = [&](std::string_view when) {
        // Loose vertices must be where the rig without a cage has them; for the others the way is
        // the sum of weight times cage delta over the four nodes.
        PointList expected = carried.moved(2);
        const std::span<const float> cage = model.rigCage(2);
        for (std::size_t vertex = 0; vertex < 9; ++vertex)
            for (std::size_t axis = 0; axis < 2 && !isLoose(vertex); ++axis) {
                float& way = expected[2 * vertex + axis] = 0;
                for (std::size_t node = 0; node < 4; ++node) way += basis[9 * node + vertex] * cage[2 * node + axis];
            }
        EXPECT_THAT(model.moved(2), Pointwise(FloatNear(1e-3f), expected)) << when;
    };
    for (const float yaw : {1.0f, 0.5f}) {
        for (Running* const each : {&model, &carried}) {
            each->setHeadDirection(yaw, 0, 0);
            each->update(kFrame);
        }
        expectPlaces("turned");
    }
    // The other rig isn't touched, so loose vertices must still go with the head while the cage is
    // held.
    model.setCageOverride(2, shift(1, 2));
    model.update(kFrame);
    expectPlaces("under the artist's hand");
    model.clearCageOverride(2);
    model.update(kFrame);
    expectPlaces("let go");
    // A base blend of 1 leaves only the layer's own shape, which is at rest, and loose vertices
    // must come back too.
    model.setChildBaseBlend(2, 1);
    model.update(kFrame);
    EXPECT_THAT(model.moved(2), allBy(0, 0));
}

TEST(Frame, CagesWithoutMeshKeepTheirShape) {
    ModelData rig = headRig();
    // The cage stays but has no weights on vertices, so its deltas are kept and the mesh doesn't
    // move.
    rig.layers[1].basis.clear();
    Running model(rig);
    model.setAuthoredCage(2, shift(0, 1));
    model.update(kFrame);
    EXPECT_THAT(model.rigCage(2), Pointwise(FloatNear(1e-3f), shift(0, 1)));
    EXPECT_THAT(model.moved(2), allBy(0, 0));
}

TEST(Frame, LayersThatRideOnEachOtherStay) {
    ModelData rig = headRig();
    // Face and nose now carry each other, so there is no order in which both could be worked out.
    // The face isn't even carried by the head then.
    rig.transportPairs.push_back(transportPair(rig.layers[1], rig.layers[2]));
    Running model(rig);
    model.setHeadDirection(1, 0, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 0));
    EXPECT_THAT(model.moved(2), allBy(0, 0));
}

TEST(Frame, SeveralPosesBlendSmoothly) {
    ModelData rig = squares(1);
    // Each pose lies on the same linear rule, so the blend at (0.5, 0.25) must give (2 * 0.5, 3 *
    // 0.25).
    const auto pose = [](float x, float y) { return PoseKeyframeRecord{x, y, 0, shift(2 * x, 3 * y), {}, {}, {}, {}}; };
    rig.poseSets = {{1, {pose(0, 0), pose(1, 0), pose(0, 1), pose(-1, -1)}}};
    Running model(rig);
    model.setPoseDirection(1, 0.5f, 0.25f, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(1, 0.75f));  // through the mesh: a move is blended as a move
}

TEST(Frame, AMirroredPairOfPosesIsFollowedAllTheWay) {
    ModelData rig = squares(1);
    const auto pose = [](float x) { return PoseKeyframeRecord{x, 0, 0, shift(4 * x, 0), {}, {}, {}, {}}; };
    rig.poseSets = {{1, {pose(-1), pose(1)}}};
    Running model(rig);
    // No keyframe stands in the middle, and the dy of 0.3 lies off the line between the two.
    // Neither may show: 0.98 must give 3.92, not 4.
    for (const float yaw : {-0.5f, 0.0f, 0.5f, 0.98f, 1.0f}) {
        model.setPoseDirection(1, yaw, 0.3f, 0);
        model.update(kFrame);
        EXPECT_THAT(model.moved(1), allBy(4 * yaw, 0));
    }
}

TEST(Frame, GazeMovesTheEyes) {
    ModelData rig = squares(1);
    rig.eyeSets = {{1, {{0, 0, 0, 0, shift(0, 0)}, {0, 0, 1, 0, shift(4, 0)}}}};
    rig.expressions = {expression("blink", {{1, shift(0, 2)}})};
    Running model(rig);
    model.setGaze(1, 0);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(4, 0));
    // The mixer goes from the gaze's shape to the blink's: half of (4, 0) and half of (0, 2).
    model.setExpression(0, 0.5f, {}, false);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 1));
    // The new baseline is (2, 0), and half of it with half the blink gives (1, 1).
    model.setGaze(0.5f, 0);  // as near to one keyframe as to the other
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(1, 1));
    model.setExpression(0, 0, {}, false);
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 0));
}

// --- Members --------------------------------------------------------------------------------------

TEST(Frame, MembersFollowTheirUnifiedLayer) {
    ModelData rig = squares(0);
    rig.layers = {squareLayer(1, "eyes", 8, 8, 8), squareLayer(2, "iris", 10, 10, 4), squareLayer(3, "lids", 8, 8, 8)};
    LayerRecord& iris = rig.layers[1];
    iris.cageRest.clear(), iris.basis.clear(), iris.nodeRegion.clear();
    rig.memberBindings = {memberBinding(rig.layers[0], iris)};
    rig.expressions = {expression("look", {{1, shift(2, 1)}})};
    {
        Running model(rig);
        EXPECT_THAT(model.moved(2), allBy(0, 0));
        model.setExpression(0, 1, {}, false);
        model.update(kFrame);
        EXPECT_THAT(model.moved(2), allBy(2, 1));
        // The layer goes 1 to the right, so its vertices must go 1 less: 2 - 1.
        model.setLayerTransform(2, 11, 10, 1, 1, 0, 0, 0);
        model.update(kFrame);
        EXPECT_THAT(model.moved(2), allBy(1, 1));  // it stays where the eyes are
    }
    // Another unified layer with the same member comes along, and both add up in it.
    rig.memberBindings.push_back(memberBinding(rig.layers[2], iris));
    rig.bases = {{3, shift(0, 1)}};
    Running model(rig);
    EXPECT_THAT(model.moved(2), allBy(0, 1));
    model.setExpression(0, 1, {}, false);
    // The iris gets (2, 1) from the eyes and (0, 1) from the lids. The sum is fitted back to both
    // cages, hence the wide tolerance.
    model.update(kFrame);
    EXPECT_THAT(model.moved(1), allBy(2, 2, 0.6f));  // a fit that holds back
    EXPECT_THAT(model.moved(2), allBy(2, 2));
    EXPECT_THAT(model.moved(3), allBy(2, 2, 0.6f));
    const PointList eyes = model.moved(1);
    // The fitted shapes must not be fed in again as input: the vertices stay equal without any
    // tolerance, and no layer is reported as changed.
    for (int i = 0; i < 3; ++i) {
        model.update(kFrame);
        EXPECT_THAT(model.changedLayers(), IsEmpty());
        EXPECT_EQ(model.moved(1), eyes);
    }
    model.setExpression(0, 0, {}, false);
    model.update(kFrame);
    EXPECT_THAT(model.moved(3), allBy(0, 1));  // its own shape again

    // One that rides on the other is carried already, and carries nobody back.
    rig.transportPairs = {transportPair(rig.layers[2], rig.layers[0])};
    Running riding(rig);
    riding.setExpression(0, 1, {}, false);
    riding.update(kFrame);
    EXPECT_THAT(riding.moved(1), allBy(2, 1));
    EXPECT_THAT(riding.moved(2), allBy(2, 2));
    EXPECT_THAT(riding.moved(3), allBy(2, 2));
}

TEST(Frame, MembersWithACageShowTheirOwnShapeOrThatOfTheirUnifiedLayer) {
    ModelData rig = squares(0);
    rig.layers = {squareLayer(1, "eyes", 8, 8, 8), squareLayer(2, "iris", 10, 10, 4)};
    rig.memberBindings = {memberBinding(rig.layers[0], rig.layers[1])};
    rig.expressions = {expression("look", {{1, shift(2, 1)}}), expression("wink", {{2, shift(0, 3)}})};
    Running model(rig);
    // State is carried from call to call, and the shape that was changed last shows: at 0.5 the
    // eyes win though the wink is still at 1. With the eyes back at rest the wink shows.
    const auto expectAfter = [&](int expression, float weight, float x, float y) {
        model.setExpression(expression, weight, {}, false);
        model.update(kFrame);
        EXPECT_THAT(model.moved(2), allBy(x, y)) << expression << " at " << weight;
    };
    expectAfter(0, 1, 2, 1);
    expectAfter(1, 1, 0, 3);
    expectAfter(1, 0, 2, 1);
    expectAfter(1, 1, 0, 3);
    expectAfter(0, 0.5f, 1, 0.5f);
    expectAfter(0, 0, 0, 3);
}

TEST(Frame, AMemberShowsItsOwnShapeWhileTheArtistHoldsItsCage) {
    ModelData rig = squares(0);
    rig.layers = {squareLayer(1, "eyes", 8, 8, 8), squareLayer(2, "iris", 10, 10, 4)};
    rig.memberBindings = {memberBinding(rig.layers[0], rig.layers[1])};
    rig.bases = {{1, shift(2, 1)}};
    rig.eyeSets = {{2, {{0, 0, 0, 0, shift(0, 0)}, {0, 0, 1, 0, shift(4, 0)}}}};
    Running model(rig);
    const auto expectNow = [&](float x, float y, const char* when) {
        model.update(kFrame);
        EXPECT_THAT(model.moved(2), allBy(x, y)) << when;
    };
    expectNow(2, 1, "bent by its unified layer");
    model.setCageOverride(2, shift(0, 0));
    expectNow(0, 0, "held at rest");
    model.setCageOverride(2, shift(0, 3));
    expectNow(0, 3, "dragged");
    model.setAuthoredCage(1, shift(3, 1));
    expectNow(0, 3, "while the unified layer moves");
    // From here on its own cage changes out of sight, since the unified layer is still bent.
    model.clearCageOverride(2);
    model.setAuthoredCage(2, shift(0, 3));
    expectNow(3, 1, "let go");
    model.setAuthoredCage(2, shift(0, 5));
    expectNow(3, 1, "undone");
    model.setEyeQuery(2, 0, 0, 1, 0);
    expectNow(3, 1, "looks aside");
    // With the unified layer at rest the iris shows its own shape: the gaze's 4 and not the
    // authored 5.
    model.setAuthoredCage(1, shift(0, 0));
    expectNow(4, 0, "its unified layer is as it was drawn");
}

// --- Physics --------------------------------------------------------------------------------------

// 1 swings, 2 rides on it, 3 is a member of it. A body of one free node that hangs on node 0 of layer 4.
ModelData hairRig() {
    ModelData rig = squares(4);
    rig.transportPairs = {transportPair(rig.layers[1], rig.layers[0])};
    rig.memberBindings = {memberBinding(rig.layers[0], rig.layers[2])};
    // One pixel of layer 4 is two on the picture, so ways are doubled on the way to the body and
    // halved on the way back.
    rig.layers[3].scale = rig.layers[3].scaleY = 2;
    PhysicsNodeRecord node;
    node.anchors = {{4, 0, 1}, {4, 99, 5}, {99, 0, 5}};  // the last two lead nowhere
    node.bx = 1;
    node.ownerLayer = 4;
    node.ownerCp = 0;
    // A square's cage has nodes 0 to 3, so the last binding leads nowhere either.
    node.bound = {{1, 0}, {1, 1}, {1, 2}, {1, 3}, {1, 4}};
    PhysicsRecord body;
    body.layer = 1;
    body.nodes = {node};
    rig.physics = {body};
    rig.expressions = {expression("swing", {{4, shift(3, 0)}})};
    return rig;
}

TEST(Frame, PhysicsSwingsLayersAndAllThatHangsOnThem) {
    Running model(hairRig());
    EXPECT_TRUE(model.rigVertices(1).empty());
    model.update(kFrame);
    model.setExpression(0, 1, {}, false);
    model.update(kFrame);
    const PhysicsBodyState& body = *model.physicsBody(1);
    EXPECT_THAT(body.targets, ElementsAre(7, 0));  // node 0 of layer 4 at twice its way, and the node's own offset
    const float x = body.offsets[0], y = body.offsets[1];
    EXPECT_LT(x, -1);  // it lags behind
    for (LayerId id : {1, 2, 3}) EXPECT_THAT(model.moved(id), allBy(x, y)) << id;
    EXPECT_NEAR(model.moved(4)[0], 3 + x / 2, 1e-3f);  // half as many of its own pixels
    // The cage is reported with its swing, but the rig vertices without it.
    EXPECT_THAT(model.layerCageDeltas(1), Pointwise(FloatNear(1e-3f), shift(x, y)));
    EXPECT_THAT(model.rigVertices(1), Pointwise(FloatNear(1e-3f), model.layer(1)->record->rest));

    model.setPhysicsStrength(1, 0.5f);
    // No body is stepped at dt 0, so the offsets stay and only their share is halved.
    model.update(0);
    for (LayerId id : {1, 2, 3}) EXPECT_THAT(model.moved(id), allBy(x / 2, y / 2)) << id;

    // In the end everything hangs still where it belongs, and costs nothing.
    for (int i = 0; i < 1200; ++i) model.update(kFrame);
    EXPECT_THAT(model.changedLayers(), IsEmpty());
    for (LayerId id : {1, 2, 3}) EXPECT_THAT(model.moved(id), allBy(0, 0, 0.01f)) << id;

    model.setExpression(0, 0, {}, false);
    model.update(kFrame);
    EXPECT_GT(model.moved(1)[0], 1);
    model.resetToRest();
    model.update(0);
    for (LayerId id : {1, 2, 3, 4}) EXPECT_THAT(model.moved(id), allBy(0, 0)) << id;
}

TEST(Frame, NodesThatAreHungElsewhereSwingOnAsTheyDid) {
    Running model(hairRig()), undisturbed(hairRig());
    const auto update = [&] {
        for (Running* each : {&model, &undisturbed}) each->update(kFrame);
    };
    update();
    for (Running* each : {&model, &undisturbed}) each->setExpression(0, 1, {}, false);
    for (int frame = 0; frame < 20; ++frame) {
        update();
        if (frame == 5) {
            // Moves the node's own offset by 30 in mid-swing. The body's place must follow at
            // once, but the swing, being relative to the target, must not notice.
            PhysicsRecord record = model.physicsBody(1)->record;
            record.nodes[0].bx += 30;
            ASSERT_TRUE(model.setPhysics(1, physicsPayload(record)));
        }
        const auto placeOf = [](const Running& rig) { return Vector2(rig.physicsBody(1)->body.nodes()[0].position); };
        EXPECT_NEAR(placeOf(model).x, placeOf(undisturbed).x + (frame < 5 ? 0 : 30), 1e-3f) << frame;
        EXPECT_THAT(model.moved(1), Pointwise(FloatNear(1e-3f), undisturbed.moved(1))) << frame;
    }
}

TEST(Frame, WindBlowsUntilPhysicsIsSwitchedOff) {
    Running model(hairRig());
    model.setPhysicsWind(3000, 0);
    for (int i = 0; i < 10; ++i) model.update(kFrame);
    const float blown = model.moved(1)[0];
    EXPECT_GT(blown, 1);
    model.setPhysicsEnabled(false);
    model.update(kFrame);
    EXPECT_EQ(model.moved(1)[0], blown);  // it stands still
}

TEST(Frame, LayersHangStillWhenTheirPhysicsIsTakenAway) {
    Running model(hairRig());
    model.setPhysicsWind(3000, 0);
    for (int i = 0; i < 10; ++i) model.update(kFrame);
    EXPECT_GT(model.moved(4)[0], 0.5f);
    // An empty payload removes the body; its last offsets must not stay on the cages.
    EXPECT_TRUE(model.setPhysics(1, {}));
    model.update(kFrame);
    for (LayerId id : {1, 2, 3, 4}) EXPECT_THAT(model.moved(id), allBy(0, 0)) << id;
}

// --- Publishing -----------------------------------------------------------------------------------

TEST(Frame, IsSeenWhenItIsPublished) {
    ModelData rig = squares(2);
    rig.expressions = {expression("smile", {{1, shift(4, 0)}})};
    Running model(rig);
    EXPECT_THAT(model.changedLayers(), UnorderedElementsAre(1, 2));
    model.setExpression(0, 1, {}, false);
    model.step(kFrame);
    EXPECT_THAT(model.moved(1), allBy(0, 0));
    // The second step changes nothing, so publish must report what the first one did and not only
    // the last step.
    model.step(kFrame);
    model.publish();
    EXPECT_THAT(model.moved(1), allBy(4, 0));
    EXPECT_THAT(model.changedLayers(), ElementsAre(1));
    ASSERT_EQ(model.layerCosts().size(), 1u);
    EXPECT_EQ(model.layerCosts()[0].layer, 1);
    EXPECT_EQ(model.layerCosts()[0].stage, kCostOwn);

    model.update(kFrame);  // the smile is held
    EXPECT_THAT(model.changedLayers(), IsEmpty());
    EXPECT_THAT(model.layerCosts(), IsEmpty());
    EXPECT_THAT(model.moved(1), allBy(4, 0));
}

}  // namespace
}  // namespace Vantor::Core
