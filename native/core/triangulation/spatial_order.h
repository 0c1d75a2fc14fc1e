// The order in which points are best added to a triangulation.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "native/core/triangulation/predicates.h"

namespace Vantor::Core {

struct PlaneBox {
    PlanePoint low, high;
};

// Of one point at least.
PlaneBox boundsOf(std::span<const PlanePoint> points);

// Indices of the points in rounds of growing size. Each round is a random sample, which keeps the
// work down for any input, and follows a space-filling curve, so that neighbours come one after
// another. The same points always give the same order.
std::vector<std::int32_t> spatialOrder(std::span<const PlanePoint> points);

}  // namespace Vantor::Core
