// A free curve over 0 to 1, drawn as straight lines between points.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace Vantor::Core {

class UnitCurve {
public:
    UnitCurve() = default;
    // `points`: `count` pairs of t and value with t ascending. Null or none leave the curve empty.
    UnitCurve(const float* points, std::int32_t count);

    bool empty() const { return points_.empty(); }
    std::size_t size() const { return points_.size(); }

    // `x` is clamped to 0 to 1 (NaN counts as 0). An empty curve gives x itself.
    float valueAt(float x) const;

private:
    struct Point {
        float t, value;
    };
    std::vector<Point> points_;
};

}  // namespace Vantor::Core
