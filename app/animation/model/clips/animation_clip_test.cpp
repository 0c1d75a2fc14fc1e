/*
 * Checks that clips survive the way through JSON, that older records are understood and that
 * damaged ones throw. The texts go through clipOf(), which parses one and reads a clip from it.
 * Writing is tested by comparing whole texts, so the order of members and the form of numbers
 * count too.
 */
#include "app/animation/model/clips/animation_clip.h"

#include <gmock/gmock.h>

#include "app/base/json.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

AnimationClip clipOf(const char* json) { return clipFromJson(parseJson(json)); }

TEST(AnimationClip, reads_what_it_wrote) {
    // The first text has the optional autoNamed and timing, the second leaves them out and must
    // come back without them.
    const char* texts[] = {
        R"({"id":"ac1","name":"Nod","autoNamed":true,"layerId":3,"loop":true,"triggerCfg":{"type":"motion",)"
        R"("intervalMs":4000.0,"intervalJitterMs":1500.0,"exprId":"ex1","threshold":0.5,"dir":[0.25,-1.0],)"
        R"("radius":0.125,"speed":2.0,"hotkey":"f + g"},"enabled":true,)"
        R"("timing":{"p":[0.0,0.0,0.5,0.25,1.0,1.0]},"keys":[{"id":"ak1",)"
        R"("t":0.0,"e":"doubleHit","layers":{"3":{"d":[1.0,2.0,3.5,-4.0],"bm":"screen"},"7":{"op":0.5,)"
        R"("vis":false}}}]})",
        R"({"id":"ac2","name":"","layerId":3,"loop":false,"triggerCfg":{"type":"manual","intervalMs":4000.0,)"
        R"("intervalJitterMs":1500.0,"exprId":"","threshold":0.6,"dir":[0.0,0.0],"radius":0.3,"speed":1.5,)"
        R"("hotkey":""},"enabled":false,"keys":[{"id":"ak2","t":10.0,"e":"hold","layers":{"7":{"op":0.5}}}]})",
    };
    for (const char* text : texts) EXPECT_EQ(jsonText(clipToJson(clipOf(text))), text);
}

TEST(AnimationClip, reads_older_records) {
    // The keys stand at 500, 0 and 250 ms, and have to come out as 0, 250 and 500.
    const AnimationClip clip = clipOf(R"({"layerId":3,"trigger":"state","intervalMs":2000,"keys":[
        {"t":500,"d":[1,2,3],"op":1,"e":"nonsense"},
        {"t":0,"layers":{"x":{"op":1},"5":{"bm":"Multiply"},"6":3}},{"t":250,"layers":null}]})");
    EXPECT_TRUE(clip.id.startsWith("ac"));
    EXPECT_EQ(clip.name, "Clip");
    EXPECT_FALSE(clip.enabled);
    EXPECT_FALSE(clip.timing);
    EXPECT_EQ(clip.triggerSettings, (ClipTriggerSettings{.type = AnimTrigger::expression, .intervalMs = 2000}));

    ASSERT_THAT(clip.keys, SizeIs(3));
    EXPECT_EQ(clip.keys[0].t, 0);
    // Only layer 5 is left: "x" is no id, and what stands under "6" is no object.
    EXPECT_THAT(clip.keys[0].touchedLayers(), ElementsAre(5));
    EXPECT_EQ(*clip.keys[0].appearance.blendMode.get(5), LayerBlendMode::normal);
    EXPECT_EQ(clip.keys[1].t, 250);
    // The third number has no partner and is dropped.
    EXPECT_THAT(*clip.keys[2].deltas.get(3), ElementsAre(QPointF(1, 2)));
    EXPECT_EQ(clip.keys[2].easing, AnimEasing::easeInOut);
    // Keys without an id in the record each get their own.
    EXPECT_NE(clip.keys[0].id, clip.keys[1].id);
    EXPECT_THAT(clip.touchedLayers(), ElementsAre(3, 5));

    EXPECT_EQ(clipOf(R"({"layerId":1,"triggerCfg":{"type":"state"}})").triggerSettings.type, AnimTrigger::expression);
    // An empty list of stops reads as the default curve.
    EXPECT_EQ(clipOf(R"({"layerId":1,"timing":{"p":[]}})").timing, TimingCurve{});
    EXPECT_THAT(clipOf(R"({"layerId":1,"timing":{"p":[0,0,1]}})").timing->stops, ElementsAre(QPointF(0, 0)));

    // In turn: no object, no layer, a layer id as text, a key without a time, keys that are no
    // list, a timing that is no object, text among the deltas.
    for (const char* damaged :
         {"[]", "{}", R"({"layerId":"1"})", R"({"layerId":1,"keys":[{}]})", R"({"layerId":1,"keys":{}})",
          R"({"layerId":1,"timing":[]})", R"({"layerId":1,"keys":[{"t":1,"layers":{"1":{"d":["x"]}}}]})"})
        EXPECT_THROW(clipOf(damaged), JsonError) << damaged;
}

}  // namespace
}  // namespace quillo
