#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "app/base/json_record.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// One sample of the face tracker.
struct TrackerFrame {
    using Transform = std::array<double, 16>;
    using Point = std::array<double, 3>;
    static constexpr Transform kIdentity{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    qint64 time = 0;                            // milliseconds, in a recording from its start
    OrderedMap<QString, double> blendShapes{};  // 0 to 1; a shape that is absent has no value, not 0
    Transform headTransform = kIdentity;
    std::vector<Point> points{};  // the face, in the tracker's coordinates
    std::optional<QString> label{};

    friend bool operator==(const TrackerFrame&, const TrackerFrame&) = default;
};

/// A frame on its way from the tracker to all who follow it; never null.
using TrackerFramePtr = std::shared_ptr<const TrackerFrame>;

/// {"t", "bs", "tx", "pc", "label"}
Json trackerFrameToCompactJson(const TrackerFrame& frame);
/// An object without "t" is the empty frame. Throws JsonError for a value of the wrong type.
TrackerFrame trackerFrameFromCompactJson(const Json& json);

/// A sample that was captured to be matched with an expression.
struct MocapKeyframe {
    QString id{};
    QString name{};
    QString source{};
    TrackerFrame frame{};  // its time is when it was captured; it has no label

    friend bool operator==(const MocapKeyframe&, const MocapKeyframe&) = default;
};

/// {"id", "name", "source", "blendshapes", "pointCloud", "headTransform", "timestamp"}
Json mocapKeyframeToJson(const MocapKeyframe& keyframe);
template <>
struct JsonReader<MocapKeyframe> {
    static MocapKeyframe read(const Json& json);
};

}  // namespace quillo
