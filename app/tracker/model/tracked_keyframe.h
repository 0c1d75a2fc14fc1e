#pragma once

// The rig as it was when the tracker's sample was taken. All maps are keyed by layer id.

#include <optional>

#include <QPointF>

#include "app/rig/model/common/layer_values.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// Cages and looks of the layers. A look that is absent was not captured.
struct CagePoseSnapshot {
    QString name{};
    LayerDeltas layerCageDeltas{};
    std::optional<OrderedMap<int, double>> layerOpacity{};
    std::optional<OrderedMap<int, bool>> layerVisibility{};
    std::optional<OrderedMap<int, LayerBlendMode>> layerBlendMode{};

    Json toJson() const;
    friend bool operator==(const CagePoseSnapshot&, const CagePoseSnapshot&) = default;
};

struct RigStateLayer {
    int layerId = 0;
    QPointF translation{};
    double scale = 1;
    double opacity = 1;

    Json toJson() const;
    friend bool operator==(const RigStateLayer&, const RigStateLayer&) = default;
};

/// Where the layers stood.
struct RigStateSnapshot {
    qint64 capturedAt = 0;
    OrderedMap<int, RigStateLayer> layers{};

    Json toJson() const;
    friend bool operator==(const RigStateSnapshot&, const RigStateSnapshot&) = default;
};

struct TrackedKeyframe {
    QString id{};
    MocapKeyframe tracking{};
    std::optional<RigStateSnapshot> rigState{};
    std::optional<CagePoseSnapshot> cagePose{};

    Json toJson() const;
    friend bool operator==(const TrackedKeyframe&, const TrackedKeyframe&) = default;
};

/// A sample and the cage offsets that it is to give.
struct CalibrationPair {
    QString name{};
    TrackerFrame input{};
    LayerDeltas layerCageDeltas{};

    Json toJson() const;
    friend bool operator==(const CalibrationPair&, const CalibrationPair&) = default;
};

// All throw JsonError for a missing or wrong value.
template <>
struct JsonReader<CagePoseSnapshot> {
    static CagePoseSnapshot read(const Json& json);
};
template <>
struct JsonReader<RigStateSnapshot> {
    static RigStateSnapshot read(const Json& json);
};
template <>
struct JsonReader<TrackedKeyframe> {
    static TrackedKeyframe read(const Json& json);
};
template <>
struct JsonReader<CalibrationPair> {
    static CalibrationPair read(const Json& json);
};

}  // namespace quillo
