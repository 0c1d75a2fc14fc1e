/*
 * Checks the pair list through its public calls, with a fixture that counts notices. The counts
 * matter as much as the contents: they show that refused, repeated or empty operations stay
 * silent.
 */
#include "app/rig/model/kernel/pair_list.h"

#include <gmock/gmock.h>

#include "app/base/json.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

const NumberedName kName = [](qint64 number) { return QStringLiteral("Pair %1").arg(number); };

struct PairListTest : testing::Test {
    // The list comes before the subscription, which is made from it and, as the later member, is
    // destroyed first.
    PairList list;
    int notices = 0;
    Subscription watch = list.listen([this] { ++notices; });
};

TEST_F(PairListTest, reads_and_names_pairs) {
    // One pair uses "id" and has no name, one is complete, and one has an empty name. With "Pair
    // 4" taken, the unnamed ones become 5 and 6, and the last of them loses its group.
    list.replaceFromJson(parseJson(R"([{"id":"k1","expr":"e1"},{"mocap":"k2","expr":"e1","name":"Pair 4","group":"g"},
        {"mocap":"k3","expr":"e2","name":"","group":"g"}])"),
                         kName);
    EXPECT_EQ(notices, 1);
    const QByteArray text =
        R"([{"mocap":"k1","expr":"e1","name":"Pair 5"},{"mocap":"k2","expr":"e1","name":"Pair 4","group":"g"},)"
        R"({"mocap":"k3","expr":"e2","name":"Pair 6"}])";
    EXPECT_EQ(jsonText(list.toJson()), text);
    // A missing expression, a missing keyframe id and a list that is an object: each must throw
    // and leave the earlier pairs as they were.
    for (const char* damaged : {R"([{"mocap":"a"}])", R"([{"expr":"a"}])", "{}"})
        EXPECT_THROW(list.replaceFromJson(parseJson(damaged), kName), JsonError) << damaged;
    EXPECT_EQ(jsonText(list.toJson()), text);

    // Both expressions are still there, so nothing is removed and the count stays at 1. Without
    // e2, the pair of k3 goes.
    list.retainExpressions({"e1", "e2"});
    EXPECT_EQ(notices, 1);
    list.retainExpressions({"e1"});
    EXPECT_EQ(notices, 2);
    EXPECT_THAT(list.pairs(), SizeIs(2));
}

TEST_F(PairListTest, a_keyframe_is_in_one_pair) {
    EXPECT_TRUE(list.add({.mocapId = "k", .exprId = "a"}));
    // Refused although the name differs; with the replacement below, that makes two notices for
    // three calls.
    EXPECT_FALSE(list.add({.mocapId = "k", .exprId = "a", .name = "again"}));
    EXPECT_TRUE(list.add({.mocapId = "k", .exprId = "b"}));
    EXPECT_THAT(list.pairs(), ElementsAre(MatchedPair{.mocapId = "k", .exprId = "b"}));
    EXPECT_EQ(notices, 2);
}

TEST_F(PairListTest, groups_go_together) {
    for (const char* keyframe : {"1", "2", "3"}) list.add({.mocapId = keyframe, .exprId = "a", .group = "g"});
    list.add({.mocapId = "4", .exprId = "a"});
    // No group is called "4", so the key is taken for a keyframe.
    list.removeByKey("4");
    EXPECT_THAT(list.pairs(), SizeIs(3));
    // A copy, since the list is emptied next.
    const auto saved = list.pairs();
    list.removeByKey("g");
    EXPECT_THAT(list.pairs(), SizeIs(0));
    list.replaceAll(saved);
    // With the group forgotten, "2" takes away a single pair of the three.
    list.forgetGroup("g");
    list.removeByKey("2");
    EXPECT_THAT(list.pairs(), SizeIs(2));
}

TEST_F(PairListTest, arms_a_keyframe_or_a_group) {
    list.armKeyframe("k");
    // Arming the same keyframe again gives no notice: three calls, two notices.
    list.armKeyframe("k");
    list.armGroup("g");
    EXPECT_FALSE(list.armedKeyframeId());
    EXPECT_EQ(list.armedGroupId(), "g");
    EXPECT_EQ(notices, 2);
}

}  // namespace
}  // namespace quillo
