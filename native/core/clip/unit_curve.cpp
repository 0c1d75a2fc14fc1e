/*
 * Copies the caller's pairs once, then answers each lookup by walking the points in order and
 * interpolating in the first segment that reaches x.
 */
#include "native/core/clip/unit_curve.h"

#include <algorithm>

namespace Vantor::Core {

UnitCurve::UnitCurve(const float* points, std::int32_t count) {
    if (!points || count <= 0) return;
    points_.resize(static_cast<std::size_t>(count));
    for (Point& point : points_) {
        point = {points[0], points[1]};
        points += 2;
    }
}

float UnitCurve::valueAt(float x) const {
    // NaN fails the comparison and so becomes 0.
    x = x > 0 ? std::min(x, 1.0f) : 0.0f;
    if (points_.empty()) return x;
    if (x <= points_.front().t) return points_.front().value;
    for (std::size_t j = 1; j < points_.size(); ++j) {
        const Point& from = points_[j - 1];
        const Point& to = points_[j];
        if (!(x <= to.t)) continue;
        const float gap = to.t - from.t;
        if (gap <= 0) return to.value;
        // Between (0.2, 0) and (0.6, 1), x = 0.4 is halfway and gives 0.5.
        return from.value + (x - from.t) / gap * (to.value - from.value);
    }
    // Past the last point the curve stays flat.
    return points_.back().value;
}

}  // namespace Vantor::Core
