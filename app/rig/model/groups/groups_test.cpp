/*
 * Checks how layer groups and keyframe groups give up members to a newly put group, and how both
 * pass through JSON. The LayerGroups tests load a state from JSON, act on it and compare the
 * written JSON and the lookup by layer. A counter in a listener shows which calls notify.
 */
#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/rig/model/groups/keyframe_group.h"
#include "app/rig/model/groups/layer_groups.h"

namespace quillo {
namespace {

using testing::ElementsAre;

TEST(LayerGroups, reads_and_writes_groups) {
    LayerGroups groups;
    groups.replaceFromJson(parseJson(
        R"([{"id":"b","layerIds":[3,1.0],"name":"  "},
            {"id":"a","layerIds":[2,3],"name":" Hair "},{"id":"c","layerIds":[],"name":5}])"));
    // A blank name and the number 5 both count as no name, while " Hair " keeps its spaces because
    // reading doesn't trim. Group c stays although it is empty; only put drops such groups.
    EXPECT_EQ(jsonText(groups.toJson()),
              R"([{"id":"a","layerIds":[2,3],"name":" Hair "},{"id":"b","layerIds":[1,3]},{"id":"c","layerIds":[]}])");
    // Both b and a list layer 3; a was read later, so its entry overwrites b's.
    EXPECT_EQ(groups.groupOfLayer(3), "a");
    EXPECT_EQ(groups.groupOfLayer(1), "b");
    EXPECT_FALSE(groups.groupOfLayer(9));
    // One record lacks its id, one its layers, and one has a layer id as text.
    for (const char* damaged : {R"([{"layerIds":[]}])", R"([{"id":"a"}])", R"([{"id":"a","layerIds":["1"]}])"})
        EXPECT_THROW(groups.replaceFromJson(parseJson(damaged)), JsonError) << damaged;
    EXPECT_EQ(groups.groups().size(), 3u);
}

TEST(LayerGroups, layers_leave_their_old_groups) {
    LayerGroups groups;
    groups.replaceFromJson(parseJson(R"([{"id":"eg_1","layerIds":[1,2],"name":"Eyes"},{"id":"eg_3","layerIds":[3]}])"));
    int notices = 0;
    const Subscription watch = groups.listen([&] { ++notices; });
    const auto before = groups.groups();

    const QString id = groups.newGroupId();
    EXPECT_EQ(id, "eg_2");
    // Layer 2 leaves eg_1, and eg_3 loses its only layer and goes, all in one notice.
    groups.put(id, {2, 3});
    EXPECT_EQ(notices, 1);
    EXPECT_EQ(jsonText(groups.toJson()),
              R"([{"id":"eg_1","layerIds":[1],"name":"Eyes"},{"id":"eg_2","layerIds":[2,3]}])");
    EXPECT_EQ(groups.groupOfLayer(3), "eg_2");

    groups.restore(before);
    EXPECT_EQ(groups.groupOfLayer(3), "eg_3");
    groups.setName("eg_1", "  Lids ");
    EXPECT_EQ(groups.nameOf("eg_1"), "Lids");
    groups.setName("eg_1", " ");
    groups.setName("eg_1", "");
    EXPECT_FALSE(groups.nameOf("eg_1"));
    // put, restore and the first two renames make four; the last rename finds no name to take away
    // and stays silent.
    EXPECT_EQ(notices, 4);
    EXPECT_TRUE(groups.remove("eg_1"));
    EXPECT_FALSE(groups.remove("eg_1"));
    EXPECT_FALSE(groups.groupOfLayer(1));
}

TEST(KeyframeGroup, a_keyframe_is_in_one_group) {
    std::vector<KeyframeGroup> groups;
    const OrderedSet<QString> keyframes{"1", "2", "3"};
    putKeyframeGroup(groups, {.id = "a", .members = {"1"}}, keyframes);
    putKeyframeGroup(groups, {.id = "b", .members = {"3", "gone", "2"}}, keyframes);
    // No member of c is a known keyframe, so c isn't added.
    putKeyframeGroup(groups, {.id = "c", .members = {"gone"}}, keyframes);
    EXPECT_THAT(groups, ElementsAre(KeyframeGroup{.id = "a", .members = {"1"}},
                                    KeyframeGroup{.id = "b", .members = {"3", "2"}}));
    // Group a loses its only member and goes; b keeps 3.
    putKeyframeGroup(groups, {.id = "d", .name = "Smile", .members = {"1", "2"}}, keyframes);
    EXPECT_THAT(groups, ElementsAre(KeyframeGroup{.id = "b", .members = {"3"}},
                                    KeyframeGroup{.id = "d", .name = "Smile", .members = {"1", "2"}}));
    EXPECT_EQ(jsonText(keyframeGroupToJson(groups.at(1))), R"({"id":"d","name":"Smile","members":["1","2"]})");
    EXPECT_EQ(readJson<KeyframeGroup>(keyframeGroupToJson(groups[1])), groups[1]);
}

}  // namespace
}  // namespace quillo
