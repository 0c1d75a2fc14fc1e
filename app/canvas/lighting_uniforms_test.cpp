/*
 * Checks when lighting counts as active, how an aimed light falls back to its angles, and that
 * each value stands where the shader will read it. For the last, placeOf() takes the places from
 * the generated declarations rather than from fixed numbers, so the order of the values may change
 * without a change here.
 */
#include "app/canvas/lighting_uniforms.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include <QRegularExpression>

#include "app/document/model/layer_tree.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {
namespace {

TEST(LightingUniforms, ActiveNeedsALightThatShowsOrTheDepthView) {
    StageLighting lighting;
    EXPECT_FALSE(lightingActive(lighting));
    lighting.enabled = true;
    EXPECT_TRUE(lightingActive(lighting));
    // Specular alone doesn't make lighting active, so only the depth view can bring it back below.
    lighting.lights[0].lambert = lighting.lights[0].rim = 0;
    lighting.lights[0].specular = 1;
    EXPECT_FALSE(lightingActive(lighting));
    lighting.debugDepth = true;
    EXPECT_TRUE(lightingActive(lighting));
    lighting.depthEnabled = false;
    EXPECT_FALSE(lightingActive(lighting));
}

TEST(LightingUniforms, AimedLightWithoutADirectionUsesItsAngles) {
    // The focus and a light at x = 0, y = 0 both come to (0.5, 0.25) in document widths. With
    // lightZ = 0 no direction is left and yaw 90 gives x = 1; with lightZ = 2 the light is
    // straight in front.
    StageLight light{.yaw = 90, .aimLock = true, .focusX = 0.5, .focusY = 0.5, .pointLight = true, .lightZ = 0};
    EXPECT_NEAR(lightDirection(light, 0.5).x(), 1, 1e-6);
    light.lightZ = 2;
    EXPECT_NEAR(lightDirection(light, 0.5).z(), 1, 1e-6);
}

/// Where the shader finds a value, that of the light `j` where each has one.
int placeOf(const char* name, int j) {
    static const QString declarations = QString::fromLatin1(lightingDeclarations());
    // Takes the first `lights[` after the name on its line, as the dot doesn't match a line break.
    // The word boundaries keep "turn" from being found in "return". Without a part in j the second
    // number is empty, reads as 0, and `j` has no effect.
    const QRegularExpression reading(QStringLiteral(R"(\b%1\b.*?lights\[(\d+)(?: \+ (\d+) \* j)?)").arg(name));
    const QRegularExpressionMatch found = reading.match(declarations);
    return found.hasMatch() ? found.captured(1).toInt() + found.captured(2).toInt() * j : -1;
}

TEST(LightingUniforms, StandInTheirPlaces) {
    StageLighting lighting;
    lighting.normalRotation = 0.5;
    // The aperture is beyond the limit of 90, so coneEdge is expected to be the cosine of 90
    // degrees, which is 0.
    lighting.lights[1] = {.on = true, .x = 1, .y = -1, .color = QColor(255, 0, 51), .lambert = 2, .specular = 0.5,
                          .yaw = 90, .aperture = 120, .pointLight = true, .lightZ = 0.3, .falloff = 4};
    // On a document of 1000 x 500, the extent is 100 * 2 / 1000 = 0.2 by 50 * 1 / 500 = 0.1;
    // downsampleFactor must not change it.
    ImageLayer layer({.id = 1, .width = 100, .height = 50, .x = 200, .y = 100, .scale = 2, .scaleY = 1,
                      .rotation = M_PI / 2, .downsampleFactor = 4});
    // Half of the 60 degrees are applied, hence the cosine of 30 degrees in "turn". The anchor's y
    // of 0.5 becomes 0.25 at aspect 0.5.
    layer.liveOrientation = {.degrees = {60, 0, 0}, .anchor = {0.25, 0.5}};
    const auto values = lightingUniforms(lighting, layer, {1000, 500}, {64, 32}, true);

    const struct {
        const char* name;
        std::vector<double> values;
        // Rows without a number of their own mean light 1, the one set above. For values that all
        // lights share it makes no difference.
        int light = 1;
    } expected[] = {
        {"layerSize", {100, 50}},
        {"depthSize", {64, 32}},
        {"towardsLight", {0, -1, 0}},  // to the right; seen from a layer turned clockwise, that is up
        {"lightColor", {1, 0, 0.2}},
        {"lambert", {0.2}, 0},
        {"lambert", {2}},
        {"lambert", {0}, 2},  // off
        {"rim", {0}},
        {"colorGain", {0}},
        {"specular", {0.5}},
        {"specular", {0}, 2},
        {"saturation", {2.5}},
        {"debugDepth", {0}},
        {"layerOrigin", {0.2, 0.2}},
        {"layerExtent", {0.2, 0.1}},
        {"lightPlace", {1, 0, 0.3}},
        {"depthExtent", {0.35}},
        {"falloff", {4}},
        {"isPointLight", {0}, 0},
        {"isPointLight", {1}},
        {"aspect", {0.5}},
        {"contrast", {0.6}},
        {"beam", {0, 1, 0}},
        {"coneEdge", {0}},
        {"coneFull", {std::cos(0.72 * M_PI / 2)}},
        {"turn", {std::cos(M_PI / 6), 0, -0.5, 0, 1, 0, 0.5, 0, std::cos(M_PI / 6)}},
        {"pivot", {0.25, 0.25}},
        {"halfDepth", {0.175}},
        {"exaggerate", {1}},
        {"sink", {0.5}},
        {"flatLight", {1}},
        {"lift", {1}},
    };
    for (const auto& [name, numbers, light] : expected) {
        const int place = placeOf(name, light);
        // Stops at a name that wasn't found, as its place of -1 would read before the array.
        ASSERT_GE(place, 0) << name;
        for (std::size_t i = 0; i < numbers.size(); ++i)
            EXPECT_NEAR(values[place + qsizetype(i)], numbers[i], 1e-6) << name << " of light " << light << ", at " << i;
    }
}

}  // namespace
}  // namespace quillo
