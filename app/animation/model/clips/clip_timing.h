#pragma once

// Changes to the timing of a clip, as the artist makes them on its timeline.

#include <optional>
#include <set>
#include <span>

#include "app/animation/model/clips/animation_clip.h"

namespace quillo {

/// The share of playing time after which a key is reached. 0 while the clip has no duration.
double keyTimelinePosition(const AnimationClip& clip, int keyIndex);

/// Bends the clip's time in the chosen segments, or in the whole clip when none is chosen. Segment i
/// leads from key i to the next one. `shape` is as easingPreviewPoints() gives it.
void applyEasingPreset(AnimationClip& clip, std::span<const QPointF> shape, const std::set<int>& segments);

/// Lets the clip run back after its end, which doubles its duration. False for a clip of fewer than two keys.
bool mirrorClip(AnimationClip& clip);

/// A key's mark while it is dragged: the key keeps its time in the clip, and is reached at another
/// moment of playing.
struct KeyRetime {
    int stop = 0;  // of the clip's timing curve
    double y = 0;
};
/// None for the first and the last key, which can't be moved.
std::optional<KeyRetime> beginKeyRetime(AnimationClip& clip, int keyIndex);
/// False, and no change, when there is no room between the neighbouring stops.
bool moveKeyRetime(AnimationClip& clip, const KeyRetime& retime, double x);

/// What a stretch by a factor makes of a duration: from 0.1 seconds to a minute.
double stretchedDuration(double milliseconds, double factor);
/// Moves the keys so that the last one lies at the new end. False when the clip has no duration yet.
bool setClipDuration(AnimationClip& clip, double milliseconds);

}  // namespace quillo
