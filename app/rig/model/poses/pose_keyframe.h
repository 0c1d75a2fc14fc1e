#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/ids.h"
#include "app/base/json_record.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

// A head direction is yaw and pitch in units of 60 degrees; (0, 0) faces the viewer.

/// How a pose layer is drawn for one direction of the head, and what changes on its child layers then.
struct PoseKeyframe {
    QString id = makeTimestampedId("pk");
    std::optional<QString> name{};
    QPointF dir{};                  // of the head
    double roll = 0;                // degrees
    std::vector<QPointF> deltas{};  // of the pose layer's cage, one a point
    LayerDeltas overrides{};        // of child layers, on top of what the pose makes of them
    LayerAppearance appearance{};   // of child layers

    friend bool operator==(const PoseKeyframe&, const PoseKeyframe&) = default;
};

/// How an eye layer is drawn for one direction of the head and of the gaze.
struct EyeKeyframe {
    QString id = makeTimestampedId("ek");
    std::optional<QString> name{};
    QPointF head{};
    double roll = 0;                // degrees
    QPointF gaze{};                 // -1 to 1 on each axis
    std::vector<QPointF> deltas{};  // of the layer's cage, one a point

    friend bool operator==(const EyeKeyframe&, const EyeKeyframe&) = default;
};

/// Whether any of these was made for a cage of that many points. Others don't turn the layer.
template <class Keyframe>
bool anyFits(const std::vector<Keyframe>& keyframes, int pointCount) {
    return std::any_of(keyframes.begin(), keyframes.end(),
                       [&](const Keyframe& keyframe) { return int(keyframe.deltas.size()) == pointCount; });
}

Json poseKeyframeToJson(const PoseKeyframe& keyframe);
Json eyeKeyframeToJson(const EyeKeyframe& keyframe);

// These throw JsonError for a missing direction or missing deltas, and for a value of the wrong type.
template <>
struct JsonReader<PoseKeyframe> {
    static PoseKeyframe read(const Json& json);
};
template <>
struct JsonReader<EyeKeyframe> {
    static EyeKeyframe read(const Json& json);
};

}  // namespace quillo
