#pragma once

#include "native/core/plane/plane.h"

namespace Vantor::Core {

// The exact motion of a damped spring over a time: multiplied with (distance from rest, velocity) it gives both
// afterwards. `omega` in radians per second; a damping ratio of 1 returns quickest without swinging over.
Matrix2 dampedSpringMotion(double omega, double dampingRatio, double seconds);

}  // namespace Vantor::Core
