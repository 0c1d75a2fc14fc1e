/*
 * Changes when the keys of a clip are reached, either by bending its timing curve or by moving the
 * keys themselves. The curve leads from the share of playing time, x, to the share of the clip's
 * own time, y; positionOf() goes back from y to x. Presets and dragged marks change only the
 * curve, a new duration only the keys, and mirroring both. Dragging takes two steps:
 * beginKeyRetime() finds or adds a stop, and moveKeyRetime() then shifts it.
 */
#include "app/animation/model/clips/clip_timing.h"

#include <algorithm>
#include <cmath>

namespace quillo {

namespace {

// In shares of playing time, from 0 to 1.
struct Range {
    double from, to;
};

/// The stretches of playing time that runs of neighbouring segments take; the whole clip without any.
std::vector<Range> playingRanges(const AnimationClip& clip, const std::set<int>& segments) {
    const int segmentCount = int(clip.keys.size()) - 1;
    std::vector<Range> ranges;
    if (clip.duration() > 0) {
        // Not -1, or segment 0 would pass for the neighbour of one before it and reach for the
        // back of an empty list.
        int previous = -2;
        for (const int segment : segments) {
            if (segment < 0 || segment >= segmentCount) continue;
            const double end = keyTimelinePosition(clip, segment + 1);
            // The set is ascending, so neighbours follow each other and grow one range. With five
            // evenly spaced keys, segments 0, 1 and 3 give 0 to 0.5 and 0.75 to 1.
            if (segment == previous + 1) ranges.back().to = end;
            else ranges.push_back({keyTimelinePosition(clip, segment), end});
            previous = segment;
        }
    }
    // Also reached when the clip has no duration or none of the chosen segments exists.
    if (ranges.empty()) ranges.push_back({0, 1});
    return ranges;
}

/// An easing as it runs backwards in time.
AnimEasing reversed(AnimEasing easing) {
    switch (easing) {
        case AnimEasing::easeIn: return AnimEasing::easeOut;
        case AnimEasing::easeOut: return AnimEasing::easeIn;
        case AnimEasing::expIn: return AnimEasing::expOut;
        case AnimEasing::expOut: return AnimEasing::expIn;
        default: return easing;
    }
}

/// Fits the curve into the first half and mirrors it through the middle into the second.
TimingCurve mirrored(const TimingCurve& curve) {
    // Starts without stops, not with the default curve.
    TimingCurve result{{}};
    for (const QPointF stop : curve.stops) result.stops.push_back(stop / 2);
    // A stop at (0.5, 0.8) becomes (0.25, 0.4) and (0.75, 0.6). The end (1, 1) is left out, as its
    // mirror image is the middle that the first half already has.
    for (const QPointF stop : curve.stops)
        if (stop.x() < 1 || stop.y() < 1) result.stops.push_back(QPointF(1, 1) - stop / 2);
    result.sortStops();
    return result;
}

}  // namespace

double keyTimelinePosition(const AnimationClip& clip, int keyIndex) {
    const double duration = clip.duration();
    if (duration <= 0 || keyIndex < 0 || keyIndex >= int(clip.keys.size())) return 0;
    const double share = clip.keys[keyIndex].t / duration;
    return clip.timing ? clip.timing->positionOf(share) : share;
}

void applyEasingPreset(AnimationClip& clip, std::span<const QPointF> shape, const std::set<int>& segments) {
    // Worked out before the curve changes, because the positions of the keys are read from it.
    const std::vector<Range> ranges = playingRanges(clip, segments);
    if (!clip.timing) clip.timing.emplace();
    for (const Range& range : ranges) clip.timing->shapeRange(range.from, range.to, shape);
}

bool mirrorClip(AnimationClip& clip) {
    const int count = int(clip.keys.size());
    if (count < 2) return false;
    const double duration = clip.duration();
    // Collected before the loop adds keys; back[i] is for the way from key i + 1 back to key i.
    std::vector<AnimEasing> back;
    for (const ClipKey& key : clip.keys) back.push_back(reversed(key.easing));

    // The last key had no next one, and now leads back to the one before it.
    clip.keys.back().easing = back[count - 2];
    for (int i = count - 2; i >= 0; --i) {
        // Fetched anew in each round, as push_back can move the keys. The new key is complete
        // before that happens, and gets an id of its own.
        const ClipKey& key = clip.keys[i];
        clip.keys.push_back({.t = 2 * duration - key.t,
                             .easing = i > 0 ? back[i - 1] : key.easing,
                             .deltas = key.deltas,
                             .appearance = key.appearance});
    }
    if (clip.timing) clip.timing = mirrored(*clip.timing);
    return true;
}

std::optional<KeyRetime> beginKeyRetime(AnimationClip& clip, int keyIndex) {
    const double duration = clip.duration();
    if (keyIndex <= 0 || keyIndex >= int(clip.keys.size()) - 1 || duration <= 0) return std::nullopt;
    const double y = clip.keys[keyIndex].t / duration;
    if (!clip.timing) clip.timing.emplace();

    constexpr double kSameValue = 1e-6;
    // Takes up the stop of an earlier drag if there is one at this height. Otherwise a stop is
    // added where the curve already passes, so the key doesn't jump when it is picked up.
    const auto& stops = clip.timing->stops;
    for (int i = 1; i + 1 < int(stops.size()); ++i)
        if (std::abs(stops[i].y() - y) < kSameValue) return KeyRetime{i, y};
    return KeyRetime{clip.timing->addStop({clip.timing->positionOf(y), y}), y};
}

bool moveKeyRetime(AnimationClip& clip, const KeyRetime& retime, double x) {
    constexpr double kSmallestGap = 0.01;
    if (!clip.timing) return false;
    auto& stops = clip.timing->stops;
    // The two ends of the curve stay where they are.
    if (retime.stop <= 0 || retime.stop >= int(stops.size()) - 1) return false;
    const double lowest = stops[retime.stop - 1].x() + kSmallestGap;
    const double highest = stops[retime.stop + 1].x() - kSmallestGap;
    // std::clamp needs its bounds in order. With a stop at 0.75 to the left, a drag to 0 ends at
    // 0.76.
    if (lowest >= highest) return false;
    stops[retime.stop] = {std::clamp(x, lowest, highest), retime.y};
    return true;
}

double stretchedDuration(double milliseconds, double factor) {
    return std::clamp(milliseconds * factor, 100.0, 60'000.0);
}

bool setClipDuration(AnimationClip& clip, double milliseconds) {
    const double duration = clip.duration();
    if (clip.keys.size() < 2 || duration <= 0 || milliseconds <= 0) return false;
    // The last key gets the new time itself, free of rounding, so that duration() returns exactly
    // that. A key at 300 of 700 ms goes to 600 of 1400.
    for (ClipKey& key : clip.keys) key.t = key.t == duration ? milliseconds : key.t * milliseconds / duration;
    return true;
}

}  // namespace quillo
