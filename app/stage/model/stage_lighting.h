#pragma once

#include <array>

#include <QColor>

#include "app/base/stage_enums.h"

namespace quillo {

/// One light of the stage. Places are shares of the stage: -1 is its left or top edge, 1 its right or bottom one.
struct StageLight {
    bool on = false;
    double x = 0;
    double y = 0;
    QColor color{0xFFFFFFu};
    double lambert = 0;    // strength of the diffuse light,
    double rim = 0;        // of the glow along edges
    double specular = 0;   // and of the gloss
    double yaw = 0;        // degrees; where the light comes from: 0 is the viewer, 90 the right
    double pitch = 0;      // degrees; positive from above
    bool aimLock = false;  // a point light turns to its focus
    double focusX = 0.5;   // shares of the stage's width and height
    double focusY = 0.5;
    double aperture = 90;  // degrees from the middle of a point light's cone to its edge, 2 to 90
    bool pointLight = false;
    double lightZ = 0.6;  // in stage widths; positive in front of the art
    double falloff = 1;

    bool operator==(const StageLight&) const = default;
};

struct StageLighting {
    bool enabled = false;
    /// By LightRole.
    std::array<StageLight, kEnumCount<LightRole>> lights = std::to_array<StageLight>({
        {.on = true,
         .x = -0.35,
         .y = -0.55,
         .color = QColor(255, 241, 208),
         .lambert = 0.2,
         .rim = 0.1,
         .yaw = -30,
         .pitch = 25},
        {.x = 0.6, .y = -0.1, .color = QColor(220, 232, 255), .lambert = 0.08, .yaw = 45, .pitch = 10},
        {.x = 0.7, .y = -0.8, .lambert = 0.15, .rim = 0.25, .specular = 0.3, .yaw = 120, .pitch = 35, .lightZ = -0.6},
    });
    double bloom = 0;
    double exposure = 1;
    bool depthEnabled = true;
    double depthExtent = 0.35;  // how deep the art's relief is, in stage widths
    double contrast = 0.6;
    double colorGain = 0;
    double saturation = 2.5;
    double normalRotation = 1;  // how far the relief turns with the head
    bool debugDepth = false;
    bool exaggerate = true;
    double sink = 0.5;
    double lift = 1;

    bool operator==(const StageLighting&) const = default;
};

}  // namespace quillo
