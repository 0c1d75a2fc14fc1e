/*
 * Takes the smaller of two clamped ramps: with fades of 300 in a clip of 1000, 850 gives (1000 -
 * 850) / 300 = 0.5.
 */
#include "native/core/clip/clip_envelope.h"

#include <algorithm>

namespace Vantor::Core {

float clipEnvelopeInOut(float localTime, float elapsed, float duration, float fadeIn, float fadeOut, bool loop) {
    const float in = fadeIn > 0 ? std::clamp(elapsed / fadeIn, 0.0f, 1.0f) : 1.0f;
    if (loop || !(fadeOut > 0) || !(duration > fadeIn + fadeOut)) return in;
    return std::min(in, std::clamp((duration - localTime) / fadeOut, 0.0f, 1.0f));
}

}  // namespace Vantor::Core
