/*
 * Checks the JSON form of key packages, the match between samples and slots, and the list's
 * naming, saving and clean-up after a load. The last test runs the clean-up in the order that
 * loading needs and then repeats it, to show that a settled list neither changes nor notifies.
 */
#include "app/rig/model/expressions/key_package_list.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/rig/model/expressions/expression_list.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const NumberedName kNumbered = [](qint64 number) { return QStringLiteral("Expression %1").arg(number); };

KeyPackage packageOf(const char* json) { return keyPackageFromJson(parseJson(json)); }

TEST(KeyPackage, reads_what_it_wrote) {
    // Compared as text, so key order counts. The keys stand in the set's order, with capitals
    // before small letters, and the second sample has no expression and hence no "expr".
    const QByteArray text =
        R"({"id":"kb1","label":"Smile","keys":["A","Shift","a"],"region":2,"gesture":"step","steps":7,"easeMs":0,)"
        R"("useDirection":true,"directionRelease":"hold","mouseSensitivity":150.5,"samples":[{"id":"ks1","label":"Up",)"
        R"("pos":[0.0,-1.0],"expr":"ex1"},{"id":"ks2","label":"","pos":[0.0,0.0]}]})";
    EXPECT_EQ(jsonText(keyPackageToJson(packageOf(text))), text);
    // Pins the defaults as written; "region" is missing because there is none.
    EXPECT_EQ(jsonText(keyPackageToJson({.id = "kb"})),
              R"({"id":"kb","label":"","keys":[],"gesture":"hold","steps":5,"easeMs":120,"useDirection":false,)"
              R"("directionRelease":"center","mouseSensitivity":300.0,"samples":[]})");
}

TEST(KeyPackage, reads_older_records) {
    // Combines the older key names with values to be mended: "tap" is no known gesture and falls
    // back to hold, 6.9 is cut to 6, and the number 1 becomes the key "1".
    const KeyPackage package = packageOf(R"({"expr":"ex1","useMouse":true,"mouseRelease":"hold","gesture":"tap",
        "steps":6.9,"keys":["a",1,"a"],"samples":[]})");
    // The record has no id, so the generated one stays.
    EXPECT_TRUE(package.id.startsWith("kb"));
    EXPECT_TRUE(package.useDirection);
    EXPECT_EQ(package.directionRelease, DirectionRelease::hold);
    EXPECT_EQ(package.gesture, KeyGesture::hold);
    EXPECT_EQ(package.steps, 6);
    EXPECT_THAT(package.keys, ElementsAre("1", "a"));
    ASSERT_THAT(package.samples, SizeIs(1));
    EXPECT_EQ(package.samples[0].exprId, "ex1");
    // The sample made from the package's own "expr" has to lie on the centre.
    EXPECT_EQ(package.sampleForSlot(slotPoint(DirectionSlot::centre)), &package.samples[0]);

    // In turn: a sample that is no object, a number as id, text as region, text as a coordinate,
    // and a layer key that isn't a number.
    for (const char* damaged : {R"({"samples":[1]})", R"({"id":1})", R"({"region":"1"})",
                                R"({"samples":[{"pos":["a",1]}]})", R"({"samples":[{"deltas":{"x":[]}}]})"})
        EXPECT_THROW(packageOf(damaged), JsonError) << damaged;
}

TEST(KeyPackage, a_sample_belongs_to_the_slot_next_to_it) {
    // The sample out of reach comes first, so a search that went by order alone would return
    // "off".
    const KeyPackage package{.samples = {{.label = "off", .pos = {0.02, 0}}, {.label = "centre", .pos = {0.005, 0}}}};
    EXPECT_EQ(package.sampleForSlot({0, 0})->label, "centre");
    EXPECT_FALSE(package.sampleForSlot(slotPoint(DirectionSlot::left)));
}

TEST(KeyPackageList, writes_no_package_that_nobody_touched) {
    KeyPackageList list;
    list.add({});
    EXPECT_THAT(list.toJson(), IsEmpty());
    // The id is passed as a copy, not as a reference into the package that is being edited.
    list.update(QString(list.packages()[0].id), [](KeyPackage& package) { package.steps = 6; });
    EXPECT_THAT(list.toJson(), SizeIs(1));
}

TEST(KeyPackageList, names_packages_for_runtime_models) {
    KeyPackageList list;
    // One package for each way to a name: a label to be trimmed, a blank label without keys, and
    // keys alone. In the set, "a" sorts before "shift left".
    list.replaceAll({{.label = "  Smile "}, {.label = " "}, {.keys = {"shift left", "a"}}});
    const auto upper = [](const QString& key) { return key.toUpper(); };
    EXPECT_EQ(list.displayName(0, upper), "Smile");
    EXPECT_EQ(list.displayName(1, upper), "param2");
    EXPECT_EQ(list.displayName(2, upper), "A+SHIFTLEFT");
    EXPECT_EQ(list.packages()[2].comboLabel(upper), "A + SHIFT LEFT");
}

TEST(KeyPackageList, settles_what_a_project_holds) {
    ExpressionList expressions;
    expressions.replaceAll({{.id = "ex1", .name = "Expression 4"}});
    KeyPackageList list;
    // The four samples hold only deltas, deltas beside a known expression, an unknown expression,
    // and nothing. Region 3 will turn out to be gone, region 1 won't.
    list.replaceFromJson(
        parseJson(R"([{"region":3,"samples":[{"deltas":{"4":[1,2,3,4]}},{"expr":"ex1","deltas":{"4":[1,2]}},
        {"expr":"gone"},{}]},{"region":1}])"));
    int notices = 0;
    // Listens only after the load, so the notice of replaceFromJson() isn't counted.
    const Subscription watch = list.listen([&] { ++notices; });

    list.adoptLegacySamples(expressions, kNumbered);
    EXPECT_EQ(notices, 1);
    // Only the first sample makes an expression; the second already has "ex1", so its deltas are
    // dropped.
    ASSERT_THAT(expressions.expressions(), SizeIs(2));
    // The number follows the 4 that is taken, though 1 to 3 are free.
    EXPECT_EQ(expressions.expressions()[1].name, "Expression 5");
    EXPECT_THAT(*expressions.expressions()[1].deltas.get(4), ElementsAre(QPointF(1, 2), QPointF(3, 4)));

    // Clears region 3 and drops the last two samples, all under a single notice.
    EXPECT_TRUE(list.pruneReferences({0, 1}, expressions.ids()));
    EXPECT_EQ(notices, 2);
    const KeyPackage& package = list.packages()[0];
    EXPECT_FALSE(package.region);
    EXPECT_EQ(list.packages()[1].region, 1);
    ASSERT_THAT(package.samples, SizeIs(2));
    EXPECT_EQ(package.samples[0].exprId, expressions.expressions()[1].id);
    EXPECT_THAT(package.samples[1].legacyDeltas, IsEmpty());
    // The second sample's; the adopted one points to the new expression.
    EXPECT_EQ(list.countExpressionUses("ex1"), 1);

    // Everything is settled, so neither call may raise the count of 2.
    EXPECT_FALSE(list.pruneReferences({0, 1}, expressions.ids()));
    list.adoptLegacySamples(expressions, kNumbered);
    EXPECT_EQ(notices, 2);
}

}  // namespace
}  // namespace quillo
