// The named ways from one key to the next.
#pragma once

#include <cstdint>

namespace Vantor::Core {

// As documents and model files store them.
enum Easing : std::int32_t {
    kEaseLinear = 0,
    kEaseIn = 1,
    kEaseOut = 2,
    kEaseInOut = 3,
    kEaseHold = 4,
    kEaseExpIn = 5,
    kEaseExpOut = 6,
    kEaseOvershoot = 7,
    kEaseDoubleHit = 8,  // there, back, and there again
};

// How far along at the fraction `t` of the time. Any other code is linear; `t` is not clamped.
float easingValue(std::int32_t easing, float t);

}  // namespace Vantor::Core
