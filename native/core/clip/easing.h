// The named ways from one key to the next.
#pragma once

#include <cstdint>

#include "native/rigbridge.h"

namespace Vantor::Core {

// How far along at the fraction `t` of the time, by one of kEaseLinear, ... `t` is not clamped.
float easingValue(std::int32_t easing, float t);

}  // namespace Vantor::Core
