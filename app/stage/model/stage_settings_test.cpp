/*
 * Checks that stage settings come back from JSON as they were written, that input which makes no
 * sense ends in a default or at a limit, and that a light stays on its role's side. Reading and
 * setting mend a light differently: a yaw from a file is mirrored to the other side, while one
 * passed through `withLight` stops just past the edge. The helper `read` takes JSON text all the
 * way to settings.
 */
#include "app/stage/model/stage_settings.h"

#include <gtest/gtest.h>

#include "app/base/json.h"

namespace quillo {
namespace {

StageSettings read(const char* text) { return stageSettingsFromJson(parseJson(text)); }

TEST(StageSettings, areWrittenInTheFilesOrder) {
    StageSettings settings;
    EXPECT_TRUE(jsonText(stageSettingsToJson(settings))
                    .startsWith(R"({"backgroundColor":4278235456,"lighting":{"enabled":false,"lights":[{"on":true,)"
                                R"("x":-0.35,"y":-0.55,"color":4294963664,"lambert":0.2,"rim":0.1,"specular":0.0,)"));
    EXPECT_TRUE(stageSettingsToJson(settings)["lighting"].contains("colourGain"));
    EXPECT_FALSE(stageSettingsToJson(settings).contains("backgroundVideo"));
    settings.backgroundColor = QColor(0, 0, 0, 0);
    settings.backgroundVideo = QStringLiteral("/rain.mp4");
    // Already behind the art for the rim light, so reading leaves this yaw alone and the round
    // trip can compare equal.
    settings.lighting.lights[2].yaw = -120;
    EXPECT_EQ(stageSettingsFromJson(stageSettingsToJson(settings)), settings);
}

TEST(StageSettings, replaceWhatMakesNoSense) {
    EXPECT_EQ(read("[]"), StageSettings());
    EXPECT_EQ(read(R"({"backgroundColor":4278235456.0,"lighting":7,"backgroundVideo":false})"), StageSettings());

    const StageSettings old = read(R"({"lighting":{"x":0.2,"on":false}})");  // a file of one light
    // Values that stand directly in `lighting` go to the first light.
    EXPECT_EQ(old.lighting.lights[0].x, 0.2);
    EXPECT_FALSE(old.lighting.lights[0].on);
    EXPECT_EQ(old.lighting.lights[2], StageLighting().lights[2]);

    const auto lights = read(R"({"lighting":{"lights":[{"yaw":120,"x":5,"aperture":1},{"lightZ":-1},
                                                       {"lightZ":0.5,"yaw":30,"aperture":120}]}})")
                            .lighting.lights;
    // Mirrored: 180 - 120 = 60. The rim light's 30 becomes 180 - 30 = 150 in the same way.
    EXPECT_EQ(lights[0].yaw, 60);
    EXPECT_EQ(lights[0].x, 3);
    EXPECT_EQ(lights[0].aperture, 2);
    EXPECT_EQ(lights[1].lightZ, 1);
    EXPECT_EQ(lights[2].lightZ, -0.5);
    EXPECT_EQ(lights[2].yaw, 150);
    EXPECT_EQ(lights[2].aperture, 90);
}

TEST(StageLights, stayOnTheirSide) {
    const auto set = [](LightRole role, auto field, double value) {
        StageLight light = lightOf(StageLighting(), role);
        light.*field = value;
        return lightOf(withLight({}, role, light), role).*field;
    };
    // Clamped and not mirrored, which would give 135.
    EXPECT_EQ(set(LightRole::rim, &StageLight::yaw, 45), 91);
    EXPECT_EQ(set(LightRole::rim, &StageLight::yaw, -10), -91);
    EXPECT_EQ(set(LightRole::key, &StageLight::lightZ, -1), 0.15);
    EXPECT_EQ(set(LightRole::fill, &StageLight::yaw, 100), 89);
}

}  // namespace
}  // namespace quillo
