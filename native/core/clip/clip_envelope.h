// How much a playing clip counts, from 0 to 1, while it fades in and out.
#pragma once

namespace Vantor::Core {

// All times in one unit: `localTime` is the playhead within the clip, `elapsed` the time since it was
// started. A clip that loops, or is too short for both fades, only fades in.
float clipEnvelopeInOut(float localTime, float elapsed, float duration, float fadeIn, float fadeOut, bool loop);

// The same with one length for both fades.
inline float clipEnvelope(float localTime, float elapsed, float duration, float fade, bool loop) {
    return clipEnvelopeInOut(localTime, elapsed, duration, fade, fade, loop);
}

}  // namespace Vantor::Core
