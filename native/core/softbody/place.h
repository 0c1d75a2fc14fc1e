// Where a node is, and what the body's arithmetic needs besides plane.h.
#pragma once

#include <cmath>

#include "native/core/plane/plane.h"

namespace Vantor::Core {

// In double precision: in a substep a slow node moves by less than single precision can tell apart far from the
// origin, and would stick there. Ways between places are short and do with floats.
struct Place {
    double x = 0;
    double y = 0;

    Place() = default;
    Place(double xAt, double yAt) : x(xAt), y(yAt) {}
    Place(Vector2 point) : x(point.x), y(point.y) {}
    explicit operator Vector2() const { return {float(x), float(y)}; }

    friend Vector2 operator-(const Place& to, const Place& from) {
        return {float(to.x - from.x), float(to.y - from.y)};
    }
    friend Place operator+(const Place& from, Vector2 way) { return {from.x + way.x, from.y + way.y}; }
};

inline bool isFinite(const Place& place) { return std::isfinite(place.x) && std::isfinite(place.y); }

inline float dotProduct(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
inline float lengthOf(Vector2 a) { return std::sqrt(dotProduct(a, a)); }

inline Vector2 cutToLength(Vector2 a, float longest) {
    const float squared = dotProduct(a, a);
    return squared > longest * longest ? longest / std::sqrt(squared) * a : a;
}

}  // namespace Vantor::Core
