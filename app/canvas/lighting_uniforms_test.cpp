#include "app/canvas/lighting_uniforms.h"

#include <gtest/gtest.h>

#include <cmath>

#include "app/document/model/layer_tree.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {
namespace {

TEST(LightingUniforms, ActiveNeedsALightThatShowsOrTheDepthView) {
    StageLighting lighting;
    EXPECT_FALSE(lightingActive(lighting));
    lighting.enabled = true;
    EXPECT_TRUE(lightingActive(lighting));
    lighting.lights[0].lambert = lighting.lights[0].rim = 0;
    lighting.lights[0].specular = 1;
    EXPECT_FALSE(lightingActive(lighting));
    lighting.debugDepth = true;
    EXPECT_TRUE(lightingActive(lighting));
    lighting.depthEnabled = false;
    EXPECT_FALSE(lightingActive(lighting));
}

TEST(LightingUniforms, AimedLightWithoutADirectionUsesItsAngles) {
    StageLight light{.yaw = 90, .aimLock = true, .focusX = 0.5, .focusY = 0.5, .pointLight = true, .lightZ = 0};
    EXPECT_NEAR(lightDirection(light, 0.5).x(), 1, 1e-6);
    light.lightZ = 2;
    EXPECT_NEAR(lightDirection(light, 0.5).z(), 1, 1e-6);
}

TEST(LightingUniforms, StandInTheirPlaces) {
    StageLighting lighting;
    lighting.normalRotation = 0.5;
    lighting.lights[1] = {.on = true, .x = 1, .y = -1, .color = QColor(255, 0, 51), .lambert = 2, .specular = 0.5,
                          .yaw = 90, .aperture = 120, .pointLight = true, .lightZ = 0.3, .falloff = 4};
    ImageLayer layer({.id = 1, .width = 100, .height = 50, .x = 200, .y = 100, .scale = 2, .scaleY = 1,
                      .rotation = M_PI / 2, .downsampleFactor = 4});
    layer.liveOrientation = {.degrees = {60, 0, 0}, .anchor = {0.25, 0.5}};
    const auto values = lightingUniforms(lighting, layer, {1000, 500}, {64, 32}, true);

    const std::pair<std::size_t, double> expected[] = {
        {0, 100}, {1, 50}, {2, 64}, {3, 32},
        {7, 0}, {8, -1}, {9, 0},           // to the right; seen from a layer turned clockwise, that is up
        {16, 1}, {17, 0}, {18, 0.2}, {22, 0.2}, {23, 2}, {24, 0}, {26, 0}, {28, 0}, {30, 0.5}, {31, 0}, {32, 2.5}, {33, 0},
        {34, 0.2}, {35, 0.2}, {36, 0.2}, {37, 0.1},
        {41, 1}, {42, 0}, {43, 0.3}, {47, 0.35}, {49, 4}, {51, 0}, {52, 1}, {54, 0.5}, {55, 0.6}, {60, 1},
        {66, 0}, {69, std::cos(0.72 * M_PI / 2)},
        {71, std::cos(M_PI / 6)}, {73, -0.5}, {75, 1}, {77, 0.5}, {79, std::cos(M_PI / 6)},
        {80, 0.25}, {81, 0.25}, {82, 0.175}, {83, 1}, {84, 0.5}, {85, 1}, {86, 1},
    };
    for (const auto& [index, value] : expected) EXPECT_NEAR(values[index], value, 1e-6) << "at " << index;
}

}  // namespace
}  // namespace quillo
