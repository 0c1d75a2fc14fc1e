/*
 * Maps a fraction of time to a fraction of progress with closed formulas that keep no state. The
 * quadratic helper also serves as the building block of the double hit.
 */
#include "native/core/clip/easing.h"

#include <cmath>

namespace Vantor::Core {

namespace {

float easeInOutQuad(float t) {
    return t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
}

// Goes a tenth too far before it comes back to 1.
float overshoot(float t) {
    constexpr float kBack = 1.70158f;
    const float u = t - 1;
    return 1 + (kBack + 1) * u * u * u + kBack * u * u;
}

// Rises to 1, falls to 0 and rises again, a third of the time each. At t = 0.5 the middle line
// gives 1 - easeInOutQuad(0.5) = 0.5.
float doubleHit(float t) {
    if (t < 1 / 3.0f) return easeInOutQuad(3 * t);
    if (t < 2 / 3.0f) return 1 - easeInOutQuad(3 * t - 1);
    return easeInOutQuad(3 * t - 2);
}

}  // namespace

float easingValue(std::int32_t easing, float t) {
    switch (CoreEasing(easing)) {
        case kEaseLinear: break;
        case kEaseIn: return t * t;
        case kEaseOut: return 1 - (1 - t) * (1 - t);
        case kEaseInOut: return easeInOutQuad(t);
        case kEaseHold: return 0;
        // The power runs from 1 to 1024, so taking off 1 and dividing by 1023 makes the ends 0 and
        // 1.
        case kEaseExpIn: return (std::exp2(10 * t) - 1) / 1023;
        case kEaseExpOut: return (1 - std::exp2(-10 * t)) / (1023 / 1024.0f);
        case kEaseOvershoot: return overshoot(t);
        case kEaseDoubleHit: return doubleHit(t);
    }
    // Linear and any number without a case end here.
    return t;
}

}  // namespace Vantor::Core
