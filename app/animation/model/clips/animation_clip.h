#pragma once

#include <optional>
#include <set>
#include <vector>

#include <QString>

#include "app/animation/model/clips/timing_curve.h"
#include "app/base/ids.h"
#include "app/base/rig_enums.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

/// What a clip makes of its layers at one moment. A layer that a map lacks is left alone.
struct ClipKey {
    QString id = makeTimestampedId("ak");
    double t = 0;                               // milliseconds
    AnimEasing easing = AnimEasing::easeInOut;  // on the way to the next key
    LayerDeltas deltas{};
    LayerAppearance appearance{};

    OrderedSet<int> touchedLayers() const;

    friend bool operator==(const ClipKey&, const ClipKey&) = default;
};

/// What starts a clip; `type` tells which of the settings count.
struct ClipTriggerSettings {
    AnimTrigger type = AnimTrigger::manual;
    double intervalMs = 4000;  // timed
    double intervalJitterMs = 1500;
    QString exprId{};  // expression: the one that the face has to resemble
    double threshold = 0.6;
    QPointF dir{};  // motion: the head direction, and how near it counts
    double radius = 0.3;
    double speed = 1.5;  // velocity
    QString hotkey{};

    friend bool operator==(const ClipTriggerSettings&, const ClipTriggerSettings&) = default;
};

/// A short animation of a layer, and of others with it:
///   AnimationClip{.name = name, .layerId = layer}
struct AnimationClip {
    QString id = makeTimestampedId("ac");
    QString name{};
    bool autoNamed = false;  // the name follows the trigger until the artist gives one
    int layerId = 0;
    std::vector<ClipKey> keys{};  // by ascending time
    bool loop = false;
    ClipTriggerSettings triggerSettings{};
    bool enabled = false;
    std::optional<TimingCurve> timing{};  // absent: the clip runs evenly

    /// The time of the last key, in milliseconds.
    double duration() const { return keys.empty() ? 0.0 : keys.back().t; }
    std::optional<int> indexOfKey(const QString& keyId) const;
    void sortKeys();

    /// The clip's own layer and those of its keys.
    std::set<int> touchedLayers() const;

    friend bool operator==(const AnimationClip&, const AnimationClip&) = default;
};

Json clipToJson(const AnimationClip& clip);
Json clipKeyToJson(const ClipKey& key);
Json clipTriggerToJson(const ClipTriggerSettings& settings);

// The readers take older records too. They throw JsonError for a value of the wrong type.
AnimationClip clipFromJson(const Json& json);
ClipKey clipKeyFromJson(const Json& json, int clipLayerId);
ClipTriggerSettings clipTriggerFromJson(const Json& json);

}  // namespace quillo
