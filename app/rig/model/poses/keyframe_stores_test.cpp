/*
 * Tests the stores of pose and eye keyframes: that JSON survives a round trip, that damaged input
 * changes nothing, how keyframes are found by direction, and which calls count as a change.
 * Notices are counted by a listener that is added after the store is filled, so the counts start
 * at zero.
 */
#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

template <class Store>
void load(Store& store, const char* json) {
    store.replaceFromJson(parseJson(json));
}

TEST(PoseKeyframeStore, reads_what_it_wrote) {
    // The order of the override keys, 9 before 8, and the empty list of 8 must survive, as must
    // layer 9 without keyframes. The second keyframe has no overrides or looks, and none may be
    // written for it.
    const QByteArray text =
        R"([{"poseLayerId":4,"keyframes":[{"id":"pk1","name":"Left","dir":[-0.5,0.25],"roll":10.0,)"
        R"("deltas":[[1.0,2.0]],"overrides":{"9":[[3.0,4.0]],"8":[]},)"
        R"("opacity":{"9":0.5},"visible":{"9":true},"blendMode":{"9":"overlay"}},)"
        R"({"id":"pk2","name":null,"dir":[0.0,0.0],"roll":0.0,"deltas":[]}]},{"poseLayerId":9,"keyframes":[]}])";
    PoseKeyframeStore store;
    load(store, text);
    EXPECT_EQ(jsonText(store.toJson()), text);

    // What can be mended is read: a missing id is made up, the third number of the direction is
    // dropped, and an unknown blend mode becomes normal. Layer 9 comes first here, but layer 4 is
    // written first.
    load(store, R"([{"poseLayerId":9,"keyframes":[]},
        {"poseLayerId":4,"keyframes":[{"dir":[1,2,3],"deltas":[],"blendMode":{"1":"?"}}]}])");
    const PoseKeyframe& keyframe = store.keyframesOf(4)[0];
    EXPECT_TRUE(keyframe.id.startsWith("pk"));
    EXPECT_FALSE(keyframe.name);
    EXPECT_EQ(keyframe.dir, QPointF(1, 2));
    EXPECT_EQ(*keyframe.appearance.blendMode.get(1), LayerBlendMode::normal);
    EXPECT_TRUE(jsonText(store.toJson()).startsWith(R"([{"poseLayerId":4)"));

    // In turn: no layer id, no keyframes, no deltas, no direction, text in place of a number, and
    // an override key that is no id.
    for (const char* damaged :
         {R"([{"keyframes":[]}])", R"([{"poseLayerId":1}])", R"([{"poseLayerId":1,"keyframes":[{"dir":[0,0]}]}])",
          R"([{"poseLayerId":1,"keyframes":[{"deltas":[]}]}])",
          R"([{"poseLayerId":1,"keyframes":[{"dir":[0,"1"],"deltas":[]}]}])",
          R"([{"poseLayerId":1,"keyframes":[{"dir":[0,0],"deltas":[],"overrides":{"7a":[]}}]}])"})
        EXPECT_THROW(load(store, damaged), JsonError) << damaged;
    // The two layers of the last good load are still there.
    EXPECT_THAT(store.lists(), SizeIs(2));
}

struct PoseStoreTest : testing::Test {
    PoseStoreTest() {
        store.setKeyframes(4, {{.id = "a", .dir = {0.3, 0.1}}, {.id = "b", .dir = {0.32, 0.1}}});
        store.setKeyframes(5,
                           {{.id = "c", .overrides = {{7, {{1, 1}}}, {8, {}}}, .appearance = {.opacity = {{7, 0.5}}}}});
        // Taken after the filling, so the tests can compare stamps with the state they start from.
        generation = store.generation();
        watch = store.listen([this] { ++notices; });
    }
    PoseKeyframeStore store;
    Subscription watch;
    qint64 generation = 0;
    int notices = 0;
};

TEST_F(PoseStoreTest, finds_keyframes_by_direction) {
    // At 0.31 both keyframes are within 0.03 and the first in the list is given. At 0.34 the first
    // is 0.04 away, so only the second, at 0.02, is in reach.
    EXPECT_EQ(store.findNear(4, {0.31, 0.1}, 0.03)->id, "a");
    EXPECT_EQ(store.findNear(4, {0.34, 0.1}, 0.03)->id, "b");
    // Without a given distance the limit is 0.03, and a keyframe exactly that far away is no
    // longer near.
    EXPECT_TRUE(store.hasKeyframeNear(5, {0, 0.0299}));
    EXPECT_FALSE(store.hasKeyframeNear(5, {0, 0.03}));
    EXPECT_FALSE(store.hasKeyframeNear(6, {0, 0}));
    // Layer 4 has two keyframes, so the next one is number 3.
    EXPECT_EQ(store.defaultName(4, [](qint64 number) { return QString::number(number); }), "3");
}

TEST_F(PoseStoreTest, stamps_the_layers_that_change) {
    EXPECT_TRUE(store.setOverride(4, "b", 9, {{2, 2}}));
    // None of these three finds its target: "c" is on layer 5, index 2 is past the two keyframes,
    // and layer 6 has none. So only the override above gives a notice.
    EXPECT_FALSE(store.setOverride(4, "c", 9, {}));
    EXPECT_FALSE(store.replaceAt(4, 2, {}));
    EXPECT_FALSE(store.removeAt(6, 0));
    EXPECT_EQ(notices, 1);
    EXPECT_EQ(store.changedAt(4), generation + 1);
    EXPECT_LE(store.changedAt(5), generation);
    EXPECT_EQ(store.removeAt(4, 0)->id, "a");
    EXPECT_THAT(store.keyframesOf(4), SizeIs(1));

    // The callback's answer says whether it changed the keyframe, so only layer 5 gets a new
    // stamp. This is the third notice, after the override and the removal.
    store.updateAll([](int, PoseKeyframe& keyframe) { return keyframe.id == "c"; });
    EXPECT_EQ(notices, 3);
    EXPECT_GT(store.changedAt(5), store.changedAt(4));
}

TEST_F(PoseStoreTest, forgets_layers) {
    // The override layers 7 and 8 have to be named too; with them nothing is lost and no notice
    // comes.
    store.retainLayers({4, 5, 7, 8});
    EXPECT_EQ(notices, 0);
    store.retainLayers({5, 8});
    EXPECT_EQ(notices, 1);
    // Dropping layer 4 and cleaning the keyframe of layer 5 are one change with one stamp, which
    // layer 4 has even though its list is gone.
    EXPECT_EQ(store.changedAt(4), store.changedAt(5));
    EXPECT_THAT(store.keyframesOf(4), IsEmpty());
    EXPECT_EQ(store.keyframesOf(5)[0].overrides, (LayerDeltas{{8, {}}}));
    EXPECT_EQ(store.keyframesOf(5)[0].appearance, LayerAppearance());
    store.clear();
    // The second clearing finds nothing to remove and stays silent.
    store.clear();
    EXPECT_EQ(notices, 2);
}

TEST(EyeKeyframeStore, reads_what_it_wrote) {
    EyeKeyframeStore store;
    load(store, R"([{"layerId":7,"keyframes":[{"id":"old","name":"n","head":[0,0],"gaze":[0,0],"deltas":[]}]},
        {"layerId":5,"keyframes":[]},
        {"layerId":3,"keyframes":[
            {"id":"ek1","name":null,"head":[0.5,-0.25,9],"roll":null,"gaze":[1,0],"deltas":[[1,2]]}]},
        {"layerId":7,"keyframes":[{"head":[0,0],"gaze":[0,0],"deltas":[]},{"head":[0,0],"gaze":[0,0],"deltas":[]}]}])");
    // The second list of layer 7 replaces the one with "old" but keeps its place before 3. Layer 5
    // is missing because its list is empty.
    EXPECT_THAT(store.eyeKeyframeLayerIds(), ElementsAre(7, 3));
    ASSERT_THAT(store.keyframesOf(7), SizeIs(2));
    EXPECT_TRUE(store.keyframesOf(7)[0].id.startsWith("ek"));
    EXPECT_NE(store.keyframesOf(7)[0].id, store.keyframesOf(7)[1].id);
    const QByteArray text = jsonText(store.toJson());
    // Written by ascending layer, with a null roll as 0.0 and without the third number of the
    // head.
    EXPECT_TRUE(text.startsWith(R"([{"layerId":3,"keyframes":[{"id":"ek1","name":null,"head":[0.5,-0.25],"roll":0.0,)"
                                R"("gaze":[1.0,0.0],"deltas":[[1.0,2.0]]}]},{"layerId":7,)"))
        << text.constData();
    load(store, text);
    EXPECT_EQ(jsonText(store.toJson()), text);
    // The gaze is missing, which can't be mended; the text stays the same after the throw.
    EXPECT_THROW(load(store, R"([{"layerId":1,"keyframes":[{"head":[0,0],"deltas":[]}]}])"), JsonError);
    EXPECT_EQ(jsonText(store.toJson()), text);
}

TEST(EyeKeyframeStore, follows_its_layers) {
    EyeKeyframeStore store;
    store.setKeyframes(3, {{.id = "a", .deltas = {{1, 1}}}, {.id = "b"}});
    int notices = 0;
    const Subscription watch = store.listen([&] { ++notices; });
    const std::vector<QPointF> added{{2, 2}};
    // Only "a" has exactly one delta and grows. No list has five, and layer 4 has no list at all,
    // so the three calls give one notice.
    store.extendDeltas(3, 1, added);
    store.extendDeltas(3, 5, added);
    store.extendDeltas(4, 0, added);
    EXPECT_EQ(notices, 1);
    EXPECT_THAT(store.findById(3, "a")->deltas, ElementsAre(QPointF(1, 1), QPointF(2, 2)));
    EXPECT_THAT(store.findById(3, "b")->deltas, IsEmpty());
    store.retainLayers({3});
    EXPECT_EQ(notices, 1);
    store.retainLayers({4});
    store.clear();
    EXPECT_EQ(notices, 2);
}

}  // namespace
}  // namespace quillo
