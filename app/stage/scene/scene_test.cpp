/*
 * Checks how items are fitted, turned and lit, and that scene files survive writing and reading.
 * The geometry is compared with small tolerances or as doubles, the files by equality and by their
 * exact text.
 */
#include <numbers>

#include <gtest/gtest.h>

#include "app/base/json.h"
#include "app/stage/scene/item_transform.h"
#include "app/stage/scene/scene_file.h"

namespace quillo {
namespace {

constexpr double kPi = std::numbers::pi;

void expectNear(QPointF a, QPointF b) {
    EXPECT_NEAR(a.x(), b.x(), 1e-6);
    EXPECT_NEAR(a.y(), b.y(), 1e-6);
}

TEST(StageItems, fitTheStageAndAreNeverEnlarged) {
    // The width decides: 1920 / 4000 is 0.48, less than 1080 / 2000. The content is then 960 high,
    // which leaves 60 above and below.
    const FittedContent large = fitCentered({1920, 1080}, {4000, 2000});
    EXPECT_DOUBLE_EQ(large.scale, 0.48);
    expectNear(large.offset, {0, 60});
    // It fits as it is, so only the margins are halved: (1920 - 1000) / 2 and (1080 - 500) / 2.
    expectNear(fitCentered({1920, 1080}, {1000, 500}).offset, {460, 290});
}

TEST(StageItems, leadPointsToTheStageAndBack) {
    const StageItemTransform item{.position = {100, 50}, .scale = 0.5, .rot = 0.7, .document = {400, 300}};
    // Scale, turn and an offset are all in play, so a wrong order of steps in either direction
    // would show.
    for (const QPointF point : {QPointF(0, 0), QPointF(400, 0), QPointF(123, 45)})
        expectNear(item.documentPointOf(item.toStage().map(point)), point);
    EXPECT_TRUE(item.contains(item.centre()));
    EXPECT_FALSE(item.contains(item.position));  // the corner has turned away
    StageItemTransform scaled = item;
    // Beyond the largest scale: it stops at 10, and the middle must stay all the same.
    scaled.scaleTo(40);
    EXPECT_EQ(scaled.scale, 10);
    expectNear(scaled.centre(), item.centre());
    // 87 degrees is 3 away from a quarter turn and snaps; 84 is 6 away and stays.
    EXPECT_DOUBLE_EQ(snapRotation(87 * kPi / 180), kPi / 2);
    EXPECT_DOUBLE_EQ(snapRotation(84 * kPi / 180), 84 * kPi / 180);
}

TEST(StageItems, seeTheLightFromWhereTheyStand) {
    const QSizeF stage(1000, 500);
    StageLighting lighting;
    lighting.lights[0].pointLight = true;
    // An item that is the whole stage at depth 0 gets the lighting back untouched.
    EXPECT_EQ(lightingForItem(lighting, stage, {.document = stage}, 0), lighting);

    // Half as large at the right end: the light stands to its left, and twice as far in its own widths.
    const StageItemTransform right{.position = {500, 0}, .scale = 0.5, .document = stage};
    const StageLighting seen = lightingForItem(lighting, stage, right, 0.1);
    const StageLight &before = lighting.lights[0], &after = seen.lights[0];
    // A light at x 0 stands at stage pixel 500, which is the item's left edge, so it is seen at
    // -1.
    EXPECT_DOUBLE_EQ(after.x, ((before.x + 1) / 2 * 1000 - 500) / 0.5 * 2 / 1000 - 1);
    EXPECT_DOUBLE_EQ(after.lightZ, (before.lightZ + 0.1) * 2);
    EXPECT_DOUBLE_EQ(seen.depthExtent, lighting.depthExtent * 2);

    // A quarter turn: what comes from above the stage comes from the item's left.
    StageLighting above;
    above.lights[0].yaw = 0;
    above.lights[0].pitch = 60;
    const StageLight turned = lightingForItem(above, stage, {.rot = kPi / 2, .document = stage}, 0).lights[0];
    // The height sin 60 becomes a sideways part while cos 60 still points forward, which makes a
    // yaw of -60 with no pitch left.
    EXPECT_NEAR(turned.yaw, -60, 1e-9);
    EXPECT_NEAR(turned.pitch, 0, 1e-9);
}

TEST(SceneFiles, keepTheStage) {
    // The first item differs from the defaults in each field, so a key that is lost on the way
    // makes the comparison fail.
    const SceneFile scene{.size = {1280, 720},
                          .items = {{.path = "/a.qilproject",
                                     .state = {.name = "Ada", .position = {1.5, 2}, .scale = 0.5, .rot = 1, .z = 0.25,
                                               .visible = false, .mocap = true, .hotkeys = false}},
                                    {.path = "/b.qilproject"}}};
    EXPECT_EQ(sceneFromJson(sceneToJson(scene)), scene);
    // Pins the order of the keys, and that an unset name is left out.
    EXPECT_EQ(jsonText(sceneToJson({.items = {{.path = "/b"}}})),
              R"({"w":1920.0,"h":1080.0,"items":[{"path":"/b","x":0.0,"y":0.0,"scale":1.0,"rot":0.0,"z":0.0,)"
              R"("visible":true,"mocap":false,"hotkeys":true}]})");
    // A null width counts as absent, as does everything in the empty item.
    EXPECT_EQ(sceneFromJson(parseJson(R"({"w":null,"items":[{}]})")), (SceneFile{.items = {{}}}));
}

TEST(SceneFiles, areRefusedWhenSomethingIsWrong) {
    // In turn: no object, a width that is text, a width below 1, items that are no list, an item
    // that is no object, and a number for a bool.
    for (const char* text : {"[]", R"({"w":"wide"})", R"({"w":0})", R"({"items":7})", R"({"items":[3]})",
                             R"({"items":[{"path":"/a","visible":1}]})"})
        EXPECT_THROW(sceneFromJson(parseJson(text)), JsonError) << text;
}

}  // namespace
}  // namespace quillo
